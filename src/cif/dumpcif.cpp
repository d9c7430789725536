/*
 * Reads two dictionaries and a data file into one CifDocument and writes its contents and findings
 * to the log. The order of the reads matters: each dictionary must have added a block before the
 * next file is read, because that block's name is handed to the next ReadFile. The block count
 * taken after both dictionaries becomes the index first, with which ListBlocks and ListFindings
 * pass over the dictionary blocks. The listing grows in one string that is handed to the log in
 * large pieces.
 */
#include "cif/dumpcif.h"

#include "cif/cifdocument.h"
#include "core/format.h"
#include "core/host.h"
#include "core/waitcursor.h"

#include <QCoreApplication>
#include <QFile>

#include <new>

namespace {

/// The log takes large pieces much faster than single lines.
constexpr size_t kPiece = 1 << 20;

void Flush(CifString &lines)
{
    // The exchange leaves the string empty, so the caller goes on appending to it; an empty string
    // writes nothing.
    if (!lines.empty())
        WriteToLog(DecodedText(QByteArray::fromStdString(std::exchange(lines, {}))));
}

// The type is that of the item and is passed down unchanged, so the elements of a list are written
// like single values.
void AppendValue(CifString &lines, const CifItemValue &value, int type)
{
    if (value.list) {
        for (const CifItemValue &element : *value.list) {
            AppendValue(lines, element, type);
            lines += ' ';
        }
        // Drops the blank that followed the last element.
        lines.pop_back();
    } else if (type == kCifInteger) {
        lines.AppendInteger(long(value.number));
    } else if (type == kCifReal) {
        lines.AppendReal(value.number);
    } else {
        lines += value.rawText;
    }
}

// Numbers the values of one item from 1. What stays below kPiece is left in the string for
// ListBlocks, whose last Flush writes it.
void ListValues(const CifDataItem &item, CifString &lines)
{
    int number = 0;
    for (const CifItemValue &value : item.values) {
        lines += "\t\t\t ";
        lines.AppendInteger(++number) += "\t  ";
        AppendValue(lines, value, item.type);
        lines += '\n';
        // Tested after a whole line, so a piece ends with a line break and may exceed kPiece by
        // part of that line.
        if (lines.size() >= kPiece)
            Flush(lines);
    }
}

/// The blocks from the first on; those before it are the dictionaries.
void ListBlocks(const CifDocument &document, int first)
{
    CifString lines("\nNumber of data blocks: ");
    // With 5 blocks in the document and first at 2, the file itself has 3.
    lines.AppendInteger(document.blocks.Count() - first) += "\n\n";
    for (int b = first; b < document.blocks.Count(); ++b) {
        const CifDataBlock &block = document.blocks[b];
        lines += "Block Data Name: " + block.name + "\n\n\nNumber of categories: ";
        lines.AppendInteger(block.categories.Count()) += "\n\n";
        int number = 0;
        for (const CifCategory &category : block.categories) {
            lines += "\nCategory # ";
            lines.AppendInteger(++number) += "\n\n";
            for (const CifDataItem &item : category.items) {
                lines += "\t\t\t itemName: " + item.name + "\t   itemKeyWord: " + item.keyword + "\n\n";
                ListValues(item, lines);
            }
        }
    }
    Flush(lines);
}

void ListFindings(const CifDocument &document, int first)
{
    bool hasFindings = false;
    // Looks only at the blocks of the file, so findings in the dictionaries alone write no
    // summary.
    for (int b = first; b < document.blocks.Count(); ++b)
        hasFindings |= !document.blocks[b].errors.IsEmpty() || !document.blocks[b].warnings.IsEmpty();
    if (hasFindings)
        WriteToLog(DecodedText(QByteArray::fromStdString(document.ErrorSummary(first))));
}

CifString SystemPath(const QString &path)
{
    return CifString(QFile::encodeName(path).toStdString());
}

} // namespace

void DumpCifFile(const QString &path)
{
    const QString folder = QCoreApplication::applicationDirPath();
    // Declared outside the try block, since the handler can't see what is declared within it.
    QString current; // file, for the message when memory runs out
    OpenLogWindow();
    const TWaitCursor waiting;
    try {
        CifDocument document;
        const auto read = [&](const QString &file, const CifString &dictionary) {
            // Set before the read, so that a failed allocation during it is reported with the
            // right file.
            current = file;
            return document.ReadFile(SystemPath(file), dictionary, true) == 1;
        };
        // A read that succeeds without giving a block is refused too, because blocks[0] is needed
        // for the next read.
        if (!read(folder + "/ddl_core", {}) || document.blocks.IsEmpty()) {
            ShowMessage("Missing CIF Core Dictionary file ddl_core");
            return;
        }
        // Also the index of the first block that cif_mm.dic adds: if ddl_core gave 1 block, that
        // is blocks[1]. An unchanged count after the read means that there is no such block.
        const int dictionary = document.blocks.Count();
        if (!read(folder + "/cif_mm.dic", document.blocks[0].name) || document.blocks.Count() == dictionary) {
            ShowMessage("Missing CIF Dictionary file cif_mm.dic");
            return;
        }
        const int first = document.blocks.Count();
        if (!read(path, document.blocks[dictionary].name)) {
            ShowMessage("Parse error in file " + path + '\n' + DecodedText(QByteArray::fromStdString(document.failure)));
            document.PrintErrors(first); // those of the dictionaries would bury them
            ListFindings(document, first);
            return;
        }
        ListBlocks(document, first);
        ListFindings(document, first);
    } catch (const std::bad_alloc &) {
        // By now the document and any text not yet flushed are destroyed; pieces already written
        // stay in the log. During the listing the name is still that of the data file.
        ShowMessage("Allocation failure for file " + current);
    }
}
