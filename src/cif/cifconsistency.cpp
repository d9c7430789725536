// What the end of a block repairs and reports: names that save frames left out, rows
// that occur twice, values that a parent item lacks, defaults.

#include "cif/cifdatablock.h"
#include "cif/ciflookup.h"

namespace {

bool IsAnyOf(std::string_view keyword, std::initializer_list<const char *> names)
{
    return std::any_of(names.begin(), names.end(),
                       [keyword](const char *name) { return CifCompareNoCase(keyword, name) == 0; });
}

/// Merges a later row into an earlier one with the same keys.
void MergeDuplicateRow(CifDataBlock &block, CifCategory &category, int row, int duplicate)
{
    // Only in a category that has as many items as keys are differing texts reported. Elsewhere
    // the value of the earlier row wins silently.
    const bool hasKeysOnly = category.items.Count() == category.keyNames.Count();
    for (CifDataItem &item : category.items) {
        // Items may be shorter than the longest one. The earlier row has the smaller number, so it
        // exists wherever the duplicate does.
        if (!item.values.Holds(duplicate))
            continue;
        CifItemValue &first = item.values[row];
        const CifItemValue &second = item.values[duplicate];
        if (first.IsPresent() && second.IsPresent()) {
            if (hasKeysOnly && !IsAnyOf(item.keyword, {"datablock_id", "file_offset", "id"})
                && first.rawText.CompareNoCase(second.rawText) != 0)
                block.ReportMessage(CifDataBlock::kError, -1,
                                    "Key item '" + item.name + "' has duplicated value '" + second.rawText
                                        + "'");
        } else if (second.IsPresent()) {
            // The earlier row takes over a value that it lacks, so erasing the duplicate
            // afterwards does not lose it.
            first = second;
        }
    }
}

} // namespace

// --- save frames of a dictionary that describes itself

void CifDataBlock::CheckItemNames()
{
    ReportProgress("Item name, Id, block_id is being checked ");
    if (const int datablock = FindCategory("datablock"); datablock >= 0) {
        ReVarCifArray<CifDataItem> &items = categories[datablock].items;
        for (int i = 0; i < items.Count(); ++i)
            if (items[i].keyword.CompareNoCase("datablock_id") == 0) {
                // The items behind it move up, so the loop has to end or go on from the same
                // position.
                items.Erase(i);
                break;
            }
    }
    // The loop has no step of its own: CheckTempItem either advances the position or erases the
    // item there, which brings the next one to the same place.
    for (CifCategory &category : categories)
        for (int i = 0; i < category.items.Count();) {
            const CifString &keyword = category.items[i].keyword;
            if (keyword != "temp.category_id" && keyword != "temp.name") {
                ++i;
                continue;
            }
            const bool goesOn = CheckTempItem(category, i);
            // Items may have been erased or renamed, and the tables hold positions. The next
            // placeholder would otherwise be judged by outdated ones.
            ForgetLookup();
            if (!goesOn)
                break;
        }
}

