/*
 * Runs the commands that turn, scale, pad, bin and unroll images, and checks the size, name and
 * upper left pixel of what they produce. Since a pixel's value tells its place, the corner alone
 * shows which way an image was turned. A table covers plain images, whole and with a selected
 * part; separate tests cover refused input, stacks in memory and on disk, and a section of a
 * volume. Dialog answers are queued before the command that asks.
 */
#include "core/openers.h"
#include "documents/image3d.h"
#include "documents/imagestack.h"
#include "support/imagewindows.h"
#include "support/recordinghost.h"
#include "support/test.h"

#include <QTemporaryDir>

namespace {

/// Pixel (x, y) is x + 100·y.
TRef<TImage> Counting(int width, int height)
{
    auto image = NewImage(width, height, "Ramp", [](int x, int y) { return x + 100 * y; });
    image->SetCalibration(0.1, 0.1, kNanometre);
    return image;
}

} // namespace

class TGeometryCommandsTest : public QObject {
    Q_OBJECT
private slots:
    void initTestCase() { SetWindowOpener(kPicture, OpenImageWindow); }
    void cleanup()
    {
        CloseAll();
        Recorded().Clear();
    }

    /// Of an image of 60 × 40 pixels, and of 30 × 20 that are selected.
    void commands_data()
    {
        QTest::addColumn<TAnswers>("answers");
        QTest::addColumn<QString>("title");
        QTest::addColumn<QSize>("size");
        QTest::addColumn<QSize>("sizeOfPart");
        QTest::addColumn<float>("corner"); ///< of the whole image, upper left
        // Rows that repeat a command add spaces to it, as each needs its own tag; commands() trims
        // them off.
        const auto row = [](const char *command, const TAnswers &answers, const char *title, const QSize &size,
                            const QSize &ofPart, float corner) {
            QTest::addRow("%s", command) << answers << QString(title) << size << ofPart << corner;
        };
        const QSize whole(60, 40), half(30, 20);
        // The value 59 is the upper right pixel, (59, 0), and 3900 the lower left, (0, 39).
        // Turning right brings the lower left to the corner, turning left the upper right.
        row("doFlipAboutVerticalAxis", {}, "Mirrored about vertical axis ", whole, half, 59);
        row("doFlipAboutHorizontalAxis", {}, "Mirrored about horizontal axis ", whole, half, 3900);
        row("doRotateRight", {}, "Rotated Right ", {40, 60}, {20, 30}, 3900);
        row("doRotateLeft", {}, "Rotated Left ", {40, 60}, {20, 30}, 59);
        row("doRotate", {{"angle", "90"}}, "Rotated ", {40, 60}, {20, 30}, 59);
        row("doRotate ", {{"angle", "90"}, {"clockwise", {}}}, "Rotated ", {40, 60}, {20, 30}, 3900);
        // The frame grows to hold the turned image: 60 · cos 30° + 40 · sin 30° = 71.96 gives 72,
        // and 60 · sin 30° + 40 · cos 30° = 64.64 gives 65. The corner lies outside the image and
        // is 0.
        row("doRotate  ", {{"angle", "30"}}, "Rotated ", {72, 65}, {36, 32}, 0);
        // Scaling, like binning below, takes the whole image even when a part is selected, so both
        // sizes are the same: half of 60 × 40 is 30 × 20.
        row("doScale", {{"widthInPercent", "50"}}, "Scaled ", half, half, 0);
        row("doScale ", {{"heightInPixels", "20"}}, "Scaled ", half, half, 0);
        // Here the ratio is released, so the width stays at 60 while the height is halved.
        row("doScale  ", {{"keepAspectRatio", {}}, {"heightInPixels", "20"}}, "Scaled ", {60, 20}, {60, 20}, 0);
        row("doOversample", {{"valueString", "3"}}, "Oversampled (x3) ", {180, 120}, {90, 60}, 0);
        row("doPad", {}, "Padded ", {120, 80}, whole, 0);
        // The dialog proposes double the size, so the height is 80, or 40 for the part. The border
        // gets the mean, 29.5 + 100 · 19.5 = 1979.5.
        row("doPad ", {{"width", "70"}, {"padWithMean", {}}}, "Padded ", {70, 80}, {70, 40}, 1979.5f);
        // Binning adds up pixels instead of averaging: 0 + 1 + 100 + 101 = 202, and 25 pixels with
        // a mean of 202 make 5050.
        row("doBinImageBy2", {}, "Binned 2x2 ", half, half, 202);
        row("doBinImageByN", {{"valueString", "5"}}, "Binned 5x5 ", {12, 8}, {12, 8}, 5050);
    }
    void commands()
    {
        QFETCH(TAnswers, answers);
        QFETCH(QString, title);
        QFETCH(QSize, size);
        QFETCH(QSize, sizeOfPart);
        QFETCH(float, corner);
        const QByteArray command = QByteArray(QTest::currentDataTag()).trimmed();
        const auto source = Counting(60, 40);
        TImageWindow *const window = Open(source);
        AcceptDialog(answers);
        const TImage *result = Result(window, command);
        QVERIFY(result);
        QCOMPARE(result->name, title + "Ramp");
        QCOMPARE(QSize(result->width, result->height), size);
        QVERIFY(std::abs(result->PixelValue(0, 0) - corner) < 0.01);
        QCOMPARE(result->unitX, QString("nm"));
        QCOMPARE(source->PixelValue(5, 5), 505.0f);

        // Rows with answers belong to commands that open a dialog, and cancelling it must yield no
        // image.
        if (!answers.isEmpty()) {
            CancelDialog();
            QVERIFY(!Result(window, command));
        }
        window->SetSelectionRect({10, 10, 40, 30});
        AcceptDialog(answers);
        result = Result(window, command);
        QCOMPARE(QSize(result->width, result->height), sizeOfPart);
    }

