/*
 * Tests the commands that combine two images: correlations with the shifts they log, alignment,
 * convolution and its reverse, and kernels. The sources are reproducible noise moved by known
 * amounts around the edges, so a peak, a logged shift or a single pixel can be predicted exactly.
 * The other image comes from a dialog that lists the open windows, so the order in which windows
 * are opened matters. Answers to dialogs are prepared before the command starts, and two dialogs
 * in a row need nested ones.
 */
#include "core/openers.h"
#include "core/programstate.h"
#include "documents/imagestack.h"
#include "support/imagewindows.h"
#include "support/recordinghost.h"
#include "support/test.h"

#include <QComboBox>
#include <QRegularExpression>
#include <QTemporaryDir>

#include <cmath>

namespace {

// Gives the same number from 0 up to, but not including, 1 for the same pixel every time, so a
// test can compute any expected value anew. Subtracting the floor works for negative products too:
// -3.2 becomes -3.2 + 4 = 0.8.
double Noise(int x, int y)
{
    const double value = std::sin(12.9898 * (x + 40) + 78.233 * (y + 30)) * 43758.5453;
    return value - std::floor(value);
}

/// Noise that is shifted around the edges of 40 × 30 pixels.
TRef<TImage> Shifted(const QString &name, int right, int down)
{
    // Adding the size keeps the left side of % from becoming negative. With right = 4, pixel 1
    // shows column (1 - 4 + 40) % 40 = 37.
    return NewImage(40, 30, name, [=](int x, int y) { return Noise((x - right + 40) % 40, (y - down + 30) % 30); });
}

/// The same as the images of a stack, each one further to the right.
TRef<TImageStack> ShiftedStack()
{
    auto stack = TRef<TImageStack>::Adopt(new TImageStack);
    for (int i = 0; i < 3; ++i)
        stack->AddImage(new TStackImage(*Shifted("Member", i, 0), stack.Get()));
    stack->SetName("Series");
    return stack;
}

// Counts in the rows of the array as they are stored, which matters for the phase correlation
// below.
QPoint PlaceOfMaximum(TImage &image)
{
    int x = 0, y = 0;
    image.array.MaxWithPosition(x, y);
    return {x, y};
}

/// Without the rotations, of which hardly anything is found in images that aren't turned.
QString LoggedShifts()
{
    // Removes only rotations below 1, so a larger one stays in the text and makes the comparison
    // fail. The log itself isn't changed, as this works on a copy.
    return QString(Recorded().log).remove(QRegularExpression(" , Rotation: 0\\.\\d\\d"));
}

/// Chooses an image of a list by the end of its title.
void Choose(const char *list, const QString &name)
{
    // The timer fires once the dialog runs its own event loop, when it is the active modal widget.
    // Callers therefore use this before AcceptDialog and before the command. If several titles
    // fit, the last one is chosen.
    QTimer::singleShot(0, [=] {
        auto *const box = QApplication::activeModalWidget()->findChild<QComboBox *>(list);
        for (int i = 0; i < box->count(); ++i)
            if (box->itemText(i).endsWith(name))
                box->setCurrentIndex(i);
    });
}

} // namespace

// Checks the commands for two images on single images, selections and stacks, both in memory and
// on disk.
class TCorrelationCommandsTest : public QObject {
    Q_OBJECT
private slots:
    void initTestCase() { SetWindowOpener(kPicture, OpenImageWindow); }
    void cleanup()
    {
        // Windows close first, so that anything recorded on the way is cleared as well.
        CloseAll();
        Recorded().Clear();
    }

    // The middle (20, 15) of a correlation stands for no shift. A shift s of the first image
    // against the second puts the peak at the middle minus s, so -4, -3 gives (24, 18).
    void findsShifts()
    {
        // An image without a name appears as "untitled" in the titles below.
        const auto first = Shifted("", 0, 0);
        Open(Shifted("Second", 4, 3));
        TImageWindow *const window = Open(first);
        CancelDialog();
        QVERIFY(!Result(window, "doCrossCorrelate"));
        AcceptDialog();
        TImage *const correlation = Result(window, "doCrossCorrelate");
        QCOMPARE(correlation->name, QString("Correlation of untitled with Second"));
        QCOMPARE(PlaceOfMaximum(*correlation), QPoint(24, 18));
        QCOMPARE(LoggedShifts(), QString("Shift between images: -4, -3\n"));

        TImage *const itself = Result(window, "doAutoCorrelate");
        QCOMPARE(itself->name, QString("AutoCorrelation Function of untitled"));
        QCOMPARE(PlaceOfMaximum(*itself), QPoint(20, 15));
    }

