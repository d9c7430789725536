/*
 * Feeds mouse, wheel, touch and key events to an image view and checks where the picture, the
 * selection and the drawn objects end up. The sizes of widget and image fix the fitted zoom, from
 * which the expected rectangles follow: 100 by 100 pixels in a widget of 200 by 200 are shown at
 * zoom 2. Ramp images let the read-out be checked by value, and its text arrives at the recording
 * host. That host and the current tool are shared, so they are reset before a test function runs.
 */
#include "frame/imagewidget.h"

#include "displayobjects/lattice.h"
#include "displayobjects/line.h"
#include "displayobjects/peaklist.h"
#include "displayobjects/selection.h"
#include "frame/toolcursor.h"
#include "support/littlememory.h"
#include "support/recordinghost.h"
#include "support/test.h"

#include <QBitmap>
#include <QPainter>

#include <cmath>
#include <functional>

namespace {

/// Every value tells its place.
TRef<TImage> Ramp(int width, int height, float axisAngle = 90)
{
    // Adopt takes over the reference that the new image starts with, so the returned TRef is its
    // sole holder.
    auto ramp = TRef<TImage>::Adopt(new TImage(width, height, nullptr, axisAngle));
    // The value is x + 1000 y, so pixel (22, 25) holds 25022. Places are distinct only up to a
    // width of 1000.
    float *value = ramp->array.Write();
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            *value++ = float(x + 1000 * y);
    return ramp;
}

// Turns the wheel and tells whether the event was taken. Two usual notches of 120 make 240.
bool Turn(QWidget *widget, const QPoint &place, int delta)
{
    QWheelEvent event(place, widget->mapToGlobal(place), {}, {0, delta}, Qt::NoButton, Qt::NoModifier,
                      Qt::NoScrollPhase, false);
    // An event is accepted when constructed, so without this the result could be true even where
    // no handler took it.
    event.ignore();
    QApplication::sendEvent(widget, &event);
    return event.isAccepted();
}

// Sends the event straight to the widget, without moving the real cursor. A move has NoButton as
// its button and names the held ones in buttons.
void Move(QWidget *widget, const QPoint &place, Qt::MouseButtons buttons = Qt::NoButton,
          Qt::KeyboardModifiers modifiers = {})
{
    QMouseEvent event(QEvent::MouseMove, place, widget->mapToGlobal(place), Qt::NoButton, buttons, modifiers);
    QApplication::sendEvent(widget, &event);
}

void Drag(QWidget *widget, const QPoint &from, const QPoint &to, Qt::KeyboardModifiers modifiers = {})
{
    QTest::mousePress(widget, Qt::LeftButton, modifiers, from);
    Move(widget, (from + to) / 2, Qt::LeftButton, modifiers);
    Move(widget, to, Qt::LeftButton, modifiers);
    QTest::mouseRelease(widget, Qt::LeftButton, modifiers, to);
}

/// Counts the messages of a view.
class TEar : public TListener {
public:
    TEar(TImageWidget &view, TCode code) : TListener(&view) { ListenTo(code); }
    void RespondToMessage(TMessage *message) override { heard += ListensTo(message->code); }
    int heard = 0;
};

} // namespace

class TImageWidgetTest : public QObject {
    Q_OBJECT

private slots:
    void init()
    {
        Recorded().Clear();
        SetCurrentTool(kPointerTool);
    }

    void holdsWhatItShows()
    {
        // Images made elsewhere may be alive, so counts are compared with this one.
        const int before = TImage::imageCount;
        {
            TImageWidget view(nullptr);
            view.resize(200, 200);
            view.SetImage(Ramp(100, 50).Get()); // nobody else holds it
            QCOMPARE(int(TImage::imageCount), before + 1);
            // 100 by 50 fits at zoom 2 as 200 by 100, with (200 - 100) / 2 = 50 left above it.
            QCOMPARE(view.imageRect, QRect(0, 50, 200, 100));
            QCOMPARE(view.image->widget, static_cast<TView *>(&view));

            const auto own = Ramp(40, 40);
            view.SetImage(own.Get());
            QCOMPARE(int(TImage::imageCount), before + 1);
            view.SetImage(nullptr);
            QVERIFY(!own->widget && own->ReferenceCount() == 1);
            // A view without an image still has to bear a click and a repaint.
            QTest::mouseClick(&view, Qt::LeftButton, {}, {5, 5});
            view.grab();
        }
        QCOMPARE(int(TImage::imageCount), before);
    }

