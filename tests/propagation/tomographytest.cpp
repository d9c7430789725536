/*
 * Drives the tomography window as a user would, through fields, buttons and clicks into the
 * picture, and checks the volume, peaks and texts that result. Input is either a computed wave
 * with one column, which the window propagates into a volume of planes, or a ready volume of
 * Gaussian blobs. From there the path leads over finding peaks to their motif and the correlation
 * with it. TOpened holds the window and its pane; TBusyHost replaces the recording host where a
 * running job is to be disturbed.
 */
#include "documents/reconstructionsetup.h"
#include "exitwave/wave.h"
#include "propagation/wavevolumes.h"
#include "propagation/tomographywindow.h"
#include "support/images.h"
#include "support/imagewindows.h"
#include "support/recordinghost.h"

#include <QLabel>
#include <QTemporaryDir>

#include <cmath>

class TTomographyTest : public QObject {
    Q_OBJECT
private slots:
    void cleanup();
    void planesOfWave();
    void depthOfColumn();
    void planeFields();
    void planesInRange();
    void nonsenseIsRefused();
    void cleanedPhase();
    void peaks();
    void peaksByHand();
    void motif();
    void squareAndFilter();
    void wilsonFilter();
    void interrupted();
    void volumes();
    void oddVolumes();
    void commands();
};

namespace {

/// Ψ = 1 + 0.5i·exp(−r²/0.64 Å²) in pixels of 0.2 Å.
TImage WaveOfColumn(int size)
{
    // The centre is pixel size / 2, so tests look for the column at 128 of 256 or at 32 of 64.
    // Real and imaginary parts alternate in the array.
    TImage wave(size, size);
    wave.MakeComplex();
    float *pixel = wave.array.Write();
    for (int y = 0; y < size; ++y) {
        for (int x = 0; x < size; ++x) {
            const double r = 0.2 * std::hypot(x - size / 2, y - size / 2);
            *pixel++ = 1;
            *pixel++ = float(0.5 * std::exp(-r * r / 0.64));
        }
    }
    wave.ContentChanged();
    return wave;
}

/// Where the line of the current plane runs through a strip, as a share of its height.
double MarkedPlace(TBackPropagateTomographyWindow *window, const char *strip)
{
    // Paints the strip into a picture and walks down its middle until a pixel is pure red. The
    // half stands for the middle of that pixel; −1 means that no line was found.
    const QImage picture = window->findChild<QWidget *>(strip)->grab().toImage();
    for (int y = 0; y < picture.height(); ++y)
        if (picture.pixelColor(picture.width() / 2, y) == QColor(Qt::red))
            return (y + 0.5) / picture.height();
    return -1;
}

/// Lets the user do something while a job reports its progress.
class TBusyHost : public Host {
public:
    TBusyHost() : mBefore(InstallHost(this)) {}
    ~TBusyHost() override { InstallHost(mBefore); }
    void Message(const QString &text) override { messages << text; }
    std::unique_ptr<TProgressReporter> NewProgress(const QString &) override
    {
        struct TReporter : TProgressReporter {
            explicit TReporter(std::function<void()> &action) : meanwhile(action) {}
            bool Report(float, const QString &) override
            {
                // The action is taken out before it is queued, so it runs once, however many
                // reports follow, and a test can tell from an empty meanwhile that its turn came.
                // ProcessEvents then runs it in the midst of the job.
                if (meanwhile)
                    QTimer::singleShot(0, std::exchange(meanwhile, {}));
                ProcessEvents();
                return StopFlag;
            }
            // Refers to the member of the host, so a test can set a new action for the next job,
            // and the host must outlive its reporters.
            std::function<void()> &meanwhile;
        };
        return std::make_unique<TReporter>(meanwhile);
    }
    std::function<void()> meanwhile;
    QStringList messages;

private:
    Host *const mBefore;
};

struct TBlob {
    int x, y, z;
    double height;
};
// The first two are 4 pixels apart, which is 0.8 Å at the sampling of MakeVolume; the third stands
// alone in plane 6.
const std::vector<TBlob> kBlobs = {{20, 20, 10, 1}, {24, 20, 10, 0.9}, {45, 40, 6, 0.5}};

TImage3D MakeVolume(int nx, int ny, int nz, const std::vector<TBlob> &blobs)
{
    TImage3D volume(nx, ny, nz, TArray::kReal);
    for (int z = 0; z < nz; ++z) {
        for (int y = 0; y < ny; ++y) {
            for (int x = 0; x < nx; ++x) {
                double value = 0;
                for (const TBlob &blob : blobs) {
                    const double dx = x - blob.x, dy = y - blob.y, dz = z - blob.z;
                    value += blob.height * std::exp(-(dx * dx + dy * dy + dz * dz) / 2);
                }
                volume.SetVoxel(x, y, z, float(value));
            }
        }
    }
    volume.SetSampling(0.2f, 0.2f, 1);
    volume.SetUnitCode(kAngstrom);
    return volume;
}

/// The window, and its controls as a user reaches them.
struct TOpened {
    template<typename TData>
    explicit TOpened(const TData &data) : window(new TBackPropagateTomographyWindow(data)),
          pane(window->findChild<TBackPropagateTomographyWidget *>())
    {
        window->show();
        Recorded().Clear();
        QVERIFY(QTest::qWaitForWindowExposed(window));
    }
    QAbstractButton *Button(const char *name) const { return window->findChild<QAbstractButton *>(name); }
    bool IsEnabled(const char *name) const { return window->findChild<QWidget *>(name)->isEnabled(); }
    QString Text(const char *name) const { return window->findChild<QLineEdit *>(name)->text(); }
    void Type(const char *name, const QString &text) const
    {
        // Replaces the text key by key, so the window also meets the values in between: typing 300
        // passes through 3 and 30.
        auto *const field = window->findChild<QLineEdit *>(name);
        field->selectAll();
        QTest::keyClicks(field, text);
    }
    // Asks the pane anew at each call. After another propagation, call it again instead of using
    // an older reference.
    TImage3D &Volume() const { return *dynamic_cast<TSectionImage *>(pane->ShownImage())->volume; }
    std::vector<std::array<int, 3>> Peaks() const
    {
        // Keeps the order of the list and cuts the places to whole pixels. The pane must have
        // peaks, which it hasn't after a stopped search or after squaring.
        std::vector<std::array<int, 3>> places;
        for (const auto &peak : pane->Peaks()->Items())
            places.push_back({int(peak->x), int(peak->y), int(peak->z)});
        return places;
    }
    void Press(double x, double y, Qt::KeyboardModifiers modifiers = {}) const
    {
        const QPoint place = pane->Mapping().ToScreen(DPoint(x, y)).ToPointF().toPoint();
        QTest::mouseClick(pane, Qt::LeftButton, modifiers, place);
    }

