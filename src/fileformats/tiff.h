#pragma once

#include "core/document.h"
#include "core/geometry.h"

#include <QString>

#include <cstdint>

class TImage;
class TSafeWriter;

/// Opens an uncompressed TIFF file of either byte order. Several pages become a stack, whose
/// first image this is; colours become grey. None after a message.
TRef<TImage> OpenTiffImage(const QString &path);
int CountTiffPages(const QString &path); ///< 0 for other files
/// Whether it holds what a microscope writes beside the pixels, in private tags or a long description.
bool HoldsTiffSettings(const QString &path);
/// A tag of files of floats that WriteTiffImage writes. Whoever has no others loses nothing by it.
bool IsWrittenTiffTag(int tag);

// Writing: first the header, for layout 3 the colour map, then the pixels, row after row.

enum TTiffLayout {
    kTiffGrey8 = 1,
    kTiffGrey16 = 2,
    kTiffPalette = 3, ///< bytes with a colour map
    kTiffColors = 4,  ///< a byte each of red, green and blue
    kTiffFloat = 5,
    kTiffComplex = 6, ///< pairs of floats
};

/// The last one is known to few other programs.
enum TTiffUnit { kTiffNoUnit = 1, kTiffInch = 2, kTiffCentimetre = 3, kTiffMicrometre = 4 };

struct TTiffRational {
    std::uint32_t numerator = 72, denominator = 1;
};

/// Pixels per unit. The default is a print size that says nothing about the object.
struct TTiffResolution {
    TTiffRational x, y;
    int unit = kTiffInch;
};

/// Header and directory. False, and nothing is written, for an image that is too large for
/// the format.
bool WriteTiffImage(TSafeWriter &file, int layout, int width, int height, const TTiffResolution &resolution);
void WriteTiffColorMap(TSafeWriter &file, const RGBColor16 *entries, int count); ///< up to 256
