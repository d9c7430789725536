/*
 * Opens generated images in real image windows, sends them mouse, wheel, key and menu events, and
 * compares the outcome with values worked out by hand. The ramp images encode the coordinates in
 * their pixel values, so a read-out or a pixel shows which place was really hit. The recorder
 * plays the user: answers and file paths are put into it before an action, and questions, messages
 * and the read-out are taken from it afterwards. Setup clears the recorder, picks the pointer tool
 * and notes the number of living images; cleanup closes the windows and expects that number again.
 * The later tests join a window to the window of its Fourier transform and check that selection,
 * scale, shown slice and masks travel across the link.
 */
#include "imagewindow/imagewindow.h"

#include "core/lists.h"
#include "core/openers.h"
#include "core/programstate.h"
#include "displayobjects/oval.h"
#include "displayobjects/selection.h"
#include "documents/image3d.h"
#include "documents/imagefunctions.h"
#include "documents/imagestack.h"
#include "fileformats/imagefiles.h"
#include "frame/imagecontrolwindow.h"
#include "frame/screen.h"
#include "frame/toolwindow.h"
#include "imagewindow/imageproperties.h"
#include "support/imagewindows.h"
#include "support/recordinghost.h"
#include "support/test.h"

#include <QDir>
#include <QMenu>
#include <QPointer>
#include <QPrinter>
#include <QTemporaryDir>
#include <QTimer>

#include <cmath>

namespace {

/// Every value tells its place.
TRef<TImage> Ramp(int width, int height, const QString &name = "Ramp", int first = 0)
{
    // The value is first + x + 1000 * y, so pixel (7, 0) holds 7 and pixel (255, 199) holds
    // 199255. Places stay distinct while the width is at most 1000; the wider ramps below serve
    // for checks of geometry.
    return NewImage(width, height, name, [first](int x, int y) { return first + x + 1000 * y; });
}

// Gives null when the image has no widget or when its widget is of another type.
TImageWindow *WindowOf(const TImage &image)
{
    return dynamic_cast<TImageWindow *>(image.widget);
}

// The wheel turns at the fixed point (10, 10), and sendEvent returns after the window has handled
// it, so callers can check the zoom at once. A delta of 120 is one notch of an ordinary mouse
// wheel, and a positive one zooms in.
void Turn(TImageWindow *window, int delta)
{
    const QPoint place(10, 10);
    QWheelEvent event(place, window->Widget()->mapToGlobal(place), {}, {0, delta}, Qt::NoButton,
                      Qt::NoModifier, Qt::NoScrollPhase, false);
    QApplication::sendEvent(window->Widget(), &event);
}

/// The entries of the menu that opens at a point, disabled ones in brackets; one may be
/// chosen.
QStringList OpenMenu(TImageWindow *window, const QPoint &point, const QString &choice = {},
                     Qt::KeyboardModifiers modifiers = {})
{
    QStringList entries;
    // The timer has to be set before the event is sent: the menu runs its own event loop inside
    // sendEvent, and the lambda is called from that loop. That is also why it can fill the local
    // list by reference before the list is returned.
    QTimer::singleShot(0, [&] {
        auto *const menu = qobject_cast<QMenu *>(QApplication::activePopupWidget());
        // Without an open menu the list stays empty, and the comparison in the caller fails.
        if (!menu)
            return;
        // Just the top level is walked. A submenu counts as one entry, and a choice inside it
        // can't be reached. The text is noted before the action is triggered, so the list shows
        // the state in which the menu opened.
        for (QAction *action : menu->actions()) {
            if (!action->isSeparator())
                entries << (action->isEnabled() ? action->text() : '(' + action->text() + ')');
            if (!choice.isEmpty() && action->text() == choice)
                action->trigger();
        }
        // Closing the menu ends its event loop. Without this sendEvent would not return and the
        // test would hang.
        menu->close();
    });
    QContextMenuEvent event(QContextMenuEvent::Mouse, point, window->Widget()->mapToGlobal(point), modifiers);
    QApplication::sendEvent(window->Widget(), &event);
    return entries;
}

// Moves the mouse with no button down, so the window reports the pixel below it instead of
// dragging. The text is then in Recorded().readOut.
void Hover(TImageWindow *window, const QPoint &point)
{
    QMouseEvent move(QEvent::MouseMove, point, Qt::NoButton, Qt::NoButton, {});
    QApplication::sendEvent(window->Widget(), &move);
}

} // namespace

class TImageWindowTest : public QObject {
    Q_OBJECT

private slots:
    // Runs once before the tests. Images that are shown later get their windows through this
    // opener.
    void initTestCase() { SetWindowOpener(kPicture, OpenImageWindow); }
    void init()
    {
        Recorded().Clear();
        SetCurrentTool(kPointerTool);
        // The count is taken before the test makes anything, so images that live longer than a
        // single test don't disturb the comparison in cleanup.
        mImages = TImage::imageCount;
    }
    void cleanup()
    {
        // The windows must go first, because an open window holds a reference to its image. The
        // references held by the test function itself ended when it returned.
        CloseAll();
        QCOMPARE(int(TImage::imageCount), mImages); // no window keeps an image
    }

    // --- display

    void showsEveryRowBelowTheMenuBar()
    {
        const auto ramp = Ramp(256, 200);
        TImageWindow *const window = Open(ramp);
        QCOMPARE(window->CanvasSize(), QSize(256, 200));
        QCOMPARE(window->imageRect, QRect(0, 0, 256, 200));
        const QImage picture = window->Widget()->grab().toImage();
        QCOMPARE(picture.size(), QSize(256, 200));
        // A ramp rises by 1000 from row to row but by 1 from column to column, so the grey tells
        // the row. A picture that is shifted or cut at the top would show other greys here.
        for (const int row : {0, 60, 100, 199})
            QCOMPARE(qGray(picture.pixel(128, row)), qGray(ramp->displayImage.pixel(128, row)));
        // The first row must be nearly black and the last one nearly white, which also rules out a
        // picture that is blank or upside down.
        QVERIFY(qGray(picture.pixel(128, 199)) > qGray(picture.pixel(128, 0)) + 200);

        Hover(window, {7, 0});
        QCOMPARE(Recorded().readOut, QString("x = 7, y = 0\nval = 7"));
        Hover(window, {255, 199});
        QCOMPARE(Recorded().readOut, QString("x = 255, y = 199\nval = 199255"));
    }

