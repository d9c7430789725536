/*
 * Checks turning, padding, extracting, binning and resampling of images, together with the
 * calibration, axis angle, palette and contrast that have to follow. Numbered pixels show where
 * single values go, and discs and waves show whether shapes and spacings keep their size in the
 * specimen. Several tests run on an image and on its transform or power spectrum, because the zero
 * frequency must stay at its place in each of these. Calls with senseless values must change
 * nothing and leave one message in the shared recorder.
 */
#include "processing/geometry.h"

#include "core/numbers.h"
#include "documents/image.h"
#include "frame/complexparts.h"
#include "support/images.h"
#include "support/recordinghost.h"
#include "support/test.h"

#include <cmath>
#include <functional>

namespace {

/// Pixel (x, y) is x + 10·y, also as shown in the middle of a transform.
TImage Counting(int width, int height, bool isTransform = false)
{
    // Up to a width of 10 each value tells its pixel. Larger images serve as a ramp, on which
    // interpolated values and sums can be worked out exactly.
    TImage image(width, height);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            image.SetPixel(x, y, float(x + 10 * y));
    image.SetRealSpace(!isTransform);
    // The two samplings differ, so a turn that should swap them is noticed.
    image.SetCalibration(0.5, 0.25, isTransform ? kPerNanometre : kNanometre);
    return image;
}

/// A disc about a point, whose edge is a pixel wide.
TImage Disc(int width, int height, double x0, double y0, double radiusX, double radiusY)
{
    TImage image(width, height);
    // Pixels are 1 where the distance, divided by the radius in each direction, is below 1, and 0
    // elsewhere. Different radii give an ellipse.
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            image.SetPixel(x, y, std::hypot((x - x0) / radiusX, (y - y0) / radiusY) < 1);
    return image;
}

} // namespace

class TGeometryTest : public QObject {
    Q_OBJECT
private slots:
    // Messages are kept in one place for all tests, and binning() counts them.
    void cleanup() { Recorded().Clear(); }
    void turns_data();
    void turns();
    void turnsOfTransforms();
    void zeroFrequencies_data();
    void zeroFrequencies();
    void rotation();
    void rotationKeepsSpacings();
    void rotationOfOtherPixels();
    void contrastAfterTurns_data();
    void contrastAfterTurns();
    void turnedConstant();
    void padding_data();
    void padding();
    void extracting();
    void binning();
    void otherSampling();
    void skewedAxes();
    void coloursOfFiles();
    void senselessValues();
};

using TTurn = std::function<void(TImage &)>;
// Needed for storing a turn in a test table, as turns_data() and others do.
Q_DECLARE_METATYPE(TTurn)

/// Where the pixel in column 3 of row 1 goes, of 5 × 3.
void TGeometryTest::turns_data()
{
    QTest::addColumn<TTurn>("turn");
    QTest::addColumn<QPoint>("place");
    QTest::addColumn<float>("angle");
    // The lambda is wrapped explicitly because a row must hold exactly the type of its column, not
    // one that converts to it.
    const auto rotate = [](float degrees) { return TTurn([=](TImage &image) { Rotate(image, degrees); }); };
    // Column 3 of 5 is mirrored to 4 − 3 = 1. A mirrored axis of 60° then encloses 180° − 60° =
    // 120°.
    QTest::newRow("left and right") << TTurn(FlipHorizontal) << QPoint(1, 1) << 120.0f;
    QTest::newRow("top and bottom") << TTurn(FlipVertical) << QPoint(3, 1) << 120.0f;
    // A quarter turn to the right takes (x, y) to (2 − y, x), here (1, 3); one to the left takes
    // it to (y, 4 − x), here (1, 1).
    QTest::newRow("to the right") << TTurn(RotateRight) << QPoint(1, 3) << 120.0f;
    QTest::newRow("to the left") << TTurn(RotateLeft) << QPoint(1, 1) << 120.0f;
    QTest::newRow("by 90") << rotate(90) << QPoint(1, 3) << 120.0f;
    QTest::newRow("by -270") << rotate(-270) << QPoint(1, 3) << 120.0f;
    QTest::newRow("by 450") << rotate(450) << QPoint(1, 3) << 120.0f;
    QTest::newRow("by 270") << rotate(270) << QPoint(1, 1) << 120.0f;
    // Half a turn reverses both axes, so the angle between them stays 60°.
    QTest::newRow("by 180") << rotate(180) << QPoint(1, 1) << 60.0f;
    QTest::newRow("by 720") << rotate(720) << QPoint(3, 1) << 60.0f;
}

