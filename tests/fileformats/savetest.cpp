/*
 * Checks what saving and exporting write, what they ask, and what the open image remembers
 * afterwards. Most tests build a small image, write it to a temporary folder, then read the file
 * back or compare its bytes. Questions, messages, log lines and proposed paths land in a global
 * recorder, where a test queues its answers and chosen paths beforehand. A question without a
 * queued answer counts as agreed, and a file dialog without a queued path as cancelled. Exports to
 * the image's own format make the file its home, which later calls of Save and SavesUnasked depend
 * on; later tests repeat this for stacks, volumes and numbered series.
 */
#include "core/programstate.h"
#include "documents/image3d.h"
#include "documents/imagestack.h"
#include "documents/shownpart.h"
#include "fileformats/formats.h"
#include "fileformats/imagefiles.h"
#include "fileformats/rawimport.h"
#include "support/recordinghost.h"
#include "support/test.h"

#include <QDateTime>
#include <QTemporaryDir>

#include <cmath>
#include <functional>

namespace {

// Indexed by the numbers of the save types, so the order must follow theirs. Three TIFF types
// share a suffix, and the empty first entry belongs to no type from text to EBN.
constexpr const char *kSuffixes[] = {"", "txt", "raw", "tif", "tif", "tif", "dat", "mrc", "ebn"};

/// 3 × 2 pixels.
TImage MakeImage(const TFloats &values)
{
    // Expects 6 values for a real image or 12 for a complex one, as pairs of real and imaginary
    // part. Only the pointer is handed over, so a shorter list would be read beyond its end.
    TImage image(3, 2, values.data(), 90, values.size() == 12 ? kComplex64 : kFloat32);
    image.SetCalibration(0.03, 0.03, kNanometre);
    return image;
}

} // namespace

// Lets QtTest keep a function in a column of its data table.
Q_DECLARE_METATYPE(std::function<void(TImage &)>)

class TSaveTest : public QObject {
    Q_OBJECT
private slots:
    void init();
    void readBack_data();
    void readBack();
    void levels_data();
    void levels();
    void shownPictures();
    void texts();
    void failures_data();
    void failures();
    void cancelled();
    void colorsAndTransforms();
    void saveAgain();
    void proposedNames();
    void chosenNames_data();
    void chosenNames();
    void members();
    void imageOverItsMovie();
    void series();
    void rawExports_data();
    void rawExports();

private:
    QString Path(const QString &name) const { return mFolder.filePath(name); }
    QByteArray Bytes(const QString &name) const
    {
        QFile file(Path(name));
        file.open(QIODevice::ReadOnly);
        return file.readAll();
    }
    /// Headerless files as the numbers of a type.
    TRef<TImage> Read(const QString &path, int rawType)
    {
        // A type of 0 stands for a file that describes itself. Headerless ones are taken as 3 × 2
        // pixels, so larger images can't be read back this way.
        TRawImportSettings settings;
        settings.width = 3;
        settings.height = 2;
        settings.dataType = rawType;
        return rawType ? ReadRawImage(path, settings) : OpenImageFile(path);
    }

    QTemporaryDir mFolder;
};

void TSaveTest::init()
{
    Recorded().Clear();
    // Dialogs that have no better folder start in the temporary one, so no test depends on the
    // folders of the user.
    DefaultOpenDirectory = mFolder.path();
}

