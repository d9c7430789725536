/*
 * Checks the pixel operations of TImage and FindRotationBetweenImages against results that can be
 * worked out by hand. Most images come from Filled, Counting and Stripes; a value of Counting
 * tells which pixel it came from. PixelValue goes by the place in storage and ValueAt by the place
 * in the picture, which differ in a transform, where element (0, 0) is shown in the middle. Tests
 * that provoke messages compare the list and clear it themselves, as there is no cleanup() here.
 */
#include "core/numbers.h"
#include "displayobjects/selection.h"
#include "documents/image.h"
#include "processing/correlation.h"
#include "processing/geometry.h"
#include "support/recordinghost.h"
#include "support/test.h"

#include <algorithm>
#include <cmath>
#include <random>
#include <vector>

namespace {

TImage Filled(int width, int height, float value)
{
    TImage image(width, height);
    std::fill_n(image.array.Write(), image.array.count, value);
    return image;
}

/// Pixel (x, y) is x + 10·y.
TImage Counting(int width, int height)
{
    TImage image(width, height);
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x)
            image.SetPixel(x, y, float(x + 10 * y));
    }
    return image;
}

// Copies the floats in the order of storage, so two images compare equal only if they are also
// stored alike.
std::vector<float> Values(const TImage &image)
{
    return {image.array.Read(), image.array.Read() + image.array.FloatCount()};
}

/// Stripes under an angle, as lattice planes show.
TImage Stripes(int size, double degrees)
{
    TImage image(size, size);
    // The stripes repeat every 10 pixels along this direction and vary between 9 and 11.
    const double c = std::cos(degrees / DegreesPerRadian), s = std::sin(degrees / DegreesPerRadian);
    for (int y = 0; y < size; ++y) {
        for (int x = 0; x < size; ++x)
            image.SetPixel(x, y, float(10 + std::cos(TwoPi * (x * c + y * s) * 0.1)));
    }
    return image;
}

} // namespace

class TPixelsTest : public QObject {
    Q_OBJECT
private slots:
    void smoothing();
    void edges();
    void feathering();
    void shifts_data();
    void shifts();
    void transposing();
    void outsideOfSelections();
    void pastes();
    void complexParts();
    void polarSums();
    void rotationBetweenImages();
    void dotProducts();
    void masks();
    void sizes();
};

void TPixelsTest::smoothing()
{
    TImage constant = Filled(5, 4, 3);
    constant.Smooth();
    QCOMPARE(Values(constant), std::vector<float>(20, 3));

    TImage spot(5, 5);
    spot.SetPixel(2, 2, 10);
    spot.SetPixel(0, 0, 10);
    spot.Smooth();
    // The pixel itself weighs 2 and each of its eight neighbours 1, so the spot keeps 2·10 / 10 =
    // 2 and gives 1 to a neighbour. In the corner only three neighbours exist and the weights add
    // up to 5: 2·10 / 5 = 4. Dividing by the weights present is also what keeps a constant image
    // constant up to its border.
    QCOMPARE(spot.PixelValue(2, 2), 2.0f);
    QCOMPARE(spot.PixelValue(3, 1), 1.0f);
    QCOMPARE(spot.PixelValue(0, 0), 4.0f);

    TImage line = Filled(4, 1, 2);
    line.Sharpen();
    QCOMPARE(Values(line), std::vector<float>(4, 2));
}

void TPixelsTest::edges()
{
    TImage step(8, 5);
    for (int i = 0; i < 40; ++i)
        step.array.Write()[i] = i % 8 >= 4;
    step.Sobel();
    // The picture is periodic, so its first and last columns are an edge too.
    QCOMPARE(std::vector<float>(step.array.Read() + 16, step.array.Read() + 24),
             (std::vector<float>{4, 0, 0, 4, 4, 0, 0, 4}));
}

void TPixelsTest::feathering()
{
    TImage image(100, 100);
    // The width is even, so odd columns are 3 and even ones 1 in all rows, and the mean is 2.
    for (int i = 0; i < 10000; ++i)
        image.array.Write()[i] = i % 2 ? 3.0f : 1.0f;
    image.FeatherToMean(10);
    const float *const row = image.array.PixelPtr(0, 50);
    // Of the border of 10 pixels the outer half becomes the mean, and the inner half blends into
    // the picture.
    for (const int x : {0, 4, 95, 99})
        QCOMPARE(row[x], 2.0f);
    QCOMPARE(row[5], 2.0f);
    // The weight at x is (1 − cos(2π·(x − 5) / 10)) / 2: 0 at 5, about 0.35 at 7, and 1 at 10,
    // from where pixels keep their values. Column 7 is 1 above the mean, so it becomes about 2.35.
    QCOMPARE(row[7], float(2 + (1 - std::cos(TwoPi * 2 / 10)) / 2));
    QCOMPARE(row[10], 1.0f);
    QCOMPARE(row[89], 3.0f);
    QCOMPARE(row[90], 1.0f);
    QCOMPARE(image.PixelValue(50, 4), 2.0f);
}

