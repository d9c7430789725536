/*
 * Reads a file into data blocks and answers questions about them by index. ReadFile tries the
 * cache first, then lets ParseFile run over the tokens; a data section passes through
 * ParseDataBlock and ParseCategories, and is appended to blocks once it is finished. Categories of
 * a global section gather in mGlobalBlock and are copied into the data blocks that follow. The
 * file object holds the current token, and the parsing methods hand over to each other by leaving
 * it at the first token they did not use. ReadFile must set mOpenFiles and mIncludes before
 * ParseInclude can run.
 */
#include "cif/cifdocument.h"

#include "cif/ciffileio.h"

#include <filesystem>
#include <iostream>

namespace {

// A text of others names the files that it includes.
constexpr size_t kMaxIncludeDepth = 10;
// Counted over one call of ReadFile, with the refused ones included.
constexpr int kMaxIncludes = 1000;

constexpr int kProgressLines = 5000;
constexpr size_t kShownToken = 60;

// Both keywords have five characters, so "data_1abc" gives "1abc" and a bare "data_" an empty
// name. A shorter token would make substr throw.
CifString NameAfterKeyword(const CifString &token) // "data_" or "save_"
{
    return token.substr(5);
}

/// The file if it is one, and lies in or below the folder of the file that includes it.
std::string IncludedFile(const std::string &includingFile, const std::string &name)
{
    namespace fs = std::filesystem;
    std::error_code error;
    // The including path has to be canonical already, because the folder is compared with a
    // canonical path below. ReadFile and ParseInclude put only such paths into mOpenFiles.
    const fs::path folder = fs::path(includingFile).parent_path();
    const fs::path file = fs::canonical(folder / name, error);
    if (error || !fs::is_regular_file(file, error))
        return {};
    // Compares whole path components, so "/data/ab/x" is not below "/data/a". Links and ".." were
    // resolved before, and an absolute name replaces the folder in the join and has to pass the
    // same test.
    const bool isBelow =
        std::mismatch(folder.begin(), folder.end(), file.begin(), file.end()).first == folder.end();
    return isBelow ? file.string() : std::string();
}

} // namespace

// --- reading

int CifDocument::ReadFile(const CifString &path, const CifString &dictionaryName, bool validate)
{
    failure.clear();
    // A dictionary name that no block has gives -1 too, and the blocks then describe themselves.
    const int dictionaryIndex = dictionaryName.empty() ? -1 : FindBlock(dictionaryName);
    if (ReadCache(path, dictionaryIndex))
        return 1;
    CifFileIo file;
    if (const int result = file.Open(path); result != 1) {
        failure = path + " can not be opened";
        std::cout << failure << std::endl;
        return result;
    }
    std::error_code error;
    const std::filesystem::path place(path.c_str());
    const auto folder =
        std::filesystem::canonical(std::filesystem::absolute(place, error).parent_path(), error);
    mOpenFiles = {(folder / place.filename()).string()};
    mIncludes = 0;
    try {
        if (!ParseFile(file, dictionaryIndex, validate))
            return 0;
    } catch (const CifOutOfRange &error) {
        failure = error.what();
        std::cout << failure << std::endl;
        return 0;
    }
    if (mIncludes == 0) // the age of this file tells nothing about the others
        WriteCache(path, dictionaryIndex);
    return 1;
}

