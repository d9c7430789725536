#pragma once

#include "core/document.h"

#include <QByteArray>
#include <QStringList>

#include <vector>

class TImage;

/// Where the rows of a table have a peak. Unless its titles say more: x, y and height.
struct TPeakColumns {
    int x = 0, y = 1;             ///< −1: none, as along a curve
    std::vector<int> height{2};   ///< that add up, as what was fitted and the ground below it do
    std::vector<int> imaginary{}; ///< of a wave, whose modulus is the height
};
/// Tables of fits begin with the pixels where these began, and those of pairs have two peaks in a row. None where
/// the titles don't tell, as in files of other programs, which begin with x, y and height.
std::vector<TPeakColumns> PeakColumns(const QStringList &titles);

/// Copies the next line that isn't empty, without the spaces before it, and moves on
/// behind it. Lines end with LF, CR or both. False when there is none.
bool ReadNextLine(const QByteArray &text, int &position, QByteArray &line);

/// Reads peaks from a text: a line of titles, if it has one, then x, y and height in each line, or a fit as
/// the titles tell; others are skipped. The new image has x, y and height of a peak in each row, the last one
/// first. An empty path asks the user for the file. None without peaks, after a message when it is no such file.
TRef<TImage> ReadPeakList(const QString &path);
