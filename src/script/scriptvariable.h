#pragma once

#include "core/document.h"
#include "script/charstring.h"

#include <cmath>
#include <complex>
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
struct TScriptVariable {
    TScriptVariable() = default;
    template<typename T>
        requires std::is_arithmetic_v<T>
    TScriptVariable(T value) : type(kNumberType), number(float(value)), exact(double(value))
    {
        if constexpr (std::is_integral_v<T>) {
            isWhole = true;
            integer = qint64(value);
        }
    }
    TScriptVariable(std::complex<float> value) : type(kComplexType), number(value) {}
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

    /// Another value of a number. Whole ones keep all digits that a double has.
    void SetNumber(double value, bool whole)
    {
        constexpr double kMost = 1LL << 53;
        isWhole = whole && value >= -kMost && value <= kMost;
        integer = isWhole ? qint64(value) : 0;
        number = float(value);
        exact = value;
    }
    double Exact() const { return isWhole ? double(integer) : double(number.real()); } ///< of a number
    /// Sums keep what a float can't hold, else the pixels of an image wouldn't add up. But x - y is 0
    /// where x == y.
    void Add(const TScriptVariable &right, double sign = 1)
    {
        const double seen = Exact() + sign * right.Exact();
        const bool areWhole = isWhole && right.isWhole;
        SetNumber(areWhole || seen == 0 ? seen : Summand() + sign * right.Summand(), areWhole);
    }
    /// The difference of two products may be far smaller than a float of them tells, as in the
    /// variance q/n - m*m. What only the rounding of doubles leaves is 0.
    void AddProduct(const TScriptVariable &right, double sign)
    {
        constexpr double kRounding = 1e-11; // many of them, in long sums
        const double first = Summand(), sum = first + sign * right.Summand();
        const bool areWhole = isWhole && right.isWhole, isRounding = std::fabs(sum) < kRounding * std::fabs(first);
        SetNumber(isRounding && !areWhole ? 0 : sum, areWhole);
    }
    double Summand() const
    {
        if (isWhole)
            return double(integer);
        return float(exact.real()) == number.real() ? exact.real() : double(number.real());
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
    /// It is the integer, which has more digits than a float can hold: any int, and whole numbers.
    bool isWhole = false;
    qint64 integer = 0;
    std::complex<float> number = 0; ///< of a number, its real part, and of a complex one
    std::complex<double> exact = 0; ///< the number before it was rounded, or of no use: see Summand
    TObjectOfValue object;
    TScriptName *name = nullptr; ///< none for temporaries
    /// The variable that a by-reference parameter stands for, or that an argument
    /// was read from.
    TScriptVariable *referent = nullptr;
};

/// A variable of a type as a declaration without a value leaves it.
void InitVariable(TScriptVariable &variable, int type);
void ResetVariable(TScriptVariable &variable); ///< no value any more
/// For a variable that forgets its object: an image variable may hold a volume or a stack.
int OwnType(const TScriptVariable &variable);

void SetVariableInt(TScriptVariable &variable, int value);
/// A copy of the image or of a part.
void SetVariableImage(TScriptVariable &variable, const TImage &source, const IRect *rect = nullptr);
/// An int stays one and cuts the value; everything else becomes a number.
void SetNumberKeepingType(TScriptVariable &variable, double value, bool isWhole = false);
/// The same with a number of the script, whose digits it keeps.
void TakeNumber(TScriptVariable &variable, const TScriptVariable &number);
/// Tells in the log that an int can't hold what it was given.
void LogWhenOver(const TScriptVariable &integer, double wanted);
/// Throws "Variable is not a number" for everything but an int or number.
float VariableToNumber(const TScriptVariable &variable);
/// Toward zero; numbers beyond the range of int give its ends.
int TruncatedToInt(double value);

// Ints and whole numbers in the text of a script keep all their digits, as dates in the names
// of files need them. So does what sums, products, rounding and the like make of them as long
// as it is whole; everything else is a float.

bool IsWhole(const TScriptVariable &number);
/// Like VariableToNumber, with all digits.
double ExactNumber(const TScriptVariable &number);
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
