/*
 * Compares, changes and reads text byte by byte, without regard to the language of the system.
 * Comparisons without case and CifFolded both rest on Upper, so two texts compare equal exactly
 * when their folded forms are the same. Numbers are read by from_chars after NumberIn has taken
 * off what it refuses. Results out of range are settled apart, as from_chars then leaves the
 * number unchanged.
 */
#include "cif/cifstring.h"

#include <algorithm>
#include <charconv>
#include <limits>

#include <locale.h>
#include <stdlib.h>

namespace {

char Upper(char character)
{
    // Other bytes pass unchanged, so the parts of a UTF-8 character are never altered.
    return character >= 'a' && character <= 'z' ? char(character - 'a' + 'A') : character;
}

int Sign(int difference)
{
    return (difference > 0) - (difference < 0);
}

/// Without the blanks and the plus sign that the conversions of the standard library refuse.
std::string_view NumberIn(std::string_view text)
{
    // In a text of blanks nothing is found, and the minimum removes all of it instead of going
    // past the end.
    const size_t first = text.find_first_not_of(" \t\n\r\f\v");
    text.remove_prefix(std::min(first, text.size()));
    // "+5" becomes "5", but "+-5" keeps its plus, so that it is refused and not read as -5.
    if (text.size() > 1 && text[0] == '+' && text[1] != '-')
        text.remove_prefix(1);
    return text;
}

/// The infinite or 0, which the conversions of the standard library don't tell apart.
double ReadOutOfRange(const std::string &text)
{
    // Made once, at the first call, and kept for all later ones.
    static const locale_t kDecimalPoint = newlocale(LC_ALL_MASK, "C", nullptr);
    return strtod_l(text.c_str(), nullptr, kDecimalPoint);
}

} // namespace

int CifCompareNoCase(std::string_view first, std::string_view second)
{
    const size_t common = std::min(first.size(), second.size());
    // Bytes are compared as unsigned, so those above 127 follow ASCII whether or not char has a
    // sign.
    for (size_t i = 0; i < common; ++i)
        if (const int difference = (unsigned char)(Upper(first[i])) - (unsigned char)(Upper(second[i])))
            return Sign(difference);
    // When the common part agrees, the shorter text comes first: "cell" against "cells" gives 0 -
    // 1 = -1.
    return Sign(int(first.size() > common) - int(second.size() > common));
}

int CifCompareFirstNoCase(std::string_view first, std::string_view second, size_t count)
{
    return CifCompareNoCase(first.substr(0, count), second.substr(0, count));
}

std::string CifFolded(std::string_view text)
{
    std::string folded(text);
    std::transform(folded.begin(), folded.end(), folded.begin(), Upper);
    return folded;
}

CifString MakeItemName(std::string_view category, std::string_view item)
{
    CifString name("_");
    name.append(category).append(1, '.').append(item);
    return name;
}

CifString &CifString::AppendInteger(long number)
{
    append(std::to_string(number));
    return *this;
}

CifString &CifString::AppendReal(double number)
{
    char digits[400]; // the largest number has 309 before the point
    // With sign, 309 digits, point and six decimals a number takes at most 317 characters, so the
    // buffer is always large enough.
    const auto end =
        std::to_chars(std::begin(digits), std::end(digits), number, std::chars_format::fixed, 6).ptr;
    append(digits, end);
    return *this;
}

int CifString::Compare(std::string_view other) const
{
    return Sign(compare(other));
}

int CifString::CompareNoCase(std::string_view other) const
{
    return CifCompareNoCase(*this, other);
}

int CifString::CompareFirst(std::string_view other, size_t count) const
{
    return Sign(std::string_view(*this).substr(0, count).compare(other.substr(0, count)));
}

int CifString::CompareFirstNoCase(std::string_view other, size_t count) const
{
    return CifCompareFirstNoCase(*this, other, count);
}

void CifString::ToLower()
{
    for (char &character : *this)
        if (character >= 'A' && character <= 'Z')
            character = char(character - 'A' + 'a');
}

void CifString::NormalizeSpace()
{
    // Works in place: the write position never passes the read position. A blank is kept only
    // behind a kept character that is not blank, so " a \t b " becomes "a b " here.
    size_t kept = 0;
    for (const char character : *this)
        if (!CifIsBlank(character) || (kept > 0 && !CifIsBlank((*this)[kept - 1])))
            (*this)[kept++] = character;
    // At most one blank can be left at the end, so one step is enough.
    if (kept > 0 && CifIsBlank((*this)[kept - 1]))
        --kept;
    resize(kept);
}

int CifString::CountLines() const
{
    return int(std::count(begin(), end(), '\n'));
}

bool CifString::MatchWildcard(std::string_view pattern, char wildcard) const
{
    // A lone "%" leaves an empty pattern, which is found in any text. An empty pattern matches
    // everything too, and a wildcard in the middle is an ordinary character.
    const bool anywhere = !pattern.empty() && pattern.front() == wildcard;
    if (anywhere)
        pattern.remove_prefix(1);
    if (!pattern.empty() && pattern.back() == wildcard)
        pattern.remove_suffix(1);
    return anywhere ? find(pattern) != npos : std::string_view(*this).substr(0, pattern.size()) == pattern;
}

int CifString::ToInteger() const
{
    const std::string_view text = NumberIn(*this);
    int number = 0;
    // Only digits can be out of range, so the text is not empty and its first character tells
    // which limit applies.
    if (std::from_chars(text.data(), text.data() + text.size(), number).ec == std::errc::result_out_of_range)
        return text.front() == '-' ? std::numeric_limits<int>::min() : std::numeric_limits<int>::max();
    return number;
}

double CifString::ToReal() const
{
    const std::string_view text = NumberIn(*this);
    double number = 0;
    // "1e999" becomes infinite and "1e-999" becomes 0.
    if (std::from_chars(text.data(), text.data() + text.size(), number).ec == std::errc::result_out_of_range)
        return ReadOutOfRange(*this);
    return number;
}
