/*
 * Runs the commands of an image window on small synthetic pictures whose results can be worked out
 * by hand, and compares pixels, names, units, log text and files with those numbers. A test opens
 * a source, lets Result run a command by its name and examines the image that comes back, where
 * null stands for no new image. Dialogs get their answers before the command that opens them. The
 * tests share globals such as FrontImageWindow, PhysicalMemorySize and Recorded(), so what one
 * test changes must be put back before the next. Stacks are tried both in memory and on disk.
 */
#include "core/lists.h"
#include "core/openers.h"
#include "core/programstate.h"
#include "core/report.h"
#include "displayobjects/mask.h"
#include "displayobjects/selection.h"
#include "documents/image3d.h"
#include "documents/imagestack.h"
#include "fileformats/mrc.h"
#include "frame/commands.h"
#include "imagewindow/imageproperties.h"
#include "imagewindow/imagewindow.h"
#include "processing/geometry.h"
#include "support/imagewindows.h"
#include "support/recordinghost.h"
#include "support/test.h"
#include "volumes/stackmaps.h"

#include <QAction>
#include <QTemporaryDir>

#include <cmath>
#include <limits>

namespace {

/// 16 waves along x.
TRef<TImage> Wave()
{
    // The period is 512 / 16 = 32 pixels, a whole number of times across the width, so the
    // transform has sharp peaks: 10 × 512 × 512 = 2,621,440 at zero and 3 / 2 × 512 × 512 =
    // 393,216 at 16 pixels to either side.
    return NewImage(512, 512, "Wave", [](int x, int) { return 10 + 3 * std::cos(2 * M_PI * 16 * x / 512); });
}

/// Images of 32 × 32 ones, twos, threes and so on.
TRef<TImageStack> NewStack(int count = 3)
{
    // Constant images make a transform easy to predict: its only value is at zero frequency, the
    // constant times the number of pixels.
    auto stack = TRef<TImageStack>::Adopt(new TImageStack);
    for (int i = 1; i <= count; ++i)
        stack->AddImage(new TStackImage(*NewImage(32, 32, "Source", [i](int, int) { return i; }), stack.Get()));
    stack->SetName("Series");
    return stack;
}

} // namespace

/// What the commands of an image window make of each kind of image.
class TImageCommandsTest : public QObject {
    Q_OBJECT

private slots:
    // Needed once before any test opens a picture, as it says which function makes the window for
    // this kind of document.
    void initTestCase() { SetWindowOpener(kPicture, OpenImageWindow); }
    void init() { Recorded().Clear(); }
    // Windows left open would change FrontImageWindow and the size of WindowList for the next
    // test.
    void cleanup() { CloseAll(); }

    /// Two pixels of what each command makes of the wave: the one that stands for its
    /// frequency in a transform, and the next.
    void everyCommand_data()
    {
        QTest::addColumn<QString>("title");
        QTest::addColumn<double>("first");
        QTest::addColumn<double>("second");
        // A cosine of amplitude 3 splits into two halves of 1.5 per pixel. The mean of half a sine
        // arch is 2 / π, which is what a sine-shaped window leaves of a wave along one axis.
        const double peak = 1.5 * 512 * 512, sine = 2 / M_PI;
        // The tag of a row is also the name of the command, which everyCommand reads back with
        // currentDataTag.
        QTest::newRow("doCommandFFT") << "Fourier Transform of " << peak << 0.0;
        QTest::newRow("doPowerSpectrum") << "Power Spectrum of " << peak * peak << 0.0;
        // Both axes are windowed, hence the square of 2 / π. One step beside the peak, half a sine
        // arch has 1 / (4 × 1² - 1) = 1/3 of its middle coefficient.
        QTest::newRow("doCircular_Masked_FFT")
            << "Circular Masked FFT of " << peak * sine * sine << peak * sine * sine / 3;
        // A Hanning window has the mean 1/2 along each axis, so 1/4 remains. Its neighbouring
        // coefficient is half the middle one, which gives 1/8.
        QTest::newRow("doHanning_Masked_FFT") << "Hanning Masked FFT of " << peak / 4 << peak / 8;
    }
    void everyCommand()
    {
        QFETCH(QString, title);
        QFETCH(double, first);
        QFETCH(double, second);
        const TImage *const result = Result(Open(Wave()), QTest::currentDataTag());
        // QVERIFY leaves the method when it fails, so the lines below can use the pointer.
        QVERIFY(result);
        QCOMPARE(result->name, title + "Wave");
        // Zero frequency is at (256, 256), so the wave of 16 periods is at x = 256 + 16 = 272.
        QVERIFY(std::abs(result->GetModulusAt(272, 256) / first - 1) < 0.005);
        // The second value may be 0, so its error is measured against the first one instead of by
        // a quotient.
        QVERIFY(std::abs(result->GetModulusAt(273, 256) - second) < 0.005 * first);
    }