void TPixelsTest::shifts_data()
{
    QTest::addColumn<float>("dx");
    QTest::addColumn<float>("dy");
    // The new pixel (0, 0) is the old one at (dx, dy), wrapped at the borders. For (9, −7) in 4 by
    // 3 pixels that is (1, 2), so 21.
    QTest::addColumn<float>("first");
    QTest::newRow("left") << 1.0f << 0.0f << 1.0f;
    QTest::newRow("right, down") << -1.0f << -1.0f << 23.0f;
    QTest::newRow("more than the size") << 9.0f << -7.0f << 21.0f;
    // Linear between neighbours: 0.5 + 10·0.25 = 3.
    QTest::newRow("between") << 0.5f << 0.25f << 3.0f;
    // Halfway between column 3 and column 0, which follows it: (3 + 0) / 2. −12.5 is the same
    // place, as 3.5 − 16 = −12.5.
    QTest::newRow("between, over the edge") << 3.5f << 0.0f << 1.5f;
    QTest::newRow("between, far away") << -12.5f << 0.0f << 1.5f;
}

void TPixelsTest::shifts()
{
    QFETCH(float, dx);
    QFETCH(float, dy);
    QFETCH(float, first);
    TImage image = Counting(4, 3);
    image.Shift(dx, dy);
    QCOMPARE(image.PixelValue(0, 0), first);
    TImage complex = Counting(4, 3);
    complex.SetComplexParts(Counting(4, 3), Filled(4, 3, 5));
    complex.Shift(dx, dy);
    QCOMPARE(complex.ValueAt(0, 0), first);
    // A constant imaginary part has to survive any shift, which shows that it is neither lost nor
    // mixed with the real one.
    QCOMPARE(complex.ImagAt(3, 2), 5.0f);
}

void TPixelsTest::transposing()
{
    TImage image = Counting(40, 3);
    image.SetCalibration(0.5, 2, kAngstrom);
    image.Transpose();
    QCOMPARE(QSize(image.width, image.height), QSize(3, 40));
    // Was pixel (35, 2), so 35 + 20. The calibration changes sides too: three columns of 2 give an
    // extent of 6.
    QCOMPARE(image.PixelValue(2, 35), 55.0f);
    QCOMPARE(image.ExtentX(), 6.0f);
    QCOMPARE(image.samplingY, 0.5f);
    QVERIFY(image.frameChanged);
}

void TPixelsTest::outsideOfSelections()
{
    // The image is the part of another one that the selection surrounds.
    TSelection selection(IRect(10, 20, 50, 60), nullptr);
    TImage image = Filled(60, 40, 1);
    image.ClearOutsideSelection(&selection);
    QCOMPARE(image.PixelValue(20, 20), 1.0f);
    QCOMPARE(image.PixelValue(55, 20), 0.0f);

    // An oval may reach over the border, where the part ends. It holds the pixels whose
    // middle lies inside.
    TOvalSelection oval(QPoint(), nullptr);
    // The middle of the oval is at 10 and its radius is 20. Pixel x has its middle at x + 0.5,
    // hence the distance from 9.5 below.
    oval.imageRect = DRect(-10, -10, 30, 30);
    oval.SyncScreenRect();
    TImage corner = Filled(30, 30, 1);
    corner.ClearOutsideSelection(&oval);
    for (int y = 0; y < 30; ++y)
        for (int x = 0; x < 30; ++x)
            QCOMPARE(corner.PixelValue(x, y), std::hypot(x - 9.5, y - 9.5) < 20 ? 1.0f : 0.0f);

    // One between the middles of pixels holds that under it.
    oval.imageRect = DRect(12.45, 12.45, 13.6, 13.6);
    oval.SyncScreenRect();
    TImage between = Filled(2, 2, 1);
    between.ClearOutsideSelection(&oval);
    // The part starts at pixel 12, and the oval's middle, 13.025, lies in pixel 13, which is (1,
    // 1) here. The middle of that pixel is 0.475·√2, about 0.67, away and so beyond the radius of
    // 0.575. Going by the middles of pixels alone would leave nothing.
    QCOMPARE(between.PixelValue(0, 0), 0.0f);
    QCOMPARE(between.PixelValue(1, 1), 1.0f);

    // In a transform the middle of the picture is element (0, 0).
    TImage spectrum = Filled(41, 41, 1);
    spectrum.SetRealSpace(false);
    TSelection middle(IRect(10, 20, 51, 61), nullptr);
    spectrum.ClearOutsideSelection(&middle);
    QCOMPARE(spectrum.ValueAt(20, 20), 1.0f);
    QCOMPARE(spectrum.PixelValue(0, 0), 1.0f);
    QCOMPARE(spectrum.ValueAt(1, 20), 0.0f);
    // Stored column 20 is shown at 20 + 20 = 40, and column 22 at 20 + 22 − 41 = 1, so these lie
    // near the two sides of the picture.
    QCOMPARE(spectrum.PixelValue(20, 0), 0.0f);
    QCOMPARE(spectrum.PixelValue(22, 0), 0.0f);
}

