#pragma once

#include "core/document.h"

#include <QByteArray>
#include <QString>

class TImage;

/// Copies the next line that isn't empty, without the spaces before it, and moves on
/// behind it. Lines end with LF, CR or both. False when there is none.
bool ReadNextLine(const QByteArray &text, int &position, QByteArray &line);

/// Reads peaks from a text: a line of titles, if it has one, then x, y and height in each line; others are
/// skipped. The new image has a row for each peak, the last one first. An empty path asks
/// the user for the file. None without peaks, after a message when it is no such file.
TRef<TImage> ReadPeakList(const QString &path);
