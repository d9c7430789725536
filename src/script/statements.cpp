/*
 * Executes the parsed statements. Execute calls the function that a statement carries, and those
 * for blocks, branches and loops call Execute again for what they contain. The TFlow that comes
 * back tells the level above whether to go on: it travels outwards until a loop uses it up or, for
 * a return, through all of them, with the value left in ScriptResult. Errors and the end of the
 * run are exceptions, which skip these levels up to a handler such as the one in ExecTry.
 */
#include "core/errors.h"
#include "core/job.h"
#include "core/report.h"
#include "documents/image.h"
#include "script/builtins/builtin.h"
#include "script/evaluator.h"
#include "script/members.h"

#include <QCoreApplication>

namespace {

/// "break" and "continue" belong to the nearest for loop of the function. Loops of the
/// other kinds take them only when no for loop surrounds them.
bool LeavesLoop(TFlow flow, const TStatement &loop)
{
    // In a while inside a for, continue leaves the while and ExecFor takes its next step; without
    // a for it only begins the next pass of the while.
    return flow == TFlow::kReturn || flow == TFlow::kBreak || (flow == TFlow::kContinue && loop.insideFor);
}

/// Writers who know other languages mean the inner loop: the log tells where it was the outer one.
TFlow BehindLoop(TFlow flow, const TStatement &loop)
{
    if (flow == TFlow::kReturn)
        return flow;
    // A break is used up here; a continue has not got past LeavesLoop in this case.
    if (!loop.insideFor)
        return TFlow::kNext;
    const QString with = ": with for (; condition; ) in place of while or do it ";
    if (flow == TFlow::kBreak)
        LogForLine("break has left the outer for loop", with + "leaves the inner one");
    else
        LogForLine("continue has gone on with the outer for loop", with + "goes on with the inner one");
    return flow;
}

void EvaluateAndForget(const TExpressionPtr &expression)
{
    TScriptVariable result;
    if (expression)
        Evaluate(*expression, result);
}

const TStatement *Alternative(const TStatement &statement, size_t index)
{
    // A missing else or an empty body gives null, which Execute takes as a statement that does
    // nothing.
    return index < statement.statements.size() ? statement.statements[index].get() : nullptr;
}

/// "smooth(a)" alone does nothing, where "a.smooth()" or "a = smooth(a)" is meant.
void CheckUse(const TExpression &call, const TScriptVariable &result)
{
    const auto namesImage = [](const TExpressionPtr &part) {
        const TScriptVariable *const variable =
            part && part->evaluate == EvalName ? FindVariable(*part->name) : nullptr;
        return variable && variable->IsImage();
    };
    const TImage *const image = result.hold == TScriptVariable::kOwn ? result.Image() : nullptr;
    const bool isLost = image && !image->widget && !call.builtin->changed && IsImageMember(call.text);
    // A second image variable among the arguments, as in f(a, b), keeps the hint from being
    // logged.
    if (isLost && namesImage(call.parts[0]) && std::count_if(call.parts.begin(), call.parts.end(), namesImage) == 1)
        LogForLine(call.text + " has changed nothing",
                   QString(call.parts.size() > 1 ? ": write %1 = %2(%1, ...)" : ": write %1 = %2(%1)")
                       .arg(call.parts[0]->text, call.text));
}

} // namespace

TFlow Execute(const TStatement *statement)
{
    if (IsStackLow())
        ScriptError(kNestedTooDeeply);
    // Counted before the test for null, so that a loop with an empty body still lets events
    // through and can be stopped.
    if (++CurrentRun.quickStatements > kMostQuickStatements) {
        CurrentRun.quickStatements = 0;
        ProcessEventsIfDue();
    }
    // Tested after the events, so that a stop they bring takes effect at this statement; cleared,
    // or it would still be set for a later Execute.
    if (StopFlag) {
        StopFlag = false;
        throw TScriptEnd{};
    }
    if (!statement)
        return TFlow::kNext;
    CurrentRun.position = statement->end;
    return statement->execute(*statement);
}

