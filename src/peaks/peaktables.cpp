/*
 * Opens tables with a row for each peak of a list, an array or a volume, and keeps the selected
 * row and the selected peak together. The numbers are written into a new image, which a TTable
 * shows. For lists a TPeakLink then stands between table and list: it turns a row into the index
 * of a peak and back, by way of the ids that it noted when it was made. The table owns the link.
 * Tables of a TPeakArray get none.
 */
#include "displayobjects/peakarray.h"
#include "displayobjects/peaklist.h"
#include "documents/image.h"
#include "documents/image3d.h"
#include "peaks/table.h"

#include <algorithm>
#include <numeric>
#include <vector>

// Tables of peaks, and how their rows and the markers find each other.

namespace {

const auto &PeaksIn(const TPeakList &list)
{
    return list.Peaks();
}

const auto &PeaksIn(const TListArray<TPeak3D> &list)
{
    return list.Items();
}

/// Stands between both, so that each hears only what the user has done to the other. The
/// code is that of the message which selects a peak by its index.
template<typename TList, TCode kSelect>
class TPeakLink : public TListener, public TCommander {
public:
    // The ids are noted in the order of the rows, so the list must still be in that order here.
    // Later it may lose peaks: the rows keep their ids. At least one peak per row, as SelectRowOf
    // divides by it.
    TPeakLink(TTable &table, TList &peaks, int peaksPerRow, bool isReversed) : mTable(table), mPeaksPerRow(std::max(peaksPerRow, 1))
    {
        for (const auto &peak : PeaksIn(peaks))
            mPeaks.push_back(peak->id);
        if (isReversed)
            std::reverse(mPeaks.begin(), mPeaks.end());
        LinkListeners(&table, this, Code("sRow"));
        LinkListeners(&peaks, this, kSelect);
        LinkListeners(&peaks, this, Code("sRow")); // else the list writes to the log
        // The other direction: Broadcast reaches the list through this, and List() finds it by the
        // same link.
        LinkListeners(this, &peaks, kSelect);
    }

    void RespondToMessage(TMessage *message) override
    {
        if (message->code == Code("sRow") && message->sender == &mTable)
            SelectPeakOf(*static_cast<const int *>(message->data));
        else if (message->code == kSelect)
            SelectRowOf(*static_cast<const int *>(message->data));
    }

private:
    /// None once it is gone.
    TList *List() const { return dynamic_cast<TList *>(FindListenerFor(kSelect)); }

    void SelectPeakOf(int row)
    {
        TList *const list = List();
        if (!list)
            return;
        int index = -1;
        // Rows count from 1. With two peaks per row, row 3 has the ids at 4 and 5, and the first
        // that is still in the list is selected. Row -1 leaves the index at -1, which deselects.
        const qint64 first = qint64(row - 1) * mPeaksPerRow;
        for (qint64 i = first; row > 0 && index < 0 && i < first + mPeaksPerRow && i < qint64(mPeaks.size()); ++i)
            index = IndexOf(*list, mPeaks[i]);
        if (index == list->selectedIndex)
            return; // the list would take the same peak again for the wish to deselect it
        Broadcast(kSelect, &index);
    }

    void SelectRowOf(int index)
    {
        const TList *const list = List();
        const bool isPeak = list && index >= 0 && index < list->Count();
        const auto found = isPeak ? std::find(mPeaks.begin(), mPeaks.end(), PeaksIn(*list)[size_t(index)]->id) : mPeaks.end();
        // The reverse of SelectPeakOf: the id at 5, with two peaks per row, is in row 5 / 2 + 1 =
        // 3. ShowRow doesn't report the row back, so the messages don't run in a circle.
        mTable.ShowRow(found == mPeaks.end() ? -1 : int((found - mPeaks.begin()) / mPeaksPerRow) + 1);
    }

    static int IndexOf(const TList &list, qint64 id)
    {
        const auto &peaks = PeaksIn(list);
        const auto found = std::find_if(peaks.begin(), peaks.end(), [id](const auto &peak) { return peak->id == id; });
        return found == peaks.end() ? -1 : int(found - peaks.begin());
    }

