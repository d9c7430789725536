#pragma once

#include "core/document.h"

class TImage;
class TImage3D;

// What is displayed of a document, as a real copy to search, fit and measure in. A transform
// has its zero frequency in the middle there, as on the screen, and counts as real space.

TRef<TImage> ShownPart(const TImage &image);
TRef<TImage3D> ShownPart(TImage3D &volume);

/// What is displayed of a transform at first, also of one that comes from a file.
void ShowAsTransform(TImage &image);
