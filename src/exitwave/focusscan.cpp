/*
 * Propagates a wave to a row of focus values and measures the contrast of its modulus at each; the
 * plot then rebuilds the focus axis from the first value, as the results hold deviations alone.
 */
#include "exitwave/focusscan.h"

#include "core/report.h"
#include "documents/image.h"
#include "documents/imagefunctions.h"
#include "exitwave/wave.h"
#include "graphs/graphwindow.h"

std::vector<double> ScanFocus(const TImage &wave, float from, int count, float kV)
{
    const std::optional<DPoint> sampling = SamplingInAngstrom(wave);
    if (!sampling) {
        ShowMessage("Please Calibrate the Image first");
        return {};
    }
    // A negative count gives an empty list; cast directly, it would become a huge size.
    std::vector<float> changes(std::size_t(std::max(count, 0)));
    for (std::size_t i = 0; i < changes.size(); ++i)
        changes[i] = float(double(from) + double(i));
    // Two thirds of each side, without the borders, into which the opposite ones spread.
    const int halfWidth = wave.width / 3, halfHeight = wave.height / 3;
    const double width = wave.width, height = wave.height;
    // Vertical bounds come first, as fractions of the sides: a width of 512 gives 86/512 to
    // 426/512.
    const DRect middle((wave.height / 2 - halfHeight) / height, (wave.width / 2 - halfWidth) / width,
                       (wave.height / 2 + halfHeight) / height, (wave.width / 2 + halfWidth) / width);
    std::vector<double> deviations(changes.size());
    // Each plane fills the element of its own index, so the order of planes doesn't matter.
    const auto measure = [&](int plane, TImage &shifted) {
        shifted.array.ToModulus(false);
        deviations[std::size_t(plane)] = shifted.array.Sigma(middle);
    };
    if (!PropagateThroughFocus(wave, changes, kV, float(sampling->x), float(sampling->y), measure))
        return {};
    return deviations;
}

// `from` must be that of the scan: with −100, the third value is drawn at −98.
void ShowFocusScan(float from, const std::vector<double> &deviations)
{
    const int count = int(deviations.size());
    TArray foci(count, TArray::kReal), values(count, TArray::kReal);
    for (int i = 0; i < count; ++i) {
        *foci.PixelPtr(i, 0) = float(double(from) + i);
        *values.PixelPtr(i, 0) = float(deviations[std::size_t(i)]);
    }
    new TGraphWindow("Standard Deviation of Modulus", &foci, values, "Angstrom");
}
