/*
 * Checks that a drawing area and its objects let go of each other whichever side is destroyed
 * first, and that an object or image set as the clipboard object reaches the system clipboard as a
 * picture. TBox paints a plain red rectangle and counts destructions, which tells deleting from
 * mere removal.
 */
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
    void Draw(QPainter *painter) override { painter->fillRect(bounds, Qt::red); }

    static inline int dead = 0;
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
            TDrawingArea area(nullptr);
            auto *box = new TBox, *other = new TBox;
            for (TObject *object : {static_cast<TObject *>(&trace), static_cast<TObject *>(box),
                                    static_cast<TObject *>(other)})
                area.AddDisplayObject(object);
            area.currentObject = area.hitObject = box;
            box->SetSelected(true);
            trace.SetSelected(true);
            // Both selected objects leave the list, but only box is owned by it and deleted. The
            // pointer to box must be cleared, and trace must lose its widget.
            area.DeleteSelectedObjects();
            QCOMPARE(area.displayObjects->Count(), 1);
            QCOMPARE(TBox::dead, 1);
            QVERIFY(!area.hitObject && !trace.widget);
            {
                // Destroyed while still in the list, it has to take itself out.
                TBox gone(false);
                area.AddDisplayObject(&gone);
                area.currentObject = &gone;
            }
            QVERIFY(!area.currentObject);
            area.AddDisplayObject(&trace);
        }
        // The three dead are box, gone and other; trace lives on, detached by the area's
        // destructor.
        QCOMPARE(TBox::dead, 3);
        QVERIFY(!trace.widget);
    }

    void copiedObjectsReachOtherPrograms()
    {
        const auto picture = [] { return QGuiApplication::clipboard()->image(); };
        auto *box = new TBox;
        // The picture starts at the object's corner (40, 30), so red appears at pixel (0, 0).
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
        // The last of the 3 by 2 values, 5, is the largest and shown white.
        QCOMPARE(picture().pixelColor(2, 1), QColor(Qt::white));
        ResetClipboard();
        SyncSystemClipboard();
        QVERIFY(picture().isNull());
    }
};

TAVRO_TEST(TDrawingAreaTest)
#include "drawingareatest.moc"
