#pragma once

#include "frame/window.h"

class QPlainTextEdit;
class QPrinter;

/// A text that can be edited, saved, printed and exported.
class TTextWindow : public TWindow {
    Q_OBJECT

public:
    /// The path gives the title; the file is not read. Kinds may bring an editor of
    /// their own.
    explicit TTextWindow(const QString &path = {}, QPlainTextEdit *ownEditor = nullptr);

    virtual void SetWindowSize(int width, int height);
    virtual void PrintWithDialog();
    virtual void PrintPreview();
    virtual void PaintPreview(QPrinter *printer);
    virtual void ExportPdf();

    bool IsModified() override;
    void SetModified(bool isModified) override;
    bool LosesChanges() override; ///< not those of embedded texts, which can't be written back
    bool MaybeSave() override;
    /// That of the window, without the place where the toolkit marks unsaved changes.
    QString Title() const;
    /// As it was typed. That of the toolkit has ordinary blanks also where others hold a number and
    /// its unit together.
    QString Text() const;

    QString filePath; ///< where Save writes; empty until known
    QPlainTextEdit *editor;

public slots:
    virtual bool fileSave(); ///< true when written; failures are reported
    virtual bool fileSaveAs();
    void doCommandPrint() override { PrintWithDialog(); }
    void doCommandSave() override { fileSave(); }
    void doCommandSaveAs() override { fileSaveAs(); }
    void doCommandUndo() override;
    void doCommandRedo() override;
    void doCommandCut() override;
    void doCommandCopy() override;
    void doCommandPaste() override;
    void doCommandClear() override; ///< the selected text
    void doCommandSelectAll() override;
    void on_actionFileMenuAboutToShow() override;
    void on_actionEditMenuAboutToShow() override;

protected:
    virtual void PrintText(QPrinter &printer); ///< the selection, if that is wanted, or the whole text
    bool eventFilter(QObject *watched, QEvent *event) override;
    virtual QString ProposedPath() const; ///< for Save As
    /// The text is what this file holds, or may take its place. Before others are replaced, Save asks.
    void BelongTo(const QString &path);
    /// Asks before the text is lost; false when the window has to stay.
    bool OfferToSave(const QString &question);

private:
    bool MayReplace(const QString &path) const;

    QByteArray mContent; ///< a sum over the file as it was read or written last
};
