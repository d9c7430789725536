/*
 * Multiplies the shown image by the combined weights of its masks, worked out beforehand on a
 * copy, and opens the options of a selected mask.
 */
#include "displayobjects/mask.h"

#include "core/lists.h"
#include "documents/image.h"
#include "frame/commandtables.h"

namespace {

/// Without masks nothing passes.
void ApplyMasks(TView &view)
{
    // A one-sided mask makes the result complex, which must not touch the source.
    TImage masked(*view.ShownImage());
    // Must come before the lambda, which takes masked.returnsToReal as this call leaves it.
    const std::shared_ptr<const TArray> weights = UnionOfMaskWeights(view, masked);
    // Shares ownership of the weights, so they live as long as the command has this function.
    const auto apply = [weights, returnsToReal = masked.returnsToReal](TImage &result) {
        if (weights)
            result.array *= *weights;
        else
            result.array = 0.0f;
        result.returnsToReal = returnsToReal;
        result.ValuesChanged();
    };
    TImageCommand{"Masked ", "Masked", apply, nullptr, kWholeImage | kSectionAsImage | kShownImageOnDisk}(view);
}

void EditMask(TView &view)
{
    // Without display objects or a selected mask nothing happens.
    if (TObject *const chosen = view.DisplayObjects() ? view.DisplayObjects()->FindSelected(Code("mask")) : nullptr)
        static_cast<TMask *>(chosen)->ShowOptions();
}

} // namespace

TCommandTable MaskCommands()
{
    static const TCommand rows[] = {
        {"doApplyMasks", Code("amsk"), kMask, ApplyMasks},
        {"doEditmask", Code("emsk"), kChosenMask, EditMask},
    };
    return rows;
}
