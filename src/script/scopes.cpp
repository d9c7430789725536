/*
 * Keeps the names of a script, its globals and one stack of locals shared by all running
 * functions. A name points straight at the variable it means now, so lookup searches no scopes: a
 * new local saves the former meaning, and popping puts it back. A call evaluates its arguments,
 * opens a frame, binds the parameters, runs the body and stores changed pixels before the frame
 * closes.
 */
#include "core/errors.h"
#include "core/report.h"
#include "frame/windowlist.h"
#include "script/evaluator.h"
#include "script/expressiontarget.h"
#include "script/imagevalues.h"

#include <unordered_map>

namespace {

constexpr int kMostCalls = 1000;
constexpr int kMostLocals = 2000; ///< of one function
constexpr int kMostGlobals = 1000;
constexpr int kMostArguments = 31;
constexpr int kLongestName = 31;

struct TLocal {
    TScriptVariable variable;
    TScriptMeaning hidden; ///< of the name before
};

// Elements keep their address when the table grows, so pointers to names hold until the table is
// cleared.
std::unordered_map<QString, TScriptName> Names;
// A deque, because names and references point at its elements: adding or removing at the end moves
// none of the others, as a vector might.
std::deque<TLocal> Locals; ///< of all running functions, the newest last
size_t FrameStart = 0;     ///< first local variable of the running function
std::deque<TScriptVariable> Globals;

// Goes from the newest to the oldest. When recursion has hidden one name several times, the
// outermost meaning must be restored last.
void PopLocals(size_t count)
{
    while (Locals.size() > count) {
        TLocal &local = Locals.back();
        static_cast<TScriptMeaning &>(*local.variable.name) = local.hidden;
        Locals.pop_back();
    }
}

/// The local variables of one call, and what its values are computed for.
class TFunctionFrame {
public:
    // The new frame starts empty at the end of the stack: with 5 locals present, FrameStart
    // becomes 5, and closing the frame pops back to 5.
    explicit TFunctionFrame(int resultType)
        : mCallerStart(std::exchange(FrameStart, Locals.size())),
          mCallerResult(std::exchange(CurrentRun.resultType, resultType))
    {
        ++CurrentRun.callDepth;
    }
    // Runs on exceptions too, so a failing call also gives the caller its names back. Locals must
    // go first, while FrameStart is still that of this frame.
    ~TFunctionFrame()
    {
        PopLocals(FrameStart);
        FrameStart = mCallerStart;
        CurrentRun.resultType = mCallerResult;
        --CurrentRun.callDepth;
    }
    TFunctionFrame(const TFunctionFrame &) = delete;

private:
    const size_t mCallerStart;
    const int mCallerResult;
    const TExpressionTarget mNoTarget{TScriptVariable(), kEmptyType}; ///< until a statement assigns
};

void CheckName(const TScriptName &name)
{
    if (name.text.size() > kLongestName)
        ScriptError(QString("The name %1 has more than %2 characters").arg(name.text).arg(kLongestName));
}

/// How somebody writes a name who means no variable: a formula, or the window of that tag.
const QString *WritingWithoutVariable(TScriptName &name)
{
    const QString &text = name.text;
    const bool mayBeTag = text.size() > 1 && text[0] == 'a' && text[1].isDigit();
    if (mayBeTag && FindImageByTag(text)) {
        // Stored in the name, since the caller keeps a pointer to the writing.
        name.tag = text.toUpper();
        return &name.tag;
    }
    const int formula = text[0] == 'i' ? FormulaOf(text) : kNoFormula; // a call declares variables quickly
    return formula && formula < kWidthFormula ? &text : nullptr;
}

/// The newest declaration of a name counts, also for those who write it as before.
void TakeWriting(TScriptName &name, const QString *written, int position)
{
    const QString *const before = name.written ? name.written : WritingWithoutVariable(name);
    name.written = written;
    if (written && before && *written != *before)
        name.otherwise = before;
    name.meeting = position;
}

/// A variable of that name that the running function has declared before.
TScriptVariable *FindInFrame(const TScriptName *name)
{
    if (!name->variable)
        return nullptr;
    // Stops at the frame's start, so locals of callers are not found: with 5 locals and FrameStart
    // 3, it looks at 4, then 3.
    for (size_t i = Locals.size(); i-- > FrameStart;) {
        if (Locals[i].variable.name == name)
            return &Locals[i].variable;
    }
    return nullptr;
}

/// Parameters by reference write the pixels that they stand for, when they have changed.
void StorePixels(const TUserFunction &function, const std::vector<TPixelArgument> &pixels)
{
    for (const TPixelArgument &pixel : pixels) {
        const bool isParameter = pixel.argument < function.parameters.size();
        const TUserFunction::TParameter *const parameter = isParameter ? &function.parameters[pixel.argument] : nullptr;
        const TScriptVariable *const value =
            parameter && parameter->byReference ? FindInFrame(parameter->name) : nullptr;
        const bool isNumber = value && (value->IsNumber() || value->type == kComplexType);
        // An unchanged value is not written back, nor is one whose image has no document any more.
        if (isNumber && value->number != pixel.before && pixel.image->GetDocument())
            StoreElements(*pixel.image, pixel.indexes, *value);
    }
}

} // namespace

TScriptName *ScriptName(const QString &text)
{
    const QString lower = text.toLower();
    TScriptName &name = Names[lower];
    name.text = lower;
    return &name;
}

