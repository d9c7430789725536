/*
 * Turns a text table of peaks into an image with x, y and height in each row. The first line is
 * tried as titles, from which PeakColumns finds the columns; without known titles, the first three
 * columns count. Then each line, the first included, is split into cells and read once for each
 * peak that it may hold, and what can't be read is skipped. A number that was read only in part
 * becomes NaN, which passes up through the sums and ends the loading.
 */
#include "fileformats/peaktext.h"

#include "core/filenames.h"
#include "core/filereader.h"
#include "core/format.h"
#include "core/host.h"
#include "core/tabletext.h"
#include "documents/image.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <limits>
#include <vector>

namespace {

using TPeakRow = std::array<float, 3>;

/// Behind what was read of a number, as in "1 234.5". Some spaces and apostrophes aren't ASCII, one is of Windows.
bool DigitsGoOn(const QByteArray &rest)
{
    // Decoded first, because a separator may take several bytes. After the 1 of "1,234" the digits
    // go on, after the 12 of "12 px" they don't.
    const QString text = DecodedText(rest);
    return text.size() > 1 && (text[0].isSpace() || QString("'\u2019\u0092.,").contains(text[0])) && text[1].isDigit();
}

/// NaN where only a part of it could be read.
bool ReadNumber(QByteArray word, float &number, bool mayGoOn)
{
    word = word.trimmed();
    // from_chars takes no plus sign, so it is stepped over. Empty cells and numbers beyond the
    // range of a float give an error.
    const auto [end, error] = std::from_chars(word.begin() + word.startsWith('+'), word.end(), number);
    // The words "nan" and "inf" can be read as numbers; refusing them leaves NaN as a mark for
    // partly read ones.
    if (error != std::errc() || !std::isfinite(number))
        return false;
    if (end == word.end())
        return true;
    if (DigitsGoOn(QByteArray(end, int(word.end() - end))))
        number = std::numeric_limits<float>::quiet_NaN();
    // A NaN counts as read, so that the caller gets to see it. Otherwise "12.5nm" gives 12.5 with
    // `mayGoOn` and is refused without.
    return std::isnan(number) || mayGoOn;
}

/// What follows the height may be anything.
bool AddUp(const QByteArrayList &cells, const std::vector<int> &columns, float &sum)
{
    // No columns give 0 and true. A column beyond the end of the line is an empty cell, which
    // can't be read.
    sum = 0;
    return std::all_of(columns.begin(), columns.end(), [&](int column) {
        float part;
        const bool isRead = ReadNumber(cells.value(column), part, true);
        sum += isRead ? part : 0;
        return isRead;
    });
}

bool ReadPeak(const QByteArrayList &cells, const TPeakColumns &columns, TPeakRow &peak)
{
    // Without a column for y, it stays 0.
    peak = {};
    float imaginary;
    if (!ReadNumber(cells.value(columns.x), peak[0], false)
        || (columns.y >= 0 && !ReadNumber(cells.value(columns.y), peak[1], false))
        || !AddUp(cells, columns.height, peak[2]) || !AddUp(cells, columns.imaginary, imaginary))
        return false;
    // Real parts of 2 and 1 with an imaginary 4 give 5. Without imaginary columns this is left
    // out, since it would take the sign from negative heights.
    if (!columns.imaginary.empty())
        peak[2] = std::hypot(peak[2], imaginary);
    return true;
}

/// Titles and the numbers below them. Between tabs they may have spaces, as "Gaussian sigma", or be empty:
/// lines of saved tables begin with a tab, and other programs write the number of the row there.
QByteArrayList CellsOf(const QByteArray &line)
{
    // Empty cells between tabs are kept, or the numbers would no longer stand below their titles.
    return (line.contains('\t') ? line : line.simplified().replace(' ', '\t')).split('\t');
}

/// Without titles, all white space lies between numbers, unless tabs do: then "1 234.5" is one.
QByteArrayList PlainCellsOf(const QByteArray &line)
{
    QByteArrayList cells = line.split('\t');
    cells.removeAll({});
    // Three cells between tabs are enough for a peak. With fewer, as in "1 2", a tab and "3", the
    // tab counts as a space.
    return cells.size() > 2 ? cells : line.simplified().split(' ');
}

} // namespace

