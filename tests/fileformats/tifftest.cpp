/*
 * Builds small TIFF files from tags and samples and checks how OpenTiffImage reads, stacks,
 * calibrates or refuses them, then how files begun by WriteTiffImage are laid out and read back. A
 * TPage names only what differs from a grey image of bytes; TiffFile() adds the other tags, the
 * strips and the links between directories, in either byte order. Tests of the reader pass the
 * result to Open(), which stores and loads it. Messages, questions and the log arrive in
 * Recorded(), which is cleared before each test and each row of data.
 */
#include "core/safewriter.h"
#include "documents/imagestack.h"
#include "fileformats/formats.h"
#include "fileformats/tiff.h"
#include "support/recordinghost.h"
#include "support/test.h"

#include <QMap>
#include <QTemporaryDir>

namespace {

using TNumbers = QVector<quint32>;

/// One image of 3 × 2 pixels, unless the tags say otherwise.
struct TPage {
    QMap<int, TNumbers> tags; ///< that differ from those of a grey image of bytes
    QVector<double> samples;
    // Must be 1 or 2, since TiffFile() works out the number of strips from two rows.
    int rowsPerStrip = 2;
};

void AppendSample(TFileBytes &file, int format, int bits, double value)
{
    // Bits and sample format in one number: 16 bits of format 2 give 162. Other pairs, such as the
    // 12 bits of a refused page, append nothing, so that page has a strip offset but no pixels.
    switch (10 * bits + format) {
    case 81: return file.Append(quint8(value));
    case 82: return file.Append(qint8(value));
    case 161: return file.Append(quint16(value));
    case 162: return file.Append(qint16(value));
    case 321: return file.Append(quint32(value));
    case 322: return file.Append(qint32(value));
    case 323:
    case 646: return file.Append(float(value)); // complex numbers part by part
    case 643: return file.Append(value);
    }
}

/// Strips, long values and the directory of one page after another.
QByteArray TiffFile(const QVector<TPage> &pages, bool bigEndian = false)
{
    TFileBytes file;
    file.bigEndian = bigEndian;
    file.bytes = bigEndian ? "MM" : "II";
    file.Append(quint16(42));
    // Where the offset of the next directory belongs: at first in the header, later behind the
    // directory of the page before. It stays 0 unless another page follows, and 0 ends the chain.
    int link = file.bytes.size();
    file.Append(quint32(0));
    for (const TPage &page : pages) {
        // Width, height, bits per sample, compression, photometric interpretation and samples per
        // pixel. TIFF wants the entries of a directory in ascending order, which QMap provides.
        QMap<int, TNumbers> tags{{256, {3}}, {257, {2}}, {258, {8}}, {259, {1}}, {262, {1}}, {277, {1}}};
        for (auto tag = page.tags.begin(); tag != page.tags.end(); ++tag)
            tags[tag.key()] = tag.value();
        // Tag 284 is given only for separate planes, which have strips of their own: three planes
        // with two rows per strip make 3 × 2 / 2 = 3 strips.
        const int planes = tags.contains(284) ? int(tags[277][0]) : 1;
        // Counts two rows whatever tag 257 says, so a page that claims 1000 rows still gets one
        // strip. The samples must divide evenly among the strips.
        const int strips = planes * 2 / page.rowsPerStrip, count = page.samples.size() / strips;
        for (int i = 0; i < page.samples.size(); ++i) {
            if (i % count == 0) {
                file.bytes.append("gap "); // strips need not follow each other
                // Offsets gather in the order of the strips. Their lengths, tag 279, are not
                // written, so the reader has only the size of the page to go by.
                tags[273] << quint32(file.bytes.size());
            }
            AppendSample(file, int(tags.value(339, {1})[0]), int(tags[258][0]), page.samples[i]);
        }
        tags[278] = {quint32(page.rowsPerStrip)};

        QMap<int, quint32> places;
        for (auto tag = tags.begin(); tag != tags.end(); ++tag) {
            if (tag->size() == 1)
                continue;
            // Several numbers don't fit the four bytes of a directory entry. They go in front of
            // the directory, and the entry gets their offset instead of a value.
            places[tag.key()] = quint32(file.bytes.size());
            for (const quint32 number : *tag)
                file.Append(number);
        }
        // The directory starts here, so the link left open by the header or by the page before can
        // be filled in.
        file.Put(link, quint32(file.bytes.size()));
        file.Append(quint16(tags.size()));
        for (auto tag = tags.begin(); tag != tags.end(); ++tag) {
            const bool isText = tag.key() == 270, isRational = tag.key() == 282 || tag.key() == 283;
            file.Append(quint16(tag.key()));
            file.Append(quint16(isText ? 2 : isRational ? 5 : 4));
            // The count is in units of the type: four characters to a number for text, one
            // fraction for the two numbers of a rational, else the numbers themselves.
            file.Append(quint32(isText ? 4 * tag->size() : isRational ? 1 : tag->size()));
            file.Append(places.value(tag.key(), tag->value(0)));
        }
        link = file.bytes.size();
        file.Append(quint32(0));
    }
    return file.bytes;
}

/// A text as the long values of its tag.
TNumbers TextNumbers(const QByteArray &text)
{
    // The extra number leaves at least one zero byte to end the text: 12 characters take 4
    // numbers. The characters are copied in the byte order of the machine while TiffFile() writes
    // numbers in that of the file, so the text is readable only where both agree.
    TNumbers numbers(text.size() / 4 + 1);
    std::memcpy(numbers.data(), text.data(), size_t(text.size()));
    return numbers;
}

TPage BytePage(const QMap<int, TNumbers> &tags = {})
{
    return {tags, {0, 1, 2, 100, 200, 255}, 2};
}

} // namespace

