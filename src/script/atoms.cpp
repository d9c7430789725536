/*
 * Evaluates the operands of expressions: literals, names, indexed elements and the calls of
 * built-ins, user functions and members. NamedVariable finds the variable itself, which indexes
 * and members work on, while ReadVariable turns a variable into a value that remembers it as
 * referent. Built-ins and user functions leave their value in ScriptResult, from where it is moved
 * into the result. The position in CurrentRun is set again after nested expressions, since errors
 * are reported by it.
 */
#include "documents/image.h"
#include "documents/image3d.h"
#include "documents/imagestack.h"
#include "frame/windowlist.h"
#include "script/advice.h"
#include "script/builtins/builtin.h"
#include "script/elements.h"
#include "script/evaluator.h"
#include "script/expressiontarget.h"
#include "script/imagevalues.h"
#include "script/members.h"
#include "script/scriptarray.h"

namespace {

/// The document that a window with this tag shows, as a variable of that name.
TScriptVariable *VariableOfWindow(const TExpression &expression)
{
    TImage *const image = FindImageByTag(expression.text);
    if (!image)
        return nullptr;
    // The local is made only once the image is found, so a failed search leaves no empty variable
    // behind.
    TScriptVariable &variable = PushLocal(expression.name);
    variable = DocumentOf(image);
    RememberSize(variable);
    return &variable;
}

/// Variables with the name of a formula follow the current size when they could hold it.
bool FollowsFormula(const TScriptVariable &variable, int formula)
{
    // Formulas from kWidthFormula upward need a number, those before it an image or volume. A
    // variable of another type, such as a string, is left alone and read as it is.
    return formula >= kWidthFormula ? variable.IsNumber() : variable.IsImage() || variable.IsVolume();
}

} // namespace

void EvalNumber(const TExpression &expression, TScriptVariable &result)
{
    result.type = kNumberType;
    result.SetNumber(expression.number, expression.isWhole ? TScriptVariable::kWhole : TScriptVariable::kDouble);
}

void EvalString(const TExpression &expression, TScriptVariable &result)
{
    result.type = kStringType;
    result.object = TCharString(expression.text);
}

void ReadVariable(TScriptVariable &variable, TScriptVariable &result)
{
    result.name = variable.name;
    result.referent = &variable;
    switch (variable.type) {
    case kIntType:
    case kNumberType:
    case kComplexType:
        // An int reads as an ordinary number, so expressions needn't know the type; its precision
        // goes along.
        result.type = variable.type == kIntType ? int(kNumberType) : variable.type;
        result.precision = variable.precision;
        result.number = variable.number;
        result.inImages = variable.inImages;
        return;
    case kComplexImageType:
    case kComplexVolumeType:
    case kComplexVectorType:
    case kComplexMatrixType:
        // Relies on each complex type standing directly behind its real one in the enumeration; a
        // type inserted between them would break this.
        result.type = variable.type - 1; // the object knows that it is complex
        break;
    default:
        result.type = variable.type;
    }
    result.object = variable.object;
    // Marks the object as that of a variable, so IsOpenedFile and Taken don't treat it as the
    // value's own. Numbers have returned before this.
    result.hold = TScriptVariable::kCopy;
    TOldPixels::Use(variable);
}

// Callers keep the returned pointer while they evaluate, because an index or a call may assign to
// the variable and so free the array in which they hold a reference. For a[i][j] the search goes
// down to a. Anything but an array gives null, without an error.
std::shared_ptr<ScriptArray> HeldArray(const TExpression &expression)
{
    const TExpression *root = &expression;
    while (root->evaluate == EvalIndex)
        root = root->parts[0].get();
    const TScriptVariable *const variable = root->name ? FindVariable(*root->name) : nullptr;
    const auto *const array = variable ? std::get_if<std::shared_ptr<ScriptArray>>(&variable->object) : nullptr;
    return array ? *array : nullptr;
}

