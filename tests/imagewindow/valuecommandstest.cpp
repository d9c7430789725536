/*
 * Checks commands that make new images or files from what a window shows: parts of complex values,
 * rotational averages, and raw numbers. In the tests with data the tag of a row is the name of the
 * command to run, so a new row tests a new command without more code. The expected values follow
 * from one marked pixel, from distances to a middle, or from two pixels written byte by byte.
 */
#include "core/openers.h"
#include "core/programstate.h"
#include "documents/image3d.h"
#include "support/imagewindows.h"
#include "support/recordinghost.h"
#include "support/test.h"

#include <QFile>
#include <QTemporaryDir>

#include <cmath>

/// Parts, averages and exports of what a window shows.
class TValueCommandsTest : public QObject {
    Q_OBJECT
private slots:
    void initTestCase() { SetWindowOpener(kPicture, OpenImageWindow); }
    void cleanup()
    {
        CloseAll();
        Recorded().Clear();
    }

    void extractsParts_data()
    {
        QTest::addColumn<QString>("title");
        QTest::addColumn<float>("value"); // of 3 − 4i
        // The marked value is 3 − 4i, whose modulus is √(9 + 16) = 5 and whose square is 25.
        QTest::newRow("extractImageRealPart") << "Real Part of " << 3.0f;
        QTest::newRow("extractImageImaginaryPart") << "Imaginary Part of " << -4.0f;
        QTest::newRow("extractImageModulus") << "Modulus of " << 5.0f;
        QTest::newRow("extractImageModulusSquare") << "Modulus Square of " << 25.0f;
        QTest::newRow("extractImagePhase") << "Phase of " << std::atan2(-4.0f, 3.0f);
    }
    void extractsParts()
    {
        QFETCH(QString, title);
        QFETCH(float, value);
        const auto wave = TRef<TImage>::Adopt(new TImage(12, 10, nullptr, 90, kComplex64));
        wave->SetPixelValue(4, 5, {3, -4});
        wave->SetCalibration(0.1, 0.1, kNanometre);
        wave->name = "Wave";
        TImageWindow *const window = Open(wave);
        const TImage *part = Result(window, QTest::currentDataTag());
        QCOMPARE(part->name, title + "Wave");
        QVERIFY(!part->isComplex);
        QCOMPARE(part->PixelValue(4, 5), value);
        QCOMPARE(part->unitX, QString("nm"));
        window->SetSelectionRect({3, 3, 8, 9});
        part = Result(window, QTest::currentDataTag());
        // The selection begins at (3, 3), so the marked pixel (4, 5) is at (1, 2) in the part.
        QCOMPARE(part->PixelValue(1, 2), value);

        // A transform stays one, with its zero frequency in the middle.
        wave->array.fourierOrder = 1;
        // The selection would still be in force, so it is removed to get the whole transform.
        window->SetSelection(nullptr);
        part = Result(window, QTest::currentDataTag());
        QVERIFY(!part->InRealSpace());
        // With the zero frequency in the middle of 12 × 10, places move by 6 and 5: (4, 5) comes
        // to (10, 10), which wraps to (10, 0).
        QCOMPARE(part->ValueAt(10, 0), value);

        // Of volumes what is selected, in all sections.
        const auto volume = TRef<TImage3D>::Adopt(new TImage3D(12, 10, 3, TArray::kComplex));
        volume->SetVoxelCentred(4, 5, 2, {3, -4});
        volume->SetTitle("Volume");
        volume->Show();
        FrontImageWindow->SetSelectionRect({3, 3, 8, 9});
        // The result shows a section of a new volume. That one is cut to the selection in x and y
        // but keeps all 3 sections, so the mark is at (1, 2) in section 2.
        const auto *const section = dynamic_cast<TSectionImage *>(Result(FrontImageWindow, QTest::currentDataTag()));
        QCOMPARE(section->name, title + "Volume");
        QVERIFY(!section->isComplex);
        QCOMPARE(section->volume->nz, 3);
        QCOMPARE(section->volume->VoxelValue(1, 2, 2), value);
    }

