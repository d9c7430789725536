/*
 * Drives real windows with made-up mouse, wheel, key and close events and checks where these end
 * up: in the picture, the menus, the scroll areas or the window that has the keyboard.
 * TProbeWindow notes what reaches its handlers, Turn makes the wheel events, and WindowEntries
 * reads a Windows menu back as text. Tests that need a mouse, key or focus watch install one on
 * qApp for their own duration. The windows share global state such as WindowList, FrontWindow and
 * CascadePosition, so a test that counts windows or places depends on what is open when it starts.
 */
#include "support/recordinghost.h"
#include "support/test.h"

#include "core/job.h"
#include "core/programstate.h"
#include "frame/commands.h"
#include "frame/floatingwindow.h"
#include "frame/focuswatch.h"
#include "frame/keywatch.h"
#include "frame/mousewatch.h"
#include "frame/scrollarea.h"
#include "frame/window.h"
#include "frame/windowlist.h"

#include <QDialog>
#include <QMenu>
#include <QMenuBar>
#include <QPushButton>
#include <QScrollBar>
#include <QSpinBox>
#include <QTimer>
#include <QVBoxLayout>

#include <algorithm>
#include <initializer_list>

namespace {

/// Tells what reaches the handlers of a window.
class TProbeWindow : public TWindow {
public:
    TProbeWindow() { SetupMenuCallBacks(); }
    // Counts the question before it throws or answers, so asked also includes attempts that ended
    // in an exception.
    bool MaybeSave() override
    {
        ++asked;
        if (hasNoMemory)
            throw std::bad_alloc();
        return mayClose;
    }

    int asked = 0;
    bool mayClose = true, hasNoMemory = false;
    // Places as the handlers received them. A test that expects no event checks that the values of
    // the last one are still there.
    QPoint pressed, wheeled;

protected:
    void mousePressEvent(QMouseEvent *event) override
    {
        pressed = event->pos();
    }
    void wheelEvent(QWheelEvent *event) override
    {
        wheeled = event->position().toPoint();
    }
};

// Turns the wheel over a place in the widget's own coordinates. A delta of 120 is one notch of a
// usual mouse, negative towards the user; sideways goes into the x part of the angle.
void Turn(QWidget *widget, const QPoint &position, int delta, int sideways = 0)
{
    QWheelEvent event(position, widget->mapToGlobal(position), {}, {sideways, delta}, Qt::NoButton, Qt::NoModifier,
                      Qt::NoScrollPhase, false);
    // Qt passes an ignored wheel event up to the parents only if it counts as spontaneous. Without
    // this the event would stop at the widget, and neither the window nor a scroll area around it
    // would hear of it.
    QSpontaneKeyEvent::setSpontaneous(&event);
    qApp->notify(widget, &event); // which hands it on to the parents
}

/// The window entries of a Windows menu, the ticked one in brackets. They are there before it opens.
QString WindowEntries(TWindow &window)
{
    window.MenuAction("menuWindows")->hover();
    QStringList texts;
    const QList<QAction *> actions = window.MenuAction("menuWindows")->menu()->actions();
    // The entries for windows begin at index 3; everyWindowIsInAllWindowsMenus triggers the first
    // of them by that same index. Both places have to change if an action is added above them.
    for (QAction *action : actions.mid(3))
        texts << (action->isChecked() ? '[' + action->text() + ']' : action->text());
    return texts.join(' ');
}

} // namespace

class TWindowTest : public QObject {
    Q_OBJECT

private slots:
    // Runs before each test function, so messages recorded by one test don't count in the next.
    void init() { Recorded().Clear(); }