// Needed for a column of pages in the test data. The macro has to stand outside any namespace.
Q_DECLARE_METATYPE(TPage)

TSampleFile TiffSample()
{
    // Samples of 16 bits in strips of one row, followed by a page of bytes, so the two pages
    // differ in type. The expected values run through both.
    const TPage first{{{258, {16}}, {282, {5, 1}}, {283, {5, 1}}, {296, {3}}}, {0, 1, 2, 300, 400, 65535}, 1};
    return {TiffFile({first, BytePage()}), {0, 1, 2, 300, 400, 65535, 0, 1, 2, 100, 200, 255}, OpenTiffImage};
}

class TTiffTest : public QObject {
    Q_OBJECT
private slots:
    void init() { Recorded().Clear(); }
    void samples_data();
    void samples();
    void pages();
    void palettes();
    void calibration_data();
    void calibration();
    void depth_data();
    void depth();
    void settingsOfMicroscopes();
    void refused_data();
    void refused();
    void writtenLayouts_data();
    void writtenLayouts();

private:
    TRef<TImage> Open(const QByteArray &bytes)
    {
        QFile file(mFolder.filePath("test.tif"));
        file.open(QIODevice::WriteOnly);
        file.write(bytes);
        file.close();
        return OpenTiffImage(file.fileName());
    }

    QTemporaryDir mFolder;
};

