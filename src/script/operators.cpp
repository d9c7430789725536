/*
 * Carries out sums, differences, products, quotients, remainders and negation on script values,
 * and words the errors for pairs that don't go together. The four compound operators hand over to
 * Operate, which settles texts first, then pairs of scalars, then operands without a value and at
 * last objects; each step counts on the earlier ones having taken their cases out. A number in
 * front of an object takes a path of its own, NumberBefore, because the result then has the right
 * operand's type. RefusePair is the common way out: it logs and returns with the left operand as
 * it was, or raises a script error.
 */
#include "core/format.h"
#include "core/matrix.h"
#include "documents/image.h"
#include "documents/image3d.h"
#include "script/evaluator.h"
#include "script/scriptvariable.h"

// Arithmetic over values of all types. The left operand changes in place and takes
// another type when need be. Pairs without a meaning end the run; only texts and
// functions without a result are passed over, which the log tells.

namespace {

// The order is fixed by SignOf, which uses the value as an index into its table: kDivide is 3 and
// must find "/" there.
enum class TOperation { kAdd, kSubtract, kMultiply, kDivide };
using enum TOperation;

using TComplex = std::complex<float>;

// The forwarding reference lets the right side be a temporary, a constant object or an image that
// its operator may change. Each case is compiled for each pair of types, so a pair must offer the
// four operators even if its caller asks for two of them.
template<typename TLeft, typename TRight>
void Combine(TLeft &left, TOperation operation, TRight &&right)
{
    switch (operation) {
    case kAdd: left += right; break;
    case kSubtract: left -= right; break;
    case kMultiply: left *= right; break;
    case kDivide: left /= right; break;
    }
}

constexpr const char *kDividedByZero = "A division by 0 has changed nothing";

/// Declared, but without a value yet.
bool IsMissing(const TScriptVariable &value)
{
    if (value.IsImage())
        return !value.Image();
    if (value.IsVolume())
        return !value.Volume();
    // A vector or matrix can exist with nothing in it. It counts as missing too, so that the
    // operators for objects don't get one of length 0.
    if (value.IsVector())
        return !value.GetVector() || value.GetVector()->size == 0;
    // Numbers, texts and the other types end here with false: they are never missing.
    return value.IsMatrix() && (!value.GetMatrix() || value.GetMatrix()->data.empty());
}

// IsNumber alone isn't enough, since callers tell real from complex numbers by it, as
// CombineComplex does to choose the kind of product.
bool IsScalar(const TScriptVariable &value)
{
    return value.IsNumber() || value.type == kComplexType;
}

// The value must be a text or a scalar, which Operate checks as canJoin, because whatever is
// neither text nor complex goes to NumberText. Complex numbers are narrowed to float first, so the
// text shows no more than float precision.
QString TextOf(const TScriptVariable &value)
{
    if (value.type == kStringType)
        return value.Text();
    if (value.type == kComplexType)
        return FormatComplex(float(value.number.real()), float(value.number.imag()));
    return NumberText(value);
}

// --- numbers

void CombineNumbers(TScriptVariable &left, TOperation operation, const TScriptVariable &right)
{
    switch (operation) {
    case kAdd: left.Add(right); break;
    // A difference is a sum whose second operand has the factor -1.
    case kSubtract: left.Add(right, -1); break;
    case kMultiply: left.Multiply(right); break;
    case kDivide: left.Divide(right); break;
    }
}

/// Sums take the whole part of the right operand, products and quotients are cut.
void CombineInt(TScriptVariable &left, TOperation operation, const TScriptVariable &right)
{
    // Stands in front of any change, so left still has its value when the exception goes out.
    if (operation == kDivide && VariableToNumber(right) == 0)
        throw TScriptException{"Division of an int by 0"};
    if (operation == kAdd || operation == kSubtract) {
        const double whole = std::trunc(SeenNumber(right)), integer = left.number.real();
        // Unsigned sums wrap around where the overflow of a signed int would be undefined.
        // 2147483647 + 1 is 2147483648 as unsigned, and the cast makes it -2147483648.
        const unsigned first = unsigned(int(integer)), second = unsigned(TruncatedToInt(whole));
        left.SetNumber(int(operation == kAdd ? first + second : first - second), TScriptVariable::kWhole);
        // The same sum in double doesn't wrap: in the example above it is 2147483648, while left
        // holds -2147483648.
        return LogWhenOver(left, operation == kAdd ? integer + whole : integer - whole);
    }
    // Works on a number of its own, so that the cut comes after the operation: 7 * 0.5 is cut from
    // 3.5, where cutting the factor first would give 7 * 0. TakeNumber then brings the result into
    // left.
    TScriptVariable result(left.number.real(), TScriptVariable::kWhole);
    CombineNumbers(result, operation, right);
    TakeNumber(left, result);
}

void CombineComplex(TScriptVariable &left, TOperation operation, const TScriptVariable &right)
{
    // Both values are copied before left changes, so the operands may be the same variable, as in
    // a *= a.
    const std::complex<double> first = left.ComplexOnPaper(), second = right.ComplexOnPaper();
    if (operation == kAdd || operation == kSubtract) {
        const double sign = operation == kAdd ? 1 : -1;
        // One float operand is enough. This has to be read before left.precision becomes double
        // below.
        const bool hasFloat = left.precision == TScriptVariable::kFloat || right.precision == TScriptVariable::kFloat;
        left.number = {TScriptVariable::Sum(first.real(), sign * second.real(), hasFloat),
                       TScriptVariable::Sum(first.imag(), sign * second.imag(), hasFloat)};
    } else {
        left.number = first;
        // A real operand goes in as a double and scales both parts. As a complex number with the
        // imaginary part 0 it would take part in cross products, where infinity times 0 gives NaN.
        right.IsNumber() ? Combine(left.number, operation, second.real()) : Combine(left.number, operation, second);
    }
    left.type = kComplexType;
    left.precision = TScriptVariable::kDouble;
}

void CombineScalars(TScriptVariable &left, TOperation operation, const TScriptVariable &right)
{
    // One complex operand on either side makes the result complex. After that the left type alone
    // decides: an int behind a real number doesn't lead to CombineInt.
    if (left.type == kComplexType || right.type == kComplexType)
        CombineComplex(left, operation, right);
    else if (left.type == kIntType)
        CombineInt(left, operation, right);
    else
        CombineNumbers(left, operation, right);
}

// --- a number in front of an object: the object takes the left operand's place

/// All elements are the number.
TArray Filled(const TArray &model, TComplex number, bool isComplex)
{
    // Complex as soon as one of the two is, so that a complex number isn't cut to its real part
    // and a complex model meets values of its own kind.
    const bool complex = isComplex || model.isComplex;
    TArray filled(model.width, model.height, complex ? TArray::kComplex : TArray::kReal);
    if (complex)
        filled = number;
    else
        filled = number.real();
    // Equal elements look the same in whatever order the quadrants stand, so copying the mark is
    // enough to make the array match its model.
    filled.fourierOrder = model.fourierOrder;
    return filled;
}

TArray3D Filled(const TArray3D &model, TComplex number, bool isComplex)
{
    const bool complex = isComplex || model.isComplex;
    TArray3D filled(model.nx, model.ny, model.nz, complex ? TArray::kComplex : TArray::kReal);
    if (complex)
        filled.FillComplex(number);
    else
        filled.Fill(number.real());
    filled.fourierOrder = model.fourierOrder;
    return filled;
}

Vector Filled(const Vector &model, TComplex number, bool isComplex)
{
    Vector filled(model.size, isComplex || model.complex);
    // The complex case adds the number to what the new vector holds, which gives the number itself
    // only because that vector begins with zeros.
    if (filled.complex)
        filled += std::complex<double>(number);
    else
        filled.Fill(number.real());
    return filled;
}

/// Numbers stand for multiples of the identity in front of a matrix.
Matrix Filled(const Matrix &model, TComplex number, bool isComplex)
{
    Matrix filled(model.rows, model.cols, model.order, isComplex || model.complex);
    // The diagonal ends with the shorter side: a model of 2 rows and 3 columns gets 2 elements.
    // The rest must be 0 from the start, so that 5 - M becomes 5 times the identity minus M.
    for (int i = 0; i < std::min(model.rows, model.cols); ++i) {
        if (filled.complex)
            filled.SetElementComplex(i, i, number);
        else
            filled.SetElement(i, i, number.real());
    }
    return filled;
}

/// number − values and number / values begin with the number; sums and products don't
/// care for the order.
template<typename TValues>
void CombineInto(TValues &values, TOperation operation, const TScriptVariable &left)
{
    const bool isComplex = left.type == kComplexType;
    // The operators store into their left side, so the number has to become a whole object there
    // first: 1 - {2, 4} fills {1, 1} and subtracts to {-1, -3}. The result then replaces the
    // values.
    if (operation == kSubtract || operation == kDivide) {
        TValues result = Filled(values, isComplex ? TComplex(left.number) : float(left.inImages), isComplex);
        // Decided at compile time, so that types other than Matrix need no DivideElements.
        if constexpr (std::is_same_v<TValues, Matrix>) {
            if (operation == kDivide)
                result.DivideElements(values);
            else
                result -= values;
        } else {
            Combine(result, operation, values);
        }
        values = std::move(result);
    } else if (isComplex) {
        // Matrices and vectors get the complex number in double, images and volumes in float, as
        // they do in CombineWithDouble and CombineWithNumber when the object stands in front.
        if constexpr (std::is_same_v<TValues, Matrix> || std::is_same_v<TValues, Vector>)
            Combine(values, operation, left.ComplexOnPaper());
        else
            Combine(values, operation, TComplex(left.number));
    } else {
        Combine(values, operation, float(left.inImages));
    }
}

// The two overloads give CombineWithNumber one name for what an image or a volume must be told
// after its elements have been written directly.
void Changed(TImage &image)
{
    image.ScaleChanged();
}

void Changed(TImage3D &volume)
{
    volume.ContentChanged();
}

const char *SignOf(TOperation operation)
{
    static const char *const kSigns[] = {"+", "-", "*", "/"};
    return kSigns[int(operation)];
}

/// A number that isn't real leaves no transform of a real image. Only parts of one take it as a
/// factor, as in exp(i*phase).
void MeetNumber(TImage &image, TOperation operation, const TScriptVariable &number)
{
    // Both callers ask this before they combine, while the image still shows what it was before
    // the number came in.
    const bool isPart = !image.isComplex && !image.InRealSpace();
    const bool isFactor = operation == kMultiply || operation == kDivide;
    // An imaginary part of 0 changes nothing here: a complex transform times complex(2, 0) keeps
    // its mark, times complex(0, 1) loses it. A part loses it in sums and differences, but not in
    // products and quotients.
    if (number.type == kComplexType && number.number.imag() != 0 && !(isPart && isFactor))
        image.returnsToReal = false;
}

void NumberBefore(TScriptVariable &left, TOperation operation, const TScriptVariable &right)
{
    // The right operand gives the result its size and type. Left is replaced at the very end,
    // since each branch still reads the number from it.
    TScriptVariable result = right; // a copy
    if (TImage *const image = result.Image()) {
        MeetNumber(*image, operation, left);
        CombineInto(image->array, operation, left);
        Changed(*image);
    } else if (TImage3D *const volume = result.Volume()) {
        CombineInto(volume->voxels, operation, left);
        Changed(*volume);
    } else if (Vector *const vector = result.GetVector()) {
        CombineInto(*vector, operation, left);
    } else if (Matrix *const matrix = result.GetMatrix()) {
        CombineInto(*matrix, operation, left);
    } else {
        return RefusePair(left, SignOf(operation), right);
    }
    left = std::move(result);
}

// --- an object in front

/// Complex numbers make the values complex first.
template<typename TDocument, typename TValues>
void CombineWithNumber(TDocument &document, TValues &values, TOperation operation,
                       const TScriptVariable &number)
{
    if (number.type == kComplexType)
        Combine(values, operation, TComplex(number.number));
    else
        Combine(values, operation, float(number.inImages));
    // Tested as float, the value that was really used: 1e-50 becomes 0 on the way and is told as
    // well.
    if (operation == kDivide && number.IsNumber() && float(number.inImages) == 0)
        LogForLine(kDividedByZero);
    Changed(document);
}

void CombineImages(TImage &left, TOperation operation, const TImage &right)
{
    // The operators may move the quadrants of both images.
    TImage other(right);
    Combine(left, operation, other);
}

template<typename TValues>
void CombineWithDouble(TValues &values, TOperation operation, const TScriptVariable &number)
{
    if (number.type == kComplexType)
        Combine(values, operation, number.ComplexOnPaper());
    else
        Combine(values, operation, number.OnPaper());
}

void CombineMatrix(TScriptVariable &left, TOperation operation, const TScriptVariable &right)
{
    Matrix &matrix = *left.GetMatrix();
    if (IsScalar(right)) {
        CombineWithDouble(matrix, operation, right);
    } else if (const Matrix *const other = right.GetMatrix()) {
        switch (operation) {
        case kAdd: matrix += *other; break;
        case kSubtract: matrix -= *other; break;
        case kMultiply: matrix *= *other; break;
        case kDivide: matrix.DivideElements(*other); break;
        }
    } else if (right.GetVector() && operation == kMultiply) {
        // The one pair here that gives left another kind of value. The assignment replaces what
        // the reference matrix stands for, so nothing may use it behind this line.
        left = matrix.MultiplyVector(*right.GetVector());
    } else {
        RefusePair(left, SignOf(operation), right);
    }
}

bool IsSameKind(const TScriptVariable &a, const TScriptVariable &b)
{
    return (a.IsImage() && b.IsImage()) || (a.IsVolume() && b.IsVolume()) || (a.IsVector() && b.IsVector())
           || (a.IsMatrix() && b.IsMatrix());
}

/// A variable without a value takes that of the right operand, as if it were 0 in sums
/// and 1 in products.
void CombineMissing(TScriptVariable &left, TOperation operation, const TScriptVariable &right)
{
    if (IsSameKind(left, right) && !IsMissing(right)) {
        // The declared type outlasts the assignment: a complex image that takes a real one stays
        // complex, and its values are then made complex to match.
        const int type = left.type;
        left = right;
        left.type = type;
        if (type == kComplexImageType && !left.Image()->isComplex)
            left.Image()->MakeComplex();
        if (type == kComplexVolumeType && !left.Volume()->isComplex)
            left.Volume()->MakeComplex();
        // 0 minus the value. Left has a value by now, so this product doesn't lead back here.
        if (operation == kSubtract)
            left *= -1;
    } else {
        RefusePair(left, SignOf(operation), right);
    }
}

void OperateOnObject(TScriptVariable &left, TOperation operation, const TScriptVariable &right)
{
    // Comes first, so that the pointers taken below belong to what left holds from now on.
    left.Own();
    // The pointers declared in these conditions stay visible down the chain. A pair that no branch
    // takes, such as an image with a matrix, falls through to RefusePair at the end.
    if (TImage *const image = left.Image(); image && IsScalar(right)) {
        MeetNumber(*image, operation, right);
        CombineWithNumber(*image, image->array, operation, right);
    } else if (image && right.Image())
        CombineImages(*image, operation, *right.Image());
    else if (TImage3D *const volume = left.Volume(); volume && IsScalar(right))
        CombineWithNumber(*volume, volume->voxels, operation, right);
    else if (volume && right.Volume())
        Combine(*volume, operation, *right.Volume());
    else if (Vector *const vector = left.GetVector(); vector && IsScalar(right))
        CombineWithDouble(*vector, operation, right);
    else if (vector && right.GetVector())
        Combine(*vector, operation, *right.GetVector());
    else if (left.GetMatrix())
        CombineMatrix(left, operation, right);
    else
        RefusePair(left, SignOf(operation), right);
}

void Operate(TScriptVariable &left, TOperation operation, const TScriptVariable &right)
{
    const bool isText = left.type == kStringType || right.type == kStringType;
    if (isText && operation == kAdd) {
        // Texts join with texts and scalars. With a scalar in front, as in 1 + "a", there is no
        // text to append to, and left becomes a new one.
        const bool canJoin =
            (IsScalar(left) || left.type == kStringType) && (IsScalar(right) || right.type == kStringType);
        if (TCharString *const text = std::get_if<TCharString>(&left.object); text && canJoin)
            text->text += TextOf(right); // in place: scripts build long texts piece by piece
        else if (canJoin)
            left = TextOf(left) + TextOf(right);
        else
            RefusePair(left, "+", right);
        return;
    }
    if (isText) {
        const bool isImage = left.IsImage() || left.IsVolume();
        // These pairs end in an error: 3 * "a", image * "a" and image - "a". Others, such as 3 -
        // "a" or a volume minus a text, go on to RefusePair, which only logs them.
        if (right.type == kStringType
            && (operation == kMultiply || (operation == kSubtract && left.IsImage()))
            && (isImage || IsScalar(left)))
            ScriptError(QString("A string cannot be assigned to %1")
                            .arg(isImage ? "an image" : left.IsNumber() ? "a number" : "a complex number"));
        return RefusePair(left, SignOf(operation), right);
    }

    if (IsScalar(left) && IsScalar(right))
        return CombineScalars(left, operation, right);
    // Must come before the branches for objects, which work on the contents. Values without a
    // result are not missing and end in RefusePair further down.
    if (IsMissing(left))
        CombineMissing(left, operation, right);
    else if (IsMissing(right))
        RefusePair(left, SignOf(operation), right);
    else if (IsScalar(left))
        NumberBefore(left, operation, right);
    else
        RunOperation([&] { OperateOnObject(left, operation, right); });
}

} // namespace

