/*
 * Finds the exit wave of a specimen from a series of images taken at different foci, by going back
 * and forth between the wave and the images until the fit settles. ReconstructExitWave drives one
 * run: Begin prepares a plane for each image, RunCycles repeats the iterations and Result hands
 * over the wave. In an iteration PropagateBack merges the waves of the planes into mWave, and
 * ReplaceAmplitudes sends mWave forward to each plane and swaps its amplitudes for the measured
 * ones. Planes keep their spectra packed to the frequencies inside mBand, while mWave is a whole
 * transform. Between cycles the foci may be searched again, and the run may pass on to non-linear
 * images. The set-up is changed on the way, and the global StopFlag ends the run at the next point
 * where a wave exists.
 */
#include "reconstruction/gerchbergsaxton.h"

#include "core/elementwise.h"
#include "core/host.h"
#include "core/numbers.h"
#include "core/pixelloops.h"
#include "documents/reconstructionsetup.h"
#include "exitwave/wave.h"
#include "fileformats/imagefiles.h"
#include "processing/chisquare.h"
#include "reconstruction/alignment.h"
#include "reconstruction/correlation.h"
#include "reconstruction/passband.h"
#include "reconstruction/preparation.h"

#include <QElapsedTimer>
#include <QThread>

#include <cmath>

namespace {

using TPixel = std::complex<float>;

constexpr double kNothingYet = 1e20;  ///< the best chi-square of an image that was never compared
constexpr float kLeastIntensity = 0.001f;
// In pixels. The large one also serves as a factor: see AcceptsShift, which compares a shift with
// so many times the last one.
constexpr double kLeastShift = 0.05, kLargeShift = 10;
// Both directions of a search share these steps.
constexpr int kMostFocusSteps = 40; ///< of 1 Å

// Answers that hold until the program ends.
bool AppliesLargeShifts = false, HasAskedForLargeShifts = false;

/// An image of the series, and the wave that is thought to have made it.
struct TPlane {
    // Kept unmoved, so that each new shift starts from the original pixels and interpolation
    // doesn't add up.
    TRef<TImage> intensity; ///< prepared, where it was taken; none when it can't move any more
    TRef<TImage> measured;  ///< its amplitudes, moved by the shift
    TRef<TImage> calculated; ///< the non-linear image, if the set-up asks for it
    // Has to be computed again whenever the focus of the image changes.
    TArray transfer;         ///< these three in Fourier space, of the frequencies that pass
    TArray wave, bestWave;  ///< a rejected result falls back to the best one
    double best = kNothingYet;
    double chiSquare = 0;
    // The first is the total that MeasureFrom applies to the prepared intensities. AcceptsShift
    // holds a new shift against the second.
    DPoint shift, lastShift;
};

class TExitWaveRun {
public:
    // Keeps references to both arguments, which must outlive the run. mMayMove is initialised from
    // mAligns, so mAligns has to be declared before it.
    TExitWaveRun(TReconstructionSetup &setup, TRunWatcher &watcher)
        : mSetup(setup), mWatcher(watcher), mMicroscope(setup.microscope.InAngstrom()),
          mAligns(setup.alignImages && !setup.imagesAreSimulated), mMayMove(mAligns), mFadesAtEnd(setup.fadeToMean)
    {
    }

    bool Begin(const std::vector<TRef<TImage>> &images);
    void RunCycles();
    TExitWave Result();

private:
    // Images
    void MeasureFrom(TPlane &plane);
    void MovePlane(TPlane &plane, const DPoint &shift);
    TArray TransferAt(float focus) const;
    TArray WaveAt(const TArray &transfer) const;
    TArray ImageWaveAt(const TArray &transfer) const;
    TArray SpectrumOf(TArray wave) const;
    TImage Amplitudes(const TArray &wave) const;
    double Compare(const TImage &calculated, const TImage &measured) const;
    bool TakeStartWave();
    void PropagateToPlanes();

    // The cycles
    bool RunCycle();
    void PropagateBack();
    void CheckBackward();
    void CheckForward();
    void ReplaceAmplitudes();
    void ReplaceLinear(TPlane &plane);
    void ReplaceNonLinear(int index, TArray wave);
    void LogStop();
    void CountIncrease();
    bool EndsCycle(int iteration);
    void FadeAgain();
    void BeginNonLinear();
    void ScaleToNonLinear();

    DPoint ShiftAgainst(const TImage &reference, const TImage &image, const TShiftMeasure &how) const;
    bool AcceptsShift(const QString &check, int index, const DPoint &shift);

    float FindFocus(int index) const;
    bool SearchFocus();

    template<typename TAction>
    void ForPlanes(const TAction &action)
    {
        // Planes are handled at the same time, so an action may write to its own plane and only
        // read what the run shares.
        ParallelItems(int(mPlanes.size()), [&](int i) { action(mPlanes[size_t(i)]); });
    }
    TImage ImageOf(TArray array) const;

    TReconstructionSetup &mSetup;
    TRunWatcher &mWatcher;
    const TMicroscope mMicroscope;
    // Stays as it is for the whole run, so that Result still reports shifts after mMayMove has
    // been turned off.
    const bool mAligns;
    bool mMayMove; ///< images, until the last linear cycles
    TPassBand mBand;
    std::vector<TPlane> mPlanes;
    std::vector<float> mFoundFoci; ///< by the last search, perhaps not used any more
    // Empty until a start wave is taken or the first PropagateBack is done. RunCycle relies on
    // this to know whether a stop would leave a result.
    TArray mWave; ///< the transform of the exit wave
    IRect mCompared, mAlignmentSquare;
    double mSeconds = 0;

