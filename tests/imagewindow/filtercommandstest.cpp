/*
 * Runs the filter commands on small synthetic images whose filtered values can be worked out
 * beforehand. Each command goes by name through an image window, with the dialog's answer queued
 * first, and the resulting image is compared by name and pixel values. The data tag is itself the
 * command in most table-driven tests, so renaming a row changes what is run. Frequency filters are
 * checked by how much of two waves they let through, the others by single pixels or against a
 * direct call.
 */
#include "core/openers.h"
#include "documents/imagestack.h"
#include "processing/filters.h"
#include "support/imagewindows.h"
#include "support/recordinghost.h"
#include "support/test.h"

#include <QTemporaryDir>

#include <cmath>

namespace {

/// Two waves of amplitude 1 around 10, with 4 and 16 periods over 64 pixels.
TRef<TImage> Waves(int width)
{
    // A period of 16 pixels fits 4 times into 64 and one of 4 pixels 16 times. Both are whole
    // numbers, so each wave sits at a single frequency of the transform. Rows are all alike.
    auto waves = NewImage(width, 64, "Waves", [](int x, int) {
        return 10 + std::cos(2 * M_PI * x / 16) + std::cos(2 * M_PI * x / 4);
    });
    waves->SetCalibration(0.1, 0.1, kNanometre);
    return waves;
}

} // namespace

class TFilterCommandsTest : public QObject {
    Q_OBJECT
private slots:
    void initTestCase() { SetWindowOpener(kPicture, OpenImageWindow); }
    void cleanup()
    {
        CloseAll();
        Recorded().Clear();
    }

    void frequencies_data()
    {
        // slow and fast are the factors by which the waves at frequencies 4 and 16 come through,
        // and mean is what remains of the constant 10. The radius of 8 lies between the two, so a
        // sharp edge keeps one wave and removes the other.
        QTest::addColumn<QString>("title");
        QTest::addColumn<TAnswers>("answers"); ///< the radius is 8 at first
        QTest::addColumn<double>("slow");
        QTest::addColumn<double>("fast");
        QTest::addColumn<double>("mean");
        const auto row = [](const char *command, const char *title, const TAnswers &answers, double slow,
                            double fast, double mean) {
            QTest::addRow("%s", command) << QString(title) << answers << slow << fast << mean;
        };
        // The factor is exp(−(f / radius)²): for radius 8 it is exp(−0.25) at f = 4 and exp(−4) at
        // f = 16. With radius 32 these become exp(−1/64) and exp(−0.25), and the high pass lets
        // through the rest up to 1.
        const double gaussian = std::exp(-0.25);
        row("doAnnularLowPassFilter", "Annular Low Pass Filtered ", {}, 1, 0, 10);
        row("doAnnularHighPassFilter", "Annular High Pass Filtered ", {}, 0, 1, 0);
        // The trailing space keeps this tag apart from the first row's; it is trimmed before the
        // command runs. With the soft edge the wave at 16, outside the radius of 12, still comes
        // through at half its height.
        row("doAnnularLowPassFilter ", "Annular Low Pass Filtered ",
            {{"radius", "12"}, {"useSoftEdge", {}}, {"edgeWidth", "2.7"}}, 1, 0.5, 10);
        row("doGaussianLowPassFilter", "Gaussian Low Pass Filtered ", {}, gaussian, std::exp(-4.0), 10);
        row("doGaussianHighPassFilter", "Gaussian High Pass Filtered ", {{"radius", "32"}}, 1 - std::exp(-1 / 64.0),
            1 - gaussian, 0);
    }
    void frequencies()
    {
        QFETCH(QString, title);
        QFETCH(TAnswers, answers);
        QFETCH(double, slow);
        QFETCH(double, fast);
        QFETCH(double, mean);
        const QByteArray command = QByteArray(QTest::currentDataTag()).trimmed();
        TImageWindow *const window = Open(Waves(64));
        CancelDialog();
        QVERIFY(!Result(window, command));
        AcceptDialog(answers);
        const TImage *const result = Result(window, command);
        QCOMPARE(result->name, title + "Waves");
        QCOMPARE(result->unitX, QString("nm"));
        const auto expected = [&](double x) {
            return mean + slow * std::cos(2 * M_PI * x / 16) + fast * std::cos(2 * M_PI * x / 4);
        };
        // Sixteen pixels cover a full period of the slow wave and four of the fast one.
        for (int x = 0; x < 16; ++x)
            QVERIFY(std::abs(result->PixelValue(x, 30) - expected(x)) < 1e-4);
    }

    void noise_data()
    {
        QTest::addColumn<QString>("title");
        QTest::addColumn<float>("strength");
        // Normal and Adjustable share the strength 1, the latter without changing it.
        const std::pair<const char *, float> strengths[] = {{"Normal", 1}, {"Weak", 0.5f}, {"Strong", 4}, {"Adjustable", 1}};
        for (const auto &[name, strength] : strengths) {
            QTest::addRow("doWienerFilter%s", name) << "Wiener Filtered " << strength;
            QTest::addRow("doBGSFilter%s", name) << "Background Subtracted Filtered " << strength;
        }
    }
    void noise()
    {
        QFETCH(QString, title);
        QFETCH(float, strength);
        const auto noisy = NewImage(32, 32, "Noise", [](int x, int y) { return (x * 31 + y * 17 + x * y * 7) % 101; });
        // The filter is applied directly to a copy, so this checks that the command picks the
        // right filter and strength, not the filter's own arithmetic.
        TImage expected(*noisy);
        if (title.startsWith("Wiener"))
            WienerFilter(expected, strength);
        else
            SubtractBackground(expected, strength);
        const TImage *const result = Result(Open(noisy), QTest::currentDataTag());
        QCOMPARE(result->name, title + "Noise");
        for (int x = 0; x < 32; ++x)
            QCOMPARE(result->PixelValue(x, 9), expected.PixelValue(x, 9));
    }

