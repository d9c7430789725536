/*
 * Turns what the screen shows of an image into real values in a copy, the display mode choosing
 * which part of complex numbers counts, and sets that mode for transforms.
 */
#include "documents/shownpart.h"

#include "documents/image.h"

void ShowAsTransform(TImage &image)
{
    image.logScale = true;
    image.complexDisplayMode = image.height == 1 ? kShowModulus : kShowModulusSquared; // a curve is read
}

TRef<TImage> ShownPart(const TImage &image)
{
    auto part = TRef<TImage>::Adopt(new TImage(image));
    TArray &values = part->array;
    if (image.isComplex) {
        switch (image.complexDisplayMode) {
        case kShowPhase: values.ToPhaseAngle(false); break;
        case kShowModulusSquared: values.ToIntensity(false); break;
        case kShowReal: values.ToRealPart(); break;
        case kShowImaginary: values.ToImaginary(false); break;
        default: values.ToModulus(false);
        }
    }
    part->SetRealSpace(true);
    part->complexDisplayMode = kShowModulus;
    // Statistics from before the conversion would no longer fit the values.
    values.ResetStatistics();
    part->ContentChanged();
    return part;
}
