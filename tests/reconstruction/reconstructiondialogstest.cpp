/*
 * Runs the reconstructions of exit wave, potential and phase through their menu commands and
 * dialogs, on simulated series whose true wave is known. Twenty images are written once to a
 * temporary folder, and the tests pick them there, fill in the dialog, run the command and look
 * for the result among the open windows by its name. A command returns only when its run is over,
 * so whatever has to happen meanwhile hangs on a timer. Setup, microscope list and recorded
 * messages are global and are set anew before each test, but the files are shared, so a test that
 * overwrites one has to put it back.
 */
#include "core/numbers.h"
#include "documents/imagestack.h"
#include "documents/waverun.h"
#include "fileformats/series.h"
#include "frame/commands.h"
#include "graphs/graphwindow.h"
#include "graphs/runningchisquarewindow.h"
#include "reconstruction/reconstructiondialog.h"
#include "simulatedseries.h"
#include "support/images.h"
#include "support/imagewindows.h"
#include "support/recordinghost.h"
#include "support/test.h"

#include <QComboBox>
#include <QFileInfo>
#include <QGroupBox>
#include <QPlainTextEdit>
#include <QTemporaryDir>

namespace {

/// For images without faults.
const QList<QPair<QString, QString>> kChoices{{"selectImage", {}}, {"numImages", "20"}, {"sampling", "0.2"},
                                              {"imagesAreSimulated", {}}, {"fadeToMean", {}},
                                              {"searchForOptimumFocii", {}}};

} // namespace

/// Reconstructions as a user runs them: from the menu, through their dialogs, to the windows.
class TReconstructionDialogsTest : public QObject {
    Q_OBJECT

private slots:
    void initTestCase();
    void init()
    {
        Recorded().Clear();
        Recorded().answers = {false, false};
        // The commands write their choices into this shared setup, and without a new one the
        // options of one test would act in the next.
        ReconstructionSetup() = TReconstructionSetup();
        MicroscopeList = {{"Default B", 200, 1}, {"Other", 100, 2}};
    }
    void cleanup()
    {
        QApplication::closeAllWindows(); // also those that are no documents
        CloseAll();
    }

    void exitWave();
    void allResults();
    void shownStack();
    void ownSetup();
    void closedWindow();
    void livePictures();
    void earlierSetup();
    void startWave();
    void potential();
    void phase();
    void cancelled();
    void senselessValues();
    void microscopes();
    void unreadableSeries();

private:
    // Pads the number to three digits, so 1 gives atoms_001.tif.
    QString Path(int i) const { return mFolder.filePath(QString("atoms_%1.tif").arg(i, 3, 10, QChar('0'))); }
    // The first window whose image has exactly this name, or null. Two runs of the same series
    // give equal names, so a test that compares them has to close the first result before it looks
    // for the second.
    static TImage *Shown(const QString &name)
    {
        for (TWindow *const window : WindowList)
            if (TImage *const image = window->ShownImage(); image && image->name == name)
                return image;
        return nullptr;
    }

    // Only a visible window counts, so one that is closed but still listed isn't taken for a run
    // at work.
    static TRunningChiSquareWindow *RunningFit()
    {
        for (TWindow *const window : WindowList)
            if (auto *const fit = dynamic_cast<TRunningChiSquareWindow *>(window); fit && fit->isVisible())
                return fit;
        return nullptr;
    }
    /// As soon as a reconstruction works.
    void WhileItRuns(const std::function<void()> &action)
    {
        // RunCommand blocks until the run ends, so a timer without delay looks, whenever the run
        // lets events through, for the window of the fit. The call has to come before RunCommand.
        connect(&mClock, &QTimer::timeout, this, [this, action] {
            if (!RunningFit())
                return;
            // Disconnected before the action and not after it, since the action may itself handle
            // events, and another tick would then start it a second time.
            mClock.disconnect();
            action();
        });
        mClock.start(0);
    }

    QTimer mClock;
    QTemporaryDir mFolder;
    // The true wave, from which the series is computed and against which the results are measured.
    const TArray mWave = WaveOf(AtomPhase(0.8));
};

