#pragma once

#include <QString>

/// A failure that a script can catch; uncaught, its text is shown and the run
/// ends. Thrown by script values (matrices, vectors) and by built-ins.
struct TScriptException {
    QString text;
};

/// Ends the run of a script whatever it catches: a syntax error, Exit, Stop.
/// Whoever throws it has told the user already.
struct TScriptEnd {
    bool failed = true; ///< false for an end that the script asked for
};
