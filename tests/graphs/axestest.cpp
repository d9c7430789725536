/*
 * Checks the scales of graphs without opening a window: which ticks an axis gets and how they are
 * written, how ranges are widened and zoomed, and how a value is written with its unit. Most
 * checks go through tables of ranges or values, including ranges close to the limits of float and
 * ranges without any width.
 */
#include "support/test.h"

#include "graphs/axes.h"

#include <QStringList>

/// What stands beside the ticks is what they mean.
class TAxesTest : public QObject {
    Q_OBJECT

private slots:
    void ticksReadTheirValue()
    {
        // A text times ten to the exponent is the value: 20000 reads 2.00 with exponent 4. The
        // first tick need not lie at the end of the axis, as 225 to 1875 begins with 400.
        static const struct {
            double min, max;
            int exponent;
            QString first, last;
        } kCases[] = {
            {0, 1, 0, "0", "1.00"},
            {10, 12, 0, "10.0", "12.0"},
            {0, 10000, 4, "0", "1.00"},
            {20000, 21000, 4, "2.00", "2.10"},
            {1, 1.004, 0, "1.0000", "1.0040"},
            {100, 100.5, 0, "100.0", "100.5"},
            {-0.0005, 0.0005, -4, "-5.00", "5.00"},
            {225, 1875, 0, "400", "1800"},
        };
        for (const auto &[min, max, exponent, first, last] : kCases) {
            const TAxisTicks axis({min, max}, 560, {500, 250, 125});
            QCOMPARE(axis.exponent, exponent);
            QCOMPARE(axis.Text(axis.ticks.front().value), first);
            QCOMPARE(axis.Text(axis.ticks.back().value), last);
            QStringList texts;
            for (const auto &tick : axis.ticks) {
                texts << axis.Text(tick.value);
                QVERIFY(std::abs(texts.last().toDouble() * std::pow(10, exponent) - tick.value) < 1e-6 * (max - min));
            }
            // Two equal texts would mean too few digits for the distance between ticks, so none
            // may be removed.
            QCOMPARE(texts.removeDuplicates(), 0);
        }
    }

    void axesStayUsable()
    {
        QCOMPARE(TAxisRange().Widened().max, 0.05);
        const TAxisRange constant = TAxisRange{3, 3}.WithMargins();
        // A range without width gets one: the upper end is 3 + 5 % of 3 = 3.15, the lower one 3 -
        // 5 % of 3.15 = 2.8425.
        QVERIFY(std::abs(constant.max - 3.15) < 1e-9 && std::abs(constant.min - (3 - 0.05 * 3.15)) < 1e-9);
        QCOMPARE((TAxisRange{0, 10}.WithMargins().min), -0.5);
        // Values that differ by their rounding, the smallest and nearly the largest.
        for (const auto &range : {TAxisRange{3, 3.0000002}, TAxisRange{-5e8, -5e8 + 32}, TAxisRange{1e-42, 3e-42}, TAxisRange{-3e38, 3e38}})
            for (const TAxisRange &shown : {range.Widened(), range.WithMargins()})
                QVERIFY(shown.IsUsable() && shown.min <= range.min && shown.max >= range.max);
        // 2000 steps of 1.2 are a factor of about 1e158, out or in. Zooming has to end at some
        // range that can still be drawn with fewer than 200 ticks.
        for (const double factor : {1.2, 1 / 1.2}) {
            TAxisRange axis{20000, 21000};
            for (int i = 0; i < 2000; ++i)
                axis.ZoomAround(20500, factor);
            QVERIFY(axis.IsUsable());
            QVERIFY(TAxisTicks(axis, 560, {500, 250, 125}).ticks.size() < 200);
        }
        TAxisRange axis{1, 2};
        // Reversed, infinite and undefined limits are refused, and the old range stays as it was.
        QVERIFY(!axis.Take(2, 1) && !axis.Take(0, HUGE_VAL) && !axis.Take(0, NAN));
        QCOMPARE(axis.min, 1.0);
    }

    void readOutsKeepTheirDigits()
    {
        // Four significant digits each time, whatever the size: 0.08000, 0.00001234 and 20.00.
        // Without a unit no blank follows.
        QCOMPARE(ValueWithUnit(0.08, 2, "1/nm"), QString("0.08000 1/nm"));
        QCOMPARE(ValueWithUnit(0.00001234, 4, {}), QString("0.00001234"));
        QCOMPARE(ValueWithUnit(20, 1, "eV"), QString("20.00 eV"));
    }
};

TAVRO_TEST(TAxesTest)
#include "axestest.moc"
