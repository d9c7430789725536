/*
 * Checks filtering and back projection of sinograms against shapes whose slice is known
 * beforehand. A sinogram here has one column per projection and one row per sample. ProjectedDisc
 * computes one exactly, FilterSinogram prepares it, BackProjectSinogramImage makes the slice and
 * Means reduces that to two numbers. The later tests send sinograms through text files and count
 * the refusals that reach the recording host.
 */
#include "core/numbers.h"
#include "propagation/slices.h"
#include "support/images.h"
#include "support/recordinghost.h"
#include "support/test.h"

#include <QDir>
#include <QTemporaryDir>

#include <cmath>

class TSlicesTest : public QObject {
    Q_OBJECT
private slots:
    void disc_data();
    void disc();
    void spot();
    void ramp();
    void files();
    void damagedFiles();
    void refusals();
};

namespace {

/// Projections of a disc of value 1, whose centre lies at (x, y) from the middle.
TImage ProjectedDisc(int projections, int samples, double radius, double x, double y)
{
    // The value is the length of the chord that a ray cuts from the disc: with radius 40 and away
    // 24 it is 2·√(1600 − 576) = 64. Rays that miss are held at 0 before the root is taken.
    return Filled(projections, samples, [=](int p, int k) {
        const double angle = p * Pi / projections, t = k - 0.5 * (samples - 1);
        const double away = t - (y * std::cos(angle) - x * std::sin(angle));
        return 2 * std::sqrt(std::max(radius * radius - away * away, 0.0));
    });
}

/// Means well inside and well outside of the disc, where all projections reach.
std::pair<double, double> Means(const TImage &slice, double radius, double x, double y)
{
    double sums[2] = {}, counts[2] = {};
    for (int row = 0; row < slice.height; ++row) {
        for (int column = 0; column < slice.width; ++column) {
            const double u = column - 0.5 * (slice.width - 1), v = row - 0.5 * (slice.height - 1);
            const double away = std::hypot(u - x, v - y) - radius;
            // Leaves out 2 pixels on either side of the edge, which can't come out sharp, and
            // whatever lies over 126 from the middle, as 256 samples end at 127.5.
            if (std::abs(away) < 2 || std::hypot(u, v) > 126)
                continue;
            sums[away > 0] += double(slice.ValueAt(column, row));
            ++counts[away > 0];
        }
    }
    return {sums[0] / counts[0], sums[1] / counts[1]};
}

void WriteText(const QString &path, const QByteArray &text)
{
    QFile file(path);
    QVERIFY(file.open(QIODevice::WriteOnly));
    file.write(text);
}

} // namespace

void TSlicesTest::disc_data()
{
    QTest::addColumn<int>("projections");
    QTest::addColumn<int>("samples");
    QTest::addColumn<int>("size");
    QTest::addColumn<int>("direct");
    // Only here does the fourth number, a limit for the back projection, equal the size of the
    // slice; in the rows below it is smaller.
    QTest::newRow("as it is") << 180 << 256 << 181 << 181;
    QTest::newRow("usual") << 180 << 256 << 181 << 128;
    QTest::newRow("few projections") << 60 << 256 << 181 << 128;
    QTest::newRow("odd numbers") << 179 << 257 << 181 << 50;
    QTest::newRow("larger than the projections") << 180 << 256 << 512 << 128;
}

void TSlicesTest::disc()
{
    QFETCH(int, projections);
    QFETCH(int, samples);
    QFETCH(int, size);
    QFETCH(int, direct);
    for (const bool cosineWindow : {false, true}) {
        const TRef<TImage> filtered =
            FilterSinogram(ProjectedDisc(projections, samples, 40, 25, -10), cosineWindow);
        const TRef<TImage> slice = BackProjectSinogramImage(*filtered, size, {direct, 256});
        QCOMPARE(slice->width, size);
        const auto [inside, outside] = Means(*slice, 40, 25, -10);
            QVERIFY(std::abs(inside - 1) < 0.01);
        QVERIFY(std::abs(outside) < 0.01);
    }
}

/// Where angles are left out, small things keep their height and place.
void TSlicesTest::spot()
{
    const TRef<TImage> filtered = FilterSinogram(ProjectedDisc(360, 363, 2, 70, 40), false);
    const TRef<TImage> exact = BackProjectSinogramImage(*filtered, 257, {257, 256});
    const TRef<TImage> fast = BackProjectSinogramImage(*filtered, 257);
    const float height = exact->array.Max();
    const float *const values = fast->array.Read();
    const int strongest = int(std::max_element(values, values + fast->array.count) - values);
    // The index runs along rows of 257 pixels, whose middle is 128, so the spot belongs at 128 +
    // 70 = 198 and 128 + 40 = 168.
    QCOMPARE(QPoint(strongest % 257, strongest / 257), QPoint(198, 168));
    QVERIFY(fast->array.Max() > 0.9f * height);
}

