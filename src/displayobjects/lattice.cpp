/*
 * Keeps, draws, drags and fits a lattice over an image, or a row of evenly spaced lines over a
 * graph. The geometry is held twice: origin, U and V describe one cell, while handleOrigin, spanU
 * and spanV place the arrows, which reach over countU and countV cells. The mouse changes the
 * arrows and calls SpansChanged; fits change the cell and call VectorsChanged. For a fit, PlaceOf
 * finds the lattice point nearest to a peak, SumsOver adds up the peaks that are close enough, and
 * FitRow or FitPlane solves for the least squares. HitTestHandle has to run before a drag, as it
 * sets the mode MouseMove acts on.
 */
#include "displayobjects/lattice.h"

#include "core/host.h"
#include "core/lists.h"
#include "core/matrix4.h"
#include "core/numbers.h"
#include "core/paint.h"
#include "displayobjects/handles.h"
#include "displayobjects/peak.h"
#include "displayobjects/peakarray.h"
#include "documents/image.h"
#include "documents/imagefunctions.h"

#include <QMouseEvent>
#include <QPainter>

#include <algorithm>
#include <cmath>
#include <limits>
#include <vector>

namespace {

// Tolerances of the mouse, in pixels of the screen.
constexpr double kHandleHit = 7, kLineHit = 4;
// A squared distance: a click 3 pixels from a tip gives 9 and counts, one 4 pixels away gives 16
// and doesn't.
constexpr double kStepDistance2 = 10;

constexpr double kRowWidth = 3; // a peak this far from a row of points is no longer in it
constexpr int kMostLines = 1000; // to either side of the origin
constexpr double kFirstReach = 2.5; // of a fit that grows, in vectors

const FRGBColor &kColorU = StandardColors[2], &kColorV = StandardColors[4];

/// The nearest whole number and the distance from it.
void SplitIndex(double value, double &index, double &off)
{
    index = std::round(value);
    // 2.9 gives the index 3 and the distance 0.1. Division by a zero vector leaves infinity or
    // NaN, and the infinite distance keeps that from passing for a lattice point.
    off = std::isfinite(value) ? std::abs(value - index) : std::numeric_limits<double>::infinity();
}

/// A vector that is missing is drawn across the other one.
DPoint Across(const DPoint &other)
{
    // For (4, 2) this is (-5, 10), at right angles to it. A vector without an x, also a zero one,
    // gets (10, 0).
    return other.x != 0 ? DPoint(-10 * other.y / other.x, 10) : DPoint(10, 0);
}

/// An arrow from one point to another, with its head in the picture's own size.
void AppendArrow(QVector<QLineF> &lines, const DPoint &from, const DPoint &to)
{
    lines.append({from.ToPointF(), to.ToPointF()});
    const DPoint shaft = to - from;
    const double length = Length(shaft);
    // Too short to have a direction; the division below would give no usable head.
    if (length < 1e-5)
        return;
    const DPoint along = 1 / length * shaft, aside(along.y, -along.x);
    const DPoint base = to - 8 * along;
    lines.append({to.ToPointF(), (base + 4 * aside).ToPointF()});
    lines.append({to.ToPointF(), (base - 4 * aside).ToPointF()});
}

void DrawLines(QPainter *painter, const QVector<QLineF> &lines, const FRGBColor &color, double width)
{
    painter->setPen(QPen(RGBToColor(color), width));
    painter->drawLines(lines);
}

} // namespace

bool TLatticePlace::IsAtPoint(float tolerance) const
{
    return offU < tolerance && offV < tolerance && across < kRowWidth;
}

// Not the exact opposite of IsAtPoint: a distance equal to its limit satisfies neither.
bool TLatticePlace::IsAwayFromPoints(float tolerance) const
{
    return offU > tolerance || offV > tolerance || across > kRowWidth;
}

/// Parallel lines: start + n · step, for n from first to last.
struct TLattice::TLines {
    DPoint start, step, direction;
    int first = 0, last = 0;
};

TLattice::TLattice()
{
    typeTag = Code("latt");
    CreateInfo("Lattice");
}