void TGeometryTest::turns()
{
    QFETCH(TTurn, turn);
    QFETCH(QPoint, place);
    QFETCH(float, angle);
    for (const bool isComplex : {false, true}) {
        TImage image = Counting(5, 3);
        image.axisAngle = 60;
        if (isComplex)
            image = TImage(image, image);
        // Set again, so that the angle holds whichever way the image was built.
        image.axisAngle = 60;
        turn(image);
        QCOMPARE(image.ValueAt(place.x(), place.y()), 13.0f);
        QCOMPARE(image.ImagAt(place.x(), place.y()), isComplex ? 13.0f : 0.0f);
        QCOMPARE(image.axisAngle, angle);
        // A quarter turn makes the image 3 wide, and its columns are then the old rows with their
        // sampling of 0.25.
        QCOMPARE(image.samplingX, image.width == 5 ? 0.5f : 0.25f);
    }
}

/// The zero frequency stays at its element, whether sizes are odd or even. Turning an
/// image turns its transform in the same way.
void TGeometryTest::turnsOfTransforms()
{
    for (const TTurn &turn : {TTurn(FlipHorizontal), TTurn(FlipVertical), TTurn(RotateLeft), TTurn(RotateRight)}) {
        for (const QSize &size : {QSize(8, 6), QSize(7, 5)}) {
            // The disc lies off the middle and has different radii, so a wrong direction or mirror
            // image gives another transform.
            TImage image = Disc(size.width(), size.height(), 2, 1, 2, 3), transform(image);
            transform.FFT();
            turn(transform);
            turn(image);
            image.FFT();
            // Only the moduli are compared. A transform turned about its zero frequency and an
            // image turned about its middle may differ by a shift, which changes phases alone.
            for (int i = 0; i < image.array.count; ++i)
                QVERIFY(std::abs(std::hypot(image.array.Read()[2 * i], image.array.Read()[2 * i + 1])
                                 - std::hypot(transform.array.Read()[2 * i], transform.array.Read()[2 * i + 1])) < 1e-4);
        }
    }
}

void TGeometryTest::zeroFrequencies_data()
{
    QTest::addColumn<TTurn>("turn");
    QTest::newRow("left and right") << TTurn(FlipHorizontal);
    QTest::newRow("top and bottom") << TTurn(FlipVertical);
    // The quarter turns only move elements, while 30° has to interpolate and enlarges the picture.
    for (const float degrees : {90.0f, 180.0f, 270.0f, 30.0f})
        QTest::addRow("by %g", double(degrees)) << TTurn([=](TImage &image) { Rotate(image, degrees); });
}

/// They stay in the middle of the picture, also of power spectra, which are stored as shown.
void TGeometryTest::zeroFrequencies()
{
    QFETCH(TTurn, turn);
    for (const int size : {64, 63}) {
        const TImage image = Disc(size, size, 20, 30, 9, 5);
        for (const bool isTransform : {false, true}) {
            TImage spectrum(image);
            if (isTransform)
                spectrum.FFT();
            else
                spectrum.MakePowerSpectrum();
            // The zero frequency of an image without negative values is its largest element, so
            // finding the highest value finds its place.
            const float highest = spectrum.GetModulusAt(size / 2, size / 2);
            turn(spectrum);
            QCOMPARE(spectrum.InRealSpace(), !isTransform);
            // The middle is that of the turned picture, whose size may be new.
            QCOMPARE(spectrum.GetModulusAt(spectrum.width / 2, spectrum.height / 2), highest);
            QCOMPARE(spectrum.array.Max(), highest);
            // Power spectra can't be transformed back, and a turn by 30° may have changed the
            // size. For the other transforms the highest pixel of the disc must again be 1.
            if (!isTransform || spectrum.width != size)
                continue;
            spectrum.IFFT(false);
            QVERIFY(std::abs(spectrum.array.Max() - 1) < 1e-4);
        }
    }
}

