#pragma once

#include "cif/cifdatablock.h"

#include <cstdint>

class CifFileIo;
struct CifCacheName;

/// All that was read from a few files: the dictionaries first, then what they describe.
class CifDocument {
public:
    /// Appends the data blocks of a file, checked against a dictionary block that was read
    /// before, or against themselves when no name is given. Answers 1, 0 when the text
    /// breaks off in the middle (what came before it stays), or kCifNoFile.
    ///
    /// A file that was read to its end leaves a compiled copy in a folder beside it, which
    /// is read in its place as long as nothing is newer.
    int ReadFile(const CifString &path, const CifString &dictionaryName, bool validate);

    /// Errors and warnings of every block from the first on, with their counts.
    CifString ErrorSummary(int firstBlock = 0) const;
    void PrintErrors(int firstBlock = 0) const; ///< to the standard output

    int FindBlock(std::string_view name) const; ///< -1 for none

    // 0 or none for a block, category or item that does not exist.
    int GetCategoryCount(int block) const;
    int GetItemCount(int block, int category) const;
    const CifString *GetBlockName(int block) const;
    const CifCategory *GetCategory(int block, int category) const;
    const CifString *GetCategoryName(int block, int category) const;
    const CifDataItem *GetItem(int block, int category, int item) const;
    const CifString *GetItemKeyword(int block, int category, int item) const;
    int GetItemType(int block, int category, int item) const; ///< or what does not exist

    CifString failure; ///< why the last file was not read to its end, and where
    bool progress = false;              ///< tells on the standard output how far the reading is
    ReVarCifArray<CifDataBlock> blocks; ///< in the order of reading

private:
    bool ParseFile(CifFileIo &file, int dictionaryIndex, bool validate);
    void ParseGlobalSection(CifFileIo &file, CifDataBlock &block, CifDataBlock *dictionary, bool validate);
    void ParseDataBlock(CifDataBlock &block, CifFileIo &file, CifDataBlock &dictionary, bool validate);
    void ParseCategories(CifDataBlock &block, CifFileIo &file, CifDataBlock &dictionary, bool validate,
                         const CifString &categoryFrame, const CifString &itemFrame);
    void ParseInclude(CifDataBlock &block, CifFileIo &file, CifDataBlock &dictionary, bool validate);

    CifCacheName CacheName(const CifString &path, int dictionaryIndex) const;
    std::optional<std::int64_t> NewestSource(const CifString &path, int dictionaryIndex) const;
    bool ReadCache(const CifString &path, int dictionaryIndex);
    void WriteCache(const CifString &path, int dictionaryIndex);
    bool ResolveDictionaries();

    CifDataBlock mGlobalBlock;           ///< its categories belong to every block that follows
    std::vector<std::string> mOpenFiles; ///< the one being read, after those that include it
    int mIncludes = 0;                   ///< of this file
};
