/*
 * Checks lines and their relatives, the ruler, arrow, line array and line trace, by drawing and
 * dragging them with simulated mouse and keys. Most tests repeat their steps at several zooms and
 * compare the ends in image pixels, which must not depend on the zoom. Traces are checked through
 * images whose values encode their place, so that a wrong sample shows at once. The recorder
 * supplies answers to questions and collects texts; it is shared and is cleared before each test.
 * The current tool is shared as well, so a test that sets it puts the pointer back.
 */
#include "displayobjects/line.h"

#include "displayobjects/linearray.h"
#include "displayobjects/linetrace.h"
#include "support/recordinghost.h"
#include "support/test.h"
#include "support/toolview.h"

#include <QColorDialog>
#include <QMenu>
#include <QTimer>

#include <cmath>

namespace {

/// The pixels under the ends. Of several under one pixel of the screen, the first.
QString Text(const TLine &line)
{
    // Dividing by the zoom can give 119.9999999999 for 120, which a bare floor would turn into
    // 119; the small addition prevents that.
    const auto pixel = [](double position) { return int(std::floor(position + 1e-9)); };
    const DPoint &start = line.imageStart, &end = line.imageEnd;
    return QString::asprintf("%d,%d %d,%d", pixel(start.x), pixel(start.y), pixel(end.x), pixel(end.y));
}

// At 0.5 one screen pixel covers two image pixels, and at 3 positions fall on thirds.
const double kZooms[] = {0.5, 1, 3};

/// Every value tells its place: x + 10 y.
void FillWithPlaces(TImage &image)
{
    // The array is stored row by row, so one running pointer suffices. The place (60, 20) holds
    // 260.
    float *value = image.array.Write();
    for (int y = 0; y < image.height; ++y)
        for (int x = 0; x < image.width; ++x)
            *value++ = float(x + 10 * y);
}

// Row 0 of a profile holds the positions along the line, row 1 the values. They are copied, so the
// result stays valid when the trace is computed anew.
std::vector<float> Values(const TLineTrace &trace)
{
    const float *const values = trace.profile->PixelPtr(0, 1);
    return {values, values + trace.profile->width};
}

} // namespace

class TLineTest : public QObject {
    Q_OBJECT
private slots:
    // Qt Test calls this before each test function and each row of its data.
    void init() { Recorded().Clear(); }
    void drawnWithTools();
    void drags();
    void constrained_data();
    void constrained();
    void staysInPicture();
    void movesTogether();
    void angles_data();
    void angles();
    void texts_data();
    void texts();
    void arrows();
    void arrays();
    void arraysTakeAColor();
    void profiles_data();
    void profiles();
    void traceFollows();
    void tracesThatAreNone();
    void markers();
    void copiedTraces();
    void deletedWhileDragged();
};

void TLineTest::drawnWithTools()
{
    for (const double zoom : kZooms) {
        TImage image(200, 160);
        TToolView view(&image, zoom);
        auto *const ruler = view.DrawWith<TRuler>(kRulerTool, {20, 30}, {120, 80});
        QVERIFY(ruler && ruler->IsSelected() && ruler->GetType() == Code("rulr"));
        QCOMPARE(Text(*ruler), QString("20,30 120,80"));
        // The way is (100, 50), so the length is 111.8. The angle is negative because the line
        // falls, while y grows downwards in the image.
        QVERIFY(Recorded().description.startsWith("Ruler=111.8 Angle=-26.57\n"));
        QCOMPARE(view.ColorAt({80, 60}), QColor(Qt::red));
        // The line is still selected after drawing, so its end shows a handle.
        QCOMPARE(view.ColorAt({120, 80}), QColor(Qt::green));

        auto *const line = view.DrawWith<TLine>(kLineTool, {20, 100}, {120, 100});
        QCOMPARE(line->color, StandardColors[5]);
        // Its 2.8 pixels give no object, and DrawWith returns null.
        QVERIFY(!view.DrawWith(kLineTool, {20, 20}, {22, 22})); // too short
    }
}

