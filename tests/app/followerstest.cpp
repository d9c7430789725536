/*
 * Checks that what follows an image, namely a line profile, a linked transform, Image Control and
 * the mouse readout, agrees with the values now shown. A row of the main test opens a view,
 * Watch() attaches the followers, a change is made, and Told() must become equal to Truth(), which
 * works everything out afresh from the image. Rows also differ in whether a job is running, since
 * updates may wait for its end. THost routes notices of image changes to an Image Control window
 * of its own and is installed before the windows open.
 */
#include "aberrations/analysiswindow.h"
#include "app/windowopeners.h"
#include "core/host.h"
#include "core/job.h"
#include "displayobjects/linetrace.h"
#include "displayobjects/peaklist.h"
#include "displayobjects/selection.h"
#include "documents/image3d.h"
#include "documents/imagestack.h"
#include "frame/imagecontrolwindow.h"
#include "frame/imagewidget.h"
#include "graphs/graphwindow.h"
#include "propagation/tomographypanes.h"
#include "propagation/tomographywindow.h"
#include "script/interpreter.h"
#include "support/images.h"
#include "support/imagewindows.h"
#include "support/recordinghost.h"

#include <QDoubleSpinBox>
#include <QLabel>
#include <QSpinBox>
#include <QTemporaryDir>

#include <cmath>
#include <optional>

namespace {

constexpr int kSide = 64;
constexpr QPoint kPixel(20, 30); ///< under the mouse

/// With Image Control.
class THost : public TRecordingHost {
public:
    // Installs itself as host while it lives and gives the previous host back. Members are built
    // in the order of declaration, so control exists before InstallHost() makes this object
    // reachable, and it is destroyed after the previous host has returned.
    THost() : mBefore(InstallHost(this)) {}
    ~THost() override { InstallHost(mBefore); }
    void ImageChanged(TImage *image, bool force) override { control.SetImage(image, force); }
    void ImageGone(TImage *image) override { control.Forget(image); }
    bool TellsOfViewOf(const TImage &image) override { return control.TellsOfViewOf(image); }

    TImageControlWindow control;

private:
    Host *const mBefore;
};

/// Images that drift, each with another height. One pixel is defect.
TObjectView *OpenStack()
{
    const auto stack = TRef<TImageStack>::Adopt(new TImageStack);
    for (int i = 0; i < 4; ++i) {
        TImage image = Noise(kSide, kSide);
        image.Smooth();
        image.Shift(float(2 * i), float(i));
        image *= float(i + 3);
        // Set after the scaling, so the defects stay 1000 to 1003. The pixel lies under the mouse
        // and on the profile of Watch(), so the readout and the profile sum both notice it.
        image.SetPixel(kPixel.x(), kPixel.y(), float(1000 + i));
        stack->AddImage(new TStackImage(image, stack.Get()));
    }
    stack->Show();
    return WaitFor(stack->window);
}

TObjectView *OpenWave()
{
    const auto wave = TRef<TImage>::Adopt(new TImage(kSide, kSide, nullptr, 90, kComplex64));
    for (int y = 0; y < kSide; ++y)
        for (int x = 0; x < kSide; ++x)
            wave->SetPixelValue(x, y, std::polar(1.0f, float(0.3 * std::cos(x * 0.8 + y * 0.3))));
    wave->SetCalibration(0.2, 0.2, kAngstrom);
    wave->complexDisplayMode = kShowPhase;
    TImageWindow *const window = Open(wave);
    window->SetSelectionRect({0, 0, kSide, kSide}); // whose transform follows; that of all has masks instead
    return window;
}

TRef<TImage3D> NewVolume()
{
    auto volume = TRef<TImage3D>::Adopt(new TImage3D(kSide, kSide, 5, TArray::kReal));
    // Values run from 0 to 96 and start again. As 97 shares no factor with 64, runs of 64 voxels
    // begin differently: 0, 64, 31.
    for (int i = 0; i < volume->voxels.count; ++i)
        volume->voxels.Write()[i] = float(i % 97);
    volume->SetSampling(0.2f, 0.2f, 1);
    volume->SetUnitCode(kAngstrom);
    return volume;
}

TObjectView *OpenVolume()
{
    const TRef<TImage3D> volume = NewVolume();
    volume->Show();
    TImageWindow *const window = WaitFor(volume->widget);
    window->SetSelectionRect({0, 0, kSide, kSide});
    return window;
}

/// The pane of a window that filters volumes.
TObjectView *OpenTomography()
{
    auto *const window = new TBackPropagateTomographyWindow(*NewVolume());
    window->show();
    return window->findChild<TBackPropagateTomographyWidget *>();
}

/// The pane of a window that analyses waves.
TObjectView *OpenAnalysis()
{
    TImage wave(kSide, kSide, nullptr, 90, kComplex64);
    wave.AssignComplexConstant({1, 0.5f});
    // A constant wave but for the pixel under the mouse, where the only peak lies too.
    wave.SetPixelValue(20, 30, {2, 1});
    TPeakList peaks;
    peaks.AddPeak({20, 30, 1});
    auto *const window = new TAnalyzeAberrationWindow(wave, &peaks, {});
    window->show();
    if (!QTest::qWaitForWindowExposed(window)) // then its panes have their places
        return nullptr;
    return dynamic_cast<TObjectView *>(window->CommandView());
}

// Only for views that are windows themselves: the cast to a reference throws std::bad_cast for a
// view that is no TWindow.
void RunCommand(TObjectView &view, const char *command)
{
    dynamic_cast<TWindow &>(view).RunCommand(command);
}

// The key is a template argument so that Press<key> is a plain function of the view and fits
// TChange.
template<int key>
void Press(TObjectView &view)
{
    QTest::keyClick(view.Widget()->window(), Qt::Key(key));
}

/// With the tag of the window as %1.
std::function<void(TObjectView &)> RunOn(const QString &script)
{
    // The tag is filled in when the change runs, as the window doesn't exist yet when the rows are
    // made.
    return [script](TObjectView &view) {
        QVERIFY(RunScript(QString(script).replace("%1", dynamic_cast<TWindow &>(view).tagText)));
    };
}

} // namespace

