/*
 * Builds DM3 and DM4 files byte by byte and reads them back through OpenDM3Image and OpenDM4Image.
 * A TDataSet describes one image, its Write turns it into nested tags with the help of a
 * TTagWriter, and TTagWriter::File adds the header and the list of images. Open then puts the
 * bytes into a temporary file and picks the reader for the version. The tests vary pixel types,
 * units, the choice among several images, series and damaged input. They share the recorded
 * messages and the memory size, which init resets before each test.
 */
#include "core/programstate.h"
#include "documents/reconstructionsetup.h"
#include "fileformats/dm.h"
#include "fileformats/formats.h"
#include "support/recordinghost.h"
#include "support/test.h"

#include <QTemporaryDir>

namespace {

using TValues = std::vector<double>;

/// Writes tags of the version 3 or 4.
struct TTagWriter {
    int version;

    // Counts, lengths and type codes have 8 bytes in version 4 and 4 bytes in version 3, and are
    // big-endian whatever the order of the pixels.
    QByteArray Word(qint64 value) const { return version == 4 ? Bytes(value, true) : Bytes(qint32(value), true); }
    QByteArray Entry(char kind, const QByteArray &name, const QByteArray &content) const
    {
        // Version 4 states the length of each entry, so a reader can skip what it doesn't know.
        // Version 3 has no such field, and an unknown type can't be passed over there.
        const QByteArray length = version == 4 ? Bytes(qint64(content.size()), true) : QByteArray();
        return kind + Bytes(quint16(name.size()), true) + name + length + content;
    }
    QByteArray Tag(const QByteArray &name, const std::vector<qint64> &type, const QByteArray &value) const
    {
        // The delimiter, the number of type words and the words themselves stand before the value.
        // In version 3 the type {5} becomes %%%%, then 1 and 5 as four bytes each. The caller must
        // give a value of the size that the type calls for.
        QByteArray content = "%%%%" + Word(qint64(type.size()));
        for (const qint64 word : type)
            content += Word(word);
        return Entry(21, name, content + value);
    }
    QByteArray Content(const std::vector<QByteArray> &entries) const
    {
        // Two bytes of flags and the number of entries. Groups and the root of the file share this
        // form, but the root has no name or kind before it.
        QByteArray content = QByteArray(2, 0) + Word(qint64(entries.size()));
        for (const QByteArray &entry : entries)
            content += entry;
        return content;
    }
    QByteArray Group(const QByteArray &name, const std::vector<QByteArray> &entries) const
    {
        return Entry(20, name, Content(entries));
    }
    QByteArray File(const std::vector<QByteArray> &dataSets, bool bigEndianPixels = false) const
    {
        const QByteArray tags = Content({Group("ImageList", dataSets), Tag("InImageMode", {8}, "\1")});
        // The version and the flag for the byte order have 4 bytes in both versions, the length
        // between them is a Word, so the header takes 12 or 16 bytes. The flag changes no pixels:
        // the caller has to supply them in the order it states.
        return Bytes(qint32(version), true) + Word(tags.size()) + Bytes(qint32(!bigEndianPixels), true) + tags
               + QByteArray(8, 0);
    }
};

/// A member of the list of images.
struct TDataSet {
    // Says how the pixels are meant, for instance as a picture or as colours, while element says
    // how they are stored. The two must fit together.
    int dataType;
    std::vector<int> dimensions;
    QByteArray pixels;
    // The type words of one pixel. A structure needs several, as a complex number of two floats
    // shows: {15, 0, 2, 0, 6, 0, 6}.
    std::vector<qint64> element = {5};
    QString unit = "nm";
    // The origin counts pixels, not units. Both numbers are written little-endian even if the
    // pixels are not.
    float scale = 0.5f, origin = 0;
    QString depthUnit = "nm";

