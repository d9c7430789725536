/*
 * Follows the complex value of a wave at each peak through a series of focus planes, and checks
 * the circles, common point and focus drawn from it. The first half runs the numerical steps on
 * made-up waves and circles with known answers; the steps read and extend the same TPeakPaths, so
 * their order counts. The second half works the window through its buttons, fields and mouse.
 * Messages, log, current tool and open windows are shared between tests.
 */
#include "core/array.h"
#include "displayobjects/lattice.h"
#include "displayobjects/peaklist.h"
#include "documents/reconstructionsetup.h"
#include "exitwave/wave.h"
#include "graphs/graphwindow.h"
#include "propagation/pathresults.h"
#include "propagation/pathwindow.h"
#include "support/images.h"
#include "support/imagewindows.h"
#include "support/recordinghost.h"

#include <QAction>
#include <QTemporaryDir>

#include <cmath>

Q_DECLARE_METATYPE(std::vector<TPlaneCircle>)
Q_DECLARE_METATYPE(DPoint)

class TPeakPathsTest : public QObject {
    Q_OBJECT
private slots:
    void cleanup();
    void planeWaves();
    void columns();
    void longestSteps();
    void focusPlate();
    void commonPoint_data();
    void commonPoint();
    void twoKindsOfColumns();
    void thickCrystal();
    void pathsWithoutCircle();
    void allButtonsInOrder();
    void parameters();
    void nonsenseIsRefused();
    void pickedPeaks();
    void changedPeaks();
    void estimateByClick();
    void oneScale();
    void buttonsWithoutResults();
    void interrupted();
};

namespace {

/// In pixels of 0.2 Å.
template<typename TValue>
TImage Wave(int size, TValue value)
{
    TImage wave(size, size);
    wave.MakeComplex();
    auto *const pixels = reinterpret_cast<std::complex<float> *>(wave.array.Write());
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x)
            pixels[y * size + x] = std::complex<float>(value(x, y));
    wave.samplingX = wave.samplingY = 0.2f;
    wave.unitCode = kAngstrom;
    wave.UpdateUnitStrings();
    wave.ContentChanged();
    return wave;
}

/// 1 + i·A·exp(−r²/0.64 Å²) with A = 0.6 and, as a rule, 0.4.
TImage TwoColumns(double second = 0.4)
{
    return Wave(128, [second](int x, int y) {
        // Four pixels off the centre r is 0.8 Å, so the exponent is -1 and a strength of 0.6 is
        // down to 0.22.
        const auto column = [=](int left, int top, double strength) {
            const double r = 0.2 * std::hypot(x - left, y - top);
            return strength * std::exp(-r * r / 0.64);
        };
        return std::complex<double>(1, column(32, 32, 0.6) + column(96, 90, second));
    });
}

TPeakList PeaksAt(const std::vector<std::pair<float, float>> &places)
{
    TPeakList peaks;
    for (const auto &[x, y] : places)
        peaks.AddPeak({x, y, 1});
    return peaks;
}

const std::vector<std::pair<float, float>> kColumns = {{32, 32}, {96, 90}};

TPeakPaths PathsOf(const TImage &wave, const TPeakList &peaks, const TFocusPlanes &planes)
{
    // The third number of the planes counts steps, so 40 gives 41 planes. Progress is ignored, and
    // an absent result becomes paths without peaks.
    return FollowPeaks(wave, peaks, planes, 300, {0.2, 0.2}, [](double, const TArray &) {}).value_or(TPeakPaths());
}

/// Whole circles, of which only the analysis of the common point knows.
TPeakPaths WithCircles(const std::vector<TPlaneCircle> &circles)
{
    TPeakPaths paths;
    // About 0.03 off (1, 0), so a test that finds (1, 0) to within 0.001 can't have been handed
    // the background.
    paths.background = {0.98, 0.02};
    for (const TPlaneCircle &circle : circles) {
        TPeakPath path;
        path.circle = circle;
        path.re = {float(circle.centre.x)};
        path.im = {float(circle.centre.y + circle.radius)};
        paths.peaks.push_back(path);
    }
    return paths;
}

// A missing point is near nothing. The negated form therefore passes for a missing point as well
// as for a distant one.
bool IsNear(const std::optional<DPoint> &point, const DPoint &expected, double distance)
{
    return point && Length(*point - expected) <= distance;
}

