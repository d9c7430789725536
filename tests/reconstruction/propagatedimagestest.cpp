/*
 * Compares propagated waves with given amplitudes in a window that steps through a series of foci.
 * The linear test computes the amplitudes from a noise wave itself, so the window has to find near
 * perfect agreement at each focus and a worse one once the focus is moved. It then opens stacks
 * from the window and sees to it that closing deletes it. The non-linear test covers the mode in
 * which focus and reset are disabled.
 */
#include "documents/imagestack.h"
#include "documents/reconstructionsetup.h"
#include "exitwave/wave.h"
#include "frame/imagewidget.h"
#include "reconstruction/propagatedimageswindow.h"
#include "support/images.h"
#include "support/imagewindows.h"

#include <QDoubleSpinBox>
#include <QLabel>

class TPropagatedImagesTest : public QObject {
    Q_OBJECT
private slots:
    void cleanup() { CloseAll(); }
    void linear();
    void nonLinear();
};

namespace {

QPushButton *Button(QWidget &window, const char *name)
{
    return window.findChild<QPushButton *>(name);
}

// Reads the number back from the label's text, so it is only as exact as the digits shown there.
double Figure(QWidget &window, const char *name)
{
    return window.findChild<QLabel *>(name)->text().toDouble();
}

} // namespace

/// Amplitudes that the wave itself has at three foci agree with it there, and less beside.
void TPropagatedImagesTest::linear()
{
    TReconstructionSetup setup;
    // With the step below, the three foci are -300, -200 and -100.
    setup.microscope.startFocus = -300;
    setup.microscope.focusStep = 100;
    setup.AllocateImageTables(20); // of which three have been used
    auto wave = TRef<TImage>::Adopt(new TImage(Noise(128, 128)));
    *wave += 3.f;
    wave->MakeComplex();
    std::vector<TRef<TImage>> amplitudes;
    for (int i = 0; i < 3; ++i) {
        // The same propagation as the window is expected to do: transform the wave, multiply it by
        // the lens function at this focus, transform back and keep the modulus. Sampling and
        // microscope come from the setup that the window gets too, otherwise the figures wouldn't
        // agree.
        TMicroscope microscope = setup.microscope.InAngstrom();
        microscope.startFocus = setup.foundFocusTable[size_t(i)];
        TArray array = wave->array;
        array.FFT();
        array *= LensFunction(microscope, 128, 128, setup.sampling, setup.sampling);
        array.IFFT(true, true);
        array.ToModulus(false);
        amplitudes.push_back(TRef<TImage>::Adopt(new TImage(array)));
    }
    auto *const window = new TPropagatedImagesWindow(setup, {}, amplitudes, wave, false);
    // Becomes null when the window is deleted, which the end of the test relies on.
    QPointer<QWidget> guard(window);
    window->show();
    // With Alt, a double click opens them all, also those that nobody has looked at.
    QTest::mouseDClick(window->findChild<TImageWidget *>("propagatedWave"), Qt::LeftButton, Qt::AltModifier);
    const auto *const opened = WindowList.isEmpty() ? nullptr : StackOf(*WindowList.last()->ShownImage());
    QVERIFY(opened);
    QCOMPARE(opened->Count(), 3);
    auto *const focus = window->findChild<QDoubleSpinBox *>("propagatedFocus");
    for (int i = 0; i < 3; ++i) {
        QCOMPARE(focus->value(), -300.0 + 100 * i);
        QVERIFY(std::abs(Figure(*window, "xcf") - 1) < 1e-5);
        QVERIFY(Figure(*window, "chiSq") < 1e-6);
        QCOMPARE(Button(*window, "previous")->isEnabled(), i > 0);
        QCOMPARE(Button(*window, "next")->isEnabled(), i < 2);
        // In the last round the button is disabled and the click does nothing, so the third image,
        // at -100, is still shown after the loop.
        Button(*window, "next")->click();
    }
    focus->setValue(50);
    QVERIFY(Figure(*window, "chiSq") > 0.01);
    // Going away and back shows that the changed focus is kept for this image and not replaced by
    // that of the table.
    Button(*window, "previous")->click();
    Button(*window, "next")->click();
    QCOMPARE(focus->value(), 50.0);
    QCOMPARE(window->findChild<TImageWidget *>("propagatedWave")->image->name, QString("Propagated Wave: F = 50.0"));
    // Brings the third image back from 50 to its own focus, where it agrees again.
    Button(*window, "reset")->click();
    QVERIFY(Figure(*window, "chiSq") < 1e-6);

    for (const char *const stack : {"createStackFromWaves", "createStackFromImages"}) {
        Button(*window, stack)->click();
        const auto *const image = dynamic_cast<TStackImage *>(WindowList.last()->ShownImage());
        QVERIFY(image);
        QCOMPARE(image->stack->Count(), 3);
    }
    window->close();
    // A deferred deletion waits for an event loop, and none runs here, so it is carried out by
    // hand before the guard is looked at.
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    QVERIFY(!guard);
}

/// Non-linear images can't be computed anew.
void TPropagatedImagesTest::nonLinear()
{
    const auto image = TRef<TImage>::Adopt(new TImage(Noise(64, 64)));
    // Waves and images are the same here, so the correlation has to be 1 although nothing can be
    // propagated.
    TPropagatedImagesWindow window({}, {image, image}, {image, image}, image, true);
    QVERIFY(!window.findChild<QDoubleSpinBox *>("propagatedFocus")->isEnabled());
    QVERIFY(!Button(window, "reset")->isEnabled());
    Button(window, "next")->click();
    QVERIFY(std::abs(Figure(window, "xcf") - 1) < 1e-5);
}

TAVRO_TEST(TPropagatedImagesTest)
#include "propagatedimagestest.moc"
