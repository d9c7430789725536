/*
 * Checks how a volume is turned into textures of bytes, and the window that shows them. The first
 * tests need no screen: they go from voxels to texture sizes, from texels to voxels and back, and
 * from values to bytes and histograms. The others open real windows, move their sliders, press
 * their buttons and drag with the mouse, then read the results from other controls or from newly
 * opened images. Volumes whose voxels tell their own place make a swapped or flipped axis visible
 * in a single value.
 */
#include "view3d/volumewindow.h"

#include "frame/lutdisplay.h"
#include "support/imagewindows.h"
#include "support/recordinghost.h"
#include "view3d/surfacedisplaywindow.h"

#include <Q3DCamera>
#include <Q3DScatter>
#include <Q3DScene>
#include <QComboBox>
#include <QImageReader>
#include <QLabel>
#include <QRadioButton>
#include <QSlider>
#include <QTemporaryDir>

#include <algorithm>
#include <limits>
#include <numeric>

class TVolumeWindowTest : public QObject {
    Q_OBJECT

private slots:
    void textures_data();
    void textures();
    void bytes();
    void transforms();
    void window();
    void oddVolumes();
    void cleanup() { CloseAll(); }
};

namespace {

/// Every voxel tells its place.
TRef<TImage3D> NewVolume(int nx, int ny, int nz)
{
    // The digits tell the place: (5, 3, 2) holds 20305. This is unique while x and y stay below
    // 100, and a float holds it exactly for the sizes used here.
    auto volume = TRef<TImage3D>::Adopt(new TImage3D(nx, ny, nz, TArray::kReal));
    for (int z = 0; z < nz; ++z)
        for (int y = 0; y < ny; ++y)
            for (int x = 0; x < nx; ++x)
                *volume->voxels.GetVoxelPtr(x, y, z) = float(x + 100 * y + 10000 * z);
    volume->title = "places";
    return volume;
}

} // namespace

void TVolumeWindowTest::textures_data()
{
    QTest::addColumn<QVector<int>>("voxels");
    QTest::addColumn<QVector<int>>("texels"); // low, medium, high
    // The quarter and the half are cut to multiples of 4: 100 / 4 = 25 gives 24, and 60 / 2 = 30
    // gives 28.
    QTest::newRow("usual") << QVector<int>{100, 60, 20} << QVector<int>{24, 12, 4, 48, 28, 8, 100, 60, 20};
    // At full size two sections are raised to 4, but a half or a quarter of them leaves nothing.
    // Three zeros stand for a detail that can't be had.
    QTest::newRow("thin") << QVector<int>{64, 64, 2} << QVector<int>{0, 0, 0, 0, 0, 0, 64, 64, 4};
    // The half, 2500, is above the limit of 2048. Only the quarter fits: 1250, cut to 1248.
    QTest::newRow("too long") << QVector<int>{5000, 16, 16} << QVector<int>{1248, 4, 4, 0, 0, 0, 0, 0, 0};
}

void TVolumeWindowTest::textures()
{
    QFETCH(QVector<int>, voxels);
    QFETCH(QVector<int>, texels);
    const auto sizes = TextureSizesOf(TArray3D(voxels[0], voxels[1], voxels[2], TArray::kReal), 2048);
    QVector<int> found;
    for (const TTextureSize &size : sizes)
        found << size.width << size.height << size.depth;
    QCOMPARE(found, texels);
}

