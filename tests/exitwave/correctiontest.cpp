/*
 * Tests a window that takes lens errors out of an electron wave as the user sets its number boxes.
 * The tests build a wave whose answer is known: a pure phase object, disturbed in Fourier space by
 * the errors that EnterErrors() later enters, so that a right correction brings the amplitude back
 * to 1. Correct() opens the wave and its correction window and leaves them in mSource and mWindow,
 * on which the small helpers act. Messages, questions, file paths and the log pass through
 * Recorded(). That and the global set-up are reset around each test, so that no run is inherited
 * from the test before.
 */
#include "core/numbers.h"
#include "core/openers.h"
#include "displayobjects/selection.h"
#include "documents/image3d.h"
#include "documents/imagestack.h"
#include "documents/reconstructionsetup.h"
#include "documents/waverun.h"
#include "exitwave/correctionwindow.h"
#include "exitwave/wave.h"
#include "fileformats/series.h"
#include "frame/imagewidget.h"
#include "frame/screen.h"
#include "support/imagewindows.h"
#include "support/recordinghost.h"

#include <QCheckBox>
#include <QDoubleSpinBox>
#include <QLabel>
#include <QTemporaryDir>

/// The window that corrects waves by eye.
class TCorrectionTest : public QObject {
    Q_OBJECT
private slots:
    void initTestCase() { SetWindowOpener(kPicture, OpenImageWindow); }
    void init();
    void cleanup();
    void typedNumbers();
    void phaseObject();
    void applyTwice();
    void wavesOfTwoRuns();
    void region();
    void closedSource();
    void steppedSource();
    void recreatedSeries();
    void experimentalImage();
    void parameterFiles();
    void calibratedWave();
    void seriesInFile();
    void forgottenValues();
    void refusals();

private:
    // Reads the label's text, so a comparison is only as fine as the decimals shown: 0.0 means
    // that the figure has been rounded to nothing. Text that isn't a number gives 0 too.
    double Figure(const char *name) const { return mWindow->findChild<QLabel *>(name)->text().toDouble(); }
    // The names are Qt object names of the window's children. If one is renamed there, findChild()
    // returns null here, and the compiler can't tell.
    void Set(const char *name, double value) const { mWindow->findChild<QDoubleSpinBox *>(name)->setValue(value); }
    double Value(const char *name) const { return mWindow->findChild<QDoubleSpinBox *>(name)->value(); }
    void Click(const char *name) const { mWindow->findChild<QAbstractButton *>(name)->click(); }
    void EnterErrors() const;
    void Correct(const TRef<TImage> &wave); ///< opens both windows

    // Both become null when Qt deletes their window. Each Correct() replaces them, so the helpers
    // reach only the window that was opened last.
    QPointer<TImageWindow> mSource;
    QPointer<TWindow> mWindow;
};

