#pragma once

#include "cif/cifvalue.h"

#include <optional>
#include <unordered_map>

/// Another name under which an item may be written.
struct CifAlias {
    CifString name, dictionary, version;
};

/// What a dictionary says about one item.
struct CifNameAttribute {
    CifString name; ///< full: "_category.item", in lower case
    CifString typeCode, primitiveCode;
    bool caseSensitive = true;
    int type = kCifText;
    int elementCount = 1; ///< values in one cell: the dimension to the power of the index count
    int dimension = 1;
    int indexCount = 1;
    int organization = 0; ///< 1 for columns first
    int typeIndex = -1;   ///< row of the dictionary's list of types
    int fileOffset = 0;   ///< of the definition, in the dictionary's file
    ReVarCifArray<CifAlias> aliases;
    std::optional<CifItemValue> defaultValue;
};

/// The definitions of a dictionary, in the order of their names without case.
class CifNameTable {
public:
    int Count() const { return mDefinitions.Count(); }
    const CifNameAttribute &operator[](int index) const { return mDefinitions[index]; }
    auto begin() const { return mDefinitions.begin(); }
    auto end() const { return mDefinitions.end(); }

    /// Takes definitions in any order. Of equal names the first is found.
    void Assign(ReVarCifArray<CifNameAttribute> definitions);

    /// Where the name stands, or would stand.
    int FindNamePosition(std::string_view name) const;
    /// By name, else by alias; -1 for none.
    int FindNameAttribute(std::string_view name) const;
    const CifNameAttribute *Find(std::string_view name) const;

private:
    ReVarCifArray<CifNameAttribute> mDefinitions;
    std::unordered_map<std::string, int> mAliases; ///< by folded name
};

/// Refers to an item of the same data block by its position, -1 and -1 when the
/// block has none of that name.
struct CifCategoryIndex {
    int categoryIndex = -1;
    int itemIndex = -1;
    CifString itemName; ///< full
};

struct CifRelatedItem : CifCategoryIndex {
    CifString functionCode; ///< such as "associated_esd"
};

/// One column of a category, with what the dictionary says about it.
class CifDataItem : public CifNameAttribute {
public:
    // Afterwards the item has an alias record, an empty one when there is no alias.
    void SetNames(std::string_view category, std::string_view item, std::string_view alias);
    void SetName(std::string_view fullName, std::string_view alias);
    /// All but the values and the links. The values that are there take the type.
    void CopyAttributes(const CifDataItem &other);
    void SetCaseSensitive(bool on);
    void ConvertValues(int newType);

    /// The status, or kCifNoRow.
    int GetValueStatus(int row) const { return values.Holds(row) ? values[row].status : int(kCifNoRow); }
    /// None when the row has no value or a null one.
    const CifItemValue *Present(int row) const;
    int GetValueText(int row, int element, CifString &text) const;

    // 1 when stored, kCifWrongType when stored with a type of its own, or kCifNoRow.
    int AppendValue(CifItemValue value) { return InsertValue(values.Count(), std::move(value)); }
    int InsertValue(int row, CifItemValue value);
    int RemoveValue(int row) { return values.Erase(row) ? 1 : int(kCifNoRow); }
    /// One element of a list, or the whole of a single value.
    int SetElement(int row, const CifItemValue &value, int element);
    /// Question marks up to this number of rows.
    void FillRows(int rows);
    /// Adds the value of a row to a key that is equal for rows with equal values.
    void AppendKey(std::string &key, int row, bool withCase) const;

    CifString keyword;                   ///< name within the category, as written
    std::optional<CifAlias> aliasRecord; ///< the name in the file when the dictionary has another
    ReVarCifArray<CifItemValue> values;  ///< one for each row
    ReVarCifArray<CifCategoryIndex> parents, children, dependents;
    ReVarCifArray<CifRelatedItem> relatedItems;
};