    /// The image of a skewed lattice is drawn as a parallelogram; points follow it.
    void readsTheValueUnderTheMouse_data()
    {
        QTest::addColumn<float>("angle");
        for (const float angle : {90.0f, 60.0f, 120.0f, 0.0f}) // 0 counts as 90
            QTest::addRow("%g degrees", angle) << angle;
    }
    void readsTheValueUnderTheMouse()
    {
        QFETCH(float, angle);
        TImageWidget view(nullptr);
        view.resize(900, 700);
        view.SetImage(Ramp(60, 40, angle).Get());
        view.zoomEnabled = true;
        Turn(&view, view.rect().center(), 240);
        for (const QPoint &pixel : {QPoint(30, 20), QPoint(22, 25), QPoint(41, 12)}) {
            DPoint place(pixel);
            view.ImageToScreen(place);
            // The mouse has whole positions. Rounding shifts each coordinate by at most half a
            // screen pixel, which must still fall on the same image pixel.
            const QPoint mouse(int(std::lround(place.x)), int(std::lround(place.y)));
            Move(&view, mouse);
            const int value = pixel.x() + 1000 * pixel.y();
            QCOMPARE(Recorded().readOut,
                     QString("x = %1, y = %2\nval = %3").arg(pixel.x()).arg(pixel.y()).arg(value));
            // Here place is still the unrounded position, so going back must restore the pixel
            // almost exactly.
            view.ScreenToImage(place);
            QVERIFY(std::hypot(place.x - pixel.x(), place.y - pixel.y()) < 1e-6);
        }
    }

    /// One draws, two zoom and leave what lies under the first.
    void fingers()
    {
        TImageWidget view(nullptr);
        view.resize(200, 200);
        view.SetImage(Ramp(100, 100).Get());
        view.zoomEnabled = true;
        view.show();
        QVERIFY(QTest::qWaitForWindowExposed(&view));
        QTouchDevice *const screen = QTest::createTouchDevice();
        SetCurrentTool(kRectangleSelectionTool);
        // A touch sequence is sent when its temporary object is destroyed, so each of these
        // statements is one event.
        QTest::touchEvent(&view, screen).press(0, {40, 40}, &view);
        QTest::touchEvent(&view, screen).move(0, {80, 60}, &view);
        QTest::touchEvent(&view, screen).move(0, {120, 100}, &view);
        QTest::touchEvent(&view, screen).release(0, {120, 100}, &view);
        QVERIFY(view.selection);
        const DRect drawn = view.selection->imageRect;
        // At zoom 2 the finger went from (40, 40) to (120, 100), which is (20, 20) to (60, 50) in
        // the image.
        QCOMPARE(drawn.ToIRect(), IRect(20, 20, 60, 50));

        SetCurrentTool(kPointerTool);
        const double zoom = view.zoom;
        // The first finger lands inside the selection, at image place (40, 35), so a pinch treated
        // as a drag would shift it.
        QTest::touchEvent(&view, screen).press(0, {80, 70}, &view);
        QTest::touchEvent(&view, screen).move(0, {80, 70}, &view).press(1, {120, 70}, &view);
        for (int i = 1; i <= 5; ++i)
            QTest::touchEvent(&view, screen).move(0, {80 - 8 * i, 70}, &view).move(1, {120 + 8 * i, 70}, &view);
        QTest::touchEvent(&view, screen).release(0, {40, 70}, &view).release(1, {160, 70}, &view);
        QVERIFY(view.zoom > 1.2 * zoom);
        QCOMPARE(view.selection->imageRect.ToIRect(), drawn.ToIRect());
    }

