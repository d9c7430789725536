/*
 * Treats a category as a table: each item is a column, and the values at one index form a row.
 * CheckKeys leads the work on keys: KeyColumns finds the columns, KeyOfRow builds one text per
 * row, RowsByKey remembers the first row with each text, and MergeEqualRows joins rows with the
 * help of Agrees and MergeRow. What RowsByKey remembers depends on row numbers and values, which
 * is why RemoveRow and ContinueRow call ForgetKeys. Other methods add columns, or fill in values,
 * that the dictionary or an uncertainty calls for.
 */
#include "cif/cifcategory.h"

#include "cif/cifdatablock.h"

namespace {

/// These tell where a row comes from: they may differ between rows that mean the same.
bool IsBookkeeping(const CifString &keyword)
{
    for (const char *const name : {"datablock_id", "file_offset", "id"})
        if (keyword.CompareNoCase(name) == 0)
            return true;
    return false;
}

/// The "3" of "1.25(3)"; empty for none.
CifString UncertaintyIn(const CifString &text)
{
    const size_t open = text.find('(');
    // Only a digit right behind the bracket counts, so "x(a)" gives nothing.
    if (open == text.npos || open + 1 >= text.size() || text[open + 1] < '0' || text[open + 1] > '9')
        return {};
    // In "1.25(3)" the brackets stand at 4 and 6, which gives one character from 5. Without a
    // closing bracket the length becomes huge and substr stops at the end of the text, so "7(12"
    // gives "12".
    CifString uncertainty(text.substr(open + 1, text.find(')', open) - open - 1));
    uncertainty.NormalizeSpace();
    return uncertainty;
}

} // namespace

int CifCategory::RowCount() const
{
    // Columns may differ in length; the longest decides, so lengths of 3 and 2 make 3 rows.
    int rows = 0;
    for (const CifDataItem &item : items)
        rows = std::max(rows, item.values.Count());
    return rows;
}

int CifCategory::FindItem(std::string_view keyword) const
{
    // A full match goes first, so that an item whose own keyword contains a bracket is found
    // before the array it might belong to.
    for (int i = 0; i < items.Count(); ++i)
        if (items[i].keyword.CompareNoCase(keyword) == 0)
            return i;
    // A single element leads to the item that holds the whole array: "matrix[1][2]" is looked up
    // as "matrix", but only among items with more than one element.
    const size_t bracket = keyword.find('[');
    if (bracket != keyword.npos)
        for (int i = 0; i < items.Count(); ++i)
            if (items[i].elementCount > 1 && items[i].keyword.CompareNoCase(keyword.substr(0, bracket)) == 0)
                return i;
    return -1;
}

int CifCategory::GetItemType(int item) const
{
    // Also takes the -1 that FindItem gives for an unknown keyword.
    return items.Holds(item) ? items[item].type : int(kCifNoItem);
}

void CifCategory::SetNameFromItem(std::string_view itemName)
{
    if (!itemName.empty() && itemName.front() == '_')
        itemName.remove_prefix(1);
    // "_cell.length_a" gives "cell"; a name without a point is kept whole, apart from the
    // underscore.
    name = CifString(itemName.substr(0, itemName.find('.')));
}

int CifCategory::LineOf(int row) const
{
    // The first column that knows a line for this row decides. A result of 0 makes TKeyCheck
    // report the end of the category instead.
    for (const CifDataItem &item : items)
        if (item.values.Holds(row) && item.values[row].line > 0)
            return item.values[row].line;
    return 0;
}

bool CifCategory::HasPlainNames() const
{
    // Looks at the names used in the file, kept in the alias record: "_cell_length_a" has no
    // point, "_cell.length_a" has one. Items without such a record do not count.
    return std::any_of(items.begin(), items.end(), [](const CifDataItem &item) {
        const CifString nameInFile = item.aliasRecord ? item.aliasRecord->name : CifString();
        return !nameInFile.empty() && nameInFile.find('.') == nameInFile.npos;
    });
}

void CifCategory::Clear()
{
    items.Clear();
    keyNames.Clear();
    ForgetKeys();
}

void CifCategory::RemoveRow(int row)
{
    // Rows behind the removed one move up, so remembered row numbers would point to the wrong
    // rows.
    ForgetKeys();
    for (CifDataItem &item : items)
        item.values.Erase(row);
}

// --- items that the reader adds

CifDataItem CifCategory::NewItem(const CifDataBlock &dictionary, std::string_view itemName,
                                 const CifItemValue &value) const
{
    // The new column gets the same value in as many rows as the longest column has. It is only
    // returned, not added; in a category without rows it stays empty.
    CifDataItem item;
    item.SetNames(name, itemName, {});
    dictionary.BindItemAttributes(item);
    const int rows = RowCount();
    item.values.Reserve(rows);
    for (int row = 0; row < rows; ++row)
        item.values.Append(value);
    return item;
}

