/*
 * Checks HistogramData with images of one row. Each row of data gives values, a number of bins, a
 * range and the expected floats, position and count in turn. No expected floats means that the
 * call has to return nothing and leave one message, which counts() clears so that the next row
 * starts without any.
 */
#include "processing/histogram.h"

#include "documents/image.h"
#include "support/recordinghost.h"
#include "support/test.h"

#include <algorithm>
#include <limits>
#include <vector>

using TValues = std::vector<float>;
Q_DECLARE_METATYPE(TValues)

class THistogramTest : public QObject {
    Q_OBJECT
private slots:
    void counts_data()
    {
        QTest::addColumn<TValues>("values");
        QTest::addColumn<int>("bins");
        QTest::addColumn<float>("minimum");
        QTest::addColumn<float>("maximum");
        QTest::addColumn<TValues>("entries"); // position, count
        const float nan = std::numeric_limits<float>::quiet_NaN();
        QTest::newRow("two") << TValues{0, 1} << 2 << 0.0f << 1.0f << TValues{-0.5f, 1, 0.5f, 1, 1.5f, 0};
        // Steps of (4 − 0) / (3 − 1) = 2 put the bins around 0, 2 and 4, with left edges at −1, 1
        // and 3. 1.9 and 2 share the middle one. 4 still counts, but 4.1 doesn't, though the last
        // bin reaches to 5.
        QTest::newRow("part") << TValues{-3, 0, 1.9f, 2, 4, 4.1f, nan} << 3 << 0.0f << 4.0f
                              << TValues{-1, 1, 1, 2, 3, 1, 5, 0};
        // An empty range is widened by a tenth of the value each way, here to 4.5 to 5.5.
        QTest::newRow("one value") << TValues{5, 5} << 3 << 5.0f << 5.0f << TValues{4.25f, 0, 4.75f, 2, 5.25f, 0, 5.75f, 0};
        QTest::newRow("negative") << TValues{-5} << 3 << -5.0f << -5.0f << TValues{-5.75f, 0, -5.25f, 1, -4.75f, 0, -4.25f, 0};
        // A tenth of 0 would still be empty, so the range becomes −0.1 to 0.1.
        QTest::newRow("zeros") << TValues{0} << 3 << 0.0f << 0.0f << TValues{-0.15f, 0, -0.05f, 1, 0.05f, 0, 0.15f, 0};
        QTest::newRow("too few") << TValues{0, 1} << 1 << 0.0f << 1.0f << TValues{};
        QTest::newRow("reversed") << TValues{0, 1} << 5 << 1.0f << 0.0f << TValues{};
        QTest::newRow("no number") << TValues{0, 1} << 5 << nan << 1.0f << TValues{};
    }
    void counts()
    {
        QFETCH(TValues, values);
        QFETCH(int, bins);
        QFETCH(float, minimum);
        QFETCH(float, maximum);
        QFETCH(TValues, entries);
        const auto data = HistogramData(TImage(int(values.size()), 1, values.data()), bins, minimum, maximum);
        QCOMPARE(Recorded().messages.size(), entries.empty() ? 1 : 0);
        Recorded().Clear();
        QCOMPARE(!data, entries.empty());
        if (!data)
            return;
        // The extra entry is the right edge of the last bin, with a count of 0.
        QCOMPARE(data->width, bins + 1);
        for (size_t i = 0; i < entries.size(); ++i)
            QVERIFY2(std::abs(data->array.Read()[i] - entries[i]) < 1e-6, qPrintable(QString::number(i)));
    }
};

TAVRO_TEST(THistogramTest)
#include "histogramtest.moc"