/// The window, and its controls as a user reaches them.
struct TOpened {
    TOpened(const TImage &wave, const TPeakList *peaks) : window(new TPropagatePeaksWindow(wave, peaks)),
          graph(window->findChild<TPropagatePeaksWidget *>()), picture(window->findChild<TPropagateImageWidget *>())
    {
        window->show();
        Recorded().Clear();
        QVERIFY(QTest::qWaitForWindowExposed(window));
    }
    QAbstractButton *Button(const QString &name) const { return window->findChild<QAbstractButton *>(name); }
    // Counts a disabled group around the control, but not whether the window itself is disabled.
    bool IsEnabled(const QString &name) const { return window->findChild<QWidget *>(name)->isEnabledTo(window); }
    QString Text(const QString &name) const { return window->findChild<QLineEdit *>(name)->text(); }
    void Type(const QString &name, const QString &text) const { window->findChild<QLineEdit *>(name)->setText(text); }
    // Returns when the propagation is over, but events are handled meanwhile: a single-shot timer
    // set before the call acts in the middle of it. Voltage and sampling stay as they are.
    void Propagate(const QString &from, const QString &to, const QString &step) const
    {
        Type("startFocus", from);
        Type("endFocus", to);
        Type("focusStep", step);
        Button("propagateWave")->click();
    }
    int Paths() const { return int(graph->plot.curves.size()); }
    TPeakList &Peaks() const { return *PeaksOf(*picture); }
    /// On a value of a path, or so many pixels beside it.
    void ClickPath(int path, int plane, const QPoint &beside = {}) const
    {
        const TPlot::TPlottedCurve &curve = graph->plot.curves[size_t(path)];
        // DataToPixel overwrites its arguments, so copies of the curve's values go in and pixels
        // come out.
        double x = curve.x[size_t(plane)], y = curve.y[size_t(plane)];
        graph->DataToPixel(x, y);
        QTest::mouseClick(graph, Qt::LeftButton, {}, QPoint(int(x), int(y)) + beside);
    }

    void ClickPeak(int index, Qt::KeyboardModifiers modifiers = {}) const
    {
        const TPeak &peak = *Peaks().GetPeak(index);
        const QPoint place = picture->Mapping().ToScreen(DPoint(peak.x, peak.y)).ToPointF().toPoint();
        QTest::mouseClick(picture, Qt::LeftButton, modifiers, place);
    }

    // The struct deletes none of these. Graph and picture live inside the window, so all three
    // pointers are dead once it is closed and deleted.
    TPropagatePeaksWindow *window;
    TPropagatePeaksWidget *graph;
    TPropagateImageWidget *picture;
};

} // namespace

// Runs after each test, failed ones too. A window or zoom tool left behind would change the window
// counts and clicks of the next one.
void TPeakPathsTest::cleanup()
{
    CloseAll();
    SetCurrentTool(kPointerTool);
}

// --- numbers

/// One beam of a wave turns by the same angle everywhere.
void TPeakPathsTest::planeWaves()
{
    // Ten whole periods fit into the 256 pixels, so there is exactly one beam beside the constant
    // 1. Refocusing turns its phase, and the value runs on a circle of radius 0.2 around (1, 0).
    const TImage wave = Wave(256, [](int x, int) { return 1.0 + std::polar(0.2, 2 * Pi * 10 * x / 256); });
    TPeakPaths paths = PathsOf(wave, PeaksAt({{10, 20}, {77, 130}, {200.5f, 31}}), {0, 2000, 40});
    QCOMPARE(int(paths.peaks.size()), 3);
    Recorded().Clear();
    FitCircles(paths, true);
    for (const TPeakPath &path : paths.peaks) {
        QCOMPARE(path.Planes(), 41);
        // The peak at 200.5 gets the mean of two values whose phases are 2π·10/256 apart. Its
        // radius is thus 0.2·cos(π·10/256) = 0.1985, which a tolerance of 0.0005 can tell from
        // 0.2.
        QVERIFY(path.circle && IsNear(path.circle->centre, {1, 0}, 5e-4));
        // Between two pixels, the straight line cuts the turning value a little short.
        QVERIFY(std::abs(path.circle->radius - 0.2 * (path.x == 200.5 ? std::cos(Pi * 10 / 256) : 1)) < 5e-4);
    }
    QVERIFY(Recorded().log.contains("Fitted Cicle # 3: xo = 1.000"));
}

