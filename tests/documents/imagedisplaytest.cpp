/*
 * Checks how a TImage turns its pixel values into the grey or coloured picture on the screen, and
 * where that picture lies. A typical test fills an image with values whose result can be worked
 * out by hand, lets MakeDisplayImage or a draw call build the picture, and then reads
 * displayImage, displayMin, displayMax or bounds. Changes of range and palette are mostly checked
 * on a picture that exists already, as they repaint it without another call of MakeDisplayImage.
 * Some tests draw through a QPainter into a QImage instead and read the pixels back from there.
 */
#include "documents/image.h"
#include "documents/imagestack.h"
#include "support/littlememory.h"
#include "support/recordinghost.h"
#include "support/test.h"
#include "support/testview.h"

#include <QPainter>
#include <QWidget>

#include <cmath>
#include <limits>
#include <numeric>

namespace {

constexpr float kInfinity = std::numeric_limits<float>::infinity();
constexpr float kNaN = std::numeric_limits<float>::quiet_NaN();

/// Every row counts from 0 to 255.
TRef<TImage> Ramp()
{
    auto image = TRef<TImage>::Adopt(new TImage(256, 256));
    float *const values = image->array.Write();
    // Rows lie one after the other, so the remainder is the column: element 300 is column 44 of
    // row 1 and gets 44.
    for (int i = 0; i < image->array.count; ++i)
        values[i] = float(i % 256);
    return image;
}

// The tolerance is relative to b, the expected range: for (0, 1e6) the two ends may be off by 10
// together. If b were (0, 0), just an exact match would do.
bool IsClose(const QPointF &a, const QPointF &b)
{
    return (a - b).manhattanLength() <= 1e-5 * b.manhattanLength();
}

// One channel is enough where red, green and blue are equal. On the blue fill colour this gives 0,
// the same as black, so tests for the background compare whole colours.
int Grey(const QImage &picture, int x, int y)
{
    return qGreen(picture.pixel(x, y));
}

} // namespace

// Qt Test runs the private slots as tests. A slot whose name ends in _data is no test itself: it
// fills the table for the slot without that ending, which then runs once for each row.
class TImageDisplayTest : public QObject {
    Q_OBJECT
private slots:
    void rampOnTheScreen();
    void contrastAndBrightness();
    void displayRanges_data();
    void displayRanges();
    void crossWithoutContrast();
    void valuesThatAreNoNumbers();
    void closeLimits();
    void constantImages();
    void transforms();
    void weakReflections();
    void partsOfTransforms();
    void logarithms();
    void otherScales();
    void skewedAxes();
    void palettes();
    void palettesOfStacks();
    void writesCopyNothing();
    void littleMemory();
    void resizedImages();
    void fitting_data();
    void fitting();
    void deepZoom();
    void reducedWaves_data();
    void reducedWaves();
    void fineScreens();
    void coordinates();
    void zoomStaysFinite();
    void scalesToLevels();
};

void TImageDisplayTest::rampOnTheScreen()
{
    const auto ramp = Ramp();
    ramp->SetLimits(0, 255);
    QImage screen(300, 300, QImage::Format_RGB32);
    screen.fill(Qt::blue);
    QPainter painter(&screen);
    // The first rectangle is the part of the image, the second its place on the screen. Both are
    // 256 wide, so column x lands at 20 + x without scaling.
    ramp->DrawImage(&painter, QRectF(0, 0, 256, 256), QRectF(20, 10, 256, 256), false);
    painter.end();
    for (int x = 0; x < 256; ++x)
        QCOMPARE(Grey(screen, 20 + x, 100), x);
    // One pixel left of the picture the fill colour must have survived.
    QCOMPARE(screen.pixel(19, 100), qRgb(0, 0, 255));
    QCOMPARE(ramp->bounds, QRect(20, 10, 256, 256));

    // Half the range: the rest is black or white.
    ramp->SetDisplayRange(1, 0.5f, 64, 191.5f);
    QCOMPARE(Grey(ramp->displayImage, 64, 5), 0);
    // The range is 127.5 wide, so one step of the value is 255 / 127.5 = 2 levels: 64 gives 0 and
    // 65 gives 2.
    QCOMPARE(Grey(ramp->displayImage, 65, 5), 2);
    QCOMPARE(Grey(ramp->displayImage, 192, 5), 255);
    // The 256 × 256 pixels are counted once each, those outside the range included.
    QCOMPARE(std::accumulate(ramp->histogram.begin(), ramp->histogram.end(), 0), 65536);
    // The first bin holds the 64 columns below the range and columns 64 to 67, which makes 68
    // columns of 256 rows.
    QCOMPARE(ramp->histogram[0], 68 * 256);
}