TLattice::TLattice(const QPoint &point, TView *view, const TImage *image) : TObject(view)
{
    typeTag = Code("latt");
    CreateInfo("Lattice");
    selected = true;
    origin = DPoint(point);
    // On a graph the point comes as a screen pixel and is converted to data units; over an image
    // it is taken as it is.
    if (IsOnGraph()) {
        double xMin, xMax, yMin, yMax;
        view->AxisRanges(xMin, xMax, yMin, yMax);
        view->PixelToData(origin.x, origin.y);
        origin.y = (yMin + yMax) / 2;
        U = {(xMax - origin.x) / 8, 0};
        // Without a count for V the lattice is a single row along x.
        countV = 0;
    } else if (image) {
        // Towards the wider side of the image.
        const int x = point.x(), y = point.y();
        // An eighth of the way to the farther edge: in a width of 1000, x = 200 gives 100 and x =
        // 800 gives -100.
        U.x = x < image->width / 2 ? (image->width - x) / 8 : -(x / 8);
        V.y = y < image->height / 2 ? (image->height - y) / 8 : -(y / 8);
    }
    handleOrigin = origin;
    spanU = U;
    spanV = V;
    ShowInfoOfObject(this);
}

TLattice::TLattice(const TLattice &source) : TObject(source)
{
    CreateInfo("Lattice");
    *this = source;
}

// Copies the geometry and the counts only; the selection, the view and a drag stay those of the
// target. SettleOnPeaks and GrowOverPeaks use this to try fits and to go back.
TLattice &TLattice::operator=(const TLattice &source)
{
    origin = source.origin;
    U = source.U;
    V = source.V;
    handleOrigin = source.handleOrigin;
    spanU = source.spanU;
    spanV = source.spanV;
    countU = source.countU;
    countV = source.countV;
    return *this;
}

TLattice *LatticeOf(const TView &view)
{
    const TDisplayObjectList *const objects = view.DisplayObjects();
    // The cast isn't checked at run time: it relies on the tag being carried by lattices alone.
    return objects ? static_cast<TLattice *>(objects->FindOfType(Code("latt"), 0)) : nullptr;
}

TObject *TLattice::Clone()
{
    return new TLattice(*this);
}

const TImage *TLattice::Image() const
{
    return widget ? widget->ShownImage() : nullptr;
}

// The reverse of VectorsChanged, for when the arrows or the counts have changed. A spanU of (80,
// 0) over 8 cells gives a U of (10, 0); a count of 0 divides by 1, so the vector is kept.
void TLattice::SpansChanged()
{
    U = 1.0 / std::max(countU, 1) * spanU;
    V = 1.0 / std::max(countV, 1) * spanV;
    origin = handleOrigin;
}

/// The vectors of a graph have its units already.
DPoint TLattice::InUnits(const DPoint &vector) const
{
    const TImage *const image = Image();
    return image && !IsOnGraph() ? ::InUnits(*image, vector) : vector;
}

double TLattice::AngleBetween(const DPoint &one, const DPoint &other) const
{
    const DPoint a = InUnits(one), b = InUnits(other);
    const double lengths = Length(a) * Length(b);
    // A missing vector counts as being at right angles.
    const double cosine = lengths > 0 ? Dot(a, b) / lengths : 0;
    // Rounding can take the cosine of parallel vectors just past 1, where acos gives NaN.
    return std::acos(std::clamp(cosine, -1.0, 1.0)) * DegreesPerRadian;
}

TLatticePlace TLattice::PlaceOf(double x, double y) const
{
    // On a graph y has no say: the point is put at the height of the origin, and x is brought to
    // the units of the lattice.
    return PlaceOf(IsOnGraph() ? DPoint(PeakPlace(widget, x), origin.y) : DPoint(x, y));
}

