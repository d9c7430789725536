/*
 * Answers a query in two steps. JoinCategories combines the rows of the queried categories and
 * copies the columns that the query wants; FilterRows then removes the rows for which the
 * condition tree is false. The leaves of the tree are indexes into the conditions of the query, so
 * the query must not change while the tree is in use. Joined columns bear their full names, by
 * which FindResultItem finds them again for each condition. SelectRows does it all for one
 * category and one comparison.
 */
#include "cif/cifquery.h"

#include "cif/cifdatablock.h"

namespace {

CifString Lower(CifString text)
{
    text.ToLower();
    return text;
}

bool IsColumn(const CifString &columnCategory, const CifString &columnItem, std::string_view category,
              std::string_view item)
{
    return columnCategory.CompareNoCase(category) == 0 && columnItem.CompareNoCase(item) == 0;
}

/// Items of a joined category have their full names as keywords.
const CifDataItem *FindResultItem(const CifCategory &result, const CifString &category, const CifString &item)
{
    // A column fits by its keyword under the name of the result, or by a full name such as
    // "_cell.length_a" as the join writes it. The first that fits is taken.
    for (const CifDataItem &column : result.items)
        if (IsColumn(result.name, column.keyword, category, item)
            || column.keyword.CompareNoCase(MakeItemName(category, item)) == 0)
            return &column;
    return nullptr;
}

} // namespace

// --- conditions

bool CifJoinCondition::Test(int operation, const CifItemValue *first, const CifItemValue *second,
                            bool caseSensitive)
{
    // A missing value meets no condition, not even kDiffers or kIsNotUnknown.
    if (!first)
        return false;
    // These operations look at the status alone and must come before the test of the second value,
    // which they do not need.
    switch (operation) {
    case kIsUnknown: return first->status == kCifUnknown;
    case kIsNotUnknown: return first->status != kCifUnknown;
    case kIsNotInapplicable: return first->status != kCifNotApplicable;
    case kIsInapplicable: return first->status == kCifNotApplicable;
    case kPassedChecks: return first->IsPresent() || first->IsNull();
    case kFailedCheck: return first->status > kCifNotApplicable;
    }
    // Values of different types are not comparable: kEqual and kDiffers are both false for them.
    if (!second || first->type != second->type)
        return false;

    const bool hasNull = first->IsNull() || second->IsNull();
    // With a null on one side only the statuses count, so "?" differs from "." and from a text.
    // Otherwise the raw texts are compared, for numbers too: "1.0" and "1.00" are not equal.
    const auto isEqual = [&] {
        if (hasNull)
            return first->status == second->status;
        return caseSensitive ? first->rawText == second->rawText
                             : first->rawText.CompareNoCase(second->rawText) == 0;
    };
    // For nulls and numbers both pattern operations are false, so kMatchesNot is not simply the
    // opposite of kMatches.
    const bool isText = !hasNull && first->type == kCifText;
    switch (operation) {
    case kEqual: return isEqual();
    case kDiffers: return !isEqual();
    case kMatchesNot: return isText && !first->rawText.MatchWildcard(second->rawText);
    case kMatches: return isText && first->rawText.MatchWildcard(second->rawText);
    }
    return false;
}

// And joins the tree so far with the next leaf; Or takes all the rest as its right side. "0 and 1
// or 2 and 3" becomes Or(And(0, 1), And(2, 3)). The connector of the very first condition is not
// read, as nothing stands before it.
std::unique_ptr<ConditionNode> BuildConditionTree(const CifQuery &query, int &start)
{
    const auto leaf = [&start] {
        auto node = std::make_unique<ConditionNode>();
        node->number = start++;
        return node;
    };
    std::unique_ptr<ConditionNode> tree = leaf();
    while (start < query.conditions.Count()) {
        auto node = std::make_unique<ConditionNode>();
        node->number = query.conditions[start].connector;
        node->left = std::move(tree);
        // The connector was read above, before either call moves the start past its condition.
        node->right = node->number == CifJoinCondition::kAnd ? leaf() : BuildConditionTree(query, start);
        tree = std::move(node);
    }
    return tree;
}

bool EvaluateConditionTree(const ConditionNode &node, const CifCategory &result, int row,
                           const CifQuery &query)
{
    // Inner nodes have both children, so a missing left one marks a leaf.
    if (!node.left)
        return EvaluateConditionOnRow(result, row, query.categories, query.conditions[node.number]);
    const bool left = EvaluateConditionTree(*node.left, result, row, query);
    const bool right = EvaluateConditionTree(*node.right, result, row, query);
    return node.number == CifJoinCondition::kAnd ? left && right : left || right;
}

