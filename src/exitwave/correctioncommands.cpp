#include "frame/commandtables.h"

TCommandTable CorrectionCommands()
{
    static const TCommand rows[] = {
        {"doAberrationCorrection", Code("aber"), kComplex},
    };
    return rows;
}
