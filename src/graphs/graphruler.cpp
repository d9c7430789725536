/*
 * Draws a ruler over a graph and lets the user drag it. Its ends are kept as data values and
 * turned into pixels for drawing and hit tests, so they stay on the data when the axes change. A
 * press runs HitTest, which leaves dragMode and mAnchor for the moves that follow; each move then
 * ends in Changed, which marks the trace, shows the info and repaints. The view has to be set
 * before the rest, since it supplies the plot.
 */
#include "graphs/graphruler.h"

#include "core/host.h"
#include "core/numbers.h"
#include "core/paint.h"
#include "displayobjects/peak.h"
#include "documents/imagefunctions.h"
#include "graphs/graphwidget.h"
#include "graphs/graphwindow.h"

#include <QMouseEvent>
#include <QPainter>

#include <algorithm>

namespace {

// Screen pixels, so the reach stays the same at any zoom.
constexpr int kHandleReach = 6, kBodyReach = 4;
const FRGBColor kHandleColor{0, 1, 0, 1};

} // namespace

TGraphRuler::TGraphRuler(const QPoint &point, TView *view, const FRGBColor &color) : lineColor(color)
{
    typeTag = Code("RulR");
    CreateInfo("Ruler");
    // Has to come before DataX, which needs both the widget and the plot.
    TGraphRuler::SetWidget(view);
    mPlot->UnmarkTrace();
    firstX = secondX = mAnchor = DataX(point.x());
    // Both ends start at the press, and the next move takes the second with it.
    dragMode = kEndPoint;
}

void TGraphRuler::SetWidget(TView *view)
{
    TObject::SetWidget(view);
    if (auto *const window = dynamic_cast<TGraphWindow *>(view))
        mPlot = &window->plot;
    else
        mPlot = view ? &dynamic_cast<TGraphWidget &>(*view).plot : nullptr;
}

double TGraphRuler::DataX(double pixel) const
{
    double x = pixel, y = 0;
    widget->PixelToData(x, y);
    // The inner max keeps the bounds in order for an empty extent, as std::clamp requires; the
    // result is then its min.
    return std::clamp(x, mPlot->xExtent.min, std::max(mPlot->xExtent.min, mPlot->xExtent.max));
}

DPoint TGraphRuler::EndOnScreen(double x) const
{
    // Nine tenths up the y axis, whatever the curve does: 180 on an axis from 0 to 200.
    DPoint place(x, mPlot->yAxis.min + 0.9 * mPlot->yAxis.Span());
    widget->DataToPixel(place.x, place.y);
    return place;
}

double TGraphRuler::Length() const
{
    // Copies, because ReadCurve moves them to samples while the ends stay where they were dragged.
    double first = firstX, second = secondX, value;
    mPlot->ReadCurve(first, value);
    mPlot->ReadCurve(second, value);
    return std::abs(second - first);
}

/// Lengths of images are told in pixels too. Other units only have their own.
QString TGraphRuler::LengthText(bool isLabel) const
{
    const QString unitX = mPlot->XUnit();
    const int unit = UnitNamed(unitX).value_or(kPixels);
    const double length = Length();
    if (unit >= kAngstrom && unit <= kPerNanometre) {
        static constexpr struct {
            const char *name;
            int labelDecimals, infoDecimals;
        } kUnits[] = {{"A", 2, 2}, {"nm", 3, 3}, {"1/Px", 3, 2}, {"1/A", 3, 2}, {"1/nm", 4, 2}};
        // The difference is the index, so the rows have to keep the order of the unit constants
        // from kAngstrom to kPerNanometre.
        const auto &[name, labelDecimals, infoDecimals] = kUnits[unit - kAngstrom];
        // A length of 12.5 nm at a sampling of 0.5 makes the label "12.500 nm (25.0 Px)"; the info
        // text leaves out the space before the bracket.
        return QString("%1 %2%3(%4 Px)")
            .arg(length, 0, 'f', isLabel ? labelDecimals : infoDecimals)
            .arg(name, isLabel ? " " : "")
            .arg(length / PeakSampling(widget), 0, 'f', 1);
    }
    const QString name = unitX == "Pixels" ? "Px" : unitX;
    // A count of samples is a whole number, and trimming drops the space that an empty unit
    // leaves.
    return mPlot->CountsSamples() ? (QString::number(RoundToInt(length)) + ' ' + name).trimmed()
                                 : ValueWithUnit(length, 1, name);
}

QString TGraphRuler::GetInfoText()
{
    return "Ruler:\nL=" + LengthText(false);
}

