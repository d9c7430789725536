/*
 * Draws the masks, finds the part of a mask under the mouse and changes the shape when that part
 * is dragged or stepped. Screen positions pass through OffsetOf, which makes them image pixels
 * from the centre; OnScreen leads back, and Away measures such an offset as the picture shows it.
 * A press leaves the part it hit in activePart, and each later move hands DragPart the new offset
 * alone, so the codes given out by Handles and PartAt must be those that DragPart of the same kind
 * understands. ShowChange then refreshes panel, Info window and view.
 */
#include "core/host.h"
#include "core/numbers.h"
#include "core/paint.h"
#include "displayobjects/handles.h"
#include "displayobjects/mask.h"
#include "displayobjects/maskpanels.h"
#include "documents/image.h"
#include "documents/imagefunctions.h"

#include <QContextMenuEvent>
#include <QMouseEvent>
#include <QPainter>

#include <algorithm>
#include <cmath>

namespace {

constexpr double kCircleReach = 6; // of circles, screen pixels
constexpr double kCentreReach = 3; // of the middle of a spot
constexpr double kTipReach2 = 10;  // for stepping an order, squared

const FRGBColor &kRed = StandardColors[2], &kBlue = StandardColors[4];

double Distance(const DPoint &a, const DPoint &b)
{
    return Length(a - b);
}

/// From a line that ends at the origin and at the tip.
bool IsBesideVector(const DPoint &point, const DPoint &tip, double reach)
{
    // The foot of the point on the vector must lie strictly between its ends: for tip (10, 0) and
    // point (4, 2), along is 40, between 0 and 100, and the distance is 2. A tip at the origin is
    // never hit.
    const double along = Dot(point, tip);
    return along > 0 && along < Dot(tip, tip) && LineDistance(point, {}, tip) < reach;
}

double AngleOf(const DPoint &vector)
{
    // y points down, so it is negated to count angles anticlockwise: (1, -1) gives 45 degrees.
    return std::atan2(-vector.y, vector.x) * DegreesPerRadian;
}

/// About four digits.
QString Shown(double value)
{
    // 12.3 has a logarithm of 1.09, cut to 1, and gets 2 decimals; 0.05 gets 4. Zero, negative and
    // infinite values skip the logarithm and get none.
    const int digits = value > 0 && std::isfinite(value) ? 3 - int(std::log10(value)) : 0;
    return QString::number(value, 'f', std::max(digits, 0));
}

QString ShownAngle(double degrees)
{
    return QString::number(degrees, 'f', 2);
}

/// Of lengths in an image; null when its unit is of another kind.
QString UnitOf(const TImage *image, bool exponents = false)
{
    static constexpr const char *kUnits[6] = {"Px", "A", "nm", "1/Px", "1/A", "1/nm"};
    static constexpr const char *kExponents[6] = {"Px", "A", "nm", "Px-1", "A-1", "nm-1"};
    // Keeps the index within the tables, whose order must follow the unit codes. The null string
    // also covers a missing image, so callers may use the image once they have a unit.
    if (!image || image->unitCode < kPixels || image->unitCode > kPerNanometre)
        return {};
    if (IsForeignUnit(image->unitX))
        return image->unitX;
    return (exponents ? kExponents : kUnits)[image->unitCode];
}

} // namespace

// --- places

DPoint TMask::OnScreen(const DPoint &offset)
{
    DPoint place = Centre() + offset;
    ImageToScreen(place);
    return place;
}

DPoint TMask::OffsetOf(const QPointF &screenPoint)
{
    DPoint place(screenPoint);
    ScreenToImage(place);
    return place - Centre();
}

double TMask::Tolerance(double pixels)
{
    // The result is in image pixels. At zoom 0.25 a tolerance of 4 grows to 12, which is 3 pixels
    // on the screen; at zoom 1 it stays 4.
    return std::max<double>(pixels, 3 / GetZoom());
}

bool TMask::IsNearTip(const DPoint &offset, const DPoint &tip)
{
    const double distance = Distance(offset, tip) * GetZoom();
    // The square is rounded first: 3 screen pixels give 9 and hit, 3.1 give 9.61, thus 10, and
    // miss.
    return RoundToInt(distance * distance) < kTipReach2;
}

// --- drawing

void TMask::Draw(QPainter *painter)
{
    // Taken anew for each drawing, because OnScreen and the axes used below depend on the image
    // that is shown now.
    CentreOn(Image());
    painter->setBrush(Qt::NoBrush);
    DrawShape(painter);
    DrawHighlight(painter, 0);
    if (selected)
        DrawHandles(painter);
    painter->setPen(Qt::black);
}

