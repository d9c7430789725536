/*
 * Checks the comparison of images by chi-square and the unwrapping of phases against values worked
 * out by hand or by a second, slower way. The chi-square tests build noisy, flat or linearly
 * changed images and compare the result with a correlation coefficient or with a sum over pixels.
 * The unwrapping tests fold known phases into one period and expect the original back. Refused
 * input yields an empty result and a message in the recorder that all the tests share, so that is
 * emptied after each test.
 */
#include "core/numbers.h"
#include "processing/chisquare.h"
#include "processing/phaseunwrap.h"
#include "support/images.h"
#include "support/recordinghost.h"
#include "support/test.h"

#include <cmath>

namespace {

/// a·image + b
TImage Linear(const TImage &image, float a, float b)
{
    // Works on a copy, so one source image can serve several comparisons. The factor has to come
    // before the offset, otherwise b would be multiplied too.
    TImage result(image);
    result *= a;
    result += b;
    return result;
}

std::vector<float> Values(const TImage &image)
{
    // Two pointers in braces can't become floats, so this picks the constructor that copies a
    // range.
    return {image.array.Read(), image.array.Read() + image.array.FloatCount()};
}

} // namespace

class TComparisonTest : public QObject {
    Q_OBJECT
private slots:
    // Qt Test calls this after each test function. Without it, the counts and first messages
    // checked below would include those of earlier tests.
    void cleanup() { Recorded().Clear(); }

    /// 200·(1 − r), with the correlation coefficient r.
    void comparesImages()
    {
        const TImage image = Noise(61, 47), other = Noise(61, 47, 2);
        QVERIFY(*ImageChiSquare(image, image) < 1e-6);
        QVERIFY(*ImageChiSquare(image, Linear(image, 3, 5)) < 1e-6);
        // The correlation of an image with its negative is −1, which gives 200·(1 + 1) = 400, the
        // largest possible value.
        QVERIFY(std::abs(*ImageChiSquare(image, Linear(image, -1, 0)) - 400) < 1e-3);
        // The dot product over the norms is the correlation coefficient only once both means are
        // taken off.
        const auto lessMean = [](const TImage &source) { return Linear(source, 1, -float(source.array.Mean(DRect()))); };
        const TImage a = lessMean(image), b = lessMean(other);
        const double r = a.array.DotProduct(b.array) / (a.array.Norm() * b.array.Norm());
        QVERIFY(std::abs(*ImageChiSquare(image, other) - 200 * (1 - r)) < 0.01);
        // The real parts are equal and would give 0 on their own, so this value has to come from
        // the imaginary parts.
        QVERIFY(std::abs(*ImageChiSquare(TImage(image, image), TImage(image, other)) - 200 * (1 - r)) < 0.01);
    }

    /// Pixels of the region count, means and deviations are those of the whole images.
    void comparesRegions()
    {
        const TImage measured = Noise(61, 47), calculated = Noise(61, 47, 2);
        const IRect region(7, 11, 17, 21);
        TArray model = measured.array, data = calculated.array;
        // Brings the measured image to the mean and deviation of the calculated one, which is what
        // the sum below expects of the function.
        const double scale = data.Sigma() / model.Sigma(), offset = data.Mean() - scale * model.Mean();
        double sum = 0;
        for (int y = region.top; y < region.bottom; ++y)
            for (int x = region.left; x < region.right; ++x)
                sum += std::pow((calculated.PixelValue(x, y) - scale * measured.PixelValue(x, y) - offset) / 0.05, 2);
        const TImage errors = Filled(61, 47, [](int, int) { return 0.05; }), none(61, 47);
        // The region has 10 × 10 pixels; 5 parameters leave 95 degrees of freedom as the divisor.
        QVERIFY(std::abs(*ImageChiSquareInRegion(calculated, measured, region, &errors, 5) - sum / 95) < 1e-3);
        // Errors of zero count as 1: multiplying by 0.05² = 0.0025 takes the error of 0.05 out of
        // the sum again.
        QVERIFY(std::abs(*ImageChiSquareInRegion(calculated, measured, region, &none) - sum * 0.0025 / 100) < 1e-5);
        // Without an image of errors, a tenth of the deviation of the calculated image serves as
        // the error of each pixel.
        const double inTenths = sum / 100 * std::pow(0.05 / (0.1 * data.Sigma()), 2);
        QVERIFY(std::abs(*ImageChiSquareInRegion(calculated, measured, region) - inTenths) < 1e-3);
        const double ofAll = *ImageChiSquareInRegion(calculated, measured, {0, 0, 61, 47});
        QVERIFY(std::abs(ofAll - *ImageChiSquare(measured, calculated)) < 1e-6);
    }

