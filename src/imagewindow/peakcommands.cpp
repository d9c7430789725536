#include "frame/commandtables.h"

TCommandTable PeakCommands()
{
    static const TCommand rows[] = {
        {"doFindPeaks", Code("FPks"), kReal, {}, kReal},
        {"doFitPeaksAsSingleGaussians", Code("FPGa"), kPeaks | kPlain, {}, kPeaks},
        {"doFitPeaksAsDoubleGaussians", Code("FP2F"), kPeaks | kPlain, {}, kPeaks},
    };
    return rows;
}
