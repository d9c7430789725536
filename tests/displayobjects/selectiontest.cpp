/*
 * Checks rectangular, oval and polygonal selections by drawing them on a view, dragging them with
 * mouse events and comparing the rectangle they end with. DrawSelection and DrawPolygon start a
 * selection at a screen point, hand it to the view and finish it, after which view.Drag or Press,
 * MoveTo and Release work on it. Points are given in image pixels and turned into screen pixels by
 * the view, so the tests that run at several zooms expect nearly the same numbers at each. Text
 * makes a rectangle comparable as left, top, right, bottom.
 */
#include "displayobjects/selection.h"

#include "support/recordinghost.h"
#include "support/test.h"
#include "support/testview.h"

#include <cmath>

// Qt has to know the type before a DPoint can stand in a test's data columns.
Q_DECLARE_METATYPE(DPoint)

namespace {

const DPoint kFrom{40, 50}, kTo{104, 90};

// The views in these tests are all of this kind, so edges is on throughout.
struct TEdgeView : TTestView {
    explicit TEdgeView(int width = 256, int height = 256, double zoom = 1) : TTestView(width, height, zoom)
    {
        edges = true;
    }
};

/// Draws a selection as the tools of a window do.
template<typename T = TSelection>
T *DrawSelection(TTestView &view, const DPoint &from, const DPoint &to, Qt::KeyboardModifiers modifiers = {})
{
    // The view owns the selection, so the pointer returned is good only until view.selection is
    // replaced. No press is sent; Complete ends the drawing by hand and is told whether Shift is
    // held.
    auto *selection = new T(view.OnScreen(from), &view);
    view.selection.reset(selection);
    selection->SetSelected(true);
    view.MoveTo({(from.x + to.x) / 2, (from.y + to.y) / 2}, modifiers);
    view.MoveTo(to, modifiers);
    selection->Complete(true, modifiers & Qt::ShiftModifier);
    view.Release(to, modifiers);
    return selection;
}

TPolygonSelection *DrawPolygon(TTestView &view, const QVector<DPoint> &points)
{
    auto *polygon = new TPolygonSelection(view.OnScreen(points.first()), &view);
    view.selection.reset(polygon);
    for (const DPoint &point : points.mid(1))
        polygon->AddVertex(view.OnScreen(point));
    // The first point again closes the polygon and is not stored: four points give four vertices.
    polygon->AddVertex(view.OnScreen(points.first()));
    return polygon;
}

QString Text(const DRect &rect)
{
    // %g keeps six digits, so tiny errors from converting between screen and image do not show.
    return QString::asprintf("%g,%g,%g,%g", rect.left, rect.top, rect.right, rect.bottom);
}

void AddZooms()
{
    QTest::addColumn<double>("zoom");
    for (const double zoom : {0.5, 1.0, 4.0})
        QTest::addRow("zoom %g", zoom) << zoom;
}

} // namespace

/// Selections drawn, dragged and asked, mostly with mouse events.
class TSelectionTest : public QObject {
    Q_OBJECT
private slots:
    void drags_data();
    void drags();
    void moves_data() { AddZooms(); }
    void endsOnWholePixels();
    void moves();
    void insideAndOutside();
    void oval_data() { AddZooms(); }
    void oval();
    void ovalTurns();
    void polygon_data() { AddZooms(); }
    void polygon();
    void polygonClosesNearItsStart();
    void drawing();
    void copies();
};

