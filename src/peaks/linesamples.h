#pragma once

#include "core/geometry.h"
#include "peaks/surfacefit.h"

#include <vector>

class TImage;

/// The curve from which the surroundings of its lines are taken: the first row of an image.
class TLineSamples {
public:
    TLineSamples(const TImage &curve, const std::vector<DPoint> &places);

    /// Whether lines that follow each other have hardly a sample between them.
    bool AreLinesTooClose() const { return mDistance <= 3; }
    int Centre(size_t line) const { return mCentres[line]; } ///< −1 outside
    /// Of a line, counted from its centre, which comes first: to both sides, until one has come to the
    /// foot. None when it lies too near an end of the curve.
    std::vector<TSample> Around(size_t line) const;

private:
    float At(int x) const { return mValues[size_t(x) * mStep]; }
    double Level(int x) const; ///< smoothed; wraps around
    bool IsValley(int x) const;
    double LowestLevel(int first, int last) const;
    double LevelAtWidth(int centre) const;

    const float *const mValues;
    const int mStep, mWidth;
    std::vector<int> mCentres;
    int mDistance;      ///< the least between lines that follow each other
    int mSmoothing = 0; ///< samples to each side
};
