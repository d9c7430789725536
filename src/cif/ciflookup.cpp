/*
 * Measures how much of a text a regular expression matches, and tests values against ranges and
 * lists of allowed values. A value set is filled when it is built, and its lookups use the same
 * type and case rules as the filling.
 */
#include "cif/ciflookup.h"

#include <locale.h>

namespace {

constexpr size_t kLongText = 1000;

/// The system's language decides when an expression is compiled whether it sees bytes.
class TPlainLocale {
public:
    // The members are set in the order of their declaration, so the new locale exists before it is
    // put to use. The change concerns the calling thread only.
    TPlainLocale() : mPlain(newlocale(LC_ALL_MASK, "C", nullptr)), mBefore(uselocale(mPlain)) {}
    ~TPlainLocale()
    {
        // Put back first, because a locale must not be freed while it is in use.
        uselocale(mBefore);
        freelocale(mPlain);
    }
    TPlainLocale(const TPlainLocale &) = delete;
    TPlainLocale &operator=(const TPlainLocale &) = delete;

private:
    locale_t mPlain, mBefore;
};

} // namespace

CifPattern::CifPattern(const CifString &construct) : mConstruct(construct)
{
    const TPlainLocale locale;
    // An expression that does not compile is remembered as such: it matches nothing and is not
    // freed.
    mValid = regcomp(&mExpression, construct.c_str(), REG_EXTENDED) == 0;
}

CifPattern::~CifPattern()
{
    if (mValid)
        regfree(&mExpression);
}

int CifPattern::MatchLength(const CifString &text)
{
    // Looking for a match everywhere may take time with the square of the length.
    if (text.size() > kLongText && mConstruct.front() != '^') {
        // The parentheses hold alternatives together: for a|b the anchor would otherwise bind a
        // alone. The new expression begins with the anchor, so the call below goes only one level
        // deep.
        if (!mFromStart)
            mFromStart = std::make_unique<CifPattern>("^(" + mConstruct + ')');
        return mFromStart->MatchLength(text);
    }
    if (!mValid)
        return 0;
    // A text that the matcher cannot take does not match either.
    regmatch_t match;
    return regexec(&mExpression, text.c_str(), 1, &match, 0) == 0 ? int(match.rm_eo - match.rm_so) : 0;
}

bool CifItemRules::TRange::Accepts(double number) const
{
    // Equal bounds allow just that number, while others are themselves excluded: 0 and 10 allow 5
    // but not 10. Without any bound nothing is accepted.
    if (maximum && minimum && *minimum == *maximum)
        return number == *minimum;
    return (minimum || maximum) && (!minimum || number > *minimum) && (!maximum || number < *maximum);
}

CifValueSet::CifValueSet(const CifDataItem &item) : caseSensitive(item.caseSensitive), type(item.type)
{
    for (const CifItemValue &value : item.values) {
        // Null values and those of another type never become allowed ones.
        if (value.IsNull() || value.type != type)
            continue;
        if (type == kCifText)
            texts.insert(KeyOf(value));
        else
            numbers.insert(value.number);
    }
}

std::string CifValueSet::KeyOf(const CifItemValue &value) const
{
    return caseSensitive ? std::string(value.rawText) : CifFolded(value.rawText);
}

bool CifValueSet::Holds(const CifItemValue &value) const
{
    if (value.type != type)
        return false;
    if (type != kCifText)
        return numbers.count(value.number);
    return texts.count(KeyOf(value));
}
