/*
 * Tests template matching, moving the origin of an image, and maps of arrows on images whose
 * values are known by formula. Most cases select something or fill in a dialog, run a command in
 * an image window, and check single pixels, the titles, and how many windows were opened. The
 * dialog helpers are queued before the command, because the command doesn't return until its
 * dialog is closed. Records and windows are shared by the tests and are cleared after each one.
 */
#include "core/numbers.h"
#include "core/openers.h"
#include "displayobjects/line.h"
#include "displayobjects/linearray.h"
#include "documents/image3d.h"
#include "documents/imagestack.h"
#include "imagewindow/vectormap.h"
#include "support/imagewindows.h"
#include "support/recordinghost.h"
#include "support/test.h"

#include <QComboBox>
#include <QTemporaryDir>

#include <cmath>

namespace {

/// Repeats every 12 pixels along x and every 10 along y.
TRef<TImage> Crystal(const QString &name = "Crystal")
{
    // The image holds 8 whole periods each way, 96 / 12 and 80 / 10, so a template of one cell
    // finds itself again at regular places.
    return NewImage(96, 80, name, [](int x, int y) {
        return 100 + std::cos(TwoPi * x / 12) + 0.5 * std::cos(TwoPi * y / 10)
               + 0.3 * std::sin(TwoPi * (x / 12.0 + y / 10.0));
    });
}

} // namespace

class TTemplateCommandsTest : public QObject {
    Q_OBJECT
private slots:
    void initTestCase() { SetWindowOpener(kPicture, OpenImageWindow); }
    void cleanup()
    {
        // Windows are closed first, so that whatever closing them records is cleared as well.
        CloseAll();
        Recorded().Clear();
    }

    void findsWhatIsSelected()
    {
        const auto source = Crystal();
        source->SetCalibration(0.5, 0.5, kNanometre);
        TImageWindow *const window = Open(source);
        // The rectangle is one cell, 12 × 10 pixels, with its middle at (30, 35).
        window->SetSelectionRect({24, 30, 36, 40});
        const int before = WindowList.size();
        CancelDialog();
        QVERIFY(!Result(window, "doTemplateMatching"));
        AcceptDialog({{"normalize", {}}});
        const TImage *const map = Result(window, "doTemplateMatching");
        QCOMPARE(map->name, QString("Cross-Correlation Image"));
        QCOMPARE(map->unitX, QString("nm"));
        // Two windows come from the accepted command, the template and then the map. The count was
        // taken before the cancelled one, which therefore must not have opened any.
        QCOMPARE(WindowList.size(), before + 2);
        QCOMPARE(WindowList[before]->ShownImage()->name, QString("template"));
        QCOMPARE(WindowList[before]->ShownImage()->width, 12);
        QVERIFY(window->CurrentSelection());
        int spots = 0;
        // The borders are left out by half a template, 6 and 5 pixels, since the template doesn't
        // fit in there completely.
        for (int y = 5; y < 75; ++y)
            for (int x = 6; x < 90; ++x) {
                const bool isSpot = map->PixelValue(x, y) > 0.999f;
                spots += isSpot;
                // The map is marked at the middle of the template: 30 % 12 = 6 and 35 % 10 = 5.
                QVERIFY(!isSpot || (x % 12 == 6 && y % 10 == 5));
            }
        // Along x the spots are at 6, 18, … 78 and along y at 5, 15, … 65, seven each way.
        QCOMPARE(spots, 7 * 7);

        // By code the means go in any case, and so does the selection.
        AcceptDialog();
        const TImage *const other = Result(window, "doCommandTemplateMatching");
        QCOMPARE(other->name, QString("Cross Correlation Image"));
        // (18, 25) is the middle of a cell; (24, 25) is half a period further along x, where the
        // main wave is reversed and the correlation negative.
        QVERIFY(std::abs(other->PixelValue(18, 25) - 1) < 1e-4 && other->PixelValue(24, 25) < 0);
        QVERIFY(!window->CurrentSelection());
    }

    void findsTheSelectionOfAStack()
    {
        // Another image is open as well, but the selection in the shown image of the stack has to
        // serve as the template.
        Open(Crystal("Another"));
        const auto stack = TRef<TImageStack>::Adopt(new TImageStack);
        for (int i = 0; i < 2; ++i)
            stack->AddImage(new TStackImage(*Crystal(), stack.Get()));
        stack->Show();
        TImageWindow *const window = FrontImageWindow;
        window->SetSelectionRect({24, 30, 36, 40});
        AcceptDialog({{"normalize", {}}});
        TImage *const map = Result(window, "doTemplateMatching");
        // The template must match perfectly where it was cut out, around 24 + 6 and 30 + 5.
        QVERIFY(map && std::abs(map->PixelValue(30, 35) - 1) < 1e-4);
        QCOMPARE(map->GetType(), Code("imag"));
    }

