/*
 * Checks how far one image is found to have moved against another, by making pictures whose shift
 * is known and comparing the result in pixels. Many tests cut two views out of one larger
 * specimen, so that other parts come into sight at the edges, then add noise or faults of a camera
 * and run both cross and phase correlation. A measured shift, given to Shift(), lays the second
 * image onto the first. Lists are aligned step by step into the frame of their first usable image,
 * and the images themselves are moved. Random numbers have fixed seeds, so failures can be
 * repeated.
 */
#include "core/numbers.h"
#include "documents/image.h"
#include "reconstruction/alignment.h"
#include "reconstruction/correlation.h"
#include "support/images.h"
#include "support/recordinghost.h"
#include "support/test.h"

namespace {

/// Noise without its upper half of frequencies, so that an image can be moved by parts of pixels.
TImage SmoothNoise(int width, int height)
{
    TImage image(width, height);
    float *const pixels = image.array.Write();
    quint32 state = 1;
    for (int i = 0; i < image.array.count; ++i) {
        // A linear congruential generator that relies on unsigned arithmetic wrapping at 32 bits.
        // It starts from the same state in each call, so images of one size are equal.
        state = state * 1664525 + 1013904223;
        // The low bits of such a generator are the least random and are dropped. The 24 bits that
        // remain fit into a float without rounding and give values from 0 to below 1.
        pixels[i] = float(state >> 8) / float(1 << 24);
    }
    image.FFT();
    for (int y = -height / 2; y < height / 2; ++y)
        for (int x = -width / 2; x < width / 2; ++x) {
            // Frequencies are in waves per pixel, of which 0.5 is the highest. In a width of 128,
            // column 32 is just 0.25 and stays. The two floats set to zero are the real and the
            // imaginary part.
            if (std::hypot(double(x) / width, double(y) / height) > 0.25)
                std::fill_n(image.array.ElementPtrWrapped(x, y), 2, 0.f);
        }
    image.IFFT(false);
    return image;
}

/// Shifts are measured between the pixels.
bool IsNear(const DPoint &shift, const DPoint &expected, double tolerance = 0.01)
{
    return Length(shift - expected) < tolerance;
}

/// Changes the first or the second image.
using TDisturbance = void (*)(TImage &image, int index);

// For images without calibration the cutoff is a fraction of the highest frequency. The default of
// 0.5 ends just where SmoothNoise() does.
DPoint Measured(const TImage &first, const TImage &second, float cutoff = 0.5f)
{
    return MeasureShift(first, second, {kPhaseCorrelation, cutoff});
}

} // namespace

// QTest::addColumn() and QFETCH pass values through Qt's meta types, which have to know these
// types before the tests use them.
Q_DECLARE_METATYPE(TImage)
Q_DECLARE_METATYPE(DPoint)
Q_DECLARE_METATYPE(TDisturbance)

class TShiftsTest : public QObject {
    Q_OBJECT
private slots:
    void init() { Recorded().Clear(); }
    void movedImages();
    void drift_data();
    void drift();
    void periods();
    void noisyCrystals();
    void farShifts_data();
    void farShifts();
    void fields_data();
    void fields();
    void crystalAboveText();
    void layers_data();
    void layers();
    void outOfSight();
    void brightSpot();
    void focusDifference();
    void cutoffs_data();
    void cutoffs();
    void nothingToMeasure();
    void lists_data();
    void lists();
    void blankImage_data();
    void blankImage();
};

