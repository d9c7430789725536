#pragma once

#include <QString>

#include <array>
#include <cmath>
#include <vector>

/// A span of data along an axis. Begins empty and grows over the finite values it is given.
struct TAxisRange {
    double min = HUGE_VAL, max = -HUGE_VAL;

    bool operator==(const TAxisRange &) const = default;
    double Span() const { return max - min; }
    void Include(double value)
    {
        if (!std::isfinite(value))
            return;
        min = value < min ? value : min;
        max = value > max ? value : max;
    }
    /// An axis needs a length: equal limits move apart, and nothing at all lies around 0.
    TAxisRange Widened() const;
    TAxisRange WithMargins() const; ///< a twentieth at both ends, or widened
    /// Whether an axis can show it: finite, the right way round, and not so short that its
    /// values could no longer be told apart.
    bool IsUsable() const;
    bool Take(double newMin, double newMax); ///< false, and no change, when that can't be shown
    bool ZoomAround(double value, double factor) { return Take(value - (value - min) / factor, value + (max - value) / factor); }
};

/// The ticks of an axis and what stands beside them. They are counted, not added up.
class TAxisTicks {
public:
    /// From the length in pixels of a decade on, it is divided by 10, by 5, by 2.
    using TDivisions = std::array<int, 3>;
    TAxisTicks(const TAxisRange &range, int pixels, const TDivisions &divisions);

    struct TTick {
        double value;
        bool isMajor;
    };
    std::vector<TTick> ticks;
    double step = 0;
    int exponent = 0; ///< the texts are divided by this power of ten, which is shown unless it is 0

    QString Text(double value) const;

private:
    int mDecimals = 0; ///< at least as many as tell the ticks apart
};

/// A value that is read off, with at least four digits that matter, and its unit.
QString ValueWithUnit(double value, int decimals, const QString &unit);
