/*
 * A tool button filled with its colour; a click opens a colour dialog just below it.
 */
#include "frame/colorbutton.h"

#include "core/geometry.h"
#include "core/host.h"

#include <QColorDialog>
#include <QPainter>

TColorButton::TColorButton(QWidget *parent) : QToolButton(parent)
{
    connect(this, &QToolButton::clicked, this, &TColorButton::doClicked);
}

void TColorButton::SetColor(const FRGBColor &newColor)
{
    color = RGBToColor({newColor.red, newColor.green, newColor.blue, 1});
}

void TColorButton::doClicked()
{
    QColorDialog dialog(color, this);
    dialog.move(mapToGlobal({0, height()}));
    if (RunDialog(dialog))
        color = dialog.selectedColor();
    // Also reached after a cancel, so modified may carry the same colour as before.
    update();
    emit modified(color);
}

void TColorButton::paintEvent(QPaintEvent *event)
{
    QToolButton::paintEvent(event);
    QPainter painter(this);
    painter.fillRect(rect(), isEnabled() ? color : color.lighter(125));
    painter.setPen(Qt::gray);
    // The outline ends one pixel before the right and lower edges: at a width of 20 its right line
    // is in column 18 of 0 to 19.
    painter.drawRect(0, 0, width() - 2, height() - 2);
}
