#include "support/recordinghost.h"
#include "support/test.h"

#include "core/clipboard.h"
#include "displayobjects/selection.h"
#include "documents/image.h"
#include "frame/drawingarea.h"

#include <QClipboard>
#include <QPainter>

namespace {

class TBox : public TObject {
public:
    explicit TBox(bool owned = true) { ownedByList = owned; }
    ~TBox() override { ++dead; }
    TObject *Clone() override { return new TBox; }
    void Draw(QPainter *painter) override { painter->fillRect(bounds, Qt::red); }

    static inline int dead = 0;
};

/// Opens the steps that views share.
class TArea : public TDrawingArea {
public:
    TArea() : TDrawingArea(nullptr) { resize(100, 80); }
    using TDrawingArea::DragCopy;
    using TDrawingArea::EndDrag;
    using TDrawingArea::PressPolygon;
    using TDrawingArea::PressSelection;
};

} // namespace

class TDrawingAreaTest : public QObject {
    Q_OBJECT

private slots:
    void objectsLeaveCleanly()
    {
        TBox trace(false); // owned by its image, say
        TBox::dead = 0;
        {
            TArea area;
            auto *box = new TBox, *other = new TBox;
            for (TObject *object : {static_cast<TObject *>(&trace), static_cast<TObject *>(box),
                                    static_cast<TObject *>(other)})
                area.AddDisplayObject(object);
            area.currentObject = area.hitObject = box;
            box->SetSelected(true);
            trace.SetSelected(true);
            area.DeleteSelectedObjects();
            QCOMPARE(area.displayObjects->Count(), 1);
            QCOMPARE(TBox::dead, 1);
            QVERIFY(!area.hitObject && !trace.displayArea);
            {
                TBox gone(false);
                area.AddDisplayObject(&gone);
                area.currentObject = &gone;
            }
            QVERIFY(!area.currentObject);
            area.AddDisplayObject(&trace);
        }
        QCOMPARE(TBox::dead, 3);
        QVERIFY(!trace.displayArea);
    }

    void copiedObjectsReachOtherPrograms()
    {
        const auto picture = [] { return QGuiApplication::clipboard()->image(); };
        auto *box = new TBox;
        box->bounds = QRect(40, 30, 20, 10);
        SetClipboardObject(box);
        SyncSystemClipboard();
        QCOMPARE(picture().size(), QSize(20, 10));
        QCOMPARE(picture().pixelColor(0, 0), QColor(Qt::red));

        const float values[] = {0, 1, 2, 3, 4, 5};
        auto *image = new TImage(3, 2, values);
        image->MakeDisplayImage(true);
        SetClipboardObject(image);
        SyncSystemClipboard();
        QCOMPARE(picture().pixelColor(2, 1), QColor(Qt::white));
        ResetClipboard();
        SyncSystemClipboard();
        QVERIFY(picture().isNull());
    }

    void altDragMovesOneCopy()
    {
        TArea area;
        auto *box = new TBox;
        area.AddDisplayObject(box);
        area.currentObject = box;
        area.DragCopy();
        QCOMPARE(area.displayObjects->Count(), 1);
        area.altDown = true;
        for (int move = 0; move < 3; ++move)
            area.DragCopy();
        QCOMPARE(area.displayObjects->Count(), 2);
        QVERIFY(area.currentObject != box && area.currentObject->IsSelected());
        area.EndDrag();
        area.DragCopy();
        QCOMPARE(area.displayObjects->Count(), 3);
    }

    void selectionStaysInside()
    {
        TArea area;
        area.SetSelectionRect({-5, 10, 500, 40});
        QCOMPARE(area.selection->imageRect, DRect(10, 0, 40, 100));
        area.offsetX = 20;
        area.SetSelectionRect({10, 10, 30, 30});
        QCOMPARE(area.selection->screenRect.left, 30.0);

        area.PressSelection({90, 70});
        QVERIFY(!area.selection->IsSelected());
        area.PressSelection({30, 20}); // on its edge
        QVERIFY(area.selection->IsSelected());
    }

    void polygonClosesAtItsFirstVertex()
    {
        TArea area;
        SetCurrentTool(kPolygonSelectionTool);
        for (const QPoint &corner : {QPoint(10, 10), {60, 10}, {60, 60}})
            area.PressPolygon(corner);
        QVERIFY(!area.selection->complete);
        area.PressPolygon({11, 11});
        QVERIFY(area.selection->complete);
        QCOMPARE(CurrentTool(), int(kPointerTool));

        const TSelection *const polygon = area.selection.get();
        area.PressPolygon({50, 30}); // inside: keeps it
        QCOMPARE(area.selection.get(), polygon);
        area.PressPolygon({90, 70});
        QVERIFY(!area.selection->complete);
    }
};

TAVRO_TEST(TDrawingAreaTest)
#include "drawingareatest.moc"
