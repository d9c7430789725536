/*
 * Computes the operators of an expression tree. Evaluate calls the function that a node carries,
 * which evaluates the node's parts into variables and combines them in result. Operands are
 * computed from left to right, and a value already read is made independent when a later operand
 * may change variables. The position in CurrentRun is moved behind the operands before an operator
 * is applied that may fail, so that errors are told there. Results of operators then lose their
 * tie to a variable.
 */
#include "script/evaluator.h"

#include "documents/image.h"
#include "documents/image3d.h"
#include "script/expressiontarget.h"
#include "script/imagevalues.h"

#include <cmath>

namespace {

/// What was read before an expression that may change variables must be kept.
void KeepFrom(const TExpression &next, TScriptVariable &value)
{
    // An object that was read may still be that of its variable, so "a + (a = 0)" needs its own a
    // before the assignment runs. Other expressions are spared the copy of an image.
    if (next.changesVariables)
        value.Own();
}

/// The result of an operator belongs to no variable, and is no longer what its file holds.
void Forget(TScriptVariable &value)
{
    value.name = nullptr;
    value.referent = nullptr;
    // An object held in another way may be that of a variable, whose origin has to stay.
    if (value.hold != TScriptVariable::kOwn || !value.HasObject())
        return;
    if (const TImage *const image = ShownImage(value)) {
        TOrigin origin = image->origin;
        origin.Leave();
        SetOrigin(value, origin);
    }
}

/// Evaluates the operands from left to right and applies each operator to the result.
template<typename TOperation>
void EvalChain(const TExpression &expression, TScriptVariable &result, TOperation apply)
{
    // Each operand carries the operator in front of it: in "a - b + c", b has '-' and c has '+',
    // which gives (a - b) + c. The first operand's joiner isn't looked at.
    Evaluate(*expression.parts[0], result);
    for (size_t i = 1; i < expression.parts.size(); ++i) {
        const TExpression &operand = *expression.parts[i];
        KeepFrom(operand, result);
        TScriptVariable right;
        Evaluate(operand, right);
        // Set behind the evaluation, because evaluating the operand may have moved it.
        CurrentRun.position = operand.end;
        apply(result, operand.joiner, right);
        Forget(result);
    }
}

// Changes base into the result. Pairs that don't fit are turned away before anything is computed.
void RaiseToPower(TScriptVariable &base, const TScriptVariable &exponent)
{
    const bool isPicture = base.IsImage() || base.IsVolume();
    const QString kind = base.IsNumber() ? "Number" : base.type == kComplexType ? "ComplexNumber" : "Image";
    if (!base.IsNumber() && base.type != kComplexType && !isPicture)
        return RefusePair(base, "**", exponent);
    if (exponent.type == kComplexType)
        ScriptError(QString("No match for %1 ** ComplexNumber").arg(isPicture ? "IMAGE" : kind));
    if (exponent.type == kImageType)
        ScriptError(QString("No Match for %1 ** Image").arg(kind));
    if (!exponent.IsNumber())
        return RefusePair(base, "**", exponent);

    const double power = VariableToDouble(exponent);
    if (base.IsNumber()) {
        TScriptVariable result = ValueOf([](double x, double y) { return std::pow(x, y); }, base, exponent);
        const double value = result.OnPaper();
        // Whole numbers stay whole if the result is: 2 ** 3 gives a whole 8, but 2 ** -1 gives 0.5
        // and isn't marked as whole.
        if (base.IsWhole() && exponent.IsWhole() && value == std::trunc(value))
            result.SetNumber(value, TScriptVariable::kWhole);
        TakeNumber(base, result);
    } else if (base.type == kComplexType) {
        // In polar form the length is raised and the angle multiplied: i ** 2 has length 1 and
        // angle π, which is -1 but for rounding.
        base = std::polar(std::pow(std::abs(base.number), power), std::arg(base.number) * power);
    } else if (!base.HasObject()) {
        ScriptError("Image does not exist in the operation IMAGE ** Number");
    } else {
        // The pixels are changed in place, so a variable that base was read from must not share
        // them.
        base.Own();
        if (TImage *const image = base.Image()) {
            image->Pow(float(power));
        } else {
            base.Volume()->voxels.Pow(float(power));
            base.Volume()->ContentChanged();
        }
    }
}

/// The call of a random number that is added to an image, or fills it, where its writer wants noise.
/// In a*(1 + gaussianrandom(0.02)), gaussianrandom(1)*icol or icol - gaussianrandom(1) one number has
/// its sense.
const TExpression *NoiseOfOneNumber(const TExpression &value)
{
    // A call is judged by its name alone; its arguments aren't searched.
    if (value.evaluate == EvalBuiltin) {
        static const QStringList names{"gaussianrandom", "uniformrandom", "ran1"};
        return names.contains(value.text, Qt::CaseInsensitive) ? &value : nullptr;
    }
    const bool isProduct = value.evaluate == EvalMultiplicative;
    if (!isProduct && value.evaluate != EvalAdditive)
        return nullptr;
    // In "img + 3*gaussianrandom(1)" the sum passes img, and the product then finds the call. The
    // loop goes on after a find, since a formula or an image further right still rules it out.
    const TExpression *found = nullptr;
    for (const TExpressionPtr &part : value.parts) {
        const TScriptVariable *const variable = part->evaluate == EvalName ? FindVariable(*part->name) : nullptr;
        const bool isFormula = part->evaluate == EvalName && part->symbol;
        if (isFormula || (isProduct && variable && !variable->IsNumber()))
            return nullptr;
        // A sum within a product isn't searched, as its random number scales something.
        if (!found && !(isProduct && part->evaluate == EvalAdditive))
            found = NoiseOfOneNumber(*part);
    }
    return found;
}

} // namespace

