#pragma once

#include "cif/cifarray.h"
#include "cif/cifstring.h"

#include <memory>

/// What a value can be.
enum CifType { kCifText = 1, kCifInteger = 2, kCifReal = 3 };

/// What is known of a value, and what an operation answers that does not find or take one.
enum CifStatus {
    kCifPresent = 0,
    kCifUnknown = 1,       ///< "?", or no value given
    kCifNotApplicable = 2, ///< "."
    kCifMissingInParent = 1001,
    kCifNoFile = 10003,
    kCifWrongType = 10004,
    kCifNotInEnumeration = 10005,
    kCifNotInRange = 10006,
    kCifNotInParents = 10007,
    kCifNotInPattern = 10020,
    kCifNoRow = 10051, // from here on there is no value
    kCifNoItem = 10052,
    kCifNoCategory = 10053,
    kCifNoBlock = 10054,
    kCifIsList = 10057,
};

/// One cell of a category's table, or a list of them where the dictionary gives an
/// item several values in each row.
class CifItemValue {
public:
    /// Results of the checks; each stands until its check fails.
    enum Flag : unsigned char {
        kCaseSensitive = 1, ///< of the item
        kInPattern = 2,
        kInEnumerationOrRange = 4,
        kInParents = 8,
        kAllFlags = 15,
    };

    CifItemValue() = default; ///< "?"
    /// "?" of a type; with a count above one, an empty list.
    CifItemValue(int type, int count, bool caseSensitive);
    /// A text; an empty one counts as "?", a point as not applicable.
    CifItemValue(bool caseSensitive, const CifString &text);
    explicit CifItemValue(int number);
    CifItemValue(const CifItemValue &other) { *this = other; }
    CifItemValue(CifItemValue &&) noexcept = default;
    CifItemValue &operator=(const CifItemValue &other);
    CifItemValue &operator=(CifItemValue &&) noexcept = default;

    bool IsPresent() const { return status == kCifPresent; }
    bool IsNull() const { return status == kCifUnknown || status == kCifNotApplicable; }
    bool IsCaseSensitive() const { return flags & kCaseSensitive; }
    void SetFlag(Flag flag, bool on) { flags = on ? flags | flag : flags & ~flag; }

    /// The status is that of a token: present, "?" or ".". Answers it, or kCifIsList.
    int SetValue(int newType, int newStatus, const CifString &text);
    int SetInteger(int newNumber);
    /// Takes a value of its own type, and becomes invalid with any other.
    int AssignSameType(const CifItemValue &other);
    /// A number that becomes a text takes its digits as raw text.
    void ConvertType(int newType);
    /// Another status for the same raw text, in a list for all.
    void Reinterpret(int newStatus);
    /// The raw text, of a list that of one element. Answers the status.
    int GetText(CifString &text, int element = 0) const;

    void AppendElement(CifItemValue element);

    CifString rawText;                                 ///< as it stood in the file; empty for "?" and "."
    std::unique_ptr<ReVarCifArray<CifItemValue>> list; ///< only with a count above one
    double number = 0; ///< of an integer or a real, also when a check has failed
    int status = kCifUnknown;
    int count = 1;
    unsigned char type = kCifText;
    unsigned char flags = kAllFlags;
    int line = 0; ///< on which it stands in the file; 0 for those that the reader adds

private:
    void ParseNumber();
};
