#include "frame/floatingwindow.h"

#include "core/programstate.h"

#include <QCloseEvent>

namespace {
QVector<TFloatingWindow *> Windows;
}

TFloatingWindow::TFloatingWindow(const QString &title, QWidget *parent)
    : QWidget(parent, Qt::Tool | Qt::CustomizeWindowHint | Qt::WindowTitleHint | Qt::WindowStaysOnTopHint),
      mAbove(Windows.isEmpty() ? nullptr : Windows.last())
{
    setWindowTitle(title);
    setAttribute(Qt::WA_ShowWithoutActivating);
    setAttribute(Qt::WA_QuitOnClose, false);
    if (mAbove)
        StandBelow(mAbove);
    else
        move(2, 30);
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
