#include "core/array.h"

#include "core/host.h"
#include "core/pixelloops.h"
#include "core/pixeltypes.h"

#include <cmath>
#include <cstdint>
#include <cstring>
#include <limits>
#include <new>

void ReportAllocFailure(bool allocated, qint64 floatCount)
{
    if (!allocated)
        ShowMessage(QString::asprintf("Memory Failure: Failed to allocate %lld bytes",
                                      floatCount * qint64(sizeof(float))));
}

bool AllocateFloats(TPixelBlock &block, qint64 floats)
{
    try {
        block = TPixelBlock(floats);
        return true;
    } catch (const std::bad_alloc &) {
        ReportAllocFailure(false, floats);
        return false;
    }
}

// --- typed buffers

namespace {

/// Buffers read from files need not be aligned.
template<typename TValue>
TValue Load(const char *buffer, qint64 index)
{
    TValue value;
    std::memcpy(&value, buffer + index * qint64(sizeof value), sizeof value);
    return value;
}

struct TRgba {
    std::uint8_t bytes[4];

    explicit operator float() const { return float(0.59 * bytes[2] + 0.3 * bytes[1] + 0.11 * bytes[3]); }
};

/// Both parts of a complex number count as values of their own.
template<typename TValue, int kParts>
void ConvertRows(const char *buffer, float *target, qint64 count)
{
    ForEachElement(count * kParts, [=](qint64 i) { target[i] = float(Load<TValue>(buffer, i)); });
}

template<typename TValue, int kParts>
void ConvertColumns(const char *buffer, float *target, int width, int height)
{
    // A few rows at a time keep both sides in the cache.
    constexpr int kRows = 16;
    ParallelRanges((height + kRows - 1) / kRows, 8, [=](qint64 begin, qint64 end) {
        for (qint64 band = begin; band < end; ++band) {
            const int top = int(band) * kRows, bottom = std::min(top + kRows, height);
            for (int x = 0; x < width; ++x) {
                for (int y = top; y < bottom; ++y) {
                    const qint64 from = (qint64(x) * height + y) * kParts,
                                 to = (qint64(y) * width + x) * kParts;
                    for (int part = 0; part < kParts; ++part)
                        target[to + part] = float(Load<TValue>(buffer, from + part));
                }
            }
        }
    });
}

template<typename TValue, int kParts = 1>
void Convert(const void *buffer, bool columnOrder, float *target, int width, int height)
{
    const char *const bytes = static_cast<const char *>(buffer);
    if (columnOrder)
        ConvertColumns<TValue, kParts>(bytes, target, width, height);
    else
        ConvertRows<TValue, kParts>(bytes, target, qint64(width) * height);
}

using TConverter = void (*)(const void *buffer, bool columnOrder, float *target, int width, int height);

/// By type code; none for codes that are unknown.
TConverter ConverterOf(int typeCode)
{
    switch (typeCode) {
    case kInt8: return Convert<std::int8_t>;
    case kUInt8: return Convert<std::uint8_t>;
    case kInt16: return Convert<std::int16_t>;
    case kUInt16: return Convert<std::uint16_t>;
    case kInt32: return Convert<std::int32_t>;
    case kUInt32: return Convert<std::uint32_t>;
    case kFloat32: return Convert<float>;
    case kFloat64: return Convert<double>;
    case kComplex64: return Convert<float, 2>;
    case kComplex128: return Convert<double, 2>;
    case kRGBA32: return Convert<TRgba>;
    default: return nullptr;
    }
}

} // namespace

// --- construction and assignment

void TArray::SetShape(int newWidth, int newHeight, bool complex)
{
    const qint64 elements = qint64(newWidth) * newHeight;
    if (newWidth < 0 || newHeight < 0 || elements > std::numeric_limits<int>::max())
        throw std::bad_alloc();
    width = newWidth;
    height = newHeight;
    count = int(elements);
    isComplex = complex;
}

