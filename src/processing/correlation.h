#pragma once

class TImage;

// Two images of one size compared with each other.

/// The angle between the contents of two images, 0 … 90 degrees, found in their
/// transforms. 0 when nothing in them agrees.
double FindRotationBetweenImages(const TImage &first, const TImage &second);