void TGeometryTest::rotation()
{
    TImage square(100, 100);
    square.array = 1;
    square.SetCalibration(0.1, 0.1, kNanometre);
    Rotate(square, 45);
    // The diagonal of 100 pixels is 141.4, so the square stands on its corner in a picture of 141.
    // Then (5, 5) lies in an empty corner and (70, 5) just below the upper tip.
    QCOMPARE(QSize(square.width, square.height), QSize(141, 141));
    QCOMPARE(square.samplingX, 0.1f);
    QCOMPARE(square.PixelValue(5, 5), 0.0f);
    QCOMPARE(square.PixelValue(70, 5), 1.0f);

    // The empty corners don't count for the contrast.
    TImage bright(100, 100);
    // The values go from 1000 to 1006, far from the 0 in the corners, which would otherwise set
    // the lower limit.
    for (int i = 0; i < 10000; ++i)
        bright.array.Write()[i] = float(1000 + i % 7);
    Rotate(bright, 10);
    bright.RefreshDisplayBuffer();
    QCOMPARE(bright.displayMin, 1000.0f);
    QCOMPARE(bright.displayMax, 1006.0f);

    // Clockwise: what lies to the right of the middle goes down.
    TImage spot(101, 101);
    spot.SetPixel(50 + 40, 50, 1);
    Rotate(spot, 30);
    int x, y;
    spot.array.MaxWithPosition(x, y);
    // The bright pixel was 40 to the right of the middle: 40 · cos 30° = 34.6 and 40 · sin 30° =
    // 20.
    QCOMPARE(QPoint(x, y) - QPoint((spot.width - 1) / 2, (spot.height - 1) / 2), QPoint(35, 20));

    // The zero frequency of a transform stays at its element.
    TImage transform(64, 64);
    transform.SetPixel(3, 5, 1);
    transform.array = 1;
    transform.FFT();
    Rotate(transform, 30);
    // The zero frequency of 64 × 64 ones is their sum, 4096. Interpolating it with its neighbours
    // would make it less.
    QCOMPARE(transform.array.ValueAt(0, 0), 4096.0f);
    QCOMPARE(transform.samplingX, 1 / 64.0f);

    // The pixels of this one are twice as high as wide, and waves go where those of the image go.
    TImage waves(128, 64);
    waves.FFT();
    // Each element holds two floats, so this is the real part of element 16 in row 0: 16 periods
    // across 128 pixels, a frequency of 0.125.
    waves.array.Write()[2 * 16] = 1;
    Rotate(waves, 30);
    waves.Modulus();
    waves.array.MaxWithPosition(x, y);
    // The frequency of 0.125 turns to 0.108 along x and 0.0625 along y. Times 128 and 64 that is
    // 13.9 and 4 elements.
    QCOMPARE(QPoint(x, y), QPoint(14, 4));
}

void TGeometryTest::contrastAfterTurns_data()
{
    QTest::addColumn<TTurn>("change");
    QTest::newRow("less") << TTurn([](TImage &image) { image -= 50; });
    QTest::newRow("more") << TTurn([](TImage &image) { image *= 100; });
    QTest::newRow("divided") << TTurn([](TImage &image) { image /= 100; });
    // The copy is made first, since adding an image to itself would read what is being written.
    QTest::newRow("a sum") << TTurn([](TImage &image) { TImage same(image); image += same; });
    for (const int part : {kShowPhase, kShowReal, kShowImaginary})
        QTest::addRow("part %d", part) << TTurn([part](TImage &image) { ShowComplexPart(&image, part); });
    QTest::newRow("logarithm") << TTurn([](TImage &image) { image.logScale = true; });
    QTest::newRow("part of another slice") << TTurn([](TImage &image) {
        TImage shown(image);
        shown.complexDisplayMode = kShowPhase;
        image.ShowLike(shown);
    });
    // Here a second turn happens after the values have changed, so the range to be remembered is
    // that of the logarithm.
    QTest::newRow("logarithm before") << TTurn([](TImage &image) {
        image.logScale = true;
        image /= 200;
        Rotate(image, 1);
    });
}