void TReconstructionDialogsTest::initTestCase()
{
    const TReconstructionSetup setup = SimulatedSeries(20, -2400, 20);
    const std::vector<TRef<TImage>> images = ImagesOf(mWave, setup);
    // Files count from 1 and images from 0: images[0] becomes atoms_001.tif and images[19]
    // atoms_020.tif.
    for (int i = 0; i < 20; ++i)
        QCOMPARE(images[size_t(i)]->ExportScaled(Path(i + 1), kSaveTIFFFloat), TSaveResult::kWritten);
}

void TReconstructionDialogsTest::exitWave()
{
    ReconstructionSetup().microscope.coma = 1; // the correction of another wave has left it
    Recorded().paths = QStringList{Path(1)};
    AcceptDialog(kChoices);
    RunCommand("doExitWaveReconstruction");
    QCOMPARE(Recorded().messages, QStringList());
    TImage *const wave = Shown("atoms__ExitWave");
    QVERIFY(wave);
    QVERIFY(RelativeError(wave->array, mWave) < 0.0121);
    QCOMPARE(wave->unitCode, int(kAngstrom));
    QCOMPARE(wave->samplingX, 0.2f);
    QCOMPARE(QFileInfo(wave->origin.path).path(), mFolder.path()); // where it will be saved
    // What the correction of the wave goes on with.
    QVERIFY(ReconstructionSetup().seriesReady);
    QCOMPARE(ReconstructionSetup().imagesToUse, 20);
    // The log names the coma set before the run, while the error bound above shows that it hasn't
    // spoilt the wave.
    QVERIFY(Recorded().log.contains("errors of an earlier run or correction: coma 1 Å at 0.0°\n"));
    // With the shared setup emptied, the base name can only come from what the wave keeps of its
    // own run.
    ReconstructionSetup() = TReconstructionSetup();
    QCOMPARE(SetupOf(*wave).baseName, QString("atoms_"));
    // Whoever has overwritten a file, another image doesn't pass for that of the run.
    const TRef<TImage> last = ReadSeriesImage(SetupOf(*wave), 19);
    QVERIFY(last);
    // Writes the first image over the file of the twentieth. Index 19 then has to give null,
    // although a readable image of the right size lies there.
    QCOMPARE(TImage(*ReadSeriesImage(SetupOf(*wave), 0)).ExportScaled(Path(20), kSaveTIFFFloat), TSaveResult::kWritten);
    QVERIFY(!ReadSeriesImage(SetupOf(*wave), 19));
    // Puts the twentieth image back, read before it was overwritten, because the other tests use
    // the same files.
    QCOMPARE(last->ExportScaled(Path(20), kSaveTIFFFloat), TSaveResult::kWritten);
    // From the refused read alone, as the run before it left no message.
    QCOMPARE(Recorded().messages.size(), 1);
}

/// With the options as they are at first, and everything that can be shown or written.
void TReconstructionDialogsTest::allResults()
{
    Recorded().paths = QStringList{Path(1)};
    // Unlike kChoices this leaves the images unmarked as simulated, so the usual treatment of
    // recorded images takes part.
    QList<QPair<QString, QString>> choices{{"selectImage", {}}, {"numImages", "20"}, {"sampling", "0.2"}};
    for (const char *const option :
         {"showAlignedImages", "saveAlignedImages", "exportImageShifts", "liveUpdateOfReconstruction",
          "showImagePlaneWaveFunctions", "showAverageCTF", "showAverage2DCTF", "postLowFrequencyFilter",
          "applyCTFDamping"})
        choices << qMakePair(QString(option), QString());
    AcceptDialog(choices);
    RunCommand("doExitWaveReconstruction");
    QCOMPARE(Recorded().messages, QStringList());
    for (const char *const name : {"atoms__ExitWave", "Optimum Focus", "Average CTF Frequency Damping Function",
                                   "Image Drift (dx-blue and dy-green vs Image Number )"})
        QVERIFY2(Shown(name), name);
    const auto *const drift =
        dynamic_cast<TGraphWindow *>(Shown("Image Drift (dx-blue and dy-green vs Image Number )")->widget);
    QVERIFY(drift);
    QCOMPARE(drift->plot.XUnit(), QString("Image"));
    // The curve counts images from 1, so twenty of them end at 20 and not at 19.
    QCOMPARE(drift->plot.curves[0].x.back(), 20.f);
    QCOMPARE(drift->plot.YUnit(), QString("px"));
    // Closing what the run has shown meanwhile asks nothing.
    const auto live = std::find_if(WindowList.begin(), WindowList.end(), [](TWindow *window) {
        return window->ShownImage() && window->ShownImage()->name.startsWith("Phase Iteration");
    });
    QVERIFY(live != WindowList.end() && !(*live)->LosesChanges());
    // Filters of the result keep the mean.
    QVERIFY(std::abs(Shown("atoms__ExitWave")->array.Mean() - 1) < 0.1);
    // Four bytes for each pixel and nothing else, so the file has no header.
    QCOMPARE(QFileInfo(mFolder.filePath("atoms__aligned_020.raw")).size(), 4 * kWaveSize * kWaveSize);
    for (const char *const name : {"atoms__aligned_focii.txt", "atoms__ImageShifts.txt"}) {
        QFile file(mFolder.filePath(name));
        QVERIFY2(file.open(QIODevice::ReadOnly), name);
        // One line for each of the twenty images, without a heading.
        QCOMPARE(file.readAll().count('\n'), 20);
    }
}