void TImageDisplayTest::contrastAndBrightness()
{
    const auto ramp = Ramp();
    ramp->SetLimits(0, 255);
    ramp->MakeDisplayImage(true);
    // The limits stay at 0 and 255 here, so a level of the ramp equals its column until contrast
    // or brightness change it. The picture has to exist already, as nothing in here asks for a new
    // one.
    const auto greys = [&](float contrast, float brightness) {
        ramp->SetDisplayRange(contrast, brightness, 0, 255);
        return QList<int>{Grey(ramp->displayImage, 0, 0), Grey(ramp->displayImage, 100, 0),
                          Grey(ramp->displayImage, 255, 0)};
    };
    QCOMPARE(greys(1, 0.5f), (QList<int>{0, 100, 255}));
    // A negative contrast turns the scale round: 100 becomes 255 − 100 = 155.
    QCOMPARE(greys(-1, 0.5f), (QList<int>{255, 155, 0}));
    // Without contrast the value no longer matters, and the picture is evenly white.
    QCOMPARE(greys(0, 0.5f), (QList<int>{255, 255, 255}));
    // The result of 72.5 is rounded up to 73. The ends come out at −127.5 and 382.5 and are cut to
    // 0 and 255.
    QCOMPARE(greys(2, 0.5f), (QList<int>{0, 73, 255})); // −127.5 + 2·100
}

// The images have 25 pixels: a corner, the middle of the first row, and 23 others. The cross runs
// through the middle of the image, so it meets the second but not the first. In the last row of
// the table the −1 becomes 1 with a logarithm of 0, and the 23 zeros become 2, which is why the
// mean divides by 24.
void TImageDisplayTest::displayRanges_data()
{
    QTest::addColumn<float>("corner");
    QTest::addColumn<float>("middle"); // of the first row, in the cross
    QTest::addColumn<float>("rest");
    QTest::addColumn<bool>("logarithmic");
    QTest::addColumn<QPointF>("entireImage"); // from, to
    QTest::addColumn<QPointF>("crossHair");
    // The range of a logarithmic image begins a fifth of the way from the mean to the peak. With a
    // mean of 10.7 and a peak of 14.5 that is about 11.5.
    const auto spectrumRange = [](double mean, double peak) { return QPointF(mean + 0.2 * (peak - mean), peak); };
    // With 10, −10 and 23 zeros the mean is 0 and the variance (100 + 100) / 25 = 8, so three
    // deviations are about 8.5.
    const double sigma = std::sqrt(200 / 25.0), peak = std::log(2e6);

    QTest::newRow("three deviations") << -10.0f << 10.0f << 0.0f << false << QPointF(-3 * sigma, 3 * sigma)
                                      << QPointF(0, 10);
    // In units of a million the mean is 1 / 25 = 0.04 and the mean square is 0.04 as well. Three
    // deviations above the mean end at about 0.63, and below it the range stops at the smallest
    // value, 0. A maximum of exactly a million isn't yet shown logarithmically.
    QTest::newRow("a million") << 0.0f << 1e6f << 0.0f << false
                               << QPointF(0, 1e6 * (0.04 + 3 * std::sqrt(0.04 - 0.0016))) << QPointF(0, 1e6);
    // The ones have a logarithm of 0 and stay out of the mean, which leaves the two other pixels.
    // For the cross the range begins at the one logarithm above 0 that it meets, and ends at the
    // peak of the entire image although that lies in the corner.
    QTest::newRow("more") << 2e6f << 1e3f << 1.0f << true << spectrumRange((std::log(1e3) + peak) / 2, peak)
                          << QPointF(std::log(1e3), peak);
    // The smallest value becomes 1 under the logarithm. Where that is 0, no mean counts it.
    QTest::newRow("more, with negative values")
        << 2e6f << -1.0f << 0.0f << true << spectrumRange((23 * std::log(2) + peak) / 24, peak)
        << QPointF(std::log(2), peak);
}

