#pragma once

#include "documents/microscope.h"

/// The value of a microscope variable: the microscope, in Å and rad, and the size and sampling
/// of the images for which it tells its functions.
struct TScriptMicroscope {
    TScriptMicroscope() { microscope.aperture = 2.5f; }

    // Of a transform, 1/Å from one pixel to the next.
    double StepX() const { return 1 / (double(width) * double(samplingX)); }
    double StepY() const { return 1 / (double(height) * double(samplingY)); }

    TMicroscope microscope;
    int width = 1024, height = 1024;
    float samplingX = 0.2f, samplingY = 0.2f; ///< Å per pixel
};