    void takesFlatImagesAsTheyAre()
    {
        const TImage flat = Filled(10, 10, [](int, int) { return 0.1f; });
        const TImage steps = Filled(10, 10, [](int x, int) { return x % 2; });
        QVERIFY(*ImageChiSquare(flat, Linear(flat, 1, 3)) < 1e-12);
        // A flat image has no deviation to scale by, so only the means go. The steps are then ±0.5
        // from theirs, which squared is 0.25.
        QVERIFY(std::abs(*ImageChiSquare(flat, steps) - 0.25) < 1e-6);
        QVERIFY(std::abs(*ImageChiSquare(steps, flat) - 0.25) < 1e-6);
    }

    void refusesWhatCannotBeCompared()
    {
        const TImage image = Noise(10, 10);
        QVERIFY(!ImageChiSquare(image, Noise(9, 10)));
        QVERIFY(!ImageChiSquare(image, Noise(10, 9)));
        QVERIFY(!ImageChiSquare(image, TImage(image, image)));
        // It has as many pixels as the image, 100, but another shape.
        const TImage errors = Noise(5, 20);
        QVERIFY(!ImageChiSquare(image, image, &errors));
        QVERIFY(!ImageChiSquareInRegion(image, image, {5, 5, 11, 10}));
        QVERIFY(!ImageChiSquareInRegion(image, image, {5, 5, 5, 10}));
        // Five pixels less five parameters would leave a divisor of 0.
        QVERIFY(!ImageChiSquareInRegion(image, image, {0, 0, 5, 1}, nullptr, 5));
        QCOMPARE(Recorded().messages.size(), 7);
        QCOMPARE(Recorded().messages.first(), QString("Images have different width"));
    }

    void unwrapsLines()
    {
        const float jumps[] = {0, 6, 12, 6}, steps[] = {0, 3, 6.5f, 3};
        const auto line = UnwrapPhase(TImage(4, 1, jumps), 1);
        QCOMPARE(Values(*line), std::vector<float>({0, float(6 - TwoPi), float(12 - 2 * TwoPi), float(6 - TwoPi)}));
        QCOMPARE(line->displayType, int(kLines));
        // A step of 3.5 is more than Pi, yet it stays with a second argument of 1; only steps
        // close to a whole period count as folds here.
        QCOMPARE(Values(*UnwrapPhase(TImage(4, 1, steps), 1)), std::vector<float>(steps, steps + 4));
        const auto wave = UnwrapPhase(TImage(TImage(4, 1, jumps), TImage(4, 1, jumps)), 1);
        // In a complex image the imaginary part is unwrapped and the real part stays.
        QVERIFY(wave->PixelValue(1, 0) == 6 && wave->ImagAt(1, 0) == float(6 - TwoPi));
    }

    void unwrapsImages()
    {
        // The hill is 20 high, more than three periods. Its steepest slope is about 0.86 per
        // pixel, so a fold still shows as a step of at least 5.4.
        const auto hill = [](int x, int y) {
            return 20 * std::exp(-(std::pow(x - 40, 2) + std::pow(y - 25, 2)) / 400);
        };
        const TImage folded = Filled(80, 60, [&](int x, int y) { return std::remainder(hill(x, y), TwoPi); });
        for (const auto unwrap : {UnwrapPhaseXY, UnwrapPhaseYX}) {
            // The hill is almost 0 at the start, so that pixel lies in the first period and the
            // result can be compared without an offset.
            const auto phase = unwrap(folded, {3.9, 2}, 1);
            for (int y = 0; y < 60; ++y)
                for (int x = 0; x < 80; ++x)
                    QVERIFY(std::abs(phase->PixelValue(x, y) - hill(x, y)) < 1e-4);
        }
        // Phases that grow around a point can only agree along one direction.
        const float around[] = {0, 2, 6, 4};
        // Along the row first, the way is 0, 2, 4 without a fold. Down the column first, 6 becomes
        // 6 − 2π = −0.28, and 4 is then more than Pi away and loses a period too.
        QCOMPARE(UnwrapPhaseXY(TImage(2, 2, around), {0, 0}, float(Pi))->PixelValue(1, 1), 4.0f);
        QCOMPARE(UnwrapPhaseYX(TImage(2, 2, around), {0, 0}, float(Pi))->PixelValue(1, 1), float(4 - TwoPi));
    }

    void refusesStartsOutside()
    {
        const TImage image = Noise(8, 8);
        // The first start is wrong in both directions but reports x alone; in the second, column 7
        // is the last valid one and row 8 is just beyond.
        QVERIFY(!UnwrapPhaseXY(image, {-1, 500}, 1) && !UnwrapPhaseYX(image, {7, 8}, 1));
        QVERIFY(!UnwrapPhaseXY(TImage(image, image), {0, 0}, 1));
        QCOMPARE(Recorded().messages.mid(0, 2),
                 QStringList({"X-Position is outside the image", "Y-Position is outside the image"}));
        QVERIFY(UnwrapPhaseXY(TImage(1, 1), {0, 0}, 1));
    }
};

// The class with Q_OBJECT stands in a source file, so the output of moc has to be included behind
// it.
TAVRO_TEST(TComparisonTest)
#include "comparisontest.moc"
