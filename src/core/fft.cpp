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
    fftwf_execute_dft(plan, reinterpret_cast<fftwf_complex *>(source), reinterpret_cast<fftwf_complex *>(target));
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

/// Next length without prime factors above 5.
int NextSmoothLength(int least)
{
    for (int n = least;; ++n) {
        int rest = n;
        for (int factor : {2, 3, 5}) {
            while (rest % factor == 0)
                rest /= factor;
        }
        if (rest == 1)
            return n;
    }
}

/// Transform of one line of a length in one direction.
///
/// Lengths with large prime factors are written as a convolution with a chirp
/// (Bluestein), which smooth lengths compute several times faster.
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
    qint64 Room() const { return (std::max(mLength, mSmoothLength) + 7) / 8 * 8; }

    /// The lines are different and aligned; the source is lost.
    void Run(TComplex *source, TComplex *target) const
    {
        if (mSmoothLength == 0) {
            Execute(mPlan, source, target);
            return;
        }
        const TComplex *const chirp = mChirp.get(), *const kernel = mKernel.get();
        for (int i = 0; i < mLength; ++i)
            source[i] *= chirp[i];
        std::fill(source + mLength, source + mSmoothLength, TComplex());
        Execute(mPlan, source, target);
        for (int i = 0; i < mSmoothLength; ++i)
            target[i] *= kernel[i];
        Execute(mBackPlan, target, source);
        for (int i = 0; i < mLength; ++i)
            target[i] = source[i] * chirp[i];
    }

private:
    void MakeChirp(int sign)
    {
        mSmoothLength = NextSmoothLength(2 * mLength - 1);
        mPlan = MakePlan(mSmoothLength, kForward);
        mBackPlan = MakePlan(mSmoothLength, kInverse);
        mChirp = std::make_unique<TComplex[]>(mLength);
        mKernel = std::make_unique<TComplex[]>(mSmoothLength);

        TPixelBlock sourceBlock(2 * Room()), targetBlock(2 * Room());
        sourceBlock.Clear();
        TComplex *const source = reinterpret_cast<TComplex *>(sourceBlock.Write());
        TComplex *const target = reinterpret_cast<TComplex *>(targetBlock.Write());
        for (qint64 i = 0; i < mLength; ++i) {
            // The square is reduced first, as the angle of large ones loses its digits.
            const double angle = sign * Pi * double(i * i % (2 * qint64(mLength))) / mLength;
            mChirp[i] = TComplex(std::polar(1.0, angle));
            source[i] = source[i == 0 ? 0 : mSmoothLength - i] = TComplex(std::polar(1.0 / mSmoothLength, -angle));
        }
        Execute(mPlan, source, target);
        std::copy_n(target, mSmoothLength, mKernel.get());
    }

    int mLength;
    int mSmoothLength = 0; ///< of the chirp, or 0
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
};

