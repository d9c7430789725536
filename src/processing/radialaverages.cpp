/*
 * Turns pictures into functions of the radius and back. RadialAverage averages the pixels of each
 * ring, NoiseSpectrum squares the noise amplitudes of a transform, and both hold the outcome as
 * TRadii. RowOfProfiles shows such a profile as a single row, while SpreadRings writes it over the
 * plane. Both functions work on a copy of the image, and a profile has to be complete before
 * SpreadRings overwrites the pixels it was taken from. Radii are counted in columns throughout,
 * and AxesInColumns makes up for pixels that aren't square.
 */
#include "processing/radialaverages.h"

#include "core/axes.h"
#include "core/pixelloops.h"
#include "documents/image.h"
#include "processing/filters.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <vector>

namespace {

/// Values at the radii 0, 1 …
using TRadii = std::vector<float>;

/// Ratios of samplings are rounded.
constexpr double kRounding = 1e-4;

/// Pixels need not be square, nor are those of transforms of oblong images.
TAxes AxesInColumns(const TImage &image)
{
    // With samplings of 1 and 2 a step down is as long as two columns. A ratio that is 0, infinite
    // or no number can't be used, and the pixels then count as square.
    const double ratio = std::abs(double(image.samplingY) / double(image.samplingX));
    return {1, std::isfinite(ratio) && ratio > 0 ? ratio : 1, image.axisAngle};
}

int RingsOf(const TImage &image, const TAxes &axes)
{
    // An image of 100 × 50 pixels, each twice as high as wide, has 50 rings. kRounding keeps a
    // ratio slightly below its true value from costing one: 49.99999 still gives 50. There is at
    // least one ring, as SpreadRings needs a last value.
    return std::max(int(std::min<double>(image.width, image.height * axes.y) / 2 + kRounding), 1);
}

/// In columns.
double RadiusAt(const TImage &image, int x, int y, const TAxes &axes)
{
    return Length(axes.Way(DPoint(x - image.width / 2, y - image.height / 2)));
}

/// Of one part of the pixels, 0 or 1. `zeros` gets the share of them that doesn't count.
TRadii AverageRings(const TImage &image, int part, double &zeros)
{
    struct TSums {
        std::vector<double> sums;
        std::vector<qint64> counts;
        qint64 zeros = 0;

        void operator+=(const TSums &other)
        {
            zeros += other.zeros;
            // A total without elements takes the size of the part. Each part must therefore have
            // all rings, also those it found no pixels for.
            sums.resize(other.sums.size());
            counts.resize(other.counts.size());
            std::transform(sums.begin(), sums.end(), other.sums.begin(), sums.begin(), std::plus<>());
            std::transform(counts.begin(), counts.end(), other.counts.begin(), counts.begin(), std::plus<>());
        }
    };
    const TAxes axes = AxesInColumns(image);
    const int rings = RingsOf(image, axes), floats = image.isComplex ? 2 : 1;
    const TSums all = GatherParts<TSums>(image.height, RowsPerPiece(image.width), [&](qint64 begin, qint64 end) {
        TSums rows{std::vector<double>(rings), std::vector<qint64>(rings)};
        for (int y = int(begin); y < end; ++y) {
            const float *const row = image.array.PixelPtr(0, y) + part;
            for (int x = 0; x < image.width; ++x) {
                // Ring 3 takes the radii from 2.5 to below 3.5, ring 0 those below 0.5.
                const int ring = int(RadiusAt(image, x, y, axes) + 0.5);
                const float value = row[x * floats];
                // Pixels beyond the rings are left out before zeros are counted, so that the share
                // of zeros refers to the rings alone.
                if (ring >= rings)
                    continue;
                if (value == 0) {
                    ++rows.zeros;
                    continue;
                }
                rows.sums[ring] += value;
                ++rows.counts[ring];
            }
        }
        return rows;
    });
    // The sum starts with the zeros and so covers all pixels within the rings. It is at least 1,
    // as the middle pixel belongs to ring 0 whatever its value.
    zeros = double(all.zeros) / double(std::accumulate(all.counts.begin(), all.counts.end(), all.zeros));
    TRadii averages(rings);
    for (int i = 0; i < rings; ++i)
        averages[i] = all.counts[i] > 0 ? float(all.sums[i] / double(all.counts[i])) : 0;
    return averages;
}

/// Writes what a profile has at the radius of each pixel.
void SpreadRings(TImage &image, const TRadii &profile, int part, TRadialLayout layout, bool extendLast)
{
    const TAxes axes = AxesInColumns(image);
    const int last = int(profile.size()) - 1, floats = image.isComplex ? 2 : 1;
    // When split, the columns left of the middle keep what they held.
    const int firstColumn = layout == kSplitPlane ? image.width / 2 : 0;
    const float beyond = extendLast ? profile.back() : 0;
    float *const pixels = image.array.Write() + part;
    ParallelRanges(image.height, RowsPerPiece(image.width), [&](qint64 begin, qint64 end) {
        for (int y = int(begin); y < end; ++y) {
            float *const row = pixels + qint64(y) * image.width * floats;
            for (int x = firstColumn; x < image.width; ++x) {
                const double radius = RadiusAt(image, x, y, axes);
                // Values are interpolated between rings: radius 2.25 gets 0.75 of ring 2 and 0.25
                // of ring 3. At the last ring both indices are the same, which keeps the access
                // within the profile.
                const int ring = std::min(int(radius), last), next = std::min(ring + 1, last);
                const auto fraction = float(radius - ring);
                row[x * floats] =
                    radius > last + kRounding ? beyond
                                  : (1 - fraction) * profile[ring] + fraction * profile[next];
            }
        }
    });
    image.ValuesChanged();
}

/// As wide as half the image, in the unit of its columns.
TRef<TImage> RowOfProfiles(const TImage &image, const std::vector<TRadii> &profiles)
{
    const int parts = int(profiles.size());
    auto row = TRef<TImage>::Adopt(
        new TImage(std::max(image.width / 2, 1), 1, nullptr, 90, parts == 2 ? kComplex64 : kFloat32));
    float *const values = row->array.Write();
    for (int part = 0; part < parts; ++part) {
        // The parts of a complex row alternate. A profile may be shorter than the row, when the
        // image is less high than wide.
        for (int i = 0; i < int(profiles[part].size()); ++i)
            values[i * parts + part] = profiles[part][i];
    }
    // Radii are counted in columns, so the row gets the sampling of the columns in both
    // directions.
    row->SetCalibration(image.samplingX, image.samplingX, image);
    return row;
}

} // namespace