    /// An enlarged pixel is one place: the read-out names it over its whole square, and
    /// what is drawn at it has its middle in the middle of the square.
    void pixelsHaveTheirPlace()
    {
        const auto image = Ramp(64, 64);
        TImageWidget view(nullptr);
        view.resize(1024, 1024);
        view.SetImage(image.Get());
        QCOMPARE(view.zoom, 16.0);
        // 1024 / 64 is zoom 16, so the square starts at 20 * 16 = 320 and 10 * 16 = 160.
        const QRect square(320, 160, 16, 16); // of pixel (20, 10)
        // The scan reaches two screen pixels beyond the square on each side, so its borders are
        // checked exactly.
        for (int x = 318; x < 338; ++x) {
            for (int y = 158; y < 178; ++y) {
                Move(&view, {x, y});
                QCOMPARE(Recorded().readOut.startsWith("x = 20, y = 10\n"), square.contains(x, y));
            }
        }
        auto *const peaks = new TPeakList;
        peaks->AddPeak({20, 10, 1});
        view.AddDisplayObject(peaks);
        for (const int ratio : {1, 2}) { // screen pixels for each of the toolkit's
            QImage picture(ratio * view.size(), QImage::Format_RGB32);
            picture.setDevicePixelRatio(ratio);
            picture.fill(Qt::white);
            QPainter painter(&picture);
            // Draws the objects without the image, so that on the white ground the mask finds the
            // marker alone.
            view.DrawDisplayObjects(&painter);
            painter.end();
            const QRect marker = QRegion(QBitmap::fromImage(picture.createHeuristicMask())).boundingRect();
            QVERIFY(marker.width() < square.width() * ratio);
            // Sums of opposite corners compare middles without halves. At ratio 1 both are (655,
            // 335). At ratio 2 the square covers 640 to 671 and 320 to 351, which gives (1311,
            // 671).
            QCOMPARE(marker.topLeft() + marker.bottomRight(),
                     ratio * (square.topLeft() + square.bottomRight() + QPoint(1, 1)) - QPoint(1, 1));
        }
    }

    /// A selection of a skewed image frames the pixels that it cuts out, and so do those of
    /// its transform.
    void selectionsFollowSkewedAxes()
    {
        for (const bool transform : {false, true}) {
            for (const float angle : {60.0f, 120.0f}) {
                const auto image = Ramp(64, 64, angle);
                // Right and bottom are exclusive here, so the bright pixels run from 20 to 39 and
                // from 30 to 49, the inclusive bounds used in the loop.
                const IRect selected(20, 30, 40, 50);
                for (int y = 0; y < 64; ++y)
                    for (int x = 0; x < 64; ++x)
                        image->SetPixel(x, y, RectContainsPoint({x, y}, {20, 30, 39, 49}));
                image->SetRealSpace(!transform);
                TImageWidget view(nullptr);
                view.resize(900, 900);
                view.SetImage(image.Get());
                view.SetSelectionRect(selected);
                // The outline of the selection runs along the border of the bright pixels.
                const QImage picture = view.grab().toImage();
                // These places lie at least one pixel inside the bright block, and those of the
                // later loop three pixels outside it.
                for (const double x : {21.0, 30.0, 38.0}) {
                    for (const double y : {31.0, 40.0, 48.0}) {
                        const QPointF place = view.Mapping().ToScreen({x, y}).ToPointF();
                        QVERIFY(view.selection->ScreenRect().contains(place));
                        QVERIFY(qGray(picture.pixel(place.toPoint())) > 200);
                    }
                }
                for (const DPoint &beside : {DPoint(17, 40), DPoint(42, 40), DPoint(30, 27), DPoint(30, 52)})
                    QVERIFY(qGray(picture.pixel(view.Mapping().ToScreen(beside).ToPointF().toPoint())) < 50);
                // OfEdges maps the borders of pixels, whereas Mapping maps their middles. The
                // corner (20, 50) of the selection is a border and must carry the red outline.
                const QPointF corner = view.Mapping().OfEdges().ToScreen(DPoint(20, 50)).ToPointF();
                QCOMPARE(picture.pixelColor(corner.toPoint()), QColor(Qt::red));
            }
        }
    }