namespace {

using TPixel = std::complex<float>;

// Both terms make whole numbers of periods in 256 pixels, so the pattern goes on smoothly across
// the edges, as the Fourier transform assumes. The phase stays within -0.5 and 0.5, which is the
// range of 1 that phaseObject() expects.
double PhaseAt(int x, int y)
{
    return 0.3 * std::cos(TwoPi * (16 * x + 10 * y) / 256) + 0.2 * std::cos(TwoPi * (7 * x - 12 * y) / 256);
}

/// A thin object of 256 x 256 pixels, as it left the specimen.
TRef<TImage> PhaseObject()
{
    auto wave = TRef<TImage>::Adopt(new TImage(256, 256, nullptr, 90, kComplex64));
    for (int y = 0; y < 256; ++y)
        for (int x = 0; x < 256; ++x)
            wave->SetPixelValue(x, y, TPixel(std::polar(1.0, PhaseAt(x, y))));
    // Deliberately not in the unit of the window: 0.02 nm is the 0.2 Angstrom that the tests find
    // after opening.
    wave->SetCalibration(0.02, 0.02, kNanometre);
    wave->SetName("wave");
    return wave;
}

/// The same behind a lens with errors, for which the formula stands here once more.
TRef<TImage> DisturbedObject()
{
    const TRef<TImage> wave = PhaseObject();
    wave->array.FFT();
    auto *const spectrum = reinterpret_cast<TPixel *>(wave->array.Write());
    const double lambda = ElectronWavelength(300), degree = Pi / 180;
    for (int y = 0; y < 256; ++y)
        for (int x = 0; x < 256; ++x) {
            // Indices from 128 on stand for negative frequencies. 256 pixels of 0.2 Angstrom make
            // 51.2 Angstrom, so index 1 is 1/51.2 and index 255 is -1/51.2. The sign of ky is
            // turned because rows count downwards, while angles are taken anticlockwise.
            const double kx = (x < 128 ? x : x - 256) / 51.2, ky = -(y < 128 ? y : y - 256) / 51.2;
            const double k = std::hypot(kx, ky), angle = std::atan2(ky, kx);
            // Focus with twofold astigmatism, then threefold astigmatism, then coma. The 25 is
            // half of the 50 that EnterErrors() sets: the focus varies with direction from 30 - 25
            // = 5 to 30 + 25 = 55, a difference of 50. Adding 45 degrees puts the coma at -45.
            const double chi = Pi * lambda * k * k * (30 + 25 * std::cos(2 * (angle - 30 * degree)))
                               + TwoPi / 3 * lambda * lambda * k * k * k * 800 * std::cos(3 * (angle - 20 * degree))
                               + Pi * lambda * lambda * k * k * k * 400 * std::cos(angle + 45 * degree);
            spectrum[y * 256 + x] *= TPixel(std::polar(1.0, -chi));
        }
    wave->array.IFFT(true, true);
    wave->ValuesChanged();
    // Cleared so that phaseObject() can see Apply mark the wave as modified.
    wave->modified = false;
    return wave;
}

// The largest distance of any pixel in the complex plane. A constant phase factor counts as an
// error too, so a test that has put one on must take it off before calling this.
double DistanceFromObject(const TImage &wave)
{
    double largest = 0;
    for (int y = 0; y < 256; ++y)
        for (int x = 0; x < 256; ++x) {
            const float *const pixel = wave.array.PixelPtr(x, y);
            largest = std::max(largest, std::abs(std::complex<double>(pixel[0], pixel[1]) - std::polar(1.0, PhaseAt(x, y))));
        }
    return largest;
}

} // namespace

void TCorrectionTest::init()
{
    Recorded().Clear();
    ReconstructionSetup() = TReconstructionSetup();
    ReconstructionSetup().FreeImageTables();
}

void TCorrectionTest::cleanup()
{
    CloseAll();
    ReconstructionSetup() = TReconstructionSetup();
}

void TCorrectionTest::Correct(const TRef<TImage> &wave)
{
    mSource = Open(wave);
    // The answer has to be ready beforehand, because the dialog comes up while RunCommand() is
    // still at work.
    AcceptDialog();
    QVERIFY(mSource->RunCommand("doAberrationCorrection"));
    // A new window is the last in the list. If the command has opened none, the last one is of
    // another type and the cast gives null.
    mWindow = dynamic_cast<TAberrationCorrectionWindow *>(WindowList.last());
    QVERIFY(mWindow);
    QCOMPARE(mWindow->pos(), RoomForWindows().topLeft()); // larger than the screen of tests
}

// The errors of DisturbedObject(), as the window counts them. The two must be changed together, or
// no test gets its flat amplitude back.
void TCorrectionTest::EnterErrors() const
{
    Set("focusShiftMagnitude", 30);
    Set("twoFoldMagnitude", 50);
    Set("twoFoldAngle", 30);
    Set("threeFoldMagnitude", 800);
    Set("threeFoldAngle", 20);
    Set("comaMagnitude", 400);
    Set("comaAngle", -45);
}

/// With a point or, as many people write, a comma. One beyond the limits becomes the nearest one.
void TCorrectionTest::typedNumbers()
{
    Correct(DisturbedObject());
    // Name of the box, keys typed, and the text expected afterwards, which also has to be the
    // value. The text matters by itself: a comma must turn into a point, and a number that is cut
    // to a limit must be shown as the limit.
    const std::tuple<const char *, const char *, const char *> cases[] = {{"twoFoldMagnitude", "12.5", "12.5"},
                                                                          {"twoFoldMagnitude", "12,5", "12.5"},
                                                                          {"focusShiftMagnitude", "1500", "1000"},
                                                                          {"imageFocus", "-12000", "-10000.00"},
                                                                          {"twoFoldAngle", "-400", "-360.00"}};
    for (const auto &[name, typed, shown] : cases) {
        auto *const box = mWindow->findChild<QDoubleSpinBox *>(name);
        box->setValue(0);
        // Selected so that the keys replace the 0 instead of being added to it.
        box->selectAll();
        QTest::keyClicks(box, typed);
        QCOMPARE(box->text(), QString(shown));
        QCOMPARE(box->value(), QString(shown).toDouble());
    }
}