void TTiffTest::samples_data()
{
    QTest::addColumn<TPage>("page");
    QTest::addColumn<TFloats>("values");
    const auto row = [](const char *name, const TPage &page, const TFloats &values) {
        QTest::newRow(name) << page << values;
    };
    row("bytes", BytePage(), {0, 1, 2, 100, 200, 255});
    // Inverted against the largest value of the type: 255 - 100 = 155.
    row("white is zero", BytePage({{262, {0}}}), {255, 254, 253, 155, 55, 0});
    row("signed bytes", {{{339, {2}}}, {-128, -1, 0, 1, 2, 127}}, {-128, -1, 0, 1, 2, 127});
    row("16 bits in strips", {{{258, {16}}}, {0, 1, 2, 300, 400, 65535}, 1}, {0, 1, 2, 300, 400, 65535});
    row("16 bits, white is zero", {{{258, {16}}, {262, {0}}}, {0, 1, 2, 3, 4, 65535}},
        {65535, 65534, 65533, 65532, 65531, 0});
    row("signed 16 bits", {{{258, {16}}, {339, {2}}}, {-32768, 1, 2, 3, 4, 5}}, {-32768, 1, 2, 3, 4, 5});
    // A float keeps 24 significant bits, so 4294967295 is rounded to 4294967296.
    row("32 bits", {{{258, {32}}}, {0, 1, 2, 3, 4, 4294967295.0}}, {0, 1, 2, 3, 4, 4294967296.0f});
    row("signed 32 bits", {{{258, {32}}, {339, {2}}}, {-1e6, 1, 2, 3, 4, 5}}, {-1e6f, 1, 2, 3, 4, 5});
    row("floats", {{{258, {32}}, {339, {3}}}, {-0.5, 1e20, 2, 3, 4, 5}}, {-0.5, 1e20f, 2, 3, 4, 5});
    row("doubles", {{{258, {64}}, {339, {3}}}, {-0.5, 0.1, 2, 3, 4, 5}}, {-0.5, 0.1f, 2, 3, 4, 5});

    const TNumbers twoBytes{8, 8}, threeBytes{8, 8, 8}, fourShorts{16, 16, 16, 16};
    // Two floats per pixel are taken as one complex number, as is the single 64-bit sample of
    // format 6 in the next row.
    row("pairs of floats", {{{256, {1}}, {258, {32, 32}}, {277, {2}}, {339, {3}}}, {1, 2, 3, 4}},
        {1, 2, 3, 4});
    row("complex numbers", {{{256, {1}}, {258, {64}}, {339, {6}}}, {1, 2, 3, 4}}, {1, 2, 3, 4});
    row("grey and alpha", {{{258, twoBytes}, {277, {2}}}, {1, 99, 2, 99, 3, 99, 4, 99, 5, 99, 6, 99}},
        {1, 2, 3, 4, 5, 6});
    // Grey is 0.30 red + 0.59 green + 0.11 blue: 300 + 1180 + 330 = 1810. The fourth sample, 9,
    // plays no part.
    row("colours of 16 bits with alpha",
        {{{256, {1}}, {258, fourShorts}, {262, {2}}, {277, {4}}},
         {1000, 2000, 3000, 9, 65535, 65535, 65535, 9},
         1},
        {1810, 65535});
    // Each strip holds one colour of both rows, so the first pixel is made of 10, 20 and 30: 3 +
    // 11.8 + 3.3 = 18.1.
    row("planes of colours",
        {{{256, {1}}, {258, threeBytes}, {262, {2}}, {277, {3}}, {284, {2}}}, {10, 100, 20, 100, 30, 100}},
        {18.1f, 100});
}

void TTiffTest::samples()
{
    QFETCH(TPage, page);
    QFETCH(TFloats, values);
    for (const bool bigEndian : {false, true}) {
        const TRef<TImage> image = Open(TiffFile({page}, bigEndian));
        QVERIFY(image);
        QCOMPARE(Values(image->array), values);
        QCOMPARE(image->height, 2);
        // Four values occur only in the complex rows, with 1 × 2 pixels of two floats. A new row
        // with four real pixels would break this check.
        QCOMPARE(image->isComplex, values.size() == 4);
    }
    // Once for each file with colours.
    QCOMPARE(Recorded().messages.size(), page.tags.value(262, {1})[0] == 2 ? 2 : 0);
}

void TTiffTest::pages()
{
    // Tag 254 marks a reduced copy of another page. Such a page neither counts in the stack nor
    // gets reported: further down, the log has to begin with the line about the second file.
    const TPage preview = BytePage({{254, {1}}, {259, {7}}});
    const TPage colours{{{256, {1}}, {258, {8, 8, 8}}, {262, {2}}, {277, {3}}}, {1, 1, 1, 2, 2, 2}};
    const TRef<TImage> first = Open(TiffFile({preview, BytePage(), colours, colours}));
    QVERIFY(first);
    const TImageStack *const stack = static_cast<TStackImage &>(*first).stack;
    QCOMPARE(stack->Count(), 3);
    QCOMPARE(stack->title, QString("test.tif"));
    QCOMPARE(Recorded().messages, QStringList("RGB Tiff File will be converted to Grayscale"));

    // Pages in a format of their own don't keep the others from opening.
    const TRef<TImage> image = Open(TiffFile({BytePage({{259, {7}}}), BytePage(), BytePage({{262, {6}}})}));
    QVERIFY(image);
    QCOMPARE(image->typeTag, Code("imag"));
    QVERIFY(Recorded().log.startsWith("2 of 3 images were left out of"));

    // A chain that returns to its start.
    QByteArray loop = TiffFile({BytePage()});
    // The last four bytes are the link to the next directory, and bytes 4 to 7 hold the offset of
    // the first. A reader that didn't notice the repetition would never finish.
    loop.replace(loop.size() - 4, 4, loop.mid(4, 4));
    QVERIFY(Open(loop));
}

