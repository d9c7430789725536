/*
 * Corrects the lens errors of a wave by trial on a square region and then applies them to all of
 * it. The window keeps mWave, a copy from when it was opened, and computes everything from that;
 * Apply alone writes values into mShownWave. Selection, calibration and loaded parameters lead
 * through TakeRegion, TakeSpectrum or TakeCalibration to Refresh, which corrects a copy of the
 * region's spectrum and fills the panes and figures. mCorrection is what the controls say,
 * mApplied what the wave has got, and mSetup the set-up from the beginning, to which corrections
 * are added anew each time.
 */
#include "exitwave/correctionwindow.h"

#include "core/filenames.h"
#include "core/host.h"
#include "core/job.h"
#include "core/numbers.h"
#include "core/safewriter.h"
#include "core/waitcursor.h"
#include "displayobjects/selection.h"
#include "documents/image3d.h"
#include "documents/imagefunctions.h"
#include "documents/imagestack.h"
#include "documents/waverun.h"
#include "exitwave/focusscan.h"
#include "exitwave/lens.h"
#include "exitwave/wave.h"
#include "fileformats/imagefiles.h"
#include "fileformats/imagesave.h"
#include "fileformats/series.h"
#include "frame/imagewidget.h"
#include "frame/recordform.h"
#include "frame/screen.h"

#include <QCheckBox>
#include <QCloseEvent>
#include <QDoubleSpinBox>
#include <QFile>
#include <QFileInfo>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

#include <cmath>
#include <optional>

namespace {

// In fractions of the sides: the middle half of each, from 64 to 192 in a region of 256. What
// wraps around at the borders stays out.
const DRect kMiddle(0.25, 0.25, 0.75, 0.75);

/// Volumes, and stacks on disk, have one image that shows their sections in turn.
int PlaceOf(const TImage &image)
{
    if (const TImage3D *const volume = VolumeOf(image))
        return volume->currentSection;
    const TImageStack *const stack = StackOf(image);
    // The place tells whether such an image still shows what it showed when the window was opened.
    // Other images don't change their place and get 0.
    return stack && stack->fileBacked ? stack->currentIndex : 0;
}

/// The square of the shorter side that begins in the corner of the rectangle, moved so that it
/// lies in the wave.
IRect SquareInside(const IRect &rect, const TImage &wave)
{
    constexpr int kLeast = 32;
    const int width = std::min(std::max(kLeast, rect.Width()), wave.width);
    const int height = std::min(std::max(kLeast, rect.Height()), wave.height);
    const int side = std::min(width, height);
    // A rectangle of 20 by 100 at 500, 10 in a wave of 512 by 512 is widened to 32, so the side is
    // 32. The left is moved back to 480, and the square covers 480 to 512 and 10 to 42.
    const int left = std::clamp(rect.left, 0, wave.width - side), top = std::clamp(rect.top, 0, wave.height - side);
    return {left, top, left + side, top + side};
}

/// How far a lens spreads a point, in Å: as the slope of its phase tells where it lets much through.
double SpreadOf(const TMicroscope &microscope, double samplingX, double samplingY)
{
    constexpr int kPlaces = 64; // along a side of the transform
    constexpr double kLeast = 0.1, kStep = 1e-4;
    const TLens lens(microscope, kPlaces, kPlaces, samplingX, samplingY);
    double steepest = 0;
    for (int j = -kPlaces / 2; j < kPlaces / 2; ++j)
        for (int i = -kPlaces / 2; i < kPlaces / 2; ++i) {
            const DPoint k = lens.Frequency(i, j);
            // Frequencies that the lens stops or damps below a tenth add little to the image, but
            // their steep phases would make the spread far too large.
            if (!lens.Passes(i, j) || lens.Envelope(k) < kLeast)
                continue;
            const double phase = lens.Phase(k);
            const DPoint rise(lens.Phase(k + DPoint(kStep, 0)) - phase, lens.Phase(k + DPoint(0, kStep)) - phase);
            steepest = std::max(steepest, Length(rise) / kStep);
        }
    // The phase is in radians and the frequency in 1/Å, so a slope of 62.8 means a spread of 10 Å.
    return steepest / TwoPi;
}

/// The region with all of the wave that the lens spreads into it.
IRect WithSurroundings(const IRect &region, const TMicroscope &microscope, const TImage &wave)
{
    constexpr int kDetail = 64; // the finest, which the lens cuts off, is missed so far around
    const double spread = SpreadOf(microscope, wave.samplingX, wave.samplingY);
    // Limited before the conversion, because a huge spread wouldn't fit into an int, and more than
    // the wave's size is of no use. A spread of 20 Å at 0.2 Å per pixel gives 100 pixels, with the
    // detail 164.
    const int x = kDetail + int(std::min<double>(spread / wave.samplingX, wave.width));
    const int y = kDetail + int(std::min<double>(spread / wave.samplingY, wave.height));
    return {std::max(region.left - x, 0), std::max(region.top - y, 0), std::min(region.right + x, wave.width),
            std::min(region.bottom + y, wave.height)};
}

IRect MiddleSquare(const TImage &wave)
{
    // At most 256, so that each change of a value is quick to show. In a wave of 1024 by 512 the
    // square begins at 384, 128.
    const int side = std::min({wave.width, wave.height, 256});
    const int left = (wave.width - side) / 2, top = (wave.height - side) / 2;
    return {left, top, left + side, top + side};
}

} // namespace

