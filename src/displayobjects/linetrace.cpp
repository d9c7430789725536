/*
 * Averages the image values across a band along a line into a profile, and keeps profile, ends and
 * markers in step with each other. SampleProfile does the reading, after PlaceEnds has clamped
 * both ends into the image and put the left one first. IsValid refuses short lines and gives the
 * others their profile; moves, drags and a new integration width then run ComputeProfile again.
 * Markers are held as sample positions, so Draw needs the profile to turn them back into places on
 * the line.
 */
#include "displayobjects/linetrace.h"

#include "core/host.h"
#include "core/numbers.h"
#include "core/paint.h"
#include "displayobjects/objectmenu.h"
#include "documents/imagefunctions.h"

#include <QPainter>

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

constexpr float kShortestTrace = 4; // image pixels; it must be longer
constexpr float kWidestLine = 4;    // screen pixels; what is wider is a band
constexpr double kBandOpacity = 0.25;

/// What the picture shows at a position.
float ShownValue(const TImage &image, int x, int y)
{
    const float modulus = image.GetModulusAt(x, y);
    if (!image.isComplex)
        return modulus;
    switch (image.complexDisplayMode) {
    case kShowPhase: return image.PhaseAt(x, y);
    case kShowModulusSquared: return modulus * modulus;
    case kShowReal: return image.ValueAt(x, y);
    case kShowImaginary: return image.ImagAt(x, y);
    default: return modulus;
    }
}

} // namespace

TLineTrace::TLineTrace(const QPoint &point, TImage *image) : TLine(point, image), image(image)
{
    typeTag = Code("trac");
    CreateInfo("Line Tace");
}

// The copy owns a profile of its own but starts without the listeners, markers and graph window of
// the source, since none of them is taken over here.
TLineTrace::TLineTrace(const TLineTrace &source)
    : TLine(source), TListener(), TCommander(),
      profile(source.profile ? std::make_unique<TArray>(*source.profile) : nullptr), image(source.image),
      profileMin(source.profileMin), profileMax(source.profileMax)
{
    typeTag = Code("trac");
}

TLineTrace::~TLineTrace()
{
    Broadcast(Code("cMsk"));
}

TObject *TLineTrace::Clone()
{
    return new TLineTrace(*this);
}

// --- the image under it

void TLineTrace::SetWidget(TView *window)
{
    TLine::SetWidget(window);
    TakeImage();
}

void TLineTrace::TakeImage()
{
    // Both are null without a view; PlaceEnds then leaves the ends alone and SampleProfile gives
    // no profile.
    ownerObject = image = widget ? widget->ShownImage() : nullptr;
}

// --- the profile

bool TLineTrace::IsValid()
{
    // Clamping comes before measuring, because it can shorten the line: one drawn along a row from
    // x = 2 out to x = -20 keeps 2 pixels and is refused.
    PlaceEnds();
    const float length = GetLength();
    hasExtent = length > kShortestTrace;
    if (!hasExtent) {
        WriteToLog(QString::asprintf("Invalid Linetrace, Length = %.2f\n", length));
        return false;
    }
    ComputeProfile();
    ShowInfoOfObject(this);
    SetSelected(true);
    return true;
}

/// Within the image, from left to right.
void TLineTrace::PlaceEnds()
{
    if (!image)
        return;
    // The inner max keeps the upper limit from falling below 0 in an empty image, as clamp needs
    // ordered limits.
    for (DPoint *end : {&imageStart, &imageEnd})
        *end = {std::clamp(end->x, 0.0, std::max(image->width - 1.0, 0.0)),
                std::clamp(end->y, 0.0, std::max(image->height - 1.0, 0.0))};
    if (imageStart.x > imageEnd.x)
        std::swap(imageStart, imageEnd);
}