/// Of a point in the units of the lattice.
TLatticePlace TLattice::PlaceOf(const DPoint &point) const
{
    TLatticePlace place;
    const DPoint from = point - origin;
    if (IsOnGraph()) {
        SplitIndex(from.x / U.x, place.n, place.offU);
        return place;
    }
    if (IsPlane()) {
        // Solves from = n · U + m · V by ratios of areas. With U = (10, 0), V = (0, 10) and from =
        // (21, -9) these are 2.1 and -0.9, so n = 2, m = -1 and both distances are 0.1. Parallel
        // vectors have no area and get infinite distances.
        const double area = Cross(U, V);
        SplitIndex(Cross(from, V) / area, place.n, place.offU);
        SplitIndex(Cross(U, from) / area, place.m, place.offV);
        return place;
    }
    const bool alongU = countU >= 1;
    const DPoint &step = alongU ? U : V;
    // Divides by the larger component of the step, which is zero only if the whole step is.
    const bool steep = std::abs(step.x) <= std::abs(step.y);
    const double index = steep ? from.y / step.y : from.x / step.x;
    SplitIndex(index, alongU ? place.n : place.m, alongU ? place.offU : place.offV);
    // How far the point is beside the row, in image pixels along the other axis. For a step of
    // (10, 0) and from = (21, 2) the index is 2.1 and this is 2.
    place.across = steep ? std::abs(index * step.x - from.x) : std::abs(index * step.y - from.y);
    return place;
}

// --- the mouse

/// The length of a pixel of the screen in the image.
double TLattice::Reach() const
{
    const double zoom = widget ? widget->GetZoom() : 1;
    // At a zoom of 4 this is 0.25. HitTest uses it to keep its tolerance the same on the screen.
    return zoom > 0 ? 1 / zoom : 1;
}

/// Handles and arrow heads have the same size at every zoom, and hide no atom.
DPoint TLattice::OnScreen(DPoint point) const
{
    if (IsOnGraph())
        widget->DataToPixel(point.x, point.y);
    else
        ImageToScreen(point);
    return point;
}

/// Where the mouse is, in the units of the lattice.
DPoint TLattice::HandlePoint(const QPointF &screenPoint)
{
    DPoint point(screenPoint);
    if (IsOnGraph())
        widget->PixelToData(point.x, point.y);
    else
        ScreenToImage(point);
    return point;
}

// Leaves in dragMode and mGrip what MouseMove needs. Here kEndPoint stands for the tip of U and
// kStartPoint for that of V. The tips are tried before the origin, so that an arrow too short to
// tell them apart can still be pulled longer.
bool TLattice::HitTestHandle(const QPoint &point)
{
    const bool graph = IsOnGraph();
    const DPoint place(point), start = OnScreen(handleOrigin);
    const DPoint tipU = OnScreen(handleOrigin + spanU), tipV = OnScreen(handleOrigin + spanV);
    const auto hits = [&](const DPoint &handle) {
        return std::abs(handle.x - place.x) <= kHandleHit && std::abs(handle.y - place.y) <= kHandleHit;
    };
    const auto hitsLine = [&](const DPoint &tip) { return LineDistance(place, start, tip - start) < kLineHit; };
    dragMode = kNone;
    mGrip = {};
    if (countU > 0 && hits(tipU)) {
        dragMode = kEndPoint;
    } else if (countV > 0 && !graph && hits(tipV)) {
        dragMode = kStartPoint;
    } else if (hits(start)) {
        dragMode = kMove;
    } else if (!graph && (hitsLine(tipU) || hitsLine(tipV))) {
        dragMode = kMove;
        // The way from the mouse to the origin, which MouseMove adds again, so the lattice doesn't
        // jump when taken by a shaft. With the origin at (50, 50) and the mouse at (80, 50) it is
        // (-30, 0).
        mGrip = handleOrigin - HandlePoint(point);
    }
    return dragMode != kNone;
}

bool TLattice::HitTest(const QPoint &point)
{
    // This also resets dragMode, so a hit on one of the lines below leaves it at kNone and
    // MouseMove then drags nothing.
    if (HitTestHandle(point))
        return true;
    if (IsOnGraph()) {
        if (countU < 1)
            return false;
        const DPoint place = HandlePoint(point);
        // With the origin at 2 and U.x = 5, a mouse at 13 is 2.2 steps away and is compared with
        // the line at 12. The comparison itself is made in screen pixels.
        double nearest = origin.x + std::round((place.x - origin.x) / U.x) * U.x, y = origin.y;
        widget->DataToPixel(nearest, y);
        return std::abs(nearest - point.x()) <= kLineHit;
    }

    const TImage *image = Image();
    const DPoint place = HandlePoint(point);
    if (!image || !DRectContainsDPoint(place + PixelMiddle, DRect(0, 0, image->height, image->width)))
        return false;
    // Lines without a count are those of the arrows, tried above.
    const auto hitsLine = [&](const TLines &lines, int count) {
        const double area = Cross(lines.step, lines.direction);
        if (count < 1 || area == 0 || lines.first > lines.last)
            return false;
        // The cross product drops the part along the lines, which leaves the number of steps
        // across them. It is then held to the lines that are drawn.
        const double index = std::round(Cross(place - lines.start, lines.direction) / area);
        const double nearest = std::clamp<double>(index, lines.first, lines.last);
        return LineDistance(place, lines.start + nearest * lines.step, lines.direction) <= kLineHit * Reach();
    };
    return hitsLine(LinesAlong(U, V, countV), countV) || hitsLine(LinesAlong(V, U, countU), countU);
}

