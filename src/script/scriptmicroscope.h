#pragma once

#include "documents/microscope.h"

/// The value of a microscope variable: the microscope, in Å and rad, and the size and sampling
/// of the images for which it tells its functions.
struct TScriptMicroscope {
    TScriptMicroscope() { microscope.aperture = 2.5f; }

    /// Of a transform, in 1/Å.
    TAxes Axes() const { return TAxes(double(samplingX), double(samplingY), axisAngle).OfTransform(width, height); }

    TMicroscope microscope;
    int width = 1024, height = 1024;
    float samplingX = 0.2f, samplingY = 0.2f; ///< Å per pixel
    float axisAngle = 90;                     ///< degrees, of the images
};
