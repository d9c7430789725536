/*
 * Builds and runs the context menu of an image out of rows that pair a caption with the name of a
 * window command. The window that shows the image decides what goes in: one of kind 'iwnd' gets
 * the extraction and edit commands, another one just the parts of complex data and the info row. A
 * row is enabled if the window has its command, and choosing it runs that command by name. Pasting
 * also depends on a comparison of sizes with the oldest item of the internal clipboard.
 */
#include "imagewindow/imagemenu.h"

#include "core/clipboard.h"
#include "core/host.h"
#include "core/report.h"
#include "documents/image.h"
#include "frame/complexparts.h"
#include "frame/window.h"

#include <QContextMenuEvent>
#include <QMenu>

namespace {

struct TRow {
    const char *text, *command; ///< a command of the window
};

const TRow kExtractRows[] = {
    {"Extract Real Part", "extractImageRealPart"},
    {"Extract Imaginary Part", "extractImageImaginaryPart"},
    {"Extract Modulus", "extractImageModulus"},
    {"Extract Modulus Square", "extractImageModulusSquare"},
    {"Extract Phase", "extractImagePhase"},
};

// The connection holds a reference to the row, not a copy, so rows need static storage: a
// temporary would be gone when the action is triggered.
QAction *AddCommand(QMenu *menu, TWindow *window, const TRow &row, bool enable = true)
{
    QAction *const action = menu->addAction(row.text);
    action->setEnabled(enable && window->HasCommand(row.command));
    QObject::connect(action, &QAction::triggered, window,
                     [window, &row] { window->RunCommand(row.command); });
    return action;
}

void AddEditRows(QMenu *menu, TWindow *window, const TImage &image)
{
    static const TRow kCopy{"Copy", "doCommandCopy"}, kPaste{"Paste", "doCommandPaste"};
    static const TRow kPasteInto{"Paste Into", "doCommandPasteInto"};
    static const TRow kPasteIntoImage{"Paste Into Image", "doCommandPasteInto"};
    AddCommand(menu, window, kCopy);
    AddCommand(menu, window, kPaste, InternalClipboard.Count() > 0);
    // Both rows run the same command; the caption that names the image appears when the copy fits,
    // otherwise the row is disabled.
    const bool pastable = IsPastableInto(image);
    AddCommand(menu, window, pastable ? kPasteIntoImage : kPasteInto, pastable);
    menu->addSeparator();
}

} // namespace

bool RunImageMenu(TImage *image, QContextMenuEvent *event, bool flat)
{
    auto *const window = dynamic_cast<TWindow *>(image->widget);
    if (!window)
        return false;
    static const TRow kInfo{"Get Info", "doShowImageInfo"};
    const bool ofImage = window->Kind() == Code("iwnd");

    QMenu menu;
    if (image->isComplex) {
        AddPartsMenu(ofImage && !flat ? menu.addMenu("Complex Display Mode") : &menu, image);
        menu.addSeparator();
        if (ofImage) {
            for (const TRow &row : kExtractRows)
                AddCommand(&menu, window, row);
            menu.addSeparator();
        }
    }
    if (ofImage)
        AddEditRows(&menu, window, *image);
    AddCommand(&menu, window, kInfo);

    // A command may close the window that held the image.
    const TRef<TImage> keep(image);
    RunMenu(menu, event->globalPos());
    event->accept();
    return true;
}

bool IsPastableInto(const TImage &image)
{
    auto *const copied = dynamic_cast<TImage *>(InternalClipboard.OldestItem());
    // Both sides must be strictly smaller: a copy of 256 x 100 pixels is refused by an image of
    // 256 x 256, as the widths are equal.
    return copied && copied->GetType() == Code("imag") && copied->displayType == kPicture
           && copied->width < image.width && copied->height < image.height;
}
