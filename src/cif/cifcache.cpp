/*
 * Saves the data blocks of a file as text and restores them later. WriteCache collects the blocks
 * of one path, TCacheWriter turns them into numbers and texts with their lengths, and
 * WriteWholeFile puts the result in place. ReadCache compares file times first, then lets
 * TCacheReader rebuild the blocks and ResolveDictionaries link them. The format has no field
 * names: writer and reader must go through the fields in the same order, so a field added to one
 * Write needs its counterpart in Read, and copies written before no longer fit.
 */
#include "cif/cifcache.h"

#include "cif/cifdocument.h"

#include <charconv>
#include <climits>
#include <fcntl.h>
#include <filesystem>
#include <fstream>
#include <sys/stat.h>
#include <unistd.h>

namespace {

// --- the format, written

class TCacheWriter {
public:
    void Number(long number)
    {
        // A 64-bit number takes at most 20 characters with its sign, so to_chars cannot run out of
        // room.
        char digits[24];
        text.append(digits, std::to_chars(digits, std::end(digits), number).ptr);
    }
    void Line(std::initializer_list<int> numbers)
    {
        for (const int number : numbers) {
            Number(number);
            text += ' ';
        }
        // The blank after the last number becomes the line end, so the list must hold at least one
        // number.
        text.back() = '\n';
    }
    /// The length tells where a text ends: it may hold blanks and line ends.
    void Write(const CifString &value)
    {
        // For "ab c" this adds a blank, 4, a blank, the four bytes and a line end. The blank in
        // front keeps the length apart from a number written just before, such as the ordinal of a
        // category.
        text += ' ';
        Number(long(value.size()));
        text += ' ';
        text += value;
        text += '\n';
    }
    void Write(const CifItemValue &value);
    void Write(const CifAlias &alias);
    void Write(const CifNameAttribute &item);
    void Write(const CifCategoryIndex &reference);
    void Write(const CifRelatedItem &related);
    void Write(const CifDataItem &item);
    void Write(const CifCategory &category);
    void Write(const CifDataBlock &block);

    template<typename T>
    void WriteAll(const T &list)
    {
        Line({list.Count()});
        for (const auto &element : list)
            Write(element);
    }

    std::string text;
};

void TCacheWriter::Write(const CifItemValue &value)
{
    // A set bit becomes 1 whatever its place, since the reader takes only 0 or 1 for a flag.
    const auto flag = [&value](CifItemValue::Flag bit) { return int((value.flags & bit) != 0); };
    Line({flag(CifItemValue::kCaseSensitive), flag(CifItemValue::kInPattern),
          flag(CifItemValue::kInEnumerationOrRange), flag(CifItemValue::kInParents), value.type, value.count,
          value.status});
    Write(value.rawText);
    // Nothing marks that a list follows: the reader expects one whenever the count is not 1, so a
    // value must have a list exactly when its count is above 1.
    if (value.list)
        WriteAll(*value.list);
}

void TCacheWriter::Write(const CifAlias &alias)
{
    Write(alias.name);
    Write(alias.dictionary);
    Write(alias.version);
}

void TCacheWriter::Write(const CifNameAttribute &item)
{
    Write(item.name);
    Write(item.primitiveCode);
    Write(item.typeCode);
    // The last two numbers tell whether a default value and aliases follow.
    Line({item.caseSensitive, item.type, item.elementCount, item.dimension, item.indexCount,
          item.organization, item.typeIndex, item.fileOffset, item.defaultValue.has_value(),
          !item.aliases.IsEmpty()});
    if (item.defaultValue)
        Write(*item.defaultValue);
    if (!item.aliases.IsEmpty())
        WriteAll(item.aliases);
}

void TCacheWriter::Write(const CifCategoryIndex &reference)
{
    Line({reference.categoryIndex, reference.itemIndex});
    Write(reference.itemName);
}

void TCacheWriter::Write(const CifRelatedItem &related)
{
    // The cast picks the overload for the base part; without it this method would call itself
    // without end.
    Write(static_cast<const CifCategoryIndex &>(related));
    Write(related.functionCode);
}

void TCacheWriter::Write(const CifDataItem &item)
{
    Write(static_cast<const CifNameAttribute &>(item));
    Write(item.keyword);
    Line({item.aliasRecord.has_value()});
    if (item.aliasRecord)
        Write(*item.aliasRecord);
    WriteAll(item.values);
    WriteAll(item.parents);
    WriteAll(item.children);
    WriteAll(item.dependents);
    WriteAll(item.relatedItems);
}

void TCacheWriter::Write(const CifCategory &category)
{
    Number(category.ordinal);
    Write(category.name);
    WriteAll(category.keyNames);
    WriteAll(category.items);
}

// The index of the dictionary is left out, since it depends on what else is loaded;
// ResolveDictionaries finds it again by title.
void TCacheWriter::Write(const CifDataBlock &block)
{
    Write(block.dictionaryTitle);
    Write(block.dictionaryVersion);
    Write(block.name);
    Write(block.path);
    Line({block.start});
    WriteAll(block.definitions);
    WriteAll(block.categories);
    WriteAll(block.errors);
    WriteAll(block.warnings);
}

// --- the format, read

/// Trusts nothing: the file may have come with others. Counts and lengths are held
/// against the text that is left; after a failure there is no more of it.
class TCacheReader {
public:
    // Keeps pointers into the text, which must therefore outlive the reader.
    explicit TCacheReader(std::string_view text) : mNext(text.data()), mEnd(mNext + text.size()) {}