void TLineTest::drags()
{
    for (const double zoom : kZooms) {
        TImage image(200, 160);
        TToolView view(&image, zoom);
        auto *const line = view.DrawWith<TLine>(kLineTool, {20, 40}, {120, 80});
        view.Drag({120, 80}, {160, 20});
        QCOMPARE(Text(*line), QString("20,40 160,20"));
        // The dragged end becomes the tip.
        view.Drag({20, 40}, {40, 100});
        // Dragging the start swaps the ends: the former tip, (160, 20), is now the start.
        QCOMPARE(Text(*line), QString("160,20 40,100"));
        // The middle of the line, so both ends move by (10, -10).
        view.Drag({100, 60}, {110, 50});
        QCOMPARE(Text(*line), QString("170,10 50,90"));
        view.Click({10, 10});
        QVERIFY(!line->IsSelected());
        // At x = 100 the line passes y = 57, far from the mouse.
        view.Drag({100, 100}, {10, 10}); // beside it
        QCOMPARE(Text(*line), QString("170,10 50,90"));
    }
}

// The line snaps to the nearest of flat, upright and diagonal. A way of (50, 20) has a slope of
// 0.4 and becomes flat, (40, 20) has 0.5 and becomes diagonal. A diagonal takes the longer side:
// (-30, -20) turns into (-30, -30).
void TLineTest::constrained_data()
{
    QTest::addColumn<QPointF>("to");
    QTest::addColumn<QPointF>("expected");
    QTest::newRow("flat") << QPointF(100, 70) << QPointF(100, 50);
    QTest::newRow("steep") << QPointF(60, 20) << QPointF(50, 20);
    QTest::newRow("upright") << QPointF(50, 90) << QPointF(50, 90);
    QTest::newRow("diagonal") << QPointF(90, 70) << QPointF(90, 90); // a slope of exactly 0.5
    QTest::newRow("other diagonal") << QPointF(20, 30) << QPointF(20, 20);
}

/// With Shift, from (50, 50).
void TLineTest::constrained()
{
    QFETCH(QPointF, to);
    QFETCH(QPointF, expected);
    TImage image(200, 200);
    TToolView view(&image);
    auto *const line = view.DrawWith<TLine>(kLineTool, {50, 50}, DPoint(to), Qt::ShiftModifier);
    QCOMPARE(line->imageEnd, DPoint(expected));
}

void TLineTest::staysInPicture()
{
    for (const double zoom : kZooms) {
        TImage image(200, 160);
        TToolView view(&image, zoom);
        auto *const line = view.DrawWith<TLine>(kLineTool, {40, 40}, {198, 158});
        // The end would come to (218, 178). The whole move is dropped, and the line isn't pushed
        // up to the border instead.
        view.Drag({120, 100}, {140, 120}); // refused
        QCOMPARE(Text(*line), QString("40,40 198,158"));
        // The last column is 199, so 198 + 2 is already outside.
        line->MoveBy(2, 0);
        QCOMPARE(Text(*line), QString("40,40 198,158"));
        // Column 0 still belongs to the picture, so this move is allowed.
        line->MoveBy(-40, -30);
        QCOMPARE(Text(*line), QString("0,10 158,128"));
        view.Press({158, 128});
        view.MoveTo({180, 150});
        // Outside the picture the end keeps its last valid place, (180, 150), and is not projected
        // onto the border.
        view.MoveTo({210, 150});
        view.Release({210, 150});
        QCOMPARE(Text(*line), QString("0,10 180,150"));
    }

    // One that is larger than the view: only its picture counts.
    TImage image(400, 400);
    TToolView view(&image);
    view.resize(100, 100);
    view.SetView(-100, -100, 1);
    // The far end at 350 is in the picture but beyond the view of 100 pixels. A test against the
    // size of the view would refuse the drag.
    auto *const line = new TLine(120, 120, 350, 350, &view);
    view.AddDisplayObject(line);
    view.Drag({160, 160}, {170, 180});
    QCOMPARE(Text(*line), QString("130,140 360,370"));
}

