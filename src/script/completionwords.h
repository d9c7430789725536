#pragma once

#include <QStringList>

/// What the editor offers while a name is typed: functions, members and words of the
/// language, sorted without regard to case.
QStringList CompletionWords();