/// What was shown before the turn is no range of other values.
void TGeometryTest::contrastAfterTurns()
{
    QFETCH(TTurn, change);
    TImage waves(64, 64), other(64, 64);
    for (int y = 0; y < 64; ++y)
        for (int x = 0; x < 64; ++x) {
            waves.SetPixel(x, y, float(100 + 9 * std::sin(x) + 5 * std::cos(y)));
            other.SetPixel(x, y, float(5 * std::sin(y)));
        }
    // Complex, so that the rows about parts have a phase and an imaginary part to show. The others
    // go on with the real part only.
    TImage image(waves, other);
    if (!QByteArray(QTest::currentDataTag()).startsWith("part"))
        image.Real();
    Rotate(image, 30);
    // Building the picture before the change makes the image work out its contrast, which is what
    // could wrongly live on.
    image.MakeDisplayImage(true);
    change(image);
    image.MakeDisplayImage(true);
    // With the old range of about 86 to 114, values 100 times as large would all be white.
    // Counting black and white pixels finds that.
    int flat = 0;
    // Only the 40 × 40 pixels in the middle are looked at, away from the empty corners of the
    // turned image.
    for (int y = -20; y < 20; ++y)
        for (int x = -20; x < 20; ++x) {
            const int grey = qGreen(image.displayImage.pixel(image.width / 2 + x, image.height / 2 + y));
            flat += grey == 0 || grey == 255;
        }
    // Some of the 1600 pixels may be at the limits, but not half of them.
    QVERIFY2(flat < 1600 / 2, qPrintable(QString::number(flat)));
}

/// It can be told from the corners that come in.
void TGeometryTest::turnedConstant()
{
    TImage image(40, 40);
    image += 7;
    Rotate(image, 45);
    image.MakeDisplayImage(true);
    // A constant has no range of its own, so a contrast taken only from the old pixels might show
    // 7 and the 0 of the corners in the same grey.
    QVERIFY(image.displayImage.pixel(image.width / 2, image.height / 2) != image.displayImage.pixel(0, 0));
}

/// A spacing that only the finer side of the pixels resolves stays what it is. One that not even the new
/// pixels resolve goes: an old one becomes at most 16.
void TGeometryTest::rotationKeepsSpacings()
{
    // A spacing of 0.4 needs pixels of at most 0.2, which the width of 0.05 offers and the height
    // of 0.25 does not. In the second case an old pixel has an area of 0.1, so new ones have sides
    // of at least √(0.1 / 16) = 0.079, too wide for 0.11.
    for (const auto &[height, spacing] : {std::pair(0.25, 0.4), std::pair(2.0, 0.11)}) {
        TImage waves =
            Filled(300, 40, [spacing = spacing](int x, int) { return std::cos(TwoPi * 0.05 * x / spacing); });
        waves.SetCalibration(0.05, height, kNanometre);
        Rotate(waves, 30);
        // The new pixels are square, and 16 of them cover at least one old pixel. The extra 0.01
        // is for rounding.
        QVERIFY(waves.samplingX == waves.samplingY && 16.01 * waves.samplingX * waves.samplingY > 0.05 * height);
        // Along the waves' own direction, from the middle on.
        double largest = 0;
        for (int i = 0; i < 40; ++i) {
            // Converts steps of one old column, 0.05 nm, into new pixels.
            const double way = i * 0.05 / waves.samplingX;
            // The direction is 30° below the horizontal: √0.75 is its cosine and 1/2 its sine. The
            // halves of the size are whole numbers, the pixel about which the image turns.
            const double x = (waves.width - 1) / 2 + way * std::sqrt(0.75), y = (waves.height - 1) / 2 + way / 2;
            const double value = waves.array.InterpolateReal(float(x), float(y));
            // The turn keeps pixel (300 − 1) / 2 = 149 of the old row in the middle, so the way
            // starts at this column.
            const double phase = TwoPi * 0.05 * (149 + i) / spacing;
            // The spacing of 0.11 has to vanish, so its value itself is the error; that of 0.4 is
            // compared with the wave.
            largest = std::max(largest, spacing < 0.2 ? std::abs(value) : std::abs(value - std::cos(phase)));
        }
        QVERIFY2(largest < 0.2, qPrintable(QString::number(largest)));
    }
}

/// A disc stays one, on pixels of twice their height and on skewed axes.
void TGeometryTest::rotationOfOtherPixels()
{
    // Radii of 30 columns and 15 rows are both 30 Å, as a row is 2 Å high.
    TImage disc = Disc(128, 64, 62, 31, 30, 15);
    disc.SetCalibration(1, 2, kAngstrom);
    Rotate(disc, 30);
    QCOMPARE(disc.samplingX, 1.0f);
    QCOMPARE(disc.samplingY, 1.0f);
    // Walks from the middle to where the disc ends. A diagonal step counts as √2, so the result is
    // the radius in every direction.
    const auto reach = [&](int dx, int dy) {
        int steps = 0;
        for (int x = disc.width / 2, y = disc.height / 2; disc.PixelValue(x, y) > 0.5f; x += dx, y += dy)
            ++steps;
        return steps * std::hypot(dx, dy);
    };
    for (const auto &[dx, dy] : {std::pair(1, 0), std::pair(0, 1), std::pair(1, 1), std::pair(1, -1)})
        QVERIFY(std::abs(reach(dx, dy) - 30) < 1.5);

    TImage skewed(40, 40);
    skewed.axisAngle = 60;
    Rotate(skewed, 10);
    // The turned image is laid out on square axes, so the old angle no longer applies.
    QCOMPARE(skewed.axisAngle, 90.0f);
}