void CifCategory::AddTextItem(const CifDataBlock &dictionary, const char *itemName, const CifString &text)
{
    // A column that is there already is left alone, whatever its values.
    if (FindItem(itemName) < 0)
        items.Append(NewItem(dictionary, itemName, CifItemValue(true, text)));
}

void CifCategory::AddIntegerItem(const CifDataBlock &dictionary, const char *itemName, int number)
{
    if (FindItem(itemName) < 0)
        items.Append(NewItem(dictionary, itemName, CifItemValue(number)));
}

void CifCategory::AddMandatoryItem(const CifDataBlock &dictionary, CifDataBlock &block,
                                   const char *placeholder, const CifString &frameName, int line)
{
    CifString itemName;
    // Results from kCifNoRow upwards mean that no item was found for the placeholder, so there is
    // nothing to demand.
    if (dictionary.MapTempItemName(name, placeholder, itemName) >= kCifNoRow)
        return;
    CifString fullName = MakeItemName(name, itemName);
    fullName.ToLower();
    const CifItemValue *const mandatory = dictionary.GetMandatoryCode(fullName);
    // An item for which the dictionary gives no code counts as not mandatory.
    const CifString code = mandatory ? mandatory->rawText : CifString("no");
    if (code.CompareNoCase("no") == 0)
        return;
    const bool isImplicit = code.CompareNoCase("implicit") == 0;
    if (!isImplicit && code.CompareNoCase("yes") != 0) {
        block.ReportMessage(CifDataBlock::kWarning, line,
                            "Mandatory value '" + code + "' of data item '" + fullName
                                + "' is not recognized");
        return;
    }

    const std::string subject = "Value for mandatory item '" + fullName + "' ";
    const int index = FindItem(itemName);
    if (index < 0) {
        // An implicit item takes the name of the frame in each row. Any other missing item is
        // reported once, not for each row.
        if (isImplicit)
            items.Append(NewItem(dictionary, itemName, CifItemValue(true, frameName)));
        else
            block.ReportMessage(CifDataBlock::kError, line, subject + "is missing");
        return;
    }
    for (CifItemValue &value : items[index].values) {
        // Tested first, so that a value given as not applicable leads to a warning and not to the
        // error for a missing one. It is not replaced, even when the item is implicit.
        if (value.status == kCifNotApplicable)
            block.ReportMessage(CifDataBlock::kWarning, line,
                                isImplicit
                                    ? "Value for implicit mandatory item '" + fullName + "' specified as n.a."
                                    : subject + "specified as n.a.");
        else if (isImplicit && value.status == kCifUnknown)
            value = CifItemValue(true, frameName);
        else if (!isImplicit && !value.IsPresent())
            block.ReportMessage(CifDataBlock::kError, line, subject + "is missing");
    }
}

// --- keys

struct CifCategory::TKeyCheck {
    // Holds references to the keys and the block, so it must not outlive the call of CheckKeys
    // that makes it.
    const ReVarCifArray<CifString> &keys;
    CifDataBlock &block;
    int line;           ///< where the category ends
    bool allItemsCount; ///< there are no others than keys

    void Report(CifDataBlock::Kind kind, int rowLine, const std::string &text) const
    {
        block.ReportMessage(kind, rowLine > 0 ? rowLine : line, text);
    }
};

bool CifCategory::CanDistinguishRows(const ReVarCifArray<CifString> &keys)
{
    // A data block identifier as the only key is the same throughout a block and cannot tell rows
    // apart; no keys at all cannot either.
    return keys.Count() > 1 || (keys.Count() == 1 && keys[0].CompareNoCase("datablock_id") != 0);
}

/// Up to the first that is missing.
CifCategory::TKeyColumns CifCategory::KeyColumns(const ReVarCifArray<CifString> &keys) const
{
    TKeyColumns columns;
    for (const CifString &key : keys) {
        const int item = FindItem(key);
        // Stopping here makes the number of columns the index of the first missing key: with three
        // keys and only the first one found, the size is 1 and keys[1] is missing.
        if (item < 0)
            break;
        columns.push_back({item, items[item].caseSensitive});
    }
    return columns;
}

/// Empty when a part of it is unknown: such a row equals no other.
std::string CifCategory::KeyOfRow(const TKeyColumns &columns, int row) const
{
    std::string key;
    for (const TKeyColumn &column : columns) {
        if (items[column.item].GetValueStatus(row) == kCifUnknown)
            return {};
        items[column.item].AppendKey(key, row, column.caseSensitive);
    }
    return key;
}

