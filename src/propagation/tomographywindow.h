#pragma once

#include "frame/window.h"
#include "propagation/dialogresponder.h"
#include "propagation/tomographypanes.h"

/// Propagates an exit wave back into its object, where each column of atoms is sharp in its own
/// plane, and finds the atoms. A volume of such planes can be looked at as well. The window
/// works on copies, and the caller shows it. Lengths are in Å.
class TBackPropagateTomographyWindow : public TWindow, private TDialogResponder {
    Q_OBJECT

public:
    explicit TBackPropagateTomographyWindow(const TImage3D &volume);
    explicit TBackPropagateTomographyWindow(const TImage &exitWave);

public slots:
    bool handleCommand(int id) override; ///< ids of the controls; others are those of all windows
    void peakSelected(const FPoint3D &place);
    void focusIncrementEdited(const QString &text);
    void startingPlaneEdited(const QString &text);
    void endingPlaneEdited(const QString &text);

protected:
    void keyPressEvent(QKeyEvent *event) override;

private:
    TBackPropagateTomographyWindow();
    QWidget *NewPanel();
    QWidget *NewStrips();
    QWidget *NewPropagationGroup();
    QWidget *NewPeakGroup();
    QWidget *NewMotifRow();
    QWidget *NewModelGroup();

    void ShowNumber(int id, const char *format, double value) { SetText(id, QString::asprintf(format, value)); }
    void ShowCalibration(int unitCode, double x, double y);
    void ShowPlaneLabels();
    void ShowModulusRange(bool withPeakLimits);
    void ShowPeak(double modulus, double phase);
    void UpdateControls(); ///< which of them there is something for
    void ModulusChanged(); ///< by a command: its peaks are gone
    void DiscardPeaks();
    void Cut(double x, double y);
    bool HasVoxelSize(TVoxelSize &voxel); ///< false after a message
    std::optional<DRect> SelectedRegion() const;

    // --- commands
    void BackPropagate();
    void SaveModulusAsMRC();
    void ZeroModulus();
    void SquareModulus();
    void FilterModulus();
    void FindPeaks();
    void FindPeakMotif();
    void ThresholdPeaks();
    void ShowPeakHistograms();
    void ShowMotifFromSide();
    void ShowPeaks();
    void ChoosePalette();

    TRef<TImage> mWave; ///< none in a window on a volume
    TRef<TImage3D> mModulus, mPhase;
    bool mSquared = false;      ///< the modulus
    bool mPhaseCleaned = false; ///< the modulus is 0 where the phase is negative
    double mSteps = 20;         ///< between the planes, as the fields say
    bool mKeepsIncrement = false; ///< larger than the range, which is about to be typed
    double mPlaneDistance = 1;  ///< of the volume
    TPeakMotifs mMotifs;

    TBackPropagateTomographyWidget *mPane;
    TCrossSectionImageWidget *mModulusStrip, *mPhaseStrip;
    TImageWidget *mMotifPane;
};
