/*
 * Converts colour tables between 16 bits a part and QRgb, so that a TImagePalette holds both, and
 * makes the built-in ones. The makers fill 256 entries of 16 bits, from which the first
 * constructor derives the QRgb colours through ToRgb; the second constructor goes the other way.
 */
#include "documents/imagepalette.h"

#include "documents/image.h"

#include <algorithm>

namespace {

QRgb ToRgb(const RGBColor16 &entry)
{
    // Rounds down, yet the 257 * i of the grey table gives back exactly i, and 65535 gives 255.
    const auto part = [](int value) { return value * 255 / 65535; };
    return qRgb(part(entry.red), part(entry.green), part(entry.blue));
}

TImagePalette MakeGrey()
{
    std::array<RGBColor16, 256> entries;
    for (int i = 0; i < 256; ++i)
        entries[i].red = entries[i].green = entries[i].blue = quint16(257 * i);
    return {entries.data(), 256};
}

/// From black over red and yellow to white.
TImagePalette MakeBlackBody()
{
    std::array<RGBColor16, 256> entries;
    for (int i = 0; i < 256; ++i) {
        // Red is full from entry 84 on, green rises from 86 to 169, blue from 171 to 255, where 85
        // * 771 is 65535.
        entries[i].red = quint16(std::min(i, 84) * 65535 / 84);
        entries[i].green = quint16(std::clamp(i - 85, 0, 84) * 65535 / 84);
        entries[i].blue = quint16(std::max(i - 170, 0) * 771);
    }
    return {entries.data(), 256};
}

/// The full circle of hues.
TImagePalette MakeRainbow()
{
    std::array<RGBColor16, 256> entries;
    for (int i = 0; i < 256; ++i) {
        // Entry 255 gives sector 6, which the remainder turns into case 0 with nothing rising: the
        // last colour is pure red, like the first.
        const double sector = i / 255.0 * 6;
        const double rising = sector - int(sector), falling = 1 - rising;
        double red = 0, green = 0, blue = 0;
        switch (int(sector) % 6) {
        case 0: red = 1, green = rising; break;
        case 1: red = falling, green = 1; break;
        case 2: green = 1, blue = rising; break;
        case 3: green = falling, blue = 1; break;
        case 4: red = rising, blue = 1; break;
        case 5: red = 1, blue = falling; break;
        }
        entries[i] = {quint16(red * 65535), quint16(green * 65535), quint16(blue * 65535)};
    }
    return {entries.data(), 256};
}

} // namespace

TImagePalette::TImagePalette(const RGBColor16 *source, int sourceCount)
    : colours(256), count(std::clamp(sourceCount, 0, 256))
{
    // The source must hold count entries; colours keeps its 256, those past count being 0.
    std::copy_n(source, count, entries.begin());
    std::transform(source, source + count, colours.begin(), ToRgb);
}

TImagePalette::TImagePalette(const QVector<QRgb> &source) : colours(source.mid(0, 256))
{
    count = colours.size();
    const auto part = [](int value) { return quint16(value * 257); };
    for (int i = 0; i < count; ++i)
        entries[i] = {part(qRed(colours[i])), part(qGreen(colours[i])), part(qBlue(colours[i]))};
}

const TImagePalette &BuiltInPalette(int paletteKind)
{
    static const TImagePalette grey = MakeGrey(), blackBody = MakeBlackBody(), rainbow = MakeRainbow();
    return paletteKind == kBlackBodyPalette ? blackBody : paletteKind == kRainbowPalette ? rainbow : grey;
}
