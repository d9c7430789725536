#pragma once

#include "cif/cifarray.h"
#include "cif/cifstring.h"

class CifCategory;
class CifDataBlock;
class CifDataItem;
class CifItemValue;

/// The text of a file, read whole and given out character by character.
class FileIo {
public:
    /// 1, or kCifNoFile for what is no file, cannot be read or has more than 2 GB.
    int Open(const CifString &path);

    /// From 0 to 255, or -1 at the end.
    int GetChar()
    {
        if (mPosition >= int(mText.size()))
            return -1;
        const unsigned char character = (unsigned char)mText[mPosition++];
        mLine += character == '\n';
        return character;
    }
    enum Origin { kFromStart = 0, kFromHere = 1, kFromEnd = 2 };
    /// Never leaves the text. Answers how far it went from here, else the offset.
    int Seek(int offset, Origin origin = kFromHere);

    int GetLine() const { return mLine; } ///< from 1
    int GetPosition() const { return mPosition; }
    const CifString &GetPath() const { return mPath; }

private:
    CifString mPath, mText;
    int mPosition = 0;
    int mLine = 1;
};

/// Cuts the text into tokens and reads categories from them. What is wrong is reported
/// to a data block, and a token comes all the same.
///
/// Quotes and text fields follow rules of their own, wider than the standard's: files
/// rely on them.
class CifFileIo : public FileIo {
public:
    enum Code {
        kEnd = -1,
        kValue = 1,
        kItemName = 101,
        kGlobal = 102,
        kData = 103,
        kFrameEnd = 105,
        kCategoryFrame = 106,
        kItemFrame = 107,
        kInclude = 108,
        kLoop = 110,
    };

    /// The dictionary, if any, knows the names of the items that are written under an alias.
    int NextToken(CifDataBlock &block, const CifDataBlock *dictionary);
    /// The next token will be the current one again.
    void GiveBack() { mIsGivenBack = true; }
    /// 0 when the token begins with the word, which is in lower case.
    int MatchKeyword(std::string_view word) const;
    void ReportError(CifDataBlock &block, const std::string &message); ///< at the current line

    bool IsAtCategory() const { return code == kItemName || code == kLoop; }
    /// A loop, or a run of names with a value each. Goes on to the first token that does not
    /// belong to the category. Items are bound to a dictionary other than the block itself.
    CifCategory ParseCategory(const CifDataBlock *dictionary, CifDataBlock &block);

    int code = 0;
    int tokenLine = 0;       ///< on which the token begins
    int valueStatus = 0;     ///< kCifUnknown for a bare "?", kCifNotApplicable for a bare "."
    CifString token;         ///< quotes and the like left out
    CifString canonicalName; ///< the dictionary's name for the item
    int frameStart = 0;      ///< position of the save frame, from 1

private:
    void ReadToBlank();
    int ReadQuoted(CifDataBlock &block, char quote);
    int ReadTextField(CifDataBlock &block);
    int ReadWord(CifDataBlock &block);
    int ReadFrameWord(CifDataBlock &block);

    void ParseItemPairs(const CifDataBlock *dictionary, CifDataBlock &block, CifCategory &category);
    void ParseLoop(const CifDataBlock *dictionary, CifDataBlock &block, CifCategory &category);
    CifString ItemName() const;
    void RegisterCategory(const CifString &itemName, const CifString &category, CifDataBlock &block);
    int AddItem(const CifDataBlock *dictionary, CifDataBlock &block, CifCategory &category);
    CifItemValue ValueFor(const CifDataItem &item) const;

    bool mIsGivenBack = false;
    bool mIsInFrame = false;
    ReVarCifArray<CifString> mUsedCategories; ///< of this data block or save frame
};