/// The shift lays the second image onto the first, also where pixels aren't square.
void TShiftsTest::movedImages()
{
    const TImage first = SmoothNoise(128, 96);
    TImage second(first);
    // Shift(-3, 2) is undone by (3, -2), and that is the expected result. In pixel positions it is
    // also the way the contents went: in brightSpot() the spot goes from column 120 to 104, and
    // -16 is expected.
    second.Shift(-3, 2);
    QVERIFY(IsNear(Measured(first, second), DPoint(3, -2)));
    QVERIFY(IsNear(Measured(first, first), DPoint()));
    TImage reversed(second);
    // Reversed contrast makes the peak negative, so the strongest peak has to be found whatever
    // its sign.
    reversed *= -1.f;
    QVERIFY(IsNear(Measured(first, reversed), DPoint(3, -2)));
    QVERIFY(IsNear(MeasureShift(first, reversed, {kCrossCorrelation}), DPoint(3, -2)));
    TImage between(first);
    between.Shift(-0.3f, 1.5f);
    QVERIFY(IsNear(Measured(first, between), DPoint(0.3, -1.5), 0.05));
    QVERIFY(IsNear(MeasureShift(first, between, {kCrossCorrelation}), DPoint(0.3, -1.5), 0.05));
    TImage calibrated(first);
    // The pixels are 0.2 and 0.4 Angstrom wide, so the coarser direction ends at 1 / 0.8 = 1.25
    // per Angstrom. The cutoff of 1.2 stays below that. The result is still in pixels.
    calibrated.SetCalibration(0.02, 0.04, kNanometre);
    QVERIFY(IsNear(Measured(calibrated, second, 1.2f), DPoint(3, -2)));
    // Weak contrast on a bright background.
    TImage weak(first), moved(second);
    for (TImage *const image : {&weak, &moved}) {
        *image *= 0.01f;
        *image += 1000.f;
    }
    QVERIFY(IsNear(MeasureShift(weak, moved, {kCrossCorrelation}), DPoint(3, -2), 0.05));
    // Of small images too, coarse contrast tells more than the finest.
    const TImage small = Filled(48, 48, [](int x, int y) {
        // Two waves with periods of about 8.3 and 7.1 pixels and one round spot form the coarse
        // part. The remainder by 17 adds a fine pattern, and the slope makes opposite edges
        // differ.
        return 20 * std::cos(0.76 * x) + 15 * std::cos(0.88 * y) + 0.3 * x + (7 * x * x + 13 * y * y + 5 * x * y) % 17
               + 30 * std::exp(-(std::pow(x - 14, 2) + std::pow(y - 29, 2)) / 30);
    });
    TImage movedSmall(small);
    // The moved image is the first argument this time, so the result has the same sign as this
    // shift.
    movedSmall.Shift(5, 3);
    for (const int method : {kCrossCorrelation, kPhaseCorrelation})
        QVERIFY(IsNear(MeasureShift(movedSmall, small, {method, 0.65f}), {5, 3}, 0.05));
    // Spectra have one row.
    const TImage line(first, IRect(0, 40, 128, 41));
    TImage movedLine(line);
    movedLine.Shift(-5, 0);
    for (const int method : {kCrossCorrelation, kPhaseCorrelation})
        QVERIFY(IsNear(MeasureShift(line, movedLine, {method, 0.5f}), {5, 0}));
}

namespace {

/// A crystal with a film on it.
TImage Crystal(int size, float film = 0.2f)
{
    TImage image = SmoothNoise(size, size);
    image.Smooth();
    // The film is scaled to a standard deviation of the given size, next to waves of amplitude 1.
    // With 0 just the bare crystal remains.
    image *= film / image.array.Sigma();
    // Both waves fit a whole number of times into the image, so the crystal goes on smoothly
    // across its edges. They are at right angles, and at size 512 their period is 512 / 31.05,
    // about 16.5 pixels.
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x)
            *image.array.PixelPtr(x, y) += float(std::cos(TwoPi * (30 * x + 8 * y) / size)
                                                 + std::cos(TwoPi * (30 * y - 8 * x) / size));
    return image;
}

/// What a camera sees of it when it has moved.
TImage Seen(const TImage &specimen, const DPoint &shift, int size)
{
    TImage moved(specimen);
    MoveImage(moved, -1 * shift);
    // From 512 to 256 pixels a margin of 128 is left on each side. The view stays in the middle
    // while the specimen moves beneath it, so what enters at an edge is new and not what has left
    // at the other.
    const int from = (specimen.width - size) / 2;
    return TImage(moved, IRect(from, from, from + size, from + size));
}

} // namespace

void TShiftsTest::drift_data()
{
    lists_data();
}

/// Errors of the single steps don't add up, though the edges of the images stand still.
void TShiftsTest::drift()
{
    QFETCH(int, method);
    const TImage specimen = Crystal(512);
    std::vector<TRef<TImage>> images;
    std::vector<DPoint> expected;
    for (int i = 0; i < 20; ++i) {
        // The positions are counted from the first image. The vertical steps shrink from 2.65 to
        // 0.85 pixels, so the drift is neither even nor straight.
        expected.emplace_back(1.4 * i, 2.7 * i - 0.05 * i * i);
        images.push_back(TRef<TImage>::Adopt(new TImage(Seen(specimen, expected.back(), 256))));
    }
    // Position 19 is the sum of 19 steps, yet it may be wrong by no more than 0.1 pixels, like the
    // others.
    const std::vector<DPoint> shifts = AlignImageList(images, {method, 0.67f});
    for (size_t i = 0; i < images.size(); ++i)
        QVERIFY2(IsNear(shifts[i], expected[i], 0.1),
                 qPrintable(QString("%1: %2, %3").arg(i).arg(shifts[i].x - expected[i].x).arg(shifts[i].y - expected[i].y)));
}

