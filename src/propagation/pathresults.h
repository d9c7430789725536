#pragma once

#include "propagation/peakpaths.h"

// What the paths of peaks give for others: graphs, an image, a file. Without circles or foci
// there is nothing to show.

void ShowRadiusHistogram(const TPeakPaths &paths);
void ShowSeparations(const TPeakPaths &paths); ///< of successive planes, a curve for each peak
/// An image of that size with a disc at each peak, which is the higher the later its focus.
void ShowFocusPlate(const TPeakPaths &paths, int width, int height);
/// Asks for the file, which begins beside that of the wave. What a peak hasn't got is 0.
void SaveFittedData(const TPeakPaths &paths, const TImage &wave);
