#include "frame/commandtables.h"

TCommandTable TomographyCommands()
{
    static const TCommand rows[] = {
        {"doBackPropagateTomography", Code("BprT"), kReal | kRealUnits | kComplexOrSection},
    };
    return rows;
}