    QByteArray Write(const TTagWriter &writer) const
    {
        const auto axis = [&](const QString &unit, float scale) {
            // Units are UTF-16, so the tag counts characters while the value takes two bytes for
            // each: "nm" has the type {20, 4, 2} and 4 bytes.
            const QByteArray text(reinterpret_cast<const char *>(unit.utf16()), 2 * unit.size());
            return writer.Group({}, {writer.Tag("Origin", {6}, Bytes(origin)), writer.Tag("Scale", {6}, Bytes(scale)),
                                     writer.Tag("Units", {20, 4, unit.size()}, text)});
        };
        // Both sides of an image share one axis. The depth always has the scale 3, so it can't be
        // mistaken for the 0.5 of a side.
        const QByteArray side = axis(unit, scale), depth = axis(depthUnit, 3);
        std::vector<QByteArray> sizes;
        for (const int size : dimensions)
            sizes.push_back(writer.Tag({}, {5}, Bytes(quint32(size))));
        // An array is 20, the words of its element and the number of elements. Four floats become
        // {20, 6, 4}, and four complex floats {20, 15, 0, 2, 0, 6, 0, 6, 4}.
        std::vector<qint64> type = {20};
        type.insert(type.end(), element.begin(), element.end());
        // The number comes from the dimensions and not from the bytes at hand, which lets a test
        // announce more pixels than it writes.
        int count = 1;
        for (const int size : dimensions)
            count *= size;
        type.push_back(count);
        // The name has 4 bytes for 2 characters. It differs from the file name on purpose of
        // telling them apart: dataTypes expects the image to be called after its file.
        return writer.Group(
            {}, {writer.Group("ImageData",
                              {writer.Group("Calibrations", {writer.Group("Dimension", {side, side, depth})}),
                               writer.Tag("Data", type, pixels), writer.Tag("DataType", {5}, Bytes(qint32(dataType))),
                               writer.Group("Dimensions", sizes)}),
                 writer.Tag("Name", {20, 4, 2}, "a.b.")});
    }
};

const std::vector<qint64> kPair = {15, 0, 2, 0, 6, 0, 6};

/// The first data set of every file.
const TDataSet kThumbnail{23, {4, 4}, QByteArray(64, '\x7f')};

TValues Values(const TImage &image)
{
    // Complex images give two numbers for each pixel, the real part first.
    return {image.array.Read(), image.array.Read() + image.array.FloatCount()};
}

TSampleFile Sample(int version, TRef<TImage> (*open)(const QString &path))
{
    const TTagWriter writer{version};
    // Two images of 1 by 2 pixels, so the four values also show the order in which a stack is
    // read.
    const TDataSet set{1, {1, 2, 2}, BytesAs<qint16>({1, -2, 3, 400}), {2}};
    return {writer.File({kThumbnail.Write(writer), set.Write(writer)}), {1, -2, 3, 400}, open};
}

} // namespace

TSampleFile DM3Sample()
{
    return Sample(3, OpenDM3Image);
}

TSampleFile DM4Sample()
{
    return Sample(4, OpenDM4Image);
}

class TDMTest : public QObject {
    Q_OBJECT
private slots:
    void init();
    void dataTypes_data();
    void dataTypes();
    void calibration_data();
    void calibration();
    void choice_data();
    void choice();
    void series();
    void depth_data();
    void depth();
    void strangeTags();
    void refused_data();
    void refused();

private:
    TRef<TImage> Open(const QByteArray &bytes, int version)
    {
        // The name has letters outside ASCII, so paths must pass through unharmed. Every call for
        // one version overwrites the same file, so an image that still reads from it has to be
        // used before the next call.
        QFile file(mFolder.filePath(QString::fromUtf8("é 测试.dm%1").arg(version)));
        file.open(QIODevice::WriteOnly);
        file.write(bytes);
        file.close();
        return version == 3 ? OpenDM3Image(file.fileName()) : OpenDM4Image(file.fileName());
    }

    QTemporaryDir mFolder;
};

void TDMTest::init()
{
    // Enough for the small files here to be read into memory. The series test lowers it, so it
    // must be set again each time.
    PhysicalMemorySize = 4'000'000'000;
    Recorded().Clear();
}

