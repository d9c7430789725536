/*
 * Checks the filters in Fourier space and those on pixels by what they leave of images with known
 * content. Most tests build a cosine with a whole number of periods, which occupies a single pair
 * of elements in the transform, filter it and measure that pair again with Amplitude(). The noise
 * filters are compared with a plain calculation of the median per ring, and the others with values
 * worked out by hand. Senseless parameters must leave the image alone and put one message into the
 * shared recorder.
 */
#include "processing/filters.h"

#include "core/numbers.h"
#include "documents/image.h"
#include "support/recordinghost.h"
#include "support/test.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <vector>

namespace {

// value is called once per pixel, row by row. Callers with a running state, such as the noise
// generator in noiseOfRings(), depend on that order.
template<typename TValue>
TImage Image(int width, int height, TValue value)
{
    TImage image(width, height);
    // The pointer just moves on by one float per pixel, which fits because the new image is real.
    float *pixel = image.array.Write();
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            *pixel++ = float(value(x, y));
    return image;
}

/// Of amplitude 1, with so many periods along x and y, around a mean of 10.
TImage Wave(int width, int height, int u, int v)
{
    return Image(width, height, [=](int x, int y) {
        return 10 + std::cos(TwoPi * (double(u) * x / width + double(v) * y / height));
    });
}

/// How much of such a wave an image holds.
double Amplitude(const TImage &image, int u, int v)
{
    // The transform happens in place, so the image to be measured is copied first.
    TImage transform(image);
    transform.FFT();
    // Wrapping allows negative indices, as skewedAxes() uses for v.
    const float *const element = std::as_const(transform.array).ElementPtrWrapped(u, v);
    // A real wave splits into two elements of half its amplitude each, the mean has only one. On
    // 200 × 50 pixels a wave of amplitude 1 gives an element of 5000, and 5000 · 2 / 10000 = 1; a
    // mean of 10 gives 100000 / 10000 = 10.
    return std::hypot(element[0], element[1]) * (u || v ? 2 : 1) / transform.array.count;
}

} // namespace

class TFiltersTest : public QObject {
    Q_OBJECT
private slots:
    void cleanup() { Recorded().Clear(); }
    // Qt Test fills the table with the function ending in _data and then runs the test of the same
    // name once for each row.
    void weights_data();
    void weights();
    void skewedAxes();
    void oddSizes();
    void kindsAndSpaces();
    void noiseOfRings();
    void noise_data();
    void noise();
    void senselessValues();
    void butterworthImage();
    void rings();
    void defects();
    void pixelValues();
};

using TFilter = std::function<void(TImage &)>;
// Lets Qt Test keep a filter in a column of its table and hand it back through QFETCH.
Q_DECLARE_METATYPE(TFilter)

