#pragma once

#include "cif/cifdatablock.h"

#include <map>
#include <regex.h>
#include <unordered_set>

/// A type construct, compiled once. It sees bytes, in every language of the system.
class CifPattern {
public:
    explicit CifPattern(const CifString &construct);
    ~CifPattern();
    CifPattern(const CifPattern &) = delete;
    CifPattern &operator=(const CifPattern &) = delete;

    bool IsValid() const { return mValid; }
    /// Length of the first match, 0 for none; of a long text only a match at its beginning.
    int MatchLength(const CifString &text);

private:
    CifString mConstruct;
    regex_t mExpression;
    bool mValid;
    std::unique_ptr<CifPattern> mFromStart;
};

/// What a dictionary demands of the values of one item.
struct CifItemRules {
    struct TRange {
        std::optional<double> minimum, maximum;
        bool Accepts(double number) const;
    };
    bool hasValues = false, hasRanges = false;
    std::unordered_set<std::string> values, foldedValues;
    std::vector<TRange> ranges;
};

/// The values of an item, to look for one among them.
struct CifValueSet {
    explicit CifValueSet(const CifDataItem &item);
    bool Holds(const CifItemValue &value) const;

private:
    std::string KeyOf(const CifItemValue &value) const;

    bool caseSensitive;
    int type;
    std::unordered_set<std::string> texts;
    std::unordered_set<double> numbers;
};

struct CifLookup {
    using TColumn = std::pair<std::string_view, std::string_view>; ///< both from literals
    std::map<TColumn, std::unordered_map<std::string, std::vector<int>>> rows;
    std::unordered_map<std::string, CifItemRules> rules;
    std::map<std::pair<int, int>, CifValueSet> values;
    std::unordered_map<std::string, CifCategoryIndex> items;
    std::unordered_map<std::string, ReVarCifArray<CifString>> keys; ///< of categories

    // These stay.
    std::vector<std::unique_ptr<CifPattern>> patterns; ///< of the type constructs
    std::unordered_set<std::string> unknownItems;      ///< reported once, not for each value
};