TScriptVariable &NamedVariable(const TExpression &expression)
{
    if (expression.evaluate == EvalIndex) {
        TScriptVariable &variable = NamedVariable(*expression.parts[0]);
        ScriptArray *const array = variable.Array();
        // The parts are the array and its indexes, so exactly one index is allowed here.
        if (!array || expression.parts.size() != 2)
            SyntaxError(kParenthesesExpected);
        // Cut toward zero: 2.9 means element 2, and -0.5 still element 0.
        const float index = std::trunc(EvaluateNumber(*expression.parts[1]));
        CurrentRun.position = expression.end;
        // Written as a negation so that an index that is not a number fails as well, since its
        // comparisons are false.
        if (!(index >= 0 && index < float(array->Count())))
            throw TScriptException{"Outside of Array bounds"};
        return array->items[size_t(index)];
    }
    CurrentRun.position = expression.end;
    // A variable goes before a window whose tag is the same; only when both are missing does the
    // name fail.
    TScriptVariable *variable = MeantVariable(expression);
    if (!variable)
        variable = VariableOfWindow(expression);
    if (!variable)
        FailUndefined(expression);
    return *variable;
}

void FailUndefined(const TExpression &name)
{
    CurrentRun.position = name.end;
    if (StandsBehindHash(CurrentRun.program->text, name.end))
        ScriptError("There is no #: write //");
    ScriptError(QString(" '%1' is not defined").arg(name.text));
}

void EvalName(const TExpression &expression, TScriptVariable &result)
{
    TScriptVariable *variable = MeantVariable(expression);
    // An existing variable that can hold the formula's value is filled anew at each reading. A
    // name without a variable gets a local one first.
    if (const int formula = expression.symbol; formula && (!variable || FollowsFormula(*variable, formula))) {
        CurrentRun.position = expression.end;
        if (!variable)
            variable = &PushLocal(expression.name);
        FillByFormula(*variable, formula);
    }
    // NamedVariable is reached only without a variable and without a formula; it then looks for a
    // window or fails.
    ReadVariable(variable ? *variable : NamedVariable(expression), result);
}

/// The element of an array, a pixel or voxel, or a part of an image, volume or stack.
void EvalIndex(const TExpression &expression, TScriptVariable &result)
{
    const auto held = HeldArray(expression);
    const TScriptVariable &variable = NamedVariable(*expression.parts[0]);
    if (variable.Array()) {
        ReadVariable(NamedVariable(expression), result);
    } else {
        result = ReadElements(variable, ReadIndexes(expression));
        // A pixel or part is no variable, so messages must not call it by the name of the whole.
        result.name = nullptr;
        if (result.GetDocument())
            TOldPixels::Use(variable);
    }
    // Without a referent, functions that change an argument in place work on this value and not on
    // the whole variable.
    result.referent = nullptr;
}

void EvalBuiltin(const TExpression &expression, TScriptVariable &result)
{
    const TPixelsOfCall pixels(result);
    const TScriptBuiltin &builtin = *expression.builtin;
    CurrentRun.call = &expression;
    TScriptArguments arguments;
    ParseArguments(builtin.most, arguments);
    // Evaluating the arguments may have moved the position, and errors of the function belong to
    // its own call.
    CurrentRun.position = expression.end;
    RunOperation([&] { builtin.handler(arguments); });
    arguments.LogUnread(expression.text);
    // The function may have changed arguments in place, so the sizes are compared with their
    // variables only after it has run.
    for (int i = 0; i < arguments.Count(); ++i) {
        if (arguments[i].referent)
            RememberChangedSize(*arguments[i].referent, arguments[i]);
    }
    TakeTime();
    // Emptied at the same time, so that a later function without a result doesn't return this one.
    result = std::exchange(ScriptResult, TScriptVariable());
}

void EvalUserFunction(const TExpression &expression, TScriptVariable &result)
{
    const TPixelsOfCall pixels(result);
    CurrentRun.position = expression.end;
    if (!expression.function)
        ScriptError(QString(" '%1' is not a defined function").arg(expression.text));
    // The arguments are handed over as expressions, not yet evaluated.
    CallUserFunction(*expression.function, expression.parts);
    result = std::exchange(ScriptResult, TScriptVariable());
}

void EvalMember(const TExpression &expression, TScriptVariable &result)
{
    const TPixelsOfCall pixels(result);
    // The object may be an element of an array that the member's arguments reassign; this keeps it
    // alive until the call is over.
    const auto held = HeldArray(*expression.parts[0]);
    TScriptVariable &object = NamedVariable(*expression.parts[0]);
    TOldPixels::Use(object);
    CurrentRun.position = expression.end;
    if (!expression.symbol)
        ScriptError(expression.text + " needs parentheses");
    // Set only after the object is found, since calls within its indexes set it too.
    CurrentRun.call = &expression;
    CallMember(object, expression.text, result);
    // The object stands for both the variable and the value, as a member may resize what it
    // belongs to.
    RememberChangedSize(object, object);
    TakeTime();
}