    // Checks every pixel of the plain transform, then goes back from the whole of it and from its
    // middle.
    void transformsAWaveAndBack()
    {
        const auto wave = Wave();
        TImage *const transform = Result(Open(wave), "doCommandFFT");
        QVERIFY(transform);
        QCOMPARE(transform->unitX, QString("1/Pixels"));
        for (int y = 0; y < 512; ++y) {
            for (int x = 0; x < 512; ++x) {
                const int u = std::abs(x - 256);
                // The row y = 256 holds what is constant along y. In it the mean gives 10 ×
                // 262,144 at u = 0 and the wave 1.5 × 262,144 at u = 16 on both sides. Everything
                // else must vanish.
                const double expected = y != 256 ? 0 : u == 0 ? 2'621'440 : u == 16 ? 393'216 : 0;
                QVERIFY(std::abs(transform->GetModulusAt(x, y) - expected) < 0.5);
            }
        }

        auto *const window = dynamic_cast<TImageWindow *>(transform->widget);
        // This comes before the selection is set, because a selection limits the inverse transform
        // to its part.
        const TImage *const back = Result(window, "doCommandIFFT");
        QVERIFY(back && !back->isComplex && back->InRealSpace());
        for (int x = 0; x < 512; ++x)
            QVERIFY(std::abs(back->GetModulusAt(x, 300) - wave->GetModulusAt(x, 300)) < 1e-5);

        // The middle of a transform gives the same wave on fewer, brighter pixels.
        window->SetSelectionRect({192, 192, 320, 320});
        const TImage *const coarse = Result(window, "doCommandIFFT");
        QCOMPARE(QSize(coarse->width, coarse->height), QSize(128, 128));
        // 128 pixels cover the width of 512, so pixel x lies at 4x of the wave. The inverse
        // divides by 128 × 128 instead of 512 × 512 pixels, which makes the values 16 times as
        // large. The row doesn't matter, as the wave is constant along y.
        for (int x = 0; x < 128; ++x)
            QVERIFY(std::abs(coarse->GetModulusAt(x, 70) - 16 * wave->GetModulusAt(4 * x, 300)) < 1e-3);
    }

