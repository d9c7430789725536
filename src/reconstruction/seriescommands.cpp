#include "frame/commandtables.h"

TCommandTable SeriesCommands()
{
    static const TCommand rows[] = {
        {"doCommandAlignImageSeries", Code("algn")},
        {"doAlignStack", Code("AlnS"), kStack},
    };
    return rows;
}