void TSelectionTest::drags_data()
{
    QTest::addColumn<DPoint>("from");
    QTest::addColumn<DPoint>("to");
    QTest::addColumn<int>("modifiers");
    QTest::addColumn<QString>("expected"); // left, top, right, bottom

    const int none = Qt::NoModifier, shift = Qt::ShiftModifier, alt = Qt::AltModifier,
              control = Qt::ControlModifier, both = shift | alt;
    // Of a selection from (40, 50) to (104, 90) in an image of 256 × 256.
    QTest::newRow("upper left") << kFrom << DPoint(20, 30) << none << "20,30,104,90";
    QTest::newRow("upper right") << DPoint(104, 50) << DPoint(120, 30) << none << "40,30,120,90";
    QTest::newRow("lower left") << DPoint(40, 90) << DPoint(20, 100) << none << "20,50,104,100";
    QTest::newRow("lower right") << kTo << DPoint(120, 100) << none << "40,50,120,100";
    // The opposite corner (40, 50) stays put, and the sides change places so that left stays
    // before right.
    QTest::newRow("through the anchor") << kTo << DPoint(20, 30) << none << "20,30,40,50";
    // An edge moves in one direction only, so x = 10 is ignored.
    QTest::newRow("top") << DPoint(72, 50) << DPoint(10, 30) << none << "40,30,104,90";
    QTest::newRow("left") << DPoint(40, 70) << DPoint(20, 10) << none << "20,50,104,90";
    QTest::newRow("bottom") << DPoint(72, 90) << DPoint(10, 20) << none << "40,20,104,50";
    QTest::newRow("right") << DPoint(104, 70) << DPoint(124, 10) << none << "40,50,124,90";
    QTest::newRow("over the edge") << DPoint(40, 90) << DPoint(-30, 300) << none << "0,50,104,256";
    // The shorter side counts: 60 × 30 becomes 30 × 30.
    QTest::newRow("square") << kTo << DPoint(100, 80) << shift << "40,50,70,80";
    QTest::newRow("square, upwards") << DPoint(104, 50) << DPoint(140, 70) << shift << "40,70,60,90";
    QTest::newRow("square, outside") << kTo << DPoint(260, 80) << shift << "40,50,70,80";
    // The centre (72, 70) stays, and here the longer offset counts: 20 against 14 gives 40 × 40.
    QTest::newRow("about the centre") << kTo << DPoint(92, 84) << both << "52,50,92,90";
    // The longer side goes to a power of two, 100 to 128, and the other follows it.
    QTest::newRow("power of two") << kTo << DPoint(140, 110) << alt << "40,50,168,178";
    QTest::newRow("power of two, leftwards") << DPoint(40, 90) << DPoint(74, 70) << alt << "72,50,104,82";
    // A side of 128 would start left of 0 when laid back from 104, so the rectangle stays as
    // dragged.
    QTest::newRow("power of two, no room") << DPoint(40, 90) << DPoint(20, 200) << alt << "20,50,104,200";
    // The side becomes 256, which fits only as the whole image, so even the fixed corner gives
    // way.
    QTest::newRow("power of two, everything") << kTo << DPoint(256, 256) << alt << "0,0,256,256";
    QTest::newRow("edge, both sides") << DPoint(104, 70) << DPoint(92, 70) << control << "52,50,92,90";
}

void TSelectionTest::drags()
{
    QFETCH(DPoint, from);
    QFETCH(DPoint, to);
    QFETCH(int, modifiers);
    QFETCH(QString, expected);
    // A new selection is drawn for each zoom, because the drag changes it; the result must be the
    // same in image pixels.
    for (const double zoom : {0.5, 1.0, 4.0}) {
        TEdgeView view(256, 256, zoom);
        TSelection *selection = DrawSelection(view, kFrom, kTo);
        QCOMPARE(Text(selection->imageRect), QString("40,50,104,90"));
        // The step between keeps the square within the picture.
        view.Press(from, Qt::KeyboardModifiers(modifiers));
        if (QTest::currentDataTag() == QString("square, outside"))
            view.MoveTo({100, 80}, Qt::KeyboardModifiers(modifiers));
        view.MoveTo(to, Qt::KeyboardModifiers(modifiers));
        view.Release(to, Qt::KeyboardModifiers(modifiers));
        QCOMPARE(Text(selection->imageRect), expected);
    }
}

