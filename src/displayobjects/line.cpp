/*
 * Draws a straight segment over an image, lets the mouse drag it and puts its length and angle
 * into text; rulers, arrows and vectors vary this. The ends are kept in image pixels, and
 * SyncScreenPoints derives the screen points and the bounds from them, so it has to run before
 * those are used. A first press or a hit test sets dragMode and anchor, and MouseMove goes by
 * these two: DragEnd spans the line from anchor to the mouse, Move shifts it whole. Both leave the
 * ends alone when the result would lie outside the limits.
 */
#include "displayobjects/line.h"

#include "core/host.h"
#include "core/numbers.h"
#include "core/paint.h"
#include "displayobjects/handles.h"
#include "documents/image.h"
#include "documents/imagefunctions.h"

#include <QMouseEvent>
#include <QPainter>

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

constexpr double kShortestArrow = 5; // image pixels; shorter ones have no head

/// Of the unit codes.
constexpr const char *kUnits[6] = {"", "A", "nm", "1/Px", "1/A", "1/nm"};

/// Follows the mouse along the horizontal, the vertical or a diagonal.
DPoint Constrained(const DPoint &point, const DPoint &fixed)
{
    const DPoint way = point - fixed;
    const double slope = std::abs(way.y / way.x);
    // Without a horizontal part the division gives infinity, or NaN when the mouse is on the fixed
    // point. Comparisons with NaN are false, so zero needs its own test.
    if (way.x == 0 || slope > 1.5)
        return {fixed.x, point.y};
    if (slope < 0.5)
        return {point.x, fixed.y};
    // The diagonal takes its size from x and only its sign from y: fixed (10, 10) and mouse (30,
    // -6) give the way (20, -16), slope 0.8, and the point (30, -10).
    return {point.x, fixed.y + std::copysign(way.x, way.y)};
}

} // namespace

TLine::TLine(const QPoint &point, TView *view, const FRGBColor &color, const DRect *limits)
    : TObject(view), color(color)
{
    // Has to come before BeginAt, which places the start by Limits().
    if (limits)
        mOwnLimits = *limits;
    BeginAt(point);
}

TLine::TLine(const QPoint &point, TImage *owner)
    : TObject(owner->widget), color(StandardColors[2])
{
    ownerObject = owner;
    BeginAt(point);
}

TLine::TLine(int x1, int y1, int x2, int y2, TView *view, const DRect *limits)
    : TObject(view), imageStart(x1, y1), imageEnd(x2, y2)
{
    if (limits)
        mOwnLimits = *limits;
    typeTag = Code("line");
    CreateInfo("Line");
    hasExtent = selected = !IsEmpty();
    SyncScreenPoints();
}

// The copy gets no mOwnLimits, so Limits() falls back to the picture. Its tag is that of a plain
// line whatever the source was; derived constructors replace it afterwards.
TLine::TLine(const TLine &source)
    : TObject(source), imageStart(source.imageStart), imageEnd(source.imageEnd),
      screenStart(source.screenStart), screenEnd(source.screenEnd), penWidth(source.penWidth),
      color(source.color)
{
    typeTag = Code("line");
    CreateInfo("Line");
    hasExtent = source.hasExtent;
}

TObject *TLine::Clone()
{
    return new TLine(*this);
}

void TLine::BeginAt(const QPoint &point)
{
    typeTag = Code("line");
    CreateInfo("Line");
    // The press counts as a grip on the end, so the next MouseMove goes straight to DragEnd with
    // the start as its anchor.
    dragMode = kEndPoint;
    // A press beside the picture begins at its edge.
    const TMapping mapping = Mapping();
    anchor = NearestWithin(Limits(), mapping.ToImage(DPoint(point)), mapping);
    imageStart = imageEnd = anchor;
    SyncScreenPoints();
}

// --- geometry

