/*
 * Shows chi-square against the iteration while a reconstruction runs, with a button to stop it.
 * Points go to the graph widget, which shows a label until its first curve has two of them.
 * Stopping sets the shared StopFlag, and both stopping and finishing end in End, which disables
 * the button.
 */
#include "graphs/runningchisquarewindow.h"

#include "core/report.h"
#include "frame/screen.h"

#include <QPainter>
#include <QPushButton>
#include <QVBoxLayout>

void TChiSquareGraphWidget::paintEvent(QPaintEvent *event)
{
    // A single point makes no line, so the label stays until the second.
    if (!plot.curves.empty() && plot.curves[0].count > 1)
        return TGraphWidget::paintEvent(event);
    QPainter painter(this);
    painter.drawText(rect(), Qt::AlignCenter, label);
}

TRunningChiSquareWindow::TRunningChiSquareWindow()
    : mGraph(new TChiSquareGraphWidget), mStop(new QPushButton("Stop Reconstruction"))
{
    setObjectName("TRunningChiSquareWindow");
    auto *const content = new QWidget;
    auto *const column = new QVBoxLayout(content);
    column->addWidget(mGraph, 1);
    column->addWidget(mStop, 0, Qt::AlignRight);
    setCentralWidget(content);

    mGraph->setObjectName("graphWidget");
    mGraph->setFocusPolicy(Qt::StrongFocus);
    mGraph->showsOutline = mGraph->zoomEnabled = true;
    mStop->setObjectName("stop");
    connect(mStop, &QPushButton::clicked, this, &TRunningChiSquareWindow::stop);
    resize(450, 300);
    MoveIntoRoom(this);
    SetTitle("Chi-Square vs Iteration");
    SetupMenuCallBacks();
}

void TRunningChiSquareWindow::SetGraphLabel(const QString &text)
{
    mGraph->label = text;
    mGraph->update();
}

void TRunningChiSquareWindow::addPoint(int iteration, float chiSquare)
{
    mGraph->AddPoint(iteration, chiSquare);
}

void TRunningChiSquareWindow::stop()
{
    StopFlag = true;
    End("Stopped");
}

void TRunningChiSquareWindow::finished()
{
    End("Finished");
}

/// Nobody could stop the run any more.
void TRunningChiSquareWindow::closeEvent(QCloseEvent *event)
{
    // An enabled button means that the run has not ended; after the end, closing leaves StopFlag
    // as it is.
    if (mStop->isEnabled())
        stop();
    TWindow::closeEvent(event);
}

void TRunningChiSquareWindow::End(const QString &text)
{
    mStop->setText(text);
    // closeEvent reads this state, so the button must stay enabled until the run ends.
    mStop->setEnabled(false);
}

void TRunningChiSquareWindow::on_actionFileMenuAboutToShow()
{
    TWindow::on_actionFileMenuAboutToShow();
    EnableActions({"actionSave"}, !mGraph->plot.curves.empty());
}