/// Puts the frame names that the reader has added into the item that they stand for.
/// Moves to the item to be examined next; false ends the examination of the category.
bool CifDataBlock::CheckTempItem(CifCategory &category, int &item)
{
    CifString itemName;
    // A placeholder that stands for no usable item is dropped. The position stays, since the next
    // item slides into it.
    if (MapTempItemName(category.name, category.items[item].keyword, itemName) >= kCifNoRow) {
        category.items.Erase(item);
        return true;
    }
    CifString fullName = MakeItemName(category.name, itemName);
    fullName.ToLower();
    const CifItemValue *const mandatory = GetMandatoryCode(fullName);
    // Without a mandatory code the placeholder stays in the category, and the examination goes on
    // behind it.
    if (!mandatory) {
        ++item;
        return true;
    }
    const CifString &code = mandatory->rawText;
    if (!IsAnyOf(code, {"no", "yes", "implicit"})) {
        ReportMessage(kError, -1,
                      "Mandatory code '" + code + "' for item '" + fullName + "' is not recognized");
        return false;
    }
    const bool isYes = IsAnyOf(code, {"yes"}), isImplicit = IsAnyOf(code, {"implicit"});
    const int mapped = category.FindItem(itemName);
    // Here the placeholder becomes the item itself: it keeps its values, the frame names, and gets
    // the new name and the attributes that belong to it.
    if (isImplicit && mapped < 0) {
        CifDataItem &renamed = category.items[item++];
        renamed.SetNames(category.name, itemName, {});
        BindItemAttributes(renamed);
        return true;
    }

    // From here on the placeholder is going to be erased, so its values are moved out first. With
    // the code "no" that is all that happens.
    const ReVarCifArray<CifItemValue> names = std::move(category.items[item].values);
    if (isYes && mapped < 0)
        ReportMessage(kError, -1, "Value for mandatory item '" + fullName + "' is missing");
    // For "yes", gaps are only reported. For "implicit", an unknown value in row 2 takes the frame
    // name of row 2, if there is one, while a value marked as not applicable is reported and left.
    if ((isYes || isImplicit) && mapped >= 0) {
        ReVarCifArray<CifItemValue> &values = category.items[mapped].values;
        for (int row = 0; row < values.Count(); ++row) {
            const int status = values[row].status;
            if (status == kCifPresent)
                continue;
            if (isYes)
                ReportMessage(
                    kError, -1,
                    "Value for mandatory item '" + fullName + "' "
                        + (status == kCifNotApplicable ? "specified as an n.a. at row" : "is missing at row")
                        + std::to_string(row));
            else if (status == kCifNotApplicable)
                ReportMessage(kError, -1,
                              "Value for implicit mandatory item '" + fullName + "' specified as n.a.");
            else if (status == kCifUnknown && names.Holds(row))
                values[row] = names[row];
        }
    }
    // Erasing comes last because it may shift the item at the mapped position, which is used
    // above.
    category.items.Erase(item);
    return true;
}

void CifDataBlock::BindDictionary(bool validate)
{
    ReportProgress("Getting item structure, item case-sensitive ");
    // A category for which no keys are found keeps the key names that it has.
    for (CifCategory &category : categories)
        if (auto keys = GetCategoryKeys(category.name); !keys.IsEmpty())
            category.keyNames = std::move(keys);
    // This needs the keys set above and moves rows, so the look-up tables must be emptied before
    // the attributes are read from them.
    DeleteDuplicateRows();
    ForgetLookup();
    for (CifCategory &category : categories)
        for (CifDataItem &item : category.items)
            BindItemAttributes(item);
    if (!validate)
        return;
    // The block serves as its own dictionary here, so the items need their attributes first. The
    // line of -1 includes the parent check.
    for (int category = 0; category < categories.Count(); ++category)
        for (int item = 0; item < categories[category].items.Count(); ++item)
            for (CifItemValue &value : categories[category].items[item].values)
                CheckValue(*this, value, category, item, -1);
}

