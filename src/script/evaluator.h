#pragma once

#include "core/errors.h"
#include "core/report.h"
#include "script/elements.h"

#include <set>
#include <span>

// What the files of the interpreter call of each other.

struct TScriptRun {
    std::unique_ptr<TScriptProgram> program;
    QString text;     ///< as the user wrote it
    int position = 0; ///< where an error is told
    int callDepth = 0;
    int resultType = kEmptyType; ///< what "return" computes
    int quickStatements = 0; ///< since the last look at the clock, which costs more than they do
    const TExpression *call = nullptr; ///< whose arguments ParseArguments reads
    const char *stackLimit = nullptr;
    std::set<int> loggedPlaces, loggedLines; ///< that LogForLine has told something for
    std::set<QString> savedFiles;
    const TImage *transformed = nullptr;     ///< in a window of its own, last
    std::pair<int, QString> noImage{-1, {}}; ///< where a call has given none, and why
    /// What the variable at work holds while its new value is computed, and whether pixels of it
    /// go into that.
    const TDocument *oldDocument = nullptr;
    bool usesOldDocument = false;
};
extern TScriptRun CurrentRun;

/// For whatever may take long: lets the next statement look at the clock.
inline constexpr int kMostQuickStatements = 50;
inline void TakeTime()
{
    CurrentRun.quickStatements = kMostQuickStatements;
}

/// Deeply nested scripts end with a message before they overflow the stack.
inline bool IsStackLow()
{
    return static_cast<const char *>(__builtin_frame_address(0)) < CurrentRun.stackLimit;
}
inline constexpr const char *kNestedTooDeeply = "The script is nested too deeply";

/// Runs an operation of the program for a script. What it tells the user is a failure: the
/// text ends the run, unless "try" catches it.
template<typename TOperation>
void RunOperation(TOperation operation)
{
    TMessageCollector messages;
    operation();
    if (!messages.IsEmpty())
        throw TScriptException{messages.Take().join('\n')};
}

/// Whether a new value is made of the pixels that its variable holds, as in "a = 2*a".
class TOldPixels {
public:
    explicit TOldPixels(const TScriptVariable &target)
        : mDocument(std::exchange(CurrentRun.oldDocument, target.GetDocument())),
          mAreUsed(std::exchange(CurrentRun.usesOldDocument, false))
    {
    }
    ~TOldPixels()
    {
        CurrentRun.oldDocument = mDocument;
        CurrentRun.usesOldDocument = mAreUsed;
    }
    TOldPixels(const TOldPixels &) = delete;
    bool AreUsed() const { return CurrentRun.usesOldDocument; }
    /// By whoever reads an object.
    static void Use(const TScriptVariable &variable)
    {
        CurrentRun.usesOldDocument |= CurrentRun.oldDocument && variable.GetDocument() == CurrentRun.oldDocument;
    }

private:
    const TDocument *const mDocument;
    const bool mAreUsed;
};

/// Around a call: a number that it finds in an image is none of its pixels.
class TPixelsOfCall {
public:
    explicit TPixelsOfCall(const TScriptVariable &result) : mResult(result) {}
    ~TPixelsOfCall()
    {
        if (!mResult.GetDocument())
            CurrentRun.usesOldDocument = mWereUsed;
    }
    TPixelsOfCall(const TPixelsOfCall &) = delete;

private:
    const TScriptVariable &mResult;
    const bool mWereUsed = CurrentRun.usesOldDocument;
};

// --- the levels of an expression
inline void Evaluate(const TExpression &expression, TScriptVariable &result)
{
    if (IsStackLow())
        ScriptError(kNestedTooDeeply);
    expression.evaluate(expression, result);
}
/// As the new value of a variable, or as a part of it that has that type.
void EvaluateFor(const TScriptVariable &target, int type, const TExpression &expression, TScriptVariable &result);
float EvaluateNumber(const TExpression &expression);
bool IsTrue(const TExpression &condition); ///< its whole part is not 0

void EvalLogical(const TExpression &expression, TScriptVariable &result);
void EvalSelection(const TExpression &expression, TScriptVariable &result); ///< "? :" and tert
void EvalRelational(const TExpression &expression, TScriptVariable &result);
void EvalAdditive(const TExpression &expression, TScriptVariable &result);
void EvalMultiplicative(const TExpression &expression, TScriptVariable &result);
void EvalPower(const TExpression &expression, TScriptVariable &result);
void EvalPrefix(const TExpression &expression, TScriptVariable &result);

// --- the smallest parts of expressions
void EvalNumber(const TExpression &expression, TScriptVariable &result);
void EvalString(const TExpression &expression, TScriptVariable &result);
void EvalName(const TExpression &expression, TScriptVariable &result);
void EvalIndex(const TExpression &expression, TScriptVariable &result);
void EvalBuiltin(const TExpression &expression, TScriptVariable &result);
void EvalUserFunction(const TExpression &expression, TScriptVariable &result);
void EvalMember(const TExpression &expression, TScriptVariable &result);

