/*
 * Makes new images from settings and asks for such settings in a dialog. The fills are checked at
 * single pixels and by their sums, the dialog by working its widgets from a timer while it is
 * open, and unusable settings by the missing image and the message each one leaves. Settings not
 * named in a test keep their defaults, which several expected values rest on, such as the size of
 * 512 by 512.
 */
#include "support/recordinghost.h"
#include "support/test.h"

#include "documents/image.h"
#include "imagewindow/newimage.h"

#include <QApplication>
#include <QDialog>
#include <QDialogButtonBox>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QTimer>

#include <cmath>

class TNewImageTest : public QObject {
    Q_OBJECT

private slots:
    void init() { Recorded().Clear(); }

    void fills()
    {
        const auto make = [](const TNewImageSettings &settings) {
            return MakeNewImage(settings);
        };
        auto image = make({.width = 3, .height = 2, .isComplex = true, .realValue = 2, .imaginaryValue = -1});
        // Real and imaginary parts alternate, so the last pixel, (2, 1), has its real part at 2 ·
        // (1 · 3 + 2) = 10 and its imaginary part right after it.
        QCOMPARE(image->array.Read()[10], 2.f);
        QCOMPARE(image->array.Read()[11], -1.f);

        image = make({.fillKind = kGaussianFill, .gaussianHeight = 3});
        QCOMPARE(image->PixelValue(256, 256), 3.f);
        // Five pixels from the centre the bell has fallen to 1/e of its height.
        QCOMPARE(image->PixelValue(261, 256), 3 * std::exp(-1.f));
        // It is cut off beyond 25 pixels, five times that distance. At 26 the formula would still
        // give a tiny positive value, but the pixel is exactly 0.
        QVERIFY(image->PixelValue(256, 281) > 0);
        QCOMPARE(image->PixelValue(256, 282), 0.f);

        image = make({.width = 25, .height = 9, .fillKind = kGridFill, .gridSpacingY = 4});
        // Rows 0, 4 and 8 with three points of value 1 in each.
        QCOMPARE(image->Sum(), 9.0);
        QCOMPARE(image->PixelValue(20, 8), 1.f);

        image = make({.fillKind = kRandomFill});
        // Over 262,144 pixels the mean of random values hardly strays, so 0.01 is a wide margin.
        QVERIFY(std::abs(image->Sum() / (512 * 512) - 0.5) < 0.01);
        QVERIFY(Recorded().messages.isEmpty());
    }

    /// Only the values of the chosen way of filling are taken over.
    void dialog()
    {
        TNewImageSettings settings;
        // Must be set up before AskForNewImage, which doesn't return until the dialog is closed.
        QTimer::singleShot(0, [] {
            auto *const dialog = qobject_cast<QDialog *>(QApplication::activeModalWidget());
            const auto edit = [dialog](const char *name) { return dialog->findChild<QLineEdit *>(name); };
            QVERIFY(!edit("imaginaryValue")->isEnabled());
            dialog->findChild<QRadioButton *>("complexData")->click();
            QVERIFY(edit("imaginaryValue")->isEnabled());
            // Typed while another way of filling is chosen. As the grid is picked next, this 7
            // must not reach the settings, where realValue stays 1.
            edit("realValue")->setText("7");
            dialog->findChild<QRadioButton *>("discreteGrid")->click();
            edit("gridSpacingX")->setText("0");
            QPushButton *const ok = dialog->findChild<QDialogButtonBox *>()->button(QDialogButtonBox::Ok);
            ok->click();
            // A spacing of 0 is refused, and the dialog stays open so that it can be corrected.
            QVERIFY(dialog->isVisible());
            edit("gridSpacingX")->setText("16");
            ok->click();
        });
        QVERIFY(AskForNewImage(settings));
        QCOMPARE(settings.fillKind, int(kGridFill));
        QCOMPARE(settings.isComplex, 1);
        QCOMPARE(settings.gridSpacingX, 16);
        QCOMPARE(settings.realValue, 1.f);
    }

    void refused()
    {
        // Each case spoils one thing and leaves the rest at its default. The huge one has 4 ·
        // 10^18 pixels, which overflows 32 bits, and at four bytes each its size overflows a
        // signed 64-bit number too.
        const TNewImageSettings cases[] = {{.width = 0},
                                           {.height = -3},
                                           {.width = 2'000'000'000, .height = 2'000'000'000},
                                           {.fillKind = kGaussianFill, .gaussianSigma = 0},
                                           {.fillKind = kGridFill, .gridSpacingY = 0}};
        for (const TNewImageSettings &settings : cases)
            QVERIFY(!MakeNewImage(settings));
        // One message for each refusal, neither more nor fewer.
        QCOMPARE(Recorded().messages.size(), int(std::size(cases)));
    }
};

TAVRO_TEST(TNewImageTest)
#include "newimagetest.moc"