    void pictureBeginsBelowTheMenuBar()
    {
        TProbeWindow window;
        window.ResizeCanvas(256, 200);
        window.show();
        QWidget *const canvas = window.Widget();
        QCOMPARE(canvas->size(), QSize(256, 200));
        QCOMPARE(window.GetViewRect(), QRect(0, 0, 256, 200));
        // The canvas lies lower in the window by the height of the menu bar, yet the handlers must
        // get places within the picture. A click at (10, 0) of the canvas therefore arrives as
        // (10, 0), not with that height added to y.
        QCOMPARE(canvas->mapTo(&window, {0, 0}), QPoint(0, window.menuBar()->height()));

        QTest::mouseClick(canvas, Qt::LeftButton, {}, {10, 0});
        QCOMPARE(window.pressed, QPoint(10, 0));
        Turn(canvas, {7, 3}, 120);
        QCOMPARE(window.wheeled, QPoint(7, 3));
        // What falls through from the menu bar has no place in the picture.
        Turn(window.menuBar(), {9, 5}, 120);
        QTest::mouseClick(&window, Qt::LeftButton, {}, {20, 5});
        // Both values are still those from the canvas, so neither the wheel over the menu bar nor
        // the click at (20, 5) of the window itself has reached a handler.
        QCOMPARE(window.pressed, QPoint(10, 0));
        QCOMPARE(window.wheeled, QPoint(7, 3));
    }

    /// The press that brings a window to the front does nothing else, unless the user has
    /// only chosen a tool for the window in which he works.
    void activatingPress()
    {
        const std::unique_ptr<QObject> watch = std::make_unique<TMouseWatch>(qApp);
        TProbeWindow first, second;
        TFloatingWindow palette("Tools", nullptr);
        // Clears the last place first, so that true means this very click came through.
        const auto press = [](TProbeWindow &window) {
            window.pressed = {};
            QTest::mouseClick(window.Widget(), Qt::LeftButton, {}, {20, 5});
            return window.pressed == QPoint(20, 5);
        };
        const auto activate = [](QWidget &window) {
            window.show();
            window.activateWindow();
            return QTest::qWaitForWindowActive(&window);
        };
        // Activating second leaves its first press swallowed and its next one let through. After a
        // visit to the palette second is still the window worked in, so its press counts at once.
        // Going from the palette to first does change that window, and the press is swallowed
        // again.
        QVERIFY(activate(first) && activate(second));
        QVERIFY(!press(second));
        QVERIFY(press(second));
        QVERIFY(activate(palette) && activate(second));
        QVERIFY(press(second));
        QVERIFY(activate(palette) && activate(first));
        QVERIFY(!press(first));
    }

    /// When a window closes, window managers may give the keyboard to one of the tool windows.
    void keyboardGoesBack()
    {
        const TFocusWatch watch(qApp);
        TProbeWindow image, script;
        TFloatingWindow palette("Tools", nullptr);
        QDialog question;
        // Shows and activates the windows in the order given, waiting for each. The order is the
        // history from which the watch has to find the window to go back to; all_of gives up at
        // the first window that doesn't become active.
        const auto activate = [](std::initializer_list<QWidget *> windows) {
            return std::all_of(windows.begin(), windows.end(), [](QWidget *window) {
                window->show();
                window->activateWindow();
                return QTest::qWaitForWindowActive(window);
            });
        };
        // Plays the window manager that hands the keyboard to the palette after a window has gone.
        const auto close = [&](QWidget &window) {
            window.hide();
            palette.activateWindow();
        };
        // The palette comes between image and script, so script is the last one that is no tool
        // window and must get the keyboard when the question closes. Once script is hidden as
        // well, it is the turn of image.
        QVERIFY(activate({&image, &palette, &script, &question}));
        close(question);
        QTRY_COMPARE(QApplication::activeWindow(), &script);
        QVERIFY(activate({&question})); // whether to save the script
        question.hide();
        close(script);
        QTRY_COMPARE(QApplication::activeWindow(), &image);

        // What the dialog has asked for opens meanwhile.
        constexpr int kLonger = 200; // ms
        QVERIFY(activate({&question}));
        close(question);
        TProbeWindow result;
        result.show();
        // A plain wait, since the check is that nothing more happens. A QTRY_COMPARE would be
        // content with the first moment at which the expected window is active, before a late
        // return of the keyboard could spoil it.
        QTest::qWait(kLonger);
        QCOMPARE(QApplication::activeWindow(), &result);

        // The user has typed a number there, or clicks there now.
        QVERIFY(activate({&palette, &question}));
        // The palette was active just before the question opened, so the keyboard is to stay there
        // and not move on to an image or script window.
        close(question);
        QTest::qWait(kLonger);
        QCOMPARE(QApplication::activeWindow(), &palette);
        QVERIFY(activate({&image, &question}));
        close(question);
        // The keyboard has to be back at image before the click. The click on the palette then
        // counts as the newer wish of the user and must still hold after the wait.
        QTRY_COMPARE(QApplication::activeWindow(), &image);
        QTest::mouseClick(&palette, Qt::LeftButton); // comes a little later than the keyboard
        QTest::qWait(kLonger);
        QCOMPARE(QApplication::activeWindow(), &palette);

        // Somebody types in another program when a box comes, and goes on there.
        emit qApp->applicationStateChanged(Qt::ApplicationInactive);
        QVERIFY(activate({&question}));
        question.hide();
        QTest::qWait(kLonger);
        // Hiding the question must bring none of this program's windows forward, and a window that
        // opens afterwards is marked to appear without taking the keyboard.
        QVERIFY(!QApplication::activeWindow());
        TProbeWindow later;
        later.show();
        QVERIFY(later.testAttribute(Qt::WA_ShowWithoutActivating));
    }

