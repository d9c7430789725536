#include "frame/scrollarea.h"

#include "frame/screen.h"

#include <QScrollBar>

TScrollArea::TScrollArea(QWidget *content, TLeast least) : mLeast(least)
{
    setWidgetResizable(true);
    setFrameShape(QFrame::NoFrame);
    setFocusPolicy(Qt::NoFocus); // typing begins in the first field
    setWidget(content);
}

QSize TScrollArea::sizeHint() const
{
    return widget()->sizeHint();
}

QSize TScrollArea::minimumSizeHint() const
{
    if (mLeast == kSmall)
        return QScrollArea::minimumSizeHint();
    // Title bar, buttons and margins stand around it. One bar takes room from the other side.
    const QSize room = AvailableScreenSize() - QSize(40, 120), whole = widget()->minimumSizeHint();
    const int bar = verticalScrollBar()->sizeHint().width();
    const QSize bars(whole.height() > room.height() ? bar : 0, whole.width() > room.width() ? bar : 0);
    return (whole + bars).boundedTo(room);
}
