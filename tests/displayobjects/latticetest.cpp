/*
 * Checks a lattice drawn over an image or a graph: how it is placed, dragged, counted up and down,
 * fitted to peaks, described in words, painted and copied. Helpers build exact peak positions and
 * set a lattice to known vectors, so the tests compare the fitted or dragged result with numbers
 * worked out by hand. Mouse actions pass through a test view, whose places are given in image
 * pixels whatever the zoom. Texts and messages land in a recorder shared by the tests, which has
 * to be cleared before a test reads it.
 */
#include "displayobjects/lattice.h"

#include "displayobjects/peakarray.h"
#include "displayobjects/peaklist.h"
#include "frame/imagetools.h"
#include "support/recordinghost.h"
#include "support/test.h"
#include "support/testview.h"

#include <cmath>

namespace {

/// Peaks at the points n·U + m·V, which are whole for the one-dimensional cases.
TPeakArray PeaksAt(const DPoint &origin, const DPoint &U, const DPoint &V, int countU, int countV)
{
    // The index runs along U first: with countU = 12, peak 13 is n = 1, m = 1. Coordinates are
    // narrowed to float, so results fitted to them need a tolerance.
    TPeakArray peaks(countU * countV);
    for (int i = 0; i < peaks.count; ++i) {
        const int n = i % countU, m = i / countU;
        peaks.x[i] = float(origin.x + n * U.x + m * V.x);
        peaks.y[i] = float(origin.y + n * U.y + m * V.y);
    }
    return peaks;
}

// Sets the fields that the handles work on, then lets SpansChanged derive origin, U and V, which
// is why that call comes last. A count of 0 still needs a span, so it is treated as 1 there: U =
// (20, 0) gives a span of (20, 0) for counts 0 and 1, and (60, 0) for 3.
void SetLattice(TLattice &lattice, const DPoint &origin, const DPoint &U, const DPoint &V, int countU = 1, int countV = 1)
{
    lattice.handleOrigin = origin;
    lattice.countU = countU;
    lattice.countV = countV;
    lattice.spanU = {std::max(countU, 1) * U.x, std::max(countU, 1) * U.y};
    lattice.spanV = {std::max(countV, 1) * V.x, std::max(countV, 1) * V.y};
    lattice.SpansChanged();
}

// The distance is Euclidean and the bound itself is excluded, so a tolerance of 0 would fail even
// for equal points.
bool Near(const DPoint &a, const DPoint &b, double tolerance = 1e-4)
{
    return std::hypot(a.x - b.x, a.y - b.y) < tolerance;
}

/// Shows 0 … 100 along x and 0 … 10 along y.
class TGraphView : public TTestView {
public:
    // The widget is 400 by 200 pixels, which makes 4 pixels to a unit along x and 20 along y, with
    // y pointing up. The two conversions below must stay inverse to each other: pixel (80, 100) is
    // (20, 5) and back.
    explicit TGraphView(TImage *data) : TTestView(400, 200) { kind = Code("igrf"), image = data; }
    void PixelToData(double &x, double &y) const override { x = x / 4, y = 10 - y / 20; }
    void DataToPixel(double &x, double &y) const override { x = x * 4, y = (10 - y) * 20; }
    void AxisRanges(double &xMin, double &xMax, double &yMin, double &yMax) const override
    {
        xMin = yMin = 0;
        xMax = 100;
        yMax = 10;
    }
};

} // namespace

// Qt Test runs the private slots in the order of their declaration, and a slot ending in _data
// supplies the rows for the slot of the same name.
class TLatticeTest : public QObject {
    Q_OBJECT
private slots:
    void placing_data();
    void placing();
    void dragging_data();
    void dragging();
    void movesWithOthers();
    void countsStepUpAndDown();
    void places_data();
    void places();
    void fits_data();
    void fits();
    void deviation();
    void fitsThatFail();
    void settles_data();
    void settles();
    void settlesFromAfar();
    void settlesOnItsOwnAtoms();
    void onGraph();
    void infoText_data();
    void infoText();
    void drawing();
    void copiesLiveWithoutTheirImage();
};

