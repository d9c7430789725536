#include "displayobjects/linetrace.h"

void TLineTrace::ComputeProfile()
{
    if (!hasExtent)
        return;
    // A line that was dragged to a point keeps the profile it had.
    if (std::unique_ptr<TArray> samples = SampleProfile())
        profile = std::move(samples);
    Update();
}
