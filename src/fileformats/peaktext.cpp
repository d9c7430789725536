#include "fileformats/peaktext.h"

#include "core/filenames.h"
#include "core/filereader.h"
#include "core/host.h"
#include "core/tabletext.h"
#include "documents/image.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <vector>

namespace {

using TPeakRow = std::array<float, 3>;

bool ReadNumber(QByteArray word, float &number, bool mayGoOn)
{
    word = WithPoint(word);
    const auto [rest, error] = std::from_chars(word.begin() + word.startsWith('+'), word.end(), number);
    return error == std::errc() && std::isfinite(number) && (rest == word.end() || mayGoOn);
}

/// What follows the height may be anything.
bool ReadPeak(const QByteArrayList &words, const TPeakColumns &columns, TPeakRow &peak)
{
    peak = {};
    if (!ReadNumber(words.value(columns.x), peak[0], false)
        || (columns.y >= 0 && !ReadNumber(words.value(columns.y), peak[1], false)))
        return false;
    return std::all_of(columns.height.begin(), columns.height.end(), [&](int column) {
        float part;
        const bool isRead = ReadNumber(words.value(column), part, true);
        peak[2] += isRead ? part : 0;
        return isRead;
    });
}

/// Some have spaces, as "Gaussian sigma".
QStringList TitlesIn(const QByteArray &line)
{
    return QString::fromUtf8(line.contains('\t') ? line : line.simplified().replace(' ', '\t')).split('\t');
}

} // namespace

std::vector<TPeakColumns> PeakColumns(const QStringList &titles)
{
    const auto find = [&titles](const QStringList &names, int from = 0) {
        while (from >= 0 && from < titles.size() && !names.contains(titles[from].trimmed(), Qt::CaseInsensitive))
            ++from;
        return from < titles.size() ? from : -1;
    };
    std::vector<TPeakColumns> peaks;
    for (const char *const number : {"", "1", "2"}) {
        const QString x = QString("X") + number, y = QString("Y") + number;
        const int place = find({x, x + "-pos"}), top = find({"Amplitude", "Ampl", "Amp", "Height", "Height-c"}, place);
        if (top < 0)
            continue;
        TPeakColumns peak{place, find({y, y + "-pos"}), {top}};
        for (const int more : {find({"Gaussian Amplitude"}), find({"Baseline", "Base", "Baseline-d"})})
            if (more >= 0)
                peak.height.push_back(more);
        peaks.push_back(peak);
    }
    const bool areFits = find({"IX", "X1"}) == 0 && !peaks.empty();
    return areFits ? peaks : std::vector<TPeakColumns>(1);
}

bool ReadNextLine(const QByteArray &text, int &position, QByteArray &line)
{
    const auto isBreak = [](char c) { return c == '\r' || c == '\n'; };
    const int size = text.size();
    while (position < size && (text[position] == ' ' || isBreak(text[position])))
        ++position;
    if (position >= size)
        return false;
    const int start = position;
    while (position < size && !isBreak(text[position]))
        ++position;
    line = text.mid(start, position - start);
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
    if (!ReadNextLine(text, position, line) || line.simplified().count(' ') < 2) {
        ShowMessage("Error Reading the file " + path);
        return nullptr;
    }
    const std::vector<TPeakColumns> peaks = PeakColumns(TitlesIn(line));
    std::vector<TPeakRow> rows;
    do { // the first line too, since tables of plain numbers have no titles
        const QByteArrayList words = line.simplified().split(' ');
        for (const TPeakColumns &columns : peaks)
            if (TPeakRow row; ReadPeak(words, columns, row))
                rows.push_back(row);
    } while (ReadNextLine(text, position, line));
    if (rows.empty())
        return nullptr;
    std::reverse(rows.begin(), rows.end());
    return TRef<TImage>::Adopt(new TImage(3, int(rows.size()), rows.data()));
}