TAberrationCorrectionWindow::TAberrationCorrectionWindow(TView &source)
    : mSource(&source), mShownWave(source.ShownImage()), mPlace(PlaceOf(*mShownWave)), mScale(*mShownWave),
      mWave(TRef<TImage>::Adopt(new TImage(*mShownWave))), mSetup(SetupOf(*mShownWave))
{
    mWave->name = mShownWave->name;
    // The controls need the source and the set-up, and TakeRegion below needs the panes and
    // captions that are made here.
    BuildControls();
    if (auto *const commander = dynamic_cast<TCommander *>(&source)) {
        LinkListeners(commander, this, Code("chsl"));
        ListenTo(Code("clos"));
        ListenTo(Code("chIM"));
    }
    // This reaches ForgetSource also when the view is no commander and sends no messages.
    connect(source.Widget(), &QObject::destroyed, this, &TAberrationCorrectionWindow::ForgetSource);
    TakeRegion();
    resize(sizeHint());
    MoveIntoRoom(this);
    SetTitle("Aberration Correction Window");
    UsePane(*mAmplitude);
    SetupMenuCallBacks();
}

void TAberrationCorrectionWindow::RespondToMessage(TMessage *message)
{
    if (message->code == Code("clos"))
        ForgetSource();
    else if (message->code == Code("chsl") && mSource)
        TakeRegion();
    else if (message->code == Code("chIM"))
        TakeCalibration();
}

/// What was found by eye takes long to find again.
void TAberrationCorrectionWindow::closeEvent(QCloseEvent *event)
{
    TWindow::closeEvent(event);
    // The base class may have refused to close, and then nothing is lost yet.
    if (event->isAccepted() && mCorrection != mApplied)
        WriteToLog("\nAberration Correction was closed before these values were applied:\n" + ParametersText());
}

void TAberrationCorrectionWindow::ForgetSource()
{
    mSource = nullptr;
    UnregisterAll();
    // Panes, figures and files go on working from the window's own copy of the wave; writing back
    // ends with the view.
    mApply->setEnabled(false);
}

bool TAberrationCorrectionWindow::IsWaveThere() const
{
    // The image object can outlive what it showed: another section may be in it by now, or the
    // wave may have been transformed or resized. Writing the corrected values there would
    // overwrite something else.
    return PlaceOf(*mShownWave) == mPlace && mShownWave->isComplex && mShownWave->InRealSpace()
           && mShownWave->width == mWave->width && mShownWave->height == mWave->height;
}

/// When the wave was calibrated in its own window. Until then a sampling counts that was loaded here.
void TAberrationCorrectionWindow::TakeCalibration()
{
    const std::optional<DPoint> sampling = SamplingInAngstrom(*mShownWave);
    // A message that brings no new scale must not undo a sampling that was loaded from a file.
    if (!sampling || mScale == *mShownWave || !IsWaveThere())
        return;
    mScale = *mShownWave;
    mWave->TakeScale(mScale);
    // After TakeScale, which brings the wave's own unit: the lens is computed with the sampling in
    // Å.
    mWave->SetCalibration(sampling->x, sampling->y, kAngstrom);
    Refresh();
}

