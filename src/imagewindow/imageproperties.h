#pragma once

#include <QString>

class TImage;

/// What the user may change about the image in a window: of a stack or a volume, about
/// all of it.
struct TImageProperties {
    QString name;
    float samplingX = 1, samplingY = 1; ///< units for each pixel
    float samplingZ = 1;                ///< of stacks and volumes
    int unit = 0;                       ///< a unit code, or the next:
    static constexpr int kForeignUnit = -1;
    QString foreignUnit; ///< its name, as "mrad"
    bool adjustSize = true; ///< draws pixels that are not square in their shape
    int realSpace = 1;
    int fourierOrder = 0;   ///< where the space changes: how the transform was stored

    bool operator==(const TImageProperties &) const = default;
};

TImageProperties PropertiesOf(TImage &image);

/// Takes over what differs, and lets the window follow. Sampling of 0 or below changes
/// nothing.
void SetProperties(TImage &image, const TImageProperties &properties);

/// Another scale along x and y, in the unit of the others. The voxels of a volume keep their shape.
void SetScale(TImage &image, double x, double y, const TImageProperties &unit);
/// Between the axes, also of all images of its stack or volume, whose file has one angle.
void SetAxisAngle(TImage &image, float degrees);
