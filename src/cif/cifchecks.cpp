// Checks of single values against the dictionary: the pattern of their type, their
// presence in parent items, their place in an enumeration or a range.

#include "cif/cifdatablock.h"
#include "cif/ciflookup.h"

// Gives 1 for a value that passes, 0 for one that fails, or the code of whatever stopped the
// check. A line of -1 asks for the check of a complete block, which adds the parents. A failing
// value is changed: it loses the flag of the failed check and takes a new status, while its text
// stays.
int CifDataBlock::CheckValue(CifDataBlock &dictionary, CifItemValue &value, int category, int item, int line)
{
    // Elements are judged one by one against the same column, and the smallest result stands for
    // the list, so a single 0 outweighs any number of 1s. An empty list gives 1.
    if (value.list) {
        int result = 1;
        for (CifItemValue &element : *value.list)
            result = std::min(result, CheckValue(dictionary, element, category, item, line));
        return result;
    }
    // A null passes before the positions are looked at, so it gives 1 even for a category or item
    // that does not exist.
    if (value.IsNull())
        return 1;
    if (!categories.Holds(category))
        return kCifNoCategory;
    if (!categories[category].items.Holds(item))
        return kCifNoItem;
    const CifDataItem &column = categories[category].items[item];
    // The line of the value itself is the better one for a report, but -1 has to survive, as it
    // selects the parent check below.
    if (line != -1 && value.line > 0)
        line = value.line;
    // When the block is its own dictionary, this clears the tables that RulesFor refers into, so
    // the reference to the rules must not be used after a call.
    const auto fail = [&](CifItemValue::Flag flag, int status) {
        value.SetFlag(flag, false);
        value.status = status;
        if (dictionary.Describes(*this))
            ForgetLookup(); // the value may be one of its rules
        return 0;
    };

    // Until its end a dictionary that describes itself knows neither its types nor its links.
    if ((line == -1 || !dictionary.Describes(*this)) && !CheckValuePattern(dictionary, value, column, line))
        return fail(CifItemValue::kInPattern, kCifNotInPattern);
    // Parents can only be searched once all rows are there. A value that just some parents have
    // comes back as kCifMissingInParent, unchanged and without a look at its enumeration or range.
    if (line == -1) {
        const int result = CheckValueParents(value, column);
        if (result == 0)
            return fail(CifItemValue::kInParents, kCifNotInParents);
        if (result != 1)
            return result;
    }
    // Text items are held against the enumeration alone, and items of other types against the
    // ranges alone.
    const CifItemRules &rules = dictionary.RulesFor(column.name);
    if (column.type == kCifText) {
        if (!CheckEnumeration(rules, value, column, line))
            return fail(CifItemValue::kInEnumerationOrRange, kCifNotInEnumeration);
    } else {
        // A value may still be text in a column of numbers; its raw text is then converted for the
        // comparison.
        const double number = value.type == kCifText ? value.rawText.ToReal() : value.number;
        if (!CheckRange(rules, number, column, line))
            return fail(CifItemValue::kInEnumerationOrRange, kCifNotInRange);
    }
    return 1;
}

bool CifDataBlock::CheckValuePattern(CifDataBlock &dictionary, const CifItemValue &value,
                                     const CifDataItem &item, int line)
{
    // A type without a construct lets the value pass. The set of unknown items makes this one
    // report per item name, and ForgetLookup does not empty it.
    if (!dictionary.typeConstructs.Holds(item.typeIndex)) {
        const std::string alias = item.aliasRecord ? "' aliasname '" + item.aliasRecord->name : std::string();
        if (mLookup->unknownItems.insert(item.name).second)
            ReportMessage(kError, line, "item_type.code  for item '" + item.name + alias + "' is not recognized");
        return true;
    }
    const CifString &construct = dictionary.typeConstructs[item.typeIndex];
    if (construct.empty())
        return true;
    auto &patterns = dictionary.mLookup->patterns;
    // Patterns are compiled at the first value of their type and shared by all blocks that use
    // this dictionary. The vector follows the number of constructs, so the type index, tested
    // above, is in range here too.
    patterns.resize(dictionary.typeConstructs.Count());
    std::unique_ptr<CifPattern> &pattern = patterns[item.typeIndex];
    if (!pattern)
        pattern = std::make_unique<CifPattern>(construct);
    // A construct that does not compile is reported in the dictionary instead of this block, and
    // the value counts as failing.
    if (!pattern->IsValid()) {
        dictionary.ReportMessage(kError, line,
                                 "Regular expression compilation error '' category item_type_list row "
                                     + std::to_string(item.typeIndex));
        return false;
    }
    const CifString &text = value.rawText;
    const size_t length = size_t(pattern->MatchLength(text));
    // The pattern has to cover the whole text. With [0-9]+ and "12a" the match ends at 2 of 3
    // characters, so the report names 2 and 'a', the first character that does not fit.
    if (length == text.size())
        return true;
    ReportMessage(kError, line,
                  "Value '" + text + "' of item '" + item.name + "' does not match regular expression "
                      + construct + ' ' + std::to_string(length) + " '" + text[length] + "'");
    return false;
}

