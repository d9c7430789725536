/*
 * Three reconstruction commands, which the table at the end pairs with the functions that run
 * them. Each function asks whether a job may start, lets the user fill a set-up in a dialog, holds
 * the job guard until it returns, reads the series and hands it to the reconstruction. A cancelled
 * dialog or a missing result ends it early. The run for the exit wave also reports its progress to
 * a watcher with windows of its own, and writes its set-up back to the shared one for later
 * commands.
 */
#include "core/host.h"
#include "core/job.h"
#include "core/report.h"
#include "documents/imagestack.h"
#include "documents/reconstructionsetup.h"
#include "documents/waverun.h"
#include "frame/commandtables.h"
#include "frame/screen.h"
#include "frame/window.h"
#include "graphs/runningchisquarewindow.h"
#include "reconstruction/alignedimageswindow.h"
#include "reconstruction/exitwaveresults.h"
#include "reconstruction/gerchbergsaxton.h"
#include "reconstruction/preparation.h"
#include "reconstruction/reconstructiondialog.h"
#include "reconstruction/schiske.h"
#include "reconstruction/tieseriesdialog.h"
#include "reconstruction/transportofintensity.h"

#include <QPointer>

namespace {

// --- the exit wave

/// Shows how the run gets on. The user may close any of its windows.
class TRunWindows : public TRunWatcher {
public:
    TRunWindows()
    {
        mFit->setGeometry({OnMainScreen(400, 400), QSize(450, 300)});
        mFit->show();
    }
    // A graph with points stays open after the run, told that no more will come; an empty one is
    // closed. When the user has closed it already, nothing is left to do.
    ~TRunWindows() override
    {
        if (!mFit)
            return;
        mFit->finished();
        if (!mHasPoints) // the run has not come that far
            mFit->close();
    }

    void Label(const QString &text) override
    {
        if (mFit)
            mFit->SetGraphLabel(text);
        // Lets the label be painted while the run goes on. The user can close a window at such a
        // moment, hence the test of mFit before each use.
        ProcessEvents();
    }
    void AddPoint(int iteration, double chiSquare) override
    {
        if (mFit)
            mFit->addPoint(iteration, float(chiSquare));
        // Noted even when the graph is gone. The peaks are sampled at these points, so a higher
        // use between two of them is not seen.
        mHasPoints = true;
        mMostImages = std::max(mMostImages, TImage::imageCount.load());
        mMostMemory = std::max(mMostMemory, TImage::imageMemory.load());
    }
    void ShowWave(const TImage &wave, int iteration) override
    {
        TImage amplitude(wave), phase(wave);
        amplitude.Modulus();
        phase.Phase();
        ShowPart(mAmplitude, amplitude, QString("Amplitude Iteration #%1").arg(iteration), 0);
        ShowPart(mPhase, phase, QString("Phase Iteration #%1").arg(iteration), 1);
        ProcessEvents();
    }
    void ReportMemory() const
    {
        // Counts what came on top of the images that existed when this object was made: with 12
        // before and a peak of 40 it reports 28. Without any point both differences are 0.
        WriteToLog(QString::asprintf("Max Number of Images Allocated in Routine: %d ; taking up %.2f MBytes \n",
                                     mMostImages - mImagesBefore, double(mMostMemory - mMemoryBefore) / 1e6));
    }

private:
    /// In one window for all iterations, until the user closes it.
    static void ShowPart(TRef<TImage> &shown, const TImage &part, const QString &title, int column)
    {
        // The first wave opens the window, with a zoom that fits the longer side: 1024 by 2048
        // pixels get 0.25. Column 1 begins 522 pixels to the right of column 0.
        if (!shown) {
            shown = TRef<TImage>::Adopt(new TImage(part));
            shown->SetName(title);
            constexpr int kSide = 512, kGap = 10;
            shown->nextZoom = std::min(float(kSide) / float(part.width), float(kSide) / float(part.height));
            shown->ShowAt(std::max(RoomForWindows().left(), 130) + column * (kSide + kGap), 90);
        } else if (shown->widget) {
            // Reached while the window is open. After the user has closed it the reference stays
            // set, so no new window appears.
            shown->array = part.array; // shown as the user wishes to see it
            shown->ValuesChanged();
            shown->SetName(title);
            shown->ShowNewValues();
        }
        shown->SetModified(false); // by the user, who can close it without a question
    }

