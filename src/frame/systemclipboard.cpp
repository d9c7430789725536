#include "core/clipboard.h"
#include "core/programstate.h"
#include "documents/image3d.h"
#include "frame/window.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QPainter>

namespace {

/// The copied image, or the section that a volume shows; none of other objects.
const TImage *CopiedImage()
{
    TObject *const copied = InternalClipboard.ItemAt(0);
    if (auto *const volume = dynamic_cast<TImage3D *>(copied))
        return volume->SectionImage();
    return dynamic_cast<TImage *>(copied);
}

/// Of an image all of it, pixel for pixel, however much of it the window shows; its greys
/// and colours are those on the screen.
QImage ClipboardPicture()
{
    if (const TImage *const copied = CopiedImage()) {
        TImage image(*copied);
        image.MakeDisplayImage(true);
        if (copied->displayMin < copied->displayMax)
            image.SetDisplayRange(copied->contrast, copied->brightness, copied->displayMin, copied->displayMax);
        return image.displayImage;
    }
    const IRect bounds = ClipboardBounds();
    QImage picture(bounds.Width(), bounds.Height(), QImage::Format_RGB32);
    if (picture.isNull())
        return picture;
    picture.fill(Qt::white);
    QPainter painter(&picture);
    painter.translate(-bounds.left, -bounds.top);
    DrawClipboard(&painter);
    return picture;
}

} // namespace

void SyncSystemClipboard()
{
    QGuiApplication::clipboard()->clear();
    if (InternalClipboard.Count() > 0)
        ExportClipboardToSystem();
    if (FrontWindow)
        FrontWindow->UpdateMenus(); // which offer Paste now, also by its shortcut
}

void ExportClipboardToSystem()
{
    CopyImageToSystemClipboard(ClipboardPicture());
}

void CopyImageToSystemClipboard(const QImage &image)
{
    QGuiApplication::clipboard()->setImage(image);
}