/// The first row with each key. Rows that have come since the last time are added.
const CifCategory::TFirstRows &CifCategory::RowsByKey(const TKeyColumns &columns)
{
    // Other columns make the remembered keys useless, so the count starts again at row 0.
    if (mRowsByKey.columns != columns)
        mRowsByKey = {columns, {}, 0};
    // Goes on where the last call stopped: with 100 rows known and 20 added, only those 20 are
    // read. emplace leaves an existing key alone, which keeps the first row for it.
    for (const int rows = RowCount(); mRowsByKey.rows < rows; ++mRowsByKey.rows)
        if (std::string key = KeyOfRow(columns, mRowsByKey.rows); !key.empty())
            mRowsByKey.firstRows.emplace(std::move(key), mRowsByKey.rows);
    return mRowsByKey.firstRows;
}

void CifCategory::CheckKeys(CifCategory &other, const ReVarCifArray<CifString> &keys, CifDataBlock &block,
                            int line)
{
    if (keys.IsEmpty() || items.IsEmpty() || other.items.IsEmpty())
        return;
    // Both lists of columns follow the order of the same keys, so the keys of rows from both
    // categories can be compared.
    const TKeyCheck check{keys, block, line, keys.Count() == other.items.Count()};
    const TKeyColumns columns = KeyColumns(keys), otherColumns = other.KeyColumns(keys);
    const int found = int(columns.size()), foundInOther = int(otherColumns.size());
    const auto reportMissing = [&](int row, const char *what, const CifString &key) {
        check.Report(CifDataBlock::kError, LineOf(row), what + MakeItemName(name, key) + "' is missing");
    };
    constexpr const char *kKey = "Category key '", *kKeyValue = "Category key value of item '";
    if (found < keys.Count() || foundInOther < keys.Count()) {
        // Structures of small molecules are sound without most keys of this dictionary.
        if (!HasPlainNames())
            found < keys.Count() ? reportMissing(0, kKey, keys[found])
                                 : reportMissing(0, kKeyValue, keys[foundInOther]);
        // Without all key columns on both sides no row key can be built, so the rows are left as
        // they are.
        return;
    }
    // Reports each unknown part of a key. Such rows stay, as KeyOfRow gives them an empty key that
    // is never looked up.
    for (int row = 0, rows = RowCount(); row < rows; ++row)
        for (int i = 0; i < found; ++i)
            if (items[columns[i].item].GetValueStatus(row) == kCifUnknown)
                reportMissing(row, kKeyValue, keys[i]);
    if (CanDistinguishRows(keys))
        MergeEqualRows(other, columns, otherColumns, check);
}

void CifCategory::MergeEqualRows(CifCategory &other, const TKeyColumns &columns,
                                 const TKeyColumns &otherColumns, const TKeyCheck &check)
{
    // The rows of another category are all there; those of this one become known on the way.
    TFirstRows earlier;
    // A category may be checked against itself. Then a row must meet only those before it; with
    // all rows known from the start, each would find itself.
    const bool isSame = this == &other;
    const TFirstRows &known = isSame ? earlier : other.RowsByKey(otherColumns);
    std::vector<int> merged;
    bool isCompared = true;
    for (int row = 0, rows = RowCount(); row < rows; ++row) {
        std::string key = KeyOfRow(columns, row);
        const auto equal = key.empty() ? known.end() : known.find(key);
        if (equal != known.end() && isCompared && Agrees(row, other, equal->second, check)) {
            MergeRow(row, other, equal->second);
            merged.push_back(row);
            isCompared = false;
            continue;
        }
        // emplace keeps the first row with this key, so later rows are compared with that one.
        if (isSame && !key.empty())
            earlier.emplace(std::move(key), row);
        isCompared = true;
    }
    // Rows are removed only after the loop, so that the row numbers used in it, and those in
    // earlier, stay valid. They were collected in ascending order, as EraseAll requires.
    if (!merged.empty())
        for (CifDataItem &item : items)
            item.values.EraseAll(merged);
}

