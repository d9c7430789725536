#include "imagewindow/imagewindow.h"

#include "core/numbers.h"
#include "core/programstate.h"
#include "frame/screen.h"

#include <QResizeEvent>

#include <algorithm>
#include <cmath>

// Where the window stands, how large it is, and where the picture lies in it.

namespace {

const QSize kRoomAtOpening(120, 120); ///< left free on the screen
const QSize kRoomAfterwards(100, 100);
constexpr int kSmallestSide = 16; ///< of the canvas
constexpr int kSmallestWidth = 240; ///< the same, so that title and menus can be read
constexpr int kToolRoom = 172;    ///< left of the content while maximized

double ZoomToFit(const QSizeF &picture, const QSize &room)
{
    return std::min(room.width() / std::max(picture.width(), 1.0),
                    room.height() / std::max(picture.height(), 1.0));
}

/// For the canvas, when so much is left free on the screen.
QSize RoomBeside(const QSize &free)
{
    constexpr int kFrame = 8;
    return (AvailableScreenSize() - free).boundedTo(RoomForWindows().size() - QSize(kFrame, 0));
}

} // namespace

void TImageWindow::PlacePicture()
{
    imageRect = image->PlaceAt({xOffset, yOffset}, zoom).toRect();
    image->SetBounds(imageRect);
    Widget()->update();
}

QSize TImageWindow::FirstSize()
{
    const QSizeF picture = image->PictureSize();
    zoom = image->nextZoom > 0 ? image->nextZoom : 1;

    // Small pictures are enlarged by a whole factor.
    const bool placed = image->windowPosition.x() != -1;
    const int small = placed ? 64 : 128, large = placed ? 256 : 1024;
    const int shorter = std::max(RoundToInt(std::min(picture.width(), picture.height()) * zoom), 1);
    if (shorter < small && std::max(picture.width(), picture.height()) * zoom < large)
        zoom *= small / shorter;

    zoom = std::min(zoom, ZoomToFit(picture, RoomBeside(kRoomAtOpening)));
    if (std::abs(zoom - 1) < 0.001)
        zoom = 1;
    xOffset = yOffset = 0;
    PlacePicture();
    return imageRect.size();
}

/// At the place that the image remembers, else at the next one of the cascade, where
/// the picture may need it moved up or to the left.
void TImageWindow::OpenAt(const QSize &canvas)
{
    setMinimumWidth(kSmallestWidth);
    SizeCanvas(canvas);
    if (image->windowPosition.x() != -1) {
        move(image->windowPosition);
        return;
    }
    move(OnMainScreen(CascadePosition.x(), CascadePosition.y()));
    MoveIntoRoom(this);
}

/// Resizes the canvas for a picture that is in its place already.
void TImageWindow::SizeCanvas(const QSize &size)
{
    mLastSize = size.expandedTo({kSmallestWidth, kSmallestSide});
    ResizeCanvas(mLastSize.width(), mLastSize.height());
}

/// The tool windows float at the left edge of the screen, where they would cover the
/// menus. The room is inside the window, as window managers don't move maximized ones.
void TImageWindow::ScreenFilled()
{
    setContentsMargins(maximized && !fullScreen ? kToolRoom : 0, 0, 0, 0);
    FitPicture(CanvasSize());
}

void TImageWindow::CanvasResize(QResizeEvent *event)
{
    // Screens with a fraction of a scale round the size that a window has asked for.
    const QSize more = event->size() - mLastSize;
    if (std::max(std::abs(more.width()), std::abs(more.height())) > 1)
        FitPicture(event->size());
}

/// Shows the whole picture as large as the canvas allows.
void TImageWindow::FitPicture(const QSize &canvas)
{
    mLastSize = canvas;
    const QSizeF picture = image->PictureSize();
    zoom = ZoomToFit(picture, canvas);
    const bool centred = maximized || fullScreen;
    xOffset = centred ? (canvas.width() - int(picture.width() * zoom)) / 2 : 0;
    yOffset = centred ? (canvas.height() - int(picture.height() * zoom)) / 2 : 0;
    PlacePicture();
}

void TImageWindow::FitWindowToImage()
{
    image->frameChanged = false;
    if (maximized || fullScreen)
        return FitPicture(CanvasSize());
    const QSizeF picture = image->PictureSize();
    zoom = std::max(zoom, kSmallestSide / std::min(picture.width(), picture.height()));
    zoom = std::min(zoom, ZoomToFit(picture, RoomBeside(kRoomAfterwards)));
    if (std::abs(zoom - 1) < 0.001)
        zoom = 1;
    xOffset = yOffset = 0;
    PlacePicture();
    SizeCanvas(imageRect.size());
}

void TImageWindow::ShowAtZoom(double newZoom)
{
    zoom = 1;
    mTools.ZoomAt({0, 0}, newZoom); // which knows the limits
    xOffset = yOffset = 0;
    PlacePicture();
    // A picture that is larger than the screen keeps its size and is cut off.
    SizeCanvas(imageRect.size().boundedTo(RoomBeside(kRoomAfterwards)));
}

void TImageWindow::SetWindowRect(const IRect &rect)
{
    setGeometry(rect.ToRect());
}
