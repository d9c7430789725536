#include "fileformats/peaktext.h"

#include "core/filenames.h"
#include "core/filereader.h"
#include "core/host.h"
#include "core/tabletext.h"
#include "documents/image.h"

#include <array>
#include <charconv>
#include <cmath>
#include <vector>

namespace {

using TPeakRow = std::array<float, 3>;

/// Three numbers at the beginning of the line; what follows may be anything.
bool ReadRow(const QByteArray &line, TPeakRow &row)
{
    const QByteArrayList words = line.simplified().split(' ');
    for (size_t i = 0; i < row.size(); ++i) {
        const QByteArray word = WithPoint(words.value(int(i)));
        const bool isLast = i + 1 == row.size();
        const auto [rest, error] = std::from_chars(word.begin() + word.startsWith('+'), word.end(), row[i]);
        if (error != std::errc() || !std::isfinite(row[i]) || (rest != word.end() && !isLast))
            return false;
    }
    return true;
}

} // namespace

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
    std::vector<TPeakRow> rows;
    TPeakRow row;
    do { // the first line too, since tables of plain numbers have no titles
        if (ReadRow(line, row))
            rows.push_back(row);
    } while (ReadNextLine(text, position, line));
    if (rows.empty())
        return nullptr;
    std::reverse(rows.begin(), rows.end());
    return TRef<TImage>::Adopt(new TImage(3, int(rows.size()), rows.data()));
}
