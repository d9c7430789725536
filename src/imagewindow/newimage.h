#pragma once

#include "core/document.h"

class TImage;

enum TFillKind { kConstantFill = 1, kGaussianFill = 2, kGridFill = 3, kRandomFill = 4 };

/// What the New Image command makes.
struct TNewImageSettings {
    int width = 512, height = 512;
    int fillKind = kConstantFill;
    int isComplex = 0; ///< 1 for complex values
    float realValue = 1, imaginaryValue = 0;
    float gaussianHeight = 1, gaussianSigma = 5;   ///< falls to 1/e at sigma pixels
    int gridSpacingX = 10, gridSpacingY = 10;      ///< pixels
};

/// Edits the settings; of the values that belong to a way of filling only those of the
/// chosen one. False when cancelled.
bool AskForNewImage(TNewImageSettings &settings);

/// None, after a message, when the settings describe no image or there is no memory
/// for it.
TRef<TImage> MakeNewImage(const TNewImageSettings &settings);
