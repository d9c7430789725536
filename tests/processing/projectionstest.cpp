#include "core/numbers.h"
#include "documents/image.h"
#include "processing/projections.h"
#include "support/recordinghost.h"
#include "support/test.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace {

double Sum(const TArray &array)
{
    return std::accumulate(array.Read(), array.Read() + array.count, 0.0);
}

/// A disc of radius 50 about the centre of 256 × 256 pixels.
TArray Disc()
{
    TArray disc(256, 256, TArray::kReal);
    for (int y = 0; y < 256; ++y) {
        for (int x = 0; x < 256; ++x)
            *disc.PixelPtr(x, y) = std::hypot(x - 127.5, y - 127.5) <= 50;
    }
    return disc;
}

} // namespace

class TProjectionsTest : public QObject {
    Q_OBJECT
private slots:
    void disc();
    void allAngles();
    void narrowOutput();
    void centrePixel();
    void backProjection();
    void powerSpectrum();
};

void TProjectionsTest::disc()
{
    TArray line(363, TArray::kReal);
    RadonProjectionAtAngle(Disc(), line, 30);
    QCOMPARE(Sum(line), 7860.0);
    for (int k = -40; k <= 40; ++k) {
        const double chord = 2 * std::sqrt(2500 - (k - 0.5) * (k - 0.5));
        QVERIFY2(std::abs(line.Read()[181 + k] - chord) < 1, qPrintable(QString::number(k)));
    }
}

void TProjectionsTest::allAngles()
{
    const TArray disc = Disc();
    TArray sinogram(12, 363, TArray::kReal);
    RadonTransformArray(disc, sinogram, true);
    QCOMPARE(Sum(sinogram), 12 * 7860.0);
    // Column 2 belongs to 30 degrees.
    TArray line(363, TArray::kReal);
    RadonProjectionAtAngle(disc, line, 30);
    for (int bin = 0; bin < 363; ++bin)
        QVERIFY(std::abs(sinogram.ValueAt(2, bin) - line.Read()[bin]) < 0.3);
}

void TProjectionsTest::narrowOutput()
{
    // What lies beyond the ends wraps around.
    TArray line(31, TArray::kReal);
    RadonProjectionAtAngle(Disc(), line, 30);
    QCOMPARE(Sum(line), 7860.0);
}

void TProjectionsTest::centrePixel()
{
    TArray spot(5, 5, TArray::kReal), line(9, TArray::kReal);
    *spot.PixelPtr(2, 2) = 8;
    RadonProjectionAtAngle(spot, line, 0);
    QCOMPARE(line.Read()[5], 8.0f);
}

void TProjectionsTest::backProjection()
{
    TArray sinogram(8, 41, TArray::kReal);
    sinogram = 1.0f;
    for (const QSize size : {QSize(20, 20), QSize(20, 7), QSize(20, 33)}) {
        const TArray image = BackProjectArray(sinogram, size.width(), size.height(), true);
        QCOMPARE(QSize(image.width, image.height), size);
        QCOMPARE(*std::min_element(image.Read(), image.Read() + image.count), 8.0f);
    }
    // One bin of one projection is a line; angles may also run down.
    TArray rows(41, 8, TArray::kReal);
    *rows.PixelPtr(20 + 3, 0) = 5;
    const TArray line = BackProjectArray(rows, 20, 20, false);
    QCOMPARE(line.ValueAt(2, 13), 5.0f);
    QCOMPARE(line.ValueAt(2, 12), 0.0f);
    QCOMPARE(Sum(line), 100.0);

    QCOMPARE(BackProjectArray(TArray(), 10, 10, true).count, 0);
    QCOMPARE(BackProjectArray(rows, 0, 10, true).count, 0);
    QCOMPARE(Recorded().messages.size(), 2);
    Recorded().Clear();
}

void TProjectionsTest::powerSpectrum()
{
    TImage image(16, 8);
    image.SetCalibration(0.5, 0.5, kAngstrom);
    std::fill_n(image.array.Write(), 128, 2.0f);
    image.MakePowerSpectrum();
    QVERIFY(!image.isComplex && image.spectrumFlag && image.realSpace);
    QCOMPARE(image.PixelValue(8, 4), 65536.0f);
    QCOMPARE(image.unitX, QString("1/A"));
    QCOMPARE(image.samplingX, 0.125f);
}

TAVRO_TEST(TProjectionsTest)
#include "projectionstest.moc"