    // The preset of the dialog must be an image that can be correlated, so not a transform and not
    // a stack.
    void proposesAnotherImage()
    {
        TImageWindow *const window = Open(Shifted("First", 0, 0));
        const auto transform = Shifted("Transform", 0, 0);
        // Turns this image into a transform, which the proposal has to pass over.
        transform->FFT();
        Open(transform);
        Open(Shifted("Second", 4, 3));
        AcceptDialog();
        QCOMPARE(Result(window, "doCrossCorrelate")->name, QString("Correlation of First with Second"));
        // Only the stack is open afterwards, so the dialog can offer no single image and the
        // command ends with a message.
        CloseAll();

        const auto stack = ShiftedStack();
        stack->Show();
        TImageWindow *const ofStack = WaitFor(stack->window);
        AcceptDialog();
        QVERIFY(!Result(ofStack, "doCrossCorrelate"));
        QCOMPARE(Recorded().messages, QStringList("The second image must be a single one: open it first"));
    }

    void tellsNoShiftOfFlatImages()
    {
        // Constant images have no peak, so the place of a maximum would mean nothing. The result
        // still appears, and only the shift is left out.
        TImageWindow *const window = Open(NewImage(40, 30, "Flat", [](int, int) { return 0; }));
        AcceptDialog();
        QVERIFY(Result(window, "doCrossCorrelate"));
        QCOMPARE(Recorded().log, QString("Shift between images: none, as nothing stands out\n"));
    }

    void findsShiftsByPhases()
    {
        const auto second = Shifted("Second", 4, 3), first = Shifted("First", 0, 0);
        // The calibration must not change the log, which gives shifts in pixels.
        first->SetCalibration(0.5, 0.5, kNanometre);
        TImageWindow *const other = Open(second), *const window = Open(first);
        AcceptDialog();
        TImage *const correlation = Result(window, "doPhaseCorrelate");
        QCOMPARE(correlation->name, QString("Phase Correlation of First with Second"));
        // The rows run the other way here: 15 - 3 = 12, where the cross-correlation has 15 + 3 =
        // 18.
        QCOMPARE(PlaceOfMaximum(*correlation), QPoint(24, 12)); // not turned upright
        QCOMPARE(LoggedShifts(), QString("Shift between images: -4, -3\n"));

        // Parts that show the same.
        other->SetSelectionRect({14, 13, 34, 29});
        AcceptDialog();
        QVERIFY(!Result(window, "doPhaseCorrelate"));
        QCOMPARE(Recorded().messages, QStringList("Images need to have the same dimensions"));
        // This part lies 4 pixels to the left of the other one and 3 above it, which cancels the
        // shift. The peak is then in the middle of 20 × 16, at (10, 8), and a focus of 0 leaves it
        // there.
        window->SetSelectionRect({10, 10, 30, 26});
        AcceptDialog({{"useFocusShift", {}}, {"focus", "0"}, {"voltage", "200"}});
        QCOMPARE(PlaceOfMaximum(*Result(window, "doPhaseCorrelate")), QPoint(10, 8));
    }

    // Alignment moves the other image in place and gives no new one. It is tried with both methods
    // and with both units, since the logged shift must be in pixels whatever the calibration.
    void laysImagesOntoEachOther()
    {
        const auto first = Shifted("First", 0, 0);
        TImageWindow *const window = Open(first);
        for (const char *const method : {"crossCorrelation", "phaseCorrelation"}) {
            for (const int unit : {kPixels, kNanometre}) {
                // Each pass needs a fresh copy, because the command changes its pixels.
                const auto second = Shifted("Second", 4, 3);
                for (TImage *const image : {first.Get(), second.Get()})
                    image->SetCalibration(unit == kPixels ? 1 : 0.02, unit == kPixels ? 1 : 0.02, unit);
                Open(second);
                Recorded().log.clear();
                AcceptDialog({{method, {}}}); // the other image is proposed
                QVERIFY(!Result(window, "doAlignTwoImages"));
                double dx = 0, dy = 0;
                std::sscanf(qPrintable(Recorded().log), "Image Shift dx = %lf, dy = %lf", &dx, &dy);
                // The copy was moved by (4, 3), and the method must find this to within 0.02
                // pixels.
                QVERIFY2(std::hypot(dx - 4, dy - 3) < 0.02, qPrintable(Recorded().log));
                // After alignment both images show the same at the same place, apart from small
                // errors of interpolation.
                QVERIFY(std::abs(second->PixelValue(7, 8) - first->PixelValue(7, 8)) < 0.02f * first->array.Max());
                second->modified = false;
                FrontWindow->close();
            }
        }
        // The first image is only the reference and keeps its pixels.
        QCOMPARE(first->PixelValue(0, 0), float(Noise(0, 0)));

        Open(NewImage(20, 30, "Narrow", Noise));
        Recorded().log.clear();
        AcceptDialog();
        QVERIFY(!Result(window, "doAlignTwoImages"));
        QCOMPARE(Recorded().messages, QStringList("Images need to have the same dimensions"));
        QCOMPARE(Recorded().log, QString());
    }