/// However the values of an image have changed: whoever tells something of them tells it of those that are shown.
class TFollowersTest : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { FillWindowOpeners(); }
    void init() { mHost = std::make_unique<THost>(); }
    void cleanup()
    {
        // Windows go first, so that those that report while closing still find the host installed.
        CloseAll();
        mHost.reset();
    }
    void tellWhatIsShown_data();
    void tellWhatIsShown();
    void stayWithTheImageInFront();
    void whatAJobRefusesIsNotDoneLater();

private:
    void Watch(TObjectView &view);
    QStringList Told() const;
    QStringList Truth() const;

    std::unique_ptr<THost> mHost;
    TObjectView *mView = nullptr;
    TLineTrace *mTrace = nullptr;
    // Null for a pane, which gets no transform; Told() and Truth() then both put an empty text in
    // its place.
    QPointer<TImageWindow> mTransform;
};

/// Opens profile and transform, and rests with the mouse on a pixel.
void TFollowersTest::Watch(TObjectView &view)
{
    mView = &view;
    mTrace = new TLineTrace(QPoint(), view.ShownImage());
    view.AddDisplayObject(mTrace);
    mTrace->imageStart = {4, 30};
    mTrace->imageEnd = {40, 30};
    QVERIFY(mTrace->IsValid());
    mTrace->SetSelected(false);
    if (auto *const window = dynamic_cast<TImageWindow *>(&view)) {
        window->RunCommand("doCommandLinked_Fourier_Transform");
        // The command brings the transform to the front, where it is picked up; the watched window
        // then has to come back, as Image Control follows the front one.
        mTransform = FrontImageWindow;
        QVERIFY(mTransform != window);
        window->bringToFront();
        QVERIFY(WaitFor(window));
    }
    // Forces Image Control onto this image by way of THost, so that the test starts from a known
    // state.
    NotifyImageChanged(view.ShownImage(), true);
    const QPoint place = view.Mapping().ToScreen(DPoint(kPixel)).ToPointF().toPoint();
    // Sent straight to the widget at the place of kPixel, so that the readout doesn't depend on
    // where the real pointer is.
    QMouseEvent move(QEvent::MouseMove, place, view.Widget()->mapToGlobal(place), Qt::NoButton, Qt::NoButton, {});
    QApplication::sendEvent(view.Widget(), &move);
    QCoreApplication::processEvents();
}

QString ScaleText(const TImage &image)
{
    return QString("%1 %2").arg(double(image.samplingX)).arg(image.unitX);
}