    void wheelZoomsUnderTheMouse()
    {
        TImageWidget view(nullptr);
        view.resize(400, 200);
        view.SetImage(Ramp(100, 100).Get());
        const QRect fitted = view.imageRect;
        QVERIFY(Turn(&view, {200, 100}, 240)); // switched off
        QCOMPARE(view.imageRect, fitted);
        view.zoomEnabled = true;
        // At zoom 2 the picture spans x from 100 to 300, so 50 lies beside it and the event must
        // stay ignored.
        QVERIFY(!Turn(&view, {50, 100}, 240)); // beside the picture: the parent's
        QCOMPARE(view.imageRect, fitted);
        const DPoint mouse(220, 60), place = view.Mapping().ToImage(mouse);
        QVERIFY(Turn(&view, {220, 60}, 240));
        // 240 units multiply the zoom by 1.2, from 2 to 2.4, and the image place under the mouse
        // stays put.
        QVERIFY(std::abs(view.zoom - 2.4) < 1e-9);
        QVERIFY(Length(view.Mapping().ToImage(mouse) - place) < 1e-9);
    }

    /// Such as a touchpad sends when fingers go slowly.
    void smallStepsOfTheWheelAddUp()
    {
        TImageWidget view(nullptr);
        view.resize(400, 400);
        view.SetImage(Ramp(100, 100).Get());
        view.zoomEnabled = true;
        for (int i = 0; i < 60; ++i) {
            QVERIFY(Turn(&view, {200, 200}, 4)); // else the window would scroll
            // One step of 4 is too small to change the zoom, so the view has to keep it for later.
            // Sixty of them make 240 and a zoom of 4 * 1.2 = 4.8.
            if (i == 0)
                QCOMPARE(view.zoom, 4.0);
        }
        QVERIFY(std::abs(view.zoom - 4.8) < 0.1);
    }

    /// A click leaves what it hits where it is, also when the hand shakes; a drag loses no pixel.
    void onlyDragsMove()
    {
        // The image fills 800 by 600 at each zoom: it has 8000 by 6000 pixels at 0.1 and 40 by 30
        // at 20. Screen positions are therefore the same in the three rounds.
        for (const double zoom : {0.1, 1.0, 20.0}) {
            const auto image = Ramp(int(800 / zoom), int(600 / zoom));
            TImageWidget view(nullptr);
            view.resize(800, 600);
            view.SetImage(image.Get());
            const auto at = [&](int x, int y) { return view.Mapping().ToImage(DPoint(x, y)); };

            auto *const lattice = new TLattice(QPoint(), &view, image.Get());
            lattice->handleOrigin = at(100, 100);
            lattice->spanU = DPoint(200 / zoom, 0);
            lattice->spanV = DPoint(0, 200 / zoom);
            lattice->SpansChanged();
            auto *const ruler = new TRuler({400, 100}, &view, {});
            ruler->imageEnd = at(600, 300);
            for (TObject *const object : {static_cast<TObject *>(lattice), static_cast<TObject *>(ruler)}) {
                view.AddDisplayObject(object);
                object->SetSelected(false);
            }
            // Screen length to image length: 100 becomes 1000 at zoom 0.1 and 5 at zoom 20.
            const auto pixels = [zoom](int length) { return int(length / zoom); };
            view.SetSelection(new TSelection(IRect(pixels(100), pixels(400), pixels(300), pixels(500)), &view));

            // A point to seize and the position that must follow the drag. The position is a
            // function because it is read anew after the mouse has moved.
            const struct {
                QPoint grip;
                std::function<DPoint()> place;
            } kObjects[] = {{{160, 102}, [&] { return lattice->origin; }},
                            {{500, 200}, [&] { return ruler->imageStart; }},
                            {{150, 400}, [&] { return DPoint(view.selection->imageRect.left, view.selection->imageRect.top); }}};
            for (const auto &[grip, place] : kObjects) {
                const DPoint before = place();
                // A shift of 3 and 2 pixels counts as a shaking hand and must change nothing.
                Drag(&view, grip, grip + QPoint(3, -2));
                QCOMPARE(place(), before);
                QTest::mousePress(&view, Qt::LeftButton, {}, grip);
                // The drag comes in steps of about a pixel, the first of which look like shaking.
                // That distance must be made up later: the end has to be the full (40, 20), which
                // is (2, 1) in the image at zoom 20.
                for (int i = 1; i <= 40; ++i)
                    Move(&view, grip + QPoint(i, i / 2), Qt::LeftButton);
                QTest::mouseRelease(&view, Qt::LeftButton, {}, grip + QPoint(40, 20));
                QVERIFY(Length(place() - before - DPoint(40 / zoom, 20 / zoom)) < 1e-6);
            }
        }
    }

