/*
 * Loads a whole file into memory and cuts it into tokens. Open reads the text and evens out its
 * line ends; GetChar and Seek then move one position and keep the line number in step with it.
 * NextToken builds on both and leaves its result in public fields, which the next call overwrites
 * unless the token was given back. Whether a save frame is open is remembered from token to token,
 * so the tokens have to be taken in the order of the text.
 */
#include "cif/ciffileio.h"

#include "cif/cifdatablock.h"

#include <algorithm>
#include <climits>
#include <filesystem>
#include <fstream>

// --- the text

int FileIo::Open(const CifString &path)
{
    mPath = path;
    mText.clear();
    mPosition = 0;
    mLine = 1;

    std::error_code error;
    const std::filesystem::path file(path.c_str());
    if (!std::filesystem::is_regular_file(file, error)) // a pipe would wait for ever
        return kCifNoFile;
    // Positions are int, so a longer file is refused. The error covers the size alone; the stream
    // is asked for itself.
    const std::uintmax_t size = std::filesystem::file_size(file, error);
    std::ifstream stream(file, std::ios::binary);
    if (error || size >= INT_MAX || !stream)
        return kCifNoFile;
    mText.resize(size);
    stream.read(mText.data(), std::streamsize(size));
    // The file may have become shorter since its size was asked, so only what really came is kept.
    mText.resize(size_t(stream.gcount()));
    if (stream.bad())
        return kCifNoFile;
    // The mark is stepped over, not cut out, so that positions still count from the first byte of
    // the file; reading then begins at 3.
    constexpr std::string_view kByteOrderMark = "\xef\xbb\xbf";
    if (mText.CompareFirst(kByteOrderMark, kByteOrderMark.size()) == 0)
        mPosition = int(kByteOrderMark.size());
    // The first of the two becomes a blank instead of being erased, which keeps every position as
    // it is in the file. This has to come before the replacement below, or each such line end
    // would count as two lines.
    for (size_t end = mText.find("\r\n"); end != mText.npos; end = mText.find("\r\n", end))
        mText[end] = ' ';
    std::replace(mText.begin(), mText.end(), '\r', '\n'); // alone, as old systems end lines
    return 1;
}

int FileIo::Seek(int offset, Origin origin)
{
    const long length = long(mText.size());
    // From the end, offset 0 is the last character: in a text of 10 that is position 9.
    long target = origin == kFromStart ? offset
                  : origin == kFromEnd ? length - offset - 1
                                       : long(mPosition) + offset;
    // Only a relative move may stop just behind the last character. In a text of 10, from position
    // 8, a move by 2 arrives at 10, but one by 5 is cut to position 9.
    const bool isAtEnd = origin == kFromHere && target == length;
    if (!isAtEnd)
        target = std::clamp(target, 0L, std::max(length - 1, 0L));

    // The line ends between the old and the new place are added or taken off, just as GetChar
    // counts them, so putting back a line end also puts back its line.
    const int move = int(target) - mPosition;
    const auto first = mText.begin() + std::min(mPosition, int(target));
    const int lines = int(std::count(first, first + std::abs(move), '\n'));
    mLine += move < 0 ? -lines : lines;
    mPosition += move;
    return origin == kFromHere ? move : offset;
}

// --- tokens

int CifFileIo::NextToken(CifDataBlock &block, const CifDataBlock *dictionary)
{
    // All fields still describe the token before, so its code is enough.
    if (std::exchange(mIsGivenBack, false))
        return code;
    valueStatus = kCifPresent;
    token.clear();
    int character = GetChar();
    // A comment begins only where a token could begin; within a word the # is an ordinary
    // character.
    while (CifIsBlank(character) || character == '#') {
        if (character == '#')
            while (character != '\n' && character != -1)
                character = GetChar();
        if (character != -1)
            character = GetChar();
    }
    // Taken before the rest is read, since a text field may run over many lines.
    tokenLine = GetLine();
    switch (character) {
    case -1: return code = kEnd;
    case '"':
    case '\'': return code = ReadQuoted(block, char(character));
    case ';': return code = ReadTextField(block);
    }
    token += char(character);
    ReadToBlank();
    if (character != '_')
        return code = ReadWord(block);
    canonicalName = dictionary ? dictionary->GetCanonicalName(token) : token;
    return code = kItemName;
}

