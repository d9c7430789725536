/*
 * Computes a projected potential from a focal series with a linear filter. The images are prepared
 * and, if wanted, aligned in place; then each is transformed, weighted with its own phase contrast
 * over the summed squares of all contrasts, and added up in Fourier space. While adding, each
 * contribution can be compared with the one before and moved if it lies elsewhere. The sum is
 * transformed back, filtered on request, scaled and shifted so that its lowest value is zero.
 * Failed preparation or a cancelled job gives a null reference.
 */
#include "reconstruction/schiske.h"

#include "core/elementwise.h"
#include "core/pixelloops.h"
#include "core/report.h"
#include "documents/reconstructionsetup.h"
#include "exitwave/wave.h"
#include "processing/filters.h"
#include "processing/geometry.h"
#include "reconstruction/alignment.h"
#include "reconstruction/correlation.h"
#include "reconstruction/preparation.h"

#include <cmath>

namespace {

using TPixel = std::complex<float>;

/// How strongly each frequency of the phase shows at a focus.
TArray PhaseContrast(const TReconstructionSetup &setup, float focus, int width, int height)
{
    // A copy, in which the focus of this one image replaces the first focus of the series.
    TMicroscope microscope = setup.microscope.InAngstrom();
    microscope.startFocus = focus;
    const TArray transfer = TransferFunction(microscope, width, height, setup.sampling, setup.sampling);
    TArray contrast = TArray::Unfilled(width, height, TArray::kReal);
    ForEachElement(contrast.count, [to = contrast.Write(), from = transfer.Read()](qint64 i) {
        // Real and imaginary parts alternate, so 2 * i + 1 is the imaginary one. Its sign is
        // turned: -0.8 becomes a contrast of 0.8.
        to[i] = -from[2 * i + 1];
    });
    return contrast;
}

/// Looks whether the coarse structure of one contribution after the other lies where it should.
class TContributionCheck {
public:
    TContributionCheck(const TReconstructionSetup &setup, const TImage &image)
        : mSetup(setup), mMagnified(AlignmentSide(image))
    {
    }

    void Correct(TArray &spectrum, int index)
    {
        // The first contribution has nothing to be compared with and just becomes the reference.
        TRef<TImage> coarse = Coarse(spectrum);
        if (mBefore) {
            // The shift is measured in magnified pixels and must be converted for the spectrum:
            // with a width of 2048 and 512 magnified pixels, a shift of 3 means 12 pixels of the
            // image.
            const double pixelX = double(spectrum.width) / mMagnified, pixelY = double(spectrum.height) / mMagnified;
            const TShiftMeasure how = {mSetup.alignmentMethod, mSetup.phaseCorrelationCutoff};
            // If no shift is found it counts as zero, and the contribution stays where it is.
            const DPoint shift = FindShift(Compared(*mBefore), Compared(*coarse), how).value_or(DPoint());
            // Tried on a copy, so that a refused shift leaves the coarse image as it was.
            TImage moved(*coarse);
            moved.Shift(float(shift.x), float(shift.y));
            // In noise there are shifts that no image has made.
            if (std::max(std::abs(shift.x), std::abs(shift.y)) > 1 && Resemblance(*mBefore, moved) > 0.7) {
                WriteToLog(QString("Aligning Image # %1\n").arg(index + 1));
                MoveSpectrum(spectrum, {shift.x * pixelX, shift.y * pixelY});
                // The next contribution is compared with the corrected position.
                coarse = TRef<TImage>::Adopt(new TImage(moved));
            }
        }
        mBefore = coarse;
    }

private:
    /// Of the lowest frequencies, eight times as large as these need.
    TRef<TImage> Coarse(const TArray &spectrum) const
    {
        // With 512 magnified pixels the side is 64, and the frequencies from -32 to 31 are taken.
        // Negative ones wrap round to the end of the array.
        const int side = mMagnified / 8, half = side / 2;
        TArray lowest(side, side, TArray::kComplex);
        lowest.fourierOrder = 1;
        for (int y = -half; y < half; ++y)
            for (int x = -half; x < half; ++x)
                std::copy_n(spectrum.ElementPtrWrapped(x, y), 2, lowest.ElementPtrWrapped(x, y));
        lowest.IFFT(false, true);
        auto image = TRef<TImage>::Adopt(new TImage(std::move(lowest), 90));
        // Fewer pixels cover the same area: 2048 pixels of 0.5 Å become 64 of 16 Å. Set before the
        // enlargement.
        image->SetCalibration(double(mSetup.sampling) * spectrum.width / side,
                              double(mSetup.sampling) * spectrum.height / side, kAngstrom);
        Scale(*image, 800, 800);
        return image;
    }

