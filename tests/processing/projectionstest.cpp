/*
 * Checks projections of images along straight lines, and the way back, against known values:
 * chords of a disc, sums of pixels and single bright points. Projections at one angle are compared
 * with geometry and with whole sets of them, then images are tested along with their names, sizes
 * and spaces. A set has one axis for the angles and one for the bins, and its middle bin belongs
 * to the middle of the image. The tests share no state but the recorded messages, which
 * backProjection clears after causing some.
 */
#include "core/numbers.h"
#include "documents/image.h"
#include "processing/projections.h"
#include "support/recordinghost.h"
#include "support/test.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace {

// The start value 0.0 makes the running total a double, so thousands of floats add up without
// rounding errors near the tolerance of 0.01.
double Sum(const TArray &array)
{
    return std::accumulate(array.Read(), array.Read() + array.count, 0.0);
}

/// A disc of radius 50 about the centre of 256 × 256 pixels.
TArray Disc()
{
    // The middle of 256 pixels lies between two of them, at 127.5. The comparison stores 1 or 0,
    // and 7860 pixels are inside, close to π × 50² = 7854.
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
    void allAngles();
    void narrowOutput();
    void middle();
    void thereAndBack();
    void imageOfProjections();
    void centralLines();
    void backProjection();
    void powerSpectrum();
};

/// In each direction the chords of the disc, along the diagonals too.
void TProjectionsTest::allAngles()
{
    const TArray disc = Disc();
    // The 12 columns are angles 15 degrees apart, the rows are bins. 363 bins hold even the
    // diagonal, 256 × √2 = 362.04, and bin 181 is the middle.
    TArray sinogram(12, 363, TArray::kReal);
    RadonTransformArray(disc, sinogram, true);
    for (int k = 0; k < 12; ++k) {
        TArray line(363, TArray::kReal);
        RadonProjectionAtAngle(disc, line, 15 * k);
        QVERIFY(std::abs(Sum(line) - 7860) < 0.01);
        for (int bin = 0; bin < 363; ++bin) {
            // The chord is 100 at distance 0 and 60 at 40. Further out it falls steeply, so there
            // the line is compared with the sinogram alone. The maximum keeps the root from a
            // negative number outside the disc.
            const double distance = bin - 181, chord = 2 * std::sqrt(std::max(2500 - distance * distance, 0.0));
            const QString place = QString("%1 at %2 degrees").arg(distance).arg(15 * k);
            QVERIFY2(std::abs(distance) > 40 || std::abs(line.Read()[bin] - chord) < 1.5, qPrintable(place));
            QVERIFY2(std::abs(sinogram.ValueAt(k, bin) - line.Read()[bin]) < 1e-3, qPrintable(place));
        }
    }
}

void TProjectionsTest::narrowOutput()
{
    // What lies beyond the ends wraps around.
    TArray line(31, TArray::kReal);
    // The disc is 100 bins wide and the line has 31, yet the sum still counts all 7860 pixels.
    RadonProjectionAtAngle(Disc(), line, 30);
    QVERIFY(std::abs(Sum(line) - 7860) < 0.01);
}

/// What the samples cover of a single pixel, whose square is the wider the more it is turned.
void TProjectionsTest::middle()
{
    TArray spot(5, 5, TArray::kReal);
    *spot.PixelPtr(2, 2) = 8;
    // Half the diagonal of a pixel is 0.7071, 0.2071 more than half a bin. The corner beyond is a
    // triangle of area 0.2071² = 0.0429, so of the value 8 either neighbour gets 0.343 and the
    // middle keeps 7.314.
    const double beside = (std::sqrt(2) - 1) * (std::sqrt(2) - 1) / 4; // a corner of the square at 45 degrees
    for (const auto &[degrees, share] : {std::pair(0.0, 0.0), {45.0, beside}, {90.0, 0.0}, {135.0, beside}}) {
        TArray line(9, TArray::kReal);
        RadonProjectionAtAngle(spot, line, degrees);
        // QCOMPARE allows floats a relative error, which leaves no room about 0, hence the 1 on
        // both sides.
        for (int i = 0; i < 9; ++i)
            QCOMPARE(line.Read()[i] + 1, float(i == 4 ? 8 - 16 * share : std::abs(i - 4) == 1 ? 8 * share : 0) + 1);
    }
    TArray points(4, 9, TArray::kReal);
    // With false the pixel goes undivided into the middle bin, at 45 and 135 degrees too.
    RadonTransformArray(spot, points, false);
    for (int k = 0; k < 4; ++k)
        QCOMPARE(points.ValueAt(k, 4), 8.0f);
}

