#include "frame/commandtables.h"

TCommandTable AberrationCommands()
{
    static const TCommand rows[] = {
        {"doAberrationAnalysis", Code("abER"), kComplex},
    };
    return rows;
}
