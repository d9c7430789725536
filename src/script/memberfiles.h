#pragma once

#include "documents/image.h"

class QString;

/// Where "save" of a member writes: a text with a "/" is the path, any other a name in
/// the folder that was opened last.
QString MemberFilePath(const QString &name);

/// Ends the run when a save has failed, of which the user has been told.
void CheckSaved(TSaveResult result);
