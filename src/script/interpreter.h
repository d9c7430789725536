#pragma once

#include "script/scriptvariable.h"

#include <QSize>
#include <QString>

#include <memory>

class TProgressReporter;

// The interpreter of the script language. It runs in the interface thread, one
// script at a time; its state is program-wide.

/// Runs a script from its main function, or the whole text when it has none, to its
/// end. Errors have been shown when it gives false; events are processed meanwhile,
/// and the stop flag ends the run.
bool RunScript(const QString &text);
bool IsScriptRunning();

// --- state that functions read

/// What the running function gives; every call starts without one. See
/// TScriptVariable for what can be assigned.
extern TScriptVariable ScriptResult;

// What functions without a size or kind of their own follow, as random() does. It belongs
// to the assignment at work (expressiontarget.h).

/// Type of what is being assigned to: a number for a pixel, and where a number is needed;
/// kEmptyType outside assignments.
extern int AssignmentTarget;
/// Size that images made from nothing but a formula take: that of the assigned image, else
/// of the one that was declared or assigned last; 0 before the first. The depth counts for
/// volumes.
extern QSize ImageExpressionSize;
extern int ExpressionDepth;
extern bool ExpressionIsComplex;

/// The progress window that a script has opened; closed with the run.
extern std::unique_ptr<TProgressReporter> ScriptProgress;
void FreeProgressWindow();

// --- variables

/// The variable that a name means now, whatever its case: the newest local one of
/// all running functions, else a global one. By-reference parameters lead to the
/// caller's variable. None when there is none.
TScriptVariable *FindVariable(const QString &name);
bool VariableExists(const QString &name);

// --- errors

/// Rows of the table of syntax errors.
enum TSyntaxError {
    kSyntaxError = 0,
    kUnbalancedParentheses,
    kNoExpression,
    kEqualsExpected,
    kNotAVariable,
    kParameterError,
    kSemicolonExpected,
    kUnbalancedBraces,
    kFunctionUndefined,
    kTypeExpected,
    kTooManyCalls,
    kReturnWithoutCall,
    kParenthesesExpected,
    kCommaExpected,
    kWhileExpected,
    kQuoteExpected,
    kNotAString,
    kTooManyLocals,
    kEndOfFile,
};

// These three end the run, whatever the script catches. The first two show their
// text with the line; an empty text shows nothing.
[[noreturn]] void SyntaxError(TSyntaxError error);
[[noreturn]] void ScriptError(const QString &text);
[[noreturn]] void AbortScript();

// --- help

/// The help listing: a function, the functions with a prefix ("fft*"), all ("*"), or
/// the members of a type.
void ScriptHelp(const QString &topic);
void ListLibraryFunctions();
