/*
 * Turns raw pixels into floats, from a buffer in memory or from a file. Both ways end in
 * ConvertRange, which picks the loop for the type, and ParallelRanges splits the pixels into
 * ranges that fill separate parts of the target. ReadPixels first settles how many pixels the file
 * lacks, then converts chunk by chunk, so that few raw bytes are in memory at once.
 */
#include "core/pixelreader.h"

#include "core/byteorder.h"
#include "core/filereader.h"
#include "core/parallel.h"
#include "core/pixelblock.h"
#include "core/pixeltypes.h"

#include <algorithm>
#include <cstdint>
#include <cstring>

namespace {

constexpr qint64 kChunkBytes = 8 << 20;
constexpr qint64 kLeastPixels = 1 << 16; // below, a thread costs more than it saves

template<typename T>
void Convert(const char *bytes, qint64 count, float *target)
{
    for (qint64 i = 0; i < count; ++i) {
        T value;
        std::memcpy(&value, bytes + i * qint64(sizeof(T)), sizeof(T));
        target[i] = float(value);
    }
}

// The first of the four bytes doesn't count. The weights add up to 1, so grey stays within 0 to
// 255: bytes 0, 100, 200, 50 give 118 + 30 + 5.5 = 153.5.
void ColoursToGrey(const char *bytes, qint64 count, float *target)
{
    for (qint64 i = 0; i < count; ++i) {
        std::uint8_t part[4];
        std::memcpy(part, bytes + 4 * i, sizeof part);
        target[i] = float(0.59 * part[2] + 0.3 * part[1] + 0.11 * part[3]);
    }
}

void ConvertRange(const char *bytes, qint64 count, int typeCode, float *target)
{
    switch (typeCode) {
    case kInt8: Convert<std::int8_t>(bytes, count, target); break;
    case kUInt8: Convert<std::uint8_t>(bytes, count, target); break;
    case kInt16: Convert<std::int16_t>(bytes, count, target); break;
    case kUInt16: Convert<std::uint16_t>(bytes, count, target); break;
    case kInt32: Convert<std::int32_t>(bytes, count, target); break;
    case kUInt32: Convert<std::uint32_t>(bytes, count, target); break;
    case kFloat32: Convert<float>(bytes, count, target); break;
    case kFloat64: Convert<double>(bytes, count, target); break;
    // A complex pixel is two numbers in a row, so twice the count goes through the plain loop.
    case kComplex64: Convert<float>(bytes, 2 * count, target); break;
    case kComplex128: Convert<double>(bytes, 2 * count, target); break;
    case kRGBA32: ColoursToGrey(bytes, count, target); break;
    case kComplexInt16: Convert<std::int16_t>(bytes, 2 * count, target); break;
    }
}

} // namespace

void PixelsToFloats(const void *buffer, qint64 count, int typeCode, float *target)
{
    const char *const bytes = static_cast<const char *>(buffer);
    const int size = BytesPerPixel(typeCode), floats = IsComplexType(typeCode) ? 2 : 1;
    ParallelRanges(count, kLeastPixels, [=](qint64 begin, qint64 end) {
        ConvertRange(bytes + begin * size, end - begin, typeCode, target + begin * floats);
    });
}

// At most one row, and less for an image under 16 rows: 1000 × 8 gives 500.
qint64 TolerableGap(int width, int height)
{
    return std::min<qint64>(width, qint64(width) * height / 16);
}

bool ReadPixels(TFileReader &file, qint64 offset, qint64 count, int typeCode, bool swap, float *target,
                qint64 mayMiss)
{
    const qint64 size = BytesPerPixel(typeCode);
    if (size == 0 || count < 0 || !file.Holds(offset, 0))
        return false;
    const int floats = IsComplexType(typeCode) ? 2 : 1;
    // Only whole pixels count: where 390 bytes are left for 100 pixels of 4 bytes, 97 are there
    // and 3 are missing.
    const qint64 missing = std::max<qint64>(count - (file.Size() - offset) / size, 0);
    if (missing > mayMiss)
        return false;
    count -= missing;
    std::fill_n(target + count * floats, missing * floats, 0.0f);

    const bool asStored = typeCode == kFloat32 || typeCode == kComplex64;
    // These bytes are the wanted floats already, so they need no chunk.
    if (asStored && !swap)
        return file.ReadAt(offset, target, count * size);

    const qint64 pixels = std::min(count, kChunkBytes / size);
    // The division rounds down; one float more makes room for the remainder, as for 3 pixels of
    // one byte.
    TPixelBlock memory(pixels * size / qint64(sizeof(float)) + 1);
    char *const chunk = reinterpret_cast<char *>(memory.Write());
    for (qint64 first = 0; first < count; first += pixels) {
        const qint64 part = std::min(pixels, count - first);
        if (!file.ReadAt(offset + first * size, chunk, part * size))
            return false;
        ParallelRanges(part, kLeastPixels, [&](qint64 begin, qint64 end) {
            char *const bytes = chunk + begin * size;
            if (swap)
                SwapBufferBytes(bytes, end - begin, typeCode);
            ConvertRange(bytes, end - begin, typeCode, target + (first + begin) * floats);
        });
    }
    return true;
}
