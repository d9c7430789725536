/*
 * Checks the graph that shows an image's pixels as heights: where its points stand, how its window
 * takes the place of an image's, and what is written when a picture is saved. Points are read back
 * from the data proxy of the shown series, which is looked up among the application's windows. The
 * graph tests need a screen and withoutOpenGL needs to have none, so one run can't cover both.
 * Saving is checked with a window that brings its own small picture.
 */
#include "view3d/surfacewindow.h"
#include "fileformats/tiff.h"
#include "support/imagewindows.h"
#include "support/recordinghost.h"
#include "view3d/renderedwindow.h"

#include <Q3DSurface>
#include <QClipboard>
#include <QSurface3DSeries>
#include <QTemporaryDir>

// Graphs need a screen: the test view3d_on_screen has one.

using namespace QtDataVisualization;

class TSurfaceWindowTest : public QObject {
    Q_OBJECT

private slots:
    void withoutOpenGL();
    void savedPictures_data();
    void savedPictures();
    void pixelsStandInTheirPlaces();
    void asksInThePlaceOfAnImage();
    void cleanup() { CloseAll(); }
};

namespace {

bool HasScreen()
{
    return !qEnvironmentVariableIsEmpty("TAVRO_TEST_SCREEN");
}

// Takes the first graph it meets, so no older one may be open; that is why graphs are closed
// within a test too. Callers use the result unchecked, though it is nullptr when there is no
// graph.
QSurface3DSeries *ShownSeries()
{
    for (QWindow *const window : QGuiApplication::allWindows())
        if (auto *const graph = qobject_cast<Q3DSurface *>(window))
            return graph->seriesList().first();
    return nullptr;
}

} // namespace

void TSurfaceWindowTest::savedPictures_data()
{
    QTest::addColumn<QString>("written");
    QTest::addColumn<QByteArray>("start");
    QTest::newRow("view.png") << "view.png" << QByteArray("\x89PNG");
    QTest::newRow("view.tif") << "view.tif" << QByteArray("II*");
    QTest::newRow("view.jpeg") << "view.jpeg" << QByteArray("\xFF\xD8");
    QTest::newRow("view.bmp") << "view.bmp" << QByteArray("BM");
    // What follows the dot is no picture format here, so .png is added after it instead of
    // replacing it.
    QTest::newRow("run_1.25") << "run_1.25.png" << QByteArray("\x89PNG");
}

/// Each file is what its name says.
void TSurfaceWindowTest::savedPictures()
{
    class TPicture : public TRenderedWindow {
        QImage Picture() override
        {
            QImage picture(3, 2, QImage::Format_RGB32);
            picture.fill(QColor(255, 0, 90));
            return picture;
        }
    } window;
    QFETCH(QString, written);
    QFETCH(QByteArray, start);
    const QTemporaryDir folder;
    // The save command takes its path from this list, where a user would be asked.
    Recorded().paths << folder.filePath(QTest::currentDataTag());
    window.doCommandSaveScreen();
    QFile file(folder.filePath(written));
    QVERIFY(file.open(QIODevice::ReadOnly));
    QVERIFY(file.peek(4).startsWith(start));
    if (start == "II*") {
        const TRef<TImage> image = OpenTiffImage(file.fileName()); // colours become grey
        QVERIFY(image);
        // A plain mean of 255, 0 and 90 would be 115; 86 shows that the channels are weighted.
        QCOMPARE(qRound(image->PixelValue(2, 1)), 86);
    }
}

void TSurfaceWindowTest::withoutOpenGL()
{
    if (HasScreen())
        QSKIP("There is one");
    TImageWindow *const window = Open(NewImage(20, 12, "source", [](int x, int) { return x; }));
    window->RunCommand("doCommandViewAsSurfacePlot");
    QVERIFY(!Recorded().messages.isEmpty());
    // A refused plot must leave the image's window open and add none.
    QCOMPARE(WindowList, QList<TWindow *>{window});
}

