#include "frame/commandtables.h"

TCommandTable MicroscopeCommands()
{
    static const TCommand rows[] = {
        {"doCommandShowMicroscopes", Code("smic")},
        {"doCommandShowDefaultMicroscope", Code("dmic")},
        {"doAlignTwoImages", Code("al2I"), kRealValues | kPlain},
    };
    return rows;
}