TArray TArray::Unfilled(int width, int height, int kind)
{
    TArray array;
    array.SetShape(width, height, kind == kComplex);
    array.data = TPixelBlock(array.FloatCount());
    return array;
}

TArray::TArray(int width, int height, int kind, const float *values)
    : TArray(Unfilled(width, height, kind))
{
    if (values)
        ConvertRows<float, 1>(reinterpret_cast<const char *>(values), Write(), FloatCount());
    else
        data.Clear();
}

TArray::TArray(int length, int kind, const float *values) : TArray(length, 1, kind, values) {}

TArray TArray::FromBuffer(int width, int height, const void *buffer, int typeCode)
{
    const int kind = IsComplexType(typeCode) ? kComplex : kReal;
    const TConverter convert = ConverterOf(typeCode);
    if (!buffer || !convert)
        return TArray(width, height, kind);
    TArray array = Unfilled(width, height, kind);
    convert(buffer, false, array.Write(), width, height);
    return array;
}

TArray::TArray(const TArray &real, const TArray &imaginary)
    : TArray(Unfilled(real.width, real.height, kComplex))
{
    fourierOrder = real.fourierOrder;
    ForEachElement(count, [re = real.Read(), im = imaginary.Read(), target = Write()](qint64 i) {
        target[2 * i] = re[i];
        target[2 * i + 1] = im[i];
    });
}

TArray::TArray(const TArray &source, const IRect &rect)
    : TArray(Unfilled(rect.Width(), rect.Height(), source.isComplex ? kComplex : kReal))
{
    const qint64 rowFloats = FloatIndex(width, 0), sourceRowFloats = source.FloatIndex(source.width, 0);
    const float *from = source.PixelPtr(rect.left, rect.top);
    float *to = Write();
    for (int y = 0; y < height; ++y, from += sourceRowFloats, to += rowFloats)
        std::memcpy(to, from, std::size_t(rowFloats) * sizeof(float));
}

TArray &TArray::operator=(std::complex<float> value)
{
    RewriteFloats(data, 2 * qint64(count), [this, value](const float *, float *target) {
        ForEachElement(count, [target, value](qint64 i) {
            target[2 * i] = value.real();
            target[2 * i + 1] = value.imag();
        });
        isComplex = true;
    });
    return *this;
}

TArray &TArray::operator=(float value)
{
    if (isComplex)
        return *this = std::complex<float>(value, 0);
    RewriteFloats(data, count, [this, value](const float *, float *target) {
        ForEachElement(count, [target, value](qint64 i) { target[i] = value; });
    });
    return *this;
}

bool TArray::AssignValues(const TArray &source)
{
    if (source.count != count) {
        ShowMessage(QString::asprintf("Trying to equate two arrays of unequal size [%d,%d] = [%d,%d]",
                                      width, height, source.width, source.height));
        return false;
    }
    if (data.IsView() && isComplex == source.isComplex) {
        // The values go where the view looks, instead of in its place.
        ForEachElement(FloatCount(), [from = source.Read(), to = Write()](qint64 i) { to[i] = from[i]; });
    } else {
        try {
            data = source.data;
        } catch (const std::bad_alloc &) {
            ReportAllocFailure(false, source.FloatCount());
            return false;
        }
        isComplex = source.isComplex;
    }
    mean = source.mean;
    sigma = source.sigma;
    min = source.min;
    max = source.max;
    fourierOrder = source.fourierOrder;
    return true;
}

void TArray::ResetStatistics()
{
    mean = sigma = kStatNotComputed;
    min = max = float(kStatNotComputed);
}

// --- the kind

void TArray::SetFromRaw(const void *buffer, int typeCode, bool columnOrder)
{
    const TConverter convert = ConverterOf(typeCode);
    if (!convert) {
        ToRealPart();
        return;
    }
    const bool complex = IsComplexType(typeCode);
    RewriteFloats(data, qint64(count) * (complex ? 2 : 1), [&](const float *, float *target) {
        convert(buffer, columnOrder, target, width, height);
        isComplex = complex;
    });
}

