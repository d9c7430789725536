#include "core/format.h"

#include "core/numbers.h"

#include <QTextCodec>

#include <cmath>

bool IsIntegral(float value)
{
    // From 8388608 on the added half is lost, and no value counts as whole.
    const float raised = std::fabs(value) + 0.5f;
    const float whole = std::trunc(raised);
    const float distance = std::fabs(raised - whole - 0.5f);
    return whole == 0 ? distance == 0 : distance < 1e-9f;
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
    return state.invalidChars == 0 && state.remainingChars == 0 ? text : QString::fromLatin1(bytes);
}
