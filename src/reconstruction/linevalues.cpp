/*
 * Cuts words off the front of the rest of a line and turns them into numbers or flags; each call
 * uses up one word.
 */
#include "reconstruction/linevalues.h"

#include <algorithm>
#include <charconv>
#include <cstring>

QByteArray TLineValues::Word()
{
    // A zero byte is tested first, since strchr would find it as the end of the separator string.
    // Separators in a row count as one: "1,,2" holds two words.
    const auto separates = [](char c) { return c && std::strchr(" \t\r,", c); };
    const auto begin = std::find_if_not(mRest.cbegin(), mRest.cend(), separates);
    const auto end = std::find_if(begin, mRest.cend(), separates);
    const QByteArray word(begin, int(end - begin));
    mRest.remove(0, int(end - mRest.cbegin()));
    return word;
}

void TLineValues::Read(bool &field)
{
    const QByteArray word = Word();
    if (!word.isEmpty())
        field = word == "YES";
}

double TLineValues::Number()
{
    const QByteArray word = Word();
    double value = std::numeric_limits<double>::quiet_NaN();
    // from_chars takes no leading plus, so that is skipped. On failure or overflow the value stays
    // NaN, which fails both comparisons in ReadNumber, and the field is kept.
    std::from_chars(word.cbegin() + word.startsWith('+'), word.cend(), value);
    return value;
}
