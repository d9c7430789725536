#pragma once

#include "core/document.h"
#include "script/charstring.h"

#include <cmath>
#include <complex>
#include <concepts>
#include <functional>
#include <memory>
#include <type_traits>
#include <variant>

class Matrix;
class TFileRef;
class TImage;
class TImage3D;
class TImageStack;
class Vector;
struct IRect;
struct ScriptArray;
struct TScriptMicroscope;
struct TScriptName;

/// Kinds of values, and the codes of the words that declare them.
enum ScriptTypeCode {
    kEmptyType = 0, ///< no value
    kVoidType = 1,
    kIntType = 2,
    kComplexType = 3,
    kNumberType = 4, ///< a float
    kStringType = 5,
    kImageType = 6, ///< also for complex data; the image itself knows
    kComplexImageType = 7,
    kVolumeType = 8,
    kComplexVolumeType = 9,
    kFileType = 10,
    kVectorType = 11,
    kComplexVectorType = 12,
    kMatrixType = 13,
    kComplexMatrixType = 14,
    kArrayType = 15,
    kStackType = 17,
    kSimulationType = 18,
    kMicroscopeType = 19,
};
bool IsValueType(int type);
constexpr bool IsImageType(int type) { return type == kImageType || type == kComplexImageType; }
constexpr bool IsVolumeType(int type) { return type == kVolumeType || type == kComplexVolumeType; }

/// One value of a script: a declared variable, an argument, a result.
///
/// Numbers, texts and documents turn into values by themselves, so a function
/// gives its result with "ScriptResult = image.width". Assigning in C++ replaces
/// the value and keeps the name; the conversions of the script language are in
/// AssignVariable and StoreResult.
///
/// A copy of a value is a copy of its object; pixels are shared until one of them
/// writes. What the evaluator reads from a variable only stands for a copy: the
/// object is still the variable's, and Own makes the copy before a change.
///
/// A script computes with doubles and looks at them as floats: what it compares, cuts,
/// prints and stores in pixels has seven digits. Only whole numbers show all of theirs,
/// as dates in the names of files need them.
///
/// It computes each number twice. On paper a float stands for the number of the fewest digits that
/// is one: 0.7, not 0.699999988. In images it is what it is, or (a - a.min())/(a.max() - a.min())
/// wouldn't end at 1. The arithmetic of images takes the second number, all else the first, pixels
/// too. Numbers are equal when they are it either way.
struct TScriptVariable {
    enum TPrecision : quint8 {
        kFloat,  ///< from outside: a pixel, a calibration, the result of a function
        kDouble, ///< computed by the script, or with more digits than these have
        kWhole,  ///< a whole number with all its digits; an int always is one
    };

    TScriptVariable() = default;
    template<typename T>
        requires std::is_arithmetic_v<T>
    TScriptVariable(T value) : TScriptVariable(double(value), std::is_integral_v<T> ? kWhole : kFloat)
    {
    }
    TScriptVariable(std::complex<float> value) : type(kComplexType), precision(kFloat), number(value) {}
    TScriptVariable(std::complex<double> value) : type(kComplexType), precision(kDouble), number(value) {}
    TScriptVariable(double value, TPrecision precision) : type(kNumberType) { SetNumber(value, precision); }
    TScriptVariable(const QString &text);
    TScriptVariable(const char *text);
    TScriptVariable(TRef<TImage> image); ///< these three may hold none
    TScriptVariable(TRef<TImage3D> volume);
    TScriptVariable(TRef<TImageStack> stack);
    TScriptVariable(Vector vector);
    TScriptVariable(Matrix matrix);
    /// A value that is somebody's object itself, as the image of the front window.
    template<typename T>
    static TScriptVariable Reference(T *document)
    {
        TScriptVariable value{TRef<T>(document)};
        value.hold = kReference;
        return value;
    }
    TScriptVariable(const TScriptVariable &other);
    TScriptVariable(TScriptVariable &&other) noexcept = default;
    TScriptVariable &operator=(const TScriptVariable &other);
    TScriptVariable &operator=(TScriptVariable &&other) noexcept;
    ~TScriptVariable() = default;

