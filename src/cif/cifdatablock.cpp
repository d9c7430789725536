/*
 * Finds categories, items and rows by name or text, collects the messages of a block and runs the
 * steps that complete it. Categories are kept sorted by name without case, and
 * FindCategoryPosition relies on that order. The tables behind FindItemIndex and RowsWith are
 * filled at the first question, even from const methods, and hold positions, so ForgetLookup has
 * to follow any change of items, rows or values. FinishBlock calls the repairs and checks in an
 * order in which each step builds on the ones before.
 */
#include "cif/cifdatablock.h"

#include "cif/ciflookup.h"

#include <iostream>

// The destructor and the moves need the full type of CifLookup, so they are defined here. A block
// that was moved from has no tables and can only be destroyed or assigned to.
CifDataBlock::CifDataBlock() : mLookup(std::make_unique<CifLookup>()) {}
CifDataBlock::~CifDataBlock() = default;
CifDataBlock::CifDataBlock(CifDataBlock &&) noexcept = default;
CifDataBlock &CifDataBlock::operator=(CifDataBlock &&) noexcept = default;

// --- reports

void CifDataBlock::ReportMessage(Kind kind, int line, const std::string &text)
{
    CifString report(kind == kError ? "ERROR: " : "Warning: ");
    if (!path.empty())
        report +=
            line == -1 ? "File(" + path + ") " : "File[" + path + "(line " + std::to_string(line) + ")] ";
    report += "Datablock(" + name + ") \"" + text + '"';
    (kind == kError ? errors : warnings).Append(std::move(report));
}

void CifDataBlock::ReportProgress(const std::string &text) const
{
    if (progress)
        std::cout << text << std::endl;
}

// --- look-ups

int CifDataBlock::FindCategoryPosition(std::string_view category) const
{
    const auto before = [](const CifCategory &entry, std::string_view text) {
        return entry.name.CompareNoCase(text) < 0;
    };
    return int(std::lower_bound(categories.begin(), categories.end(), category, before) - categories.begin());
}

int CifDataBlock::FindCategory(std::string_view category) const
{
    // The position is where the name is or would have to be inserted, so the name there needs a
    // comparison. Among cell, entity and symmetry, "Entity" gives 1, while "exptl" also lands on a
    // valid position, 2, but finds symmetry there and gives -1.
    const int position = FindCategoryPosition(category);
    return categories.Holds(position) && categories[position].name.CompareNoCase(category) == 0 ? position
                                                                                                : -1;
}

const CifCategory *CifDataBlock::Category(std::string_view category) const
{
    const int index = FindCategory(category);
    return index < 0 ? nullptr : &categories[index];
}

const CifDataItem *CifDataBlock::FindColumn(std::string_view category, std::string_view item) const
{
    const CifCategory *const table = Category(category);
    const int index = table ? table->FindItem(item) : -1;
    return index < 0 ? nullptr : &table->items[index];
}

int CifDataBlock::GetItemType(int category, int item) const
{
    return categories.Holds(category) ? categories[category].GetItemType(item) : int(kCifNoCategory);
}

CifCategoryIndex CifDataBlock::FindItemIndex(const CifString &itemName) const
{
    auto &items = mLookup->items;
    // An empty table means that it has not been built yet. As emplace keeps what is there, the
    // first item in the order of the block wins when a name or alias occurs twice.
    if (items.empty())
        for (int category = 0; category < categories.Count(); ++category)
            for (int i = 0; i < categories[category].items.Count(); ++i) {
                const CifDataItem &item = categories[category].items[i];
                const CifCategoryIndex index{category, i, {}};
                items.emplace(CifFolded(item.name), index);
                if (item.aliasRecord && !item.aliasRecord->name.empty())
                    items.emplace(CifFolded(item.aliasRecord->name), index);
            }
    const auto found = items.find(CifFolded(itemName));
    return found == items.end() ? CifCategoryIndex() : found->second;
}

const std::vector<int> &CifDataBlock::RowsWith(const char *category, const char *item,
                                               const std::string &text) const
{
    // Gives the reference something to refer to when no row has the text.
    static const std::vector<int> kNone;
    // Each column gets its own table from folded text to ascending row numbers. A missing column
    // leaves an empty table, which also stays until ForgetLookup.
    const auto [entry, isNew] = mLookup->rows.try_emplace({category, item});
    if (isNew)
        if (const CifDataItem *const column = FindColumn(category, item))
            for (int row = 0; row < column->values.Count(); ++row)
                if (!column->values[row].IsNull())
                    entry->second[CifFolded(column->values[row].rawText)].push_back(row);
    const auto rows = entry->second.find(CifFolded(text));
    return rows == entry->second.end() ? kNone : rows->second;
}

int CifDataBlock::FirstRowWith(const char *category, const char *item, const std::string &text) const
{
    // RowsWith also gives rows whose value is not null and yet not present, so presence is tested
    // here. Without the column there are no rows, and the null pointer is not used.
    const CifDataItem *const column = FindColumn(category, item);
    for (const int row : RowsWith(category, item, text))
        if (column->Present(row))
            return row;
    return -1;
}

void CifDataBlock::ForgetLookup()
{
    // This ends the references that RowsWith and RulesFor have given out. Compiled patterns and
    // the set of reported unknown items stay.
    mLookup->rows.clear();
    mLookup->rules.clear();
    mLookup->values.clear();
    mLookup->items.clear();
    mLookup->keys.clear();
}

// --- the end of a block

void CifDataBlock::FinishBlock(CifDataBlock &dictionary, bool validate)
{
    const CifString *const title = dictionary.GetDictionaryTitle();
    const CifString *const version = dictionary.GetDictionaryVersion();
    dictionaryTitle = title ? *title : dictionary.name;
    dictionaryVersion = version ? *version : CifString();
    dictionaryTitle.NormalizeSpace();
    dictionaryVersion.NormalizeSpace();

    // Row numbers kept for the key checks would be wrong once the steps below erase rows.
    for (CifCategory &category : categories)
        category.ForgetKeys();
    ForgetLookup();
    // The frame names have to be in their items before the following steps read the tables of the
    // block.
    if (dictionary.Describes(*this))
        CheckItemNames();
    BuildItemTypeConstructs();
    BuildNameAttributes();
    if (dictionary.Describes(*this))
        BindDictionary(validate);
    if (validate) {
        // CheckParentValues passes over parents without a position, so the links come first.
        // Defaults are filled in last and are therefore not held against the parents.
        BuildParentsAndChildren(dictionary);
        BuildItemDependents(dictionary);
        CheckParentValues();
        ReplaceNullValues(dictionary);
    }
    BuildItemRelated(dictionary);
}

void CifDataBlock::Compact()
{
    // Shrinking may move the items, so pointers from Category or FindColumn must not be kept
    // across it. Positions stay valid.
    for (CifCategory &category : categories)
        category.items.ShrinkToFit();
    categories.ShrinkToFit();
    typeConstructs.ShrinkToFit();
    errors.ShrinkToFit();
    warnings.ShrinkToFit();
}
