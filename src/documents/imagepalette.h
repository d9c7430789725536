#pragma once

#include "core/geometry.h"

#include <QColor>
#include <QVector>

#include <array>

/// Colour table of an image: up to 256 entries, kept in 16 bits a part and as
/// the toolkit's colours. A value owned by its image.
class TImagePalette {
public:
    TImagePalette() = default;
    TImagePalette(const RGBColor16 *source, int count);
    explicit TImagePalette(const QVector<QRgb> &source);

    QVector<QRgb> colours;
    std::array<RGBColor16, 256> entries{};
    int count = 0;
};

/// The palettes that need no colours of their own, by kind: black body, rainbow,
/// and grey for every other kind.
const TImagePalette &BuiltInPalette(int paletteKind);
