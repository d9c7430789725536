/*
 * Colours a script line by line through Qt's QSyntaxHighlighter. The constructor fills the lookups
 * for words of the language, functions and members, and then the formats. For a line of text
 * highlightBlock cuts out comments and strings itself and passes words to HighlightWord, which
 * picks a format by the lookups and the neighbouring characters. What one line leaves to the next
 * is the block state alone.
 */
#include "script/highlighter.h"

#include "core/programstate.h"
#include "script/builtins/builtin.h"
#include "script/members.h"

namespace {

struct TStyle {
    QRgb light, dark;
    bool bold, italic;
};

/// In the order of the formats.
constexpr TStyle kStyles[Highlighter::kFormatCount] = {
    {qRgb(130, 27, 128), qRgb(155, 222, 158), true, false},  // types
    {qRgb(0, 0, 128), qRgb(201, 83, 140), true, false},      // keywords
    {qRgb(216, 105, 6), qRgb(216, 105, 6), true, false},     // constants
    {qRgb(128, 0, 0), qRgb(179, 236, 0), true, false},       // names of the current pixel
    {qRgb(128, 0, 128), qRgb(237, 172, 87), true, false},    // words that begin with Q
    {qRgb(255, 0, 0), qRgb(235, 203, 139), false, false},    // comments
    {qRgb(0, 128, 0), qRgb(247, 89, 114), false, false},     // strings
    {qRgb(0, 0, 255), qRgb(255, 255, 255), false, true},     // functions of the script
    {qRgb(0, 0, 255), qRgb(66, 200, 255), true, true},       // built-in functions
    {qRgb(0, 128, 128), qRgb(51, 206, 216), true, true},     // members
};

struct TWordList {
    Highlighter::TFormat format;
    const char *words;
};

// The words stand in lower case, as HighlightWord looks them up that way, and are parted by one
// blank, also where two literals meet: a second blank would add an empty word.
constexpr TWordList kWordLists[] = {
    {Highlighter::kType,
     "char class const number complexnumber cmplx image compleximage image3d compleximage3d microscope simulation "
     "realimage file string realnumber imagestack float vector complexvector matrix array double bool "
     "complexmatrix int long short signed unsigned void"},
    {Highlighter::kConstant, "yes no true false pi"},
    {Highlighter::kKeyword, "for do while if else tert try catch help return break continue end"},
    {Highlighter::kIndex, "icol irow itheta iradius ipoints iwidth iheight idepth icolumn iplane"},
};

// Digits count as well, so x2 is one word.
bool IsWordPart(QChar character)
{
    return character.isLetterOrNumber() || character == '_';
}

} // namespace

Highlighter::Highlighter(QTextDocument *document) : QSyntaxHighlighter(document)
{
    for (const TWordList &list : kWordLists)
        for (const QString &word : QString(list.words).split(' '))
            mWords.insert(word, list.format);
    for (const TScriptBuiltin *function : BuiltinTable())
        mFunctions.insert(QString(function->name).toLower(), kBuiltin);
    const QStringList members = NamesOf(ImageMembers()) + NamesOf(MicroscopeMembers()) + NamesOf(Image3DMembers())
                                + NamesOf(ComplexMembers());
    for (const QString &member : members)
        mMembers.insert(member);
    SetColors(DarkLook);
}

void Highlighter::SetColors(bool dark)
{
    for (int i = 0; i < kFormatCount; ++i) {
        mFormats[i].setForeground(QColor(dark ? kStyles[i].dark : kStyles[i].light));
        mFormats[i].setFontWeight(kStyles[i].bold ? QFont::Bold : QFont::Normal);
        mFormats[i].setFontItalic(kStyles[i].italic);
    }
}

void Highlighter::SetLightColors()
{
    SetColors(false);
    // The lines hold their former colours until they are highlighted again.
    rehighlight();
}

void Highlighter::SetDarkColors()
{
    SetColors(true);
    rehighlight();
}

/// The state of a line is 1 when it ends inside a block comment.
void Highlighter::highlightBlock(const QString &text)
{
    setCurrentBlockState(0);
    const int length = text.length();
    int i = 0;
    bool inComment = previousBlockState() == 1;
    // An empty line inside a block comment has to enter the loop once; otherwise its state would
    // stay 0 and the comment would end there.
    while (i < length || inComment) {
        if (inComment || text.midRef(i, 2) == "/*") {
            // The search for the end starts behind an opening mark, so that its asterisk cannot
            // serve for the closing mark too.
            const int end = text.indexOf("*/", inComment ? i : i + 2);
            const int next = end < 0 ? length : end + 2;
            setFormat(i, next - i, mFormats[kComment]);
            i = next;
            inComment = false;
            if (end < 0) {
                setCurrentBlockState(1);
                return;
            }
        } else if (text.midRef(i, 2) == "//") {
            setFormat(i, length - i, mFormats[kComment]);
            return;
        } else if (text[i] == '"') {
            // A string without a closing quote runs to the end of its line, and nothing of it
            // carries over to the next.
            const int end = text.indexOf('"', i + 1);
            const int next = end < 0 ? length : end + 1;
            setFormat(i, next - i, mFormats[kQuotation]);
            i = next;
        } else if (IsWordPart(text[i])) {
            i = HighlightWord(text, i);
        } else {
            ++i;
        }
    }
}

/// Gives the position behind the word.
int Highlighter::HighlightWord(const QString &text, int start)
{
    int end = start;
    while (end < text.length() && IsWordPart(text[end]))
        ++end;
    const QString word = text.mid(start, end - start).toLower();
    const bool isCall = end < text.length() && text[end] == '(';
    // The number is also the length of the mark, which gets the member's colour too: in a.sin( the
    // word starts at 2, and 4 characters are coloured from 1 on.
    const int arrow = text.midRef(0, start).endsWith("->") ? 2 : text.midRef(0, start).endsWith('.') ? 1 : 0;

    // The order decides. A member needs both the mark and the bracket; words of the language come
    // before unknown calls, so while( stays a keyword; the test for Q comes last.
    if (isCall && arrow && mMembers.contains(word))
        setFormat(start - arrow, end - start + arrow, mFormats[kMember]);
    else if (isCall && mFunctions.contains(word))
        setFormat(start, end - start, mFormats[kBuiltin]);
    else if (const auto found = mWords.constFind(word); found != mWords.constEnd())
        setFormat(start, end - start, mFormats[*found]);
    else if (isCall)
        setFormat(start, end - start, mFormats[kFunction]);
    else if (text[start] == 'Q' && end - start > 1)
        setFormat(start, end - start, mFormats[kClass]);
    return end;
}