/// Two selected lines stay together at any zoom.
void TLineTest::movesTogether()
{
    for (const double zoom : kZooms) {
        TImage image(400, 400);
        TToolView view(&image, zoom);
        TLine *lines[2];
        for (int i = 0; i < 2; ++i) {
            lines[i] = new TLine(50, 50 + 100 * i, 150, 50 + 100 * i, &view);
            view.AddDisplayObject(lines[i]);
            // Both must be selected, for the drag of one takes along whatever is selected.
            lines[i]->SetSelected(true);
        }
        view.Press({100, 50});
        // Thirty steps of (3, 2) make (90, 60). At zoom 0.5 a step is 1.5 screen pixels wide, so
        // rounding must neither add up nor differ between the lines.
        for (int i = 1; i <= 30; ++i)
            view.MoveTo({100 + i * 3.0, 50 + i * 2.0});
        view.Release({190, 110});
        QCOMPARE(Text(*lines[0]), QString("140,110 240,110"));
        QCOMPARE(Text(*lines[1]), QString("140,210 240,210"));
        // An arrow key moves by one pixel of the image, not of the screen.
        QTest::keyClick(&view, Qt::Key_Left);
        QCOMPARE(Text(*lines[0]), QString("139,110 239,110"));
    }
}

// The angle belongs to the line and not to its direction, so opposite ways give the same value.
// Upright lines have 90 and never -90, and a line of no length counts as upright.
void TLineTest::angles_data()
{
    QTest::addColumn<QPoint>("to");
    QTest::addColumn<float>("angle");
    QTest::newRow("up right") << QPoint(150, 50) << 45.0f;
    QTest::newRow("down left") << QPoint(50, 150) << 45.0f;
    QTest::newRow("down right") << QPoint(150, 150) << -45.0f;
    QTest::newRow("up") << QPoint(100, 50) << 90.0f;
    QTest::newRow("down") << QPoint(100, 150) << 90.0f;
    QTest::newRow("left") << QPoint(50, 100) << 0.0f;
    QTest::newRow("nowhere") << QPoint(100, 100) << 90.0f;
}

void TLineTest::angles()
{
    QFETCH(QPoint, to);
    // A line can live without a view. It selects itself when it is made, unless it has no length.
    TLine line(100, 100, to.x(), to.y(), nullptr);
    QTEST(line.GetAngle(), "angle");
    QCOMPARE(line.IsSelected(), to != QPoint(100, 100));
}

// The way is (30, 40), 50 pixels or 10 units at 0.2. With a sampling of 0.15 along y it is (6, 6)
// units: 8.5 long at 45 degrees, though still 50 pixels. With axes at 120 degrees the sides 6 and
// 8 give the root of 36 + 64 - 48, which is 7.2. Wording and blanks differ between line and ruler
// and are compared letter by letter.
void TLineTest::texts_data()
{
    QTest::addColumn<int>("unit");
    QTest::addColumn<float>("samplingY");
    QTest::addColumn<float>("axisAngle");
    QTest::addColumn<QString>("line");
    QTest::addColumn<QString>("ruler");
    const QString ends = "\nx1,y1 = 10,10\nx2,y2 = 40,50";
    QTest::newRow("pixels") << int(kPixels) << 0.2f << 90.f << "Line=50.0 \nAngle=-53.13" + ends
                            << "Ruler=50.0 Angle=-53.13" + ends;
    QTest::newRow("nm") << int(kNanometre) << 0.2f << 90.f << "Line=10.0nm (50.0Px) \nAngle=-53.13" + ends
                        << "Ruler=10.0nm (50.0Px) \nAngle = -53.13" + ends;
    QTest::newRow("1/A") << int(kPerAngstrom) << 0.2f << 90.f << "Line=10.00 1/A (50.0Px) \nAngle=-53.13" + ends
                         << "Ruler=10.00 1/A (50.0Px) \nAngle = -53.13" + ends;
    QTest::newRow("1/nm") << int(kPerNanometre) << 0.2f << 90.f
                          << "Line=10.00 1/nm (50.0Px) \nAngle=-53.13" + ends + "f"
                          << "Ruler=10.00 1/nm(50.0Px) \nAngle = -53.13" + ends;
    QTest::newRow("flat pixels") << int(kAngstrom) << 0.15f << 90.f << "Line=8.5A (50.0Px) \nAngle=-45.00" + ends
                                 << "Ruler=8.5A (50.0Px) \nAngle = -45.00" + ends;
    QTest::newRow("skewed axes") << int(kAngstrom) << 0.2f << 120.f << "Line=7.2A (36.1Px) \nAngle=-73.90" + ends
                                 << "Ruler=7.2A (36.1Px) \nAngle = -73.90" + ends;
    QTest::newRow("energies") << int(kElectronVolt) << 0.2f << 90.f << QString() << QString();
}

