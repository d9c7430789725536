#include "frame/commandtables.h"

// The parts of complex images as images of their own.

TCommandTable ExtractCommands()
{
    static const TCommand rows[] = {
        {"extractImageRealPart", Code("REAL"), kComplex, {}, kComplex},
        {"extractImageImaginaryPart", Code("IMAG"), kComplex, {}, kComplex},
        {"extractImageModulus", Code("MODU"), kComplex, {}, kComplex},
        {"extractImageModulusSquare", Code("MDSQ"), kComplex, {}, kComplex},
        {"extractImagePhase", Code("PHAS"), kComplex, {}, kComplex},
    };
    return rows;
}