void TSaveTest::readBack_data()
{
    QTest::addColumn<int>("type");
    QTest::addColumn<TFloats>("values");
    QTest::addColumn<TFloats>("stored"); // none: the same
    QTest::addColumn<QString>("question");
    // The pairs have the moduli 5, 5, 1, 2, 3, 4. Their smallest isn't 0, which shows whether a
    // format scales from the minimum or from 0.
    const TFloats any{-0.5, 1e7f, 2, 3, 4, 5}, pairs{0, 5, 3, 4, -1, 0, -2, 0, 3, 0, 4, 0};
    const TFloats to16Bits{0, 13107, 26214, 39321, 52428, 65535}, to16000{0, 3200, 6400, 9600, 12800, 16000};
    const QString to255 = "The Display data will be scaled between 0 - 255. Do you want to Continue?";
    const QString to65535 = "The Display data will be scaled between 0 - 65535. Do you want to Continue?";
    const QString toShort = "The data will be scaled between 0 - 16000. Do you want to Continue?";
    const auto row = [](const char *name, int type, const TFloats &values, const TFloats &stored = {},
                        const QString &question = {}) {
        QTest::newRow(name) << type << values << stored << question;
    };
    row("floats", kSaveRawFloat, any);
    row("complex floats", kSaveRawFloat, pairs);
    row("float TIFF", kSaveTIFFFloat, any);
    row("complex TIFF", kSaveTIFFFloat, pairs);
    row("MRC", kSaveMRC, any);
    row("complex MRC", kSaveMRC, pairs);
    // From minimum to maximum onto 0 to 255: 10 / 50 × 255 = 51.
    row("8 bits", kSaveTIFF8, {0, 10, 20, 30, 40, 50}, {0, 51, 102, 153, 204, 255}, to255);
    // A single value has no range to spread, so the 7 is stored as it is.
    row("8 bits, one value", kSaveTIFF8, {7, 7, 7, 7, 7, 7}, {}, to255);
    // The range comes from the finite values, 0 to 50. Infinity ends at the upper limit, negative
    // infinity and NaN at 0.
    row("8 bits, some of them no numbers", kSaveTIFF8, {0, 10, INFINITY, NAN, -INFINITY, 50},
        {0, 51, 255, 0, 0, 255}, to255);
    // The smallest modulus becomes 0 and fractions are cut: (2 − 1) / 4 × 255 = 63.75 is stored as
    // 63.
    row("8 bits, moduli", kSaveTIFF8, pairs, {255, 255, 0, 63, 127, 191}, to255);
    // Values that the type can hold stay unscaled and nothing is asked; 1000.9 loses its fraction.
    row("16 bits that fit", kSaveTIFF16, {0, 1, 2, 300, 1000.9f, 65535}, {0, 1, 2, 300, 1000, 65535});
    // Cutting alone would turn 99.99999 into 99. Values this close to a whole number count as that
    // number, and the slightly negative one as 0, so that it doesn't bring on scaling.
    row("16 bits that rounding has left", kSaveTIFF16, {-1e-5f, 1, 2, 3, 99.99999f, 254.99998f},
        {0, 1, 2, 3, 100, 255});
    // A maximum of 253.75 is still too small to be kept as it is, while 254.99998 in the row
    // before passes as 255. Here 50.75 / 253.75 × 65535 = 13107.
    row("16 bits, nearly that many", kSaveTIFF16, {0, 50.75f, 101.5f, 152.25f, 203, 253.75f}, to16Bits, to65535);
    row("16 bits for small values", kSaveTIFF16, {0, 1, 2, 3, 4, 5}, to16Bits, to65535);
    row("16 bits for large values", kSaveTIFF16, {0, 20000, 40000, 60000, 80000, 100000}, to16Bits, to65535);
    row("16 bits for negative values", kSaveTIFF16, {-1000, 0, 1000, 2000, 3000, 4000}, to16Bits, to65535);
    // Scaling to 16000 is usual for this format and goes unasked. The question comes with negative
    // values, which shift the zero, and with complex ones, of which only the real parts are kept.
    row("MAL", kSaveMAL, {0, 1, 2, 3, 4, 5}, to16000);
    row("MAL, negative values", kSaveMAL, {-3, -2, -1, 0, 1, 2}, to16000, toShort);
    row("MAL, real parts", kSaveMAL, {0, 9, 1, 9, 2, 9, 3, 9, 4, 9, 5, 9}, to16000, toShort);
    row("MAL, zeros", kSaveMAL, {0, 0, 0, 0, 0, 0});
    row("EBN", kSaveEBN, {0, 1, 2, 3, 4, 5}, to16000);
    row("EBN, negative values", kSaveEBN, {-3, -2, -1, 0, 1, 2}, to16000, toShort);
    // Moduli are scaled from 0 and not from their minimum: 1 / 5 × 16000 = 3200. In a TIFF of 8
    // bits the same modulus becomes 0.
    row("EBN, moduli", kSaveEBN, pairs, {16000, 16000, 3200, 6400, 9600, 12800});
}

void TSaveTest::readBack()
{
    QFETCH(int, type);
    QFETCH(TFloats, values);
    QFETCH(TFloats, stored);
    QFETCH(QString, question);
    TImage image = MakeImage(values);
    // Letters beyond Latin-1 show that the name passes through every writer and reader intact.
    const QString path = Path(QString("Ünï 测试.%1").arg(kSuffixes[type]));
    QCOMPARE(image.ExportScaled(path, type), TSaveResult::kWritten);
    QCOMPARE(Recorded().questions, question.isEmpty() ? QStringList() : QStringList(question));
    // MAL and EBN files note their scale in the log even when nothing was asked. A TIFF of 16 bits
    // does so when it had to ask, one of 8 bits not at all.
    const bool isScaled = type == kSaveMAL || type == kSaveEBN || (type == kSaveTIFF16 && !question.isEmpty());
    QCOMPARE(Recorded().log.contains("holds scaled values: 0 to "), isScaled);

    const int floats = image.isComplex ? kComplex64 : kFloat32;
    // MAL and raw files are read as bare numbers, of the type that was written; the others go
    // through the reader of their format.
    const int rawType = type == kSaveMAL ? kInt16 : type == kSaveRawFloat ? floats : 0;
    const TRef<TImage> read = Read(path, rawType);
    QVERIFY(read);
    QCOMPARE(Values(read->array), stored.empty() ? values : stored);
    if (!rawType && type != kSaveEBN)
        QCOMPARE(read->samplingX, 0.3f); // in Å

    // The open image only learns where it is.
    QVERIFY(std::memcmp(image.array.Read(), values.data(), values.size() * sizeof(float)) == 0);
    QCOMPARE(image.FilePath(), path);
    QCOMPARE(image.origin.saveType, type);
    QVERIFY(!image.modified);

    // Save writes the same file without a question.
    const QByteArray before = Bytes(QFileInfo(path).fileName());
    Recorded().Clear();
    // Set by hand so that the last line can show that Save clears it. The saved type, checked
    // above, is what lets Save repeat the format and scaling.
    image.modified = true;
    QCOMPARE(image.Save(), TSaveResult::kWritten);
    QCOMPARE(Bytes(QFileInfo(path).fileName()), before);
    QVERIFY(!image.modified && Recorded().questions.isEmpty());
}

