#pragma once

#include "frame/window.h"

#include <QElapsedTimer>
#include <QPlainTextEdit>
#include <QTimer>

/// The log, where the whole program writes its progress and results; one, which
/// closes only at the end of the program.
///
/// Text is collected and shown about 30 times a second, so that a loop may write
/// thousands of lines.
class TLogWindow : public TWindow {
    Q_OBJECT

public:
    TLogWindow();
    ~TLogWindow() override;

    static TLogWindow *Instance(); ///< none before start-up

    /// At the text cursor, which the user may move; behind a selected text at the
    /// end, so that nothing selected is lost.
    void Append(const QString &text);
    QString Text(); ///< all of it

    bool MaybeSave() override;

public slots:
    bool fileSave();
    bool fileSaveAs();
    void doCommandClear() override;
    void doCommandSave() override { fileSaveAs(); }
    void doCommandSaveAs() override { fileSaveAs(); }
    void on_actionFileMenuAboutToShow() override;

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    void Flush();

    QPlainTextEdit *mEditor;
    QString mFilePath; ///< empty until the user has chosen one
    QString mPending;
    QTimer mFlushTimer;
    QElapsedTimer mSinceFlush;
};
