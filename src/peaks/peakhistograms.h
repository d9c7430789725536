#pragma once

#include "core/listarray.h"

class TPeakList;
struct TPeak3D;

// Graphs of how often peaks have which value.

void ShowHistogram(const TPeakList &peaks); ///< of their heights

/// Of the moduli, then of the phases, as long as they differ. The user is asked for range and
/// number of bins, and may cancel.
void CreatePeak3DHistograms(const TListArray<TPeak3D> &peaks);