void TPeakPathsTest::columns()
{
    TPeakPaths paths = PathsOf(TwoColumns(), PeaksAt(kColumns), {-100, 100, 40});
    FitCircles(paths, false);
    // PathsOf puts the peak added last first, so index 0 is the column at (96, 90). Its value is 1
    // + 0.4i in focus, and the circle from there to the background 1 has its centre halfway, at
    // (1, 0.2).
    QVERIFY(IsNear(paths.peaks[0].circle->centre, {1, 0.2}, 0.005)); // the newest
    QVERIFY(IsNear(paths.peaks[1].circle->centre, {1, 0.3}, 0.005));
    const std::optional<DPoint> estimate = EstimateCommonPoint(paths);
    QVERIFY(estimate);
    // From here each call needs the one before: the estimate starts the search, the point found
    // holds the next fit, and the focus is read from those circles.
    FindCommonPoint(paths, *estimate, false);
    QVERIFY(IsNear(paths.commonPoint, {1, 0}, 0.005));
    FitToCommonPoint(paths, false);
    FindFocusVariation(paths);
    for (const TPeakPath &path : paths.peaks) {
        // Here the focus counts planes: a step is 200/40 = 5, so plane 20 lies at -100 + 20·5 = 0,
        // where the wave was made sharp. Its value is the point of the circle opposite (1, 0).
        QVERIFY(std::abs(*path.focus - 20) < 0.05);
        QVERIFY(IsNear(path.opposite, path.At(20), 0.01));
    }
    // Where it is sharp doesn't depend on the range that is looked at.
    TPeakPaths aside = PathsOf(TwoColumns(), PeaksAt(kColumns), {-40, 120, 32});
    // Focus 0 is now plane (0 + 40)/5 = 8.
    aside.commonPoint = DPoint(1, 0);
    FitToCommonPoint(aside, false);
    FindFocusVariation(aside);
    QVERIFY(std::abs(*aside.peaks[0].focus - 8) < 0.1);

    FindLongestSteps(paths);
    FitStretches(paths);
    QVERIFY(IsNear(paths.peaks[1].circle->centre, {1, 0.3}, 0.01));
    FindCommonPointFromSteps(paths);
    QVERIFY(IsNear(paths.commonPoint, {1, 0}, 0.1));
    FitStretchesToCommonPoint(paths, false);
    QVERIFY(paths.peaks[0].circle && paths.peaks[1].circle);
}

void TPeakPathsTest::longestSteps()
{
    TPeakPaths paths;
    paths.planes = {-100, 100, 5};
    TPeakPath path;
    path.re = {0, 1, 2, 5, 6, 7};
    path.im = {0, 0, 0, 4, 4, 4};
    paths.peaks = {path};
    FindLongestSteps(paths);
    QCOMPARE(paths.peaks[0].longestStep, 2);
    // Step 2, from (2, 0) to (5, 4), has length 5 and ends at plane 3: -100 + 3·40 = 20. Unlike
    // after FindFocusVariation, this is a focus and not a plane number.
    QCOMPARE(*paths.peaks[0].focus, 20.0); // where the step ends
    ShowSeparations(paths);
    const TPlot::TPlottedCurve &steps = dynamic_cast<TGraphWindow &>(*WindowList.last()).plot.curves[0];
    QCOMPARE(steps.x, (std::vector<float>{-60, -20, 20, 60, 100}));
    QCOMPARE(steps.y[2], 5.f);
}

/// Those in front of the first plane too. On skewed axes the discs are round.
void TPeakPathsTest::focusPlate()
{
    TPeakPaths paths;
    paths.sampling = {0.2, 0.2};
    paths.axisAngle = 120;
    for (const double focus : {-60.0, 10.0, 40.0}) {
        TPeakPath path;
        path.x = path.y = 70 + focus;
        path.focus = focus;
        paths.peaks.push_back(path);
    }
    ShowFocusPlate(paths, 128, 128);
    const TImage *const plate = WindowList.last()->ShownImage();
    const float first = plate->ValueAt(10, 10);
    // At 120° the pixel (12, 12) is 2 pixels from the peak, since 4 + 4 - 4 = 4, and (12, 9) is √7
    // = 2.6 away. On right-angled axes the second would be the nearer one.
    QVERIFY(first > 0 && plate->ValueAt(12, 12) == first && plate->ValueAt(12, 9) == 0);
    QCOMPARE(plate->ValueAt(80, 80), first + 70);
    QCOMPARE(plate->ValueAt(110, 110), first + 100);
}

