/*
 * Builds SER files byte by byte, stores them in a temporary folder and checks what OpenSERImage
 * makes of them. TSeries holds the parts that tests vary, with defaults for images of two pixels,
 * and its Write() lays them out as a file. A test changes some fields, passes the bytes to Open()
 * and compares pixels, scale, stack or messages. The shared record is cleared before each test and
 * each row of data, so counts of messages start from zero.
 */
#include "core/programstate.h"
#include "fileformats/formats.h"
#include "fileformats/ser.h"
#include "support/recordinghost.h"
#include "support/test.h"

#include <QTemporaryDir>

namespace {

using TValues = std::vector<double>;

enum { kSpectra = 0x4120, kImages = 0x4122 };

/// Series as the microscopes write them, with room for more elements than are there.
struct TSeries {
    int kind = kImages;
    int version = 0x220;
    bool bigEndian = false;
    int dataType = 7; ///< float
    std::vector<quint32> size = {2, 1};
    std::vector<double> axis = {100, 0.5}; ///< value at the pixel 10, step
    std::vector<QByteArray> elements;      ///< an empty one was never recorded
    int valid = -1;                        ///< all

    template<typename T>
    QByteArray Number(T value) const
    {
        return Bytes(value, bigEndian);
    }
    QByteArray Offset(qint64 value) const
    {
        // Offsets take 8 bytes from version 0x220 on and 4 before. Write() uses Offset(0).size()
        // as their width, so its sums follow the version.
        return version >= 0x220 ? Number(value) : Number(qint32(value));
    }
    QByteArray Write() const
    {
        constexpr int kRoom = 8;
        const QByteArray dimension = Number(qint32(elements.size())) + QByteArray(20, 0) + Number(qint32(3)) + "Pos"
                                     + Number(qint32(1)) + "m";
        const QByteArray start = (bigEndian ? "MM" : "II") + Number(quint16(0x197)) + Number(quint16(version))
                                 + Number(qint32(kind)) + Number(qint32(0x4152)) + Number(qint32(kRoom))
                                 + Number(qint32(valid < 0 ? int(elements.size()) : valid));
        // The table begins behind the header, its own offset, the count of dimensions and the one
        // dimension: 22 + 8 + 4 + 36 = 70 in version 0x220. The elements follow at 70 + 2 × 8 × 8
        // = 198, or at 130 with the short offsets of 0x210.
        const qint64 table = start.size() + Offset(0).size() + 4 + dimension.size();
        qint64 place = table + 2 * kRoom * Offset(0).size();
        QByteArray offsets, data;
        for (const QByteArray &pixels : elements) {
            // data doesn't hold this element yet, so its size tells where the element starts. An
            // offset of 0 marks one never recorded.
            offsets += Offset(pixels.isEmpty() ? 0 : place + data.size());
            if (pixels.isEmpty())
                continue;
            for (size_t i = 0; i < size.size(); ++i)
                data += Number(axis[0]) + Number(axis[1]) + Number(qint32(10));
            data += Number(quint16(dataType));
            for (const quint32 length : size)
                data += Number(length);
            data += pixels;
        }
        // The table has its full size however few elements there are, as place was worked out with
        // that size.
        offsets.resize(2 * kRoom * Offset(0).size());
        return start + Offset(table) + Number(qint32(1)) + dimension + offsets + data;
    }
};

TValues Values(const TImage &image)
{
    return {image.array.Read(), image.array.Read() + image.array.FloatCount()};
}

} // namespace

TSampleFile SERSample()
{
    TSeries series;
    series.elements = {BytesAs<float>({1, 2}), BytesAs<float>({-3, 0.5})};
    return {series.Write(), {1, 2, -3, 0.5}, OpenSERImage};
}

class TSERTest : public QObject {
    Q_OBJECT
private slots:
    void init();
    void dataTypes();
    void series();
    void calibration();
    void refused_data();
    void refused();

private:
    TRef<TImage> Open(const QByteArray &bytes)
    {
        QFile file(mFolder.filePath(QString::fromUtf8("é 测试_1.ser")));
        file.open(QIODevice::WriteOnly);
        file.write(bytes);
        // Closed by hand, since the reader opens the file while this object still exists and would
        // miss what is left in its buffer.
        file.close();
        return OpenSERImage(file.fileName());
    }

    QTemporaryDir mFolder;
};

void TSERTest::init()
{
    PhysicalMemorySize = 4'000'000'000;
    Recorded().Clear();
}