void CifDataBlock::DeleteDuplicateRows()
{
    ReportProgress("Deleting duplicate rows ");
    for (CifCategory &category : categories) {
        if (!CifCategory::CanDistinguishRows(category.keyNames))
            continue;
        // Without any key item all rows are the same.
        std::vector<const CifDataItem *> keys;
        for (const CifDataItem &item : category.items)
            if (std::find(category.keyNames.begin(), category.keyNames.end(), item.keyword)
                != category.keyNames.end())
                keys.push_back(&item);

        // Rows with the keys A, B, A, A give A the first row 0 and B the first row 1, and rows 2
        // and 3 become duplicates of row 0.
        std::unordered_map<std::string, int> firstRows;
        std::map<int, std::vector<int>> duplicates; // of each first row
        for (int row = 0; row < category.RowCount(); ++row) {
            std::string key;
            bool isKnown = true;
            for (const CifDataItem *const item : keys) {
                // A row with an unknown key can be neither a duplicate nor the first row of
                // others, as nothing shows which row it equals.
                isKnown &= item->GetValueStatus(row) != kCifUnknown;
                item->AppendKey(key, row, false);
            }
            const int first = isKnown ? firstRows.emplace(std::move(key), row).first->second : row;
            if (first != row)
                duplicates[first].push_back(row);
        }
        std::vector<int> deleted;
        // All merging is done before any row is erased, since the row numbers hold only until
        // then.
        for (const auto &[first, rows] : duplicates)
            for (const int row : rows) {
                MergeDuplicateRow(*this, category, first, row);
                deleted.push_back(row);
            }
        // The rows were collected by first row, which need not be ascending: 0 with 3 and 1 with 2
        // give 3, 2. The same list is then applied to each item, so that value k still belongs to
        // row k.
        std::sort(deleted.begin(), deleted.end());
        for (CifDataItem &item : category.items)
            item.values.EraseAll(deleted);
    }
}

// --- all blocks

/// A value that one of several parents lacks is only worth a warning.
void CifDataBlock::CheckParentValues()
{
    ReportProgress("Checking parents and children relationship");
    // Rows and values may have changed since the tables were filled, and ValueInItem would answer
    // from the old sets.
    ForgetLookup();
    for (CifCategory &category : categories)
        for (CifDataItem &item : category.items)
            for (CifItemValue &value : item.values) {
                if (item.parents.IsEmpty())
                    break;
                if (!value.IsPresent())
                    continue;
                int resolved = 0, lacking = 0;
                for (const CifCategoryIndex &parent : item.parents) {
                    // A negative position marks a parent that was not found in the block. It
                    // counts neither for nor against the value.
                    if (parent.categoryIndex < 0 || parent.itemIndex < 0)
                        continue;
                    ++resolved;
                    if (ValueInItem(value, parent.categoryIndex, parent.itemIndex))
                        continue;
                    ++lacking;
                    ReportMessage(kWarning, -1,
                                  "Missing the parent item '" + parent.itemName + "' of item '" + item.name
                                      + "' with value '" + value.rawText + "'");
                }
                if (lacking == 0)
                    continue;
                // A single parent that lacks the value gives one lacking of one resolved, so it
                // stays a warning with kCifMissingInParent. Two parents that both lack it give an
                // error and kCifNotInParents. CheckValueParents is stricter and fails the value
                // with a single parent as well.
                const bool inNone = resolved > 1 && lacking == resolved;
                if (inNone)
                    ReportMessage(kError, -1,
                                  "Value '" + value.rawText + "' of item '" + item.name
                                      + "' does not exist in any parent item");
                value.Reinterpret(inNone ? kCifNotInParents : kCifMissingInParent);
            }
}

void CifDataBlock::ReplaceNullValues(const CifDataBlock &dictionary)
{
    // A null takes both the text and the status of the default, read as the type of its own item.
    // Values that are not null stay as they are.
    ReportProgress("Replacing null values with default values");
    for (CifCategory &category : categories)
        for (CifDataItem &item : category.items)
            if (const CifItemValue *const standard = dictionary.GetDefaultValue(item.name))
                for (CifItemValue &value : item.values)
                    if (value.IsNull())
                        value.SetValue(item.type, standard->status, standard->rawText);

    // CheckEnumeration normalizes the spaces of a value before it looks it up, so the listed
    // values need the same form to be found.
    const int enumeration = FindCategory("item_enumeration");
    const int column = enumeration < 0 ? -1 : categories[enumeration].FindItem("value");
    if (column >= 0)
        for (CifItemValue &value : categories[enumeration].items[column].values)
            value.rawText.NormalizeSpace();
    // Rules and row tables filled earlier still hold the texts from before these changes.
    ForgetLookup();
}
