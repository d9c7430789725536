#include "frame/commandtables.h"

// Filters of the spatial frequencies.

TCommandTable FilterCommands()
{
    static const TCommand rows[] = {
        {"doWienerFilterNormal", Code("WfNr"), kRealValues | kReal | kSquare},
        {"doWienerFilterWeak", Code("WfWk"), kRealValues | kReal | kSquare},
        {"doWienerFilterStrong", Code("WfSt"), kRealValues | kReal | kSquare},
        {"doWienerFilterAdjustable", Code("WfAd"), kRealValues | kReal | kSquare},
        {"doBGSFilterNormal", Code("BGSN"), kRealValues | kReal | kSquare},
        {"doBGSFilterWeak", Code("BGSW"), kRealValues | kReal | kSquare},
        {"doBGSFilterStrong", Code("BGSS"), kReal | kSquare},
        {"doBGSFilterAdjustable", Code("BGSA"), kReal | kSquare},
        {"doGaussianLowPassFilter", Code("GLPF"), kReal | kSquare},
        {"doGaussianHighPassFilter", Code("GHPF"), kReal | kSquare},
        {"doAnnularLowPassFilter", Code("ALPF"), kReal | kSquare},
        {"doAnnularHighPassFilter", Code("AHPF"), kReal | kSquare},
    };
    return rows;
}