void CifFileIo::ReadToBlank()
{
    // The blank that ends the word is put back. If it is a line end, errors about the word are
    // still reported on the word's own line.
    int character = GetChar();
    for (; character != -1 && !CifIsBlank(character); character = GetChar())
        token += char(character);
    if (character != -1)
        Seek(-1);
}

/// A quote closes the value only before a blank, and after a backslash not even there.
int CifFileIo::ReadQuoted(CifDataBlock &block, char quote)
{
    for (int character = GetChar(); character != -1 && character != '\n'; character = GetChar()) {
        token += char(character);
        if (character != quote)
            continue;
        // The quote is already the last character of the token, so the one before it is looked at.
        const bool isEscaped = token.size() > 1 && token[token.size() - 2] == '\\';
        const int next = GetChar();
        if (next == -1 || (isEscaped && next == '\n'))
            break;
        if (!CifIsBlank(next)) {
            // Put back because it may be a quote itself: 'a'' gives a' as its value, since only
            // the second quote stands before a blank.
            Seek(-1);
        } else if (!isEscaped) {
            token.pop_back();
            return kValue;
        }
    }
    ReportError(block, std::string("Unmatched ") + quote);
    return kValue;
}

/// Up to a semicolon that begins a line; the line ends beside both are not part of it.
int CifFileIo::ReadTextField(CifDataBlock &block)
{
    for (int character = GetChar(); character != -1; character = GetChar()) {
        // The token holds all since the opening semicolon, so its last character tells whether a
        // line begins here.
        if (character != ';' || token.empty() || token.back() != '\n') {
            token += char(character);
            continue;
        }
        // With abc on a line between two semicolons the token is a line end, abc and a line end,
        // of which abc stays. An empty field has one line end only, hence the second test for an
        // empty token.
        token.pop_back();
        if (!token.empty() && token.front() == '\n')
            token.erase(0, 1);
        GetChar(); // the blank after it
        return kValue;
    }
    // The line of the opening semicolon is given, as the reading has run to the end of the text by
    // now.
    block.ReportMessage(CifDataBlock::kError, tokenLine, "Unmatched ;");
    return kValue;
}

/// Reserved words count by their beginning; what follows is a name.
int CifFileIo::ReadWord(CifDataBlock &block)
{
    // Quoted values and text fields do not come here, so a reserved word in quotes remains a
    // value.
    if (MatchKeyword("global_") == 0)
        return kGlobal;
    if (MatchKeyword("data_") == 0) {
        mUsedCategories.Clear();
        return kData;
    }
    if (MatchKeyword("save_") == 0)
        return ReadFrameWord(block);
    if (MatchKeyword("include_") == 0)
        return kInclude;
    if (MatchKeyword("loop_") == 0)
        return kLoop;
    // A question mark or point in quotes stays a present value, for ReadQuoted leaves the status
    // as NextToken set it.
    valueStatus = token == "?" ? kCifUnknown : token == "." ? kCifNotApplicable : kCifPresent;
    return kValue;
}

int CifFileIo::ReadFrameWord(CifDataBlock &block)
{
    mUsedCategories.Clear();
    // The bare word closes a frame; with a name behind it, it opens one.
    const bool isEnd = token.size() == std::string_view("save_").size();
    if (isEnd) {
        if (!std::exchange(mIsInFrame, false))
            ReportError(block, "Reserved word 'save' redundent");
        return kFrameEnd;
    }
    // The start is counted back from the end of the word: one of 6 characters at offset 10 leaves
    // the position at 16, and 16 - 6 + 1 gives 11.
    if (mIsInFrame)
        ReportError(block, "Reserved word 'save_' missing");
    else
        frameStart = GetPosition() - int(token.size()) + 1;
    mIsInFrame = true;
    // A point separates category and item, so a frame name with one defines an item.
    return token.find('.') == token.npos ? kCategoryFrame : kItemFrame;
}

int CifFileIo::MatchKeyword(std::string_view word) const
{
    return token.CompareFirstNoCase(word, word.size());
}

void CifFileIo::ReportError(CifDataBlock &block, const std::string &message)
{
    block.ReportMessage(CifDataBlock::kError, GetLine(), message);
}