/// What each filter leaves of a wave with so many periods along x or y. The pixels are
/// 0.1 × 0.2 nm, on 200 × 50 of them a period is 0.05 1/nm along x and 0.1 along y.
void TFiltersTest::weights_data()
{
    QTest::addColumn<TFilter>("filter");
    QTest::addColumn<int>("u");
    QTest::addColumn<int>("v");
    QTest::addColumn<double>("weight");
    QTest::addColumn<double>("mean");
    const auto row = [](const char *name, int u, int v, double weight, double mean, const TFilter &filter) {
        // The values have to follow in the order in which the columns were added, and with exactly
        // their types.
        QTest::newRow(name) << filter << u << v << weight << mean;
    };
    // A cut-off of 1 1/nm lies at 20 periods along x and at 10 along y. The last argument keeps
    // the mean, which a high pass would otherwise remove.
    const TFilter high = [](TImage &image) { AnnularHighPassFilter(image, 1, 0, true); };
    row("above the cut-off", 21, 0, 1, 10, high);
    row("at the cut-off", 20, 0, 1, 10, high);
    row("below the cut-off", 19, 0, 0, 10, high);
    row("along y", 0, 9, 0, 10, high);
    // Two pixels of the transform make an edge of 8, from 20 down to 12.
    const TFilter soft = [](TImage &image) { AnnularHighPassFilter(image, 1, 2, false); };
    // The edge follows a squared cosine: 18 is 2 of 8 elements down from 20, so the weight is
    // cos²(π/2 · 2/8) = 0.85.
    row("on the edge of a high pass", 18, 0, std::pow(std::cos(Pi / 8), 2), 0, soft);
    row("in its middle", 16, 0, 0.5, 0, soft);
    row("at its end", 12, 0, 0, 0, soft);
    row("behind it", 11, 0, 0, 0, soft);
    // The cut-off lies at 2 periods and the edge would be 36 wide. It is shortened to end at 0, so
    // one period is in its middle.
    row("edge wider than the cut-off", 1, 0, 0.5, 0, [](TImage &image) { AnnularHighPassFilter(image, 0.1f, 9, false); });
    const TFilter low = [](TImage &image) { AnnularLowPassFilter(image, 1, 2); };
    row("below the cut-off of a low pass", 0, 10, 1, 10, low);
    // The edge of a low pass goes outwards, from 20 to 28, so that the cut-off itself still passes
    // whole.
    row("in the middle of its edge", 24, 0, 0.5, 10, low);
    row("behind its edge", 29, 0, 0, 10, low);
    // The band reaches from 0.5 to 1 1/nm, which is 10 to 20 periods along x and 5 to 10 along y.
    // Both limits belong to it or lie next to the tested values.
    const TFilter band = [](TImage &image) { AnnularLowHighPassFilter(image, 0.5f, 1, false); };
    row("below a band", 9, 0, 0, 0, band);
    row("in a band", 0, 5, 1, 0, band);
    row("above a band", 21, 0, 0, 0, band);
    // The wave has 1 1/nm and the filter a width of 2, so the weight is exp(−(1/2)²) = exp(−0.25).
    row("Gaussian low pass", 20, 0, std::exp(-0.25), 10, [](TImage &image) { GaussianLowPassFilter(image, 2); });
    row("Gaussian high pass", 0, 10, 1 - std::exp(-0.25), 10, [](TImage &image) { GaussianHighPassFilter(image, 2, true); });
    // The cut-off of 0.1 1/Å equals 1 1/nm, the frequency of the wave. There a Butterworth filter
    // has the gain 1/√2 whatever its order.
    row("Butterworth, in 1/A", 0, 10, 1 / std::sqrt(2), 10, [](TImage &image) { ApplyButterworthFilter(image, 0.1f, 6); });
    row("the same of a transform, which is in 1/nm", 0, 10, 1 / std::sqrt(2), 10, [](TImage &image) {
        image.FFT();
        ApplyButterworthFilter(image, 0.1f, 6);
        image.IFFT(false);
    });
}

void TFiltersTest::weights()
{
    QFETCH(TFilter, filter);
    QFETCH(int, u);
    QFETCH(int, v);
    QFETCH(double, weight);
    QFETCH(double, mean);
    TImage image = Wave(200, 50, u, v);
    image.SetCalibration(0.1, 0.2, kNanometre);
    filter(image);
    // A single weight isn't enough: the mean, the unit and the sampling below show that the rest
    // of the image came back unharmed.
    QVERIFY(std::abs(Amplitude(image, u, v) - weight) < 1e-5);
    QVERIFY(std::abs(Amplitude(image, 0, 0) - mean) < 1e-5);
    QCOMPARE(image.unitX, QString("nm"));
    QCOMPARE(image.samplingY, 0.2f);
}