void TLineTest::texts()
{
    QFETCH(int, unit);
    QFETCH(float, samplingY);
    QFETCH(float, axisAngle);
    TImage image(100, 100);
    TToolView view(&image);
    auto *const ruler = view.DrawWith<TRuler>(kRulerTool, {10, 10}, {40, 50});
    // Also when the image is calibrated afterwards.
    image.unitCode = unit;
    image.samplingX = 0.2f;
    image.samplingY = samplingY;
    image.axisAngle = axisAngle;
    QTEST(ruler->GetInfoText(), "ruler");
    // The copy of a ruler describes itself as a line, so the same ends serve for the second text.
    auto *const line = static_cast<TLine *>(ruler->Clone());
    view.AddDisplayObject(line);
    QTEST(line->GetInfoText(), "line");
    image.samplingY = 0.2f;
    image.axisAngle = 90;
    // A unit without a code is taken from its text, and replaces the code of the row. The
    // samplings were made equal first, so the length is 50 * 0.2 = 10.
    image.unitX = "µm"; // none of ours
    QVERIFY(line->GetInfoText().startsWith("Line=10.00 µm (50.0Px)"));
}

void TLineTest::arrows()
{
    TImage image(200, 200);
    TToolView view(&image, 3);
    // New lines are selected, and the handle would cover the head of the arrow, so the selection
    // is removed.
    const auto add = [&](TLine *line) {
        line->color = StandardColors[4];
        line->SetSelected(false);
        view.AddDisplayObject(line);
        return line;
    };
    TLine *const arrow = add(new TArrow(20, 50, 100, 50, &view));
    // It is 12 pixels of the screen long.
    add(new TArrow(20, 80, 24, 80, &view));
    // The head ends 8 pixels of the screen behind the tip, 4 to the side.
    QCOMPARE(view.ColorAt({98, 51}), QColor(Qt::blue));
    QCOMPARE(view.ColorAt({98, 49}), QColor(Qt::blue));
    QVERIFY(view.ColorAt({22, 81}) != QColor(Qt::blue)); // too short for a head
    arrow->SetSelected(true);
    // The handle now lies over the head, while the shaft keeps its colour.
    QCOMPARE(view.ColorAt({98, 51}), QColor(Qt::green));
    QCOMPARE(view.ColorAt({60, 50}), QColor(Qt::blue));
}

