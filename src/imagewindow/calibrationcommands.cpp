#include "core/host.h"
#include "displayobjects/line.h"
#include "frame/imagewidget.h"
#include "imagewindow/calibrateimagedialog.h"
#include "imagewindow/imageeditdialog.h"
#include "imagewindow/imagewindow.h"

namespace {

/// Calibrates the image under a line by its length.
void CalibrateBy(TLine *line, TImage *image, QWidget *parent)
{
    if (!line || !image || line->IsEmpty())
        return;
    TCalibrateImageDialog dialog(image, line->GetLength(), parent);
    TEventScope events;
    if (dialog.exec() != QDialog::Accepted)
        return;
    line->sampling = image->samplingX;
    line->unitCode = image->unitCode;
    ShowInfoOfObject(line);
}

} // namespace

void TImageWindow::doCalibrate()
{
    if (currentObject && currentObject->GetType() == Code("rulr"))
        CalibrateBy(static_cast<TLine *>(currentObject), image.Get(), this);
}

void TImageWidget::doCalibrate()
{
    CalibrateBy(dynamic_cast<TLine *>(currentObject), image.Get(), this);
}

void TImageWindow::doShowImageInfo()
{
    image->EditProperties();
}

void TImage::EditProperties()
{
    const TRef<TImage> keep(this);
    TImageEditDialog dialog(this, View() ? View()->Widget()->window() : nullptr);
    TEventScope events;
    dialog.exec();
}