    int mIteration = 0, mCycle = 0;
    // A negative chi-square means that no iteration has been compared yet.
    double mChiSquare = -1, mChange = 0; ///< the change as a fraction
    int mIncreases = 0;
    float mWeight = 1; ///< of corrections in non-linear cycles
    // Set when the user goes on in spite of a rising chi-square: planes then take a worse fit as
    // well. The next rise clears it without being counted.
    bool mAcceptsOnce = false;
    bool mChecksAlignment = false; ///< for the rest of the cycle
    bool mSearchesFocus = true;
    bool mFadesAtEnd;
    bool mIsNonLinear = false, mIsFirstNonLinear = true, mIsScaled = false;
    bool mHasToldStop = false, mWasStopped = false;
};

// --- images

TImage TExitWaveRun::ImageOf(TArray array) const
{
    TImage image(std::move(array), 90);
    image.SetCalibration(double(mSetup.sampling), double(mSetup.sampling), kAngstrom);
    return image;
}

/// About the middle of the area for the alignment.
IRect AlignmentSquare(const TReconstructionSetup &setup, const TImage &image)
{
    const int side = AlignmentSide(image);
    const IRect area = PixelsOf(setup.alignmentRect, image);
    // Centred on the area, then pushed back inside the image. With an area from 100 to 300 and a
    // side of 512, (400 - 512) / 2 = -56 becomes 0. The side must not exceed the width or height,
    // as clamp needs its limits in order.
    const int left = std::clamp((area.left + area.right - side) / 2, 0, image.width - side);
    const int top = std::clamp((area.top + area.bottom - side) / 2, 0, image.height - side);
    return {left, top, left + side, top + side};
}

// The list must not be empty. False means that the run was cancelled or can't start, and then
// neither RunCycles nor Result may follow.
bool TExitWaveRun::Begin(const std::vector<TRef<TImage>> &images)
{
    const TImage &first = *images.front();
    // Chi-square looks at the middle three quarters only. For a width of 1024 the half width is
    // 768 / 2 = 384, which gives columns 128 to 896.
    const int halfWidth = RoundToInt(0.75 * first.width) / 2, halfHeight = RoundToInt(0.75 * first.height) / 2;
    mCompared = {first.width / 2 - halfWidth, first.height / 2 - halfHeight, first.width / 2 + halfWidth,
                 first.height / 2 + halfHeight};
    mAlignmentSquare = AlignmentSquare(mSetup, first);
    mPlanes.resize(images.size());
    // Must come before the first transfer function, because TransferAt packs its result with this
    // band.
    mBand = TPassBand(mMicroscope, first.width, first.height, double(mSetup.sampling));

    mWatcher.Label("Removing any CCD defects...");
    if (!PrepareSeries(images, mSetup))
        return false;
    if (mAligns) {
        mWatcher.Label("Aligning Images...");
        const std::vector<DPoint> shifts =
            AlignSeries(images, mSetup, mSetup.foundFocusTable, kPhaseCorrelation, &mAlignmentSquare);
        // Looked at before the shifts are used, as the loop below expects one for each image.
        if (JobIsCancelled())
            return false;
        for (size_t i = 0; i < mPlanes.size(); ++i)
            mPlanes[i].shift = mPlanes[i].lastShift = shifts[i];
    }

    mWatcher.Label("Pre-Computing Transfer Functions...");
    WriteToLog("Computing CTFs....\n");
    mSetup.imagesToUse = int(images.size());
    // Keeps the foci that the run began with, since SearchFocus and Result overwrite the found
    // ones.
    mSetup.startingFocusTable = mSetup.foundFocusTable;
    for (size_t i = 0; i < mPlanes.size(); ++i)
        mPlanes[i].intensity = images[i];
    // The intensities are assigned above because MeasureFrom reads them, and may let go of them
    // again.
    ParallelItems(int(images.size()), [&](int i) {
        TPlane &plane = mPlanes[size_t(i)];
        plane.transfer = TransferAt(mSetup.foundFocusTable[size_t(i)]);
        MeasureFrom(plane);
    });
    if (JobIsCancelled())
        return false;
    if (mSetup.useExistingExitWave)
        return TakeStartWave();
    // Without a start wave each plane begins with its measured amplitudes and a phase of 0. The
    // first PropagateBack makes the first exit wave of these.
    ForPlanes([this](TPlane &plane) { plane.wave = SpectrumOf(plane.measured->array); });
    return true;
}

bool TExitWaveRun::TakeStartWave()
{
    // An image that is already open goes before the path.
    const TRef<TImage> start =
        mSetup.exitWaveImage ? mSetup.exitWaveImage : TRef<TImage>(OpenImageFile(mSetup.exitWavePath));
    if (!start)
        return false;
    if (!start->isComplex || !start->InRealSpace() || start->width != mBand.width || start->height != mBand.height) {
        ShowMessage(QString("The exit wave %1 does not fit the series").arg(start->name));
        return false;
    }
    mWave = start->array;
    mWave.FFT();
    // Each coefficient of a transform sums over the pixels of the whole image, so a single NaN
    // spreads through it. That is why one value is looked at and not all pixels.
    if (!std::isfinite(*std::as_const(mWave).Read())) {
        ShowMessage(QString("The exit wave %1 holds values that are no numbers").arg(start->name));
        return false;
    }
    // The first iteration starts by going back, so the planes need waves that stem from this one.
    PropagateToPlanes();
    // A given wave takes the place of the linear pass, and RunCycles then starts with non-linear
    // cycles at once.
    if (mSetup.nonLinearImaging)
        BeginNonLinear();
    return true;
}

/// What an image gives to be compared with: its intensities are moved once, by all shifts.
void TExitWaveRun::MeasureFrom(TPlane &plane)
{
    auto measured = TRef<TImage>::Adopt(new TImage(*plane.intensity));
    measured->name = plane.intensity->name;
    MoveImage(*measured, plane.shift);
    // Interpolation can leave values below zero, of which there is no root. The least amplitude
    // becomes the root of 0.001, about 0.032.
    measured->Floor(kLeastIntensity);
    measured->Sqrt();
    if (mSetup.fadeToMean)
        FadeImageToMean(*measured, PixelsOf(mSetup.reconstructionRect, *measured), mSetup.fadeWidth);
    plane.measured = measured;
    // Frees memory once no shift can follow. MovePlane must not be called after that, as there
    // would be nothing left to measure from.
    if (!mMayMove)
        plane.intensity = nullptr;
}

/// Its fit begins anew: the image is no longer the one that had the best.
void TExitWaveRun::MovePlane(TPlane &plane, const DPoint &shift)
{
    // The new shift comes on top of the earlier ones, and MeasureFrom applies the sum to the
    // original.
    plane.shift = plane.shift + shift;
    plane.best = kNothingYet;
    MeasureFrom(plane);
}

TArray TExitWaveRun::TransferAt(float focus) const
{
    TMicroscope microscope = mMicroscope;
    TakeHalfWidths(microscope);
    // The focus is the one thing in which the planes' microscopes differ. The shared one stays
    // untouched, as several threads come here at once.
    microscope.startFocus = focus;
    return mBand.PartOf(TransferFunction(microscope, mBand.width, mBand.height, mSetup.sampling, mSetup.sampling));
}

/// The transform of the exit wave behind a lens.
TArray TExitWaveRun::WaveAt(const TArray &transfer) const
{
    // Both arrays are packed by the same band, so equal indices mean equal frequencies.
    TArray wave = mBand.PartOf(mWave);
    ForEachElement(wave.count, [to = Elements(wave), lens = Elements(transfer)](qint64 i) { to[i] *= lens[i]; });
    return wave;
}

/// The same in real space.
TArray TExitWaveRun::ImageWaveAt(const TArray &transfer) const
{
    TArray wave = mBand.Whole(WaveAt(transfer));
    wave.IFFT(true, true);
    return wave;
}

TArray TExitWaveRun::SpectrumOf(TArray wave) const
{
    // The array came by value and can be transformed in place. Packing then drops what lies
    // outside the band, which no plane carries on.
    wave.FFT();
    return mBand.PartOf(wave);
}

TImage TExitWaveRun::Amplitudes(const TArray &wave) const
{
    TArray amplitudes = wave;
    amplitudes.ToModulus(false);
    return ImageOf(std::move(amplitudes));
}

double TExitWaveRun::Compare(const TImage &calculated, const TImage &measured) const
{
    // Gives 0 if no chi-square can be had for this region.
    return ImageChiSquareInRegion(calculated, measured, mCompared).value_or(0);
}

void TExitWaveRun::PropagateToPlanes()
{
    // Needed whenever the exit wave or the transfer functions have changed outside an iteration.
    ForPlanes([this](TPlane &plane) { plane.wave = WaveAt(plane.transfer); });
}

// --- back to the exit wave

/// The mean of what all planes tell, each frequency weighted by how well it was transferred.
void TExitWaveRun::PropagateBack()
{
    // At each frequency this is sum(conj(lens) * wave) / (constant + sum(|lens|²)). Take an exit
    // wave of 2 seen through lenses of 1 and 0.5: the planes hold 2 and 1, and (2 + 0.5) / (1 +
    // 0.25) gives 2 again, apart from the small constant.
    std::vector<const TPixel *> lenses, waves;
    for (const TPlane &plane : mPlanes) {
        lenses.push_back(Elements(plane.transfer));
        waves.push_back(Elements(plane.wave));
    }
    const TArray &first = mPlanes.front().wave;
    TArray mean = TArray::Unfilled(first.width, first.height, TArray::kComplex);
    TPixel *const sums = Elements(mean);
    // Never 0, so that frequencies which no lens transfers aren't divided by zero.
    const float constant = std::max(mSetup.wienerConstant, 1e-6f);
    // In pieces that stay in the cache while one plane after the other is added.
    constexpr qint64 kPiece = 2048;
    // Rounded up to take in the rest: 5000 elements make 3 pieces, the last with 904. Threads get
    // separate pieces and never write to the same sums.
    ParallelRanges((mean.count + kPiece - 1) / kPiece, 16, [&](qint64 begin, qint64 end) {
        std::vector<float> powers(kPiece);
        for (; begin < end; ++begin) {
            const qint64 from = begin * kPiece, count = std::min<qint64>(kPiece, mean.count - from);
            // The array was made unfilled, so each piece has to be cleared before anything is
            // added.
            std::fill_n(sums + from, count, TPixel());
            std::fill_n(powers.begin(), count, constant);
            TPixel *const sum = sums + from;
            float *const power = powers.data();
            for (size_t plane = 0; plane < lenses.size(); ++plane) {
                const TPixel *const lens = lenses[plane] + from, *const wave = waves[plane] + from;
                for (qint64 i = 0; i < count; ++i) {
                    sum[i] += std::conj(lens[i]) * wave[i];
                    power[i] += std::norm(lens[i]);
                }
            }
            for (qint64 i = 0; i < count; ++i)
                sum[i] /= power[i];
        }
    });
    mWave = mBand.Whole(mean);
}

DPoint TExitWaveRun::ShiftAgainst(const TImage &reference, const TImage &image, const TShiftMeasure &how) const
{
    // Moduli turn around at focus 0 too, and then look like the crystal half a period further on.
    constexpr int kFar = 4;
    DPoint shift = MeasureShiftNear({}, kFar, reference, image, how);
    // With whole pixels a shift of 0.4 becomes 0, which AcceptsShift then ignores.
    if (mSetup.integerPixelShifts)
        shift = DPoint(RoundToInt(shift.x), RoundToInt(shift.y));
    return shift;
}

/// Whether the image is to be moved.
bool TExitWaveRun::AcceptsShift(const QString &check, int index, const DPoint &shift)
{
    // May open a question and reads answers shared by all runs, so its callers go through the
    // planes one by one, outside their parallel loops.
    const double x = std::abs(shift.x), y = std::abs(shift.y);
    const DPoint &last = mPlanes[size_t(index)].lastShift;
    const QString place = QString::asprintf("Image # %d (%.4f , %.4f) pixels", index + 1, shift.x, shift.y);
    if (x <= kLeastShift && y <= kLeastShift) {
        WriteToLog(check + QString(": Shift for image %1 is less than 5/100 of a pixel in either direction.. "
                                   "Ignoring\n").arg(index + 1));
        return false;
    }
    // Large means over 10 pixels and also over 10 times the last shift in one direction. After a
    // last shift of (1.5, 0) a new one of (12, 0) passes, as 12 is below 15; after (1, 0) it
    // counts as large. After no shift at all, 10 pixels alone decide.
    const bool isLarge = (x > kLargeShift || y > kLargeShift)
                         && (x > kLargeShift * std::abs(last.x) || y > kLargeShift * std::abs(last.y));
    if (!isLarge || AppliesLargeShifts) {
        WriteToLog(check + ": Shifting " + place + '\n');
        return true;
    }
    WriteToLog(check + ": *** WARNING *** UNEXPECTED LARGE IMAGE SHIFT! " + place + " - Ignoring\n");
    // Asked once in the life of the program. The shift that led to the question is ignored
    // whatever the answer; a cancelled warning only lets later ones through.
    if (!HasAskedForLargeShifts) {
        HasAskedForLargeShifts = true;
        AppliesLargeShifts = AskTwoButtonQuestion("Image SHift is larger than expected. Cancel these warnings or "
                                                  "Continue treating these shifts as 'errors'",
                                                  "Cancel Warnings", "Continue", TDefaultButton::kSecond);
    }
    return false;
}

/// Each plane tells an exit wave of its own. They should lie upon each other.
void TExitWaveRun::CheckBackward()
{
    WriteToLog("Checking Alignment by Checking alignmnent of back-propagated exit wave for different focii...\n");
    // The same sums that PropagateBack divides by, constant included. The part of each plane is
    // thus exactly what it would add to the exit wave.
    std::vector<float> powers(size_t(mPlanes.front().wave.count), std::max(mSetup.wienerConstant, 1e-6f));
    for (const TPlane &plane : mPlanes)
        ForEachElement(plane.wave.count, [sums = powers.data(), lens = Elements(plane.transfer)](qint64 i) {
            sums[i] += std::norm(lens[i]);
        });
    TImage reference;
    for (int i = 0; i < int(mPlanes.size()); ++i) {
        TPlane &plane = mPlanes[size_t(i)];
        TArray wave = plane.wave;
        ForEachElement(wave.count, [to = Elements(wave), lens = Elements(std::as_const(plane.transfer)),
                                    sums = powers.data()](qint64 k) { to[k] *= std::conj(lens[k]) / sums[k]; });
        wave = mBand.Whole(wave);
        wave.IFFT(true, true);
        TImage part(Amplitudes(wave), mAlignmentSquare);
        // The first image sets the place for the others and isn't moved itself.
        if (i == 0) {
            reference = part;
            continue;
        }
        // The change of focus since the image before, taken from the table in use now.
        const float difference = mSetup.foundFocusTable[size_t(i)] - mSetup.foundFocusTable[size_t(i - 1)];
        // Moduli show so little of thin specimens that what remains of a beam without its bend would lead.
        const DPoint shift = ShiftAgainst(reference, part, {mSetup.alignmentMethod, mSetup.phaseCorrelationCutoff,
                                                            difference, mMicroscope.wavelength, kAllContrast});
        if (AcceptsShift("Comparing Back-Propagated Complex Waves", i, shift)) {
            part.Shift(float(shift.x), float(shift.y));
            // The plane's wave still has its amplitudes in the old place and PropagateBack comes
            // next, so the wave has to move along with the image. Moving works on the whole
            // spectrum, hence the unpacking and packing.
            wave = mBand.Whole(plane.wave);
            MoveSpectrum(wave, shift);
            plane.wave = mBand.PartOf(wave);
            MovePlane(plane, shift);
            plane.lastShift = shift;
        }
        // The mean of all before it.
        part -= reference;
        part /= float(std::max(i - 1, 1));
        reference += part;
    }
}

// --- forward to the images

void TExitWaveRun::CheckForward()
{
    WriteToLog("\nChecking Alignment by comparing forward calculated images with the experiment...\n");
    std::vector<DPoint> shifts(mPlanes.size());
    // Only measuring is done in parallel. Shifts are applied afterwards, because that writes to
    // the log and may ask the user.
    ParallelItems(int(mPlanes.size()), [&](int i) {
        const TPlane &plane = mPlanes[size_t(i)];
        TArray wave = ImageWaveAt(plane.transfer);
        const TImage calculated(Amplitudes(wave), mAlignmentSquare), measured(*plane.measured, mAlignmentSquare);
        shifts[size_t(i)] = ShiftAgainst(calculated, measured, {mSetup.alignmentMethod, mSetup.phaseCorrelationCutoff});
    });
    // What all have in common would only make the wave wander: the first image stays.
    for (int i = 1; i < int(mPlanes.size()); ++i) {
        TPlane &plane = mPlanes[size_t(i)];
        // With shifts of 0.3 for the first image and 0.5 for this one, it moves by 0.2.
        const DPoint shift = shifts[size_t(i)] - shifts[0];
        if (AcceptsShift("Forward Propagation", i, shift)) {
            // The plane's wave may stay where it is: ReplaceAmplitudes follows and builds it anew
            // from the moved image, as the best fit has been reset.
            MovePlane(plane, shift);
            plane.lastShift = plane.shift;
        }
    }
}

/// Gives a wave other amplitudes. Where it has none its phase is 0.
void TakeAmplitudes(TArray &wave, const float *amplitudes)
{
    ForEachElement(wave.count, [pixels = Elements(wave), amplitudes](qint64 i) {
        const float modulus = std::sqrt(std::norm(pixels[i])); // sooner than abs(), which knows all ranges
        // Scales the pixel and so keeps its phase: 3 + 4i with a new amplitude of 10 becomes 6 +
        // 8i. The limit avoids a division by almost nothing.
        pixels[i] = modulus > 1e-12f ? pixels[i] * (amplitudes[i] / modulus) : TPixel(amplitudes[i]);
    });
}

void TExitWaveRun::ReplaceLinear(TPlane &plane)
{
    TArray wave = ImageWaveAt(plane.transfer);
    const TImage calculated = Amplitudes(wave);
    // Taken before the amplitudes are exchanged, so it tells how well the present exit wave
    // explains the image. A rejected plane keeps this value too, and EndsCycle sees the rise.
    plane.chiSquare = Compare(calculated, *plane.measured);
    // Written as a negation so that a chi-square that is no number is rejected as well. In the
    // first comparison any ordinary value beats kNothingYet, which is how bestWave gets filled.
    if (!(plane.chiSquare < plane.best) && !mAcceptsOnce) {
        plane.wave = plane.bestWave;
        return;
    }
    TakeAmplitudes(wave, std::as_const(plane.measured->array).Read());
    plane.wave = plane.bestWave = SpectrumOf(std::move(wave));
    plane.best = plane.chiSquare;
}

/// The non-linear image isn't that of one wave. What it lacks is added to that of the linear one.
void TExitWaveRun::ReplaceNonLinear(int index, TArray exitWave)
{
    TPlane &plane = mPlanes[size_t(index)];
    TMicroscope microscope = mMicroscope;
    microscope.startFocus = mSetup.foundFocusTable[size_t(index)];
    TArray intensity;
    CalculateImageFromWave(exitWave, microscope, mSetup.sampling, mSetup.sampling, intensity, false);
    // Rounding or the calculation may leave values below zero, which have no root.
    intensity.ClipModulusBelow(0);
    intensity.Sqrt();
    const TImage calculated = ImageOf(std::move(intensity));
    plane.chiSquare = Compare(calculated, *plane.measured);
    // The best fit so far came from linear images and can't be compared with this one, so the
    // first non-linear result is taken whatever it is.
    if (!(plane.chiSquare < plane.best) && !mAcceptsOnce && !mIsFirstNonLinear) {
        plane.wave = plane.bestWave;
        return;
    }
    if (mSetup.showImagePlaneWaveFunctions)
        plane.calculated = TRef<TImage>::Adopt(new TImage(calculated));
    TArray wave = ImageWaveAt(plane.transfer);
    TArray target = Amplitudes(wave).array;
    ForEachElement(target.count, [to = target.Write(), measured = std::as_const(plane.measured->array).Read(),
                                  image = calculated.array.Read(), weight = mWeight](qint64 i) {
        // The target is the measured amplitude less the weighted excess of the non-linear image
        // over the linear one. With 1.0 measured, 0.9 non-linear and 0.8 linear, a weight of 1
        // gives 0.9 and a weight of 0.5 gives 0.95. At full weight a perfect non-linear fit leaves
        // the linear amplitudes as they are.
        to[i] = std::max(measured[i] - weight * (image[i] - to[i]), 0.f);
    });
    TakeAmplitudes(wave, std::as_const(target).Read());
    plane.wave = plane.bestWave = SpectrumOf(std::move(wave));
    plane.best = plane.chiSquare;
}

void TExitWaveRun::ReplaceAmplitudes()
{
    if (!mIsNonLinear) {
        ForPlanes([this](TPlane &plane) { ReplaceLinear(plane); });
        return;
    }
    if (!mIsScaled)
        ScaleToNonLinear();
    WriteToLog("\nCalculating non-linear images: ");
    TArray exitWave = mWave;
    exitWave.IFFT(true, true);
    // One image after the other, with events handled in between. A stop is only noted here, so
    // that all planes come from the same exit wave.
    for (int i = 0; i < int(mPlanes.size()); ++i) {
        ProcessEventsIfDue();
        if (StopFlag)
            LogStop();
        WriteToLog(QString("..%1").arg(i + 1));
        ReplaceNonLinear(i, exitWave);
    }
}

/// Non-linear images have their own contrast and brightness. The measured ones get these, all the
/// same, so that amplitudes can be exchanged.
void TExitWaveRun::ScaleToNonLinear()
{
    // Set first, so that this is tried once even if no usable scale comes out.
    mIsScaled = true;
    TArray exitWave = mWave;
    exitWave.IFFT(true, true);
    double scale = 0, offset = 0;
    for (size_t i = 0; i < mPlanes.size(); ++i) {
        TMicroscope microscope = mMicroscope;
        microscope.startFocus = mSetup.foundFocusTable[i];
        TArray image, measured = mPlanes[i].measured->array;
        CalculateImageFromWave(exitWave, microscope, mSetup.sampling, mSetup.sampling, image, false);
        measured.Square();
        // Intensities are taken as ratio * image + offset. If measured values have mean 10 and
        // deviation 2, and the image has 1 and 0.25, the ratio is 8 and the offset 2. A measured
        // 12 then becomes (12 - 2) / 8 = 1.25, one deviation above the mean as before. A flat
        // image counts with a ratio of 1.
        const double ratio = image.Sigma() > 0 ? measured.Sigma() / image.Sigma() : 1;
        scale += ratio / double(mPlanes.size());
        offset += (measured.Mean() - ratio * image.Mean()) / double(mPlanes.size());
    }
    if (!(scale > 0))
        return;
    // Changes the measured amplitudes in place. MeasureFrom would undo that, which is why images
    // may no longer move once the non-linear cycles have begun.
    ForPlanes([=](TPlane &plane) {
        TImage &measured = *plane.measured;
        measured.Square();
        measured -= float(offset);
        measured /= float(scale);
        measured.Floor(0);
        measured.Sqrt();
    });
}

// --- the cycles

/// Once: the iteration is completed first.
void TExitWaveRun::LogStop()
{
    if (!std::exchange(mHasToldStop, true))
        WriteToLog("\nCancel Requested. Upon completion of Iteration, current Exit Wave will be shown\n");
}

void TExitWaveRun::CountIncrease()
{
    // Counts rises in a row. The first halves the weight of non-linear corrections, which is never
    // raised again, and the second asks the user. Further ones do nothing here until a fall in
    // EndsCycle sets the count back to 0.
    ++mIncreases;
    if (mIncreases == 1)
        mWeight /= 2;
    if (mIncreases != 2)
        return;
    mAcceptsOnce =
        AskContinueOrStop("Chi-Square has increased twice in succession. Do you want to Cancel or Continue?");
    if (!mAcceptsOnce) {
        WriteToLog("Chi-Square Increasing (twice); Terminating!\n");
        // Marked as told already, so that LogStop doesn't add its own message.
        StopFlag = mHasToldStop = true;
    }
}

bool TExitWaveRun::EndsCycle(int iteration)
{
    double sum = 0;
    for (const TPlane &plane : mPlanes)
        sum += plane.chiSquare;
    const double chiSquare = sum / double(mPlanes.size());
    mWatcher.AddPoint(mIteration - 1, chiSquare);
    // From 2.0 to 1.9 this is -0.05, logged as -5 percent. The first iteration counts as -1, a
    // large fall, so that it neither looks like a rise nor starts a search for focus.
    mChange = mChiSquare < 0 ? -1 : mChiSquare > 0 ? (chiSquare - mChiSquare) / mChiSquare : 0;
    mChiSquare = chiSquare;
    WriteToLog(QString::asprintf("\nCycle #%d , iter. #%d: Chi**2 = %f, deltaChi**2 = %.3f Perc.\n\n", mCycle + 1,
                                 iteration, chiSquare, 100 * mChange));
    // The step from linear to non-linear images makes chi-square jump. This one time a rise isn't
    // counted and the cycle doesn't end.
    const bool isFirstNonLinear = mIsNonLinear && std::exchange(mIsFirstNonLinear, false);
    if (mChange <= 0) {
        mIncreases = 0;
    } else if (mAcceptsOnce) {
        mAcceptsOnce = false;
    } else if (!isFirstNonLinear) {
        CountIncrease();
    }
    // The limit is in percent: 0.5 stands for a change of 0.005. Small rises count as settled just
    // like small falls.
    if (std::abs(mChange) >= double(mSetup.changeInFitLimit) / 100 || isFirstNonLinear)
        return false;
    // When the fit first settles, the alignment is turned on and the cycle goes on. It ends when
    // the fit settles again with the alignment checked.
    if (mChecksAlignment || !mMayMove)
        return true;
    mChecksAlignment = true;
    return false;
}

/// False when it ended early, because the fit no longer changed.
bool TExitWaveRun::RunCycle()
{
    const QString line = QString(73, '-') + '\n';
    WriteToLog('\n' + line
               + QString(mIsNonLinear ? "  **   Starting Non-Linear Reconstruction Cycle #%1  **\n"
                                      : "  **   Starting Linear Image Reconstruction Cycle #%1  **\n").arg(mCycle + 1)
               + line);
    mChecksAlignment = false;
    const int iterations = mSetup.iterationsPerCycle;
    for (int i = 1; i <= iterations; ++i) {
        ProcessEvents();
        if (StopFlag)
            LogStop();
        // A stop before there is any exit wave has to wait for one PropagateBack, as Result needs
        // a wave.
        if (StopFlag && mWave.count)
            break;
        ++mIteration;
        WriteToLog(QString("Calculating Exit Wave from Back Propagated Image Waves for iteration # %1...\n").arg(i));
        // Halfway through the first two cycles, with 10 iterations at the fifth. With a single
        // iteration the half is 0 and this never happens.
        if (mMayMove && i == iterations / 2 && mCycle < 2) {
            WriteToLog("\nTurning on alignment by checking both backpropagated and forward propagated waves\n");
            CheckBackward();
            mChecksAlignment = true;
        }
        PropagateBack();
        if (mSetup.liveUpdateOfReconstruction) {
            // A copy, because mWave has to stay a transform for the way forward.
            TArray wave = mWave;
            wave.IFFT(true, true);
            mWatcher.ShowWave(ImageOf(std::move(wave)), mIteration);
        }
        // Going back last lets the exit wave take in the amplitudes exchanged just before. 10
        // iterations therefore compare and replace 9 times.
        if (i == iterations)
            break; // the last one only goes back
        WriteToLog(QString("Computing Image Waves for iteration # %1...\n").arg(i));
        if (mChecksAlignment)
            CheckForward();
        ReplaceAmplitudes();
        if (EndsCycle(i))
            return false;
    }
    return true;
}

void TExitWaveRun::FadeAgain()
{
    // Moving an image would measure it afresh and lose this second fading, so movement ends here.
    // Clearing the other flag makes it happen once.
    mFadesAtEnd = mMayMove = false;
    WriteToLog("\n* Feathering the amplitude images to mean around perimeter Alignment will be turned off * \n\n");
    ForPlanes([this](TPlane &plane) {
        FadeImageToMean(*plane.measured, PixelsOf(mSetup.reconstructionRect, *plane.measured), mSetup.fadeWidth);
    });
}

void TExitWaveRun::BeginNonLinear()
{
    mIsNonLinear = true;
    if (mSetup.searchForOptimumFocii)
        WriteToLog("\n* Focus search will be turned off for the non-linear passes *");
    // The foci and places found so far are kept for the rest of the run.
    mSearchesFocus = mMayMove = false;
    if (mAligns)
        WriteToLog("\n* Further Alignment will be turned off for the non-linear passes * \n\n");
}

void TExitWaveRun::RunCycles()
{
    if (mSetup.nonLinearImaging && !mIsNonLinear) {
        WriteToLog(QString("\n -- The first complete pass of #%1 cycles will be done using linear images -- \n"
                           " -- followed by a second pass of #%1 cycles using linear images                -- \n\n")
                       .arg(mSetup.numCycles));
    }
    mWatcher.Label("Starting the Image Reconstruction Cycle...");
    QElapsedTimer clock;
    clock.start();
    int cycles = mSetup.numCycles;
    for (;;) {
        // A cycle that ended early has settled, so the remaining cycles of its pass are skipped
        // and the next stage begins.
        const bool isWhole = RunCycle();
        ++mCycle;
        // Searching needs a fit that changes by less than 5 percent. SearchFocus stands last
        // because it is costly and changes the planes when it succeeds.
        if (!StopFlag && mSetup.searchForOptimumFocii && mSearchesFocus && std::abs(mChange) < 0.05 && SearchFocus()) {
            if (mCycle == cycles) { // one more is only there to use them
                mSearchesFocus = false;
                ++cycles;
            }
            continue;
        }
        if (StopFlag)
            break;
        // From here the stages follow in order: the cycles still left, the non-linear pass, one
        // more fading, and at last the question whether to go on.
        if (isWhole && mCycle < cycles)
            continue;
        if (mSetup.nonLinearImaging && !mIsNonLinear) {
            BeginNonLinear();
            // Raises the limit rather than starting the count again, as mCycle runs through the
            // whole reconstruction.
            cycles += mSetup.numCycles;
        } else if (mFadesAtEnd) {
            FadeAgain();
        } else if (isWhole
                   && AskContinueOrStop("Specified Chi-Square Fit Threshold not yet reached. Do you want to "
                                        "continue?")) {
            cycles += mSetup.numCycles;
        } else {
            break;
        }
    }
    mSeconds = double(clock.elapsed()) / 1000;
    // Remembered for the result, then cleared, since the flag is global and would stop whatever
    // runs next.
    mWasStopped = StopFlag;
    StopFlag = false;
}

// --- focus

/// Goes down in steps of 1 Å as long as the fit gets better, or else up.
float TExitWaveRun::FindFocus(int index) const
{
    const TPlane &plane = mPlanes[size_t(index)];
    const float start = mSetup.foundFocusTable[size_t(index)];
    if (mSetup.focusLockedTable[size_t(index)])
        return start;
    // The exit wave stays the same during the search; just the lens changes, so the fits can be
    // compared with each other.
    const auto fitOf = [&](const TArray &transfer) {
        TArray wave = ImageWaveAt(transfer);
        return Compare(Amplitudes(wave), *plane.measured);
    };
    double bestFit = fitOf(plane.transfer);
    int steps = 0;
    // If -500 gets better at -501 and -502 but not at -503, the answer is -502 and the way up is
    // never tried. Only when the first step down doesn't help does the search go up.
    for (const float step : {-1.f, 1.f}) {
        float best = start;
        for (;; ++steps) {
            // Running out of steps gives the old focus back, not the best one met: a fit that
            // improves for so long isn't trusted.
            if (steps == kMostFocusSteps || StopFlag)
                return start;
            const double fit = fitOf(TransferAt(best + step));
            if (!(fit < bestFit))
                break;
            bestFit = fit;
            best += step;
        }
        // Leaving the loop skips its own count, so the step that failed is added here.
        ++steps;
        if (best != start)
            return best;
    }
    return start;
}

/// True when images have got another focus, for which the next cycle begins anew.
bool TExitWaveRun::SearchFocus()
{
    const int count = int(mPlanes.size()), piece = QThread::idealThreadCount();
    std::vector<float> found = mSetup.foundFocusTable;
    double change = 0;
    // In pieces of one image per thread, so that between them the log is written and a stop is
    // noticed. The thread count is at least 1 in Qt, so the loop advances.
    for (int begin = 0; begin < count; begin += piece) {
        const int end = std::min(begin + piece, count);
        ParallelItems(end - begin, [&](int i) { found[size_t(begin + i)] = FindFocus(begin + i); });
        for (int i = begin; i < end; ++i) {
            const float before = mSetup.foundFocusTable[size_t(i)], now = found[size_t(i)];
            WriteToLog(mSetup.focusLockedTable[size_t(i)]
                           ? QString::asprintf("Focus fixed at %.0f\n", double(now))
                           : QString::asprintf("Looking for Optimum focus for image # %d (%.0f)...Found Optimum "
                                               "focus at %.0f\n", i + 1, double(before), double(now)));
            change += std::abs(double(now) - double(before)) / count;
        }
        ProcessEvents();
        // Leaves the table as it was: foci of a search that was broken off are dropped.
        if (StopFlag)
            return false;
    }
    mFoundFoci = found;
    // A mean change of 1 Å or less ends the searches for good. Changes of 3, 1, 0 and 0 in four
    // images give exactly 1, and that is no longer enough.
    if (!(change > 1)) {
        mSearchesFocus = false;
        return false;
    }
    WriteToLog(QString::asprintf("Average Focus Change is %.0f\n", change));
    WriteToLog(" *** Assigning new values for focus and starting over again ***\nRe-Computing CTFs....\n");
    ParallelItems(count, [&](int i) {
        // An image that kept its focus also keeps its transfer function and its best fit.
        if (found[size_t(i)] == mSetup.foundFocusTable[size_t(i)])
            return;
        mPlanes[size_t(i)].transfer = TransferAt(found[size_t(i)]);
        mPlanes[size_t(i)].best = kNothingYet;
    });
    mSetup.foundFocusTable = found;
    // The old waves belonged to the old foci. The next cycle starts by going back, so they are
    // made anew from the present exit wave first.
    PropagateToPlanes();
    return true;
}

// --- the result

TExitWave TExitWaveRun::Result()
{
    TExitWave result;
    // Uses up mWave, so this can be called once, after the cycles.
    mWave.IFFT(true, true);
    result.wave = TRef<TImage>::Adopt(new TImage(ImageOf(std::move(mWave))));
    TArray damping(result.wave->width, result.wave->height, TArray::kReal);
    for (TPlane &plane : mPlanes) {
        const TArray transfer = mBand.Whole(plane.transfer);
        // The mean modulus of all transfer functions, unpacked to the full size: how much of each
        // frequency the series let through on average.
        ForEachElement(damping.count,
                       [sums = damping.Write(), lens = Elements(transfer),
                        share = 1 / float(mPlanes.size())](qint64 i) { sums[i] += share * std::abs(lens[i]); });
        result.measured.push_back(plane.measured);
        if (plane.calculated)
            result.calculated.push_back(plane.calculated);
        if (mAligns)
            result.shifts.push_back(plane.shift);
    }
    damping.fourierOrder = 1;
    result.damping = std::move(damping);
    if (mAligns)
        mSetup.imageShiftTable = result.shifts;
    // The foci of the last complete search go to the set-up even if they changed too little to be
    // used in the cycles.
    if (!mFoundFoci.empty())
        mSetup.foundFocusTable = mFoundFoci;
    result.isNonLinear = mIsNonLinear;
    result.wasStopped = mWasStopped;
    result.seconds = mSeconds;
    return result;
}

} // namespace

int ExitWaveBytesPerPixel(const TReconstructionSetup &setup)
{
    const TPassBand band(setup.microscope.InAngstrom(), setup.imageWidth, setup.imageHeight, double(setup.sampling));
    // One part is fixed, the other grows with the share of frequencies that pass, as planes store
    // packed spectra. A share of 0.3 gives 20 + 5 = 25, rounded up from 4.8.
    return 20 + int(std::ceil(16 * band.Share()));
}

// Returns an empty result if there are no images, the preparation fails or the user cancels it.
// Otherwise the set-up comes back with the foci, and with the shifts if images were aligned.
TExitWave ReconstructExitWave(std::vector<TRef<TImage>> images, TReconstructionSetup &setup, TRunWatcher &watcher)
{
    TExitWaveRun run(setup, watcher);
    if (images.empty() || !run.Begin(images))
        return {};
    // The planes hold what they still need. Without this the list would keep prepared images in
    // memory that the planes have already let go.
    images.clear();
    run.RunCycles();
    return run.Result();
}