    TBackPropagateTomographyWindow *window;
    TBackPropagateTomographyWidget *pane;
};

} // namespace

void TTomographyTest::cleanup()
{
    CloseAll();
}

void TTomographyTest::planesOfWave()
{
    const TOpened opened(WaveOfColumn(256));
    QVERIFY(!opened.IsEnabled("findPeaks") && !opened.IsEnabled("savePropagatedWave"));
    opened.Type("propagateStart", "-20");
    opened.Type("propagateEnd", "20");
    opened.Type("focusIncrement", "1");
    opened.Button("propagatePhase")->click();
    const TImage3D &volume = opened.Volume();
    QCOMPARE(volume.nz, 41);
    QCOMPARE(volume.samplingZ, 1.0f);
    QCOMPARE(volume.unitCode, int(kAngstrom));
    const auto isNear = [&](int z, double value) { return std::abs(volume.VoxelValue(128, 128, z) - value) < 1e-4; };
    // Plane 20 lies at 0 Å and shows the bare column. At 20 Å a Gaussian has sunk by the factor
    // √(1 + (λz / 0.64π)²); with λ = 0.0197 Å at 300 kV this is 1.019, and 0.5 / 1.019 = 0.4907,
    // alike on both sides.
    QVERIFY(isNear(20, 0.5) && isNear(0, 0.4907) && isNear(40, 0.4907));
    QVERIFY(opened.IsEnabled("findPeaks") && opened.IsEnabled("zeroModulus") && !opened.IsEnabled("findPeakMotif"));

    opened.Volume().SetSection(30); // as Image Control does
    // The line belongs in the middle of plane 30 of 41. It moves with a later repainting, so the
    // check is repeated for a while.
    for (const char *strip : {"modulusCrossSection", "phaseCrossSection"})
        QTRY_VERIFY(std::abs(MarkedPlace(opened.window, strip) - 30.5 / 41) < 0.01);

    opened.Type("focusIncrement", "2");
    opened.Button("propagatePhase")->click();
    QCOMPARE(opened.Volume().nz, 21);
    QCOMPARE(opened.Volume().samplingZ, 2.0f);
    QCOMPARE(opened.window->findChild<QLabel *>("startingPlane")->text(), QString("-20.00"));
    QCOMPARE(Recorded().messages, QStringList());
}