    /// A context menu opens under a hand that shakes.
    void contextMenusNeedAChoice_data()
    {
        QTest::addColumn<QPoint>("way");
        QTest::addColumn<bool>("isChosen");
        // The mouse ends 5 pixels from the press at (4, 3) and 17 pixels from it at (15, 8). The
        // first is to count as a click, the second as a choice.
        QTest::newRow("a click") << QPoint(4, 3) << false;
        QTest::newRow("a drag to the entry") << QPoint(15, 8) << true;
    }
    void contextMenusNeedAChoice()
    {
        QFETCH(QPoint, way);
        const TMouseWatch watch(qApp);
        TProbeWindow window;
        window.setGeometry(200, 200, 300, 200); // with room for the menu
        window.show();
        QMenu menu;
        bool isChosen = false;
        menu.addAction("Undo", [&] { isChosen = true; });
        QTest::mousePress(&window, Qt::RightButton, {}, {50, 50});
        menu.popup(window.mapToGlobal({50, 50}));
        // Goes to the end in ten small moves with the right button held, as a hand would. The
        // places are relative to the menu, whose corner is put where the button went down.
        for (int step = 1; step <= 10; ++step) {
            const QPoint place = way * step / 10;
            QMouseEvent move(QEvent::MouseMove, place, menu.mapToGlobal(place), Qt::NoButton, Qt::RightButton, {});
            QApplication::sendEvent(&menu, &move);
        }
        QTest::mouseRelease(&menu, Qt::RightButton, {}, way);
        QTEST(isChosen, "isChosen");
        // After a mere click the menu has to stay open for a choice with a second click; a chosen
        // entry closes it.
        QCOMPARE(menu.isVisible(), !isChosen);
    }

    /// X says that a held key is let go and pressed again at the same moment.
    void heldKeysActOnce()
    {
        const TKeyWatch watch(qApp);
        QWidget window;
        QAction close, undo;
        // The undo action keeps the default of QAction, which is to repeat, so the same key events
        // must act differently on the two.
        close.setAutoRepeat(false);
        int closed = 0, undone = 0;
        connect(&close, &QAction::triggered, [&closed] { ++closed; });
        connect(&undo, &QAction::triggered, [&undone] { ++undone; });
        const auto send = [&window](QEvent::Type type, ulong time) {
            QKeyEvent event(type, Qt::Key_W, Qt::ControlModifier);
            event.setTimestamp(time);
            QApplication::sendEvent(&window, &event);
        };
        // One press and release as a window gets it: ShortcutOverride at the time of the press, a
        // shortcut event for either action, then the release. The watch can tell a held key only
        // by these times.
        const auto press = [&](ulong from, ulong to) {
            send(QEvent::ShortcutOverride, from);
            for (QAction *const action : {&close, &undo}) {
                QShortcutEvent shortcut({}, 0);
                QApplication::sendEvent(action, &shortcut);
            }
            send(QEvent::KeyRelease, to);
        };
        // The second press begins at 400 and the third at 430, just when the one before ends, so
        // all three are one held key: close acts once, undo three times. The press at 480 comes 10
        // ms after the release at 470 and is a new one, which makes 2 and 4.
        press(100, 400);
        press(400, 430); // held
        press(430, 470);
        QCOMPARE(closed, 1);
        press(480, 480);
        QCOMPARE(closed, 2);
        QCOMPARE(undone, 4);
    }

