#pragma once

#include "frame/textwindow.h"

#include <QElapsedTimer>
#include <QTimer>

/// The log, where the whole program writes its progress and results; one, which
/// closes only at the end of the program.
///
/// Text is collected and shown about 30 times a second, so that a loop may write
/// thousands of lines.
class TLogWindow : public TTextWindow {
    Q_OBJECT

public:
    TLogWindow();
    ~TLogWindow() override;

    static TLogWindow *Instance(); ///< none before start-up

    /// At the end, wherever the cursor stands. A selection of the user stays.
    void Append(const QString &text);
    void Flush(); ///< shows what has been collected
    void BringToView();

    bool IsModified() override { return false; } ///< nobody is asked to save it
    bool MaybeSave() override;

public slots:
    bool fileSave() override;
    void doCommandSave() override { fileSaveAs(); }
    void doCommandClear() override; ///< everything
    void on_actionFileMenuAboutToShow() override;
    void on_actionEditMenuAboutToShow() override;

protected:
    QString ProposedPath() const override { return "Log.txt"; }

private:
    QString mPending;
    QTimer mFlushTimer;
    QElapsedTimer mSinceFlush, mSinceRaised;
};
