#include "core/fft.h"

#include "core/numbers.h"
#include "core/parallel.h"
#include "core/pixelblock.h"

#include <fftw3.h>

#include <algorithm>
#include <cmath>
#include <complex>
#include <cstring>
#include <map>
#include <memory>
#include <mutex>
#include <utility>

// The library makes only contiguous transforms of one line, each run by one
// thread; the passes over rows, columns and planes below are ours. Its own plans
// for images are ten times slower.

namespace {

using TComplex = std::complex<float>;

constexpr int kForward = FFTW_FORWARD, kInverse = FFTW_BACKWARD;

/// Elements that are worth a thread: an image of 256 × 256 stays on one.
constexpr qint64 kElementsPerThread = 40000;
/// Columns that are moved together fill two cache lines of each row. Narrower
/// bundles make threads share lines, at a multiple of the cost.
constexpr int kBundle = 16;

// --- one line

fftwf_plan MakePlan(int length, int sign)
{
    // Estimating leaves the memory alone, it only looks at its alignment.
    TPixelBlock source(2 * qint64(length)), target(2 * qint64(length));
    return fftwf_plan_dft_1d(length, reinterpret_cast<fftwf_complex *>(source.Write()),
                             reinterpret_cast<fftwf_complex *>(target.Write()), sign,
                             FFTW_ESTIMATE | FFTW_DESTROY_INPUT);
}

void Execute(fftwf_plan plan, TComplex *source, TComplex *target)
{
    fftwf_execute_dft(plan, reinterpret_cast<fftwf_complex *>(source),
                      reinterpret_cast<fftwf_complex *>(target));
}

int LargestPrimeFactor(int n)
{
    int largest = 1;
    for (int factor = 2; factor <= n / factor; ++factor) {
        for (; n % factor == 0; n /= factor)
            largest = factor;
    }
    return std::max(largest, n);
}

/// Next length that the library is fast with: a multiple of 64 without prime
/// factors above 5.
int NextFastLength(int least)
{
    for (int n = (least + 63) / 64 * 64;; n += 64) {
        if (LargestPrimeFactor(n) <= 5)
            return n;
    }
}

/// Transform of one line of a length in one direction.
///
/// Lengths with large prime factors are written as a convolution with a chirp
/// (Bluestein), which transforms of a better length compute several times faster.
class TLineTransform {
public:
    TLineTransform(int length, int sign) : mLength(length)
    {
        if (length <= 64 || LargestPrimeFactor(length) <= 31)
            mPlan = MakePlan(length, sign);
        else
            MakeChirp(sign);
    }

    /// Elements that both lines must have room for, a multiple of the cache line.
    qint64 Room() const { return (std::max(mLength, mChirpLength) + 7) / 8 * 8; }

    /// The lines are different and aligned; the source is lost.
    void Run(TComplex *source, TComplex *target) const
    {
        if (mChirpLength == 0) {
            Execute(mPlan, source, target);
            return;
        }
        const TComplex *const chirp = mChirp.get(), *const kernel = mKernel.get();
        for (int i = 0; i < mLength; ++i)
            source[i] *= chirp[i];
        std::fill(source + mLength, source + mChirpLength, TComplex());
        Execute(mPlan, source, target);
        for (int i = 0; i < mChirpLength; ++i)
            target[i] *= kernel[i];
        Execute(mBackPlan, target, source);
        for (int i = 0; i < mLength; ++i)
            target[i] = source[i] * chirp[i];
    }

private:
    void MakeChirp(int sign)
    {
        mChirpLength = NextFastLength(2 * mLength - 1);
        mPlan = MakePlan(mChirpLength, kForward);
        mBackPlan = MakePlan(mChirpLength, kInverse);
        mChirp = std::make_unique<TComplex[]>(mLength);
        mKernel = std::make_unique<TComplex[]>(mChirpLength);

        TPixelBlock sourceBlock(2 * Room()), targetBlock(2 * Room());
        sourceBlock.Clear();
        TComplex *const source = reinterpret_cast<TComplex *>(sourceBlock.Write());
        TComplex *const target = reinterpret_cast<TComplex *>(targetBlock.Write());
        for (qint64 i = 0; i < mLength; ++i) {
            // The square is reduced first, as the angle of large ones loses its digits.
            const double angle = sign * Pi * double(i * i % (2 * qint64(mLength))) / mLength;
            mChirp[i] = TComplex(std::polar(1.0, angle));
            source[i] = source[i == 0 ? 0 : mChirpLength - i] =
                TComplex(std::polar(1.0 / mChirpLength, -angle));
        }
        Execute(mPlan, source, target);
        std::copy_n(target, mChirpLength, mKernel.get());
    }