/// A crystal looks the same one period further. It has moved as little as can be, unless a film
/// on it tells more.
void TShiftsTest::periods()
{
    // With a period of 16.5 pixels, (5.5, -4) is shorter than any equivalent shift. But (10, -6)
    // is 11.7 pixels long and looks the same to the crystal as (5.75, 9.9) with 11.5, so there the
    // film has to decide.
    const struct {
        float film;
        DPoint shift;
    } cases[] = {{0, {1.4, 2.7}}, {0, {5.5, -4}}, {0.2f, {5.5, -4}}, {0.2f, {10, -6}}};
    for (const auto &[film, shift] : cases) {
        const TImage specimen = Crystal(512, film);
        TImage images[] = {Seen(specimen, {}, 256), Seen(specimen, shift, 256)};
        for (unsigned i = 0; i < 2; ++i) {
            // The seeds differ, so that the images have different noise. The same grain in both
            // would stand still and draw the result towards zero.
            TImage noise = Noise(256, 256, i + 1);
            noise *= 0.3f;
            images[i] += noise;
        }
        for (const int method : {kCrossCorrelation, kPhaseCorrelation}) {
            const DPoint found = MeasureShift(images[0], images[1], {method, 0.67f});
            QVERIFY2(IsNear(found, shift, 0.15), qPrintable(QString("%1, %2").arg(found.x).arg(found.y)));
        }
    }
}

/// Few strong waves tell parts of a pixel better than the phases of all, which are noise.
void TShiftsTest::noisyCrystals()
{
    const TImage interface = Filled(512, 512, [](int x, int y) {
        // The diagonal parts two crystals that are turned and spaced differently, with periods of
        // 15 and 11 pixels. A shift by a period of one doesn't fit the other.
        const double turn = x + y < 512 ? 0.3 : 0.9, period = x + y < 512 ? 15 : 11;
        const double along = TwoPi * (x * std::cos(turn) + y * std::sin(turn)) / period;
        const double across = TwoPi * (y * std::cos(turn) - x * std::sin(turn)) / period;
        return std::cos(along) + std::cos(across);
    });
    for (unsigned i = 1; i <= 6; ++i) {
        const DPoint shift(0.3 * i, -0.7);
        TImage images[] = {Seen(interface, {}, 256), Seen(interface, shift, 256)};
        for (unsigned k = 0; k < 2; ++k) {
            // The seeds run from 2 to 13 without a repetition, so no two images share their noise.
            TImage noise = Noise(256, 256, 2 * i + k);
            noise *= 5.f;
            images[k] += noise;
        }
        for (const int method : {kCrossCorrelation, kPhaseCorrelation}) {
            const DPoint found = MeasureShift(images[0], images[1], {method, 0.67f});
            QVERIFY2(IsNear(found, shift, 0.15), qPrintable(QString("%1, %2").arg(found.x).arg(found.y)));
        }
    }
}

