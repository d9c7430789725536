/*
 * Builds the commands that take one part out of a complex image or volume, pairing in each row a
 * function for single images with a display mode for volumes.
 */
#include "documents/image3d.h"
#include "frame/commandtables.h"
#include "volumes/volumeparts.h"

// The parts of complex images and volumes as documents of their own.

namespace {

TImageCommand Extract(const char *title, const char *label, TComplexDisplayMode part,
                      const std::function<void(TImage &)> &ofImage)
{
    // Both ways must yield the same part: ofImage computes it for an image, KeepPart selects it by
    // mode for a volume. The mode is captured by value because the command outlives this call.
    return {title, label, ofImage, [part](TImage3D &volume) { KeepPart(volume, part); }, kPartOfVolume};
}

} // namespace

TCommandTable ExtractCommands()
{
    static const TCommand rows[] = {
        {"extractImageRealPart", Code("REAL"), kComplex,
         Extract("Real Part of ", "Real", kShowReal, [](TImage &image) { image.Real(); }), kComplex},
        {"extractImageImaginaryPart", Code("IMAG"), kComplex,
         Extract("Imaginary Part of ", "Imaginary", kShowImaginary, [](TImage &image) { image.Imaginary(); }),
         kComplex},
        {"extractImageModulus", Code("MODU"), kComplex,
         Extract("Modulus of ", "Modulus", kShowModulus, &TImage::Modulus), kComplex},
        {"extractImageModulusSquare", Code("MDSQ"), kComplex,
         Extract("Modulus Square of ", "Intensity", kShowModulusSquared, &TImage::Intensity), kComplex},
        {"extractImagePhase", Code("PHAS"), kComplex,
         Extract("Phase of ", "Phase", kShowPhase, [](TImage &image) { image.Phase(); }), kComplex},
    };
    return rows;
}
