#include "frame/focuswatch.h"

#include "core/programstate.h"
#include "frame/floatingwindow.h"
#include "frame/window.h"
#include "frame/windowlist.h"

#include <QApplication>
#include <QEvent>
#include <QWindow>

#include <xcb/xcb.h>

#include <algorithm>
#include <cstdlib>
#include <memory>
#include <vector>

namespace {

struct TStay {
    QPointer<QObject> place; ///< a window, or the application for all other programs
    bool isDocument; ///< known when the window has gone, too
};

/// Each place once, in the order in which they had the keyboard last.
std::vector<TStay> Stays;

bool IsOnScreen(const QWidget *window)
{
    return window && window->isVisible() && !window->isMinimized();
}

void Forget(const QObject &place)
{
    Stays.erase(std::remove_if(Stays.begin(), Stays.end(),
                               [&](const TStay &stay) { return !stay.place || stay.place == &place; }),
                Stays.end());
}

void Remember(QObject &place)
{
    Forget(place);
    Stays.push_back({&place, qobject_cast<TWindow *>(&place) != nullptr});
}

/// Who closes a dialog may go on in a tool window, as with a number that he was typing there. A
/// closed document leaves the keyboard to the next one. None when he was in another program.
QWidget *Heir()
{
    for (auto stay = Stays.rbegin(); stay != Stays.rend() && !stay->isDocument; ++stay) {
        auto *const window = qobject_cast<QWidget *>(stay->place);
        if (stay->place == qApp || IsOnScreen(window))
            return window;
    }
    return TFocusWatch::LastDocument();
}

template<typename T>
auto Owned(T *answer)
{
    return std::unique_ptr<T, decltype(&std::free)>(answer, &std::free);
}

/// Asks the screen: the toolkit tells it a little later, and by then a script has opened its next image.
bool IsOtherProgramActive()
{
    static xcb_connection_t *const screen =
        QGuiApplication::platformName() == "xcb" ? xcb_connect(nullptr, nullptr) : nullptr;
    const xcb_setup_t *const setup = screen ? xcb_get_setup(screen) : nullptr;
    const QWindow *const ours = QGuiApplication::focusWindow();
    if (!setup || !ours)
        return false;
    const auto named = xcb_intern_atom(screen, 1, 18, "_NET_ACTIVE_WINDOW");
    const auto name = Owned(xcb_intern_atom_reply(screen, named, nullptr));
    const auto question = xcb_get_property(screen, 0, xcb_setup_roots_iterator(setup).data->root,
                                           name ? name->atom : 0, XCB_ATOM_WINDOW, 0, 1);
    const auto answer = Owned(xcb_get_property_reply(screen, question, nullptr));
    const bool isKnown = answer && xcb_get_property_value_length(answer.get()) == sizeof(xcb_window_t);
    const auto active = isKnown ? *static_cast<xcb_window_t *>(xcb_get_property_value(answer.get())) : 0;
    // All windows of a program have the same number but for these bits.
    return active != 0 && ((active ^ ours->winId()) & ~setup->resource_id_mask) != 0;
}

void GiveKeyboard(QWidget &clicked)
{
    const QWindow *const handle = clicked.windowHandle();
    const bool refuses = handle && handle->flags().testFlag(Qt::WindowDoesNotAcceptFocus);
    // While a script prints, its log is raised quietly all the time, but a click there wants to copy.
    if (auto *const document = qobject_cast<TWindow *>(&clicked); document && refuses) {
        Remember(clicked);
        document->bringToFront();
    }
    // The keyboard comes before the press of the mouse, and may have been handed on.
    if (qobject_cast<TFloatingWindow *>(&clicked) && !refuses && !Stays.empty() && Stays.back().place != &clicked)
        clicked.activateWindow();
}

} // namespace

TFocusWatch::TFocusWatch(QObject *application) : QObject(application)
{
    mHandOn.setSingleShot(true);
    connect(&mHandOn, &QTimer::timeout, this, [this] {
        mSinceHandOn.start();
        if (QWidget *const heir = Heir()) {
            Remember(*heir);
            heir->activateWindow();
        } else if (auto *const chosen = qobject_cast<TWindow *>(QApplication::activeWindow()); IsOnScreen(chosen)) {
            Remember(*chosen); // by the window manager, meanwhile
        } else {
            SetProgramInactive(true); // else it chooses a tool window
        }
    });
    connect(qApp, &QGuiApplication::applicationStateChanged, this, [](Qt::ApplicationState state) {
        if (state == Qt::ApplicationInactive)
            Remember(*qApp);
    });
    application->installEventFilter(this);
}

bool TFocusWatch::IsElsewhere()
{
    if (IsOtherProgramActive())
        Remember(*qApp);
    return !Stays.empty() && Stays.back().place == qApp;
}

bool TFocusWatch::eventFilter(QObject *watched, QEvent *event)
{
    if (!watched->isWidgetType())
        return false;
    auto &widget = *static_cast<QWidget *>(watched);
    switch (event->type()) {
    case QEvent::MouseButtonPress:
        mHandOn.stop();
        mSinceHandOn.invalidate();
        GiveKeyboard(*widget.window());
        break;
    case QEvent::WindowActivate:
        if (&widget == QApplication::activeWindow())
            Activated(widget);
        break;
    case QEvent::Show:
        if ((widget.windowType() == Qt::Window || widget.windowType() == Qt::Dialog) && !event->spontaneous()
            && !widget.testAttribute(Qt::WA_ShowWithoutActivating))
            Remember(widget); // what a closed dialog has asked for
        break;
    case QEvent::Hide:
        // Not while people type in another program.
        if (!widget.isWindow() || !widget.windowHandle() || widget.windowHandle() != QGuiApplication::focusWindow())
            break;
        if (event->spontaneous() || !qobject_cast<TWindow *>(&widget)) // no document has closed
            Forget(widget);
        mHandOn.start(0); // its document may close with it
        break;
    default:
        break;
    }
    return false;
}

void TFocusWatch::Activated(QWidget &window)
{
    constexpr int kLongest = 100; // ms; then window managers have made their own choice
    if (mHandOn.isActive())
        return;
    const bool isSettled = !mSinceHandOn.isValid() || mSinceHandOn.hasExpired(kLongest);
    if (!isSettled && qobject_cast<TFloatingWindow *>(&window) && Heir() != &window)
        mHandOn.start(0);
    else
        Remember(window);
}

TWindow *TFocusWatch::LastDocument()
{
    if (IsOnScreen(FrontWindow))
        return FrontWindow;
    for (auto stay = Stays.rbegin(); stay != Stays.rend(); ++stay)
        if (auto *const document = qobject_cast<TWindow *>(stay->place); IsOnScreen(document))
            return document;
    // Window managers pass over those that open in quick succession.
    const auto last = std::find_if(WindowList.rbegin(), WindowList.rend(), IsOnScreen);
    return last == WindowList.rend() ? nullptr : *last;
}