void TVolumeWindowTest::bytes()
{
    // All of the voxels are reached, and found again.
    QCOMPARE(VoxelOfTexel(23, 24, 31), 29);
    for (int voxel = 0; voxel < 31; ++voxel) {
        const int texel = TexelOfVoxel(voxel, 24, 31);
        // A texel owns the voxels from its own up to that of the next texel. The last one, 23,
        // starts at voxel 29 and owns 30 too, since 24 would give 31.
        QVERIFY(VoxelOfTexel(texel, 24, 31) <= voxel && VoxelOfTexel(texel + 1, 24, 31) > voxel);
    }

    TArray3D ramp(101, 4, 4, TArray::kReal);
    // Along x the values rise from 0 to 1 in steps of 0.01. With one texel for each voxel, texel p
    // of the first row holds p percent.
    for (int i = 0; i < ramp.count; ++i)
        ramp.Write()[i] = float(i % 101) / 100;
    const TTextureSize whole{101, 4, 4};
    // The ramp is read anew at each call, so a later Fill shows in the result.
    const auto byteAt = [&](int percent, const TLimits &limits, bool isStretched) {
        const std::unique_ptr<QVector<uchar>> texture(
            NewTexture(TVolumeValues(ramp), whole, limits, isStretched));
        return int(texture->at(percent));
    };
    QCOMPARE(byteAt(0, {}, false), 0);
    QCOMPARE(byteAt(100, {}, false), 255);
    QCOMPARE(byteAt(19, {20, 100}, false), 0);
    // Without stretching, a value between the limits keeps its byte, 0.6 * 255 = 153. Below the
    // lower limit it becomes 0 and above the upper one 255.
    QCOMPARE(byteAt(60, {20, 80}, false), 153);
    QCOMPARE(byteAt(85, {20, 80}, false), 255);
    // Stretched, the limits take up the whole range: (50 - 20) / 60 * 255 = 127.5, rounded up.
    QCOMPARE(byteAt(50, {20, 80}, true), 128);
    const std::array<int, 32> half = TVolumeValues(ramp).Histogram(0.5, 1);
    // A bin is 0.5 / 32 = 0.0156 wide. The first one also takes in whatever lies below 0.5, so it
    // has the 52 values from 0 to 0.51 in each of the 16 rows.
    QCOMPARE(half[0], 16 * 52); // up to 0.51
    // Values outside the range go to the bins at its ends, so the sum is still the number of
    // voxels.
    QCOMPARE(std::accumulate(half.begin(), half.end(), 0), ramp.count);
    ramp.Fill(std::numeric_limits<float>::quiet_NaN());
    QCOMPARE(byteAt(50, {}, false), 0);
}

/// With the zero frequency in the middle.
void TVolumeWindowTest::transforms()
{
    for (const int size : {8, 7}) {
        const auto volume = TRef<TImage3D>::Adopt(new TImage3D(size, size, size, TArray::kReal));
        volume->voxels.Fill(1);
        volume->FFT();
        const TVolumeValues values(volume->voxels);
        // The zero frequency holds the sum of the ones, 512 or 343. Its place is half the size
        // rounded down, 4 of 8 and 3 of 7; the odd size shows a shift in the wrong direction.
        QCOMPARE(*values.array.GetVoxelPtr(size / 2, size / 2, size / 2), float(size * size * size));
    }
}

