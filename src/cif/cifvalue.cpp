/*
 * Keeps a value as status, raw text and a number derived from them, or as a list of such values
 * when the count is above 1. Setters put type, status and text in place first and call ParseNumber
 * last, because it reads all three. SetValue and SetInteger refuse a list, while ConvertType and
 * Reinterpret pass through its elements.
 */
#include "cif/cifvalue.h"

#include <cmath>

namespace {

bool IsType(int type)
{
    return type == kCifText || type == kCifInteger || type == kCifReal;
}

} // namespace

// A new value is unknown until it is set. A list starts empty, whatever its count.
CifItemValue::CifItemValue(int type, int count, bool caseSensitive)
    : status(IsType(type) ? kCifUnknown : kCifWrongType), count(count), type((unsigned char)type)
{
    if (count > 1)
        list = std::make_unique<ReVarCifArray<CifItemValue>>();
    SetFlag(kCaseSensitive, caseSensitive);
}

CifItemValue::CifItemValue(bool caseSensitive, const CifString &text) : rawText(text)
{
    // Only an empty text is unknown here; a "?" would be present as ordinary text.
    status = text.empty() ? kCifUnknown : text == "." ? kCifNotApplicable : kCifPresent;
    SetFlag(kCaseSensitive, caseSensitive);
}

CifItemValue::CifItemValue(int number) : type(kCifInteger)
{
    // The type is set beforehand, because SetInteger refuses any other.
    SetInteger(number);
}

CifItemValue &CifItemValue::operator=(const CifItemValue &other)
{
    if (this == &other)
        return *this;
    rawText = other.rawText;
    // The list is copied with its elements, so the two values share nothing.
    list = other.list ? std::make_unique<ReVarCifArray<CifItemValue>>(*other.list) : nullptr;
    number = other.number;
    status = other.status;
    count = other.count;
    type = other.type;
    flags = other.flags;
    line = other.line;
    return *this;
}

int CifItemValue::SetValue(int newType, int newStatus, const CifString &text)
{
    // The text is cleared even when the call is then refused for a list.
    rawText.clear();
    if (count > 1)
        return kCifIsList;
    type = (unsigned char)newType;
    status = newStatus;
    if (status == kCifPresent)
        rawText = text;
    ParseNumber();
    return status;
}

int CifItemValue::SetInteger(int newNumber)
{
    if (count > 1)
        return kCifIsList;
    if (type != kCifInteger)
        return kCifWrongType;
    number = newNumber;
    rawText.clear();
    rawText.AppendInteger(newNumber);
    return status = kCifPresent;
}

int CifItemValue::AssignSameType(const CifItemValue &other)
{
    // The assignment below overwrites the flags, so the setting of this value is saved and put
    // back at the end.
    const bool caseSensitive = IsCaseSensitive();
    if (type == other.type) {
        *this = other;
    } else {
        // With another type only the text is taken over, and the status marks the mismatch.
        rawText = other.rawText;
        number = 0;
        status = kCifWrongType;
    }
    SetFlag(kCaseSensitive, caseSensitive);
    return status;
}

void CifItemValue::ConvertType(int newType)
{
    // An unknown type becomes text.
    newType = IsType(newType) ? newType : kCifText;
    if (newType == type)
        return;
    if (list)
        for (CifItemValue &element : *list)
            element.ConvertType(newType);
    if (!list && IsPresent()) {
        // Text is written from the number, so a real 1.5 becomes "1.500000". Towards a number the
        // raw text stays: "2.7" as an integer gives 2 and "-2.7" gives -2.
        if (newType == kCifText) {
            rawText.clear();
            type == kCifInteger ? rawText.AppendInteger(long(number)) : rawText.AppendReal(number);
        } else {
            number = newType == kCifInteger ? std::trunc(rawText.ToReal()) : rawText.ToReal();
        }
    }
    // Set last, as the conversion above still needs the old type.
    type = (unsigned char)newType;
}

void CifItemValue::Reinterpret(int newStatus)
{
    if (list)
        for (CifItemValue &element : *list)
            element.Reinterpret(newStatus);
    status = IsType(type) ? newStatus : kCifWrongType;
    ParseNumber();
}

int CifItemValue::GetText(CifString &text, int element) const
{
    // A single value ignores the element. An element outside the list leaves the text untouched.
    if (list)
        return list->Holds(element) ? (*list)[element].GetText(text) : kCifNoRow;
    text = rawText;
    return status;
}

void CifItemValue::AppendElement(CifItemValue element)
{
    // Needs a value built with a count above 1, which alone has a list. Even a null element makes
    // the list present.
    list->Append(std::move(element));
    status = kCifPresent;
}

void CifItemValue::ParseNumber()
{
    // Nulls and texts have the number 0, so a 0 alone does not tell that a number was read.
    number = IsNull() || type == kCifText ? 0 : type == kCifInteger ? rawText.ToInteger() : rawText.ToReal();
}
