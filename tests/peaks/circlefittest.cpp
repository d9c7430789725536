/*
 * Checks FitCircle() on points of known circles, on scattered points and on points that have no
 * circle. Each test passes an array with the x values in its first row and the y values in its
 * second. It gets back a centre, a radius and the sum over the points of (squared distance from
 * the centre - squared radius) squared.
 */
#include "core/array.h"
#include "peaks/circlefit.h"
#include "support/test.h"

#include <cmath>

class TCircleFitTest : public QObject {
    Q_OBJECT

private slots:
    void circles()
    {
        // The sum grows with the fourth power of the lengths, the centre and radius with the
        // first, and the bounds below follow that. The 40 points cover 3.9 radians, not a full
        // turn.
        for (const double scale : {1e-3, 1.0, 500.0}) {
            TArray points(40, 2, TArray::kReal);
            for (int i = 0; i < 40; ++i) {
                *points.PixelPtr(i, 0) = float(scale * (3 + 2 * std::cos(0.1 * i)));
                *points.PixelPtr(i, 1) = float(scale * (-1 + 2 * std::sin(0.1 * i)));
            }
            double x, y, radius;
            QVERIFY(FitCircle(points, x, y, radius) < 1e-9 * std::pow(scale, 4));
            QVERIFY(std::hypot(x - 3 * scale, y + scale) < 1e-5 * scale);
            QVERIFY(std::abs(radius - 2 * scale) < 1e-5 * scale);
        }
    }

    /// The sum can't be made smaller by a step in any direction.
    void leastSum()
    {
        const float values[] = {0, 3, 4, 1, -2, 2, 1, 5, 4, 1};
        double x, y, radius;
        const double sum = FitCircle(TArray(5, 2, TArray::kReal, values), x, y, radius);
        const auto sumAt = [&](double dx, double dy, double dr) {
            double result = 0;
            for (int i = 0; i < 5; ++i)
                result += std::pow(std::pow(values[i] - x - dx, 2) + std::pow(values[i + 5] - y - dy, 2)
                                       - std::pow(radius + dr, 2), 2);
            return result;
        };
        // The returned sum must belong to the returned circle before steps away from it can prove
        // anything.
        QVERIFY(std::abs(sumAt(0, 0, 0) - sum) < 1e-9);
        for (const double step : {-0.01, 0.01})
            QVERIFY(sumAt(step, 0, 0) > sum && sumAt(0, step, 0) > sum && sumAt(0, 0, step) > sum);
    }

    void pointsWithoutACircle()
    {
        // The first four points lie on y = 2x + 1, the others all on (4, 2).
        const float onLine[] = {0, 1, 2, 3, 1, 3, 5, 7}, inOnePlace[] = {4, 4, 4, 4, 2, 2, 2, 2};
        for (const float *const values : {onLine, inOnePlace}) {
            double x, y, radius;
            QVERIFY(std::isfinite(FitCircle(TArray(4, 2, TArray::kReal, values), x, y, radius)));
            QVERIFY(std::isfinite(x) && std::isfinite(y) && std::isfinite(radius));
        }
    }
};

TAVRO_TEST(TCircleFitTest)
#include "circlefittest.moc"
