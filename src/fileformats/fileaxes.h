#pragma once

#include "documents/image.h"

#include <optional>

/// An axis as a file describes it, in a unit that images have.
struct TFileAxis {
    double first = 0, step = 1; ///< the value at the first pixel, and from one to the next
    int unit = kPixels;
    QString foreignUnit; ///< the name of one that images know as a text only, as "mrad"

    /// The step in the unit of another axis. None when these have nothing in common.
    std::optional<double> StepIn(const TFileAxis &other) const;
};
/// Understands "nm", "[n_m]", "1/nm", "nm^-1", "1 / µm", "keV" and their like.
TFileAxis AxisInUnit(double first, double step, const QString &unit);

/// Gives a new image the scales of its axes, in the unit of x. A row of values takes its first
/// value too, and is turned round when its axis falls: graphs, fits and files count upwards.
/// False, and no change, when the axes have no unit in common.
bool Calibrate(TImage &image, const TFileAxis &x, const TFileAxis &y);

/// How far the images of a series lie apart, in the unit of the image that has its scales. 1 when
/// their axis is of another kind, as time and energy are.
float StepBetweenImages(const TImage &image, const TFileAxis &axis);
