#include "reconstruction/preparation.h"

#include "core/elementwise.h"
#include "core/numbers.h"
#include "core/report.h"
#include "documents/image.h"
#include "documents/reconstructionsetup.h"
#include "exitwave/wave.h"
#include "reconstruction/alignment.h"
#include "reconstruction/correlation.h"

#include <algorithm>
#include <array>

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

/// Where the drift leads the next image: by the middle one of the last three steps, since one may be wrong.
/// Before the first image there was none.
DPoint NextOnPath(const std::vector<DPoint> &path)
{
    const int next = int(path.size());
    if (next == 2)
        return 2 * path[1] - path[0];
    std::array<double, 3> x, y;
    for (int i = 0; i < 3; ++i) {
        const DPoint step = path[size_t(std::max(next - 1 - i, 0))] - path[size_t(std::max(next - 2 - i, 0))];
        x[size_t(i)] = step.x;
        y[size_t(i)] = step.y;
    }
    std::sort(x.begin(), x.end());
    std::sort(y.begin(), y.end());
    return path.back() + DPoint(x[1], y[1]);
}

bool IsStopped()
{
    ProcessEvents();
    return bool(StopFlag);
}

/// Where the images of a series lie. The first focus is known least, and contrast that turns around
/// elsewhere takes crystals half a period further on: all foci may be wrong by the same.
struct TPlacement {
    float focusError;
    std::vector<DPoint> shifts;
    TPlacedImages placed;
    double likelihood = 0;
    bool isKnown = false; ///< perhaps corrected by hand
    int repeated = 0;     ///< images that may lie some periods of a crystal further on as well

    bool MayBePeriodsOff() const { return 3 * repeated >= int(shifts.size()); }
};

/// Finds it, by what the others let expect of each image.
class TSeriesPlacer {
public:
    TSeriesPlacer(const std::vector<TRef<TImage>> &images, const TReconstructionSetup &setup,
                  const std::vector<float> &foci, int method, const IRect *region)
        : mImages(images), mFoci(foci), mMicroscope(setup.microscope.InAngstrom()), mSampling(setup.sampling),
          mHow{method, setup.phaseCorrelationCutoff, 0, 0, kFineContrast}, mRegion(region), mWidth(images[0]->width),
          mHeight(images[0]->height), mFar(std::min(mWidth, mHeight) / 4)
    {
        mMicroscope.focusSpread = mMicroscope.convergence = 0; // where little is transferred, little is known
        mMicroscope.aperture = std::min(mMicroscope.aperture, setup.phaseCorrelationCutoff);
    }

    /// The likeliest of three foci. With known shifts, or those of a steady drift, which are right, only the
    /// focus is looked for. Near focus an image shows too little of a crystal to tell where the next one lies: a
    /// series that begins there is also laid from its other end.
    TPlacement Place(const std::vector<DPoint> &known) const
    {
        constexpr float kNearFocus = 100; // Å, of simulated oxide interfaces
        const float first = std::abs(mFoci[0]), last = std::abs(mFoci[mImages.size() - 1]);
        TOrder order = kForwards;
        TPlacement best = PlaceAt(0, known, order);
        const bool beginsNearFocus = first < kNearFocus && first < last;
        if (known.empty() && beginsNearFocus && !best.MayBePeriodsOff() && !IsSteady(best.shifts)) {
            TPlacement other = PlaceAt(0, known, kBackwards);
            if (other.likelihood > best.likelihood) {
                best = std::move(other);
                order = kBackwards;
            }
        }
        for (const float error : {-kFocusError, kFocusError}) {
            const bool isSteady = IsSteady(best.shifts);
            TPlacement other = PlaceAt(error, isSteady ? best.shifts : known, order);
            if (isSteady)
                other.repeated = best.repeated;
            if (other.likelihood > best.likelihood)
                best = std::move(other);
        }
        best.isKnown = !known.empty();
        return best;
    }

