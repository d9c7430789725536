/*
 * Binds two command names and their four-letter codes to the functions that open the microscope
 * dialogs.
 */
#include "exitwave/microscopedialogs.h"
#include "frame/commandtables.h"

TCommandTable MicroscopeCommands()
{
    static const TCommand rows[] = {
        {"doCommandShowMicroscopes", Code("smic"), 0, EditMicroscopes},
        {"doCommandShowDefaultMicroscope", Code("dmic"), 0, EditDefaultMicroscope},
    };
    return rows;
}