/// Pictures are pasted as they are shown, whatever the order of the two.
void TPixelsTest::pastes()
{
    for (const bool ontoTransform : {false, true}) {
        for (const bool ofTransform : {false, true}) {
            // One side of each is odd and one even, since the middle of a transform depends on
            // that.
            TImage image = Filled(9, 8, 0), piece = Counting(3, 4);
            image.SetRealSpace(!ontoTransform);
            piece.SetRealSpace(!ofTransform);
            // The top row of the piece falls outside and is cut off, so (4, 0) shows its pixel (0,
            // 1), which is 10.
            image.Paste(piece, 4, -1);
            for (int y = 0; y < 8; ++y)
                for (int x = 0; x < 9; ++x)
                    QCOMPARE(image.ValueAt(x, y), x >= 4 && x < 7 && y < 3 ? Counting(3, 4).ValueAt(x - 4, y + 1) : 0);
        }
    }
}

void TPixelsTest::complexParts()
{
    TImage image(3, 2);
    image.SetComplexParts(Counting(3, 2), Filled(3, 2, 4));
    QVERIFY(image.isComplex);
    QCOMPARE(image.ValueAt(2, 1), 12.0f);
    QCOMPARE(image.ImagAt(2, 1), 4.0f);
    // Parts of 2 by 3 and 3 by 2 have equally many pixels but don't match. The image then keeps
    // what it had.
    image.SetComplexParts(Counting(2, 3), Filled(3, 2, 4));
    QCOMPARE(Recorded().messages, QStringList("Images need to have the same dimensions"));
    Recorded().Clear();
    QCOMPARE(image.ValueAt(2, 1), 12.0f);
}

void TPixelsTest::polarSums()
{
    const auto full = Filled(20, 20, 1).ToPolar(4, false);
    // Columns are whole distances from the centre up to half the side, rows are sectors of the
    // turn.
    QCOMPARE(QSize(full->width, full->height), QSize(10, 4));
    // The centre and the points at a distance of 1 to below 2: 1 and 8 pixels.
    float sums[2] = {};
    for (int row = 0; row < 4; ++row) {
        sums[0] += full->PixelValue(0, row);
        sums[1] += full->PixelValue(1, row);
    }
    QCOMPARE(sums[0], 1.0f);
    QVERIFY(sums[1] >= 7 && sums[1] <= 8); // the one at exactly half a turn falls out

    TImage spot(20, 20);
    spot.SetPixel(10, 15, 7); // 5 below the centre: a quarter turn
    const auto half = spot.ToPolar(8, true);
    QCOMPARE(half->PixelValue(5, 7), 0.0f);
    const auto wider = spot.ToPolar(8, false);
    // Eight rows share a full turn, 45 degrees each, starting at minus half a turn: (90 + 180) /
    // 45 = 6. The column is the distance, 5.
    QCOMPARE(wider->PixelValue(5, 6), 7.0f);
    // Half of the shorter side would round down to 0, but a column for the centre remains.
    QCOMPARE(Filled(1, 3, 2).ToPolar(4, true)->width, 1);
}