void TDMTest::dataTypes_data()
{
    QTest::addColumn<int>("dataType");
    QTest::addColumn<QVector<qint64>>("element");
    QTest::addColumn<QVector<double>>("values");
    QTest::addColumn<QByteArray>("little");
    QTest::addColumn<QByteArray>("big");
    const auto add = [](const char *name, int dataType, const QVector<qint64> &element, const TValues &values,
                        auto number) {
        using T = decltype(number);
        QTest::newRow(name) << dataType << element << QVector<double>(values.begin(), values.end())
                            << BytesAs<T>(values) << BytesAs<T>(values, true);
    };
    // The values reach the ends of each range, so a wrong sign shows: 200 read as signed would be
    // −56.
    add("int8", 9, {9}, {-1, 2, 127, -128}, qint8());
    add("uint8", 6, {10}, {1, 2, 200, 255}, quint8());
    add("int16", 1, {2}, {-1, 2, 300, -32768}, qint16());
    add("uint16", 10, {4}, {1, 2, 300, 65535}, quint16()); // also the type of texts
    add("int32", 7, {3}, {-1, 2, 70000, 5}, qint32());
    // 3e9 is beyond the signed range, yet a float holds it exactly, as it is 5859375 · 2⁹. The
    // comparison can therefore be exact.
    add("uint32", 11, {5}, {1, 2, 70000, 3e9}, quint32());
    add("float", 2, {6}, {-0.5, 2, 1e20f, 4}, float());
    add("double", 12, {7}, {-0.5, 2, 1e20f, 4}, double());
    add("true or false", 14, {8}, {1, 0, 0, 1}, quint8());
    // Eight numbers for four pixels, by which the test below tells that the image has to be
    // complex.
    add("complex float", 3, {15, 0, 2, 0, 6, 0, 6}, {1, 2, 3, 4, 5, 6, 7, 8}, float());
    add("complex double", 13, {15, 0, 2, 0, 7, 0, 7}, {1, 2, 3, 4, 5, 6, 7, 8}, double());
}

void TDMTest::dataTypes()
{
    QFETCH(int, dataType);
    QFETCH(QVector<qint64>, element);
    QFETCH(QVector<double>, values);
    QFETCH(QByteArray, little);
    QFETCH(QByteArray, big);
    for (const int version : {3, 4}) {
        // The order of the pixels changes here while the sizes stay little-endian, and a width of
        // 2 must still be read in both cases.
        for (const bool bigEndian : {false, true}) {
            const TTagWriter writer{version};
            const TDataSet image{dataType, {2, 2}, bigEndian ? big : little, {element.begin(), element.end()}};
            const TRef<TImage> read = Open(writer.File({kThumbnail.Write(writer), image.Write(writer)}, bigEndian), version);
            QVERIFY(read);
            QCOMPARE(Values(*read), TValues(values.begin(), values.end()));
            QCOMPARE(read->width, 2);
            QCOMPARE(read->isComplex, values.size() == 8);
            QCOMPARE(read->origin.sourceFormat, int(version == 3 ? kFromDM3 : kFromDM4));
            QCOMPARE(read->name, QString::fromUtf8("é 测试"));
            QVERIFY(!read->modified);
        }
    }
    // None of the readings above may have left a message, not even one that succeeded.
    QCOMPARE(Recorded().messages, QStringList());
}