/// It needs no file, neither for the run nor for the correction of the wave.
void TReconstructionDialogsTest::shownStack()
{
    const auto stack = TRef<TImageStack>::Adopt(new TImageStack);
    for (const TRef<TImage> &image : ImagesOf(mWave, SimulatedSeries(20, -2400, 20)))
        stack->AddImage(new TStackImage(*image, stack.Get()));
    stack->Show();
    QTimer::singleShot(0, [] {
        auto *const list = QApplication::activeModalWidget()->findChild<QComboBox *>("selectDisplayedImageStack");
        // Setting the index in code doesn't emit activated, which Qt keeps for choices by the
        // user, so the signal is sent by hand.
        list->setCurrentIndex(1);
        emit list->activated(1);
    });
    AcceptDialog({{"imagesAreSimulated", {}}, {"fadeToMean", {}}, {"searchForOptimumFocii", {}}});
    RunCommand("doExitWaveReconstruction");
    QCOMPARE(Recorded().messages, QStringList());
    // No file gives the series its name here, so the base name is taken from the setup after the
    // run.
    TImage *const wave = Shown(ReconstructionSetup().baseName + "_ExitWave");
    QVERIFY(wave);
    QVERIFY(RelativeError(wave->array, mWave) < 0.0121);
    // The last image can still be read by its index, now from the stack.
    QVERIFY(ReadSeriesImage(ReconstructionSetup(), 19));
}

/// Neither other windows nor a second run change the one that works.
void TReconstructionDialogsTest::ownSetup()
{
    Recorded().paths = QStringList{Path(1)};
    AcceptDialog(kChoices);
    // In the midst of the run the shared setup gets another sampling and voltage and loses its
    // tables, and the command is given once more. A run that still read the shared setup would go
    // wrong here.
    WhileItRuns([] {
        TReconstructionSetup &setup = ReconstructionSetup();
        setup.sampling = 0.1f;
        setup.microscope.SetHighVoltage(100);
        setup.FreeImageTables();
        RunCommand("doExitWaveReconstruction");
    });
    RunCommand("doExitWaveReconstruction");
    // The second command is turned down with one message, as the same series gives none when it
    // runs alone.
    QCOMPARE(Recorded().messages.size(), 1);
    TImage *const wave = Shown("atoms__ExitWave");
    QVERIFY(wave);
    QVERIFY(RelativeError(wave->array, mWave) < 0.0121);
    QCOMPARE(wave->samplingX, 0.2f);
    // At the end the run's own values stand in the shared setup again: 0.2 and not the 0.1 set
    // meanwhile, and a focus table for all twenty images.
    QCOMPARE(ReconstructionSetup().sampling, 0.2f);
    QCOMPARE(ReconstructionSetup().foundFocusTable.size(), size_t(20));
}

