/*
 * Drags, moves and draws annotations, ovals and graph circles in a test view and compares bounds
 * or single pixels. Positions are given in image coordinates, so one expected result has to hold
 * at each zoom. Shapes go into the view first; the mouse or the test then changes them, and the
 * colours are read last. The graph circle needs no view but a global painter and plot transform,
 * which its test sets and clears again.
 */
#include "displayobjects/annotations.h"

#include "core/graphstyle.h"
#include "core/paint.h"
#include "displayobjects/oval.h"
#include "support/recordinghost.h"
#include "support/test.h"
#include "support/toolview.h"

#include <QPainter>

namespace {

// Smaller than, equal to and larger than the image.
const double kZooms[] = {0.5, 1, 3};

QString Text(const TObject &object)
{
    const QRect &rect = object.bounds;
    return QString::asprintf("%d,%d,%d,%d", rect.left(), rect.top(), rect.right(), rect.bottom());
}

// Hands back the object with its own type, so a test can go on setting members such as filled.
template<typename T>
T *Add(TToolView &view, T *object)
{
    view.AddDisplayObject(object);
    return object;
}

} // namespace

/// The shapes that scripts draw.
class TAnnotationTest : public QObject {
    Q_OBJECT
private slots:
    void drags_data();
    void drags();
    void moves_data();
    void moves();
    void drawing();
    void ovals();
    void circlesOnGraphs();
};

void TAnnotationTest::drags_data()
{
    QTest::addColumn<QString>("shape");
    QTest::addColumn<QPoint>("from");
    QTest::addColumn<QPoint>("to");
    QTest::addColumn<QString>("expected"); // left, top, right, bottom
    // A line's bounds reach 4 beyond its ends: from 20,30 to 60,40 they are 16,26,64,44.
    QTest::newRow("line, end") << "line" << QPoint(100, 80) << QPoint(60, 40) << "16,26,64,44";
    QTest::newRow("line, start") << "line" << QPoint(20, 30) << QPoint(10, 10) << "6,6,104,84";
    QTest::newRow("line, body") << "line" << QPoint(60, 55) << QPoint(70, 45) << "26,16,114,74";
    // Grabbed at the rim, the circle moves as a whole by 10,10 and keeps its radius; inside there
    // is nothing to grab.
    QTest::newRow("circle") << "circle" << QPoint(80, 60) << QPoint(90, 70) << "50,50,90,90";
    QTest::newRow("circle, inside") << "circle" << QPoint(60, 60) << QPoint(90, 70) << "40,40,80,80";
    // A handle at the middle of a side moves that side alone, so the 30 along x has no effect.
    QTest::newRow("oval, top") << "oval" << QPoint(60, 30) << QPoint(90, 20) << "20,20,100,80";
    // The left side stops one short of the right one at 100 instead of crossing it.
    QTest::newRow("oval, too far") << "oval" << QPoint(20, 55) << QPoint(150, 55) << "99,30,100,80";
    // A corner of the box is no handle for its size: the drag shifts the whole box.
    QTest::newRow("box, corner") << "box" << QPoint(100, 80) << QPoint(110, 90) << "30,40,110,90";
    QTest::newRow("box, inside") << "box" << QPoint(60, 50) << QPoint(110, 90) << "20,30,100,80";
}

void TAnnotationTest::drags()
{
    QFETCH(QString, shape);
    QFETCH(QPoint, from);
    QFETCH(QPoint, to);
    QFETCH(QString, expected);
    for (const double zoom : kZooms) {
        // A new image, view and shape for each zoom, because the drag changes the shape.
        TImage image(200, 160);
        TToolView view(&image, zoom);
        TAnnotation *annotation = nullptr;
        if (shape == "line")
            annotation = new TAnnotationArrow(20, 30, 100, 80);
        else if (shape == "circle")
            annotation = new TAnnotationCircle(60, 60, 20);
        else if (shape == "oval")
            annotation = new TAnnotationOval(30, 20, 80, 100);
        else
            annotation = new TAnnotationRect(30, 20, 80, 100);
        Add(view, annotation);
        view.Drag(DPoint(from), DPoint(to));
        QCOMPARE(Text(*annotation), expected);
    }
}

void TAnnotationTest::moves_data()
{
    QTest::addColumn<bool>("sets");
    QTest::addColumn<QString>("line");
    QTest::addColumn<QString>("oval");
    QTest::newRow("by") << false << "25,100 85,50" << "25,20,105,70";
    // The line fits into the new bounds less the margin of 4, thus 14 … 114 and 24 … 94, and still
    // rises from lower left to upper right.
    QTest::newRow("to") << true << "14,94 114,24" << "10,20,118,98";
}