    void linkedViewsMoveTogether()
    {
        TImageWidget first(nullptr), second(nullptr);
        for (TImageWidget *view : {&first, &second}) {
            view->resize(200, 200);
            view->SetImage(Ramp(100, 100).Get());
        }
        // Linked both ways, a move must reach the other view and not come back as a second move.
        LinkListeners(&first, &second, Code("draw"));
        LinkListeners(&second, &first, Code("draw"));
        Drag(&first, {100, 100}, {130, 80});
        QCOMPARE(first.imageRect, QRect(30, -20, 200, 200));
        QCOMPARE(second.imageRect, first.imageRect);
        Drag(&second, {100, 100}, {90, 100});
        QCOMPARE(first.imageRect, QRect(20, -20, 200, 200));
        first.Broadcast(Code("draw"));
        Drag(&first, {100, 100}, {90, 100});
        QCOMPARE(second.imageRect, QRect(20, -20, 200, 200));
    }

    /// Where the memory for a transform is missing, the linked window keeps the last one.
    void onlyTransformsReachLinkedWindows()
    {
        struct TLinked : TListener {
            explicit TLinked(TCommander *commander) : TListener(commander) { ListenTo(Code("Lfft")); }
            void RespondToMessage(TMessage *message) override
            {
                // A complex image is a transform; anything else counts as a wrong delivery.
                const auto *const sent = static_cast<TImage *>(message->data);
                sent->isComplex ? ++transforms : ++others;
            }
            int transforms = 0, others = 0;
        };
        TImageWidget view(nullptr);
        view.SetImage(Ramp(64, 64).Get());
        const TImageTools tools(view);
        TLinked linked(&view);
        // Raises the number given to TLittleMemory until a transform gets through, so that
        // SendTransform is tried under different shortages. The limit of 200 ends the loop if none
        // succeeds.
        for (int requests = 0; !linked.transforms; ++requests) {
            QVERIFY(requests < 200);
            try {
                const TLittleMemory memory(requests);
                tools.SendTransform();
            } catch (const std::bad_alloc &) {
            }
        }
        QCOMPARE(linked.others, 0);
    }

    void selects()
    {
        TImageWidget view(nullptr);
        view.resize(400, 400);
        view.SetImage(Ramp(100, 100).Get());
        TEar ear(view, Code("chsl"));
        SetCurrentTool(kRectangleSelectionTool);
        Drag(&view, {40, 80}, {200, 240});
        QCOMPARE(view.selection->imageRect.ToIRect(), IRect(10, 20, 50, 60));
        QCOMPARE(ear.heard, 1);
        // Starting inside the selection, the drag moves it by 8 / 4 = 2 pixels and draws no new
        // one.
        Drag(&view, {100, 100}, {108, 100});
        QCOMPARE(view.selection->imageRect.ToIRect(), IRect(12, 20, 52, 60));
        QCOMPARE(ear.heard, 2);
        QTest::mouseClick(&view, Qt::LeftButton, {}, {100, 100});
        QCOMPARE(ear.heard, 2); // nothing moved
        QTest::keyClick(&view, Qt::Key_Delete);
        QVERIFY(!view.selection);
        QCOMPARE(ear.heard, 3);
        // A click beside it takes a selection away too.
        SetCurrentTool(kRectangleSelectionTool);
        Drag(&view, {40, 80}, {200, 240});
        // Chosen again so that the click is made with this tool, whatever the drag left chosen.
        SetCurrentTool(kRectangleSelectionTool);
        QTest::mouseClick(&view, Qt::LeftButton, {}, {300, 300});
        QVERIFY(!view.selection);
        QCOMPARE(ear.heard, 5);
        QTest::mouseClick(&view, Qt::LeftButton, {}, {300, 300});
        QCOMPARE(ear.heard, 5); // there was none
        // Clipped to the 100 by 100 image: -3 becomes 0 and 500 becomes 100.
        view.SetSelectionRect({-3, 10, 500, 90});
        QCOMPARE(view.selection->imageRect.ToIRect(), IRect(0, 10, 100, 90));
    }

