#include "documents/image.h"
#include "frame/commandtables.h"

// The parts of complex images as images of their own.

TCommandTable ExtractCommands()
{
    static const TCommand rows[] = {
        {"extractImageRealPart", Code("REAL"), kComplex,
         TImageCommand{"Real Part of ", "Real", [](TImage &image) { image.Real(); }}, kComplex},
        {"extractImageImaginaryPart", Code("IMAG"), kComplex,
         TImageCommand{"Imaginary Part of ", "Imaginary", [](TImage &image) { image.Imaginary(); }}, kComplex},
        {"extractImageModulus", Code("MODU"), kComplex,
         TImageCommand{"Modulus of ", "Modulus", &TImage::Modulus}, kComplex},
        {"extractImageModulusSquare", Code("MDSQ"), kComplex,
         TImageCommand{"Modulus Square of ", "Intensity", &TImage::Intensity}, kComplex},
        {"extractImagePhase", Code("PHAS"), kComplex,
         TImageCommand{"Phase of ", "Phase", [](TImage &image) { image.Phase(); }}, kComplex},
    };
    return rows;
}