bool TLattice::MousePress(QMouseEvent *event, int tool)
{
    // Any other press is left to the caller. An Alt press on a selected lattice is taken even if
    // it meets no tip and changes nothing.
    if (tool != kPointerTool || !selected || !(event->modifiers() & Qt::AltModifier))
        return false;
    StepCounts(event);
    return true;
}

bool TLattice::MouseDoubleClick(QMouseEvent *, int)
{
    EditWithDialog();
    return true;
}

bool TLattice::MouseMove(QMouseEvent *event, int)
{
    if (dragMode == kNone)
        return false;
    const DPoint point = HandlePoint(event->localPos());
    if (IsOnGraph()) {
        // Only x follows the mouse here; DrawOnGraph sets the height.
        if (dragMode == kMove)
            handleOrigin.x = point.x;
        else if (dragMode == kEndPoint)
            spanU.x = point.x - handleOrigin.x;
    } else if (dragMode == kMove) {
        handleOrigin = point + mGrip;
    } else {
        (dragMode == kEndPoint ? spanU : spanV) = point - handleOrigin;
    }
    // The cell follows the arrows: pulling a tip that spans 8 cells changes the vector by an
    // eighth of the way.
    SpansChanged();
    selected = true;
    return true;
}

void TLattice::StepCounts(QMouseEvent *event)
{
    const int step = event->modifiers() & Qt::ShiftModifier ? -1 : 1;
    const auto stepAt = [&](const DPoint &span, int &count, int other) {
        const double distance = Length(DPoint(event->localPos()) - OnScreen(handleOrigin + span));
        // A count may fall to 0 only while the other is above 0, so one direction is left. With
        // countU = 1 and countV = 0, Shift leaves countU at 1.
        if (RoundToInt(distance * distance) < kStepDistance2)
            count = std::max(count + step, other > 0 ? 0 : 1);
    };
    // U goes first, and V then sees its new count. Where both tips lie under the mouse, one click
    // can't bring both counts to 0.
    stepAt(spanU, countU, countV);
    if (!IsOnGraph())
        stepAt(spanV, countV, countU);
    // The arrows keep their length and are divided anew, so a higher count gives smaller cells.
    SpansChanged();
}

void TLattice::MoveBy(int dx, int dy)
{
    if (IsOnGraph()) {
        // On a graph dx is in screen pixels, so the origin goes to the screen and back.
        widget->DataToPixel(handleOrigin.x, handleOrigin.y);
        handleOrigin.x += dx;
        widget->PixelToData(handleOrigin.x, handleOrigin.y);
    } else {
        handleOrigin = handleOrigin + DPoint(dx, dy);
    }
    // The vectors stay as they are, so only the origin has to follow.
    origin = handleOrigin;
    TObject::MoveBy(dx, dy);
}

// --- drawing

/// The lines that cross the picture; without a count the one through the origin.
TLattice::TLines TLattice::LinesAlong(const DPoint &direction, const DPoint &step, int count) const
{
    // The lines run along direction and lie one step apart. The range from 0 to 0 that is set by
    // default is the one line through the origin.
    TLines lines{origin, step, direction};
    const TImage *image = Image();
    const double area = Cross(step, direction);
    if (count < 1 || area == 0 || !image)
        return lines;
    double least = kMostLines, greatest = -kMostLines;
    for (const double x : {0, image->width - 1})
        for (const double y : {0, image->height - 1}) {
            const double index = Cross(DPoint(x, y) - origin, direction) / area;
            least = std::min(least, index);
            greatest = std::max(greatest, index);
        }
    // The limit allows 2001 lines at most for tiny vectors and keeps the values within the range
    // of int.
    lines.first = int(std::ceil(std::max<double>(least, -kMostLines)));
    lines.last = int(std::floor(std::min<double>(greatest, kMostLines)));
    return lines;
}

