#pragma once

#include <QtGlobal>

#include <limits>

// Measurements that arrays of two and three dimensions share. Of complex elements,
// the moduli count.

/// Without any element as it is made.
struct TStatistics {
    double mean = std::numeric_limits<double>::quiet_NaN();
    double sigma = 0, rms = 0;
    float min = 1e20f, max = -1e20f;
};

/// The first one in storage order.
struct TExtreme {
    float value;
    qint64 index;
};

TStatistics MeasureElements(const float *data, qint64 count, bool isComplex);
TExtreme FindLargest(const float *data, qint64 count, bool isComplex);
TExtreme FindSmallest(const float *data, qint64 count, bool isComplex);
/// Root of the sum of squares.
double NormOfFloats(const float *data, qint64 floats);