    static double Resemblance(TImage &a, TImage &b)
    {
        // An image compared with itself gives 1. If one has no content the result is 0 instead of
        // a division by zero, and the shift is refused.
        const double own = a.DotProduct(a, true) * b.DotProduct(b, true);
        return own > 0 ? a.DotProduct(b, true) / std::sqrt(own) : 0;
    }

    const TReconstructionSetup &mSetup;
    const int mMagnified; ///< pixels along each side
    TRef<TImage> mBefore;
};

void LogStart(const TReconstructionSetup &setup, int count)
{
    WriteToLog("\n --- Initial set up ----\n");
    // The table of foci must have an entry for each image; that of the shifts may be shorter or
    // empty.
    for (size_t i = 0; i < size_t(count); ++i) {
        QString line = QString::asprintf("Image %d: Assigned Focus = %.0f", int(i + 1), double(setup.foundFocusTable[i]));
        if (i < setup.imageShiftTable.size())
            line += QString::asprintf(" , Initial Shift = (%.2f , %.2f)", setup.imageShiftTable[i].x,
                                      setup.imageShiftTable[i].y);
        WriteToLog(line + '\n');
    }
}

} // namespace

TRef<TImage> ReconstructPotential(const std::vector<TRef<TImage>> &images, TReconstructionSetup &setup)
{
    if (images.empty())
        return {};
    LogStart(setup, int(images.size()));
    if (!PrepareSeries(images, setup))
        return {};
    // Simulated images are not aligned, even if alignment is ticked.
    const bool aligns = setup.alignImages && !setup.imagesAreSimulated;
    if (aligns) {
        WriteToLog("\n --- Aligning Images ---\n");
        const std::vector<DPoint> shifts = AlignSeries(images, setup, setup.foundFocusTable, setup.alignmentMethod);
        // Moves the caller's images themselves.
        ParallelItems(int(images.size()), [&](int i) { MoveImage(*images[size_t(i)], shifts[size_t(i)]); });
    }
    if (JobIsCancelled())
        return {};

    WriteToLog("\n--- Computing CTFs ---\n");
    const int width = images[0]->width, height = images[0]->height;
    // Sized beforehand, so the parallel items each write to a place of their own.
    std::vector<TArray> contrasts(images.size());
    ParallelItems(int(images.size()), [&](int i) {
        contrasts[size_t(i)] = PhaseContrast(setup, setup.foundFocusTable[size_t(i)], width, height);
    });
    TArray powers(width, height, TArray::kReal);
    // The lower limit keeps the divisor above zero at frequencies where no image has contrast.
    powers = std::max(setup.wienerConstant, 1e-6f);
    for (const TArray &contrast : contrasts)
        ForEachElement(powers.count, [to = powers.Write(), b = contrast.Read()](qint64 i) { to[i] += b[i] * b[i]; });

    WriteToLog("\n--- Summing up each Image contribution to the potential --- \n\n");
    TArray sum(width, height, TArray::kComplex);
    sum.fourierOrder = 1;
    TContributionCheck check(setup, *images[0]);
    // One after the other, since the check compares each contribution with its predecessor.
    for (size_t i = 0; i < images.size(); ++i) {
        if (JobIsCancelled())
            return {};
        // The transform works on this array, and the image stays in real space.
        TArray part = images[i]->array;
        part.FFT();
        // With contrasts 0.6 and 0.8 and a constant of 0.01 the divisor is 1.01. A phase p that
        // appears as 0.6 p and 0.8 p then comes back as 1 / 1.01, about 0.99 p.
        ForEachElement(part.count, [to = Elements(part),
                                    b = std::as_const(contrasts[i]).Read(),
                                    all = std::as_const(powers).Read()](qint64 k) { to[k] *= b[k] / all[k]; });
        if (aligns)
            check.Correct(part, int(i));
        sum += part;
    }
    sum.IFFT(false, true);
    auto potential = TRef<TImage>::Adopt(new TImage(std::move(sum), 90));
    potential->SetCalibration(double(setup.sampling), double(setup.sampling), kAngstrom);
    // Done before the minimum is subtracted, so the filtered potential starts at zero too.
    if (setup.postProcessing && setup.postLowFrequencyFilter)
        AnnularHighPassFilter(*potential, setup.postLowFrequencyFilterValue, 0, false);
    *potential /= 38 * setup.microscope.InAngstrom().interactionConstant;
    *potential -= potential->array.Min();
    potential->SetName("Reconstructed Potential");
    return potential;
}
