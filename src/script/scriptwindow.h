#pragma once

#include "frame/textwindow.h"
#include "script/showncurves.h"

class Highlighter;
class QCheckBox;
class QComboBox;
class QFontComboBox;
class TTextEdit;

/// The editor of one script, which it runs. A script's text is plain; its font is the
/// same for the whole text and never a matter of undoing.
class TScriptWindow : public TTextWindow {
    Q_OBJECT

public:
    TScriptWindow(); ///< a new script
    /// Loads the file, or stays a new script when that fails, which the user is told.
    explicit TScriptWindow(const QString &path);
    ~TScriptWindow() override;

    /// Takes the lowest free number, which counts the untitled scripts.
    void SetUntitledNumber();
    bool LoadScript(const QString &path);
    void SetScriptFileName(const QString &path);
    bool MaybeSave() override;

    TTextEdit *textEdit;
    Highlighter *highlighter;
    bool isRunning = false; ///< this window's script

public slots:
    bool fileSave() override;
    void runScript();
    void stopScript();
    void startStop(); ///< the button of both
    void doCommandClose() override;
    void handleBackgroundChanged(int mode) override;
    void on_actionFileMenuAboutToShow() override;
    void on_actionEditMenuAboutToShow() override;

    void textFamily(const QString &family);
    void textSize(const QString &size);
    void setFontLockState();
    void setAsTextDefault();

protected:
    void PrintText(QPrinter &printer) override;
    QString ProposedPath() const override;
    void closeEvent(QCloseEvent *event) override;
    void changeEvent(QEvent *event) override;

private:
    void BuildToolBar();
    void ApplyDefaultFont();
    void FollowPalette(); ///< light or dark
    void ShowRunState();

    QAction *mRunAction;
    QFontComboBox *mFontFamilyBox;
    QComboBox *mFontSizeBox;
    QCheckBox *mFontLockBox;
    TShownCurves mShownCurves;
};