void TGeometryTest::padding_data()
{
    QTest::addColumn<QSize>("size");
    QTest::addColumn<int>("placement");
    QTest::addColumn<bool>("isTransform");
    QTest::addColumn<QPoint>("corner"); ///< of the old image in the new one
    // Half of what is added goes before the image: (8 − 5) / 2 = 1 and (7 − 3) / 2 = 2. In the
    // next row (2 − 3) / 2 is rounded towards 0, so no row is cut off at the top.
    QTest::newRow("larger") << QSize(8, 7) << int(kCentred) << false << QPoint(1, 2);
    QTest::newRow("smaller") << QSize(3, 2) << int(kCentred) << false << QPoint(-1, 0);
    QTest::newRow("top left") << QSize(8, 8) << int(kAtTopLeft) << false << QPoint(0, 0);
    QTest::newRow("top right") << QSize(8, 8) << int(kAtTopRight) << false << QPoint(3, 0);
    QTest::newRow("bottom left") << QSize(8, 8) << int(kAtBottomLeft) << false << QPoint(0, 5);
    QTest::newRow("bottom right") << QSize(8, 8) << int(kAtBottomRight) << false << QPoint(3, 5);
    // The zero frequency goes from size / 2 of the old to that of the new picture: 4 − 2 = 2 and 4
    // − 1 = 3. Sharing the border evenly would give (1, 2) and move it.
    QTest::newRow("transform") << QSize(8, 8) << int(kCentred) << true << QPoint(2, 3);
}

void TGeometryTest::padding()
{
    QFETCH(QSize, size);
    QFETCH(int, placement);
    QFETCH(bool, isTransform);
    QFETCH(QPoint, corner);
    TImage image = Counting(5, 3, isTransform);
    // Counting() has no negative values, so −1 can only be the border.
    PadWithConstant(image, size.width(), size.height(), placement, -1);
    QCOMPARE(QSize(image.width, image.height), size);
    QCOMPARE(image.samplingX, 0.5f);
    for (int y = 0; y < image.height; ++y) {
        for (int x = 0; x < image.width; ++x) {
            // Looks up each new pixel in the old image, which also covers the case where the image
            // gets smaller.
            const QPoint old = QPoint(x, y) - corner;
            const bool inside = QRect(0, 0, 5, 3).contains(old);
            QCOMPARE(image.ValueAt(x, y), inside ? old.x() + 10.0f * old.y() : -1.0f);
        }
    }
}

void TGeometryTest::extracting()
{
    const TImage image = Counting(64, 64), complex(image, image);
    const TRef<TImage> part = Extract(image, 20.5f, 30.25f, 5, 4);
    QCOMPARE(QSize(part->width, part->height), QSize(5, 4));
    QCOMPARE(part->unitCode, int(kPixels));
    // The position is that of the centre, so the part starts at 20.5 − 2.5 = 18 and 30.25 − 2 =
    // 28.25. Between two rows the ramp gives the exact value.
    QCOMPARE(part->PixelValue(1, 2), float(18 + 1 + 10 * (28.25 + 2)));
    QCOMPARE(Extract(complex, 20.5f, 30.25f, 5, 4)->ImagAt(1, 2), part->PixelValue(1, 2));
    // This part starts at 1 and ends before 63, the next one starts at 0 and ends before 63. That
    // is as far as 64 pixels allow.
    QVERIFY(Extract(image, 32, 32, 62, 62));
    QVERIFY(Extract(image, 31.5f, 31.5f, 63, 63));
    // The first two would end at 64, one further than allowed. The others have no width or no
    // position.
    for (const auto &[x, size] : {std::pair(32.0f, 64), std::pair(32.5f, 63), std::pair(30.0f, 0), std::pair(std::nanf(""), 4)})
        QVERIFY(!Extract(image, x, 32, size, 10));
}