    bool Failed() const { return mFailed; }
    bool IsAtEnd()
    {
        SkipBlanks();
        return mNext == mEnd;
    }

    // Both bounds are included. Missing digits, a number too large for an int or one out of bounds
    // end the reading and give the least value, so callers get a number in range even then.
    int Number(int least = INT_MIN, int most = INT_MAX)
    {
        SkipBlanks();
        int number = 0;
        const auto [end, error] = std::from_chars(mNext, mEnd, number);
        mNext = end;
        if (error == std::errc() && number >= least && number <= most)
            return number;
        Fail();
        return least;
    }
    bool Flag() { return Number(0, 1); }

    void Read(CifString &text)
    {
        const int length = Number(0);
        // The text stays as it is, which is empty in a fresh element. The blank and line end
        // behind the 0 are skipped by the next Number.
        if (length == 0)
            return;
        // The separating blank and the whole text have to be there: a length of 4 needs at least 5
        // more bytes.
        if (length >= mEnd - mNext)
            return Fail();
        text.assign(mNext + 1, size_t(length));
        mNext += length + 1;
    }

    /// The bytes are the least that an element takes.
    template<typename T>
    void ReadAll(ReVarCifArray<T> &list, int bytes)
    {
        const int count = Number(0);
        // Keeps a false count from reserving much memory: with 900 bytes left and 18 for a value,
        // more than 50 values are refused before Reserve is called.
        if (count > (mEnd - mNext) / bytes)
            return Fail();
        list.Reserve(count);
        for (int i = 0; i < count && !mFailed; ++i) {
            T element;
            Read(element);
            list.Append(std::move(element));
        }
    }

    void Read(CifDataBlock &block);
    // With no text left, a later Number fails at once and the loops stop, so the Read methods need
    // not test for failure after each step.
    void Fail()
    {
        mFailed = true;
        mNext = mEnd;
    }

private:
    void Read(CifItemValue &value, bool isElement = false);
    void Read(CifAlias &alias);
    void Read(CifNameAttribute &item);
    void Read(CifCategoryIndex &reference);
    void Read(CifRelatedItem &related);
    void Read(CifDataItem &item);
    void Read(CifCategory &category);

    void SkipBlanks()
    {
        while (mNext != mEnd && CifIsBlank(*mNext))
            ++mNext;
    }

