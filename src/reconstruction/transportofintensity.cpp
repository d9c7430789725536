/*
 * Calculates a phase image from three images at different focus by solving two Poisson equations
 * with Fourier transforms. ReconstructPhase finds the foci, prepares and aligns the images in
 * place, and takes the difference of the outer two as the change along the beam. The helpers
 * weight transforms by frequency, for derivatives and their inverse, and keep to the area that the
 * moved images share. The middle image serves as the intensity in focus.
 */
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
    // Each piece starts at its own first row and writes no other rows, so the threads need no
    // lock.
    ParallelRanges(height, RowsPerPiece(width), [&](qint64 begin, qint64 end) {
        for (qint64 i = begin * width; begin < end; ++begin) {
            // Dividing by the length of the side gives 1/Å: 512 pixels of 2 Å make steps of 1/1024
            // 1/Å.
            const double y = FrequencyAt(int(begin), height) / (height * sampling);
            for (int x = 0; x < width; ++x, ++i)
                elements[i] *= TPixel(factor(DPoint(FrequencyAt(x, width) / (width * sampling), y)));
        }
    });
}

/// What has these second derivatives, and the mean 0.
std::complex<double> InverseLaplacian(const DPoint &k)
{
    // Two derivatives multiply a wave by −(2π)²k², so their inverse divides by it. At k = 0 that
    // would be a division by 0; the 0 given instead is what removes the mean.
    const double squared = Dot(k, k);
    return squared > 0 ? -1 / (TwoPi * TwoPi * squared) : 0;
}

/// How far from the second image, which counts as in focus.
std::vector<float> FociOf(const TReconstructionSetup &setup, size_t count)
{
    std::vector<float> foci;
    // A focus step of 50 gives −50, 0, 50, 100 and so on; a table of 100, 150, 210 gives −50, 0,
    // 60. The index becomes a float before 1 is taken off, as an unsigned 0 would wrap around.
    for (size_t i = 0; i < count; ++i)
        foci.push_back(setup.useCustomFocii ? setup.foundFocusTable[i] - setup.foundFocusTable[1]
                                            : (float(i) - 1) * setup.microscope.focusStep);
    return foci;
}

/// What all images show, after each was moved: into the rest, their opposite edges have come.
IRect SharedPart(const TImage &image, const std::vector<DPoint> &shifts)
{
    // Starts with the whole image, which is the result without shifts, and can only shrink. With a
    // width of 100, a shift of 5 leaves columns 0 to 94 and one of −5 leaves 5 to 99. After a
    // large drift the right may lie left of the left, so the caller has to check the size.
    IRect part{0, 0, image.width, image.height};
    for (const DPoint &shift : shifts) {
        part.left = std::max(part.left, RoundToInt(-shift.x));
        part.top = std::max(part.top, RoundToInt(-shift.y));
        part.right = std::min(part.right, image.width + RoundToInt(-shift.x));
        part.bottom = std::min(part.bottom, image.height + RoundToInt(-shift.y));
    }
    return part;
}

// Sets what lies outside the part to 0. The part must lie within the array and not be empty, or
// the fills would run out of their row.
void ClearAround(TArray &array, const IRect &part)
{
    float *row = array.Write();
    for (int y = 0; y < array.height; ++y, row += array.width) {
        const bool isInside = y >= part.top && y < part.bottom;
        std::fill_n(row, isInside ? part.left : array.width, 0.f);
        if (isInside)
            std::fill(row + part.right, row + array.width, 0.f);
    }
}

// A derivative is a factor of 2πi times the frequency along its axis.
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
    const std::vector<float> foci = FociOf(setup, images.size());
    // Half the way between the outer foci, which needn't lie evenly around the second: −50 and 60
    // give 55. It is a divisor below, so the first and third image must differ in focus.
    const double step = (double(foci[2]) - double(foci[0])) / 2;
    if (step == 0) {
        ShowMessage("The focus step must not be 0");
        return {};
    }
    WriteToLog(QString("The phase comes from the first three of %1 images, with focus steps of %2 and %3 Å\n")
                   .arg(images.size())
                   .arg(-double(foci[0]))
                   .arg(double(foci[2])));
    if (!PrepareSeries(images, setup))
        return {};
    IRect shared = SharedPart(*images[0], {});
    if (setup.alignImages && !setup.imagesAreSimulated) {
        PrintToLog("Aligning Images");
        const std::vector<DPoint> shifts = AlignSeries(images, setup, foci, setup.alignmentMethod);
        // All images are aligned, but only the first three enter the phase, so a later one that
        // has drifted far doesn't make the shared part smaller.
        shared = SharedPart(*images[0], {shifts.begin(), shifts.begin() + 3});
        if (shared.Width() <= 0 || shared.Height() <= 0) {
            ShowMessage("The images have drifted so far that they show no part of the specimen together");
            return {};
        }
        ParallelItems(int(images.size()), [&](int i) { MoveImage(*images[size_t(i)], shifts[size_t(i)]); });
    }
    if (JobIsCancelled())
        return {};

    PrintToLog("Calculating Phase Image...");
    const double sampling = setup.sampling;
    // The flow of intensity is the gradient of a potential, ∇²ψ = −(2π/λ)·∂I/∂z …
    TArray flow = images[2]->array;
    flow -= images[0]->array;
    // A mean has no flow, but an edge would get one from it.
    flow -= float(TArray(flow, shared).Mean());
    // Comes after the mean was taken off: the cleared border then continues the inside at its mean
    // value, without a step.
    ClearAround(flow, shared);
    // 2 · step is the whole focus distance between the two images subtracted. At 300 kV, with a
    // wavelength of 0.0197 Å, and a step of 50 Å the factor is about −3.19.
    flow *= float(-TwoPi / setup.microscope.InAngstrom().wavelength / (2 * step));
    flow.FFT();
    WeightFrequencies(flow, sampling, InverseLaplacian);
    // … and I times that of the phase: ∇²φ = ∇·(∇ψ / I).
    TArray phase(flow.width, flow.height, TArray::kComplex);
    // Set by hand, as this array never goes through FFT() itself but collects the transforms of
    // both directions.
    phase.fourierOrder = 1;
    // For each axis: the slope of the potential is formed as a transform, taken back to pixels to
    // be divided by the intensity there, and transformed again for the second derivative. The sum
    // over both axes is the divergence.
    for (const auto derive : {AlongX, AlongY}) {
        TArray slope = flow;
        WeightFrequencies(slope, sampling, derive);
        slope.IFFT(false, true);
        // The lower limit keeps the quotient finite where the intensity in focus is 0 or below.
        ForEachElement(slope.count, [to = slope.Write(), intensity = std::as_const(images[1]->array).Read()](
                                        qint64 i) { to[i] /= std::max(intensity[i], 0.001f); });
        slope.FFT();
        WeightFrequencies(slope, sampling, derive);
        phase += slope;
    }
    // Turns ∇²φ into the phase itself; its 0 at frequency 0 gives the phase the mean 0.
    WeightFrequencies(phase, sampling, InverseLaplacian);
    phase.IFFT(false, true);
    auto result = TRef<TImage>::Adopt(new TImage(std::move(phase), 90));
    result->SetCalibration(sampling, sampling, kAngstrom);
    result->SetName("Phase Image");
    return result;
}