    // Becomes null by itself when the window is deleted.
    QPointer<TRunningChiSquareWindow> mFit = new TRunningChiSquareWindow;
    bool mHasPoints = false;
    TRef<TImage> mAmplitude, mPhase;
    // The order of these members matters: the peaks below start from the values taken here.
    const int mImagesBefore = TImage::imageCount;
    const qint64 mMemoryBefore = TImage::imageMemory;
    int mMostImages = mImagesBefore;
    qint64 mMostMemory = mMemoryBefore;
};

/// The fields that hold them are easily overlooked.
void LogEarlierErrors(const TShownMicroscope &before, const TShownMicroscope &now)
{
    // An error counts as kept when it isn't zero and the dialog left its size as it was: a coma of
    // 300 before and after is logged, one changed from 300 to 250 is not. A changed angle alone
    // makes no difference.
    const struct {
        const char *name;
        float before, now, angle;
    } errors[] = {
        {"2-fold astigmatism", before.astigmatism2, now.astigmatism2, now.astigmatism2Angle},
        {"3-fold astigmatism", before.astigmatism3, now.astigmatism3, now.astigmatism3Angle},
        {"coma", before.coma, now.coma, now.comaAngle},
    };
    QStringList kept;
    for (const auto &error : errors)
        if (error.now != 0 && error.now == error.before)
            kept << QString::asprintf("%s %.0f Å at %.1f°", error.name, double(error.now), double(error.angle));
    if (!kept.isEmpty())
        WriteToLog("The lens has the errors of an earlier run or correction: " + kept.join(", ") + '\n');
}

void RunExitWave()
{
    if (!TJobGuard::MayStart())
        return;
    TReconstructionSetup setup = ReconstructionSetup();
    const TShownMicroscope before = setup.microscope;
    if (!AskForExitWave(setup))
        return;
    // The guard can still refuse after the dialog, so it is tested again.
    const TJobGuard job;
    if (!job)
        return;
    // The next dialog begins with the choices, and other commands go on with the series once a wave
    // is found. What they change meanwhile must not reach the run.
    ReconstructionSetup() = setup;
    ReconstructionSetup().Reset();
    BeginRun();
    OpenLogWindow();
    WriteToLog("\n\n*** Starting Gerchberg-Saxton Reconstruction ***\n\n");
    LogEarlierErrors(before, setup.microscope);
    PrintToLog("Running GS Reconstruction...");
    // Made before the series is read, so that its images count in the memory report.
    TRunWindows windows;
    windows.Label("Setting Starting Images");
    TExitWave result =
        ReconstructExitWave(ReadSeries(setup, ExitWaveBytesPerPixel(setup), &setup.imageContents), setup, windows);
    if (!result.wave)
        return;
    // From here on other commands see what the run has put into its set-up. A run without a wave
    // leaves the shared one alone.
    ReconstructionSetup() = setup;
    SetRunOf(*result.wave, setup);
    if (result.wasStopped)
        WriteToLog("Canceled! Showing Current Exit Wave\n");
    // Copied first, since the result is moved away in the next step.
    const double seconds = result.seconds;
    ShowExitWave(std::move(result), setup);
    windows.ReportMemory();
    WriteToLog(QString::asprintf("Elapsed Time for Main Reconstruction Cycle %f\nFinished\n", seconds));
}

// --- potential and phase

void RunPotential()
{
    if (!TJobGuard::MayStart())
        return;
    // A copy that is not written back: what the run changes in it ends with this function.
    TReconstructionSetup setup = ReconstructionSetup();
    if (!AskForPotential(setup))
        return;
    const TJobGuard job;
    if (!job)
        return;
    OpenLogWindow();
    WriteToLog("\n\n*** Starting Shiske Filter Reconstruction ***\n\n");
    const std::vector<TRef<TImage>> images = ReadSeries(setup, kPotentialBytesPerPixel);
    if (images.empty())
        return;
    const auto progress = NewProgressReporter("Shiske Projected Potential Reconstruction in Progress");
    if (const TRef<TImage> potential = ReconstructPotential(images, setup)) {
        ShowResult(*potential, setup);
        WriteToLog("\nFinished Shiske Filter Reconstruction\n");
    }
}

void RunPhase()
{
    if (!TJobGuard::MayStart())
        return;
    // Begins with a fresh set-up instead of the shared one, so choices made for the other two
    // commands have no influence.
    TReconstructionSetup setup;
    setup.numImages = 3;
    if (!ChooseTIESeries(setup))
        return;
    const TJobGuard job;
    if (!job)
        return;
    OpenLogWindow();
    std::vector<TRef<TImage>> images = ReadSeries(setup, kPhaseBytesPerPixel);
    if (images.empty())
        return;
    const auto progress = NewProgressReporter("Transport of Intensity Reconstruction in Progress");
    const TRef<TImage> phase = ReconstructPhase(images, setup);
    if (!phase)
        return;
    ShowResult(*phase, setup);
    // Comes last because the window takes over the list of images.
    if (setup.showAlignedImages)
        new TAlignedImagesWindow(setup, std::move(images));
    WriteToLog("Finished\n");
}

} // namespace

TCommandTable ReconstructionCommands()
{
    static const TCommand rows[] = {
        {"doExitWaveReconstruction", Code("saxt"), 0, RunExitWave},
        {"doShiskeFilterReconstruction", Code("shsk"), 0, RunPotential},
        {"doTransportOfIntensityExitWaveReconstruction", Code("tieR"), 0, RunPhase},
    };
    return rows;
}