/// A change of focus by 10 Å is undone in the plane at 10 Å, also from the other side.
void TTomographyTest::depthOfColumn()
{
    TImage wave = WaveOfColumn(64);
    ShiftWaveFocus(wave, 10, 300, 0.2f, 0.2f);
    const TOpened opened(wave);
    // Going up from 5 Å in steps of 1 Å, 10 Å is plane 5; going down from 12 Å it is plane 2.
    for (const auto &[from, to, sharp] : {std::tuple("5", "25", 5), std::tuple("12", "-8", 2)}) {
        opened.Type("propagateStart", from);
        opened.Type("propagateEnd", to);
        opened.Button("propagatePhase")->click();
        QCOMPARE(opened.Volume().nz, 21);
        QVERIFY(std::abs(opened.Volume().VoxelValue(32, 32, sharp) - 0.5) < 1e-4);
        int x, y, z;
        opened.Volume().voxels.MaxValue(&x, &y, &z);
        QCOMPARE(z, sharp);
    }
}

void TTomographyTest::planeFields()
{
    // The window takes the voltage when it opens, so the change to 300 afterwards must not reach
    // its field.
    ReconstructionSetup().microscope.SetHighVoltage(200);
    const TOpened opened(WaveOfColumn(16));
    ReconstructionSetup().microscope.SetHighVoltage(300);
    QCOMPARE(opened.Text("voltage"), QString("200.0"));
    // The 21 planes are kept when a start or an end is typed: the start 5 moves the end to 5 + 20
    // = 25, and the end 15 makes the increment (15 − 5) / 20 = 0.5. A typed increment leaves the
    // end alone.
    opened.Type("propagateStart", "5");
    QCOMPARE(opened.Text("propagateEnd"), QString("25"));
    QCOMPARE(opened.window->findChild<QLabel *>("endingPlane")->text(), QString("25.00"));
    opened.Type("propagateEnd", "15");
    QCOMPARE(opened.Text("focusIncrement"), QString("0.5"));
    opened.Type("focusIncrement", "3");
    QCOMPARE(opened.Text("propagateEnd"), QString("15"));
    // The nearest increment that fits; the same planes again the next time.
    for (int i = 0; i < 2; ++i) {
        // The range of 10 Å holds 3.33 steps of 3 Å. Rounded to 3 steps, each becomes 10 / 3 Å
        // long, which makes 4 planes. The second round starts from the shortened text 3.33 and
        // must arrive at the same.
        opened.Button("propagatePhase")->click();
        QCOMPARE(opened.Volume().nz, 4);
        QCOMPARE(opened.Text("focusIncrement"), QString("3.33"));
    }
}

/// They can be counted again after an increment that was larger than the range.
void TTomographyTest::planesInRange()
{
    const TOpened opened(WaveOfColumn(16));
    opened.Type("focusIncrement", "50");
    opened.Type("propagateEnd", "300"); // of which 30 is already nearly one increment
    // Six steps of 50 Å make 7 planes. Had the count been settled at the passing 30, whose 0.6
    // steps round to 1, there would be 2.
    opened.Button("propagatePhase")->click();
    QCOMPARE(opened.Volume().nz, 7);
}