void TSaveTest::levels_data()
{
    QTest::addColumn<int>("type");
    QTest::addColumn<std::function<void(TImage &)>>("prepare");
    QTest::addColumn<TFloats>("stored");
    // Wrapped in std::function, since a cell must have exactly the type of its column and each
    // lambda has its own.
    const auto row = [](const char *name, int type, auto prepare, const TFloats &stored) {
        QTest::newRow(name) << type << std::function<void(TImage &)>(prepare) << stored;
    };
    const auto apply = [](TImage &image) {
        image.MakeDisplayImage(true);
        image.SetLevels(10, 30);
    };
    // Takes apply by copy: the rows run after this function has returned, when a reference to it
    // would dangle.
    const auto invert = [apply](TImage &image) {
        apply(image);
        image.SetDisplayRange(-1, 0.5f, 10, 30);
    };
    const auto rescale = [apply](TImage &image) {
        apply(image);
        image *= 2;
    };
    const auto wide = [](TImage &image) {
        image *= 1e5f;
        image.MakeDisplayImage(true);
    };
    const auto narrowAgain = [wide](TImage &image) {
        wide(image);
        image /= 1e3f;
    };
    // Ranges kept in beforeTurn must not narrow the file, whose values still run from 0 to 50.
    const auto turned = [](TImage &image) {
        image.kept.beforeTurn = {{10, 20}, {10, 20}, {}};
        image.MakeDisplayImage(true);
    };
    const auto strong = [](TImage &image) { image.contrast = 3; };
    const auto limited = [strong](TImage &image) {
        strong(image);
        image.SetLimits(0, 25);
    };
    const auto wideAndLimited = [wide](TImage &image) {
        wide(image);
        image.SetLimits(0, 2.5e6f);
    };
    // Levels of 10 to 30 cut off what lies outside: 20 is halfway and becomes 127, while 30 and
    // above become 255. The inverted row mirrors this.
    row("levels of the user", kSaveTIFF8, apply, {0, 0, 127, 255, 255, 255});
    row("inverted", kSaveTIFF8, invert, {255, 255, 127, 0, 0, 0});
    const auto applyEqual = [](TImage &image) { image.SetLevels(20, 20); };
    row("equal levels are none", kSaveTIFF8, applyEqual, {0, 51, 102, 153, 204, 255});
    // Arithmetic on the image drops the levels. Were 10 to 30 still in force, the doubled values
    // from 40 upwards would all be white.
    row("no levels any more", kSaveTIFF8, rescale, {0, 51, 102, 153, 204, 255});
    row("16 bits keep all values", kSaveTIFF16, apply, {0, 13107, 26214, 39321, 52428, 65535});
    row("16 bits know no contrast", kSaveTIFF16, strong, {0, 13107, 26214, 39321, 52428, 65535});
    // Limits do count for 16 bits, unlike levels and contrast: 10 / 25 × 65535 = 26214, and what
    // exceeds 25 is saturated.
    row("limits of a script", kSaveTIFF16, limited, {0, 26214, 52428, 65535, 65535, 65535});
    row("limits of values that span much", kSaveTIFF16, wideAndLimited, {0, 26214, 52428, 65535, 65535, 65535});
    row("the same on the screen", kSaveTIFF8, wideAndLimited, {0, 102, 204, 255, 255, 255});
    row("16 bits have no logarithm unasked", kSaveTIFF16, wide, {0, 13107, 26214, 39321, 52428, 65535});
    const auto logarithmic = [](TImage &image) {
        image = MakeImage({0, 0, 1, 3, 7, 15}); // log2(1 + x) = 0, 0, 1, 2, 3, 4
        image.logScale = true;
    };
    // With logScale set the file holds the logarithm: log2(1 + 1) = 1 of at most 4 gives 65535 / 4
    // = 16383.
    row("a logarithm of all values", kSaveTIFF16, logarithmic, {0, 0, 16383, 32767, 49151, 65535});
    // After × 100000 and / 1000 the values are 0 to 5000. They fit into 16 bits and are stored
    // unscaled, without a trace of the wide range before.
    row("a former logarithm", kSaveTIFF16, narrowAgain, {0, 1000, 2000, 3000, 4000, 5000});
    row("a turned image", kSaveTIFF16, turned, {0, 13107, 26214, 39321, 52428, 65535});
}

/// What a picture file has of the range on the screen.
void TSaveTest::levels()
{
    QFETCH(int, type);
    QFETCH(std::function<void(TImage &)>, prepare);
    QFETCH(TFloats, stored);
    TImage image = MakeImage({0, 10, 20, 30, 40, 50});
    prepare(image);
    QCOMPARE(image.ExportScaled(Path("levels.tif"), type), TSaveResult::kWritten);
    QCOMPARE(Values(Read(Path("levels.tif"), 0)->array), stored);
}

/// A file of 8 bits is the picture on the screen, whatever of a transform that shows, and also beside a
/// hot pixel.
void TSaveTest::shownPictures()
{
    const auto checkPicture = [this](TImage &image) {
        // The picture is made on a copy, so that the export can't profit from a display image that
        // the test has prepared. Green stands for the grey, and a difference of 1 allows for
        // rounding.
        TImage shown(image);
        shown.MakeDisplayImage(true);
        QCOMPARE(image.ExportScaled(Path("part.tif"), kSaveTIFF8), TSaveResult::kWritten);
        const TRef<TImage> read = Read(Path("part.tif"), 0);
        for (int i = 0; i < 256; ++i) {
            const int grey = qGreen(shown.displayImage.pixel(i % 16, i / 16));
            QVERIFY(std::abs(read->PixelValue(i % 16, i / 16) - float(grey)) <= 1);
        }
    };
    TImage transform(16, 16);
    for (int i = 0; i < 256; ++i)
        transform.SetPixel(i % 16, i / 16, float(i % 7 + (i / 16) % 5));
    // Copied before the transform below, so it stays real. Its other pixels reach at most 6 + 4 =
    // 10, which a range up to 5000 would turn black.
    TImage hot(transform);
    hot.SetPixel(1, 2, 5000);
    for (const int survey : {0, 1}) {
        hot.SetDisplayRangeMode(survey);
        checkPicture(hot);
    }
    transform.FFT();
    // Relies on the display modes from modulus to imaginary part being consecutive numbers.
    for (int part = kShowModulus; part <= kShowImaginary; ++part) {
        transform.complexDisplayMode = part;
        checkPicture(transform);
    }

    // Phases from −π to π, not their logarithms.
    transform.complexDisplayMode = kShowPhase;
    transform.ExportScaled(Path("phase.tif"), kSaveTIFF16);
    const TRef<TImage> read = Read(Path("phase.tif"), 0), phases = ShownPart(transform);
    const float least = phases->array.Min(), range = phases->array.Max() - least;
    for (int i = 0; i < 256; ++i) {
        // The phases are stretched over their own range, from the least to the greatest, onto 0 to
        // 65535.
        const float level = (phases->PixelValue(i % 16, i / 16) - least) / range * 65535;
        QVERIFY(std::abs(read->PixelValue(i % 16, i / 16) - level) <= 1);
    }
}