void TDMTest::calibration_data()
{
    QTest::addColumn<QString>("unit");
    QTest::addColumn<int>("code");
    QTest::addColumn<double>("sampling");
    QTest::newRow("Angstrom") << QString::fromUtf8("Å") << int(kAngstrom) << 0.5;
    QTest::newRow("nanometres") << "nm" << int(kNanometre) << 0.5;
    // Micrometres become nanometres, so 0.5 turns into 500. For the inverse unit the factor is
    // inverted too, and 0.5 becomes 0.0005.
    QTest::newRow("micrometres") << QString::fromUtf8("µm") << int(kNanometre) << 500.0;
    QTest::newRow("per nanometre") << "1/nm" << int(kPerNanometre) << 0.5;
    QTest::newRow("per micrometre") << QString::fromUtf8("1/µm") << int(kPerNanometre) << 0.0005;
    QTest::newRow("electron volts") << "eV" << int(kElectronVolt) << 0.5;
    QTest::newRow("thousands of electron volts") << "keV" << int(kElectronVolt) << 500.0;
    QTest::newRow("none") << "" << int(kPixels) << 0.5;
    // An unknown unit counts as pixels, but its text and its scale are kept.
    QTest::newRow("unknown") << "furlong" << int(kPixels) << 0.5;
}

void TDMTest::calibration()
{
    QFETCH(QString, unit);
    QFETCH(int, code);
    QFETCH(double, sampling);
    const TTagWriter writer{4};
    // A single dimension of three values: a spectrum, read as an image of height 1.
    TDataSet set{2, {3}, BytesAs<float>({1, 2, 3}), {6}, unit, 0.5f, 20};
    // A value that no row would set, to see whether reading the file changes it.
    ReconstructionSetup().sampling = 0.2f;
    const TRef<TImage> spectrum = Open(writer.File({kThumbnail.Write(writer), set.Write(writer)}), 4);
    QVERIFY(spectrum);
    QCOMPARE(spectrum->height, 1);
    // Lengths in the specimen are taken over in Å: 0.5 nm gives 5 and 0.5 µm gives 5000.
    // Frequencies, energies and pixels leave the 0.2 as it was.
    QCOMPARE(ReconstructionSetup().sampling,
             float(code == kAngstrom ? sampling : code == kNanometre ? 10 * sampling : 0.2f));
    QCOMPARE(spectrum->unitCode, code);
    if (code == kPixels)
        QCOMPARE(spectrum->unitX, unit.isEmpty() ? "Pixels" : unit);
    QCOMPARE(spectrum->samplingX, float(sampling));
    QCOMPARE(spectrum->ExtentX(), float(3 * sampling));
    QCOMPARE(spectrum->xOrigin, float(-20 * sampling)); // the 20th value is the one at 0

    // A scale of 0 would give an image without extent, so 1 takes its place.
    set.scale = 0;
    QCOMPARE(Open(writer.File({kThumbnail.Write(writer), set.Write(writer)}), 4)->samplingX, 1.0f);
}

void TDMTest::choice_data()
{
    // The pixels of each data set are filled with a number of its own, so one value tells which
    // set was opened. Colours have four equal bytes for each pixel and read as that number.
    const TDataSet thumbnail{23, {2, 2}, QByteArray(16, '\1')}, colours{23, {2, 2}, QByteArray(16, '\5')};
    const TDataSet unknown{99, {2, 2}, QByteArray(16, '\6')};
    const TDataSet picture{9, {2, 2}, QByteArray(4, '\2'), {9}}, other{9, {2, 2}, QByteArray(4, '\3'), {9}};
    const TDataSet plot{9, {4}, QByteArray(4, '\4'), {9}};
    QTest::addColumn<QByteArray>("bytes");
    QTest::addColumn<double>("value"); ///< of all pixels, 0 for no image
    const auto add = [](const char *name, const std::vector<TDataSet> &sets, double value) {
        const TTagWriter writer{3};
        std::vector<QByteArray> written;
        for (const TDataSet &set : sets)
            written.push_back(set.Write(writer));
        QTest::newRow(name) << writer.File(written) << value;
    };
    add("picture", {thumbnail, picture}, 2);
    add("without a thumbnail", {picture}, 2);
    // Of several pictures the last one wins.
    add("last picture", {thumbnail, picture, other}, 3);
    // Plots and colours give way to a picture, wherever they stand, and are opened when there is
    // none.
    add("plot beside it", {thumbnail, picture, plot}, 2);
    add("colours beside it", {thumbnail, picture, colours}, 2);
    add("something beside it", {thumbnail, unknown, picture, unknown}, 2);
    add("plot alone", {thumbnail, plot}, 4);
    add("colours alone", {thumbnail, colours}, 5);
    // The thumbnail is never taken for the image, so a file with nothing else is refused.
    add("thumbnail alone", {thumbnail}, 0);
    add("unknown", {thumbnail, unknown}, 0);
}

