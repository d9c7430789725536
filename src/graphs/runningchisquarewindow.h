#pragma once

#include "frame/window.h"
#include "graphs/graphwidget.h"

class QPushButton;

/// Shows what a reconstruction is doing, and then chi-square against iteration, until two
/// points make a curve.
class TChiSquareGraphWidget : public TGraphWidget {
    Q_OBJECT

public:
    using TGraphWidget::TGraphWidget;
    QString label = "Initializing";

protected:
    void paintEvent(QPaintEvent *event) override;
};

/// The window of a running reconstruction, which can be stopped there, also by closing it. That
/// deletes the window: the job keeps it in a QPointer.
class TRunningChiSquareWindow : public TWindow {
    Q_OBJECT

public:
    TRunningChiSquareWindow(); ///< not shown yet
    void SetGraphLabel(const QString &text);
    void addPoint(int iteration, float chiSquare);
    void finished();

public slots:
    void stop(); ///< sets the stop flag of the program
    void doCommandCopy() override { mGraph->plot.Copy(); }
    void doCommandSave() override { mGraph->plot.SaveAsText(); }
    void doCommandSaveAs() override { mGraph->plot.SaveAsText(); }
    void on_actionFileMenuAboutToShow() override;

protected:
    void closeEvent(QCloseEvent *event) override;

private:
    void End(const QString &text);

    TChiSquareGraphWidget *mGraph;
    QPushButton *mStop;
};