/// That stops the run, which shows what it has.
void TReconstructionDialogsTest::closedWindow()
{
    Recorded().paths = QStringList{Path(1)};
    AcceptDialog(kChoices);
    WhileItRuns([] { RunningFit()->close(); });
    RunCommand("doExitWaveReconstruction");
    QVERIFY(Recorded().log.contains("Canceled"));
    // The window is closed as soon as it is seen, so the run has to end before a second cycle.
    QVERIFY(!Recorded().log.contains("Cycle #2"));
}

/// They go on as the user wishes to see them.
void TReconstructionDialogsTest::livePictures()
{
    TRef<TImage> amplitude;
    // Waits for the first amplitude picture by its name. The image is renamed as the iterations go
    // on, so it can be found as #1 only early in the run.
    connect(&mClock, &QTimer::timeout, this, [&] {
        amplitude = TRef<TImage>(Shown("Amplitude Iteration #1"));
        if (!amplitude)
            return;
        mClock.disconnect();
        amplitude->SetLevels(0.5f, 1.5f);
    });
    mClock.start(0);
    Recorded().paths = QStringList{Path(1)};
    AcceptDialog(kChoices + QList<QPair<QString, QString>>{{"liveUpdateOfReconstruction", {}}});
    RunCommand("doExitWaveReconstruction");
    // The same image has to bear a later number now, which shows that the run updates one picture
    // and doesn't open a new one each time.
    QVERIFY(amplitude && amplitude->name.startsWith("Amplitude Iteration #") && !amplitude->name.endsWith("#1"));
    // The picture is made before the lower level is read, so levels chosen anew from the data
    // would show up here.
    amplitude->ShownPicture();
    QCOMPARE(amplitude->displayMin, 0.5f);
}

/// The text that a run leaves describes it.
void TReconstructionDialogsTest::earlierSetup()
{
    Recorded().paths = QStringList{Path(1)};
    // A start 100 away from the -2400 of the simulation. The second run gets it only if the text
    // has kept it.
    AcceptDialog(kChoices + QList<QPair<QString, QString>>{{"startingFocus", "-2300"}});
    RunCommand("doExitWaveReconstruction");
    TImage *const first = Shown("atoms__ExitWave");
    QVERIFY(first);
    const TArray wave = first->array;
    QFile file(mFolder.filePath("atoms__Reconstruction.txt"));
    QVERIFY(file.open(QIODevice::WriteOnly));
    // The text window is found by how its contents begin, among all top-level windows.
    for (QWidget *const window : QApplication::topLevelWidgets())
        if (const auto *const text = window->findChild<QPlainTextEdit *>();
            text && text->toPlainText().startsWith("Filepath:"))
            file.write(text->toPlainText().toLatin1());
    file.close();
    // Both results have the same name, so the first has to be gone before the second is looked
    // for. Its array was taken above.
    CloseAll();

    ReconstructionSetup() = TReconstructionSetup();
    Recorded().paths = QStringList{file.fileName()};
    // Nothing but the text file is chosen, so the number of images, the sampling and the other
    // options have to come from it.
    AcceptDialog({{"selectImage", {}}});
    RunCommand("doExitWaveReconstruction");
    QCOMPARE(Recorded().messages, QStringList());
    TImage *const second = Shown("atoms__ExitWave");
    QVERIFY(second);
    QVERIFY(RelativeError(second->array, wave) < 1e-4);
}

