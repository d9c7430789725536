#include "reconstruction/preparation.h"

#include "core/elementwise.h"
#include "core/numbers.h"
#include "core/report.h"
#include "documents/image.h"
#include "documents/reconstructionsetup.h"
#include "exitwave/wave.h"
#include "reconstruction/correlation.h"

namespace {

using TPixel = std::complex<float>;

/// What images that lie upon each other tell of a specimen. At each frequency an image is
/// a · A + b · P: A is the contrast of absorption, P that of phase, and a and b, cosine and sine
/// of the lens at its focus, are how much of them it shows.
class TPlacedImages {
public:
    TPlacedImages(int width, int height)
        : mA2(width, height, TArray::kReal), mB2(mA2), mAB(mA2), mAI(width, height, TArray::kComplex), mBI(mAI)
    {
        // What one image shows is put down to phase: little absorbs.
        mA2 = 0.3f;
        mB2 = 0.0003f;
    }

    /// Adds the transform of an image, or takes it out with the sign −1.
    void Put(const TArray &spectrum, const TArray &transfer, float sign = 1)
    {
        ForEachElement(spectrum.count, [=, lens = Elements(transfer), image = Elements(spectrum), a2 = mA2.Write(),
                                        b2 = mB2.Write(), ab = mAB.Write(), ai = Elements(mAI),
                                        bi = Elements(mBI)](qint64 i) {
            const float a = lens[i].real(), b = lens[i].imag();
            a2[i] += sign * a * a;
            b2[i] += sign * b * b;
            ab[i] += sign * a * b;
            ai[i] += sign * a * image[i];
            bi[i] += sign * b * image[i];
        });
    }

    /// What another image should show.
    TImage Expected(const TArray &transfer) const
    {
        TArray picture = TArray::Unfilled(mA2.width, mA2.height, TArray::kComplex);
        ForEachElement(picture.count, [to = Elements(picture), lens = Elements(transfer), a2 = mA2.Read(),
                                       b2 = mB2.Read(), ab = mAB.Read(), ai = Elements(mAI),
                                       bi = Elements(mBI)](qint64 i) {
            const TPixel absorption = b2[i] * ai[i] - ab[i] * bi[i], phase = a2[i] * bi[i] - ab[i] * ai[i];
            to[i] = (lens[i].real() * absorption + lens[i].imag() * phase) / (a2[i] * b2[i] - ab[i] * ab[i]);
        });
        *picture.Write() = 0; // the mean
        picture.fourierOrder = 1;
        picture.IFFT(false, true);
        return TImage(std::move(picture), 90);
    }

private:
    TArray mA2, mB2, mAB, mAI, mBI; ///< sums of products
};

} // namespace

std::vector<DPoint> AlignSeries(const std::vector<TRef<TImage>> &images, TReconstructionSetup &setup,
                                const std::vector<float> &foci, int method, const IRect *region)
{
    constexpr int kNear = 8;
    const int width = images[0]->width, height = images[0]->height, far = std::min(width, height) / 4;
    TPlacedImages placed(width, height);
    TMicroscope microscope = setup.microscope.InAngstrom();
    microscope.focusSpread = microscope.convergence = 0; // where little is transferred, little is known
    microscope.aperture = std::min(microscope.aperture, setup.phaseCorrelationCutoff);
    const auto transferOf = [&](size_t i) {
        microscope.startFocus = foci[i];
        return TransferFunction(microscope, width, height, setup.sampling, setup.sampling);
    };
    const auto spectrumOf = [&](size_t i, const DPoint &shift) {
        TArray spectrum = images[i]->array;
        spectrum.FFT();
        MoveSpectrum(spectrum, shift);
        return spectrum;
    };
    const auto measure = [&](size_t i, const TArray &transfer, const DPoint &known, int reach) {
        const DPoint shift = MeasureShiftNear(known, reach, placed.Expected(transfer), *images[i],
                                              {method, setup.phaseCorrelationCutoff}, region);
        LogShift(method, int(i), shift);
        return shift;
    };
    const auto isStopped = [] {
        ProcessEvents();
        return bool(StopFlag);
    };

    std::vector<DPoint> shifts = setup.imageShiftTable;
    const bool isKnown = shifts.size() == images.size();
    WriteToLog(isKnown ? "\nInitial Alignment of Images (Pass One) Using Previous shifts ...\n"
                       : "\nInitial Alignment of Images (Pass One) ...\n");
    shifts.resize(images.size());
    for (size_t i = 0; i < images.size() && !isStopped(); ++i) {
        const TArray transfer = transferOf(i);
        if (i > 0 && !isKnown)
            shifts[i] = measure(i, transfer, shifts[i - 1], far);
        placed.Put(spectrumOf(i, shifts[i]), transfer);
    }
    WriteToLog("\nInitial Alignment of Images (Pass Two) ...\n\n");
    for (size_t i = 0; i < images.size() && !isStopped(); ++i) {
        const TArray transfer = transferOf(i);
        placed.Put(spectrumOf(i, shifts[i]), transfer, -1);
        const DPoint before = std::exchange(shifts[i], measure(i, transfer, shifts[i], kNear));
        // In focus there may be nothing to see.
        if (shifts[i] == before && i > 0 && i + 1 < images.size())
            shifts[i] = 0.5 * (shifts[i - 1] + shifts[i + 1]);
        placed.Put(spectrumOf(i, shifts[i]), transfer);
    }
    for (size_t i = images.size(); i-- > 0;) {
        shifts[i] = shifts[i] - shifts[0];
        if (setup.integerPixelShifts)
            shifts[i] = DPoint(RoundToInt(shifts[i].x), RoundToInt(shifts[i].y));
    }
    for (size_t i = 0; i < images.size(); ++i)
        WriteToLog(QString::asprintf("Total Initial Shift of image # %d is (%.3f , %.3f) pixels\n", int(i + 1),
                                     shifts[i].x, shifts[i].y));
    setup.imageShiftTable = shifts;
    return shifts;
}