void TImageDisplayTest::displayRanges()
{
    QFETCH(float, corner);
    QFETCH(float, middle);
    QFETCH(float, rest);
    QFETCH(QPointF, entireImage);
    QFETCH(QPointF, crossHair);
    TImage image(5, 5);
    // The fill comes first, since it would overwrite the two special pixels.
    std::fill_n(image.array.Write(), 25, rest);
    image.SetPixel(0, 0, corner);
    image.SetPixel(2, 0, middle);
    image.MakeDisplayImage(true);
    QVERIFY(IsClose({image.displayMin, image.displayMax}, entireImage));
    // Mode 0 takes the range from the cross. The image starts out with the range of the entire
    // image, which the check above relies on.
    image.SetDisplayRangeMode(0);
    image.MakeDisplayImage(true);
    QVERIFY(IsClose({image.displayMin, image.displayMax}, crossHair));
    QCOMPARE(image.dataMax, float(crossHair.y()));
    QTEST(image.IsLogarithmic(), "logarithmic");
}

/// It gives way to the entire image.
void TImageDisplayTest::crossWithoutContrast()
{
    // The cross through the middle of the image meets nothing but zeros, as the one bright pixel
    // is in the corner. The mode of the image itself changes then, not just the range of this one
    // picture.
    TImage corner(9, 9);
    corner.SetPixel(0, 0, 1);
    corner.SetDisplayRangeMode(0);
    corner.MakeDisplayImage(true);
    QCOMPARE(corner.displayRangeMode, 1);
    QVERIFY(corner.displayMax > 0);
}

void TImageDisplayTest::valuesThatAreNoNumbers()
{
    const auto ramp = Ramp();
    ramp->SetPixel(10, 0, kNaN);
    ramp->SetPixel(11, 0, kInfinity);
    ramp->SetPixel(12, 0, -kInfinity);
    ramp->MakeDisplayImage(true);
    // The range comes from the finite values. If an infinity counted, the rest of the ramp would
    // collapse into a single level.
    QCOMPARE(ramp->displayMin, 0.0f);
    QCOMPARE(ramp->displayMax, 255.0f);
    QCOMPARE(Grey(ramp->displayImage, 10, 0), 0);
    QCOMPARE(Grey(ramp->displayImage, 11, 0), 255);
    QCOMPARE(Grey(ramp->displayImage, 12, 0), 0);
    // The mean isn't filtered like the range: one NaN among the pixels makes it NaN.
    QVERIFY(std::isnan(ramp->mean));

    // Without a single finite value there is no range to find, and still a black picture must come
    // out.
    TImage nothing(3, 3);
    std::fill_n(nothing.array.Write(), 9, kNaN);
    nothing.MakeDisplayImage(true);
    QCOMPARE(Grey(nothing.displayImage, 1, 1), 0);
}

void TImageDisplayTest::closeLimits()
{
    TImage image(2, 1);
    image.SetPixel(1, 0, 1e-6f);
    image.SetLimits(0, 2e-6f);
    image.MakeDisplayImage(true);
    // The value lies half way between the limits, 127.5, which rounds to 128. Limits this close
    // together must not be taken for equal ones.
    QCOMPARE(Grey(image.displayImage, 1, 0), 128);
    image.SetLimits(3, 3);
    image.MakeDisplayImage(true);
    // Equal limits span no range and are ignored. Followed literally they would leave displayMax
    // at 3 or above, while the pixels reach just 1e-6.
    QVERIFY(image.displayMax < 1);
}

void TImageDisplayTest::constantImages()
{
    TImage image(4, 4);
    std::fill_n(image.array.Write(), 16, 7.0f);
    image.MakeDisplayImage(true);
    // With no spread in the values the picture takes the colour of the background, black here and
    // white below.
    QCOMPARE(Grey(image.displayImage, 1, 1), 0);
    image.whiteBackground = true;
    image.MakeDisplayImage(true);
    QCOMPARE(Grey(image.displayImage, 1, 1), 255);

    // The modulus of a wave of amplitude 1 differs by its rounding.
    TImage wave(64, 64);
    // This has to come before the call of Write, as the loop needs room for two floats per pixel.
    // The count of the array remains the number of pixels.
    wave.MakeComplex();
    float *const values = wave.array.Write();
    for (int i = 0; i < wave.array.count; ++i) {
        // The squares of cosine and sine add up to 1, but in single precision the modulus varies
        // in its last digits. A range stretched over that would show noise instead of an even
        // black.
        values[2 * i] = std::cos(0.37f * i);
        values[2 * i + 1] = std::sin(0.37f * i);
    }
    wave.complexDisplayMode = kShowModulus;
    wave.MakeDisplayImage(true);
    for (int i = 0; i < wave.array.count; ++i)
        QCOMPARE(Grey(wave.displayImage, i % 64, i / 64), 0);
}