    void findsAnotherImage()
    {
        // An 11 × 11 corner of the crystal has its middle at (5, 5), where the match is expected
        // below.
        const auto small = TRef<TImage>::Adopt(new TImage(*Crystal(), IRect(0, 0, 11, 11)));
        small->name = "Small";
        small->modified = false;
        TImageWindow *const window = Open(Crystal());
        Open(small);
        const auto choose = [](int index) {
            // The timer fires when the event loop of the dialog runs. Asked for right here, the
            // active modal widget would not be the dialog yet.
            QTimer::singleShot(0, [index] {
                QApplication::activeModalWidget()->findChild<QComboBox *>("firstImage")->setCurrentIndex(index);
            });
            AcceptDialog();
        };
        // The entries follow the order in which the images were opened: 0 is the crystal and 1 is
        // Small.
        choose(1);
        const int before = WindowList.size();
        QVERIFY(std::abs(Result(window, "doTemplateMatching")->PixelValue(5, 5) - 1) < 1e-4);
        // The template is an image that has a window already, so the map is the only new one.
        QCOMPARE(WindowList.size(), before + 1);

        // A selection that was not the template stays.
        window->SetSelectionRect({24, 30, 36, 40});
        choose(1);
        QVERIFY(Result(window, "doCommandTemplateMatching"));
        QVERIFY(window->CurrentSelection());

        choose(0); // larger than the image
        // The command runs in the window of the 11 × 11 image, where a template of 96 × 80 can't
        // fit.
        QVERIFY(!Result(dynamic_cast<TImageWindow *>(small->widget), "doTemplateMatching"));
        QCOMPARE(Recorded().messages, QStringList("The template is larger than the image"));
    }

    void movesTheOrigin_data()
    {
        QTest::addColumn<TAnswers>("answers");
        QTest::addColumn<QPoint>("origin");
        // The image is 130 wide and wraps around: −10 is the same column as 120.
        QTest::newRow("absolute") << TAnswers{{"originX", "-10"}, {"originY", "5"}} << QPoint(120, 5);
        QTest::newRow("half") << TAnswers{{"half_half", {}}} << QPoint(65, 48);
        // A quarter of 130 is 32.5 and is cut to 32.
        QTest::newRow("quarters") << TAnswers{{"quarter_quarter", {}}} << QPoint(32, 24);
        QTest::newRow("one side") << TAnswers{{"zero_quarter", {}}} << QPoint(0, 24);
        // What is typed replaces the x of the button, while its y of 0 stays.
        QTest::newRow("typed after a click") << TAnswers{{"half_zero", {}}, {"originX", "7"}} << QPoint(7, 0);
        QTest::newRow("as before the automatic way")
            << TAnswers{{"half_zero", {}}, {"automaticOrigin", {}}, {"fixedOrigin", {}}} << QPoint(65, 0);
    }
    void movesTheOrigin()
    {
        QFETCH(TAnswers, answers);
        QFETCH(QPoint, origin);
        // A pixel spells out its own position, so the value that arrives at (0, 0) tells where the
        // origin was taken from: 120 and 5 give 5120.
        const auto image = NewImage(130, 96, "Cell", [](int x, int y) { return x + 1000 * y; });
        TImageWindow *const window = Open(image);
        CancelDialog();
        window->RunCommand("doChangeImageOrigin");
        // A dialog accepted without answers moves nothing, and the image must not count as
        // modified for it.
        AcceptDialog();
        window->RunCommand("doChangeImageOrigin");
        QVERIFY(!image->modified && image->PixelValue(0, 0) == 0);
        AcceptDialog(answers);
        // The image is changed in place, so there is no result to return.
        QVERIFY(!Result(window, "doChangeImageOrigin"));
        QVERIFY(image->modified);
        QCOMPARE(image->PixelValue(0, 0), float(origin.x() + 1000 * origin.y()));
        image->modified = false;
    }

    void findsTheOriginBySymmetry()
    {
        // Three cosines that all peak at (5, 3), the one centre to be found. Their sum there is 1
        // + 0.7 + 0.5 = 2.2.
        const auto cell = NewImage(32, 32, "Cell", [](int x, int y) {
            const double right = TwoPi * (x - 5) / 32, down = TwoPi * (y - 3) / 32;
            return std::cos(right) + 0.7 * std::cos(right + 2 * down) + 0.5 * std::cos(down);
        });
        TImageWindow *const window = Open(cell);
        AcceptDialog({{"automaticOrigin", {}}}); // p1 at first
        window->RunCommand("doChangeImageOrigin");
        QVERIFY(!cell->modified);
        // The choice is also a check of what the dialog remembers, so the order of the calls
        // matters: before group 1 it must show entry 0, and before group 13 it must show entry 1.
        const auto choose = [](int group) {
            QTimer::singleShot(0, [group] {
                auto *const groups = QApplication::activeModalWidget()->findChild<QComboBox *>("symmetryGroup");
                QVERIFY(groups->currentIndex() == (group == 1 ? 0 : 1)); // the last one that was used
                groups->setCurrentIndex(group);
            });
            AcceptDialog();
        };
        choose(1);
        window->RunCommand("doChangeImageOrigin");
        QVERIFY(std::abs(cell->PixelValue(0, 0) - 2.2) < 1e-5);
        // Around the new origin, (x, y) and (32 − x, 32 − y) must be equal. Row and column 0 are
        // skipped, as their partners would be at 32, outside the image.
        for (int y = 1; y < 32; ++y)
            for (int x = 1; x < 32; ++x)
                QVERIFY(std::abs(cell->PixelValue(x, y) - cell->PixelValue(32 - x, 32 - y)) < 1e-5);
        choose(13);
        window->RunCommand("doChangeImageOrigin");
        QCOMPARE(Recorded().messages.size(), 1);
        cell->modified = false;
    }