// --- the region

void TAberrationCorrectionWindow::TakeRegion()
{
    const TSelection *const selection = mSource->CurrentSelection();
    const IRect selected = selection ? selection->imageRect.ToIRect() : IRect();
    mRegion = selection ? SquareInside(selected, *mWave) : MiddleSquare(*mWave);
    // With no selection, or one that is no fitting square, the view gets the region that is really
    // used. SquareInside returns a fitting square as it is, so a message about the new selection
    // doesn't move it again.
    if (!(mRegion == selected))
        mSource->SetSelectionRect(mRegion);
    TakeSpectrum();
}

void TAberrationCorrectionWindow::TakeSpectrum()
{
    // The transform is kept, uncorrected, so that a change of a value costs no more than a
    // correction and the way back.
    mSpectrum = TArray(mWave->array, mRegion);
    mSpectrum.FFT();
    Refresh();
}

/// After any change of region, microscope or values.
void TAberrationCorrectionWindow::Refresh()
{
    // A copy, since each correction starts from the same spectrum and mustn't add to the one
    // before.
    TArray amplitude = mSpectrum;
    CorrectWaveSpectrum(amplitude, mCorrection, mSetup.microscope.voltage, mWave->samplingX, mWave->samplingY,
                        mWave->axisAngle);
    amplitude.IFFT(true, true);
    const std::complex<float> turn = TurnToReal(amplitude); // else phases near ±π would jump
    // Before the amplitude is taken, which loses the phase. With a turn of 3 radians, the
    // neighbours 3.1 and -3.1 become about -0.18 and -0.1, and below, with the turn taken off
    // again, -3.18 and -3.1. The phases shown can therefore lie beyond ±π.
    TArray phase = TArray::Multiply(turn, amplitude);
    amplitude.ToModulus(false);
    phase.ToPhaseAngle(false);
    phase -= std::arg(turn);
    Show(*mAmplitude, amplitude, "Amplitude of ");
    Show(*mPhase, phase, "Phase of ");
    // Where the opposite borders meet, phases are often far from those of the rest.
    mPhase->image->SetLimits(phase.Min(kMiddle), phase.Max(kMiddle));
    ShowFigures();
    ShowImages();
}

void TAberrationCorrectionWindow::Show(TImageWidget &pane, const TArray &values, const QString &name)
{
    TRef<TImage> image = pane.image;
    // The regions are square, so comparing the widths is enough.
    const bool isNew = !image || image->width != values.width || image->samplingX != mWave->samplingX
                       || image->samplingY != mWave->samplingY;
    if (isNew) {
        image = TRef<TImage>::Adopt(new TImage(values));
        image->TakeScale(*mWave);
        image->ComeFrom(*mWave);
        image->SetName(name + mWave->name);
        return pane.SetImage(image.Get());
    }
    image->array = values;
    image->ValuesChanged();
}

void TAberrationCorrectionWindow::ShowFigures()
{
    TArray amplitude = mAmplitude->image->array, phase = mPhase->image->array;
    const auto show = [](QLabel *label, double value, int digits) { label->setText(QString::number(value, 'f', digits)); };
    show(mDeviation, amplitude.Sigma(kMiddle), 4);
    show(mMaximum, double(amplitude.Max(kMiddle)), 4);
    mPeakWidth->setText(QString::number(AmplitudePeakWidth(amplitude), 'g', 6));
    // These are of the whole region, borders included, unlike the limits of the pane and the two
    // amplitude figures above.
    const double least = double(phase.Min()), most = double(phase.Max());
    show(mPhaseMin, least, 3);
    show(mPhaseMax, most, 3);
    show(mPhaseRange, most - least, 3);
}

// --- the pane with images

