#pragma once

#include "cif/cifcategory.h"

struct CifItemRules;
struct CifLookup;

/// Everything read from one "data_" section. The sections of a dictionary are data
/// blocks too: their tables say what items there are and what values those take.
///
/// A block is checked against a dictionary block of the same document; one that is
/// read without a dictionary describes itself. The findings are collected here, and
/// none of them stops the reading.
///
/// Look-ups and checks that answer a number answer 1 for success, else a CifStatus.
class CifDataBlock {
public:
    CifDataBlock();
    ~CifDataBlock();
    CifDataBlock(CifDataBlock &&) noexcept;
    CifDataBlock &operator=(CifDataBlock &&) noexcept;

    bool progress = false;    ///< reported as it is made
    int dictionaryIndex = -1; ///< in the document; its own for a block that describes itself
    int start = 0;            ///< of its "data_" word in the file
    CifString name;
    CifString dictionaryTitle, dictionaryVersion; ///< of the dictionary it was checked against
    CifString path;
    CifNameTable definitions;                ///< of the items that this block defines
    ReVarCifArray<CifString> typeConstructs; ///< the regular expression of each row of item_type_list
    ReVarCifArray<CifString> errors, warnings;
    ReVarCifArray<CifCategory> categories; ///< in the order of their names without case

    enum Kind { kError = 1, kWarning = 2 };
    void ReportMessage(Kind kind, int line, const std::string &text); ///< line -1 for none
    void ReportProgress(const std::string &text) const;

    // --- look-ups
    int FindCategoryPosition(std::string_view category) const; ///< where it stands or would stand
    int FindCategory(std::string_view category) const;         ///< -1 for none
    const CifDataItem *FindColumn(std::string_view category, std::string_view item) const;
    int GetItemType(int category, int item) const;
    /// By full name, or by the name that stands in the file.
    CifCategoryIndex FindItemIndex(const CifString &itemName) const;

    // --- what the block says as a dictionary
    const CifItemValue *GetDefaultValue(std::string_view itemName) const;
    /// The name that the dictionary uses for an alias; other names as they are.
    CifString GetCanonicalName(const CifString &itemName) const;
    /// "yes", "no" or "implicit"; none for an item without one.
    const CifItemValue *GetMandatoryCode(const CifString &itemName) const;
    /// Which item of a category takes the name of its save frame.
    int MapTempItemName(const CifString &category, std::string_view placeholder, CifString &item) const;
    const ReVarCifArray<CifString> &GetCategoryKeys(std::string_view category) const; ///< keywords
    const CifString *GetDictionaryTitle() const;
    const CifString *GetDictionaryVersion() const;
    /// The items above and below one in item_linked, each followed by its own.
    std::vector<CifString> GetAncestorNames(const CifString &itemName) const;
    std::vector<CifString> GetDescendantNames(const CifString &itemName) const;
    /// Gives an item of any block the definition of its name.
    void BindItemAttributes(CifDataItem &item) const;

    // --- queries
    /// All combinations of the rows of the searched categories; none when one is missing.
    std::optional<CifCategory> JoinCategories(const class CifQuery &query) const;
    /// The rows of a category in which an item has the value.
    std::optional<CifCategory> SelectRows(const CifItemValue &value, const char *conditionItem,
                                          const char *category, const char *selectedItem) const;

    // --- filling the block
    /// Adds what the place in the file says about a category, and merges it. Names that
    /// are empty are not given.
    void AddParsedCategory(CifDataBlock &dictionary, bool validate, int line, int fileOffset,
                           CifCategory category, const CifString &blockName, const CifString &categoryFrame,
                           const CifString &itemFrame);
    void MergeCategory(CifDataBlock &dictionary, CifCategory category, bool validate, int line);
    int StoreValue(CifDataBlock &dictionary, CifItemValue value, int category, int item, int row, bool check,
                   int line);
    /// What can only be done once all categories are there: builds the definitions, links
    /// the items, checks the links.
    void FinishBlock(CifDataBlock &dictionary, bool validate);
    void Compact();

    // --- checks, 1 passed and 0 failed; line -1 at the end of the block
    /// A value that fails is marked with the reason.
    int CheckValue(CifDataBlock &dictionary, CifItemValue &value, int category, int item, int line);
    bool ValueInItem(const CifItemValue &value, int category, int item) const;

    /// Also after reading a block back, which does not store them.
    void BuildItemTypeConstructs();

private:
    bool Describes(const CifDataBlock &block) const { return this == &block; }
    const CifCategory *Category(std::string_view category) const;

    // The phases of FinishBlock. The first three are for a block that describes itself.
    void CheckItemNames();
    void BindDictionary(bool validate);
    void DeleteDuplicateRows();
    void BuildNameAttributes();
    void BuildParentsAndChildren(const CifDataBlock &dictionary);
    void BuildItemDependents(const CifDataBlock &dictionary);
    void BuildItemRelated(const CifDataBlock &dictionary);
    void CheckParentValues();
    void ReplaceNullValues(const CifDataBlock &dictionary);

    bool CheckTempItem(CifCategory &category, int &item);
    void SetItemType(CifNameAttribute &definition, const std::vector<CifString> &ancestors);
    void SetItemStructure(CifNameAttribute &definition, const std::vector<CifString> &ancestors) const;
    void SetItemDefault(CifNameAttribute &definition) const;
    void SetItemAliases(CifNameAttribute &definition) const;
    void LinkItem(const CifDataBlock &dictionary, CifDataItem &item) const;
    void ResolveReferences();

    bool CheckValuePattern(CifDataBlock &dictionary, const CifItemValue &value, const CifDataItem &item,
                           int line);
    int CheckValueParents(const CifItemValue &value, const CifDataItem &item);
    bool CheckEnumeration(const CifItemRules &rules, const CifItemValue &value, const CifDataItem &item,
                          int line);
    bool CheckRange(const CifItemRules &rules, double number, const CifDataItem &item, int line);

    std::vector<CifString> LinkedNames(const CifString &itemName, const char *from, const char *to) const;
    /// Rows in which the column holds the text, in any case of letters.
    const std::vector<int> &RowsWith(const char *category, const char *item, const std::string &text) const;
    int FirstRowWith(const char *category, const char *item,
                     const std::string &text) const; ///< present, or -1
    const CifItemRules &RulesFor(const CifString &itemName) const;
    /// After each change of the categories.
    void ForgetLookup();

    std::unique_ptr<CifLookup> mLookup; ///< tables made on the way, to find things quickly
};