void TCorrectionTest::phaseObject()
{
    const TRef<TImage> wave = DisturbedObject();
    // Moves the phases to 2.5 to 3.5, across the jump at pi. Wrapped values would span nearly 2 pi
    // there, so a range of 1.0 below shows that the window deals with the jump.
    wave->array *= std::polar(1.f, 3.f);
    Correct(wave);
    QCOMPARE(wave->unitCode, int(kAngstrom));
    QCOMPARE(wave->samplingY, 0.2f);
    // The object has amplitude 1 everywhere. The lens errors have turned part of its phase into
    // amplitude, which is what these two figures measure before the correction.
    QCOMPARE(Figure("amplitudeStdv"), 0.0395);
    QCOMPARE(Figure("amplitudeMax"), 1.0878);
    EnterErrors();
    QCOMPARE(Figure("amplitudeStdv"), 0.0);
    QCOMPARE(Figure("amplitudeMax"), 1.0);
    QCOMPARE(Figure("phaseRange"), 1.0);
    // The smallest and the largest phase lie evenly about the factor's 3 radians: 2.5 + 3.5 = 6.
    QVERIFY(std::abs(Figure("phaseMin") + Figure("phaseMax") - 2 * 3) < 0.1);
    Click("applyPhasePlate");
    // The correction leaves the constant factor in the wave, but PhaseAt() doesn't know of it.
    wave->array *= std::polar(1.f, -3.f);
    QVERIFY(DistanceFromObject(*wave) < 1e-4);
    QVERIFY(wave->IsModified());
}

/// The set-up gets each error once, and errors as vectors.
void TCorrectionTest::applyTwice()
{
    TReconstructionSetup &setup = ReconstructionSetup();
    setup.AllocateImageTables(3);
    setup.seriesReady = true;
    // Exactly opposite to the twofold error that is entered later: with a twofold symmetry, 120
    // degrees and 30 degrees point opposite ways, so 50 and 50 add up to 0. Adding the magnitudes
    // as plain numbers would give 100.
    setup.microscope.astigmatism2 = 50;
    setup.microscope.astigmatism2Angle = 120;
    const float focus = setup.foundFocusTable[2];
    const TRef<TImage> wave = DisturbedObject();
    SetRunOf(*wave, setup);
    Correct(wave);
    Set("focusShiftMagnitude", 10);
    // Values in the window count from the wave as it was opened, not from the last Apply. After 10
    // and then 30 the set-up must have moved by 30, not by 40, and a third Apply with the same
    // values must add nothing.
    Click("applyPhasePlate");
    EnterErrors();
    Click("applyPhasePlate");
    Click("applyPhasePlate");
    QVERIFY(DistanceFromObject(*wave) < 1e-4);
    QCOMPARE(setup.foundFocusTable[2], focus + 30);
    QVERIFY(std::abs(setup.microscope.astigmatism2) < 1e-4);
    QVERIFY(std::abs(setup.microscope.coma - 400) < 1e-2);
    QVERIFY(std::abs(setup.microscope.comaAngle + 45) < 1e-3);
    // Another run has begun, of the same series.
    BeginRun();
    // From here on the set-up belongs to another run than the wave. Taking the focus back to 0
    // would shift the table by -30 if Apply still reached it, yet -460 and the coma of 400 must
    // stay.
    setup.foundFocusTable = {-500, -480, -460};
    Set("focusShiftMagnitude", 0);
    Click("applyPhasePlate");
    QCOMPARE(setup.foundFocusTable[2], -460.f);
    QVERIFY(std::abs(setup.microscope.coma - 400) < 1e-2);
}