namespace {

// The image is taken by value, so that of the caller stays as it was.
TImage Smoothed(TImage image, int times)
{
    while (times-- > 0)
        image.Smooth();
    return image;
}

TImage RoundParticles(const std::vector<DPoint> &places, double radius)
{
    return Filled(512, 512, [&](int x, int y) {
        // Each particle is a Gaussian of height 1 that has fallen to 0.61 at the given radius.
        // Where particles overlap they add up.
        double value = 0;
        for (const DPoint &place : places)
            value += std::exp(-std::pow(Length(DPoint(x, y) - place) / radius, 2) / 2);
        return value;
    });
}

/// So many, spread over the field.
TImage RoundParticles(int count, double radius)
{
    std::vector<DPoint> places;
    // Both factors are odd and so have no divisor in common with 512. Places would repeat after
    // 512 particles; for i = 3 the place is (79, 481).
    for (int i = 0; i < count; ++i)
        places.emplace_back(197 * i % 512, 331 * i % 512);
    return RoundParticles(places, radius);
}

TImage Wire(const TImage &film)
{
    return Filled(512, 512, [&](int x, int y) {
        // The band runs through the middle, where 256 + 2 * 256 = 768. The fourth power gives it a
        // flat top and steep sides, about 14 pixels from its axis. Along it the shift shows in the
        // weak film alone.
        return std::exp(-std::pow((x + 2 * y - 768) / 32., 4)) + 0.1 * double(film.array.ValueAt(x, y));
    });
}

/// A crystal that becomes thicker from its edge on.
TImage Wedge()
{
    return Filled(512, 512, [](int x, int y) {
        const double edge = 250 + 20 * std::sin(y / 30.) + 8 * std::sin(y / 11.);
        // Thickness grows from 0 at the edge to 1 over 80 pixels to the left: with the edge at
        // 250, column 210 has 0.5. It multiplies the lattice too, so there are no waves outside
        // the specimen.
        return std::clamp((edge - x) / 80, 0., 1.)
               * (1 + 0.3 * std::cos(x * TwoPi / 14) + 0.3 * std::cos((y + 0.2 * x) * TwoPi / 14));
    });
}

// What belongs to the camera and the beam, and not to the specimen.

void AddNothing(TImage &, int) {}

void AddDeadPixels(TImage &image, int)
{
    for (int y = 0; y < image.height; ++y)
        for (int x = 0; x < image.width; ++x)
            image.SetPixel(x, y, y == 100 ? 0 : image.PixelValue(x, y) + 10 + 0.02f * float(x));
    image.SetPixel(50, 60, std::numeric_limits<float>::quiet_NaN());
}

// The brightness falls off around (140, 120) in both images, to 0.61 at a distance of 128 pixels.
// The 10 gives the beam something to act on where the film is near zero.
void AddBeam(TImage &image, int)
{
    for (int y = 0; y < image.height; ++y)
        for (int x = 0; x < image.width; ++x)
            image.SetPixel(x, y, (image.PixelValue(x, y) + 10)
                                     * float(std::exp(-(std::pow(x - 140, 2) + std::pow(y - 120, 2)) / 32768)));
}

// The lower half of the second image alone is set to 0. As the rest is raised by 10, this leaves a
// strong edge that has no counterpart in the first image.
void ReadHalf(TImage &image, int index)
{
    image += 10;
    for (int y = 128; y < image.height && index == 1; ++y)
        std::fill_n(image.array.PixelPtr(0, y), image.width, 0.f);
}

void ReadHalfOfBoth(TImage &image, int)
{
    // The fixed 1 makes both images lose their lower half, so now the edge is in both and stands
    // still.
    ReadHalf(image, 1);
}

/// Strong, and they move elsewhere.
void AddBendContours(TImage &image, int index)
{
    // From index 0 to 1 this pattern goes by (-25, 30) pixels, while the film goes by (9, -14).
    // Following the strongest coarse contrast would give the wrong one.
    for (int y = 0; y < image.height; ++y)
        for (int x = 0; x < image.width; ++x)
            image.SetPixel(x, y, image.PixelValue(x, y) + float(std::sin(x / 25. + index) * std::cos(y / 30. - index)));
}

} // namespace

void TShiftsTest::farShifts_data()
{
    QTest::addColumn<TImage>("specimen");
    QTest::addColumn<DPoint>("shift");
    QTest::addColumn<float>("noise");
    QTest::addColumn<TDisturbance>("disturb");
    const TImage film = Smoothed(SmoothNoise(512, 512), 1);
    // Of coarse pictures phases tell little but at their edges.
    QTest::newRow("coarse") << Smoothed(SmoothNoise(512, 512), 15) << DPoint(20, 40) << 0.f << &AddNothing;
    QTest::newRow("particles in noise") << RoundParticles(40, 10) << DPoint(-24, -14) << 3.f << &AddNothing;
    QTest::newRow("dead pixels and gradient") << film << DPoint(7.5, -3) << 0.f << &AddDeadPixels;
    QTest::newRow("uneven beam") << film << DPoint(12, -31) << 0.f << &AddBeam;
    QTest::newRow("read in part") << film << DPoint(15, 20) << 0.f << &ReadHalf;
    QTest::newRow("both read in part") << film << DPoint(15, 20) << 0.f << &ReadHalfOfBoth;
    // Noise makes other peaks on a ridge.
    QTest::newRow("wire") << Wire(film) << DPoint(-12, 15) << 0.3f << &AddNothing;
    // Its slope outweighs what tells one period from the next.
    QTest::newRow("wedge") << Wedge() << DPoint(-32, 25) << 0.3f << &AddNothing;
    // Far away, one lies where the other was.
    QTest::newRow("two particles") << RoundParticles({{188, 188}, {324, 324}}, 14) << DPoint(12, -7) << 1.f
                                   << &AddNothing;
    // Those that come in and go out of sight draw the first look aside.
    QTest::newRow("large particles") << RoundParticles(30, 35) << DPoint(60, 50) << 1.f << &AddNothing;
    QTest::newRow("bend contours") << film << DPoint(9, -14) << 0.f << &AddBendContours;
}