/// Of both, the calculated one has the left half.
void TAberrationCorrectionWindow::ShowImages()
{
    const bool calculated = mShowsCalculated->isChecked(), experimental = mShowsExperimental->isChecked();
    mCalculatedCaption->setVisible(calculated);
    mExperimentalCaption->setVisible(experimental);
    mEmptyCaption->setVisible(!calculated && !experimental);
    if (!calculated && !experimental)
        return mImage->SetImage(nullptr);

    // With both images and a side of 256, the calculated one keeps columns 0 to 127 and the
    // experimental one fills 128 to 255. Alone, either has the full width.
    const int side = mSpectrum.width, from = calculated ? side / 2 : 0;
    TArray picture = calculated ? CalculatedImage() : TArray(side, side, TArray::kReal);
    if (experimental) {
        // Where no experimental image is found, its half gets the mean of the calculated one,
        // which leaves the contrast of the other half as it is.
        const float background = calculated ? float(picture.Mean()) : 0;
        const TImage *const image = ExperimentalImage();
        // A failed reading unchecks the box, and its signal has run this method again for what is
        // left.
        if (!mShowsExperimental->isChecked()) // that has shown the rest already
            return;
        for (int y = 0; y < side; ++y)
            for (int x = from; x < side; ++x) {
                *picture.PixelPtr(x, y) =
                    image ? image->array.ValueAt(mRegion.left + x, mRegion.top + y) : background;
            }
        // The pixels were written past the array, and its mean may have been taken above.
        picture.ResetStatistics();
    }
    Show(*mImage, picture, "Image of ");
}

/// Linear, at the focus of the control. That counts from the wave before its correction. The
/// lens is that of the run, with its errors: a series that is recreated gives the same image.
TArray TAberrationCorrectionWindow::CalculatedImage() const
{
    TShownMicroscope errors = mSetup.microscope;
    // The correction moves the wave's plane of focus, so the lens has to move along for the image
    // to stay at the focus of the control.
    errors.startFocus = float(mImageFocus->value()) + mCorrection.focus;
    // Taken before the correction goes into the errors: the wave gets the correction itself below,
    // and the lens must not have it twice. The changed errors serve the estimate of the spread
    // alone.
    const TMicroscope microscope = errors.InAngstrom();
    ReplaceCorrection(errors, mCorrection, {}); // together they leave less to spread
    // The transform wraps around, so what is spread over one border comes in at the opposite one.
    // The margin takes that up and is cut off at the end: a region at 300 with a part from 136 is
    // cut out at 164.
    const IRect part = WithSurroundings(mRegion, errors.InAngstrom(), *mWave);
    TArray wave(mWave->array, part);
    wave.FFT();
    CorrectWaveSpectrum(wave, mCorrection, microscope.voltage, mWave->samplingX, mWave->samplingY, mWave->axisAngle);
    wave *= LensFunction(microscope, wave.width, wave.height, mWave->samplingX, mWave->samplingY, mWave->axisAngle);
    wave.IFFT(true, true);
    wave.ToIntensity(false);
    const int left = mRegion.left - part.left, top = mRegion.top - part.top;
    return TArray(wave, IRect(left, top, left + mRegion.Width(), top + mRegion.Height()));
}

/// The image whose focus is nearest to that of the control, as the reconstruction has used it.
TImage *TAberrationCorrectionWindow::ExperimentalImage()
{
    const std::vector<float> &foci = mSetup.foundFocusTable;
    // Images and foci may differ in number, and an index has to be valid for both.
    const int count = std::min(CountSeriesImages(mSetup), int(foci.size()));
    const double focus = mImageFocus->value();
    // With foci of -200, -230 and -260 and the control at -240, this finds -230 and so the index
    // 1. Of two that are equally near, the first is taken.
    const auto nearest = std::min_element(foci.begin(), foci.begin() + count, [focus](float a, float b) {
        return std::abs(double(a) - focus) < std::abs(double(b) - focus);
    });
    const int index = int(nearest - foci.begin());
    // When there are no images or no foci, the search has nothing to go through and ends at index
    // 0, which equals the count.
    if (index >= count)
        return nullptr;
    // The image of the last call is kept, as every change of a value asks for it. That it didn't
    // fit the wave is kept as well, as none, so it isn't read again.
    if (std::exchange(mExperimentalIndex, index) == index)
        return mExperimental.Get();

    if (mSetup.multiImage && !mSetup.seriesStack) // it lies in its file
        mSetup.seriesStack = ReadSeriesStack(mSetup);
    mExperimental = mSetup.multiImage && !mSetup.seriesStack ? nullptr : ReadNextSeriesImage(mSetup, index);
    if (!mExperimental) { // which the user has been told once, and may try again
        mExperimentalIndex = -1;
        mShowsExperimental->setChecked(false);
        return nullptr;
    }
    // The last series may have given another wave.
    if (mExperimental->width != mWave->width || mExperimental->height != mWave->height) {
        mExperimental = nullptr;
        return nullptr;
    }
    // The table of shifts may be shorter than the series; images beyond its end stay where they
    // are.
    if (index < int(mSetup.imageShiftTable.size())) {
        const DPoint &shift = mSetup.imageShiftTable[std::size_t(index)];
        mExperimental->Shift(float(shift.x), float(shift.y));
    }
    const double mean = mExperimental->array.Mean(mSetup.reconstructionRect);
    // Brings the mean to 1, so that images of different exposure compare: with a mean of 250, the
    // value 500 becomes 2. A mean near 0 would blow the values up, so 1 is added instead.
    if (std::abs(mean) > 0.001)
        *mExperimental /= float(mean);
    else
        *mExperimental += 1.f;
    return mExperimental.Get();
}

