#include "frame/commandtables.h"

TCommandTable ReconstructionCommands()
{
    static const TCommand rows[] = {
        {"doExitWaveReconstruction", Code("saxt")},
        {"doShiskeFilterReconstruction", Code("shsk")},
        {"doTransportOfIntensityExitWaveReconstruction", Code("tieR")},
    };
    return rows;
}