int CifDataBlock::CheckValueParents(const CifItemValue &value, const CifDataItem &item)
{
    // With two parents of which one has the value, both flags are set: one warning and
    // kCifMissingInParent. If neither has it, there are two warnings, an error and 0.
    bool found = false, missed = false;
    for (const CifCategoryIndex &parent : item.parents) {
        // An item that the block lacks or that has no rows sets neither flag. If that goes for
        // each parent, nothing is found and the result is 0.
        if (GetItemType(parent.categoryIndex, parent.itemIndex) >= kCifNoRow)
            continue;
        if (ValueInItem(value, parent.categoryIndex, parent.itemIndex)) {
            found = true;
            continue;
        }
        missed = true;
        ReportMessage(kWarning, -1,
                      "Missing the parent item '" + parent.itemName + "' of item '" + item.name
                          + "' with value '" + value.rawText + "'");
    }
    if (!found && !item.parents.IsEmpty()) {
        ReportMessage(kError, -1,
                      "Value '" + value.rawText + "' of item '" + item.name
                          + "' does not exist in any parent item");
        return 0;
    }
    return missed ? int(kCifMissingInParent) : 1;
}

bool CifDataBlock::ValueInItem(const CifItemValue &value, int category, int item) const
{
    if (value.IsNull())
        return true;
    if (GetItemType(category, item) >= kCifNoRow)
        return false;
    // The set of a column is built at the first question about it and kept under its position.
    // Whoever changes values, rows or positions has to call ForgetLookup, or the answer comes from
    // the old column.
    auto entry = mLookup->values.find({category, item});
    if (entry == mLookup->values.end())
        entry =
            mLookup->values.emplace(std::pair(category, item), CifValueSet(categories[category].items[item]))
                .first;
    return entry->second.Holds(value);
}

// --- enumerations and ranges

/// Rows count for an item that name it, or an item above it.
const CifItemRules &CifDataBlock::RulesFor(const CifString &itemName) const
{
    // The entry is made before the search, so an item without rules is also searched for just
    // once. The reference holds until ForgetLookup.
    const auto [entry, isNew] = mLookup->rules.try_emplace(itemName);
    CifItemRules &rules = entry->second;
    if (!isNew)
        return rules;

    const std::vector<CifString> ancestors = GetAncestorNames(itemName);
    // RowsWith leaves out nulls only, hence the further test for presence. The pointer to the
    // names is null only if that column is missing, and then there are no rows to loop over.
    const auto forEachRow = [&](const char *category, const auto &take) {
        const CifDataItem *const names = FindColumn(category, "name");
        for (const int row : RowsWith(category, "name", itemName))
            if (names->Present(row))
                take(row);
        for (const CifString &ancestor : ancestors)
            for (const int row : RowsWith(category, "name", ancestor))
                if (names->Present(row))
                    take(row);
    };

    if (const CifDataItem *const values = FindColumn("item_enumeration", "value"))
        forEachRow("item_enumeration", [&](int row) {
            // A row that names the item is enough to set this, even if its value is not present.
            rules.hasValues = true;
            if (const CifItemValue *const value = values->Present(row)) {
                // Both spellings are kept because the item being checked, not the rule, decides
                // whether case matters.
                rules.values.insert(value->rawText);
                rules.foldedValues.insert(CifFolded(value->rawText));
            }
        });

    const CifDataItem *const maxima = FindColumn("item_range", "maximum");
    const CifDataItem *const minima = FindColumn("item_range", "minimum");
    // Ranges are read only if both columns exist. A limit that is not present in a row keeps the
    // default of TRange.
    if (maxima && minima)
        forEachRow("item_range", [&](int row) {
            rules.hasRanges = true;
            CifItemRules::TRange range;
            if (const CifItemValue *const maximum = maxima->Present(row))
                range.maximum = maximum->rawText.ToReal();
            if (const CifItemValue *const minimum = minima->Present(row))
                range.minimum = minimum->rawText.ToReal();
            rules.ranges.push_back(range);
        });
    return rules;
}

bool CifDataBlock::CheckEnumeration(const CifItemRules &rules, const CifItemValue &value,
                                    const CifDataItem &item, int line)
{
    if (!rules.hasValues)
        return true;
    // Spaces are normalized in a copy, so the report shows the text as it was read.
    // ReplaceNullValues brings the listed values of a validated block into the same form.
    CifString text = value.rawText;
    text.NormalizeSpace();
    if (item.caseSensitive ? rules.values.count(text) : rules.foldedValues.count(CifFolded(text)))
        return true;
    ReportMessage(kError, line,
                  "Value '" + value.rawText + "' of item '" + item.name + "' is not in enumeration list");
    return false;
}

bool CifDataBlock::CheckRange(const CifItemRules &rules, double number, const CifDataItem &item, int line)
{
    // Ranges are alternatives, those of ancestors included: with 0 to 10 and 20 to 30, 25 is
    // accepted and 15 is not.
    const auto accepts = [number](const CifItemRules::TRange &range) { return range.Accepts(number); };
    if (!rules.hasRanges || std::any_of(rules.ranges.begin(), rules.ranges.end(), accepts))
        return true;
    CifString text("Value '");
    text.AppendReal(number);
    ReportMessage(kError, line, text + "' of item '" + item.name + "' is out of item range");
    return false;
}