void TLattice::Draw(QPainter *painter)
{
    // The drawing methods below use the view and its image without asking again.
    if (!Image())
        return;
    if (IsOnGraph())
        DrawOnGraph(painter);
    else
        DrawOnImage(painter);
}

void TLattice::DrawOnImage(QPainter *painter)
{
    const TImage *image = Image();
    // A missing vector still needs a direction for the line through the origin. If both are
    // missing, they become (10, 0) and (0, 10).
    const DPoint alongU = U == DPoint() ? Across(V) : U, alongV = V == DPoint() ? Across(alongU) : V;
    const auto drawLines = [&](const TLines &lines, const FRGBColor &color) {
        QVector<QLineF> visible;
        for (int n = lines.first; n <= lines.last; ++n) {
            DPoint from, to;
            // The single line through an origin outside the picture may not cross it at all.
            if (!ClipToPicture(lines.start + n * lines.step, lines.direction, image->width, image->height, from, to))
                continue;
            ImageToScreen(from);
            ImageToScreen(to);
            visible.append({from.ToPointF(), to.ToPointF()});
        }
        DrawLines(painter, visible, color, 1);
    };
    // Lines that are spaced by U run along V, so they take the colour of V and the count of U.
    drawLines(LinesAlong(alongV, alongU, countU), kColorV);
    drawLines(LinesAlong(alongU, alongV, countV), kColorU);

    DrawArrows(painter);
}

void TLattice::DrawArrows(QPainter *painter)
{
    const DPoint start = OnScreen(handleOrigin), tipU = OnScreen(handleOrigin + spanU), tipV = OnScreen(handleOrigin + spanV);
    const bool hasU = countU > 0, hasV = countV > 0 && !IsOnGraph();
    const auto drawArrow = [&](const DPoint &tip, const FRGBColor &color) {
        QVector<QLineF> arrow;
        AppendArrow(arrow, start, tip);
        DrawLines(painter, arrow, color, 3);
    };
    if (hasU)
        drawArrow(tipU, kColorU);
    if (hasV)
        drawArrow(tipV, kColorV);
    if (!selected)
        return;
    if (hasU)
        DrawHandle(painter, tipU);
    if (hasV)
        DrawHandle(painter, tipV);
    DrawHandle(painter, start);
}

void TLattice::DrawOnGraph(QPainter *painter)
{
    double xMin, xMax, yMin, yMax;
    widget->AxisRanges(xMin, xMax, yMin, yMax);
    // Drawing writes to the lattice here: the row stays at half height when the axis range
    // changes, and HitTestHandle finds the arrow where it was drawn.
    origin.y = handleOrigin.y = (yMin + yMax) / 2;

    const auto onScreen = [&](double x, double y) {
        widget->DataToPixel(x, y);
        return DPoint(x, y);
    };
    int first = 0, last = 0;
    if (U.x != 0) {
        const double a = (xMin - origin.x) / U.x, b = (xMax - origin.x) / U.x;
        first = int(std::ceil(std::max<double>(std::min(a, b), -kMostLines)));
        last = int(std::floor(std::min<double>(std::max(a, b), kMostLines)));
    }
    QVector<QLineF> lines;
    for (int n = first; n <= last; ++n) {
        const double x = origin.x + n * U.x;
        lines.append({onScreen(x, yMin).ToPointF(), onScreen(x, yMax).ToPointF()});
    }
    DrawLines(painter, lines, kColorU, 1);

    DrawArrows(painter);
}