void TSaveTest::texts()
{
    TImage real = MakeImage({0, -1.5, 2, 3, 1.25e-7f, 1e10f});
    TImage complex = MakeImage({0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11});
    real.ExportScaled(Path("real.txt"), kSaveText);
    // A small value gets more decimals, as 1.25e-7 would be 0.000000 with six. A large one is
    // written out without an exponent.
    QCOMPARE(Bytes("real.txt"), QByteArray("\t0.000000\t-1.500000\t2.000000\n"
                                           "\t3.000000\t0.000000125000\t10000000000.000000\n"));
    complex.ExportScaled(Path("complex.txt"), kSaveText);
    QCOMPARE(Bytes("complex.txt").left(41), QByteArray("(\t0.000000\t1.000000)(\t2.000000\t3.000000)("));
    // Type 0 leaves the layout to the suffix, here commas with none at the end of a line.
    complex.ExportScaled(Path("complex.csv"), 0);
    QCOMPARE(Bytes("complex.csv").left(35), QByteArray("0.000000,1.000000,2.000000,3.000000"));
    QVERIFY(!Bytes("complex.csv").contains(",\n"));
    complex.ExportScaled(Path("complex.txt"), kSaveText);
    // Save writes the pairs as plain columns, without the brackets that the export before put into
    // the same file.
    complex.Save();
    QCOMPARE(Bytes("complex.txt").left(36), QByteArray("0.000000\t1.000000\t2.000000\t3.000000\t"));
}

void TSaveTest::failures_data()
{
    QTest::addColumn<int>("type");
    for (int type = kSaveText; type <= kSaveEBN; ++type)
        QTest::addRow("type %d", type) << type;
}

/// Nothing can be written below a file.
void TSaveTest::failures()
{
    QFETCH(int, type);
    // The temporary QFile creates an empty file and closes it at once. A path that uses it as a
    // folder then fails for all formats.
    QVERIFY(QFile(Path("file")).open(QIODevice::WriteOnly));
    const QString below = Path("file/image.") + kSuffixes[type];
    TImage image = MakeImage({0, 1, 2, 3, 4, 5});
    QCOMPARE(image.ExportScaled(below, type), TSaveResult::kFailed);
    QCOMPARE(Recorded().messages.size(), 1);
    QVERIFY(Recorded().messages[0].contains(below));
    // A failed export leaves the image unsaved and without a home, so a later Save won't take the
    // path for its own.
    QVERIFY(image.modified && image.FilePath().isEmpty());
    QVERIFY(!image.ExportRaw(below, kInt16, false));
    QCOMPARE(image.SaveAsType(below, kInt16, false, type), TSaveResult::kFailed);
    // Each of the three attempts reports once, whether it comes through ExportScaled, ExportRaw or
    // SaveAsType.
    QCOMPARE(Recorded().messages.size(), 3);
}

void TSaveTest::cancelled()
{
    QVERIFY(QFile(Path("old.tif")).open(QIODevice::WriteOnly));
    TImage image = MakeImage({0, 1, 2, 3, 4, 5});
    Recorded().answers << false;
    QCOMPARE(image.ExportScaled(Path("old.tif"), kSaveTIFF8), TSaveResult::kCancelled);
    // Refusing the scaling must come before the file is touched. Both checks are needed, as Bytes
    // also returns nothing for a file that doesn't exist.
    QVERIFY(QFile::exists(Path("old.tif")) && Bytes("old.tif").isEmpty());
    QVERIFY(image.modified && image.FilePath().isEmpty() && Recorded().messages.isEmpty());
}