/// Each has the images that it was found with, whatever becomes of another one or its copy.
void TCorrectionTest::wavesOfTwoRuns()
{
    TReconstructionSetup &setup = ReconstructionSetup();
    setup.seriesReady = true;
    setup.AllocateImageTables(3);
    std::vector<TRef<TImage>> waves;
    for (const char *const series : {"first_", "second_"}) {
        BeginRun();
        setup.baseName = series;
        // The size is read before the wave is added, so the first run begins at -300 and the
        // second at -400. This difference tells their images apart.
        setup.foundFocusTable = {-300.f - 100 * float(waves.size()), -250, -200};
        waves.push_back(DisturbedObject());
        SetRunOf(*waves.back(), setup);
    }
    const auto shown = [&](const TRef<TImage> &wave) {
        Correct(wave);
        Click("showLinearImage");
        // Returns a copy of the pixels, to be compared after further windows have been opened.
        return TArray(mWindow->findChild<TImageWidget *>("image")->image->array);
    };
    const auto areAlike = [](const TArray &a, const TArray &b) {
        return std::equal(a.Read(), a.Read() + a.count, b.Read(), [](float x, float y) { return std::abs(x - y) < 1e-3f; });
    };
    const TArray first = shown(waves[0]), second = shown(waves[1]);
    QVERIFY(!areAlike(first, second));
    QCOMPARE(Value("imageFocus"), -400.0);
    // Copied before the original is corrected, so it must go on giving the first image with the
    // set-up as it was then.
    const TRef<TImage> copy = TRef<TImage>::Adopt(new TImage(*waves[0]));
    for (const TRef<TImage> &wave : {waves[0], DisturbedObject()}) { // the last one has come from a file
        Correct(wave);
        EnterErrors();
        Click("applyPhasePlate");
        // The global set-up describes the second run by now. Neither the wave of the first run nor
        // one without a run may write its errors there.
        QCOMPARE(setup.microscope.coma, 0.f);
        QCOMPARE(setup.foundFocusTable[0], -400.f);
    }
    QVERIFY(areAlike(shown(waves[1]), second));
    QVERIFY(areAlike(shown(copy), first));
    copy->Modulus(); // no wave any more
    // Without a run of its own, an image gets the global set-up.
    QCOMPARE(&SetupOf(*copy), &setup);
    const TArray corrected = shown(waves[0]);
    // -300 of the first run plus the 30 that were corrected. The image stays the same, since what
    // the wave has lost its microscope has gained.
    QCOMPARE(Value("imageFocus"), -270.0); // from the plane that it lies in now
    QVERIFY(areAlike(corrected, first));
}

void TCorrectionTest::region()
{
    const TRef<TImage> wave = DisturbedObject();
    mSource = Open(wave);
    // Drawn before the correction window exists. Correct() opens the wave again, and the selection
    // has to be found there.
    mSource->SetSelectionRect({20, 30, 121, 90});
    Correct(wave);
    // The selection in the source and the region in the window must agree, and cutting out a
    // region must not change the sampling.
    const auto regionIs = [&](const IRect &rect) {
        const TImage &amplitude = *mWindow->findChild<TImageWidget *>("amplitude")->image;
        return mSource->selection->imageRect.ToIRect() == rect && amplitude.width == rect.Width()
               && qFuzzyCompare(amplitude.samplingX, 0.2f);
    };
    // The square takes the shorter side, 90 - 30 = 60. On opening it is put in the middle of the
    // longer side: 20 to 121 has its centre at 70.5, which gives 40 to 100.
    QVERIFY(regionIs({40, 30, 100, 90}));
    // A later change keeps the starting corner instead, so 10 to 110 becomes 10 to 70. A square
    // that sticks out is pushed back inside, and a tiny one of 20 by 15 grows to 32 by 32, moved
    // so that it ends at the image's edge.
    const struct {
        IRect selected, taken;
    } cases[] = {
        {{10, 20, 110, 80}, {10, 20, 70, 80}},
        {{-20, 200, 30, 250}, {0, 200, 50, 250}},
        {{230, 240, 250, 255}, {224, 224, 256, 256}},
    };
    for (const auto &[selected, taken] : cases) {
        mSource->selection->imageRect = DRect(selected);
        // Setting imageRect directly tells nobody, so the window has to be notified here.
        mSource->NotifySelectionChange();
        QVERIFY(regionIs(taken));
    }
    mSource->SetSelection(nullptr);
    mSource->NotifySelectionGone();
    QVERIFY(regionIs({0, 0, 256, 256}));
}