/// True when the text was read to its end.
bool CifDocument::ParseFile(CifFileIo &file, int dictionaryIndex, bool validate)
{
    CifDataBlock block;
    const auto begin = [&](int start) {
        block = CifDataBlock();
        block.progress = progress;
        block.path = file.GetPath();
        block.start = start;
    };
    // Looks the dictionary up anew at each call, so that no pointer into blocks is kept across the
    // Append below, which may move them.
    const auto dictionary = [&] { return dictionaryIndex < 0 ? nullptr : &blocks[dictionaryIndex]; };
    begin(0);
    int code = file.NextToken(block, dictionary());
    if (code == CifFileIo::kData) {
        block.name = NameAfterKeyword(file.token);
        if (const int same = FindBlock(block.name); same >= 0)
            block.ReportMessage(CifDataBlock::kError, file.GetLine(),
                                "Repeated datablock name at index " + std::to_string(same) + " in file '"
                                    + blocks[same].path + "'");
        file.NextToken(block, dictionary());
    }
    // In the first pass the code is that of the first token, although the file may already stand
    // behind it. A file with nothing but "data_a" therefore still gives a block; later passes go
    // by file.code.
    for (;; code = file.code) {
        switch (code) {
        case CifFileIo::kGlobal: ParseGlobalSection(file, block, dictionary(), validate); break;
        case CifFileIo::kItemName:
        case CifFileIo::kData:
        case CifFileIo::kCategoryFrame:
        case CifFileIo::kItemFrame:
        case CifFileIo::kInclude:
        case CifFileIo::kLoop:
            ParseDataBlock(block, file, dictionary() ? *dictionary() : block, validate);
            // Count is taken before Append and so is the index that the block is about to get:
            // with two blocks stored, the third one refers to itself as 2.
            block.dictionaryIndex = dictionary() ? dictionaryIndex : blocks.Count();
            blocks.Append(std::move(block));
            // The token that ended the last block opens the next, so its length is taken off: at
            // position 106 a "data_x" of 6 characters started at 100.
            begin(file.GetPosition() - int(file.token.size()));
            break;
        default: {
            if (file.code == CifFileIo::kEnd)
                return true;
            const std::string reason = "Reading ends at '" + file.token.substr(0, kShownToken) + "'";
            failure = "Line " + std::to_string(file.tokenLine) + ": " + reason;
            // The last block may come from a file read earlier. Then the reason is kept in failure
            // alone.
            if (!blocks.IsEmpty() && blocks.Last().path == file.GetPath())
                blocks.Last().ReportMessage(CifDataBlock::kError, file.tokenLine, reason);
            return false;
        }
        }
    }
}

void CifDocument::ParseGlobalSection(CifFileIo &file, CifDataBlock &block, CifDataBlock *dictionary,
                                     bool validate)
{
    file.NextToken(block, dictionary);
    while (file.IsAtCategory()) {
        CifCategory category = file.ParseCategory(dictionary, mGlobalBlock);
        mGlobalBlock.AddParsedCategory(dictionary ? *dictionary : mGlobalBlock, validate, file.GetLine(),
                                       file.frameStart, std::move(category), {}, {}, {});
    }
}

void CifDocument::ParseDataBlock(CifDataBlock &block, CifFileIo &file, CifDataBlock &dictionary,
                                 bool validate)
{
    if (file.code == CifFileIo::kData && block.name.empty()) {
        block.name = NameAfterKeyword(file.token);
        file.NextToken(block, &dictionary);
    }
    block.ReportProgress("Be patient, processing file '" + block.path + "' datablock '" + block.name + "'");
    // The global categories go in before the block's own. Each is passed as a copy, so
    // mGlobalBlock stays whole for the next block.
    for (const CifCategory &category : mGlobalBlock.categories)
        block.AddParsedCategory(dictionary, validate, file.GetLine(), file.frameStart, category, block.name,
                                {}, {});

    // The category frame is remembered across item frames: after "save_atom_site" a frame
    // "save__atom_site.id" is read with both names. Categories outside a frame get neither.
    CifString categoryFrame, itemFrame;
    while (true) {
        const int entry = file.code;
        if (entry == CifFileIo::kInclude) {
            ParseInclude(block, file, dictionary, validate);
        } else if (entry == CifFileIo::kCategoryFrame || entry == CifFileIo::kItemFrame) {
            const bool isItem = entry == CifFileIo::kItemFrame;
            (isItem ? itemFrame : categoryFrame) = NameAfterKeyword(file.token);
            file.NextToken(block, &dictionary);
            if (!file.IsAtCategory())
                file.ReportError(block, "Item name or reserved word 'loop_' is expected");
            ParseCategories(block, file, dictionary, validate, categoryFrame,
                            isItem ? itemFrame : CifString());
        } else if (file.IsAtCategory()) {
            ParseCategories(block, file, dictionary, validate, {}, {});
        } else {
            // The token is left for the caller; a "data_" here starts the next block in ParseFile.
            break;
        }
        if (file.code == CifFileIo::kFrameEnd)
            file.NextToken(block, &dictionary);
    }
    // An included text ends here too, so FinishBlock can run several times on the same block.
    block.FinishBlock(dictionary, validate);
    block.Compact();
}

void CifDocument::ParseCategories(CifDataBlock &block, CifFileIo &file, CifDataBlock &dictionary,
                                  bool validate, const CifString &categoryFrame, const CifString &itemFrame)
{
    while (file.IsAtCategory()) {
        const int line = file.GetLine();
        CifCategory category = file.ParseCategory(&dictionary, block);
        block.AddParsedCategory(dictionary, validate, file.GetLine(), file.frameStart, std::move(category),
                                block.name, categoryFrame, itemFrame);
        if (file.GetLine() / kProgressLines > line / kProgressLines)
            block.ReportProgress(std::to_string(file.GetLine()) + " lines are processed!");
    }
}

