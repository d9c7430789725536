/*
 * Paints for a printer or into a file, and hides selection handles meanwhile. With an output file,
 * PrintForUser paints into a temporary one and passes its bytes on to the target only when they
 * are complete. TWithoutHandles clears the selected flags of a window's objects and sets the same
 * ones again at its end, so those objects must outlive it.
 */
#include "frame/printing.h"

#include "core/host.h"
#include "core/lists.h"
#include "core/safewriter.h"
#include "displayobjects/selection.h"
#include "frame/objectview.h"

#include <QDir>
#include <QPrinter>
#include <QTemporaryFile>
#include <QWidget>

#include <utility>

/// The toolkit writes over the old file, and tells of no failure.
void PrintForUser(QPrinter &printer, const std::function<void()> &paint)
{
    const QString target = printer.outputFileName();
    if (target.isEmpty()) {
        paint();
        if (printer.printerState() == QPrinter::Error)
            ShowMessage("The document could not be printed.");
        return;
    }
    QTemporaryFile document(QDir::tempPath() + "/XXXXXX.pdf");
    if (document.open()) {
        printer.setOutputFileName(document.fileName());
        paint();
        printer.setOutputFileName(target);
    }
    const QByteArray bytes = document.isOpen() ? document.readAll() : QByteArray();
    // Stands when the bytes are incomplete, because WriteWholeFile isn't called then.
    QString error = "There is no room for it in " + QDir::tempPath();
    // A complete PDF ends with this marker; a file cut short fails the test, and so do the empty
    // bytes after a failed open.
    if (!bytes.endsWith("%%EOF\n") || !WriteWholeFile(target, bytes, &error))
        ShowMessage("The file could not be written:\n" + error);
}

TWithoutHandles::TWithoutHandles(const QWidget *widget)
{
    QList<QWidget *> widgets = widget->window()->findChildren<QWidget *>();
    // findChildren leaves out the window itself, which may be a view too.
    widgets.prepend(widget->window());
    for (QWidget *const each : widgets) {
        const auto *const view = dynamic_cast<TObjectView *>(each);
        if (view && view->displayObjects)
            for (TObject *const object : *view->displayObjects)
                Deselect(object);
        if (view && view->selection)
            Deselect(view->selection.get());
    }
}

TWithoutHandles::~TWithoutHandles()
{
    for (TObject *const object : mSelected)
        object->selected = true;
}

void TWithoutHandles::Deselect(TObject *object)
{
    if (std::exchange(object->selected, false))
        mSelected.push_back(object);
}