/// All goes on but Apply.
void TCorrectionTest::closedSource()
{
    Correct(DisturbedObject());
    mSource->close();
    EnterErrors();
    QCOMPARE(Figure("amplitudeStdv"), 0.0);
    QVERIFY(!mWindow->findChild<QAbstractButton *>("applyPhasePlate")->isEnabled());
    // The limits are given in falling order, which must work as well. They lie 60.5 apart; rounded
    // up to 61 steps, with both ends counted, that makes the width of 62.
    mWindow->findChild<QLineEdit *>("minFocus")->setText("25");
    mWindow->findChild<QLineEdit *>("maxFocus")->setText("-35.5");
    const int before = WindowList.size();
    Click("checkFocus");
    QCOMPARE(WindowList.size(), before + 1);
    QCOMPARE(WindowList.last()->ShownImage()->width, 62);
}

/// The wave is corrected, not what its window shows by now.
void TCorrectionTest::steppedSource()
{
    const auto stack = TRef<TImageStack>::Adopt(new TImageStack);
    for (int i = 0; i < 2; ++i)
        stack->AddImage(new TStackImage(*DisturbedObject(), stack.Get()));
    const TRef<TImage> first(stack->GetImage(0)), second(stack->GetImage(1));
    stack->SelectImage(0);
    Correct(first);
    EnterErrors();
    // The source window now shows the second image, while the correction window was opened for the
    // first.
    stack->SetCurrentImage(1);
    Click("applyPhasePlate");
    QVERIFY(DistanceFromObject(*first) < 1e-4);
    QVERIFY(DistanceFromObject(*second) > 0.01);

    // The sections of a volume are shown by one image.
    const TRef<TImage3D> volume = PropagateExitWave(*DisturbedObject(), 0, 10, 10, 300, 0.2f, 0.2f);
    volume->SetSection(0);
    // Unlike the stack, the volume has one image object whose pixels change with the section.
    // Holding on to that object isn't enough to know the wave, so Apply must refuse with a message
    // while another section is shown, and work again once the first is back.
    Correct(TRef<TImage>(volume->SectionImage()));
    EnterErrors();
    volume->SetSection(1);
    Click("applyPhasePlate");
    QCOMPARE(Recorded().messages.size(), 1);
    QVERIFY(DistanceFromObject(*volume->GetSection(1)) > 0.01);
    volume->SetSection(0);
    Click("applyPhasePlate");
    QVERIFY(DistanceFromObject(*volume->GetSection(0)) < 1e-4);
}

/// The corrected wave, with the errors that it has lost in the microscope, gives the images
/// that it gave before.
void TCorrectionTest::recreatedSeries()
{
    QTemporaryDir folder;
    TReconstructionSetup &setup = ReconstructionSetup();
    setup.seriesReady = true;
    setup.baseName = "img_";
    setup.firstNumber = 7;
    setup.numberFormat = 1;
    setup.increment = 2;
    // The damping by a convergent beam depends on the aberrations themselves. Only without it can
    // errors move from the wave to the microscope and leave the images unchanged.
    setup.microscope.convergence = 0;
    setup.microscope.astigmatism2 = 60; // as a run or an earlier correction has it
    setup.AllocateImageTables(2);
    setup.foundFocusTable = {-300, -250};
    Correct(DisturbedObject());
    const auto write = [&](const QString &name) {
        // The path that the file dialog will give. The number is put in before the extension, and
        // the point within "before.1_" must not be taken for the start of one.
        Recorded().paths = QStringList(folder.filePath(name + ".raw"));
        Click("recreateFocusSeries");
    };
    const auto read = [&](const QString &name) {
        QFile file(folder.filePath(name));
        file.open(QIODevice::ReadOnly);
        return file.readAll();
    };
    const auto isNear = [](float x, float y) { return std::abs(x - y) < 1e-3f; };
    const auto areAlike = [&](const QByteArray &before, const QByteArray &after) {
        const auto *const a = reinterpret_cast<const float *>(before.data());
        const auto *const b = reinterpret_cast<const float *>(after.data());
        return std::equal(a, a + 256 * 256, b, isNear);
    };
    write("before.1_");
    Click("showLinearImage");
    const TArray pane = mWindow->findChild<TImageWidget *>("image")->image->array;
    const QByteArray shown(reinterpret_cast<const char *>(pane.Read()), 256 * 256 * 4);
    // A region shows what lies there, and what the lens has spread into it.
    for (const IRect &region : {IRect(190, 60, 254, 124), IRect(100, 60, 164, 124)}) {
        mSource->selection->imageRect = DRect(region);
        mSource->NotifySelectionChange();
        // The expected part is cut from the image of the whole field. Calculating from the region
        // alone would differ near its edges, where the surroundings contribute.
        const TArray part = mWindow->findChild<TImageWidget *>("image")->image->array, expected(pane, region);
        QVERIFY(std::equal(part.Read(), part.Read() + part.count, expected.Read(), isNear));
    }
    EnterErrors();
    Click("applyPhasePlate");
    // A flag left standing must not end the new job, which has to reach "Finished".
    StopFlag = true; // of an earlier job
    write("after_");
    QVERIFY(Recorded().log.contains("Finished"));
    // Numbers run on from firstNumber one by one: 07 and 08, although the increment is 2.
    for (const char *const number : {"07.raw", "08.raw"}) {
        const QByteArray before = read(QString("before.1_") + number), after = read(QString("after_") + number);
        QCOMPARE(before.size(), 256 * 256 * 4);
        QCOMPARE(after.size(), before.size());
        QVERIFY(areAlike(before, after));
    }
    QVERIFY(areAlike(read("before.1_07.raw"), shown));
    // The focus values -300 and -250 must show, or the comparisons above would also pass with one
    // image written twice.
    QVERIFY(read("before.1_07.raw") != read("before.1_08.raw"));

    Recorded().Clear();
    // The files of the last call exist by now, so the user is asked, and the answer no must leave
    // the job undone.
    Recorded().answers = {false};
    write("after_");
    QCOMPARE(Recorded().questions.size(), 1);
    QVERIFY(!Recorded().log.contains("Finished"));
    // A plain file where the path needs a folder, so that writing has to fail.
    QFile file(folder.filePath("file"));
    QVERIFY(file.open(QIODevice::WriteOnly));
    write("file/below_");
    QCOMPARE(Recorded().messages.size(), 1);
    QVERIFY(!Recorded().log.contains("Finished"));
}