void TShiftsTest::farShifts()
{
    QFETCH(TImage, specimen);
    QFETCH(DPoint, shift);
    QFETCH(float, noise);
    QFETCH(TDisturbance, disturb);
    // A tolerance of half a pixel is enough here: the question is whether the right peak is found,
    // not how finely.
    TImage images[] = {Seen(specimen, {}, 256), Seen(specimen, shift, 256)};
    for (unsigned i = 0; i < 2; ++i) {
        TImage grain = Noise(256, 256, i + 1);
        grain *= noise;
        images[i] += grain;
        disturb(images[i], int(i));
    }
    for (const int method : {kCrossCorrelation, kPhaseCorrelation}) {
        const DPoint found = MeasureShift(images[0], images[1], {method, 0.67f});
        QVERIFY2(IsNear(found, shift, 0.5), qPrintable(QString("%1, %2").arg(found.x).arg(found.y)));
    }
}

void TShiftsTest::fields_data()
{
    QTest::addColumn<DPoint>("shift");
    QTest::addColumn<float>("text"); // is so bright
    QTest::newRow("beside each other") << DPoint(128, -9) << 0.f;
    QTest::newRow("above text") << DPoint(9, -14) << 3.f;
    QTest::newRow("above bright text") << DPoint(9, -14) << 3000.f;
}

/// What microscopes print below an image stands still. Fields that lie side by side share no middle, and
/// particles there are alike by chance.
void TShiftsTest::fields()
{
    QFETCH(DPoint, shift);
    QFETCH(float, text);
    TImage film = Smoothed(SmoothNoise(512, 512), 3);
    const float particle = 8 * float(film.array.Sigma());
    // The first view has one particle at (160, 110). Moved by (128, -9) it is out of sight, and
    // the other one is at (108, 141). Taking them for the same would give (-52, 31).
    film.array += Filled(512, 512, [particle](int x, int y) {
                      return particle * (std::hypot(x - 288, y - 238) < 25 || std::hypot(x - 108, y - 278) < 25);
                  }).array;
    std::vector<TRef<TImage>> images;
    for (const DPoint &place : {DPoint(), shift}) {
        images.push_back(TRef<TImage>::Adopt(new TImage(Seen(film, place, 256))));
        // The strip and its letters depend on the place in the image and not on the shift, so they
        // are the same in both images and speak for no shift at all.
        for (int y = 236; y < 256 && text > 0; ++y)
            for (int x = 0; x < 256; ++x)
                images.back()->SetPixel(x, y, y > 240 && y < 252 && x * x / 50 % 3 == 0 ? text : 0);
    }
    for (const int method : {kCrossCorrelation, kPhaseCorrelation}) {
        const DPoint found = MeasureShift(*images[0], *images[1], {method, 0.67f});
        QVERIFY2(IsNear(found, shift, 0.3), qPrintable(QString("%1, %2").arg(found.x).arg(found.y)));
        // AlignImageList() moves the images that it gets. Copies keep the originals fit for the
        // second method.
        const std::vector<TRef<TImage>> copies = {TRef<TImage>::Adopt(new TImage(*images[0])),
                                                  TRef<TImage>::Adopt(new TImage(*images[1]))};
        QCOMPARE(AlignImageList(copies, {method, 0.67f})[1], found);
    }
}

