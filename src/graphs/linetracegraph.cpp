#include "displayobjects/linetrace.h"

#include "documents/image.h"
#include "frame/screen.h"
#include "graphs/graphwindow.h"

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

void TLineTrace::RespondToMessage(TMessage *message)
{
    if (message->code != Code("chIM"))
        return;
    if (message->data)
        ownerObject = image = static_cast<TImage *>(message->data);
    ComputeProfile();
}