// The vectors point to the side with more room, and their lengths agree with an eighth of that
// room cut to whole pixels. At (100, 300) in 512 pixels there are 412 to the right, giving 51, and
// 300 above, giving -37 as y grows downwards.
void TLatticeTest::placing_data()
{
    QTest::addColumn<QPoint>("point");
    QTest::addColumn<QPointF>("U");
    QTest::addColumn<QPointF>("V");
    QTest::newRow("left, below") << QPoint(100, 300) << QPointF(51, 0) << QPointF(0, -37);
    QTest::newRow("right, above") << QPoint(300, 100) << QPointF(-37, 0) << QPointF(0, 51);
}

void TLatticeTest::placing()
{
    QFETCH(QPoint, point);
    TImage image(512, 512);
    TTestView view(&image);
    // The constructor itself reports the description, so an older one has to go first.
    Recorded().Clear();
    const TLattice lattice(point, &view, &image);
    QTEST(lattice.U.ToPointF(), "U");
    QTEST(lattice.V.ToPointF(), "V");
    QVERIFY(lattice.selected);
    QVERIFY(Recorded().description.startsWith("Lattice: \n"));
}

void TLatticeTest::dragging_data()
{
    QTest::addColumn<double>("zoom");
    for (const double zoom : {0.25, 0.5, 1.0, 3.0})
        QTest::addRow("zoom %g", zoom) << zoom;
}

void TLatticeTest::dragging()
{
    QFETCH(double, zoom);
    TImage image(512, 512);
    TTestView view(&image, zoom);
    // The view takes over the lattice with AddDisplayObject, so nothing here deletes it.
    auto *lattice = new TLattice(QPoint(100, 300), &view, &image);
    view.AddDisplayObject(lattice);
    // Two steps of 40 put the tip of U at (180, 300), where the first drag takes hold.
    SetLattice(*lattice, {100, 300}, {40, 0}, {0, -40}, 2, 1);

    // As near as the pixels of the screen allow.
    const auto isAt = [zoom](const DPoint &point, const DPoint &expected) {
        // Below zoom 1 a place is rounded to a screen pixel, which is off by up to 0.71 of one
        // along the diagonal. At zoom 0.25 the bound is 3.2 image pixels. From zoom 1 on these
        // whole places are met exactly.
        return Length(point - expected) <= (zoom < 1 ? 0.8 / zoom : 1e-9);
    };
    // The tip goes to (260, 320), which is (160, 20) from the origin. The count of 2 stays, so U
    // becomes half of that, (80, 10).
    view.Drag({180, 300}, {260, 320});
    QVERIFY(isAt(lattice->spanU, {160, 20}));
    QCOMPARE(lattice->U, 0.5 * lattice->spanU);
    view.Drag({100, 260}, {108, 200});
    QVERIFY(isAt(lattice->V, {8, -100}));
    // Dragging the origin takes the tips along, so the tip of U is next found at (200 + 160, 280 +
    // 20).
    view.Drag({100, 300}, {200, 280});
    QVERIFY(isAt(lattice->origin, {200, 280}));
    // A few pixels of the screen beside the tip are near enough.
    view.Drag({360 + 4 / zoom, 300}, {280, 280});
    QVERIFY(isAt(lattice->U, {40, 0}));

    // A line of the lattice selects it, and does not move it.
    SetLattice(*lattice, {200, 280}, {160, 0}, {0, -160});
    // The lines now run at x = 40, 200, 360 and at y = 120, 280. This place is halfway between
    // them in both directions, so the click deselects.
    view.Click({120, 200});
    QVERIFY(!lattice->IsSelected());
    // On the line x = 360, but 80 pixels from the tip at (360, 280).
    view.Drag({360, 200}, {300, 200});
    QVERIFY(lattice->IsSelected());
    QCOMPARE(lattice->origin, DPoint(200, 280));
}