void TArray::FlipRows()
{
    const qint64 rowFloats = FloatIndex(width, 0);
    RewriteFloats(data, FloatCount(), [&](const float *source, float *target) {
        // Each row trades places with its counterpart, also when both are one block.
        ParallelRanges((height + 1) / 2, RowsPerPiece(rowFloats),
                       [=, this](qint64 begin, qint64 end) {
            for (qint64 y = begin; y < end; ++y) {
                const qint64 upper = y * rowFloats, lower = (height - 1 - y) * rowFloats;
                for (qint64 i = 0; i < rowFloats; ++i) {
                    const float value = source[upper + i];
                    target[upper + i] = source[lower + i];
                    target[lower + i] = value;
                }
            }
        });
    });
}

void TArray::ToComplex()
{
    if (isComplex)
        return;
    isComplex = RewriteFloats(data, 2 * qint64(count), [this](const float *source, float *target) {
        ForEachElement(count, [=](qint64 i) {
            target[2 * i] = source[i];
            target[2 * i + 1] = 0;
        });
    });
}

namespace {

/// Makes a complex array real, with value(re, im) in each element.
template<typename TValue>
void MakeReal(TArray &array, TValue value)
{
    array.isComplex = !RewriteFloats(array.data, array.count, [&](const float *source, float *target) {
        ForEachElement(array.count, [=](qint64 i) { target[i] = value(source[2 * i], source[2 * i + 1]); });
    });
}

} // namespace

void TArray::ToRealPart()
{
    if (isComplex)
        MakeReal(*this, [](float re, float) { return re; });
}

void TArray::ToPhase()
{
    if (isComplex)
        MakeReal(*this, [](float re, float im) { return std::atan2(im, re); });
}

void TArray::ToRealPartUnshifted(bool unshift)
{
    if (!isComplex)
        return;
    ToRealPart();
    if (unshift)
        UnshiftQuadrants();
}

void TArray::ToImaginary(bool unshift)
{
    if (!isComplex)
        return;
    MakeReal(*this, [](float, float im) { return im; });
    if (unshift)
        UnshiftQuadrants();
}

void TArray::ToModulus(bool unshift)
{
    if (!isComplex)
        return;
    MakeReal(*this, [](float re, float im) { return std::sqrt(re * re + im * im); });
    if (unshift)
        UnshiftQuadrants();
}

void TArray::ToIntensity(bool unshift)
{
    if (isComplex)
        MakeReal(*this, [](float re, float im) { return re * re + im * im; });
    else
        Square();
    if (unshift)
        UnshiftQuadrants();
}

void TArray::ToPhaseAngle(bool positive)
{
    if (!isComplex) {
        *this = 0.0f;
        return;
    }
    if (!positive) {
        MakeReal(*this, PhaseOf);
        return;
    }
    struct TLargest {
        float phase = -1e10f;
        void operator+=(const TLargest &other) { phase = std::max(phase, other.phase); }
    };
    const TLargest largest =
        GatherParts<TLargest>(count, kElementsPerPiece, [z = Read()](qint64 begin, qint64 end) {
            TLargest part;
            for (qint64 i = begin; i < end; ++i)
                part.phase = std::max(part.phase, PhaseOf(z[2 * i], z[2 * i + 1]));
            return part;
        });
    // Phases that reach half a turn go round it; others are taken for noise about
    // zero, whose negative half is cut.
    const bool wraps = largest.phase >= 3;
    MakeReal(*this, [wraps](float re, float im) {
        const float phase = PhaseOf(re, im);
        if (phase >= 0)
            return phase;
        return wraps || re == 0 ? phase + float(TwoPi) : 0;
    });
}
