#pragma once

#include <QByteArray>
#include <QString>

// Tables as text: lines of values with tabs between them. In files called "csv" other programs
// expect commas.

/// Whether it is called "csv" or "tsv": then nothing but values may stand there.
bool IsTableFile(const QString &path);
QByteArray TableText(const QString &path, const QByteArray &text);   ///< as it is written
QByteArray TextOfTable(const QString &path, const QByteArray &text); ///< and read again, WithPoints
/// Tells the user what went wrong.
bool WriteTable(const QString &path, const QByteArray &text);

/// The numbers of a whole table with a point alone, where they may have decimal commas and separators of thousands.
/// A sign that other than three digits follow somewhere is decimal; when nothing tells, "1,234" and "1.234" are 1.234.
QByteArray WithPoints(const QByteArray &text);