TScriptVariable *FindVariable(const TScriptName &name)
{
    TScriptVariable *variable = name.variable;
    while (variable && variable->referent)
        variable = variable->referent;
    return variable;
}

TScriptVariable *FindVariable(const QString &name)
{
    // Uses find, because the index operator would add a name for each question.
    const auto found = Names.find(name.toLower());
    return found == Names.end() ? nullptr : FindVariable(found->second);
}

bool VariableExists(const QString &name)
{
    return FindVariable(name);
}

TScriptVariable *MeantVariable(const TExpression &expression)
{
    TScriptName &name = *expression.name;
    if (name.otherwise && *name.otherwise == expression.text) {
        LogForLine(expression.text + " and " + *name.written + " are one variable", ": names ignore case",
                   name.meeting);
        name.otherwise = nullptr; // told, and reading it shall stay quick
    }
    return FindVariable(name);
}

/// A second declaration in the same function, as in a loop, replaces the first one.
TScriptVariable &PushLocal(TScriptName *name, const QString *written, int position)
{
    CheckName(*name);
    if (TScriptVariable *const before = FindInFrame(name)) {
        TakeWriting(*name, written, position);
        // Cuts the link first, so that the name no longer leads to a caller's variable. The entry
        // keeps its hidden meaning from the first declaration, which is still the right one to
        // restore.
        before->referent = nullptr;
        ResetVariable(*before);
        return *before;
    }
    if (Locals.size() - FrameStart >= kMostLocals)
        SyntaxError(kTooManyLocals);
    TLocal &local = Locals.emplace_back();
    local.variable.name = name;
    // Must be saved before the next line overwrites it.
    local.hidden = *name;
    name->variable = &local.variable;
    TakeWriting(*name, written, position);
    return local.variable;
}

/// Of two global variables with one name, the first one counts.
TScriptVariable &PushGlobal(TScriptName *name, const QString *written, int position)
{
    CheckName(*name);
    if (Globals.size() >= kMostGlobals)
        ScriptError(QString("A script can have %1 global variables").arg(kMostGlobals));
    TScriptVariable &variable = Globals.emplace_back();
    variable.name = name;
    // A later global gets its own entry too, but the name stays with the first, and only a
    // different writing is noted.
    if (!name->variable) {
        name->variable = &variable;
        name->written = written;
    } else if (name->written && *name->written != *written) {
        name->otherwise = written;
        name->meeting = position;
    }
    return variable;
}

void ClearVariables()
{
    // Popping writes into the names, so these must be cleared last.
    PopLocals(0);
    Globals.clear();
    Names.clear();
}

void CallUserFunction(TUserFunction &function, const std::vector<TExpressionPtr> &arguments)
{
    const int position = CurrentRun.position;
    if (CurrentRun.callDepth >= kMostCalls)
        SyntaxError(kTooManyCalls);
    try {
        CurrentRun.program->Parse(function);
    } catch (const TParseError &error) {
        RaiseParseError(error);
    }
    if (arguments.size() > kMostArguments)
        ScriptError(QString("A function takes at most %1 arguments").arg(kMostArguments));
    if (arguments.size() < function.parameters.size())
        ScriptError(QString("%1 takes %2 %3")
                        .arg(function.name)
                        .arg(function.parameters.size())
                        .arg(function.parameters.size() == 1 ? "argument" : "arguments"));

    // Evaluated before the new frame exists, so names still mean the caller's variables: in a
    // recursive f(n - 1), n is read before the parameter n hides it.
    std::vector<TScriptVariable> values(arguments.size());
    std::vector<TPixelArgument> pixels;
    const THeldArrays held = EvaluateArguments(arguments, values, &pixels);
    // Surplus arguments are evaluated and reported, but not refused: of 3 arguments for 2
    // parameters, the third goes unused.
    if (arguments.size() > function.parameters.size())
        LogUnused(function.name, int(function.parameters.size()), int(arguments.size()));

    const TFunctionFrame frame(function.type == kVoidType ? AssignmentTarget : function.type);
    for (size_t i = 0; i < function.parameters.size(); ++i) {
        const TUserFunction::TParameter &parameter = function.parameters[i];
        TScriptVariable &local = PushLocal(parameter.name, &parameter.written, parameter.end);
        // A reference needs a variable to lead to. Without one, the parameter takes the value,
        // converted to its declared type, and a pixel is written back after the body.
        if (parameter.byReference && values[i].referent) {
            local.referent = values[i].referent;
        } else {
            local = Taken(values[i]);
            BecomeDeclared(local, parameter.type);
        }
        RememberSize(local.referent ? *local.referent : local);
    }
    values.clear();

    // "return" ends the function with its value: this is the only place that decides so.
    ResetVariable(ScriptResult);
    const TFlow flow = Execute(function.body.get());
    // No loop in the body has taken it, so the script ends here, without storing pixels.
    if (flow == TFlow::kBreak || flow == TFlow::kContinue) {
        ShowScriptError(flow == TFlow::kBreak ? "break" : "continue");
        throw TScriptEnd{};
    }
    // Calls within the body may have left their result here, which must not pass for the result of
    // this function.
    if (flow != TFlow::kReturn)
        ResetVariable(ScriptResult);
    // Needs the parameters, so it must run before the frame is destroyed.
    StorePixels(function, pixels);
    CurrentRun.position = position;
}
