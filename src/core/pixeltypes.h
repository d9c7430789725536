#pragma once

/// Codes of the types of pixels in buffers and files.
enum TPixelType {
    kInt8 = 1,
    kUInt8 = 2,
    kInt16 = 3,
    kUInt16 = 4,
    kInt32 = 5,
    kUInt32 = 6,
    kFloat32 = 7,
    kFloat64 = 8,
    kComplex64 = 9,     ///< two floats
    kComplex128 = 10,   ///< two doubles
    kRGBA32 = 11,       ///< read as grey
    kComplexInt16 = 12, ///< two int16, in MRC files
};

int BytesPerPixel(int typeCode); ///< 0 for an unknown code
inline bool IsComplexType(int typeCode)
{
    return typeCode == kComplex64 || typeCode == kComplex128 || typeCode == kComplexInt16;
}
