/*
 * Keeps owned peak records in a list, newest first, with the index of the selected one, and
 * filters, exports and draws them. Insertions in this code end in AdoptPeak, which puts a record
 * at the front, so copying or rebuilding a list turns its order round. Filters by selection erase
 * in place and look the selected peak up again; filters by lattice or distance rebuild the list
 * and end with none selected. The flag in a record and selectedIndex tell the same thing and must
 * change together. Messages end in Select, Deselect or RemovePeak.
 */
#include "displayobjects/peaklist.h"

#include "core/format.h"
#include "core/lists.h"
#include "core/neighbours.h"
#include "core/numbers.h"
#include "core/paint.h"
#include "core/report.h"
#include "displayobjects/lattice.h"
#include "displayobjects/peakarray.h"
#include "displayobjects/peakmarkers.h"
#include "displayobjects/selection.h"
#include "documents/image.h"

#include <QPainter>
#include <QWidget>

#include <algorithm>
#include <cmath>
#include <unordered_set>
#include <utility>

namespace {

/// A peak with the values that every way from an array to a list takes over.
TPeak PeakOf(const TPeakArray &peaks, int i)
{
    TPeak peak(peaks.x[i], peaks.y[i], peaks.value[i]);
    peak.word1 = peaks.word1[i];
    peak.word2 = peaks.word2[i];
    return peak;
}

} // namespace

TPeakList::TPeakList()
{
    typeTag = Code("pkLs");
}

TPeakList::TPeakList(const TPeakList &source)
    : TObject(source), TListener(), TCommander(), minima(source.minima), snap(source.snap)
{
    // Walking from index 0 and inserting at the front reverses the order: A, B, C becomes C, B, A.
    // AdoptPeak clears the flags, so the copy starts with nothing selected.
    for (const auto &peak : source.mPeaks)
        AddPeak(*peak);
}

TPeakList::TPeakList(const TPeakArray &source, bool all) : TPeakList()
{
    // With all false, an entry needs a nonzero word1 or word2 to be taken. The last entry taken
    // becomes index 0.
    for (int i = 0; i < source.count; ++i)
        if (all || source.word1[i] != 0 || source.word2[i] != 0)
            AddPeak(PeakOf(source, i));
}

TObject *TPeakList::Clone()
{
    return new TPeakList(*this);
}

TPeakList *PeaksOf(const TView &view)
{
    const TDisplayObjectList *const objects = view.DisplayObjects();
    return objects ? static_cast<TPeakList *>(objects->FindOfType(Code("pkLs"), 0)) : nullptr;
}

void ReplacePeaks(TView &view, std::unique_ptr<TPeakList> peaks)
{
    // The old list leaves first, so that PeaksOf finds it and not the new one.
    if (TPeakList *const old = PeaksOf(view))
        view.RemoveDisplayObject(old);
    view.AddDisplayObject(peaks.release());
    view.Widget()->update();
}

// --- contents

void TPeakList::AddPeak(const TPeak &peak)
{
    AdoptPeak(new TPeak(peak));
}

void TPeakList::AdoptPeak(TPeak *peak)
{
    // Both ends are set before the insertion, because an empty list takes the first height for
    // both; the initial 0 would otherwise count as a height. Heights 5, 2, 9 give 2 and 9.
    minimumHeight = mPeaks.empty() ? peak->height : std::min(minimumHeight, peak->height);
    maximumHeight = mPeaks.empty() ? peak->height : std::max(maximumHeight, peak->height);
    peak->selected = false;
    mPeaks.emplace_front(peak);
    // The selected peak has moved one place back.
    if (selectedIndex >= 0)
        ++selectedIndex;
}

void TPeakList::AddPeaks(const TImage &rows)
{
    for (int row = 0; row < rows.height; ++row)
        AddPeak({rows.ValueAt(0, row), rows.ValueAt(1, row), rows.ValueAt(2, row)});
}