void TLine::SyncScreenPoints()
{
    screenStart = imageStart;
    screenEnd = imageEnd;
    ImageToScreen(screenStart);
    ImageToScreen(screenEnd);
    // The braces matter: for a list, minmax returns values, while with two arguments it would
    // return references to temporaries that are gone by the next line.
    const auto [left, right] = std::minmax({int(screenStart.x), int(screenEnd.x)});
    const auto [top, bottom] = std::minmax({int(screenStart.y), int(screenEnd.y)});
    // The margin leaves room around a thin line: ends at x = 50.7 and 20.2 give 20 and 50, and
    // bounds from 16 to 54.
    bounds.setCoords(left - 4, top - 4, right + 4, bottom + 4);
}

DRect TLine::Limits()
{
    // Own limits are in screen pixels and are converted at each call, so in the image they change
    // with the mapping.
    return mOwnLimits ? Mapping().ToImage(*mOwnLimits) : PictureRect(widget);
}

float TLine::GetLength()
{
    const TImage *const image = MeasuredImage();
    const DPoint way = imageEnd - imageStart;
    return float(image ? LengthInPixels(*image, way) : Length(way));
}

// The direction of drawing doesn't matter, as a way to the left is turned round first. Image y
// grows downwards, hence the minus: without calibration (-10, 10) becomes (10, -10), atan2 gives
// -45 and the result is 45. A line without length counts as vertical, 90.
float TLine::GetAngle()
{
    DPoint way = WayInUnits();
    if (way.x < 0)
        way = {-way.x, -way.y};
    if (way.x == 0)
        return 90;
    // Zero is returned by itself because the negation would turn it into -0, which prints with a
    // sign.
    return way.y == 0 ? 0 : float(-std::atan2(way.y, way.x) * DegreesPerRadian);
}

// --- hit tests and drags

bool TLine::HitTestHandle(const QPoint &point)
{
    SyncScreenPoints();
    // The start is tested first, so it wins where both handles overlap. The opposite end becomes
    // the anchor.
    if (IsOnHandle(point, screenStart)) {
        dragMode = kStartPoint;
        anchor = imageEnd;
        return true;
    }
    if (IsOnHandle(point, screenEnd)) {
        dragMode = kEndPoint;
        anchor = imageStart;
        return true;
    }
    return false;
}

bool TLine::HitTest(const QPoint &point)
{
    // HitTestHandle leaves dragMode alone on a miss, so it is cleared here; otherwise an earlier
    // drag would go on after a press beside the line.
    dragMode = kNone;
    SyncScreenPoints();
    if (HitTestHandle(point))
        return true;
    if (!IsPointNearSegment(DPoint(point), screenStart, screenEnd))
        return false;
    dragMode = kMove;
    anchor = DPoint(point);
    ScreenToImage(anchor);
    return true;
}

bool TLine::MousePress(QMouseEvent *event, int)
{
    selected = HitTest(event->pos());
    return false;
}

bool TLine::MouseMove(QMouseEvent *event, int)
{
    if (dragMode == kNone)
        return false;
    if (dragMode != kMove) {
        // The mouse position stays in screen pixels here, since DragEnd applies the Shift
        // constraint on the screen.
        DragEnd(DPoint(event->localPos()), event->modifiers() & Qt::ShiftModifier);
        return true;
    }
    if (!selected)
        return true;
    // The step is the way since the last event: anchor (10, 10) and place (13, 11) give (3, 1),
    // and (13, 11) is the next anchor.
    DPoint place(event->localPos());
    ScreenToImage(place);
    // The anchor goes along in any case, so that the line does not jump when the mouse
    // comes back.
    Move(place - std::exchange(anchor, place));
    return true;
}

/// Not at all when an end would leave the limits.
void TLine::Move(const DPoint &step)
{
    const DPoint start = imageStart + step, end = imageEnd + step;
    const DRect limits = Limits();
    const TMapping mapping = Mapping();
    // Both ends are tested before either is written, so a move keeps length and direction.
    if (IsWithin(limits, start, mapping) && IsWithin(limits, end, mapping)) {
        imageStart = start;
        imageEnd = end;
        SyncScreenPoints();
    }
    ShowInfoOfObject(this);
}

