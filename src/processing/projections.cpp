#include "processing/projections.h"

#include "core/host.h"
#include "core/numbers.h"
#include "core/pixelloops.h"
#include "documents/image.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace {

/// Bins of one projection, counted from the centre. They reach as far as any
/// sample can fall, so that the loops need not wrap around.
struct TBins {
    int reach = 0;
    std::vector<double> sums;

    TBins() = default;
    explicit TBins(int reach) : reach(reach), sums(2 * reach + 1) {}
    double *Centre() { return sums.data() + reach; }

    void operator+=(const TBins &other)
    {
        if (sums.empty())
            *this = other;
        else
            std::transform(sums.begin(), sums.end(), other.sums.begin(), sums.begin(), std::plus<>());
    }
    /// Adds bin b to element b of `count` that lie `stride` apart.
    void AddTo(float *target, int count, qint64 stride) const
    {
        for (int i = 0; i < int(sums.size()); ++i) {
            int bin = (count / 2 + i - reach) % count;
            if (bin < 0)
                bin += count;
            target[bin * stride] = float(target[bin * stride] + sums[i]);
        }
    }
};

int ReachOf(const TArray &array)
{
    return int(std::hypot(array.width, array.height) / 2) + 4;
}

/// Positions of the samples of a pixel about its centre, and the share of each.
struct TSampling {
    std::vector<double> offsets;
    double share;

    explicit TSampling(bool subSample)
        : offsets(subSample ? std::vector<double>{-0.25, 0.25} : std::vector<double>{0}),
          share(subSample ? 0.25 : 1)
    {
    }
};

/// A row of pixels into the bins that the centres of its samples fall in.
void ProjectRow(const float *row, int width, int floats, double start, double step, double share, double *bins)
{
    constexpr int kRun = 256;
    int places[kRun];
    for (int first = 0; first < width; first += kRun) {
        const int count = std::min(kRun, width - first);
        for (int i = 0; i < count; ++i) {
            const double position = start + (first + i) * step;
            places[i] = int(position + std::copysign(0.5, position)); // as RoundToInt
        }
        for (int i = 0; i < count; ++i)
            bins[places[i]] += share * row[qint64(first + i) * floats];
    }
}

} // namespace

void RadonProjectionAtAngle(const TArray &source, TArray &projection, double degrees)
{
    const double cosine = std::cos(degrees / DegreesPerRadian), sine = std::sin(degrees / DegreesPerRadian);
    const int floats = source.isComplex ? 2 : 1;
    const auto project = [&](qint64 begin, qint64 end) {
        TBins bins(ReachOf(source));
        double *const centre = bins.Centre();
        for (int y = int(begin); y < end; ++y) {
            const float *const row = source.PixelPtr(0, y);
            for (int x = 0; x < source.width; ++x) {
                const double value = row[qint64(x) * floats];
                for (const double dy : {-0.25, 0.25}) {
                    for (const double dx : {-0.25, 0.25}) {
                        const double u = x - source.width / 2 + 0.5 + dx, v = y - source.height / 2 + 0.5 + dy;
                        const double position = v * cosine - u * sine + 0.5;
                        const int bin = RoundToInt(position), whole = int(position);
                        // On a border, two bins share the sample.
                        if (std::abs(position - whole) < 0.0001) {
                            centre[bin] += value * 0.125;
                            centre[whole < 1 ? bin + 1 : bin - 1] += value * 0.125;
                        } else {
                            centre[bin] += value * 0.25;
                        }
                    }
                }
            }
        }
        return bins;
    };
    const qint64 rowsPerPiece = kElementsPerPiece / 16 / std::max(source.width, 1) + 1;
    const TBins bins = GatherParts<TBins>(source.height, rowsPerPiece, project);
    if (projection.count)
        bins.AddTo(projection.Write(), projection.count, 1);
}

void RadonTransformArray(const TArray &source, TArray &output, bool subSample)
{
    if (!output.count)
        return;
    const TSampling sampling(subSample);
    const int floats = source.isComplex ? 2 : 1;
    float *const target = output.Write();
    ParallelRanges(output.width, 1, [&](qint64 begin, qint64 end) {
        for (qint64 k = begin; k < end; ++k) {
            const double angle = k * Pi / output.width, cosine = std::cos(angle), sine = std::sin(angle);
            TBins bins(ReachOf(source));
            for (int y = 0; y < source.height; ++y) {
                for (const double dy : sampling.offsets) {
                    for (const double dx : sampling.offsets) {
                        const double u = -source.width / 2 + 0.5 + dx, v = y - source.height / 2 + 0.5 + dy;
                        ProjectRow(source.PixelPtr(0, y), source.width, floats, v * cosine - u * sine + 0.5, -sine,
                                   sampling.share, bins.Centre());
                    }
                }
            }
            bins.AddTo(target + k, output.height, output.width);
        }
    });
}

TArray BackProjectArray(const TArray &sinogram, int width, int height, bool anglesAlongX)
{
    const int angles = anglesAlongX ? sinogram.width : sinogram.height;
    const int bins = anglesAlongX ? sinogram.height : sinogram.width;
    if (!sinogram.count || width < 1 || height < 1) {
        ShowMessage("There are no projections to make an image of");
        return {};
    }
    // Each projection as far as the image reaches, so that the loops need not wrap.
    const int reach = int(std::hypot(width, height) / 2) + 4, length = 2 * reach + 1;
    std::vector<float> lines(qint64(angles) * length);
    std::vector<double> cosines(angles), sines(angles);
    for (int k = 0; k < angles; ++k) {
        cosines[k] = std::cos(k * Pi / angles);
        sines[k] = std::sin(k * Pi / angles);
        for (int i = 0; i < length; ++i) {
            const int bin = ((bins / 2 + i - reach) % bins + bins) % bins;
            lines[qint64(k) * length + i] = sinogram.ValueAt(anglesAlongX ? k : bin, anglesAlongX ? bin : k);
        }
    }

    TArray image(width, height, TArray::kReal);
    float *const target = image.Write();
    ParallelRanges(height, 1, [&](qint64 begin, qint64 end) {
        for (qint64 y = begin; y < end; ++y) {
            float *const row = target + y * width;
            for (int k = 0; k < angles; ++k) {
                const float *const centre = lines.data() + qint64(k) * length + reach;
                const double start = (y - height / 2) * cosines[k], sine = sines[k];
                for (int x = 0; x < width; ++x)
                    row[x] += centre[int(start - (x - width / 2) * sine)];
            }
        }
    });
    return image;
}

void TImage::MakePowerSpectrum()
{
    array.FFT();
    if (!array.isComplex)
        return;
    array.UnshiftQuadrants();
    array.ToIntensity(false);
    realSpace = true;
    spectrumFlag = true;
    axisAngle = 180 - axisAngle;
    ArrayReplaced();
    ContentChanged();
    ToggleReciprocalUnits();
}
