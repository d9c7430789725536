/*
 * Copies and numbers peak records, converts their x on a graph to data units, and filters or sorts
 * lists of volume peaks. Those lists store the selection twice, as a flag in the peak and as an
 * index in the list, so both list operations end by deriving the index from the flags again.
 */
#include "displayobjects/peak.h"

#include "core/view.h"
#include "displayobjects/selection.h"
#include "documents/curves.h"
#include "documents/image.h"

#include <algorithm>
#include <atomic>
#include <cmath>

FRGBColor DefaultPeakColor = {1, 0, 0, 1};

// The copy constructor runs through here too, so a field missing from this list is lost in every
// copy. The id is left out on purpose: a new copy draws a fresh one and an assigned record keeps
// its own.
TPeak &TPeak::operator=(const TPeak &source)
{
    x = source.x;
    y = source.y;
    height = source.height;
    word1 = source.word1;
    word2 = source.word2;
    word3 = source.word3;
    width = source.width;
    scale = source.scale;
    selected = false;
    state = source.state;
    color = source.color;
    return *this;
}

qint64 NewPeakId()
{
    // Atomic, so threads that create peaks at once still get different numbers; the first is 1.
    static std::atomic<qint64> last = 0;
    return ++last;
}

TPeak3D &TPeak3D::operator=(const TPeak3D &source)
{
    x = source.x;
    y = source.y;
    z = source.z;
    value1 = source.value1;
    value2 = source.value2;
    selected = false;
    return *this;
}

double PeakSampling(const TView *view)
{
    const TImage *image = view && view->IsGraph() ? view->ShownImage() : nullptr;
    if (!image)
        return 1;
    // At least 1, since it divides below. For 101 samples from 0 to 50 it is 100, and the step
    // 0.5.
    const int last = std::max(image->width - 1, 1);
    const double step = std::abs(PeakPlace(view, last) - PeakPlace(view, 0)) / last;
    return step > 0 ? step : 1;
}

double PeakPlace(const TView *view, double x)
{
    const TImage *image = view && view->IsGraph() ? view->ShownImage() : nullptr;
    return image ? PlaceOfSample(*image, view->ActiveCurve(), x) : x;
}

namespace {

/// After the items of a list have changed their places.
void FindSelected(TListArray<TPeak3D> &peaks)
{
    const auto &items = peaks.Items();
    const auto selected = std::find_if(items.begin(), items.end(), [](const auto &p) { return p->selected; });
    peaks.selectedIndex = selected == items.end() ? -1 : int(selected - items.begin());
}

} // namespace

void KeepInSelection(TListArray<TPeak3D> &peaks, TSelection &selection)
{
    // On a graph it encloses samples, whatever their values.
    const bool isOnGraph = selection.widget && selection.widget->IsGraph();
    const bool isRectangle = selection.GetType() == Code("tsel");
    std::erase_if(peaks.Items(), [&](const auto &peak) {
        const DPoint place(peak->x, peak->y);
        if (!isRectangle)
            return !selection.Contains(place.ToPointF(), false);
        DPoint middle = place + PixelMiddle;
        // Puts the place on the top edge, so that x alone decides.
        if (isOnGraph)
            middle.y = selection.imageRect.top;
        return !DRectContainsDPoint(middle, selection.imageRect);
    });
    FindSelected(peaks);
}

void SortByValue(TListArray<TPeak3D> &peaks)
{
    // Values that are no numbers come last.
    const auto key = [](const auto &peak) { return std::isnan(peak->value1) ? -HUGE_VALF : peak->value1; };
    // A NaN compared directly would break the consistent order that the sort requires. Equal
    // values keep their sequence.
    std::stable_sort(peaks.Items().begin(), peaks.Items().end(),
                     [&](const auto &a, const auto &b) { return key(a) > key(b); });
    FindSelected(peaks);
}