/// Of the profile, the transform, Image Control and Info.
QStringList TFollowersTest::Told() const
{
    const TImage *const profile = mTrace->graphWindow->ShownImage();
    const auto label = [&](const char *name) { return mHost->control.findChild<QLabel *>(name)->text(); };
    // The order of the six texts must match that in Truth(), as the lists are compared entry by
    // entry.
    return {QString::number(TImage(*profile).Sum()),
            mTransform ? QString::number(mTransform->image->GetModulusAt(7, 9)) : QString(),
            label("minValue") + " to " + label("maxValue"),
            mHost->readOut,
            ScaleText(*profile),
            mTransform ? ScaleText(*mTransform->image) : QString()};
}

QStringList TFollowersTest::Truth() const
{
    // Works on a copy, so that asking for the truth doesn't refresh the image that the followers
    // read. shownTurn is set by hand, and MakeDisplayImage() comes before the range is read.
    TImage shown(*mView->ShownImage());
    shown.shownTurn = mView->ShownImage()->shownTurn;
    shown.MakeDisplayImage(true);
    const QString range = QString("%1 to %2").arg(double(shown.dataMin)).arg(double(shown.dataMax));

    const TArray profile = *mTrace->SampleProfile();
    // The rectangle from row 1 to row 2 keeps only the second row of the sampled profile, whose
    // sum the graph must match.
    const QString sum = QString::number(TImage(TArray(profile, IRect(0, 1, profile.width, 2))).Sum());

    const int x = kPixel.x(), y = kPixel.y();
    // The ShowInfo functions write to the readout of the host. Told() reads the same field, so the
    // former text is kept and put back; otherwise the next Told() would see the text of Truth()
    // and agree with it whatever the view had reported.
    const QString told = mHost->readOut;
    // An image window tells the real and imaginary parts of a complex value, a pane its modulus
    // and phase.
    if (shown.isComplex && dynamic_cast<TImageWindow *>(mView))
        ShowInfoComplexValue(x, y, {shown.ValueAt(x, y), shown.ImagAt(x, y)}, shown.complexDisplayMode);
    else if (shown.isComplex)
        ShowInfoComplexPixelValue(x, y, shown.GetModulusAt(x, y), shown.PhaseAt(x, y));
    else
        ShowInfoPixelValue(x, y, shown.GetModulusAt(x, y));
    const QString readOut = std::exchange(mHost->readOut, told), scale = ScaleText(shown);

    // The linked transform covers the selection if there is one, else the whole image; one value
    // of it is compared as a sample.
    const TSelection *const selection = mView->CurrentSelection();
    TImage part(shown, selection ? selection->imageRect.ToIRect() : IRect(0, 0, shown.width, shown.height));
    part.FFT();
    return {sum,   mTransform ? QString::number(part.GetModulusAt(7, 9)) : QString(),
            range, readOut,
            scale, mTransform ? ScaleText(part) : QString()};
}

/// Who changes the values while what runs.
enum TBeside { kNoJob, kJobRuns, kJobFollows };
Q_DECLARE_METATYPE(TBeside)
using TOpen = TObjectView *(*)();
using TChange = std::function<void(TObjectView &view)>;
Q_DECLARE_METATYPE(TOpen)
Q_DECLARE_METATYPE(TChange)