// --- buttons

/// Always corrects the wave of the beginning: new values take the place of those applied last, in the wave
/// as in its set-up, from which the next run begins when it is that of the last one.
void TAberrationCorrectionWindow::Apply()
{
    if (!IsWaveThere())
        return ShowMessage("The wave is no longer there. Please go back to it first");
    const TWaitCursor waiting;
    const auto corrected = TRef<TImage>::Adopt(new TImage(*mWave));
    corrected->array.FFT();
    CorrectWaveSpectrum(corrected->array, mCorrection, mSetup.microscope.voltage, mWave->samplingX, mWave->samplingY,
                        mWave->axisAngle);
    corrected->array.IFFT(true, true);
    // When the values can't be assigned, the correction doesn't count as applied, and set-up and
    // scale stay as they were.
    if (!mShownWave->array.AssignValues(corrected->array))
        return;
    // Kept for RecreateSeries, which needs the wave to which mApplied belongs, whatever the
    // controls say by then.
    mCorrectedWave = corrected;
    mShownWave->TakeScale(*mWave);
    mShownWave->ValuesChanged();

    mApplied = mCorrection;
    // First, because a wave without a run would otherwise have ChangeSetup alter the program-wide
    // set-up. With the one it gets here, only its own is changed.
    KeepSetup(*mShownWave, mSetup);
    ChangeSetup(*mShownWave, [this](TReconstructionSetup &setup) { TakeErrors(setup); });
}

/// Those of the beginning, and what has been applied since.
void TAberrationCorrectionWindow::TakeErrors(TReconstructionSetup &setup) const
{
    // Starting from the errors of the beginning makes this repeatable: a second call replaces the
    // first correction and doesn't add to it.
    CopyErrors(mSetup.microscope, setup.microscope);
    ReplaceCorrection(setup.microscope, {}, mApplied);
    setup.startingFocusTable = mSetup.startingFocusTable;
    setup.foundFocusTable = mSetup.foundFocusTable;
    for (std::vector<float> *const table : {&setup.startingFocusTable, &setup.foundFocusTable})
        for (float &focus : *table)
            focus += mApplied.focus;
}

void TAberrationCorrectionWindow::CheckFocus()
{
    constexpr double kMost = 1e5;
    const std::optional<double> first = TypedNumber(mMinFocus, false, -kMost, kMost);
    // The second field is read when the first is valid, so that one mistake gives one message at
    // most.
    const std::optional<double> last = first ? TypedNumber(mMaxFocus, false, -kMost, kMost) : std::nullopt;
    if (!last)
        return;
    // The limits may be typed in either order. The braces matter: with a list minmax returns
    // values, with two arguments references to temporaries that are gone after this line.
    const auto [from, to] = std::minmax({float(*first), float(*last)});
    // Both ends count: -40 to 40 gives 81 places.
    const int count = RoundToInt(double(to) - from) + 1;
    const TImage region(*mWave, mRegion);
    const std::vector<double> deviations = ScanFocus(region, from, count, mSetup.microscope.voltage);
    if (!deviations.empty())
        ShowFocusScan(from, deviations);
}

