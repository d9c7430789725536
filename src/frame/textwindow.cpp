/*
 * Puts a text editor into a window and keeps it in step with a file. The editor's document holds
 * the text, the undo steps and the modified flag; the window adds filePath and mContent, a hash of
 * the file as it was last opened or written. Before fileSave() writes, MayReplace() compares that
 * hash with the disk, so the two members have to change together, as in BelongTo(). Printing,
 * preview and PDF export all end in PrintText().
 */
#include "frame/textwindow.h"

#include "core/clipboard.h"
#include "core/filenames.h"
#include "core/host.h"
#include "core/programstate.h"
#include "core/safewriter.h"
#include "frame/printing.h"

#include <QBuffer>
#include <QClipboard>
#include <QCryptographicHash>
#include <QDir>
#include <QFileInfo>
#include <QGuiApplication>
#include <QKeyEvent>
#include <QMimeData>
#include <QPlainTextEdit>
#include <QPrintDialog>
#include <QPrintPreviewDialog>
#include <QPrinter>
#include <QSettings>
#include <QTextBlock>
#include <QTextDocumentWriter>
#include <QTextLayout>

TTextWindow::TTextWindow(const QString &path, QPlainTextEdit *ownEditor)
    : editor(ownEditor ? ownEditor : new QPlainTextEdit)
{
    setCentralWidget(editor);
    SetTitle(path.isEmpty() ? "Text Window" : QFileInfo(path).fileName());
    SetWindowSize(600, 300);
    SetupMenuCallBacks();
    // Key events go to the editor, which has the focus, so the window sees them first only as its
    // event filter.
    editor->installEventFilter(this);
    setFocusProxy(editor); // a click on a tool bar would take the keys from it
    editor->setFocus();
}

/// The editor would keep the shortcut of Paste also while there is no text to paste.
bool TTextWindow::eventFilter(QObject *watched, QEvent *event)
{
    if (event->type() == QEvent::ShortcutOverride && !editor->canPaste()
        && static_cast<QKeyEvent *>(event)->matches(QKeySequence::Paste)) {
        // Ignored and kept from the editor, the event leaves the keys free for a shortcut of the
        // window. The command behind it, doCommandPaste(), then passes to TWindow.
        event->ignore();
        return true;
    }
    return TWindow::eventFilter(watched, event);
}

void TTextWindow::SetWindowSize(int width, int height)
{
    ResizeCanvas(width, height);
}

bool TTextWindow::IsModified()
{
    return editor->document()->isModified();
}

void TTextWindow::SetModified(bool isModified)
{
    editor->document()->setModified(isModified);
}

// ---- saving

QString TTextWindow::Title() const
{
    // Qt replaces "[*]" by the mark of a modified window only on display; windowTitle() still
    // returns it.
    return windowTitle().remove("[*]");
}

QString TTextWindow::Text() const
{
    // The raw text keeps non-breaking spaces, which toPlainText() would turn into ordinary ones,
    // but it ends paragraphs with Unicode separators that a text file shouldn't hold.
    QString text = editor->document()->toRawText();
    for (QChar &character : text) {
        if (character == QChar::ParagraphSeparator || character == QChar::LineSeparator)
            character = '\n';
    }
    return text;
}

/// In the format that the suffix names, else as plain text.
static QByteArray WrittenAs(const TTextWindow &window, const QString &suffix)
{
    const QByteArray format = suffix.toLatin1();
    // "notes.HTML" goes to the document writer, while "run.py" or a name without a suffix gives
    // UTF-8 text.
    if (format.compare("html", Qt::CaseInsensitive) != 0 && format.compare("odt", Qt::CaseInsensitive) != 0)
        return window.Text().toUtf8();
    QBuffer buffer;
    buffer.open(QIODevice::WriteOnly);
    QTextDocumentWriter(&buffer, format).write(window.editor->document());
    return buffer.data();
}

