#include "script/memberfiles.h"

#include "core/programstate.h"
#include "script/interpreter.h"

QString MemberFilePath(const QString &name)
{
    return name.contains('/') ? name : DefaultOpenDirectory + '/' + name;
}

void CheckSaved(TSaveResult result, const QString &path)
{
    if (result == TSaveResult::kFailed)
        ScriptError("The file " + path + " could not be written");
}