    // Each image of the stack is correlated with the same fixed one, and each gets its own line in
    // the log.
    void findsShiftsOfStacks()
    {
        Open(Shifted("Fixed", 0, 0));
        const auto stack = ShiftedStack();
        stack->Show();
        AcceptDialog();
        const QString expected = "Shift between image #0 in stack and image: 0, 0\n"
                                 "Shift between image #1 in stack and image: 1, 0\n"
                                 "Shift between image #2 in stack and image: 2, 0\n";
        const auto *const result = dynamic_cast<TStackImage *>(Result(FrontImageWindow, "doCrossCorrelate"));
        QVERIFY(result && result->stack->Count() == 3);
        QCOMPARE(result->name, QString("Correlation of Series with Fixed"));
        // The image with the index 2 lies 2 pixels to the right, so its peak is at 20 - 2 = 18.
        QCOMPARE(PlaceOfMaximum(*result->stack->GetImage(2)), QPoint(18, 15));
        QCOMPARE(LoggedShifts(), expected);

        // On disk the shown one, or all into a new file.
        QTemporaryDir folder;
        QCOMPARE(ShiftedStack()->SaveAsMRC(folder.filePath("series.mrc")), TSaveResult::kWritten);
        // The small memory applies only while the stack is constructed, which leaves its images on
        // disk.
        const quint64 memory = std::exchange(PhysicalMemorySize, 1);
        const auto onDisk = TRef<TImageStack>::Adopt(new TImageStack(folder.filePath("series.mrc")));
        PhysicalMemorySize = memory;
        QVERIFY(onDisk->fileBacked);
        onDisk->Show();
        onDisk->SetCurrentImage(1);
        auto *const window = dynamic_cast<TImageWindow *>(onDisk->window);
        Recorded().Clear();
        // Two dialogs follow each other. This runs inside the first, prepares the answer to the
        // second and only then clicks OK, as the second opens after that click.
        QTimer::singleShot(0, [] {
            AcceptDialog({{"image", {}}}); // the next one
            QApplication::activeModalWidget()->findChild<QDialogButtonBox *>()->button(QDialogButtonBox::Ok)->click();
        });
        // Only the shown image, shifted by 1, is correlated: 20 - 1 = 19.
        QCOMPARE(PlaceOfMaximum(*Result(window, "doCrossCorrelate")), QPoint(19, 15));
        QCOMPARE(LoggedShifts(), QString("Shift between images: 1, 0\n"));

        QTimer::singleShot(0, [] {
            AcceptDialog();
            QApplication::activeModalWidget()->findChild<QDialogButtonBox *>()->button(QDialogButtonBox::Ok)->click();
        });
        QVERIFY(!Result(window, "doCrossCorrelate"));
        // The log still has the line of the single image in front, so only its end is compared.
        QVERIFY(LoggedShifts().endsWith(expected));
        TImageStack correlations(folder.filePath("series_Cross-Correlation.mrc"));
        QCOMPARE(PlaceOfMaximum(*correlations.GetImage(2)), QPoint(18, 15));
        QVERIFY(Result(window, "doAutoCorrelate")); // unasked
    }

    void spreadsAndSharpens()
    {
        // A single pixel of 4 in the middle of an image: convolving with it multiplies by 4 and
        // moves nothing.
        const auto spot = NewImage(7, 7, "Spot", [](int x, int y) { return x == 3 && y == 3 ? 4 : 0; });
        const auto image = Shifted("Noise", 0, 0);
        Open(spot);
        TImageWindow *const window = Open(image);
        window->SetSelectionRect({0, 0, 10, 10}); // doesn't matter
        AcceptDialog();
        const TImage *const blurred = Result(window, "doConvolution");
        QCOMPARE(blurred->name, QString("Convoluted Noise"));
        // The last pixel of the image is tested because a mistake at the edges would show there.
        QVERIFY(std::abs(blurred->PixelValue(39, 29) - 4 * image->PixelValue(39, 29)) < 1e-5);
        AcceptDialog({{"lambda", "16"}, {"shiftCenter", {}}});
        const TImage *const back = Result(window, "doDeConvolution");
        QCOMPARE(back->name, QString("De-Convoluted Noise"));
        // The transform of the spot has the modulus 4 everywhere, so the reverse multiplies by 4 /
        // (4² + 16) = 1/8. Shifting the centre moves pixel (0, 0) to (20, 15).
        QVERIFY(std::abs(back->PixelValue(20, 15) - image->PixelValue(0, 0) / 8) < 1e-5);

        // The image may be one of another window, but not larger than the first.
        Choose("firstImage", "Spot");
        AcceptDialog();
        QVERIFY(Result(window, "doConvolution"));
        Choose("firstImage", "Spot");
        Choose("secondImage", "Noise");
        AcceptDialog();
        QVERIFY(!Result(window, "doConvolution"));
        QCOMPARE(Recorded().messages, QStringList("Image 2 (PSF) cannot be greater than image 1"));

        const auto stack = ShiftedStack();
        stack->Show();
        AcceptDialog();
        const auto *const all = dynamic_cast<TStackImage *>(Result(FrontImageWindow, "doConvolution"));
        QVERIFY(all && all->stack->Count() == 3);
        // This image is shifted by 2, so its pixel 9 shows column 7 of the noise.
        QVERIFY(std::abs(all->stack->GetImage(2)->PixelValue(9, 9) - 4 * image->PixelValue(7, 9)) < 1e-5);
    }

