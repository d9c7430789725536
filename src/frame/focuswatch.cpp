#include "frame/focuswatch.h"

#include "core/programstate.h"
#include "frame/floatingwindow.h"
#include "frame/window.h"

#include <QApplication>
#include <QCursor>
#include <QEvent>
#include <QWindow>

#include <algorithm>
#include <vector>

namespace {

struct TStay {
    QPointer<QWidget> window;
    bool isDocument; ///< known when the window has gone, too
};

/// Each window once, in the order in which they had the keyboard last.
std::vector<TStay> Stays;

bool IsOnScreen(const QWidget *window)
{
    return window && window->isVisible() && !window->isMinimized();
}

/// Who closes a dialog may go on in a tool window, as with a number that he was typing there. A
/// closed document leaves the keyboard to the next one.
QWidget *PlaceBefore()
{
    for (auto stay = Stays.rbegin(); stay != Stays.rend(); ++stay) {
        if (IsOnScreen(stay->window))
            return stay->window;
        if (stay->isDocument)
            break;
    }
    return TFocusWatch::LastDocument();
}

/// While a script prints, its log is raised quietly all the time, but a click there wants to copy.
void GiveKeyboard(QWidget &clicked)
{
    auto *const document = qobject_cast<TWindow *>(&clicked);
    const QWindow *const handle = clicked.windowHandle();
    if (document && handle && handle->flags().testFlag(Qt::WindowDoesNotAcceptFocus))
        document->bringToFront();
}

} // namespace

TFocusWatch::TFocusWatch(QObject *application) : QObject(application)
{
    mHandOn.setSingleShot(true);
    connect(&mHandOn, &QTimer::timeout, this, [this] {
        // What the closed dialog has asked for may have opened by now.
        if (qobject_cast<TWindow *>(mHeir) && IsOnScreen(FrontWindow))
            mHeir = FrontWindow;
        if (IsOnScreen(mHeir))
            mHeir->activateWindow();
    });
    application->installEventFilter(this);
}

bool TFocusWatch::eventFilter(QObject *watched, QEvent *event)
{
    if (event->type() == QEvent::MouseButtonPress) {
        mHandOn.stop();
        if (watched->isWidgetType())
            GiveKeyboard(*static_cast<QWidget *>(watched)->window());
    } else if (event->type() == QEvent::WindowActivate && watched == QApplication::activeWindow()) {
        Activated(*static_cast<QWidget *>(watched));
    }
    return false;
}

void TFocusWatch::Activated(QWidget &window)
{
    mHandOn.stop();
    const bool hasClosed = !Stays.empty() && !IsOnScreen(Stays.back().window);
    if (hasClosed && qobject_cast<TFloatingWindow *>(&window)) {
        // The keyboard comes before the press of a mouse that asks for it.
        constexpr int kLongest = 150; // ms
        mHeir = PlaceBefore();
        if (mHeir != &window)
            mHandOn.start(window.frameGeometry().contains(QCursor::pos()) ? kLongest : 0);
    }
    Stays.erase(std::remove_if(Stays.begin(), Stays.end(),
                               [&](const TStay &stay) { return !stay.window || stay.window == &window; }),
                Stays.end());
    Stays.push_back({&window, qobject_cast<TWindow *>(&window) != nullptr});
}

TWindow *TFocusWatch::LastDocument()
{
    for (auto stay = Stays.rbegin(); stay != Stays.rend(); ++stay)
        if (auto *const document = qobject_cast<TWindow *>(stay->window.data()); IsOnScreen(document))
            return document;
    // Window managers pass over those that open in quick succession.
    const auto last = std::find_if(WindowList.rbegin(), WindowList.rend(), IsOnScreen);
    return last == WindowList.rend() ? nullptr : *last;
}