/// It stays when a series is chosen that it fits.
void TReconstructionDialogsTest::startWave()
{
    TImage start(mWave, 90);
    const QString path = mFolder.filePath("start.mrc");
    QCOMPARE(start.ExportScaled(path, kSaveMRC), TSaveResult::kWritten);
    // The paths are handed out in the order of the file choices: first the start wave, then the
    // series.
    Recorded().paths = QStringList{path, Path(1)};
    // Children of an unticked group box are disabled, and a click on "selectExitWave" would do
    // nothing, so the group is ticked first.
    QTimer::singleShot(0, [] {
        QApplication::activeModalWidget()->findChild<QGroupBox *>("useExistingExitWave")->setChecked(true);
    });
    AcceptDialog(QList<QPair<QString, QString>>{{"selectExitWave", {}}, {"iterationsPerCycle", "1"}} + kChoices);
    RunCommand("doExitWaveReconstruction");
    QCOMPARE(Recorded().messages, QStringList());
    QVERIFY(ReconstructionSetup().useExistingExitWave);
    TImage *const wave = Shown("atoms__ExitWave");
    QVERIFY(wave);
    QVERIFY(RelativeError(wave->array, mWave) < 0.012); // one step back from perfect images

    // Nor does the series tick it again.
    Recorded().paths = QStringList{path, Path(1)};
    // The wave is chosen and the group unticked again before the series is picked. A series that
    // ticked it would turn up in the setup below.
    QTimer::singleShot(0, [] {
        QWidget *const dialog = QApplication::activeModalWidget();
        auto *const group = dialog->findChild<QGroupBox *>("useExistingExitWave");
        group->setChecked(true);
        dialog->findChild<QAbstractButton *>("selectExitWave")->click();
        group->setChecked(false);
    });
    AcceptDialog({{"selectImage", {}}});
    TReconstructionSetup setup;
    QVERIFY(AskForExitWave(setup));
    QVERIFY(!setup.useExistingExitWave);
}

/// Filters of another run, grey in this dialog, don't act.
void TReconstructionDialogsTest::potential()
{
    // These values stay in the shared setup as if another run had left them. If they acted, the
    // potential would no longer resemble the phase.
    ReconstructionSetup().highFrequencyFilter = ReconstructionSetup().postLowFrequencyFilter = true;
    ReconstructionSetup().highFrequencyFilterValue = 0.01f;
    ReconstructionSetup().postProcessing = true;
    ReconstructionSetup().postLowFrequencyFilterValue = 2;
    Recorded().paths = QStringList{Path(1)};
    AcceptDialog({{"selectImage", {}}, {"numImages", "20"}, {"sampling", "0.2"}});
    RunCommand("doShiskeFilterReconstruction");
    QCOMPARE(Recorded().messages, QStringList());
    // The second image lies one step of 20 above the start at -2400.
    QVERIFY(Recorded().log.contains("\nImage 2: Assigned Focus = -2380\n"));
    TImage *const potential = Shown("Reconstructed Potential");
    QVERIFY(potential);
    TImage phase = AtomPhase(0.8);
    // Correlation of the two images divided by their norms, so that only the shape counts and not
    // the scale of the potential: it has to exceed 0.9 of a perfect match.
    QVERIFY(potential->DotProduct(phase, true)
            > 0.9 * std::sqrt(phase.DotProduct(phase, true) * potential->DotProduct(*potential, true)));
    QVERIFY(!ReconstructionSetup().seriesReady); // it has a set-up of its own

    // Nor does what only the dialog for exit waves shows.
    TReconstructionSetup setup;
    setup.subtractBackground = setup.integerPixelShifts = true;
    setup.backgroundValue = 0.2f;
    Recorded().paths = QStringList{Path(1)};
    AcceptDialog({{"selectImage", {}}});
    QVERIFY(AskForPotential(setup));
    // Accepting the dialog has to clear both options, which were set before it opened.
    QVERIFY(!setup.subtractBackground && !setup.integerPixelShifts);
}

void TReconstructionDialogsTest::phase()
{
    // Foci of -100, 0 and 100 around a phase of 0.3 * cos(Pi / 32 * x). Its period is 64 pixels,
    // the width of the image, so it meets itself at the edges.
    for (int i = 0; i < 3; ++i) {
        TImage wave(WaveOf(Filled(64, 64, [](int x, int) { return 0.3 * std::cos(Pi / 32 * x); })), 90);
        ShiftWaveFocus(wave, float(100 * (i - 1)), 300, 0.2f, 0.2f);
        wave.Intensity();
        wave.ExportScaled(mFolder.filePath(QString("bump_%1.tif").arg(i)), kSaveTIFFFloat);
    }
    Recorded().paths = QStringList{mFolder.filePath("bump_0.tif")};
    AcceptDialog({{"selectImage", {}}, {"numImages", "3"}, {"sampling", "0.2"}, {"focusStep", "100"},
                  {"imagesAreSimulated", {}}, {"showAlignedImages", {}}});
    RunCommand("doTransportOfIntensityExitWaveReconstruction");
    QCOMPARE(Recorded().messages, QStringList());
    const TImage *const phase = Shown("Phase Image");
    QVERIFY(phase);
    // At x = 0 the cosine is 1, so the phase there is its full 0.3.
    QVERIFY(std::abs(phase->array.ValueAt(0, 0) - 0.3f) < 0.01f);
}

