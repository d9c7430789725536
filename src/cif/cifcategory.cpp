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
    if (open == text.npos || open + 1 >= text.size() || text[open + 1] < '0' || text[open + 1] > '9')
        return {};
    CifString uncertainty(text.substr(open + 1, text.find(')', open) - open - 1));
    uncertainty.NormalizeSpace();
    return uncertainty;
}

} // namespace

int CifCategory::RowCount() const
{
    int rows = 0;
    for (const CifDataItem &item : items)
        rows = std::max(rows, item.values.Count());
    return rows;
}

int CifCategory::FindItem(std::string_view keyword) const
{
    for (int i = 0; i < items.Count(); ++i)
        if (items[i].keyword.CompareNoCase(keyword) == 0)
            return i;
    const size_t bracket = keyword.find('[');
    if (bracket != keyword.npos)
        for (int i = 0; i < items.Count(); ++i)
            if (items[i].elementCount > 1 && items[i].keyword.CompareNoCase(keyword.substr(0, bracket)) == 0)
                return i;
    return -1;
}

int CifCategory::GetItemType(int item) const
{
    return items.Holds(item) ? items[item].type : int(kCifNoItem);
}

void CifCategory::SetNameFromItem(std::string_view itemName)
{
    if (!itemName.empty() && itemName.front() == '_')
        itemName.remove_prefix(1);
    name = CifString(itemName.substr(0, itemName.find('.')));
}

void CifCategory::Clear()
{
    items.Clear();
    keyNames.Clear();
    ForgetKeys();
}

void CifCategory::RemoveRow(int row)
{
    ForgetKeys();
    for (CifDataItem &item : items)
        item.values.Erase(row);
}

// --- items that the reader adds

