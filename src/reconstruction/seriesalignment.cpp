#include "reconstruction/preparation.h"

#include "core/elementwise.h"
#include "core/numbers.h"
#include "core/report.h"
#include "documents/image.h"
#include "documents/reconstructionsetup.h"
#include "exitwave/wave.h"
#include "reconstruction/correlation.h"

#include <optional>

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

    /// How much of all contrast both pictures explain.
    double Likelihood() const
    {
        TArray explained = TArray::Unfilled(mA2.width, mA2.height, TArray::kReal);
        ForEachElement(explained.count, [to = explained.Write(), a2 = mA2.Read(), b2 = mB2.Read(), ab = mAB.Read(),
                                         ai = Elements(mAI), bi = Elements(mBI)](qint64 i) {
            const float both = ai[i].real() * bi[i].real() + ai[i].imag() * bi[i].imag();
            to[i] = (b2[i] * std::norm(ai[i]) + a2[i] * std::norm(bi[i]) - 2 * ab[i] * both)
                    / (a2[i] * b2[i] - ab[i] * ab[i]);
        });
        *explained.Write() = 0; // the mean
        return explained.Mean();
    }

private:
    TArray mA2, mB2, mAB, mAI, mBI; ///< sums of products
};

/// Specimens drift steadily: a jump may be a period of a crystal. An image that has stayed exactly
/// where the one before it lies has shown nothing.
bool IsSteady(const std::vector<DPoint> &shifts)
{
    constexpr double kMostChange = 2; ///< from one step to the next, in pixels
    for (size_t i = 1; i < shifts.size(); ++i) {
        const DPoint step = shifts[i] - shifts[i - 1], before = i > 1 ? shifts[i - 1] - shifts[i - 2] : step;
        if (step == DPoint() || Length(step - before) > kMostChange)
            return false;
    }
    return true;
}

} // namespace

std::vector<DPoint> AlignSeries(const std::vector<TRef<TImage>> &images, TReconstructionSetup &setup,
                                const std::vector<float> &foci, int method, const IRect *region)
{
    constexpr int kNear = 8;
    constexpr float kFocusError = 100;
    const int width = images[0]->width, height = images[0]->height, far = std::min(width, height) / 4;
    TMicroscope microscope = setup.microscope.InAngstrom();
    microscope.focusSpread = microscope.convergence = 0; // where little is transferred, little is known
    microscope.aperture = std::min(microscope.aperture, setup.phaseCorrelationCutoff);
    const auto transferAt = [&](float focus) {
        microscope.startFocus = focus;
        return TransferFunction(microscope, width, height, setup.sampling, setup.sampling);
    };
    const auto spectrumOf = [&](size_t i, const DPoint &shift) {
        TArray spectrum = images[i]->array;
        spectrum.FFT();
        MoveSpectrum(spectrum, shift);
        return spectrum;
    };
    const auto measure = [&](size_t i, const TImage &expected, const DPoint &known, int reach) {
        return MeasureShiftNear(known, reach, expected, *images[i], {method, setup.phaseCorrelationCutoff}, region);
    };
    const auto isStopped = [] {
        ProcessEvents();
        return bool(StopFlag);
    };

    const bool isKnown = setup.imageShiftTable.size() == images.size();
    WriteToLog(isKnown ? "\nInitial Alignment of Images (Pass One) Using Previous shifts ...\n"
                       : "\nInitial Alignment of Images (Pass One) ...\n");
    // The first focus is known least, and contrast that turns around elsewhere takes crystals half a
    // period further on. The likeliest of three counts, or a steady drift that is nearly as likely:
    // its shifts are right, and the others only have to tell the focus.
    struct TTrial {
        float focusError;
        std::vector<DPoint> shifts;
        TPlacedImages placed;
    };
    std::optional<TTrial> best;
    std::vector<DPoint> known;
    if (isKnown)
        known = setup.imageShiftTable;
    for (const float error : {0.f, -kFocusError, kFocusError}) {
        TTrial trial{error, known, TPlacedImages(width, height)};
        trial.shifts.resize(images.size());
        for (size_t i = 0; i < images.size() && !isStopped(); ++i) {
            const TArray transfer = transferAt(foci[i] + error);
            if (i > 0 && known.empty())
                trial.shifts[i] = measure(i, trial.placed.Expected(transfer), trial.shifts[i - 1], far);
            trial.placed.Put(spectrumOf(i, trial.shifts[i]), transfer);
        }
        const bool isSteady = known.empty() && IsSteady(trial.shifts);
        constexpr double kNearlyAsLikely = 0.95;
        if (best && trial.placed.Likelihood() <= (isSteady ? kNearlyAsLikely : 1) * best->placed.Likelihood())
            continue;
        best = std::move(trial);
        if (isSteady)
            known = best->shifts;
    }
    std::vector<DPoint> &shifts = best->shifts;
    WriteToLog("\nInitial Alignment of Images (Pass Two) ...\n\n");
    for (size_t i = 0; i < images.size() && !isStopped(); ++i) {
        const TArray transfer = transferAt(foci[i] + best->focusError);
        TArray spectrum = spectrumOf(i, shifts[i]);
        best->placed.Put(spectrum, transfer, -1);
        // In focus there may be nothing to see, or what looks the same half a period further on. The
        // place between both neighbours counts then.
        const DPoint before = shifts[i];
        const DPoint path = i > 0 && i + 1 < images.size() ? 0.5 * (shifts[i - 1] + shifts[i + 1]) : before;
        const int reach = isKnown ? far : std::min(kNear + int(Length(before - path)), far);
        shifts[i] = measure(i, best->placed.Expected(transfer), path, reach);
        LogShift(method, int(i), shifts[i]);
        MoveSpectrum(spectrum, shifts[i] - before);
        best->placed.Put(spectrum, transfer);
    }
    if (StopFlag)
        return shifts; // which would mislead the next run
    for (size_t i = images.size(); i-- > 0;) {
        shifts[i] = shifts[i] - shifts[0];
        if (setup.integerPixelShifts)
            shifts[i] = DPoint(RoundToInt(shifts[i].x), RoundToInt(shifts[i].y));
    }
    for (size_t i = 0; i < images.size(); ++i)
        WriteToLog(QString("Total Initial Shift of image # %1 is (%2 , %3) pixels\n")
                       .arg(QString::number(i + 1), ShiftText(shifts[i].x), ShiftText(shifts[i].y)));
    setup.imageShiftTable = shifts;
    return shifts;
}