QString TLattice::GetInfoText()
{
    // With both vectors, and with one of them missing.
    static constexpr const char *kFormats[6][2] = {
        {"Lattice: \nU=%.1fPx V=%.1fPx \nGa=%.1f Deg", "Lattice: \nU=%.1fPx V=%.1fPx"},
        {"Lattice: \nU=%.2f V=%.2f \nGa=%.1f Deg", "Lattice: \nU=%.2f V=%.2f"},
        {"Lattice: \nU%.2fnm V=%.2fnm \nGa=%.1f Deg", "Lattice: \nU%.2fnm V=%.2fnm"},
        {"Lattice: \nU=1/%.1fPx V=1/%.1fPx \nGa=%.1f Deg", "Lattice: \nU=1/%.1fPx V=1/%.1fPx"},
        {"Lattice: \nU=1/%.2f V=1/%.2f \nGa=%.1f Deg", "Lattice: \nU=1/%.2f V=1/%.2f"},
        {"Lattice: \nU=1/%.2fnm V=1/%.2fnm \nGa=%.1f Deg", "Lattice: \nU=1/%.2fnm V=1/%.2fnm"},
    };
    const TImage *image = Image();
    if (image && IsOnGraph() && image->unitCode > kPerNanometre) // a spectrum
        return QString("Lattice: \nU=%1 %2").arg(U.x, 0, 'f', 2).arg(image->unitX);
    // The unit code is the row in kFormats, so a code beyond the table has to leave here.
    if (!image || image->unitCode < kPixels || image->unitCode > kPerNanometre)
        return {};
    if (IsForeignUnit(image->unitX)) {
        const auto length = [&](const DPoint &vector) {
            return QString::number(Length(InUnits(vector)), 'f', 2) + ' ' + image->unitX;
        };
        const QString text = "Lattice: \nU=" + length(U) + " V=" + length(V);
        return IsPlane() ? text + QString(" \nGa=%1 Deg").arg(double(GetAngle()), 0, 'f', 1) : text;
    }
    const bool reciprocal = image->unitCode >= kPerPixel;
    const auto shown = [&](const DPoint &vector) {
        const double length = Length(InUnits(vector));
        // The formats of reciprocal units write "1/" themselves: a length of 0.25 is passed on as
        // 4. Zero stays zero and selects the text without an angle.
        return reciprocal && length != 0 ? 1 / length : length;
    };
    const double a = shown(U), b = shown(V);
    const char *const *formats = kFormats[image->unitCode];
    return a != 0 && b != 0 ? QString::asprintf(formats[0], a, b, GetAngle())
                            : QString::asprintf(formats[1], a, b);
}

// --- fit

/// Sums over the peaks that lie at lattice points.
struct TLattice::TFitSums {
    double count = 0, n = 0, m = 0, nn = 0, nm = 0, mm = 0;
    DPoint at, nAt, mAt; ///< positions, also weighted by the indices
    double deviation2 = 0;
    bool hasFurther = false; ///< some peaks are out of reach

    // The indices and positions feed the fit; latticePoint, where the lattice now expects the
    // peak, goes into the deviation only.
    void Add(const DPoint &point, const TLatticePlace &place, const DPoint &latticePoint)
    {
        ++count;
        n += place.n;
        m += place.m;
        nn += place.n * place.n;
        nm += place.n * place.m;
        mm += place.m * place.m;
        at = at + point;
        nAt = nAt + place.n * point;
        mAt = mAt + place.m * point;
        const DPoint off = point - latticePoint;
        deviation2 += off.x * off.x + off.y * off.y;
    }
    // The root of the summed squares over the count, so it falls with more peaks: four that are
    // each 1 off give 2 / 4 = 0.5, nine give 3 / 9.
    double Deviation() const { return count > 0 ? std::sqrt(deviation2) / count : 0; }
    /// A row needs two lattice points, a plane three that aren't in a row.
    bool Span(bool plane) const
    {
        // Variances and covariance of the indices. For (0, 0), (1, 1) and (2, 2) all three are
        // 2/3, so the plane's value is 0: the points are in a row. Without peaks the means are NaN
        // and the comparison fails.
        const double nMean = n / count, mMean = m / count;
        const double nSpread = nn / count - nMean * nMean, mSpread = mm / count - mMean * mMean;
        const double common = nm / count - nMean * mMean;
        return (plane ? nSpread * mSpread - common * common : nSpread + mSpread) > 1e-6;
    }
};

/// In the units of the lattice: on a graph everything is measured along x, in those of the data.
DPoint TLattice::PointOf(const TPeakArray &peaks, int i) const
{
    return IsOnGraph() ? DPoint(PeakPlace(widget, peaks.x[i]), origin.y) : DPoint(peaks.x[i], peaks.y[i]);
}