bool EvaluateConditionOnRow(const CifCategory &result, int row, const ReVarCifArray<CifString> &searched,
                            const CifJoinCondition &condition)
{
    const auto valueOf = [&](const CifString &category, const CifString &item, bool &caseSensitive) {
        // This comparison is exact. It works because CifQuery turns the names to lower case when
        // it stores them; names put there in another way must be lower case too.
        const bool isSearched = std::find(searched.begin(), searched.end(), category) != searched.end();
        const CifDataItem *const column = isSearched ? FindResultItem(result, category, item) : nullptr;
        caseSensitive = column && column->caseSensitive;
        // A column too short for the row gives no value, and Test then answers false.
        return column && column->values.Holds(row) ? &column->values[row] : nullptr;
    };
    bool caseSensitive = false, ofSecond = false;
    const CifItemValue *const value = valueOf(condition.category, condition.item, caseSensitive);
    // A constant goes before a second column. Case matters as the first column says, whatever the
    // second one has.
    const CifItemValue *other = condition.value ? &*condition.value : nullptr;
    if (!other && !condition.secondCategory.empty())
        other = valueOf(condition.secondCategory, condition.secondItem, ofSecond);
    return CifJoinCondition::Test(condition.operation, value, other, caseSensitive);
}

// --- queries

void CifQuery::AddSelection(const CifString &category, const CifString &item)
{
    selections.Append({Lower(category), Lower(item)});
}

void CifQuery::AddCategory(const CifString &category)
{
    categories.Append(Lower(category));
}

void CifQuery::AddCondition(int connector, const CifString &category, const CifString &item, int operation,
                            std::optional<CifItemValue> value)
{
    conditions.Append({connector, Lower(category), Lower(item), operation, std::move(value), {}, {}});
}

bool CifQuery::Wants(std::string_view category, std::string_view item) const
{
    // Columns used by conditions alone are wanted as well, since FilterRows needs them in the
    // result.
    return selections.IsEmpty()
           || std::any_of(
               selections.begin(), selections.end(),
               [&](const TColumn &column) { return IsColumn(column.category, column.item, category, item); })
           || std::any_of(conditions.begin(), conditions.end(), [&](const CifJoinCondition &condition) {
                  return IsColumn(condition.category, condition.item, category, item)
                         || IsColumn(condition.secondCategory, condition.secondItem, category, item);
              });
}

// One category that the block lacks leaves the whole query without a result, as does a query
// without categories.
std::optional<CifCategory> CifDataBlock::JoinCategories(const CifQuery &query) const
{
    std::optional<CifCategory> result;
    for (const CifString &searched : query.categories) {
        const CifCategory *const category = Category(searched);
        if (!category)
            return {};
        if (!result)
            result.emplace();
        else
            result->name += '.';
        result->name += category->name;

        // The rows so far stand in blocks, one for each row of this category.
        const int earlierItems = result->items.Count();
        // Earlier columns are repeated as a whole, new values one by one. Earlier rows A, B and
        // new rows 1, 2, 3 give A B A B A B beside 1 1 2 2 3 3. For the first category the count
        // is 1, so its values are copied once.
        const int earlierRows = earlierItems > 0 ? result->RowCount() : 1, rows = category->RowCount();
        // The first block is already there, hence the start at row 1. Each value is copied before
        // it is appended to the array it comes from, which may have to move its storage.
        for (int i = 0; i < earlierItems; ++i)
            for (int row = 1; row < rows; ++row)
                for (int earlier = 0; earlier < earlierRows; ++earlier)
                    result->items[i].values.Append(CifItemValue(result->items[i].values[earlier]));
        for (const CifDataItem &item : category->items) {
            if (!query.Wants(category->name, item.keyword))
                continue;
            CifDataItem column;
            // The full name keeps apart items that have the same keyword in two categories.
            column.keyword = MakeItemName(category->name, item.keyword);
            column.type = item.type;
            column.caseSensitive = item.caseSensitive;
            for (const CifItemValue &value : item.values)
                for (int earlier = 0; earlier < earlierRows; ++earlier)
                    column.values.Append(value);
            result->items.Append(std::move(column));
        }
    }
    return result;
}

// The result holds the column of the condition beside the selected one. The value needs the type
// of that column, or no row is kept.
std::optional<CifCategory> CifDataBlock::SelectRows(const CifItemValue &value, const char *conditionItem,
                                                    const char *category, const char *selectedItem) const
{
    CifQuery query;
    query.AddSelection(category, selectedItem);
    query.AddCategory(category);
    query.AddCondition(CifJoinCondition::kAnd, category, conditionItem, CifJoinCondition::kEqual, value);
    std::optional<CifCategory> result = JoinCategories(query);
    if (result)
        result->FilterRows(query);
    return result;
}

void CifCategory::FilterRows(const CifQuery &query)
{
    // The query needs at least one condition, since the tree begins with a leaf for it.
    int start = 0;
    const std::unique_ptr<ConditionNode> conditions = BuildConditionTree(query, start);
    // Rows are only noted here and erased together afterwards, so the row numbers stay valid while
    // the conditions are evaluated.
    std::vector<int> removed;
    for (int row = 0, rows = RowCount(); row < rows; ++row)
        if (!EvaluateConditionTree(*conditions, *this, row, query))
            removed.push_back(row);
    ForgetKeys();
    for (CifDataItem &item : items)
        item.values.EraseAll(removed);
}