    const char *mNext, *mEnd;
    bool mFailed = false;
};

// Smallest sizes as TCacheWriter writes them. An empty text takes 4 bytes: blank, 0, blank, line
// end. A value has seven numbers of at least 2 bytes and a text, 14 + 4 = 18; a definition three
// texts and ten numbers, 12 + 20 = 32; a reference two numbers and a text, 4 + 4 = 8. They must
// not exceed what the writer can produce, or good copies are refused.
constexpr int kTextBytes = 4, kValueBytes = 18, kDefinitionBytes = 32, kReferenceBytes = 8;

// Positions that come from a file may lead nowhere. A reference with -1 for both is accepted as
// having no target; any other must lead to an item that GetItemType knows.
bool AreReferencesValid(const CifDataBlock &block)
{
    const auto isValid = [&block](const CifCategoryIndex &reference) {
        return (reference.categoryIndex == -1 && reference.itemIndex == -1)
               || block.GetItemType(reference.categoryIndex, reference.itemIndex) < kCifNoRow;
    };
    for (const CifCategory &category : block.categories)
        for (const CifDataItem &item : category.items) {
            for (const auto *const references : {&item.parents, &item.children, &item.dependents})
                if (!std::all_of(references->begin(), references->end(), isValid))
                    return false;
            if (!std::all_of(item.relatedItems.begin(), item.relatedItems.end(), isValid))
                return false;
        }
    return true;
}

void TCacheReader::Read(CifItemValue &value, bool isElement)
{
    for (const auto flag : {CifItemValue::kCaseSensitive, CifItemValue::kInPattern,
                            CifItemValue::kInEnumerationOrRange, CifItemValue::kInParents})
        value.SetFlag(flag, Flag());
    value.type = (unsigned char)Number(kCifText, kCifReal);
    // An element of a list must have the count 1, so lists cannot nest and the recursion goes one
    // level deep, whatever the file says.
    value.count = Number(1, isElement ? 1 : INT_MAX);
    // The status precedes the text in the file but is applied after it, when type and text are in
    // place.
    const int status = Number(0);
    Read(value.rawText);
    value.Reinterpret(status);
    if (value.count == 1)
        return;
    value.list = std::make_unique<ReVarCifArray<CifItemValue>>();
    // Nothing is reserved by this number, so a false one costs no memory: the loop ends with the
    // first element that cannot be read.
    const int elements = Number(0);
    for (int i = 0; i < elements && !mFailed; ++i) {
        CifItemValue element;
        Read(element, true);
        value.list->Append(std::move(element));
    }
}

void TCacheReader::Read(CifAlias &alias)
{
    Read(alias.name);
    Read(alias.dictionary);
    Read(alias.version);
}

void TCacheReader::Read(CifNameAttribute &item)
{
    Read(item.name);
    Read(item.primitiveCode);
    Read(item.typeCode);
    item.caseSensitive = Flag();
    item.type = Number(kCifText, kCifReal);
    item.elementCount = Number(1);
    item.dimension = Number();
    item.indexCount = Number();
    item.organization = Number();
    item.typeIndex = Number();
    item.fileOffset = Number();
    const bool hasDefault = Number() != 0, hasAliases = Number() != 0;
    if (hasDefault)
        Read(item.defaultValue.emplace());
    if (hasAliases)
        ReadAll(item.aliases, 3 * kTextBytes);
}

void TCacheReader::Read(CifCategoryIndex &reference)
{
    reference.categoryIndex = Number(-1);
    reference.itemIndex = Number(-1);
    Read(reference.itemName);
}

void TCacheReader::Read(CifRelatedItem &related)
{
    Read(static_cast<CifCategoryIndex &>(related));
    Read(related.functionCode);
}

void TCacheReader::Read(CifDataItem &item)
{
    Read(static_cast<CifNameAttribute &>(item));
    Read(item.keyword);
    if (Number() != 0)
        Read(item.aliasRecord.emplace());
    ReadAll(item.values, kValueBytes);
    ReadAll(item.parents, kReferenceBytes);
    ReadAll(item.children, kReferenceBytes);
    ReadAll(item.dependents, kReferenceBytes);
    ReadAll(item.relatedItems, kReferenceBytes + kTextBytes);
}

void TCacheReader::Read(CifCategory &category)
{
    category.ordinal = Number(0);
    Read(category.name);
    ReadAll(category.keyNames, kTextBytes);
    ReadAll(category.items, kDefinitionBytes);
}

void TCacheReader::Read(CifDataBlock &block)
{
    for (CifString *const text : {&block.dictionaryTitle, &block.dictionaryVersion, &block.name, &block.path})
        Read(*text);
    block.start = Number(0);
    ReVarCifArray<CifNameAttribute> definitions;
    ReadAll(definitions, kDefinitionBytes);
    block.definitions.Assign(std::move(definitions));
    ReadAll(block.categories, 4 * kTextBytes);
    ReadAll(block.errors, kTextBytes);
    ReadAll(block.warnings, kTextBytes);
    // Has to wait until all categories are read, since an item may refer to a category further on.
    if (!AreReferencesValid(block))
        Fail();
    block.BuildItemTypeConstructs();
}

// --- files

std::string ReadWholeFile(const std::string &path)
{
    std::error_code error;
    std::string text;
    if (!std::filesystem::is_regular_file(path, error)) // a pipe would wait for ever
        return text;
    const std::uintmax_t size = std::filesystem::file_size(path, error);
    std::ifstream file(path, std::ios::binary);
    if (error || !file)
        return text;
    text.resize(size);
    file.read(text.data(), std::streamsize(size));
    // The file may have become shorter since its size was taken; only the bytes that were read
    // remain.
    text.resize(size_t(file.gcount()));
    return text;
}

/// A new file that takes the place of the old one when it is complete.
void WriteWholeFile(const std::string &path, std::string_view text)
{
    // The process number keeps two running programs from writing to the same new file. It stands
    // in the folder of the old one, so that rename can replace that in one step and readers find
    // either the old copy or the new.
    const std::string fresh = path + '.' + std::to_string(getpid());
    // O_EXCL refuses a name that exists already; then nothing is written and the old copy stays.
    const int file = open(fresh.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_NOFOLLOW, 0666);
    if (file < 0)
        return;
    while (!text.empty()) {
        const ssize_t written = write(file, text.data(), text.size());
        if (written <= 0)
            break;
        // One call may take only a part of the text; the rest goes into the next.
        text.remove_prefix(size_t(written));
    }
    // The call of close stands first so that it runs even when text is left over.
    const bool isComplete = close(file) == 0 && text.empty();
    if (!isComplete || std::rename(fresh.c_str(), path.c_str()) != 0)
        unlink(fresh.c_str());
}

/// Nanoseconds; none for a file that does not exist.
using TFileTime = std::optional<std::int64_t>;

std::int64_t Nanoseconds(const timespec &time)
{
    // The constant makes the product 64 bits wide even where seconds have only 32.
    return time.tv_sec * std::int64_t(1000000000) + time.tv_nsec;
}

TFileTime WritingTime(const std::string &path)
{
    struct stat status;
    return stat(path.c_str(), &status) == 0 ? TFileTime(Nanoseconds(status.st_mtim)) : TFileTime();
}

/// Also counts when an older file was moved to this place, as an update of a package does.
TFileTime ChangeTime(const std::string &path)
{
    struct stat status;
    if (stat(path.c_str(), &status) != 0)
        return {};
    return std::max(Nanoseconds(status.st_mtim), Nanoseconds(status.st_ctim));
}

/// What stands after the last slash; of one at the very beginning it does not count.
std::string BaseName(const std::string &path)
{
    const size_t slash = path.rfind('/');
    return slash == path.npos || slash == 0 ? path : path.substr(slash + 1);
}

} // namespace

