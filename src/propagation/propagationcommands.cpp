#include "frame/commandtables.h"

TCommandTable PropagationCommands()
{
    static const TCommand rows[] = {
        {"doAnalyzeWavePropagationAtPeaks", Code("ApPk"), kComplex},
    };
    return rows;
}