/// Empty without a file.
static QByteArray ContentOf(const QString &path)
{
    QFile file(path);
    QCryptographicHash sum(QCryptographicHash::Sha1);
    // The result is a hash, not the bytes. A file of zero length has one too, so an empty result
    // means that the file is missing or couldn't be read.
    return file.open(QIODevice::ReadOnly) && sum.addData(&file) ? sum.result() : QByteArray();
}

void TTextWindow::BelongTo(const QString &path)
{
    filePath = path;
    mContent = ContentOf(path);
}

bool TTextWindow::MayReplace(const QString &path) const
{
    // There are three cases: nothing readable there, or the same content as last seen, needs no
    // question; a file where none was known gets the usual one; a file whose hash has changed gets
    // the warning below.
    const QByteArray content = ContentOf(path);
    if (content.isEmpty() || content == mContent)
        return true;
    if (mContent.isEmpty())
        return MayReplaceFiles({path});
    return AskTwoButtonQuestion(path
                                    + "\nholds something else now: another window or program has written it since it "
                                      "was opened. Do you want to replace it?",
                                "Replace", "Cancel", TDefaultButton::kSecond);
}

bool TTextWindow::fileSave()
{
    if (filePath.isEmpty())
        return fileSaveAs();
    const QString suffix = QFileInfo(filePath).suffix();
    // A file that was opened without a suffix keeps its name.
    const bool lacksSuffix = suffix.isEmpty() && !QFileInfo::exists(filePath);
    const QString target = lacksSuffix ? filePath + ".txt" : filePath;
    // The target is checked, not filePath: an added ".txt" may hit a file that the user hasn't
    // been asked about.
    if (!MayReplace(target))
        return false;
    QString error;
    if (!WriteWholeFile(target, WrittenAs(*this, suffix), &error)) {
        ShowMessage("The file could not be written:\n" + error);
        return false;
    }
    // Without the new hash the next save would take this window's own writing for that of another
    // program.
    mContent = ContentOf(target);
    SetModified(false);
    return true;
}

QString TTextWindow::ProposedPath() const
{
    const QString folder = filePath.isEmpty()
                               ? QSettings().value("simulation/opendirectory", QDir::homePath()).toString()
                               : StartFolder(filePath);
    return folder + "/untitled";
}

bool TTextWindow::fileSaveAs()
{
    // Kept for the case that fileSave() is refused or fails: the window then still belongs to its
    // former file, with the hash that goes with it.
    const QString before = filePath;
    const QByteArray content = mContent;
    QString path;
    if (!GetSaveFileName("Save as...", ProposedPath(), path, Code("TEXT")))
        return false;
    // The path must be set before fileSave(), which with an empty one would call this method
    // again.
    BelongTo(path); // the user has agreed to replace it
    if (fileSave())
        return true;
    filePath = before;
    mContent = content;
    return false;
}

bool TTextWindow::LosesChanges()
{
    // Paths that start with ":/" are Qt resources, which can't be written, so changes to them
    // raise no question.
    return IsModified() && !filePath.startsWith(":/");
}

bool TTextWindow::MaybeSave()
{
    // While Alt is held, a window other than the front one refuses to close, even if unmodified,
    // unless the system closes it.
    if (!IsClosedBySystem() && IsAltKeyDown() && FrontWindow != this)
        return false;
    if (!LosesChanges())
        return true;
    return OfferToSave("The document has been modified.\nDo you want to save your changes?");
}

bool TTextWindow::OfferToSave(const QString &question)
{
    switch (AskToSave(question, this)) {
    case TSaveAnswer::kSave:
        // A save that fails or is cancelled returns false, which keeps the window open just as
        // Cancel does.
        return fileSave();
    case TSaveAnswer::kDiscard:
        SetModified(false);
        return true;
    default:
        return false;
    }
}

// ---- printing

