#include "script/memberfiles.h"

#include "core/errors.h"
#include "core/programstate.h"

QString MemberFilePath(const QString &name)
{
    return name.contains('/') ? name : DefaultOpenDirectory + '/' + name;
}

void CheckSaved(TSaveResult result)
{
    if (result == TSaveResult::kFailed)
        throw TScriptEnd{};
}
