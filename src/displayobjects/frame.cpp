/*
 * Paints the swatch as a filled rectangle first, with the border drawn over it afterwards.
 */
#include "displayobjects/frame.h"

#include <QPainter>

void TFrame::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    if (hasFill)
        painter.fillRect(rect(), RGBToColor(fillColor));
    if (hasBorder) {
        painter.setPen(QPen(RGBToColor(borderColor), borderWidth));
        painter.drawRect(rect());
    }
}