TFlow ExecBlock(const TStatement &block)
{
    for (const TStatementPtr &statement : block.statements) {
        const TFlow flow = Execute(statement.get());
        if (flow != TFlow::kNext)
            return flow;
    }
    return TFlow::kNext;
}

TFlow ExecExpression(const TStatement &statement)
{
    const TExpression &expression = *statement.expressions.front();
    TScriptVariable result;
    Evaluate(expression, result);
    // Only for a call that is the whole statement: in b = smooth(a) the outermost expression is
    // the assignment.
    if (expression.evaluate == EvalBuiltin && result.Image())
        CheckUse(expression, result);
    return TFlow::kNext;
}

TFlow ExecIf(const TStatement &statement)
{
    return Execute(Alternative(statement, IsTrue(*statement.expressions.front()) ? 0 : 1));
}

TFlow ExecFor(const TStatement &statement)
{
    const TExpressionPtr &initial = statement.expressions[0], &condition = statement.expressions[1],
                         &step = statement.expressions[2];
    // A continue from the body falls through to the step, while a break or return skips it.
    // Without a condition only these or an exception end the loop.
    for (EvaluateAndForget(initial); !condition || IsTrue(*condition); EvaluateAndForget(step)) {
        const TFlow flow = Execute(Alternative(statement, 0));
        if (flow == TFlow::kReturn)
            return flow;
        if (flow == TFlow::kBreak)
            break;
    }
    return TFlow::kNext;
}

TFlow ExecWhile(const TStatement &statement)
{
    while (IsTrue(*statement.expressions.front())) {
        const TFlow flow = Execute(Alternative(statement, 0));
        if (LeavesLoop(flow, statement))
            return BehindLoop(flow, statement);
    }
    return TFlow::kNext;
}

TFlow ExecDo(const TStatement &statement)
{
    do {
        const TFlow flow = Execute(Alternative(statement, 0));
        // Without a surrounding for, continue goes on to the condition below, while break skips
        // it.
        if (LeavesLoop(flow, statement))
            return BehindLoop(flow, statement);
    } while (IsTrue(*statement.expressions.front()));
    return TFlow::kNext;
}

/// Errors that end the run pass through.
TFlow ExecTry(const TStatement &statement)
{
    try {
        return Execute(Alternative(statement, 0));
    } catch (const TScriptException &exception) {
        LogCaught(exception.text);
    } catch (const std::exception &) {
        LogCaught("Out of Memory");
    }
    // Runs outside the try block, so that an error in the second body reaches a surrounding try
    // statement and not this one again.
    return Execute(Alternative(statement, 1));
}

TFlow ExecReturn(const TStatement &statement)
{
    TScriptVariable value;
    // A return without a value gives the number 0, whatever the resultType.
    if (statement.expressions.empty())
        value = 0;
    else
        EvaluateFor(value, CurrentRun.resultType, *statement.expressions.front(), value);
    ScriptResult = Taken(value);
    return TFlow::kReturn;
}

TFlow ExecBreak(const TStatement &)
{
    return TFlow::kBreak;
}

TFlow ExecContinue(const TStatement &)
{
    return TFlow::kContinue;
}

TFlow ExecHelp(const TStatement &statement)
{
    ScriptHelp(statement.text);
    return TFlow::kNext;
}

/// Ends the run, and then the program as its menu does, with the question about unsaved
/// documents.
TFlow ExecEnd(const TStatement &)
{
    QCoreApplication *const application = QCoreApplication::instance();
    // Without that slot only the script ends. The request has to come before AbortScript, behind
    // which no flow is returned.
    if (application && application->metaObject()->indexOfSlot("quitApplication()") >= 0)
        TJobGuard::WhenIdle(application,
                            [application] { QMetaObject::invokeMethod(application, "quitApplication"); });
    AbortScript();
}

/// An operator that begins a line, whose statement has ended before it.
TFlow ExecLeftOut(const TStatement &)
{
    LogForLine("An operator without a value in front of it is left out",
               ": \\ at the end of the line before joins both");
    return TFlow::kNext;
}

// A faulty statement in a branch that is not taken raises nothing.
TFlow ExecError(const TStatement &statement)
{
    RaiseParseError({statement.error, statement.end, statement.text});
}