    // --- kinds
    bool IsNumber() const { return type == kNumberType || type == kIntType; }
    bool IsImage() const { return IsImageType(type); }
    bool IsVolume() const { return IsVolumeType(type); }
    bool IsVector() const { return type == kVectorType || type == kComplexVectorType; }
    bool IsMatrix() const { return type == kMatrixType || type == kComplexMatrixType; }
    bool IsStack() const { return type == kStackType; }

    // --- what it holds: none when it holds nothing, or something else
    TDocument *GetDocument() const; ///< an image, volume or stack
    TImage *Image() const;
    TImage3D *Volume() const;
    TImageStack *Stack() const;
    Vector *GetVector() const;
    Matrix *GetMatrix() const;
    ScriptArray *Array() const;
    TFileRef *File() const;
    TScriptMicroscope *Microscope() const;
    const QString &Text() const; ///< empty when it is no string
    bool HasObject() const { return object.index() != 0; }

    std::complex<double> ComplexOnPaper() const
    {
        return precision == kFloat ? std::complex(OnPaper(), FewestDigits(number.imag())) : number;
    }

    // --- of an int or number
    double OnPaper() const { return precision == kFloat ? FewestDigits(number.real()) : number.real(); }
    bool IsWhole() const { return precision == kWhole; }
    /// Whole ones keep all digits that a double has. What no float can hold, such as a mean, is none.
    void SetNumber(double value, TPrecision digits)
    {
        constexpr double kMost = 1LL << 53;
        const bool fits = digits == kWhole ? std::fabs(value) <= kMost : float(value) == value;
        number = inImages = value;
        precision = fits ? digits : kDouble;
    }
    void Add(const TScriptVariable &right, double sign = 1)
    {
        if (IsWhole() && right.IsWhole())
            return SetNumber(number.real() + sign * right.number.real(), kWhole);
        const bool hasFloat = precision == kFloat || right.precision == kFloat;
        Compute(right, [=](double a, double b) { return Sum(a, sign * b, hasFloat); });
    }
    void Multiply(const TScriptVariable &right)
    {
        if (IsWhole() && right.IsWhole())
            return SetNumber(number.real() * right.number.real(), kWhole);
        Compute(right, std::multiplies());
    }
    void Divide(const TScriptVariable &right)
    {
        if (!IsWhole() || !right.IsWhole())
            return Compute(right, std::divides());
        const double quotient = number.real() / right.number.real();
        SetNumber(quotient, quotient == std::trunc(quotient) ? kWhole : kDouble);
    }
    template<typename TOperation>
    void Compute(const TScriptVariable &right, TOperation operation)
    {
        number = operation(OnPaper(), right.OnPaper());
        inImages = operation(inImages, right.inImages);
        precision = kDouble;
    }
    /// Nothing is left of two numbers when only the rounding of doubles would be, or when one of them
    /// is a float and the other looks the same: loops with steps of 0.1 reach their end.
    static double Sum(double first, double second, bool hasFloat)
    {
        constexpr double kDigitsOfFloat = 1e-6, kRounding = 1e-11; // of many sums
        const double sum = first + second, left = std::fabs(sum), all = std::fabs(first);
        if (!(left < kDigitsOfFloat * all))
            return sum;
        return left < kRounding * all || (hasFloat && float(first) == -float(second)) ? 0 : sum;
    }

    void Own(); ///< the object becomes the value's own
    QString Name() const; ///< lower case, "arg" for temporaries

    // --- operators of the script language; those that assign change the value in place, and its
    //     type when need be
    TScriptVariable &operator+=(const TScriptVariable &right);
    TScriptVariable &operator-=(const TScriptVariable &right);
    TScriptVariable &operator*=(const TScriptVariable &right);
    TScriptVariable &operator/=(const TScriptVariable &right);
    TScriptVariable operator==(const TScriptVariable &right) const;
    TScriptVariable operator!=(const TScriptVariable &right) const;
    TScriptVariable operator<(const TScriptVariable &right) const;
    TScriptVariable operator<=(const TScriptVariable &right) const;
    TScriptVariable operator>(const TScriptVariable &right) const;
    TScriptVariable operator>=(const TScriptVariable &right) const;
    TScriptVariable operator&&(const TScriptVariable &right) const;
    TScriptVariable operator||(const TScriptVariable &right) const;