    /// What the masks over the transform of a whole image let through, its source shows.
    void linksATransform()
    {
        const auto wave = Wave();
        TImageWindow *const window = Open(wave);
        const TImage *const transform = Result(window, "doCommandLinked_Fourier_Transform");
        QCOMPARE(transform->name, QString("Linked Fourier Transform of Wave"));
        window->UpdateMenus();
        // A window that already has its linked transform must not offer a second one.
        QVERIFY(!window->MenuAction("actionLinked_Fourier_Transform")->isEnabled());

        // The command has just brought the window of the transform to the front.
        TImageWindow *const linked = FrontImageWindow;
        auto *const mask = new TSpotMask(linked);
        mask->spotOffset = {16, 0};
        mask->SetSelected(false);
        linked->AddDisplayObject(mask);
        // The link must exist before NotifyChange, or the window would not hear of the mask.
        LinkListeners(mask, linked, Code("cMsk"));
        mask->NotifyChange();
        // The spot at 16 lets the wave through but not zero frequency, so the mean of 10 is gone
        // and 3 cos(2πx / 32) remains in the source itself.
        for (int x = 0; x < 512; ++x)
            QVERIFY(std::abs(wave->PixelValue(x, 9) - 3 * std::cos(2 * M_PI * x / 32)) < 1e-4);
        // Clear acts on what is selected, so the mask has to be selected first. Without masks the
        // source is whole again: 10 + 3 = 13 at x = 0.
        mask->SetSelected(true);
        linked->RunCommand("doCommandClear");
        QVERIFY(std::abs(wave->PixelValue(0, 9) - 13) < 1e-4);
    }

    /// The zero frequency is the sum of what was transformed.
    void worksOnTheSelectedPart()
    {
        const auto ramp = NewImage(64, 64, "Source", [](int x, int y) { return x + y; });
        TImageWindow *const window = Open(ramp);
        window->ResetZoom();
        // Adds x + y, the value of the ramp, over the pixels that the given condition accepts.
        // This is the expected zero frequency for any shape.
        const auto sum = [&](const std::function<bool(int x, int y)> &counts) {
            double sum = 0;
            for (int y = 0; y < 64; ++y)
                for (int x = 0; x < 64; ++x)
                    sum += counts(x, y) ? x + y : 0;
            return sum;
        };
        const auto isCloseTo = [](double value, double expected) {
            return std::abs(value / expected - 1) < 1e-5;
        };

        window->SetSelectionRect({10, 20, 26, 36});
        // The right and lower edges don't count, so the part has 16 × 16 pixels. Their mean is
        // 17.5 + 27.5 = 45 and their sum 256 × 45 = 11,520.
        const auto inRect = [](int x, int y) { return x >= 10 && x < 26 && y >= 20 && y < 36; };
        const TImage *result = Result(window, "doCommandFFT");
        QCOMPARE(result->width, 16);
        QVERIFY(isCloseTo(result->GetModulusAt(8, 8), sum(inRect)));

        // Only the plain transform sees the shape of a polygon.
        auto *const triangle = new TPolygonSelection(QPoint(10, 20), window);
        for (const QPoint &vertex : {QPoint(26, 20), QPoint(10, 36), QPoint(10, 20)})
            triangle->AddVertex(vertex);
        window->SetSelection(triangle);
        result = Result(window, "doCommandFFT");
        QCOMPARE(result->width, 16);
        const auto inside = [&](int x, int y) { return inRect(x, y) && triangle->Contains(QPoint(x, y), false); };
        // Makes sure that the two sums differ enough to tell the cases apart. The triangle holds
        // 5,440 without the pixels on its slanted edge and 6,130 with them, about half of 11,520.
        QVERIFY(sum(inside) < 0.6 * sum(inRect));
        QVERIFY(isCloseTo(result->GetModulusAt(8, 8), sum(inside)));
        result = Result(window, "doPowerSpectrum");
        // The power spectrum takes the whole bounding rectangle, and its value is the square of
        // the sum.
        QVERIFY(isCloseTo(result->GetModulusAt(8, 8), sum(inRect) * sum(inRect)));

        // This selection lies wholly outside the 64 × 64 pixels, which leaves nothing to
        // transform.
        window->SetSelection(new TSelection(IRect(70, 70, 80, 80), window));
        QVERIFY(!Result(window, "doCommandFFT"));
    }