/// Of the peaks as far from the origin as `reach` times the vectors.
TLattice::TFitSums TLattice::SumsOver(const TPeakArray &peaks, float tolerance, double reach) const
{
    TFitSums sums;
    for (int i = 0; i < peaks.count; ++i) {
        const DPoint point = PointOf(peaks, i);
        const TLatticePlace place = PlaceOf(point);
        const double distance = std::hypot(place.n, place.m);
        // Infinite indices from a zero vector don't count as further peaks, or GrowOverPeaks would
        // widen its reach for nothing. NaN gets past this comparison but fails IsAtPoint.
        if (distance > reach)
            sums.hasFurther |= std::isfinite(distance);
        else if (place.IsAtPoint(tolerance))
            sums.Add(point, place, origin + place.n * U + place.m * V);
    }
    return sums;
}

float TLattice::FitToPeaks(const TPeakArray &peaks, float tolerance)
{
    const TFitSums before = SumsOver(peaks, tolerance);
    // The 0 returned here also stands for no fit, so a caller can't tell it from a perfect one.
    if (before.count < 2 || !Fit(before))
        return 0;
    // For a plane this is the deviation from the lattice before the fit, for a row the one after
    // it. They agree once a fit changes nothing more.
    const TFitSums &measured = IsPlane() ? before : SumsOver(peaks, tolerance);
    return float(measured.Deviation() / PeakSampling(widget));
}

std::optional<float> TLattice::SettleOnPeaks(const TPeakArray &peaks, float tolerance)
{
    // The lattice as it was laid, to return to if the peaks don't determine it, and to bring the
    // origin back at the end.
    const TLattice laid(*this);
    GrowOverPeaks(peaks, tolerance);
    if (!SumsOver(peaks, tolerance).Span(IsPlane())) {
        *this = laid;
        return std::nullopt;
    }
    constexpr int kMostRounds = 10; // some fits swing between two results
    float deviation = 0;
    for (int round = 0; round < kMostRounds; ++round) {
        const DPoint before[] = {origin, U, V};
        deviation = FitToPeaks(peaks, tolerance);
        if (origin == before[0] && U == before[1] && V == before[2])
            break; // with the same peaks the next round would give the same
    }
    // The fit may have started at a peak some cells away. Moving by whole vectors keeps the fitted
    // lattice and puts its origin at the lattice point nearest to where it was laid.
    const TLatticePlace back = PlaceOf(laid.origin);
    origin = origin + back.n * U + back.m * V;
    VectorsChanged();
    return deviation;
}

/// Vectors that are a little off meet the wrong peaks far away: those around a start come first.
void TLattice::GrowOverPeaks(const TPeakArray &peaks, float tolerance)
{
    constexpr double kClearlyMore = 1.25; // for a start that fits less well
    const TLattice laid(*this);
    TLattice best(*this); // where few peaks are around the origin, the hand may have been better
    // The lattice as laid sets a lower bar than a start does. If it meets 40 peaks, most is 32 and
    // a start needs 40 to replace it; the next one then needs 50.
    double most = SumsOver(peaks, tolerance).count / kClearlyMore;
    for (const DPoint &start : StartsFor(peaks)) {
        *this = laid;
        // The handles stay behind until a fit, or the end of SettleOnPeaks, calls VectorsChanged.
        origin = start;
        bool hasFurther = true;
        // The reach grows as 2.5, 3.75, 5.6 and so on, and each fit corrects the vectors for the
        // next. A vector 2% off is wrong by 0.05 cells at 2.5, but by half a cell at 25, where the
        // index becomes a guess.
        for (double reach = kFirstReach; hasFurther; reach *= 1.5) {
            const TFitSums sums = SumsOver(peaks, tolerance, reach);
            hasFurther = sums.hasFurther;
            // Too few peaks within reach leave the lattice as it is until the next, wider round.
            if (sums.Span(IsPlane()))
                Fit(sums);
        }
        const double count = SumsOver(peaks, tolerance).count;
        if (count >= kClearlyMore * most) {
            best = *this;
            most = count;
        }
    }
    *this = best;
}