void TPeakPathsTest::commonPoint_data()
{
    using TCircles = std::vector<TPlaneCircle>;
    QTest::addColumn<TCircles>("circles");
    QTest::addColumn<DPoint>("start"); // (0, 0) estimated
    QTest::addColumn<DPoint>("expected");
    // Each centre lies its own radius above (1, 0), so these circles touch there and share no
    // second point.
    const TCircles touching = {{{1, 0.3}, 0.3}, {{1, 0.1}, 0.1}, {{1, 0.05}, 0.05}};
    const TCircles crossing = {{{1.3, 0.4}, 0.5}, {{1, 0.3}, 0.3}, {{0.6, 0.3}, 0.5}};
    QTest::newRow("centres on a line") << touching << DPoint() << DPoint(1, 0);
    QTest::newRow("a click beside it") << touching << DPoint(1.1, 0.02) << DPoint(1, 0);
    QTest::newRow("three directions") << crossing << DPoint() << DPoint(1, 0);
    QTest::newRow("from afar") << crossing << DPoint(0.9, -0.3) << DPoint(1, 0);
}

void TPeakPathsTest::commonPoint()
{
    QFETCH(const std::vector<TPlaneCircle>, circles);
    QFETCH(const DPoint, start);
    QFETCH(const DPoint, expected);
    TPeakPaths paths = WithCircles(circles);
    const std::optional<DPoint> estimate = start == DPoint() ? EstimateCommonPoint(paths) : start;
    QVERIFY(estimate);
    FindCommonPoint(paths, *estimate, false);
    QVERIFY2(IsNear(paths.commonPoint, expected, 1e-3),
             qPrintable(QString("%1 %2").arg(paths.commonPoint->x).arg(paths.commonPoint->y)));
    QVERIFY(IsNear(EstimateFromIntersections(paths), expected, 0.02));
}

/// Their circles meet a second time, where the paths run and tell it best.
void TPeakPathsTest::twoKindsOfColumns()
{
    // Both centres are as far from here as from (1, 0), 0.26 for the first and 0.307 for the
    // other.
    const DPoint second(1.11, 0.47);
    std::vector<TPlaneCircle> circles;
    for (const DPoint &centre : {DPoint(1.15, 0.2128), DPoint(0.87, 0.2783)})
        for (const double turn : {-0.01, 0.01}) {
            const DPoint away = centre - second;
            // Moves the centre by 1% of the radius, at right angles to the line to the second
            // point. The circle still misses that point by less than 0.00002, but (1, 0) by 0.002
            // or more, so closeness alone would favour the wrong point.
            circles.push_back({centre + turn * DPoint(-away.y, away.x), Length(away)});
        }
    TPeakPaths paths = WithCircles(circles);
    FindCommonPoint(paths, *EstimateCommonPoint(paths), false);
    QVERIFY(IsNear(paths.commonPoint, {1, 0}, 1e-3) && IsCommonPointNearBackground(paths));
    paths.commonPoint = second;
    QVERIFY(!IsCommonPointNearBackground(paths));
}

/// Six slices scatter one behind the other, and the crystal ends in steps. Its paths are no circles,
/// and meet where half of the depths would be wrong.
void TPeakPathsTest::thickCrystal()
{
    TImage wave = Wave(96, [](int, int) { return 1; });
    std::vector<std::pair<float, float>> columns;
    for (int i = 0; i < 9; ++i)
        columns.push_back({float(16 + 32 * (i % 3)), float(16 + 32 * (i / 3))});
    for (int slice = 0; slice < 6; ++slice) {
        // A slice changes phases only. Columns at x = 16 run through all six slices, those at 48
        // through five and those at 80 through four, which makes the steps; those with an odd
        // index scatter more strongly.
        const TImage atoms = Wave(96, [&](int x, int y) {
            double phase = 0;
            for (size_t i = 0; i < columns.size(); ++i)
                if (slice < 6 - int(i % 3)) {
                    const double r = 0.2 * std::hypot(x - columns[i].first, y - columns[i].second);
                    phase += (i % 2 ? 0.1 : 0.07) * std::exp(-r * r / 0.4);
                }
            return std::polar(1.0, phase);
        });
        // Scattering first, then the way to the next slice. Without that way between them, the
        // phases of a column would simply add up.
        wave.array *= atoms.array;
        ShiftWaveFocus(wave, 4, 300, 0.2f, 0.2f);
    }
    TPeakPaths paths = PathsOf(wave, PeaksAt(columns), {-40, 40, 40});
    FitCircles(paths, false);
    FindCommonPoint(paths, *EstimateCommonPoint(paths), false);
    // The search ends away from (1, 0), and the check against the background has to notice. With
    // (1, 0) set by hand the same paths pass it, so the point decides and not the paths.
    QVERIFY(!IsNear(paths.commonPoint, {1, 0}, 0.1) && !IsCommonPointNearBackground(paths));
    paths.commonPoint = DPoint(1, 0);
    QVERIFY(IsCommonPointNearBackground(paths));
}