void EvaluateFor(const TScriptVariable &target, int type, const TExpression &expression, TScriptVariable &result)
{
    // Without a part that depends on the target, the globals needn't be changed and restored.
    if (!expression.readsTarget)
        return Evaluate(expression, result);
    // Must be read before the evaluation: target and result may be the same variable, as in
    // EvaluateNumber, and would have another name afterwards.
    const bool isReturned = !target.name;
    // Lives to the end of the function, and restores the surrounding target even when the
    // evaluation throws.
    const TExpressionTarget atWork(target, type);
    Evaluate(expression, result);
    if (!IsImageType(type) && !IsVolumeType(type))
        return;
    // A plain number for a target without a name isn't told, since it doesn't fill an image here.
    const TExpression *const noise = isReturned && result.IsNumber() ? nullptr : NoiseOfOneNumber(expression);
    if (noise)
        LogForLine(noise->text + " has given all pixels the same number", ": random() gives each its own");
}

float EvaluateNumber(const TExpression &expression)
{
    TScriptVariable value;
    EvaluateFor(value, kNumberType, expression, value);
    return float(SeenNumber(value));
}

/// A number is true when its whole part is not 0.
bool IsTrue(float value)
{
    // 0.9 and -0.9 are false, 1 and -1.5 are true. Written as a negation, so that NaN counts as
    // true.
    return !(std::abs(value) < 1);
}

bool IsTrue(const TExpression &condition)
{
    return IsTrue(EvaluateNumber(condition));
}

// Evaluates all operands, even when the first one settles the result. The right side of an "and"
// can't rely on the left one as a guard.
void EvalLogical(const TExpression &expression, TScriptVariable &result)
{
    EvalChain(expression, result, [](TScriptVariable &left, int joiner, const TScriptVariable &right) {
        left = Compare(left, joiner, right);
    });
}