/// All angles keep their weight, the last ones too: lines that rise by the cosine of their
/// angle add up to a ramp down the rows.
void TSlicesTest::ramp()
{
    const TImage lines = Filled(90, 101, [](int p, int k) { return (k - 50) * std::cos(p * Pi / 90); });
    // The lines go in unfiltered. A pixel (u, v) from the middle receives (v·cos a − u·sin a)·cos
    // a at the angle a; over half a turn the u part cancels and v·π/2 remains, about 49.5 in the
    // last row.
    const TRef<TImage> slice = BackProjectSinogramImage(lines, 64, {16, 256});
    for (int y = 0; y < 64; ++y)
        for (int x = 0; x < 64; ++x)
            QVERIFY(std::abs(double(slice->ValueAt(x, y)) - Pi / 2 * (y - 31.5)) < 0.3);
}

void TSlicesTest::files()
{
    QTemporaryDir folder;
    QVERIFY(QDir(folder.path()).mkdir("März 3"));
    const QString path = folder.path() + "/März 3/disc.txt";
    const TImage sinogram = ProjectedDisc(60, 256, 40, 25, -10);
    const TRef<TImage> filtered = FilterSinogram(sinogram, false);
    for (const TImage *image : std::initializer_list<const TImage *>{&sinogram, filtered.Get()}) {
        QByteArray text = "60 256\n1.0\n";
        // Nine significant digits bring a float back unchanged. The line ends after 60 values, one
        // row of the image, and with a carriage return that the reader has to skip.
        for (int i = 0; i < image->array.count; ++i)
            text += QByteArray::number(double(image->array.Read()[i]), 'e', 8) + (i % 60 == 59 ? "\r\n" : " ");
        WriteText(path, text);
        const TRef<TImage> read = LoadSinogram(path);
        QCOMPARE(read->width, 60);
        for (int i = 0; i < image->array.count; ++i)
            QCOMPARE(read->array.Read()[i], image->array.Read()[i]);
    }
    // The last round of the loop left the filtered sinogram in the file, so this slice must come
    // out right without another filtering.
    const TRef<TImage> slice = BackProjectSinogramFile(path, 512);
    const auto [inside, outside] = Means(*slice, 40, 25, -10);
    QVERIFY(std::abs(inside - 1) < 0.01 && std::abs(outside) < 0.01);
}

void TSlicesTest::damagedFiles()
{
    TRecordingHost &host = Recorded();
    host.Clear();
    QTemporaryDir folder;
    const QString path = folder.path() + "/cut.txt";
    // Width, height and a third number, then six values. As the last value is a single character,
    // every shorter piece lacks something and must be refused with one message.
    const QByteArray text = "3 2 0.5 1 2e0 +3 4,5e-1 x 6";
    for (int length = 0; length < text.size(); ++length) {
        WriteText(path, text.left(length));
        QVERIFY2(!LoadSinogram(path), text.left(length));
        QCOMPARE(host.messages.size(), length + 1);
    }
    WriteText(path, text);
    const TRef<TImage> whole = LoadSinogram(path);
    // A comma counts as decimal point, and the unreadable x as 0.
    QCOMPARE(std::vector<float>(whole->array.Read(), whole->array.Read() + 6),
             (std::vector<float>{1, 2, 3, 0.45f, 0, 6}));
    // Two negative sizes have the positive product 6, and 65536 · 65536 is 2³², which is 0 in 32
    // bits, so checking the product alone wouldn't do.
    for (const char *wrong :
         {"-3 -2 1 1 2 3 4 5 6", "3 2 0 1 2 3 4 5 6", "1e300 2 1 1", "65536 65536 1 1", "nan 1 1 1"}) {
        WriteText(path, wrong);
        QVERIFY2(!BackProjectSinogramFile(path, 8), wrong);
    }
    QVERIFY(!LoadSinogram(folder.path()));
}

void TSlicesTest::refusals()
{
    TRecordingHost &host = Recorded();
    host.Clear();
    const TImage sinogram = Noise(8, 8);
    for (const TSliceLimits &limits : {TSliceLimits{0, 256}, TSliceLimits{128, -1}})
        QVERIFY(!BackProjectSinogramImage(sinogram, 8, limits));
    QVERIFY(!BackProjectSinogramImage(sinogram, 0));
    // One message for each refusal above: two limits and the size 0. The calls below use small
    // values that must still work.
    QCOMPARE(host.messages.size(), 3);
    QVERIFY(BackProjectSinogramImage(sinogram, 5, {1, 1}));
    QVERIFY(BackProjectSinogramImage(*FilterSinogram(Noise(1, 1), true), 1));
}

TAVRO_TEST(TSlicesTest)
#include "slicestest.moc"
