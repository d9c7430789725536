/*
 * Prepares script text and cuts it into tokens. WithLineFeeds and WithoutComments replace
 * characters one for one, so that a token's start and end still point into the text of the editor.
 * GetToken picks a reader by the first character; the reader moves position forward and fills
 * mToken, which the next call overwrites. Errors are tokens too, so reading can go on behind them.
 */
#include "script/tokenizer.h"

#include "script/interpreter.h"

#include <QHash>

namespace {

struct TKeyword {
    const char *name;
    int code;
};

// Names must be in lower case, since LookupKeyword lowers the word before it searches. Several
// names may share a code, as "int", "long" and "short" do.
const TKeyword kKeywords[] = {
    {"if", kIfWord},
    {"else", kElseWord},
    {"for", kForWord},
    {"do", kDoWord},
    {"while", kWhileWord},
    {"tert", kTertWord},
    {"try", kTryWord},
    {"catch", kCatchWord},
    {"help", kHelpWord},
    {"void", kVoidType},
    {"number", kNumberType},
    {"bool", kNumberType},
    {"int", kIntType},
    {"long", kIntType},
    {"short", kIntType},
    {"float", kNumberType},
    {"realnumber", kNumberType},
    {"cmplx", kComplexType},
    {"complexnumber", kComplexType},
    {"string", kStringType},
    {"image", kImageType},
    {"realimage", kImageType},
    {"image3d", kVolumeType},
    {"compleximage3", kComplexVolumeType},
    {"compleximage3d", kComplexVolumeType},
    {"compleximage", kComplexImageType},
    {"vector", kVectorType},
    {"complexvector", kComplexVectorType},
    {"matrix", kMatrixType},
    {"complexmatrix", kComplexMatrixType},
    {"array", kVectorType},
    {"file", kFileType},
    {"imagestack", kStackType},
    {"simulation", kSimulationType},
    {"microscope", kMicroscopeType},
    {"return", kReturnWord},
    {"break", kBreakWord},
    {"continue", kContinueWord},
    {"end", kEndWord},
};

struct TOperator {
    char first, second;
    int symbol;
};

// ReadSymbol tries these before single characters; otherwise "<=" would fall apart into "<" and
// "=".
const TOperator kPairs[] = {
    {'<', '=', kLessOrEqual}, {'>', '=', kGreaterOrEqual}, {'=', '=', kEqual},     {'!', '=', kNotEqual},
    {'&', '&', kAnd},         {'|', '|', kOr},             {'*', '*', kPower},     {'+', '=', kAddTo},
    {'-', '=', kSubtractFrom}, {'*', '=', kMultiplyBy},    {'/', '=', kDivideBy},  {'+', '+', kIncrement},
    {'-', '-', kDecrement},   {':', '=', kMoveTo},         {'-', '>', kArrow},
};

// Just the ten ASCII digits; QChar::isDigit would also accept those of other scripts.
bool IsDigit(QChar c)
{
    return c >= '0' && c <= '9';
}

} // namespace

QString WithLineFeeds(QString text)
{
    QChar *const c = text.data(); // ends with a NUL
    for (int i = 0; i < text.size(); ++i) {
        // A pair becomes a blank and a line feed, so "a\r\nb" keeps its four characters and counts
        // one line end. At the last character, c[i + 1] is the closing NUL.
        if (c[i] == '\r')
            c[i] = c[i + 1] == '\n' ? ' ' : '\n';
    }
    return text;
}

QString WithoutComments(QString text)
{
    const int size = text.size();
    QChar *const c = text.data();
    const auto endOfLine = [&text, size](int from) {
        const int lineEnd = text.indexOf('\n', from);
        return lineEnd < 0 ? size : lineEnd;
    };

    // Each pass handles one unit from i to end and overwrites it with blanks unless isComment is
    // cleared.
    for (int i = 0; i < size;) {
        int end = i + 1; // of a text, a comment or a single character
        bool isComment = true;
        if (c[i] == '/' && c[i + 1] == '/') {
            // Stops before the line feed, which must remain as the end of the statement.
            end = endOfLine(i);
        } else if (c[i] == '/' && c[i + 1] == '*') {
            const int last = text.indexOf("*/", i + 2);
            end = last < 0 ? size : last + 2;
        } else if (c[i] == '\\') {
            // Blanks the line feed too, with everything between it and the backslash, so the next
            // line continues this one.
            end = std::min(endOfLine(i) + 1, size);
        } else if (c[i] == QChar::Nbsp) {
            // An ordinary blank outside of texts: pages of the web indent with them.
        } else {
            isComment = false;
            if (c[i] == '"') {
                // Texts are stepped over whole, so slashes in them start no comment. A line feed
                // ends an unclosed one, which keeps the damage to its line.
                while (end < size && c[end] != '"' && c[end] != '\n')
                    ++end;
                end = std::min(end + 1, size);
            } else if (c[i] == '\'' && i + 2 < size && c[i + 2] == '\'') {
                // Stepping over all three characters keeps '"' from opening a text.
                end = i + 3;
            }
        }
        if (isComment)
            std::fill(c + i, c + end, QChar(' '));
        i = end;
    }
    return text;
}