void TPeakPathsTest::pathsWithoutCircle()
{
    TPeakPaths alike = WithCircles({{{1, 0.2}, 0.2}, {{1, 0.2}, 0.2}});
    QVERIFY(!EstimateCommonPoint(alike));

    // One beside the image has no path, and takes no part.
    TPeakPaths paths = PathsOf(TwoColumns(), PeaksAt({{32, 32}, {500, -20}, {96, 90}}), {-100, 100, 40});
    // Index 1 is the peak outside the 128 pixels, whichever end the list starts from. The later
    // steps have to skip its empty circle.
    FitCircles(paths, true);
    QVERIFY(!paths.peaks[1].circle);
    FindCommonPoint(paths, *EstimateCommonPoint(paths), true);
    QVERIFY(IsNear(paths.commonPoint, {1, 0}, 0.005));
    FitToCommonPoint(paths, true);
    FindFocusVariation(paths);
    QVERIFY(!paths.peaks[1].circle && !paths.peaks[1].focus && !paths.peaks[1].opposite);
}

// --- the window

void TPeakPathsTest::allButtonsInOrder()
{
    const QTemporaryDir folder;
    TImage wave = TwoColumns();
    wave.SetFileName(folder.filePath("wave.mrc"));
    const TPeakList peaks = PeaksAt(kColumns);
    const TOpened opened(wave, &peaks);
    QVERIFY(!opened.IsEnabled("fitCircles") || !opened.IsEnabled("analyzeWave"));
    opened.Propagate("-100", "100", "5");
    QCOMPARE(opened.Paths(), 2);
    QCOMPARE(opened.Text("status"), QString("-"));
    // Each row names a button to press, one that must then be enabled and one that must be
    // disabled, or an empty text for none. Rows build on each other and can't be reordered; the
    // second fitCircles starts the chain again.
    const struct {
        const char *button;
        const char *enables, *disables;
    } steps[] = {
        {"fitCircles", "findCommonPoint", "fitCosines"},
        {"plotFocusSeparations", "fitCosines", "fitToCommonPoint"},
        {"fitCosines", "fitCommonPoint", "fitToCommonPoint"},
        {"fitCommonPoint", "fitToCommonPoint", ""},
        {"fitCircles", "findCommonPoint", "createFocusPlot"},
        {"createHistogram", "fitCosines", ""},
        {"fitCenterCircle", "showCentersOnly", "saveFittedData"},
        {"findCommonPoint", "fitToCommonPoint2", "findFocusVariation"},
        {"fitToCommonPoint2", "findFocusVariation", "fitCircles"},
        {"findFocusVariation", "saveFittedData", "fitToCommonPoint2"},
        {"createFocusPlot", "saveFittedData", ""},
    };
    for (const auto &[button, enables, disables] : steps) {
        // A click on a disabled button does nothing, so without this check a row could pass on the
        // state left before it.
        QVERIFY2(opened.IsEnabled(button), button);
        opened.Button(button)->click();
        QVERIFY2(opened.IsEnabled(enables), button);
        QVERIFY2(!*disables || !opened.IsEnabled(disables), button);
    }
    QCOMPARE(Recorded().messages, QStringList("Number of peaks must be greater than 5"));
    QCOMPARE(WindowList.size(), 4); // separations, histogram, focus plate
    const TImage *const plate = WindowList.last()->ShownImage();
    QCOMPARE(plate->name, QString("Focus Plate"));
    QVERIFY(std::abs(plate->ValueAt(32, 34) - 40) < 0.1f);
    QCOMPARE(plate->ValueAt(32, 35), 0.f);

    const QString path = folder.filePath("data.txt");
    // Answers for the two save dialogs. The second path lies below a regular file, so it can't be
    // opened for writing.
    Recorded().paths = QStringList{path, path + "/below.txt"};
    opened.Button("saveFittedData")->click();
    QCOMPARE(Recorded().proposed, folder.filePath("FocusPropagationData.txt"));
    QFile file(path);
    QVERIFY(file.open(QIODevice::ReadOnly));
    const QList<QByteArray> lines = file.readAll().split('\n');
    QCOMPARE(lines.size(), 6); // the last one is empty
    QCOMPARE(lines[0], QByteArray("Fitted Data for 2 number of peaks and 41 focus values"));
    QVERIFY(lines[3].startsWith("  32\t  32\t"));
    opened.Button("saveFittedData")->click();
    QVERIFY(Recorded().messages.last().startsWith("Unable to open file"));
}

