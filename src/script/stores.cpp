#include "documents/image.h"
#include "documents/image3d.h"
#include "documents/imagestack.h"
#include "frame/windowlist.h"
#include "script/builtins/builtin.h"
#include "script/elements.h"
#include "script/evaluator.h"
#include "script/expressiontarget.h"
#include "script/refresh.h"
#include "script/scriptarray.h"

namespace {

bool IsPicture(const TScriptVariable &value)
{
    return value.IsImage() || value.IsVolume() || value.type == kStackType;
}

/// "A7 = image" shows the image in a window with the tag A7 when there is none.
bool NamesNewWindow(const QString &name)
{
    return name.startsWith('a')
           && std::all_of(name.begin() + 1, name.end(), [](QChar c) { return c.isDigit(); });
}

void ShowInNewWindow(const TScriptVariable &variable)
{
    const int tag = variable.name->text.midRef(1).toInt();
    if (TImage3D *const volume = variable.Volume()) {
        volume->windowTag = tag;
        volume->SetTitle("untitled");
        volume->Show();
    } else if (TImageStack *const stack = variable.Stack()) {
        if (stack->currentImage)
            stack->currentImage->windowTag = tag;
        stack->SetName("untitled");
        stack->Show();
    } else if (TImage *const image = variable.Image()) {
        image->windowTag = tag;
        image->SetName("untitled");
        image->Show();
    }
}

bool AreAlike(const TExpressionPtr &a, const TExpressionPtr &b)
{
    if (!a || !b)
        return false;
    const bool isSame = a->evaluate == b->evaluate && a->joiner == b->joiner && a->symbol == b->symbol
                        && a->name == b->name && (a->name || a->text == b->text) && a->number == b->number;
    return isSame && std::equal(a->parts.begin(), a->parts.end(), b->parts.begin(), b->parts.end(), AreAlike);
}

/// "a = sharpen(a)" and "a = a.smooth()" have done what they say when nothing comes back, and
/// "a = removebackground(a)" although the background does. Functions of the script change only
/// what they take by reference.
bool HasChangedTarget(const TExpression &assignment, const TScriptVariable &value)
{
    const TExpression &call = *assignment.parts[1];
    const bool isCall =
        call.evaluate == EvalBuiltin || call.evaluate == EvalMember || call.evaluate == EvalUserFunction;
    if (call.function && (call.function->parameters.empty() || !call.function->parameters[0].byReference))
        return false;
    const int changed = call.builtin && call.builtin->changed ? call.builtin->changed : value.type <= kVoidType;
    return isCall && changed > 0 && changed <= int(call.parts.size())
           && AreAlike(call.parts[size_t(changed - 1)], assignment.parts[0]);
}

void Apply(int operation, TScriptVariable &target, const TScriptVariable &value)
{
    switch (operation) {
    case kAddTo: target += value; break;
    case kSubtractFrom: target -= value; break;
    case kMultiplyBy: target *= value; break;
    case kDivideBy: target /= value; break;
    }
}

/// ":=": the target takes the object over, a function's image itself.
void MoveInto(TScriptVariable &target, TScriptVariable &value)
{
    if (!IsPicture(target))
        ScriptError(QString("%1 is not an image variable").arg(target.Name()));
    if (!IsPicture(value))
        ScriptError("The function return value is not an image");
    if (value.hold == TScriptVariable::kCopy)
        value = Taken(value);
    value.hold = TScriptVariable::kOwn;
    target = std::move(value);
}

/// A name that the script has not declared is the tag of a window, which numbers fill.
void CheckTag(const TExpression &name, const TScriptVariable &image, const TScriptVariable &value)
{
    if (!value.IsNumber() && value.type != kComplexType && value.type != kStringType)
        return;
    if (!image.HasObject())
        FailUndefined(name);
    if (value.type != kStringType && name.text.startsWith('a')) // A0 is meant
        LogForLine("The window " + name.text.toUpper() + " has been filled with a number",
                   ": " + name.text + " is not declared");
}

/// Five places decide together which file the variable has behind "=". Operators make their result leave
/// that of its operands (Forget). Whatever expression reads an image says so (TOldPixels::Use), which tells
/// whether the new value is made of the old one. AssignVariable puts pixels into the document that the variable
/// has, which keeps its file, or another document in its place. LetGoOfFile takes the file away where nothing
/// of the old pixels is left, and TakeOrigin gives the variable the one that was opened.
void Assign(const TExpression &expression, TScriptVariable &target, TScriptVariable &result)
{
    TScriptVariable value;
    const TOldPixels oldPixels(target);
    EvaluateFor(target, target.type, *expression.parts[1], value);
    CurrentRun.position = expression.end;
    if (target.IsNumber() && value.type == kNumberType && expression.symbol == '=') {
        TakeNumber(target, value);
        return ReadVariable(target, result);
    }
    TakeTime();
    switch (expression.symbol) {
    case '=':
        if (target.name && target.name == expression.parts[0]->name && !target.name->written)
            CheckTag(*expression.parts[0], target, value);
        if (HasChangedTarget(expression, value))
            break;
        RunOperation([&] { AssignVariable(target, value); });
        if (!oldPixels.AreUsed() && value.type > kVoidType && value.type != kStringType)
            LetGoOfFile(target, value);
        TakeOrigin(target, value, expression.parts[1]->evaluate == EvalUserFunction);
        break;
    case kMoveTo:
        MoveInto(target, value);
        break;
    default:
        Apply(expression.symbol, target, value);
        RefreshObject(target);
    }
    RememberSize(target);
    ReadVariable(target, result);
}

void AssignElements(const TExpression &expression, TScriptVariable &variable, TScriptVariable &result)
{
    const TIndexes indexes = ReadIndexes(*expression.parts[0]);
    const bool isComplex = variable.type == kComplexImageType || variable.type == kComplexVolumeType;
    const int typeOfOne = isComplex ? kComplexType : kNumberType;
    TScriptVariable value;
    EvaluateFor(variable, indexes.IsOne() ? typeOfOne : variable.type, *expression.parts[1], value);
    CurrentRun.position = expression.end;
    if (expression.symbol == '=') {
        StoreElements(variable, indexes, value);
        result = std::move(value);
    } else {
        result = ReadElements(variable, indexes);
        Apply(expression.symbol, result, value);
        StoreElements(variable, indexes, result);
    }
    RememberSize(variable);
}

} // namespace