void TSaveTest::colorsAndTransforms()
{
    // Colours belong to the levels of the picture.
    TImage colored = MakeImage({0, 10, 20, 30, 40, 50});
    colored.SetRainbowPalette();
    colored.ExportScaled(Path("colored.tif"), kSaveTIFF8);
    const TRef<TImage> read = Read(Path("colored.tif"), 0);
    // The value 10 is stored as 51, so this is the entry of the palette that colours it.
    QCOMPARE(read->palette->entries[51], colored.palette->entries[51]);
    QCOMPARE(read->displayMax, 255.0f);

    // Also those that were painted over the greys, which a duplicate has too.
    TImage painted = MakeImage({0, 10, 20, 30, 40, 50});
    QVector<QRgb> colors = painted.palette->colours;
    colors[51] = qRgb(255, 0, 0);
    painted.SetColorTable(colors);
    TImage(painted).ExportScaled(Path("painted.tif"), kSaveTIFF8);
    QCOMPARE(Read(Path("painted.tif"), 0)->palette->colours[51], colors[51]);

    // A transform is written as it is shown, with its origin at the centre.
    TImage transform = MakeImage({1, 1, 1, 1, 1, 1});
    transform.FFT();
    transform.axisAngle = 60;
    transform.ExportScaled(Path("transform.tif"), kSaveTIFFFloat);
    QCOMPARE(Recorded().log,
             QString("transform.tif has no place for the scale in 1/nm and the angle of 60° between its "
                     "axes, which an MRC file keeps\n"));
    // The six ones add up to 6 at the origin. The centre of 3 × 2 pixels is column 1, row 1, or
    // pixel 1 × 3 + 1 = 4, whose real part is number 8 of the list.
    QCOMPARE(Values(Read(Path("transform.tif"), 0)->array), (TFloats{0, 0, 0, 0, 0, 0, 0, 0, 6, 0, 0, 0}));
    QVERIFY(transform.ExportRaw(Path("transform.raw"), kComplex64, false));
    QCOMPARE(Values(Read(Path("transform.raw"), kComplex64)->array), (TFloats{0, 0, 0, 0, 0, 0, 0, 0, 6, 0, 0, 0}));
    // The rearranging is for the file alone: the open transform keeps its origin in the first
    // pixel.
    QVERIFY(transform.array.fourierOrder);
    QCOMPARE(transform.PixelValue(0, 0), 6.0f);
}

/// Files are never replaced unasked that hold more, as the numbers of a camera, or another type.
void TSaveTest::saveAgain()
{
    MakeImage({0, 1, 2, 3, 4, 500}).ExportScaled(Path("own.tif"), kSaveTIFFFloat);
    const TRef<TImage> own = Read(Path("own.tif"), 0);
    own->SetPixel(0, 0, 7);
    QVERIFY(own->SavesUnasked());
    QCOMPARE(own->Save(), TSaveResult::kWritten);
    QCOMPARE(Read(Path("own.tif"), 0)->PixelValue(0, 0), 7.0f);

    // The 500 keeps these values unscaled, so the refusal to save below rests on the stored type
    // and not on a loss of scale.
    MakeImage({0, 1, 2, 3, 4, 500}).ExportScaled(Path("opened.tif"), kSaveTIFF16);
    const QByteArray before = Bytes("opened.tif");
    const TRef<TImage> image = Read(Path("opened.tif"), 0);
    QVERIFY(!image->SavesUnasked());
    // Save falls back on the file dialog here, and with no path queued that means cancelled.
    QCOMPARE(image->Save(), TSaveResult::kCancelled);
    QCOMPARE(Bytes("opened.tif"), before);

    // From now on the image owns a file of floats that Tavro wrote itself, so Save needs no
    // further question.
    Recorded().paths << Path("new.tif");
    QCOMPARE(image->Save(), TSaveResult::kWritten);
    QVERIFY(image->SavesUnasked());
    // What Tavro writes is no surprise, what another program puts there is not replaced unasked.
    QVERIFY(MakeImage({0, 1, 2, 3, 4, 5}).ExportScaled(Path("new.tif"), kSaveTIFFFloat) == TSaveResult::kWritten);
    QVERIFY(image->SavesUnasked());
    QFile next(Path("new.tif")); // as when it is synchronised
    QVERIFY(next.open(QIODevice::ReadWrite));
    // A new time alone, with the same contents, is no reason to ask.
    QVERIFY(next.setFileTime(QDateTime::currentDateTime().addSecs(60), QFile::FileModificationTime));
    QVERIFY(image->SavesUnasked());
    // The length stays the same, only the last byte differs. The flush comes before the time is
    // set, or else writing it later would move the time again.
    QVERIFY(next.seek(next.size() - 1) && next.putChar('!') && next.flush());
    QVERIFY(next.setFileTime(QDateTime::currentDateTime().addSecs(90), QFile::FileModificationTime));
    next.close();
    Recorded().Clear();
    QCOMPARE(image->Save(), TSaveResult::kCancelled);
    QVERIFY(Recorded().messages.value(0).contains("something else"));
    Recorded().paths << Path("new.tif");
    QCOMPARE(image->Save(), TSaveResult::kWritten);
    QVERIFY(image->SavesUnasked());
    // One more byte at the end counts as a foreign change too.
    QVERIFY(next.open(QIODevice::Append) && next.putChar('!'));
    next.close();
    // With the file gone there is nothing to replace, so Save writes it again although no path is
    // queued.
    QVERIFY(!image->SavesUnasked() && next.remove());
    QCOMPARE(image->Save(), TSaveResult::kWritten);
    QVERIFY(image->SavesUnasked());

    image->SetFileName(Path("elsewhere.tif"));
    QVERIFY(!image->SavesUnasked());
}

