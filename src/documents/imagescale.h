#pragma once

#include <QString>

/// Units of both axes.
enum TUnitCode {
    kPixels = 0,
    kAngstrom = 1,
    kNanometre = 2,
    kPerPixel = 3,
    kPerAngstrom = 4,
    kPerNanometre = 5,
    kElectronVolt = 6, ///< and counts: a spectrum
    kPerElectronVolt = 7,
};

/// What the pixels of an image are in the specimen. Images and volumes derive from it, so that one
/// call takes all of it over, also a unit that is only a text, as "mrad".
struct TImageScale {
    void TakeScale(const TImageScale &source) { *this = source; }
    bool operator==(const TImageScale &) const = default;
    /// That of the transform of so many pixels, and back.
    void ToggleReciprocal(int width, int height);
    void UpdateUnitStrings(); ///< after a new code
    /// Without any unit. One that is only a text has the code of pixels too.
    bool CountsPixels() const;

    float axisAngle = 90; ///< degrees between the axes
    float samplingX = 1, samplingY = 1; ///< from one pixel to the next along each axis
    int unitCode = kPixels;
    QString unitX = "Pixels", unitY = "Pixels";
};

/// Whether the name of a unit is only a text, which has no code, as "mrad".
bool IsForeignUnit(const QString &text);
/// Gives both axes such a unit; a scale with any other stays as it is.
void TakeForeignUnit(TImageScale &scale, const QString &text);
