#pragma once

#include "core/document.h"

class TImage;

/// Counts the values of an image between a minimum and a maximum, both included; of complex
/// pixels their real parts. One row with an entry more than there are bins, the last of them
/// empty: counts in the imaginary part, where to plot them in the real part. As a document
/// it shows itself as a graph.
///
/// Entry i counts from minimum + i·step on and stands at minimum + (i − ½)·step, where the
/// bins without the last one span the range. A range of a single value is widened. None,
/// after a message, for fewer than 2 bins or a range that isn't one.
TRef<TImage> HistogramData(const TImage &values, int bins, float minimum, float maximum);
