#include "displayobjects/linetrace.h"

#include "core/host.h"
#include "documents/image.h"
#include "frame/screen.h"
#include "graphs/graphwindow.h"

#include <cstring>
#include <utility>

// The window that shows the profile of a line trace.

void TLineTrace::ComputeProfile()
{
    if (!hasExtent)
        return;
    // A line that was dragged to a point keeps the profile it had.
    if (std::unique_ptr<TArray> samples = SampleProfile())
        profile = std::move(samples);
    Update();
    if (profile && graphWindow)
        return graphWindow->Follow(*this);
    if (!profile || !std::exchange(opensGraph, false))
        return;
    auto *const window = new TGraphWindow(*this);
    if (!widget || PlaceBeside(window, *widget->Widget()->window()))
        return;
    SyncScreenPoints();
    PlaceAround(window, {widget->Widget()->mapToGlobal(bounds.topLeft()), bounds.size()});
}

/// A transform that follows its source is another one at each step of a selection or a stack: chosen axes, on which
/// weak reflections are seen, hold for all of them.
static bool FollowsSource(const TView *view)
{
    const auto *const window = dynamic_cast<const TObjectView *>(view);
    return window && window->ListensTo(Code("Lfft")) && !window->ShownImage()->InRealSpace();
}

/// Also where some are no numbers, which never equal each other.
static bool AreSame(const std::vector<float> &first, const std::vector<float> &second)
{
    return first.size() == second.size() && !std::memcmp(first.data(), second.data(), first.size() * sizeof(float));
}

void TLineTrace::RespondToMessage(TMessage *message)
{
    if (message->code != Code("chIM"))
        return;
    if (message->data)
        ownerObject = image = static_cast<TImage *>(message->data);
    if (!graphWindow)
        return ComputeProfile();
    TPlot &plot = graphWindow->plot;
    const TCurve before = plot.curves.front();
    const QString unit = plot.XUnit();
    ComputeProfile();
    const TCurve &now = plot.curves.front();
    const bool isOther =
        AreSame(before.y, now.y) ? !AreSame(before.x, now.x) : !FollowsSource(widget) || !plot.HasChosenAxes();
    if ((isOther || plot.XUnit() != unit) && !IsAltKeyDown())
        plot.ResetAxes();
}
