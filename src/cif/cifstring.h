#pragma once

#include <string>
#include <string_view>
#include <utility>

/// Text of the reader: the bytes as they stand in the file. Only the letters of
/// ASCII have two cases, and numbers have decimal points, in every language of the system.
class CifString : public std::string {
public:
    using std::string::string;
    CifString() = default;
    CifString(std::string text) : std::string(std::move(text)) {}

    CifString &AppendInteger(long number);
    CifString &AppendReal(double number); ///< with six decimals

    // -1, 0 or 1. Without case, letters count as capitals: the underscore follows them.
    int Compare(std::string_view other) const;
    int CompareNoCase(std::string_view other) const;
    int CompareFirst(std::string_view other, size_t count) const;
    int CompareFirstNoCase(std::string_view other, size_t count) const;

    void ToLower();
    /// No blanks at the ends, and the first alone of several inside.
    void NormalizeSpace();
    int CountLines() const; ///< line feeds
    /// Begins with the pattern, or holds it when the pattern begins with the wildcard;
    /// a wildcard at its end changes nothing.
    bool MatchWildcard(std::string_view pattern, char wildcard = '%') const;

    // As the standard functions of the C library read numbers: as far as the text is one,
    // and 0 for none. What is too large becomes the largest.
    int ToInteger() const;
    double ToReal() const;
};

inline bool CifIsBlank(int character)
{
    return character == ' ' || character == '\t' || character == '\n';
}

int CifCompareNoCase(std::string_view first, std::string_view second);
int CifCompareFirstNoCase(std::string_view first, std::string_view second, size_t count);
/// Equal for texts that differ in case alone: for keys of tables.
std::string CifFolded(std::string_view text);

/// "_category.item"
CifString MakeItemName(std::string_view category, std::string_view item);