/// The volume that is there stays.
void TTomographyTest::nonsenseIsRefused()
{
    const TOpened opened(WaveOfColumn(16));
    opened.Button("propagatePhase")->click();
    const TImage *const shown = opened.pane->ShownImage();
    // The second text is refused, the third puts the field right for the next case. In a range of
    // 20 Å an increment of 50 rounds to no step at all, 0.0000000001 would ask for 2·10¹¹ planes,
    // and −1 leads away from the end.
    const std::tuple<const char *, const char *, const char *> cases[] = {
        {"voltage", "-5", "300"},     {"samplingX", "0", "0.2"},     {"samplingY", "-0.2", "0.2"},
        {"focusIncrement", "0", "1"}, {"focusIncrement", "50", "1"}, {"focusIncrement", "0.0000000001", "1"},
        {"focusIncrement", "-1", "1"}};
    for (const auto &[field, wrong, right] : cases) {
        Recorded().Clear();
        opened.Type(field, wrong);
        opened.Button("propagatePhase")->click();
        QVERIFY2(Recorded().messages.size() == 1, wrong);
        QCOMPARE(opened.pane->ShownImage(), shown);
        opened.Type(field, right);
    }
    opened.Type("propagateEnd", "10 nm"); // is marked
    opened.Button("propagatePhase")->click();
    QCOMPARE(opened.pane->ShownImage(), shown);
    opened.Type("propagateEnd", "20");
    opened.Button("propagatePhase")->click();
    // This is still the message of the last case above: neither the marked field nor the good
    // propagation adds another.
    QCOMPARE(Recorded().messages.size(), 1);
    QCOMPARE(opened.Volume().nz, 21);
}

void TTomographyTest::cleanedPhase()
{
    TImage wave = WaveOfColumn(32);
    // Conjugation turns the imaginary part at the column to −0.5. The modulus stays, but the phase
    // is negative there, and zeroModulus clears the modulus at such places.
    wave.Conjugate();
    const TOpened opened(wave);
    opened.Type("propagateEnd", "2");
    opened.Type("focusIncrement", "1");
    opened.Button("propagatePhase")->click();
    QVERIFY(opened.Volume().VoxelValue(16, 16, 0) > 0.49f);
    opened.Button("zeroModulus")->click();
    QCOMPARE(opened.Volume().VoxelValue(16, 16, 0), 0.0f);
    QVERIFY(!opened.IsEnabled("zeroModulus"));
    QVERIFY(opened.Text("maxValue").toDouble() < 0.49);
    QCOMPARE(opened.Text("minValue").size(), 8); // more has no room

    opened.Button("thresholdPhase")->click();
    opened.Button("propagatePhase")->click();
    QCOMPARE(opened.Volume().VoxelValue(16, 16, 0), 0.0f);
    QVERIFY(!opened.IsEnabled("zeroModulus"));
}

void TTomographyTest::peaks()
{
    const TOpened opened(MakeVolume(64, 64, 20, kBlobs));
    QVERIFY(!opened.IsEnabled("propagatePhase"));
    using TPlaces = std::vector<std::array<int, 3>>;
    opened.Button("findPeaks")->click();
    // Of two peaks that are too close, the lower gives way. The list runs by planes and not by
    // height, so the blob of 0.5 in plane 6 comes first.
    QCOMPARE(opened.Peaks(), (TPlaces{{45, 40, 6}, {20, 20, 10}}));
    // The radius includes its end: at 4 · 0.2 Å = 0.8 Å the blob at 24 is still dropped.
    opened.Type("useHighestPeakWithinRadius", "0.8"); // just their distance
    opened.Button("findPeaks")->click();
    QCOMPARE(opened.Peaks().size(), size_t(2));
    opened.Type("useHighestPeakWithinRadius", "0.5");
    opened.Button("findPeaks")->click();
    QCOMPARE(opened.Peaks(), (TPlaces{{45, 40, 6}, {20, 20, 10}, {24, 20, 10}}));

    // A selection counts once.
    opened.pane->SetSelectionRect(IRect(40, 30, 60, 60));
    opened.Button("findPeaks")->click();
    QCOMPARE(opened.Peaks(), (TPlaces{{45, 40, 6}}));
    QVERIFY(!opened.pane->CurrentSelection());

    // The fields say how far the planes lie apart.
    const TOpened deep(MakeVolume(64, 64, 20, {{30, 30, 5, 1}, {30, 30, 14, 0.9}}));
    deep.Type("useHighestPeakWithinRadius", "3");
    // Nine planes part the two blobs. With the end at 19 Å these are 9 Å, more than the radius of
    // 3; with 3.8 Å over 19 steps they are 9 · 0.2 = 1.8 Å, and one peak goes.
    for (const auto &[end, count] : {std::pair("19", 2), {"3.8", 1}}) {
        deep.Type("propagateEnd", end);
        deep.Button("findPeaks")->click();
        QCOMPARE(int(deep.Peaks().size()), count);
    }
}

