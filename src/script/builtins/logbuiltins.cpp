/*
 * Lets scripts write to the log, ask for help, end themselves or raise errors. Printing goes
 * through WriteText for numbers, complex numbers and strings, while vectors and matrices given to
 * Print write themselves. The table ties the script names to these handlers, and LogBuiltins hands
 * it out.
 */
#include "core/host.h"
#include "script/builtins/builtin.h"
#include "script/evaluator.h"

namespace {

/// Writes the text that an assignment to a string variable gives, or that there is none.
void WriteText(const TScriptVariable &value, const QString &end)
{
    if (!value.IsNumber() && value.type != kComplexType && value.type != kStringType)
        return LogForLine("There is nothing to print");
    // InitVariable gives the variable its string type first, so that the assignment has a string
    // to convert to.
    TScriptVariable text;
    InitVariable(text, kStringType);
    AssignVariable(text, value);
    WriteToLog(text.Text() + end);
}

void Print(TScriptArguments &arguments)
{
    arguments.Expect(1, "Wrong number of arguments to Print(string)");
    const TScriptVariable &value = arguments[0];
    // Vectors and matrices come first, because WriteText would answer them with "There is nothing
    // to print".
    if (value.GetVector())
        value.GetVector()->Print();
    else if (value.GetMatrix())
        value.GetMatrix()->Print();
    else
        WriteText(value, "\n");
}

void Result(TScriptArguments &arguments)
{
    arguments.Expect(1, "Wrong number of arguments to Result(string)");
    WriteText(arguments[0], {});
}

void Help(TScriptArguments &arguments)
{
    // Anything but exactly one string, such as no argument or a number, asks with an empty topic
    // instead of raising an error.
    const bool hasTopic = arguments.Count() == 1 && arguments[0].type == kStringType;
    ScriptHelp(hasTopic ? arguments.Text(0) : QString());
}

void Throw(TScriptArguments &arguments)
{
    arguments.Expect(1, "Error");
    // A string is the message as it stands, while the number 5 goes through ScriptError as "Code:
    // 5".
    if (arguments[0].type == kStringType)
        throw TScriptException{arguments.Text(0)};
    if (arguments[0].IsNumber())
        ScriptError(QString("Code: %1").arg(arguments.Rounded(0)));
}

const TScriptBuiltin kBuiltins[] = {
    {"clearlogwindow", 1, [](TScriptArguments &arguments) { ClearLogWindow(arguments.Flag(0)); },
     "void ClearLogWindow([bool saveContent = 0])\n"
     "\tClears the log window, after saving its text when asked"},
    {"doevents", 0, [](TScriptArguments &) { ProcessEvents(); },
     "void DoEvents()\n\tLets the windows of the program react"},
    {"exit", 1, [](TScriptArguments &) { AbortScript(); }, "void Exit()\n\tEnds the script"},
    {"help", 1, Help,
     "void Help(string name)\n\tPrints the description of a function; a * at its end stands for any letters"},
    {"print", 1, Print, "void Print(value)\n\tWrites a value and a line break to the log window"},
    {"result", 1, Result, "void Result(value)\n\tWrites a value to the log window"},
    {"throw", 1, Throw, "void Throw(string text)\n\tRaises an error that a try block can catch"},
    {"throwstring", 1, Throw, "void ThrowString(string text)\n\tRaises an error that a try block can catch"},
};

} // namespace

std::span<const TScriptBuiltin> LogBuiltins()
{
    return kBuiltins;
}
