// Categories in the text: runs of names with one value each, and loops.

#include "cif/cifdatablock.h"
#include "cif/ciffileio.h"

namespace {

/// "_category" or "_category.item"
bool IsOfCategory(std::string_view itemName, const CifString &category)
{
    // The index just behind the underscore and the category: 5 for "cell", where "_cell.length_a"
    // has its point. The item name must not be empty, since substr(1) would throw. Once the texts
    // agree, the name has at least this length, so the index is valid.
    const size_t end = category.size() + 1;
    return CifCompareNoCase(itemName.substr(1, category.size()), category) == 0
           && (itemName.size() == end || itemName[end] == '.');
}

bool HasKeyword(std::string_view itemName, const CifString &category)
{
    // At least one character must follow the point: "_cell." has 6 characters, no more than 4 + 2,
    // and is refused.
    return IsOfCategory(itemName, category) && itemName.size() > category.size() + 2;
}

} // namespace

/// A name without a point has no category. Where the dictionary knows it as an alias, as
/// most names of structures of small molecules, the name in the dictionary takes its place.
CifString CifFileIo::ItemName() const
{
    const bool hasCategory = token.find('.') != token.npos;
    return hasCategory || canonicalName.find('.') == canonicalName.npos ? token : canonicalName;
}

// Remembers names without regard to case. A repetition is reported, but parsing goes on.
void CifFileIo::RegisterCategory(const CifString &itemName, const CifString &category, CifDataBlock &block)
{
    const auto isSame = [&](const CifString &used) { return used.CompareNoCase(category) == 0; };
    if (std::any_of(mUsedCategories.begin(), mUsedCategories.end(), isSame))
        ReportError(block, "Repeated category '" + category + "' at item name '" + itemName + "'");
    else
        mUsedCategories.Append(category);
}

/// Gives the position of the new item, or -1 for a name that the category has.
int CifFileIo::AddItem(const CifDataBlock *dictionary, CifDataBlock &block, CifCategory &category)
{
    const CifString itemName = ItemName();
    // Cuts "_cell.length_a" to "length_a"; a name outside the category stays whole. The view
    // points into itemName, which therefore has to live as long as it.
    const std::string_view keyword = HasKeyword(itemName, category.name)
                                         ? std::string_view(itemName).substr(category.name.size() + 2)
                                         : std::string_view(itemName);
    const bool isAlias = canonicalName.CompareNoCase(token) != 0;
    CifDataItem item;
    item.SetNames(category.name, keyword, isAlias ? std::string_view(token) : std::string_view());
    const auto isSame = [&](const CifDataItem &other) { return other.keyword.CompareNoCase(keyword) == 0; };
    // The caller still has to read the values of a refused name, or they would be taken for those
    // of the next.
    if (std::any_of(category.items.begin(), category.items.end(), isSame)) {
        ReportError(block, "Duplicate item names");
        return -1;
    }
    // A block that is its own dictionary is still being read, so nothing is looked up in it.
    if (dictionary && dictionary != &block)
        dictionary->BindItemAttributes(item);
    category.items.Append(std::move(item));
    return category.items.Count() - 1;
}

// Takes text, status and line from the current token, so it must be called before the next one is
// read.
CifItemValue CifFileIo::ValueFor(const CifDataItem &item) const
{
    CifItemValue value(item.type, 1, item.caseSensitive);
    value.SetValue(item.type, valueStatus, token);
    value.line = tokenLine;
    return value;
}

// Expects the loop keyword or the first item name as the current token and leaves the first token
// behind the category as the current one.
CifCategory CifFileIo::ParseCategory(const CifDataBlock *dictionary, CifDataBlock &block)
{
    CifCategory category;
    if (code == kLoop)
        ParseLoop(dictionary, block, category);
    else
        ParseItemPairs(dictionary, block, category);
    return category;
}