/// Few waves tell where a crystal is, and text that stands still has many.
void TShiftsTest::crystalAboveText()
{
    // Both images draw from this one generator, so the second gets other noise than the first,
    // while a run of the test gives the same as the one before.
    std::mt19937 random(1);
    const auto seenAt = [&](const DPoint &shift) {
        return Filled(512, 512, [&](int column, int row) {
            // Half of the crystal's contrast is reached at x = 216, and the edge is a few pixels
            // wide. Further left the waves fade out.
            const double x = column - shift.x, y = row - shift.y, edge = 1 + std::exp((216 - x) / 4);
            const double crystal = (std::cos(x * TwoPi / 10.1) + std::cos(y * TwoPi / 11.7)) / edge;
            // Counts spread around 60 with a standard deviation of nearly 8. The two waves change
            // the mean by up to 18 together.
            const int counted = std::poisson_distribution<int>(60 + 9 * crystal)(random);
            // The letters use column and row, not x and y, so they don't move with the crystal. At
            // 240 they are four times as bright as its mean.
            const bool isText = row > 475 && row < 500 && column < 330 && (column / 5 * 7 + row / 6 * 5) % 17 < 6;
            return row < 470 ? counted : 240 * isText;
        });
    };
    const DPoint shift(4.5, -2.7);
    const TImage first = seenAt({}), second = seenAt(shift);
    for (const int method : {kCrossCorrelation, kPhaseCorrelation}) {
        const DPoint found = MeasureShift(first, second, {method, 0.67f});
        QVERIFY2(IsNear(found, shift, 0.3), qPrintable(QString("%1, %2").arg(found.x).arg(found.y)));
    }
}

void TShiftsTest::layers_data()
{
    QTest::addColumn<bool>("areSmooth");
    QTest::addColumn<bool>("areRows");
    QTest::addColumn<float>("pixel"); // that is damaged
    QTest::newRow("slow waves") << true << true << 0.f;
    QTest::newRow("slow waves across") << true << false << 0.f;
    QTest::newRow("slow waves, damaged") << true << true << 9.f;
    QTest::newRow("one layer") << false << true << 0.f;
    QTest::newRow("one layer, damaged") << false << true << 9.f;
}

/// Simulated without noise, each row holds one value, but was read all the same. Nothing tells of a
/// shift along them.
void TShiftsTest::layers()
{
    QFETCH(bool, areSmooth);
    QFETCH(bool, areRows);
    QFETCH(float, pixel);
    // The damaged pixel is put at (50, 70) whatever the shift, so it speaks for no movement. It is
    // also the one thing that varies along a layer.
    const auto image = [&](int shift) {
        TImage layers = Filled(256, 256, [&](int x, int y) {
            const double place = (areRows ? y : x) - shift;
            // Neither 90 nor 37 divides 256, so the waves don't join at opposite edges. The single
            // layer covers the 79 rows or columns around 120.
            return areSmooth ? std::sin(TwoPi * place / 90) + 0.7 * std::sin(TwoPi * place / 37 + 1)
                             : double(std::abs(place - 120) < 40);
        });
        *layers.array.PixelPtr(50, 70) += pixel;
        return layers;
    };
    for (const int method : {kCrossCorrelation, kPhaseCorrelation}) {
        const DPoint found = MeasureShift(image(0), image(7), {method, 0.67f});
        // Along the layers any shift fits equally well, and 0 is what has to be reported there.
        QVERIFY2(IsNear(found, areRows ? DPoint(0, 7) : DPoint(7, 0), 0.3),
                 qPrintable(QString("%1, %2").arg(found.x).arg(found.y)));
    }
}

/// No shift at all is better than a wrong one.
void TShiftsTest::outOfSight()
{
    const TImage film = Smoothed(SmoothNoise(512, 512), 6);
    // With (30, 256) the views have nothing in common, and with (200, 200) just 56 x 56 pixels,
    // about 5 percent. Whatever peak appears then is chance.
    for (const DPoint &shift : {DPoint(30, 256), DPoint(-140, 220), DPoint(200, 200), DPoint(-180, 190), DPoint(250, 10),
                                DPoint(-256, -60), DPoint(170, -230)}) {
        const std::vector<TRef<TImage>> images = {TRef<TImage>::Adopt(new TImage(Seen(film, {}, 256))),
                                                  TRef<TImage>::Adopt(new TImage(Seen(film, shift, 256)))};
        for (const int method : {kCrossCorrelation, kPhaseCorrelation}) {
            Recorded().Clear();
            // A shift of zero leaves the images in place, so the same ones can serve the second
            // call and the other method.
            const DPoint found = AlignImageList(images, {method, 0.67f})[1];
            QVERIFY2(found == DPoint(), qPrintable(QString("%1, %2").arg(found.x).arg(found.y)));
            QVERIFY(Recorded().log.contains("Nothing tells how far image # 2 has moved"));
            MeasureShift(*images[0], *images[1], {method, 0.67f});
            QVERIFY(Recorded().log.endsWith("Nothing tells how far the second image has moved\n"));
        }
    }
}