TRef<TImage> RadialAverage(const TImage &image, TRadialLayout layout, bool extendLast, QString *notice)
{
    if (layout < kProfile || layout > kPlane)
        return {};
    auto picture = TRef<TImage>::Adopt(new TImage(image));
    picture->SetRealSpace(true);
    std::vector<TRadii> profiles;
    double leastZeros = 1; // the imaginary part of real values is 0 everywhere
    for (int part = 0; part < (image.isComplex ? 2 : 1); ++part) {
        double zeros = 0;
        profiles.push_back(AverageRings(*picture, part, zeros));
        // With 2 % zeros among the real parts and 100 % among the imaginary ones, 2 % are
        // reported.
        leastZeros = std::min(leastZeros, zeros);
    }
    if (notice && leastZeros > 0)
        *notice = QString("%1 % of the pixels are 0 and don't count").arg(100 * leastZeros, 0, 'g', 3);
    if (layout == kProfile)
        return RowOfProfiles(*picture, profiles);
    for (int part = 0; part < int(profiles.size()); ++part)
        SpreadRings(*picture, profiles[part], part, layout, extendLast);
    return picture;
}

TRef<TImage> NoiseSpectrum(const TImage &image, TRadialLayout layout)
{
    if (layout < kProfile || layout > kPlane)
        return {};
    auto spectrum = TRef<TImage>::Adopt(new TImage(image));
    if (spectrum->InRealSpace())
        spectrum->FFT();
    // The axes are taken after FFT(), because the samplings of a transform can have another ratio
    // than those of its image.
    TRadii noise = NoiseAmplitudes(spectrum->array, AxesInColumns(*spectrum));
    for (float &value : noise)
        value *= value;
    if (layout == kProfile)
        return RowOfProfiles(*spectrum, {noise});
    // The profile is finished by now, so the transform it came from may be replaced. Intensities
    // are real, which is why part 0 is the only one to spread.
    spectrum->Intensity();
    spectrum->SetRealSpace(true);
    spectrum->logScale = true;
    SpreadRings(*spectrum, noise, 0, layout, false);
    return spectrum;
}
