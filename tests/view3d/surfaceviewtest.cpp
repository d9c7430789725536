/*
 * Draws surfaces of made-up volumes with OpenGL and judges them by their pixels. The tests fill a
 * volume with known values, cut a surface at a threshold with FindIsoSurface, hand it to a
 * TSurfaceView and read the frame back with grabFramebuffer. Frames are compared with pixel counts
 * and colours at chosen places, not with stored pictures. The last test goes through the whole
 * window instead, with its fields, its button and its printing. Without TAVRO_TEST_SCREEN, init
 * skips each test.
 */
#include "support/imagewindows.h"
#include "view3d/surfacedisplaywindow.h"

#include <QPrinter>
#include <QTemporaryDir>
#include <QWheelEvent>

// Pictures need a screen: the test view3d_on_screen has one.

class TSurfaceViewTest : public QObject {
    Q_OBJECT

private slots:
    void init();
    void cleanup() { CloseAll(); }
    void ballKeepsItsSize();
    void standsAsThePicture();
    void showsWhatLiesBehind();
    void facesHaveTheirColors();
    void windowFollowsItsControls();
};

namespace {

/// Falls by 1 with each voxel from the middle.
TRef<TImage3D> NewBall(int size)
{
    auto volume = TRef<TImage3D>::Adopt(new TImage3D(size, size, size, TArray::kReal));
    // For an even size the middle lies between voxels: with 64 it is 31.5, so the highest value is
    // about 99.13. A threshold t cuts out a ball with a radius of 100 - t voxels.
    const double middle = (size - 1) / 2.0;
    float *voxel = volume->voxels.Write();
    for (int z = 0; z < size; ++z)
        for (int y = 0; y < size; ++y)
            for (int x = 0; x < size; ++x)
                *voxel++ = float(100 - std::hypot(x - middle, y - middle, z - middle));
    return volume;
}

/// Pixels that aren't black, within a distance from the middle.
int CountDrawn(const QImage &picture, double radius = 1e6)
{
    // The half added to x and y takes the middle of a pixel, so the circle lies evenly about the
    // middle of the picture.
    int drawn = 0;
    for (int y = 0; y < picture.height(); ++y)
        for (int x = 0; x < picture.width(); ++x)
            drawn += qGray(picture.pixel(x, y)) > 0
                     && std::hypot(x + 0.5 - picture.width() / 2.0, y + 0.5 - picture.height() / 2.0) < radius;
    return drawn;
}

// Counting in a white picture tells how many pixels a circle has by the same rule as in a drawn
// one, so the two can be compared exactly.
QImage WhitePicture(int size)
{
    QImage picture(size, size, QImage::Format_RGB32);
    picture.fill(Qt::white);
    return picture;
}

} // namespace

void TSurfaceViewTest::init()
{
    if (qEnvironmentVariableIsEmpty("TAVRO_TEST_SCREEN"))
        QSKIP("There is no screen");
}

void TSurfaceViewTest::ballKeepsItsSize()
{
    const TRef<TImage3D> ball = NewBall(64);
    TSurfaceView view(*ball);
    view.resize(600, 600);
    view.SetSurface(*FindIsoSurface(ball->voxels, 80, 1), {});
    view.show();
    QVERIFY(QTest::qWaitForWindowExposed(&view));
    const int drawn = CountDrawn(view.grabFramebuffer());
    // The threshold 80 leaves a radius of 20 voxels. 49090 pixels are a disc with a radius of 125
    // pixels, and 2 percent allow for its edge.
    QVERIFY2(std::abs(drawn - 49090) < 0.02 * 49090, qPrintable(QString::number(drawn)));

    // Three times as large, its front is still there.
    for (int i = 0; i < 12; ++i) {
        QWheelEvent notch(QPointF(300, 300), view.mapToGlobal(QPoint(300, 300)), {}, QPoint(0, 120),
                          Qt::NoButton, Qt::NoModifier, Qt::NoScrollPhase, false);
        QApplication::sendEvent(&view, &notch);
    }
    // Twelve notches make a factor of 1.2^6 = 2.99. The circle of 358 pixels reaches past the
    // sides of the picture, at 300, but not into its corners, at 424. It stays within the ball,
    // which has grown to 125 * 2.99 = 373, so a black pixel in it means that the front was cut
    // away.
    const double radius = 120 * std::pow(1.2, 6);
    QVERIFY(CountDrawn(view.grabFramebuffer(), radius) == CountDrawn(WhitePicture(600), radius));
}

/// What is at the top left of the first section is so here, and in front.
void TSurfaceViewTest::standsAsThePicture()
{
    const auto volume = TRef<TImage3D>::Adopt(new TImage3D(32, 32, 32, TArray::kReal));
    for (int z = 4; z < 10; ++z)
        for (int y = 4; y < 10; ++y)
            for (int x = 4; x < 10; ++x)
                volume->SetVoxel(x, y, z, 1);
    TSurfaceView view(*volume);
    view.resize(600, 600);
    view.SetSurface(*FindIsoSurface(volume->voxels, 0.5f, 1), {});
    view.show();
    QVERIFY(QTest::qWaitForWindowExposed(&view));
    const QImage picture = view.grabFramebuffer();
    const int all = CountDrawn(picture);
    // An empty picture would pass the next comparison with 0 on both sides.
    QVERIFY(all > 100);
    // The body fills voxels 4 to 9 of 32, in the first half of each axis. A flipped x or y would
    // draw it outside the top left quarter.
    QCOMPARE(CountDrawn(picture.copy(0, 0, 300, 300)), all);
}