    int mLength;
    int mChirpLength = 0; ///< or 0 where none is needed
    fftwf_plan mPlan = nullptr, mBackPlan = nullptr;
    std::unique_ptr<TComplex[]> mChirp, mKernel;
};

/// Made under a lock, used without. They are small and live as long as the program.
const TLineTransform &LineTransform(int length, int sign)
{
    static std::mutex mutex;
    static auto &transforms = *new std::map<std::pair<int, int>, TLineTransform>;
    const std::lock_guard lock(mutex);
    return transforms.try_emplace({length, sign}, length, sign).first->second;
}

// --- passes over many lines

/// A pair of bundles of lines for one worker.
class TScratch {
public:
    /// Neighbouring lines are set off a little, as equal addresses modulo a power
    /// of two would share one place in the cache.
    TScratch(const TLineTransform &transform, int lines)
        : mStride(transform.Room() + 8), mBlock(4 * mStride * lines),
          mSource(reinterpret_cast<TComplex *>(mBlock.Write())), mTarget(mSource + mStride * lines)
    {
    }
    TComplex *Source(int line = 0) const { return mSource + line * mStride; }
    TComplex *Target(int line = 0) const { return mTarget + line * mStride; }

private:
    qint64 mStride;
    TPixelBlock mBlock;
    TComplex *mSource, *mTarget;
};

qint64 LinesPerThread(qint64 lineLength)
{
    return std::max<qint64>(kElementsPerThread / std::max<qint64>(lineLength, 1), 1);
}

void TransformRows(TComplex *data, int width, qint64 rows, int sign, float scale = 1)
{
    const TLineTransform &transform = LineTransform(width, sign);
    ParallelRanges(rows, LinesPerThread(width), [&](qint64 begin, qint64 end) {
        const TScratch scratch(transform, 1);
        for (qint64 y = begin; y < end; ++y) {
            TComplex *const row = data + y * width;
            std::copy_n(row, width, scratch.Source());
            transform.Run(scratch.Source(), scratch.Target());
            if (scale == 1) {
                std::copy_n(scratch.Target(), width, row);
            } else {
                for (int x = 0; x < width; ++x)
                    row[x] = scratch.Target()[x] * scale;
            }
        }
    });
}

/// Rows of floats that are read or written as complex columns. Where their number
/// is odd, the last column has no imaginary part.
template<typename TFloat>
struct TColumns {
    TFloat *start;
    qint64 floats; ///< in a row
    qint64 stride; ///< floats from row to row