    void firstSize_data()
    {
        QTest::addColumn<QSize>("image");
        QTest::addColumn<bool>("placed");
        QTest::addColumn<QSize>("canvas");
        QTest::newRow("as it is") << QSize(150, 200) << false << QSize(150, 200);
        QTest::newRow("small") << QSize(80, 60) << false << QSize(160, 120);
        QTest::newRow("small at a place") << QSize(60, 40) << true << QSize(60, 40);
        QTest::newRow("tiny at a place") << QSize(90, 30) << true << QSize(180, 60);
        // The empty canvas size marks the row whose expected size depends on the screen and is
        // worked out in the test.
        QTest::newRow("larger than the screen") << QSize(4000, 2000) << false << QSize();
    }
    void firstSize()
    {
        QFETCH(QSize, image);
        QFETCH(bool, placed);
        QFETCH(QSize, canvas);
        const auto ramp = Ramp(image.width(), image.height());
        if (placed)
            ramp->windowPosition = {30, 40};
        if (canvas.isEmpty()) {
            // The picture should leave 120 pixels of the screen's width free. The image is twice
            // as wide as high, so on a screen 1920 wide the canvas would be 1800 by 900.
            const int width = AvailableScreenSize().width() - 120;
            canvas = {width, width / 2};
        }
        TImageWindow *const window = Open(ramp);
        QCOMPARE(window->imageRect.size(), canvas);
        // The canvas is at least 240 wide even when the picture is narrower: 60 by 40 at a place
        // gives a picture of 60 by 40 on a canvas of 240 by 40.
        QCOMPARE(window->CanvasSize(), canvas.expandedTo({240, 0})); // for title and menus
        // Zoom and picture size may differ by rounding, but by less than one pixel of the screen.
        QVERIFY(std::abs(window->zoom * image.width() - canvas.width()) < 1);
        QVERIFY(AvailableScreenGeometry().contains(window->geometry()));
    }

    void opensBesideTheToolWindows()
    {
        TToolWindow palette;
        palette.show();
        // An image 4000 wide could use the whole screen, so this fails unless the room taken by
        // the palette is left out.
        QVERIFY(Open(Ramp(4000, 500))->frameGeometry().left() > palette.frameGeometry().right());
    }

    /// Whatever moves the picture, the read-out and the painted picture agree.
    void zoomAndPanStayInStep()
    {
        const auto ramp = Ramp(300, 250);
        TImageWindow *const window = Open(ramp);
        // Works out the picture's rectangle from zoom and offsets, then maps the middle of the
        // canvas back to a pixel and expects the read-out to name it. After the resize below, the
        // zoom is 1.2 and the middle is (210, 150), which gives x = 175, y = 125 and the value
        // 125175. The step's name tells which action broke the agreement.
        const auto check = [&](const char *step) {
            const QPoint origin(int(std::lround(window->xOffset)), int(std::lround(window->yOffset)));
            const QSize size(int(std::lround(300 * window->zoom)), int(std::lround(250 * window->zoom)));
            QVERIFY2(window->imageRect == QRect(origin, size), step);
            const QPoint middle(window->CanvasSize().width() / 2, window->CanvasSize().height() / 2);
            Recorded().readOut.clear();
            Hover(window, middle);
            const int x = int(std::lround((middle.x() - window->xOffset) / window->zoom));
            const int y = int(std::lround((middle.y() - window->yOffset) / window->zoom));
            const QString told = QString("x = %1, y = %2\nval = %3").arg(x).arg(y).arg(x + 1000 * y);
            QVERIFY2(Recorded().readOut == told, step);
        };
        check("open");
        for (int i = 0; i < 30; ++i)
            Turn(window, 120);
        // Thirty notches starting from a zoom of 1 must end between 14 and 17, which allows a
        // factor of about 1.092 to 1.099 for a notch.
        QVERIFY(window->zoom > 14 && window->zoom < 17);
        check("wheel");
        // The drag meets no object. The check doesn't ask whether the picture moved, just that
        // rectangle, offsets and read-out still agree.
        Drag(window, {100, 100}, {131, 87});
        check("pointer on nothing");
        SetCurrentTool(kHandTool);
        Drag(window, {50, 60}, {20, 75});
        check("hand");
        window->ResizeCanvas(420, 300);
        // The new size may arrive with a later event, so the comparison is repeated for a while.
        QTRY_COMPARE(window->CanvasSize(), QSize(420, 300));
        // The 300 by 250 image is fitted into 420 by 300. The factors are 1.4 and 1.2, and the
        // smaller one decides, which gives 360 by 300.
        QCOMPARE(window->imageRect, QRect(0, 0, 360, 300));
        check("resize");
        for (int i = 0; i < 300; ++i)
            Turn(window, 120);
        // Far more notches than are needed to reach either end: the zoom stops at 256 or before,
        // and the picture doesn't shrink below a width of 15.
        QVERIFY(window->zoom <= 256);
        for (int i = 0; i < 300; ++i)
            Turn(window, -120);
        QVERIFY(window->imageRect.width() >= 15);
        window->ResetZoom();
        QCOMPARE(window->CanvasSize(), QSize(300, 250));
        check("reset");
    }

    void zoomTool_data()
    {
        QTest::addColumn<int>("modifiers");
        QTest::addColumn<double>("zoom");
        // Shift changes the factor from 1.1 to 2, and Alt turns either factor into its inverse.
        QTest::newRow("click") << int(Qt::NoModifier) << 1.1;
        QTest::newRow("Shift") << int(Qt::ShiftModifier) << 2.0;
        QTest::newRow("Alt") << int(Qt::AltModifier) << 1 / 1.1;
        QTest::newRow("Alt and Shift") << int(Qt::AltModifier | Qt::ShiftModifier) << 0.5;
    }
    void zoomTool()
    {
        QFETCH(int, modifiers);
        QFETCH(double, zoom);
        TImageWindow *const window = Open(Ramp(300, 300));
        SetCurrentTool(kZoomTool);
        QTest::mouseClick(window->Widget(), Qt::LeftButton, Qt::KeyboardModifiers(modifiers), {60, 90});
        QVERIFY(std::abs(window->zoom - zoom) < 1e-6);
        // ScreenToImage converts the point in place. The window opens at a zoom of 1, where screen
        // and image coordinates are the same, so getting (60, 90) back means that the clicked
        // pixel stayed under the mouse.
        DPoint pixel(QPoint(60, 90));
        window->ScreenToImage(pixel);
        QVERIFY(std::abs(pixel.x - 60) < 1e-9 && std::abs(pixel.y - 90) < 1e-9);
        QCOMPARE(CurrentTool(), int(kZoomTool));
    }