bool TToken::IsTypeWord() const
{
    return kind == kKeywordToken && IsValueType(symbol);
}

bool TToken::EndsStatement() const
{
    return Is(';') || Is(kLineEnd) || Is(kTextEnd) || IsBrace('}');
}

// Characters that are not listed, such as digits and the underscore, continue a word. The no-break
// space is not listed either, so a word would run on through it had WithoutComments not made it a
// blank.
bool IsDelimiter(QChar c)
{
    return QStringLiteral(" !;,+-<>'/*%^=():[]|&?.{}\"\t\n").contains(c);
}

int LookupKeyword(const QString &word)
{
    static const QHash<QString, int> codes = [] {
        QHash<QString, int> result;
        for (const TKeyword &keyword : kKeywords)
            result.insert(keyword.name, keyword.code);
        return result;
    }();
    // An unknown word yields 0, which ReadWord takes as the sign of an identifier.
    return codes.value(word.toLower());
}

const TToken &TTokenizer::GetToken()
{
    // Every reader moves on by at least one character, so the loop ends.
    while (position < mText.size()) {
        mToken = {};
        mToken.start = position;
        const QChar c = mText[position];
        if (c == '"')
            ReadString();
        else if (c == '\'')
            ReadCharacter();
        else if (IsDigit(c) || (c == '.' && position + 1 < mText.size() && IsDigit(mText[position + 1])))
            ReadNumber();
        else if (c.isLetter())
            ReadWord();
        else
            ReadSymbol();
        mToken.end = position;
        // Blanks and characters that begin nothing are skipped.
        if (mToken.kind != kDelimiterToken || mToken.symbol != kNoSymbol)
            return mToken;
    }
    mToken = {};
    mToken.symbol = kTextEnd;
    // An empty range at the end, so PutBack and further calls give kTextEnd again.
    mToken.start = mToken.end = position;
    return mToken;
}

void TTokenizer::ReadWord()
{
    while (position < mText.size() && !IsDelimiter(mText[position]))
        ++position;
    mToken.text = mText.mid(mToken.start, position - mToken.start);
    mToken.symbol = LookupKeyword(mToken.text);
    mToken.kind = mToken.symbol ? kKeywordToken : kIdentifierToken;
}

void TTokenizer::ReadNumber()
{
    // A sign belongs to the number just between an e and a digit: "1.5e-3" is one token, while
    // "2e-x" gives "2e" and then the minus.
    const auto isExponentSign = [this] {
        const QChar c = mText[position], before = mText[position - 1];
        return (c == '+' || c == '-') && (before == 'e' || before == 'E') && position + 1 < mText.size()
               && IsDigit(mText[position + 1]);
    };
    ++position;
    while (position < mText.size()
           && (!IsDelimiter(mText[position]) || mText[position] == '.' || isExponentSign()))
        ++position;
    mToken.kind = kNumberToken;
    mToken.text = mText.mid(mToken.start, position - mToken.start);
}

void TTokenizer::ReadString()
{
    const int begin = ++position;
    while (position < mText.size() && mText[position] != '"' && mText[position] != '\n')
        ++position;
    if (position == mText.size())
        return SetError(kEndOfFile);
    // The line feed stays unread and becomes the next token, so the line still ends.
    if (mText[position] == '\n')
        return SetError(kSyntaxError);
    mToken.kind = kStringToken;
    // The length is taken before position steps over the closing quote.
    mToken.text = mText.mid(begin, position++ - begin);
}

/// A character between apostrophes is the number of its code.
void TTokenizer::ReadCharacter()
{
    // 'A' gives the number 65. If the closing apostrophe is not two places on, just the opening
    // one is used up and what follows is read anew.
    if (position + 2 >= mText.size() || mText[position + 2] != '\'') {
        ++position;
        return SetError(kQuoteExpected);
    }
    mToken.kind = kNumberToken;
    mToken.text = QString::number(mText[position + 1].unicode());
    position += 3;
}

void TTokenizer::ReadSymbol()
{
    const QChar c = mText[position++];
    if (c == '\n') {
        mToken.symbol = kLineEnd;
        return;
    }
    if (c == '{' || c == '}') {
        // Braces have a kind of their own, so Is('{') is false for them and IsBrace has to be
        // asked.
        mToken.kind = kBraceToken;
        mToken.symbol = c.unicode();
        return;
    }
    for (const TOperator &pair : kPairs) {
        if (c == pair.first && position < mText.size() && mText[position] == pair.second) {
            ++position;
            mToken.symbol = pair.symbol;
            return;
        }
    }
    if (c == '<')
        mToken.symbol = kLess;
    else if (c == '>')
        mToken.symbol = kGreater;
    else if (QStringLiteral("!=.:&+-*^/%;(),[]?").contains(c))
        mToken.symbol = c.unicode();
}

void TTokenizer::SetError(int error)
{
    // With this kind, Is() is false whatever the error code, so no error passes for a delimiter.
    mToken.kind = kErrorToken;
    mToken.symbol = error;
}
