#pragma once

#include <QDialog>
#include <QTimer>

class QLabel;
class QProgressBar;
class QPushButton;

/// A window that accompanies a job: on top, with a title and no buttons. Whoever types in another
/// window keeps the keyboard when it opens. It steps aside while the program asks or tells something,
/// which would otherwise lie beneath it.
class TJobWindow : public QDialog {
public:
    explicit TJobWindow(QWidget *parent);
    void setVisible(bool visible) override;

protected:
    bool event(QEvent *event) override;
    /// Only a click presses it, and Escape in this window.
    QPushButton *NewStopButton(const QString &text, const char *name);

private:
    bool mSteppedAside = false;
    QTimer mReturn;
};

/// Bar from 0 to 100 with the job's name as its title. It shows itself; its maker
/// deletes it. OpenProgressWindow (core/host.h) makes the program-wide one.
class TProgressWindow : public TJobWindow {
    Q_OBJECT

public:
    explicit TProgressWindow(const QString &title, QWidget *parent = nullptr);
    /// Lets events through. No title keeps the old one.
    void SetProgress(int percent, const QString &title = {});

public slots:
    void reject() override {} ///< only its maker closes it

private:
    QProgressBar *mBar;
};

/// A message with a Stop button, which sets the stop flag. The caller shows and
/// deletes it.
class TStopCalculationDialog : public TJobWindow {
    Q_OBJECT

public:
    explicit TStopCalculationDialog(const QString &message = {}, QWidget *parent = nullptr);

public slots:
    void accept() override; ///< stops
    void reject() override { accept(); }

private:
    QLabel *mMessage;
};
