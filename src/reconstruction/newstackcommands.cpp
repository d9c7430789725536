#include "frame/commandtables.h"

TCommandTable NewStackCommands()
{
    static const TCommand rows[] = {
        {"doCommandNewImageStack", Code("stck")},
    };
    return rows;
}