void TDMTest::choice()
{
    QFETCH(QByteArray, bytes);
    QFETCH(double, value);
    const TRef<TImage> image = Open(bytes, 3);
    QCOMPARE(bool(image), value != 0);
    if (image)
        QCOMPARE(Values(*image), TValues(4, value));
    // Either an image or exactly one message.
    QCOMPARE(Recorded().messages, image ? QStringList() : QStringList("Unknown Image Format"));
}

/// In memory, or in its file when that takes more than half of the memory.
void TDMTest::series()
{
    const TTagWriter writer{4};
    // Three images of 1 by 2 pixels with big-endian numbers, so the bytes have to be reversed for
    // pixels left in the file as well.
    const TDataSet set{1, {1, 2, 3}, BytesAs<qint16>({1, 2, 3, 4, 5, 6}, true), {2}};
    const QByteArray bytes = writer.File({kThumbnail.Write(writer), set.Write(writer)}, true);
    for (const bool onDisk : {false, true}) {
        // Half of this is one byte less than the size of the file, which is just enough to leave
        // the pixels on disk.
        PhysicalMemorySize = onDisk ? quint64(2 * bytes.size() - 2) : 4'000'000'000;
        const TRef<TImage> image = Open(bytes, 4);
        auto *const member = dynamic_cast<TStackImage *>(image.Get());
        QVERIFY(member && member->stack);
        TImageStack &stack = *member->stack;
        QCOMPARE(stack.fileBacked, onDisk);
        QCOMPARE(stack.Count(), 3);
        // The last image, which needs the right offset within the data. The stack image itself
        // shows the first one.
        QCOMPARE(Values(*stack.GetImage(2)), (TValues{5, 6}));
        QCOMPARE(stack.GetImage(2)->samplingY, 0.5f);
        QCOMPARE(Values(*image), (TValues{1, 2}));
    }
}

void TDMTest::depth_data()
{
    QTest::addColumn<QString>("unit");
    QTest::addColumn<int>("fourth"); // dimension
    QTest::addColumn<float>("step");
    QTest::newRow("as the images") << "nm" << 1 << 3.0f;
    // The step is given in the unit of the images: 3 Å are 0.3 nm.
    QTest::newRow("another length") << QString::fromUtf8("Å") << 1 << 0.3f;
    // A depth that is no length can't be turned into nanometres, so the step is 1. The same holds
    // for several volumes behind each other, where the depth starts anew.
    QTest::newRow("time") << "s" << 1 << 1.0f;
    QTest::newRow("energy") << "eV" << 1 << 1.0f;
    QTest::newRow("none") << "" << 1 << 1.0f;
    QTest::newRow("volumes at several times") << "nm" << 2 << 1.0f;
}

/// From section to section.
void TDMTest::depth()
{
    QFETCH(QString, unit);
    QFETCH(int, fourth);
    QFETCH(float, step);
    const TTagWriter writer{3};
    // Each pixel has one byte, so the volume takes 2 · 2 · 2 = 8 bytes for each step of the fourth
    // dimension.
    TDataSet set{9, {2, 2, 2, fourth}, QByteArray(8 * fourth, '\1'), {9}};
    set.depthUnit = unit;
    const TRef<TImage> image = Open(writer.File({kThumbnail.Write(writer), set.Write(writer)}), 3);
    const auto *const member = dynamic_cast<TStackImage *>(image.Get());
    QVERIFY(member);
    QCOMPARE(member->stack->zStep, step);
    QCOMPARE(member->samplingX, 0.5f);
}