void TImageDisplayTest::transforms()
{
    // A wave over a constant: the centre and two bright points beside it.
    TImage image(64, 64);
    // Eight periods across 64 pixels put the reflections 8 columns from the centre at 32, which is
    // at 40 and 24.
    for (int y = 0; y < 64; ++y) {
        for (int x = 0; x < 64; ++x)
            image.SetPixel(x, y, float(10 + std::cos(2 * Pi * 8 * x / 64)));
    }
    image.FFT();
    image.MakeDisplayImage(true);
    QCOMPARE(Grey(image.displayImage, 32, 32), 255);
    QCOMPARE(Grey(image.displayImage, 40, 32), 255);
    QCOMPARE(Grey(image.displayImage, 24, 32), 255);
    QCOMPARE(Grey(image.displayImage, 41, 33), 0);
    // A cosine of amplitude 1 gives each of its two reflections half the number of pixels, 4096 /
    // 2 = 2048. The centre is far higher, 10 · 4096, yet the range ends at the reflections.
    const float peak = std::log(1 + 2048.0f * 2048);
    QVERIFY(std::abs(image.displayMax - peak) < 1e-3);
    QVERIFY(std::abs(image.ShownValues().ValueAt(40, 32) - peak) < 1e-3);

    // Skewed axes leave the centre where it is.
    image.axisAngle = 60;
    image.MakeDisplayImage(true);
    QCOMPARE(Grey(image.displayImage, 32, 32), 255);
    QCOMPARE(Grey(image.displayImage, 40, 32), 255);
    // The row of the centre keeps its place under the skew, which is why both points above are
    // found where they were.
    QCOMPARE(Grey(image.displayImage, 32, 20), 0);
    QCOMPARE(Grey(image.displayImage, 32, 0), 255); // beside the image
    image.samplingX = 1e-18f; // where the rows lie further apart than any whole number
    image.MakeDisplayImage(true);
    QCOMPARE(Grey(image.displayImage, 32, 32), 255);
}

/// The unit of an image doesn't decide what its transform shows.
void TImageDisplayTest::weakReflections()
{
    // In the smaller unit the squares of the two reflections are about 4.2 and 0.38. Under a plain
    // log(1 + v) the weaker one would reach a fifth of the stronger, roughly level 50, and so fail
    // the check for more than 150. The logarithm therefore has to follow the size of the values.
    for (const float unit : {1e-3f, 1.0f}) {
        TImage image(64, 64);
        for (int y = 0; y < 64; ++y) {
            for (int x = 0; x < 64; ++x)
                image.SetPixel(x, y, unit * float(10 + std::cos(2 * Pi * 8 * x / 64) + 0.3 * std::cos(2 * Pi * 5 * y / 64)));
        }
        image.FFT();
        image.MakeDisplayImage(true);
        QCOMPARE(Grey(image.displayImage, 40, 32), 255);
        QVERIFY(Grey(image.displayImage, 32, 37) > 150);
        QCOMPARE(Grey(image.displayImage, 41, 33), 0);
    }
}

/// Phases and parts have no logarithm, and the zero frequency doesn't decide their range.
void TImageDisplayTest::partsOfTransforms()
{
    TImage image(8, 8);
    image.MakeComplex();
    image.logScale = true;
    image.SetPixelValue(4, 4, {1e5f, 1e5f});
    image.SetPixelValue(1, 1, {-3, 0});
    image.SetPixelValue(2, 2, {1, 2});
    image.SetRealSpace(false);
    // These ranges leave out the large value at (4, 4), the centre of an 8 × 8 transform, with
    // which the real part would reach 1e5. The phase of −3 is π, that of 1 + 2i about 1.1, and
    // that of the zeros 0.
    const std::pair<int, std::array<float, 2>> parts[] = {
        {kShowReal, {-3, 1}}, {kShowImaginary, {0, 2}}, {kShowPhase, {0, float(Pi)}}};
    for (const auto &[part, range] : parts) {
        image.complexDisplayMode = part;
        image.MakeDisplayImage(true);
        QCOMPARE(image.displayMin, range[0]);
        QCOMPARE(image.displayMax, range[1]);
        QVERIFY(!image.IsLogarithmic());
    }

    // Nor have they when they were taken out of it.
    for (const auto take : {&TImage::Real, &TImage::Imaginary, &TImage::Phase}) {
        const auto wave = Ramp();
        wave->FFT();
        // Its real part, its imaginary part and its phase of −3π/4 are negative, so any of the
        // three operations leaves a value below 0 behind.
        wave->SetPixelValue(3, 3, {-5e4f, -5e4f});
        ((*wave).*take)(false);
        wave->MakeDisplayImage(true);
        QVERIFY(!wave->IsLogarithmic() && wave->displayMin < 0);
    }
}