    TTable &mTable;
    std::vector<qint64> mPeaks; // by row
    int mPeaksPerRow;
};

} // namespace

void LinkTable(TTable &table, TPeakList &peaks, int peaksPerRow, bool isReversed)
{
    table.link = std::make_unique<TPeakLink<TPeakList, Code("slPk")>>(table, peaks, peaksPerRow, isReversed);
    const TImage *const source = peaks.widget ? peaks.widget->ShownImage() : nullptr;
    if (TImage *const rows = table.ShownImage(); rows && source)
        rows->ComeFrom(*source); // the table is saved beside it
}

void LinkTable(TTable &table, TListArray<TPeak3D> &peaks)
{
    table.link = std::make_unique<TPeakLink<TListArray<TPeak3D>, Code("slct")>>(table, peaks, 1, false);
}

// --- their places and values

namespace {

/// With a row for each peak, which `fill` writes.
template<typename TFill>
TTable *OpenPeakTable(int count, const QStringList &columns, int columnWidth, TFill fill)
{
    const auto image = TRef<TImage>::Adopt(new TImage(columns.size(), count));
    float *row = image->array.Write();
    // Rows follow each other without gaps, so fill has to write as many values as there are
    // columns.
    for (int i = 0; i < count; ++i, row += columns.size())
        fill(i, row);
    auto *const table = new TTable(image.Get(), columnWidth, 24);
    table->SetHeading("Peak List");
    table->SetColumnTitles(columns);
    // Places keep one decimal from 1000 on, where other values change to an exponent.
    std::vector<int> places(columns.size() - 1); // the last column has the values
    std::iota(places.begin(), places.end(), 0);
    table->SetPlaceColumns(places);
    QStringList numbers;
    for (int i = 1; i <= count; ++i)
        numbers << QString::number(i);
    table->SetRowTitles(numbers);
    return table;
}

/// A graph has no rows of pixels.
QStringList ColumnsFor(const TView *view)
{
    return view && view->IsGraph() ? QStringList{"X", "Height"} : QStringList{"X", "Y", "Height"};
}

void FillRow(float *row, const QStringList &columns, double x, double y, float height)
{
    row[0] = float(x);
    if (columns.size() > 2)
        row[1] = float(y);
    // The height goes to the last column, whether or not there is one for y.
    row[columns.size() - 1] = height;
}

} // namespace

void ShowPeaksInTable(TPeakList &peaks)
{
    const QStringList columns = ColumnsFor(peaks.widget);
    TTable *const table = OpenPeakTable(peaks.Count(), columns, 80, [&](int i, float *row) {
        const TPeak &peak = *peaks.GetPeak(i);
        FillRow(row, columns, peak.x, peak.y, peak.height);
    });
    LinkTable(*table, peaks);
}

void ShowPeaksInTable(const TPeakArray &peaks)
{
    const QStringList columns = ColumnsFor(peaks.widget);
    OpenPeakTable(peaks.count, columns, 60,
                  [&](int i, float *row) { FillRow(row, columns, peaks.x[i], peaks.y[i], peaks.value[i]); });
}

void ShowPeaksInTable(TImage3D &volume)
{
    // The volume must have a peak list. Opening the table doesn't check for one.
    TListArray<TPeak3D> &peaks = *volume.peakList;
    TTable *const table = OpenPeakTable(peaks.Count(), {"X", "Y", "Z", "Value"}, 60, [&](int i, float *row) {
        const TPeak3D &peak = *peaks.ItemAt(i);
        row[0] = float(peak.x);
        row[1] = float(peak.y);
        row[2] = float(peak.z);
        row[3] = peak.value1;
    });
    LinkTable(*table, peaks);
    if (auto *const window = volume.widget ? volume.widget->Widget() : nullptr)
        QObject::connect(table, &TTable::rowSelected, window, [window] { window->update(); });
}