void TLineTest::arrays()
{
    TImage image(200, 200);
    TToolView view(&image);
    // The array takes over the lines given to it, and the view takes over the array.
    auto *const field = new TLineArray;
    for (int i = 0; i < 3; ++i)
        field->AddLine(new TArrow(20, 20 + 50 * i, 100, 20 + 50 * i, &view));
    field->AddLine(new TLineVector(TLine(150, 20, 150, 100, &view)));
    field->SetSelected(false);
    view.AddDisplayObject(field);
    // On the second arrow. The next click, at y = 90, falls between the arrows at 70 and 120 and
    // deselects.
    view.Click({60, 70});
    QVERIFY(field->IsSelected() && field->lines.ItemAt(2)->IsSelected());
    view.Click({60, 90});
    QVERIFY(!field->lines.ItemAt(2)->IsSelected());

    const std::unique_ptr<TObject> copy(field->Clone());
    const TObjectList &lines = static_cast<TLineArray *>(copy.get())->lines;
    QCOMPARE(lines.Count(), 4);
    // The lines are cloned by their own types, so arrows and vectors remain what they are. A
    // copied line belongs to no view yet.
    QCOMPARE(lines.ItemAt(1)->GetType(), Code("arow"));
    QCOMPARE(lines.ItemAt(3)->GetType(), Code("vect"));
    QVERIFY(!lines.ItemAt(0)->widget);
}

// Menu and dialog both block inside ContextMenu, so the answers must be queued before it is
// called. The first timer fires once the menu is open. It queues the second one before it chooses
// the entry, because the dialog opens during that choice.
void TLineTest::arraysTakeAColor()
{
    TImage image(200, 200);
    TToolView view(&image);
    auto *const field = new TLineArray;
    for (int i = 0; i < 2; ++i)
        field->AddLine(new TArrow(20, 20 + 50 * i, 100, 20 + 50 * i, &view));
    view.AddDisplayObject(field);
    field->SetSelected(true);

    bool removes = false;
    const auto answer = [&] {
        QTimer::singleShot(0, [&] {
            auto *const menu = qobject_cast<QMenu *>(QApplication::activePopupWidget());
            QVERIFY(menu);
            QTimer::singleShot(0, [&] {
                auto *const dialog = qobject_cast<QColorDialog *>(QApplication::activeModalWidget());
                QVERIFY(dialog);
                dialog->setCurrentColor(Qt::cyan);
                // In the second round the array disappears while its dialog is still open.
                // ContextMenu must then finish without touching it, and still reports the event as
                // handled.
                if (removes)
                    view.RemoveDisplayObject(field);
                dialog->accept();
            });
            menu->setActiveAction(menu->actions().first());
            QTest::keyClick(menu, Qt::Key_Return);
        });
        QContextMenuEvent event(QContextMenuEvent::Mouse, {60, 20}, {60, 20});
        return field->ContextMenu(&event);
    };
    QVERIFY(answer());
    for (TObject *line : field->lines)
        QCOMPARE(static_cast<TLine *>(line)->color, StandardColors[7]);
    // Without the selection the new colour can be seen.
    QVERIFY(!field->IsSelected());
    removes = true;
    QVERIFY(answer());
    QCOMPARE(view.Count(), 0);
}

// Values are x + 10 y, so a trace from (10, 50) starts at 510 and rises by 1. The end itself is
// not sampled: 100 pixels give 100 values. A trace to the left gives the same profile, as it is
// read from the left end. One that leaves the picture is cut at column 199, and 199 - 60 = 139
// values remain.
void TLineTest::profiles_data()
{
    QTest::addColumn<QPointF>("from");
    QTest::addColumn<QPointF>("to");
    QTest::addColumn<int>("width");
    QTest::addColumn<int>("count");
    QTest::addColumn<double>("first");
    QTest::addColumn<double>("step");
    QTest::newRow("to the right") << QPointF(10, 50) << QPointF(110, 50) << 5 << 100 << 510.0 << 1.0;
    QTest::newRow("to the left") << QPointF(110, 50) << QPointF(10, 50) << 5 << 100 << 510.0 << 1.0;
    QTest::newRow("down") << QPointF(60, 20) << QPointF(60, 80) << 4 << 60 << 260.0 << 10.0;
    QTest::newRow("over the border") << QPointF(60, 20) << QPointF(260, 20) << 1 << 139 << 260.0 << 1.0;
}