    /// The release went to another window, and the next press only activates this one.
    void aLostRelease()
    {
        TImageWindow *const window = Open(Ramp(300, 300)), *const other = Open(Ramp(300, 300));
        window->activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(window));
        auto *const oval = new TOval(100, 100, 40, 1, {}, window);
        window->AddDisplayObject(oval);
        // A press with no release: the window keeps the oval as its hit object while the other
        // window becomes active.
        QTest::mousePress(window->Widget(), Qt::LeftButton, {}, {140, 100});
        QVERIFY(window->hitObject == oval);
        other->activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(other));
        for (const int tool : {kRulerTool, kLineTraceTool}) {
            SetCurrentTool(tool);
            QTest::mouseClick(window->Widget(), Qt::LeftButton, {}, {200, 200});
            // The click must drop the stale hit object, add nothing beside the oval, and leave the
            // chosen tool unused.
            QVERIFY(!window->hitObject && window->displayObjects->Count() == 1 && CurrentTool() == tool);
        }
    }

    void zoomsToARectangle()
    {
        TImageWindow *const window = Open(Ramp(300, 300));
        SetCurrentTool(kZoomTool);
        // Ten pixels wide and thirty high. The result is the 1.1 of a plain click, and the zoom
        // tool stays chosen, so the next drag needs no new choice.
        Drag(window, {200, 30}, {210, 60}); // too narrow: a click
        QVERIFY(std::abs(window->zoom - 1.1) < 1e-6);
        window->ResetZoom();
        Drag(window, {200, 30}, {230, 60});
        // A real rectangle uses the tool up, unlike a click. Its 30 pixels fill the 300 of the
        // canvas, hence the zoom of 10.
        QCOMPARE(CurrentTool(), int(kPointerTool));
        QVERIFY(std::abs(window->zoom - 10) < 1e-6);
        // Starts as the canvas in screen coordinates and is turned into the part of the image it
        // shows, which must begin at the corner of the dragged rectangle.
        DRect seen(0, 0, 300, 300);
        window->ScreenToImage(seen);
        QVERIFY(std::abs(seen.left - 200) < 0.01 && std::abs(seen.top - 30) < 0.01);
        // The rectangle drawn for zooming must not stay behind as an object.
        QCOMPARE(window->displayObjects->Count(), 0);
    }

    void pixelsThatAreNotSquare()
    {
        const auto ramp = Ramp(200, 200);
        ramp->SetCalibration(1, 2, kAngstrom);
        TImageWindow *const window = Open(ramp);
        // A pixel measures twice as much in y as in x, so the square array is drawn twice as high
        // as wide. Screen row 100 is image row 100 below, but screen column 50 is already image
        // column 101.
        QCOMPARE(window->imageRect.size().height(), 2 * window->imageRect.width());
        Hover(window, {50, 100});
        QCOMPARE(Recorded().readOut, QString("x = 101, y = 100\nval = 100101"));
        ramp->axisAngle = 60; // of their shape
        // With axes at 60 degrees, row 100 lies 100 * sin 60 = 87 pixels down and is shifted by
        // 100 * cos 60 = 50 to the right. Of the 65 pixels, 15 remain, and at half a screen pixel
        // for a column that is x = 30.
        Hover(window, {65, 87});
        QCOMPARE(Recorded().readOut, QString("x = 30, y = 100\nval = 100030"));
    }

    void rendersWhatTheWindowShows()
    {
        QImage picture;
        Open(Ramp(151, 151))->RenderToImage(picture);
        // The canvas is 240 wide here, since it doesn't get narrower. Odd sizes come out even: 151
        // gives 150, and 301 gives 300 below.
        QCOMPARE(picture.size(), QSize(150, 150)); // without the margin of a small window
        TImageWindow *const window = Open(Ramp(301, 151));
        window->ResizeCanvas(301, 400);
        window->RenderToImage(picture);
        QCOMPARE(picture.size(), QSize(300, 150)); // nor below it
        window->ResizeCanvas(301, 151);
        // Four notches make the picture larger than the canvas, so the rendered image is the
        // visible part and not the whole picture.
        Turn(window, 480);
        const QRect place = window->imageRect;
        window->RenderToImage(picture);
        QCOMPARE(picture.size(), QSize(300, 150));
        // Rendering must leave the window's own zoom and position as they were.
        QCOMPARE(window->imageRect, place);
        const QImage canvas = window->Widget()->grab().toImage();
        QCOMPARE(picture.pixel(33, 44), canvas.pixel(33, 44));
    }

    /// On paper too the picture is an image, with its own pixels.
    void prints()
    {
        QTemporaryDir folder;
        TImageWindow *const window = Open(Ramp(251, 193));
        // Notes whether it was selected at the moment it was drawn. The flag starts as true, so
        // the test also fails when printing doesn't draw the object at all.
        struct TDrawn : TObject {
            void Draw(QPainter *) override { hadHandles = selected; }
            bool hadHandles = true;
        };
        auto *const object = new TDrawn;
        window->AddDisplayObject(object);
        object->selected = true;
        QPrinter printer(QPrinter::HighResolution);
        printer.setOutputFileName(folder.filePath("ramp.pdf"));
        window->PrintOn(printer);
        QFile file(folder.filePath("ramp.pdf"));
        QVERIFY(file.open(QIODevice::ReadOnly));
        const QByteArray document = file.readAll();
        QCOMPARE(document.count("/Subtype /Image"), 1);
        // The sizes are those of the array, 251 by 193, which shows that the picture was not
        // resampled for the printer.
        QVERIFY(document.contains("/Width 251") && document.contains("/Height 193"));
        // The selection is taken off while printing, so that no handles get on the paper, and is
        // there again afterwards.
        QVERIFY(!object->hadHandles && object->selected);

        // The folder in this path is the file just written, so opening it fails whatever rights
        // the user has.
        printer.setOutputFileName(folder.filePath("ramp.pdf/below.pdf")); // can't be written
        window->PrintOn(printer);
        QVERIFY(Recorded().messages.value(0).startsWith("The file could not be written:\n"));
    }

    // --- who holds what

    void aClosedWindowKeepsNothing()
    {
        const int before = TImage::imageCount;
        const auto ramp = Ramp(100, 100);
        QPointer<TImageWindow> window = Open(ramp);
        // One reference is held by the test and one by the window.
        QCOMPARE(ramp->ReferenceCount(), 2);
        ramp->Show(); // the same window again
        QCOMPARE(WindowList.size(), 1);
        window->close();
        QCOMPARE(ramp->ReferenceCount(), 1);
        QVERIFY(!ramp->widget);

        // Though the closed window still waits for its end, the image gets another one.
        QPointer<TImageWindow> second = Open(ramp);
        QVERIFY(second && second != window);
        // Drops the second window from the image at once; its deletion, like that of the first, is
        // still pending.
        ramp->InvalidateDisplay();
        QVERIFY(!ramp->widget);
        // Closed windows wait for a deferred delete, which has to be delivered explicitly here.
        // Both guarded pointers then turn null.
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        QVERIFY(!window && !second);
        // The one image left is the ramp that the test itself still holds.
        QCOMPARE(int(TImage::imageCount), before + 1);
    }

    void aStackLivesInItsWindow()
    {
        auto stack = TRef<TImageStack>::Adopt(new TImageStack);
        // The slices differ by their first value, so pixel (5, 0) reads 5, 6 or 7 and tells which
        // slice is shown.
        for (int i = 0; i < 3; ++i)
            stack->AddImage(new TStackImage(*Ramp(150, 150, "Ramp", i), stack.Get()));
        stack->SetName("Series");
        stack->Show();
        auto *const window = dynamic_cast<TImageWindow *>(stack->window);
        QVERIFY(window && QTest::qWaitForWindowActive(window));
        // Gives up the test's own reference. If the window didn't hold the stack, the accesses
        // below would reach a deleted object.
        stack = {};

        // Only the window holds the stack now; the arrows go round.
        TImageStack &held = *static_cast<TStackImage *>(window->image.Get())->stack;
        // Pairs of a key and the index expected after it, starting from 0. Right and Up both go
        // forward: 0, 1, 2, and then back to 0 past the end. Left from 0 goes to 2.
        const std::pair<Qt::Key, int> steps[] = {
            {Qt::Key_Right, 1}, {Qt::Key_Up, 2}, {Qt::Key_Right, 0}, {Qt::Key_Left, 2}};
        for (const auto &[key, index] : steps) {
            QTest::keyClick(window->Widget(), key);
            QCOMPARE(held.currentIndex, index);
            // The window must take over the stack's current image and announce it, besides the
            // change of the index.
            QCOMPARE(window->image.Get(), static_cast<TImage *>(held.currentImage));
            QCOMPARE(Recorded().changedImage, window->image.Get());
            Hover(window, {5, 0});
            QCOMPARE(Recorded().readOut, QString("x = 5, y = 0\nval = %1").arg(5 + index));
        }
        // The title shows the name of the stack and not that of its slices, and paging opens no
        // further windows.
        QVERIFY(window->windowTitle().endsWith(" : Series"));
        QCOMPARE(WindowList.size(), 1);
    }

    void aVolumeLivesInItsWindow()
    {
        auto volume = TRef<TImage3D>::Adopt(new TImage3D(150, 150, 4, TArray::kReal));
        // The mark is in the last of the four slices. A volume opens at its first slice, so a
        // single press of Left has to wrap round to reach it.
        volume->SetVoxel(5, 0, 3, 42);
        volume->Show();
        auto *const window = dynamic_cast<TImageWindow *>(volume->widget);
        QVERIFY(window && QTest::qWaitForWindowActive(window));
        volume = {};
        QTest::keyClick(window->Widget(), Qt::Key_Left);
        Hover(window, {5, 0});
        QCOMPARE(Recorded().readOut, QString("x = 5, y = 0\nval = 42"));
    }

    void asksBeforeChangesAreLost()
    {
        const auto ramp = Ramp(100, 100);
        TImageWindow *window = Open(ramp);
        window->SetModified(true);
        // The answer has to be there before close() asks. Cancel makes close() return false, and
        // the window stays usable for the next step.
        Recorded().saveAnswers = {TSaveAnswer::kCancel};
        QVERIFY(!window->close());
        QCOMPARE(Recorded().questions,
                 QStringList("The Image 'Ramp'\nhas been modified.\nDo you want to save your changes?"));

        // The changes go into the old file.
        ramp->SetFileName(QDir::tempPath() + "/original.mrc");
        ramp->origin.saveType = kSaveMRC;
        // The image now has a name that differs from its file. The question and the Save entry
        // must name the file, because that is what would be overwritten.
        ramp->SetName("cleaned");
        Recorded().saveAnswers = {TSaveAnswer::kCancel};
        QVERIFY(!window->close());
        QVERIFY(Recorded().questions.last().endsWith("save your changes in 'original.mrc'?"));
        window->UpdateMenus();
        QCOMPARE(window->MenuAction("actionSave")->text(), QString("Save \"original.mrc\""));

        ramp->name.clear();
        Recorded().saveAnswers = {TSaveAnswer::kCancel};
        QVERIFY(!window->close());
        QVERIFY(Recorded().questions.last().startsWith("The Image 'untitled'"));
        QVERIFY(window->LosesChanges());
        ramp->SetRealSpace(false); // a transform can be made again
        QVERIFY(!window->LosesChanges());
        QVERIFY(window->close());
        // Three questions for the three cancelled attempts. The last close, with nothing to lose,
        // asked none.
        QCOMPARE(Recorded().questions.size(), 3);
    }

    void untitledWindowsAreNumbered()
    {
        const auto first = Ramp(100, 100, ""), second = Ramp(100, 100, ""), third = Ramp(100, 100, "");
        Open(first);
        Open(second);
        // The letter and number belong to the window, the counter after "untitled" to the name.
        // Closing the first window frees both, so the third one gets A0 and the plain name again.
        QCOMPARE(WindowOf(*first)->windowTitle(), QString("A0 : untitled"));
        QCOMPARE(WindowOf(*second)->windowTitle(), QString("A1 : untitled 1"));
        WindowOf(*first)->close();
        Open(third);
        QCOMPARE(WindowOf(*third)->windowTitle(), QString("A0 : untitled"));
    }

    // --- selections and objects

    void selects()
    {
        TImageWindow *const window = Open(Ramp(300, 300));
        SetCurrentTool(kRectangleSelectionTool);
        Drag(window, {50, 60}, {114, 100});
        QCOMPARE(CurrentTool(), int(kPointerTool));
        QCOMPARE(window->GetSelectionRect()->ToIRect(), IRect(50, 60, 114, 100));
        QVERIFY(!window->MenuAction("actionFFT")->isEnabled());

        // A drag that begins inside the selection moves it instead of drawing a new one: by 10 to
        // the right and 5 up, so (50, 60, 114, 100) becomes (60, 55, 124, 95).
        Drag(window, {80, 80}, {90, 75});
        QCOMPARE(window->GetSelectionRect()->ToIRect(), IRect(60, 55, 124, 95));
        QTest::keyClick(window->Widget(), Qt::Key_Right);
        QCOMPARE(window->GetSelectionRect()->ToIRect(), IRect(61, 55, 125, 95));
        QTest::keyClick(window->Widget(), Qt::Key_Delete);
        QVERIFY(!window->selection);

        SetCurrentTool(kRectangleSelectionTool);
        // A click without a drag has no area and must leave no selection.
        QTest::mouseClick(window->Widget(), Qt::LeftButton, {}, {50, 50});
        QVERIFY(!window->selection);
        // A rectangle reaching over the image is cut to its bounds.
        window->SetSelectionRect({-5, -5, 10000, 10000});
        QCOMPARE(window->GetSelectionRect()->ToIRect(), IRect(0, 0, 300, 300));
    }

    /// A press in a window behind only brings it forward.
    void activatingPressDoesNothing()
    {
        const auto below = Ramp(200, 200), above = Ramp(200, 200);
        TImageWindow *const window = Open(below);
        // The second window comes to the front, so the click below reaches a window that is not
        // active.
        Open(above);
        SetCurrentTool(kZoomTool);
        QTest::mouseClick(window->Widget(), Qt::LeftButton, {}, {60, 90});
        QCOMPARE(window->zoom, 1.0);
        Turn(window, 120);
        QCOMPARE(window->zoom, 1.0);
    }

    // --- links

    /// What follows an image is looked at together with it.
    void aLinkedTransformStandsBesideItsSource()
    {
        TImageWindow *const window = Open(Ramp(450, 450));
        const QRect screen = RoomForWindows();
        // Once at the left edge of the screen and once at the right, so the room for the transform
        // is first on one side and then on the other.
        for (const int x : {screen.left(), screen.right() - 450}) {
            window->move(x, screen.top() + 50);
            const TImage *const transform = Result(window, "doCommandLinked_Fourier_Transform");
            auto *const linked = dynamic_cast<TImageWindow *>(transform->widget);
            QVERIFY(!linked->frameGeometry().intersects(window->frameGeometry()));
            QVERIFY(screen.contains(linked->frameGeometry()));
            // Equal sizes mean that the picture fills its canvas without a margin.
            QVERIFY(linked->CanvasSize().width() >= 300 && linked->CanvasSize() == linked->imageRect.size());
            QCOMPARE(linked->imageRect.width(), linked->imageRect.height());
            // Ends the link, so that the same window can get a new transform at its second place.
            linked->close();
        }

        // Also when it grows.
        window->SetSelectionRect({0, 0, 200, 200});
        const TImage *const transform = Result(window, "doCommandLinked_Fourier_Transform");
        auto *const linked = dynamic_cast<TImageWindow *>(transform->widget);
        // The transform grows from 200 to 450 along with the selection, and its window must make
        // room again without covering the source.
        window->SetSelectionRect({0, 0, 450, 450});
        window->NotifySelectionChange();
        QCOMPARE(transform->width, 450);
        QVERIFY(!linked->frameGeometry().intersects(window->frameGeometry()));
    }

    /// By keys and by the slice in Image Control. Of a volume it needs a selection.
    void aLinkedTransformFollowsTheShownImage_data()
    {
        QTest::addColumn<bool>("isVolume");
        QTest::newRow("stack") << false;
        QTest::newRow("volume") << true;
    }
    void aLinkedTransformFollowsTheShownImage()
    {
        QFETCH(bool, isVolume);
        const auto volume = TRef<TImage3D>::Adopt(new TImage3D(64, 64, 4, TArray::kReal));
        // A slice with a single bright voxel has a transform whose modulus equals that voxel
        // everywhere. The slices hold 1, 2, 3 and 4, so any pixel of the transform tells which
        // slice it came from.
        for (int z = 0; z < 4; ++z)
            volume->SetVoxel(10, 10, z, float(z + 1));
        const auto stack = TRef<TImageStack>::Adopt(new TImageStack(*volume));
        isVolume ? volume->Show() : stack->Show();
        TImageWindow *const window = WaitFor(isVolume ? volume->widget : stack->window);
        QCOMPARE(window->HasCommand("doCommandLinked_Fourier_Transform"), !isVolume);
        // The selection contains the voxel at (10, 10), so the moduli are the same as for the
        // whole slice.
        if (isVolume)
            window->SetSelectionRect({0, 0, 32, 32});
        QVERIFY(Result(window, "doCommandLinked_Fourier_Transform"));
        TImageWindow *const linked = FrontImageWindow;
        const auto shown = [&] { return qRound(linked->image->GetModulusAt(5, 5)); };
        QCOMPARE(shown(), 1);
        window->activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(window));
        QTest::keyClick(window->Widget(), Qt::Key_Right);
        QTRY_COMPARE(shown(), 2);
        TImageControlWindow control;
        control.SetImage(window->image.Get(), true);
        // Image Control counts slices from 1, so slice 4 is the last one and gives the modulus 4.
        control.setImageSlice(4);
        QTRY_COMPARE(shown(), 4);
    }

    void aLinkedTransformFollowsTheSelection()
    {
        const auto source = Ramp(256, 256);
        TImageWindow *const window = Open(source);
        window->SetSelectionRect({20, 30, 84, 94});
        const TImage *const spectrum = Result(window, "doCommandLinked_Fourier_Transform");
        TImageWindow *const linked = FrontImageWindow;
        // Neither end can be linked a second time while the link lasts.
        QVERIFY(!window->CanBeLinked() && !linked->CanBeLinked());

        // The zero frequency is the sum of the region.
        const auto sumIsOf = [&](const IRect &region) {
            double sum = 0;
            for (int y = region.top; y < region.bottom; ++y)
                for (int x = region.left; x < region.right; ++x)
                    sum += source->GetModulusAt(x, y);
            const TImage &shown = *linked->image;
            return std::abs(shown.GetModulusAt(shown.width / 2, shown.height / 2) / sum - 1) < 1e-5;
        };
        QVERIFY(sumIsOf({20, 30, 84, 94}));
        window->activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(window));
        // The selection has to be selected itself for the arrow key to move it, here one pixel
        // down from 30 to 31.
        window->selection->SetSelected(true);
        QTest::keyClick(window->Widget(), Qt::Key_Down);
        QVERIFY(sumIsOf({20, 31, 84, 95}));
        // The transform is updated inside the same image, so pointers to it stay good while the
        // size is unchanged.
        QCOMPARE(linked->image.Get(), spectrum); // the values came over
        // Moves the region by (20, 40), from (20, 31) to (40, 71), with its size kept.
        Drag(window, {50, 50}, {70, 90});
        QVERIFY(sumIsOf({40, 71, 104, 135}));

        // Of any size, and with the calibration.
        SetCurrentTool(kRectangleSelectionTool);
        Drag(window, {150, 10}, {250, 60});
        QVERIFY(sumIsOf({150, 10, 250, 60}));
        QCOMPARE(linked->image->width, 100);
        TImageProperties properties = PropertiesOf(*source);
        properties.samplingX = properties.samplingY = 0.25f;
        SetProperties(*source, properties);
        // The step of a transform is 1 / (number of pixels * sampling). For 100 pixels of 0.25
        // this is 0.04.
        QTRY_COMPARE(linked->image->samplingX, 1 / (100 * 0.25f));
        SetCurrentTool(kRectangleSelectionTool);
        Drag(window, {20, 150}, {50, 180});
        QVERIFY(sumIsOf({20, 150, 50, 180}));

        // The link hangs on the selection: deleting it sets both windows free.
        QTest::keyClick(window->Widget(), Qt::Key_Delete);
        QVERIFY(window->CanBeLinked() && linked->CanBeLinked());
        // From here links are made directly, to see that closing either end, first the transform
        // and then the source, frees the other.
        LinkListeners(window, linked, Code("Lfft"));
        linked->close();
        QVERIFY(window->CanBeLinked());

        TImageWindow *const next = Open(Ramp(100, 100));
        LinkListeners(window, next, Code("Lfft"));
        window->close();
        QVERIFY(next->CanBeLinked());
    }

    /// Whichever of the two gets it, from a dialog or a script.
    void aLinkedTransformAndItsSourceHaveOneScale_data()
    {
        QTest::addColumn<QString>("kind");
        QTest::newRow("whole image") << "whole"; // which follows the masks of its transform
        QTest::newRow("selection") << "selection";
        QTest::newRow("stack") << "stack";
        QTest::newRow("volume") << "volume";
        QTest::newRow("skewed axes") << "skewed"; // which lie further apart in the transform
    }
    void aLinkedTransformAndItsSourceHaveOneScale()
    {
        QFETCH(QString, kind);
        const auto volume = TRef<TImage3D>::Adopt(new TImage3D(64, 64, 2, TArray::kReal));
        volume->SetSampling(1, 1, 3);
        const auto stack = TRef<TImageStack>::Adopt(new TImageStack(*volume));
        const auto image = Ramp(64, 64);
        image->axisAngle = kind == "skewed" ? 150 : 90;
        // The sine of 150 degrees is 0.5. The steps in the transform of skewed axes are larger by
        // its inverse.
        const float sine = kind == "skewed" ? 0.5f : 1;
        kind == "stack" ? stack->Show() : kind == "volume" ? volume->Show() : image->Show();
        TImageWindow *const window = WaitFor(FrontImageWindow);
        const bool hasSelection = kind == "selection" || kind == "volume";
        if (hasSelection)
            window->SetSelectionRect({0, 0, 40, 20});
        const float width = hasSelection ? 40 : 64, height = hasSelection ? 20 : 64;
        // The reference keeps the transform alive after its window is closed, so that it can still
        // be calibrated at the end.
        const TRef<TImage> transform(Result(window, "doCommandLinked_Fourier_Transform"));
        TImageWindow *const linked = WaitFor(transform->widget);

        // A reflection tells what a pixel measures.
        TImageProperties properties = PropertiesOf(*transform);
        // Chosen so that the source comes out at 0.1 nm. For a region 40 wide the step is 10 / 40
        // = 0.25 per nm, and 1 / (40 * 0.25) = 0.1.
        properties.samplingX = 10 / width / sine;
        properties.samplingY = 10 / height / sine;
        properties.unit = kPerNanometre;
        SetProperties(*transform, properties);
        QTRY_COMPARE(window->image->samplingX, 0.1f);
        QCOMPARE(window->image->samplingY, 0.1f);
        QCOMPARE(window->image->unitX, QString("nm"));
        QVERIFY(window->IsModified());
        // The scale belongs to the whole stack, so a slice that isn't shown gets it too.
        if (kind == "stack")
            QCOMPARE(stack->GetImage(1)->samplingX, 0.1f);
        // The volume began with samplings 1, 1 and 3. As x goes to 0.1, z goes to 0.3.
        if (kind == "volume")
            QCOMPARE(volume->samplingZ, 0.3f); // voxels keep their shape
        if (hasSelection) {
            window->SetSelectionRect({10, 10, 60, 60});
            window->NotifySelectionChange();
            // The region is now 50 by 50, and 1 / (50 * 0.1) = 0.2.
            QCOMPARE(transform->samplingX, 0.2f);
        }

        window->image->TakeScale(WithUnit(*window->image, "mrad"));
        window->image->ShowNews();
        QCOMPARE(transform->unitX, QString("1/mrad"));
        transform->SetCalibration(1, 1, kPerAngstrom);
        transform->ShowNews();
        // The same relation the other way, with the transform's present width: 1 / 0.5 / 64 =
        // 0.03125 for the skewed image, and 1 / 50 = 0.02 after the change of the selection.
        QCOMPARE(window->image->samplingX, 1 / sine / float(transform->width));
        QCOMPARE(window->image->unitX, QString("A"));

        // Not after the end of the link, nor when the other one has become something else.
        transform->IFFT(false);
        // Transformed back, the image is no longer a spectrum, so its scale must not be turned
        // into one for the source.
        transform->ShowNews();
        QCOMPARE(window->image->unitX, QString("A"));
        transform->FFT();
        // Ends the link in one of two ways. The new calibration below must then stay with the
        // transform, and the source keeps its unit A.
        if (hasSelection)
            window->DropSelection();
        else
            linked->close();
        transform->SetCalibration(1, 1, kPerNanometre);
        transform->ShowNews();
        QCOMPARE(window->image->unitX, QString("A"));
    }

    /// While a linked transform has masks its source shows what they let through, and then
    /// has its own values and mark again.
    void masksChangeTheirSourceForAWhile_data()
    {
        QTest::addColumn<QString>("end");
        QTest::addColumn<bool>("isKept");
        QTest::newRow("transform closed") << "transform" << true;
        QTest::newRow("last mask deleted") << "mask" << true;
        QTest::newRow("source closed") << "source" << true;
        QTest::newRow("saved") << "save" << true;
        QTest::newRow("changed") << "change" << false;
        QTest::newRow("calibrated") << "calibrate" << true;
    }
    void masksChangeTheirSourceForAWhile()
    {
        QFETCH(QString, end);
        QFETCH(bool, isKept);
        QTemporaryDir folder;
        const auto source = Ramp(128, 128);
        // Holds on to the original data. It serves to compare values now, and at the end to tell
        // whether the very same data came back instead of a recalculated copy.
        const TArray own = source->array;
        const auto isOwn = [&] { return source->array.ValueAt(3, 100) == own.ValueAt(3, 100); };
        // Fixed display limits are part of what must return: kept.limits is off while a mask acts
        // and on again at the end.
        source->SetLimits(source->array.Min(), source->array.Max());
        TImageWindow *const window = Open(source);
        window->RunCommand("doCommandLinked_Fourier_Transform");
        TImageWindow *const transform = WaitFor(FrontImageWindow);
        QVERIFY(transform && transform != window && isOwn());

        // A selection is no mask.
        SetCurrentTool(kRectangleSelectionTool);
        Drag(transform, {20, 20}, {50, 60});
        QVERIFY(transform->selection && isOwn() && source->width == 128);
        QTest::keyClick(transform->Widget(), Qt::Key_Delete);
        QVERIFY(!transform->selection);

        SetCurrentTool(kSpotMaskTool);
        Drag(transform, {40, 40}, {42, 40});
        QVERIFY(!isOwn() && !source->isComplex && !source->kept.limits);
        // The window counts as modified while it shows filtered values, yet closing it loses
        // nothing, since the original values are still there.
        QVERIFY(window->IsModified() && !window->LosesChanges());

        if (end == "mask") {
            // The new mask is still selected, so this removes the only one, and the source must
            // recover at once. Another mask is then drawn, so that the common end of the test has
            // something to undo.
            transform->DeleteSelectedObjects();
            QVERIFY(isOwn() && !window->IsModified());
            SetCurrentTool(kSpotMaskTool);
            Drag(transform, {40, 40}, {42, 40});
            QVERIFY(!isOwn());
        } else if (end == "save") {
            Recorded().paths << folder.filePath("filtered.tif");
            window->doCommandSaveAs();
        } else if (end == "change") {
            *source += 2;
            // Changing the filtered values makes them the image's own. The link ends, and closing
            // the transform must not bring the old values back.
            window->Redraw();
        } else if (end == "calibrate") {
            // A calibration doesn't touch the values: the originals return, but the mark of a
            // modified image stays.
            source->SetCalibration(2, 2, kNanometre);
        }
        // Just the changed image has broken its link by now; in the other cases it lasts until a
        // window is closed.
        QCOMPARE(transform->CanBeLinked(), !isKept);
        (end == "source" ? window : transform)->close();
        QCOMPARE(isOwn(), isKept);
        QCOMPARE(source->modified, end == "change" || end == "calibrate");
        if (isKept) {
            QVERIFY(source->array.data.SharesWith(own.data) && source->kept.limits);
            // Pixel (3, 127) is in the last row, with 127003 of at most 127127. It is drawn white
            // if the old limits are in force again.
            QCOMPARE(qGray(source->displayImage.pixel(3, 127)), 255);
        }
        // None of these ends may ask about saving, not even after a change, since the closed
        // window is then the transform's.
        QCOMPARE(Recorded().questions, QStringList());
    }

    /// What masks let through never takes the place of the image in its file, unless the user says so.
    void savesWhatMasksHide()
    {
        QTemporaryDir folder;
        const QString ownFile = folder.filePath("own.tif"), copyFile = folder.filePath("own_Filtered.tif");
        const auto source = Ramp(64, 64);
        QCOMPARE(source->ExportScaled(ownFile, kSaveTIFFFloat), TSaveResult::kWritten);
        // Reads the file afresh, so the comparisons below are about what is on disk and not about
        // the image in memory.
        const auto valueIn = [](const QString &path) { return OpenImageFile(path)->ValueAt(3, 50); };
        const float own = source->ValueAt(3, 50);
        TImageWindow *const window = Open(source);
        window->RunCommand("doCommandLinked_Fourier_Transform");
        TImageWindow *const transform = WaitFor(FrontImageWindow);
        SetCurrentTool(kSpotMaskTool);
        Drag(transform, {20, 20}, {22, 20});
        const float filtered = source->ValueAt(3, 50);
        // While a mask acts the image has no file path, which keeps the filtered values from going
        // into the original file by a plain save.
        QVERIFY(filtered != own && source->FilePath().isEmpty()); // nor can a script save it there

        const auto *const save = window->MenuAction("actionSave");
        window->UpdateMenus();
        // There is nothing of the image's own to save yet, so Save is off and Save As is the way
        // to store the filtered picture.
        QVERIFY(!save->isEnabled() && window->MenuAction("actionSave_As")->isEnabled());
        source->SetCalibration(2, 2, kNanometre);
        window->UpdateMenus();
        // The calibration is a change of the image itself, so Save is offered again, for the
        // original file.
        QVERIFY(save->isEnabled());
        QCOMPARE(save->text(), QString("Save \"own\""));
        window->doCommandSave();
        // Save writes the hidden original values with the new calibration, while the window goes
        // on showing the filtered ones and the link stays.
        QCOMPARE(valueIn(ownFile), own);
        QCOMPARE(source->ValueAt(3, 50), filtered);
        QVERIFY(!window->LosesChanges() && !transform->CanBeLinked());

        // One path for each of the two calls of Save As, used in this order.
        Recorded().paths << copyFile << ownFile;
        window->doCommandSaveAs();
        QCOMPARE(Recorded().proposed, copyFile);
        QCOMPARE(valueIn(copyFile), filtered);
        QVERIFY(!window->LosesChanges());
        window->doCommandSaveAs();
        // The second call has put the filtered values over the original file. The originals now
        // exist in memory alone, so closing would lose them.
        QVERIFY(window->LosesChanges()); // the image is in no file now
        transform->close();
        // With the transform gone, the image has its values and its path back, and saving restores
        // the file.
        QCOMPARE(source->FilePath(), ownFile);
        QCOMPARE(source->ValueAt(3, 50), own);
        window->doCommandSave();
        QCOMPARE(valueIn(ownFile), own);
    }

    // --- context menus

    void menuOfAnImage()
    {
        // Brackets stand for disabled entries.
        const QStringList edit{"(Paste)", "(Paste Into)"};
        const auto image = Ramp(200, 200);
        TImageWindow *const window = Open(image);
        QStringList entries = OpenMenu(window, {50, 50});
        QCOMPARE(entries.size(), 4);
        QCOMPARE(entries.mid(1, 2), edit);

        image->FFT();
        window->Redraw();
        entries = OpenMenu(window, {50, 50});
        QCOMPARE(entries.size(), 10); // the parts are in a submenu
        QCOMPARE(entries.first(), QString("Complex Display Mode"));
        // With Alt the display modes are listed in the menu itself, 14 entries instead of 10, so
        // OpenMenu can find and trigger one.
        entries = OpenMenu(window, {50, 50}, "Display Phase", Qt::AltModifier);
        QCOMPARE(entries.size(), 14);
        QCOMPARE(image->complexDisplayMode, int(kShowPhase));
        window->UpdateMenus();
        QVERIFY(window->MenuAction("complexPhase")->isEnabled() && window->MenuAction("complexPhase")->isChecked());
    }

    /// An image floats over the window's own until it is merged with it.
    void mergesAFloatingImage_data()
    {
        QTest::addColumn<QPoint>("place");
        QTest::addColumn<double>("zoom");
        QTest::newRow("inside") << QPoint(40, 30) << 1.0;
        QTest::newRow("over the corner") << QPoint(-7, -4) << 1.0;
        QTest::newRow("over the edge") << QPoint(190, 195) << 1.0;
        QTest::newRow("between pixels of the screen") << QPoint(41, 32) << 1.1;
    }
    void mergesAFloatingImage()
    {
        QFETCH(QPoint, place);
        QFETCH(double, zoom);
        const auto image = Ramp(200, 200);
        TImageWindow *const window = Open(image);
        window->zoom = zoom;
        // The piece holds values from -500000 to -490981, which the image itself doesn't contain,
        // so each pixel shows which of the two it came from. Take() hands the reference over to
        // the window.
        auto *const floating = Ramp(20, 10, "Piece", -500000).Take();
        // The bounds are in screen pixels. At a zoom of 1.1 the place (41, 32) becomes (45.1,
        // 35.2), rounded to (45, 35), and merging has to get back from there to exactly (41, 32).
        floating->SetBounds({(zoom * QPointF(place)).toPoint(), (zoom * QSizeF(20, 10)).toSize()});
        window->AddDisplayObject(floating);
        window->currentObject = floating;
        QCOMPARE(OpenMenu(window, {50, 35}, "Merge"), QStringList("Merge"));
        QCOMPARE(window->displayObjects->Count(), 0);
        QVERIFY(!window->currentObject && !window->hitObject && window->IsModified());
        for (int y = 0; y < 200; ++y) {
            for (int x = 0; x < 200; ++x) {
                const QPoint inPiece = QPoint(x, y) - place;
                const bool isPasted = QRect(0, 0, 20, 10).contains(inPiece);
                // Pixels of the piece outside the image are dropped. With the piece at (-7, -4),
                // image pixel (0, 0) gets its pixel (7, 4): 7 + 4000 - 500000 = -495993.
                const int expected =
                    isPasted ? inPiece.x() + 1000 * inPiece.y() - 500000 : x + 1000 * y;
                QCOMPARE(image->PixelValue(x, y), float(expected));
            }
        }
    }

    void menuOfAStack()
    {
        const auto stack = TRef<TImageStack>::Adopt(new TImageStack);
        // The mean of 0, 1 and 5 is 2, so the average holds 3 + 1000 + 2 = 1005 at (3, 1). The
        // first slice must still hold its 1003 there.
        for (const int value : {0, 1, 5})
            stack->AddImage(new TStackImage(*Ramp(150, 150, "Ramp", value), stack.Get()));
        stack->SetName("Series.mrc");
        stack->Show();
        auto *const window = dynamic_cast<TImageWindow *>(stack->window);
        QVERIFY(QTest::qWaitForWindowActive(window));

        QStringList entries = OpenMenu(window, {140, 140}, "Create Stack Average");
        QVERIFY(entries.contains("(Align Using Fourier Phases...)")); // what there is no operation for
        QVERIFY(!entries.contains("Extract New Stack from Selection"));
        const TImage *const average = FrontImageWindow->image.Get();
        QCOMPARE(average->name, QString("Average Image From Series.mrc"));
        QCOMPARE(average->GetModulusAt(3, 1), 1005.0f);
        QCOMPARE(stack->GetImage(0)->GetModulusAt(3, 1), 1003.0f);

        // The region measures 21 by 22 and is cut to 20 by 20. Its first pixel stays at (10, 20),
        // whose value in the first slice is 20010.
        window->SetSelectionRect({10, 20, 31, 42}); // nearly square
        entries = OpenMenu(window, {140, 140}, "Extract New Stack from Selection");
        QVERIFY(!entries.contains("(Extract New Stack from Volume...)"));
        const TImage *const part = FrontImageWindow->image.Get();
        QCOMPARE(part->name, QString("Extracted Stack From Series"));
        QCOMPARE(QSize(part->width, part->height), QSize(20, 20));
        QCOMPARE(part->GetModulusAt(0, 0), 20010.0f);
    }

private:
    // The number of living images when the current test began.
    int mImages = 0;
};

TAVRO_TEST(TImageWindowTest)
#include "imagewindowtest.moc"
