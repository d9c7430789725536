#include "displayobjects/mask.h"
#include "imagewindow/commands.h"
#include "imagewindow/imagewindow.h"

/// Without masks nothing passes.
void TImageWindow::doApplyMasks()
{
    // A one-sided mask makes the result complex, which must not touch the source.
    TImage masked(*image);
    const std::shared_ptr<const TArray> weights = UnionOfMaskWeights(*this, masked);
    RunImageCommand(*this, {"doApplyMasks", "Masked ", "Masked",
                            [weights, returnsToReal = masked.returnsToReal](TImage &result) {
                                if (weights)
                                    result.array *= *weights;
                                else
                                    result.array = 0.0f;
                                result.returnsToReal = returnsToReal;
                                result.ValuesChanged();
                            },
                            nullptr, kWholeImage | kSectionAsImage | kShownImageOnDisk});
}

void TImageWindow::doEditmask()
{
    if (currentObject && currentObject->GetType() == Code("mask"))
        static_cast<TMask *>(currentObject)->ShowOptions();
}
