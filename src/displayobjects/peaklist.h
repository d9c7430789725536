#pragma once

#include "core/document.h"
#include "core/messages.h"
#include "core/object.h"
#include "displayobjects/peak.h"

#include <deque>
#include <memory>

class TImage;
class TLattice;
class TPeakArray;
class TSelection;

/// The peaks drawn over an image or graph; owns them. Index 0 is the newest. On a
/// graph, x counts samples and the height is the y of the marker.
///
/// One peak or none is selected. Tables and other lists follow it: 'sRow' carries
/// rows from 1, 'slPk' and 'dlPk' indices from 0. What a message has changed is not
/// sent on.
class TPeakList : public TObject, public TListener, public TCommander {
public:
    TPeakList();
    TPeakList(const TPeakList &source); ///< in reverse order
    explicit TPeakList(const TPeakArray &source, bool all = true);

    int Count() const { return int(mPeaks.size()); }
    void AddPeak(const TPeak &peak); ///< as index 0
    void AdoptPeak(TPeak *peak);     ///< the record itself
    void AddPeaks(const TImage &rows); ///< x, y and height in each row of three or more columns
    TRef<TImage> ToImage() const;      ///< such an image; the list isn't empty
    TPeak *GetPeak(int index) const;
    void RemovePeak(int index);
    bool RemovePeakNear(int x, int y); ///< the nearest within 4 pixels; sends 'dlPk'
    void DeleteAllPeaks();
    void KeepPeaksInSelection(TSelection *selection);
    void KeepPeaksNotInSelection(TSelection *selection);
    void KeepPeaksAtLattice(const TLattice &lattice, float tolerance);
    void KeepPeaksNotAtLattice(const TLattice &lattice, float tolerance);
    void RemoveClosePeaks(float distance); ///< the older of two stays; a graph measures along x
    void PrintPeakValues(int radius); ///< to the log; −1 single pixels
    /// From the newest on.
    const std::deque<std::unique_ptr<TPeak>> &Peaks() const { return mPeaks; }

    void RespondToMessage(TMessage *message) override; ///< 'dlPk', 'sRow', 'slPk'
    void Draw(QPainter *painter) override;
    bool HitTest(const QPoint &point) override;
    bool MousePress(QMouseEvent *event, int tool) override; ///< selects, adds, removes
    void SetSelected(bool select) override;
    bool DeleteSelectedPart() override; ///< the selected peak; sends 'dlPk'
    void SetWidget(TView *window) override;
    TObject *Clone() override;

    // What the user does to them.
    void SnapToPixelMaxima();
    void KeepAtLatticeCommand();
    void KeepNotAtLatticeCommand();
    void RemoveOutsideSelectionCommand();
    void RemoveInsideSelectionCommand();
    void DeleteAllCommand();

    // peaks
    bool ContextMenu(QContextMenuEvent *event) override; ///< sends 'EPks'
    void SaveAsTextFile();
    void SaveAsStructureFile();
    bool SaveToFile(const QString &name, int type); ///< 0 text, 1 structure, 2 raw
    std::unique_ptr<TPeakArray> ToArray() const;    ///< in the same view

    int selectedIndex = -1;
    int minima = 0; ///< the peaks are minima
    float minimumHeight = 0, maximumHeight = 0;
    bool snap = true; ///< peaks added by hand move to the largest value nearby, minima to the smallest

private:
    template<typename TTest>
    void RemoveIf(TTest test)
    {
        std::erase_if(mPeaks, [&](const auto &peak) { return test(*peak); });
        FindSelectedPeak();
    }
    template<typename TTest>
    void KeepReversed(TTest test);
    void FindSelectedPeak();
    void Deselect();
    void Select(int index); ///< the selected one again: none
    int FindNear(const DPoint &place, int reach) const;
    int PeakAt(const QPoint &point, int reach);
    void RemoveAndTell(int index);
    const TImage *ImageForNewPeak(const QPoint &point);
    void PressPeak(int index);
    bool AddPeakAt(const QPoint &point);
    void Tell(TCode code, int value);
    void RemoveBySelection(bool keepInside);
    void EndCommand();

    std::deque<std::unique_ptr<TPeak>> mPeaks; // the newest first
};

/// The newest peak list of a view, or none.
TPeakList *PeaksOf(const TView &view);
/// Puts a list in its place, or the first one; the old one is deleted.
void ReplacePeaks(TView &view, std::unique_ptr<TPeakList> peaks);

/// The part of a complex image that is shown, the value of a real one. The second
/// samples between pixels, and takes the modulus for the intensity.
float ShownValue(const TImage &image, int x, int y);
float ShownValueAt(const TImage &image, float x, float y);
