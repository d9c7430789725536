#include "core/clipboard.h"
#include "core/programstate.h"
#include "documents/image.h"
#include "frame/window.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QPainter>

namespace {

/// Of an image all of it, pixel for pixel, however much of it the window shows; its greys
/// and colours are those on the screen.
QImage ClipboardPicture(const TImage *shown)
{
    if (const TImage *const copied = shown ? shown : dynamic_cast<TImage *>(InternalClipboard.ItemAt(0))) {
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

void SyncSystemClipboard(const TImage *shown)
{
    QGuiApplication::clipboard()->clear();
    if (InternalClipboard.Count() > 0)
        ExportClipboardToSystem(shown);
    if (FrontWindow)
        FrontWindow->UpdateMenus(); // which offer Paste now, also by its shortcut
}

void ExportClipboardToSystem(const TImage *shown)
{
    CopyImageToSystemClipboard(ClipboardPicture(shown));
}

void CopyImageToSystemClipboard(const QImage &image)
{
    QGuiApplication::clipboard()->setImage(image);
}
