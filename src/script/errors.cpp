/*
 * Tells what goes wrong in a running script and ends the run where it can't go on. Places are
 * character positions in CurrentRun.text, and line numbers are counted from them when something is
 * told. The functions that log return to their caller, so the script continues. Those for errors
 * show their message first, then throw TScriptEnd.
 */
#include "core/errors.h"

#include "core/host.h"
#include "script/arguments.h"
#include "script/evaluator.h"

namespace {

// Indexed by TSyntaxError, so the texts must stand in the order of its values.
const char *const kSyntaxErrors[] = {
    "syntax error",
    "unbalanced parentheses",
    "no expression present",
    "equals sign expected",
    "not a variable",
    "parameter error",
    "semicolon expected",
    "unbalanced braces",
    "function undefined",
    "type specifier expected",
    "too many nested function calls",
    "return without call",
    "parentheses expected",
    "comma expected",
    "while expected",
    "closing quote expected",
    "not a string",
    "too many local variables",
    "end of file encountered",
};

} // namespace

// In "ab\ncd" position 4 gives 3. Position 2, the line break itself, still belongs to the first
// line and gives 0, as does a text without line breaks.
int LineStart(const QString &text, int position)
{
    return position > 0 ? text.lastIndexOf('\n', position - 1) + 1 : 0; // −1 would search from the end
}

int LineOf(const QString &text, int position)
{
    return text.leftRef(position).count('\n') + 1;
}

/// Expressions know where they end. They begin behind a comma, a ":=" or what isn't closed.
QString SourceOf(const TExpression &operand)
{
    const QString &text = CurrentRun.text;
    int start = operand.end, closed = 0;
    // Walks backwards, so a closing bracket opens a nested part. In "f(a, b[1,2])", from behind
    // the "]", the comma between 1 and 2 is passed with closed at 1, and the comma behind a stops
    // the walk at 0: "b[1,2]" remains. Brackets and commas between quotes don't count.
    for (bool isText = false; start > 0; --start) {
        const QChar before = text[start - 1];
        isText ^= before == '"';
        closed += isText ? 0 : int(before == ')' || before == ']') - int(before == '(' || before == '[');
        const bool isMove = before == '=' && start > 1 && text[start - 2] == ':';
        if (closed < 0 || (!isText && closed == 0 && (isMove || before == ',')))
            break;
    }
    return text.mid(start, operand.end - start).simplified();
}

void LogForLine(const QString &text, const QString &behind, int position)
{
    if (!CurrentRun.loggedPlaces.insert(position).second)
        return; // in a loop, counting lines would take longer than its work
    const int line = LineOf(CurrentRun.text, position);
    // A second place in the same line stays silent, even with another text.
    if (CurrentRun.loggedLines.insert(line).second)
        WriteToLog(text + " in line " + QString::number(line) + behind + '\n');
}

void LogNoWindow(TScriptArguments &arguments)
{
    LogForLine("Nothing has changed",
               arguments.View(0) ? ": the image has another kind of window" : ": the image has no window");
}

void LogUnused(const QString &function, int used, int count)
{
    LogForLine(QString("%1 has used %2 of %3 arguments").arg(function).arg(used).arg(count));
}

void LogCaught(const QString &text)
{
    const int line = LineOf(CurrentRun.text, CurrentRun.position);
    WriteToLog(QString("Caught in line %1: %2\n").arg(line).arg(text.simplified()));
}

void ShowScriptError(const QString &text)
{
    constexpr int kLongestMessage = 255;
    const QString &script = CurrentRun.text;
    int end = std::min(CurrentRun.position, script.size());
    while (end > 0 && script[end - 1] == '\n')
        --end;
    const int begin = LineStart(script, end);
    const QString message = text + " in line " + QString::number(LineOf(script, end)) + " \n";
    // The message goes first and the script line gets the rest: 40 characters of message leave
    // 215. What is cut off is the beginning of the line, since the error is at its end.
    const int room = std::max(0, kLongestMessage - message.size());
    Tell(message + script.mid(begin, end - begin).right(room));
}

void SyntaxError(TSyntaxError error)
{
    ShowScriptError(kSyntaxErrors[error]);
    throw TScriptEnd{};
}

void ScriptError(const QString &text)
{
    // Without a text the run ends silently.
    if (!text.isEmpty())
        ShowScriptError("Error: " + text);
    throw TScriptEnd{};
}

void AbortScript()
{
    throw TScriptEnd{false};
}

void RaiseParseError(const TParseError &error)
{
    // Must come first, because both ways of telling the error read the position from CurrentRun. A
    // text of its own goes before the numbered one.
    CurrentRun.position = error.position;
    if (!error.text.isEmpty())
        ScriptError(error.text);
    SyntaxError(TSyntaxError(error.error));
}
