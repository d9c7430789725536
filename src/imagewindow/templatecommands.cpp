#include "frame/commandtables.h"

TCommandTable TemplateCommands()
{
    static const TCommand rows[] = {
        {"doTemplateMatching", 0, kReal},
        {"doCommandTemplateMatching", Code("tmpl"), kReal},
        {"doChangeImageOrigin", Code("sior"), kReal},
    };
    return rows;
}
