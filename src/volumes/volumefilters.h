#pragma once

class TImage3D;

// Filters of the spatial frequencies of a volume, which are in its reciprocal unit. As with
// images, a volume goes into its transform and back and stays real or complex, while a
// transform is weighted and stays one. What they can't do they tell the user, and then
// change nothing.

void HighPassFilter(TImage3D &volume, float frequency); ///< removes what lies below
void LowPassFilter(TImage3D &volume, float frequency);  ///< removes what lies above
/// Multiplies what lies below by its squared frequency.
void WilsonFilter(TImage3D &volume, float frequency);
