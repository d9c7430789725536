#include "processing/projections.h"

#include "core/numbers.h"
#include "core/pixelloops.h"
#include "core/report.h"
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

/// Adds a share of each pixel of a row to the bin that a point of it falls in. The
/// position of the first one's point is given, and the step from one to the next.
void ProjectRow(const TArray &source, int y, double position, double step, double share, double *bins)
{
    constexpr int kRun = 256;
    int places[kRun];
    const int floats = source.isComplex ? 2 : 1;
    for (int first = 0; first < source.width; first += kRun) {
        const int count = std::min(kRun, source.width - first);
        for (int i = 0; i < count; ++i) {
            const double place = position + (first + i) * step;
            places[i] = int(place + std::copysign(0.5, place)); // as RoundToInt
        }
        const float *const pixels = source.PixelPtr(first, y);
        for (int i = 0; i < count; ++i)
            bins[places[i]] += share * pixels[i * floats];
    }
}

/// A quarter of the value goes to the bin of each quarter of the pixel. Two bins
/// share it when its distance from the centre lies just between theirs.
void ProjectPixel(double u, double v, double cosine, double sine, double value, double *bins)
{
    for (const double dy : {-0.25, 0.25}) {
        for (const double dx : {-0.25, 0.25}) {
            const double position = (v + dy) * cosine - (u + dx) * sine + 0.5;
            const int bin = RoundToInt(position), whole = int(position);
            if (std::abs(position - whole) >= 0.0001) {
                bins[bin] += value * 0.25;
                continue;
            }
            bins[bin] += value * 0.125;
            bins[whole < 1 ? bin + 1 : bin - 1] += value * 0.125;
        }
    }
}

} // namespace

void RadonProjectionAtAngle(const TArray &source, TArray &projection, double degrees)
{
    if (!projection.count)
        return;
    const double cosine = std::cos(degrees / DegreesPerRadian), sine = std::sin(degrees / DegreesPerRadian);
    const double left = 0.5 - source.width / 2, top = 0.5 - source.height / 2;
    const auto project = [&](qint64 begin, qint64 end) {
        TBins bins(ReachOf(source));
        for (int y = int(begin); y < end; ++y) {
            for (int x = 0; x < source.width; ++x)
                ProjectPixel(left + x, top + y, cosine, sine, source.ValueAt(x, y), bins.Centre());
        }
        return bins;
    };
    const qint64 rowsPerPiece = kElementsPerPiece / 16 / std::max(source.width, 1) + 1;
    GatherParts<TBins>(source.height, rowsPerPiece, project).AddTo(projection.Write(), projection.count, 1);
}

void RadonTransformArray(const TArray &source, TArray &output, bool subSample)
{
    if (!output.count)
        return;
    const std::vector<double> offsets = subSample ? std::vector{-0.25, 0.25} : std::vector{0.0};
    const double share = subSample ? 0.25 : 1;
    const double left = 0.5 - source.width / 2, top = 0.5 - source.height / 2;
    float *const target = output.Write();
    ParallelRanges(output.width, 1, [&](qint64 begin, qint64 end) {
        for (qint64 k = begin; k < end; ++k) {
            const double angle = k * Pi / output.width, cosine = std::cos(angle), sine = std::sin(angle);
            TBins bins(ReachOf(source));
            for (int y = 0; y < source.height; ++y) {
                for (const double dy : offsets) {
                    for (const double dx : offsets) {
                        const double position = (top + y + dy) * cosine - (left + dx) * sine + 0.5;
                        ProjectRow(source, y, position, -sine, share, bins.Centre());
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