void EvalAssignment(const TExpression &expression, TScriptVariable &result)
{
    const TExpression &target = *expression.parts[0];
    if (target.evaluate == EvalIndex) {
        const auto held = HeldArray(target);
        TScriptVariable &variable = NamedVariable(*target.parts[0]);
        if (variable.Array())
            Assign(expression, NamedVariable(target), result);
        else
            AssignElements(expression, variable, result);
        return;
    }

    TScriptVariable *const variable = MeantVariable(target);
    const bool showsWindow = !variable && expression.symbol == '=' && NamesNewWindow(target.name->text)
                             && !FindImageByTag(target.text);
    if (!showsWindow)
        return Assign(expression, variable ? *variable : NamedVariable(target), result);
    TScriptVariable &image = PushLocal(target.name);
    InitVariable(image, kImageType);
    Assign(expression, image, result);
    ShowInNewWindow(image);
}

/// Numbers give their value before the change, or after it when the operator stands in
/// front.
void EvalIncrement(const TExpression &expression, TScriptVariable &result)
{
    const TExpression &target = *expression.parts[0];
    const int step = expression.symbol == kIncrement ? 1 : -1;
    const bool givesNewValue = expression.number;

    const auto held = HeldArray(target);
    if (target.evaluate == EvalIndex) {
        TScriptVariable &variable = NamedVariable(*target.parts[0]);
        if (!variable.Array()) {
            const TIndexes indexes = ReadIndexes(target);
            TScriptVariable changed = result = ReadElements(variable, indexes);
            changed += step;
            StoreElements(variable, indexes, changed);
            if (givesNewValue)
                result = std::move(changed);
            return;
        }
    }
    TScriptVariable &variable = NamedVariable(target);
    if (!variable.IsNumber()) {
        variable += step;
        RefreshObject(variable);
        return ReadVariable(variable, result);
    }
    if (!givesNewValue)
        ReadVariable(variable, result);
    if (variable.type == kIntType)
        variable += step;
    else
        variable.Add(step);
    if (givesNewValue)
        ReadVariable(variable, result);
}