/// The rest of the file is read right behind values of every type.
void TDMTest::strangeTags()
{
    for (const int version : {3, 4}) {
        const TTagWriter writer{version};
        // The filling byte 0x15 is 21, the mark of a tag. A reader that stops too early would take
        // it for the next entry and go astray. The structure has fields of 2, 2, 4 and 1 bytes,
        // together 9, the nested arrays 2 · 3 · 2 = 12, and a name of 300 needs both bytes of its
        // length.
        std::vector<QByteArray> entries = {
            writer.Tag("64 bits", {11}, QByteArray(8, '\x15')),
            writer.Tag("unsigned", {12}, QByteArray(8, '\x15')),
            writer.Tag("text", {18, 3}, "abc"),
            writer.Tag("rectangle", {15, 0, 4, 0, 2, 0, 2, 0, 3, 0, 8}, QByteArray(9, '\x15')),
            writer.Tag("pairs", {20, 15, 0, 2, 0, 6, 0, 6, 3}, QByteArray(24, '\x15')),
            writer.Tag("arrays", {20, 20, 4, 3, 2}, QByteArray(12, '\x15')),
            writer.Tag(QByteArray(300, 'n'), {2}, "\x15\x15"),
        };
        if (version == 4) // which tells the length of everything
            entries.push_back(writer.Tag("unknown", {77, 1}, QByteArray(5, '\x15')));
        // The image comes last, so it is found only if each of the tags before it was passed by
        // its exact size.
        entries.push_back(TDataSet{9, {1, 2}, "\1\2", {9}}.Write(writer));
        const TRef<TImage> image = Open(writer.File(entries), version);
        QVERIFY(image);
        QCOMPARE(Values(*image), (TValues{1, 2}));
    }
    QCOMPARE(Recorded().messages, QStringList());
}

void TDMTest::refused_data()
{
    QTest::addColumn<QByteArray>("bytes");
    QTest::addColumn<QString>("message");
    const TTagWriter writer{3};
    const TDataSet set{9, {2, 2}, "\1\2\3\4", {9}};
    const QString damaged = "The file %1 is damaged or incomplete";
    // Puts an entry in front of a sound picture, so that a refusal is due to that entry.
    const auto with = [&](const QByteArray &entry) { return writer.File({entry, set.Write(writer)}); };
    QTest::newRow("empty") << QByteArray() << "File not a valid DM3 format";
    QTest::newRow("version 4") << TTagWriter{4}.File({}) << "File not a valid DM3 format";
    // The first 200 bytes end among the calibrations, before any pixel.
    QTest::newRow("cut") << with({}).left(200) << damaged;
    // The same type is skipped in version 4 by its length. In version 3 the reader can't tell
    // where the next entry starts.
    QTest::newRow("unknown type of unknown length") << with(writer.Tag("a", {77}, "1234")) << damaged;
    QTest::newRow("delimiter") << with(writer.Tag("a", {9}, "1").replace("%%%%", "%%%#"))
                               << "Tag type delimiter is not '%%%%'";
    // A height of 1 with a depth of 2 marks the line scan, though the pixels themselves are
    // complete.
    const TDataSet line{9, {2, 1, 2}, "\1\2\3\4", {9}};
    QTest::newRow("spectra along a line") << writer.File({kThumbnail.Write(writer), line.Write(writer)})
                                          << "The file %1 holds a line scan of spectra, which can not be opened";
    // 40000 pixels are announced and 4 bytes are there.
    QTest::newRow("too few pixels") << with(TDataSet{9, {200, 200}, "\1\2\3\4", {9}}.Write(writer)) << damaged;
}

void TDMTest::refused()
{
    QFETCH(QByteArray, bytes);
    QFETCH(QString, message);
    QVERIFY(!Open(bytes, 3));
    // Some messages name the file. Where the text has no %1, the replacement changes nothing.
    QCOMPARE(Recorded().messages,
             QStringList(message.replace("%1", mFolder.filePath(QString::fromUtf8("é 测试.dm3")))));
}

TAVRO_TEST(TDMTest)
#include "dmtest.moc"
