/*
 * Rewrites the escaped line ends of a text in place; each replacement removes a backslash, so the
 * loop ends.
 */
#include "script/charstring.h"

TCharString::TCharString(const QString &source) : text(source)
{
    for (int i = FindEscapedNewline(text); i >= 0; i = FindEscapedNewline(text))
        text.replace(i, 2, " \n");
}

int FindEscapedNewline(const QString &text)
{
    const int i = text.indexOf('\\');
    return i >= 0 && i + 1 < text.size() && text[i + 1] == 'n' ? i : -1;
}