void TTiffTest::palettes()
{
    TNumbers ramp, colors;
    for (quint32 i = 0; i < 768; ++i) {
        // A TIFF colour map lists all reds, then all greens, then all blues. In the ramp the three
        // are equal, up to 255 × 257 = 65535, which makes it grey. In colors, entry 1 gets red
        // 65535 - 257 = 65278, green 257 and blue 513, from the places 1, 257 and 513.
        ramp << i % 256 * 257;
        colors << (i < 256 ? 65535 - i * 257 : i);
    }
    const TRef<TImage> grey = Open(TiffFile({BytePage({{262, {3}}, {320, ramp}})}));
    QVERIFY(!grey->kept.limits);
    QCOMPARE(grey->paletteKind, int(kGreyPalette));

    const TRef<TImage> colored = Open(TiffFile({BytePage({{262, {3}}, {320, colors}})}));
    // The pixels remain indexes into the colours, and a display that reaches up to 255 fits the
    // 256 entries.
    QCOMPARE(Values(colored->array), (TFloats{0, 1, 2, 100, 200, 255}));
    QVERIFY(colored->kept.limits);
    QCOMPARE(colored->displayMax, 255.0f);
    QCOMPARE(colored->palette->entries[1], (RGBColor16{65278, 257, 513}));
    colored->ReapplyPalette();
    QCOMPARE(colored->palette->entries[1].red, quint16(65278));
}

void TTiffTest::calibration_data()
{
    QTest::addColumn<int>("unit");
    QTest::addColumn<quint32>("numerator");
    QTest::addColumn<quint32>("denominator");
    QTest::addColumn<float>("sampling"); // 0: not calibrated
    // A centimetre has 1e8 Å; divided among 2e7 pixels that is 5 Å each. In the next row 200000 /
    // 10 pixels share the 1e4 Å of a micrometre.
    QTest::newRow("centimetres") << 3 << 20000000u << 1u << 5.0f;
    QTest::newRow("micrometres") << 4 << 200000u << 10u << 0.5f;
    // Inches leave the image uncalibrated, though the description in the file says unit=nm.
    QTest::newRow("inches") << 2 << 300u << 1u << 0.0f;
    QTest::newRow("nothing per centimetre") << 3 << 0u << 1u << 0.0f;
    QTest::newRow("no denominator") << 3 << 1u << 0u << 0.0f;
    // Unit 1 is none, so the description supplies it: 4 pixels per nm are 0.25 nm or 2.5 Å each.
    QTest::newRow("ImageJ") << 1 << 4u << 1u << 2.5f;
}

void TTiffTest::calibration()
{
    QFETCH(int, unit);
    QFETCH(quint32, numerator);
    QFETCH(quint32, denominator);
    QFETCH(float, sampling);
    const TNumbers fraction{numerator, denominator};
    const TNumbers text = TextNumbers("ImageJ=1.53t\nunit=nm\nloop=false\n");
    const TRef<TImage> image =
        Open(TiffFile({BytePage({{270, text}, {282, fraction}, {283, fraction}, {296, {quint32(unit)}}})}));
    QVERIFY(image);
    QCOMPARE(image->unitCode, int(sampling > 0 ? kAngstrom : kPixels));
    QCOMPARE(image->samplingY, sampling > 0 ? sampling : 1);
}

