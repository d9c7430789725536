#pragma once

#include "core/typednumbers.h"

#include <QDialog>

class QCheckBox;
class QComboBox;
class QGroupBox;
class QLineEdit;
class QSlider;
class TColorButton;
class TPlot;
struct TGraphStyle;

/// Axis limits and the style of the active curve. Each change is seen at once; there is
/// nothing to accept. It belongs to its plot, which tells it of its changes.
class TGraphStyleDialog : public QDialog {
    Q_OBJECT

public:
    TGraphStyleDialog(TPlot &plot, QWidget *parent);
    void Refresh(); ///< from the plot

private:
    TGraphStyle &Style();
    void Changed();
    void SetOpacity(float opacity);

    TPlot &mPlot;
    QComboBox *mCurve;
    QCheckBox *mGrid, *mFilledMarkers, *mCentred;
    TColorButton *mColor;
    QSlider *mOpacity;
    QLineEdit *mColumnWidth;
    QGroupBox *mMarkers, *mBars;
    TTypedNumbers mNumbers;
};