/// What is cut out has the size that was told, and a square stays one wherever it lies.
void TSelectionTest::endsOnWholePixels()
{
    TEdgeView view(256, 256, 4);
    // The size is rounded by itself and laid from the rounded corner: 39.75 becomes 40 and 51 + 40
    // is 91, whereas 90.25 rounded alone would give 90.
    TSelection *selection = DrawSelection(view, {40.25, 50.5}, {104.75, 90.25});
    QCOMPARE(Text(selection->imageRect), QString("40,51,105,91"));
    view.Press({105, 91});
    view.MoveTo({100.75, 111.25}, Qt::ShiftModifier);
    view.Release({100.75, 111.25}, Qt::ShiftModifier);
    QCOMPARE(Text(selection->imageRect), QString("40,51,100,111"));
    // A move rounds only the corner, 42.5 to 43 and 52.75 to 53, and the size stays 60 × 60.
    view.Drag({70, 80}, {72.5, 81.75});
    QCOMPARE(Text(selection->imageRect), QString("43,53,103,113"));

    // From the edge the whole pixels of a square go inwards.
    selection = DrawSelection(view, {256, 50}, {235.5, 90}, Qt::ShiftModifier);
    QCOMPARE(Text(selection->imageRect), QString("235,50,256,71"));

    const auto *const circle = DrawSelection<TOvalSelection>(view, {40.25, 50.5}, {104.75, 120}, Qt::ShiftModifier);
    QCOMPARE(Text(circle->imageRect), QString("40,51,105,116"));
}

void TSelectionTest::moves()
{
    QFETCH(double, zoom);
    TEdgeView view(256, 256, zoom);
    TSelection *selection = DrawSelection(view, kFrom, kTo);

    view.Drag({72, 70}, {82, 64});
    QCOMPARE(Text(selection->imageRect), QString("50,44,114,84"));
    // The size is kept at the border: 256 - 64 and 256 - 40 give the furthest corner, (192, 216).
    view.Drag({82, 64}, {300, 300});
    QCOMPARE(Text(selection->imageRect), QString("192,216,256,256"));

    selection->MoveBy(-3, -1); // arrow keys: image pixels
    QCOMPARE(Text(selection->imageRect), QString("189,215,253,255"));
    selection->MoveBy(10, 10);
    QCOMPARE(Text(selection->imageRect), QString("192,216,256,256"));
    QCOMPARE(Recorded().description, QString("Selection: \nW=64 H=40\nRect(T,L,B,R):\n216,192,256,256"));

    // A press inside takes only a selected selection, one on the outline any.
    view.Click({10, 10});
    QVERIFY(!selection->IsSelected());
    view.Drag({224, 236}, {200, 200});
    QCOMPARE(selection->imageRect.left, 192.0);
    // Taken by its outline the selection becomes selected and is not sized: at the end it still
    // measures 64 × 40.
    view.Drag({192, 226}, {182, 226});
    QVERIFY(selection->IsSelected());

    // The limits follow the view.
    view.zoom *= 2;
    // The zoom changes after the selection was drawn, so limits kept in screen pixels from then
    // would be wrong now.
    view.xOffset = view.yOffset = 0;
    view.Drag({208, 230}, {-300, -300});
    QCOMPARE(Text(selection->imageRect), QString("0,0,64,40"));
}

void TSelectionTest::insideAndOutside()
{
    TEdgeView view;
    TSelection rectangle(IRect(10, 10, 50, 50), &view);
    QVERIFY(rectangle.complete && !rectangle.IsSelected());
    // A band of 4 along the border counts as outside.
    QVERIFY(!rectangle.Contains({12, 30}, false));
    QVERIFY(rectangle.Contains({14, 30}, false));
    QVERIFY(rectangle.Contains({46, 30}, false));
    // The last argument tells whether the point is on the screen; with false it is in image
    // pixels.
    QVERIFY(rectangle.Contains(view.OnScreen({14, 30}), true));
    QVERIFY(!rectangle.Contains(view.OnScreen({12, 30}), true));

    TSelection begun(view.OnScreen({30, 30}), &view);
    // A selection begun at a point is empty until a corner is dragged, for which one pixel is
    // enough.
    QVERIFY(begun.IsEmpty());
    begun.DragCorner(view.OnScreen({31, 31}), {});
    QVERIFY(!begun.IsEmpty());
}