void TTiffTest::depth_data()
{
    QTest::addColumn<QByteArray>("lines");
    QTest::addColumn<float>("step");
    QTest::newRow("sections") << QByteArray("slices=2\nspacing=0.5\nunit=nm") << 5.0f;
    // The sign is dropped: -2 nm become 20 Å.
    QTest::newRow("counted downwards") << QByteArray("unit=nm\nspacing=-2\n") << 20.0f;
    // For the depth zunit goes before unit: 2 µm are 20000 Å.
    QTest::newRow("another unit") << QByteArray("unit=nm\nspacing=2\nzunit=um\n") << 20000.0f;
    // With frames the spacing is no distance, and the step is 1.
    QTest::newRow("times") << QByteArray("frames=2\nunit=nm\nspacing=0.5\n") << 1.0f;
    QTest::newRow("nothing") << QByteArray("unit=nm\n") << 2.5f; // cubes
}

/// In stacks of which only the first image has a description.
void TTiffTest::depth()
{
    QFETCH(QByteArray, lines);
    QFETCH(float, step);
    const TNumbers fraction{4, 1};
    const QMap<int, TNumbers> scale{{282, fraction}, {283, fraction}, {296, {1}}};
    QMap<int, TNumbers> described = scale;
    described[270] = TextNumbers("ImageJ=1.53t\nimages=2\n" + lines);
    // The second page has a resolution but no unit. It must still come out in Å, so the unit in
    // the first description has to hold for it too.
    const TRef<TImage> image = Open(TiffFile({BytePage(described), BytePage(scale)}));
    TImageStack &stack = *dynamic_cast<TStackImage &>(*image).stack;
    QCOMPARE(stack.zStep, step);
    for (int i = 0; i < 2; ++i) {
        QCOMPARE(stack.GetImage(i)->unitCode, int(kAngstrom));
        QCOMPARE(stack.GetImage(i)->samplingX, 2.5f);
    }
}

/// Which only other programs can write. Nobody loses them without a question of their own.
void TTiffTest::settingsOfMicroscopes()
{
    // The first two sets count as settings: two numbers under a tag, and a description of 1200
    // blanks. The third may be lost without a question, and its tag 305 is what tells it apart
    // below.
    const QMap<int, TNumbers> otherTags[] = {{{37706, {1, 2}}},
                                             {{270, TNumbers(300, 0x20202020)}},
                                             {{305, {1}}, {34675, {1, 2}}}};
    for (const auto &tags : otherTags) {
        const bool holdsSettings = !tags.contains(305);
        const QByteArray bytes = TiffFile({BytePage(tags)});
        const TRef<TImage> image = Open(bytes);
        // Cleared after opening, so that the questions and the log checked below stem from saving.
        Recorded().Clear();
        Recorded().paths << image->FilePath() << image->FilePath();
        // Declines the question about the settings, so Save() is cancelled and the file must stay
        // as it was, byte for byte. Without settings no question comes up, and the file is
        // rewritten.
        Recorded().answers << false;
        QCOMPARE(image->Save(), holdsSettings ? TSaveResult::kCancelled : TSaveResult::kWritten);
        QCOMPARE(Recorded().questions.size(), int(holdsSettings));
        QFile file(image->FilePath());
        QVERIFY(file.open(QIODevice::ReadOnly));
        QCOMPARE(file.readAll() == bytes, holdsSettings);
        // Writes the file in spite of the settings and notes their loss in the log. From then on
        // saving needs no question.
        QCOMPARE(image->SaveAs(), TSaveResult::kWritten);
        QVERIFY(image->SavesUnasked());
        QCOMPARE(Recorded().log.contains("without the settings"), holdsSettings);
    }
}

void TTiffTest::refused_data()
{
    QTest::addColumn<TPage>("page");
    QTest::addColumn<QString>("reason");
    const auto row = [](const char *name, const QMap<int, TNumbers> &tags, const char *reason) {
        QTest::newRow(name) << BytePage(tags) << QString(reason);
    };
    row("CMYK", {{262, {5}}}, "Morvik does not support CMYK Tiff Files");
    row("compressed", {{259, {5}}}, "Morvik does not support compressed Tiff Files");
    row("12 bits", {{258, {12}}}, "12 Bits");
    row("64 bits without format", {{258, {64}}}, "64 Bits");
    row("tiles", {{322, {16}}}, "tiles");
    row("lowest bit first", {{266, {2}}}, "lowest bit");
    row("no pixels", {{256, {0}}}, "damaged");
    // In 32 bits the product of these two sides would wrap round to 1 and pass for a tiny image.
    row("size that overflows", {{256, {0xffffffff}}, {257, {0xffffffff}}}, "damaged");
    // 1000 rows at two per strip need 500 strips, but the page has the offset of only one.
    row("more rows than strips", {{257, {1000}}}, "damaged");
}