/// Objects that are dragged along go as far as the one under the mouse, at any zoom,
/// and a shaking hand makes no copies.
void TLatticeTest::movesWithOthers()
{
    for (const double zoom : {1.0, 3.0}) {
        TImage image(400, 400);
        TTestView view(&image, zoom);
        TImageTools tools(view);
        TLattice *lattices[2];
        for (int i = 0; i < 2; ++i) {
            // A new lattice is selected, so a press on the first one drags both.
            lattices[i] = new TLattice(QPoint(), &view, &image);
            SetLattice(*lattices[i], {100 + 140.0 * i, 100 + 30.0 * i}, {60, 0}, {0, 60});
            view.AddDisplayObject(lattices[i]);
        }
        // Moves the mouse by one screen pixel at a time, as a hand would. The release reuses the
        // press event and so carries the starting place: the way travelled has to come from the
        // moves.
        const auto drag = [&](Qt::KeyboardModifiers modifiers, int steps) {
            QPoint place = view.OnScreen({100, 100});
            QMouseEvent press(QEvent::MouseButtonPress, place, Qt::LeftButton, Qt::LeftButton, modifiers);
            tools.PointerPress(&press);
            for (int i = 0; i < steps; ++i) {
                place += QPoint(1, 1);
                QMouseEvent move(QEvent::MouseMove, place, Qt::NoButton, Qt::LeftButton, modifiers);
                tools.PointerDrag(&move, {1, 1});
            }
            tools.PointerRelease(&press);
        };
        drag(Qt::NoModifier, 39);
        // At zoom 3 a step is a third of an image pixel and 39 of them make 13. Rounding the
        // single steps would lose the way or drive the two apart.
        const DPoint way(39 / zoom, 39 / zoom);
        QVERIFY(Length(lattices[0]->origin - DPoint(100, 100) - way) < 1e-9);
        QVERIFY(Length(lattices[1]->origin - DPoint(240, 130) - way) < 1e-9);

        SetLattice(*lattices[0], {100, 100}, {60, 0}, {0, 60});
        SetLattice(*lattices[1], {240, 130}, {60, 0}, {0, 60});
        // Two steps are still a shaking hand: no copy appears, and the lattice stays where it was
        // as well.
        drag(Qt::AltModifier, 2);
        QCOMPARE(view.displayObjects->Count(), 2);
        QCOMPARE(lattices[0]->origin, DPoint(100, 100));
        drag(Qt::AltModifier, 40);
        QCOMPARE(view.displayObjects->Count(), 3);
        QCOMPARE(lattices[0]->origin, DPoint(100, 100));
        // The copy has gone the full 40 steps, including those made before it came into being. At
        // zoom 3 that is 113.33; QCOMPARE allows doubles a small relative difference.
        QCOMPARE(static_cast<TLattice *>(view.displayObjects->NewestItem())->origin.x, 100 + 40 / zoom);
    }
}

// With Alt a click on a tip raises the count, with Shift as well it lowers it. The span stays at
// 80 throughout, so the vector is the span divided by the count: 80 / 4 = 20.
void TLatticeTest::countsStepUpAndDown()
{
    TImage image(512, 512);
    TTestView view(&image);
    auto *lattice = new TLattice(QPoint(100, 100), &view, &image);
    view.AddDisplayObject(lattice);
    SetLattice(*lattice, {100, 100}, {80, 0}, {0, 80});
    const DPoint tipU(180, 100), tipV(100, 180);
    for (int i = 0; i < 3; ++i)
        view.Click(tipU, Qt::AltModifier);
    QCOMPARE(lattice->countU, 4);
    QCOMPARE(lattice->U, DPoint(20, 0));
    // A drag would still catch the tip from here, but a click that changes a count has to be
    // closer.
    view.Click({184, 100}, Qt::AltModifier); // 4 pixels away
    QCOMPARE(lattice->countU, 4);

    const Qt::KeyboardModifiers down = Qt::AltModifier | Qt::ShiftModifier;
    // Four clicks go from 4 down to 0, and the other two must do nothing. At 0 the vector is the
    // whole span again.
    for (int i = 0; i < 6; ++i)
        view.Click(tipU, down);
    QCOMPARE(lattice->countU, 0);
    QCOMPARE(lattice->U, DPoint(80, 0));
    // U has no count any more, so V keeps its last one; otherwise no lattice would be left.
    for (int i = 0; i < 3; ++i)
        view.Click(tipV, down);
    QCOMPARE(lattice->countV, 1); // never both
}