// Three images that are 1 in the columns below 128 and brighter beyond: 3, 5 and 7 by default. The
// brightness tells which image is shown, and the ratio of the halves by what it was divided.
static TRef<TImageStack> SeriesOfWidth(int width, int brightest = 7)
{
    auto stack = TRef<TImageStack>::Adopt(new TImageStack);
    for (int value = brightest - 4; value <= brightest; value += 2) {
        const auto image = NewImage(width, 256, "", [value](int x, int) { return x < 128 ? 1 : value; });
        stack->AddImage(new TStackImage(*image, stack.Get()));
    }
    return stack;
}

/// It lies where the wave does, also when an area was drawn, whose mean counts.
void TCorrectionTest::experimentalImage()
{
    TReconstructionSetup &setup = ReconstructionSetup();
    setup.seriesReady = setup.multiImage = setup.stackIsUnsaved = true;
    setup.baseName = "series";
    setup.AllocateImageTables(3);
    setup.foundFocusTable = {-300, -200, -100};
    setup.lastNumber = 2;
    setup.reconstructionRect = DRect(0, 0.5, 1, 1);
    setup.seriesStack = SeriesOfWidth(256);
    Correct(DisturbedObject());
    const auto *const pane = mWindow->findChild<TImageWidget *>("image");
    QVERIFY(!pane->image);
    QCOMPARE(Value("imageFocus"), -300.0);
    Click("showExperimentalImage");
    // Divided by 3, the mean of the bright half, which is the area drawn. The mean of the whole
    // image would be 2 and give 0.5.
    QCOMPARE(pane->image->array.ValueAt(50, 9), 1.f / 3);
    QCOMPARE(pane->image->array.ValueAt(150, 9), 1.f);
    // The nearest focus counts: -120 is 20 from -100 and 80 from -200, so the third image appears,
    // with its 7.
    Set("imageFocus", -120);
    QCOMPARE(pane->image->array.ValueAt(50, 9), 1.f / 7);
    Click("showLinearImage");
    // With both kinds switched on they share the pane: this pixel still comes from the experiment,
    // the one at 50 is calculated. The limit of 0.8 tells them apart, as the experimental 1/7
    // would be 0.86 away from 1.
    QCOMPARE(pane->image->array.ValueAt(150, 9), 1.f);
    const float calculated = pane->image->array.ValueAt(50, 9);
    QVERIFY(std::abs(calculated - 1) < 0.8f);
    Click("showExperimentalImage");
    Click("showLinearImage");
    QVERIFY(!pane->image);

    // 300 pixels wide, against 256 of the wave. Such a series can't be laid over it, and the pane
    // stays black.
    setup.seriesStack = SeriesOfWidth(300); // which has given another wave
    Correct(DisturbedObject());
    Click("showExperimentalImage");
    QCOMPARE(mWindow->findChild<TImageWidget *>("image")->image->array.Max(), 0.f);
}