/// The origin, and some of the nearest peaks, since it may lie beside them: first what is best at a lattice point,
/// as others may be second atoms of the cells. Among peaks the lattice was drawn over some of them, and stays there.
std::vector<DPoint> TLattice::StartsFor(const TPeakArray &peaks) const
{
    struct TStart {
        double distance, off;
        DPoint point;
    };
    std::vector<TStart> starts;
    double nearest = HUGE_VAL;
    for (int i = 0; i < peaks.count; ++i) {
        const DPoint point = PointOf(peaks, i);
        const TLatticePlace place = PlaceOf(point);
        starts.push_back({std::hypot(place.n, place.m), std::hypot(place.offU, place.offV) + place.across, point});
        nearest = std::min(nearest, starts.back().distance);
    }
    // Written as a negation so that peaks with a NaN distance are removed too.
    std::erase_if(starts, [&](const TStart &start) { return !(start.distance < nearest + kFirstReach); });
    std::stable_sort(starts.begin(), starts.end(), [](const TStart &a, const TStart &b) { return a.off < b.off; });
    constexpr double kSameAtom = 0.15; // of the vectors
    // With peaks near the origin, only those about as close to a lattice point as the best one are
    // kept. The list can't be empty then, as the nearest peak has passed the filter. Otherwise the
    // distances say little and none is left out for them.
    const double most = nearest < kFirstReach ? starts.front().off + kSameAtom : HUGE_VAL;
    // The origin comes first, since the first start meets the lowest bar in GrowOverPeaks. At most
    // ten peaks follow.
    std::vector<DPoint> points{origin};
    for (size_t i = 0; i < std::min<size_t>(starts.size(), 10) && starts[i].off < most; ++i)
        points.push_back(starts[i].point);
    return points;
}

bool TLattice::Fit(const TFitSums &sums)
{
    return IsPlane() ? FitPlane(sums) : FitRow(sums);
}

/// Straight line through the positions over their indices.
bool TLattice::FitRow(const TFitSums &sums)
{
    // For positions 5, 15 and 25 at the indices 0, 1 and 2 the means are n = 1, nn = 5/3, at = 15
    // and nAt = 65/3. The determinant is 2/3, which gives an origin of 5 and a vector of 10.
    const bool alongU = countU >= 1;
    DPoint &vector = alongU ? U : V;
    const double scale = 1 / sums.count;
    const double n = scale * (alongU ? sums.n : sums.m), nn = scale * (alongU ? sums.nn : sums.mm);
    const DPoint at = scale * sums.at, nAt = scale * (alongU ? sums.nAt : sums.mAt);
    const double determinant = nn - n * n;
    // The variance of the indices: it vanishes when all peaks share one lattice point. The lattice
    // is then left unchanged.
    if (std::abs(determinant) < 1e-10) {
        ShowMessage("\nDeteminant = 0 in Solve2LinearEquation");
        return false;
    }
    origin = 1 / determinant * (nn * at - n * nAt);
    vector = 1 / determinant * (nAt - n * at);
    if (IsOnGraph())
        vector.y = 0; // not what rounding left of it
    VectorsChanged();
    return true;
}

bool TLattice::FitPlane(const TFitSums &sums)
{
    const double k = sums.count;
    Matrix4 matrix;
    // The normal equations of position = origin + n · U + m · V, divided by the count. x and y
    // have the same matrix and differ only in the right-hand side.
    const double rows[3][3] = {{1, sums.n / k, sums.m / k},
                               {sums.n / k, sums.nn / k, sums.nm / k},
                               {sums.m / k, sums.nm / k, sums.mm / k}};
    for (int row = 0; row < 3; ++row)
        for (int column = 0; column < 3; ++column)
            matrix(row, column) = rows[row][column];
    Vector3 x, y;
    // Both are solved before anything is assigned, so a failure leaves the lattice whole.
    if (!Solve3LinearEquation(matrix, {sums.at.x / k, sums.nAt.x / k, sums.mAt.x / k}, x)
        || !Solve3LinearEquation(matrix, {sums.at.y / k, sums.nAt.y / k, sums.mAt.y / k}, y))
        return false;
    // Each solution holds one coordinate of the origin, U and V, in this order.
    origin = {x.x, y.x};
    U = {x.y, y.y};
    V = {x.z, y.z};
    VectorsChanged();
    return true;
}

void TLattice::VectorsChanged()
{
    // Has to follow each change of the cell, or the next drag would bring back the old vectors
    // through SpansChanged. A count of 0 gives an arrow of one cell, as it does there.
    handleOrigin = origin;
    spanU = std::max(countU, 1) * U;
    spanV = std::max(countV, 1) * V;
}
