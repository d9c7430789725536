#pragma once

#include <vector>

class TImage;

/// How uneven a wave is at one focus after the other: the standard deviation of its modulus in
/// the middle of the image, `count` values that are 1 Å apart. A focus counts as in
/// ShiftWaveFocus. A thin object nearly vanishes where the wave is in focus. Empty when the
/// user has stopped it, or after a message: the wave must be calibrated.
std::vector<double> ScanFocus(const TImage &wave, float from, int count, float kV);
/// Plots them against the focus in a window of its own.
void ShowFocusScan(float from, const std::vector<double> &deviations);