CifCacheName CifCacheFileName(const std::string &path, const std::string &dictionaryPath)
{
    // With "/data/a.cif" and "/lib/b.dic" the base is "a.cif", the folder "/data/.ciflib" and the
    // file "/data/.ciflib/a.cif-b.dic.cifsav". For a path without a slash the folder is relative
    // to the current directory.
    const std::string base = BaseName(path);
    const std::string folder = path.substr(0, path.size() - base.size()) + ".ciflib";
    return {folder, folder + '/' + base + '-' + (dictionaryPath.empty() ? base : BaseName(dictionaryPath))
                        + ".cifsav"};
}

CifCacheName CifDocument::CacheName(const CifString &path, int dictionaryIndex) const
{
    return CifCacheFileName(path, dictionaryIndex < 0 ? CifString() : blocks[dictionaryIndex].path);
}

/// The change of the newest file that a compiled copy stands on. None when one is missing:
/// then a copy could never be used.
std::optional<std::int64_t> CifDocument::NewestSource(const CifString &path, int dictionaryIndex) const
{
    std::vector<TFileTime> sources{ChangeTime(path)};
    if (dictionaryIndex >= 0) {
        const CifDataBlock &dictionary = blocks[dictionaryIndex];
        const int above = FindBlock(dictionary.dictionaryTitle);
        if (above < 0)
            return {};
        sources.push_back(ChangeTime(dictionary.path));
        // The compiled copy of the dictionary counts as a source too: once it is written anew,
        // copies that stand on it are out of date.
        sources.push_back(WritingTime(CifCacheFileName(dictionary.path, blocks[above].path).file));
    }
    // An empty time sorts before any other, so the oldest is empty as soon as one source is
    // missing. Times of 5, 9 and 7 give 9; 5, none and 7 give none.
    const auto [oldest, newest] = std::minmax_element(sources.begin(), sources.end());
    return *oldest ? *newest : TFileTime();
}

