#pragma once

#include "frame/window.h"

#include <QPlainTextEdit>

class QPrinter;
class QTextDocument;

/// A text that can be saved, printed and exported.
class TTextWindow : public TWindow {
    Q_OBJECT

public:
    /// The path gives the title; the file is not read.
    explicit TTextWindow(const QString &path = {});

    virtual void SetWindowSize(int width, int height);
    virtual void PrintWithDialog();
    virtual void PrintPreview();
    virtual void PaintPreview(QPrinter *printer);
    virtual void ExportPdf();

    bool IsModified() override;
    void SetModified(bool isModified) override;
    bool MaybeSave() override;

    QString filePath; ///< where Save writes; empty until known
    QPlainTextEdit *editor;

public slots:
    virtual bool fileSave(); ///< true when written; failures are reported
    virtual bool fileSaveAs();
    void doCommandPrint() override { PrintWithDialog(); }
    void doCommandSave() override { fileSave(); }
    void doCommandSaveAs() override { fileSaveAs(); }
    void on_actionFileMenuAboutToShow() override;

protected:
    void closeEvent(QCloseEvent *event) override;

private:
    bool mClosedBySystem = false;
};

/// Writes a text in the format that the suffix names, plain text when it names
/// none, and clears the modified mark of the document. A path without a suffix
/// gets ".txt". False after a failure, which the user has been told.
bool SaveTextDocument(QTextDocument *document, const QString &path);
/// Names and enables Save and Save As of a window that holds a text.
void UpdateTextFileMenu(TWindow *window, const QTextDocument *document, const QString &path);