/// The value of a variable, for reading: numbers as such, objects in place of a copy.
void ReadVariable(TScriptVariable &variable, TScriptVariable &result);
/// The variable that an expression names: declared, the element of an array, or the
/// document in a window with that tag, which becomes a local variable. Anything else
/// ends the run.
TScriptVariable &NamedVariable(const TExpression &expression);
[[noreturn]] void FailUndefined(const TExpression &name);
/// The array that an expression reaches into, so that it stays: what stands in the expression
/// may declare the variable anew.
std::shared_ptr<ScriptArray> HeldArray(const TExpression &expression);

// --- comparisons, for the operators from kLess to kOr
TScriptVariable Compare(const TScriptVariable &left, int operation, const TScriptVariable &right);
template<typename T>
bool Holds(T left, int operation, T right)
{
    switch (operation) {
    case kLess: return left < right;
    case kLessOrEqual: return left <= right;
    case kGreater: return left > right;
    case kGreaterOrEqual: return left >= right;
    case kEqual: return left == right;
    case kNotEqual: return left != right;
    case kAnd: return left && right;
    default: return left || right;
    }
}
/// Of numbers, see TScriptVariable.
inline bool AreInOrder(const TScriptVariable &left, int operation, const TScriptVariable &right)
{
    if (left.IsWhole() && right.IsWhole())
        return Holds(left.number.real(), operation, right.number.real());
    const float first = float(left.number.real()), second = float(right.number.real());
    const bool areEqual = float(left.inImages) == float(right.inImages);
    return Holds(first, operation, areEqual ? first : second);
}

// --- values that somebody else takes
/// The value as an object that somebody else may keep. The copy of a variable has its name.
TScriptVariable Taken(TScriptVariable &value);
/// Complex variables hold complex data, and volumes have sections, whatever they are given.
void BecomeDeclared(TScriptVariable &variable, int type);
/// Behind "=", pixels keep their name, and an opened file stays that of its image. Otherwise images
/// of a series would replace each other. A name that the script has given its variable stays,
/// until a file is opened into that.
void TakeOrigin(TScriptVariable &variable, const TScriptVariable &value, bool isReturned);
/// Behind a value that was made without what the variable held: a file that was opened isn't its
/// own any more. Those that the script has saved are.
void LetGoOfFile(const TScriptVariable &variable, const TScriptVariable &value);

// --- arguments
/// Arrays whose elements are arguments, for as long as the call runs.
using THeldArrays = std::vector<std::shared_ptr<ScriptArray>>;
/// A pixel or voxel that is an argument: a parameter may stand for it.
struct TPixelArgument {
    size_t argument = 0;
    TScriptVariable *image = nullptr;
    TIndexes indexes;
    std::complex<double> before = 0;
};
/// Evaluates from left to right into as many values; none leaves its value empty.
[[nodiscard]] THeldArrays EvaluateArguments(std::span<const TExpressionPtr> arguments,
                                            std::vector<TScriptVariable> &values,
                                            std::vector<TPixelArgument> *pixels = nullptr);

// --- assignments within expressions
void EvalAssignment(const TExpression &expression, TScriptVariable &result);
void EvalIncrement(const TExpression &expression, TScriptVariable &result);

// --- declarations
void EvalDeclaration(const TExpression &expression, TScriptVariable &result);

// --- statements
TFlow Execute(const TStatement *statement); ///< none does nothing
TFlow ExecBlock(const TStatement &statement);
TFlow ExecExpression(const TStatement &statement);
TFlow ExecIf(const TStatement &statement);
TFlow ExecFor(const TStatement &statement);
TFlow ExecDo(const TStatement &statement);
TFlow ExecWhile(const TStatement &statement);
TFlow ExecTry(const TStatement &statement);
TFlow ExecReturn(const TStatement &statement);
TFlow ExecBreak(const TStatement &statement);
TFlow ExecContinue(const TStatement &statement);
TFlow ExecHelp(const TStatement &statement);
TFlow ExecEnd(const TStatement &statement);
TFlow ExecLeftOut(const TStatement &statement);
TFlow ExecError(const TStatement &statement);

// --- variables and functions
TScriptVariable *FindVariable(const TScriptName &name);
/// For an expression that names one. The log tells when its writer means another.
TScriptVariable *MeantVariable(const TExpression &expression);
/// A new, empty variable of the running function. Declarations say how and where they write its name.
TScriptVariable &PushLocal(TScriptName *name, const QString *written = nullptr, int position = 0);
TScriptVariable &PushGlobal(TScriptName *name, const QString *written = nullptr, int position = 0);
void ClearVariables();
void CallUserFunction(TUserFunction &function, const std::vector<TExpressionPtr> &arguments);

// --- errors
int LineOf(const QString &text, int position); ///< counted from 1
int LineStart(const QString &text, int position);
QString SourceOf(const TExpression &operand); ///< its text in the script
/// For a value without an image. Only variables have a name to tell, in place of %1.
QString MissingText(const char *text, const TScriptVariable &value);
/// Writes "text in line 3", and what comes behind it, to the log: once for each line.
void LogForLine(const QString &text, const QString &behind = {}, int position = CurrentRun.position);
/// For arguments that a function has not looked at.
void LogUnused(const QString &function, int used, int count);
/// Tells in the log what a script has caught, since its catch part can't know.
void LogCaught(const QString &text);
/// Shows the text with the number of the line, and the line up to the error.
void ShowScriptError(const QString &text);
[[noreturn]] void RaiseParseError(const TParseError &error);
