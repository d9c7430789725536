#include "frame/printing.h"

#include "core/host.h"
#include "core/safewriter.h"

#include <QDir>
#include <QPrinter>
#include <QTemporaryFile>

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
    QString error = "There is no room for it in " + QDir::tempPath();
    if (!bytes.endsWith("%%EOF\n") || !WriteWholeFile(target, bytes, &error))
        ShowMessage("The file could not be written:\n" + error);
}
