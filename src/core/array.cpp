/*
 * Creates arrays, assigns values to them and changes their kind between real and complex. The
 * constructors that allocate go through Unfilled, which fixes the shape before it sizes the pixel
 * block, and they throw when memory is short. Most operations in place give RewriteFloats the new
 * number of floats and a callback that fills the target from the old floats. The isComplex flag is
 * changed in that callback or from the answer of RewriteFloats, so it stays in step with the
 * length of the data when memory fails.
 */
#include "core/array.h"

#include "core/pixelloops.h"
#include "core/pixelreader.h"
#include "core/pixeltypes.h"
#include "core/report.h"

#include <cmath>
#include <cstring>
#include <limits>
#include <new>

void ReportAllocFailure(bool allocated, double floatCount)
{
    // The product is formed and printed as a double, so large requests come out in full: 3e9
    // floats give 12000000000 bytes.
    if (!allocated)
        ShowMessage(QString::asprintf("Memory Failure: Failed to allocate %.0f bytes", floatCount * sizeof(float)));
}

bool AllocateFloats(TPixelBlock &block, qint64 floats)
{
    try {
        // The new block is built before it is assigned, so a failed allocation leaves the caller's
        // block as it was.
        block = TPixelBlock(floats);
        return true;
    } catch (const std::bad_alloc &) {
        ReportAllocFailure(false, double(floats));
        return false;
    }
}

// --- construction and assignment

void TArray::SetShape(int newWidth, int newHeight, bool complex)
{
    // Multiplied in 64 bits, so that the test sees the true product: 50000 x 50000 is 2500000000,
    // above the largest int, and throws. The sides are tested for their sign as well, since two
    // negative ones have a positive product. A side of 0 is allowed and gives a count of 0.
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
    // SetShape comes first because FloatCount is worked out from count and isComplex. A kind other
    // than kComplex gives a real array.
    TArray array;
    array.SetShape(width, height, kind == kComplex);
    array.data = TPixelBlock(array.FloatCount());
    return array;
}

TArray::TArray(int width, int height, int kind, const float *values)
    : TArray(Unfilled(width, height, kind))
{
    // The values must hold FloatCount() floats, two for each complex element. Without them the
    // block is cleared, as Unfilled leaves its contents unset.
    if (values)
        ForEachElement(FloatCount(), [values, target = Write()](qint64 i) { target[i] = values[i]; });
    else
        data.Clear();
}

TArray::TArray(int length, int kind, const float *values) : TArray(length, 1, kind, values) {}

TArray TArray::FromBuffer(int width, int height, const void *buffer, int typeCode)
{
    const int kind = IsComplexType(typeCode) ? kComplex : kReal;
    // A type code without a pixel size is treated like a missing buffer and gives zeros of the
    // requested size.
    if (!buffer || BytesPerPixel(typeCode) == 0)
        return TArray(width, height, kind);
    TArray array = Unfilled(width, height, kind);
    PixelsToFloats(buffer, array.count, typeCode, array.Write());
    return array;
}

// Both arrays must be real and of equal size: shape and order come from the first, and the loop
// reads count floats from each. Element 3 fills floats 6 and 7.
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
    // An empty rectangle stops here, before addresses of pixels are worked out.
    if (count == 0)
        return;
    // Both steps are in floats: a part 100 wide from a complex array 512 wide copies 200 floats
    // per row and moves on by 1024 in the source. The rectangle counts in stored positions, and
    // the part has fourierOrder 0 whatever the source has.
    const qint64 rowFloats = FloatIndex(width, 0), sourceRowFloats = source.FloatIndex(source.width, 0);
    const float *from = source.PixelPtr(rect.left, rect.top);
    float *to = Write();
    for (int y = 0; y < height; ++y, from += sourceRowFloats, to += rowFloats)
        std::memcpy(to, from, std::size_t(rowFloats) * sizeof(float));
}

TArray &TArray::operator=(std::complex<float> value)
{
    // A real array becomes complex here, hence the room for two floats per element. The old floats
    // are not read, so their parameter has no name.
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
    // Goes through the complex fill, which sets the imaginary parts to 0 and keeps the kind.
    if (isComplex)
        return *this = std::complex<float>(value, 0);
    RewriteFloats(data, count, [this, value](const float *, float *target) {
        ForEachElement(count, [target, value](qint64 i) { target[i] = value; });
    });
    return *this;
}