/// As scripts do it, through the bounds.
void TAnnotationTest::moves()
{
    QFETCH(bool, sets);
    TAnnotationLine line(20, 110, 80, 60);
    TAnnotationOval oval(30, 20, 80, 100);
    // The casts give both pointers one type, without which the list in braces has none.
    for (TObject *object : {static_cast<TObject *>(&line), static_cast<TObject *>(&oval)}) {
        if (sets)
            object->SetBounds(10, 20, 118, 98);
        else
            object->MoveBy(5, -10);
    }
    QTEST(QString::asprintf("%g,%g %g,%g", line.x1, line.y1, line.x2, line.y2), "line");
    QTEST(Text(oval), "oval");
    if (sets)
        QCOMPARE(Text(line), Text(oval));
}

void TAnnotationTest::drawing()
{
    TImage image(200, 160);
    image.whiteBackground = true;
    TToolView view(&image, 3);
    const FRGBColor blue = StandardColors[4];
    Add(view, new TAnnotationLine(20, 20, 80, 20));
    Add(view, new TAnnotationDoubleArrow(20, 40, 80, 40, &blue));
    Add(view, new TFilledAnnotationCircle(40, 80, 10, &blue));
    auto *const oval = Add(view, new TAnnotationOval(70, 70, 90, 130));
    auto *const box = Add(view, new TAnnotationRect(100, 70, 130, 130));
    QCOMPARE(view.ColorAt({50, 20}), QColor(Qt::green));
    // One pixel beside the shaft, where just an arrowhead can reach.
    QCOMPARE(view.ColorAt({22, 41}), QColor(Qt::blue)); // heads at both ends
    QCOMPARE(view.ColorAt({78, 41}), QColor(Qt::blue));
    QCOMPARE(view.ColorAt({40, 80}), QColor(Qt::blue));
    QVERIFY(view.ColorAt({100, 80}) != QColor(Qt::green));
    oval->filled = box->filled = true;
    QCOMPARE(view.ColorAt({100, 80}), QColor(Qt::green));
    // Within the oval's bounds but outside its curve, whereas the same spot near the box's corner
    // below is filled.
    QVERIFY(view.ColorAt({72, 72}) != QColor(Qt::green));
    QCOMPARE(view.ColorAt({72, 102}), QColor(Qt::green));
    box->SetSelected(true);
    // The handle of the selected box covers its upper left corner.
    QCOMPARE(view.ColorAt({70, 100}), QColor(Qt::black));
}

void TAnnotationTest::ovals()
{
    for (const double zoom : kZooms) {
        TImage image(200, 160);
        TToolView view(&image, zoom);
        // Centre 100,80, radius 20 and twice as high as wide, so the bottom lies at 80 + 2 · 20 =
        // 120.
        auto *const oval = Add(view, new TOval(100, 80, 20, 2, StandardColors[2], &view));
        view.Drag({100, 120}, {100, 140}); // the handle at the bottom
        // 60 below the centre, halved by the ratio, makes a radius of 30.
        QVERIFY(std::abs(oval->radius - 30) < 1);
        view.Drag({130, 80}, {112, 112});
        // 12 across and 32 down, the latter halved to 16, give √(144 + 256) = 20.
        QVERIFY(std::abs(oval->radius - 20) < 1);
        // The middle of an unfilled oval is no part of it, so a click there leaves it unselected.
        view.Click({100, 80});
        QVERIFY(!oval->IsSelected());
        oval->filled = true;
        // 30 from the centre is inside along the tall axis and outside along the other.
        QCOMPARE(view.ColorAt({100, 110}), QColor(Qt::red));
        QVERIFY(view.ColorAt({130, 80}) != QColor(Qt::red));
    }
}

void TAnnotationTest::circlesOnGraphs()
{
    QImage picture(201, 101, QImage::Format_RGB32);
    picture.fill(Qt::white);
    QPainter painter(&picture);
    // Has to be set before the circle is drawn, and cleared before the local painter is gone.
    SetGraphPainter(&painter);
    // 0 … 10 along x and 0 … 5 along y.
    PlotTransform = {0, 10, 0, 5, 0.1f, 0, 0.2f, 0, 201, 101};
    TGraphicsCircle(5, 2, 1, StandardColors[2], nullptr).Draw(&painter);
    SetGraphPainter(nullptr);
    painter.end();
    // Global as well, so later tests would otherwise inherit this graph.
    PlotTransform = {};
    // A unit is 20 pixels on both axes and y runs upwards, so the centre 5,2 lies at 100,61 and
    // the rim 20 pixels from it.
    QCOMPARE(picture.pixelColor(120, 61), QColor(Qt::red));
    QCOMPARE(picture.pixelColor(100, 41), QColor(Qt::red));
    QCOMPARE(picture.pixelColor(100, 61), QColor(Qt::white));
}

TAVRO_TEST(TAnnotationTest)
#include "annotationtest.moc"
