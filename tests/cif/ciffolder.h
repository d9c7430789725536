/*
 * Gives the CIF tests a small dictionary, a temporary folder to read from, and short texts to
 * compare. A test passes its text to TCifFolder::Read, which writes it beside the dictionary and
 * reads both into one document, the dictionary first. Column and Findings then turn a block of
 * that document into strings. ReadAgain repeats the reading without touching the two files, which
 * lets a test change a file or a stored copy in between.
 */
#pragma once

#include "cif/cifdocument.h"

#include <QFile>
#include <QStringList>
#include <QTemporaryDir>

/// A dictionary of two categories that describes itself: sites with a kind each. Names have
/// no case.
inline const QByteArray kSmallDictionary = R"(data_small.dic
_dictionary.title small.dic
_dictionary.version 1.5
loop_ _item_type_list.code _item_type_list.primitive_code _item_type_list.construct
code  char  '[^ ]*'
ucode uchar '[A-Za-z ]*'
int   numb  '[+-]?[0-9]+'
float numb  '-?[0-9]*[.]?[0-9]+([(][0-9]+[)])?'
loop_ _item.name _item.category_id _item.mandatory_code
'_site.id' site yes   '_site.kind' site no   '_site.next' site no   '_site.x' site no
'_site.x_esd' site no '_site.n' site no      '_site.on' site no     '_site.off' site no
'_site.vec' site no   '_kind.id' kind yes    '_site.third' site no
loop_ _item_type.name _item_type.code
'_site.id' code '_site.x' float '_site.x_esd' float '_site.n' int '_site.on' ucode '_site.vec' int
'_kind.id' code '_site.third' int
loop_ _category_key.id _category_key.name  site '_site.id'  kind '_kind.id'
loop_ _item_linked.parent_name _item_linked.child_name
'_kind.id' '_site.kind'  '_site.id' '_site.next'  '_kind.id' '_site.next'  '_site.on' '_site.off'
loop_ _item_related.name _item_related.related_name _item_related.function_code
'_site.x' '_site.x_esd' associated_esd
loop_ _item_range.name _item_range.minimum _item_range.maximum
'_site.N' 0 10  '_site.N' 12 12  '_site.x' 0 .
loop_ _item_enumeration.name _item_enumeration.value  '_site.On' yes  '_site.On' 'not yet'
loop_ _item_default.name _item_default.value  '_site.third' 3
loop_ _item_aliases.name _item_aliases.alias_name _item_aliases.dictionary
'_site.id' '_site_label' old.dic  '_site.x' '_site_x' old.dic
loop_ _item_structure.name _item_structure.organization _item_structure.code '_site.vec' columnwise pair
loop_ _item_structure_list.code _item_structure_list.dimension _item_structure_list.index pair 2 1
)";

/// Files in a folder of their own, and documents read from them.
class TCifFolder {
public:
    CifString Path(const char *name) const { return CifString(mFolder.filePath(name).toStdString()); }
    // Replaces what the file held, since WriteOnly truncates. Folders are not created, so a test
    // must make one before it writes below it. The file is closed on return, and the path can be
    // read at once.
    CifString Write(const char *name, const QByteArray &text) const
    {
        QFile file(mFolder.filePath(name));
        file.open(QIODevice::WriteOnly);
        file.write(text);
        return Path(name);
    }
    // Reads the bytes without translating line ends, so lengths stored in a file still match.
    QByteArray Contents(const char *name) const
    {
        QFile file(mFolder.filePath(name));
        file.open(QIODevice::ReadOnly);
        return file.readAll();
    }
    /// Block 0 is the dictionary.
    CifDocument Read(const QByteArray &text, int *result = nullptr) const
    {
        Write("test.cif", text);
        Write("small.dic", kSmallDictionary);
        return ReadAgain(result);
    }
    CifDocument ReadAgain(int *result = nullptr) const
    {
        CifDocument document;
        // The dictionary has to be read first: its block supplies the name that the second call
        // passes on. Its own answer is dropped, and result speaks for test.cif alone.
        document.ReadFile(Path("small.dic"), {}, true);
        const int answer = document.ReadFile(Path("test.cif"), document.blocks[0].name, true);
        if (result)
            *result = answer;
        return document;
    }

private:
    // Deletes the folder and all in it when the object goes, so paths from Path are of use only
    // while the object lives.
    QTemporaryDir mFolder;
};

/// The values of an item, "?" and "." for the null ones; behind one that has failed a
/// check, its status.
inline QString Column(const CifDataBlock &block, const char *category, const char *item)
{
    // Null if the category or the item is absent. The result is then "none", while an item without
    // rows gives an empty text.
    const CifDataItem *const column = block.FindColumn(category, item);
    QStringList texts;
    for (int row = 0; column && row < column->values.Count(); ++row) {
        CifString text;
        // Element 0 stands for the whole row, so a list such as 7 8 shows as 7.
        const int status = column->GetValueText(row, 0, text);
        texts << (status == kCifUnknown         ? "?"
                  : status == kCifNotApplicable ? "."
                  : status == kCifPresent       ? QString::fromStdString(text)
                                                : QString("%1 (%2)").arg(text.c_str()).arg(status));
    }
    return column ? texts.join('|') : "none";
}

/// The texts of the findings, the errors first.
inline QStringList Findings(const CifDataBlock &block)
{
    // Each line is cut to its first word and the part from the first double quote on, which drops
    // the place in between: ERROR: place "Unmatched ;" becomes ERROR:"Unmatched ;". A line must
    // therefore contain a double quote.
    QStringList texts;
    for (const auto *const list : {&block.errors, &block.warnings})
        for (const CifString &line : *list)
            texts << QString::fromStdString(line.substr(0, line.find(' ')) + line.substr(line.find('"')));
    return texts;
}
