#include "core/format.h"
#include "core/host.h"
#include "core/lists.h"
#include "core/numbers.h"
#include "displayobjects/handles.h"
#include "displayobjects/lattice.h"
#include "displayobjects/peakarray.h"
#include "displayobjects/peaklist.h"
#include "displayobjects/peakmarkers.h"
#include "displayobjects/selection.h"
#include "documents/curves.h"
#include "documents/image.h"

#include <QMouseEvent>

#include <cmath>

// What the mouse and the context menus do to peaks.

namespace {

// How far from a peak a press takes it, in image pixels.
constexpr int kSelectReach = 5, kRemoveReach = 4;

constexpr int kSnapReach = 4;
constexpr float kLatticeTolerance = 0.1f;

bool IsOnGraph(const TObject &object)
{
    return object.widget && object.widget->IsGraph();
}

/// On a graph x counts samples. Behind the height stands what the axis tells.
QString TextOf(const TPeak &peak, const TView *view)
{
    const QString text = QString::asprintf("Peak at (%.2f, %.2f) : ", peak.x, peak.y) + DecimalText(peak.height, 2);
    if (!view || !view->IsGraph())
        return text;
    return text + ", X (" + view->ShownImage()->unitX + ") = " + FormatNumber(float(PeakPlace(view, peak.x)));
}

/// Of a graph the curve that its peaks belong to.
TRef<TImage> ImageUnder(const TObject &object)
{
    TImage *const image = object.widget ? object.widget->ShownImage() : nullptr;
    return image && IsOnGraph(object) ? ValuesOfActiveCurve(*object.widget) : TRef<TImage>(image);
}

TLattice *LatticeOf(const TObject &object)
{
    return object.widget ? LatticeOf(*object.widget) : nullptr;
}

/// The pixel with the largest value among those next to a position; in a graph the
/// sample. Nothing at the border, where some are missing.
struct TBestPixel {
    int x, y;
    float value;
    bool found = false;

    TBestPixel(const TImage &image, int centreX, int centreY, bool graph, bool smallest) : x(centreX), y(centreY)
    {
        const int rows = graph ? 0 : 1;
        if (centreX < 1 || centreX > image.width - 2 || (!graph && (centreY < 1 || centreY > image.height - 2)))
            return;
        for (int j = centreY - rows; j <= centreY + rows; ++j)
            for (int i = centreX - 1; i <= centreX + 1; ++i) {
                const float candidate = ShownValue(image, i, j);
                if (found ? (smallest ? candidate < value : candidate > value) : !std::isnan(candidate)) {
                    x = i;
                    y = j;
                    value = candidate;
                    found = true;
                }
            }
    }
};

} // namespace

float ShownValue(const TImage &image, int x, int y)
{
    if (!image.isComplex)
        return image.ValueAt(x, y);
    const std::complex<float> value = image.shownTurn * std::complex(image.ValueAt(x, y), image.ImagAt(x, y));
    switch (image.complexDisplayMode) {
    case kShowPhase:
        return std::arg(value);
    case kShowModulusSquared:
        return image.GetModulusAt(x, y) * image.GetModulusAt(x, y);
    case kShowReal:
        return value.real();
    case kShowImaginary:
        return value.imag();
    default:
        return image.GetModulusAt(x, y);
    }
}

float ShownValueAt(const TImage &image, float x, float y)
{
    const float modulus = image.array.ModulusAt(x, y);
    if (!image.isComplex)
        return modulus;
    const std::complex<float> value = image.shownTurn * std::polar(modulus, image.array.PhaseAt(x, y));
    switch (image.complexDisplayMode) {
    case kShowPhase:
        return std::arg(value);
    case kShowReal:
        return value.real();
    case kShowImaginary:
        return value.imag();
    default:
        return modulus;
    }
}

// --- the mouse

namespace {

/// Keeps the nearest of the peaks that it is shown.
struct TNearest {
    int index = -1;
    double distance2 = 0;

    void Offer(int candidate, double dx, double dy)
    {
        const double candidate2 = dx * dx + dy * dy;
        if (index >= 0 && candidate2 >= distance2)
            return;
        index = candidate;
        distance2 = candidate2;
    }
};

} // namespace