/// In noise, little else tells the shift.
void TShiftsTest::brightSpot()
{
    // The noise is twice as high as an image: the first view takes rows 0 to 255 and the second
    // the rest, so the two have no grain in common.
    const TImage noise = Noise(256, 512);
    const auto seen = [&noise](const DPoint &place, int row) {
        return Filled(256, 256, [&](int x, int y) {
            return double(noise.array.ValueAt(x, row + y))
                   + 10 * std::exp(-std::pow(Length(DPoint(x, y) - place), 2) / 18);
        });
    };
    for (const int method : {kCrossCorrelation, kPhaseCorrelation}) {
        // The spot goes from (120, 140) to (104, 130), which is (-16, -10).
        const DPoint found = MeasureShift(seen({120, 140}, 0), seen({104, 130}, 256), {method, 0.67f});
        QVERIFY2(IsNear(found, {-16, -10}, 0.5), qPrintable(QString("%1, %2").arg(found.x).arg(found.y)));
    }
}

/// Waves of one length all change their sign at one difference.
void TShiftsTest::focusDifference()
{
    constexpr float kWavelength = 0.02f;
    constexpr double kFrequency = 25 / (128 * 0.5);
    // Each pair has the length 25, as in 15, 20, 25 or 7, 24, 25. All waves thus have one
    // frequency and one focus difference suits them together.
    constexpr int kDirections[][2] = {{25, 0}, {0, 25}, {15, 20}, {20, -15}, {7, 24}, {-24, 7}};
    TImage first(128, 128);
    for (const auto &[u, v] : kDirections)
        for (int y = 0; y < 128; ++y)
            for (int x = 0; x < 128; ++x)
                *first.array.PixelPtr(x, y) += float(std::cos(TwoPi * (u * x + v * y) / 128));
    first.SetCalibration(0.5, 0.5, kAngstrom);
    TImage second(first);
    second.array *= -1.f;
    // The phase by which focus turns a wave is pi * wavelength * difference * frequency squared.
    // Here it becomes just pi, at about 328 Angstrom, which reverses the sign as the -1 above
    // does.
    const float difference = float(1 / (kWavelength * kFrequency * kFrequency));
    const auto isInTheMiddle = [](TImage &correlation) {
        int x = 0, y = 0;
        correlation.array.MaxWithPosition(x, y);
        // No shift belongs to the middle of the correlation, which is (64, 64) for 128 pixels.
        return x == 64 && y == 64;
    };
    QVERIFY(isInTheMiddle(*PhaseCorrelation(first, second, 1, difference, kWavelength)));
    // Without the focus difference the middle holds the deepest minimum, so the maximum must lie
    // elsewhere.
    QVERIFY(!isInTheMiddle(*PhaseCorrelation(first, second, 1)));
}

void TShiftsTest::cutoffs_data()
{
    QTest::addColumn<int>("unit");
    QTest::addColumn<double>("sampling");
    QTest::addColumn<float>("cutoff"); // half the highest frequency
    // Without calibration the limit is a fraction of the highest frequency, so it is 0.5.
    // Otherwise it is per Angstrom: 0.25 / 0.2 = 1.25, and 0.02 nm is the same 0.2 Angstrom.
    QTest::newRow("pixels") << int(kPixels) << 1.0 << 0.5f;
    QTest::newRow("Angstrom") << int(kAngstrom) << 0.2 << 1.25f;
    QTest::newRow("nm") << int(kNanometre) << 0.02 << 1.25f;
}

/// Waves of a quarter of the sampling frequency lie just at the limit.
void TShiftsTest::cutoffs()
{
    QFETCH(int, unit);
    QFETCH(double, sampling);
    QFETCH(float, cutoff);
    TImage wave(64, 64);
    // Sixteen waves in 64 pixels make a period of 4 pixels. No other frequency is present, so the
    // correlation is empty as soon as this one is cut off.
    for (int i = 0; i < wave.array.count; ++i)
        wave.array.Write()[i] = float(std::cos(TwoPi * (i % 64) * 16 / 64));
    wave.SetCalibration(sampling, sampling, unit);
    const auto highest = [&](float limit) {
        return PhaseCorrelation(wave, wave, limit)->array.Max();
    };
    QVERIFY(highest(cutoff * 1.01f) > 1e-4f);
    QVERIFY(highest(cutoff * 0.99f) < 1e-6f);
    // The opposite way: from a fraction of the highest frequency to the limit in units of the
    // images.
    QVERIFY(std::abs(CutoffOfFraction(0.5f, wave, wave) - cutoff) < 1e-6f);
}