// The first point is 0.05 off along both vectors, a distance of 0.07 and within the 0.1 that
// places() asks for. With a count of 0 there is a row, and what matters is the distance beside it,
// whose limit here is 0.3. On that limit both answers are no, so one is not the negation of the
// other.
void TLatticeTest::places_data()
{
    QTest::addColumn<int>("countU");
    QTest::addColumn<QPointF>("point");
    QTest::addColumn<bool>("at");
    QTest::addColumn<bool>("away");
    QTest::newRow("at a point") << 1 << QPointF(2.05, 2.95) << true << false;
    QTest::newRow("between two") << 1 << QPointF(2.15, 3) << false << true;
    QTest::newRow("row, near") << 0 << QPointF(0.25, 4) << true << false;
    QTest::newRow("row, beside it") << 0 << QPointF(0.35, 4) << false << true;
    QTest::newRow("row, on its border") << 0 << QPointF(0.3, 4) << false << false;
}

/// Of a lattice with vectors of 10 pixels; the points are fractions of them.
void TLatticeTest::places()
{
    QFETCH(int, countU);
    QFETCH(QPointF, point);
    TLattice lattice;
    SetLattice(lattice, {7, 3}, {10, 0}, {0, 10}, countU);
    const TLatticePlace place = lattice.PlaceOf(7 + 10 * point.x(), 3 + 10 * point.y());
    QTEST(place.IsAtPoint(0.1f), "at");
    QTEST(place.IsAwayFromPoints(0.1f), "away");
}

// A count of 0 leaves out its vector, so the fit is made to a single row along the other one.
void TLatticeTest::fits_data()
{
    QTest::addColumn<int>("countU");
    QTest::addColumn<int>("countV");
    QTest::newRow("plane") << 1 << 1;
    QTest::newRow("plane, subdivided") << 3 << 2;
    QTest::newRow("row along U") << 1 << 0;
    QTest::newRow("row along V") << 0 << 1;
}

void TLatticeTest::fits()
{
    QFETCH(int, countU);
    QFETCH(int, countV);
    const DPoint origin(40.3, 50.7), U(21.4, 1.3), V(-2.2, 18.9);
    // A plane gets 144 peaks, a row 12.
    const TPeakArray peaks = PeaksAt(origin, U, V, countU ? 12 : 1, countV ? 12 : 1);
    TLattice lattice;
    // The guess is slightly wrong on purpose. An error of 0.1 in U.x adds up to 1.1 pixels at the
    // twelfth peak.
    SetLattice(lattice, {40, 51}, {21.3, 1.35}, {-2.1, 18.8}, countU, countV);
    // Starting far above the expected deviation keeps the loop from stopping after the first fit.
    // It ends when two successive fits report nearly the same.
    float before = 10, deviation;
    while (std::abs((deviation = lattice.FitToPeaks(peaks, 0.1f)) - before) > 1e-6f)
        before = deviation;
    QVERIFY(deviation < 1e-5f);
    QVERIFY(Near(lattice.origin, origin));
    // A vector without a count has no peaks that could determine it, so it is left unchecked.
    QVERIFY(countU == 0 || Near(lattice.U, U));
    QVERIFY(countV == 0 || Near(lattice.V, V));
    QVERIFY(Near(lattice.handleOrigin, origin));
    // The span is the fitted vector times its count, and so is its error, hence the wider
    // tolerance.
    QVERIFY(countU == 0 || Near(lattice.spanU, {countU * U.x, countU * U.y}, 1e-3));
}

void TLatticeTest::deviation()
{
    TLattice lattice;
    SetLattice(lattice, {10, 10}, {20, 0}, {0, 20});
    const TPeakArray peaks = PeaksAt({10.5, 10}, {20, 0}, {0, 20}, 2, 2);
    // All four peaks lie 0.5 beside their points, and the result is the mean square, 0.5 * 0.5. It
    // describes the lattice as it was before this call, since the fitted one would deviate by 0.
    QCOMPARE(lattice.FitToPeaks(peaks, 0.1f), 0.25f); // of the mean of four
}