void TGeometryTest::binning()
{
    TImage image = Counting(5, 5);
    BinImage(image, 2);
    QCOMPARE(QSize(image.width, image.height), QSize(2, 2));
    // Pixels are summed, not averaged: 2 + 3 + 12 + 13 = 30. The fifth column and row don't fill a
    // bin and are dropped.
    QCOMPARE(image.PixelValue(1, 0), 30.0f);
    QCOMPARE(image.PixelValue(0, 1), 102.0f);
    QCOMPARE(image.samplingX, 1.0f);
    QCOMPARE(image.unitX, QString("nm"));
    // The image is only 2 wide by now, so bins of 3 have no room either.
    for (const int n : {0, -1, 3})
        BinImage(image, n);
    QCOMPARE(image.width, 2);
    QCOMPARE(Recorded().messages.size(), 3);

    for (const int n : {1, 2, 3, 4, 5}) {
        TImage real = Counting(15, 13), complex(real, Counting(15, 13));
        BinImage(real, n);
        BinImage(complex, n);
        QCOMPARE(QSize(real.width, real.height), QSize(15 / n, 13 / n));
        const float middle = float(1.5 * n - 0.5); // of the pixels n to 2·n − 1
        // On the ramp a sum is the number of pixels times the value in their middle. For n = 3
        // these are pixels 3 to 5 with the middle 4, so 9 · 11 · 4 = 396.
        QCOMPARE(real.PixelValue(1, 1), n * n * 11 * middle);
        QCOMPARE(complex.PixelValue(1, 1), real.PixelValue(1, 1));
        QCOMPARE(complex.ImagAt(1, 1), real.PixelValue(1, 1));
    }
}

/// A wave stays the same over the same extent.
void TGeometryTest::otherSampling()
{
    const auto wave = [](double x) { return 5 + std::cos(TwoPi * x / 20); }; // in Å
    // The position comes from the sampling of the image itself, so a wrong size and a wrong
    // calibration both show. The whole row is compared, including the ends.
    const auto compare = [&](const TImage &image) {
        for (int x = 0; x < image.width; ++x)
            QVERIFY(std::abs(image.PixelValue(x, image.height / 2) - wave(x * image.samplingX)) < 1e-5);
    };
    TImage image(100, 50);
    for (int i = 0; i < image.array.count; ++i)
        image.array.Write()[i] = float(wave(i % 100));
    image.SetCalibration(1, 1, kAngstrom);

    // Five whole periods fit into 100 Å, so the wave continues around the edges and resampling has
    // no jump to smooth.
    TImage finer(image), coarser(image), line(image, IRect(0, 0, 100, 1));
    Oversample(finer, 3);
    QCOMPARE(QSize(finer.width, finer.height), QSize(300, 150));
    compare(finer);
    AdjustSampling(finer, 0.5);
    // 100 Å in steps of 0.5 Å are 200 pixels, whatever the sampling was in between.
    QCOMPARE(QSize(finer.width, finer.height), QSize(200, 100));
    compare(finer);
    AdjustSampling(coarser, 2);
    QCOMPARE(QSize(coarser.width, coarser.height), QSize(50, 25));
    compare(coarser);
    Oversample(line, 2);
    AdjustSampling(line, 0.25);
    // A single row can't be resampled along y, so its height and its sampling there stay.
    QCOMPARE(QSize(line.width, line.height), QSize(400, 1));
    QCOMPARE(line.samplingY, 1.0f);
    compare(line);

    // The zero frequency of a spectrum stays in the middle.
    TImage spectrum(image, IRect(0, 0, 51, 31));
    spectrum.MakePowerSpectrum();
    Oversample(spectrum, 2);
    int x, y;
    spectrum.array.MaxWithPosition(x, y);
    // The middle of 51 × 31 is (25, 15). Doubling that gives (50, 30), but the middle of 102 × 62
    // is (51, 31).
    QCOMPARE(QPoint(x, y), QPoint(51, 31));
    QVERIFY(spectrum.InRealSpace());

    // The factors are percentages. Pixels become 2 Å wide and 0.5 Å high.
    Scale(image, 50, 200);
    QCOMPARE(QSize(image.width, image.height), QSize(50, 100));
    compare(image);
    EqualizeSampling(image);
    // The coarser sampling is taken for both directions: 100 Å and 50 Å in steps of 2 Å.
    QCOMPARE(QSize(image.width, image.height), QSize(50, 25));
    compare(image);
}