/// The nearest peak whose distance from the pixel under a place of the image is
/// within reach on both axes, −1 for none.
int TPeakList::FindNear(const DPoint &place, int reach) const
{
    const DPoint pixel(RoundToInt(place.x), RoundToInt(place.y));
    TNearest nearest;
    for (int i = 0; i < Count(); ++i) {
        const TPeak &peak = *mPeaks[i];
        if (std::abs(peak.x - pixel.x) <= reach && std::abs(peak.y - pixel.y) <= reach)
            nearest.Offer(i, peak.x - place.x, peak.y - place.y);
    }
    return nearest.index;
}

/// The peak that a press at a point of the screen takes, −1 for none.
int TPeakList::PeakAt(const QPoint &point, int reach)
{
    if (!IsOnGraph(*this)) {
        DPoint place(point);
        ScreenToImage(place);
        const int index = FindNear(place, reach);
        if (index >= 0 || GetZoom() >= 1)
            return index;
    }
    // In a graph, and where the pixels of the image are too small to aim at, what
    // counts is the distance from the marker.
    TNearest nearest;
    for (int i = 0; i < Count(); ++i) {
        const QPointF off = PeakOnScreen(*this, mPeaks[i]->x, mPeaks[i]->y, mPeaks[i]->height).ToPointF() - point;
        if (std::abs(off.x()) <= reach && std::abs(off.y()) <= reach)
            nearest.Offer(i, off.x(), off.y());
    }
    return nearest.index;
}

/// The image, when the point lies on it: where a click with Alt and Shift adds a peak.
const TImage *TPeakList::ImageForNewPeak(const QPoint &point)
{
    const TImage *image = widget && !IsOnGraph(*this) ? widget->ShownImage() : nullptr;
    const TMapping mapping = Mapping();
    return image && IsWithin(PictureRect(widget), mapping.ToImage(DPoint(point)), mapping) ? image : nullptr;
}

bool TPeakList::HitTest(const QPoint &point)
{
    // Once selected, the list takes every press that MousePress has an answer to.
    if (selected && (PeakAt(point, kSelectReach) >= 0
                     || (IsAltKeyDown() && IsShiftKeyDown() && ImageForNewPeak(point))))
        return true;
    return std::any_of(mPeaks.begin(), mPeaks.end(), [&](const auto &peak) {
        return IsPeakHit(*this, point, peak->x, peak->y, peak->height);
    });
}

bool TPeakList::MousePress(QMouseEvent *event, int)
{
    const bool alt = event->modifiers() & Qt::AltModifier, shift = event->modifiers() & Qt::ShiftModifier;
    if (!selected || alt) {
        const bool deselects = selectedIndex >= 0;
        Deselect();
        if (deselects)
            Update();
    }
    if (!selected)
        return false;
    if (alt && shift)
        return AddPeakAt(event->pos());
    if (alt)
        RemoveAndTell(PeakAt(event->pos(), kRemoveReach));
    else
        PressPeak(PeakAt(event->pos(), kSelectReach));
    return true;
}

bool TPeakList::AddPeakAt(const QPoint &point)
{
    const TImage *image = ImageForNewPeak(point);
    if (!image)
        return false;
    QPointF place = point;
    ScreenToImage(place);
    auto peak = std::make_unique<TPeak>(0, 0, 0);
    peak->x = place.x();
    peak->y = place.y();
    peak->height = ShownValueAt(*image, float(place.x()), float(place.y()));
    if (snap) {
        float best = minima ? HUGE_VALF : -HUGE_VALF;
        for (int j = -kSnapReach; j <= kSnapReach; ++j)
            for (int i = -kSnapReach; i <= kSnapReach; ++i) {
                const double x = place.x() + i, y = place.y() + j;
                if (x < 0 || x > image->width - 1 || y < 0 || y > image->height - 1)
                    continue;
                const float value = ShownValueAt(*image, float(x), float(y));
                if (!(minima ? value < best : value > best)) // or no number
                    continue;
                peak->x = x;
                peak->y = y;
                peak->height = best = value;
            }
    }
    AdoptPeak(peak.release());
    Update();
    return true;
}

bool TPeakList::RemovePeakNear(int x, int y)
{
    const int index = FindNear({double(x), double(y)}, kRemoveReach);
    RemoveAndTell(index);
    return index >= 0;
}

/// A list that is selected anew has no peak of its own selected: the press that follows
/// chooses one.
void TPeakList::SetSelected(bool select)
{
    if (select && !selected)
        Deselect();
    selected = select;
}

bool TPeakList::DeleteSelectedPart()
{
    if (selectedIndex < 0)
        return false;
    RemoveAndTell(selectedIndex);
    selected = false; // or the next Delete would take all others
    return true;
}

