/*
 * Shows the windows that accompany a job: a progress bar, and a message with a Stop button. Both
 * rest on TJobWindow, which hides while a modal window blocks it and comes back through a timer.
 * TWindowHost keeps a single bar for the program, and a stop is passed on through StopFlag alone.
 */
#include "frame/progresswindow.h"

#include "core/job.h"
#include "frame/controls.h"
#include "frame/screen.h"
#include "frame/windowhost.h"

#include <QEvent>
#include <QLabel>
#include <QPointer>
#include <QProgressBar>
#include <QPushButton>
#include <QVBoxLayout>

#include <utility>

namespace {
// Turns null by itself when the window is deleted, so updating or closing without an open bar does
// nothing.
QPointer<TProgressWindow> ProgramProgress;
}

TJobWindow::TJobWindow(QWidget *parent)
    : QDialog(parent, Qt::Dialog | Qt::CustomizeWindowHint | Qt::WindowTitleHint | Qt::WindowStaysOnTopHint)
{
    setAttribute(Qt::WA_ShowWithoutActivating);
    mReturn.setSingleShot(true);
    connect(&mReturn, &QTimer::timeout, this, &QWidget::show);
}

QPushButton *TJobWindow::NewStopButton(const QString &text, const char *name)
{
    // reject is virtual: in TStopCalculationDialog it leads to accept and sets the flag, in
    // TProgressWindow it does nothing.
    QPushButton *const button = Button(text, name, [this] { reject(); });
    button->setFocusPolicy(Qt::NoFocus);
    return button;
}

void TJobWindow::setVisible(bool visible)
{
    // move sets this attribute, so a window is centred once at most, and one that was placed
    // before keeps its place.
    if (visible && !testAttribute(Qt::WA_Moved)) {
        // Some window managers put what opens without the keyboard into a corner, unless it has a place already.
        adjustSize();
        move(AvailableScreenGeometry().center() - rect().center());
    }
    QDialog::setVisible(visible);
}

bool TJobWindow::event(QEvent *event)
{
    // The running timer counts as visible: a second question may come before the window is back,
    // which would then appear over it.
    if (event->type() == QEvent::WindowBlocked && (isVisible() || mReturn.isActive())) {
        mSteppedAside = true;
        mReturn.stop();
        // A window that was hidden for another reason has no mark and stays hidden.
        hide();
    } else if (event->type() == QEvent::WindowUnblocked && std::exchange(mSteppedAside, false)) {
        mReturn.start(0); // when the question has gone, or window managers hand its keyboard on to this window
    }
    return QDialog::event(event);
}

TProgressWindow::TProgressWindow(const QString &title, QWidget *parent)
    : TJobWindow(parent), mBar(new QProgressBar)
{
    setWindowTitle(title);
    mBar->setObjectName("progressBar");
    mBar->setRange(0, 100);
    mBar->setValue(0);
    auto *column = new QVBoxLayout(this);
    column->addWidget(mBar);
    setMinimumWidth(336);
    // Comes last, since setVisible measures the finished layout.
    show();
}

void TProgressWindow::SetProgress(int percent, const QString &title)
{
    mBar->setValue(percent);
    if (!title.isEmpty())
        setWindowTitle(title);
    repaint();
    // Handlers that run here may do anything, even close this window, so nothing of it is used
    // afterwards.
    ProcessEvents();
}

void TWindowHost::OpenProgress(const QString &title)
{
    CloseProgress();
    ProgramProgress = new TProgressWindow(title);
}

void TWindowHost::UpdateProgress(int percent, const QString &title)
{
    if (ProgramProgress)
        ProgramProgress->SetProgress(percent, title);
}

void TWindowHost::CloseProgress()
{
    delete ProgramProgress;
}

TStopCalculationDialog::TStopCalculationDialog(const QString &message, QWidget *parent)
    : TJobWindow(parent),
      mMessage(new QLabel(message.isEmpty() ? "Calculation in Progress. " : message))
{
    mMessage->setObjectName("message");
    mMessage->setTextFormat(Qt::PlainText);
    auto *row = new QHBoxLayout;
    row->addStretch();
    row->addWidget(new QLabel("Press 'Stop' to cancel."));
    row->addWidget(NewStopButton("Stop", "stop"));
    auto *column = new QVBoxLayout(this);
    column->addWidget(mMessage);
    column->addLayout(row);
    setMinimumWidth(400);
    // Gives the window a place, so setVisible won't centre it.
    move(OnMainScreen(200, 200));

    // Within a job the flag may hold a stop that the job hasn't seen yet.
    if (!TJobGuard::IsRunning())
        StopFlag = false;
}

void TStopCalculationDialog::accept()
{
    StopFlag = true;
    mMessage->setText("Canceled...");
    QDialog::accept();
}
