// How the categories of a file come into a data block, one after the other.

#include "cif/cifdatablock.h"
#include "cif/ciflookup.h"

namespace {

bool IsEmptyRow(const CifCategory &category, int row)
{
    // A column that ends before the row counts as null there. Without any items the answer is
    // true.
    return std::all_of(category.items.begin(), category.items.end(), [row](const CifDataItem &item) {
        return !item.values.Holds(row) || item.values[row].IsNull();
    });
}

} // namespace

// Trims the parsed category and gives it the names of its frames and its block before it merges.
// They must be in place by then, because MergeCategory checks keys and appends whole columns.
void CifDataBlock::AddParsedCategory(CifDataBlock &dictionary, bool validate, int line, int fileOffset,
                                     CifCategory category, const CifString &blockName,
                                     const CifString &categoryFrame, const CifString &itemFrame)
{
    const int rows = category.RowCount();
    // The count is from before the removal, so the loop must stop once a row is gone: the rows
    // behind it have moved up.
    for (int row = 0; row < rows; ++row)
        if (IsEmptyRow(category, row)) {
            category.RemoveRow(row); // the first alone
            break;
        }
    // Comes before the frame names are added, so that they never become the sole content of a
    // category without rows.
    if (category.RowCount() == 0)
        return;

    const auto addFrame = [&](const char *placeholder, const CifString &frame) {
        if (frame.empty())
            return;
        if (dictionary.Describes(*this))
            category.AddTextItem(dictionary, placeholder, frame);
        else
            category.AddMandatoryItem(dictionary, *this, placeholder, frame, line);
    };
    addFrame("temp.name", itemFrame);
    addFrame("temp.category_id", categoryFrame);

    // A datablock category with an id of its own names its block already; one without an id still
    // gets the datablock_id.
    const bool isDataBlock = category.name.CompareNoCase("datablock") == 0 && category.FindItem("id") >= 0;
    if (!blockName.empty() && !isDataBlock)
        category.AddTextItem(dictionary, "datablock_id", blockName);
    if (category.name.CompareNoCase("category") == 0 || category.name.CompareNoCase("item") == 0)
        category.AddIntegerItem(dictionary, "file_offset", fileOffset);
    MergeCategory(dictionary, std::move(category), validate, line);
}

// Takes one of three ways: a new category is inserted, a run of plain names goes on with the last
// row, or the rows are appended below the old ones.
void CifDataBlock::MergeCategory(CifDataBlock &dictionary, CifCategory category, bool validate, int line)
{
    if (category.items.IsEmpty())
        return;
    // Goes first, since tables made from the old content would not know the rows that come now.
    ForgetLookup();
    const bool describesItself = dictionary.Describes(*this);
    // Serves both cases: the place to insert a new name, or the index of the category that has it.
    const int position = FindCategoryPosition(category.name);

    if (FindCategory(category.name) < 0) {
        // Taken before the insertion, so it keeps the order of arrival whatever the position: the
        // first category gets 0, the third 2.
        category.ordinal = categories.Count();
        if (!describesItself) {
            if (auto keys = dictionary.GetCategoryKeys(category.name); !keys.IsEmpty())
                category.keyNames = std::move(keys);
            category.CheckKeys(category, category.keyNames, *this, line);
        }
        categories.Insert(position, std::move(category));
        if (!validate)
            return;
        // Has to follow the insertion, because CheckValue gets its item by positions in this
        // block.
        for (int item = 0; item < categories[position].items.Count(); ++item)
            for (CifItemValue &value : categories[position].items[item].values)
                CheckValue(dictionary, value, position, item, line);
        return;
    }

    CifCategory &existing = categories[position];
    // Plain names of one row may stand apart in the file.
    const bool isPlainRun = category.endsInRun && category.HasPlainNames();
    if (isPlainRun && existing.ContinueRow(category)) {
        for (const CifDataItem &item : category.items) {
            const int target = existing.FindItem(item.keyword);
            // ContinueRow has put the value at the end of the column, so the last one is the one
            // to check.
            if (validate)
                CheckValue(dictionary, existing.items[target].values.Last(), position, target, line);
        }
        return;
    }
    // The error does not stop the merge: the values follow as new rows.
    if (isPlainRun)
        ReportMessage(kError, category.LineOf(0), "Repeated category '" + category.name + '\'');
    existing.endsInRun = category.endsInRun;
    if (!describesItself) {
        // Both sides are measured by the keys of the category already here, not by those of the
        // newcomer.
        category.CheckKeys(category, existing.keyNames, *this, line);
        category.CheckKeys(existing, existing.keyNames, *this, line);
    }
    // Both counts are needed before a column changes, as the loop below empties one side and
    // lengthens the other.
    const int oldRows = existing.RowCount(), newRows = category.RowCount();
    for (CifDataItem &item : category.items) {
        const int target = existing.FindItem(item.keyword);
        if (target < 0) {
            // A new column needs fill for the old rows in front of its values. With 3 old rows,
            // rows 0 to 2 are filled and the first value lands in row 3.
            ReVarCifArray<CifItemValue> values = std::exchange(item.values, {});
            item.FillRows(oldRows);
            for (CifItemValue &value : values)
                item.values.Append(std::move(value));
            existing.items.Append(std::move(item));
            continue;
        }
        // A short column is brought to the common length first, so that the new values start in
        // the same row in each column.
        existing.items[target].FillRows(oldRows);
        int row = oldRows;
        for (CifItemValue &value : item.values)
            StoreValue(dictionary, std::move(value), position, target, row++, validate, line);
    }
    // Reaches the columns that the newcomer lacks: with 3 old and 2 new rows all end at 5.
    for (CifDataItem &item : existing.items)
        item.FillRows(oldRows + newRows);
}

int CifDataBlock::StoreValue(CifDataBlock &dictionary, CifItemValue value, int category, int item, int row,
                             bool check, int line)
{
    if (!categories.Holds(category))
        return kCifNoCategory;
    if (!categories[category].items.Holds(item))
        return kCifNoItem;
    if (check)
        CheckValue(dictionary, value, category, item, line);
    CifDataItem &column = categories[category].items[item];
    // A line of -1 lets the default of the column replace a null value. This follows the check,
    // which therefore sees the null.
    if (line == -1 && value.IsNull() && column.defaultValue)
        value.SetValue(value.type, column.defaultValue->status, column.defaultValue->rawText);
    // Read before the value is moved away. A status beyond kCifNotApplicable is returned in place
    // of the result of the insertion.
    const int status = value.status;
    const int result = column.InsertValue(row, std::move(value));
    return status > kCifNotApplicable ? status : result;
}