// A fit that can't be made returns 0, the same as a perfect one, and leaves the lattice unchanged.
// Too few peaks do so silently; peaks that all lie in one place make the equations singular and
// give a message.
void TLatticeTest::fitsThatFail()
{
    Recorded().Clear();
    TLattice lattice;
    SetLattice(lattice, {10, 10}, {20, 0}, {0, 20});
    const TPeakArray one = PeaksAt({30, 30}, {}, {}, 1, 1), same = PeaksAt({30, 10.5}, {}, {}, 2, 1);
    QCOMPARE(lattice.FitToPeaks(one, 0.1f), 0.0f);
    QCOMPARE(Recorded().messages, QStringList());
    QCOMPARE(lattice.FitToPeaks(same, 0.1f), 0.0f);
    QCOMPARE(Recorded().messages, QStringList("\nDeterminant = 0 in Solve3LinearEquation"));
    QVERIFY(!lattice.SettleOnPeaks(same, 0.1f));
    QCOMPARE(lattice.origin, DPoint(10, 10));

    Recorded().Clear();
    // A row has one unknown less for x and y, so the smaller solver reports the failure.
    SetLattice(lattice, {10, 10}, {20, 0}, {0, 20}, 1, 0);
    QCOMPARE(lattice.FitToPeaks(same, 0.1f), 0.0f);
    QCOMPARE(Recorded().messages, QStringList("\nDeteminant = 0 in Solve2LinearEquation"));
    QCOMPARE(lattice.origin, DPoint(10, 10));
    QCOMPARE(lattice.U, DPoint(20, 0));
}

void TLatticeTest::onGraph()
{
    // 200 samples of half a unit.
    TImage data(200, 1);
    data.samplingX = 0.5f;
    TGraphView view(&data);
    auto *lattice = new TLattice(QPoint(80, 50), &view, &data);
    view.AddDisplayObject(lattice);
    // Pixel (80, 50) is (20, 7.5) in the graph, but the lattice takes the middle of the y axis, 5.
    // U is an eighth of the 80 units to the right, and V has no count because a graph has peaks
    // along x only.
    QCOMPARE(lattice->origin, DPoint(20, 5));
    QCOMPARE(lattice->U, DPoint(10, 0));
    QCOMPARE(lattice->countV, 0);

    // Without offsets the places below are pixels of the widget. The tip at 20 + 10 = 30 units is
    // at pixel 120, and pixel 128 is 32 units, which leaves U = 12.
    view.xOffset = view.yOffset = 0;
    view.Drag({120, 100}, {128, 30}); // the tip, which moves along x only
    QCOMPARE(lattice->U, DPoint(12, 0));
    // The way is given in pixels: 4 of them are one unit.
    lattice->MoveBy(4, 0);
    QCOMPARE(lattice->origin, DPoint(21, 5));

    // Peaks every 25 samples from sample 40 on.
    const TPeakArray peaks = PeaksAt({40, 0}, {25, 0}, {}, 6, 1);
    SetLattice(*lattice, {20, 5}, {12.6, 0}, {}, 1, 0);
    lattice->FitToPeaks(peaks, 0.2f);
    lattice->FitToPeaks(peaks, 0.2f);
    QVERIFY(Near(lattice->origin, {20, 5}));
    QVERIFY(Near(lattice->U, {12.5, 0}));
    QCOMPARE(lattice->U.y, 0.0);
    // PlaceOf takes samples too: 65 is one step from 40, while 70 is 1.2 steps.
    QVERIFY(lattice->PlaceOf(65, 0).IsAtPoint(0.01f));
    QVERIFY(lattice->PlaceOf(70, 0).IsAwayFromPoints(0.01f));
}

// At 0.5 units per pixel, U is 10 pixels or 5 units long. Reciprocal units are shown as the
// spacing, 1 / 5 = 0.20. A vector of no length gives 0.00 instead of a division by zero, and the
// angle is left out. Energies have no text at all.
void TLatticeTest::infoText_data()
{
    QTest::addColumn<int>("unit");
    QTest::addColumn<int>("lengthV");
    QTest::addColumn<QString>("expected");
    QTest::newRow("pixels") << 0 << 20 << "Lattice: \nU=5.0Px V=10.0Px \nGa=90.0 Deg";
    QTest::newRow("nm") << 2 << 20 << "Lattice: \nU5.00nm V=10.00nm \nGa=90.0 Deg";
    QTest::newRow("1/nm") << 5 << 20 << "Lattice: \nU=1/0.20nm V=1/0.10nm \nGa=90.0 Deg";
    QTest::newRow("one vector") << 4 << 0 << "Lattice: \nU=1/0.20 V=1/0.00";
    QTest::newRow("energies") << 6 << 20 << "";
}