/// A wave passes as its frequency in the specimen tells: g with g·a = u/width and g·b = v/height.
void TFiltersTest::skewedAxes()
{
    constexpr int kWidth = 60, kHeight = 48;
    for (const float degrees : {120.f, 75.f}) {
        for (const auto &[u, v] : {std::pair(10, 4), std::pair(10, -4), std::pair(30, 7), std::pair(5, 24)}) {
            // For 120° and the wave (10, 4), x is 10 / 6 = 1.67 and y is (0.42 + 0.83) / 0.87 =
            // 1.44, so g is 2.2 1/nm. On square axes it would be 1.72.
            const double cosine = std::cos(degrees / DegreesPerRadian), sine = std::sin(degrees / DegreesPerRadian);
            // Structured bindings can't be captured by name in C++17, hence the copies in the
            // capture list here and below. The parameter u hides the outer one on purpose, to ask
            // for −u as well.
            const auto frequencyOf = [&, v = v](int u) {
                const double x = u / (kWidth * 0.1), y = (v / (kHeight * 0.2) - x * cosine) / sine;
                return std::hypot(x, y);
            };
            // Half of an even size stands for both directions.
            const bool isHighest = 2 * u == kWidth || 2 * v == kHeight;
            // At half the size, u and −u share one element. The lower of the two frequencies
            // decides whether it passes.
            const double g = isHighest ? std::min(frequencyOf(u), frequencyOf(-u)) : frequencyOf(u);
            const auto left = [&, u = u, v = v](bool ofTransform, const TFilter &filter) {
                TImage image = Wave(kWidth, kHeight, u, v);
                image.SetCalibration(0.1, 0.2, kNanometre);
                image.axisAngle = degrees;
                // Dividing by the amplitude before the filter leaves the weight alone.
                const double before = Amplitude(image, u, v);
                if (ofTransform)
                    image.FFT();
                filter(image);
                if (ofTransform)
                    image.IFFT(false);
                return Amplitude(image, u, v) / before;
            };
            // Filtering the image and filtering its transform must come to the same.
            for (const bool ofTransform : {false, true}) {
                // Hard cut-offs one percent below and above g enclose the frequency that the
                // filter really uses. The Gaussian of width g then has to leave exp(−1) of the
                // wave.
                QVERIFY(left(ofTransform, [=](TImage &image) { AnnularLowPassFilter(image, float(0.99 * g), 0); })
                        < 1e-5);
                QVERIFY(left(ofTransform, [=](TImage &image) { AnnularLowPassFilter(image, float(1.01 * g), 0); })
                        > 0.9999);
                const double rest = left(ofTransform, [=](TImage &image) { GaussianLowPassFilter(image, float(g)); });
                QVERIFY(std::abs(rest - std::exp(-1)) < 1e-4);
            }
        }
    }
}

/// The highest frequency has a negative partner, which goes with it.
void TFiltersTest::oddSizes()
{
    const auto slow = [](int x, int) { return std::cos(TwoPi * 5 * x / 255); };
    TImage image = Image(255, 255, [&](int x, int y) {
        // 127 is the highest frequency of 255 pixels, with −127 right beside it in the next
        // element. If just one of the pair were removed, half of the wave would remain.
        return std::cos(TwoPi * 127 * x / 255) + std::cos(TwoPi * 127 * y / 255) + slow(x, y);
    });
    // With pixels of size 1 the cut-off lies at 25.5 periods, so only the slow wave may pass.
    AnnularLowPassFilter(image, 0.1f, 0);
    for (int x = 0; x < 255; ++x)
        QVERIFY(std::abs(image.PixelValue(x, 9) - slow(x, 9)) < 1e-5);
}

/// A complex image stays complex, a transform stays one.
void TFiltersTest::kindsAndSpaces()
{
    const TImage wave = Wave(64, 64, 4, 0);
    for (const TFilter &filter : {TFilter([](TImage &image) { GaussianLowPassFilter(image, 0.1f); }),
                                  TFilter([](TImage &image) { SubtractBackground(image, 1); }),
                                  TFilter([](TImage &image) { WienerFilter(image, 1); })}) {
        TImage filtered(wave);
        filter(filtered);
        QVERIFY(!filtered.isComplex && filtered.InRealSpace());

        // The real part is empty and the wave is in the imaginary part, which has to come out just
        // as the real image does.
        TImage complex(TImage(64, 64), wave);
        filter(complex);
        QVERIFY(complex.isComplex && complex.InRealSpace());
        QVERIFY(std::abs(complex.ImagAt(5, 6) - filtered.PixelValue(5, 6)) < 1e-4);

        TImage transform(wave);
        transform.FFT();
        filter(transform);
        QVERIFY(!transform.InRealSpace() && transform.unitCode == kPerPixel);
        // Going back to real space makes the three ways comparable: the filter must act alike on
        // an image, a part of a wave and a transform.
        transform.IFFT(false);
        QVERIFY(std::abs(transform.PixelValue(5, 6) - filtered.PixelValue(5, 6)) < 1e-4);
    }
}

