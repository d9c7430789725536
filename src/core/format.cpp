/*
 * Turns numbers into text, compares strings whatever their case and decodes bytes. FormatNumber
 * asks IsIntegral first and prints whole values as integers, others by the first row of a table
 * whose limit lies above their size. DecimalText stands apart: its notation is fixed and never
 * turns to an exponent.
 */
#include "core/format.h"

#include "core/numbers.h"

#include <QTextCodec>

#include <array>
#include <charconv>
#include <cmath>

bool IsIntegral(float value)
{
    // From 8388608 on the added half is lost, and no value counts as whole.
    const float raised = std::fabs(value) + 0.5f;
    const float whole = std::trunc(raised);
    const float distance = std::fabs(raised - whole - 0.5f);
    // A tiny value such as 1e-10 vanishes in the added half and would pass as whole, so where
    // whole is 0 only an exact 0 counts.
    return whole == 0 ? value == 0 : distance < 1e-9f; // 1e-9 is lost, too, but no 0
}

QString FormatNumber(float value)
{
    static constexpr struct {
        double below;
        const char *format;
    } kFormats[] = {{1e-4, "%e"}, {1, "%f"}, {1e2, "%.4f"}, {1e4, "%.2f"}, {1e5, "%.1f"}, {1e6, "%.0f"}};

    if (std::isnan(value))
        return QStringLiteral("nan");
    if (IsIntegral(value))
        return QString::number(RoundToInt(value));
    for (const auto &row : kFormats) {
        if (std::fabs(value) < row.below)
            return QString::asprintf(row.format, value);
    }
    return QString::asprintf("%.4e", value);
}

QString FormatComplex(float re, float im)
{
    return FormatNumber(re) + QStringLiteral(", ") + FormatNumber(im);
}

QByteArray DecimalText(double value, int decimals)
{
    if (std::isnan(value))
        return "nan"; // without a sign
    constexpr int kDigits = 6;
    // For 0.00123 the logarithm rounds down to −3, which gives 5 + 3 = 8 decimals and the text
    // 0.00123000.
    if (value != 0 && std::fabs(value) < 0.1)
        decimals = std::max(decimals, kDigits - 1 - int(std::floor(std::log10(std::fabs(value)))));
    std::array<char, 400> text; // room for the longest numbers
    const char *const end =
        std::to_chars(text.begin(), text.end(), value + 0.0, std::chars_format::fixed, decimals).ptr; // no "-0"
    return QByteArray(text.data(), int(end - text.data()));
}

int StrCaseCompare(const QString &a, const QString &b)
{
    const int common = std::min(a.size(), b.size());
    for (int i = 0; i < common; ++i) {
        const QChar left = a[i].toUpper(), right = b[i].toUpper();
        if (left != right)
            return left < right ? -1 : 1;
    }
    return a.size() == b.size() ? 0 : a.size() < b.size() ? -1 : 1;
}

QString DecodedText(const QByteArray &bytes)
{
    QTextCodec::ConverterState state;
    const QString text = QTextCodec::codecForName("UTF-8")->toUnicode(bytes.constData(), bytes.size(), &state);
    // A character cut off at the end counts as remaining, and makes the whole text Latin-1.
    return state.invalidChars == 0 && state.remainingChars == 0 ? text : QString::fromLatin1(bytes);
}
