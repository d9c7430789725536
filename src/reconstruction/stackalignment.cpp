#include "reconstruction/stackalignment.h"

#include "core/report.h"
#include "core/waitcursor.h"
#include "documents/imagestack.h"
#include "documents/microscope.h"
#include "reconstruction/alignment.h"
#include "volumes/stackmaps.h"

#include <deque>

namespace {

bool AlignInMemory(TImageStack &stack, TSeriesAligner &aligner)
{
    const TMessageCollector messages;
    struct TAligned {
        TArray before;
        TImage image;
        DPoint shift;
    };
    std::deque<TAligned> images;
    const auto align = [&](const TStackImage &image, int) {
        TAligned &aligned = images.emplace_back(image.array, image);
        aligned.shift = aligner.Align(aligned.image);
        return messages.IsEmpty();
    };
    const int count = stack.Count();
    if (!ForImages(stack, 0, count, "Aligning Images", align))
        return false;
    for (int i = 0; i < count; ++i) {
        TStackImage &image = *stack.GetImage(i);
        const TAligned &aligned = images[size_t(i)];
        if (image.array.Read() == aligned.before.Read())
            image.array = aligned.image.array;
        else if (aligned.shift != DPoint()) // the user has changed it meanwhile
            image.Shift(float(aligned.shift.x), float(aligned.shift.y));
        image.ValuesChanged();
    }
    return true;
}

} // namespace

bool AlignStack(TImageStack &stack, int method, float cutoff, float focusDifference, float kV)
{
    if (!stack.fileBacked && !stack.IsUniform()) {
        ShowMessage("Not all Images in The Image Stack have the same dimensions");
        return false;
    }
    const TWaitCursor waiting;
    TMicroscope microscope;
    microscope.SetHighVoltage(kV);
    TSeriesAligner aligner({method, cutoff, focusDifference, microscope.wavelength});
    // The images of a stack on disk come one after the other.
    return stack.fileBacked ? RunOnStack(stack, "Align", [&aligner](TImage &image) { aligner.Align(image); })
                            : AlignInMemory(stack, aligner);
}