// Images without contrast leave nothing to divide by and must give zero, not a value that is no
// number. They are proper input and bring no message, unlike a transform or an image of another
// size.
void TShiftsTest::nothingToMeasure()
{
    TImage flat(32, 32), empty(32, 32), transform(32, 32);
    flat += 1000.f;
    QCOMPARE(Measured(flat, flat), DPoint());
    QCOMPARE(Measured(empty, flat), DPoint());
    empty.SetPixel(3, 3, std::numeric_limits<float>::quiet_NaN());
    QCOMPARE(Measured(empty, flat), DPoint());
    QCOMPARE(MeasureShift(flat, flat, {kCrossCorrelation}), DPoint());
    QCOMPARE(MeasureShift(empty, flat, {kCrossCorrelation}), DPoint());
    QVERIFY(Recorded().messages.isEmpty());
    transform.FFT();
    QCOMPARE(Measured(flat, transform), DPoint());
    QCOMPARE(Measured(flat, TImage(16, 16)), DPoint());
    QCOMPARE(Recorded().messages, (QStringList{"Images need to be real", "Images need to have the same dimensions"}));
}

/// Each image against the one before, into the frame of the first.
void TShiftsTest::lists_data()
{
    QTest::addColumn<int>("method");
    QTest::newRow("cross correlation") << int(kCrossCorrelation);
    QTest::newRow("phase correlation") << int(kPhaseCorrelation);
}

void TShiftsTest::lists()
{
    QFETCH(int, method);
    const TImage first = SmoothNoise(128, 96);
    std::vector<TRef<TImage>> images;
    for (int i = 0; i < 4; ++i) {
        images.push_back(TRef<TImage>::Adopt(new TImage(first)));
        // Each image is a step of (-2, 1) from the one before. The steps found add up, so for the
        // last one (6, -3) is expected.
        images.back()->Shift(float(-2 * i), float(i));
    }
    const std::vector<DPoint> shifts = AlignImageList(images, {method, 0.5f});
    for (int i = 0; i < 4; ++i) {
        QVERIFY(IsNear(shifts[size_t(i)], DPoint(2 * i, -i), 0.05));
        // The images themselves have been moved back, so a pixel has the value of the first image
        // again.
        QVERIFY(std::abs(images[size_t(i)]->PixelValue(20, 30) - first.PixelValue(20, 30)) < 0.01f);
    }
    QVERIFY(Recorded().log.endsWith(QString::asprintf("Correlation: Shift of image # 4 is (%.3f , %.3f) pixels\n",
                                                      shifts[3].x, shifts[3].y)));

    // A stop that was asked for before the start leaves the shifts at zero and the images alone,
    // and the flag stays set for the caller.
    StopFlag = true;
    images[1]->Shift(5, 0);
    QCOMPARE(AlignImageList(images, {method, 0.5f})[1], DPoint());
    QVERIFY(StopFlag);
    // The flag is global and would also stop the alignments that follow.
    StopFlag = false;
    // The image is still displaced by 5, which shows that the stopped run didn't move it.
    QVERIFY(IsNear(AlignTwoImages(first, *images[1], {method, 0.5f}), DPoint(-5, 0), 0.05));
}

/// Those after it find their place all the same.
void TShiftsTest::blankImage_data()
{
    QTest::addColumn<int>("blank");
    QTest::newRow("first") << 0;
    QTest::newRow("amid the others") << 2;
}

void TShiftsTest::blankImage()
{
    QFETCH(int, blank);
    const TImage first = SmoothNoise(128, 96);
    std::vector<TRef<TImage>> images;
    for (int i = 0; i < 5; ++i) {
        // A blank image takes its place in the list like the others. The one after it can't be
        // measured against it, so an earlier image has to serve.
        images.push_back(TRef<TImage>::Adopt(new TImage(i == blank ? TImage(128, 96) : first)));
        images.back()->Shift(float(-2 * i), float(i));
    }
    const std::vector<DPoint> shifts = AlignImageList(images, {kPhaseCorrelation, 0.5f});
    const int from = blank == 0 ? 1 : 0; // the first one that shows something stays
    // Shifts count from the first image with contrast. If image 0 is blank, image 4 is three steps
    // away and has (6, -3).
    for (int i = from; i < 5; ++i)
        QVERIFY(i == blank || IsNear(shifts[size_t(i)], DPoint(2 * (i - from), from - i), 0.05));
}

TAVRO_TEST(TShiftsTest)
#include "shiftstest.moc"

#include <random>