/// The text of the other file continues the block. What may not be read is left out.
void CifDocument::ParseInclude(CifDataBlock &block, CifFileIo &file, CifDataBlock &dictionary, bool validate)
{
    file.NextToken(block, &dictionary);
    const std::string path = IncludedFile(mOpenFiles.back(), file.token);
    const bool isOpen = std::find(mOpenFiles.begin(), mOpenFiles.end(), path) != mOpenFiles.end();
    // The counter comes first in the condition, so it rises for a refused file as well, and
    // ReadFile then writes no cache. The main file is in mOpenFiles too, so ten files can be
    // nested below it.
    const bool isAllowed = ++mIncludes <= kMaxIncludes && mOpenFiles.size() <= kMaxIncludeDepth;
    CifFileIo included;
    // A file that is still open is refused, which ends a circle of files including each other. The
    // same file may be included again after it was closed.
    if (isAllowed && !isOpen && !path.empty() && included.Open(path) == 1) {
        mOpenFiles.push_back(path);
        included.NextToken(block, &dictionary);
        ParseDataBlock(block, included, dictionary, validate);
        mOpenFiles.pop_back();
    } else {
        block.ReportMessage(CifDataBlock::kWarning, file.tokenLine, "The file '" + file.token + "' is not included");
    }
    // Moves past the file name only now, because the warning above still needs it as the current
    // token.
    file.NextToken(block, &dictionary);
}

// --- findings

CifString CifDocument::ErrorSummary(int firstBlock) const
{
    CifString summary;
    const auto append = [&](const char *what, int block, const ReVarCifArray<CifString> &lines) {
        summary += "\nThere are " + std::to_string(lines.Count()) + ' ' + what + " in block "
                   + blocks[block].name + " [" + std::to_string(block) + "]\n\n";
        for (const CifString &line : lines)
            summary += line + '\n';
    };
    // A block without findings is listed too, with a count of 0. A firstBlock past the end gives
    // an empty text.
    for (int i = firstBlock; i < blocks.Count(); ++i) {
        append("errors", i, blocks[i].errors);
        append("warnings", i, blocks[i].warnings);
    }
    return summary;
}

void CifDocument::PrintErrors(int firstBlock) const
{
    std::cout << ErrorSummary(firstBlock) << std::flush;
}

// --- look-ups

int CifDocument::FindBlock(std::string_view name) const
{
    for (int i = 0; i < blocks.Count(); ++i)
        if (blocks[i].name.CompareNoCase(name) == 0)
            return i;
    return -1;
}

// The other look-ups by index go through the same test: an index out of range gives null here, and
// a count of 0 in the methods that count. The pointer leads into blocks, so it should not be kept
// while another file is read.
const CifCategory *CifDocument::GetCategory(int block, int category) const
{
    return blocks.Holds(block) && blocks[block].categories.Holds(category)
               ? &blocks[block].categories[category]
               : nullptr;
}

int CifDocument::GetCategoryCount(int block) const
{
    return blocks.Holds(block) ? blocks[block].categories.Count() : 0;
}

int CifDocument::GetItemCount(int block, int category) const
{
    const CifCategory *const found = GetCategory(block, category);
    return found ? found->items.Count() : 0;
}

const CifString *CifDocument::GetBlockName(int block) const
{
    return blocks.Holds(block) ? &blocks[block].name : nullptr;
}

const CifString *CifDocument::GetCategoryName(int block, int category) const
{
    const CifCategory *const found = GetCategory(block, category);
    return found ? &found->name : nullptr;
}

const CifDataItem *CifDocument::GetItem(int block, int category, int item) const
{
    const CifCategory *const found = GetCategory(block, category);
    return found && found->items.Holds(item) ? &found->items[item] : nullptr;
}

const CifString *CifDocument::GetItemKeyword(int block, int category, int item) const
{
    const CifDataItem *const found = GetItem(block, category, item);
    return found ? &found->keyword : nullptr;
}

int CifDocument::GetItemType(int block, int category, int item) const
{
    // Only the block index is tested here; category and item are passed on as they are.
    return blocks.Holds(block) ? blocks[block].GetItemType(category, item) : int(kCifNoBlock);
}