/// Lines that are longer than the paper go on below, also where the window doesn't break them.
void TTextWindow::PrintText(QPrinter &printer)
{
    // Only the editor knows the selection; the copy made below has none.
    if (printer.printRange() == QPrinter::Selection)
        return editor->print(&printer);
    const QTextDocument &text = *editor->document();
    // The wrap mode is set in a copy, so that the lines in the window don't move.
    const std::unique_ptr<QTextDocument> copy(text.clone());
    QTextOption option = text.defaultTextOption();
    option.setWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
    copy->setDefaultTextOption(option);
    // clone() leaves out formats that exist only in the layouts, where a syntax highlighter puts
    // them. Both documents have the same blocks, so they are walked in step.
    for (QTextBlock from = text.begin(), to = copy->begin(); from.isValid() && to.isValid();
         from = from.next(), to = to.next())
        to.layout()->setFormats(from.layout()->formats()); // the colours of a script
    copy->print(&printer);
}

void TTextWindow::PrintWithDialog()
{
    QPrinter printer(QPrinter::HighResolution);
    QPrintDialog dialog(&printer, this);
    dialog.setWindowTitle("Print Document");
    dialog.setOption(QAbstractPrintDialog::PrintSelection, editor->textCursor().hasSelection());
    if (RunDialog(dialog))
        PrintForUser(printer, [&] { PrintText(printer); });
}

void TTextWindow::PrintPreview()
{
    QPrinter printer(QPrinter::HighResolution);
    QPrintPreviewDialog preview(&printer, this);
    // The preview asks for the pages again when the user changes the paper or its orientation, so
    // the text must be printable repeatedly.
    connect(&preview, &QPrintPreviewDialog::paintRequested, this, &TTextWindow::PaintPreview);
    RunDialog(preview);
}

void TTextWindow::PaintPreview(QPrinter *printer)
{
    PrintText(*printer);
}

void TTextWindow::ExportPdf()
{
    QString path;
    // Only the folder of the proposed path is used; its "untitled" gives way to a name made from
    // the title.
    const QString proposal = QFileInfo(ProposedPath()).path() + '/' + FileNameFor(Title(), "pdf");
    if (!ChooseFileToSave("Export PDF", {proposal, "*.pdf", "pdf"}, path))
        return;
    QPrinter printer(QPrinter::HighResolution);
    printer.setOutputFormat(QPrinter::PdfFormat);
    printer.setOutputFileName(path);
    PrintForUser(printer, [&] { PrintText(printer); });
}

// ---- editing

void TTextWindow::doCommandUndo()
{
    editor->undo();
}

void TTextWindow::doCommandRedo()
{
    editor->redo();
}

void TTextWindow::doCommandCut()
{
    editor->cut();
}

void TTextWindow::doCommandCopy()
{
    editor->copy();
}

void TTextWindow::doCommandPaste()
{
    if (editor->canPaste())
        editor->paste();
    else
        TWindow::doCommandPaste();
}

void TTextWindow::doCommandClear()
{
    editor->textCursor().removeSelectedText();
}

void TTextWindow::doCommandSelectAll()
{
    editor->selectAll();
}

// ---- menus

void TTextWindow::on_actionFileMenuAboutToShow()
{
    TWindow::on_actionFileMenuAboutToShow();
    SetActionText("actionSave", "Save \"" + Title() + "\"...");
    EnableActions({"actionSave"}, editor->document()->isModified() && !editor->document()->isEmpty());
    // A window without a file reaches the same dialog through Save.
    EnableActions({"actionSave_As"}, !filePath.isEmpty());
}

void TTextWindow::on_actionEditMenuAboutToShow()
{
    TWindow::on_actionEditMenuAboutToShow();
    EnableActions({"actionUndo"}, editor->document()->isUndoAvailable());
    EnableActions({"actionRedo"}, editor->document()->isRedoAvailable());
    EnableActions({"actionCut", "actionCopy", "actionDelete"}, editor->textCursor().hasSelection());
    // The same two sources as in doCommandPaste(): text for the editor, or else the program's own
    // clipboard.
    EnableActions({"actionPaste"}, editor->canPaste() || InternalClipboard.Count() > 0);
    EnableActions({"actionPasteInto", "actionDuplicate"}, false);
    EnableActions({"actionSelect_All"}, !editor->document()->isEmpty());
}
