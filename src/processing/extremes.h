#pragma once

#include "core/document.h"

class TImage;

// Of each pixel of two images the larger or the smaller value; of complex ones those of each
// part. Like the first image besides. None for images of different sizes, or when only one
// of them is complex: nobody is told.
TRef<TImage> LargerOfBoth(const TImage &first, const TImage &second);
TRef<TImage> SmallerOfBoth(const TImage &first, const TImage &second);
