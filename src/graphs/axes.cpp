/*
 * Works out which range an axis can show, where its ticks stand and how their numbers are written.
 * TAxisRange widens or refuses ranges that are too short, while TAxisTicks counts ticks as whole
 * multiples of a step and then settles the exponent and decimals that Text uses.
 */
#include "graphs/axes.h"

#include <algorithm>

namespace {

constexpr double kResolution = 1e-6; ///< of single precision, in which the values come

} // namespace

TAxisRange TAxisRange::Widened() const
{
    if (IsUsable())
        return *this;
    // Values that differ by their rounding are one.
    const double top = max + 0.05 * std::abs(max);
    // Limits that are both 10 become 9.475 and 10.5. Two zeros stay zero and an empty range has
    // min above max; both end as -0.05 to 0.05.
    const TAxisRange wider{min - 0.05 * std::abs(top), top};
    return min <= max && wider.IsUsable() ? wider : TAxisRange{-0.05, 0.05};
}

TAxisRange TAxisRange::WithMargins() const
{
    if (!IsUsable())
        return Widened();
    const double margin = Span() / 20;
    return {min - margin, max + margin};
}

bool TAxisRange::IsUsable() const
{
    const double largest = std::max(std::abs(min), std::abs(max));
    // Around 1000 the span has to exceed 0.001. An empty range fails because its span is infinite.
    return std::isfinite(Span()) && largest < 1e40 && Span() > std::max(kResolution * largest, 1e-36);
}

bool TAxisRange::Take(double newMin, double newMax)
{
    const TAxisRange range{newMin, newMax};
    if (!range.IsUsable())
        return false;
    *this = range;
    return true;
}

TAxisTicks::TAxisTicks(const TAxisRange &range, int pixels, const TDivisions &divisions)
{
    // Put as a negation so that NaN is caught too; there are then no ticks and step stays 0.
    if (!(range.Span() > 0) || !std::isfinite(range.Span()))
        return;
    const double power = std::log10(range.Span());
    // The cast cuts towards zero, hence the 1 taken off below it: a span of 0.05 gives -1.3, then
    // -2.3, then -2.
    const int decade = int(power < 0 ? power - 1 : power);
    const double size = std::pow(10.0, decade), length = pixels * size / range.Span();
    const double slack = range.Span() / 10000;
    // A span of 50 on 400 pixels has decades of 10, each 80 pixels long. With divisions of 100, 50
    // and 25 that makes 5 parts and a step of 2. The divisions have to descend.
    int parts = length > divisions[0] ? 10 : length > divisions[1] ? 5 : length > divisions[2] ? 2 : 1;
    if (std::floor((range.max + slack) / size) <= std::ceil((range.min - slack) / size))
        parts = std::max(parts, 2); // a single number tells no scale
    step = size / parts;
    const auto first = std::int64_t(std::ceil((range.min - slack) / step));
    const auto last = std::int64_t(std::floor((range.max + slack) / step));
    for (std::int64_t n = first; n <= last; ++n)
        ticks.push_back({n * size / parts, n % parts == 0});

    const double largest = std::log10(std::max(std::abs(range.min), std::abs(range.max)));
    const int magnitude = int(std::floor(largest + 0.001));
    // Up to 25000 the exponent is 4 and 5000 reads 0.50; up to 5000 it stays 0.
    if (magnitude > 3 || magnitude < -3)
        exponent = magnitude;
    const int told = exponent || magnitude == 0 ? 2 : magnitude > 0 ? 0 : 1 - magnitude;
    // From 20000 to 20010 in steps of 5, the exponent 4 and decade 1 need 4 decimals, so that
    // 2.0005 differs from 2.0000.
    const int needed = exponent - decade + (parts > 1);
    mDecimals = std::max(told, needed);
}

QString TAxisTicks::Text(double value) const
{
    return value == 0 ? "0" : QString::number(value / std::pow(10.0, exponent), 'f', mDecimals);
}

QString ValueWithUnit(double value, int decimals, const QString &unit)
{
    const double size = std::abs(value);
    QString text;
    if (size > 0 && std::isfinite(size) && (size < 1e-6 || size >= 1e9))
        text = QString::number(value, 'g', 6);
    else
        text = QString::number(value, 'f',
                               size > 0 && std::isfinite(size)
                                   ? std::max(decimals, 3 - int(std::floor(std::log10(size))))
                                   : decimals);
    return unit.isEmpty() ? text : text + ' ' + unit;
}
