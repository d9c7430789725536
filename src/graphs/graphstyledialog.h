#pragma once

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
    void ChangeLimit(int index, const QString &text);

    TPlot &mPlot;
    QComboBox *mCurve;
    QLineEdit *mLimits[4]; ///< x from, to, y from, to
    QCheckBox *mGrid, *mFilledMarkers, *mCentred;
    TColorButton *mColor;
    QSlider *mOpacity;
    QLineEdit *mOpacityText, *mMarkerSize, *mColumnWidth;
    QGroupBox *mMarkers, *mBars;
};