    void averagesAroundTheMiddle()
    {
        // Pixels hold their distance from (15, 10), so a correct average at radius r is about r.
        const auto image = NewImage(40, 30, "Rings", [](int x, int y) { return std::hypot(x - 15, y - 10); });
        TImageWindow *const window = Open(image);
        // The square of 20 × 20 pixels has its middle at (15, 10), just where the rings have
        // theirs.
        window->SetSelectionRect({5, 0, 25, 20});
        const TImage *result = Result(window, "doAzimuthalAve1D");
        QCOMPARE(result->name, QString("1D Rotational Average of Rings"));
        // The profile goes from the middle to the edge of the selection, half of 20.
        QCOMPARE(QSize(result->width, result->height), QSize(10, 1));
        QVERIFY(std::abs(result->PixelValue(7, 0) - 7) < 0.2);
        // The only pixel that is 0 is the middle itself; 0.341 % is one pixel of 293.
        QCOMPARE(Recorded().log,
                 QString("1D Rotational Average of Rings: 0.341 % of the pixels are 0 and don't count\n"));
        result = Result(window, "doAzimuthalAve2D");
        QCOMPARE(result->name, QString("Rotational Average of Rings"));
        // The middle of the result is (10, 10), so (4, 10) is at radius 6.
        QVERIFY(std::abs(result->PixelValue(4, 10) - 6) < 0.2);
        // The corner is about 14 pixels from the middle, outside the circle, and stays 0.
        QCOMPARE(result->PixelValue(0, 0), 0.0f);
        result = Result(window, "doAzimuthalAve2DSplitPlane");
        QCOMPARE(result->name, QString("2D Split Plane Rotational Average of Rings"));
        // The left half keeps the pixels of the image: (0, 0) is the corner of the selection, (5,
        // 0) in the source. The right half holds the average, which is 0 in its corner.
        QCOMPARE(result->PixelValue(0, 0), image->PixelValue(5, 0));
        QCOMPARE(result->PixelValue(19, 0), 0.0f);
    }

    void exportsNumbers_data()
    {
        // Of 1 and 2, which whole numbers would tell apart badly: they are scaled to these.
        QTest::addColumn<QByteArray>("bytes");
        QTest::newRow("doExportAs1ByteSigned") << QByteArray::fromHex("007f");
        QTest::newRow("doExportAs1ByteUnsigned") << QByteArray::fromHex("00ff");
        QTest::newRow("doExportAs2ByteSigned") << QByteArray::fromHex("0000ff7f");
        QTest::newRow("doExportAs2ByteUnsigned") << QByteArray::fromHex("0000ffff");
        QTest::newRow("doExportAs4ByteSigned") << QByteArray::fromHex("00000000ffff0000");
        QTest::newRow("doExportAs4ByteUnsigned") << QByteArray::fromHex("00000000ffff0000");
        QTest::newRow("doExportAs4ByteReal") << QByteArray::fromHex("0000803f00000040");
        QTest::newRow("doExportAs8ByteComplex") << QByteArray::fromHex("0000803f000000000000004000000000");
    }
    void exportsNumbers()
    {
        QFETCH(QByteArray, bytes);
        QTemporaryDir folder;
        // One column with the values 1 and 2, so a file holds two numbers in the order of the
        // rows.
        const auto image = NewImage(1, 2, "", [](int, int y) { return y + 1; });
        TImageWindow *const window = Open(image);
        const QByteArray command = QTest::currentDataTag();
        // The complex format is tried with a complex image, the others with the real one.
        if (command == "doExportAs8ByteComplex")
            image->MakeComplex();
        // The three runs take these paths in turn. After the first there must be no file, and the
        // second writes it. The third path treats that file as a folder, which can't work and has
        // to give one message.
        Recorded().paths = QStringList{"", folder.filePath("numbers.dat"), folder.filePath("numbers.dat/below")};
        window->RunCommand(command);
        QVERIFY(!QFile::exists(folder.filePath("numbers.dat")));
        window->RunCommand(command);
        QFile file(folder.filePath("numbers.dat"));
        QVERIFY(file.open(QIODevice::ReadOnly));
        QCOMPARE(file.readAll(), bytes);
        window->RunCommand(command);
        QCOMPARE(Recorded().messages.size(), 1);
    }
};

TAVRO_TEST(TValueCommandsTest)
#include "valuecommandstest.moc"
