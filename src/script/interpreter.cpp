/*
 * Runs one script from start to end in program-wide state. RunScript refuses a second run, takes
 * the job, and lets TRunGuard set up the state and clear it on every way out. In between,
 * constants are declared, the text is parsed, global declarations are executed and main is called,
 * in that order.
 */
#include "script/interpreter.h"

#include "core/errors.h"
#include "core/filenames.h"
#include "core/job.h"
#include "core/numbers.h"
#include "core/programstate.h"
#include "core/report.h"
#include "script/evaluator.h"
#include "script/expressiontarget.h"

#include <new>

TScriptRun CurrentRun;
TScriptVariable ScriptResult;
std::unique_ptr<TProgressReporter> ScriptProgress;

namespace {

/// What the interface thread may use of its stack, which has 8 MB or more.
constexpr int kStackForScripts = 6'000'000;

/// Whatever ends a run, nothing of it stays behind.
struct TRunGuard {
    explicit TRunGuard(const QString &text)
    {
        CurrentRun.text = WithLineFeeds(text);
        // The stack grows down, so deeper calls have lower addresses and this is the lowest one
        // allowed. Being non-null, it also marks a script as running.
        CurrentRun.stackLimit = static_cast<const char *>(__builtin_frame_address(0)) - kStackForScripts;
        ScriptDirectory = StartFolder();
        ForgetSizes();
    }
    ~TRunGuard()
    {
        ResetVariable(ScriptResult);
        ClearVariables();
        FreeProgressWindow();
        ScriptDirectory.clear();
        // Last, so that the program outlives the variables and the script counts as running until
        // the rest is cleared.
        CurrentRun = {};
    }
    const TNoticesInLog notices;
};

void DeclareConstants()
{
    static const struct {
        const char *name;
        int value;
    } kConstants[] = {{"true", 1}, {"false", 0}, {"yes", 1}, {"no", 0}, {"on", 1}, {"off", 0}};
    for (const auto &constant : kConstants)
        SetVariableInt(PushGlobal(ScriptName(constant.name)), constant.value);
    PushGlobal(ScriptName("pi")) = Pi;
}

void Run()
{
    DeclareConstants();
    try {
        CurrentRun.program = std::make_unique<TScriptProgram>(CurrentRun.text);
    } catch (const TParseError &error) {
        RaiseParseError(error);
    }
    for (const TStatementPtr &declaration : CurrentRun.program->globals)
        Execute(declaration.get());
    CallUserFunction(*CurrentRun.program->FindUserFunction("main"), {});
}

} // namespace

bool IsScriptRunning()
{
    return CurrentRun.stackLimit;
}

bool RunScript(const QString &text)
{
    if (IsScriptRunning()) {
        ShowMessage("Script is currently running");
        return false;
    }
    const TJobGuard job;
    if (!job)
        return false;
    // Declared outside the try block, so the handlers show their errors while the state of the run
    // still exists.
    const TRunGuard run(text);
    try {
        Run();
        return true;
    } catch (const TScriptEnd &end) {
        return !end.failed;
    } catch (const TScriptException &exception) {
        ShowScriptError(exception.text);
    } catch (const std::bad_alloc &) {
        ShowScriptError("Out of Memory");
    } catch (const std::exception &exception) {
        ShowScriptError(exception.what());
    }
    return false;
}

void FreeProgressWindow()
{
    ScriptProgress.reset();
}
