/*
 * Sizes that turn counts of pixels into bytes; a complex pixel counts both parts, so kComplexInt16
 * takes 4.
 */
#include "core/pixeltypes.h"

int BytesPerPixel(int typeCode)
{
    switch (typeCode) {
    case kInt8:
    case kUInt8: return 1;
    case kInt16:
    case kUInt16: return 2;
    case kInt32:
    case kUInt32:
    case kFloat32:
    case kRGBA32:
    case kComplexInt16: return 4;
    case kFloat64:
    case kComplex64: return 8;
    case kComplex128: return 16;
    default: return 0;
    }
}