void TSelectionTest::oval()
{
    QFETCH(double, zoom);
    TEdgeView view(256, 256, zoom);
    auto *oval = DrawSelection<TOvalSelection>(view, kFrom, kTo);
    QCOMPARE(Text(oval->imageRect), QString("40,50,104,90"));
    QCOMPARE(oval->axisA, 32.0);
    QCOMPARE(oval->axisB, 20.0);
    // (45, 55) is within the rectangle but outside the curve, as (27 / 32)² + (15 / 20)² is about
    // 1.27. There is no band of 4 as in a rectangle: (102, 70) in the next check is 2 from the
    // right end and inside.
    QVERIFY(oval->Contains({72, 52}, false) && !oval->Contains({45, 55}, false));
    QVERIFY(oval->Contains(view.OnScreen({102, 70}), true));

    view.Drag({72, 70}, {92, 80});
    QCOMPARE(Text(oval->imageRect), QString("60,60,124,100"));
    QCOMPARE(oval->imageCentre, DPoint(92, 80));

    // An edge sizes one axis about the centre, with Shift both.
    view.Drag({124, 80}, {140, 80});
    // The 16 pixels of the drag are added to the whole width, 8 on each side: 92 ± 40.
    QCOMPARE(Text(oval->imageRect), QString("52,60,132,100"));
    view.Drag({92, 100}, {92, 120}, Qt::ShiftModifier);
    QCOMPARE(Text(oval->imageRect), QString("62,50,122,110"));
    QCOMPARE(oval->axisA, oval->axisB);

    // One that is sized over the border stays there.
    view.Drag({92, 80}, {42, 80});
    QCOMPARE(Text(oval->imageRect), QString("12,50,72,110"));
    view.Drag({72, 80}, {102, 80});
    // A circle grows along both axes even without Shift: 60 + 30 makes 90, and 42 - 45 is -3.
    QCOMPARE(Text(oval->imageRect), QString("-3,35,87,125"));
    view.Drag({42, 80}, {40, 80});
    QCOMPARE(Text(oval->imageRect), QString("-3,35,87,125"));
}

void TSelectionTest::ovalTurns()
{
    TEdgeView view;
    auto *oval = DrawSelection<TOvalSelection>(view, {80, 90}, {120, 110});
    // A corner turns the oval instead of sizing it. Seen from the centre the mouse goes from (20,
    // 10) to (-10, 20), and the rectangle then encloses the turned shape.
    view.Drag({120, 110}, {90, 120}); // a right angle about (100, 100)
    QVERIFY(std::abs(oval->rotation - 90) < 1e-6);
    QCOMPARE(oval->imageRect.ToIRect(), IRect(90, 80, 110, 120));
    QVERIFY(oval->Contains({100, 85}, false) && !oval->Contains({85, 100}, false));
    view.Drag({100, 100}, {110, 100});
    QCOMPARE(oval->imageRect.ToIRect(), IRect(100, 80, 120, 120));

    // A circle cannot be turned; its edges size it as a whole.
    oval = DrawSelection<TOvalSelection>(view, {80, 80}, {120, 120}, Qt::ShiftModifier);
    view.Drag({120, 120}, {100, 140});
    QCOMPARE(oval->rotation, 0.0);
    // The press before was at (120, 120), outside the circle, so the selected state is set anew
    // for the drag of the edge.
    oval->SetSelected(true);
    view.Drag({120, 100}, {140, 100});
    QCOMPARE(oval->imageRect.ToIRect(), IRect(70, 70, 130, 130));
}