TScriptVariable &TScriptVariable::operator+=(const TScriptVariable &right)
{
    Operate(*this, kAdd, right);
    return *this;
}

TScriptVariable &TScriptVariable::operator-=(const TScriptVariable &right)
{
    Operate(*this, kSubtract, right);
    return *this;
}

TScriptVariable &TScriptVariable::operator*=(const TScriptVariable &right)
{
    Operate(*this, kMultiply, right);
    return *this;
}

TScriptVariable &TScriptVariable::operator/=(const TScriptVariable &right)
{
    Operate(*this, kDivide, right);
    return *this;
}

namespace {

/// As messages name it.
const char *KindOf(const TScriptVariable &value)
{
    static constexpr struct {
        int type;
        const char *name;
    } kKinds[] = {
        {kIntType, "Number"},         {kNumberType, "Number"},         {kComplexType, "ComplexNumber"},
        {kStringType, "String"},      {kImageType, "Image"},           {kComplexImageType, "Image"},
        {kVolumeType, "Image3D"},     {kComplexVolumeType, "Image3D"}, {kFileType, "File"},
        {kVectorType, "Vector"},      {kComplexVectorType, "Vector"},  {kMatrixType, "Matrix"},
        {kComplexMatrixType, "Matrix"}, {kArrayType, "Array"},         {kStackType, "ImageStack"},
        {kMicroscopeType, "Microscope"},
    };
    for (const auto &kind : kKinds) {
        if (kind.type == value.type)
            return kind.name;
    }
    // Types outside the table, kVoidType among them.
    return "Nothing";
}

} // namespace