void TPeakPathsTest::parameters()
{
    TImage wave = TwoColumns();
    wave.samplingX = wave.samplingY = 0.02f;
    wave.unitCode = kNanometre;
    const TPeakList peaks = PeaksAt(kColumns);
    const TOpened first(wave, &peaks);
    QCOMPARE(first.Text("sampling"), QString("0.20000"));
    // The step is fitted to the range: 10/3 gives 3 steps, hence 4 planes, and the step becomes
    // 3.33. The next window starts with 3.3, not with the 3 typed.
    first.Propagate("0", "10", "3");
    QCOMPARE(first.graph->plot.curves[0].x.size(), size_t(4));
    const TOpened second(wave, &peaks);
    QCOMPARE(second.Text("endFocus") + ' ' + second.Text("focusStep"), QString("10 3.3"));

    // What was typed counts until there is another microscope.
    second.Type("voltage", "120");
    second.Propagate("0", "10", "5");
    QCOMPARE(TOpened(wave, &peaks).Text("voltage"), QString("120"));
    // Setup and typed voltage outlast a window. The new value overrides the 120 typed before, and
    // 300 is set again for the tests that follow.
    ReconstructionSetup().microscope.SetHighVoltage(200);
    QCOMPARE(TOpened(wave, &peaks).Text("voltage"), QString("200"));
    ReconstructionSetup().microscope.SetHighVoltage(300);

    wave.samplingY = 0.03f;
    const TOpened highPixels(wave, &peaks);
    highPixels.Button("extractPeakMotif")->click();
    QCOMPARE(highPixels.window->findChild<TImageWidget *>("peakMotif")->ShownImage()->samplingY, 0.03f);
}

/// And the former paths stay.
void TPeakPathsTest::nonsenseIsRefused()
{
    const TPeakList peaks = PeaksAt(kColumns);
    const TOpened opened(TwoColumns(), &peaks);
    opened.Propagate("0", "20", "1");
    // Each row is wrong in one way: no step, a step beyond the range, some 2·10¹³ planes, huge
    // focuses in just ten steps, no voltage, a negative sampling. All fields are typed anew, so
    // nothing carries over.
    const std::array<const char *, 5> rows[] = {
        {"0", "20", "0", "300", "0.2"},        {"0", "20", "50", "300", "0.2"}, {"0", "20", "1e-12", "300", "0.2"},
        {"0", "1e299", "1e298", "300", "0.2"}, {"0", "20", "1", "0", "0.2"},    {"0", "20", "1", "300", "-1"},
    };
    for (const auto &[from, to, step, voltage, sampling] : rows) {
        Recorded().Clear();
        opened.Type("voltage", voltage);
        opened.Type("sampling", sampling);
        opened.Propagate(from, to, step);
        QCOMPARE(Recorded().messages.size(), 1);
        QCOMPARE(opened.Paths(), 2);
    }

    // Stopped, too.
    opened.Type("voltage", "300");
    opened.Type("sampling", "0.2");
    // Fires inside the propagation, once that handles events. The curve keeps the 21 values from 0
    // to 20, with nothing of the 101 begun, and the run after it must not be stopped as well.
    QTimer::singleShot(0, [] { StopFlag = true; });
    opened.Propagate("0", "100", "1");
    QCOMPARE(opened.graph->plot.curves[0].x.size(), size_t(21));
    opened.Propagate("0", "100", "1");
    QCOMPARE(opened.graph->plot.curves[0].x.size(), size_t(101));

    const TRef<TImage> transform = TRef<TImage>::Adopt(new TImage(TwoColumns()));
    transform->FFT();
    TImageWindow *const source = Open(transform);
    source->UpdateMenus();
    QVERIFY(!source->MenuAction("actionAnalyze_Wave_Propagation_at_Peaks")->isEnabled());
}

/// Picture and graph tell each other which peak is selected.
void TPeakPathsTest::pickedPeaks()
{
    const TPeakList peaks = PeaksAt(kColumns);
    const TOpened opened(TwoColumns(), &peaks);
    opened.Propagate("-100", "100", "5");
    // Plane 20 is focus 0. In the window index 1 is the column at (96, 90), the reverse of the
    // order in PathsOf.
    opened.ClickPath(1, 20);
    QCOMPARE(opened.Peaks().selectedIndex, 1);
    QVERIFY(Recorded().log.contains("Peak at 96.00, 90.00"));
    opened.ClickPath(1, 22);
    QCOMPARE(opened.Peaks().selectedIndex, 1);
    opened.ClickPath(1, 20, {60, 0});
    QCOMPARE(opened.Peaks().selectedIndex, -1);

    // Delete in the picture takes the one peak with its path.
    const std::vector<float> remaining = opened.graph->plot.curves[1].x;
    // The second path was copied above, because deleting the first moves it to index 0, where it
    // must arrive unchanged.
    opened.ClickPeak(0);
    QCOMPARE(opened.Peaks().selectedIndex, 0);
    QTest::keyClick(opened.picture, Qt::Key_Delete);
    QCOMPARE(opened.Peaks().Count(), 1);
    QCOMPARE(opened.Paths(), 1);
    QCOMPARE(opened.graph->plot.curves[0].x, remaining);
    opened.ClickPath(0, 20);
    QTest::keyClick(opened.graph, Qt::Key_Backspace);
    QCOMPARE(opened.Peaks().Count(), 0);
    QVERIFY(!opened.IsEnabled("analyzeWave"));
}