    // A command on a stack in memory handles all images at once, whichever one is shown, and gives
    // a new stack that begins at its first image. The sources stay unchanged.
    void worksOnAllOfAStackInMemory()
    {
        const auto stack = NewStack();
        stack->Show();
        auto *const window = dynamic_cast<TImageWindow *>(stack->window);
        stack->SetCurrentImage(2);
        window->SetSelectionRect({0, 0, 16, 16});
        for (const char *command : {"doCommandFFT", "doHanning_Masked_FFT", "doCircular_Masked_FFT"}) {
            const auto *const result = dynamic_cast<TStackImage *>(Result(window, command));
            QVERIFY(result && result->stack->Count() == 3 && result->stack->currentIndex == 0);
            QVERIFY(result->name.endsWith(" of Series") && result->stack->title == result->name);
            // The selected part has 16 × 16 = 256 pixels of the value i + 1, so zero frequency is
            // 256, 512 and 768 for all three commands.
            for (int i = 0; i < 3; ++i) // the windows keep the mean
                QCOMPARE(result->stack->GetImage(i)->GetModulusAt(8, 8), 256.0f * (i + 1));
        }
        QCOMPARE(stack->GetImage(1)->GetModulusAt(3, 3), 2.0f);
        QVERIFY(stack->GetImage(1)->InRealSpace());

        // The transforms of the last command in the loop, each of 16 × 16 pixels.
        auto *const transforms = FrontImageWindow.data();
        const TImage *const back = Result(transforms, "doCommandIFFT");
        QVERIFY(!back->isComplex);
        QCOMPARE(back->GetModulusAt(3, 3), 1.0f);

        // The middle of the transforms gives the same constants on fewer, brighter pixels.
        transforms->SetSelectionRect({4, 4, 12, 12});
        const auto *const coarse = dynamic_cast<TStackImage *>(Result(transforms, "doCommandIFFT"));
        QVERIFY(coarse && coarse->width == 8);
        // 8 × 8 of 16 × 16 values are used, so the constants grow by 256 / 64 = 4 and become 4, 8
        // and 12.
        for (int i = 0; i < 3; ++i)
            for (int x = 0; x < 8; ++x)
                QCOMPARE(coarse->stack->GetImage(i)->PixelValue(x, 3), 4.0f * (i + 1));

        const auto large = NewStack(1000);
        large->Show();
        const int windows = WindowList.size();
        // The function asks for a stop as soon as it is first called. The number of windows must
        // then stay the same, so a stopped command shows no partly finished stack.
        TImageCommand{"Stopped ", "Stopped", [](TImage &) { StopFlag = true; }}(*FrontImageWindow);
        QCOMPARE(WindowList.size(), windows);
    }

    // A stack on disk may be too large to be transformed in memory, so the command asks whether to
    // take the shown image or to write all results into a new file. Only the first choice gives a
    // new image.
    void asksWhatOfAStackOnDisk()
    {
        QTemporaryDir folder;
        QCOMPARE(NewStack()->SaveAsMRC(folder.filePath("series.mrc")), TSaveResult::kWritten);
        // With a memory of one byte the constructor leaves the images in their file. The true size
        // comes back right after it, so that nothing else is affected.
        const quint64 memory = std::exchange(PhysicalMemorySize, 1);
        const auto stack = TRef<TImageStack>::Adopt(new TImageStack(folder.filePath("series.mrc")));
        PhysicalMemorySize = memory;
        QVERIFY(stack->fileBacked);
        stack->Show();
        stack->SetCurrentImage(1);
        auto *const window = dynamic_cast<TImageWindow *>(stack->window);

        CancelDialog();
        QVERIFY(!Result(window, "doCommandFFT"));
        AcceptDialog({{"image", {}}});
        const TImage *const result = Result(window, "doCommandFFT");
        QCOMPARE(result->name, QString("Fourier Transform of series.mrc"));
        // The shown image has the index 1 and the value 2, so the sum is 32 × 32 × 2 = 2048.
        QCOMPARE(result->GetModulusAt(16, 16), 2048.0f);
        QVERIFY(Result(window, "doCircular_Masked_FFT")); // unasked
        QCOMPARE(QDir(folder.path()).entryList(QDir::Files), QStringList("series.mrc"));

        // Into the folder of the source, whatever was opened since.
        DefaultOpenDirectory = folder.filePath("series.mrc/below");
        AcceptDialog();
        QVERIFY(!Result(window, "doCommandFFT"));
        QVERIFY(Recorded().log.contains("series_FFT.mrc:  Adding to MRC FIle: Image # 3 of a total of 3\n"));
        TImageStack transforms(folder.filePath("series_FFT.mrc"));
        QCOMPARE(transforms.Count(), 3);
        // The first number stored for each image is its zero frequency, 32 × 32 = 1024 times the
        // constant.
        for (int i = 0; i < 3; ++i)
            QCOMPARE(transforms.GetImage(i)->array.Read()[0], 1024.0f * (i + 1));
        // Going through all images must not change which one is shown.
        QCOMPARE(stack->currentIndex, 1);

        RunOnStack(*stack, "Stopped", [](TImage &) { StopFlag = true; });
        // The stop takes effect after the first image, and the file that was begun doesn't stay
        // behind.
        QVERIFY(Recorded().log.endsWith("Image # 1 of a total of 3\n---- Canceled ----\n"));
        QVERIFY(!QFile::exists(folder.filePath("series_Stopped.mrc")));
        DefaultOpenDirectory.clear();
    }

