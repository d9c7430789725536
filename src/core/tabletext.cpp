#include "core/tabletext.h"

#include "core/filereader.h"
#include "core/safewriter.h"

namespace {

bool HasCommas(const QString &path)
{
    return path.endsWith(".csv", Qt::CaseInsensitive);
}

} // namespace

bool IsTableFile(const QString &path)
{
    return HasCommas(path) || path.endsWith(".tsv", Qt::CaseInsensitive);
}

/// Some lines begin or end with a tab, which would make an empty column.
QByteArray TableText(const QString &path, const QByteArray &text)
{
    if (!IsTableFile(path))
        return text;
    QByteArrayList lines = text.split('\n');
    for (QByteArray &line : lines) {
        QByteArrayList values = line.split('\t');
        if (values.size() > 1 && values.first().isEmpty())
            values.removeFirst();
        if (values.size() > 1 && values.last().isEmpty())
            values.removeLast();
        for (QByteArray &value : values)
            if (HasCommas(path) && value.contains(','))
                value = '"' + value + '"';
        line = values.join(HasCommas(path) ? ',' : '\t');
    }
    return lines.join('\n');
}

/// Where commas are decimal, spreadsheets write semicolons or tabs between the values, or quotes around them.
QByteArray TextOfTable(const QString &path, const QByteArray &text)
{
    if (!HasCommas(path) || text.contains('\t'))
        return text;
    const char separator = text.contains(';') ? ';' : ',';
    QByteArray table;
    bool isQuoted = false;
    for (const char letter : text) {
        if (letter == '"')
            isQuoted = !isQuoted;
        else
            table += letter == separator && !isQuoted ? '\t' : letter;
    }
    return table;
}

bool WriteTable(const QString &path, const QByteArray &text)
{
    QString error;
    const bool written = WriteWholeFile(path, TableText(path, text), &error);
    if (!written)
        ShowOpenFailure(path, error);
    return written;
}

QByteArray WithPoint(QByteArray number)
{
    const int comma = number.indexOf(','), point = number.indexOf('.');
    const bool hasBoth = comma >= 0 && point >= 0 && number.back() >= '0' && number.back() <= '9';
    if (hasBoth && (point - comma) % 4 == 0) // the first sign is that of thousands
        number.replace(comma < point ? "," : ".", "");
    const bool isDecimal = number.count(',') == 1 && !number.endsWith(',') && !number.contains('.');
    return isDecimal ? number.replace(',', '.') : number;
}
