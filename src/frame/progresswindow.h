#pragma once

#include <QDialog>

class QLabel;
class QProgressBar;

/// Bar from 0 to 100 with the job's name as its title. It shows itself; its maker
/// deletes it. OpenProgressWindow (core/host.h) makes the program-wide one.
class TProgressWindow : public QDialog {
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
class TStopCalculationDialog : public QDialog {
    Q_OBJECT

public:
    explicit TStopCalculationDialog(const QString &message = {}, QWidget *parent = nullptr);

public slots:
    void accept() override; ///< stops
    void reject() override { accept(); }

private:
    QLabel *mMessage;
};

/// How a window that accompanies a job looks: on top, with a title and no buttons.
inline constexpr Qt::WindowFlags kJobWindowFlags =
    Qt::WindowFlags(Qt::Dialog) | Qt::CustomizeWindowHint | Qt::WindowTitleHint | Qt::WindowStaysOnTopHint;
