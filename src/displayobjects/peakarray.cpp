/*
 * Holds peaks as parallel vectors in which one index means the same peak throughout. Filters and
 * sorting therefore never move values directly: they make a list of indices, from which Take
 * rebuilds every field alike. PeaksInSelection fills such an array from a peak list, and whichever
 * way it takes, the constructor drops peaks with state 2.
 */
#include "displayobjects/peakarray.h"

#include "displayobjects/lattice.h"
#include "displayobjects/peaklist.h"
#include "displayobjects/peakmarkers.h"
#include "displayobjects/selection.h"
#include "documents/curves.h"

#include <QPainter>
#include <QWidget>

#include <algorithm>
#include <cmath>
#include <numeric>

// Resize and Take reach the fields only through here. A field that isn't listed would keep its old
// length and order and no longer match the others; both copying constructors name the fields
// separately.
template<typename TChange>
void TPeakArray::ForEachField(TChange change)
{
    change(x);
    change(y);
    change(width);
    change(scale);
    change(value);
    change(word1);
    change(word2);
    change(word3);
}

TPeakArray::TPeakArray(int n)
{
    typeTag = Code("pkar");
    Resize(n);
}

TPeakArray::TPeakArray(const TPeakArray &source, const IRect *rect)
    : TObject(source), count(source.count), x(source.x), y(source.y), width(source.width),
      scale(source.scale), value(source.value), word1(source.word1), word2(source.word2), word3(source.word3)
{
    if (rect)
        KeepIf([&](int i) { return RectContainsDPoint(DPoint(x[i], y[i]) + PixelMiddle, *rect); });
}

TPeakArray::TPeakArray(const TPeakList &source, const IRect *rect) : TPeakArray(source.Count())
{
    // Now serves as the write position. For five peaks of which two are skipped, the arrays start
    // with five entries and the final Resize cuts them to three.
    count = 0;
    for (const auto &peak : source.Peaks()) {
        if (peak->state == 2 || (rect && !RectContainsDPoint(DPoint(peak->x, peak->y) + PixelMiddle, *rect)))
            continue;
        x[count] = float(peak->x);
        y[count] = float(peak->y);
        width[count] = peak->width;
        scale[count] = peak->scale;
        value[count] = peak->height;
        word1[count] = peak->word1;
        word2[count] = peak->word2;
        word3[count] = peak->word3;
        ++count;
    }
    Resize(count);
}

TObject *TPeakArray::Clone()
{
    return new TPeakArray(*this);
}

void TPeakArray::Resize(int n)
{
    count = std::max(n, 0);
    ForEachField([this](auto &field) { field.resize(count); });
}

/// The entries with these indices, in their order.
void TPeakArray::Take(const std::vector<int> &entries)
{
    ForEachField([&](auto &field) {
        // Copied for its type, as fields hold floats or ints. Reading from the untouched field
        // allows any order: entries {2, 0} turn {5, 7, 9} into {9, 5}.
        auto taken = field;
        taken.resize(entries.size());
        std::transform(entries.begin(), entries.end(), taken.begin(), [&](int i) { return field[i]; });
        field = std::move(taken);
    });
    count = int(entries.size());
}

void TPeakArray::KeepAtLattice(const TLattice &lattice, float tolerance)
{
    KeepIf([&](int i) { return lattice.PlaceOf(x[i], y[i]).IsAtPoint(tolerance); });
}

void TPeakArray::KeepNotAtLattice(const TLattice &lattice, float tolerance)
{
    KeepIf([&](int i) { return lattice.PlaceOf(x[i], y[i]).IsAwayFromPoints(tolerance); });
}

void TPeakArray::SortByValue(int order)
{
    // Any other order leaves the peaks as they are.
    if (order != 0 && order != 1)
        return;
    std::vector<int> entries(count);
    std::iota(entries.begin(), entries.end(), 0);
    // Values that are no numbers come last.
    const auto key = [&](int i) {
        // Negating for the descending order lets one comparison serve both, with NaN last either
        // way: 3, NaN, 8 get the keys -3, infinity, -8 and end as 8, 3, NaN.
        return std::isnan(value[i]) ? HUGE_VALF : order == 0 ? value[i] : -value[i];
    };
    std::stable_sort(entries.begin(), entries.end(), [&](int a, int b) { return key(a) < key(b); });
    Take(entries);
}

void TPeakArray::SetWidget(TView *window)
{
    TObject::SetWidget(window);
    // The markers may lie anywhere in the view, so the bounds are the whole widget.
    if (window && window->Widget())
        bounds = window->Widget()->rect();
}

bool TPeakArray::HitTest(const QPoint &point)
{
    for (int i = 0; i < count; ++i)
        if (IsPeakHit(*this, point, x[i], y[i], value[i]))
            return true;
    return false;
}

void TPeakArray::Draw(QPainter *painter)
{
    TPeakMarkers markers(painter, 4);
    // The colour follows the one flag of the object; single entries can't be selected.
    for (int i = 0; i < count; ++i)
        markers.Add(PeakOnScreen(*this, x[i], y[i], value[i]), StandardColors[selected ? 3 : 2]);
    markers.Draw();
}

std::unique_ptr<TPeakArray> PeaksInSelection(const TPeakList &peaks, TSelection *selection)
{
    if (!selection)
        return std::make_unique<TPeakArray>(peaks);
    const TView *const view = selection->widget;
    if (selection->GetType() == Code("tsel")) {
        const DRect &place = selection->imageRect;
        // On a graph the edges are x values of the curve and have to become sample indices, which
        // is what the x of a peak counts there.
        const IRect rect = view && view->IsGraph()
                               ? SamplesWithin(*view->ShownImage(), view->ActiveCurve(), place.left, place.right)
                               : place.ToIRect();
        return std::make_unique<TPeakArray>(peaks, &rect);
    }
    // Filters a copy, so the caller's list keeps all its peaks.
    TPeakList inside(peaks);
    inside.KeepPeaksInSelection(selection);
    return std::make_unique<TPeakArray>(inside);
}
