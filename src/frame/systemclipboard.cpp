#include "core/clipboard.h"
#include "core/programstate.h"
#include "documents/image.h"
#include "frame/window.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QPainter>

namespace {

QImage ClipboardPicture()
{
    const auto *image = dynamic_cast<TImage *>(InternalClipboard.ItemAt(0));
    if (image && !image->displayImage.isNull())
        return image->displayImage;
    const IRect bounds = image ? IRect(0, 0, image->width, image->height) : ClipboardBounds();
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