void TLineTest::profiles()
{
    QFETCH(QPointF, from);
    QFETCH(QPointF, to);
    QFETCH(int, width);
    QFETCH(int, count);
    QFETCH(double, first);
    QFETCH(double, step);
    for (const double zoom : {1.0, 3.0}) {
        TImage image(200, 160);
        FillWithPlaces(image);
        TToolView view(&image, zoom);
        auto *const trace = view.DrawWith<TLineTrace>(kLineTraceTool, DPoint(from), DPoint(to));
        // The recorder answers the question for the width with this number, so it has to be there
        // before the question. Averaging across the line changes nothing, since the values rise
        // evenly to both sides: rows 48 to 52 have the mean of row 50.
        Recorded().numbers = {double(width)};
        trace->AskIntegrationWidth();
        const std::vector<float> values = Values(*trace);
        QCOMPARE(int(values.size()), count);
        for (int i = 0; i < count; ++i) {
            QCOMPARE(values[i], float(first + i * step));
            QCOMPARE(trace->profile->ValueAt(i, 0), float(i));
        }
        // Values rise along the line in all rows, so the last is the greatest.
        QCOMPARE(trace->profileMax, values.back());
    }
}

/// The line that is dragged, and the image under it.
void TLineTest::traceFollows()
{
    TImage image(200, 160);
    FillWithPlaces(image);
    TToolView view(&image, 3);
    auto *const trace = view.DrawWith<TLineTrace>(kLineTraceTool, {10, 50}, {110, 50});
    QCOMPARE(Recorded().description, QString("LineTrace=100.0 \nAngle=0.00\nx1,y1 = 10,50\nx2,y2 = 110,50"));
    // Past the other end and back in one drag.
    view.Press({10, 50});
    view.MoveTo({150, 50});
    // The left end always comes first. Once the dragged end has passed the other at 110, they
    // change roles, and they change back on return.
    QCOMPARE(Text(*trace), QString("110,50 150,50"));
    view.MoveTo({70, 50});
    view.Release({70, 50});
    QCOMPARE(Text(*trace), QString("70,50 110,50"));
    // 70 + 10 * 50; ten rows further down it is 670.
    QCOMPARE(Values(*trace).front(), 570.0f);
    trace->MoveBy(0, 10);
    QCOMPARE(Values(*trace).front(), 670.0f);
    // Row 60 + 100 is below the last row, 159, so neither line nor profile may change.
    trace->MoveBy(0, 100); // refused
    QCOMPARE(Values(*trace).front(), 670.0f);

    image += 1;
    // The trace hears of the change through the event loop, so the check waits instead of
    // comparing at once.
    QTRY_COMPARE(Values(*trace).front(), 671.0f);

    image.MakeComplex();
    image.complexDisplayMode = kShowModulusSquared;
    // The trace samples what is displayed, here the square of the modulus, and not the stored
    // numbers.
    QTRY_COMPARE(Values(*trace).front(), 671.0f * 671.0f);

    const auto other = TRef<TImage>::Adopt(new TImage(200, 160));
    // The message names another image, and the trace changes over to it. That image is new and
    // holds zeros.
    TMessage changed{nullptr, Code("chIM"), other.Get()};
    trace->RespondToMessage(&changed);
    QCOMPARE(Values(*trace).front(), 0.0f);
}

void TLineTest::tracesThatAreNone()
{
    TImage image(200, 160);
    TToolView view(&image);
    QVERIFY(!view.DrawWith(kLineTraceTool, {10, 10}, {14, 10}));
    // The whole log is compared, which works because init has emptied it.
    QCOMPARE(Recorded().log, QString("Invalid Linetrace, Length = 4.00\n"));
    // The columns end at 199, so there is nothing to sample.
    QVERIFY(!view.DrawWith(kLineTraceTool, {200, 50}, {215, 50})); // beside the picture
}