    TFloat *At(qint64 column, int row) const { return start + row * stride + 2 * column; }
};

/// Two complex numbers that are only moved.
typedef double TTwoElements __attribute__((vector_size(16), aligned(4), may_alias));

/// Rows ahead that the processor is told to fetch, as it can't guess such steps.
constexpr int kRowsAhead = 16;

/// A bundle of columns becomes lines, in squares of 2 × 2 elements.
void ColumnsToLines(const TColumns<const float> &source, qint64 column, int height, const TScratch &scratch)
{
    int y = 0;
    for (; y + 2 <= height; y += 2) {
        const float *const upper = source.At(column, y), *const lower = upper + source.stride;
        for (int ahead = kRowsAhead; ahead < kRowsAhead + 2; ++ahead) {
            __builtin_prefetch(upper + ahead * source.stride);
            __builtin_prefetch(upper + ahead * source.stride + kBundle);
        }
        for (int i = 0; i < kBundle; i += 2) {
            const TTwoElements a = *reinterpret_cast<const TTwoElements *>(upper + 2 * i);
            const TTwoElements b = *reinterpret_cast<const TTwoElements *>(lower + 2 * i);
            *reinterpret_cast<TTwoElements *>(scratch.Source(i) + y) = __builtin_shufflevector(a, b, 0, 2);
            *reinterpret_cast<TTwoElements *>(scratch.Source(i + 1) + y) =
                __builtin_shufflevector(a, b, 1, 3);
        }
    }
    for (; y < height; ++y) {
        for (int i = 0; i < kBundle; ++i)
            scratch.Source(i)[y] = {source.At(column + i, y)[0], source.At(column + i, y)[1]};
    }
}

void LinesToColumns(const TScratch &scratch, const TColumns<float> &target, qint64 column, int height)
{
    int y = 0;
    for (; y + 2 <= height; y += 2) {
        float *const upper = target.At(column, y), *const lower = upper + target.stride;
        for (int ahead = kRowsAhead; ahead < kRowsAhead + 2; ++ahead) {
            __builtin_prefetch(upper + ahead * target.stride, 1);
            __builtin_prefetch(upper + ahead * target.stride + kBundle, 1);
        }
        for (int i = 0; i < kBundle; i += 2) {
            const TTwoElements a = *reinterpret_cast<const TTwoElements *>(scratch.Target(i) + y);
            const TTwoElements b = *reinterpret_cast<const TTwoElements *>(scratch.Target(i + 1) + y);
            *reinterpret_cast<TTwoElements *>(upper + 2 * i) = __builtin_shufflevector(a, b, 0, 2);
            *reinterpret_cast<TTwoElements *>(lower + 2 * i) = __builtin_shufflevector(a, b, 1, 3);
        }
    }
    for (; y < height; ++y) {
        for (int i = 0; i < kBundle; ++i)
            std::memcpy(target.At(column + i, y), scratch.Target(i) + y, sizeof(TComplex));
    }
}

void TransformColumns(const TColumns<const float> &source, const TColumns<float> &target, int height,
                      int sign)
{
    const TLineTransform &transform = LineTransform(height, sign);
    const qint64 columns = (source.floats + 1) / 2, bundles = (columns + kBundle - 1) / kBundle;
    const qint64 wholeColumns = std::min(source.floats, target.floats) / 2;
    ParallelRanges(bundles, LinesPerThread(qint64(height) * kBundle), [&](qint64 begin, qint64 end) {
        const TScratch scratch(transform, kBundle);
        for (qint64 column = begin * kBundle; column < end * kBundle; column += kBundle) {
            const bool isWhole = column + kBundle <= wholeColumns;
            const int lines = int(std::min<qint64>(kBundle, columns - column));
            if (isWhole) {
                ColumnsToLines(source, column, height, scratch);
            } else {
                for (int i = 0; i < lines; ++i) {
                    const bool hasPair = 2 * (column + i) + 1 < source.floats;
                    for (int y = 0; y < height; ++y) {
                        const float *const from = source.At(column + i, y);
                        scratch.Source(i)[y] = {from[0], hasPair ? from[1] : 0};
                    }
                }
            }
            for (int i = 0; i < lines; ++i)
                transform.Run(scratch.Source(i), scratch.Target(i));
            if (isWhole) {
                LinesToColumns(scratch, target, column, height);
            } else {
                for (int i = 0; i < lines; ++i) {
                    const std::size_t floats = 2 * (column + i) + 1 < target.floats ? 2 : 1;
                    for (int y = 0; y < height; ++y)
                        std::memcpy(target.At(column + i, y), scratch.Target(i) + y, floats * sizeof(float));
                }
            }
        }
    });
}

void TransformPlane(TComplex *data, int width, int height, int sign, float scale = 1)
{
    if (width == 1)
        std::swap(width, height);
    TransformRows(data, width, height, sign, scale);
    if (height > 1) {
        float *const floats = reinterpret_cast<float *>(data);
        TransformColumns({floats, 2 * qint64(width), 2 * qint64(width)},
                         {floats, 2 * qint64(width), 2 * qint64(width)}, height, sign);
    }
}

/// Calls body(begin, end) for planes side by side when they are many and small, and
/// for one after the other, each on all cores, otherwise.
template<typename TBody>
void ForPlanes(int planes, qint64 elementsPerPlane, TBody body)
{
    constexpr qint64 kMany = 8, kSmall = qint64(1) << 20;
    if (planes >= kMany && elementsPerPlane <= kSmall)
        ParallelRanges(planes, LinesPerThread(elementsPerPlane), body);
    else
        body(0, planes);
}

bool IsEmpty(int nx, int ny, int nz)
{
    return nx < 1 || ny < 1 || nz < 1;
}

void TransformVolume(float *data, int nx, int ny, int nz, int sign, float scale = 1)
{
    if (IsEmpty(nx, ny, nz))
        return;
    const qint64 plane = qint64(nx) * ny;
    if (nz > 1)
        TransformColumns({data, 2 * plane, 2 * plane}, {data, 2 * plane, 2 * plane}, nz, sign);
    ForPlanes(nz, plane, [=](qint64 begin, qint64 end) {
        for (qint64 z = begin; z < end; ++z)
            TransformPlane(reinterpret_cast<TComplex *>(data) + z * plane, nx, ny, sign, scale);
    });
}

// --- real data
//
// A transform along the last axis takes two neighbouring real columns as the parts
// of a complex one. The spectrum of real data is its own conjugate mirror image,
// F(−k) = conj F(k), which tells the two columns apart afterwards, and of which
// half the planes need no transform. An image is a volume of planes one row high.

/// A plane in memory of its own, for one worker.
class TPlane {
public:
    TPlane(int nx, int ny, int sign)
        : mWidth(nx), mHeight(ny), mSign(sign), mRow(LineTransform(nx, sign)), mLines(mRow, 1),
          mBlock(ny == 1 ? 0 : 2 * qint64(nx) * ny),
          mElements(ny == 1 ? mLines.Source() : reinterpret_cast<TComplex *>(mBlock.Write()))
    {
    }
    TComplex *Elements() const { return mElements; }
    /// The result is where it says.
    const TComplex *Transform() const
    {
        if (mHeight == 1) {
            mRow.Run(mLines.Source(), mLines.Target());
            return mLines.Target();
        }
        TransformPlane(mElements, mWidth, mHeight, mSign);
        return mElements;
    }

private:
    int mWidth, mHeight, mSign;
    const TLineTransform &mRow;
    TScratch mLines;
    TPixelBlock mBlock;
    TComplex *mElements;
};

/// Calls body(row, row of the mirror image, both as offsets).
template<typename TBody>
void ForMirroredRows(int nx, int ny, TBody body)
{
    for (qint64 y = 0; y < ny; ++y)
        body(y * nx, (y == 0 ? 0 : ny - y) * nx);
}

void WriteMirrored(const TComplex *plane, TComplex *mirror, int nx, int ny)
{
    ForMirroredRows(nx, ny, [=](qint64 row, qint64 mirrorRow) {
        const TComplex *const from = plane + row;
        TComplex *const to = mirror + mirrorRow;
        to[0] = std::conj(from[0]);
        for (int x = 1; x < nx; ++x)
            to[nx - x] = std::conj(from[x]);
    });
}

/// The part of a spectrum that a real result comes from.
void AverageWithMirrored(const TComplex *plane, const TComplex *mirror, TComplex *average, int nx, int ny,
                         float scale)
{
    ForMirroredRows(nx, ny, [=, half = scale / 2](qint64 row, qint64 mirrorRow) {
        const TComplex *const a = plane + row, *const b = mirror + mirrorRow;
        TComplex *const to = average + row;
        to[0] = (a[0] + std::conj(b[0])) * half;
        for (int x = 1; x < nx; ++x)
            to[x] = (a[x] + std::conj(b[nx - x])) * half;
    });
}

/// Makes single columns of the transforms of pairs.
void SeparateColumns(const TComplex *pairs, const TComplex *mirror, TComplex *columns, qint64 count)
{
    for (qint64 i = 0; i < count / 2; ++i) {
        const TComplex a = pairs[i], b = mirror[i];
        columns[2 * i] = TComplex(a.real() + b.real(), a.imag() - b.imag()) * 0.5f;
        columns[2 * i + 1] = TComplex(a.imag() + b.imag(), b.real() - a.real()) * 0.5f;
    }
    if (count % 2 == 1)
        columns[count - 1] = (pairs[count / 2] + std::conj(mirror[count / 2])) * 0.5f;
}

/// The reverse, for a plane and its mirror image, which may be the same.
void JoinColumns(const TComplex *columns, TComplex *pairs, TComplex *mirror, qint64 count)
{
    for (qint64 i = 0; i < count / 2; ++i) {
        const TComplex a = columns[2 * i], b = columns[2 * i + 1];
        mirror[i] = {a.real() + b.imag(), b.real() - a.imag()};
        pairs[i] = {a.real() - b.imag(), a.imag() + b.real()};
    }
    if (count % 2 == 1) {
        mirror[count / 2] = std::conj(columns[count - 1]);
        pairs[count / 2] = columns[count - 1];
    }
}

/// Moves axes of length 1 out of the way. False when a single line is left, nx long.
bool HasSeveralLines(int &nx, int &ny, int &nz)
{
    if (nz == 1)
        nz = std::exchange(ny, 1);
    if (nx == 1 && ny == 1)
        nx = std::exchange(nz, 1);
    return nz > 1;
}

void RealToSpectrum(const float *source, float *spectrum, int nx, int ny, int nz)
{
    if (IsEmpty(nx, ny, nz))
        return;
    if (!HasSeveralLines(nx, ny, nz)) {
        TComplex *const line = reinterpret_cast<TComplex *>(spectrum);
        std::copy_n(source, nx, line);
        TransformRows(line, nx, 1, kForward);
        return;
    }
    const qint64 plane = qint64(nx) * ny;
    TransformColumns({source, plane, plane}, {spectrum, plane + plane % 2, 2 * plane}, nz, kForward);
    TComplex *const elements = reinterpret_cast<TComplex *>(spectrum);
    ForPlanes(nz / 2 + 1, 2 * plane, [=](qint64 begin, qint64 end) {
        const TPlane own(nx, ny, kForward);
        for (qint64 z = begin; z < end; ++z) {
            TComplex *const here = elements + z * plane, *const there = elements + (nz - z) % nz * plane;
            SeparateColumns(here, there, own.Elements(), plane);
            const TComplex *const transformed = own.Transform();
            std::copy_n(transformed, plane, here);
            if (there != here)
                WriteMirrored(transformed, there, nx, ny);
        }
    });
}

void SpectrumToReal(float *spectrum, float *target, int nx, int ny, int nz, float scale)
{
    if (IsEmpty(nx, ny, nz))
        return;
    if (!HasSeveralLines(nx, ny, nz)) {
        TComplex *const line = reinterpret_cast<TComplex *>(spectrum);
        TransformRows(line, nx, 1, kInverse, scale);
        std::transform(line, line + nx, target, [](TComplex value) { return value.real(); });
        return;
    }
    const qint64 plane = qint64(nx) * ny;
    TComplex *const elements = reinterpret_cast<TComplex *>(spectrum);
    ForPlanes(nz / 2 + 1, 2 * plane, [=](qint64 begin, qint64 end) {
        const TPlane own(nx, ny, kInverse);
        for (qint64 z = begin; z < end; ++z) {
            TComplex *const here = elements + z * plane, *const there = elements + (nz - z) % nz * plane;
            AverageWithMirrored(here, there, own.Elements(), nx, ny, scale);
            JoinColumns(own.Transform(), here, there, plane);
        }
    });
    TransformColumns({spectrum, plane + plane % 2, 2 * plane}, {target, plane, plane}, nz, kInverse);
}

} // namespace

void FFTForwardRaw(float *data, int width, int height)
{
    FFTForward3D(data, width, height, 1);
}

void FFTInverseRaw(float *data, int width, int height, float scale)
{
    FFTInverse3D(data, width, height, 1, scale);
}

void FFTForward3D(float *data, int nx, int ny, int nz)
{
    TransformVolume(data, nx, ny, nz, kForward);
}

void FFTInverse3D(float *data, int nx, int ny, int nz, float scale)
{
    TransformVolume(data, nx, ny, nz, kInverse, scale);
}

void FFTRealToSpectrum(const float *source, float *spectrum, int width, int height)
{
    RealToSpectrum(source, spectrum, width, height, 1);
}

void FFTRealToSpectrum3D(const float *source, float *spectrum, int nx, int ny, int nz)
{
    RealToSpectrum(source, spectrum, nx, ny, nz);
}

void FFTSpectrumToReal(float *spectrum, float *target, int width, int height, float scale)
{
    SpectrumToReal(spectrum, target, width, height, 1, scale);
}

void FFTSpectrumToReal3D(float *spectrum, float *target, int nx, int ny, int nz, float scale)
{
    SpectrumToReal(spectrum, target, nx, ny, nz, scale);
}