CifDataItem CifCategory::NewItem(const CifDataBlock &dictionary, std::string_view itemName,
                                 const CifItemValue &value) const
{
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
    if (dictionary.MapTempItemName(name, placeholder, itemName) >= kCifNoRow)
        return;
    CifString fullName = MakeItemName(name, itemName);
    fullName.ToLower();
    const CifItemValue *const mandatory = dictionary.GetMandatoryCode(fullName);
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
        if (isImplicit)
            items.Append(NewItem(dictionary, itemName, CifItemValue(true, frameName)));
        else
            block.ReportMessage(CifDataBlock::kError, line, subject + "is missing");
        return;
    }
    for (CifItemValue &value : items[index].values) {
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

std::string CifCategory::KeyOfRow(const TKeyColumns &columns, int row) const
{
    std::string key;
    for (const TKeyColumn &column : columns)
        items[column.item].AppendKey(key, row, column.caseSensitive);
    return key;
}

/// The first row with each key. Rows at the end are added when they have come.
const std::unordered_map<std::string, int> &CifCategory::RowsByKey(const TKeyColumns &columns)
{
    if (mRowsByKey.columns != columns)
        mRowsByKey = {columns, {}, 0};
    for (const int rows = RowCount(); mRowsByKey.rows < rows; ++mRowsByKey.rows)
        mRowsByKey.firstRow.emplace(KeyOfRow(columns, mRowsByKey.rows), mRowsByKey.rows);
    return mRowsByKey.firstRow;
}

bool CifCategory::TellRowsApart(const ReVarCifArray<CifString> &keys)
{
    return keys.Count() > 1 || (keys.Count() == 1 && keys[0].CompareNoCase("datablock_id") != 0);
}

void CifCategory::CheckKeys(CifCategory &other, const ReVarCifArray<CifString> &keys, CifDataBlock &block,
                            int line)
{
    if (keys.IsEmpty() || items.IsEmpty() || other.items.IsEmpty())
        return;
    const bool isSame = this == &other;

    TKeyColumns columns, otherColumns;
    for (const CifString &key : keys) {
        const int item = FindItem(key);
        if (item < 0) {
            block.ReportMessage(CifDataBlock::kError, line,
                                "Category key '" + MakeItemName(name, key) + "' is missing");
            return;
        }
        columns.push_back({item, items[item].caseSensitive});
    }
    const auto reportMissingValue = [&](const CifString &key) {
        block.ReportMessage(CifDataBlock::kError, line,
                            "Category key value of item '" + MakeItemName(name, key) + "' is missing");
    };
    for (int i = 0; i < keys.Count() && !isSame; ++i) {
        const int item = other.FindItem(keys[i]);
        if (item < 0)
            return reportMissingValue(keys[i]);
        otherColumns.push_back({item, columns[i].caseSensitive});
    }
    const int rows = RowCount();
    for (int row = 0; row < rows; ++row)
        for (int i = 0; i < keys.Count(); ++i)
            if (items[columns[i].item].GetValueStatus(row) == kCifUnknown)
                reportMissingValue(keys[i]);

    if (!TellRowsApart(keys))
        return;

    // Of the other category the rows are known; of this one they come to be known on the way.
    std::unordered_map<std::string, int> earlier;
    const auto &known = isSame ? earlier : other.RowsByKey(otherColumns);
    const bool allCount = keys.Count() == other.items.Count();
    std::vector<int> merged;
    bool isCompared = true;
    for (int row = 0; row < rows; ++row) {
        std::string key = KeyOfRow(columns, row);
        const auto found = known.find(key);
        if (found != known.end() && isCompared) {
            MergeRow(row, other, found->second, keys, allCount, block, line);
            merged.push_back(row);
            isCompared = false;
            continue;
        }
        if (isSame && found == known.end())
            earlier.emplace(std::move(key), row);
        isCompared = true;
    }
    if (!merged.empty())
        for (CifDataItem &item : items)
            item.values.EraseAll(merged);
}

void CifCategory::MergeRow(int row, CifCategory &other, int otherRow, const ReVarCifArray<CifString> &keys,
                           bool allCount, CifDataBlock &block, int line)
{
    struct TPair {
        const CifDataItem *item;
        const CifItemValue *value;
        CifItemValue *other;
        bool Differs() const
        {
            return value->IsPresent() && other->IsPresent()
                   && value->rawText.CompareNoCase(other->rawText) != 0;
        }
    };
    // An item that only this category has joins the other, so that its value is not lost.
    std::vector<int> counterparts;
    for (const CifDataItem &item : items) {
        int counterpart = other.FindItem(item.keyword);
        if (counterpart < 0) {
            CifDataItem joining;
            joining.CopyAttributes(item);
            joining.FillRows(other.RowCount());
            other.items.Append(std::move(joining));
            counterpart = other.items.Count() - 1;
        }
        counterparts.push_back(counterpart);
    }
    std::vector<TPair> pairs;
    for (int i = 0; i < items.Count(); ++i)
        if (items[i].values.Holds(row) && other.items[counterparts[i]].values.Holds(otherRow))
            pairs.push_back(
                {&items[i], &items[i].values[row], &other.items[counterparts[i]].values[otherRow]});

    const auto report = [&](const CifString &value, const CifString &item) {
        block.ReportMessage(CifDataBlock::kWarning, line,
                            "Duplicate key values '" + value + "' of item '" + item + "' are detected");
    };
    if (std::none_of(pairs.begin(), pairs.end(), [](const TPair &pair) { return pair.Differs(); }))
        for (const CifString &key : keys) {
            CifString value;
            items[FindItem(key)].GetValueText(row, 0, value);
            report(value, key);
        }
    for (const TPair &pair : pairs) {
        if (pair.Differs() && (allCount || !IsBookkeeping(pair.item->keyword)))
            report(pair.value->rawText, pair.item->name);
        if (pair.value->IsPresent() && !pair.other->IsPresent())
            *pair.other = *pair.value;
    }
}

// --- uncertainties

bool CifCategory::SplitUncertainty(const CifDataBlock &dictionary, CifDataBlock &block,
                                   const CifString &esdName, int numericItem)
{
    int index = 0;
    while (index < items.Count() && items[index].name.CompareNoCase(esdName) != 0)
        ++index;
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
        esd.FillRows(numbers.Count());
        CifItemValue &value = esd.values[row];
        if (value.IsPresent())
            block.ReportMessage(CifDataBlock::kWarning, -1,
                                "Duplicate Values '" + value.rawText + "' and '" + uncertainty + "' of item '"
                                    + esd.name + "'");
        else
            value.SetValue(esd.type, kCifPresent, uncertainty);
    }
    if (!isNew || !isUsed)
        return false;
    items.Insert(numericItem + 1, std::move(added));
    return true;
}