void TPeakPathsTest::changedPeaks()
{
    const TPeakList peaks = PeaksAt(kColumns);
    const TOpened opened(TwoColumns(), &peaks);
    // Each change starts from fresh paths. The functions ask for the list anew, since replacing it
    // makes another object; removal comes last because the others need a list.
    const std::pair<const char *, std::function<void()>> changes[] = {
        {"added", [&] { opened.Peaks().AddPeak({5, 5, 1}); }},
        {"moved", [&] { opened.Peaks().GetPeak(0)->x += 1; }},
        {"replaced", [&] { ReplacePeaks(*opened.picture, std::make_unique<TPeakList>(peaks)); }},
        {"gone", [&] { opened.picture->RemoveDisplayObject(&opened.Peaks()); }},
    };
    for (const auto &[name, change] : changes) {
        opened.Propagate("0", "20", "1");
        QVERIFY2(opened.Paths() > 0 && opened.IsEnabled("analyzeWave"), name);
        change();
        // A moved peak is written through a pointer, which tells nobody, so the window gets a
        // repaint and time in the event loop to notice.
        opened.picture->update();
        QTRY_VERIFY2(opened.Paths() == 0 && !opened.IsEnabled("analyzeWave"), name);
    }
}

void TPeakPathsTest::estimateByClick()
{
    const TPeakList peaks = PeaksAt(kColumns);
    const TOpened opened(TwoColumns(), &peaks);
    opened.Propagate("-100", "100", "5");
    opened.Button("fitCircles")->click();
    opened.Button("useClickedEstimate")->click();
    opened.Button("findCommonPoint")->click();
    QCOMPARE(Recorded().messages, QStringList("Estimated Common Point Has Not Been Set"));

    // Also with the zoom tool the click only sets the point.
    SetCurrentTool(kZoomTool);
    // A copy, since a reference would follow a zoom and hide it.
    const TAxisRange before = opened.graph->plot.xAxis;
    opened.Button("setCommonPoint")->click();
    double x = 1.05, y = 0;
    opened.graph->DataToPixel(x, y);
    QTest::mouseClick(opened.graph, Qt::LeftButton, {}, QPoint(int(x), int(y)));
    QCOMPARE(opened.graph->plot.xAxis.min, before.min);
    QVERIFY(!opened.Button("setCommonPoint")->isChecked() && opened.IsEnabled("setToEstimate"));
    QVERIFY(opened.Text("commonPoint").startsWith("xc = 1.0"));
    opened.Button("findCommonPoint")->click();
    QVERIFY2(opened.Text("commonPoint").startsWith("xc = 1.00"), qPrintable(opened.Text("commonPoint")));

    // The field tells the estimate that was used, then the point through which the circles run.
    opened.Button("setToOneZero")->click();
    opened.Button("useClickedEstimate")->click();
    QVERIFY2(opened.Text("commonPoint").startsWith("xc = 1.0") && !opened.Text("commonPoint").contains("1.000"),
             qPrintable(opened.Text("commonPoint")));
    opened.Button("fitToCommonPoint2")->click();
    QCOMPARE(opened.Text("commonPoint"), QString("xc = 1.000 , yc = 0.000"));

    // Columns that are alike need it.
    const TOpened alike(TwoColumns(0.6), &peaks);
    // Both circles now have centre (1, 0.3) and radius 0.3, so they share every point and none can
    // be estimated.
    alike.Propagate("-100", "100", "5");
    alike.Button("fitCircles")->click();
    alike.Button("findCommonPoint")->click();
    QCOMPARE(Recorded().messages.size(), 1);
    QVERIFY(alike.Text("commonPoint").isEmpty() && !alike.IsEnabled("fitToCommonPoint2"));
}