void TransformColumns(const TColumns<const float> &source, const TColumns<float> &target, int height, int sign)
{
    const TLineTransform &transform = LineTransform(height, sign);
    const qint64 columns = (source.floats + 1) / 2, bundles = (columns + kBundle - 1) / kBundle;
    ParallelRanges(bundles, LinesPerThread(qint64(height) * kBundle), [&](qint64 begin, qint64 end) {
        const TScratch scratch(transform, kBundle);
        for (qint64 bundle = begin; bundle < end; ++bundle) {
            const qint64 offset = bundle * kBundle * 2;
            const int lines = int(std::min<qint64>(kBundle, columns - bundle * kBundle));
            const auto move = [&](const auto &side, auto movePair) {
                const int pairs = int(std::min<qint64>(2 * kBundle, side.floats - offset) / 2);
                for (int y = 0; y < height; ++y) {
                    auto *const row = side.start + y * side.stride + offset;
                    if (pairs == kBundle) {
                        for (int i = 0; i < kBundle; ++i)
                            movePair(row + 2 * i, i, y, 2);
                    } else {
                        for (int i = 0; i < lines; ++i)
                            movePair(row + 2 * i, i, y, i < pairs ? 2 : 1);
                    }
                }
            };
            move(source, [&](const float *from, int line, int y, int parts) {
                scratch.Source(line)[y] = {from[0], parts == 2 ? from[1] : 0};
            });
            for (int i = 0; i < lines; ++i)
                transform.Run(scratch.Source(i), scratch.Target(i));
            move(target, [&](float *to, int line, int y, int parts) {
                const TComplex value = scratch.Target(line)[y];
                to[0] = value.real();
                if (parts == 2)
                    to[1] = value.imag();
            });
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
        TransformColumns({floats, 2 * qint64(width), 2 * qint64(width)}, {floats, 2 * qint64(width), 2 * qint64(width)},
                         height, sign);
    }
}

/// Planes side by side when there are enough of them, each on all cores otherwise.
template<typename TBody>
void ForEachPlane(int planes, qint64 elementsPerPlane, TBody body)
{
    constexpr int kEnough = 8;
    if (planes < kEnough) {
        for (int z = 0; z < planes; ++z)
            body(z);
        return;
    }
    ParallelRanges(planes, LinesPerThread(elementsPerPlane), [&](qint64 begin, qint64 end) {
        for (qint64 z = begin; z < end; ++z)
            body(int(z));
    });
}

void TransformVolume(float *data, int nx, int ny, int nz, int sign, float scale = 1)
{
    const qint64 plane = qint64(nx) * ny;
    if (nz > 1)
        TransformColumns({data, 2 * plane, 2 * plane}, {data, 2 * plane, 2 * plane}, nz, sign);
    ForEachPlane(nz, plane, [=](int z) {
        TransformPlane(reinterpret_cast<TComplex *>(data) + z * plane, nx, ny, sign, scale);
    });
}

// --- real data
//
// A transform along the last axis takes two neighbouring real columns as the parts
// of a complex one. The spectrum of real data is its own conjugate mirror image,
// F(−k) = conj F(k), which tells the two columns apart afterwards, and of which
// half the planes need no transform. An image is a volume of planes one row high.

void WriteMirrored(const TComplex *plane, TComplex *mirror, int nx, int ny)
{
    for (int y = 0; y < ny; ++y) {
        const TComplex *const from = plane + qint64(y) * nx;
        TComplex *const to = mirror + qint64(y == 0 ? 0 : ny - y) * nx;
        to[0] = std::conj(from[0]);
        for (int x = 1; x < nx; ++x)
            to[nx - x] = std::conj(from[x]);
    }
}

/// The part of a plane that a real result comes from.
void AverageWithMirrored(TComplex *plane, const TComplex *mirror, int nx, int ny, float scale)
{
    const float half = scale / 2;
    for (int y = 0; y < ny; ++y) {
        TComplex *const to = plane + qint64(y) * nx;
        const TComplex *const from = mirror + qint64(y == 0 ? 0 : ny - y) * nx;
        to[0] = (to[0] + std::conj(from[0])) * half;
        for (int x = 1; x < nx; ++x)
            to[x] = (to[x] + std::conj(from[nx - x])) * half;
    }
}

/// Spreads the transforms of pairs of columns over single ones, in place.
void SeparateColumns(TComplex *plane, const TComplex *mirror, qint64 columns)
{
    const auto separate = [=](qint64 pair, TComplex &first, TComplex &second) {
        const TComplex a = plane[pair], b = std::conj(mirror[pair]);
        const TComplex sum = (a + b) * 0.5f, difference = (a - b) * 0.5f;
        first = sum;
        second = {difference.imag(), -difference.real()};
    };
    TComplex unused;
    if (columns % 2 == 1)
        separate(columns / 2, plane[columns - 1], unused);
    for (qint64 pair = columns / 2 - 1; pair >= 0; --pair)
        separate(pair, plane[2 * pair], plane[2 * pair + 1]);
}

/// The reverse, for a plane and its mirror image, which may be the same.
void JoinColumns(TComplex *plane, TComplex *mirror, qint64 columns)
{
    const auto join = [=](qint64 pair, TComplex a, TComplex b) {
        plane[pair] = {a.real() - b.imag(), a.imag() + b.real()};
        if (mirror != plane)
            mirror[pair] = {a.real() + b.imag(), b.real() - a.imag()};
    };
    for (qint64 pair = 0; pair < columns / 2; ++pair)
        join(pair, plane[2 * pair], plane[2 * pair + 1]);
    if (columns % 2 == 1)
        join(columns / 2, plane[columns - 1], 0);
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
    if (!HasSeveralLines(nx, ny, nz)) {
        TComplex *const line = reinterpret_cast<TComplex *>(spectrum);
        std::copy_n(source, nx, line);
        TransformRows(line, nx, 1, kForward);
        return;
    }
    const qint64 plane = qint64(nx) * ny;
    TransformColumns({source, plane, plane}, {spectrum, plane + plane % 2, 2 * plane}, nz, kForward);
    ForEachPlane(nz / 2 + 1, 2 * plane, [=](int z) {
        TComplex *const half = reinterpret_cast<TComplex *>(spectrum) + z * plane;
        TComplex *const otherHalf = reinterpret_cast<TComplex *>(spectrum) + (nz - z) % nz * plane;
        SeparateColumns(half, otherHalf, plane);
        TransformPlane(half, nx, ny, kForward);
        if (half != otherHalf)
            WriteMirrored(half, otherHalf, nx, ny);
    });
}

void SpectrumToReal(float *spectrum, float *target, int nx, int ny, int nz, float scale)
{
    if (!HasSeveralLines(nx, ny, nz)) {
        TComplex *const line = reinterpret_cast<TComplex *>(spectrum);
        TransformRows(line, nx, 1, kInverse, scale);
        std::transform(line, line + nx, target, [](TComplex value) { return value.real(); });
        return;
    }
    const qint64 plane = qint64(nx) * ny;
    ForEachPlane(nz / 2 + 1, 2 * plane, [=](int z) {
        TComplex *const half = reinterpret_cast<TComplex *>(spectrum) + z * plane;
        TComplex *const otherHalf = reinterpret_cast<TComplex *>(spectrum) + (nz - z) % nz * plane;
        if (half == otherHalf) {
            TPixelBlock copy(2 * plane);
            std::memcpy(copy.Write(), half, std::size_t(plane) * sizeof(TComplex));
            AverageWithMirrored(half, reinterpret_cast<const TComplex *>(copy.Read()), nx, ny, scale);
        } else {
            AverageWithMirrored(half, otherHalf, nx, ny, scale);
        }
        TransformPlane(half, nx, ny, kInverse);
        JoinColumns(half, otherHalf, plane);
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
