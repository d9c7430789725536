#pragma once

#include "core/object.h"

#include <vector>

class TLattice;
class TPeakList;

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
    void SnapToPixelMaxima();

    // peaks
    TPeakArray *PairPeaks(float largestDistance, bool unresolved, float dx, float dy) const; ///< new
    bool WriteToFile(const QString &name, int type) const; ///< 0 text, 1 structure, 2 raw; adds the suffix
    void SaveAsTextFile();
    void SaveAsStructureFile();
    void ParabolicFitToNearestNeighbors();
    void FitToGaussians();
    void FitToGaussiansShowTable();
    void ShowTable();
    bool ContextMenu(QContextMenuEvent *event) override;

    int count = 0;
    std::vector<float> x, y, word4, scale, value;
    std::vector<int> word1, word2, word3;
};