void TMask::DrawHandles(QPainter *painter)
{
    for (const THandle &handle : Handles())
        DrawHandle(painter, OnScreen(handle.place));
}

/// An ellipse on the screen where the pixels are not square.
void TMask::DrawCircle(QPainter *painter, const DPoint &offset, double radius)
{
    const DPoint middle = Centre() + offset, corner(radius, radius);
    painter->setPen(RGBToColor(kRed));
    if (axes.AreUpright())
        return DrawEllipse(painter, middle - corner, middle + corner, Mapping());
    constexpr int kSteps = 90;
    QPolygonF outline;
    // One corner every 4 degrees. Each is laid out round in the picture and then turned into image
    // pixels, which undoes the skew that the display adds.
    for (int i = 0; i < kSteps; ++i) {
        const double angle = i * TwoPi / kSteps;
        outline.append(OnScreen(offset + axes.Pixels({radius * std::cos(angle), radius * std::sin(angle)})).ToPointF());
    }
    painter->drawPolygon(outline);
}

void TMask::DrawArrow(QPainter *painter, const DPoint &tip, const FRGBColor &color)
{
    const DPoint from = OnScreen({}), to = OnScreen(tip);
    DrawLine(painter, float(from.x), float(from.y), float(to.x), float(to.y), 1, &color);
    DrawArrowHead(painter, from, to, color);
}

/// From border to border of the picture.
void TMask::DrawWholeLine(QPainter *painter, const DPoint &offset, const DPoint &direction, float width)
{
    DPoint from, to;
    if (!ClipToPicture(Centre() + offset, direction, 2 * centerX, 2 * centerY, from, to))
        return;
    ImageToScreen(from);
    ImageToScreen(to);
    DrawLine(painter, float(from.x), float(from.y), float(to.x), float(to.y), width, &kRed);
}

void TSpotMask::DrawHighlight(QPainter *painter, int)
{
    DrawCircle(painter, spotOffset, spotRadius);
    if (!oneSided)
        DrawCircle(painter, -1 * spotOffset, spotRadius);
}

void TCircleMask::DrawHighlight(QPainter *painter, int part)
{
    // Each test names the other circle, so any code but these two draws both.
    if (part != kEndPoint)
        DrawCircle(painter, {}, innerRadius);
    if (part != kStartPoint)
        DrawCircle(painter, {}, outerRadius);
}

void TLatticeMask::DrawShape(QPainter *painter)
{
    // More of them would only hide the picture.
    constexpr size_t kMostCircles = 20000;
    // The margin of one radius keeps out circles that would cross the border. Above the limit none
    // is drawn at all, while the arrows and the central circle still come from DrawHighlight.
    const std::vector<DPoint> points = PointsWithin(spotRadius);
    if (points.size() > kMostCircles)
        return;
    for (const DPoint &point : points)
        DrawCircle(painter, point, spotRadius);
}

void TLatticeMask::DrawHighlight(QPainter *painter, int part)
{
    if (part == kNone || part == kStartPoint)
        DrawArrow(painter, vectorU, kRed);
    if (part == kNone || part == kEndPoint)
        DrawArrow(painter, vectorV, kBlue);
    if (part == kNone || part == kMove)
        DrawCircle(painter, {}, spotRadius);
}

void TWedgeMask::DrawShape(QPainter *painter)
{
    // Edges run through the centre to both borders, so that they bound the mirrored sector as
    // well.
    DrawWholeLine(painter, {}, edge1, 1);
    DrawWholeLine(painter, {}, edge2, 1);
}

void TWedgeMask::DrawHighlight(QPainter *painter, int)
{
    DrawArrow(painter, edge1, kRed);
    DrawArrow(painter, edge2, kRed);
}

void TLineMask::DrawShape(QPainter *painter)
{
    const TLines lines = Lines();
    // A count of 3 gives 7 lines, with i = 0 through the centre. The width is held in pixels of
    // the picture and needs the zoom to become a width on the screen.
    for (int i = -lines.count; i <= lines.count; ++i)
        DrawWholeLine(painter, i * lines.period, lines.along, lineWidth * GetZoom());
}

void TLineMask::DrawHighlight(QPainter *painter, int)
{
    for (const DPoint &tip : {direction, spacingVector, -1 * spacingVector})
        DrawArrow(painter, tip, kRed);
}

// --- handles

