#include "frame/commandtables.h"
#include "imagewindow/videorecorder.h"

// Commands for a stack as a whole.

TCommandTable StackCommands()
{
    static const TCommand rows[] = {
        {"doAverageStack", Code("SckA"), kStack},
        {"doSaveStackAsMRCFile", Code("SMRC"), kStack},
        {"doSaveStackAsRawFile", Code("SStR"), kStack},
        {"doSaveStackAsTIFFFile", Code("SStT"), kStack},
        {"doSaveStackAsMpegMovie", Code("SStM"), kStack, SaveStackAsMovie},
        {"doExtractRegionFromStack", Code("ExSt"), kStack},
    };
    return rows;
}