void RefusePair(const TScriptVariable &left, const char *sign, const TScriptVariable &right)
{
    const auto isPassedOver = [](const TScriptVariable &value) {
        // Relies on the numbering of the types: those up to kVoidType stand for no value.
        return value.type == kStringType || value.type <= kVoidType;
    };
    if (isPassedOver(left) || isPassedOver(right)) {
        if (*sign == '=' && sign[1] == 0)
            return; // RefuseValue tells it
        // The right side is asked first, so when neither has a value the message speaks of the one
        // behind the sign.
        const char *const text = right.type <= kVoidType  ? "There is no value behind %2"
                                 : left.type <= kVoidType ? "There is no value in front of %2"
                                                          : "No match for %1 %2 %3";
        // Uses replace because arg fills the lowest marker it finds: without a %1 in the text, it
        // would put the kind where the sign belongs.
        return LogForLine(QString(text).replace("%1", KindOf(left)).replace("%2", sign).replace("%3", KindOf(right)));
    }
    // The right operand comes first, so of two missing ones the right one is named.
    for (const TScriptVariable *const value : {&right, &left}) {
        if (!IsMissing(*value))
            continue;
        if (value->IsVector() || value->IsMatrix())
            ScriptError(QString("%1 is not Defined").arg(KindOf(*value)));
        ScriptError(MissingText("The Image %1 does not exist", *value));
    }
    ScriptError(QString("No match for %1 %2 %3").arg(KindOf(left), sign, KindOf(right)));
}