/// The median amplitude of a ring is its noise.
void TFiltersTest::noiseOfRings()
{
    constexpr int kSize = 63, kRings = kSize / 2;
    quint32 state = 1;
    // The unsigned state wraps around at 32 bits, which is well defined. Dropping 8 bits leaves
    // 24, which a float holds exactly.
    const TImage noisy = Image(kSize, kSize, [&](int, int) { return float((state = state * 1664525 + 1013904223) >> 8); });
    // The zero frequency is element 0 and negative frequencies come from the far end, so the
    // distance counts from the nearer end. Element 62 of 63 is in ring 1.
    const auto ringAt = [](int x, int y) {
        return int(std::lround(std::hypot(std::min(x, kSize - x), std::min(y, kSize - y))));
    };
    TImage transform(noisy);
    transform.FFT();
    // Corners reach ring 44, more than kRings, so the list is as long as the image is wide.
    std::vector<std::vector<double>> rings(kSize);
    // The remaining rows hold the partners of these elements with the same amplitudes.
    for (int y = 0; y <= kRings; ++y)
        for (int x = 0; x < kSize; ++x) {
            const float *const element = transform.array.PixelPtr(x, y);
            rings[ringAt(x, y)].push_back(std::hypot(element[0], element[1]));
        }

    const auto compare = [&](const TFilter &filter, double power) {
        TImage filtered(noisy), expected(transform);
        filter(filtered);
        for (int y = 0; y < kSize; ++y)
            for (int x = 0; x < kSize; ++x) {
                float *const element = expected.array.PixelPtr(x, y);
                std::vector<double> &ring = rings[ringAt(x, y)];
                // The median below needs the ring in order.
                std::sort(ring.begin(), ring.end());
                // For an odd count both indices are the middle, such as 2 and 2 of 5; for an even
                // one they are the two beside it, such as 2 and 1 of 4.
                const double noise = (ring[ring.size() / 2] + ring[(ring.size() - 1) / 2]) / 2;
                // The half is the strength of 0.5 that both filters are given. An amplitude equal
                // to the noise keeps a weight of 1 − 0.5 = 0.5 with either power.
                const double excess = std::pow(noise / std::hypot(element[0], element[1]), power) / 2;
                // The mean stays whole, the weight never gets negative, and the outermost ring and
                // the corners are dropped.
                const double weight = x == 0 && y == 0 ? 1 : ringAt(x, y) < kRings ? std::max(0.0, 1 - excess) : 0;
                element[0] *= float(weight);
                element[1] *= float(weight);
            }
        expected.IFFT(false);
        // Compares ratios, as the pixels are numbers of up to 2²⁴ for which an absolute limit
        // would mean little.
        for (int i = 0; i < filtered.array.count; ++i)
            QVERIFY(std::abs(filtered.array.Read()[i] / expected.array.Read()[i] - 1) < 1e-5);
    };
    compare([](TImage &image) { WienerFilter(image, 0.5f); }, 2);
    compare([](TImage &image) { SubtractBackground(image, 0.5f); }, 1);
}

void TFiltersTest::noise_data()
{
    QTest::addColumn<float>("brightness");
    QTest::addColumn<int>("width");
    QTest::addColumn<int>("height");
    QTest::newRow("square") << 1.0f << 128 << 128;
    // So dark an image fails if the filter holds amplitudes against a fixed number instead of the
    // noise of their ring.
    QTest::newRow("dark") << 1e-6f << 128 << 128;
    QTest::newRow("high") << 1.0f << 64 << 256;
    QTest::newRow("wide, odd") << 1.0f << 255 << 63;
}

/// A wave in noise stands out of its ring, the noise does not. That doesn't depend on how
/// bright the image is.
void TFiltersTest::noise()
{
    QFETCH(float, brightness);
    QFETCH(int, width);
    QFETCH(int, height);
    TImage noisy = Wave(width, height, 12, 0);
    quint32 state = 1;
    for (int i = 0; i < noisy.array.count; ++i) {
        state = state * 1664525 + 1013904223;
        // Adds evenly spread noise between −0.5 and 0.5, then scales wave and noise together, so
        // their ratio is the same in all rows.
        noisy.array.Write()[i] = brightness * (noisy.array.Read()[i] + float(state >> 8) / (1 << 24) - 0.5f);
    }
    const auto remains = [&](const TFilter &filter, int u, int v) {
        TImage image(noisy);
        filter(image);
        return Amplitude(image, u, v) / Amplitude(noisy, u, v);
    };
    const TFilter wiener = [](TImage &image) { WienerFilter(image, 4); };
    const TFilter subtract = [](TImage &image) { SubtractBackground(image, 4); };
    QVERIFY(remains(wiener, 12, 0) > 0.99);
    // Subtraction takes off the plain ratio of noise to amplitude, the Wiener filter its square,
    // which is far less for a strong wave. Hence the wider limit.
    QVERIFY(remains(subtract, 12, 0) > 0.9);
    for (const TFilter &filter : {wiener, subtract}) {
        QVERIFY(std::abs(remains(filter, 0, 0) - 1) < 1e-5);
        TImage image(noisy);
        filter(image);
        image.FFT();
        int kept = 0;
        // What was set to zero comes back as small rounding errors after two more transforms. The
        // limit lies above them and follows the brightness.
        for (int i = 0; i < image.array.count; ++i)
            kept += std::abs(image.array.Read()[2 * i]) > 1e-3f * brightness;
        // On 128 × 128 pixels fewer than 1092 of the 16384 elements may be left.
        QVERIFY(kept < image.array.count / 15);
    }
}