    enum THold : quint8 {
        kOwn,
        kCopy,      ///< stands for a copy of a variable's object
        kReference, ///< is somebody's object itself
    };
    using TObjectOfValue =
        std::variant<std::monostate, TCharString, TRef<TDocument>, std::shared_ptr<Vector>,
                     std::shared_ptr<Matrix>, std::shared_ptr<ScriptArray>, std::shared_ptr<TFileRef>,
                     std::shared_ptr<TScriptMicroscope>>;

    int type = kEmptyType;
    int declaredType : 8 = kEmptyType; ///< of a variable, see OwnType
    THold hold = kOwn;
    bool isNamed = false; ///< by the script; copies are not
    TPrecision precision = kWhole;
    std::complex<double> number = 0; ///< on paper, except for floats; of an int or number, its real part
    double inImages = 0;             ///< of an int or number
    TObjectOfValue object;
    TScriptName *name = nullptr; ///< none for temporaries
    /// The variable that a by-reference parameter stands for, or that an argument
    /// was read from.
    TScriptVariable *referent = nullptr;

private:
    static double FewestDigits(double value)
    {
        const bool isFraction = std::fabs(value) < 1 << 23 && value != int(value);
        return isFraction ? ShortestDecimals(float(value)) : value;
    }
    static double ShortestDecimals(float value);
};

/// A variable of a type as a declaration without a value leaves it.
void InitVariable(TScriptVariable &variable, int type);
void ResetVariable(TScriptVariable &variable); ///< no value any more
/// For a variable that forgets its object: an image variable may hold a volume or a stack.
int OwnType(const TScriptVariable &variable);

void SetVariableInt(TScriptVariable &variable, int value);
/// A copy of the image or of a part.
void SetVariableImage(TScriptVariable &variable, const TImage &source, const IRect *rect = nullptr);
/// An int stays one and cuts the value; everything else becomes a number. Throws "Variable is not
/// a number" when the value is none, as do the next ones.
void TakeNumber(TScriptVariable &variable, const TScriptVariable &value);
double VariableToDouble(const TScriptVariable &variable); ///< on paper, to compute with
float VariableToNumber(const TScriptVariable &variable);  ///< as pixels hold it
double SeenNumber(const TScriptVariable &variable);       ///< to cut or round, where 10*0.7 is 7
std::complex<float> VariableToComplex(const TScriptVariable &variable); ///< also of a complex number
/// The value of a function of numbers.
template<typename TFunction, typename... T>
TScriptVariable ValueOf(TFunction function, const T &...x)
{
    TScriptVariable value(function(VariableToDouble(x)...), TScriptVariable::kDouble);
    value.inImages = function(x.inImages...);
    return value;
}
/// Toward zero; numbers beyond the range of int give its ends.
int TruncatedToInt(double value);
/// Tells in the log that an int can't hold what it was given.
void LogWhenOver(const TScriptVariable &integer, double wanted);
QString NumberText(const TScriptVariable &number);

/// The assignment "=": the target takes a copy of the value, converted to what it holds
/// already. Images, volumes and stacks on screen are refreshed.
TScriptVariable &AssignVariable(TScriptVariable &target, const TScriptVariable &value);
/// How a declaration takes its first value: like AssignVariable, but by the
/// declared type, and a temporary's object is taken over.
void StoreResult(TScriptVariable &target, TScriptVariable &value);

/// What becomes of two values that an operator has no meaning for, or of which one holds
/// nothing yet: the run ends. Only texts and functions without a result are passed over,
/// which the log tells.
void RefusePair(const TScriptVariable &left, const char *sign, const TScriptVariable &right);
/// The same for a value that the target can't take.
void RefuseValue(const TScriptVariable &target, const TScriptVariable &value);
void NegateVariable(TScriptVariable &variable);
TScriptVariable &ModuloAssign(TScriptVariable &target, const TScriptVariable &value);
