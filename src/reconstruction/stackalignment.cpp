#include "reconstruction/stackalignment.h"

#include "core/report.h"
#include "core/waitcursor.h"
#include "documents/imagestack.h"
#include "documents/microscope.h"
#include "reconstruction/alignment.h"
#include "volumes/stackmaps.h"

namespace {

bool AlignInMemory(TImageStack &stack, TSeriesAligner &aligner)
{
    const TMessageCollector messages;
    std::vector<TRef<TImage>> images;
    const auto align = [&](const TStackImage &image, int) {
        images.push_back(TRef<TImage>::Adopt(new TImage(image)));
        aligner.Align(*images.back());
        return messages.IsEmpty();
    };
    const int count = stack.Count();
    if (!ForImages(stack, 0, count, "Aligning Images", align))
        return false;
    for (int i = 0; i < count; ++i) {
        TStackImage &image = *stack.GetImage(i);
        image.array = images[size_t(i)]->array;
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