/// Left, right, above and below, with the same code or with that of their side.
std::vector<TMask::THandle> TMask::CircleHandles(const DPoint &middle, double radius, int part)
{
    static const struct {
        int side;
        DPoint way;
    } kSides[] = {{kLeft, {-1, 0}}, {kRight, {1, 0}}, {kTop, {0, -1}}, {kBottom, {0, 1}}};
    std::vector<THandle> handles;
    // With part 0 each handle carries its side instead, since a handle coded as kNone would look
    // like a miss to HitTestMask.
    for (const auto &[side, way] : kSides)
        handles.push_back({middle + radius * way, part ? part : side});
    return handles;
}

std::vector<TMask::THandle> TCircleMask::Handles() const
{
    // HitTestHandle takes the first match, so the inner circle wins where handles overlap.
    std::vector<THandle> handles = CircleHandles({}, innerRadius, kStartPoint);
    const std::vector<THandle> outer = CircleHandles({}, outerRadius, kEndPoint);
    handles.insert(handles.end(), outer.begin(), outer.end());
    return handles;
}

std::vector<TMask::THandle> TSpotMask::Handles() const
{
    std::vector<THandle> handles = CircleHandles(spotOffset, spotRadius, kStartPoint);
    if (oneSided)
        return handles;
    const std::vector<THandle> mirrored = CircleHandles(-1 * spotOffset, spotRadius, kEndPoint);
    handles.insert(handles.end(), mirrored.begin(), mirrored.end());
    return handles;
}

std::vector<TMask::THandle> TLatticeMask::Handles() const
{
    std::vector<THandle> handles = CircleHandles({}, spotRadius, kNone);
    handles.push_back({vectorU, kStartPoint});
    handles.push_back({vectorV, kEndPoint});
    return handles;
}

std::vector<TMask::THandle> TWedgeMask::Handles() const
{
    return {{edge1, kStartPoint, 4}, {edge2, kEndPoint, 4}};
}

std::vector<TMask::THandle> TLineMask::Handles() const
{
    // The two ends of the spacing need different codes: DragPart mirrors the mouse position for
    // any side but kRight.
    return {{direction, kStartPoint, 3}, {spacingVector, kRight, 3}, {-1 * spacingVector, kLeft, 3}};
}

// --- hit tests

bool TMask::HitTestHandle(const QPoint &point)
{
    // Cleared first, so that a miss doesn't leave the part of an earlier press behind.
    activePart = kNone;
    for (const THandle &handle : Handles()) {
        if (IsOnHandle(point, OnScreen(handle.place), 4 + handle.margin)) {
            activePart = handle.part;
            return true;
        }
    }
    return false;
}

bool TMask::HitTestMask(const QPoint &point)
{
    CentreOn(Image());
    if (!HitTestHandle(point))
        activePart = PartAt(OffsetOf(point));
    return activePart != kNone;
}

int TCircleMask::PartAt(const DPoint &offset)
{
    // Distances are in image pixels, so the reach shrinks as the zoom grows: 6 screen pixels are 3
    // at zoom 2.
    const double distance = Away(offset), reach = kCircleReach / GetZoom();
    if (std::abs(distance - innerRadius) <= reach)
        return kStartPoint;
    return std::abs(distance - outerRadius) <= reach ? kEndPoint : kNone;
}

bool TSpotMask::HitTestMask(const QPoint &point)
{
    // The middle comes first, so that a small spot can be moved too.
    CentreOn(Image());
    // kLeft stands for the spot itself and kRight for its mirror, whose middle is at -spotOffset;
    // adding spotOffset therefore measures the way from there.
    const DPoint offset = OffsetOf(point);
    const double reach = kCentreReach / GetZoom();
    if (Away(offset - spotOffset) <= reach)
        activePart = kLeft;
    else if (!oneSided && Away(offset + spotOffset) <= reach)
        activePart = kRight;
    else
        return TMask::HitTestMask(point);
    return true;
}

int TSpotMask::PartAt(const DPoint &offset)
{
    const auto partOf = [&](const DPoint &middle, int circle, int body) -> int {
        // Signed distance from the rim in screen pixels, negative inside. With radius 8 at zoom 2,
        // a point 9 from the middle is 2 off and resizes, one at 10 is 4 off and moves the spot,
        // and one at 11 is 6 off and misses.
        const double off = (Away(offset - middle) - spotRadius) * GetZoom();
        if (off >= -1 && off <= 2)
            return circle;
        return off < kCircleReach ? body : kNone;
    };
    const int part = partOf(spotOffset, kStartPoint, kLeft);
    return part != kNone || oneSided ? part : partOf(-1 * spotOffset, kEndPoint, kRight);
}