/// An upright line is one that the skewed axis crosses.
void TGeometryTest::skewedAxes()
{
    for (const float angle : {60.0f, 120.0f}) {
        TImage image(64, 32);
        image.axisAngle = angle;
        // Row y lies y · cos(angle) further along x in the specimen, so the ridge is drawn that
        // much to the left of column 32. At 60° it moves half a column per row.
        for (int y = 0; y < 32; ++y)
            for (int x = 0; x < 64; ++x)
                image.SetPixel(x, y, float(std::exp(-std::pow((x - 32 + y * std::cos(angle / DegreesPerRadian)) / 5, 2))));
        MakeOrthogonal(image);
        QCOMPARE(image.axisAngle, 90.0f);
        // The rows come closer together by the sine: 32 · 0.866 = 27.7, rounded to 28.
        QCOMPARE(QSize(image.width, image.height), QSize(64, 28));
        QCOMPARE(image.samplingY, 1.0f);
        // The last row is left out. In the others the ridge must stand upright at 32 and have
        // fallen to exp(−1) five columns further.
        for (int y = 0; y < 27; ++y) {
            QVERIFY(image.PixelValue(32, y) > 0.97f);
            QVERIFY(std::abs(image.PixelValue(37, y) - std::exp(-1)) < 0.02);
        }
    }
}

/// They stay with the values that they belong to, and go when those mix.
void TGeometryTest::coloursOfFiles()
{
    TImage image = Counting(20, 20);
    image.paletteKind = kIndexedPalette;
    image.SetLimits(0, 255);
    // Member functions such as Smooth() fit in here too, as std::function calls them on its
    // argument.
    const std::tuple<TTurn, int> turns[] = {
        {FlipVertical, kIndexedPalette},
        {RotateLeft, kIndexedPalette},
        {[](TImage &image) { Rotate(image, 30); }, kGreyPalette},
        {[](TImage &image) { Scale(image, 50, 50); }, kGreyPalette},
        {&TImage::Smooth, kGreyPalette},
        {&TImage::FFT, kGreyPalette},
    };
    for (const auto &[turn, palette] : turns) {
        // Each turn gets its own copy, since losing the palette once would spoil the following
        // cases.
        TImage turned(image, IRect(0, 0, 10, 10));
        turn(turned);
        QCOMPARE(turned.paletteKind, palette);
        // The limits tie the values to the entries of the palette, so they have to survive along
        // with it.
        QVERIFY(palette == kGreyPalette || turned.kept.limits);
    }
}

void TGeometryTest::senselessValues()
{
    const float nan = std::nanf("");
    // An axis angle of 180° has a sine of 0 and would leave no height. A sampling of 1e-9 would
    // need 2.5 / 1e-9 = 2.5 billion columns, more than an int holds.
    const TTurn turns[] = {
        [=](TImage &image) { Rotate(image, nan); },
        [](TImage &image) { PadWithConstant(image, 0, 5, kCentred, 0); },
        [](TImage &image) { Scale(image, -3, 5); },
        [](TImage &image) { Oversample(image, 0); },
        [=](TImage &image) { AdjustSampling(image, nan); },
        [=](TImage &image) { image.axisAngle = nan; Rotate(image, 10); },
        [](TImage &image) { image.axisAngle = 180; MakeOrthogonal(image); },
        [](TImage &image) { AdjustSampling(image, 1e-9f); },
    };
    for (const TTurn &turn : turns) {
        Recorded().Clear();
        TImage image = Counting(5, 3);
        turn(image);
        QCOMPARE(Recorded().messages.size(), 1);
        // The last pixel and the width show that the image was refused before anything was
        // changed.
        QCOMPARE(image.PixelValue(4, 2), 24.0f);
        QCOMPARE(image.width, 5);
    }
    TImage image = Counting(5, 3);
    // Sizes that pass as parameters but can't be stored end in an exception instead of a message.
    // 5 · 2³⁰ columns exceed an int, so the product mustn't be worked out in one.
    QVERIFY_EXCEPTION_THROWN(Oversample(image, 1 << 30), std::bad_alloc);
    QVERIFY_EXCEPTION_THROWN(Scale(image, 1e20f, 100), std::bad_alloc);
    // The image must still be whole after both exceptions, so memory for the result has to be
    // obtained before the old pixels are given up.
    QCOMPARE(image.PixelValue(4, 2), 24.0f);
}

TAVRO_TEST(TGeometryTest)
#include "geometrytest.moc"