/// Of whole numbers. Those that fit are divided as such, which is much quicker.
static double Remainder(double number, double divisor)
{
    // Below 2 to the power of 62 both casts to qint64 are in range. The divisor must be whole and
    // not 0, as ModuloAssign makes sure, since 0.5 would be cast to 0. Both ways give the sign of
    // the number: -7 with 3 leaves -1.
    constexpr double kMost = 1LL << 62;
    if (std::fabs(number) < kMost && std::fabs(divisor) < kMost)
        return double(qint64(number) % qint64(divisor));
    return std::fmod(number, divisor);
}

/// The remainder of whole numbers.
TScriptVariable &ModuloAssign(TScriptVariable &target, const TScriptVariable &value)
{
    // A right operand that is no number counts as 1, which keeps both messages below quiet.
    const double wanted = value.IsNumber() ? SeenNumber(value) : 1, whole = std::trunc(wanted);
    if (whole == 0 && target.Image())
        LogForLine(kDividedByZero);
    else if (whole != 0 && whole != wanted)
        LogForLine("% has divided by " + QString::number(whole), ": it knows whole numbers only");
    if (target.IsNumber() && value.IsNumber()) {
        if (whole == 0)
            throw TScriptException{"Remainder of a division by 0"};
        // Both sides are cut before the division: 7.9 % 3.5 is 7 % 3, which is 1.
        TakeNumber(target, {Remainder(std::trunc(SeenNumber(target)), whole), TScriptVariable::kWhole});
    } else if (target.IsNumber() && value.Image()) {
        TScriptVariable result = value;
        TArray &array = result.Image()->array;
        // The number becomes an array of the image's size, because the remainder is stored on the
        // left side too.
        TArray filled = Filled(array, VariableToNumber(target), false);
        filled %= array;
        array = std::move(filled);
        Changed(*result.Image());
        target = std::move(result);
    } else if (target.Image() && (value.IsNumber() || value.Image())) {
        target.Own();
        TArray &array = target.Image()->array;
        if (value.IsNumber())
            array %= VariableToNumber(value);
        else
            RunOperation([&] { array %= value.Image()->array; });
        Changed(*target.Image());
    } else {
        RefusePair(target, "%", value);
    }
    return target;
}

void NegateVariable(TScriptVariable &variable)
{
    if (IsScalar(variable)) {
        // The real part of 0 stays 0 this way, where a plain minus would make it -0. The value for
        // images in inImages has to change along.
        variable.number = 0.0 - variable.number;
        variable.inImages = 0.0 - variable.inImages;
    } else if (!IsMissing(variable)) {
        // Missing values stay as they are: the product would go to CombineMissing, which refuses a
        // number for them.
        variable *= -1;
    }
}