TRef<TImage> TPeakList::ToImage() const
{
    auto rows = TRef<TImage>::Adopt(new TImage(3, Count()));
    float *value = rows->array.Write();
    // Rows go out in list order, three floats each, so peak i starts at 3 * i. AddPeaks reads from
    // row 0 and thus brings them back in reverse.
    for (const auto &peak : mPeaks) {
        *value++ = float(peak->x);
        *value++ = float(peak->y);
        *value++ = peak->height;
    }
    rows->SetName("PeakList");
    return rows;
}

TPeak *TPeakList::GetPeak(int index) const
{
    return index >= 0 && index < Count() ? mPeaks[index].get() : nullptr;
}

void TPeakList::RemovePeak(int index)
{
    if (index < 0 || index >= Count())
        return;
    mPeaks.erase(mPeaks.begin() + index);
    // With index 5 selected, removing 2 makes it 4, and removing 7 leaves it.
    if (selectedIndex == index)
        selectedIndex = -1;
    else if (selectedIndex > index)
        --selectedIndex;
}

/// After peaks have left by themselves.
void TPeakList::FindSelectedPeak()
{
    // The flags travel with the records, so the index can be found again after an erase has
    // shifted places. It becomes -1 if the selected peak has gone.
    const auto found = std::find_if(mPeaks.begin(), mPeaks.end(), [](const auto &peak) { return peak->selected; });
    selectedIndex = found == mPeaks.end() ? -1 : int(found - mPeaks.begin());
}

void TPeakList::DeleteAllPeaks()
{
    mPeaks.clear();
    minimumHeight = maximumHeight = 0;
    selectedIndex = -1;
}

void TPeakList::KeepPeaksInSelection(TSelection *selection)
{
    // Peak places are in the image, hence false for onScreen. Without a selection the list stays
    // whole.
    if (selection)
        RemoveIf([&](const TPeak &peak) { return !selection->Contains({peak.x, peak.y}, false); });
}

void TPeakList::KeepPeaksNotInSelection(TSelection *selection)
{
    if (selection)
        RemoveIf([&](const TPeak &peak) { return selection->Contains({peak.x, peak.y}, false); });
}

/// The records themselves stay, since tables know them.
template<typename TTest>
void TPeakList::KeepReversed(TTest test)
{
    // The records move out first, so DeleteAllPeaks resets just the heights and the selection.
    // Those that pass are released to AdoptPeak, which also works out the heights anew; the rest
    // are freed with the local deque.
    auto before = std::exchange(mPeaks, {});
    DeleteAllPeaks();
    for (auto &peak : before)
        if (test(*peak))
            AdoptPeak(peak.release());
}

void TPeakList::KeepPeaksAtLattice(const TLattice &lattice, float tolerance)
{
    // Peaks in state 2 are dropped here and in the opposite filter, wherever they stand.
    KeepReversed([&](const TPeak &peak) { return peak.state != 2 && lattice.PlaceOf(peak.x, peak.y).IsAtPoint(tolerance); });
}

void TPeakList::KeepPeaksNotAtLattice(const TLattice &lattice, float tolerance)
{
    KeepReversed([&](const TPeak &peak) {
        return peak.state != 2 && lattice.PlaceOf(peak.x, peak.y).IsAwayFromPoints(tolerance);
    });
}

void TPeakList::RemoveClosePeaks(float distance)
{
    const bool onGraph = widget && widget->IsGraph();
    std::vector<DPoint> places;
    for (const auto &peak : mPeaks)
        places.emplace_back(peak->x, onGraph ? 0 : peak->y);
    // Place i belongs to mPeaks[i], so the list must not change until the loop is over.
    const TNeighbours neighbours(places);
    // As a float, 3.3 is about 3.29999995, less than a distance of 3.3 in double; the next float
    // up, about 3.3000002, includes it.
    const double reach = std::nextafter(distance, HUGE_VALF); // 3.3 apart are within 3.3
    std::unordered_set<const TPeak *> close;
    for (size_t i = 0; i < places.size(); ++i) {
        // Higher indices are older, so a peak goes if an older one is near, even one that goes
        // itself. With distance 3 and peaks at 4, 2 and 0 from newest to oldest, 4 goes because of
        // 2, and 2 because of 0.
        const bool isClose = neighbours.AnyNear(
            i, reach, [&](size_t other, const DPoint &way) { return other > i && Length(way) <= reach; });
        if (isClose)
            close.insert(mPeaks[i].get());
    }
    // The set holds addresses, which remain valid because the records are moved and not copied.
    KeepReversed([&](const TPeak &peak) { return close.count(&peak) == 0; });
    Update();
}