    /// The radius counts pixels of the transform that is filtered.
    void selectedPart()
    {
        TImageWindow *const window = Open(Waves(256));
        // Over all 256 pixels the slow wave would have 16 periods and be removed by radius 8. In
        // the 64 selected pixels it has 4 and passes. At x = 64 it is at its crest, so the result
        // is 10 + 1 = 11.
        window->SetSelectionRect({64, 0, 128, 64});
        AcceptDialog();
        const TImage *const part = Result(window, "doAnnularLowPassFilter");
        QCOMPARE(part->width, 64);
        QVERIFY(std::abs(part->PixelValue(0, 0) - 11) < 1e-4);
        AcceptDialog({{"radius", "0"}});
        QVERIFY(!Result(window, "doGaussianLowPassFilter"));
    }

    void spatial_data()
    {
        QTest::addColumn<QString>("title");
        QTest::addColumn<float>("value"); ///< of a pixel of 3 among ones
        // The spot exceeds its eight neighbours by 2 each, which gives 8 · 2 = 16 for the
        // Laplacian and 3 + 16 = 19 when sharpened. Around the spot all is even, so Sobel finds no
        // slope there.
        QTest::newRow("doSharpen") << "Sharpened " << 19.0f;
        QTest::newRow("doLaplacian") << "Laplacian of " << 16.0f;
        QTest::newRow("doSobel") << "Sobel of " << 0.0f;
        QTest::newRow("doInvert") << "Inverse of " << -3.0f;
    }
    void spatial()
    {
        QFETCH(QString, title);
        QFETCH(float, value);
        const auto spot = NewImage(9, 9, "Spot", [](int x, int y) { return x == 4 && y == 5 ? 3 : 1; });
        spot->SetLimits(0, 255); // of an 8-bit file
        const TImage *const result = Result(Open(spot), QTest::currentDataTag());
        QCOMPARE(result->name, title + "Spot");
        QCOMPARE(result->PixelValue(4, 5), value);
        QCOMPARE(spot->PixelValue(4, 5), 3.0f);
        // Values such as −3 don't fit the limits of the source, so the other filters must not pass
        // them on. Sharpening is exempt from this check.
        QVERIFY(title == "Sharpened " || !result->kept.limits);
    }

    /// The shown image and its stack change themselves, one on disk doesn't.
    void defects()
    {
        const auto camera = NewImage(30, 30, "Camera", [](int x, int y) { return x == 4 && y == 5 ? 1000 : 1; });
        TImageWindow *window = Open(camera);
        // No new image is expected, as the change happens in the window's own image.
        QVERIFY(!Result(window, "doRemoveCCDDefects"));
        QCOMPARE(camera->PixelValue(4, 5), 1.0f);
        QVERIFY(camera->modified);

        camera->SetPixel(4, 5, 1000);
        camera->ValuesChanged();
        // With alt set and 100 entered, the pixel of 1000 must survive. The flag is reset at once,
        // since later commands would see it too.
        Recorded().alt = true;
        Recorded().numbers = {100};
        window->RunCommand("doRemoveCCDDefects");
        QCOMPARE(camera->PixelValue(4, 5), 1000.0f);
        Recorded().alt = false;

        auto stack = TRef<TImageStack>::Adopt(new TImageStack);
        for (int i = 0; i < 3; ++i)
            stack->AddImage(new TStackImage(*camera, stack.Get()));
        QTemporaryDir folder;
        // The file is written before the stack in memory is mended, so it still has the defects
        // that the last part needs.
        QCOMPARE(stack->SaveAsMRC(folder.filePath("series.mrc")), TSaveResult::kWritten);
        stack->Show();
        QVERIFY(!Result(WaitFor(stack->window), "doRemoveCCDDefects"));
        QCOMPARE(stack->GetImage(2)->PixelValue(4, 5), 1.0f);

        // With next to no memory reported, the stack leaves its images on disk. The true size is
        // restored right after the constructor, as the variable is global.
        const quint64 memory = std::exchange(PhysicalMemorySize, 1);
        stack = TRef<TImageStack>::Adopt(new TImageStack(folder.filePath("series.mrc")));
        PhysicalMemorySize = memory;
        stack->Show();
        window = WaitFor(stack->window);
        // For a stack on disk the answer image mends just the shown one, in a new window, and the
        // stack keeps its 1000.
        AcceptDialog({{"image", {}}});
        const TImage *const mended = Result(window, "doRemoveCCDDefects");
        QCOMPARE(mended->PixelValue(4, 5), 1.0f);
        QCOMPARE(stack->GetImage(0)->PixelValue(4, 5), 1000.0f);
    }
};

TAVRO_TEST(TFilterCommandsTest)
#include "filtercommandstest.moc"