void TPeakList::RemoveAndTell(int index)
{
    if (index < 0)
        return;
    RemovePeak(index);
    Update();
    Tell(Code("dlPk"), index);
}

/// Selects a peak, or none when the list itself loses the selection.
void TPeakList::PressPeak(int index)
{
    if (index < 0) {
        if (selectedIndex >= 0)
            PrintToLog({});
        Deselect();
        selected = false;
        Update();
        Tell(Code("slPk"), -1);
        return;
    }
    Select(index);
    Update();
    const TPeak *peak = GetPeak(selectedIndex);
    if (HasListenerFor(Code("sRow")))
        Tell(Code("sRow"), index + 1);
    else
        PrintToLog(peak ? TextOf(*peak, widget) : QString());
    Tell(Code("slPk"), selectedIndex);
}

void TPeakList::Tell(TCode code, int value)
{
    if (HasListenerFor(code))
        Broadcast(code, &value);
}

// --- commands

void TPeakList::SnapToPixelMaxima()
{
    const TRef<TImage> image = ImageUnder(*this);
    if (!image)
        return;
    const bool graph = IsOnGraph(*this);
    for (const auto &peak : mPeaks) {
        const TBestPixel best(*image, RoundToInt(peak->x), graph ? 0 : RoundToInt(peak->y), graph, minima);
        if (!best.found)
            continue;
        peak->x = best.x;
        if (!graph)
            peak->y = best.y;
        peak->height = best.value;
    }
    Update();
}

void TPeakArray::SnapToPixelMaxima()
{
    const TRef<TImage> image = ImageUnder(*this);
    if (!image)
        return;
    const bool graph = IsOnGraph(*this);
    for (int i = 0; i < count; ++i) {
        const int column = RoundToInt(x[i]), row = graph ? 0 : RoundToInt(y[i]);
        if (column < 0 || column >= image->width || row < 0 || row >= image->height)
            continue;
        const float centre = ShownValue(*image, column, row);
        const TBestPixel best(*image, column, row, graph, false);
        value[i] = best.found ? best.value : centre;
        // A peak that already stands on the best pixel keeps its fraction.
        if (graph || !best.found) {
            x[i] = float(column);
            y[i] = graph ? y[i] : float(row);
        } else if (best.value > centre) {
            x[i] = float(best.x);
            y[i] = float(best.y);
        }
    }
    Update();
}

void TPeakList::KeepAtLatticeCommand()
{
    if (const TLattice *lattice = LatticeOf(*this))
        KeepPeaksAtLattice(*lattice, kLatticeTolerance);
    EndCommand();
}

void TPeakList::KeepNotAtLatticeCommand()
{
    if (const TLattice *lattice = LatticeOf(*this))
        KeepPeaksNotAtLattice(*lattice, kLatticeTolerance);
    EndCommand();
}

void TPeakList::RemoveOutsideSelectionCommand()
{
    RemoveBySelection(true);
}

void TPeakList::RemoveInsideSelectionCommand()
{
    RemoveBySelection(false);
}

/// Tested on the screen, where the user sees which peaks lie inside.
void TPeakList::RemoveBySelection(bool keepInside)
{
    TSelection *selection = widget && !IsOnGraph(*this) ? widget->CurrentSelection() : nullptr;
    if (selection)
        RemoveIf([&](const TPeak &peak) {
            const DPoint at = PeakOnScreen(*this, peak.x, peak.y, peak.height);
            return selection->Contains(at.ToPointF(), true) != keepInside;
        });
    EndCommand();
}

void TPeakArray::RemoveBySelectionCommand(bool keepInside)
{
    TSelection *selection = widget && !IsOnGraph(*this) ? widget->CurrentSelection() : nullptr;
    if (selection)
        KeepIf([&](int i) {
            const DPoint at = PeakOnScreen(*this, x[i], y[i], value[i]);
            return selection->Contains(at.ToPointF(), true) == keepInside;
        });
    Update();
}

void TPeakArray::KeepAtLatticeCommand(bool atLattice)
{
    const TLattice *lattice = LatticeOf(*this);
    if (lattice && atLattice)
        KeepAtLattice(*lattice, kLatticeTolerance);
    else if (lattice)
        KeepNotAtLattice(*lattice, kLatticeTolerance);
    Update();
}

void TPeakList::DeleteAllCommand()
{
    DeleteAllPeaks();
    EndCommand();
}

void TPeakList::EndCommand()
{
    Deselect();
    selected = false;
    Update();
}
