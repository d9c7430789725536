#pragma once

#include <QByteArray>
#include <QString>

// The decimal point whatever the locale.

/// Whether the value prints as an integer.
bool IsIntegral(float value);
/// For scripts, tables and the Info window: whole numbers as such, others with
/// a precision chosen by their size.
QString FormatNumber(float value);
QString FormatComplex(float re, float im);
/// For files and the log: so many decimals or, below 0.1, as many as six digits need. Small
/// values would be zeros else.
QByteArray DecimalText(double value, int decimals = 6);
/// −1, 0 or 1, whatever the case of the letters.
int StrCaseCompare(const QString &a, const QString &b);
/// The text of a file: in UTF-8 or, as many older ones, in Latin-1.
QString DecodedText(const QByteArray &bytes);
