/*
 * Lets scripts show an image as a table, close it, find the front one, and read or change single
 * entries. A table is tied to a TImage that holds its values, so the functions work on that image
 * and leave the drawing to the display code. Reading and writing share one step that turns the
 * script's column and row into a checked pixel position. After a write the image has to be told,
 * and then a refresh is requested.
 */
#include "core/programstate.h"
#include "peaks/table.h"
#include "script/builtins/builtin.h"
#include "script/evaluator.h"
#include "script/refresh.h"

// Images that are shown as tables. Columns and rows count from 1.

namespace {

void CreateTableFromImage(TScriptArguments &arguments)
{
    arguments.Expect(1, "Wrong number of arguments to CreateTableFromImage()(image)");
    const TImage &image =
        ImageOrThrow(arguments, 0, "Argument %s to CreateTableFromImage is not an image", "The Image %s does not exist");
    // The table gets an image object of its own, which then takes over the name of the source.
    const auto copy = TRef<TImage>::Adopt(new TImage(image));
    copy->SetName(image.name);
    auto *const table = new TTable(copy.Get(), 60, 24);
    table->replacesImageWindow = true;
}

/// The variable forgets the table too.
void DeleteTable(TScriptArguments &arguments)
{
    arguments.Expect(1, "Wrong number of arguments to DeleteTable(Image)");
    // Fetches the script's variable itself, because it is reset at the end.
    TScriptVariable &variable = arguments.InPlace(0);
    if (!variable.IsImage())
        arguments.WrongType(0, "Argument %s to DeleteTable is not an image/table");
    if (TImage *const image = variable.Image()) {
        // The window is looked up before InvalidateDisplay, so the pointer is in hand whatever
        // that call does to the widget. The cast gives null if there is no widget or it is no
        // window, and then nothing is closed.
        auto *const window = dynamic_cast<TWindow *>(image->widget);
        image->InvalidateDisplay();
        if (window)
            FreeClosed(*window);
    }
    // Also runs if the variable held no image, so it ends up empty but with its own type either
    // way.
    InitVariable(variable, OwnType(variable));
}

void GetFrontTable(TScriptArguments &)
{
    // No table at all and a table without an image both give null and end in the same exception.
    TImage *const image = MostRecentTable ? MostRecentTable->ShownImage() : nullptr;
    if (!image)
        throw TScriptException{"No (or undefined) front table window"};
    ScriptResult = TScriptVariable::Reference(image);
}

/// The place that the second and the third argument tell.
QPoint EntryOf(TScriptArguments &arguments, const TImage &table)
{
    if (table.displayType != kTable)
        throw TScriptException{arguments.WithName(0, "The specified target %s is not a Table")};
    // Rounded to whole numbers first, so column 2.6 means column 3.
    const int column = arguments.Rounded(1), row = arguments.Rounded(2);
    if (column < 1 || column > table.width || row < 1 || row > table.height)
        throw TScriptException{QString("Entry [%1,%2] is not within the table").arg(column).arg(row)};
    // From 1-based to 0-based: column 3, row 1 becomes (2, 0). The range check above keeps the
    // pixel pointers of both callers inside the array.
    return {column - 1, row - 1};
}

void GetTableEntry(TScriptArguments &arguments)
{
    arguments.Expect(3, "Wrong number of arguments to GetTableEntry");
    const TImage &table = ImageOrThrow(arguments, 0, "Argument %s to GetTableEntry is not an Image/Table",
                                       "The Table/Image %s does not exist");
    const QPoint place = EntryOf(arguments, table);
    const float *const value = table.array.PixelPtr(place.x(), place.y());
    // A complex pixel is two neighbouring floats, the real part first.
    if (table.isComplex)
        ScriptResult = std::complex<float>(value[0], value[1]);
    else
        ScriptResult = *value;
}

void SetTableEntry(TScriptArguments &arguments)
{
    arguments.Expect(4, "Wrong number of arguments to SetTableEntry");
    // A table without a variable behind it would take the change and then be lost, so this logs a
    // note and returns instead of throwing.
    if (!arguments[0].referent)
        return LogForLine("Nothing has changed", ": the table is no variable");
    TImage &table = ImageOrThrow(arguments, 0, "Argument %s to SetTableEntry is not an image/table",
                                 "The Image/Table %s does not exist");
    const QPoint place = EntryOf(arguments, table);
    float *const value = table.array.PixelPtr(place.x(), place.y());
    if (table.isComplex && arguments[3].type == kComplexType) {
        value[0] = float(arguments[3].number.real());
        value[1] = float(arguments[3].number.imag());
    } else {
        // Writes the first float only. In a complex table, setting 3+4i to the real number 7
        // leaves 7+4i.
        value[0] = arguments.Number(3);
    }
    // The entry was written through a raw pointer, which the image cannot notice, so it must be
    // told before the refresh.
    table.ValuesChanged();
    RefreshSoon(table);
}

const TScriptBuiltin kBuiltins[] = {
    {"createtablefromimage", 1, CreateTableFromImage,
     "void CreateTableFromImage(image source)\n\tShows the pixels as a table of numbers"},
    {"displayastable", 1, CreateTableFromImage,
     "void DisplayAsTable(image source)\n\tShows the pixels as a table of numbers"},
    {"deletetable", 1, DeleteTable,
     "void DeleteTable(image table)\n\tCloses a table"},
    {"getfronttable", 0, GetFrontTable,
     "image GetFrontTable()\n\tThe image of the front table"},
    {"gettableentry", 3, GetTableEntry,
     "number GetTableEntry(image table, number column, number row)\n"
     "\tAn entry of a table on screen; columns and rows count from 1"},
    {"settableentry", 4, SetTableEntry,
     "void SetTableEntry(image table, number column, number row, number value)\n"
     "\tChanges an entry of a table on screen; columns and rows count from 1"},
};

} // namespace

std::span<const TScriptBuiltin> TableBuiltins()
{
    // The table has static storage, so the caller may keep this view of it.
    return kBuiltins;
}
