#include "processing/correlation.h"

#include "core/parallel.h"
#include "core/report.h"
#include "documents/image.h"

#include <algorithm>
#include <vector>

namespace {

constexpr int kAngles = 1024; ///< over half a turn

TRef<TImage> PolarSpectrum(const TImage &source)
{
    TImage image(source);
    image.Mask(0, 0, 0);
    image.FFT();
    image.Modulus();
    return image.ToPolar(kAngles, true);
}

} // namespace

double FindRotationBetweenImages(const TImage &first, const TImage &second)
{
    if (first.width != second.width || first.height != second.height) {
        ShowMessage("Images need to have the same dimensions");
        return 0;
    }
    const TRef<TImage> a = PolarSpectrum(first), b = PolarSpectrum(second);
    const int radii = a->width;
    std::vector<double> agreement(kAngles);
    ParallelRanges(kAngles, 16, [&](qint64 begin, qint64 end) {
        for (int shift = int(begin); shift < end; ++shift) {
            double sum = 0;
            for (int row = 0; row < kAngles; ++row) {
                const float *const p = a->array.Read() + qint64(row) * radii;
                const float *const q = b->array.Read() + qint64((row + shift) % kAngles) * radii;
                float product = 0;
                for (int k = radii / 8; k < radii / 4; ++k)
                    product += p[k] * q[k];
                sum += product;
            }
            agreement[shift] = sum;
        }
    });
    const auto best = std::max_element(agreement.begin(), agreement.end());
    if (!(*best > 0))
        return 0;
    const double angle = double(best - agreement.begin()) * 180 / kAngles;
    return angle > 90 ? 180 - angle : angle;
}