void TGraphRuler::Draw(QPainter *painter)
{
    const QRect frame = widget->GetViewRect();
    const DPoint first = EndOnScreen(firstX), second = EndOnScreen(secondX);
    // Sorted, since the second end may be dragged past the first.
    const int y = int(first.y), left = int(std::min(first.x, second.x)), right = int(std::max(first.x, second.x));
    // Filled first, so that lines and text lie above it.
    if (filled)
        painter->fillRect(QRect(left, frame.top(), right - left, frame.height()), fillColor);
    painter->setPen(RGBToColor(lineColor));
    for (const int x : {left, right})
        painter->drawLine(x, frame.top(), x, frame.bottom());
    painter->drawLine(left, y, right, y);
    for (const int side : {-4, 4}) {
        painter->drawLine(left, y, left + 8, y + side);
        painter->drawLine(right, y, right - 8, y + side);
    }
    painter->setPen(Qt::red);
    const QFont before = painter->font();
    QFont font = PlotFont(12);
    font.setBold(true);
    painter->setFont(font);
    const QString text = LengthText(true);
    // The baseline is raised by the descent, so that letters reaching below it still keep 5 pixels
    // from the line.
    const int aboveArrows = y - 5 - QFontMetrics(painter->font()).descent();
    DrawTextOnGround(painter, (left + right) / 2 - TextWidth(painter, text) / 2, aboveArrows, text);
    painter->setFont(before);
    // The first end is drawn last and lies on top, which suits HitTestHandle: it prefers the first
    // where both are hit.
    if (selected)
        for (const DPoint &end : {second, first})
            FillRect(painter, QRect(int(end.x) - 3, int(end.y) - 3, 6, 6), kHandleColor);
    painter->setPen(Qt::black);
}

// --- input

bool TGraphRuler::HitTestHandle(const QPoint &point)
{
    const auto hits = [&](double x) {
        const DPoint end = EndOnScreen(x);
        return std::abs(end.x - point.x()) <= kHandleReach && std::abs(end.y - point.y()) <= kHandleReach;
    };
    const bool hitsFirst = hits(firstX);
    if (!hitsFirst && !hits(secondX))
        return false;
    dragMode = hitsFirst ? kStartPoint : kEndPoint;
    return true;
}

bool TGraphRuler::HitTest(const QPoint &point)
{
    // A miss leaves kNone, so that later moves do nothing.
    dragMode = kNone;
    if (HitTestHandle(point))
        return true;
    const DPoint first = EndOnScreen(firstX), second = EndOnScreen(secondX);
    // The line between the ends can be grabbed up to 4 pixels above or below; both ends have the
    // same height, so one is enough to compare.
    if (point.x() < std::min(first.x, second.x) || point.x() > std::max(first.x, second.x)
        || std::abs(point.y() - first.y) > kBodyReach)
        return false;
    mAnchor = DataX(point.x());
    dragMode = kMove;
    return true;
}

bool TGraphRuler::MousePress(QMouseEvent *event, int)
{
    // Before the hit test, because SetSelected marks the trace again after a hit and leaves it
    // unmarked after a miss.
    mPlot->UnmarkTrace();
    SetSelected(HitTest(event->pos()));
    return true;
}

bool TGraphRuler::MouseMove(QMouseEvent *event, int)
{
    const double x = DataX(event->pos().x());
    switch (dragMode) {
    case kNone:
        return false;
    case kMove:
        MoveFirstTo(firstX + x - mAnchor);
        // Each move adds only the way since the last one: with the anchor at 10, a pointer at 12
        // shifts the ruler by 2. A ruler stopped at the edge thus follows as soon as the pointer
        // turns back.
        mAnchor = x;
        break;
    case kStartPoint:
        firstX = x;
        break;
    case kEndPoint:
        secondX = x;
        break;
    }
    Changed();
    return true;
}

void TGraphRuler::MoveFirstTo(double newFirst)
{
    // Both ends stay on the data.
    const double length = secondX - firstX;
    // The length is negative when the second end lies on the left. With data from 0 to 100 and
    // ends at 30 and 10 it is -20, so the first end may go from 20 to 100.
    const double least = mPlot->xExtent.min - std::min(length, 0.0);
    const double greatest = mPlot->xExtent.max - std::max(length, 0.0);
    // A ruler longer than the data would put greatest below least; it then stays at least.
    firstX = std::clamp(newFirst, least, std::max(least, greatest));
    secondX = firstX + length;
}

void TGraphRuler::MoveBy(int dx, int)
{
    if (dx == 0)
        return;
    // Two pixels dx apart are converted and subtracted, so the origin of the axis drops out.
    double from = 0, to = dx, y = 0;
    widget->PixelToData(from, y);
    widget->PixelToData(to, y);
    MoveFirstTo(firstX + to - from);
    Changed();
}

void TGraphRuler::Changed()
{
    // Reads the ends as they are now, so callers move them first.
    mPlot->MarkTrace(firstX, secondX);
    ShowInfoOfObject(this);
    Update();
}

void TGraphRuler::SetSelected(bool isSelected)
{
    // Deselecting leaves the mark on the trace; MousePress removes it beforehand.
    selected = isSelected;
    if (isSelected)
        mPlot->MarkTrace(firstX, secondX);
}