    /// Who scrolls on doesn't change the boxes that come under the mouse.
    void scrollingKeepsNumbers()
    {
        const TMouseWatch watch(qApp);
        auto *const content = new QWidget;
        auto *const box = new QSpinBox(content);
        content->setFixedSize(100, 1000);
        // The box lies below the visible 100 pixels, so the first turn over the viewport cannot
        // meet it.
        box->move(0, 120);
        TScrollArea area(content);
        area.resize(150, 100);
        area.show();
        box->setValue(50);
        Turn(area.viewport(), {10, 10}, -120);
        const int scrolled = area.verticalScrollBar()->value();
        QVERIFY(scrolled > 0);
        // Puts the box 5 pixels below the upper edge, under the mouse. The next turn still belongs
        // to the scrolling: the number stays 50 and the area moves on by the same step as before.
        area.verticalScrollBar()->setValue(115);
        Turn(box, {10, 5}, -120);
        QCOMPARE(box->value(), 50);
        QCOMPARE(area.verticalScrollBar()->value(), 115 + scrolled);
        // After a sideways turn at another place over the box, the scrolling no longer holds the
        // wheel, and the next turn makes 49 of the 50.
        Turn(area.viewport(), box->mapTo(area.viewport(), {40, 5}), 0, 120);
        Turn(box, {40, 5}, -120);
        QCOMPARE(box->value(), 49);
    }

    /// On screens scaled to 150 % it may get a pixel less than it asks for.
    void aFormNeedsNoBars()
    {
        auto *const content = new QWidget;
        (new QVBoxLayout(content))->addWidget(new QPushButton("Row"));
        QWidget window;
        auto *const area = new TScrollArea(content, TScrollArea::kWhole);
        area->setParent(&window);
        // One pixel short in both directions. A maximum of 0 for both bars means that there is
        // nothing to scroll all the same.
        area->resize(area->minimumSizeHint() - QSize(1, 1));
        window.show();
        QCOMPARE(QPoint(area->horizontalScrollBar()->maximum(), area->verticalScrollBar()->maximum()), QPoint());
    }

    void placesCascade()
    {
        // A shared start value, set here because windows made earlier may have moved it.
        CascadePosition = {160, 140};
        QList<QPoint> places;
        std::vector<std::unique_ptr<TWindow>> windows;
        for (int i = 0; i < 42; ++i) {
            windows.push_back(std::make_unique<TWindow>());
            places << windows.back()->GetWindowPosition();
        }
        // Each window lies 20 pixels further right and down: number 28 is at 160 + 560 and 140 +
        // 560. Then y starts again at 90 while x goes on, and after number 40 at x = 960 it is x
        // that starts again, at 180, while y goes on to 330.
        QCOMPARE(places[0], QPoint(160, 140));
        QCOMPARE(places[1], QPoint(180, 160));
        QCOMPARE(places[28], QPoint(720, 700));
        QCOMPARE(places[29], QPoint(740, 90));
        QCOMPARE(places[40], QPoint(960, 310));
        QCOMPARE(places[41], QPoint(180, 330));
    }

    void tags()
    {
        auto a = std::make_unique<TWindow>(), b = std::make_unique<TWindow>();
        auto c = std::make_unique<TWindow>();
        // A tag of -1 asks for the lowest free one. So closing b, which had 1, lets the next
        // window have 1 again, although 2 is still in use.
        for (TWindow *window : {a.get(), b.get(), c.get()})
            window->AssignWindowTag(-1);
        QCOMPARE(a->tagText + b->tagText + c->tagText, QString("W0W1W2"));
        b.reset();
        TWindow next;
        next.AssignWindowTag(-1);
        QCOMPARE(next.tagText, QString("W1"));

        next.SetWindowTag(5);
        QCOMPARE(next.windowTitle(), QString("W5 : untitled"));
        c->AssignWindowTag(5); // shared on request
        QCOMPARE(c->tagText, QString("W5"));
        c.reset();
        // Too large a number is cut to 499 and reported. That also frees the 0 which a had, and so
        // the last window gets it.
        a->AssignWindowTag(600);
        QCOMPARE(a->tagText, QString("W499"));
        QCOMPARE(Recorded().messages, QStringList("Please use a window tag in the range 0-499"));
        TWindow last;
        last.AssignWindowTag(-1);
        QCOMPARE(last.tagText, QString("W0"));
    }

