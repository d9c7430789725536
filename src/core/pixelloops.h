#pragma once

#include "core/parallel.h"
#include "core/pixelblock.h"

#include <algorithm>
#include <complex>
#include <vector>

// Loops over the elements of arrays: bare inside, on all cores when large.

/// Elements that are worth a task of their own.
inline constexpr qint64 kElementsPerPiece = qint64(1) << 16;

inline qint64 RowsPerPiece(qint64 rowLength)
{
    return kElementsPerPiece / std::max<qint64>(rowLength, 1) + 1;
}

/// Calls body(i) for 0 … count − 1, in any order. The body holds its pointers by
/// value, so that the compiler can make vector code of the loop.
template<typename TBody>
void ForEachElement(qint64 count, const TBody &body)
{
    ParallelRanges(count, kElementsPerPiece, [&body](qint64 begin, qint64 end) {
        const TBody own = body;
        for (qint64 i = begin; i < end; ++i)
            own(i);
    });
}

/// Joins what measure(begin, end) finds in pieces of 0 … count with +=, starting
/// from an empty TPart. The pieces don't depend on the number of threads, so that
/// sums come out the same on every machine.
template<typename TPart, typename TMeasure>
TPart GatherParts(qint64 count, qint64 perPiece, TMeasure measure)
{
    const qint64 pieces = (count + perPiece - 1) / perPiece;
    std::vector<TPart> parts(std::size_t(std::max<qint64>(pieces, 0)));
    ParallelRanges(pieces, 1, [&](qint64 begin, qint64 end) {
        for (qint64 i = begin; i < end; ++i)
            parts[std::size_t(i)] = measure(i * perPiece, std::min((i + 1) * perPiece, count));
    });
    TPart whole{};
    for (const TPart &part : parts)
        whole += part;
    return whole;
}

/// Element (x, y) of the target, which is so wide and high, is element (y, x) of the
/// source. Bands of rows that are written together keep both sides in the cache.
template<typename TElement>
void TransposeElements(const TElement *source, TElement *target, qint64 width, qint64 height)
{
    constexpr qint64 kBand = 16;
    const qint64 bands = (height + kBand - 1) / kBand;
    ParallelRanges(bands, RowsPerPiece(width * kBand), [=](qint64 begin, qint64 end) {
        for (qint64 top = begin * kBand; top < std::min(end * kBand, height); top += kBand) {
            const qint64 bottom = std::min(top + kBand, height);
            for (qint64 x = 0; x < width; ++x) {
                for (qint64 y = top; y < bottom; ++y)
                    target[y * width + x] = source[x * height + y];
            }
        }
    });
}

/// The same for floats or for pairs of them.
inline void TransposePixels(const float *source, float *target, qint64 width, qint64 height, bool isComplex)
{
    using TPair = std::complex<float>;
    if (isComplex)
        TransposeElements(reinterpret_cast<const TPair *>(source), reinterpret_cast<TPair *>(target), width,
                          height);
    else
        TransposeElements(source, target, width, height);
}

/// A block of that size, or a message and false.
bool AllocateFloats(TPixelBlock &block, qint64 floats);

/// Gives a block new values: body(source, target) reads the old ones and writes
/// the new, `floats` of them. Both are the same memory unless the size changes or
/// copies share it; then the target is new, and nothing is copied first. False,
/// after a message, when there is no memory for it.
template<typename TBody>
bool RewriteFloats(TPixelBlock &block, qint64 floats, TBody body)
{
    if (block.Size() == floats && !block.IsShared()) {
        float *const values = block.Write();
        body(static_cast<const float *>(values), values);
        return true;
    }
    TPixelBlock fresh;
    if (!AllocateFloats(fresh, floats))
        return false;
    body(block.Read(), fresh.Write());
    block = std::move(fresh);
    return true;
}

/// The same for operations that move values about: the target is always new
/// memory. A view keeps looking where it did.
template<typename TBody>
bool RearrangeFloats(TPixelBlock &block, const TBody &body)
{
    TPixelBlock fresh;
    if (!AllocateFloats(fresh, block.Size()))
        return false;
    body(block.Read(), fresh.Write());
    if (block.IsView())
        std::copy_n(fresh.Read(), fresh.Size(), block.Write());
    else
        block = std::move(fresh);
    return true;
}

/// Row y of the result is the row sourceRow(y), turned to the right by some floats.
template<typename TSourceRow>
bool MoveRows(TPixelBlock &block, qint64 rows, qint64 turned, const TSourceRow &sourceRow)
{
    const qint64 rowFloats = rows > 0 ? block.Size() / rows : 0, rest = rowFloats - turned;
    return RearrangeFloats(block, [&](const float *source, float *target) {
        ParallelRanges(rows, RowsPerPiece(rowFloats), [&](qint64 begin, qint64 end) {
            for (qint64 y = begin; y < end; ++y) {
                const float *const from = source + sourceRow(y) * rowFloats;
                std::copy_n(from + rest, turned, target + y * rowFloats);
                std::copy_n(from, rest, target + y * rowFloats + turned);
            }
        });
    });
}
