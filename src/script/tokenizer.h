#pragma once

#include <QString>

enum TTokenKind {
    kDelimiterToken = 0,
    kIdentifierToken = 1,
    kNumberToken = 2,
    kKeywordToken = 3,
    kStringToken = 5,
    kBraceToken = 6,
    kErrorToken = 7, ///< a string without its end; the symbol is the syntax error
};

/// Operators of more than one character and marks of the text; every other
/// delimiter is its own character.
enum TSymbol {
    kNoSymbol = 0,
    kLess = 1,
    kLessOrEqual = 2,
    kGreater = 3,
    kGreaterOrEqual = 4,
    kEqual = 5,
    kNotEqual = 6,
    kAnd = 7,
    kOr = 8,
    kPower = 9,
    kAddTo = 10,
    kSubtractFrom = 11,
    kMultiplyBy = 12,
    kDivideBy = 13,
    kIncrement = 14,
    kDecrement = 15,
    kLineEnd = 16,
    kMoveTo = 17, ///< :=
    kArrow = 18,  ///< ->
    kTextEnd = 19,
};

/// Codes of keywords; those from 1 to 19 are type codes.
enum TKeywordCode {
    kIfWord = 20,
    kElseWord = 21,
    kForWord = 22,
    kDoWord = 23,
    kWhileWord = 24,
    kTertWord = 26,
    kTryWord = 27,
    kCatchWord = 28,
    kReturnWord = 31,
    kBreakWord = 32,
    kContinueWord = 33,
    kEndWord = 36,
    kHelpWord = 37,
};

struct TToken {
    TTokenKind kind = kDelimiterToken;
    int symbol = kNoSymbol; ///< of delimiters and braces; the code of a keyword
    QString text;           ///< of words, numbers and strings, without quotes
    int start = 0, end = 0; ///< positions in the text of the script

    bool Is(int delimiter) const { return kind == kDelimiterToken && symbol == delimiter; }
    bool IsBrace(char brace) const { return kind == kBraceToken && symbol == brace; }
    bool IsKeyword(int code) const { return kind == kKeywordToken && symbol == code; }
    bool IsTypeWord() const; ///< declares variables
    bool EndsStatement() const; ///< a semicolon, a line end, the end of a block or of the text
};

QString WithLineFeeds(QString text); ///< for all line ends, every character in its place
/// The text with blanks in place of comments and of line ends that a backslash joins.
/// Nothing moves, so positions stay those of the editor.
QString WithoutComments(QString text);

/// Cuts such a text into tokens. Line ends are tokens, since statements may end with
/// them.
class TTokenizer {
public:
    explicit TTokenizer(const QString &text, int position = 0) : position(position), mText(text) {}

    const TToken &GetToken(); ///< the next one, and after the last one always kTextEnd
    const TToken &Token() const { return mToken; } ///< the last one read
    void PutBack() { position = mToken.start; }    ///< it is read again

    int position;

private:
    void ReadWord();
    void ReadNumber();
    void ReadString();
    void ReadCharacter();
    void ReadSymbol();
    void SetError(int error);

    const QString mText; ///< else reading a character would copy a shared text
    TToken mToken;
};

bool IsDelimiter(QChar c); ///< ends words and numbers
int LookupKeyword(const QString &word); ///< its code, whatever the case, or 0
