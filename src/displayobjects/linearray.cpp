/*
 * Treats a set of lines as one object by passing drawing, selection and the change of view on to
 * each of them. Hit tests ask the lines in turn until one is hit, and the context menu gives all
 * of them one colour. The casts to TLine rely on AddLine being the way in, as it accepts nothing
 * else.
 */
#include "displayobjects/linearray.h"

#include "core/host.h"
#include "core/paint.h"
#include "displayobjects/line.h"
#include "displayobjects/objectmenu.h"

#include <QColorDialog>
#include <QContextMenuEvent>
#include <QMenu>

#include <algorithm>

TLineArray::TLineArray(const TLineArray &source) : TObject()
{
    for (const TObject *object : source.lines) {
        const auto *const line = static_cast<const TLine *>(object);
        switch (line->typeTag) {
        // The class has to be chosen by tag, since Clone would make a plain line of an arrow or
        // vector.
        case Code("arow"): AddLine(new TArrow(*line)); break;
        case Code("vect"): AddLine(new TLineVector(*line)); break;
        default: AddLine(new TLine(*line)); break;
        }
    }
}

TObject *TLineArray::Clone()
{
    return new TLineArray(*this);
}

void TLineArray::AddLine(TLine *line)
{
    lines.Append(line);
}

void TLineArray::Draw(QPainter *painter)
{
    for (TObject *line : lines)
        line->Draw(painter);
    SetPenColor(painter, StandardColors[1]);
}

bool TLineArray::HitTest(const QPoint &point)
{
    // Runs against the drawing order, so that of overlapping lines the one on top is hit.
    return std::any_of(lines.rbegin(), lines.rend(), [&](TObject *line) { return line->HitTest(point); });
}

void TLineArray::SetSelected(bool select)
{
    selected = select;
    for (TObject *line : lines)
        line->SetSelected(select);
}

void TLineArray::SetWidget(TView *window)
{
    TObject::SetWidget(window);
    for (TObject *line : lines)
        line->SetWidget(window);
}

bool TLineArray::ContextMenu(QContextMenuEvent *event)
{
    QMenu menu;
    menu.addAction(QObject::tr("Set Color"));
    if (!ChooseFromMenu(menu, event->globalPos(), this))
        return true;

    const auto *const newest = static_cast<const TLine *>(lines.NewestItem());
    // The array may be deleted while the dialog runs, so the watch is set up before it and asked
    // before any member is touched again.
    const TObjectWatch watch(this);
    QColorDialog dialog(newest ? RGBToColor(newest->color) : QColor(Qt::black));
    const bool accepted = RunDialog(dialog);
    if (!watch.IsThere())
        return true;
    if (accepted) {
        for (TObject *line : lines)
            static_cast<TLine *>(line)->color = ColorToRGB(dialog.selectedColor());
    }
    SetSelected(false);
    return true;
}