/// It is read again when it is wanted, and nothing else passes for it. One that no file holds stays in memory.
void TCorrectionTest::seriesInFile()
{
    QTemporaryDir folder;
    TReconstructionSetup setup;
    setup.seriesReady = setup.multiImage = true;
    setup.baseName = "series";
    setup.AllocateImageTables(3);
    setup.lastNumber = 2;
    setup.fileFormat = kFromMRC;
    setup.seriesPath = folder.filePath("series.mrc");
    setup.seriesStack = SeriesOfWidth(256);
    for (int i = 0; i < 3; ++i)
        setup.imageContents.push_back(ContentOf(*setup.seriesStack->GetImage(i)));
    const auto write = [&](const TRef<TImageStack> &stack) {
        QCOMPARE(stack->SaveAsMRC(setup.seriesPath, TExistingFiles::kReplace), TSaveResult::kWritten);
    };
    write(setup.seriesStack);
    const TRef<TImage> saved = DisturbedObject(), unsaved = DisturbedObject();
    // SetRunOf() takes the set-up as it is at that moment. The saved run lets go of its stack and
    // relies on the file, while the unsaved one keeps the images in memory.
    SetRunOf(*saved, setup);
    setup.stackIsUnsaved = true;
    SetRunOf(*unsaved, setup);
    QVERIFY(!SetupOf(*saved).seriesStack && SetupOf(*unsaved).seriesStack);

    const auto shows = [this](const TRef<TImage> &wave) {
        Correct(wave);
        Click("showExperimentalImage");
        const TRef<TImage> shown = mWindow->findChild<TImageWidget *>("image")->image;
        // No area is drawn here, so the first image is divided by its whole mean: 1 / ((1 + 3) /
        // 2) = 0.5.
        return shown && shown->array.ValueAt(50, 9) == 0.5f;
    };
    QVERIFY(shows(saved) && shows(unsaved));
    const auto single = TRef<TImageStack>::Adopt(new TImageStack);
    single->AddImage(new TStackImage(*setup.seriesStack->GetImage(0), single.Get()));
    // The same size with other values (5, 7 and 9), a file with the first image only, and no file
    // at all. Each has its own message.
    const std::pair<TRef<TImageStack>, const char *> others[] = {{SeriesOfWidth(256, 9), "no longer the image"},
                                                                 {single, "holds a single image"},
                                                                 {nullptr, "series.mrc"}};
    for (const auto &[stack, message] : others) {
        Recorded().messages.clear();
        QFile::remove(setup.seriesPath);
        if (stack)
            write(stack);
        // The order matters: the saved wave comes last, so mWindow is its window when the box is
        // checked below.
        QVERIFY(shows(unsaved) && !shows(saved));
        QVERIFY(!mWindow->findChild<QCheckBox *>("showExperimentalImage")->isChecked());
        QCOMPARE(Recorded().messages.size(), 1);
        QVERIFY2(Recorded().messages[0].contains(message), qPrintable(Recorded().messages[0]));
    }
}

/// Those that weren't applied stay in the log, as the file has them.
void TCorrectionTest::forgottenValues()
{
    QTemporaryDir folder;
    const QString path = folder.filePath("a.txt");
    for (const bool isApplied : {true, false}) {
        Correct(DisturbedObject());
        EnterErrors();
        Recorded().paths = QStringList(path);
        Click("saveParameters");
        if (isApplied)
            Click("applyPhasePlate");
        // Emptied just before closing, so that only what the closing itself writes is compared
        // with the file.
        Recorded().log.clear();
        mWindow->close();
        QFile file(path);
        QVERIFY(file.open(QIODevice::ReadOnly));
        QCOMPARE(Recorded().log.contains(file.readAll()), !isApplied);
    }
}

