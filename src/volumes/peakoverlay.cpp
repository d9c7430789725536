/*
 * Draws the image of a section and then marks the peaks of its volume on top. The three ways of
 * drawing all call TImage first, as the picture would otherwise cover the markers.
 */
#include "core/numbers.h"
#include "core/paint.h"
#include "displayobjects/peak.h"
#include "documents/image3d.h"
#include "volumes/volumeparts.h"

namespace {

/// Marks the volume's peaks over the picture of a section.
void DrawPeaks(QPainter *painter, TSectionImage &image)
{
    const TImage3D *const volume = image.volume;
    if (!volume || !volume->showPeaks || !volume->peakList)
        return;
    constexpr FRGBColor kRed = {1, 0, 0}, kGreen = {0, 1, 0}, kBlack = {0, 0, 0};
    for (const auto &peak : volume->peakList->Items()) {
        // With peaksAtCurrentDepth a peak at z 4.6 appears at depth 5 alone, otherwise at every
        // depth.
        if (volume->peaksAtCurrentDepth && RoundToInt(float(peak->z)) != ShownDepth(*volume))
            continue;
        DPoint place(RoundToInt(float(peak->x)), RoundToInt(float(peak->y)));
        image.ImageToScreen(place);
        DrawPlusMarkerColor(painter, place, kRed, 3, 2);
        if (peak->selected) {
            // The place is in screen coordinates by now, so the frame reaches 6 units to each side
            // at any zoom.
            const IRect frame(int(place.x - 6), int(place.y - 6), int(place.x + 6), int(place.y + 6));
            FrameRect16Color(painter, frame, kGreen, 3);
        }
    }
    SetPenColor(painter, kBlack);
}

} // namespace

void TSectionImage::Draw(QPainter *painter)
{
    TImage::Draw(painter);
    DrawPeaks(painter, *this);
}

void TSectionImage::DrawImage(QPainter *painter, const QRectF &source, const QRectF &target, bool fit)
{
    TImage::DrawImage(painter, source, target, fit);
    DrawPeaks(painter, *this);
}

void TSectionImage::DrawImageAt(QPainter *painter, const QRectF &target, bool fit)
{
    TImage::DrawImageAt(painter, target, fit);
    DrawPeaks(painter, *this);
}