bool TArray::AssignValues(const TArray &source)
{
    // Only the counts must agree: a 100 x 50 array takes the values of a 50 x 100 one and keeps
    // its own width and height.
    if (source.count != count) {
        ShowMessage(QString::asprintf("Trying to equate two arrays of unequal size [%d,%d] = [%d,%d]",
                                      width, height, source.width, source.height));
        return false;
    }
    if (data.IsView() && isComplex == source.isComplex) {
        // The values go where the view looks, instead of in its place.
        ForEachElement(FloatCount(), [from = source.Read(), to = Write()](qint64 i) { to[i] = from[i]; });
    } else {
        // For an array that is no view, or a view of the other kind, whose number of floats would
        // not fit. The flag, the statistics and the order follow only after the block has been
        // taken, so a failure changes nothing.
        try {
            data = source.data;
        } catch (const std::bad_alloc &) {
            ReportAllocFailure(false, double(source.FloatCount()));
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

bool TArray::HasValuesOf(const TArray &other) const
{
    // The shape and kind are compared first, so that the byte count holds for both blocks. The
    // comparison is by bits: 0 and -0 count as different, and a NaN equals one with the same bits.
    // Shared pixels need no comparison.
    return width == other.width && height == other.height && isComplex == other.isComplex
           && fourierOrder == other.fourierOrder
           && (data.SharesWith(other.data) || !std::memcmp(Read(), other.Read(), size_t(DataByteCount())));
}

void TArray::ResetStatistics()
{
    mean = sigma = kStatNotComputed;
    min = max = float(kStatNotComputed);
}

// --- the kind

void TArray::SetFromRaw(const void *buffer, int typeCode, bool columnOrder)
{
    // A type code without a pixel size reads nothing from the buffer; the array keeps its values,
    // reduced to their real parts.
    if (BytesPerPixel(typeCode) == 0) {
        ToRealPart();
        return;
    }
    const bool complex = IsComplexType(typeCode);
    const qint64 floats = qint64(count) * (complex ? 2 : 1);
    TPixelBlock columns;
    // The extra block is allocated before the pixels are touched, so the array is unchanged if
    // there is no room for it.
    if (columnOrder && !AllocateFloats(columns, floats))
        return;
    RewriteFloats(data, floats, [&](const float *, float *target) {
        // Pixels in column order are first converted as they come and then transposed into the
        // target; those in row order go straight there.
        PixelsToFloats(buffer, count, typeCode, columnOrder ? columns.Write() : target);
        if (columnOrder)
            TransposePixels(columns.Read(), target, width, height, complex);
        isComplex = complex;
    });
}

// Swaps pairs of rows from the outside inwards. The rounding up in (height + 1) / 2 takes in the
// middle row of an odd height: with 5 rows, y runs over 0, 1 and 2, and row 2 is exchanged with
// itself, which copies it when the target is another block.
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
                    // Kept aside because source and target may be the same block, where the next
                    // line overwrites this float. Each y has its own pair of rows, so the ranges
                    // do not touch each other's pixels.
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
    // The answer is false when there was no memory, and the array then stays real.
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
    // Negated, because success makes the array real; after a failure the pairs are still there and
    // the flag stays true.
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

// Leaves a real array as it is, whereas ToPhaseAngle sets one to 0.
void TArray::ToPhase()
{
    if (isComplex)
        MakeReal(*this, [](float re, float im) { return PhaseOf(re, im); });
}

void TArray::ToRealPartUnshifted(bool unshift)
{
    // A real array is left alone altogether: its quadrants stay where they are even if unshift is
    // set. ToImaginary and ToModulus do the same.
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

// Works on both kinds: a real array is squared, and its quadrants are moved too when asked.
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
    // Phases with their sign need no look at the whole array first, so this case is done in one
    // pass.
    if (!positive) {
        MakeReal(*this, [](float re, float im) { return PhaseOf(re, im); });
        return;
    }
    // The maximum of one range of elements. Its += keeps the larger phase instead of adding, so
    // that joining the parts gives the maximum of the whole; the start value lies below every
    // angle.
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
        // With wraps set, -1 becomes about 5.28; without it, -1 becomes 0. An element with no real
        // part is turned round in either case, so -1.57 gives about 4.71.
        return wraps || re == 0 ? phase + float(TwoPi) : 0;
    });
}
