#include "reconstruction/transportofintensity.h"

#include "core/elementwise.h"
#include "core/frequency.h"
#include "core/numbers.h"
#include "core/pixelloops.h"
#include "core/report.h"
#include "documents/reconstructionsetup.h"
#include "reconstruction/correlation.h"
#include "reconstruction/preparation.h"

#include <cmath>

namespace {

using TPixel = std::complex<float>;

/// Multiplies a transform by a function of the frequency, in 1/Å.
template<typename TFactor>
void WeightFrequencies(TArray &spectrum, double sampling, const TFactor &factor)
{
    const int width = spectrum.width, height = spectrum.height;
    auto *const elements = Elements(spectrum);
    ParallelRanges(height, RowsPerPiece(width), [&](qint64 begin, qint64 end) {
        for (qint64 i = begin * width; begin < end; ++begin) {
            const double y = FrequencyAt(int(begin), height) / (height * sampling);
            for (int x = 0; x < width; ++x, ++i)
                elements[i] *= TPixel(factor(DPoint(FrequencyAt(x, width) / (width * sampling), y)));
        }
    });
}

/// What has these second derivatives, and the mean 0.
std::complex<double> InverseLaplacian(const DPoint &k)
{
    const double squared = Dot(k, k);
    return squared > 0 ? -1 / (TwoPi * TwoPi * squared) : 0;
}

std::complex<double> AlongX(const DPoint &k) { return {0, TwoPi * k.x}; }
std::complex<double> AlongY(const DPoint &k) { return {0, TwoPi * k.y}; }

} // namespace

TRef<TImage> ReconstructPhase(const std::vector<TRef<TImage>> &images, TReconstructionSetup &setup)
{
    if (images.empty())
        return {};
    if (images.size() < 3) {
        ShowMessage("The transport of intensity needs three images");
        return {};
    }
    if (setup.microscope.focusStep == 0) {
        ShowMessage("The focus step must not be 0");
        return {};
    }
    if (!PrepareSeries(images, setup))
        return {};
    if (setup.alignImages && !setup.imagesAreSimulated) {
        PrintToLog("Aligning Images");
        // The second one is in focus, whatever the set-up holds.
        std::vector<float> foci;
        for (size_t i = 0; i < images.size(); ++i)
            foci.push_back((float(i) - 1) * setup.microscope.focusStep);
        const std::vector<DPoint> shifts = AlignSeries(images, setup, foci, setup.alignmentMethod);
        ParallelItems(int(images.size()), [&](int i) { MoveImage(*images[size_t(i)], shifts[size_t(i)]); });
    }
    if (JobIsCancelled())
        return {};

    PrintToLog("Calculating Phase Image...");
    const double sampling = setup.sampling;
    // The flow of intensity is the gradient of a potential, ∇²ψ = −(2π/λ)·∂I/∂z …
    TArray flow = images[2]->array;
    flow -= images[0]->array;
    flow *= float(-TwoPi / setup.microscope.InAngstrom().wavelength / (2 * double(setup.microscope.focusStep)));
    flow.FFT();
    WeightFrequencies(flow, sampling, InverseLaplacian);
    // … and I times that of the phase: ∇²φ = ∇·(∇ψ / I).
    TArray phase(flow.width, flow.height, TArray::kComplex);
    phase.fourierOrder = 1;
    for (const auto derive : {AlongX, AlongY}) {
        TArray slope = flow;
        WeightFrequencies(slope, sampling, derive);
        slope.IFFT(false, true);
        ForEachElement(slope.count, [to = slope.Write(), intensity = std::as_const(images[1]->array).Read()](
                                        qint64 i) { to[i] /= std::max(intensity[i], 0.001f); });
        slope.FFT();
        WeightFrequencies(slope, sampling, derive);
        phase += slope;
    }
    WeightFrequencies(phase, sampling, InverseLaplacian);
    phase.IFFT(false, true);
    auto result = TRef<TImage>::Adopt(new TImage(std::move(phase), 90));
    result->SetCalibration(sampling, sampling, kAngstrom);
    result->SetName("Phase Image");
    return result;
}