void TSelectionTest::polygon()
{
    QFETCH(double, zoom);
    TEdgeView view(256, 256, zoom);
    TPolygonSelection *polygon = DrawPolygon(view, {{40, 40}, {100, 40}, {100, 100}, {40, 100}});
    QVERIFY(polygon->complete && polygon->IsSelected());
    QCOMPARE(Text(polygon->imageRect), QString("40,40,100,100"));
    QVERIFY(polygon->Contains({42, 42}, false) && !polygon->Contains({38, 42}, false));

    // Its rectangle follows a dragged vertex, and arrow keys then move all of it.
    view.Drag({100, 100}, {140, 120});
    QCOMPARE(Text(polygon->imageRect), QString("40,40,140,120"));
    polygon->MoveBy(-4, 0); // screen pixels
    // Vertices are kept in image pixels, so 4 on the screen are 8 of them at zoom 0.5 and 1 at
    // zoom 4.
    QCOMPARE(polygon->vertices.ItemAt(2)->x, 140 - 4 / zoom);
    QCOMPARE(polygon->vertices.ItemAt(2)->y, 120.0);
    polygon->MoveBy(4, 0);

    view.Drag({80, 80}, {60, 60});
    QCOMPARE(Text(polygon->imageRect), QString("20,20,120,100"));
    view.Drag({40, 40}, {-100, 40});
    // The move by -140 is cut to -20, where the left side meets 0, and the shape is not squeezed.
    QCOMPARE(Text(polygon->imageRect), QString("0,20,100,100"));

    // This point lies on the upper side, from (0, 20) to (60, 20), and becomes a vertex there.
    // (200, 200) below is on no side and changes nothing.
    polygon->InsertVertex(view.OnScreen({30, 20}));
    QCOMPARE(polygon->vertices.Count(), 5);
    view.Drag({30, 20}, {30, 0});
    QVERIFY(polygon->Contains({30, 10}, false));
    polygon->InsertVertex(view.OnScreen({200, 200}));
    QCOMPARE(polygon->vertices.Count(), 5);
}

void TSelectionTest::polygonClosesNearItsStart()
{
    TEdgeView view;
    TPolygonSelection polygon(QPoint(40, 40), &view);
    polygon.AddVertex({45, 42}); // squared distance 29
    QVERIFY(polygon.complete);
    // A closed polygon takes no more points, and the one that closed it was not stored, so only
    // the start is left.
    polygon.AddVertex({80, 80});
    QCOMPARE(polygon.vertices.Count(), 1);

    TPolygonSelection other(QPoint(40, 40), &view);
    other.AddVertex({41, 45});
    QVERIFY(other.complete);
    TPolygonSelection open(QPoint(40, 40), &view);
    // 25 + 9 = 34 is too far from the start to close the polygon, while 29 was near enough.
    open.AddVertex({45, 43});
    QVERIFY(!open.complete);
    QCOMPARE(open.vertices.Count(), 2);
}

void TSelectionTest::drawing()
{
    TEdgeView view(100, 100, 2);
    DrawSelection(view, {20, 20}, {60, 80});
    QCOMPARE(view.ColorAt({20, 35}), QColor(Qt::red));
    QCOMPARE(view.ColorAt({20, 50}), QColor(Qt::green)); // a handle
    QCOMPARE(view.ColorAt({40, 50}).name(), QString("#ffffff"));
    view.Press({40, 50});
    view.MoveTo({42, 50});
    // After the move by 2 this is the middle of the left side, where a handle would be green.
    QCOMPARE(view.ColorAt({22, 50}), QColor(Qt::red)); // no handles while it moves
    view.Release({42, 50});
}

void TSelectionTest::copies()
{
    TEdgeView view;
    DrawPolygon(view, {{40, 40}, {100, 40}, {100, 100}});
    const std::unique_ptr<TObject> copy(view.selection->Clone());
    // The original is gone before the copy is asked, so the copy must hold vertices of its own. It
    // has no widget, and the question is put in image pixels.
    view.selection.reset();
    QCOMPARE(copy->GetType(), Code("psel"));
    QVERIFY(static_cast<TSelection *>(copy.get())->Contains({90, 50}, false));
    QVERIFY(!copy->widget);
}

TAVRO_TEST(TSelectionTest)
#include "selectiontest.moc"
