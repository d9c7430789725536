/*
 * Runs the same checks on a sample of each format: the sound file must open with its values, while
 * cut, changed or missing ones must end in an image of credible size or in one message. The rows
 * carry an index into kFormats, from which Sample() makes the bytes afresh. Open() writes them to
 * a file and calls the reader that came with the sample, and CheckDamaged() compares the result
 * with the messages recorded since.
 */
#include "documents/imagestack.h"
#include "fileformats/formats.h"
#include "support/recordinghost.h"
#include "support/test.h"

#include <QTemporaryDir>

#include <random>

// What every reader must do with sound and with damaged files.

namespace {

const struct {
    const char *name;
    TSampleFile (*make)();
} kFormats[] = {
    {"DM3", DM3Sample},
    {"DM4", DM4Sample},
    {"EBN", EBNSample},
    {"MRC", MRCSample},
    {"raw", RawSample},
    {"SER", SERSample},
    {"TIFF", TiffSample},
};

} // namespace

TFloats Values(const TArray &array)
{
    return {array.Read(), array.Read() + array.FloatCount()};
}

TFloats AllValues(const TImage &image)
{
    const auto *const member = dynamic_cast<const TStackImage *>(&image);
    if (!member || !member->stack)
        return Values(image.array);
    TFloats all;
    for (int i = 0; i < member->stack->Count(); ++i) {
        const TFloats values = Values(member->stack->GetImage(i)->array);
        all.insert(all.end(), values.begin(), values.end());
    }
    return all;
}

class TFormatsTest : public QObject {
    Q_OBJECT
private slots:
    void opens_data() { AddFormats(); }
    void opens();
    void cutFiles_data() { AddFormats(); }
    void cutFiles();
    void changedBytes_data() { AddFormats(); }
    void changedBytes();
    void missingFile_data() { AddFormats(); }
    void missingFile();

private:
    void AddFormats()
    {
        QTest::addColumn<int>("format");
        for (int i = 0; i < int(std::size(kFormats)); ++i)
            QTest::newRow(kFormats[i].name) << i;
    }
    TSampleFile Sample()
    {
        QFETCH(int, format);
        return kFormats[format].make();
    }
    TRef<TImage> Open(const TSampleFile &sample, const QByteArray &bytes)
    {
        QFile file(mFolder.filePath("Ünï 测试.x"));
        file.open(QIODevice::WriteOnly);
        file.write(bytes);
        file.close();
        // Messages of an earlier opening would spoil the count in CheckDamaged().
        Recorded().Clear();
        return sample.open(file.fileName());
    }
    /// An image that is no larger than the file could hold, or one message.
    void CheckDamaged(const TSampleFile &sample, const QByteArray &bytes)
    {
        const TRef<TImage> image = Open(sample, bytes);
        // A failed check leaves this function alone; the loops of the callers go on.
        QCOMPARE(Recorded().messages.size(), image ? 0 : 1);
        // Sizes in a damaged header may claim far more than is there: 100 bytes must not yield
        // more than 200 floats.
        if (image)
            QVERIFY(int(AllValues(*image).size()) <= 2 * bytes.size());
    }

    QTemporaryDir mFolder;
};

void TFormatsTest::opens()
{
    const TSampleFile sample = Sample();
    const TRef<TImage> image = Open(sample, sample.bytes);
    QVERIFY(image);
    QCOMPARE(AllValues(*image), sample.values);
    QVERIFY(!image->modified && !image->FilePath().isEmpty());
    QVERIFY(image->name.startsWith("Ünï 测试"));
    QCOMPARE(Recorded().messages, QStringList());
}

void TFormatsTest::cutFiles()
{
    const TSampleFile sample = Sample();
    // The step limits this to 150 cuts: 3000 bytes are cut at 0, 21, 42 and so on, short of the
    // whole length.
    for (int length = 0; length < sample.bytes.size(); length += 1 + sample.bytes.size() / 150)
        CheckDamaged(sample, sample.bytes.left(length));
}

void TFormatsTest::changedBytes()
{
    const TSampleFile sample = Sample();
    // The fixed seed repeats the same damage in each run. Every round starts from the sound bytes,
    // so changes don't pile up.
    std::mt19937 random(1);
    for (int i = 0; i < 300; ++i) {
        QByteArray bytes = sample.bytes;
        for (int n = 1 + int(random() % 4); n > 0; --n)
            bytes[int(random() % unsigned(bytes.size()))] = char(random());
        CheckDamaged(sample, bytes);
    }
}

void TFormatsTest::missingFile()
{
    // Open() would create a file and isn't used here, so the messages are cleared by hand.
    Recorded().Clear();
    QVERIFY(!Sample().open(mFolder.filePath("missing")));
    QCOMPARE(Recorded().messages.size(), 1);
}

TAVRO_TEST(TFormatsTest)
#include "formatstest.moc"