/// Where the only bright pixel was, the image from the projections is brightest.
void TProjectionsTest::thereAndBack()
{
    for (const QSize size : {QSize(128, 128), QSize(51, 51), QSize(65, 33)}) {
        const int largest = std::max(size.width(), size.height());
        for (const QPoint place : {QPoint(20, 30), QPoint(25, 16), QPoint(0, 0), QPoint(49, 2)}) {
            TImage image(size.width(), size.height());
            image.SetPixel(place.x(), place.y(), 1);
            for (const bool alongX : {true, false}) {
                const auto sinogram = RadonTransform(image, 180, alongX);
                QCOMPARE(alongX ? sinogram->width : sinogram->height, 180);
                const auto back = InverseRadonTransform(*sinogram, largest, alongX);
                int x, y;
                back->array.MaxWithPosition(x, y);
                // The result is a square of the longer side with the image in its middle, so the
                // margins are taken off. For 65 × 33 pixels that is 16 rows: the point (25, 16) is
                // found at (25, 32).
                QCOMPARE(QPoint(x - (largest - size.width()) / 2, y - (largest - size.height()) / 2), place);
            }
        }
    }
}

/// Each projection of a disc, also of the modulus of a transform, which is stored from its corner.
void TProjectionsTest::imageOfProjections()
{
    TImage disc(128, 128);
    for (int y = 0; y < 128; ++y)
        for (int x = 0; x < 128; ++x)
            disc.SetPixel(x, y, std::hypot(x - 64, y - 64) < 40);
    disc.SetName("Disc");
    TImage stored(disc);
    stored.SetRealSpace(false);
    for (const TImage *const image : {&disc, &stored}) {
        const auto sinogram = RadonTransform(*image, 180, true);
        QCOMPARE(QSize(sinogram->width, sinogram->height), QSize(180, 181));
        for (int k = 0; k < 180; ++k) {
            double sum = 0, largest = 0;
            for (int i = 0; i < 181; ++i) {
                sum += sinogram->PixelValue(k, i);
                largest = std::max<double>(largest, sinogram->PixelValue(k, i));
            }
            // 5013 pixels lie within the radius of 40. At each angle the 181 bins have to hold
            // them all, with the longest chord close to the diameter of 80.
            QVERIFY(std::abs(sum - 5013) < 0.01);
            QVERIFY(largest >= 79 && largest <= 85);
        }
    }
    QCOMPARE(RadonTransform(disc, 1, true)->name, QString("Radon Transform of Disc"));
    QCOMPARE(RadonProjection(disc, 12.5)->name, QString("Radon Transform angle 12.50 of Disc"));
    // Sides of 3 and 4 have a diagonal of 5, hence 5 bins.
    QCOMPARE(RadonProjection(TImage(3, 4), 0)->width, 5);
}