void TSERTest::dataTypes()
{
    const TValues small = {1, 127}, pairs = {1, -2, 3, 4};
    for (const int version : {0x210, 0x220}) {
        for (const bool big : {false, true}) {
            // The place in this list plus one is the data type in the file, so the order must
            // stay: 1 to 3 are unsigned, 4 to 6 signed, 7 and 8 real, 9 and 10 complex. Some
            // values give a wrong type away: 3e9 read as signed would be negative, and -70000
            // doesn't fit 16 bits.
            const std::pair<TValues, QByteArray> types[] = {
                {small, BytesAs<quint8>(small, big)},       {{1, 65535}, BytesAs<quint16>({1, 65535}, big)},
                {{1, 3e9}, BytesAs<quint32>({1, 3e9}, big)}, {{1, -2}, BytesAs<qint8>({1, -2}, big)},
                {{1, -300}, BytesAs<qint16>({1, -300}, big)}, {{1, -70000}, BytesAs<qint32>({1, -70000}, big)},
                {{1, -0.5}, BytesAs<float>({1, -0.5}, big)}, {{1, -0.5}, BytesAs<double>({1, -0.5}, big)},
                {pairs, BytesAs<float>(pairs, big)},        {pairs, BytesAs<double>(pairs, big)},
            };
            for (int type = 1; type <= int(std::size(types)); ++type) {
                const auto &[values, pixels] = types[type - 1];
                TSeries series;
                series.version = version;
                series.bigEndian = big;
                series.dataType = type;
                series.elements = {pixels};
                const TRef<TImage> image = Open(series.Write());
                QVERIFY(image);
                QCOMPARE(Values(*image), values);
                QCOMPARE(image->isComplex, type > 8);
            }
        }
    }
    QCOMPARE(Recorded().messages, QStringList());
}

void TSERTest::series()
{
    TSeries series;
    series.elements = {BytesAs<float>({1, 2}), {}, BytesAs<float>({3, 4}), BytesAs<float>({5, 6})};
    // Only the first three entries count, and the second of them was never recorded. So two images
    // remain, and {5, 6} stays out although its data is in the file.
    series.valid = 3;
    const TRef<TImage> image = Open(series.Write());
    const auto *const member = dynamic_cast<TStackImage *>(image.Get());
    QVERIFY(member && member->stack);
    QCOMPARE(member->stack->Count(), 2);
    QCOMPARE(Values(*image), (TValues{1, 2}));
    QCOMPARE(Values(*member->stack->GetImage(1)), (TValues{3, 4}));
    QCOMPARE(Recorded().log, QString::fromUtf8("Total elements read: 2 in é 测试_1\n"));
}

void TSERTest::calibration()
{
    TSeries images;
    images.elements = {BytesAs<float>({1, 2})};
    // Steps are in metres: 2e-10 m are 0.2 nm, and two pixels span 0.4 nm.
    images.axis = {0, 2e-10};
    TRef<TImage> image = Open(images.Write());
    QCOMPARE(image->samplingX, 0.2f);
    QCOMPARE(image->ExtentX(), 0.4f);
    QCOMPARE(image->unitCode, int(kNanometre));
    QCOMPARE(image->origin.sourceFormat, int(kFromSER));
    images.axis = {0, 0};
    // A step of 0 gives the same as one of 1 m, which is 1e9 nm.
    QCOMPARE(Open(images.Write())->samplingY, 1e9f);
    images.axis = {0, 4e7}; // of a diffraction pattern
    image = Open(images.Write());
    // 4e7 per metre are 0.04 per nanometre. Nothing but the axis has changed since the first
    // image, so the step decides between the two units.
    QCOMPARE(image->samplingX, 0.04f);
    QCOMPARE(image->unitCode, int(kPerNanometre));

    TSeries spectra;
    spectra.kind = kSpectra;
    spectra.size = {3};
    spectra.elements = {BytesAs<float>({1, 2, 3})};
    image = Open(spectra.Write());
    QCOMPARE(Values(*image), (TValues{1, 2, 3}));
    QCOMPARE(image->samplingX, 0.5f);
    // The axis has 100 at pixel 10 and steps of 0.5, so pixel 0 lies at 100 - 10 × 0.5 = 95.
    QCOMPARE(image->xOrigin, 95.0f);
    QCOMPARE(image->unitCode, int(kElectronVolt));
}

void TSERTest::refused_data()
{
    QTest::addColumn<QByteArray>("bytes");
    TSeries sound;
    sound.elements = {BytesAs<float>({1, 2}), BytesAs<float>({3, 4})};
    TSeries spectra;
    spectra.kind = kSpectra;
    spectra.size = {0};
    // Must not be empty, or Write() would take it for an element never recorded and the length of
    // 0 would go untested.
    spectra.elements = {"something"};
    TSeries large = sound;
    // 2^60 pixels, a count beyond 32 bits, with data for two.
    large.size = {1 << 30, 1 << 30};
    TSeries none = sound;
    none.valid = 0;
    TSeries unknown = sound;
    unknown.kind = 0x4121;
    QTest::newRow("empty") << QByteArray();
    // Takes three of the last float's four bytes. One incomplete element is enough to refuse the
    // file, though the first is whole.
    QTest::newRow("cut") << sound.Write().chopped(3);
    QTest::newRow("no values") << spectra.Write();
    QTest::newRow("no elements") << none.Write();
    QTest::newRow("larger than the file") << large.Write();
    QTest::newRow("of another kind") << unknown.Write();
}

void TSERTest::refused()
{
    QFETCH(QByteArray, bytes);
    QVERIFY(!Open(bytes));
    QCOMPARE(Recorded().messages.size(), 1);
}

TAVRO_TEST(TSERTest)
#include "sertest.moc"
