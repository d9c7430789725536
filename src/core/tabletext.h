#pragma once

#include <QByteArray>
#include <QString>

// Tables as text: lines of values with tabs between them. In files called "csv" other programs
// expect commas.

/// Whether it is called "csv" or "tsv": then nothing but values may stand there.
bool IsTableFile(const QString &path);
QByteArray TableText(const QString &path, const QByteArray &text);   ///< as it is written
QByteArray TextOfTable(const QString &path, const QByteArray &text); ///< and read again
/// Tells the user what went wrong.
bool WriteTable(const QString &path, const QByteArray &text);

/// A number as a table has it, which may have a decimal comma and separators of thousands, with a point alone.
QByteArray WithPoint(QByteArray number);
