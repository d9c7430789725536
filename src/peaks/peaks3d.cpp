/*
 * Averages the surroundings of a volume's peaks to a motif, and drops from its list the peaks that
 * resemble a motif too little. Both functions cut a square out of the peak's own section by way of
 * TWindow and pass over a peak whose square doesn't fit. The first leaves the peak list as it is,
 * the second replaces it.
 */
#include "core/numbers.h"
#include "core/pictureorder.h"
#include "displayobjects/peak.h"
#include "documents/image.h"
#include "documents/image3d.h"

#include <algorithm>
#include <cmath>

namespace {

/// The square of voxels around a peak, in the peak's own section.
struct TWindow {
    int left, top, z;

    TWindow(const TPeak3D &peak, int before)
        : left(RoundToInt(peak.x) - before), top(RoundToInt(peak.y) - before), z(RoundToInt(peak.z)) {}

    // Right and bottom are the first column and row that may not be covered. Both callers give nx
    // - 1 as right: with nx = 64 and a size of 5 the last left is 58, for columns 58 to 62.
    bool Fits(const TImage3D &volume, int size, int right, int bottom) const
    {
        return left >= 0 && left + size <= right && top >= 0 && top + size <= bottom && z >= 0 && z < volume.nz;
    }
};

} // namespace

TRef<TImage> TImage3D::GetPeakMotif(float size)
{
    if (!peakList)
        return nullptr;
    const float sampling = unitCode == kNanometre ? 10 * samplingX : samplingX;
    const double pixels = std::round(double(size) / sampling);
    const int largest = (std::min(nx, ny) - 1) / 2;
    // A size of 20 at 0.2 nm makes 10 pixels, a half of 5 and a width of 11. The minimum is taken
    // before the cast, as a sampling of 0 makes pixels infinite.
    const int half = pixels > 0 ? int(std::min<double>(pixels / 2, largest)) : 0;
    const int width = 2 * half + 1;

    auto motif = TRef<TImage>::Adopt(new TImage(width, width));
    motif->TakeScale(*this);
    float *const sum = motif->array.Write();
    int used = 0;
    for (const auto &peak : peakList->Items()) {
        const TWindow window(*peak, half);
        if (!window.Fits(*this, width, nx - 1, ny))
            continue;
        ++used;
        for (int y = 0; y < width; ++y)
            for (int x = 0; x < width; ++x)
                sum[qint64(y) * width + x] += *std::as_const(voxels).ShownPtr(window.left + x, window.top + y, window.z);
    }
    if (used > 0)
        std::for_each(sum, sum + motif->array.count, [used](float &value) { value /= used; });
    motif->ValuesChanged();
    return motif;
}

void ThresholdPeaksWithMotif(TImage3D &volume, const TImage &motif, float threshold)
{
    if (!volume.peakList)
        return;
    TArray weights = Picture(motif.array);
    weights.ToRealPart();
    weights.ResetStatistics();
    weights -= float(weights.Mean());
    const double norm = weights.Norm();
    const int width = std::min(weights.width, weights.height);
    const float *const weight = weights.Read();
    const TArray3D &voxels = volume.voxels;

    auto kept = std::make_unique<TListArray<TPeak3D>>();
    for (const auto &peak : volume.peakList->Items()) {
        const TWindow window(*peak, (width - 1) / 2);
        // Without a full window there is no score, and the peak is missing from the new list.
        if (!window.Fits(volume, width, volume.nx - 1, volume.ny))
            continue;
        double product = 0, squares = 0;
        for (int y = 0; y < width; ++y) {
            const float *weightRow = weight + qint64(y) * weights.width;
            for (int x = 0; x < width; ++x) {
                const double value = *voxels.ShownPtr(window.left + x, window.top + y, window.z);
                product += value * weightRow[x];
                squares += value * value;
            }
        }
        // The cosine between window and weights. A window of zeros gives 0/0, which meets no
        // threshold, so its peak is dropped.
        if (threshold <= float(product / (std::sqrt(squares) * norm)))
            kept->Append(new TPeak3D(*peak));
    }
    volume.SetPeakList(kept.release());
}
