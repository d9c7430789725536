#include "core/numbers.h"
#include "displayobjects/linetrace.h"
#include "documents/image.h"
#include "documents/reducedpicture.h"

#include <QPainter>

#include <algorithm>
#include <cmath>

namespace {

/// What can be seen of a place, in the coordinates of the painter; of pictures of fine
/// resolution perhaps more.
QRectF SeenPart(const QPainter &painter, const QRectF &place)
{
    QRectF seen = place;
    const QRectF device(0, 0, painter.device()->width(), painter.device()->height());
    if (!device.isEmpty())
        seen &= painter.worldTransform().inverted().mapRect(device);
    if (painter.hasClipping())
        seen &= painter.clipBoundingRect();
    return seen;
}

/// The pixels whose middle lies in a rectangle.
QRect PixelsIn(const QRectF &rect)
{
    const auto after = [](double edge) { return int(std::ceil(edge - 0.5)); };
    return {QPoint(after(rect.left()), after(rect.top())),
            QPoint(after(rect.right()) - 1, after(rect.bottom()) - 1)};
}

/// Paints a part of a picture, of that only what can be seen: enlarged many times,
/// the rest would cost time and leave the range of the painter's coordinates.
void PaintPart(QPainter *painter, const QImage &picture, const QRectF &part, const QRectF &place)
{
    const QRectF seen = SeenPart(*painter, place);
    if (seen.isEmpty())
        return;
    const QTransform toScreen = painter->deviceTransform();
    const QRectF onScreen = toScreen.mapRect(place);
    const QSizeF less = part.size() - onScreen.size();
    if (std::max(less.width(), less.height()) > 0.5) {
        const QRect pixels = PixelsIn(toScreen.mapRect(seen));
        if (!pixels.isEmpty())
            painter->drawImage(toScreen.inverted().mapRect(QRectF(pixels)),
                               ReducedPicture(picture, part, onScreen, pixels));
        return;
    }
    // Whole pixels of the picture, so that each is where it would be anyway.
    const double zoomX = place.width() / part.width(), zoomY = place.height() / part.height();
    QRectF pixels;
    pixels.setCoords(std::floor((seen.left() - place.left()) / zoomX + part.left()),
                     std::floor((seen.top() - place.top()) / zoomY + part.top()),
                     std::ceil((seen.right() - place.left()) / zoomX + part.left()),
                     std::ceil((seen.bottom() - place.top()) / zoomY + part.top()));
    pixels &= part;
    const QRectF target((pixels.left() - part.left()) * zoomX + place.left(),
                        (pixels.top() - part.top()) * zoomY + place.top(), pixels.width() * zoomX,
                        pixels.height() * zoomY);
    // Painters enlarge colours several times faster than entries of a colour table.
    const QRect used = pixels.toAlignedRect();
    painter->drawImage(target, picture.copy(used).convertToFormat(QImage::Format_RGB32),
                       pixels.translated(-used.topLeft()));
}

QRectF Centred(const QSizeF &size, const QRectF &target)
{
    QRectF place({}, size);
    place.moveCenter(target.center());
    return place;
}

/// Sides of a picture on the screen; beyond, its coordinates would not fit an int.
constexpr double kLargestSide = 1 << 28;

} // namespace

/// Made when there is none yet of these values, or of axes and pixels that have this shape by now. Who paints
/// can't tell the user that it is missing.
const QImage &TImage::ShownPicture()
{
    if (displayImage.isNull() || !mIsMeasured || (mSheared ? mShear : 0) != Skew().cosine)
        MakePicture(true);
    return displayImage;
}

QSizeF TImage::PhysicalShape(const QSizeF &pixels) const
{
    const float larger = std::max(samplingX, samplingY);
    if (!adjustSize || !(samplingX > 0 && samplingY > 0) || !std::isfinite(larger))
        return pixels;
    return {pixels.width() * samplingX / larger, pixels.height() * samplingY / larger};
}

void TImage::DrawImage(QPainter *painter, const QRectF &source, const QRectF &target, bool fit)
{
    const QRectF part = source & QRectF(ShownPicture().rect());
    if (part.isEmpty() || target.isEmpty())
        return;
    const QSizeF shape = PhysicalShape(part.size());
    if (!fit && shape == part.size()) {
        bounds = target.toRect();
        PaintPart(painter, displayImage, part, target);
        return;
    }
    const QSizeF room = fit ? part.size().scaled(target.size(), Qt::KeepAspectRatio) : target.size();
    const QRectF place = Centred(shape.scaled(room, Qt::KeepAspectRatio), target);
    bounds = place.toRect();
    PaintPart(painter, displayImage, part, place);
}

void TImage::DrawImageAt(QPainter *painter, const QRectF &target, bool fit)
{
    if (ShownPicture().isNull())
        return;
    if (height == 1) { // a line is no picture
        bounds = target.toRect();
        return;
    }
    const QRectF all = displayImage.rect();
    if (!fit) {
        TImage::DrawImage(painter, all, target, false);
        return;
    }
    const QRectF place = Centred(PhysicalShape(all.size()).scaled(target.size(), Qt::KeepAspectRatio), target);
    bounds = place.toRect();
    PaintPart(painter, displayImage, all, place);
}

void TImage::Draw(QPainter *painter)
{
    TImage::DrawImageAt(painter, bounds, false);
    if (lineTrace)
        lineTrace->Draw(painter);
    if (!selected)
        return;
    painter->setPen(Qt::red);
    painter->setBrush(Qt::NoBrush);
    painter->drawRect(bounds);
    for (const int x : {bounds.left(), bounds.right()}) {
        for (const int y : {bounds.top(), bounds.bottom()})
            painter->fillRect(x - 3, y - 3, 7, 7, Qt::green);
    }
    painter->setPen(Qt::black);
}

void TImage::ScaleZoom(float factor)
{
    const int smaller = std::max(std::min(bounds.width(), bounds.height()), 1);
    const int larger = std::max({bounds.width(), bounds.height(), 1});
    const double limited = std::clamp(double(factor), 1.0 / smaller, std::max(kLargestSide / larger, 1.0));
    zoom *= float(limited);
    const QPointF centre = QRectF(bounds).center();
    const double halfWidth = bounds.width() * limited / 2, halfHeight = bounds.height() * limited / 2;
    const int left = RoundToInt(centre.x() - halfWidth), right = RoundToInt(centre.x() + halfWidth);
    const int top = RoundToInt(centre.y() - halfHeight), bottom = RoundToInt(centre.y() + halfHeight);
    bounds = {left, top, right - left, bottom - top};
}

TMapping TImage::MappingAt(const DPoint &corner, double zoom) const
{
    const QSizeF pixel = zoom * PhysicalShape({1, 1});
    return {corner, {pixel.width(), pixel.height()}, Skew()};
}

TMapping TImage::Mapping() const
{
    if (widget && widget->ShownImage() == this)
        return widget->Mapping();
    const bool placed = width > 0 && bounds.width() > 0;
    return MappingAt(DPoint(bounds.topLeft()), placed ? bounds.width() / PictureSize().width() : zoom);
}
