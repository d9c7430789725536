/*
 * Moves the images of a stack so that they lie on top of each other. A stack on disk goes through
 * RunOnStack image by image, while one in memory is compared in batches and written back at the
 * end. Either way one TSeriesAligner serves the whole run and gets the images in their order.
 */
#include "reconstruction/stackalignment.h"

#include "core/report.h"
#include "core/waitcursor.h"
#include "documents/imagestack.h"
#include "documents/microscope.h"
#include "reconstruction/alignment.h"
#include "volumes/stackmaps.h"

#include <QThread>

#include <utility>
#include <vector>

namespace {

/// How many images to compare side by side. A large one keeps all threads busy, and several would need much memory.
int PairsAtOnce(const TImage &image)
{
    // An image of exactly 2048 × 2048 still goes in batches; one of 4096 × 4096 is compared alone.
    constexpr int kLargeImage = 2048 * 2048;
    return image.array.count > kLargeImage ? 1 : QThread::idealThreadCount();
}

// Works on copies and touches the stack only in the last loop, so that a stop or a message before
// it leaves the stack as it was.
bool AlignInMemory(TImageStack &stack, TSeriesAligner &aligner)
{
    const TMessageCollector messages;
    const int count = stack.Count();
    std::vector<TArray> before;
    std::vector<TRef<TImage>> images, next;
    std::vector<DPoint> shifts;
    const auto align = [&](const TStackImage &image, int i) {
        before.push_back(image.array);
        images.push_back(TRef<TImage>::Adopt(new TImage(image)));
        next.push_back(images.back());
        // A batch goes off when it is full or the stack ends: 10 images with 4 threads make
        // batches of 4, 4 and 2.
        if (int(next.size()) < PairsAtOnce(image) && i + 1 < count)
            return true;
        const std::vector<DPoint> found = aligner.Align(std::exchange(next, {}));
        shifts.insert(shifts.end(), found.begin(), found.end());
        return messages.IsEmpty();
    };
    if (!ForImages(stack, 0, count, "Aligning Images", align))
        return false;
    for (int i = 0; i < count; ++i) {
        TStackImage &image = *stack.GetImage(i);
        const DPoint &shift = shifts[size_t(i)];
        // Data still shared with what was read at the start means that nobody has written to it,
        // and the aligned copy can take its place. Otherwise the new values stay and are only
        // shifted.
        if (image.array.data.SharesWith(before[size_t(i)].data))
            image.array = images[size_t(i)]->array;
        else if (shift != DPoint()) // the user has changed it meanwhile
            image.Shift(float(shift.x), float(shift.y));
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
