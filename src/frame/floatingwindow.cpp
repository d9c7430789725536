#include "frame/floatingwindow.h"

#include "core/programstate.h"
#include "frame/window.h"
#include "frame/windowlist.h"

#include <QAction>
#include <QApplication>
#include <QCloseEvent>
#include <QDialog>
#include <QKeyEvent>
#include <QTimer>

#include <algorithm>

namespace {

QVector<TFloatingWindow *> Windows;

/// A dialog opens in the middle of its window, which may lie beneath the floating ones:
/// they would hide a part of it.
void MoveFromUnderWindows(QDialog *dialog)
{
    const QRect place = dialog->frameGeometry();
    int left = place.left();
    for (const TFloatingWindow *window : Windows)
        if (window->isVisible() && window->frameGeometry().intersects(place))
            left = std::max(left, window->frameGeometry().right() + 1);
    const int last = AvailableScreenGeometry().right() - place.width();
    if (left != place.left() && left <= last)
        dialog->move(left, place.top());
}

class TDialogWatch : public QObject {
public:
    using QObject::QObject;
    bool eventFilter(QObject *watched, QEvent *event) override
    {
        auto *const dialog = event->type() == QEvent::Show ? qobject_cast<QDialog *>(watched) : nullptr;
        if (dialog && dialog->isModal()) // has no place before it is shown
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
    setAttribute(Qt::WA_QuitOnClose, false);
    if (mAbove) {
        StandBelow(mAbove);
    } else {
        move(2, 30);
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

void TFloatingWindow::UseSmallFont()
{
    QFont small = font();
    small.setPointSize(8);
    setFont(small);
    // With a style sheet, as the dark look has one, children don't inherit a font.
    for (QWidget *child : findChildren<QWidget *>())
        child->setFont(small);
}

void TFloatingWindow::closeEvent(QCloseEvent *event)
{
    event->setAccepted(Quitting);
}

void TFloatingWindow::keyPressEvent(QKeyEvent *event)
{
    event->ignore();
    if (!FrontWindow)
        return;
    // Shortcuts work in the active window only.
    const QKeySequence keys(event->key() | int(event->modifiers()));
    for (QAction *action : FrontWindow->findChildren<QAction *>()) {
        if (action->isEnabled() && action->shortcuts().contains(keys)) {
            event->accept();
            action->trigger();
            // After a window was closed another one comes to the front, as it would have
            // if the closed one had been active.
            if (!FrontWindow && !WindowList.isEmpty())
                WindowList.last()->bringToFront();
            return;
        }
    }
    QApplication::sendEvent(FrontWindow, event);
}

void TFloatingWindow::keyReleaseEvent(QKeyEvent *event)
{
    event->ignore();
    if (FrontWindow)
        QApplication::sendEvent(FrontWindow, event);
}

void TFloatingWindow::StandBelow(const QWidget *other)
{
    move(other->frameGeometry().left(), other->frameGeometry().bottom() + 1);
}

void TFloatingWindow::paintEvent(QPaintEvent *event)
{
    QWidget::paintEvent(event);
    if (mPlaced)
        return;
    mPlaced = true;
    // Only now is the height of the title bar above known.
    const auto place = [this] {
        if (Windows.contains(mAbove))
            StandBelow(mAbove);
    };
    QMetaObject::invokeMethod(this, place, Qt::QueuedConnection);
}