    /// The user is asked for a file then, and a script gets the message.
    void resultsThatCantLieBesideTheirStack()
    {
        QTemporaryDir folder;
        // The source already bears the name that the result of "FFT" gets for a stack named
        // "series", so the two collide.
        const QString path = folder.filePath("series_FFT.mrc"), chosen = folder.filePath("chosen.mrc");
        QCOMPARE(NewStack()->SaveAsMRC(path), TSaveResult::kWritten);
        const quint64 memory = std::exchange(PhysicalMemorySize, 1);
        TImageStack stack(path);
        PhysicalMemorySize = memory;
        stack.SetName("series");
        const auto nothing = [](TImage &) {};
        const auto enlarged = [](TImage &image) { PadWithConstant(image, 4096, 4096, 0, 0); };

        Recorded().messages.clear();
        // One place lies below a file and the other in a folder that doesn't exist. Neither can
        // take a new file.
        for (const char *const place : {"series_FFT.mrc/series.mrc", "gone/series.mrc"}) {
            stack.origin.path = folder.filePath(place);
            // The first answer can't be created either, as it lies below a file. The question then
            // comes again with the name of that answer, and the second one succeeds.
            Recorded().paths = QStringList{path + "/below.mrc", chosen};
            QVERIFY(RunOnStack(stack, "FFT", nothing));
            QCOMPARE(Recorded().proposed, QDir::homePath() + "/below.mrc"); // asked again
            QCOMPARE(TImageStack(chosen).Count(), 3);
            // Takes the message off the list, so that the check after the loop finds it empty.
            QVERIFY(Recorded().messages.takeFirst().endsWith("The result is in\n" + chosen));
            QVERIFY(QFile::remove(chosen));
            // Both answers are used up by now, so the question ends without a path and the run
            // fails without a message.
            QVERIFY(!RunOnStack(stack, "FFT", nothing)); // cancelled
        }
        stack.origin.path = path;
        QVERIFY(!RunOnStack(stack, "FFT", nothing)); // would replace its own file
        QCOMPARE(Recorded().proposed, QDir::homePath() + "/series_FFT.mrc");
        // Ten million images of 4096 × 4096 pixels need about 670 terabytes at four bytes a pixel.
        // The true number of three comes back below, before the next run.
        stack.offsets.resize(10'000'000);
        QVERIFY(!RunOnStack(stack, "Large", enlarged)); // no disk holds so much
        QCOMPARE(Recorded().proposed, QDir::homePath() + "/series_Large.mrc");
        stack.offsets.resize(3);
        QCOMPARE(Recorded().messages, QStringList());

        // While a script runs, nobody is asked. Its folder is the path of a file here, so creating
        // the result fails and the message names the place.
        ScriptDirectory = path;
        QVERIFY(!RunOnStack(stack, "FFT", nothing));
        ScriptDirectory.clear();
        QCOMPARE(Recorded().messages,
                 QStringList("The file for the result could not be created:\n" + path + "/series_FFT.mrc"));
        // Neither the failed nor the cancelled runs leave a file, and the source is still there.
        QCOMPARE(QDir(folder.path()).entryList(QDir::Files), QStringList("series_FFT.mrc"));
    }

