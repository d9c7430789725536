#include "frame/commandtables.h"

TCommandTable CorrelationCommands()
{
    static const TCommand rows[] = {
        {"doAutoCorrelate", Code("acrl"), kRealValues | kNoSection, {}, kRealValues},
        {"doCrossCorrelate", Code("ccrl"), kRealValues | kNoSection},
        {"doPhaseCorrelate", Code("PCor"), kRealValues | kNoSection},
        {"doConvolution", Code("Conv"), kRealValues | kNoSection},
        {"doDeConvolution", Code("DCnv"), kRealValues | kNoSection},
    };
    return rows;
}