/// The images that the wave gives now at the foci with which it was found.
void TAberrationCorrectionWindow::RecreateSeries()
{
    if (!TJobGuard::MayStart())
        return;
    QString path;
    if (!GetSaveFileName("Image Series Base name", mSetup.seriesDirectory + '/' + mSetup.baseName + "Series_", path,
                         Code("BIN ")))
        return;
    const QFileInfo chosen(WithoutSuffix(path));
    TReconstructionSetup numbering(mSetup);
    // The new files are numbered one by one, whatever the step in the numbers of the original
    // series.
    numbering.increment = 1;
    QStringList paths;
    for (int i = 0; i < std::min(CountSeriesImages(mSetup), int(mSetup.foundFocusTable.size())); ++i)
        paths << chosen.absolutePath() + '/' + SeriesFileName(numbering, chosen.fileName(), i, ".raw");
    // Asked once for all files, before any of them is computed or written.
    if (!MayReplaceFiles(paths))
        return;

    // Another job may have begun while the dialogs were open, so the check at the top isn't
    // enough.
    const TJobGuard job;
    if (!job)
        return;
    // The controls may be used meanwhile.
    TImage wave(mCorrectedWave ? *mCorrectedWave : *mWave);
    // The corrected wave has the scale from when it was applied, and the sampling may have been
    // changed since.
    wave.TakeScale(*mWave);
    TReconstructionSetup corrected(mSetup);
    // With mApplied and not mCorrection, so the lens and the foci fit the wave chosen above: the
    // corrected one if there is one, else that of the beginning, where nothing was applied.
    TakeErrors(corrected);
    TMicroscope microscope = corrected.microscope.InAngstrom();

    WriteToLog("Creating/Saving Series...");
    TImage image(wave.width, wave.height);
    const auto progress = NewLateProgressReporter("Creating the series");
    for (int i = 0; i < paths.size(); ++i) {
        if (progress->Report(float(i) / float(paths.size())))
            return WriteToLog("\n---- Canceled ----\n");
        microscope.startFocus = corrected.foundFocusTable[std::size_t(i)];
        CalculateImageFromWave(wave.array, microscope, wave.samplingX, wave.samplingY, image.array, true,
                               wave.axisAngle);
        // An error or a cancel ends the series here, and the files written so far stay.
        if (!image.ExportRaw(paths[i], kFloat32, false))
            return;
    }
    WriteToLog("\nFinished exporting the files\n");
}

QByteArray TAberrationCorrectionWindow::ParametersText()
{
    return TCorrectionFile{mWave->samplingX, mSetup.microscope, mCorrection}.Text();
}

void TAberrationCorrectionWindow::SaveParameters()
{
    const bool hasSeries = mSetup.baseName != " -";
    const QString folder = hasSeries ? mSetup.seriesDirectory : FolderOf(*mShownWave);
    const QString name = (hasSeries ? mSetup.baseName : mWave->name) + "_Aberrations.txt";
    QString path, error;
    // Without a folder the name stands alone, since a slash before it would lead to the root.
    if (!GetSaveFileName("Save aberration correction parameters:", folder.isEmpty() ? name : folder + '/' + name, path,
                         Code("TEXT")))
        return;
    if (!WriteWholeFile(path, ParametersText(), &error))
        ShowMessage(QString("Unable to write the file %1: %2").arg(QFileInfo(path).fileName(), error));
}

void TAberrationCorrectionWindow::LoadParameters()
{
    const QString folder = mSetup.seriesPath.isEmpty() ? FolderOf(*mShownWave) : mSetup.seriesDirectory;
    QString path = folder + '/' + mSetup.baseName + "_Aberrations.txt";
    if (!ChooseFileToOpen(path) || !CanBeRead(path))
        return;
    QFile source(path);
    source.open(QIODevice::ReadOnly);
    TCorrectionFile file{mWave->samplingX, mSetup.microscope, mCorrection};
    if (!file.Read(source.readAll()))
        return;
    WriteToLog(file.Text());
    SetWaveSampling(*mWave, file.sampling);
    // The set-up learns the sampling at once; the scale of the wave in its own window follows when
    // Apply hands it over.
    ChangeSetup(*mShownWave, [&file](TReconstructionSetup &setup) { setup.sampling = file.sampling; });
    ShowCorrection();
    // Also when no box has changed and so none has run Refresh, because the sampling may be
    // another.
    TakeSpectrum();
}
