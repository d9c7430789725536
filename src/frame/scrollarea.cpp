#include "frame/scrollarea.h"

#include "frame/screen.h"

#include <QScrollBar>

/// On screens scaled to 150 %, say, a window may come out a pixel smaller than it asks for, and each bar takes the
/// room that makes the other one necessary.
static constexpr QSize kSpare(1, 1);

TScrollArea::TScrollArea(QWidget *content, TLeast least) : mLeast(least)
{
    setWidgetResizable(true);
    setFrameShape(QFrame::NoFrame);
    setFocusPolicy(Qt::NoFocus); // typing begins in the first field
    setWidget(content);
}

QSize TScrollArea::sizeHint() const
{
    return widget()->sizeHint() + kSpare;
}

QSize TScrollArea::minimumSizeHint() const
{
    if (mLeast == kSmall)
        return QScrollArea::minimumSizeHint();
    // Title bar, buttons and margins stand around it. One bar takes room from the other side.
    const QSize room = AvailableScreenSize() - QSize(40, 120), whole = widget()->minimumSizeHint();
    const int bar = verticalScrollBar()->sizeHint().width();
    const QSize bars(whole.height() > room.height() ? bar : 0, whole.width() > room.width() ? bar : 0);
    return (whole + bars + kSpare).boundedTo(room);
}