    /// Also of what the user has declared transforms.
    void makesTheSameOfStacksOnDisk_data()
    {
        QTest::addColumn<bool>("areTransforms");
        // The tags are command names again. The column tells whether the images are declared
        // transforms before the command runs.
        QTest::newRow("doCommandFFT") << false;
        QTest::newRow("doRotateRight") << false;
        QTest::newRow("extractImageModulus") << true;
        QTest::newRow("doCommandIFFT") << true;
    }
    // Runs one command on the same file twice, once with the stack in memory and once from disk,
    // and demands equal numbers, units and samplings.
    void makesTheSameOfStacksOnDisk()
    {
        QFETCH(bool, areTransforms);
        QTemporaryDir folder;
        const QString path = folder.filePath("series.mrc");
        const auto source = NewStack();
        for (TObject *object : *source) {
            auto *const image = static_cast<TImage *>(object);
            // One pixel that differs, off the middle, makes a rotation or a transform visible. A
            // constant image would look the same when turned.
            image->SetPixel(9, 12, 5);
            image->MakeComplex();
            // Two different samplings show whether a rotation exchanges them in the same way on
            // both paths.
            image->SetCalibration(2, 3, kAngstrom);
        }
        QCOMPARE(source->SaveAsMRC(path), TSaveResult::kWritten);

        // Loads the file as if the computer had the given memory, declares transforms where asked,
        // and runs the command. It returns the new image, or null when the results went into a
        // file.
        const auto run = [&](quint64 size) {
            const quint64 memory = std::exchange(PhysicalMemorySize, size);
            const auto stack = TRef<TImageStack>::Adopt(new TImageStack(path));
            PhysicalMemorySize = memory;
            stack->Show();
            if (areTransforms) {
                TImageProperties properties = PropertiesOf(*stack->currentImage);
                properties.unit = kPerAngstrom;
                properties.realSpace = false;
                properties.fourierOrder = 0;
                SetProperties(*stack->currentImage, properties);
            }
            // Only a stack on disk brings up the question, and its preset answer writes all images
            // into a file.
            if (stack->fileBacked)
                AcceptDialog();
            return Result(FrontImageWindow, QTest::currentDataTag());
        };
        const auto *const member = dynamic_cast<TStackImage *>(run(PhysicalMemorySize));
        QVERIFY(member);
        QVERIFY(!run(1));
        // The part of the name after "series_" depends on the command, so the pattern finds the
        // result without knowing it.
        const QStringList files = QDir(folder.path()).entryList({"series_*.mrc"}, QDir::Files);
        QCOMPARE(files.size(), 1);
        TImageStack results(folder.filePath(files[0]));
        QCOMPARE(results.Count(), 3);
        for (int i = 0; i < 3; ++i) {
            const TImage &expected = *member->stack->GetImage(i), &image = *results.GetImage(i);
            // Equal sizes must be sure before std::equal, which reads as many numbers from the
            // second array as the first one has.
            QCOMPARE(image.array.DataByteCount(), expected.array.DataByteCount());
            QVERIFY(std::equal(image.array.Read(), image.array.Read() + image.array.FloatCount(), expected.array.Read()));
            QCOMPARE(image.InRealSpace(), expected.InRealSpace());
            QCOMPARE(image.unitCode, expected.unitCode);
            QCOMPARE(image.samplingX, expected.samplingX);
            QCOMPARE(image.samplingY, expected.samplingY);
        }
    }

