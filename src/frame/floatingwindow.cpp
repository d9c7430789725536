#include "frame/floatingwindow.h"

#include "core/programstate.h"
#include "frame/focuswatch.h"
#include "frame/keywatch.h"
#include "frame/screen.h"
#include "frame/window.h"
#include "frame/windowlist.h"

#include <QAction>
#include <QApplication>
#include <QCloseEvent>
#include <QDialog>
#include <QKeyEvent>

#include <algorithm>
#include <iterator>
#include <utility>
#include <vector>

namespace {

QVector<TFloatingWindow *> Windows;

/// A dialog opens in the middle of its window, which may lie beneath the floating ones:
/// they would hide a part of it. Without room beside them they go while it is open.
void MoveFromUnderWindows(QDialog *dialog)
{
    const QRect place = dialog->frameGeometry(), screen = AvailableScreenGeometry();
    std::vector<TFloatingWindow *> above;
    std::copy_if(Windows.begin(), Windows.end(), std::back_inserter(above), [&](const TFloatingWindow *window) {
        return window->isVisible() && window->frameGeometry().intersects(place);
    });
    int left = place.left();
    for (const TFloatingWindow *window : above)
        left = std::max(left, window->frameGeometry().right() + 1);
    const bool hasRoom = left + place.width() <= screen.right() + 1;
    if (!hasRoom) {
        left = std::max(std::min(place.left(), screen.right() + 1 - place.width()), screen.left());
        for (TFloatingWindow *window : above)
            window->GiveWayTo(*dialog);
    }
    if (left != place.left())
        SetWindowPosition(dialog, {left, place.top()});
}

void BringDocumentToFront()
{
    TWindow *const document = FrontWindow ? nullptr : TFocusWatch::LastDocument();
    if (document)
        document->bringToFront();
}

class TDialogWatch : public QObject {
public:
    using QObject::QObject;
    bool eventFilter(QObject *watched, QEvent *event) override
    {
        if (event->type() != QEvent::Show && event->type() != QEvent::Hide)
            return false;
        auto *const dialog = qobject_cast<QDialog *>(watched);
        if (!dialog || !dialog->isModal())
            return false;
        if (event->type() == QEvent::Hide)
            ShowOrHideToolWindows();
        else // has no place before it is shown
            QTimer::singleShot(0, dialog, [dialog] { MoveFromUnderWindows(dialog); });
        return false;
    }
};

} // namespace

TFloatingWindow::TFloatingWindow(const QString &title, QWidget *parent)
    : QWidget(parent, Qt::Tool | Qt::CustomizeWindowHint | Qt::WindowTitleHint | Qt::WindowStaysOnTopHint),
      mAbove(Windows.isEmpty() ? nullptr : Windows.last())
{
    setWindowTitle(title);
    setAttribute(Qt::WA_ShowWithoutActivating);
    // KDE shows only one utility window of a program. Elsewhere closed windows would leave the keyboard to a dialog.
    if (qEnvironmentVariable("XDG_CURRENT_DESKTOP").split(':').contains("KDE"))
        setAttribute(Qt::WA_X11NetWmWindowTypeDialog);
    setAttribute(Qt::WA_AlwaysShowToolTips); // else those of active windows only
    setAttribute(Qt::WA_QuitOnClose, false);
    mPlacing.setInterval(20);
    connect(&mPlacing, &QTimer::timeout, this, &TFloatingWindow::Place);
    if (mAbove) {
        StandBelow(mAbove);
    } else {
        move(OnMainScreen(2, 30));
        qApp->installEventFilter(new TDialogWatch(this));
    }
    Windows.append(this);
}

TFloatingWindow::~TFloatingWindow()
{
    Windows.removeOne(this);
}

const QVector<TFloatingWindow *> &TFloatingWindow::All()
{
    return Windows;
}

void TFloatingWindow::GiveWayTo(const QDialog &dialog)
{
    mGivesWayTo = &dialog;
    hide();
}

bool TFloatingWindow::GivesWay() const
{
    return mGivesWayTo && mGivesWayTo->isVisible();
}

void TFloatingWindow::closeEvent(QCloseEvent *event)
{
    event->setAccepted(Quitting);
}

void TFloatingWindow::keyPressEvent(QKeyEvent *event)
{
    event->ignore();
    BringDocumentToFront();
    if (!FrontWindow)
        return;
    // Shortcuts work in the active window only.
    const QKeySequence keys(event->key() | int(event->modifiers()));
    for (QAction *action : FrontWindow->findChildren<QAction *>()) {
        if (action->isEnabled() && action->shortcuts().contains(keys)) {
            event->accept();
            if (TKeyWatch::IsHeld() && !action->autoRepeat())
                return;
            action->trigger();
            // After a window was closed another one comes to the front, as it would have
            // if the closed one had been active.
            BringDocumentToFront();
            return;
        }
    }
    QApplication::sendEvent(FrontWindow->CommandView()->Widget(), event);
}

void TFloatingWindow::keyReleaseEvent(QKeyEvent *event)
{
    event->ignore();
    if (FrontWindow)
        QApplication::sendEvent(FrontWindow->CommandView()->Widget(), event);
}

void TFloatingWindow::StandBelow(const QWidget *other)
{
    move(other->frameGeometry().left(), other->frameGeometry().bottom() + 1);
}

void TFloatingWindow::showEvent(QShowEvent *event)
{
    QWidget::showEvent(event);
    if (!std::exchange(mPlaced, true) && mAbove)
        mPlacing.start();
}

/// Window managers tell how high title bars are some time after a window was shown, and some
/// never.
void TFloatingWindow::Place()
{
    const auto hasFrame = [](const QWidget &window) { return window.frameGeometry() != window.geometry(); };
    constexpr int kMostTries = 50;
    const bool isThere = Windows.contains(mAbove);
    const bool isKnown = isThere && !mAbove->mPlacing.isActive() && hasFrame(*mAbove) && hasFrame(*this);
    if (isThere && !isKnown && ++mTries < kMostTries)
        return;
    mPlacing.stop();
    if (!isThere)
        return;
    StandBelow(mAbove);
    const int below = frameGeometry().bottom() - AvailableScreenGeometry().bottom();
    if (below > 0)
        setFixedHeight(std::max(height() - below, 1));
}