void TCorrectionTest::parameterFiles()
{
    QTemporaryDir folder;
    // A letter beyond ASCII and a space, which the path must survive both in saving and in
    // loading.
    QVERIFY(QDir(folder.path()).mkdir("März 3"));
    const QString path = folder.filePath("März 3/a.txt");
    Correct(DisturbedObject());
    EnterErrors();
    Recorded().paths = QStringList(path);
    Click("saveParameters");
    for (const char *const name : {"focusShiftMagnitude", "twoFoldMagnitude", "comaAngle"})
        Set(name, 0);
    Recorded().paths = QStringList(path);
    Click("loadParameters");
    QCOMPARE(Recorded().messages, QStringList());
    QCOMPARE(Value("focusShiftMagnitude"), 30.0);
    QCOMPARE(Value("comaAngle"), -45.0);
    QCOMPARE(Figure("amplitudeStdv"), 0.0);

    // Of a damaged file nothing counts.
    QFile file(path);
    QVERIFY(file.open(QIODevice::ReadOnly));
    const QByteArray text = file.readAll();
    file.close();
    QVERIFY(text.startsWith("Sampling [Angstrom]:\t\t0.2000\nMicroscope Voltage [kV]:\t300\n"));
    // Takes its text by value, because replace() changes the array in place and the original is
    // needed for the next case.
    const auto changed = [](QByteArray from, const char *what, const char *to) { return from.replace(what, to); };
    // Each damaged text also carries this other sampling, which is valid in itself. Had a file
    // been taken over in part before its fault was found, 0.3 would show up in the set-up.
    const QByteArray other = changed(text, "0.2000", "0.3000");
    for (const QByteArray &damaged :
         {other.left(other.indexOf("Corrected Coma")), changed(other, "[kV]:\t300", "[kV]:\t0"),
          changed(other, "Aperture [1/Angstrom]:\t\t1", "Aperture [1/Angstrom]:\t\t-1"),
          changed(other, "0.3000", "nan"), changed(other, "Plane [Angstrom]:", "Plane")}) {
        QVERIFY(file.open(QIODevice::WriteOnly));
        file.write(damaged);
        file.close();
        Recorded().Clear();
        Recorded().paths = QStringList(path);
        Click("loadParameters");
        QCOMPARE(Recorded().messages.size(), 1);
        QCOMPARE(ReconstructionSetup().sampling, 0.2f);
        QCOMPARE(Figure("amplitudeStdv"), 0.0);
    }
    Recorded().Clear();
    Recorded().paths = QStringList(path + "/below.txt");
    Click("saveParameters");
    QCOMPARE(Recorded().messages.size(), 1);
}

/// In its own window, after which a sampling that is loaded still counts.
void TCorrectionTest::calibratedWave()
{
    QTemporaryDir folder;
    const TRef<TImage> wave = DisturbedObject();
    Correct(wave);
    // One path for saving and one for loading. The file is written before the calibration changes
    // and so holds 0.2.
    Recorded().paths = QStringList{folder.filePath("a.txt"), folder.filePath("a.txt")};
    Click("saveParameters");
    wave->SetCalibration(0.03125, 0.0625, kNanometre);
    // The window follows the new calibration by way of the event loop, so the test has to wait for
    // it.
    QTRY_COMPARE(mWindow->findChild<TImageWidget *>("amplitude")->image->samplingY, 0.625f);
    // First the new calibration, 0.3125 by 0.625 Angstrom, then the 0.2 from the file. The loaded
    // value is that of x, and y keeps its ratio to it, which gives 0.4.
    for (const float sampling : {0.3125f, 0.2f}) {
        Click("applyPhasePlate");
        QCOMPARE(wave->samplingX, sampling);
        QCOMPARE(wave->samplingY, 2 * sampling);
        QCOMPARE(wave->unitCode, int(kAngstrom));
        Click("loadParameters");
    }
}

void TCorrectionTest::refusals()
{
    const TRef<TImage> wave = PhaseObject();
    // A spectrum is no wave to correct, so the command must answer with a message.
    wave->FFT();
    mSource = Open(wave);
    const int before = WindowList.size();
    mSource->RunCommand("doAberrationCorrection");
    QCOMPARE(Recorded().messages.size(), 1);
    // A microscope without voltage keeps its dialog, which is then cancelled.
    wave->IFFT(true);
    // A voltage of 0 must not be accepted: no window opens, and the set-up keeps its 300.
    AcceptDialog({{"voltage", "0"}});
    mSource->RunCommand("doAberrationCorrection");
    QCOMPARE(WindowList.size(), before);
    QCOMPARE(ReconstructionSetup().microscope.voltage, 300.f);
}

TAVRO_TEST(TCorrectionTest)
#include "correctiontest.moc"