int TLatticeMask::PartAt(const DPoint &offset)
{
    const double reach = spotRadius + 4 / GetZoom();
    if (Away(offset - vectorU) < reach)
        return kStartPoint;
    if (Away(offset - vectorV) < reach)
        return kEndPoint;
    const double beside = Tolerance(std::sqrt(10));
    // The tips have been tried already, so this is the rest of the shape. DragPart ignores kMove:
    // such a press selects the mask without changing it.
    const bool hit =
        Away(offset) < reach || IsBesideVector(offset, vectorU, beside) || IsBesideVector(offset, vectorV, beside);
    return hit ? kMove : kNone;
}

int TWedgeMask::PartAt(const DPoint &offset)
{
    const double distance = std::min(LineDistance(offset, {}, edge1), LineDistance(offset, {}, edge2));
    return distance < Tolerance(4) ? kMove : kNone;
}

// --- input

bool TMask::MousePress(QMouseEvent *event, int)
{
    selected = HitTestMask(event->pos());
    if (!selected || !(event->modifiers() & Qt::AltModifier))
        return false;
    StepIndex(event);
    // A step is no drag, whose end would tell of the change, so it is told here.
    NotifyChange();
    return true;
}

bool TMask::MouseMove(QMouseEvent *event, int)
{
    DragPart(OffsetOf(event->localPos()));
    ShowChange();
    return true;
}

/// In the panel and the Info window; those who filter with the mask wait for the end of
/// a drag.
void TMask::ShowChange()
{
    if (panel)
        panel->update();
    ShowInfoOfObject(this);
    Update();
}

bool TMask::MouseDoubleClick(QMouseEvent *event, int)
{
    const QPoint place = event->globalPos();
    ShowOptions(&place);
    return true;
}

bool TMask::ContextMenu(QContextMenuEvent *event)
{
    const QPoint place = event->globalPos();
    ShowOptions(&place);
    return true;
}

void TCircleMask::DragPart(const DPoint &offset)
{
    const float radius = float(Away(offset));
    // Below 2 the radius snaps to 0, so the hole can be closed by hand: 1.9 becomes 0, while 2
    // stays.
    if (activePart == kStartPoint)
        innerRadius = radius < 2 ? 0 : radius;
    else if (activePart == kEndPoint)
        outerRadius = radius;
}

void TSpotMask::DragPart(const DPoint &offset)
{
    switch (activePart) {
    case kLeft: spotOffset = offset; break;
    // Dragging the mirror to (10, 4) puts the spot at (-10, -4), which keeps the pair symmetric.
    case kRight: spotOffset = -1 * offset; break;
    case kStartPoint:
        spotRadius = float(std::max(Away(offset - spotOffset), 1.0));
        break;
    case kEndPoint:
        spotRadius = float(std::max(Away(offset + spotOffset), 1.0));
        break;
    }
}

void TLatticeMask::DragPart(const DPoint &offset)
{
    switch (activePart) {
    case kNone:
    case kMove: break;
    case kStartPoint: vectorU = offset; break;
    case kEndPoint: vectorV = offset; break;
    // The side codes of the circle handles end up here; the radius is measured from the centre,
    // where those handles sit.
    default:
        spotRadius = float(std::max(Away(offset), 1.0));
        break;
    }
}

void TWedgeMask::DragPart(const DPoint &offset)
{
    if (activePart == kStartPoint)
        edge1 = offset;
    else if (activePart == kEndPoint)
        edge2 = offset;
}

void TLineMask::DragPart(const DPoint &offset)
{
    if (activePart == kStartPoint) {
        direction = offset;
        // The distance is unchanged, but the call turns spacingVector so that it stands across the
        // new direction.
        SetLineDistance(lineDistance);
    } else if (activePart != kNone && activePart != kMove) {
        // Along its own line, where the longer part of it follows the mouse.
        const DPoint across = Across(), tip = activePart == kRight ? offset : -1 * offset;
        // Dividing by the larger component avoids a division by zero. For across (0.6, -0.8) and
        // the mouse at (5, -8), y decides: -8 / -0.8 = 10, so the vector becomes (6, -8).
        // SetNumSpacings then derives the line distance from its length, 5 for two spacings on
        // square upright pixels.
        const bool sideways = std::abs(across.x) > std::abs(across.y);
        spacingVector = (sideways ? tip.x / across.x : tip.y / across.y) * across;
        SetNumSpacings(numSpacings);
    }
}