void TFollowersTest::tellWhatIsShown_data()
{
    QTest::addColumn<TOpen>("open");
    QTest::addColumn<TChange>("change");
    QTest::addColumn<TBeside>("beside");
    const auto add = [](const char *name, TOpen open, const TChange &change, TBeside beside = kNoJob) {
        QTest::newRow(name) << open << change << beside;
    };
    // What users may do beside a job, or just before it begins.
    const auto addAlways = [&](const QByteArray &name, TOpen open, const TChange &change) {
        add(name, open, change);
        add(name + " while a job runs", open, change, kJobRuns);
        add(name + " before a job", open, change, kJobFollows);
    };

    addAlways("next image", OpenStack, Press<Qt::Key_Right>);
    addAlways("menu", OpenStack, [](TObjectView &view) { RunCommand(view, "doRemoveCCDDefects"); });
    // Moves off the first image before aligning. The dialog is answered ahead, as nothing after
    // RunCommand() runs until the command returns.
    add("Align Stack", OpenStack, [](TObjectView &view) {
        view.ShownImage()->KeyPress(std::make_unique<QKeyEvent>(QEvent::KeyPress, Qt::Key_Right, Qt::NoModifier).get());
        AcceptDialog({{"cutoff", "0.5"}});
        RunCommand(view, "doAlignStack");
    });
    add("movie", OpenStack, [](TObjectView &view) {
        const QTemporaryDir folder;
        auto &window = dynamic_cast<TImageWindow &>(view);
        QVERIFY(window.StartVideoRecorder(folder.filePath("movie.mpg")));
        window.FinishVideoRecorder();
    });
    for (const char *const script :
         {"%1.smooth()", "%1.clip(1, 2)", "%1.deleteimage(0)", "%1.setimage(%1.getimage(2), 0)", "%1[20, 30, 0] = 7"})
        add(script, OpenStack, RunOn(script));
    // The last script leaves the values alone: it moves the selection, so only the transform has
    // to follow.
    for (const char *const script :
         {"%1 += 1", "%1.conjugate()", "%1[0 : 64, 0 : 64] = 3", "setselection(%1, 8, 0, 40, 32)"})
        add(script, OpenWave, RunOn(script));

    for (const char *const script : {"%1.sin()", "%1.setvoxel(20, 30, 0, 7)", "%1[20, 30, 0] = 7",
                                     "%1[0 : 64, 0 : 64, 0 : 3] = 3", "%1.setimage(%1.getimage(2), 0)"})
        add(script, OpenVolume, RunOn(script));
    // During a job the followers lag behind, which the first check proves. The dialog runs an
    // event loop within the job, and there they must catch up before the timer's function rejects
    // it. The result goes through isTold, since a failed QVERIFY in that function would return
    // before reject() and leave the dialog open.
    add("question of a job", OpenStack, [this](TObjectView &view) {
        const TJobGuard job;
        view.ShownImage()->SetPixel(kPixel.x(), kPixel.y(), 7);
        view.ShownImage()->ValuesChanged();
        QCoreApplication::processEvents();
        QVERIFY(Told() != Truth());
        QDialog question;
        bool isTold = false;
        QTimer::singleShot(0, &question, [&] {
            isTold = QTest::qWaitFor([this] { return Told() == Truth(); });
            question.reject();
        });
        RunDialog(question);
        QVERIFY(isTold);
    });

    add("Apply Aberrations", OpenWave, [](TObjectView &view) {
        AcceptDialog();
        RunCommand(view, "doAberrationCorrection");
        QWidget *const window = WindowList.last();
        window->findChild<QDoubleSpinBox *>("focusShiftMagnitude")->setValue(30);
        window->findChild<QAbstractButton *>("applyPhasePlate")->click();
        // Back to the front, where Image Control looks for its image.
        view.Widget()->window()->activateWindow();
    });
    add("sampling for Aberration Correction", OpenWave, [](TObjectView &view) {
        view.SetSelectionRect({0, 0, kSide - 1, kSide - 1}); // which becomes an even one
        QCoreApplication::processEvents();
        AcceptDialog({{"sampling", "0.15"}});
        RunCommand(view, "doAberrationCorrection");
        view.Widget()->window()->activateWindow();
    });
    add("calibration of an analysis", OpenAnalysis, [](TObjectView &view) {
        view.Widget()->window()->findChild<QLineEdit *>("calibration")->setText("0.15");
        view.Widget()->window()->findChild<QAbstractButton *>("createSymmetrizedWave")->click();
    });
    addAlways("Image Info in a pane", OpenAnalysis, [](TObjectView &view) {
        AcceptDialog({{"calibrationX", "0.3"}});
        view.ShownImage()->EditProperties();
    });
    addAlways("next plane", OpenTomography, [](TObjectView &view) { QTest::keyClick(view.Widget(), Qt::Key_Right); });
    for (const char *const button : {"squareModulus", "applyWilsonFilter"})
        add(button, OpenTomography,
            [button](TObjectView &view) { view.Widget()->window()->findChild<QAbstractButton *>(button)->click(); });
}