std::unique_ptr<TArray> TLineTrace::SampleProfile()
{
    PlaceEnds();
    // Rounded to whole pixels, so the length is either 0 or at least 1, and the count below is
    // never 0.
    const DPoint way(RoundToInt(imageEnd.x - imageStart.x), RoundToInt(imageEnd.y - imageStart.y));
    const double length = Length(way);
    if (!image || length == 0)
        return nullptr;

    // A way of (30, 40) gives 50 samples, with along (0.6, 0.8) and across (0.8, -0.6) on upright
    // axes. Pen widths 4 and 5 both reach 2 to each side, which makes 5 readings per sample.
    const int count = int(length + 0.5), reach = int(penWidth / 2);
    const DPoint along = 1 / length * way;
    DPoint across(along.y, -along.x);
    if (const TAxes axes(1, 1, image->axisAngle); !axes.AreUpright()) {
        const DPoint shown = axes.Way(along); // in the picture the two are at right angles
        across = 1 / Length(shown) * axes.Pixels({shown.y, -shown.x});
    }
    auto samples = std::make_unique<TArray>(count, 2, TArray::kReal);
    float *const positions = samples->Write(), *const values = positions + count;
    for (int j = 0; j < count; ++j) {
        const DPoint middle = imageStart + j * along;
        double sum = 0;
        int readings = 0;
        for (int i = -reach; i <= reach; ++i) {
            const DPoint place = middle + i * across;
            const int x = RoundToInt(place.x), y = RoundToInt(place.y);
            // Places beyond the border are left out rather than counted as zeros: a level line on
            // row 0 with reach 2 averages 3 readings, not 5.
            if (x < 0 || x >= image->width || y < 0 || y >= image->height)
                continue;
            sum += ShownValue(*image, x, y);
            ++readings;
        }
        positions[j] = float(j);
        values[j] = readings ? float(sum / readings) : 0;
    }
    const auto [least, greatest] = std::minmax_element(values, values + count);
    profileMin = *least;
    profileMax = *greatest;
    return samples;
}

void TLineTrace::AskIntegrationWidth()
{
    // The trace may be deleted while the question is open, so the watch has to be asked before any
    // field is read.
    const TObjectWatch watch(this);
    const int width = GetInteger("Line Trace Integration Width", int(penWidth));
    if (!watch.IsThere() || !image)
        return;
    penWidth = float(std::clamp(width, 1, std::max({image->width, image->height, 1})));
    ComputeProfile();
}

// --- markers

void TLineTrace::SetMarkers(float position1, float position2)
{
    marker1 = {true, position1};
    if (position2 != -1)
        marker2 = {true, position2};
    Broadcast(Code("cMrk"));
}

void TLineTrace::ClearMarkers()
{
    marker1.set = marker2.set = false;
    Broadcast(Code("cMrk"));
}

float TLineTrace::ShownWidth()
{
    return std::max(penWidth * GetZoom(), 1.0f);
}

void TLineTrace::Draw(QPainter *painter)
{
    // A wide band ends where the profile does, and shows what is averaged.
    painter->setPen(QPen(Qt::black, 1, Qt::SolidLine, Qt::FlatCap));
    // Pen width 3 at zoom 2 covers 6 screen pixels and makes a band; at zoom 1 it stays a plain
    // line.
    const bool isBand = ShownWidth() > kWidestLine;
    const double opacity = painter->opacity();
    painter->setOpacity(isBand ? opacity * kBandOpacity : opacity);
    DrawShaft(painter);
    painter->setOpacity(opacity);
    if (isBand)
        DrawLine(painter, float(screenStart.x), float(screenStart.y), float(screenEnd.x), float(screenEnd.y), 1, &color);
    DrawEnds(painter);
    painter->setPen(Qt::black);
    if (!profile)
        return;
    for (const TMarker &marker : {marker1, marker2})
        if (marker.set)
            DrawMarker(painter, marker);
}

void TLineTrace::DrawMarker(QPainter *painter, const TMarker &marker)
{
    // Position 25 in a profile of 50 samples lies halfway between the ends.
    DPoint place = imageStart + marker.position / profile->width * (imageEnd - imageStart);
    place = DPoint(RoundToInt(place.x), RoundToInt(place.y));
    ImageToScreen(place);
    painter->setBrush(Qt::NoBrush);
    FrameRectColor(painter, {int(place.x) - 4, int(place.y) - 4, 8, 8}, StandardColors[5], 3);
    painter->setPen(Qt::black);
}

// --- input

DRect TLineTrace::Limits()
{
    if (!image)
        return TLine::Limits();
    // From the middle of the first pixel to that of the last.
    return {0.5, 0.5, image->height - 0.5, image->width - 0.5};
}

DRect TLineTrace::EndLimits()
{
    return {-HUGE_VAL, -HUGE_VAL, HUGE_VAL, HUGE_VAL};
}

void TLineTrace::MoveBy(int dx, int dy)
{
    TLine::MoveBy(dx, dy);
    ComputeProfile();
}

bool TLineTrace::MouseMove(QMouseEvent *event, int tool)
{
    const bool handled = TLine::MouseMove(event, tool);
    // Set before ComputeProfile, which may open the graph again.
    opensGraph = true;
    ComputeProfile();
    return handled;
}

bool TLineTrace::MouseDoubleClick(QMouseEvent *, int)
{
    AskIntegrationWidth();
    return true;
}

bool TLineTrace::ContextMenu(QContextMenuEvent *)
{
    return true;
}

QString TLineTrace::GetInfoText()
{
    return QString::asprintf("LineTrace=%.1f \nAngle=%.2f", GetLength(), GetAngle()) + EndsText();
}
