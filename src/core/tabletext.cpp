/*
 * Converts between text with tabs between its columns and the contents of .csv and .tsv files, and
 * turns decimal commas into points. WriteTable passes its text through TableText on the way to the
 * disk; TextOfTable goes the other way and ends in WithPoints. That goes over the numbers twice:
 * first to learn which sign is decimal in the text, then to rewrite them.
 */
#include "core/tabletext.h"

#include "core/filereader.h"
#include "core/safewriter.h"

#include <algorithm>
#include <string_view>

namespace {

bool HasCommas(const QString &path)
{
    return path.endsWith(".csv", Qt::CaseInsensitive);
}

constexpr const char *kDigits = "0123456789";

bool IsDigit(char letter)
{
    return letter >= '0' && letter <= '9';
}

/// Whether it is a number when this sign is decimal. The other one may separate thousands.
bool IsNumber(std::string_view word, char decimal)
{
    const size_t end = std::min(word.find(decimal), word.size());
    if (word.empty() || word.back() == decimal || word.find_first_not_of(kDigits, end + 1) < word.size())
        return false;
    if (word.find_first_not_of(kDigits) >= end)
        return true;
    // Counted back from the decimal sign, each fourth place must hold the other sign and the rest
    // digits: "1,234" passes, "1,23" and "1234,567" don't.
    for (size_t i = 0; i < end; ++i)
        if (IsDigit(word[i]) == ((end - i) % 4 == 0))
            return false;
    // No group of thousands begins with 0 or a sign, so the comma in "0,234" can only be decimal.
    return word[0] > '0';
}

/// What is decimal in a number. "1,234" may be either.
enum TDecimalSign { kNone, kPoint, kComma, kEither };

// The two answers are bits, 1 and 2, which make kEither together; "1234" without any sign is
// kEither too.
TDecimalSign DecimalSignOf(std::string_view word)
{
    return TDecimalSign((IsNumber(word, '.') ? kPoint : kNone) | (IsNumber(word, ',') ? kComma : kNone));
}

/// Calls use(number, isWhole) with the digits and signs that each word begins with, and whether these are all of it.
template<typename TUse>
void ForEachNumber(std::string_view text, const TUse &use)
{
    constexpr const char *kSpaces = " \t\r\n\v\f";
    size_t next = 0;
    while ((next = text.find_first_not_of(kSpaces, next)) < text.size()) {
        next += text[next] == '+' || text[next] == '-';
        const size_t end = std::min(text.find_first_not_of("0123456789.,", next), text.size());
        const size_t endOfWord = std::min(text.find_first_of(kSpaces, end), text.size());
        use(text.substr(next, end - next), end == endOfWord);
        next = endOfWord;
    }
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
        // The size is tested again, so that a line of a single tab keeps one empty value.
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
    const char separator = !HasCommas(path) || text.contains('\t') ? '\t' : text.contains(';') ? ';' : ',';
    QByteArray table;
    bool isQuoted = false;
    for (const char letter : text) {
        // A quote switches the state, and a line end clears it, so an unpaired quote spoils no
        // more than its own line.
        isQuoted = isQuoted != (letter == '"') && letter != '\r' && letter != '\n';
        if (letter != '"')
            table += letter == separator && !isQuoted ? '\t' : letter;
    }
    // Only now, with tabs between the values, does each one stand as a word of its own for
    // ForEachNumber.
    return WithPoints(table);
}

bool WriteTable(const QString &path, const QByteArray &text)
{
    QString error;
    const bool written = WriteWholeFile(path, TableText(path, text), &error);
    if (!written)
        ShowOpenFailure(path, error);
    return written;
}

QByteArray WithPoints(const QByteArray &text)
{
    constexpr std::string_view kMark = "\xEF\xBB\xBF"; // of UTF-8
    std::string_view all(text.constData(), size_t(text.size()));
    all.remove_prefix(all.starts_with(kMark) ? kMark.size() : 0);
    int found = kNone;
    ForEachNumber(all, [&](std::string_view number, bool isWhole) {
        const TDecimalSign sign = DecimalSignOf(number);
        // Only whole words with a clear sign have a say; "1,5mm" has none, though it is rewritten
        // below.
        found |= isWhole && sign != kEither ? sign : kNone;
    });
    QByteArray result;
    const char *done = all.data();
    ForEachNumber(all, [&](std::string_view number, bool) {
        int sign = DecimalSignOf(number);
        if (sign == kNone)
            return;
        // An unclear number follows the clear ones if they agree: "1,234" beside "2.5" becomes
        // 1234. Otherwise its own comma is decimal, and it becomes 1.234.
        if (sign == kEither)
            sign = found == kPoint || found == kComma ? found : number.find(',') < number.size() ? kComma : kPoint;
        // What lies between the numbers is copied as it stands, with plus and minus signs and
        // words like "1.2.3" that are no numbers.
        result.append(done, int(number.data() - done));
        for (const char letter : number)
            if (IsDigit(letter) || letter == (sign == kComma ? ',' : '.'))
                result += IsDigit(letter) ? letter : '.';
        done = number.data() + number.size();
    });
    return result.append(done, int(text.end() - done));
}