void TFollowersTest::tellWhatIsShown()
{
    QFETCH(TOpen, open);
    QFETCH(TChange, change);
    QFETCH(TBeside, beside);
    Watch(*open());
    QCOMPARE(Told(), Truth());
    const QStringList before = Truth();
    // Optional, so that the job can begin before or after the change and still last through the
    // comparison below.
    std::optional<TJobGuard> job;
    if (beside == kJobRuns) {
        job.emplace();
        mView->ShownImage()->SetCalibration(3, 3, kAngstrom); // which alone would wait for its end
        const TEventScope events; // that it lets through
        change(*mView);
    } else {
        change(*mView);
        if (beside == kJobFollows)
            job.emplace();
    }
    // Tried repeatedly, as followers may catch up only when events are processed.
    QTRY_COMPARE(Told(), Truth());
    // Without a real difference the comparison above would prove nothing.
    QVERIFY(Truth() != before);
}

void TFollowersTest::stayWithTheImageInFront()
{
    auto &recorded = dynamic_cast<TImageWindow &>(*OpenStack());
    const QTemporaryDir folder;
    QVERIFY(recorded.StartVideoRecorder(folder.filePath("movie.mpg")));
    const TImageWindow &front = *Open(TRef<TImage>::Adopt(new TImage(Noise(kSide, kSide))));
    // Emptied so that any text written by finishing the recorder of the window behind would show.
    mHost->description.clear();
    recorded.FinishVideoRecorder();
    QCoreApplication::processEvents();
    QCOMPARE(mHost->control.BoundImage(), front.image.Get());
    QCOMPARE(mHost->description, QString());

    recorded.bringToFront();
    QTRY_COMPARE(mHost->control.BoundImage(), recorded.image.Get());
    QTest::keyClick(&recorded, Qt::Key_Right);
    QCOMPARE(mHost->control.BoundImage(), recorded.image.Get());
    QVERIFY2(mHost->description.startsWith("ImageStack Position 1"), qPrintable(mHost->description));

    // Of a window with panes the one that was clicked last, on which menus act, too.
    auto &window = dynamic_cast<TWindow &>(*OpenAnalysis()->Widget()->window());
    auto *const pane = window.findChild<TImageWidget *>("WaveFunction");
    QVERIFY(pane);
    pane->setFocus(); // as by the click that activates the window and does nothing else
    // Focus moves on to a field that shows no image; the pane must stay the one that commands act
    // on and that Image Control finds when the window is active again.
    window.findChild<QLineEdit *>("calibration")->setFocus();
    recorded.activateWindow();
    QTRY_COMPARE(mHost->control.BoundImage(), recorded.image.Get());
    window.activateWindow();
    QTRY_COMPARE(mHost->control.BoundImage(), pane->ShownImage());
    QCOMPARE(window.CommandView(), pane);
    pane->AddDisplayObject(new TLineTrace(QPoint(), pane->ShownImage()));
    pane->SelectAll();
    // The key is pressed in Image Control and has to reach the objects selected in the bound pane.
    QTest::keyClick(&mHost->control, Qt::Key_Delete); // after a click on Invert
    QVERIFY(!pane->AnySelected());
    const auto next = TRef<TImage>::Adopt(new TImage(Noise(kSide, kSide)));
    next->SetName("next");
    pane->SetImage(next.Get());
    QVERIFY2(mHost->description.contains("next"), qPrintable(mHost->description));

    // Tables and profiles that come to the front leave Image Control with the image before them.
    Open(TRef<TImage>::Adopt(new TImage(Noise(kSide, kSide))))->close();
    QCOMPARE(mHost->control.BoundImage(), recorded.image.Get());
}

void TFollowersTest::whatAJobRefusesIsNotDoneLater()
{
    for (const char *const command :
         {"doCommandViewAsTable", "doCommandViewAsLinePlot", "doAlignStack", "doAverageStack"}) {
        TImageWindow &window = *Open(TRef<TImage>::Adopt(new TImage(Noise(kSide, kSide))));
        TObjectView &shown = QByteArray(command).contains("Stack") ? *OpenStack() : window;
        mHost->messages.clear();
        const QList<TWindow *> windows = WindowList;
        {
            // Events pass during the job, yet the command must be refused with exactly one
            // message.
            const TJobGuard job;
            const TEventScope events;
            RunCommand(shown, command);
            QCOMPARE(mHost->messages.size(), 1);
        }
        QCoreApplication::processEvents();
        // processEvents() leaves deferred deletions alone, so they are sent by hand; a window
        // closed or replaced late would otherwise go unnoticed.
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        QVERIFY2(WindowList == windows && shown.Widget()->window()->isVisible(), command);
        CloseAll();
    }
}

TAVRO_TEST(TFollowersTest)
#include "followerstest.moc"
