/*
 * Opens two dialogs about the pixels of an image: one calibrates it by the selected ruler, the
 * other edits its properties. The command table leads to both, the second by way of a method of
 * the image.
 */
#include "core/host.h"
#include "core/lists.h"
#include "displayobjects/line.h"
#include "documents/image.h"
#include "frame/commandtables.h"
#include "imagewindow/calibrateimagedialog.h"
#include "imagewindow/imageeditdialog.h"

// What a pixel measures.

namespace {

/// By the length of the selected ruler.
void Calibrate(TView &view)
{
    // The cast below goes by the code alone: whatever FindSelected returns for rulr has to be a
    // TLine.
    TObject *const chosen = view.DisplayObjects() ? view.DisplayObjects()->FindSelected(Code("rulr")) : nullptr;
    auto *const line = static_cast<TLine *>(chosen);
    if (!line || line->IsEmpty())
        return;
    TImage &image = *view.ShownImage();
    TCalibrateImageDialog dialog(&image, line->imageEnd - line->imageStart, view.Widget()->window());
    RunDialog(dialog);
}

void ShowImageInfo(TView &view)
{
    view.ShownImage()->EditProperties();
}

} // namespace

TCommandTable CalibrationCommands()
{
    static const TCommand rows[] = {
        {"doCalibrate", Code("clbr"), kChosenRuler, Calibrate},
        {"doShowImageInfo", Code("Info"), 0, ShowImageInfo},
    };
    return rows;
}

void TImage::EditProperties()
{
    // Holds the image while the dialog runs, even if its last other owner lets go meanwhile.
    const TRef<TImage> keep(this);
    TImageEditDialog dialog(this, widget ? widget->Widget()->window() : nullptr);
    RunDialog(dialog);
}
