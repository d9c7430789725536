#pragma once

#include "graphs/graphwidget.h"

#include <vector>

class TGraphRuler;
class TPeakList;

/// How high the columns of one type of atom are.
struct TPeakType {
    float low, high; ///< both included
    FRGBColor color;

    bool Holds(float height) const { return low <= height && height <= high; }
};

/// The histogram of the heights of peaks, on which types of peaks are marked with the ruler.
class TPeakHistogramDisplay : public TGraphWidget {
    Q_OBJECT

public:
    explicit TPeakHistogramDisplay(QWidget *parent = nullptr);

    void SetPeaks(const TPeakList *peaks); ///< or none; the types stay
    /// Makes a type of the range that was drawn last. False when there is none, or when it
    /// holds no part of the histogram.
    bool AddPeakType();
    void RemoveRulers();
    void WidenType(int index, float height); ///< until it holds that height
    void RemoveTypes(); ///< and the rulers

    void DrawGraph(QPainter *painter) override;

    const std::vector<TPeakType> &Types() const { return mTypes; }
    /// The first one that holds the height, −1 for none.
    int TypeOf(float height) const;

    float lowest = 0, highest = 0; ///< of the peaks

signals:
    void peakTypeAdded(bool isThere); ///< a range that can become a type
    void peakTypeModified(int index);

protected:
    void mouseReleaseEvent(QMouseEvent *event) override;

private:
    TGraphRuler *NewRange() const;

    std::vector<TPeakType> mTypes; ///< the rulers know their indices
};
