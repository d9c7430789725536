/*
 * Throws TScriptEnd for kFailed; with other results the script goes on.
 */
#include "script/memberfiles.h"

#include "core/errors.h"

void CheckSaved(TSaveResult result)
{
    if (result == TSaveResult::kFailed)
        throw TScriptEnd{};
}