bool CifDocument::ReadCache(const CifString &path, int dictionaryIndex)
{
    const std::string file = CacheName(path, dictionaryIndex).file;
    const TFileTime time = WritingTime(file), newest = NewestSource(path, dictionaryIndex);
    // Equal times still count as up to date; only a source newer than the copy rules it out.
    if (!time || !newest || *newest > *time)
        return false;

    const std::string text = ReadWholeFile(file);
    TCacheReader reader(text);
    const int before = blocks.Count(), count = reader.Number(0);
    for (int i = 0; i < count && !reader.Failed(); ++i) {
        CifDataBlock block;
        reader.Read(block);
        if (block.path != path) // the folder has another name now
            reader.Fail();
        blocks.Append(std::move(block));
    }
    // Text behind the last block makes the copy unusable as well. The dictionaries come last
    // because one may stand among the blocks just appended.
    if (!reader.Failed() && reader.IsAtEnd() && ResolveDictionaries())
        return true;
    // Takes back what this attempt has appended. Erase limits the count to the blocks that are
    // there and does nothing when none was added.
    blocks.Erase(before, blocks.Count());
    return false;
}

/// Every block finds its dictionary again by name.
bool CifDocument::ResolveDictionaries()
{
    for (CifDataBlock &block : blocks) {
        block.dictionaryIndex = FindBlock(block.dictionaryTitle);
        if (block.dictionaryIndex < 0)
            return false;
    }
    return true;
}

void CifDocument::WriteCache(const CifString &path, int dictionaryIndex)
{
    std::vector<CifDataBlock *> written;
    for (CifDataBlock &block : blocks) {
        if (block.path != path)
            continue;
        // The name of a copy holds one dictionary only, so blocks of one path that name different
        // ones cannot share it.
        if (!written.empty() && block.dictionaryTitle != written.front()->dictionaryTitle) {
            block.ReportMessage(CifDataBlock::kError, -1,
                                "Different dictionary name from the other datablock with the same file name");
            return;
        }
        written.push_back(&block);
    }
    // Without its dictionary in the list, a copy would fail in ResolveDictionaries when read, so
    // none is written.
    if (written.empty() || FindBlock(written.front()->dictionaryTitle) < 0
        || !NewestSource(path, dictionaryIndex))
        return;
    const CifCacheName name = CacheName(path, dictionaryIndex);
    std::error_code error;
    // A folder that exists already is no error. If it cannot be made, WriteWholeFile fails to open
    // its file and leaves no copy.
    std::filesystem::create_directory(name.folder, error);
    TCacheWriter writer;
    writer.Line({int(written.size())});
    for (const CifDataBlock *const block : written)
        writer.Write(*block);
    WriteWholeFile(name.file, writer.text);
}