/// Whether no value would be lost. That both have the same keys is reported in either case.
bool CifCategory::Agrees(int row, const CifCategory &other, int otherRow, const TKeyCheck &check) const
{
    // Two separate questions: areEqual asks whether all values present on both sides match,
    // canMerge whether those that differ can be given up.
    bool areEqual = true, canMerge = true;
    for (const CifDataItem &item : items) {
        const int counterpart = other.FindItem(item.keyword);
        const CifItemValue *const value = item.Present(row);
        const CifItemValue *const earlier = counterpart < 0 ? nullptr : other.items[counterpart].Present(otherRow);
        // A value present on one side only is no conflict, since MergeRow can bring it over.
        if (!value || !earlier || value->rawText.CompareNoCase(earlier->rawText) == 0)
            continue;
        areEqual = false;
        // A difference in "file_offset" still lets the rows merge, one in "occupancy" does not.
        // Where the other category has as many items as there are keys, no difference is passed
        // over. Once false, canMerge stays false.
        canMerge &= !check.allItemsCount && IsBookkeeping(item.keyword);
    }
    for (const CifString &key : check.keys) {
        // CheckKeys has made sure that each key has a column, so FindItem cannot give -1 here.
        const CifDataItem &item = items[FindItem(key)];
        // Equal rows are reported for each key, rows in conflict for each key but the data block
        // identifier. Rows that differ only in bookkeeping merge without a message.
        if (areEqual || (!canMerge && key.CompareNoCase("datablock_id") != 0))
            check.Report(CifDataBlock::kWarning, LineOf(row),
                         "Duplicate key values '" + item.values[row].rawText + "' of item '"
                             + (areEqual ? key : item.name) + "' are detected");
    }
    return canMerge;
}

// The other category may be this one, so the call can change values here although the method is
// const. Then each keyword is found and no column is added while the loop runs over the items.
void CifCategory::MergeRow(int row, CifCategory &other, int otherRow) const
{
    for (const CifDataItem &item : items) {
        int counterpart = other.FindItem(item.keyword);
        if (counterpart < 0) { // it joins the other category, so that its value is not lost
            counterpart = other.items.Count();
            CifDataItem joining;
            joining.CopyAttributes(item);
            // The column needs a place for each row of the other category, or the test with Holds
            // below would drop the value. It is appended at the end, so positions of existing
            // columns do not change.
            joining.FillRows(other.RowCount());
            other.items.Append(std::move(joining));
        }
        ReVarCifArray<CifItemValue> &values = other.items[counterpart].values;
        // A value given as not applicable also says more than an unknown one. A value present in
        // the other row is never overwritten.
        const bool saysMore = item.values.Holds(row) && item.values[row].status != kCifUnknown;
        if (saysMore && values.Holds(otherRow) && !values[otherRow].IsPresent())
            values[otherRow] = item.values[row];
    }
}

// Puts row 0 of the run into the last row here, provided both are marked with endsInRun and no
// value would meet another. Nothing is changed when it returns false.
bool CifCategory::ContinueRow(const CifCategory &run)
{
    const int row = RowCount() - 1;
    const auto isFree = [&](const CifDataItem &item) {
        const int own = FindItem(item.keyword);
        // The data block identifier may stand on both sides; MergeRow then keeps the one that is
        // here.
        return own < 0 || !items[own].Present(row) || item.keyword.CompareNoCase("datablock_id") == 0;
    };
    if (!endsInRun || !run.endsInRun || !std::all_of(run.items.begin(), run.items.end(), isFree))
        return false;
    // The last row may gain values that belong to its key.
    ForgetKeys();
    run.MergeRow(0, *this, row);
    return true;
}

// --- uncertainties

bool CifCategory::SplitUncertainty(const CifDataBlock &dictionary, CifDataBlock &block,
                                   const CifString &esdName, int numericItem)
{
    int index = 0;
    while (index < items.Count() && items[index].name.CompareNoCase(esdName) != 0)
        ++index;
    // The search has run to the end, so index is not a valid position and items[index] must not be
    // used.
    const bool isNew = index == items.Count();
    CifDataItem added;
    if (isNew) {
        added.SetName(esdName, {});
        dictionary.BindItemAttributes(added);
    }
    CifDataItem &esd = isNew ? added : items[index];

    bool isUsed = false;
    const ReVarCifArray<CifItemValue> &numbers = items[numericItem].values;
    for (int row = 0; row < numbers.Count(); ++row) {
        const CifString uncertainty = UncertaintyIn(numbers[row].rawText);
        if (uncertainty.empty())
            continue;
        isUsed = true;
        // An existing column may be shorter than the numbers, and the access by row below throws
        // beyond its end.
        esd.FillRows(numbers.Count());
        CifItemValue &value = esd.values[row];
        // An uncertainty that the file gives in its own column takes precedence over the one in
        // brackets, even if both are the same.
        if (value.IsPresent())
            block.ReportMessage(CifDataBlock::kWarning, -1,
                                "Duplicate Values '" + value.rawText + "' and '" + uncertainty + "' of item '"
                                    + esd.name + "'");
        else
            value.SetValue(esd.type, kCifPresent, uncertainty);
    }
    // True is kept for a new column. Values filled into an existing one give false, and a new
    // column without any uncertainty is dropped.
    if (!isNew || !isUsed)
        return false;
    // Waits until the loop is over, because inserting may move the items and would leave the
    // reference to the numbers dangling. Columns behind the numeric one move up by one, so
    // positions kept by the caller have to be adjusted.
    items.Insert(numericItem + 1, std::move(added));
    return true;
}