void TPeakPathsTest::oneScale()
{
    const TPeakList peaks = PeaksAt(kColumns);
    const TOpened opened(TwoColumns(), &peaks);
    opened.Propagate("-100", "100", "5");
    const TPlot &plot = opened.graph->plot;
    const auto drag = [&](const QPoint &from, const QPoint &to) {
        QTest::mousePress(opened.graph, Qt::LeftButton, {}, from);
        QMouseEvent move(QEvent::MouseMove, to, Qt::NoButton, Qt::LeftButton, {});
        QApplication::sendEvent(opened.graph, &move);
        QTest::mouseRelease(opened.graph, Qt::LeftButton, {}, to);
    };
    const QRect frame = opened.graph->GetViewRect();
    const QPoint middle = frame.center();
    // All act on one window in this order, each on the view left by the one before. The zoom tool
    // stays current after framing.
    const std::pair<const char *, std::function<void()>> actions[] = {
        {"propagated", [] {}},
        {"moved", [&] { drag(middle, middle + QPoint(30, -20)); }},
        {"x stretched", [&] { drag({middle.x(), frame.bottom()}, {middle.x() + 40, frame.bottom()}); }},
        {"y stretched", [&] { drag({frame.left(), middle.y()}, {frame.left(), middle.y() - 40}); }},
        {"from the corner", [&] { drag(frame.bottomLeft() + QPoint(11, 0), frame.bottomLeft() - QPoint(20, 0)); }},
        {"framed", [&] { SetCurrentTool(kZoomTool), drag(middle, middle + QPoint(120, 30)); }},
        {"resized", [&] { opened.graph->resize(opened.graph->size() - QSize(90, 10)); }},
        {"double click", [&] { QTest::mouseDClick(opened.graph, Qt::LeftButton, {}, middle); }},
    };
    for (const auto &[name, action] : actions) {
        const double before = plot.xAxis.min;
        action();
        // Read after the action, since resizing changes the frame. Units per pixel must agree on
        // both axes, or circles would look like ellipses.
        const QRect now = opened.graph->GetViewRect();
        const double x = plot.xAxis.Span() / (now.right() - now.left());
        const double y = plot.yAxis.Span() / (now.bottom() - now.top());
        QVERIFY2(std::isfinite(x) && std::abs(x - y) < 1e-9 * x, name);
        // Makes sure that this drag arrives: one that did nothing would keep the scales equal too.
        QVERIFY2(QByteArray(name) != "moved" || plot.xAxis.min < before, name);
    }
}

/// Without peaks, and without paths, each of them does nothing or says why.
void TPeakPathsTest::buttonsWithoutResults()
{
    const TPeakList peaks = PeaksAt({{32, 32}});
    for (const TPeakList *const list : {static_cast<const TPeakList *>(nullptr), &peaks}) {
        const TOpened opened(TwoColumns(), list);
        // Commands are called directly, so they run even where their button is disabled. The pass
        // backwards meets the results that this one left.
        for (int id = 0; id < 48; ++id)
            if (id != 11) // asks for criteria
                opened.window->handleCommand(id);
        QCOMPARE(opened.Paths(), list ? 1 : 0);
        for (int id = 47; id >= 0; --id)
            if (id != 11)
                opened.window->handleCommand(id);
    }
}

/// What a user does while the wave is propagated changes nothing of it.
void TPeakPathsTest::interrupted()
{
    const TPeakList peaks = PeaksAt(kColumns);
    const TOpened opened(TwoColumns(), &peaks);
    const QPointer<QWidget> window(opened.window);
    bool hasRun = false;
    QString status;
    // Runs in the middle of the propagation, before there are new paths. Both buttons have to be
    // refused with a message, the click and Delete must leave the peaks alone, and closing has to
    // wait until the propagation is done.
    QTimer::singleShot(0, [&] {
        hasRun = opened.Paths() == 0;
        status = opened.Text("status");
        opened.Button("propagateWave")->click();
        opened.Button("findPeaksAtLattice")->click();
        opened.ClickPeak(0, Qt::AltModifier);
        QTest::keyClick(opened.picture, Qt::Key_Delete);
        opened.window->close();
    });
    opened.Propagate("-100", "100", "1");
    QVERIFY(hasRun && status.startsWith("Focus Shift = -"));
    QCOMPARE(Recorded().messages.size(), 2); // both buttons
    QVERIFY(PeaksOf(*opened.picture) && opened.Peaks().Count() == 2);
    QCOMPARE(opened.Paths(), 2);
    // The postponed close needs the event loop, hence the waiting. It comes last because the
    // pointers in opened are dead afterwards.
    QTRY_VERIFY(!window);
}

TAVRO_TEST(TPeakPathsTest)
#include "peakpathstest.moc"