    void refusals()
    {
        TImageWindow *const window = Open(Counting(60, 40));
        // One less than the width of 60 is refused, and so is a bin of 41, which exceeds the
        // height of 40.
        AcceptDialog({{"width", "59"}});
        QVERIFY(!Result(window, "doPad"));
        QCOMPARE(Recorded().messages, QStringList("New Dimensions must be greater than the original image dimension"));
        AcceptDialog({{"valueString", "41"}});
        QVERIFY(!Result(window, "doBinImageByN"));
        QCOMPARE(Recorded().messages.size(), 2);
        AcceptDialog();
        QVERIFY(!Result(window, "doRotate")); // by 0 degrees
        // Such a size can't be allocated and must end in a message.
        AcceptDialog({{"width", "999999"}, {"height", "999999"}});
        QVERIFY(!Result(window, "doPad"));
        QCOMPARE(Recorded().messages.last(), QString("Out of Memory"));
    }

    void stacks()
    {
        auto stack = TRef<TImageStack>::Adopt(new TImageStack);
        for (int i = 0; i < 3; ++i)
            stack->AddImage(new TStackImage(*Counting(30, 20), stack.Get()));
        stack->SetName("Series");
        QTemporaryDir folder;
        QCOMPARE(stack->SaveAsMRC(folder.filePath("series.mrc")), TSaveResult::kWritten);
        stack->Show();
        // A stack in memory is binned as a whole: all three images come back, and the last is
        // checked to show that it was treated too.
        const auto *const binned = dynamic_cast<TStackImage *>(Result(WaitFor(stack->window), "doBinImageBy2"));
        QVERIFY(binned && binned->stack->Count() == 3 && binned->stack->width == 15);
        QCOMPARE(binned->stack->GetImage(2)->PixelValue(0, 0), 202.0f);

        // The stack is opened again as one that doesn't fit into memory. The real size is put back
        // as soon as it is constructed.
        const quint64 memory = std::exchange(PhysicalMemorySize, 1);
        stack = TRef<TImageStack>::Adopt(new TImageStack(folder.filePath("series.mrc")));
        PhysicalMemorySize = memory;
        stack->Show();
        TImageWindow *const window = WaitFor(stack->window);
        AcceptDialog();
        QVERIFY(!Result(window, "doBinImageBy2"));
        // The result of a stack on disk goes to a new file beside it, named after the source, and
        // no window opens.
        TImageStack written(folder.filePath("series_binImage.mrc"));
        QCOMPARE(QSize(written.width, written.height), QSize(15, 10));
        QCOMPARE(written.GetImage(2)->PixelValue(0, 0), 202.0f);
        QVERIFY(Result(window, "doPolar")); // unasked
    }

    void polarOfASection()
    {
        const auto volume = TRef<TImage3D>::Adopt(new TImage3D(64, 64, 4, TArray::kReal));
        // The voxel is 20 to the right of the centre, (32, 32), in the section that is shown
        // first. In the polar image x is the radius and the 1024 rows are the angles, with this
        // direction in the middle row, 512.
        volume->SetVoxel(32 + 20, 32, 0, 7);
        volume->SetTitle("Body");
        volume->Show();
        auto *const window = dynamic_cast<TImageWindow *>(volume->widget);
        const TImage *const polar = Result(window, "doPolar");
        QCOMPARE(polar->name, QString("Polar distribution of Body"));
        QCOMPARE(QSize(polar->width, polar->height), QSize(32, 1024));
        QCOMPARE(polar->PixelValue(20, 512), 7.0f);
        // A section can be unrolled into an image, but turning it yields none.
        QVERIFY(!Result(window, "doRotateLeft"));
    }
};

TAVRO_TEST(TGeometryCommandsTest)
#include "geometrycommandstest.moc"