    /// Measures each image against all others. The log tells where it lies.
    void Refine(TPlacement &placement) const
    {
        constexpr int kNear = 8;
        std::vector<DPoint> &shifts = placement.shifts;
        for (size_t i = 0; i < shifts.size() && !IsStopped(); ++i) {
            const TArray transfer = TransferAt(mFoci[i] + placement.focusError);
            TArray spectrum = SpectrumOf(i, shifts[i]);
            placement.placed.Put(spectrum, transfer, -1);
            // In focus there may be nothing to see, or what looks the same half a period further on. The
            // place between both neighbours counts then.
            const DPoint before = shifts[i];
            const bool hasNeighbours = i > 0 && i + 1 < shifts.size();
            const DPoint path =
                hasNeighbours && !placement.isKnown ? 0.5 * (shifts[i - 1] + shifts[i + 1]) : before;
            const int reach = std::min(kNear + int(Length(before - path)), mFar);
            const TShiftOnPath found = Measure(i, placement.placed.Expected(transfer), path, reach);
            shifts[i] = found.shift;
            LogShift(mHow.method, int(i), shifts[i]);
            if (!found.isTold)
                WriteToLog(QString("Nothing tells where image # %1 lies. Its shift is a guess\n").arg(i + 1));
            MoveSpectrum(spectrum, shifts[i] - before);
            placement.placed.Put(spectrum, transfer);
        }
    }

private:
    static constexpr float kFocusError = 100; ///< Å

    enum TOrder { kForwards, kBackwards };

    /// With the known shifts, or one image after the other when there are none.
    TPlacement PlaceAt(float focusError, const std::vector<DPoint> &known, TOrder order) const
    {
        TPlacement result{focusError, known, TPlacedImages(mWidth, mHeight)};
        const size_t count = mImages.size();
        result.shifts.resize(count);
        std::vector<DPoint> path;
        for (size_t placed = 0; placed < count && !IsStopped(); ++placed) {
            const size_t i = order == kBackwards ? count - 1 - placed : placed;
            const TArray transfer = TransferAt(mFoci[i] + focusError);
            if (placed > 0 && known.empty()) {
                const TShiftOnPath found = Measure(i, result.placed.Expected(transfer), NextOnPath(path), mFar);
                result.shifts[i] = found.shift;
                result.repeated += found.isOneOfMany;
            }
            path.push_back(result.shifts[i]);
            result.placed.Put(SpectrumOf(i, result.shifts[i]), transfer);
        }
        result.likelihood = result.placed.Likelihood();
        return result;
    }

    TArray TransferAt(float focus) const
    {
        TMicroscope microscope = mMicroscope;
        microscope.startFocus = focus;
        return TransferFunction(microscope, mWidth, mHeight, mSampling, mSampling);
    }

    TArray SpectrumOf(size_t image, const DPoint &shift) const
    {
        TArray spectrum = mImages[image]->array;
        spectrum.FFT();
        MoveSpectrum(spectrum, shift);
        return spectrum;
    }

    TShiftOnPath Measure(size_t image, const TImage &expected, const DPoint &path, int reach) const
    {
        return MeasureShiftOnPath(path, reach, expected, *mImages[image], mHow, mRegion);
    }

    const std::vector<TRef<TImage>> &mImages;
    const std::vector<float> &mFoci;
    TMicroscope mMicroscope;
    const float mSampling;
    const TShiftMeasure mHow;
    const IRect *const mRegion;
    const int mWidth, mHeight, mFar;
};

/// Known shifts may have been corrected by hand, or come from a run that went wrong. They stay unless
/// new ones explain more, by half of what a single image shows.
TPlacement Placed(const TSeriesPlacer &placer, const std::vector<DPoint> &known)
{
    TPlacement anew = placer.Place({});
    if (known.size() != anew.shifts.size())
        return anew;
    TPlacement again = placer.Place(known);
    if (again.likelihood >= (1 - 0.5 / double(known.size())) * anew.likelihood)
        return again;
    WriteToLog("Previous shifts don't fit the images. New ones are taken\n");
    return anew;
}

} // namespace

std::vector<DPoint> AlignSeries(const std::vector<TRef<TImage>> &images, TReconstructionSetup &setup,
                                const std::vector<float> &foci, int method, const IRect *region)
{
    WriteToLog(setup.imageShiftTable.size() == images.size()
                   ? "\nInitial Alignment of Images (Pass One) Using Previous shifts ...\n"
                   : "\nInitial Alignment of Images (Pass One) ...\n");
    const TSeriesPlacer placer(images, setup, foci, method, region);
    TPlacement placement = Placed(placer, setup.imageShiftTable);
    if (placement.MayBePeriodsOff())
        WriteToLog("The specimen looks the same elsewhere, as a crystal does some periods further on. The shifts may "
                   "be wrong by whole periods\n");
    WriteToLog("\nInitial Alignment of Images (Pass Two) ...\n\n");
    placer.Refine(placement);
    std::vector<DPoint> &shifts = placement.shifts;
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