    /// A window that takes the place of a closed one takes over its tag, while the
    /// closed one still waits to be deleted.
    void closedWindowLeavesAtOnce()
    {
        QPointer<TWindow> old = new TProbeWindow;
        old->SetWindowTag(3);
        TWindow successor;
        QVERIFY(old->close());
        // close() takes the window out of WindowList at once, but the object lives until the event
        // loop runs. In this gap the successor takes tag 3, and the late deletion must not take it
        // away again.
        QVERIFY(old);
        QCOMPARE(WindowList.size(), 1);
        successor.SetWindowTag(3);
        QCOMPARE(WindowEntries(successor), QString("[W3 : untitled]"));
        QTRY_VERIFY(!old);
        TWindow another;
        another.AssignWindowTag(-1);
        QCOMPARE(another.tagText, QString("W0"));
        QCOMPARE(successor.WindowTag(), 3);
    }

    void everyWindowIsInAllWindowsMenus()
    {
        TWindow a, c;
        // Made after a and c, so it stands last in the menus: entries follow the order in which
        // the windows were made.
        auto b = std::make_unique<TWindow>();
        a.SetTitle("A");
        b->SetTitle("B & B");
        c.SetTitle("C");
        QCOMPARE(WindowEntries(a), QString("[A] C B && B"));
        QCOMPARE(WindowEntries(*b), QString("A C [B && B]"));
        b.reset();
        QCOMPARE(WindowEntries(c), QString("A [C]"));
        // The first window entry in the menu of c is A. Choosing it brings a window to the front
        // that isn't the owner of the menu.
        c.MenuAction("menuWindows")->menu()->actions().at(3)->trigger();
        QCOMPARE(FrontWindow.data(), &a);
    }

    void closingAsks()
    {
        QPointer<TProbeWindow> window = new TProbeWindow;
        window->mayClose = false;
        window->doCommandClose();
        QCOMPARE(window->asked, 1);
        QCOMPARE(WindowList.size(), 1);
        window->mayClose = window->hasNoMemory = true;
        // A new event counts as accepted. If the question fails with an exception, the event still
        // has to end up ignored, or the window would close without an answer; RunForUser turns the
        // exception into the message.
        QCloseEvent event;
        RunForUser([&] { QApplication::sendEvent(window, &event); });
        QVERIFY(!event.isAccepted());
        QCOMPARE(Recorded().messages, QStringList("Out of Memory"));
        window->hasNoMemory = false;
        window->doCommandClose();
        QTRY_VERIFY(!window);
        QCOMPARE(WindowList.size(), 0);
        QVERIFY(!FrontWindow);
    }

    /// A click into the close box while a job lets events through asks and hides the
    /// window at once. It goes after the job, unless that has shown it again; a job that
    /// closes a window itself need not wait.
    void closingWaitsForTheJob()
    {
        QPointer<TProbeWindow> window = new TProbeWindow, shown = new TProbeWindow, own = new TProbeWindow;
        window->show();
        shown->show();
        {
            TJobGuard job;
            // The timer fires inside ProcessEvents, so these two closes come from events let
            // through by the job, unlike the one of own below, which the job calls itself.
            QTimer::singleShot(0, window, [=] {
                window->close();
                shown->close();
            });
            ProcessEvents();
            QVERIFY(window && window->isHidden() && window->asked == 1);
            shown->bringToFront();
            QVERIFY(own->close());
            // Only own has left the list. The window closed by the user is hidden but stays listed
            // while the job may still use it.
            QCOMPARE(WindowList.size(), 2);
        }
        QTRY_VERIFY(!window);
        QVERIFY(shown && shown->isVisible());
    }

    void fullScreenHidesTheToolWindows()
    {
        TFloatingWindow palette("Tools", nullptr);
        palette.show();
        TWindow window;
        window.showFullScreen();
        QTRY_VERIFY(!palette.isVisible());
        // Coming back to the program usually shows the tool windows again; while a window fills
        // the screen they have to stay hidden.
        SetProgramInactive(true);
        SetProgramInactive(false);
        QVERIFY(!palette.isVisible());
        window.showNormal();
        QTRY_VERIFY(palette.isVisible());
    }
};

TAVRO_TEST(TWindowTest)
#include "windowtest.moc"
