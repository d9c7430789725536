/*
 * Carries out commands that reach a window as a name, as a four-letter code or as a menu slot. A
 * name goes to FindCommand first and then to the window's slots without arguments, in the same
 * order whether it is only asked about or run. What FindCommand knows acts on the view from
 * CommandView: the pane last used, or else the window. Printing draws the canvas anew if there is
 * one, and otherwise a picture or the central widget, fitted to the page.
 */
#include "frame/window.h"

#include "core/host.h"
#include "frame/commands.h"
#include "frame/copieddocument.h"
#include "frame/imagewidget.h"
#include "frame/printing.h"

#include <QApplication>
#include <QMetaMethod>
#include <QPainter>
#include <QPrintDialog>
#include <QPrinter>

#include <algorithm>

namespace {

/// The slot without arguments of this name, or an invalid one.
QMetaMethod FindSlot(const QObject *object, const QByteArray &name)
{
    const QMetaObject *const type = object->metaObject();
    // An unknown name gives index -1, for which Qt returns an invalid method, so callers test
    // isValid().
    return type->method(type->indexOfMethod(name + "()"));
}

const struct {
    TCode code;
    void (TWindow::*command)();
} kCodes[] = {
    {Code("clos"), &TWindow::doCommandClose},     {Code("clea"), &TWindow::doCommandClear},
    {Code("cut "), &TWindow::doCommandCut},       {Code("copy"), &TWindow::doCommandCopy},
    {Code("past"), &TWindow::doCommandPaste},     {Code("PAST"), &TWindow::doCommandPasteInto},
    {Code("dupl"), &TWindow::doCommandDuplicate}, {Code("sall"), &TWindow::doCommandSelectAll},
    {Code("save"), &TWindow::doCommandSave},      {Code("svas"), &TWindow::doCommandSaveAs},
    {Code("undo"), &TWindow::doCommandUndo},      {Code("redo"), &TWindow::doCommandRedo},
    {Code("prnt"), &TWindow::doCommandPrint},
};

} // namespace

TView *TWindow::CommandView()
{
    return mUsedPane ? static_cast<TView *>(mUsedPane) : this;
}

void TWindow::UsePane(TImageWidget &pane)
{
    // Set before the notice goes out, so that whatever reacts to it already gets this pane from
    // CommandView.
    mUsedPane = &pane;
    NotifyImageChanged(pane.ShownImage(), false);
    pane.DescribeSelected();
}

bool TWindow::HasCommand(const QByteArray &name)
{
    if (const TCommand *const command = FindCommand(name)) {
        const TView *const view = CommandView();
        // A known command can still be refused by what its view holds; a slot below counts as soon
        // as it exists.
        return IsOffered(*command, view, view ? FactsOf(*view) : 0);
    }
    return FindSlot(this, name).isValid();
}

bool TWindow::RunCommand(const QByteArray &name)
{
    if (const TCommand *const command = FindCommand(name))
        return ::RunCommand(*command, CommandView());
    const QMetaMethod slot = FindSlot(this, name);
    // The direct connection runs the slot before invoke returns, and so inside RunForUser. The
    // result then tells that the slot was there, not that it succeeded.
    if (slot.isValid())
        RunForUser([&] { slot.invoke(this, Qt::DirectConnection); });
    return slot.isValid();
}

bool TWindow::handleCommand(int code)
{
    const auto found = std::find_if(std::begin(kCodes), std::end(kCodes),
                                    [code](const auto &row) { return row.code == TCode(code); });
    // A code without a row is left to the caller.
    if (found == std::end(kCodes))
        return false;
    (this->*found->command)();
    return true;
}

void TWindow::exit()
{
    // Called by name, so the class of the application object need not be known here.
    QMetaObject::invokeMethod(qApp, "quitApplication");
}

void TWindow::doCommandClose()
{
    CloseWindow();
}

void TWindow::doCommandSelectAll()
{
    SelectAll();
}

/// A copied image opens in a window of its own.
void TWindow::doCommandPaste()
{
    ShowCopiedDocument();
}

void TWindow::doCommandPrint()
{
    QPrinter printer(QPrinter::HighResolution);
    QPrintDialog dialog(&printer, this);
    dialog.setWindowTitle(tr("Print Document"));
    if (RunDialog(dialog))
        PrintOn(printer);
}

void TWindow::PrintOn(QPrinter &printer)
{
    PrintForUser(printer, [&] {
        // Finer pictures would only need more memory.
        printer.setResolution(std::min(printer.resolution(), 600));
        // Lives to the end of the lambda, so it covers both the making of the picture and the
        // drawing.
        const TWithoutHandles objects(this);
        // What can't be drawn again has a picture.
        const std::unique_ptr<const QPixmap> picture(Canvas() ? nullptr : RenderToPixmap());
        const QSize size = picture ? picture->size() : centralWidget()->size();
        const QRectF page = printer.pageRect(QPrinter::DevicePixel);
        QPainter painter(&printer); // its origin is that of the page
        painter.setRenderHint(QPainter::LosslessImageRendering);
        // The smaller ratio lets the whole picture fit: 800 x 600 on a page of 4800 x 6600 gives
        // min(6, 11) = 6, hence 4800 x 3600.
        const double scale = std::min(page.width() / size.width(), page.height() / size.height());
        // Painter transforms apply last to first: the picture's centre moves to the origin, is
        // scaled there and then goes to the centre of the page.
        painter.translate(page.width() / 2, page.height() / 2);
        painter.scale(scale, scale);
        painter.translate(-size.width() / 2.0, -size.height() / 2.0);
        painter.setClipRect(QRect(QPoint(0, 0), size));
        if (Canvas())
            DrawCanvas(&painter);
        else if (picture)
            painter.drawPixmap(QRect(QPoint(0, 0), size), *picture);
        else
            centralWidget()->render(&painter);
    });
}