/// The transform of the sums of all columns is the middle row of that of the image.
void TProjectionsTest::centralLines()
{
    for (const QSize size : {QSize(16, 16), QSize(15, 17)}) {
        TImage image(size.width(), size.height());
        for (int i = 0; i < image.array.count; ++i)
            image.array.Write()[i] = float(i * i % 17);
        // The sums have to be taken before image.FFT() replaces the pixels by their transform.
        const auto sums = SumsOfColumns(image);
        sums->FFT();
        image.FFT();
        TImage lines(size.width(), size.height());
        AddProjection(lines, *sums, 0);
        QVERIFY(!lines.InRealSpace() && lines.isComplex);
        for (int x = 0; x < size.width(); ++x) {
            const int middle = size.height() / 2;
            QVERIFY(std::abs(lines.ValueAt(x, middle) - image.ValueAt(x, middle)) < 1e-3);
            QVERIFY(std::abs(lines.ImagAt(x, middle) - image.ImagAt(x, middle)) < 1e-3);
            QCOMPARE(lines.GetModulusAt(x, 0), 0.0f);
        }
    }
    // Pixel 3, the middle of the line, falls on (2, 2). At 90 degrees pixel 5 lies two rows
    // further down, at (2, 4), and pixel 6 would need row 5. The second call adds to the first: 1
    // becomes 2 and 2 becomes 4.
    TImage image(5, 5), line(7, 1);
    line.SetPixel(3, 0, 1);
    line.SetPixel(5, 0, 2);
    line.SetPixel(6, 0, 4); // beyond the image
    AddProjection(image, line, 90);
    AddProjection(image, line, 90);
    QCOMPARE(image.PixelValue(2, 2), 2.0f);
    QCOMPARE(image.PixelValue(2, 4), 4.0f);
    QCOMPARE(Sum(image.array), 6.0);
}

void TProjectionsTest::backProjection()
{
    TArray sinogram(8, 41, TArray::kReal);
    sinogram = 1.0f;
    // Eight projections of ones give 8 where all of them reach a pixel. The corners are reached
    // too: the diagonal of 20 × 33 is 38.6, less than 41 bins.
    for (const QSize size : {QSize(20, 20), QSize(20, 7), QSize(20, 33)}) {
        const TArray image = BackProjectArray(sinogram, size.width(), size.height(), true);
        QCOMPARE(QSize(image.width, image.height), size);
        QCOMPARE(*std::min_element(image.Read(), image.Read() + image.count), 8.0f);
    }
    // One bin of one projection is a line; angles may also run down. The middle of an even number
    // of bins lies between two, as that of the image does.
    for (const int bins : {41, 40}) {
        TArray rows(bins, 8, TArray::kReal);
        *rows.PixelPtr(20 + 3, 0) = 5;
        // Bin 23 meets column 13 both times: as 10 + 3 with the middle of 41 bins at 20, and as
        // 9.5 + 3.5 with that of 40 bins at 19.5.
        const int size = bins - 20;
        const TArray line = BackProjectArray(rows, size, size, false);
        QCOMPARE(line.ValueAt(2, 13), 5.0f);
        QCOMPARE(Sum(line), 5.0 * size);
    }

    // No projections, or no width, give an empty array and a message.
    QCOMPARE(BackProjectArray(TArray(), 10, 10, true).count, 0);
    QCOMPARE(BackProjectArray(sinogram, 0, 10, true).count, 0);
    QCOMPARE(Recorded().messages.size(), 2);
    Recorded().Clear();
}

void TProjectionsTest::powerSpectrum()
{
    TImage image(16, 8);
    image.SetCalibration(0.5, 0.5, kAngstrom);
    std::fill_n(image.array.Write(), 128, 2.0f);
    image.MakePowerSpectrum();
    QVERIFY(!image.isComplex && image.logScale == true && image.InRealSpace());
    // The 128 pixels of 2 add up to 256, whose square stands at the zero frequency in the middle.
    // A step in x is 1 / (16 × 0.5) = 0.125.
    QCOMPARE(image.PixelValue(8, 4), 65536.0f);
    QCOMPARE(image.unitX, QString("1/A"));
    QCOMPARE(image.samplingX, 0.125f);
}

TAVRO_TEST(TProjectionsTest)
#include "projectionstest.moc"