/// Half transparent, a shell shows its core from all sides.
void TSurfaceViewTest::showsWhatLiesBehind()
{
    const auto pictures = [](float core) {
        const TRef<TImage3D> volume = NewBall(48);
        for (float *voxel = volume->voxels.Write(), *const end = voxel + 48 * 48 * 48; voxel < end; ++voxel)
            *voxel = std::max(3 - std::abs(*voxel - 82), *voxel - core);
        TSurfaceLook look;
        look.opacity = 0.5f;
        look.isBlended = true;
        TSurfaceView view(*volume);
        view.resize(300, 300);
        view.SetSurface(*FindIsoSurface(volume->voxels, 0.5f, 1), look);
        view.show();
        std::vector<QImage> found;
        for (int quarter = 0; quarter < 4; ++quarter) {
            // The frame is taken before the drag, so the first one shows the body unturned and the
            // last drag isn't seen.
            found.push_back(view.grabFramebuffer());
            QTest::mousePress(&view, Qt::LeftButton, {}, QPoint(50, 50));
            QMouseEvent move(QEvent::MouseMove, QPoint(200, 50), Qt::NoButton, Qt::LeftButton, {});
            QApplication::sendEvent(&view, &move);
        }
        return found;
    };
    const std::vector<QImage> with = pictures(92), without = pictures(200);
    for (size_t i = 0; i < with.size(); ++i) {
        // Both bodies are turned alike, so only the core can make the middle pixel differ.
        const int core = qGray(with[i].pixel(150, 150)), shell = qGray(without[i].pixel(150, 150));
        QVERIFY2(core > shell + 2, qPrintable(QString("%1: %2, %3").arg(i).arg(core).arg(shell)));
    }
}

/// What faces the eye is blue, its right side red and its top green.
void TSurfaceViewTest::facesHaveTheirColors()
{
    const TRef<TImage3D> ball = NewBall(64);
    TSurfaceLook look;
    look.showsDirections = true;
    TSurfaceView view(*ball);
    view.resize(600, 600);
    view.SetSurface(*FindIsoSurface(ball->voxels, 80, 1), look);
    view.show();
    const QImage picture = view.grabFramebuffer();
    // Keeps the alpha and the highest bit of each colour: a channel counts as bright from 128 on,
    // which leaves room for shading.
    constexpr QRgb kBrightParts = 0xff808080;
    QCOMPARE(picture.pixel(300, 300) & kBrightParts, 0xff000080);
    // 115 pixels from the middle is near the edge of a disc of 125, where the surface faces mostly
    // sideways.
    QCOMPARE(picture.pixel(415, 300) & kBrightParts, 0xff800000);
    QCOMPARE(picture.pixel(300, 185) & kBrightParts, 0xff008000);
}

void TSurfaceViewTest::windowFollowsItsControls()
{
    const TRef<TImage3D> ball = NewBall(32);
    ball->MakeComplex();
    ShowIsoSurface(ball);
    auto *const window = qobject_cast<TImage3DSurfaceDisplayWindow *>(WindowList.last());
    QVERIFY(QTest::qWaitForWindowExposed(window));
    const auto field = [window](const char *name) { return window->findChild<QLineEdit *>(name); };
    const int first = CountDrawn(window->Picture());
    // Typing replaces the selected text; without this, 92 would be added to the old value.
    field("isoSurfaceValue")->selectAll();
    QTest::keyClicks(field("isoSurfaceValue"), "92");
    QCOMPARE(CountDrawn(window->Picture()), first); // until it is asked for
    window->findChild<QPushButton *>("generateIsoSurface")->click();
    const int drawn = CountDrawn(window->Picture());
    QVERIFY2(drawn > 0 && drawn < first, qPrintable(QString::number(drawn)));

    const QString value = field("isoSurfaceValue")->text();
    for (const int part : {kVoxelImaginary, kVoxelModulus}) // one is 0 everywhere
        window->setComplexDisplayMode(part);
    QCOMPARE(field("isoSurfaceValue")->text(), value);

    const QTemporaryDir folder;
    QPrinter printer;
    printer.setOutputFileName(folder.filePath("surface.pdf"));
    window->PrintOn(printer);
    QFile printed(printer.outputFileName());
    // The suffix makes QPrinter write a PDF, and an image object in it shows that a picture was
    // printed.
    QVERIFY(printed.open(QIODevice::ReadOnly) && printed.readAll().contains("/Subtype /Image"));

    field("samplingInterval")->setText("0");
    window->findChild<QPushButton *>("generateIsoSurface")->click();
    // An interval of 0 gives no surface, and the old one must not stay in view.
    QCOMPARE(CountDrawn(window->Picture()), 0);
}

TAVRO_TEST(TSurfaceViewTest)
#include "surfaceviewtest.moc"