void TFiltersTest::senselessValues()
{
    const float nan = std::nanf("");
    const TImage wave = Wave(16, 16, 2, 0);
    // Zero, negative and undefined parameters, a sampling of zero and an undefined pixel each have
    // to be refused by the filter itself.
    const TFilter filters[] = {
        [](TImage &image) { GaussianLowPassFilter(image, 0); },
        [](TImage &image) { GaussianHighPassFilter(image, -1, false); },
        [](TImage &image) { ApplyButterworthFilter(image, 0, 6); },
        [](TImage &image) { ApplyButterworthFilter(image, 1, 0); },
        [=](TImage &image) { AnnularLowPassFilter(image, nan, 0); },
        [=](TImage &image) { AnnularHighPassFilter(image, 1, nan, false); },
        [=](TImage &image) { WienerFilter(image, nan); },
        [](TImage &image) { image.samplingX = 0; AnnularLowPassFilter(image, 1, 0); },
        [=](TImage &image) { image.SetPixel(3, 3, nan); RemoveCCDDefects(image, 10); },
    };
    for (const TFilter &filter : filters) {
        // The count below is per filter, while cleanup() runs only after the whole test.
        Recorded().Clear();
        TImage image(wave);
        filter(image);
        QCOMPARE(Recorded().messages.size(), 1);
        QCOMPARE(image.PixelValue(5, 5), wave.PixelValue(5, 5));
    }

    // As narrow as can be, it leaves the mean.
    TImage narrow(wave);
    // The square of 1e-30 is too small for a float and becomes 0, so a filter that squares it in
    // float would get 0 / 0 for the mean.
    GaussianLowPassFilter(narrow, 1e-30f);
    ApplyButterworthFilter(narrow, 1e-30f, 2);
    QVERIFY(std::abs(narrow.PixelValue(5, 5) - 10) < 1e-4);

    // Whatever the values and the size, there is a result.
    for (const QSize &size : {QSize(1, 1), QSize(7, 1), QSize(1, 7), QSize(3, 5)}) {
        for (const float value : {0.0f, 1.0f, nan}) {
            TImage image = Image(size.width(), size.height(), [=](int, int) { return value; });
            WienerFilter(image, 1);
            SubtractBackground(image, 1);
            // This keeps the mean, so a constant stays one, and the Laplacian after it has to give
            // exactly 0. For undefined pixels it is enough that the calls return.
            AnnularHighPassFilter(image, 0.2f, 1, true);
            Laplacian(image);
            QVERIFY(std::isnan(value) || image.PixelValue(0, 0) == 0);
        }
    }
}

void TFiltersTest::butterworthImage()
{
    const TRef<TImage> filter = CreateButterworthFilterImage(64, 0.25f, 1, 3);
    QCOMPARE(filter->unitX, QString("1/A"));
    // An image of 64 pixels of 0.25 Å is 16 Å wide, and 1/16 is the step of its transform.
    QCOMPARE(filter->samplingX, 0.0625f);
    // PixelValue() goes by the stored order with the zero frequency at element 0, GetModulusAt()
    // by the picture with it at 32. The cut-off of 1 1/Å is 16 elements from there.
    QCOMPARE(filter->PixelValue(0, 0), 1.0f);
    QCOMPARE(filter->GetModulusAt(32 - 16, 32), float(std::sqrt(0.5)));
    QCOMPARE(filter->GetModulusAt(32, 32 + 8), float(1 / ButterworthGain(0.5, 3)));
}

