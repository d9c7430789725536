#pragma once

#include "core/document.h"

class TImage;

/// Counts the values of an image between a minimum and a maximum, both included, or with −1
/// for both over its own range; of complex pixels their real parts. One row that shows itself as
/// a graph: counts in the imaginary part, where to plot them in the real part.
///
/// The middle of the first bin is the minimum, that of the last one the maximum. Each entry
/// stands where its bin begins; an empty one more where the last bin ends. A range of a
/// single value is widened. None, after a message, for fewer than 2 bins or a range that
/// isn't one.
TRef<TImage> HistogramData(const TImage &values, int bins, float minimum, float maximum);