    /// Alt moves the picture, whatever lies under the mouse; the right button takes an
    /// object without a click before.
    void objectsLeaveTheMouseToThePicture()
    {
        TImageWidget view(nullptr);
        view.resize(400, 400);
        view.SetImage(Ramp(100, 100).Get());
        auto *const line = new TLine(20, 20, 80, 80, &view);
        view.AddDisplayObject(line);
        line->SetSelected(false);
        auto *const peaks = new TPeakList; // from which a click with Alt takes one
        peaks->AddPeak({50, 50, 1});
        view.AddDisplayObject(peaks);
        peaks->SetSelected(true);
        view.SetSelectionRect({40, 40, 90, 90});
        // At zoom 4, (202, 202) is about image place (50, 50), where the line, the peak and the
        // selection overlap. None of them may react to the drag.
        Drag(&view, {202, 202}, {232, 222}, Qt::AltModifier);
        QCOMPARE(view.imageRect, QRect(30, 20, 400, 400));
        QCOMPARE(line->imageStart, DPoint(20, 20));
        QCOMPARE(view.selection->imageRect, DRect(40, 40, 90, 90));
        QCOMPARE(peaks->Count(), 1);
        // The picture moved by (30, 20), so this is the same image place. Without a drag, Alt now
        // removes the peak.
        QTest::mouseClick(&view, Qt::LeftButton, Qt::AltModifier, {232, 222});
        QCOMPARE(peaks->Count(), 0);
        QContextMenuEvent menu(QContextMenuEvent::Mouse, {232, 222}, view.mapToGlobal({232, 222}));
        QApplication::sendEvent(&view, &menu);
        QVERIFY(line->IsSelected());
    }

    /// The view has the cursor of the tool, and Alt turns that of the zoom tool round.
    void showsTheToolsCursor()
    {
        TImageWidget view(nullptr);
        view.SetImage(Ramp(100, 100).Get());
        SetCurrentTool(kRulerTool);
        ShowToolCursorInAllViews(); // as the palette does
        QCOMPARE(view.cursor().shape(), Qt::CrossCursor);
        SetCurrentTool(kZoomTool);
        ShowToolCursorInAllViews();
        const auto picture = [&] { return view.cursor().bitmap(Qt::ReturnByValue).toImage(); };
        const QImage plus = picture();
        QTest::keyPress(&view, Qt::Key_Alt);
        QVERIFY(picture() != plus);
        QTest::keyRelease(&view, Qt::Key_Alt, Qt::AltModifier);
        QCOMPARE(picture(), plus);
    }

    void imagesOfAnArrayKeepThePlace()
    {
        TImageWidget view(nullptr);
        view.resize(200, 200);
        view.SetImageArray({Ramp(100, 100), Ramp(100, 100)});
        Drag(&view, {100, 100}, {120, 100});
        // An image from the array keeps the shift by 20; one from outside starts fitted again and
        // empties the array.
        view.SetImage(view.images[1].Get());
        QCOMPARE(view.imageRect, QRect(20, 0, 200, 200));
        view.SetImage(Ramp(100, 100).Get());
        QCOMPARE(view.imageRect, QRect(0, 0, 200, 200));
        QVERIFY(view.images.empty());
    }
};

TAVRO_TEST(TImageWidgetTest)
#include "imagewidgettest.moc"