void TPeakList::PrintPeakValues(int radius)
{
    const TImage *image = widget && !widget->IsGraph() ? widget->ShownImage() : nullptr;
    if (!image || !image->isComplex)
        return;
    const auto inside = [&](int x, int y) { return x >= 0 && x < image->width && y >= 0 && y < image->height; };

    // Peaks and parts of discs beside the image are left out; the numbers are those
    // of the list.
    QString text = radius == -1 ? "Num\tAmplitude\tPhase\n" : "Num\tReal\tImaginary\n";
    int number = 0;
    for (const auto &peak : mPeaks) {
        // Counted before the test, so a peak beside the image leaves a gap, as in 1, 3.
        ++number;
        const int x = RoundToInt(peak->x), y = RoundToInt(peak->y);
        if (!inside(x, y))
            continue;
        const float first = radius == -1 ? image->GetModulusAt(x, y) : image->GetPixelReal(x, y, radius);
        const float second = radius == -1 ? image->PhaseAt(x, y) : image->GetPixelImag(x, y, radius);
        text += QString::number(number) + '\t' + DecimalText(first) + '\t' + DecimalText(second) + '\n';
    }
    WriteToLog(text + '\n');
}

// --- the selected peak

void TPeakList::Deselect()
{
    if (TPeak *peak = GetPeak(selectedIndex))
        peak->selected = false;
    selectedIndex = -1;
}

void TPeakList::Select(int index)
{
    // Compared before Deselect sets the index to -1, so that choosing the same peak twice ends
    // with none. A new index must name an existing peak, as RespondToMessage makes sure.
    const bool again = index == selectedIndex;
    Deselect();
    if (again)
        return;
    GetPeak(index)->selected = true;
    selectedIndex = index;
}

void TPeakList::RespondToMessage(TMessage *message)
{
    // Other codes are turned away before the data is read as an int.
    if (message->code != Code("dlPk") && message->code != Code("sRow") && message->code != Code("slPk"))
        return;
    const int value = *static_cast<const int *>(message->data);
    if (message->code == Code("dlPk")) {
        // The selection ends even if another peak is deleted.
        Deselect();
        RemovePeak(value);
    } else if (value == -1) {
        Deselect();
    } else if (const int index = message->code == Code("sRow") ? value - 1 : value; GetPeak(index)) {
        // Row 3 has become index 2 here. Row 0 would be -1, for which GetPeak gives null, so it is
        // ignored.
        Select(index);
    }
    Update();
}

void TPeakList::SetWidget(TView *window)
{
    TObject::SetWidget(window);
    // The bounds are the whole widget, not the extent of the peaks.
    if (window && window->Widget())
        bounds = window->Widget()->rect();
}

// --- drawing

void TPeakList::Draw(QPainter *painter)
{
    TPeakMarkers markers(painter, widget && widget->IsGraph() ? 3 : 4);
    for (const auto &peak : mPeaks)
        markers.Add(PeakOnScreen(*this, peak->x, peak->y, peak->height), selected ? StandardColors[3] : peak->color);
    // Markers come first, so that the frame of the selected peak lies on top.
    markers.Draw();
    if (const TPeak *peak = GetPeak(selectedIndex)) {
        const DPoint at = PeakOnScreen(*this, peak->x, peak->y, peak->height);
        // The order is top, left, bottom, right. The frame reaches 6 pixels to each side, beyond
        // the 3 or 4 of a marker.
        const DRect frame(at.y - 6, at.x - 6, at.y + 6, at.x + 6);
        FrameRect16Color(painter, frame.ToIRect(), StandardColors[2], 3);
        painter->setPen(Qt::black);
    }
}
