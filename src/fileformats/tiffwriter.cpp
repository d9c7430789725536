/*
 * Lays out the start of a TIFF file: header, one directory, the two resolution fractions and, for
 * colours, the sample sizes. All offsets are worked out before the first byte is written, so the
 * writes must follow in exactly that order. The pixels aren't written here; they belong right
 * behind, at the offset that the directory names. For a palette image WriteTiffColorMap has to
 * fill the gap first, directly after WriteTiffImage.
 */
#include "core/safewriter.h"
#include "fileformats/tiff.h"

#include <algorithm>
#include <cstring>
#include <limits>
#include <vector>

namespace {

enum { kShort = 3, kLong = 4, kRational = 5 };

constexpr int kDirectoryStart = 8, kRationalBytes = 8, kColorMapBytes = 3 * 256 * 2;
constexpr std::uint16_t kBitsOfColors[] = {8, 8, 8};

// Goes to the file as it lies in memory, hence the check that it has 12 bytes without padding. A
// short value sits in the low half of the last field.
struct TEntry {
    std::uint16_t tag, type;
    std::uint32_t count, value;
};
static_assert(sizeof(TEntry) == 12);

int BitsPerSample(int layout)
{
    return layout == kTiffGrey16 ? 16 : layout >= kTiffFloat ? 32 : 8;
}

} // namespace

bool IsWrittenTiffTag(int tag)
{
    // Must stay in rising order for the binary search.
    constexpr int kTags[] = {254, 256, 257, 258, 259, 262, 273, 277, 278, 279, 282, 283, 296, 339};
    return std::binary_search(std::begin(kTags), std::end(kTags), tag);
}

bool WriteTiffImage(TSafeWriter &file, int layout, int width, int height, const TTiffResolution &resolution)
{
    const bool isFloat = layout >= kTiffFloat, hasMap = layout == kTiffPalette, hasColors = layout == kTiffColors;
    const std::uint32_t samples = layout == kTiffComplex ? 2 : hasColors ? 3 : 1, bits = BitsPerSample(layout);
    // Must equal the number of entries pushed below, since the offsets depend on it: 12 at first,
    // one more for a palette or colours, two more for the float layouts.
    const int entryCount = isFloat ? 14 : hasMap || hasColors ? 13 : 12;
    // For a grey image the directory takes 2 + 12 * 12 + 4 = 150 bytes after the 8 of the header,
    // so the fractions start at 158 and the pixels at 174.
    const std::uint32_t resolutionStart = kDirectoryStart + 2 + entryCount * sizeof(TEntry) + 4;
    const std::uint32_t colorStart = resolutionStart + 2 * kRationalBytes;
    const std::uint32_t pixelStart = colorStart + (hasMap ? kColorMapBytes : hasColors ? sizeof kBitsOfColors : 0);
    const qint64 pixelBytes = qint64(width) * height * samples * bits / 8;
    // Offsets in the file have 32 bits. A larger image is refused before anything is written.
    if (pixelStart + pixelBytes > std::numeric_limits<std::uint32_t>::max())
        return false;

    std::vector<TEntry> entries = {
        {254, kLong, 1, 0},
        {256, kLong, 1, std::uint32_t(width)},
        {257, kLong, 1, std::uint32_t(height)},
        {258, kShort, hasColors ? 3u : 1u,
         hasColors      ? colorStart
         : samples == 2 ? bits << 16 | bits
                        : bits},
        {259, kShort, 1, 1},
        {262, kShort, 1,
         hasMap      ? 3u
         : hasColors ? 2u
                     : 1u},
    };
    if (isFloat) {
        // Older installations read the tags in this order only.
        entries.push_back({339, kShort, 1, 3});
        entries.push_back({277, kShort, 1, samples});
    }
    // The whole image is a single strip: one offset, all rows and one byte count.
    entries.push_back({273, kLong, 1, pixelStart});
    if (hasColors)
        entries.push_back({277, kShort, 1, samples});
    entries.insert(entries.end(), {
                                      {278, kLong, 1, std::uint32_t(height)},
                                      {279, kLong, 1, std::uint32_t(pixelBytes)},
                                      {282, kRational, 1, resolutionStart},
                                      {283, kRational, 1, resolutionStart + kRationalBytes},
                                      {296, kShort, 1, std::uint32_t(resolution.unit)},
                                  });
    if (hasMap)
        entries.push_back({320, kShort, 3 * 256, colorStart});

    file.Write("II", 2);
    file.WriteValue(std::uint16_t(42));
    file.WriteValue(std::uint32_t(kDirectoryStart));
    file.WriteValue(std::uint16_t(entries.size()));
    file.Write(entries.data(), qint64(entries.size() * sizeof(TEntry)));
    file.WriteValue(std::uint32_t(0)); // no other directory
    // In the order of the entries 282 and 283, which point to x and then y.
    for (const TTiffRational &value : {resolution.x, resolution.y}) {
        file.WriteValue(value.numerator);
        file.WriteValue(value.denominator);
    }
    if (hasColors)
        file.Write(kBitsOfColors, sizeof kBitsOfColors);
    return true;
}

void WriteTiffColorMap(TSafeWriter &file, const RGBColor16 *entries, int count)
{
    // Stored as all reds, then all greens, then all blues. Always 1536 bytes, as the offsets
    // assume: a shorter table is filled up with zeros, a longer one cut at 256.
    std::uint16_t map[3][256] = {};
    for (int i = 0; i < std::min(count, 256); ++i) {
        map[0][i] = entries[i].red;
        map[1][i] = entries[i].green;
        map[2][i] = entries[i].blue;
    }
    file.Write(map, sizeof map);
}