void TPixelsTest::rotationBetweenImages()
{
    const TImage image = Stripes(128, 10);
    QCOMPARE(FindRotationBetweenImages(image, image), 0.0);
    QVERIFY(std::abs(FindRotationBetweenImages(image, Stripes(128, 40)) - 30) < 1.5);
    // The order of the two doesn't matter: the angle comes without a sign.
    QVERIFY(std::abs(FindRotationBetweenImages(Stripes(128, 40), image) - 30) < 1.5);
    // Grains without a lattice, in the middle of what was turned.
    std::mt19937 random(1);
    TImage grains(512, 512);
    std::generate_n(grains.array.Write(), grains.array.count, [&] { return float(random() % 1000); });
    grains.Smooth();
    grains.Smooth();
    // Its corners are at most 176·√2, about 249, pixels from the middle of the picture at 256. So
    // the square stays inside the turned picture at any angle, and what Rotate leaves in the
    // corners isn't compared.
    const IRect middle(80, 80, 430, 430);
    for (const float angle : {17.0f, 30.0f}) {
        TImage turned(grains);
        Rotate(turned, angle);
        const double found = FindRotationBetweenImages(TImage(grains, middle), TImage(turned, middle));
        QVERIFY2(std::abs(found - angle) < 0.2, qPrintable(QString::number(found)));
    }
    // Blank images give 0 without a message, images of different sizes give 0 with one. Only the
    // message tells a refusal from a rotation of 0.
    QCOMPARE(FindRotationBetweenImages(TImage(64, 64), TImage(64, 64)), 0.0);
    QCOMPARE(FindRotationBetweenImages(image, TImage(64, 64)), 0.0);
    QCOMPARE(Recorded().messages, QStringList("Images need to have the same dimensions"));
    Recorded().Clear();
}

void TPixelsTest::dotProducts()
{
    TImage image = Counting(2, 2), other = Counting(2, 2);
    // The pixels are 0, 1, 10 and 11, so the squares add up to 1 + 100 + 121 = 222. With true the
    // mean of 5.5 is taken off both images, which leaves 101.
    QCOMPARE(image.DotProduct(other, false), 222.0);
    QCOMPARE(image.DotProduct(other, true), 222 - 4 * 5.5 * 5.5);
    // Four pixels as well, but in another shape, which is refused.
    QCOMPARE(image.DotProduct(Counting(4, 1), false), 0.0);
    other.SetRealSpace(false);
    QCOMPARE(image.DotProduct(other, false), 0.0);
    QCOMPARE(Recorded().messages,
             (QStringList{"Images need to have the same dimensions", "Images need to be real"}));
    Recorded().Clear();
}

void TPixelsTest::masks()
{
    for (const int type : {0, 1}) {
        TImage constant = Filled(9, 9, 4);
        constant.Mask(type, 0, 0);
        QCOMPARE(Values(constant), std::vector<float>(81, 4));

        // The middle of a picture is kept, wherever it is stored.
        TImage direct = Counting(9, 8), transform = direct;
        // One image is masked and then has its quadrants exchanged, the other the reverse. Both
        // have to agree, also with an odd width, where the quadrants differ in size.
        direct.Mask(type, 0, 0);
        direct.array.ShiftQuadrants();
        transform.array.ShiftQuadrants();
        transform.Mask(type, 0, 0);
        QCOMPARE(Values(transform), Values(direct));
    }
    TImage disc = Filled(21, 21, 1);
    disc.Mask(2, 5, 2);
    QCOMPARE(disc.PixelValue(10 + 5, 10), 1.0f);
    // The edge falls from 1 to 0 over 2 pixels beyond the radius of 5, so it is at half at 6.
    QCOMPARE(disc.PixelValue(10 + 6, 10), 0.5f);
    QCOMPARE(disc.PixelValue(10 + 8, 10), 0.0f);
    disc = Filled(21, 21, 1);
    disc.array.fourierOrder = 1;
    disc.Mask(2, 5, 0);
    // Row 16 of 21 stands for −5 in this order, just within the radius, while (10, 10) is a corner
    // of the shown picture.
    QCOMPARE(disc.PixelValue(0, 16), 1.0f);
    QCOMPARE(disc.PixelValue(10, 10), 0.0f);
}

void TPixelsTest::sizes()
{
    TImage image = Filled(10, 8, 3);
    image.SetCalibration(2, 2, kAngstrom);
    QVERIFY(image.Resize(16, 16));
    QVERIFY(std::abs(image.PixelValue(7, 9) - 3) < 1e-5);
    QCOMPARE(image.ExtentX(), 20.0f);
    // Resizing keeps the extent of 10·2 = 20, so the sampling becomes 20 / 16. Repeating keeps the
    // sampling, and the extent grows to 3·20 instead.
    QCOMPARE(image.samplingX, 1.25f);
    QVERIFY(image.Repeat(3, 1));
    QCOMPARE(QSize(image.width, image.height), QSize(48, 16));
    QCOMPARE(image.ExtentX(), 60.0f);
    QVERIFY(!image.Resize(0, 5) && !image.Repeat(0, 1));
}

TAVRO_TEST(TPixelsTest)
#include "pixelstest.moc"