void TSurfaceWindowTest::pixelsStandInTheirPlaces()
{
    if (!HasScreen())
        QSKIP("There is no screen");
    const auto image =
        NewImage(20, 12, "hills", [](int x, int y) { return x == 10 && y == 3 ? NAN : x + 100 * y; });
    image->SetPixel(11, 3, 5000);
    image->SetDisplayType(kSurface);
    image->Show();
    // A row of the proxy is a y of the image and a column an x, while in a position the height
    // comes second.
    const auto item = [](int row, int column) {
        return ShownSeries()->dataProxy()->itemAt(row, column)->position();
    };
    QCOMPARE(item(3, 11), QVector3D(11, 5000, 3));
    // NaN has no height, so its point is put at 0 and the surface has no hole.
    QCOMPARE(item(3, 10), QVector3D(10, 0, 3));
    QVERIFY(WindowList.last()->windowTitle().endsWith(" : Surface Plot of hills"));

    const QLinearGradient grey = ShownSeries()->baseGradient();
    WindowList.last()->RunCommand("doSetRainbowPalette");
    QTRY_VERIFY(ShownSeries()->baseGradient() != grey);
    WindowList.last()->RunCommand("doCommandCopy");
    // The image is only 20 pixels wide, so a wider copy must be the drawn graph.
    QVERIFY(QGuiApplication::clipboard()->image().width() > 100);
    CloseAll();

    const auto spectrum = NewImage(8, 8, "spectrum", [](int, int) { return 1; });
    spectrum->FFT();
    spectrum->SetDisplayType(kSurface);
    spectrum->Show();
    // The 64 ones add up at the zero frequency, which is shown in the middle, at (4, 4).
    QCOMPARE(item(4, 4), QVector3D(4, 64, 4));
    CloseAll();

    // Pixels share a point, and none is left out that is higher or lower than the others.
    constexpr int kPeaks = 100;
    // Each 30th pixel is a peak, downwards at 30, 90 and so on and upwards at 60, 120, which makes
    // 100 in 3000 pixels. Taking only the highest pixel for a point would lose the downward ones.
    NewImage(3000, 2, "long", [](int x, int) { return x % 30 ? 0 : x % 60 ? -x : x; })->Show();
    WindowList.last()->RunCommand("doCommandCreateSurfacePlot");
    QCOMPARE(ShownSeries()->dataProxy()->columnCount(), 1024);
    QCOMPARE(item(0, 1023).x(), 2999.0f);
    int peaks = 1; // the first one has no height
    for (int column = 0; column < 1024; ++column) {
        const QVector3D point = item(0, column);
        if (point.y() == 0)
            continue;
        ++peaks;
        // A point stands for 3000 / 1024 = 2.93 pixels. The height of a peak tells its x, so it
        // may differ from that of its point by up to 3.
        QVERIFY2(std::abs(std::abs(point.y()) - point.x()) <= 3, qPrintable(QString::number(point.x())));
    }
    QCOMPARE(peaks, kPeaks);
}

void TSurfaceWindowTest::asksInThePlaceOfAnImage()
{
    if (!HasScreen())
        QSKIP("There is no screen");
    const auto image = NewImage(20, 12, "source", [](int x, int) { return x; });
    image->modified = true;
    image->Show();
    WindowList.last()->RunCommand("doCommandViewAsSurfacePlot");
    auto *const plot = dynamic_cast<TSurfaceWindow *>(WindowList.last());
    QCOMPARE(WindowList.size(), 1);
    // The plot has replaced the only window of a modified image, so the unsaved changes are now
    // its concern.
    QVERIFY(plot && plot->LosesChanges());
    plot->SetModified(false);
    plot->RunCommand("doCommandViewAsRasterImage");
    QCOMPARE(WindowList.last()->kind, Code("iwnd"));
}

TAVRO_TEST(TSurfaceWindowTest)
#include "surfacewindowtest.moc"