void TImageDisplayTest::logarithms()
{
    TImage image(3, 3);
    image.SetPixel(0, 0, -1);
    image.SetPixel(1, 0, 2e6f);
    image.MakeDisplayImage(true);
    QVERIFY(image.IsLogarithmic());
    QCOMPARE(image.ShownValues().ValueAt(0, 0), 0.0f); // 1 at least under the logarithm
    // The shift that lifts −1 to 1 is 2, and it applies to the zeros too.
    QCOMPARE(image.ShownValues().ValueAt(2, 2), std::log(2.0f));
    // PixelValue returns what is stored, whatever the scale of the picture.
    QCOMPARE(image.PixelValue(1, 0), 2e6f);
}

/// What a refresh found, and what a file brought, ends with the values that it was for.
void TImageDisplayTest::otherScales()
{
    // The values run from 1e5 to 2.08e6 and pass the million that calls for a logarithm. Divided
    // by 100 they end at 20800 and no longer do.
    TImage sum(100, 1, nullptr);
    for (int x = 0; x < 100; ++x)
        sum.SetPixel(x, 0, float(1e5 + 2e4 * x));
    sum.MakeDisplayImage(true);
    QVERIFY(sum.IsLogarithmic());
    // The copy is taken after the refresh, so it is the division that has to drop the scale found
    // for the sum.
    TImage mean(sum);
    mean /= 100;
    mean.MakeDisplayImage(true);
    QVERIFY(!mean.IsLogarithmic());
    sum.logScale = false;
    sum.MakeDisplayImage(true);
    QVERIFY(!sum.IsLogarithmic());
    QCOMPARE(sum.ShownValues().ValueAt(1, 0), 120000.0f);

    const auto colored = Ramp();
    colored->SetRainbowPalette();
    // Such a palette assigns colours to particular values, so it loses its meaning when these are
    // divided. The limits go with it: had 0 to 255 been kept, the new values between 0 and 1 would
    // be nearly black.
    colored->paletteKind = kIndexedPalette;
    colored->SetLimits(0, 255);
    *colored /= 255;
    colored->MakeDisplayImage(true);
    QCOMPARE(colored->displayImage.pixel(255, 0), qRgb(255, 255, 255));
    QCOMPARE(colored->displayImage.pixel(51, 0), qRgb(51, 51, 51));
}

void TImageDisplayTest::skewedAxes()
{
    for (const float angle : {60.0f, 120.0f}) {
        TImage image(100, 50, nullptr, angle);
        for (int y = 0; y < 50; ++y) {
            for (int x = 0; x < 100; ++x)
                image.SetPixel(x, y, float(x));
        }
        image.MakeDisplayImage(true);
        // The width is 100 + 50 · cos 60° = 125 and the height 50 · sin 60° = 43.3. For 120° the
        // rows lean the other way and need the same room.
        QCOMPARE(image.displayImage.size(), QSize(125, 43));
        // The first row begins at the left end, or as far right as the last one leans.
        const int start = angle < 90 ? 0 : 25;
        // The largest value is 99, so column 50 gets 50 · 255 / 99 = 128.8.
        QCOMPARE(Grey(image.displayImage, start + 50, 0), 129);
        // Half way down the rows have moved by a quarter of the height.
        const int row = 21, shift = int(std::lround(row / std::tan(angle / DegreesPerRadian)));
        // Neighbouring columns differ by 2.6 levels, so the tolerance allows for a shift that is
        // rounded to the next column.
        QVERIFY(std::abs(Grey(image.displayImage, start + shift + 50, row) - 129) <= 3);
        // The two corners beside the slanted image are white, whatever its values are.
        QCOMPARE(Grey(image.displayImage, angle < 90 ? 124 : 0, 0), 255);
        QCOMPARE(Grey(image.displayImage, angle < 90 ? 0 : 124, 42), 255);

        // A wider range afterwards finds all values still there.
        image.SetDisplayRange(1, 0.5f, 0, 198);
        // The new range makes it 50 · 255 / 198 = 64.4.
        QCOMPARE(Grey(image.displayImage, start + 50, 0), 64);
    }
    for (int waves = 2; waves < 30; waves += 2) { // each has its reflections, though rows lie closer together
        TImage image(64, 64, nullptr, 120);
        for (int i = 0; i < 64 * 64; ++i)
            image.SetPixel(i % 64, i / 64, float(std::cos(TwoPi * waves * (i / 64) / 64)));
        image.FFT();
        image.MakeDisplayImage(true);
        // The transform of an axis angle of 120° has one of 60°. A reflection that many rows from
        // the centre moves sideways by half the distance and down by √0.75 of it: 4 waves give
        // (34, 35) and (30, 29). The 64 rows share about 55 lines of the picture, so skipping rows
        // would lose some reflections.
        for (const int side : {-1, 1})
            QCOMPARE(Grey(image.displayImage, 32 + side * waves / 2,
                          int(std::lround(32 + side * waves * std::sqrt(0.75)))),
                     255);
    }
    // An angle that can't belong to two axes is treated as a right one.
    TImage impossible(100, 50, nullptr, -60);
    impossible.MakeDisplayImage(true);
    QCOMPARE(impossible.displayImage.size(), QSize(100, 50));
}

