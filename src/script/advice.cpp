/*
 * Finds hints for messages about scripts: a word of another language, a brace or bracket left
 * open, a comment begun with "#". The functions only read the text they get and keep nothing
 * between calls. Braces and brackets are found by running the tokenizer over the text, the others
 * by comparing characters.
 */
#include "script/advice.h"

#include "script/evaluator.h"
#include "script/tokenizer.h"

#include <algorithm>
#include <vector>

QString AdviceFor(const QString &word, bool isCalled)
{
    static constexpr struct {
        const char *other, *own;
        bool looksLikeCall = false;
    } kWords[] = {
        {"switch", "if ... else if", true},
        {"elseif", "else if", true},
        {"elif", "else if", true},
        {"foreach", "for", true},
        {"and", "&&"},
        {"or", "||"},
        {"not", "!"},
        {"^", "**"},
        {"&", "&&"},
        {"|", "||"},
        {"~", "!"},
        {"#", "//"},
        {"double", "number"},
        {"var", "number"},
        {"let", "number"},
        {"then", "{ }"},
        {"def", "a type, as number"},
        {"function", "a type, as number"},
    };
    for (const auto &row : kWords) {
        // A called word may be a function's name, so most rows don't count then: "var" gets no
        // advice when called, but "switch" does, as it has a parenthesis behind it anyway.
        if (word == row.other && (row.looksLikeCall || !isCalled))
            return QString("There is no %1: write %2").arg(row.other, row.own);
    }
    return {};
}

// Keeps a stack of open braces with the indentation of their lines. Positions in the text are used
// in the source too, so both must agree character by character. Indentation counts characters, a
// tab as one.
int UnclosedBrace(const QString &source, const QString &text)
{
    struct TBrace {
        int position = -1;
        int indentation = 0;    ///< of its line
        bool holdsMore = false; ///< a line that isn't indented deeper
    };
    std::vector<TBrace> open;
    TBrace outdone; // its "}" seems to be that of a block around it
    int indentation = 0;
    bool isFirst = true; // in its line
    TTokenizer tokens(text);
    for (TToken token = tokens.GetToken(); !token.Is(kTextEnd); token = tokens.GetToken()) {
        if (isFirst)
            indentation = token.start - LineStart(source, token.start);
        if (token.Is(kLineEnd)) {
            isFirst = true;
            continue;
        }
        if (token.IsBrace('{')) {
            open.push_back({token.start, indentation});
        } else if (token.IsBrace('}') && !open.empty()) {
            // A "}" that begins its line further left than the line of the innermost "{" probably
            // closes an outer block. With "{" on a line indented by 4 and "}" at 0, the inner
            // brace is remembered; the first such find stays.
            if (isFirst && indentation < open.back().indentation && outdone.position < 0)
                outdone = open.back();
            open.pop_back();
        } else if (isFirst && !open.empty()) {
            open.back().holdsMore |= indentation <= open.back().indentation;
        }
        isFirst = false;
    }
    const auto found = std::find_if(open.begin(), open.end(), [](const TBrace &brace) { return brace.holdsMore; });
    if (open.empty() || (found == open.end() && !outdone.holdsMore))
        return -1;
    // The remembered inner brace goes first, since its "}" was taken by another. Otherwise it is
    // the outermost open one with a line behind it that isn't indented deeper.
    return outdone.position >= 0 ? outdone.position : found->position;
}

char BracketOpenAt(const QString &text, int position)
{
    QByteArray open;
    TTokenizer tokens(text, LineStart(text, position));
    for (TToken token = tokens.GetToken(); token.start < position; token = tokens.GetToken()) {
        // Kinds aren't matched: any closing bracket takes away the last open one, and a surplus
        // one does nothing. At the end of "a[f(x), " the answer is "[".
        if (token.Is('(') || token.Is('['))
            open.append(char(token.symbol));
        else if (token.Is(')') || token.Is(']'))
            open.chop(1);
    }
    return open.isEmpty() ? 0 : open.back();
}

bool StandsBehindHash(const QString &text, int position)
{
    for (int i = LineStart(text, position); i < position; ++i) {
        if (text[i] == '#')
            return true;
        // Jumps to the closing quote, so that a "#" within a string doesn't count. Without one
        // indexOf gives −1, and the search goes on behind the opening quote.
        if (text[i] == '"')
            i = std::max(i, text.indexOf('"', i + 1));
    }
    return false;
}