void TLatticeTest::infoText()
{
    QFETCH(int, unit);
    QFETCH(int, lengthV);
    TImage image(64, 64);
    image.unitCode = unit;
    image.samplingX = image.samplingY = 0.5f;
    TTestView view(&image);
    TLattice lattice(QPoint(10, 10), &view, &image);
    SetLattice(lattice, {10, 10}, {10, 0}, {0, double(lengthV)});
    QTEST(lattice.GetInfoText(), "expected");

    image.samplingY = 1; // pixels need not be square
    // In units V is (10 * 0.5, 5 * 1), so it is 7.07 long and at 45 degrees to U. In bare pixels
    // the angle would be 26.6.
    SetLattice(lattice, {10, 10}, {10, 0}, {10, 5});
    QVERIFY(std::abs(lattice.GetAngle() - 45) < 1e-6);
    QVERIFY(unit != int(kNanometre) || lattice.GetInfoText().contains("V=7.07nm"));
    image.axisAngle = 120; // nor their axes at right angles
    SetLattice(lattice, {10, 10}, {10, 0}, {0, 5});
    QVERIFY(std::abs(lattice.GetAngle() - 120) < 1e-4);
    // The right angle has to be restored, or the skewed axes would change the length and angle
    // expected below.
    image.axisAngle = 90;
    SetLattice(lattice, {10, 10}, {10, 0}, {10, 5});
    image.unitX = "mrad"; // has no code
    // The written unit takes the place of the code. The row with energies is exempt.
    QVERIFY(unit > int(kPerNanometre) || lattice.GetInfoText() == "Lattice: \nU=5.00 mrad V=7.07 mrad \nGa=45.0 Deg");
}

// An error of 0.1 per step grows to 13.9 pixels at column 139, so the far peaks would be assigned
// to wrong points if they were used at once. With -70 the origin lies amid the peaks, with 12 a
// gap separates it from them.
void TLatticeTest::settles_data()
{
    QTest::addColumn<QPointF>("U");
    QTest::addColumn<QPointF>("V");
    QTest::addColumn<int>("first"); // columns from this one on, and three around the origin
    // The deviation of the mean of many peaks says little about a vector that is still wrong.
    QTest::newRow("nearly there") << QPointF(20, 0.1) << QPointF(2.24, 20.9) << 0;
    QTest::newRow("half a pixel off") << QPointF(20.5, 0.4) << QPointF(2.5, 20.6) << -70;
    QTest::newRow("exact, around a hole") << QPointF(20, 0) << QPointF(2.1, 21) << 12;
}

/// 19,600 columns; those next to the origin are displaced.
void TLatticeTest::settles()
{
    QFETCH(QPointF, U);
    QFETCH(QPointF, V);
    QFETCH(int, first);
    const DPoint origin(30, 30), trueU(20, 0), trueV(2.1, 21);
    TPeakArray peaks = PeaksAt(origin + first * trueU + first * trueV, trueU, trueV, 140, 140);
    // The shifts are below a tenth of the vectors, 1.5 of 20, so these peaks pass as belonging to
    // the lattice. A vector taken from them alone would be wrong; among thousands of others their
    // pull fades.
    for (const DPoint &place : {origin, origin + trueU + DPoint(1.5, 0), origin + trueV + DPoint(-1, 1)}) {
        peaks.Resize(peaks.count + 1);
        peaks.x.back() = float(place.x);
        peaks.y.back() = float(place.y);
    }
    TLattice lattice;
    SetLattice(lattice, origin, DPoint(U), DPoint(V));
    lattice.SettleOnPeaks(peaks, 0.1f);
    for (const auto &[found, expected] : {std::pair(lattice.origin, origin), {lattice.U, trueU}, {lattice.V, trueV}})
        QVERIFY2(Near(found, expected, 1e-3), qPrintable(QString::number(Length(found - expected))));
}

/// As a lattice whose origin lies in a film, when it is fitted to the substrate, or one that was drawn in a hurry.
void TLatticeTest::settlesFromAfar()
{
    const DPoint origin(30, 30), U(20, 0), V(2.1, 21);
    // The first number is how many cells away the peaks begin, the second how far the origin is
    // off. U is 0.4 too long, which makes 10 pixels after 25 cells, half a spacing. In the last
    // case the origin is 4.2 pixels off, more than the tolerance of 0.1 allows.
    for (const auto &[away, off] : {std::pair(3, 0.5), {8, 0.5}, {25, 0.5}, {0, 3.0}}) {
        TLattice lattice;
        SetLattice(lattice, origin + DPoint(off, -off), 1.02 * U + DPoint(0, 0.3), 0.98 * V);
        QVERIFY(lattice.SettleOnPeaks(PeaksAt(origin + away * U - away / 2 * V, U, V, 20, 20), 0.1f));
        QVERIFY(Near(lattice.U, U, 1e-3) && Near(lattice.V, V, 1e-3) && Near(lattice.origin, origin, 0.01));
    }
}