void TImageDisplayTest::palettes()
{
    const auto ramp = Ramp();
    ramp->SetLimits(0, 255);
    ramp->MakeDisplayImage(true);
    ramp->SetBlackBodyPalette();
    QCOMPARE(ramp->palette->entries[169], (RGBColor16{65535, 65535, 0}));
    QCOMPARE(ramp->palette->entries[255], (RGBColor16{65535, 65535, 65535}));
    QCOMPARE(ramp->displayImage.pixel(84, 0), qRgb(255, 0, 0));
    ramp->SetDisplayRange(-1, 0.5f, 0, 255);
    // With the contrast reversed, column 171 gets level 84, which is red in this palette.
    QCOMPARE(ramp->displayImage.pixel(255 - 84, 0), qRgb(255, 0, 0));
    ramp->SetDisplayRange(1, 0.5f, 0, 255);

    ramp->InvertPalette();
    QCOMPARE(ramp->displayImage.pixel(84, 0), qRgb(0, 255, 255));
    ramp->SetRainbowPalette();
    QCOMPARE(ramp->displayImage.pixel(85, 0), qRgb(0, 255, 0));
    // The table is shorter than the 256 levels; value 1 must find its second colour. The 8-bit 255
    // becomes 65535 in the 16-bit entries.
    ramp->SetColorTable({qRgb(1, 2, 3), qRgb(255, 255, 255)});
    QCOMPARE(ramp->displayImage.pixel(1, 0), qRgb(255, 255, 255));
    QCOMPARE(ramp->palette->entries[1], (RGBColor16{65535, 65535, 65535}));

    // Without entries there are still 256 colours, all 0, so a lookup by level stays within the
    // array.
    const TImagePalette none(nullptr, 0);
    QVERIFY(none.count == 0 && none.colours == QVector<QRgb>(256));
}

void TImageDisplayTest::palettesOfStacks()
{
    const auto stack = TRef<TImageStack>::Adopt(new TImageStack);
    for (int i = 0; i < 3; ++i)
        stack->AddImage(new TStackImage(TImage(4, 4), nullptr));
    stack->GetImage(1)->SetRainbowPalette();
    // The palette was set on the middle image, and the ones before and after it must have taken it
    // over.
    for (int i = 0; i < 3; ++i)
        QCOMPARE(stack->GetImage(i)->paletteKind, int(kRainbowPalette));
}

/// An image without the memory for its picture has none, and gets it later.
void TImageDisplayTest::littleMemory()
{
    const TRef<TImage> ramp = Ramp(), wave = Ramp();
    wave->MakeComplex();
    for (const TRef<TImage> &image : {ramp, wave}) {
        image->MakeDisplayImage(true);
        const QImage whole = image->displayImage;
        bool isMissing = true;
        // TLittleMemory gets a number that grows by one per round, until a picture comes out. The
        // check inside ends the loop if that doesn't happen within 100 rounds.
        for (int requests = 0; isMissing; ++requests) {
            QVERIFY(requests < 100);
            Recorded().Clear();
            // Without this the picture of the round before would still be there and hide a
            // failure.
            image->DropPicture();
            {
                // The block ends the shortage before the drawing below, which then has to make up
                // for the missing picture by itself.
                const TLittleMemory memory(requests);
                image->MakeDisplayImage(true);
            }
            isMissing = image->displayImage.isNull();
            // A failure is reported once, not again for each step that follows from it.
            QCOMPARE(Recorded().messages, isMissing ? QStringList("Memory Allocation Error") : QStringList());
            QImage screen(256, 256, QImage::Format_RGB32);
            QPainter painter(&screen);
            image->DrawImageAt(&painter, screen.rect(), true);
            QCOMPARE(image->displayImage, whole);
        }
    }
}