/// A name with a dot in it is not cut. Files go back to the folder that they come from, or else the
/// one of another series would be replaced, whose files have the same names.
void TSaveTest::proposedNames()
{
    TImage image = MakeImage({0, 1, 2, 3, 4, 5});
    image.SetFileName(Path("grid_0.5nm.tif"));
    QCOMPARE(image.name, QString("grid_0.5nm"));
    for (const QString name : {"grid_0.5nm", "grid.old", "a.b"}) {
        image.SetName(name);
        image.SaveAs();
        QCOMPARE(Recorded().proposed, Path(name + ".tif"));
    }
    // A suffix that belongs to a known image format is replaced, unlike the .old and .5nm above,
    // which count as part of the name.
    image.SetName("opened.dm3");
    image.SaveAs();
    QCOMPARE(Recorded().proposed, Path("opened.tif"));

    QTemporaryDir monday;
    // The folders renamed/today don't exist, so the nearest existing one above them is proposed.
    // Where this would lead up to the root, as in the next case, it is the home folder.
    image.SetFileName(monday.filePath("renamed/today/img_001.tif"));
    image.SaveAs();
    QCOMPARE(Recorded().proposed, monday.filePath("img_001.tif"));
    image.SetFileName("/renamed/img_001.tif");
    image.SaveAs();
    QCOMPARE(Recorded().proposed, QDir::homePath() + "/img_001.tif");
    image.SetFileName(monday.filePath("img_001.tif"));
    image.SaveAs();
    QCOMPARE(Recorded().proposed, monday.filePath("img_001.tif"));
    image.SetFileName(monday.filePath("IMG_9.TIF")); // as cameras write it
    image.SaveAs();
    QCOMPARE(Recorded().proposed, monday.filePath("IMG_9.TIF"));
    image.SetFileName(monday.filePath("img_001.tif"));
    // A part has no file of its own but still proposes the folder of the image it was cut from.
    TImage part(image, IRect(0, 0, 2, 2)); // another day has a file of this name too
    part.SetName(image.name);
    part.SaveAs();
    QCOMPARE(Recorded().proposed, monday.filePath("img_001.tif"));
    const auto stack = TRef<TImageStack>::Adopt(new TImageStack);
    stack->AddImage(new TStackImage(image, nullptr));
    stack->SetFileName(monday.filePath("series.mrc"));
    // A member of a stack takes the folder from the file of the stack, but the name from the
    // untitled stack and the suffix of a format that holds all images.
    stack->currentImage->SaveAs();
    QCOMPARE(Recorded().proposed, monday.filePath("untitled.mrc"));
}

void TSaveTest::chosenNames_data()
{
    QTest::addColumn<QString>("chosen");
    QTest::addColumn<QString>("format");
    QTest::addColumn<QString>("written");
    QTest::addColumn<int>("type");
    // An empty format leaves the choice of the dialog as proposed, a TIFF of floats.
    QTest::newRow("as proposed") << "a" << "" << "a.tif" << int(kSaveTIFFFloat);
    // An unknown suffix gives way to that of the chosen format. The suffix for raw files instead
    // outweighs the format, as the next row shows.
    QTest::newRow("foreign suffix") << "a.png" << "MAL Input File" << "a.dat" << int(kSaveMAL);
    QTest::newRow("raw files by their suffix") << "b.RAW" << "MRC File" << "b.raw" << int(kSaveRawFloat);
    QTest::newRow("suffix of another format") << "scan.MRC" << "" << "scan.MRC" << int(kSaveMRC);
    QTest::newRow("other name of a format") << "scan.rec" << "" << "scan.rec" << int(kSaveMRC);
    QTest::newRow("text for another program") << "table.csv"
                                              << "ASCII"
                                              << "table.csv" << int(kSaveText);
    // MAL files end in .dat as well, but without that format chosen the suffix means plain floats.
    QTest::newRow("numbers alone, unscaled") << "scan.dat"
                                             << ""
                                             << "scan.dat" << int(kSaveRawFloat);
    QTest::newRow("suffix in capitals") << "SCAN.MRC" << "MRC File" << "SCAN.MRC" << int(kSaveMRC);
    // A suffix of one format with another one chosen: the choice wins and the name is changed to
    // match.
    QTest::newRow("another format chosen") << "scan.mrc" << "ASCII" << "scan.txt" << int(kSaveText);
    // The .5nm is no suffix, so .mrc is added and nothing is cut off.
    QTest::newRow("no suffix") << "sample_0.5nm" << "MRC File" << "sample_0.5nm.mrc" << int(kSaveMRC);
    QTest::newRow("several dots") << "a.b.tiff" << "16 Bit GrayScale TIFF" << "a.b.tiff" << int(kSaveTIFF16);
}

void TSaveTest::chosenNames()
{
    QFETCH(QString, chosen);
    QFETCH(QString, format);
    QFETCH(QString, written);
    QFETCH(int, type);
    TImage image = MakeImage({0, 1, 2, 3, 4, 5});
    Recorded().paths << Path(chosen);
    Recorded().format = format;
    QCOMPARE(image.SaveAs(), TSaveResult::kWritten);
    QCOMPARE(image.FilePath(), Path(written));
    QCOMPARE(image.origin.saveType, type);

    // Nobody has agreed to replace a file of this name.
    if (written == chosen)
        return;
    Recorded().Clear();
    Recorded().paths << Path(chosen);
    Recorded().format = format;
    Recorded().answers << false;
    QCOMPARE(image.SaveAs(), TSaveResult::kCancelled);
    QVERIFY(Recorded().questions.value(0).contains(written));
}

