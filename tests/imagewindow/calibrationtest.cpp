/*
 * Checks how two dialogs, one fed by a measured line and one showing image information, write
 * sampling, unit, name and space back to images, stacks and volumes. Images come from a ramp whose
 * pixel values encode their position, so a moved pixel is noticed. Each test hands its answers to
 * AcceptDialog or CancelDialog first and only then runs the dialog, because running it blocks
 * until it closes. The results are then read from the image, its window and the messages kept by
 * the recording host.
 */
#include "core/host.h"
#include "core/openers.h"
#include "documents/image3d.h"
#include "documents/imagefunctions.h"
#include "documents/imagestack.h"
#include "imagewindow/calibrateimagedialog.h"
#include "support/imagewindows.h"
#include "support/recordinghost.h"

#include <QAction>
#include <QLabel>

namespace {

TRef<TImage> Ramp()
{
    // The value names the position: x stays below 200, so (100, 50) holds 50100 and no two pixels
    // are equal.
    return NewImage(200, 100, "Ramp", [](int x, int y) { return x + 1000 * y; });
}

} // namespace

/// The dialogs that tell and change what a pixel measures.
class TCalibrationTest : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { SetWindowOpener(kPicture, OpenImageWindow); }
    // The recorder is shared by the tests; emptying it lets a test compare the whole message list.
    void init() { Recorded().Clear(); }
    // Qt Test also runs this when a check has failed and left the test early, so no window reaches
    // the next test.
    void cleanup() { CloseAll(); }

    void byALength()
    {
        const auto ramp = Ramp();
        ramp->SetCalibration(0.123456789, 0.5, kAngstrom);
        // Returns a bool because QVERIFY contains a plain return, which a lambda with a result
        // can't use. The label shows 30.6 rounded to 31, while the calibration divides by the
        // unrounded length.
        const auto run = [&](const QList<QPair<QString, QString>> &answers) {
            TCalibrateImageDialog dialog(ramp.Get(), {30.6, 0});
            if (dialog.findChild<QLabel *>("lengthInPixels")->text() != "31")
                return false;
            AcceptDialog(answers);
            return dialog.exec() == QDialog::Accepted;
        };
        // What nobody edits keeps all its digits.
        QVERIFY(run({{"nanometer", {}}}));
        // Choosing a unit alone converts nothing: 0.123456789 is kept as it was, now counted in
        // nanometres.
        QCOMPARE(ramp->unitCode, int(kNanometre));
        QCOMPARE(ramp->samplingX, 0.123456789f);
        QCOMPARE(ramp->samplingY, 0.5f);

        // 10 / 30.6 = 0.3268; the rounded 31 would give 0.3226.
        QVERIFY(run({{"calibratedLength", "10"}, {"inverseAngstrom", {}}}));
        QCOMPARE(ramp->samplingX, 0.3268f);
        QCOMPARE(ramp->samplingY, 0.3268f * 0.5f / 0.123456789f); // the pixels keep their shape
        QCOMPARE(ramp->unitX, QString("1/A"));
        QVERIFY(ramp->modified);

        for (const char *refused : {"0", "-3", ""})
            QVERIFY(!run({{"calibratedLength", refused}}));
        QVERIFY(!run({{"calibratedLength", "10"}, {"pixel", {}}})); // of which there are 31
        // One message in all, so the three refused lengths before it were turned down without any.
        QCOMPARE(Recorded().messages, QStringList("Choose a unit"));
        QCOMPARE(ramp->samplingX, 0.3268f);

        // A unit that isn't offered stays until another one is chosen.
        ramp->TakeScale(WithUnit(*ramp, "mrad"));
        QVERIFY(run({{"calibratedLength", "20"}}));
        QCOMPARE(ramp->unitX, QString("mrad"));
        QVERIFY(run({{"pixel", {}}}));
        QCOMPARE(ramp->unitX, QString("Pixels"));
    }

    void byARuler()
    {
        const auto ramp = Ramp();
        TImageWindow *const window = Open(ramp);
        window->UpdateMenus();
        QVERIFY(!window->MenuAction("actionCalibrate")->isEnabled());
        SetCurrentTool(kRulerTool);
        // The ruler spans 100 pixels, so a length of 25 makes each pixel 0.25.
        Drag(window, {20, 30}, {120, 30});
        window->UpdateMenus();
        QVERIFY(window->MenuAction("actionCalibrate")->isEnabled());
        AcceptDialog({{"calibratedLength", "25"}, {"nanometer", {}}});
        window->RunCommand("doCalibrate");
        QCOMPARE(ramp->samplingX, 0.25f);
        // The description is polled, as it may arrive only once events have been processed.
        QTRY_VERIFY2(Recorded().description.startsWith("Ruler=25.0nm"), qPrintable(Recorded().description));
    }

    void informationOfAnImage()
    {
        const auto ramp = Ramp();
        TImageWindow *const window = Open(ramp);
        QCOMPARE(window->imageRect.size(), QSize(200, 100));
        ramp->unitCode = kElectronVolt; // which isn't offered
        AcceptDialog();
        window->RunCommand("doShowImageInfo");
        QVERIFY(!window->IsModified());
        QCOMPARE(ramp->unitCode, int(kElectronVolt));
        ramp->unitCode = kPixels;
        // A scale other than 1 makes no sense in pixels, so it is refused and the sampling stays
        // 1.
        AcceptDialog({{"calibrationX", "0.2"}});
        window->RunCommand("doShowImageInfo");
        QCOMPARE(Recorded().messages, QStringList("Choose a unit"));
        QCOMPARE(ramp->samplingX, 1.0f);
        // Y normally follows X. The second answer has to come before the Y value to separate them,
        // which leaves X at 1 and sets Y to 2.
        AcceptDialog({{"imageName", "Slope"},
                      {"xEqualYcalibration", {}},
                      {"calibrationY", "2"},
                      {"angstrom", {}}});
        window->RunCommand("doShowImageInfo");
        QCOMPARE(window->windowTitle(), window->tagText + " : Slope");
        QCOMPARE(ramp->samplingX, 1.0f);
        QCOMPARE(ramp->samplingY, 2.0f);
        QCOMPARE(ramp->unitX, QString("A"));
        // 200 pixels of 1 and 100 pixels of 2 both measure 200, hence a square view.
        QTRY_COMPARE(window->imageRect.size(), QSize(100, 100)); // the pixels have another shape

        // An image that is declared a transform looks as before, or has its first pixel in the
        // middle. Both ways lead back.
        for (const auto &[storage, middle] : {std::pair("realSpaceStorage", 50100.0f), {"reciprocalSpaceStorage", 0.0f}}) {
            AcceptDialog({{"reciprocalSpace", {}}, {storage, {}}});
            window->RunCommand("doShowImageInfo");
            QVERIFY(!ramp->InRealSpace());
            // (100, 50) is the middle of 200 by 100. It keeps its own 50100 in the first storage
            // and receives the 0 of pixel (0, 0) in the second.
            QCOMPARE(ramp->GetModulusAt(100, 50), middle);
            AcceptDialog({{"realSpace", {}}, {storage, {}}});
            window->RunCommand("doShowImageInfo");
            QVERIFY(ramp->InRealSpace());
            // Zero in the corner again shows that the first pixel has returned from the middle.
            QCOMPARE(ramp->PixelValue(0, 0), 0.0f);
        }
        CancelDialog();
        window->RunCommand("doShowImageInfo");
        QCOMPARE(ramp->name, QString("Slope"));
    }

    /// Calibration and name belong to all images, also after the next step.
    void informationOfAStackAndAVolume()
    {
        const auto stack = TRef<TImageStack>::Adopt(new TImageStack);
        for (int i = 0; i < 2; ++i)
            stack->AddImage(new TStackImage(*Ramp(), stack.Get()));
        stack->Show();
        // Only X is given; Y takes the same 0.5 because the two are still coupled.
        const QList<QPair<QString, QString>> answers{
            {"imageName", "All"}, {"calibrationX", "0.5"}, {"calibrationZ", "3"}, {"nanometer", {}}};
        TImageWindow *window = WaitFor(stack->window);
        AcceptDialog(answers);
        window->RunCommand("doShowImageInfo");
        // Stepping after the dialog has closed shows that the answers reached more than the image
        // on display.
        stack->SetCurrentImage(1);
        QCOMPARE(stack->currentImage->name, QString("All"));
        QCOMPARE(stack->currentImage->samplingY, 0.5f);
        QCOMPARE(stack->currentImage->unitX, QString("nm"));
        QCOMPARE(stack->zStep, 3.0f);
        AcceptDialog({{"reciprocalSpace", {}}}); // stored as series are
        window->RunCommand("doShowImageInfo");
        for (int i = 0; i < 2; ++i)
            QVERIFY(!stack->GetImage(i)->InRealSpace() && stack->GetImage(i)->array.fourierOrder);

        const auto volume = TRef<TImage3D>::Adopt(new TImage3D(150, 150, 2, TArray::kReal));
        volume->Show();
        window = WaitFor(volume->widget);
        AcceptDialog(answers);
        window->RunCommand("doShowImageInfo");
        volume->SetSection(1);
        QCOMPARE(volume->SectionImage()->name, QString("All"));
        QCOMPARE(volume->SectionImage()->samplingX, 0.5f);
        // Two sections with a step of 3 each.
        QCOMPARE(volume->Depth(), 6.0f);
        QCOMPARE(volume->unitX, QString("nm"));
    }

    /// A ball stays one. The step of a stack may be one of focus.
    void depthFollowsARuler()
    {
        // The line is 20 pixels long, so 10 nm gives 0.5 per pixel. The dialog receives just one
        // image and has to reach the volume or stack through it.
        const auto calibrate = [](TImage *image) {
            TCalibrateImageDialog dialog(image, {20, 0});
            AcceptDialog({{"calibratedLength", "10"}, {"nanometer", {}}});
            return dialog.exec() == QDialog::Accepted;
        };
        const auto volume = TRef<TImage3D>::Adopt(new TImage3D(40, 40, 10, TArray::kReal));
        volume->SetSampling(5, 5, 10);
        volume->SetUnitCode(kAngstrom);
        // Copied before the volume is calibrated, so that the stack starts with the old step of
        // 10.
        const auto stack = TRef<TImageStack>::Adopt(new TImageStack(*volume));
        QVERIFY(calibrate(volume->SectionImage()));
        QCOMPARE(volume->samplingX, 0.5f);
        // X went from 5 to 0.5, and Z shrinks by the same factor from 10 to 1; ten sections then
        // make a depth of 10.
        QCOMPARE(volume->samplingZ, 1.0f);
        QCOMPARE(volume->Depth(), 10.0f);
        QVERIFY(calibrate(stack->currentImage));
        QCOMPARE(stack->currentImage->samplingX, 0.5f);
        // Unlike in the volume, the step keeps its 10 although X has changed.
        QCOMPARE(stack->zStep, 10.0f);
    }
};

// A class with Q_OBJECT in a source file needs its moc output included after the class definition.
TAVRO_TEST(TCalibrationTest)
#include "calibrationtest.moc"