void TImageDisplayTest::writesCopyNothing()
{
    const auto ramp = Ramp();
    // The address serves as a mark: had the picture kept a share of the pixels, the write below
    // would first copy them to another place.
    const float *const pixels = ramp->array.Read();
    ramp->MakeDisplayImage(true);
    ramp->SetPixel(0, 0, 3);
    QCOMPARE(ramp->array.Read(), pixels);
}

void TImageDisplayTest::resizedImages()
{
    TImage image(20, 10);
    image.MakeDisplayImage(true);
    QVERIFY(!image.frameChanged);
    // The array is replaced behind the back of the image. The next call arrives while the old 20 ×
    // 10 picture is still there, and must cope with the smaller array; ValuesChanged then brings
    // width, bounds and picture into line.
    image.array = TArray(7, 9, TArray::kReal);
    image.SetDisplayRange(1, 0.5f, 0, 1);
    image.ValuesChanged();
    QCOMPARE(image.ShownPicture().size(), QSize(7, 9));
    QCOMPARE(image.bounds.size(), QSize(7, 9));
    QVERIFY(image.frameChanged && image.width == 7);
}

// The image has 200 × 100 pixels and the room is 300 × 400 at (10, 10). Fitted, it is 300 × 150
// and centred, so its top is 10 + (400 − 150) / 2 = 135. With half the sampling along x it
// measures 100 × 100 units, and this square shape is kept even without fitting.
void TImageDisplayTest::fitting_data()
{
    QTest::addColumn<float>("samplingX");
    QTest::addColumn<bool>("fit");
    QTest::addColumn<QRect>("place");
    QTest::newRow("stretched") << 1.0f << false << QRect(10, 10, 300, 400);
    QTest::newRow("fitted") << 1.0f << true << QRect(10, 135, 300, 150);
    QTest::newRow("physical shape") << 0.5f << false << QRect(10, 60, 300, 300);
    QTest::newRow("both") << 0.5f << true << QRect(10, 60, 300, 300);
}

void TImageDisplayTest::fitting()
{
    QFETCH(float, samplingX);
    QFETCH(bool, fit);
    QFETCH(QRect, place);
    TImage image(200, 100);
    image.SetCalibration(samplingX, 1, kAngstrom);
    QImage screen(400, 500, QImage::Format_RGB32);
    QPainter painter(&screen);
    image.DrawImageAt(&painter, QRectF(10, 10, 300, 400), fit);
    QCOMPARE(image.bounds, place);
}

void TImageDisplayTest::deepZoom()
{
    // Pixel (200, 100) fills the screen; each pixel is 1000 wide.
    const auto ramp = Ramp();
    ramp->SetLimits(0, 255);
    QImage screen(500, 500, QImage::Format_RGB32);
    QPainter painter(&screen);
    ramp->DrawImageAt(&painter, QRectF(-200250, -100250, 256000, 256000), false);
    painter.end();
    // Pixel 200 reaches from 200 · 1000 − 200250 = −250 to 750, and so covers the 500 columns of
    // the screen.
    QCOMPARE(Grey(screen, 0, 0), 200);
    QCOMPARE(Grey(screen, 499, 499), 200);
}

/// Waves finer than the screen are an even grey, wherever the picture lies.
void TImageDisplayTest::reducedWaves_data()
{
    QTest::addColumn<double>("size");
    for (const double size : {700.0, 900.0, 1024.0, 733.4})
        QTest::addRow("%g", size) << size;
}

void TImageDisplayTest::reducedWaves()
{
    QFETCH(double, size);
    constexpr int kSize = 4096;
    TImage image(kSize, kSize);
    float *const values = image.array.Write();
    // A screen pixel covers 4 to 5.9 columns here and a wave 4.7. Picking one column per screen
    // pixel would show slow beats over the full range of greys, so the columns have to be
    // averaged.
    for (int i = 0; i < image.array.count; ++i)
        values[i] = float(std::cos(TwoPi * (i % kSize) / 4.7));
    QImage screen(800, 600, QImage::Format_RGB32);
    screen.fill(Qt::blue);
    QPainter painter(&screen);
    image.DrawImageAt(&painter, QRectF(-300.3, -500, size, size), false);
    painter.end();
    // These are the first pixels whose centres lie outside the picture. At size 700 its right edge
    // is at 399.7: pixel 399 has its centre at 399.5 and is drawn, pixel 400 is not.
    const int right = int(std::ceil(size - 300.3 - 0.5)), bottom = int(std::ceil(size - 500 - 0.5));
    QCOMPARE(screen.pixelColor(right, 0), QColor(Qt::blue));
    QCOMPARE(screen.pixelColor(0, bottom), QColor(Qt::blue));
    for (int x = 0; x < right; ++x)
        QVERIFY(std::abs(Grey(screen, x, bottom - 1) - 127.5) <= 8);
}