/// An MRC file holds all images of a stack or volume; other files don't save them.
void TSaveTest::members()
{
    const auto stack = TRef<TImageStack>::Adopt(new TImageStack);
    for (int i = 0; i < 2; ++i)
        stack->AddImage(new TStackImage(MakeImage({0, 1, 2, 3, 4, 300}), nullptr));
    TStackImage *const image = stack->GetImage(1);
    QCOMPARE(image->ExportScaled(Path("one.tif"), kSaveTIFFFloat), TSaveResult::kWritten);
    // Exporting one member leaves it modified and without a path, since the file can't stand for
    // the whole stack.
    QVERIFY(image->modified && image->FilePath().isEmpty());
    QCOMPARE(Recorded().messages, QStringList());
    Recorded().paths << Path("one.tif");
    Recorded().format = "Floating Point TIFF";
    QCOMPARE(image->SaveAs(), TSaveResult::kWritten);
    QVERIFY(image->modified && Recorded().messages.value(0).startsWith("\"one.tif\" holds only the image"));

    Recorded().format.clear();
    // With no format named, the proposed one is MRC. It holds both images, so neither counts as
    // modified afterwards.
    Recorded().paths << Path("all");
    QCOMPARE(image->SaveAs(), TSaveResult::kWritten);
    QVERIFY(!image->modified && !stack->GetImage(0)->modified);
    QCOMPARE(stack->FilePath(), Path("all.mrc"));
    QCOMPARE(TImageStack(Path("all.mrc")).Count(), 2);
    stack->GetImage(0)->SetPixel(0, 0, 9);
    // Saving the second image also writes the change in the first, because Save works on the stack
    // as a whole.
    QCOMPARE(image->Save(), TSaveResult::kWritten);
    QCOMPARE(TImageStack(Path("all.mrc")).GetImage(0)->PixelValue(0, 0), 9.0f);
    image->SetModified(true);
    QCOMPARE(stack->SaveAsMRC(Path("copy.mrc")), TSaveResult::kWritten);
    QVERIFY(!image->IsModified() && image->FilePath() == Path("copy.mrc"));
    QCOMPARE(stack->currentImage->name, stack->title);

    const auto volume = TRef<TImage3D>::Adopt(new TImage3D(Path("all.mrc")));
    volume->SectionImage()->SetPixel(1, 0, 7);
    QCOMPARE(volume->SectionImage()->Save(), TSaveResult::kWritten);
    // The section shown first is number 0, so its pixel (1, 0) is the voxel (1, 0, 0).
    QCOMPARE(TImage3D(Path("all.mrc")).VoxelValue(1, 0, 0), 7.0f);
    volume->SectionImage()->SetModified(true);
    QCOMPARE(volume->SaveAsMRC(Path("copy.mrc")), TSaveResult::kWritten);
    QVERIFY(!volume->SectionImage()->IsModified() && volume->SectionImage()->FilePath() == Path("copy.mrc"));

    // Of a stack on disk only one image is in memory.
    PhysicalMemorySize = 100;
    const auto large = TRef<TImageStack>::Adopt(new TImageStack(Path("all.mrc")));
    QVERIFY(large->fileBacked);
    QCOMPARE(large->GetImage(0)->Save(), TSaveResult::kCancelled);
}

/// A dialog proposes the name of the movie itself for one of its images.
void TSaveTest::imageOverItsMovie()
{
    const QByteArray movie = TiffSample().bytes;
    QFile file(Path("movie.tif"));
    QVERIFY(file.open(QIODevice::WriteOnly) && file.write(movie) > 0);
    file.close();
    const TRef<TImage> image = OpenImageFile(Path("movie.tif"));
    QVERIFY(dynamic_cast<TStackImage *>(image.Get()) && !image->IsModified());
    Recorded().format = "Floating Point TIFF";
    // Refusing comes first, since agreeing replaces the movie by a single image.
    for (const bool agrees : {false, true}) {
        Recorded().paths << Path("movie.tif");
        Recorded().answers << agrees;
        QCOMPARE(image->SaveAs(), agrees ? TSaveResult::kWritten : TSaveResult::kCancelled);
        QCOMPARE(Bytes("movie.tif") == movie, !agrees);
        QCOMPARE(image->IsModified(), agrees); // closing would lose the others
    }

    // So does a copy of the image, and a file that isn't its own.
    QVERIFY(file.open(QIODevice::WriteOnly) && file.write(movie) > 0);
    file.close();
    // The copy is no member of the stack, yet the question has to come: the file holds more than
    // the one image that would replace it.
    TImage copy(*image);
    Recorded().Clear();
    Recorded().format = "Floating Point TIFF";
    Recorded().paths << Path("movie.tif");
    Recorded().answers << false;
    QCOMPARE(copy.SaveAs(), TSaveResult::kCancelled);
    QCOMPARE(Recorded().questions.size(), 1);
    QCOMPARE(Bytes("movie.tif"), movie);
}

