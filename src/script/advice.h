#pragma once

#include <QString>

// What the writer of a script that can't be read, or does something else, is likely to mean.

/// For what only other languages have, or nothing.
QString AdviceFor(const QString &word, bool isCalled);
/// The first "{" without its "}", by the indentation of what stands behind it, or −1. A text that
/// just ends within its last blocks has lost nothing. The source is the same text with its comments.
int UnclosedBrace(const QString &source, const QString &text);
/// The ( or [ of this line that is still open there, or 0.
char BracketOpenAt(const QString &text, int position);
/// In the same line: other languages begin their comments so.
bool StandsBehindHash(const QString &text, int position);
