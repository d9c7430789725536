/*
 * Works out the comparison and logic operators of script values. Each operator hands its operation
 * code to Compare, which tries the kinds of pairs in a fixed order: numbers, complex numbers,
 * texts, then pictures. Numbers are compared here, while pictures go on to MaskOf, with the
 * picture as its first operand. The helpers rely on the order of the operation codes.
 */
#include "script/evaluator.h"
#include "script/imagevalues.h"

// Comparisons give 1 or 0, for images and volumes a mask of them. Texts and complex numbers
// give no value beside something else; all other pairs that can't be compared end the run.

namespace {

int WholePart(const TScriptVariable &value)
{
    return TruncatedToInt(SeenNumber(value));
}

const char *SignOf(int operation)
{
    static const char *const kSigns[] = {"<", "<=", ">", ">=", "==", "!=", "&&", "||"};
    // The table follows the codes from kLess to kOr without a gap, so a code added or moved among
    // them must change it too.
    return kSigns[operation - kLess];
}

/// The operation with the operands exchanged.
int Mirrored(int operation)
{
    // For example 3 < image becomes image > 3; equality and logic read the same both ways.
    switch (operation) {
    case kLess: return kGreater;
    case kLessOrEqual: return kGreaterOrEqual;
    case kGreater: return kLess;
    case kGreaterOrEqual: return kLessOrEqual;
    default: return operation;
    }
}

/// An int is equal to the whole part of a number, but smaller than the number.
bool CompareNumbers(const TScriptVariable &left, int operation, const TScriptVariable &right)
{
    const bool isOrder = operation < kEqual;
    const bool isLogic = operation >= kAnd;
    const bool hasInt = left.type == kIntType || right.type == kIntType;
    // 2 == 2.7 with an int 2 compares 2 with 2 and holds, while 2 < 2.7 goes to AreInOrder with
    // its fraction. In && and || two plain numbers lose their fractions as well, so 0.5 enters as
    // 0.
    if (isLogic || (hasInt && !isOrder) || (left.type == kIntType && right.type == kIntType))
        return Holds(WholePart(left), operation, WholePart(right));
    return AreInOrder(left, operation, right);
}

} // namespace

TScriptVariable Compare(const TScriptVariable &left, int operation, const TScriptVariable &right)
{
    const bool isEquality = operation == kEqual || operation == kNotEqual;
    if (left.IsNumber() && right.IsNumber()) {
        const bool holds = CompareNumbers(left, operation, right);
        const bool hasNumber = right.type == kNumberType && (operation == kNotEqual || operation == kAnd);
        // An int on the left gives an int result, as 1 < 2.5 does, except for != and && with a
        // number on the right, which are returned like those with a number on the left.
        if (left.type == kNumberType || hasNumber)
            return holds;
        TScriptVariable result;
        SetVariableInt(result, holds);
        return result;
    }
    // Comparing the equality with the wanted outcome serves both operations: for != two different
    // values give false == false, which holds.
    if (left.type == kComplexType && right.type == kComplexType && isEquality)
        return (VariableToComplex(left) == VariableToComplex(right)) == (operation == kEqual);
    if (left.type == kStringType && right.type == kStringType && isEquality)
        return (left.Text() == right.Text()) == (operation == kEqual);

    const bool leftIsPicture = left.Image() || left.Volume(),
               rightIsPicture = right.Image() || right.Volume();
    if (leftIsPicture && (right.IsNumber() || (left.IsImage() == right.IsImage() && rightIsPicture)))
        return MaskOf(left, operation, right);
    if (left.IsNumber() && rightIsPicture)
        return MaskOf(right, Mirrored(operation), left);
    const auto isScalar = [](const TScriptVariable &value) {
        return value.IsNumber() || value.type == kComplexType;
    };
    if (!isScalar(left) || !isScalar(right))
        RefusePair(left, SignOf(operation), right);
    // Two scalars get here only if one of them is complex, such as 1 == z or an order of two
    // complex numbers; the result is then an empty variable.
    return {};
}

TScriptVariable TScriptVariable::operator==(const TScriptVariable &right) const
{
    return Compare(*this, kEqual, right);
}

TScriptVariable TScriptVariable::operator!=(const TScriptVariable &right) const
{
    return Compare(*this, kNotEqual, right);
}

TScriptVariable TScriptVariable::operator<(const TScriptVariable &right) const
{
    return Compare(*this, kLess, right);
}

TScriptVariable TScriptVariable::operator<=(const TScriptVariable &right) const
{
    return Compare(*this, kLessOrEqual, right);
}

TScriptVariable TScriptVariable::operator>(const TScriptVariable &right) const
{
    return Compare(*this, kGreater, right);
}

TScriptVariable TScriptVariable::operator>=(const TScriptVariable &right) const
{
    return Compare(*this, kGreaterOrEqual, right);
}

TScriptVariable TScriptVariable::operator&&(const TScriptVariable &right) const
{
    return Compare(*this, kAnd, right);
}

TScriptVariable TScriptVariable::operator||(const TScriptVariable &right) const
{
    return Compare(*this, kOr, right);
}