void CifFileIo::ParseItemPairs(const CifDataBlock *dictionary, CifDataBlock &block, CifCategory &category)
{
    category.SetNameFromItem(ItemName());
    // MergeCategory looks at this to decide whether a later run may continue the row.
    category.endsInRun = true;
    bool isRegistered = false;
    do {
        // Plain names may go on with a row.
        if (!isRegistered && HasKeyword(token, category.name)) {
            RegisterCategory(token, category.name, block);
            isRegistered = true;
        }
        // The name is in the current token, so the item is added before the value is read. The
        // value is read for a duplicate name too, which skips it.
        const int index = AddItem(dictionary, block, category);
        const bool hasValue = NextToken(block, dictionary) == kValue;
        if (index >= 0) {
            CifDataItem &item = category.items[index];
            if (hasValue)
                item.AppendValue(ValueFor(item));
            else
                item.FillRows(1);
        }
        if (!hasValue) {
            ReportError(block, "Item value expected");
            // The token in place of the value may be the next item name. Given back, it is read
            // again by the call below.
            GiveBack();
        }
        NextToken(block, dictionary);
    } while (code == kItemName && IsOfCategory(ItemName(), category.name));
}

void CifFileIo::ParseLoop(const CifDataBlock *dictionary, CifDataBlock &block, CifCategory &category)
{
    // Without names the category stays empty, and AddParsedCategory drops it.
    if (NextToken(block, dictionary) != kItemName) {
        ReportError(block, "Item name expected");
        return;
    }
    // Has an entry for each name, even a refused one, so that the values stay under their own
    // names.
    std::vector<int> columns; // items, or -1 for a name that does not count
    for (bool isRegistered = false; code == kItemName; NextToken(block, dictionary)) {
        const CifString itemName = ItemName();
        const bool isPlain = itemName.find('.') == itemName.npos;
        // The first name sets the category. If it was plain, the first name with a point sets it
        // anew; after a name with a keyword it is settled, and later names are measured by it.
        if (!isRegistered && (!isPlain || columns.empty())) {
            category.SetNameFromItem(itemName);
            isRegistered = HasKeyword(itemName, category.name);
            if (isRegistered)
                RegisterCategory(itemName, category.name, block);
            for (CifDataItem &item : category.items) // plain names before the first that tells
                item.SetNames(category.name, CifString(item.keyword), {});
        }
        if (isPlain || HasKeyword(itemName, category.name)) {
            columns.push_back(AddItem(dictionary, block, category));
        } else {
            ReportError(block, "Item name '" + itemName + "' is not in the same category group '"
                                   + category.name + "'");
            columns.push_back(-1);
        }
    }
    if (code == kEnd)
        ReportError(block, "Item value expected");

    // Values go round the columns: with 3 names the fifth value belongs to column 1 of the second
    // row. Values of a refused column are read and dropped.
    size_t column = 0;
    while (code == kValue) {
        if (columns[column] >= 0) {
            CifDataItem &item = category.items[columns[column]];
            CifItemValue value = ValueFor(item);
            if (item.elementCount > 1) {
                CifItemValue list(item.type, item.elementCount, item.caseSensitive);
                list.AppendElement(std::move(value));
                // The count is tested before a token is read, so a full list leaves the next value
                // alone. When the values end early, the list stays short.
                while (list.list->Count() < item.elementCount && NextToken(block, dictionary) == kValue)
                    list.AppendElement(ValueFor(item));
                value = std::move(list);
            }
            item.values.Append(std::move(value));
        }
        column = (column + 1) % columns.size();
        // A list that ended early has already read the token behind the loop, which another call
        // would lose.
        if (code == kValue)
            NextToken(block, dictionary);
    }
    // Back at column 0 the last row is complete. With 3 names and 7 values the column is 1, and
    // the last row is filled up below.
    if (column == 0)
        return;
    ReportError(block, "Number of item values does not match number of item names");
    const int rows = category.RowCount();
    for (CifDataItem &item : category.items)
        item.FillRows(rows);
}
