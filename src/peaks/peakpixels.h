#pragma once

#include "core/array.h"
#include "peaks/surfacefit.h"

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
    kAveraged, ///< in means of 3 × 3 and of 5 × 5 pixels, for noise
    kDeep,     ///< lower than both; they count for each peak anew
};

/// How many pixels are looked at around a peak, from its own outwards: at least `least`, up to the
/// fourth valley or `usual`. A wide peak gets more, up to `most`: until it has sunk to the
/// level of its width.
struct TPixelCount {
    int least, usual, most;
};

/// The pixels of an image from which the surroundings of peaks are taken: a square that reaches
/// so far to all sides of each.
class TPeakPixels {
public:
    TPeakPixels(TArray values, TValleys valleys, int reach);

    float At(const QPoint &pixel) const { return mValues.ValueAt(pixel.x(), pixel.y()); }
    std::optional<QPoint> PixelAt(const DPoint &place) const; ///< when its surroundings lie in the image
    /// Whether the pixels next to it are darker than those around them, near and far. One pixel
    /// alone may be so by noise.
    bool IsDark(const QPoint &pixel) const;

    /// Leaves each of these peaks only the pixels that are nearest to it. In dense lattices the
    /// others would bend its slopes upwards.
    void ShareAmong(const std::vector<DPoint> &places);

    /// Adds the pixels of a peak. Their places count from the origin. A valley pixel counts for
    /// one peak only. Gives how many were looked at, with those that belong to other peaks.
    int Take(const QPoint &pixel, TOutwardOrder &order, const TPixelCount &count, const QPoint &origin,
             std::vector<TSample> &samples);

private:
    /// Where a Gaussian has fallen to at its width, between a pixel and the lowest one around.
    double LevelAtWidth(const QPoint &pixel) const;
    double MeanAround(int x, int y, int reach) const; ///< wraps around
    /// Than the means so far to the left and right, or above and below.
    bool IsLower(int x, int y, int reach, int distance) const;
    bool IsValley(int x, int y) const;

    const TArray mValues;
    const TValleys mValleys;
    const int mReach;
    std::vector<bool> mUsed;
    std::vector<int> mNearest; ///< squared distance to the nearest peak; empty when nobody shares
};

/// exp(−r²/w²) at r = w.
constexpr double kHeightAtWidth = 0.368;
/// So many samples have to lie below that height: noise takes one of them there by itself.
constexpr int kSamplesBelow = 4;