void TLineTest::markers()
{
    TImage image(200, 160);
    TToolView view(&image, 2);
    auto *const trace = view.DrawWith<TLineTrace>(kLineTraceTool, {10, 50}, {110, 50});
    trace->penWidth = 9;
    // As wide as the band, and what it averages is seen.
    const QColor within = view.ColorAt({50, 54}), beside = view.ColorAt({50, 56});
    QVERIFY(within.red() > within.blue() && within != QColor(Qt::red));
    QCOMPARE(beside.red(), beside.blue());
    QCOMPARE(view.ColorAt({50, 50}), QColor(Qt::red));
    trace->penWidth = 1;
    // Markers are counted from the start of the line: 10 + 50 = 60, and the check looks just
    // beyond it. A negative position leaves out the second marker.
    trace->SetMarkers(50, -1);
    const QColor yellow = Qt::yellow;
    QCOMPARE(view.ColorAt({62, 50}), yellow);
    QVERIFY(view.ColorAt({92, 50}) != yellow);
    trace->SetMarkers(50, 80);
    QCOMPARE(view.ColorAt({92, 50}), yellow);
    trace->ClearMarkers();
    QVERIFY(view.ColorAt({92, 50}) != yellow);
}

/// A copy samples the image that it comes to, and follows it.
void TLineTest::copiedTraces()
{
    std::unique_ptr<TObject> copy;
    {
        TImage image(200, 160);
        TToolView view(&image);
        // Image and view are gone after this block, so the copy can't sample them any more.
        copy.reset(view.DrawWith<TLineTrace>(kLineTraceTool, {10, 50}, {110, 50})->Clone());
    }
    TImage image(200, 160);
    FillWithPlaces(image);
    TToolView view(&image);
    auto *const trace = static_cast<TLineTrace *>(copy.release());
    view.AddDisplayObject(trace);
    // Once the trace is in its new view, the profile comes from the image there: 10 + 10 * 50.
    trace->ComputeProfile();
    QCOMPARE(Values(*trace).front(), 510.0f);
    image.SetCalibration(0.5f, 0.5f, kNanometre); // also after it was drawn
    // 100 pixels of 0.5 each. The calibration is looked up when asked for, not kept from the time
    // of drawing.
    QCOMPARE(trace->WayInUnits(), DPoint(50, 0));
    QCOMPARE(trace->UnitCode(), int(kNanometre));

    // With panning off, the drag with Alt leaves the trace in place and moves a copy of it down to
    // row 70.
    view.panAllowed = false;
    view.Drag({60, 50}, {60, 70}, Qt::AltModifier);
    QCOMPARE(view.Count(), 2);
    auto *const dragged = static_cast<TLineTrace *>(view.displayObjects->NewestItem());
    QCOMPARE(Values(*dragged).front(), 710.0f);
    image += 1;
    // The copy made by dragging follows the image just like one that was drawn.
    QTRY_COMPARE(Values(*dragged).front(), 711.0f);
}

// Pressing Delete in the middle of a drag removes the object that the mouse still holds. The later
// move, the release and the painting forced by grab must not reach for it. This is tried while the
// object is being drawn and while the pointer drags the end of a finished one.
void TLineTest::deletedWhileDragged()
{
    for (const int tool : {kRulerTool, kLineTool, kLineTraceTool}) {
        for (const bool isNew : {true, false}) {
            TImage image(200, 160);
            TToolView view(&image);
            // Its end lies at (100, 100), where the press below takes hold of it.
            if (!isNew)
                view.DrawWith(tool, {20, 20}, {100, 100});
            SetCurrentTool(isNew ? tool : kPointerTool);
            view.Press({100, 100});
            view.MoveTo({120, 90});
            QTest::keyClick(&view, Qt::Key_Delete);
            QCOMPARE(view.Count(), 0);
            view.MoveTo({130, 90});
            view.Release({130, 90});
            view.grab();
            // The tool is shared by all views, so the next round and the next test must find the
            // pointer again.
            SetCurrentTool(kPointerTool);
        }
    }
}

TAVRO_TEST(TLineTest)
#include "linetest.moc"