void TTomographyTest::peaksByHand()
{
    const TOpened opened(MakeVolume(64, 64, 20, kBlobs));
    opened.Button("findPeaks")->click();
    opened.Press(20, 20);
    QCOMPARE(opened.Text("peakModulus").left(4), QString("1.00"));
    // Alt alone takes the peak away; together with Shift, further down, it adds one.
    opened.Press(45, 40, Qt::AltModifier);
    QCOMPARE(opened.Peaks().size(), size_t(1));
    for (int i = 0; i < 8; ++i)
        QTest::keyClick(opened.pane, Qt::Key_Right);
    QCOMPARE(opened.Volume().currentSection, 8);
    // The click is nearly 3 pixels beside the blob, and the plane shown is 2 away from it. The new
    // peak must move to the maximum near by, in depth too.
    opened.Press(43, 42, Qt::AltModifier | Qt::ShiftModifier);
    QCOMPARE(opened.Peaks().size(), size_t(2));
    const TPeak3D &added = *opened.pane->Peaks()->Items().back();
    QVERIFY(std::hypot(added.x - 45, added.y - 40) < 0.8);
    QCOMPARE(added.z, 6.0);
    // In the strip, whose planes fill it.
    auto *const strip = opened.window->findChild<TCrossSectionImageWidget *>("modulusCrossSection");
    opened.Press(20, 20);
    // With 20 planes in the strip, plane 12 begins at this height; the peak in plane 10 has to be
    // found from there.
    QTest::mouseClick(strip, Qt::LeftButton, {}, QPoint(5, strip->height() * 12 / 20));
    QCOMPARE(opened.Text("peakModulus").left(4), QString("1.00"));
    const TImage &cut = *strip->ShownImage();
    QCOMPARE(cut.ValueAt(10, 10), opened.Volume().VoxelValue(20, 20, 10));
}

void TTomographyTest::motif()
{
    std::vector<TBlob> blobs;
    // A grid of 3 by 3 blobs, 16 pixels apart and by turns in planes 8 and 9, with heights from 1
    // to 1.8. Blob 5, for example, lies at (42, 26, 9) and is 1.5 high.
    for (int i = 0; i < 9; ++i)
        blobs.push_back({10 + 16 * (i % 3), 10 + 16 * (i / 3), 8 + i % 2, 1 + 0.1 * i});
    TImage3D volume = MakeVolume(64, 64, 20, blobs);
    volume.SetVoxel(55, 55, 10, 1); // noise
    const TOpened opened(volume);
    opened.Button("findPeaks")->click();
    QCOMPARE(opened.Peaks().size(), size_t(10));
    QVERIFY(!opened.IsEnabled("crossCorrelationThreshold"));
    for (const bool deep : {false, true}) {
        if (deep)
            opened.Button("crossCorrelationThreshold3D")->click();
        opened.Type("peakMotifSize", deep ? "5" : "1");
        // The threshold of the first round has removed peaks, so the search is repeated to give
        // the second motif the full set again.
        opened.Button("findPeaks")->click();
        opened.Button("findPeakMotif")->click();
        const TImage &motif = *opened.window->findChild<TImageWidget *>("peakMotif")->ShownImage();
        // The sizes 5 Å and 1 Å at 0.2 Å per pixel. Both widths are odd, so the element at half
        // the count is the centre, where blobs of 1 to 1.8 average above 1.
        QCOMPARE(motif.width, deep ? 25 : 5);
        QCOMPARE(motif.samplingY, 0.2f);
        QCOMPARE(float(motif.array.Read()[motif.array.count / 2]) > 1, true);
        // After the second round's motif of 5 Å the field no longer matches it; the correlation
        // must go by the motif that is there.
        opened.Type("peakMotifSize", "1");
        opened.Type("crossCorrelationThresholdValue", deep ? "0.1" : "0.9");
        opened.Button("crossCorrelationThreshold")->click();
        QVERIFY(opened.Peaks().size() < 10 && !opened.Peaks().empty());
    }
    opened.Button("display3DPeakMotif")->click();
    const TImage3D &side = *dynamic_cast<TSectionImage *>(WindowList.last()->ShownImage())->volume;
    QCOMPARE(side.title, QString("3D Peak Motif Side View"));
    QCOMPARE(side.ny, 15); // 3 Å
    QCOMPARE(side.samplingY, 0.2f);
}