/// Both branches are always evaluated. A condition that is a number chooses one of
/// them, an image or volume chooses for each element.
void EvalSelection(const TExpression &expression, TScriptVariable &result)
{
    TScriptVariable condition, whenFalse;
    Evaluate(*expression.parts[0], condition);
    // The condition is looked at after both branches, so neither may change it.
    KeepFrom(*expression.parts[1], condition);
    KeepFrom(*expression.parts[2], condition);
    Evaluate(*expression.parts[1], result);
    KeepFrom(*expression.parts[2], result);
    Evaluate(*expression.parts[2], whenFalse);
    CurrentRun.position = expression.end;

    if (condition.IsImage() || condition.IsVolume()) {
        result = SelectElements(condition, result, whenFalse);
        Forget(result);
    } else if (!IsTrue(float(SeenNumber(condition)))) {
        // A chosen branch is passed on as it is: name and referent are set as well, so a variable
        // remains known as such. The other branch needs nothing, as it was evaluated into result.
        result = std::move(whenFalse);
        result.name = whenFalse.name;
        result.referent = whenFalse.referent;
    }
}

void EvalRelational(const TExpression &expression, TScriptVariable &result)
{
    const TExpression &second = *expression.parts[1];
    Evaluate(*expression.parts[0], result);
    KeepFrom(second, result);
    TScriptVariable right;
    Evaluate(second, right);
    if (result.type == kNumberType && right.type == kNumberType) {
        // Gives a whole 1 or 0. AreInOrder compares two whole numbers in full and others as float:
        // 16777217 == 16777216 is 0 for whole numbers, but 1 if one of them isn't marked whole.
        result.SetNumber(AreInOrder(result, expression.symbol, right), TScriptVariable::kWhole);
    } else {
        CurrentRun.position = expression.end;
        result = Compare(result, expression.symbol, right);
    }
    Forget(result);
}

/// The most frequent pair takes the shortest way.
bool AreNumbers(const TScriptVariable &left, const TScriptVariable &right)
{
    return left.type == kNumberType && right.type == kNumberType;
}

void EvalAdditive(const TExpression &expression, TScriptVariable &result)
{
    EvalChain(expression, result, [](TScriptVariable &left, int joiner, const TScriptVariable &right) {
        if (AreNumbers(left, right))
            left.Add(right, joiner == '+' ? 1 : -1);
        else if (joiner == '+')
            left += right;
        else
            left -= right;
    });
}

void EvalMultiplicative(const TExpression &expression, TScriptVariable &result)
{
    EvalChain(expression, result, [](TScriptVariable &left, int joiner, const TScriptVariable &right) {
        if (joiner == '%') {
            ModuloAssign(left, right);
        } else if (joiner == '*') {
            // Both sides of "?:" need the same type, hence the cast of the operator's result to
            // void.
            AreNumbers(left, right) ? left.Multiply(right) : void(left *= right);
        } else {
            AreNumbers(left, right) ? left.Divide(right) : void(left /= right);
        }
    });
}

// Takes two operands; longer chains of powers are nested in the tree.
void EvalPower(const TExpression &expression, TScriptVariable &result)
{
    const TExpression &second = *expression.parts[1];
    Evaluate(*expression.parts[0], result);
    KeepFrom(second, result);
    TScriptVariable exponent;
    Evaluate(second, exponent);
    CurrentRun.position = expression.end;
    RaiseToPower(result, exponent);
    Forget(result);
}

/// "!": 1 becomes 0, and 0 becomes 1.
static void Negate(TScriptVariable &value)
{
    // The fraction is cut off first, so 0.7 becomes 0 and then 1, in keeping with IsTrue.
    const float whole = float(std::trunc(SeenNumber(value)));
    value = 1 - whole;
    // 3 becomes -2, which is as true as 3 was, so the log tells the writer.
    if (whole != 0 && whole != 1)
        LogForLine("! has made " + NumberText(value) + " of " + NumberText(whole), ": write == 0");
}

void EvalPrefix(const TExpression &expression, TScriptVariable &result)
{
    Evaluate(*expression.parts[0], result);
    CurrentRun.position = expression.end;
    if (expression.symbol == '-')
        NegateVariable(result);
    else
        Negate(result);
    Forget(result);
}