/// A window on a screen with two pixels for one shows the whole picture, as fine as it goes.
void TImageDisplayTest::fineScreens()
{
    // Rendering the widget calls paintEvent with a painter that works in the widget's coordinates,
    // not in the pixels of the screen image.
    struct TCanvas : QWidget {
        TRef<TImage> image = Ramp();
        void paintEvent(QPaintEvent *) override
        {
            QPainter painter(this);
            image->DrawImageAt(&painter, QRectF(rect()), false);
        }
    } canvas;
    canvas.image->SetLimits(0, 255);
    for (const int size : {128, 256}) {
        canvas.resize(size, size);
        QImage screen(2 * canvas.size(), QImage::Format_RGB32);
        // With this ratio a widget of 128 covers 256 real pixels. A picture reduced to 128 columns
        // first would lose half of the ramp.
        screen.setDevicePixelRatio(2);
        canvas.render(&screen);
        for (int x = 0; x < 256; ++x)
            QCOMPARE(Grey(screen, x * size / 128, 2 * size - 1), x);
    }
}

void TImageDisplayTest::coordinates()
{
    TImage image(100, 50);
    image.bounds = QRect(10, 20, 250, 125);
    DPoint point(20, 10); // the middle of that pixel
    image.ImageToScreen(point);
    // The scale is 250 / 100 = 2.5. The middle of pixel 20 is 20.5 from the edge, so x = 10 + 20.5
    // · 2.5 − 0.5 = 60.75.
    QCOMPARE(point, DPoint(60.75, 45.75));
    image.ScreenToImage(point);
    QCOMPARE(point, DPoint(20, 10));
    DRect rect(1, 2, 3, 4);
    image.ImageToScreen(rect);
    // The vertical edges' numbers come second and fourth: 1 becomes 20 + 2.5 = 22.5, and 2 becomes
    // 10 + 5 = 15. Edges aren't shifted by half a pixel as points are.
    QCOMPARE(rect, DRect(22.5, 15, 27.5, 20));
}

void TImageDisplayTest::zoomStaysFinite()
{
    TImage image(100, 50);
    image.ScaleZoom(2);
    // The zoom keeps the centre, so the 100 additional columns go half to the left and half to the
    // right.
    QCOMPARE(image.bounds, QRect(-50, -25, 200, 100));
    QCOMPARE(image.zoom, 2.0f);
    for (const float factor : {0.0f, 1e-9f}) {
        image.ScaleZoom(factor);
        QVERIFY(image.zoom > 0 && image.bounds.width() >= 1 && image.bounds.height() >= 1);
    }
    // Doubling 200 times would exceed both a float and the integers of bounds. A left edge that is
    // still negative shows that nothing has wrapped around.
    for (int i = 0; i < 200; ++i)
        image.ScaleZoom(2);
    QVERIFY(image.bounds.width() > 1e6 && image.bounds.left() < 0);
}

void TImageDisplayTest::scalesToLevels()
{
    // The image comes in by value, so scaling it leaves the one outside as it was for the next
    // check.
    const auto values = [](TImage image) {
        image.ScaleToDisplayLevels(100);
        return QList<float>{image.PixelValue(0, 0), image.PixelValue(1, 0), image.PixelValue(2, 0)};
    };
    const float pixels[] = {10, 15, 30};
    TImage image(3, 1, pixels);
    QCOMPARE(values(image), (QList<float>{0, 25, 100}));
    image.contrast = -1;
    QCOMPARE(values(image), (QList<float>{100, 75, 0}));
    image.SetLimits(10, 20);
    // Limits take the place of the earlier contrast of −1, so the order is no longer reversed. Of
    // 10 to 20, 15 is half, and 30 is cut to 100.
    QCOMPARE(values(image), (QList<float>{0, 50, 100}));
    const float constant[] = {7, 7, 7};
    // Without a spread there is nothing to scale, and the values stay.
    QCOMPARE(values(TImage(3, 1, constant)), (QList<float>{7, 7, 7}));
}

TAVRO_TEST(TImageDisplayTest)
#include "imagedisplaytest.moc"