void TLine::MoveBy(int dx, int dy)
{
    Move({double(dx), double(dy)});
}

void TLine::MoveIntoPicture()
{
    const DRect limits = Limits();
    const TMapping mapping = Mapping();
    // Each pass shifts the whole line, and the second sees the result of the first. With edges at
    // 0 and 100, x from 120 to 150 becomes 100 to 130, then 70 to 100.
    for (const DPoint *end : {&imageStart, &imageEnd}) {
        const DPoint step = NearestWithin(limits, *end, mapping) - *end;
        imageStart = imageStart + step;
        imageEnd = imageEnd + step;
    }
    // Needed for a line longer than the picture, where the second shift pushes the first end out
    // again: -10 to 120 becomes 0 to 130, then -30 to 100, and is cut to 0 to 100.
    imageStart = NearestWithin(limits, imageStart, mapping);
    imageEnd = NearestWithin(limits, imageEnd, mapping);
    SyncScreenPoints();
}

/// The end that stays becomes the start, so that an arrow points to the mouse.
void TLine::DragEnd(DPoint end, bool constrained)
{
    // A copy, because ImageToScreen converts in place and anchor has to stay in image pixels for
    // the following events.
    DPoint fixed = anchor;
    if (constrained) {
        ImageToScreen(fixed);
        end = Constrained(end, fixed);
    }
    ScreenToImage(end);
    if (!IsWithin(EndLimits(), end, Mapping()))
        return;
    // After a grip on the start the two ends have thus changed places, though dragMode still says
    // kStartPoint. The drag goes on correctly because only anchor decides which end is fixed.
    imageStart = anchor;
    imageEnd = end;
    SyncScreenPoints();
    ShowInfoOfObject(this);
}

// --- drawing

void TLine::DrawShaft(QPainter *painter)
{
    SyncScreenPoints();
    DrawLine(painter, float(screenStart.x), float(screenStart.y), float(screenEnd.x), float(screenEnd.y),
             ShownWidth(), &color);
}

void TLine::DrawEnds(QPainter *painter)
{
    if (!selected)
        return;
    DrawHandle(painter, screenStart);
    DrawHandle(painter, screenEnd);
}

void TLine::Draw(QPainter *painter)
{
    DrawShaft(painter);
    DrawEnds(painter);
}

// --- texts

void TLine::ShowInfo()
{
    ShowInfoOfObject(this);
}

const TImage *TLine::MeasuredImage() const
{
    return widget && !widget->IsGraph() ? widget->ShownImage() : nullptr;
}

int TLine::UnitCode() const
{
    const TImage *const image = MeasuredImage();
    return image ? image->unitCode : int(kPixels);
}

DPoint TLine::WayInUnits() const
{
    const TImage *const image = MeasuredImage();
    const DPoint pixels = imageEnd - imageStart;
    return image ? InUnits(*image, pixels) : pixels;
}

/// Length, angle and ends; the formats take length and angle, with a unit also the
/// calibrated length before them.
QString TLine::LengthText(const char *const formats[6])
{
    const TImage *const image = MeasuredImage();
    // Held in a local variable because the pointer passed to asprintf points into its bytes.
    const QByteArray foreignUnit = image && IsForeignUnit(image->unitX) ? image->unitX.toUtf8() : QByteArray();
    const int unitCode = foreignUnit.isEmpty() ? UnitCode() : int(kPerPixel); // which has decimals too
    // Guards the index into the format and unit tables.
    if (unitCode < kPixels || unitCode > kPerNanometre)
        return {};
    const double length = GetLength(), angle = GetAngle();
    const char *const format = formats[unitCode];
    const char *const unit = foreignUnit.isEmpty() ? kUnits[unitCode] : foreignUnit.constData();
    // The compiler can't check these formats, so each table entry must match the arguments. For 50
    // pixels that are 12.5 nm, entry 2 gets 12.5, "nm", 50 and the angle.
    const QString text = unitCode == kPixels
        ? QString::asprintf(format, length, angle)
        : QString::asprintf(format, Length(WayInUnits()), unit, length, angle);
    return text + EndsText();
}