void TTiffTest::refused()
{
    QFETCH(TPage, page);
    QFETCH(QString, reason);
    // A damaged page has the whole file refused, even behind a sound one. Pages in an unsupported
    // format are tested alone, since beside a sound page they would merely be left out, as in
    // pages().
    const QVector<TPage> alone{page}, afterASoundOne{BytePage(), page};
    QVERIFY(!Open(TiffFile(reason == "damaged" ? afterASoundOne : alone)));
    QCOMPARE(Recorded().messages.size(), 1);
    QVERIFY2(Recorded().messages[0].contains(reason), qPrintable(Recorded().messages[0]));
}

/// Older installations expect the parts at these places.
void TTiffTest::writtenLayouts_data()
{
    QTest::addColumn<int>("layout");
    QTest::addColumn<int>("resolutionStart");
    QTest::addColumn<int>("pixelStart");
    QTest::addColumn<int>("pixelBytes");
    // The places fit 8 bytes of header and a directory of 12 entries, 2 + 12 × 12 + 4 bytes, which
    // end at 158. Two fractions of 8 bytes put the pixels at 174.
    QTest::newRow("8 bits") << int(kTiffGrey8) << 158 << 174 << 6;
    QTest::newRow("16 bits") << int(kTiffGrey16) << 158 << 174 << 12;
    // One more entry moves the fractions by 12 bytes. The map of 3 × 256 values of two bytes comes
    // before the pixels: 170 + 16 + 1536 = 1722.
    QTest::newRow("colour map") << int(kTiffPalette) << 170 << 1722 << 6;
    QTest::newRow("float") << int(kTiffFloat) << 182 << 198 << 24;
    QTest::newRow("complex") << int(kTiffComplex) << 182 << 198 << 48;
}

void TTiffTest::writtenLayouts()
{
    QFETCH(int, layout);
    QFETCH(int, resolutionStart);
    QFETCH(int, pixelStart);
    QFETCH(int, pixelBytes);
    const QString path = mFolder.filePath("written.tif");
    TSafeWriter writer(path);
    QVERIFY(WriteTiffImage(writer, layout, 3, 2, {{20000000, 1}, {10000000, 1}, kTiffCentimetre}));
    const RGBColor16 red{65535, 1, 2};
    // Only this layout has a map, and it has to be written before the pixels. One colour is given,
    // yet the position afterwards must be that behind all 256 entries.
    if (layout == kTiffPalette)
        WriteTiffColorMap(writer, &red, 1);
    QCOMPARE(writer.Position(), qint64(pixelStart));
    writer.Write(QByteArray(pixelBytes, '\1'));
    QVERIFY(writer.Commit());

    QFile file(path);
    QVERIFY(file.open(QIODevice::ReadOnly));
    // The numerator of the horizontal resolution: 20000000 is 0x01312d00, stored with the lowest
    // byte first.
    QCOMPARE(file.readAll().mid(resolutionStart, 4), QByteArray::fromHex("002d3101"));
    const TRef<TImage> image = OpenTiffImage(path);
    QVERIFY(image);
    QCOMPARE(image->isComplex, layout == kTiffComplex);
    QCOMPARE(image->samplingX, 5.0f);
    QCOMPARE(image->samplingY, 10.0f);
    QCOMPARE(int(image->palette->entries[0].red), layout == kTiffPalette ? 65535 : 0);
    TSafeWriter tooLarge(path);
    // 1e10 pixels exceed the 4 GB that 32-bit offsets can reach, even at one byte each, so no
    // layout may accept them.
    QVERIFY(!WriteTiffImage(tooLarge, layout, 100000, 100000, {}));
}

TAVRO_TEST(TTiffTest)
#include "tifftest.moc"