    void convolvesWithKernels()
    {
        TImageWindow *const window = Open(Shifted("Noise", 0, 0));
        const TImage &image = *window->image;
        // Computes by hand what a symmetric 3 × 3 kernel gives: the four neighbours at the sides
        // have one weight and the four at the corners another.
        const auto around = [&](double middle, double sides, double corners) { // of pixel (5, 5)
            double sum = middle * image.PixelValue(5, 5);
            for (const int i : {4, 6}) {
                sum += sides * (image.PixelValue(i, 5) + image.PixelValue(5, i));
                for (const int j : {4, 6})
                    sum += corners * image.PixelValue(i, j);
            }
            return sum;
        };
        AcceptDialog();
        const TImage *result = Result(window, "doKernelConvolution");
        QCOMPARE(result->name, QString("Convoluted Noise"));
        // The preset weights add up to 4 + 4 × 2 + 4 × 1 = 16, and the result is divided by this
        // sum.
        QVERIFY(std::abs(result->PixelValue(5, 5) - around(4, 2, 1) / 16) < 1e-5);
        window->SetSelectionRect({2, 2, 12, 9});
        AcceptDialog({{"K_13", "2.5"}, {"K_7", "abc"}});
        result = Result(window, "doKernelConvolution");
        QCOMPARE(QSize(result->width, result->height), QSize(10, 7));
        // K_13 is the middle of the 5 × 5 fields, and K_7 the upper left neighbour, where text
        // that is no number counts as 0. The sum is then 2.5 + 8 + 3 = 13.5. Pixel (3, 3) of the
        // selected part is (5, 5) of the image.
        QVERIFY(std::abs(result->PixelValue(3, 3) - (around(2.5, 2, 1) - image.PixelValue(4, 4)) / 13.5) < 1e-5);

        // Each kernel is its own mirror image, and keeps the mean or removes it.
        window->SetSelection(nullptr);
        for (const int index : {0, 1, 2, 3, 4, 5, 7, 8, 9, 10, 11, 12, 14, 15}) {
            QTimer::singleShot(0, [index] {
                auto *const dialog = QApplication::activeModalWidget();
                auto *const names = dialog->findChild<QComboBox *>("kernelName");
                names->setCurrentIndex(index);
                QCOMPARE(dialog->findChild<QLineEdit *>("K_1")->isHidden(), names->currentText().endsWith("3x3"));
                // Choosing the line must leave the weights of the kernel chosen before it, which
                // the sums below check.
                names->setCurrentIndex(6); // a line
                double sum = 0;
                for (int i = 0; i < 25; ++i) {
                    const auto weight = [dialog](int cell) {
                        const auto *const field = dialog->findChild<QLineEdit *>(QString("K_%1").arg(cell + 1));
                        // A hidden field belongs to the outer ring that a 3 × 3 kernel doesn't
                        // use, so its text must not count.
                        return field->isHidden() ? 0 : field->text().toDouble();
                    };
                    sum += weight(i);
                    QCOMPARE(weight(i), weight(24 - i));
                    // Mirrors the cell within its row: cell 6 becomes 5 + 4 - 1 = 8. Together with
                    // the line above this also covers top and bottom.
                    QCOMPARE(weight(i), weight(i / 5 * 5 + 4 - i % 5));
                }
                // Kernels after 13 add up to 0 and those from 7 to 12 to 1. For the first ones,
                // the larger of sum and 9 equals the sum only if it is at least 9.
                QCOMPARE(sum, index > 13 ? 0.0 : index > 6 ? 1.0 : std::max(sum, 9.0));
                AcceptDialog();
            });
            result = Result(window, "doKernelConvolution");
            // The noise has a mean of about 0.5, which a kernel divided by its sum keeps, while
            // weights that add up to 0 remove it.
            QVERIFY(std::abs(TImage(*result).array.Mean() - (index > 13 ? 0 : 0.5)) < 0.05);
        }
    }
};

// The include below holds the moc output, which Qt needs here because the class with Q_OBJECT is
// defined in a source file.
TAVRO_TEST(TCorrelationCommandsTest)
#include "correlationcommandstest.moc"