QString TLine::EndsText() const
{
    return QString::asprintf("\nx1,y1 = %d,%d\nx2,y2 = %d,%d", RoundToInt(imageStart.x),
                             RoundToInt(imageStart.y), RoundToInt(imageEnd.x), RoundToInt(imageEnd.y));
}

QString TLine::GetInfoText()
{
    static constexpr const char *kFormats[6] = {
        "Line=%.1f \nAngle=%.2f",
        "Line=%.1f%s (%.1fPx) \nAngle=%.2f",
        "Line=%.1f%s (%.1fPx) \nAngle=%.2f",
        "Line=%.2f %s (%.1fPx) \nAngle=%.2f",
        "Line=%.2f %s (%.1fPx) \nAngle=%.2f",
        "Line=%.2f %s (%.1fPx) \nAngle=%.2f",
    };
    const QString text = LengthText(kFormats);
    return UnitCode() == kPerNanometre ? text + 'f' : text;
}

// --- rulers

TRuler::TRuler(const QPoint &point, TView *view, const FRGBColor &, const DRect *limits)
    : TLine(point, view, StandardColors[2], limits)
{
    typeTag = Code("rulr");
    // Virtual calls made from here reach the ruler's GetInfoText; during the TLine constructor
    // they would still reach that of TLine.
    ShowInfoOfObject(this);
}

QString TRuler::GetInfoText()
{
    static constexpr const char *kFormats[6] = {
        "Ruler=%.1f Angle=%.2f",
        "Ruler=%.1f%s (%.1fPx) \nAngle = %.2f",
        "Ruler=%.1f%s (%.1fPx) \nAngle = %.2f",
        "Ruler=%.2f %s (%.1fPx) \nAngle = %.2f",
        "Ruler=%.2f %s (%.1fPx) \nAngle = %.2f",
        "Ruler=%.2f %s(%.1fPx) \nAngle = %.2f",
    };
    return LengthText(kFormats);
}

// --- arrows and vectors

TArrow::TArrow(int x1, int y1, int x2, int y2, TView *view, const DRect *limits)
    : TLine(x1, y1, x2, y2, view, limits)
{
    typeTag = Code("arow");
}

TArrow::TArrow(const TLine &source) : TLine(source)
{
    typeTag = Code("arow");
}

// Has no handles: a selected arrow shows by the colour of its head, and one too short for a head
// doesn't show it.
void TArrow::Draw(QPainter *painter)
{
    DrawShaft(painter);
    if (GetLength() >= kShortestArrow)
        DrawArrowHead(painter, screenStart, screenEnd, selected ? StandardColors[3] : color, penWidth);
}

TLineVector::TLineVector(const TLine &source) : TLine(source)
{
    // The copy constructor of TLineArray chooses the class of each copy by this tag.
    typeTag = Code("vect");
}

void TLineVector::Draw(QPainter *painter)
{
    DrawShaft(painter);
    DrawArrowHead(painter, screenStart, screenEnd, color, penWidth);
    if (selected)
        DrawHandle(painter, screenEnd);
}

bool TLineVector::HitTestHandle(const QPoint &point)
{
    SyncScreenPoints();
    if (!IsOnHandle(point, screenEnd))
        return false;
    dragMode = kEndPoint;
    anchor = imageStart;
    return true;
}

bool TLineVector::MouseMove(QMouseEvent *event, int tool)
{
    // A move is reported as handled but not carried out, so the mouse can't shift the start.
    // MoveBy still does.
    return dragMode == kMove || TLine::MouseMove(event, tool);
}