void TLatticeMask::StepIndex(QMouseEvent *event)
{
    // Shift steps down. Nothing limits the orders here, so they can pass through 0 to negative
    // values, which GetInfoText takes into account.
    const int step = event->modifiers() & Qt::ShiftModifier ? -1 : 1;
    const DPoint offset = OffsetOf(event->localPos());
    if (IsNearTip(offset, vectorU))
        numLatticeVectorsU += step;
    if (IsNearTip(offset, vectorV))
        numLatticeVectorsV += step;
    ShowChange();
}

void TLineMask::StepIndex(QMouseEvent *event)
{
    const int step = event->modifiers() & Qt::ShiftModifier ? -1 : 1;
    const DPoint offset = OffsetOf(event->localPos());
    // The vector stays and the lines move closer: 30 pixels over 2 spacings are 15 apart, over 3
    // only 10.
    if (IsNearTip(offset, spacingVector) || IsNearTip(offset, -1 * spacingVector))
        SetNumSpacings(numSpacings + step);
    else if (IsNearTip(offset, direction))
        lineWidth = std::max(lineWidth + step, 1.0f);
    ShowChange();
}

// --- texts

QString TCircleMask::GetInfoText()
{
    const TImage *const image = Image();
    const QString unit = UnitOf(image);
    if (unit.isNull())
        return {};
    // Radii count pixels of the rows.
    return QString("Circular Mask: \nR1 = %1 %3 \nR2 = %2 %3")
        .arg(Shown(InUnits(*image, {innerRadius, 0}).x), Shown(InUnits(*image, {outerRadius, 0}).x), unit);
}

QString TSpotMask::GetInfoText()
{
    const TImage *const image = Image();
    const QString unit = UnitOf(image);
    if (unit.isNull())
        return {};
    // Converted before length and angle are taken, so that both hold for the calibrated image
    // rather than for its pixels.
    const DPoint offset = InUnits(*image, spotOffset);
    return QString("Spot Mask: \nU = %1 %2 \nGa = %3 Deg")
        .arg(Shown(Length(offset)), unit, ShownAngle(AngleOf(offset)));
}

QString TLatticeMask::GetInfoText()
{
    const TImage *const image = Image();
    const QString unit = UnitOf(image, true);
    if (unit.isNull())
        return {};
    const DPoint u = InUnits(*image, vectorU), v = InUnits(*image, vectorV);
    const double lengthU = Length(u), lengthV = Length(v);
    // A negative order turns its vector round.
    const double turned = numLatticeVectorsU * numLatticeVectorsV < 0 ? -1 : 1;
    // Orders 1 and -1 turn vectors 60 degrees apart into an angle of 120. A vector without length
    // gives cosine 0, shown as 90 degrees, and the clamp below keeps rounding errors out of acos.
    const double cosine = lengthU * lengthV > 0 ? turned * Dot(u, v) / (lengthU * lengthV) : 0;
    const auto period = [](double length, int count) { return Shown(count ? length / std::abs(count) : 0); };
    return QString("Lattice Mask: \nU=%1%3 V=%2%3\nGa=%4 Deg")
        .arg(period(lengthU, numLatticeVectorsU), period(lengthV, numLatticeVectorsV), unit,
             ShownAngle(std::acos(std::clamp(cosine, -1.0, 1.0)) * DegreesPerRadian));
}

QString TWedgeMask::GetInfoText()
{
    const TImage *const image = Image();
    // Angles need no unit, so this text also appears without an image, measured in plain pixels.
    const auto angle = [image](const DPoint &edge) { return ShownAngle(AngleOf(image ? InUnits(*image, edge) : edge)); };
    return QString("Wedge Mask: \nGa1 = %1 Deg \nGa2 = %2 Deg").arg(angle(edge1), angle(edge2));
}

QString TLineMask::GetInfoText()
{
    const TImage *const image = Image();
    const QString unit = UnitOf(image);
    if (unit.isNull())
        return {};
    // Lines that cross their spacing at right angles in pixels needn't do so in the specimen.
    const DPoint along = InUnits(*image, direction), spacing = InUnits(*image, spacingVector);
    // Only the part of the spacing at right angles to the lines counts: along (4, 0) and spacing
    // (3, 6) give 24 / 4 = 6, and with two spacings a period of 3.
    const double period = std::abs(Cross(along, spacing)) / Length(along) / numSpacings;
    return QString("Line Mask: \nSpacing = %1 %2 \nGa = %3 Deg")
        .arg(Shown(period), unit, ShownAngle(AngleOf(along)));
}
