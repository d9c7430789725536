#pragma once

#include "aberrations/aberrationanalysis.h"
#include "documents/image.h"
#include "frame/window.h"

#include <initializer_list>
#include <map>

class QAbstractButton;
class QLayout;
class TGraphWidget;
class TImageWidget;
class TPeakHistogramDisplay;
class TPeakList;

/// Leads through an analysis of the lens errors in the wave of a crystal: region, peaks, their
/// types, the wave of an ideal lens, errors, focus. It works on copies, which are in Å.
///
/// The peaks on the pane "exitWave" count, whoever changes them; those on the other panes and
/// the histogram follow.
class TAnalyzeAberrationWindow : public TWindow {
    Q_OBJECT

public:
    /// Of a complex image of real space in Å or nm, with the peaks and the region that are
    /// there or none. The caller shows the window.
    TAnalyzeAberrationWindow(const TImage &wave, const TPeakList *peaks, const std::optional<IRect> &region);

    void ZoomToRegion();
    void RespondToMessage(TMessage *message) override;
    bool eventFilter(QObject *watched, QEvent *event) override;

protected:
    void keyPressEvent(QKeyEvent *event) override;

private:
    using TAction = void (TAnalyzeAberrationWindow::*)();

    // --- controls
    void BuildControls();
    QWidget *UpperPane();
    QLayout *Waves();
    QLayout *PeakControls();
    QLayout *TypeControls();
    QLayout *StepControls();
    QWidget *TermControls();
    QLayout *Results();
    QWidget *LowerPane();
    QWidget *FilterControls();
    QWidget *StepButton(const QString &text, const char *name, TAction action, bool isCheckable = false);
    void RunStep(TAction action);

    template<typename T>
    T &Control(const char *name) const
    {
        return *findChild<T *>(name);
    }
    void Enable(std::initializer_list<const char *> names, bool isEnabled = true);
    QString Text(const char *name) const; ///< of a field
    /// That a field holds, or none after a message.
    std::optional<double> Number(const char *name, const QString &caption, double least, double most) const;
    void SetList(const char *name, const QStringList &lines);
    bool IsPreset(const char *name) const; ///< nobody has typed into the field
    void SetPreset(const char *name, int value);

    // --- what the panes show
    void Describe(TImage &image) const;
    void Show(TImageWidget &pane, const TArray &wave, const QString &name);
    void ShowWaves();
    void ShowRegion();
    void ShowShape(int type, bool isSmooth);
    void TakePeaks();
    void TakeRegion();
    void TakeDisplayMode(int mode);
    void ForgetIdealWave();
    bool TakeScale();

    // --- peaks
    std::vector<DPoint> PeakPlaces() const;
    void PeaksChanged();
    void ShowPeakCopies();
    void ShowSingleType();
    void SetPeakSearchCriteria(const std::vector<DPoint> &peaks);
    void ForgetThresholds();
    void FindPeaks();
    int ColumnRadius(const std::vector<DPoint> &places) const;
    void ColorPeaks();
    void SelectRulerTool(bool isOn);
    void ShowTypes();
    void AddPeakType();
    void PeakTypeMoved(int index);
    void FinalizeTypes();
    std::vector<int> PeakTypes() const; ///< of each peak, −1 for none
    void KeepTypes(const std::vector<int> &types);
    void ClearTypes();
    void UseSingleType();

    // --- steps
    bool FindDistances();
    bool FitShapes();
    void BuildIdealWave();
    void CreateDistanceMatrix() { FindDistances(); }
    void FindShapeFunctions() { FitShapes(); }
    void CreateIdealWave();
    void ShowErrors();
    void FitAberrations();
    void ApplyCorrections();
    void ShowCorrectedWave();
    void PrintAberrations();
    void CheckOrApplyFocus();
    void CheckFocus();
    void ApplyFocus();
    void SetChecksFocus(bool checks);
    void ResetAnalysis();
    void ShowNewImage(const TArray &wave, const QString &name) const;

    const TRef<TImage> mWave; ///< as it was at the beginning
    TAberrationAnalysis mAnalysis;
    TImageWidget *mWavePane, *mRegionPane, *mIdealPane, *mShapePane;
    TGraphWidget *mRealGraph, *mImaginaryGraph;
    TPeakHistogramDisplay *mHistogram;
    int mDisplayMode;    ///< of all waves
    bool mRunsStep = false;          ///< which uses the region and the peaks: new ones wait for its end
    std::vector<DPoint> mKnownPeaks; ///< those that the others were made from
    std::map<QByteArray, QString> mPresets; ///< of fields that follow the columns
    bool mChecksFocus = true; ///< the button then scans it, else it applies it
};
