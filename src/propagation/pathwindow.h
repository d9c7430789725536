#pragma once

#include "frame/window.h"
#include "propagation/dialogresponder.h"
#include "propagation/pathpanes.h"

/// Follows an exit wave through focus at its peaks, and analyses the paths that its values take.
/// The window works on copies of the wave and of its peaks, and the caller shows it. Lengths are
/// in Å.
///
/// A deleted peak takes its path along. Any other change of the peaks discards all paths.
class TPropagatePeaksWindow : public TWindow, private TDialogResponder {
    Q_OBJECT

public:
    TPropagatePeaksWindow(const TImage &wave, const TPeakList *peaks); ///< perhaps without peaks

    void RespondToMessage(TMessage *message) override; ///< 'dlPk'

public slots:
    bool handleCommand(int id) override; ///< ids of the controls; others are those of all windows

protected:
    void keyPressEvent(QKeyEvent *event) override;

private:
    QWidget *NewPeakGroup();
    QWidget *NewPropagationGroup();
    QWidget *NewAnalysisGroup();
    QWidget *NewFindings();
    void AddPanel(Qt::DockWidgetArea area, const QString &title, QWidget *panel);
    void ShowParameters();

    void Enable(std::initializer_list<int> ids, bool enabled = true);
    void EnableFitsOfSteps();
    void ShowPoint(const std::optional<DPoint> &point);
    void ShowOptions(); ///< what the check boxes say, in the graph
    void ForgetEstimates();
    void FollowPeakList(); ///< after whatever may have changed it
    void DiscardPaths();
    void RemovePath(int index);
    void SelectPeak(int index);
    void TakeClickedEstimate(const DPoint &estimate);
    void RunJob(int id);

    // --- commands
    void Propagate();
    bool FindCommonPointOfCircles(); ///< false after a message
    bool HasLikelyCommonPoint(const std::optional<DPoint> &before);
    void FindMotif();
    void FindPeaksAtLattice();

    TRef<TImage> mWave, mMotif;
    std::optional<TPeakPaths> mPaths;
    TPathOptions mOptions;

    TPropagatePeaksWidget *mGraphPane;
    TPropagateImageWidget *mImagePane;
    TImageWidget *mMotifPane;
};