std::vector<TPeakColumns> PeakColumns(const QStringList &titles)
{
    // A start of −1 gives −1 again, so a peak whose x isn't found has no height either.
    const auto find = [&titles](const QStringList &names, int from = 0) {
        while (from >= 0 && from < titles.size() && !names.contains(titles[from].trimmed(), Qt::CaseInsensitive))
            ++from;
        return from < titles.size() ? from : -1;
    };
    const bool isNumbered = titles.value(0).isEmpty(), isOfCurve = titles.size() == 2; // "X" and "Height"
    // An empty first title comes from a tab at the start of the line.
    if (!isNumbered && !isOfCurve && find({"IX", "X1"}) < 0)
        return {};
    static const QStringList kHeights{"Amplitude", "Ampl", "Amp", "Height", "Height-c", "Intensity"};
    std::vector<TPeakColumns> peaks;
    for (const char *const number : {"", "1", "2"}) {
        const QString x = QString("X") + number, y = QString("Y") + number;
        // The height is sought from x on, so that each peak of a pair gets its own: X1, Y1,
        // Height, X2, Y2, Height give the columns 0, 1, 2 and 3, 4, 5.
        const int place = find({x, x + "-pos"}), top = find(kHeights, place);
        if (top < 0)
            continue;
        TPeakColumns peak{place, find({y, y + "-pos"}), {top}};
        for (const int more : {find({"Gaussian Amplitude"}), find({"Baseline", "Base", "Baseline-d"})})
            if (more >= 0)
                peak.height.push_back(more);
        for (const int part : {find({"Ampl-I"}), find({"Base-I"})})
            if (part >= 0)
                peak.imaginary.push_back(part);
        peaks.push_back(peak);
    }
    return peaks;
}

bool ReadNextLine(const QByteArray &text, int &position, QByteArray &line)
{
    const auto isBreak = [](char c) { return c == '\r' || c == '\n'; };
    const int size = text.size();
    // Tabs aren't skipped, as one at the start stands for an empty first cell.
    while (position < size && (text[position] == ' ' || isBreak(text[position])))
        ++position;
    if (position >= size)
        return false;
    const int start = position;
    while (position < size && !isBreak(text[position]))
        ++position;
    line = text.mid(start, position - start);
    // Steps over one character only. The LF of a CR and LF is skipped by the next call.
    if (position < size)
        ++position;
    return true;
}

TRef<TImage> ReadPeakList(const QString &file)
{
    QString path = file;
    if (path.isEmpty())
        path = ChooseFile("Open Peak File", StartFolder(), "Text Files (*)");
    if (path.isEmpty())
        return nullptr;
    TFileReader reader(path);
    if (!reader.IsOpen()) {
        ShowOpenFailure(path, reader.ErrorText());
        return nullptr;
    }
    const QByteArray text = TextOfTable(path, reader.Bytes(reader.Size()));
    int position = 0;
    QByteArray line;
    ReadNextLine(text, position, line);
    QStringList titles;
    for (const QByteArray &title : CellsOf(line))
        titles << QString::fromUtf8(title);
    std::vector<TPeakColumns> peaks = PeakColumns(titles);
    const bool areNamed = !peaks.empty();
    // Three columns have at least two spaces between them. An empty file ends here too. Unknown
    // titles of three words pass, and are skipped later as no numbers.
    if (!areNamed && line.simplified().count(' ') < 2) {
        ShowMessage("Error Reading the file " + path);
        return nullptr;
    }
    // Adds the default columns 0, 1 and 2 if the titles told nothing.
    peaks.resize(std::max<size_t>(peaks.size(), 1));
    std::vector<TPeakRow> rows;
    do { // the first line too, since tables of plain numbers have no titles
        const QByteArrayList cells = areNamed ? CellsOf(line) : PlainCellsOf(line);
        for (const TPeakColumns &columns : peaks) {
            TPeakRow row;
            if (!ReadPeak(cells, columns, row))
                continue;
            if (std::any_of(row.begin(), row.end(), [](float number) { return std::isnan(number); })) {
                // `position` is just behind the break that ended the line, so this break isn't
                // counted: with one LF before it, the line is number 2.
                ShowMessage(QString("Line %1 of the file %2 has a number that could only be read in part, as "
                                    "\"1 234.5\". Nothing was loaded")
                                .arg(text.left(position - 1).count(text.contains('\n') ? '\n' : '\r') + 1)
                                .arg(path));
                return nullptr;
            }
            rows.push_back(row);
        }
    } while (ReadNextLine(text, position, line));
    if (rows.empty())
        return nullptr;
    // Pairs are turned round as well: the second peak of the last line comes first.
    std::reverse(rows.begin(), rows.end());
    return TRef<TImage>::Adopt(new TImage(3, int(rows.size()), rows.data()));
}