void TReconstructionDialogsTest::cancelled()
{
    ReconstructionSetup().seriesPath = "series";
    ReconstructionSetup().seriesReady = true;
    for (const char *const command : {"doExitWaveReconstruction", "doShiskeFilterReconstruction"}) {
        // Prepared anew for each command. The path and the ready flag set above must be the same
        // after the dialog is cancelled.
        CancelDialog();
        RunCommand(command);
        QCOMPARE(ReconstructionSetup().seriesPath, QString("series"));
        QVERIFY(ReconstructionSetup().seriesReady);
    }
}

void TReconstructionDialogsTest::senselessValues()
{
    // Five fields with two texts each, one a zero and one no number at all. Each case has a new
    // dialog and a new setup, so that one refusal can't hide another.
    for (const char *const name : {"sampling", "voltage", "aperture", "iterationsPerCycle", "numCycles"})
        for (const char *const text : {"0", "much"}) {
            Recorded().paths = QStringList{Path(1)};
            AcceptDialog({{"selectImage", {}}, {name, text}});
            TReconstructionSetup setup;
            QVERIFY2(!AskForExitWave(setup), name);
        }
}

/// They are told apart by their places in the list.
void TReconstructionDialogsTest::microscopes()
{
    TReconstructionSetup setup;
    Recorded().paths = QStringList{Path(1)};
    // Index 2 has to give "Default B", the first in MicroscopeList, with 200 and 1. Its name
    // resembles that of a default, which is why the place decides.
    QTimer::singleShot(0, [] {
        QApplication::activeModalWidget()->findChild<QComboBox *>("selectMicroscope")->setCurrentIndex(2);
    });
    AcceptDialog({{"selectImage", {}}});
    QVERIFY(AskForPotential(setup));
    QCOMPARE(setup.microscope.voltage, 200.f);
    QCOMPARE(setup.microscope.cs, 1.f);
    // The choice goes into the local setup alone: the default microscope and the shared setup keep
    // their values.
    QCOMPARE(DefaultMicroscope.cs, 1e7f);
    QCOMPARE(ReconstructionSetup().microscope.voltage, 300.f);
}

void TReconstructionDialogsTest::unreadableSeries()
{
    // Twenty files exist, so a count of 21 asks for one too many. Both commands name that file,
    // and the one for exit waves adds a line of its own.
    const QString missing = "The last file atoms_021.tif does not exist! Error in the number (21) of images?";
    for (const auto &[command, text] : {std::pair("doExitWaveReconstruction", missing + "\nSeries Failed to Verify Integrity"),
                                        std::pair("doShiskeFilterReconstruction", missing)}) {
        Recorded().Clear();
        Recorded().paths = QStringList{Path(1)};
        AcceptDialog({{"selectImage", {}}, {"numImages", "21"}});
        RunCommand(command);
        QCOMPARE(Recorded().messages, QStringList(text));
    }
    Recorded().Clear();

    QVERIFY(QFile::copy(Path(1), mFolder.filePath("other_1.tif")));
    // Both files exist, so counting them finds nothing wrong, but the second is 32 by 32 and
    // doesn't match the copy beside it.
    TImage(32, 32).ExportScaled(mFolder.filePath("other_2.tif"), kSaveTIFFFloat);
    Recorded().paths = QStringList{mFolder.filePath("other_1.tif")};
    AcceptDialog({{"selectImage", {}}, {"numImages", "2"}});
    RunCommand("doExitWaveReconstruction");
    QCOMPARE(Recorded().messages, QStringList("The image other_2.tif has another size or type than the series"));
    QVERIFY(!Shown("other__ExitWave"));
    // A refused series mustn't leave the window of a fit open, since that is what a run at work is
    // known by here.
    QVERIFY(!RunningFit());
}

TAVRO_TEST(TReconstructionDialogsTest)
#include "reconstructiondialogstest.moc"
