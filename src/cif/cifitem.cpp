/*
 * Finds dictionary definitions by name or alias, and keeps the values of a column in step with its
 * type and case. Assign sorts the definitions once, and the searches rely on that order. Functions
 * that take a row answer with a code or a null pointer when the row does not exist, so callers
 * have to look at the answer.
 */
#include "cif/cifitem.h"

#include <algorithm>

// --- definitions

void CifNameTable::Assign(ReVarCifArray<CifNameAttribute> definitions)
{
    // Stable, so that of equal names the one given first stays in front, where the search finds
    // it.
    std::stable_sort(definitions.begin(), definitions.end(), [](const auto &first, const auto &second) {
        return first.name.CompareNoCase(second.name) < 0;
    });
    mDefinitions = std::move(definitions);
    // Aliases lead to positions in the sorted table and can only be gathered now. Of equal aliases
    // the first stays.
    mAliases.clear();
    for (int i = 0; i < Count(); ++i)
        for (const CifAlias &alias : mDefinitions[i].aliases)
            mAliases.emplace(CifFolded(alias.name), i);
}

int CifNameTable::FindNamePosition(std::string_view name) const
{
    // Has to order names as Assign does, or the search by halves goes astray.
    const auto before = [](const CifNameAttribute &entry, std::string_view text) {
        return entry.name.CompareNoCase(text) < 0;
    };
    return int(std::lower_bound(begin(), end(), name, before) - begin());
}

int CifNameTable::FindNameAttribute(std::string_view name) const
{
    const int position = FindNamePosition(name);
    if (position < Count() && mDefinitions[position].name.CompareNoCase(name) == 0)
        return position;
    // Asked second, so a name that is defined itself wins over an equal alias.
    const auto alias = mAliases.find(CifFolded(name));
    return alias == mAliases.end() ? -1 : alias->second;
}

const CifNameAttribute *CifNameTable::Find(std::string_view name) const
{
    const int index = FindNameAttribute(name);
    return index < 0 ? nullptr : &mDefinitions[index];
}

// --- items

void CifDataItem::SetNames(std::string_view category, std::string_view item, std::string_view alias)
{
    if (item.empty())
        return;
    keyword = CifString(item);
    aliasRecord = CifAlias{CifString(alias), {}, {}};
    name = MakeItemName(category, item);
    name.ToLower();
}

void CifDataItem::SetName(std::string_view fullName, std::string_view alias)
{
    // From "_cell.length_a" the keyword is "length_a"; without a point it is the whole name.
    const size_t point = fullName.find('.');
    keyword = CifString(point == fullName.npos ? fullName : fullName.substr(point + 1));
    aliasRecord = CifAlias{CifString(alias), {}, {}};
    name = CifString(fullName);
    name.ToLower();
}

void CifDataItem::CopyAttributes(const CifDataItem &other)
{
    // Copies the definition only, type and case included, while the values still have their old
    // ones. The two calls below bring them into line.
    static_cast<CifNameAttribute &>(*this) = other;
    keyword = other.keyword;
    aliasRecord = other.aliasRecord;
    ConvertValues(other.type);
    SetCaseSensitive(other.caseSensitive);
}

void CifDataItem::SetCaseSensitive(bool on)
{
    caseSensitive = on;
    for (CifItemValue &value : values)
        value.SetFlag(CifItemValue::kCaseSensitive, on);
}

void CifDataItem::ConvertValues(int newType)
{
    for (CifItemValue &value : values)
        value.ConvertType(newType);
    type = newType;
}

const CifItemValue *CifDataItem::Present(int row) const
{
    return GetValueStatus(row) == kCifPresent ? &values[row] : nullptr;
}

int CifDataItem::GetValueText(int row, int element, CifString &text) const
{
    return values.Holds(row) ? values[row].GetText(text, element) : int(kCifNoRow);
}

int CifDataItem::InsertValue(int row, CifItemValue value)
{
    // A row equal to the count appends; one beyond it would leave a gap and is refused.
    if (row < 0 || row > values.Count())
        return kCifNoRow;
    // Compared before the value is moved away.
    const bool fits = value.type == type;
    values.Insert(row, std::move(value));
    return fits ? 1 : int(kCifWrongType);
}

int CifDataItem::SetElement(int row, const CifItemValue &value, int element)
{
    if (!values.Holds(row))
        return kCifNoRow;
    CifItemValue &cell = values[row];
    // With 9 elements to a cell, a value that has 9 replaces the whole cell, whatever element is
    // asked for.
    if (elementCount == 1 || elementCount == value.count)
        return cell.AssignSameType(value);
    if (!cell.list)
        return kCifNoRow;
    if (cell.list->Holds(element))
        return (*cell.list)[element].AssignSameType(value);
    // A list grows only at its end and one at a time: with 3 of 9 elements there, element 3 is
    // taken and 4 refused.
    if (element != cell.list->Count() || element >= elementCount)
        return kCifNoRow;
    cell.AppendElement(value);
    return cell.status;
}

void CifDataItem::FillRows(int rows)
{
    while (values.Count() < rows)
        values.Append(CifItemValue(type, 1, caseSensitive));
}

void CifDataItem::AppendKey(std::string &key, int row, bool withCase) const
{
    // A row that is not there counts as an empty text. The length added below keeps "ab", "c"
    // apart from "a", "bc", which would otherwise both give "abc".
    const std::string_view text =
        values.Holds(row) ? std::string_view(values[row].rawText) : std::string_view();
    key += withCase ? std::string(text) : CifFolded(text);
    const size_t length = text.size(); // no text can pass for the end of another
    key.append(reinterpret_cast<const char *>(&length), sizeof length);
}