void TSaveTest::series()
{
    TImageStack stack;
    for (int i = 0; i < 3; ++i)
        stack.AddImage(new TStackImage(MakeImage({0, 1, 2, 3, 4, 5}), nullptr));
    stack.GetImage(2)->contrast = -1; // as it was looked at once
    QCOMPARE(stack.SaveAsTIFFFiles(Path("series.tif")), TSaveResult::kWritten);
    // The scaling is agreed to once for all three files.
    QCOMPARE(Recorded().questions.size(), 1);
    QCOMPARE(Read(Path("series_003.tif"), 0)->PixelValue(1, 0), 13107.0f);
    QCOMPARE(stack.SaveAsRawFiles(Path("series.raw")), TSaveResult::kWritten);
    // Six floats of 4 bytes, without a header.
    QCOMPARE(Bytes("series_001.raw").size(), 24);

    // Their values stay in proportion, also where a single image would fit as it is.
    TImageStack counts;
    // The maxima are 1000, 2000 and 100000. All files share the scale of the largest: 2000 /
    // 100000 × 65535 = 1310.7, stored as 1310, and in an EBN file 2000 / 100000 × 16000 = 320.
    for (const float times : {1, 2, 100})
        counts.AddImage(new TStackImage(MakeImage({0, 1, 2, 3, 4, 1000 * times}), nullptr));
    Recorded().Clear();
    QCOMPARE(counts.SaveAsTIFFFiles(Path("counts.tif")), TSaveResult::kWritten);
    QCOMPARE(Recorded().log, QString("counts_001.tif and the files after it hold scaled values: 0 to 65535 stands for 0 to "
                                     "100000\n"));
    for (const auto &[name, highest] : {std::pair("counts_001.tif", 655.0f), {"counts_002.tif", 1310.0f},
                                        {"counts_003.tif", 65535.0f}})
        QCOMPARE(Read(Path(name), 0)->array.Max(), highest);
    QCOMPARE(counts.SaveAsFiles(Path("counts.ebn")), TSaveResult::kWritten);
    QCOMPARE(Read(Path("counts_002.ebn"), 0)->array.Max(), 320.0f);
    // The common scale applies to the logarithms too: log(1001) / log(100001) of 65535. The base
    // cancels out.
    for (int i = 0; i < 3; ++i)
        counts.GetImage(i)->logScale = true;
    QCOMPARE(counts.SaveAsTIFFFiles(Path("counts.tif"), TExistingFiles::kReplace), TSaveResult::kWritten);
    QCOMPARE(Read(Path("counts_001.tif"), 0)->array.Max(), std::floor(65535 * std::log(1001.0f) / std::log(100001.0f)));

    // One question for all files that exist; scripts replace them.
    Recorded().Clear();
    Recorded().answers << false;
    // Makes the new bytes differ from those on disk, so that the comparisons below can tell
    // whether the file was written.
    stack.GetImage(0)->SetPixel(0, 0, 9);
    const QByteArray before = Bytes("series_001.raw");
    QCOMPARE(stack.SaveAsRawFiles(Path("series.raw")), TSaveResult::kCancelled);
    QCOMPARE(Recorded().questions.size(), 1);
    QCOMPARE(Bytes("series_001.raw"), before);
    QCOMPARE(stack.SaveAsRawFiles(Path("series.raw"), TExistingFiles::kReplace), TSaveResult::kWritten);
    // Still the one from before: replacing by kReplace asks nothing.
    QCOMPARE(Recorded().questions.size(), 1);
    QVERIFY(Bytes("series_001.raw") != before);

    QVERIFY(QFile(Path("file")).open(QIODevice::WriteOnly));
    QCOMPARE(stack.SaveAsRawFiles(Path("file/series.raw")), TSaveResult::kFailed);
    // One message for the series, not one per file.
    QCOMPARE(Recorded().messages.size(), 1);
}

void TSaveTest::rawExports_data()
{
    QTest::addColumn<int>("type");
    QTest::addColumn<TFloats>("values");
    QTest::addColumn<TFloats>("stored"); // none: the same
    const TFloats small{0, 1, 2, 3, 4, 5}, fractions{0.1f, -2.25, 3, 1e20f, 4, 5};
    const TFloats toShorts{0, 13107, 26214, 39321, 52428, 65535};
    const auto row = [](const char *name, int type, const TFloats &values, const TFloats &stored = {}) {
        QTest::newRow(name) << type << values << stored;
    };
    // A range this small is spread over the positive half of the type: 2 / 5 × 127 = 50.8, stored
    // as 50.
    row("int8, small range", kInt8, small, {0, 25, 50, 76, 101, 127});
    // Values that fit keep their sign and lose their fraction.
    row("int8 that fits", kInt8, {-50, 1, 2, 3.9f, 4, 50}, {-50, 1, 2, 3, 4, 50});
    row("uint8 beyond the type", kUInt8, {1000, 1020, 1040, 1060, 1080, 1100}, {0, 51, 102, 153, 204, 255});
    row("int16 that fits", kInt16, {0, 1, 2, 3, 4, 10000});
    row("uint16 below 0", kUInt16, {-10000, 0, 10000, 20000, 30000, 40000}, toShorts);
    // Scaled to 0 to 65535 although the type could hold 500000 itself.
    row("int32, large range", kInt32, {0, 1e5f, 2e5f, 3e5f, 4e5f, 5e5f}, toShorts);
    row("uint32 that fits", kUInt32, {0, 1, 2, 3, 4, 60000});
    row("one value", kUInt8, {3, 3, 3, 3, 3, 3});
    row("float", kFloat32, fractions);
    row("double", kFloat64, fractions);
    row("complex parts", kComplex128, {0, -1, 2, -3, 4, -5, 6, -7, 8, -9, 10, -11});
}

void TSaveTest::rawExports()
{
    QFETCH(int, type);
    QFETCH(TFloats, values);
    QFETCH(TFloats, stored);
    TImage image = MakeImage(values);
    // Writing and reading swap alike, so the values must agree both ways. The second round
    // replaces the first file without a question.
    for (const bool swap : {false, true}) {
        QVERIFY(image.ExportRaw(Path("export.raw"), type, swap));
        TRawImportSettings settings;
        settings.width = 3;
        settings.height = 2;
        settings.dataType = type;
        settings.swapBytes = swap;
        const TRef<TImage> read = ReadRawImage(Path("export.raw"), settings);
        QVERIFY(read);
        QCOMPARE(Values(read->array), stored.empty() ? values : stored);
    }
    // A raw export is a copy for other programs: the image stays modified and doesn't take over
    // the path.
    QVERIFY(image.modified && image.FilePath().isEmpty());
    // The number 11 is no known type. It is refused before a file is created.
    QVERIFY(!image.ExportRaw(Path("unknown"), 11, false) && !QFile::exists(Path("unknown")));
}

TAVRO_TEST(TSaveTest)
#include "savetest.moc"
