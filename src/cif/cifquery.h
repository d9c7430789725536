#pragma once

#include "cif/cifcategory.h"

// A small query over the categories of a data block. CifDataBlock::JoinCategories
// makes the table, CifCategory::FilterRows keeps the rows that meet the conditions.

/// Compares a column with a constant, or with another column of the same row.
class CifJoinCondition {
public:
    enum Connector { kOr = 0, kAnd = 1 };
    /// A null value has no text to compare; two of them are equal when both are "?" or both ".".
    enum Operator {
        kEqual = 1,
        kDiffers = 6,
        kMatchesNot = 7, ///< a pattern with the wildcard '%'
        kMatches = 8,
        kIsUnknown = 9, // these look at the first value alone
        kIsNotUnknown = 10,
        kIsNotInapplicable = 11,
        kIsInapplicable = 12,
        kPassedChecks = 13,
        kFailedCheck = 14,
    };

    static bool Test(int operation, const CifItemValue *first, const CifItemValue *second,
                     bool caseSensitive);

    int connector = kAnd; ///< to the conditions before it; And binds more tightly
    CifString category, item;
    int operation = 0;
    std::optional<CifItemValue> value;
    CifString secondCategory, secondItem; ///< instead of the value
};

class CifQuery {
public:
    void AddSelection(const CifString &category, const CifString &item);
    void AddCategory(const CifString &category);
    void AddCondition(int connector, const CifString &category, const CifString &item, int operation,
                      std::optional<CifItemValue> value);
    void Clear() { *this = {}; }

    /// Whether the result of a join needs this column.
    bool Wants(std::string_view category, std::string_view item) const;

    struct TColumn {
        CifString category, item;
    };
    ReVarCifArray<TColumn> selections; ///< none for all columns
    ReVarCifArray<CifString> categories;
    ReVarCifArray<CifJoinCondition> conditions;
};

/// A leaf holds the index of a condition, an inner node the connector of its children.
struct ConditionNode {
    int number = -1;
    std::unique_ptr<ConditionNode> left, right;
};

/// The conditions from the start to the last, of which there must be one. Moves the
/// start past them.
std::unique_ptr<ConditionNode> BuildConditionTree(const CifQuery &query, int &start);
bool EvaluateConditionTree(const ConditionNode &node, const CifCategory &result, int row,
                           const CifQuery &query);
bool EvaluateConditionOnRow(const CifCategory &result, int row, const ReVarCifArray<CifString> &searched,
                            const CifJoinCondition &condition);