/// Needs a screen: the test view3d_on_screen has one.
void TVolumeWindowTest::window()
{
    if (qEnvironmentVariableIsEmpty("TAVRO_TEST_SCREEN"))
        QSKIP("There is no screen");
    const TRef<TImage3D> volume = NewVolume(64, 32, 16);
    volume->SetSampling(1, 1, 4);
    ShowVolume(volume);
    TWindow *const window = WindowList.last();
    QVERIFY(QTest::qWaitForWindowExposed(window));
    // The 16 sections stand 4 apart and so are as deep as the 64 voxels are wide, which makes this
    // picture a square.
    const QSize across = window->findChild<QLabel *>("sliceYLabel")->pixmap(Qt::ReturnByValue).size(); // as long as it is deep
    QVERIFY2(across.width() == across.height(), qPrintable(QString::number(across.width())));
    QCOMPARE(window->findChild<QRadioButton *>("textureDetailHigh")->text(), QString("High (64x32x16)"));
    QVERIFY(window->minimumSizeHint().height() < 600); // fits on the screens of laptops

    const QWindowList windows = QGuiApplication::allWindows();
    const auto found = std::find_if(windows.begin(), windows.end(),
                                    [](QWindow *one) { return dynamic_cast<QtDataVisualization::Q3DScatter *>(one); });
    QVERIFY(found != windows.end());
    const auto *const camera = static_cast<QtDataVisualization::Q3DScatter *>(*found)->scene()->activeCamera();
    const float before = camera->xRotation();
    QTest::mousePress(*found, Qt::LeftButton, {}, {100, 100});
    QTest::mouseMove(*found, {160, 100});
    // The camera may follow only after events are handled, so this waits for it.
    QTRY_VERIFY(camera->xRotation() != before);
    QTest::mouseRelease(*found, Qt::LeftButton, {}, {160, 100});

    // A drag across the curve narrows the limits of the volume.
    auto *const curve = window->findChild<TLUTDisplay *>();
    // A copy, since the histogram of the curve changes with the limits.
    const std::array<int, 32> whole = curve->histogram;
    QTest::mousePress(curve, Qt::LeftButton, {}, {32, 10});
    QMouseEvent drag(QEvent::MouseMove, {96, 10}, Qt::NoButton, Qt::LeftButton, {});
    QApplication::sendEvent(curve, &drag);
    QTest::mouseRelease(curve, Qt::LeftButton, {}, {96, 10});
    // 32 and 96 are 25 and 75 percent of 128.
    QCOMPARE(window->findChild<QSlider *>("minIntensitySlider")->value(), 25);
    QCOMPARE(window->findChild<QSlider *>("maxIntensitySlider")->value(), 75);
    QVERIFY(curve->histogram != whole);

    // The corner values tell how a section lies. X = 7 has z across and y down: its last pixel is
    // 7 + 100 * 31 + 10000 * 15 = 153107. Y = 5 starts with the highest z, 150500, and ends at z =
    // 0 with 63 + 500 = 563.
    const struct {
        const char *axis;
        int place, width, height;
        float first, last; // pixels
    } slices[] = {{"X", 7, 16, 32, 7, 153107}, {"Y", 5, 64, 16, 150500, 563}, {"Z", 3, 64, 32, 30000, 33163}};
    for (const auto &slice : slices) {
        window->findChild<QSlider *>(QString("slice%1Slider").arg(slice.axis))->setValue(slice.place);
        window->findChild<QPushButton *>(QString("extract%1Slice").arg(slice.axis))->click();
        // The extracted section opens as the newest window, so it is the last in the list.
        const TImage *const image = WindowList.last()->ShownImage();
        QCOMPARE(image->name, QString("Image: Slice at %1 = %2").arg(slice.axis).arg(slice.place));
        QCOMPARE(QSize(image->width, image->height), QSize(slice.width, slice.height));
        QCOMPARE(image->PixelValue(0, 0), slice.first);
        QCOMPARE(image->PixelValue(slice.width - 1, slice.height - 1), slice.last);
    }

    QTemporaryDir folder;
    Recorded().paths << folder.filePath("view.jpeg");
    window->doCommandSaveAs();
    QCOMPARE(QImageReader(folder.filePath("view.jpeg")).format(), QByteArray("jpeg")); // as its name says
}

/// All of them open, follow their controls and close.
void TVolumeWindowTest::oddVolumes()
{
    if (qEnvironmentVariableIsEmpty("TAVRO_TEST_SCREEN"))
        QSKIP("There is no screen");
    const auto filled = [](int depth, int kind, float value) {
        auto volume = TRef<TImage3D>::Adopt(new TImage3D(16, 16, depth, kind));
        volume->voxels.Fill(value);
        return volume;
    };
    const auto mixed = NewVolume(16, 16, 8);
    mixed->voxels.Write()[100] = std::numeric_limits<float>::quiet_NaN();
    mixed->voxels.Write()[200] = std::numeric_limits<float>::infinity();
    // These have no usual range of values: one is constant, one has nothing but NaN, one is
    // complex and constant, and one has NaN and infinity among its numbers.
    for (const TRef<TImage3D> &volume :
         {filled(2, TArray::kReal, 3), filled(1, TArray::kReal, NAN), filled(9, TArray::kComplex, 1), mixed}) {
        ShowVolume(volume);
        ShowIsoSurface(volume);
        QCOMPARE(WindowList.size(), 2);
        for (TWindow *const window : WindowList) {
            QVERIFY(QTest::qWaitForWindowExposed(window));
            // A slider at 0 goes to its maximum and one at its maximum to 0, so each is tried far
            // from where it stood.
            for (QSlider *const slider : window->findChildren<QSlider *>())
                slider->setValue(slider->maximum() - slider->value());
            auto *const parts = window->findChild<QComboBox *>("complexDisplayMode");
            QCOMPARE(parts->isEnabled(), volume->isComplex);
            if (volume->isComplex)
                parts->setCurrentIndex(kVoxelPhase);
            // The caller owns the pixmap.
            const std::unique_ptr<QPixmap> picture(window->RenderToPixmap());
            QVERIFY(!picture->isNull());
        }
        CloseAll();
    }
}

TAVRO_TEST(TVolumeWindowTest)
#include "volumewindowtest.moc"