void TFiltersTest::rings()
{
    for (const bool isTransform : {false, true}) {
        TImage passed = Image(41, 41, [](int, int) { return 1; });
        // All pixels are 1, so the array can simply be declared to be in the order of a transform.
        // The mask then has to find the middle at another place.
        passed.array.fourierOrder = isTransform;
        TImage blocked(passed);
        ApplyAnnularMask(passed, 8, 12, 4, false, false);
        ApplyAnnularMask(blocked, 8, 12, 4, true, isTransform);
        // The ring from 8 to 12 is whole, with edges 4 wide on both sides: 6 and 14 are in the
        // middle of them, 4 and 16 at their ends.
        const std::pair<int, float> weights[] = {{3, 0}, {4, 0}, {6, 0.5f}, {8, 1}, {12, 1}, {14, 0.5f}, {16, 0}, {18, 0}};
        for (const auto &[radius, weight] : weights) {
            QVERIFY(std::abs(passed.GetModulusAt(20 + radius, 20) - weight) < 1e-6);
            QVERIFY(std::abs(blocked.GetModulusAt(20, 20 - radius) - (1 - weight)) < 1e-6);
        }
    }
    TImage transform = Wave(16, 16, 2, 0);
    transform.FFT();
    // The ring at 2 passes the wave alone, and the last argument lets the mean through as well: 10
    // · 256 = 2560, beside 256 / 2 = 128 for the wave.
    ApplyAnnularMask(transform, 2, 2, 0, false, true);
    QVERIFY(std::abs(transform.GetModulusAt(8, 8) - 2560) < 0.01);
    QVERIFY(std::abs(transform.GetModulusAt(10, 8) - 128) < 0.01);
    QCOMPARE(transform.GetModulusAt(9, 8), 0.0f);
}

void TFiltersTest::defects()
{
    TImage image = Image(32, 32, [](int x, int y) { return 100 + x + y; });
    for (const auto &[x, y, value] : {std::tuple(0, 0, 1e6f), std::tuple(10, 9, -1.0f), std::tuple(31, 20, 1e6f)})
        image.SetPixel(x, y, value);
    RemoveCCDDefects(image, 10);
    // A defect gets the mean of its direct neighbours inside the image. In this corner both are
    // 101; the diagonal one, 102, would raise the result.
    QCOMPARE(image.PixelValue(0, 0), 101.0f);
    QCOMPARE(image.PixelValue(10, 9), 119.0f);
    // At the right edge there are three neighbours: 150 to the left and above, 152 below.
    QCOMPARE(image.PixelValue(31, 20), (150 + 150 + 152) / 3.0f);
    // A good pixel near a defect must not change.
    QCOMPARE(image.PixelValue(12, 9), 121.0f);

    // A column of defects takes what lies beside it; without a good pixel the mean stays.
    TImage column = Image(9, 9, [](int x, int) { return x == 4 ? -5 : x; });
    RemoveCCDDefects(column, 10);
    QCOMPARE(column.PixelValue(4, 8), 4.0f);
    // Negative values count as defects, so here no pixel is good and the mean of −1 and −3 goes
    // everywhere.
    TImage negative = Image(2048, 2048, [](int x, int) { return x % 2 ? -1 : -3; });
    RemoveCCDDefects(negative, 10);
    QCOMPARE(negative.PixelValue(1000, 1000), -2.0f);
}

void TFiltersTest::pixelValues()
{
    TImage image = Image(5, 4, [](int x, int y) { return x == 2 && y == 2 ? 4 : 0; });
    Laplacian(image);
    // The middle counts 8 times and its eight neighbours are subtracted: 8 · 4 = 32 at the bright
    // pixel and −4 beside it, also diagonally.
    QCOMPARE(image.PixelValue(2, 2), 32.0f);
    QCOMPARE(image.PixelValue(1, 1), -4.0f);
    Invert(image);
    QCOMPARE(image.PixelValue(2, 2), -32.0f);
    // Changing the sign of a zero would give −0, which equals 0 in comparisons and only shows in
    // its sign bit.
    QVERIFY(!std::signbit(image.PixelValue(4, 0)));
    Inverse(image);
    // Works on the result of Invert(), where this pixel has become 4, so its reciprocal is 0.25.
    QCOMPARE(image.PixelValue(1, 1), 0.25f);
}

TAVRO_TEST(TFiltersTest)
#include "filterstest.moc"