    // Volumes are transformed in all three dimensions and without regard to a selection, and their
    // units and samplings follow.
    void transformsVolumesWhole()
    {
        const auto volume = TRef<TImage3D>::Adopt(new TImage3D(16, 16, 4, TArray::kReal));
        // The column at (2, 3) holds 1, 2, 3 and 4, which add up to 10 and have the mean 2.5.
        for (int i = 0; i < 4; ++i)
            volume->SetVoxel(2, 3, i, float(i + 1));
        volume->SetSampling(0.5f, 0.5f, 2);
        volume->SetUnitCode(kAngstrom);
        volume->SetTitle("Body");
        volume->Show();
        auto *const window = dynamic_cast<TImageWindow *>(volume->widget);
        window->SetSelectionRect({0, 0, 4, 4});
        // There is no power spectrum of a volume, so no image appears.
        QVERIFY(!Result(window, "doPowerSpectrum"));

        const auto *transform = dynamic_cast<TSectionImage *>(Result(window, "doCommandFFT"));
        QCOMPARE(transform->name, QString("Fourier Transform of Body"));
        QCOMPARE(transform->unitX, QString("1/A"));
        // The step of the transform is 1 / (16 × 0.5) = 0.125. With the 4 selected pixels it would
        // be 0.5.
        QCOMPARE(transform->samplingX, 0.125f);
        QCOMPARE(transform->GetModulusAt(8, 8), 10.0f);
        const auto *back = dynamic_cast<TSectionImage *>(Result(FrontImageWindow, "doCommandIFFT"));
        QVERIFY(!back->isComplex && back->volume->nz == 4);
        QVERIFY(std::abs(back->volume->VoxelValue(2, 3, 3) - 4) < 1e-5);
        QCOMPARE(back->samplingX, 0.5f);
        QCOMPARE(back->unitX, QString("A"));
        QVERIFY(!volume->isComplex);

        volume->DepthAverage();
        const TImage *const average = FrontImageWindow->ShownImage();
        QCOMPARE(average->name, QString("Depth Average of Body"));
        QCOMPARE(average->PixelValue(2, 3), 2.5f);
        QCOMPARE(average->samplingX, 0.5f);
        QCOMPARE(average->unitX, QString("A"));
    }

