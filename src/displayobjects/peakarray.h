#pragma once

#include "core/object.h"

#include <memory>
#include <vector>

class TLattice;
class TPeakList;
class TSelection;

/// The same peaks as parallel arrays, for computing; mostly a temporary.
class TPeakArray : public TObject {
public:
    explicit TPeakArray(int n); ///< not filled
    TPeakArray(const TPeakArray &source, const IRect *rect = nullptr); ///< only those inside
    explicit TPeakArray(const TPeakList &source, const IRect *rect = nullptr);

    void KeepAtLattice(const TLattice &lattice, float tolerance);
    void KeepNotAtLattice(const TLattice &lattice, float tolerance);
    void SortByValue(int order); ///< 0 ascending, 1 descending
    void Resize(int n);

    void Draw(QPainter *painter) override;
    bool HitTest(const QPoint &point) override;
    void SetWidget(TView *window) override;
    TObject *Clone() override;

    // What the user does to them. The commands take selection and lattice of the view
    void SnapToPixelMaxima();
    void RemoveBySelectionCommand(bool keepInside);
    void KeepAtLatticeCommand(bool atLattice); ///< or those away from it

    // peaks
    bool WriteToFile(const QString &name, int type) const; ///< 0 text, 1 structure, 2 raw; adds the suffix
    void SaveAsTextFile();
    void SaveAsStructureFile();
    bool ContextMenu(QContextMenuEvent *event) override;

    int count = 0;
    std::vector<float> x, y, width, scale, value;
    std::vector<int> word1, word2, word3;

private:
    template<typename TChange>
    void ForEachField(TChange change);
    template<typename TTest>
    void KeepIf(TTest test)
    {
        std::vector<int> kept;
        for (int i = 0; i < count; ++i)
            if (test(i))
                kept.push_back(i);
        Take(kept);
    }
    void Take(const std::vector<int> &entries);
};

/// The peaks that a lattice is fitted to: all without a selection, those inside an oval
/// or a polygon, those in the rectangle of any other.
std::unique_ptr<TPeakArray> PeaksInSelection(const TPeakList &peaks, TSelection *selection);