void TTomographyTest::squareAndFilter()
{
    const TOpened opened(MakeVolume(32, 32, 5, {{16, 16, 2, 0.5}}));
    const TArray3D before = opened.Volume().voxels;
    opened.Button("findPeaks")->click();
    // The first press squares, the next takes the root again. Squaring changes the heights, so
    // peaks found before are dropped.
    opened.Button("squareModulus")->click();
    QCOMPARE(opened.Volume().VoxelValue(16, 16, 2), 0.25f);
    QVERIFY(!opened.pane->Peaks() && !opened.IsEnabled("findPeakMotif"));
    QVERIFY(std::abs(opened.Text("maxPeakValue").toDouble() - 0.255) < 1e-3);
    opened.Button("findPeaks")->click();
    QCOMPARE(opened.Peaks().size(), size_t(1));
    opened.Button("squareModulus")->click();
    for (qint64 i = 0; i < before.count; ++i)
        QVERIFY(std::abs(before.Read()[i] - opened.Volume().voxels.Read()[i]) < 1e-6f);

    opened.Button("squareModulus")->click();
    opened.Button("applyWilsonFilter")->click();
    QVERIFY(opened.Text("minValue").toDouble() < 0);
    QVERIFY(std::abs(opened.Volume().voxels.MeanValue()) < 1e-6f);
    // The filter left negative values, which have no root; they must come out as 0 and not as NaN.
    opened.Button("squareModulus")->click();
    QCOMPARE(opened.Text("minValue").toDouble(), 0.0);
}

/// Squares of frequencies up to gmax, each along its own axis.
void TTomographyTest::wilsonFilter()
{
    // Makes a constant of 5 plus one wave along each axis: 6 periods in 24 columns with amplitude
    // u, and 4 periods in 16 rows with amplitude v.
    const auto planes = [](double u, double v) {
        TImage3D volume(24, 16, 2, TArray::kReal);
        for (int i = 0; i < 24 * 16 * 2; ++i)
            volume.voxels.Write()[i] =
                float(5 + u * std::cos(TwoPi * 6 * (i % 24) / 24) + v * std::cos(TwoPi * 4 * (i / 24 % 16) / 16));
        return volume;
    };
    // Frequencies of the two waves: 6 periods in 4.8 Å are 1.25 per Å, 4 periods in 4.8 Å about
    // 0.83. The limit 1.2 therefore removes the first wave, and 1.3 keeps it.
    const double u = 6 / (24 * 0.2), v = 4 / (16 * 0.3);
    for (const double highest : {1.2, 1.3}) {
        TImage3D volume = planes(1, 1);
        ApplyWilsonFilter(volume, highest, 0.2, 0.3);
        const TImage3D expected = planes(highest > u ? u * u : 0, v * v);
        // The expected volume still has the constant 5, which the filter removes as frequency 0;
        // adding 5 evens that out.
        for (int i = 0; i < 24 * 16 * 2; ++i)
            QVERIFY(std::abs(volume.voxels.Read()[i] - expected.voxels.Read()[i] + 5) < 1e-4);
    }
}