    void movesTheOriginOfPartsOfOthers()
    {
        // The shown section of a volume, whose voxels move along.
        const auto volume = TRef<TImage3D>::Adopt(new TImage3D(8, 8, 3, TArray::kReal));
        // Two sections are marked at the same place with different numbers, so the pixel tells
        // which of them is shown.
        volume->voxels.GetVoxelPtr(2, 4, 0)[0] = 7;
        volume->voxels.GetVoxelPtr(2, 4, 1)[0] = 9;
        volume->Show();
        // A quarter and a half of 8 are 2 and 4, exactly where the marks are.
        AcceptDialog({{"quarter_half", {}}});
        const int shown = int(FrontImageWindow->image->PixelValue(2, 4)) == 7 ? 0 : 1;
        FrontImageWindow->RunCommand("doChangeImageOrigin");
        QCOMPARE(volume->voxels.GetVoxelPtr(0, 0, shown)[0], shown ? 9.0f : 7.0f);
        // The section that isn't shown has to keep its mark where it was.
        QCOMPARE(volume->voxels.GetVoxelPtr(2, 4, 1 - shown)[0], shown ? 7.0f : 9.0f);
        QVERIFY(FrontImageWindow->image->IsModified());
        volume->modified = false;

        // That of a stack on disk would be read again.
        QTemporaryDir folder;
        auto stack = TRef<TImageStack>::Adopt(new TImageStack);
        for (int i = 0; i < 2; ++i)
            stack->AddImage(new TStackImage(*Crystal(), stack.Get()));
        QCOMPARE(stack->SaveAsMRC(folder.filePath("series.mrc")), TSaveResult::kWritten);
        // With so little memory the stack stays on disk when it is opened; the true size is put
        // back at once.
        const quint64 memory = std::exchange(PhysicalMemorySize, 1);
        const auto onDisk = TRef<TImageStack>::Adopt(new TImageStack(folder.filePath("series.mrc")));
        PhysicalMemorySize = memory;
        onDisk->Show();
        const float before = onDisk->currentImage->PixelValue(0, 0), inside = onDisk->currentImage->PixelValue(5, 3);
        AcceptDialog({{"originX", "5"}, {"originY", "3"}});
        const TImage *const moved = Result(dynamic_cast<TImageWindow *>(onDisk->window), "doChangeImageOrigin");
        // The moved image is a new one, whose corner is the former (5, 3). The shown image of the
        // stack keeps its pixels.
        QVERIFY(moved && moved->PixelValue(0, 0) == inside);
        QCOMPARE(onDisk->currentImage->PixelValue(0, 0), before);
    }

    void drawsAVectorMap()
    {
        // Arrows are 16 pixels apart, and column 48 is NaN, so just the columns 16 and 32 get any.
        const auto right = NewImage(64, 64, "", [](int x, int) { return x == 48 ? NAN : 0.5; });
        // Both numbers are whole, so y / 16 is cut to 1, 2 and 3 in the rows 16, 32 and 48.
        const auto up = NewImage(64, 64, "", [](int, int y) { return y / 16; });
        CreateVectorMap(*right, *up, 16, 16, 10, StandardColors[2]);
        const TImageWindow *const window = FrontImageWindow;
        QVERIFY(window->windowTitle().endsWith("VectorMap"));
        const auto *const arrows = dynamic_cast<TLineArray *>(window->DisplayObjects()->NewestItem());
        QVERIFY(arrows);
        QStringList places;
        for (TObject *const object : arrows->lines) {
            const auto *const arrow = dynamic_cast<TArrow *>(object);
            const DPoint &from = arrow->imageStart, &to = arrow->imageEnd;
            places << QString("%1,%2 %3,%4").arg(from.x).arg(from.y).arg(to.x - from.x).arg(to.y - from.y);
        }
        // Lengths are multiplied by 10: 0.5 becomes 5 to the right, and 1 becomes −10, since y
        // grows downwards in the image.
        QCOMPARE(places, QStringList({"16,16 5,-10", "32,16 5,-10", "16,32 5,-20", "32,32 5,-20", "16,48 5,-30",
                                      "32,48 5,-30"}));
        const int before = WindowList.size();
        // A distance of 0 and two images of unlike size each end in a message and open no window.
        CreateVectorMap(*right, *up, 0, 16, 10, {});
        CreateVectorMap(*right, *Crystal(), 16, 16, 10, {});
        QCOMPARE(WindowList.size(), before);
        QCOMPARE(Recorded().messages.size(), 2);
    }
};

TAVRO_TEST(TTemplateCommandsTest)
#include "templatecommandstest.moc"
