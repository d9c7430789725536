#pragma once

#include "core/array.h"
#include "peaks/leastsquares.h"

#include <QPoint>

#include <optional>
#include <vector>

/// The offsets of pixels from a middle, outwards along a spiral, each once.
class TOutwardOrder {
public:
    /// Of a square of that size; its first row and column are left out.
    static TOutwardOrder OfWindow(int size);
    static TOutwardOrder OfDisc(int radius);

    const QPoint *At(int i); ///< none when there are no more

private:
    std::vector<QPoint> mOffsets;
    // A window is walked as far as someone asks.
    int mSize = 0;
    qint64 mStep = 0;
    std::vector<bool> mTaken;
};

/// What ends the pixels of a peak: those that are no higher than their neighbours to the left
/// and right, or above and below.
enum class TValleys {
    kPlain,
    kAveraged, ///< in the mean of 3 × 3 pixels, for noise
    kDeep,     ///< lower than both; they count for each peak anew
};

/// The pixels of an image from which the surroundings of peaks are taken.
class TPeakPixels {
public:
    TPeakPixels(TArray values, TValleys valleys);

    float At(const QPoint &pixel) const { return mValues.ValueAt(pixel.x(), pixel.y()); }
    /// The pixel at a place, when it is so far from the border.
    std::optional<QPoint> PixelAt(const DPoint &place, int margin) const;
    /// Whether the pixel is darker than the 8 × 8 around it.
    bool IsDark(const QPoint &pixel) const;
    float LowestAround(const QPoint &pixel, int reach) const; ///< in a square of 2 · reach

    /// Adds pixels from one outwards, at least so many and then up to the fourth valley.
    /// Their places count from the origin. A valley pixel counts for one peak only.
    void Take(const QPoint &pixel, TOutwardOrder &order, int least, int most, const QPoint &origin,
              std::vector<TSample> &samples);

private:
    double Level(int x, int y) const; ///< wraps around
    bool IsValley(int x, int y) const;

    const TArray mValues;
    const TValleys mValleys;
    std::vector<bool> mUsed;
};
