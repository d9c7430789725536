#pragma once

#include "cif/cifitem.h"

class CifDataBlock;
class CifQuery;

/// A table of a data block: its items are the columns, value k of each belongs to row k.
class CifCategory {
public:
    int RowCount() const; ///< of the longest item
    /// By keyword without case, -1 for none. "x[2]" finds an item x that holds lists.
    int FindItem(std::string_view keyword) const;
    int GetItemType(int item) const;
    /// "_cell.length_a" names the category "cell"; a name without a point is taken whole.
    void SetNameFromItem(std::string_view itemName);
    int LineOf(int row) const; ///< of its first value in the file; 0 for none
    /// Whether its names have no point in the file, as those of small molecules.
    bool HasPlainNames() const;
    void Clear(); ///< items and keys; the name stays
    void RemoveRow(int row);

    // One value for all rows, in a new item that the dictionary describes. Nothing
    // changes when the category has an item of that name.
    void AddTextItem(const CifDataBlock &dictionary, const char *itemName, const CifString &text);
    void AddIntegerItem(const CifDataBlock &dictionary, const char *itemName, int number);
    /// The name of a save frame goes into the item that the placeholder stands for,
    /// where the dictionary calls that item implicit.
    void AddMandatoryItem(const CifDataBlock &dictionary, CifDataBlock &block, const char *placeholder,
                          const CifString &frameName, int line);

    /// False when the dictionary gives the category no key of its own: the identifier that
    /// the reader adds is the same for all rows of a block.
    static bool CanDistinguishRows(const ReVarCifArray<CifString> &keys);
    /// Reports keys that are missing or occur twice, and merges each row into the earlier
    /// one with its keys, unless their values differ: into a row of this category, or of the
    /// other when that is another one. As a row is merged, the one after it is not compared.
    void CheckKeys(CifCategory &other, const ReVarCifArray<CifString> &keys, CifDataBlock &block, int line);
    /// Before rows change otherwise than by CheckKeys and at their end.
    void ForgetKeys() { mRowsByKey = {}; }

    /// Moves the uncertainties in brackets, as in 1.25(3), into an item of their own.
    /// True when that is a new one, right after the numbers.
    bool SplitUncertainty(const CifDataBlock &dictionary, CifDataBlock &block, const CifString &esdName,
                          int numericItem);

    /// Takes the values of another run of names into the last row, which comes from one too.
    /// False, and no change, when that has one of the items already.
    bool ContinueRow(const CifCategory &run);

    /// Keeps the rows for which the conditions of the query hold.
    void FilterRows(const CifQuery &query);

    int ordinal = 0;       ///< categories of the block before this one
    bool endsInRun = false; ///< the last row comes from names with a value each
    CifString name;
    ReVarCifArray<CifDataItem> items;
    ReVarCifArray<CifString> keyNames; ///< keywords

private:
    struct TKeyColumn {
        int item;
        bool caseSensitive;
        bool operator==(const TKeyColumn &) const = default;
    };
    using TKeyColumns = std::vector<TKeyColumn>;
    using TFirstRows = std::unordered_map<std::string, int>;
    struct TRowsByKey {
        TKeyColumns columns;
        TFirstRows firstRows;
        int rows = 0; ///< so many have been looked at
    };
    struct TKeyCheck;

    CifDataItem NewItem(const CifDataBlock &dictionary, std::string_view itemName,
                        const CifItemValue &value) const;
    TKeyColumns KeyColumns(const ReVarCifArray<CifString> &keys) const;
    std::string KeyOfRow(const TKeyColumns &columns, int row) const;
    const TFirstRows &RowsByKey(const TKeyColumns &columns);
    void MergeEqualRows(CifCategory &other, const TKeyColumns &columns, const TKeyColumns &otherColumns,
                        const TKeyCheck &check);
    bool Agrees(int row, const CifCategory &other, int otherRow, const TKeyCheck &check) const;
    void MergeRow(int row, CifCategory &other, int otherRow) const;

    TRowsByKey mRowsByKey;
};