/// Though the cells hold others, of which far more are found.
void TLatticeTest::settlesOnItsOwnAtoms()
{
    // There are 400 peaks at the corners of the cells and 9 in their centres. The guess starts
    // beside a centre and must not be drawn to the majority.
    const DPoint origin(30, 30), U(20, 0), V(2.1, 21), second = origin + 0.5 * U + 0.5 * V;
    TPeakArray peaks = PeaksAt(origin - 5 * U - 5 * V, U, V, 20, 20);
    const TPeakArray few = PeaksAt(second - U - V, U, V, 3, 3);
    // The list has to grow before the copying, which fills the new places at its end.
    peaks.Resize(peaks.count + few.count);
    std::copy(few.x.begin(), few.x.end(), peaks.x.end() - few.count);
    std::copy(few.y.begin(), few.y.end(), peaks.y.end() - few.count);
    TLattice lattice;
    SetLattice(lattice, second + DPoint(0.5, -0.5), 1.01 * U, 0.99 * V);
    QVERIFY(lattice.SettleOnPeaks(peaks, 0.1f));
    QVERIFY(Near(lattice.origin, second, 0.01));
}

void TLatticeTest::drawing()
{
    TImage image(200, 200);
    TTestView view(&image, 3);
    auto *lattice = new TLattice(QPoint(40, 40), &view, &image);
    view.AddDisplayObject(lattice);
    SetLattice(*lattice, {40, 40}, {50, 0}, {0, 60});
    // Places are image pixels, here three screen pixels wide. U reaches from (40, 40) to (90, 40).
    QCOMPARE(view.ColorAt({60, 40}), QColor(Qt::red));    // the arrow U
    QCOMPARE(view.ColorAt({40, 60}), QColor(Qt::blue));
    QCOMPARE(view.ColorAt({90, 41}), QColor(Qt::green));  // its handle
    QVERIFY(view.ColorAt({90, 42}) != QColor(Qt::green)); // which doesn't grow
    // x = 140 is the origin plus two U, so the line runs along V and has its colour. y = 160 is
    // the origin plus two V.
    QCOMPARE(view.ColorAt({140, 130}), QColor(Qt::blue)); // lines
    QCOMPARE(view.ColorAt({130, 160}), QColor(Qt::red));

    // The lines stay when the origin lies beside the image.
    SetLattice(*lattice, {-60, 40}, {50, 0}, {0, 60});
    // Four steps from -60 lead to 140 again.
    QCOMPARE(view.ColorAt({140, 130}), QColor(Qt::blue));

    // Without a count a vector has no arrow and no further lines.
    SetLattice(*lattice, {40, 40}, {50, 0}, {0, 60}, 0, 1);
    QCOMPARE(view.ColorAt({40, 130}), QColor(Qt::blue));
    QVERIFY(view.ColorAt({140, 130}) != QColor(Qt::blue));
    QVERIFY(view.ColorAt({90, 41}) != QColor(Qt::green));
}

void TLatticeTest::copiesLiveWithoutTheirImage()
{
    // The copy outlives the block, and with it the view and the image on which it was made. It
    // must not hold on to either.
    std::unique_ptr<TObject> copy;
    {
        TImage image(100, 100);
        TTestView view(&image);
        copy.reset(TLattice(QPoint(10, 10), &view, &image).Clone());
    }
    TImage image(50, 50);
    TTestView view(&image);
    // The view becomes the owner, so the pointer gives the copy up first.
    auto *lattice = static_cast<TLattice *>(copy.release());
    view.AddDisplayObject(lattice);
    QCOMPARE(view.ColorAt({15, 10}), QColor(Qt::red));
    QVERIFY(lattice->GetInfoText().startsWith("Lattice"));
}

// The class with Q_OBJECT is defined in a source file, so the output of moc must be included after
// it.
TAVRO_TEST(TLatticeTest)
#include "latticetest.moc"
