#pragma once

#include <QString>

/// The text of a string value. Made from a text, it turns each escape "\n" into a
/// blank and a line end, up to the first backslash that begins no such escape.
class TCharString {
public:
    TCharString() = default;
    TCharString(const QString &source);
    TCharString(const char *source) : TCharString(QString::fromUtf8(source)) {}

    QString text;
};

/// Position of the first backslash when it begins an escaped line end, else −1.
int FindEscapedNewline(const QString &text);