void TTomographyTest::interrupted()
{
    TBusyHost host;
    const TOpened opened(MakeVolume(64, 64, 20, kBlobs));
    opened.Button("findPeaks")->click();
    // The keys stop the job while it runs. The peaks of the earlier search must be gone then, not
    // left as if they were the new result.
    host.meanwhile = [&] { QTest::keyClick(opened.window, Qt::Key_Period, Qt::ControlModifier); };
    opened.Button("findPeaks")->click();
    QVERIFY(!host.meanwhile && !opened.pane->Peaks());
    QVERIFY(!opened.IsEnabled("findPeakMotif") && !opened.IsEnabled("createPeakHistogram"));

    const QPointer<QWidget> window(opened.window);
    // While the search runs, the three buttons lead to a message each, the click adds no peak, and
    // closing waits: the result can still be read below, and the window goes later.
    host.meanwhile = [&] {
        for (const char *button : {"squareModulus", "applyWilsonFilter", "findPeaks"})
            opened.Button(button)->click();
        opened.Press(20, 20, Qt::AltModifier | Qt::ShiftModifier);
        opened.window->close();
    };
    opened.Button("findPeaks")->click();
    QCOMPARE(host.messages.size(), 3);
    QCOMPARE(opened.Peaks().size(), size_t(2));
    QTRY_VERIFY(!window);
}

void TTomographyTest::volumes()
{
    TImage3D volume = MakeVolume(16, 16, 8, {{8, 8, 4, 1}});
    // In nanometres, while the fields show 0.2 Å and 1 Å. Eight planes from 0 then end at 7.
    volume.SetSampling(0.02f, 0.02f, 0.1f);
    volume.SetUnitCode(kNanometre);
    volume.MakeComplex();
    const TOpened opened(volume);
    QVERIFY(!opened.Volume().isComplex);
    QCOMPARE(opened.Text("samplingX"), QString("0.20000"));
    QCOMPARE(opened.Text("propagateEnd"), QString("7.00"));
    // The number of planes of a ready volume is fixed, so a new increment moves the end: 7 · 2 =
    // 14.
    opened.Type("focusIncrement", "2");
    QCOMPARE(opened.Text("propagateEnd"), QString("14"));

    QTemporaryDir folder;
    const QString path = folder.path() + "/planes.mrc";
    Recorded().paths = QStringList(path);
    opened.Button("savePropagatedWave")->click();
    const TImage3D read(path);
    QCOMPARE(read.nz, 8);
    QCOMPARE(read.VoxelValue(8, 8, 4), opened.Volume().VoxelValue(8, 8, 4));
}

/// One plane, one row, one column, no numbers: every button can be pressed.
void TTomographyTest::oddVolumes()
{
    for (const auto &[nx, ny, nz] :
         {std::tuple(16, 16, 1), std::tuple(16, 1, 6), std::tuple(1, 16, 6), std::tuple(1, 1, 1)}) {
        for (const float value : {0.f, NAN}) {
            TImage3D volume(nx, ny, nz, TArray::kReal);
            volume.voxels.Fill(value);
            volume.MakeComplex();
            const TOpened opened(volume);
            // Buttons that are out of use ignore click(). squareModulus comes twice to go through
            // both the square and the root.
            for (const char *button : {"findPeaks", "findPeakMotif", "crossCorrelationThreshold", "display3DPeakMotif",
                                       "createPeakHistogram", "zeroModulus", "applyWilsonFilter", "squareModulus",
                                       "squareModulus", "findPeaks"})
                opened.Button(button)->click();
            opened.Press(0, 0, Qt::AltModifier | Qt::ShiftModifier);
            opened.window->grab();
            CloseAll();
        }
    }
}

void TTomographyTest::commands()
{
    auto wave = TRef<TImage>::Adopt(new TImage(WaveOfColumn(64)));
    TImageWindow *const window = Open(wave);
    window->SetSelectionRect(IRect(10, 20, 40, 60));
    TImage *shown = Result(window, "doBackPropagateTomography");
    QVERIFY(!shown || !shown->isComplex || shown->width == 30);
    auto *const opened = dynamic_cast<TBackPropagateTomographyWindow *>(WindowList.last());
    QVERIFY(opened);
    // The window must hold just the selection: columns 10 to 40 and rows 20 to 60 make 30 by 40
    // pixels.
    const TImage &part = *opened->CommandView()->ShownImage();
    QCOMPARE(QSize(part.width, part.height), QSize(30, 40));
    // Pictures of it can be had by the menus.
    QVERIFY(opened->RunCommand("doSetRainbowPalette"));
}

TAVRO_TEST(TTomographyTest)
#include "tomographytest.moc"