    /// Without values, with a dialog, and without a new image.
    void threeKindsOfRows()
    {
        const auto spot = NewImage(9, 6, "Spot", [](int x, int y) { return x == 4 && y == 3 ? 16 : 0; });
        TImageWindow *const window = Open(spot);
        const TImage *const smooth = Result(window, "doSmooth");
        QCOMPARE(smooth->name, QString("Smoothed Spot"));
        // Smoothing must lower the peak and give something to its neighbour.
        QVERIFY(smooth->PixelValue(4, 3) < 16 && smooth->PixelValue(3, 3) > 0);
        QCOMPARE(spot->PixelValue(4, 3), 16.0f);

        CancelDialog();
        QVERIFY(!Result(window, "doRepeat"));
        // A count of zero is refused, as it would leave an image without pixels.
        AcceptDialog({{"firstNumber", "0"}});
        QVERIFY(!Result(window, "doRepeat"));
        AcceptDialog({{"firstNumber", "2"}, {"secondNumber", "3"}});
        const TImage *const tiles = Result(window, "doRepeat");
        QCOMPARE(tiles->name, QString("Repeated Spot"));
        QCOMPARE(QSize(tiles->width, tiles->height), QSize(18, 18));
        // Tiles are 9 × 6 pixels, so (13, 9) is the spot (4, 3) in the second tile to the right
        // and the second one down.
        QCOMPARE(tiles->PixelValue(13, 9), 16.0f);
        AcceptDialog({{"firstNumber", "30000"}, {"secondNumber", "30000"}});
        QVERIFY(!Result(window, "doRepeat")); // no memory holds it
        // The cancelled dialog and the count of zero must therefore stay silent, as the size that
        // can't be held adds the only message.
        QCOMPARE(Recorded().messages.size(), 1);

        // The values of a selection, and of all images of a stack.
        window->SetSelectionRect({2, 3, 5, 7});
        AcceptDialog({{"firstNumber", "2"}});
        // The selection is 3 pixels wide, and twice that is 6.
        QCOMPARE(Result(window, "doRepeat")->width, 6);
        const auto stack = NewStack();
        stack->Show();
        AcceptDialog({{"secondNumber", "2"}});
        const auto *const tall = dynamic_cast<TStackImage *>(Result(FrontImageWindow, "doRepeat"));
        // Both the images and the stack itself must know the new height of 2 × 32.
        QCOMPARE(tall->stack->GetImage(2)->height, 64);
        QCOMPARE(tall->stack->height, 64);
        QCOMPARE(tall->stack->GetImage(2)->PixelValue(31, 63), 3.0f);

        Recorded().Clear();
        // The selection from above is still set. Over all 54 pixels the mean is 16 / 54 =
        // 0.296296, and the variance 256 / 54 - 0.0878 = 4.653 gives the deviation 2.16.
        window->RunCommand("doReportAllStatistics");
        QCOMPARE(Recorded().log, QString("Whole image Spot:\n" // and not what is selected
                                         "Min = 0.000000 at (0,0)\nMax = 16.000000 at (4,3)\n"
                                         "Mean = 0.296296\nStdv = 2.16\nSum = 16.00\n"));
    }

    /// Those of its modulus, which the log tells while the picture shows another part. What that
    /// shows stays as it is.
    void statisticsOfAWave()
    {
        const auto wave = TRef<TImage>::Adopt(new TImage(TArray(4, 4, TArray::kComplex), 90));
        // The value 5i has the modulus 5 and the phase π / 2, so the two pictures can't be
        // confused.
        wave->SetPixelValue(1, 2, {0, 5});
        TImageWindow *const window = Open(wave);
        window->RunCommand("doReportMinMax");
        QCOMPARE(Recorded().log, QString("Min = 0.000000 at (0,0)\nMax = 5.000000 at (1,2)\n"));
        window->RunCommand("displayImagePhase");
        Recorded().Clear();
        window->RunCommand("doReportMinMax");
        QCOMPARE(Recorded().log, QString("Modulus (the phase is shown):\n"
                                         "Min = 0.000000 at (0,0)\nMax = 5.000000 at (1,2)\n"));
        // The range shown still belongs to the phase, although the command has just measured the
        // modulus.
        QCOMPARE(wave->dataMax, float(HalfPi));
    }

    void masksPassWhatTheyCover()
    {
        const TImage *const transform = Result(Open(Wave()), "doCommandFFT");
        auto *const window = dynamic_cast<TImageWindow *>(transform->widget);
        // Without any mask nothing is covered, so nothing passes.
        QCOMPARE(Result(window, "doApplyMasks")->array.Max(), 0.0f);

        // The ring from 10 to 20 covers the peaks at distance 16 and leaves out zero frequency in
        // the middle.
        auto *const ring = new TCircleMask(window);
        ring->innerRadius = 10;
        ring->outerRadius = 20;
        window->AddDisplayObject(ring);
        const TImage *const masked = Result(window, "doApplyMasks");
        QCOMPARE(masked->name, QString("Masked Fourier Transform of Wave"));
        QCOMPARE(masked->GetModulusAt(256, 256), 0.0f);
        QVERIFY(masked->GetModulusAt(272, 256) > 1e5f);
        // The mask works on a new image, so the transform keeps its 2,621,440 in the middle.
        QVERIFY(transform->GetModulusAt(256, 256) > 1e6f);
    }
};

TAVRO_TEST(TImageCommandsTest)
#include "commandstest.moc"
