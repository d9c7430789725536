/*
 * Turns script calls such as sin, log, clip or complex into results for numbers, complex numbers,
 * images and volumes. Many functions of one argument are TFunction objects, which hold one
 * operation for each kind of value; Apply picks the one that fits, and MakeWhole and Abs then
 * adjust its result for numbers. Images and volumes are changed as copies by ChangeCopy. Functions
 * of two images or volumes use CombineTwo, which first turns a lone number into an object of the
 * other's size. The handlers leave their result in ScriptResult, and the table at the end ties
 * script names to handlers.
 */
#include "core/numbers.h"
#include "documents/imagefunctions.h"
#include "script/builtins/builtin.h"
#include "script/imageoperations.h"

#include <cmath>
#include <complex>

// Functions of numbers, complex numbers, and all elements of images and volumes. The
// argument never changes: images and volumes give new ones, on all cores.

namespace {

// Bits that Apply tests with &, so one function may have several of them.
enum TRules {
    kNoRules = 0,
    kNeedsComplex = 1, ///< images and volumes with complex data
    kGivesNoImage = 2, ///< for other kinds of arguments, instead of an error
};

using TComplex = std::complex<double>;

/// One function object of several.
template<typename... T>
struct TOverloads : T... {
    using T::operator()...;
};

/// One function for all kinds of arguments: a function object for numbers, which may give
/// another kind of number for complex ones or refuse them, and the operation that images
/// and voxels have for it.
struct TFunction {
    // The function for numbers is passed only for its type: OfNumber and ofComplex construct a new
    // one at each call, so it must have no captures or other state. The operation for values is a
    // generic lambda that is converted to two function pointers, one for images and one for
    // voxels, so its body has to compile for both TImage and TArray3D.
    template<typename TOfNumber, typename TOfValues>
    constexpr TFunction(const char *name, TOfNumber, TOfValues ofValues, int rules = kNoRules)
        : name(name), rules(rules), ofNumber(OfNumber<TOfNumber>), ofImage(ofValues), ofVoxels(ofValues)
    {
        // A function that takes only double, as those for rounding do, cannot be called with a
        // complex number. Its ofComplex stays null, and Apply treats a complex number as a wrong
        // kind of argument.
        if constexpr (std::is_invocable_v<TOfNumber, TComplex>)
            ofComplex = [](TComplex value) { return TScriptVariable(TOfNumber()(value)); };
    }
    /// Rounding may have taken the number out of the range: 1.0000000000000002 has an arc cosine.
    template<typename TOfNumber>
    static TScriptVariable OfNumber(const TScriptVariable &number)
    {
        // The second try rounds the value to float. This turns 1.0000000000000002 into 1, whose
        // arc cosine is 0, while 1.1 stays outside the range and keeps its NaN.
        const auto function = [](double value) {
            const double result = TOfNumber()(value);
            return std::isnan(result) ? TOfNumber()(double(float(value))) : result;
        };
        return ValueOf(function, number);
    }
    // Two overloads, so that the one generic call in Apply reaches the pointer that fits an image
    // or the voxels of a volume.
    void Change(TImage &image) const { ofImage(image); }
    void Change(TArray3D &voxels) const { ofVoxels(voxels); }

    const char *name; ///< in messages
    int rules;
    TScriptVariable (*ofNumber)(const TScriptVariable &);
    TScriptVariable (*ofComplex)(TComplex) = nullptr;
    void (*ofImage)(TImage &);
    void (*ofVoxels)(TArray3D &);
};

/// Changes a copy of an image, or of the voxels of a volume.
template<typename TChange>
void ChangeCopy(TScriptArguments &arguments, const char *wrongType, TChange change)
{
    // Volumes are taken out first, so wrongType is the message for arguments that are neither an
    // image nor a volume.
    if (arguments[0].IsVolume()) {
        TRef<TImage3D> volume = arguments.CopyOfVolume(0);
        // Read before the change, because the operation may replace complex voxels by real ones.
        const bool wasComplex = volume->isComplex;
        change(volume->voxels);
        // The mark is set when complex voxels became real, and a mark that the volume had before
        // is kept. A volume that was real all along gets none.
        volume->returnsToReal = volume->returnsToReal || (wasComplex && !volume->voxels.isComplex);
        volume->ContentChanged();
        ScriptResult = std::move(volume);
    } else {
        TRef<TImage> image = arguments.CopyOfImage(0, wrongType);
        change(*image);
        ScriptResult = std::move(image);
    }
}

/// What returned from a transform to real values counts as complex.
bool HasParts(const TImage &image)
{
    // A complex image passes at once. A real one passes only if it has the mark returnsToReal and
    // is in real space, so a plain real image is refused by RequireComplex and by atan2 with one
    // argument.
    return image.isComplex || (image.returnsToReal && image.InRealSpace());
}

// Images get the wider test of HasParts, but a volume must hold complex data now, whatever its
// returnsToReal says. Other kinds of arguments pass without a check.
void RequireComplex(TScriptArguments &arguments)
{
    const TScriptVariable &value = arguments[0];
    if (value.IsImage() && !HasParts(arguments.Image(0)))
        arguments.WrongType(0, "The Image %s is not Complex");
    if (value.IsVolume() && !arguments.Volume(0).isComplex)
        arguments.WrongType(0, "The Image3D %s is not Complex");
}

// Tries the kinds in the order number, complex number, image or volume. A complex number for which
// the function has no ofComplex falls through to the last two branches, like a string. The
// argument count is tested first, since arguments[0] is read right after it.
void Apply(const TFunction &function, TScriptArguments &arguments)
{
    if (arguments.Count() == 0)
        throw TScriptException{QString("Wrong number of arguments to %1").arg(function.name)};
    const TScriptVariable &value = arguments[0];
    if (value.IsNumber()) {
        ScriptResult = function.ofNumber(value);
    } else if (value.type == kComplexType && function.ofComplex) {
        ScriptResult = function.ofComplex(value.number);
    } else if (value.IsImage() || value.IsVolume()) {
        // Checked before ChangeCopy, so that no copy is made of an image that the function
        // refuses.
        if (function.rules & kNeedsComplex)
            RequireComplex(arguments);
        ChangeCopy(arguments, TScriptArguments::kNoImage,
                   [&function](auto &values) { function.Change(values); });
    } else if (function.rules & kGivesNoImage) {
        // The sine of a string thus gives an image reference that refers to nothing, while exp,
        // which lacks this rule, raises the error below.
        ScriptResult = TRef<TImage>();
    } else {
        throw TScriptException{QString("Wrong type of arguments to %1").arg(function.name)};
    }
}

// Makes a plain handler for the table out of a function object. The object is a template argument,
// so each one gets a handler of its own, and it must have static storage, as the constexpr objects
// below do.
template<const TFunction &function>
void Apply(TScriptArguments &arguments)
{
    Apply(function, arguments);
}

// --- exponentials, logarithms, powers

TComplex PowerOf(double base, TComplex exponent)
{
    // A complex power of a positive base splits in two: the real part of the exponent gives the
    // modulus and the imaginary part, times the logarithm of the base, the phase. For base 10 and
    // exponent 2 + 1i the modulus is 100 and the phase about 2.3026. A base of 0 or less would
    // have no usable logarithm here.
    return std::polar(std::pow(base, exponent.real()), exponent.imag() * std::log(base));
}

// The auto parameter lets one lambda serve both double and complex numbers, so ofComplex is set as
// well.
constexpr TFunction kExp("exp", [](auto x) { return std::exp(x); }, [](auto &values) { values.Exp(); });
constexpr TFunction kPow10("pow10/exp10",
                           TOverloads{[](double x) { return std::pow(10.0, x); },
                                      [](TComplex z) { return PowerOf(10, z); }},
                           [](auto &values) { values.Pow10(); });
// std::exp2 has no version for complex numbers, so these go through PowerOf: 3 + 0i gives modulus
// 8 and phase 0.
constexpr TFunction
    kPow2("pow2/exp2", TOverloads{[](double x) { return std::exp2(x); }, [](TComplex z) { return PowerOf(2, z); }},
          [](auto &values) { values.Pow2(); });
// A number gets the plain logarithm, so std::log of 0 is minus infinity. Images and volumes go to
// TakeLog instead of a method of their own, and log1 shares it.
constexpr TFunction kLog("log", [](auto x) { return std::log(x); }, [](auto &values) { TakeLog(values); });
constexpr TFunction kLog2("log2",
                          TOverloads{[](double x) { return std::log2(x); },
                                     [](TComplex z) { return TComplex(std::log2(std::abs(z)), std::arg(z)); }},
                          [](auto &values) { values.Log2(); });
constexpr TFunction kLog10("log10",
                           TOverloads{[](double x) { return std::log10(x); },
                                      [](TComplex z) { return TComplex(std::log10(std::abs(z)), std::arg(z)); }},
                           [](auto &values) { values.Log10(); });
constexpr TFunction kSquare("sq/square", [](auto x) { return x * x; }, [](auto &values) { values.Square(); });
// The kind of the argument decides about negative values: the number -1 gives NaN, also on the
// second try in OfNumber, while the complex number -1 + 0i gives i.
constexpr TFunction kSqrt("sqrt", [](auto x) { return std::sqrt(x); }, [](auto &values) { values.Sqrt(); });

// std::expm1 keeps the digits of small numbers: for 1e-20 it gives 1e-20, where exp(x) - 1 would
// give 0. Complex numbers, images and volumes use the plain difference and lose those digits.
constexpr TFunction
    kExp1("exp1", TOverloads{[](double x) { return std::expm1(x); }, [](TComplex z) { return std::exp(z) - 1.0; }},
          [](auto &values) {
              values.Exp();
              values -= 1.0f;
          });

// std::log1p does for small numbers what std::expm1 does for kExp1: 1e-20 gives 1e-20, although 1
// + 1e-20 is 1 in double and has the logarithm 0. There is no complex version, hence the plain sum
// for complex numbers.
struct TLogOfNext {
    double operator()(double x) const { return std::log1p(x); }
    TComplex operator()(TComplex z) const { return std::log(z + 1.0); }
};
constexpr TFunction kLog1("log1", TLogOfNext(), [](auto &values) {
    // The sum has to come before the logarithm, so that an element of 0 enters TakeLog as 1.
    values += 1.0f;
    TakeLog(values);
});

void Pow(TScriptArguments &arguments)
{
    arguments.Expect(2, "Wrong number of arguments to pow");
    // Complex numbers, images and volumes use this float. Two numbers are combined from the
    // arguments themselves, in double.
    const float exponent = arguments.Number(1);
    const TScriptVariable &value = arguments[0];
    // A complex number is raised in polar form: the modulus takes the power and the phase is
    // multiplied by it. For 2i and the power 3 the modulus is 8 and the phase 3 * Pi / 2, which is
    // -8i.
    if (value.IsNumber())
        ScriptResult = ValueOf([](double x, double y) { return std::pow(x, y); }, value, arguments[1]);
    else if (value.type == kComplexType)
        ScriptResult = std::polar(std::pow(std::abs(value.number), double(exponent)), std::arg(value.number) * exponent);
    else if (value.IsImage() || value.IsVolume())
        ChangeCopy(arguments, TScriptArguments::kNoImage, [=](auto &values) { values.Pow(exponent); });
    else
        throw TScriptException{"Wrong type of arguments to pow"};
}

// --- trigonometric functions

constexpr TFunction kAcos("acos", [](auto x) { return std::acos(x); },
                          [](auto &values) { values.Acos(); }, kGivesNoImage);
// With kGivesNoImage a wrong kind of argument raises no error in Apply, so the name shows up only
// in the message for a missing argument.
constexpr TFunction kAcosh("acosh(image)", [](auto x) { return std::acosh(x); },
                           [](auto &values) { values.Acosh(); }, kGivesNoImage);
constexpr TFunction kAsin("asin", [](auto x) { return std::asin(x); },
                          [](auto &values) { values.Asin(); }, kGivesNoImage);
constexpr TFunction kAsinh("asinh(image)", [](auto x) { return std::asinh(x); },
                           [](auto &values) { values.Asinh(); }, kGivesNoImage);
constexpr TFunction kAtan("atan(number)", [](auto x) { return std::atan(x); },
                          [](auto &values) { values.Atan(); }, kGivesNoImage);
// At 1 the result is infinite, not NaN, so OfNumber does not try again. For 1.0000000000000002 it
// does, and the rounded value gives infinity too.
constexpr TFunction kAtanh("atanh(image)", [](auto x) { return std::atanh(x); },
                           [](auto &values) { values.Atanh(); }, kGivesNoImage);
// Complex numbers take the complex cosine: i gives cosh(1), about 1.5431.
constexpr TFunction kCos("cos", [](auto x) { return std::cos(x); },
                         [](auto &values) { values.Cos(); }, kGivesNoImage);
constexpr TFunction kCosh("cosh", [](auto x) { return std::cosh(x); },
                          [](auto &values) { values.Cosh(); }, kGivesNoImage);
constexpr TFunction kSin("sin", [](auto x) { return std::sin(x); },
                         [](auto &values) { values.Sin(); }, kGivesNoImage);
constexpr TFunction kSinh("sinh", [](auto x) { return std::sinh(x); },
                          [](auto &values) { values.Sinh(); }, kGivesNoImage);
constexpr TFunction kTan("tan", [](auto x) { return std::tan(x); },
                         [](auto &values) { values.Tan(); }, kGivesNoImage);
constexpr TFunction kTanh("tanh", [](auto x) { return std::tanh(x); },
                          [](auto &values) { values.Tanh(); }, kGivesNoImage);

// --- rounding and limits

constexpr TFunction kRound(
    "round", [](double x) { return std::round(x); }, [](auto &values) { values.Round(); }, kGivesNoImage);
// Cuts toward zero, so -2.7 gives -2, where kRound gives -3. Like kRound it takes no complex
// numbers, and these give an empty image reference.
constexpr TFunction kTruncate(
    "int/trunc", [](double x) { return std::trunc(x); }, [](auto &values) { values.Truncate(); }, kGivesNoImage);
// Without a complex version and without kGivesNoImage, Abs raises an error for a complex number;
// Modulus is the function that accepts one.
constexpr TFunction kAbs(
    "Abs", [](double x) { return std::fabs(x); }, [](auto &values) { values.Abs(); });

/// Numbers are made whole as they are seen.
template<const TFunction &function>
void MakeWhole(TScriptArguments &arguments)
{
    // Does all the work for images and volumes, and refuses an empty argument list before
    // arguments[0] is read below. For a number its result is replaced: the function is applied
    // again to what SeenNumber gives, and the new result is marked as whole.
    Apply(function, arguments);
    if (arguments[0].IsNumber())
        ScriptResult = {function.ofNumber(SeenNumber(arguments[0])).OnPaper(), TScriptVariable::kWhole};
}

/// A number keeps its digits.
void Abs(TScriptArguments &arguments)
{
    // Has to come first, because it assigns ScriptResult anew, and a precision set earlier would
    // be lost.
    Apply(kAbs, arguments);
    if (arguments[0].IsNumber())
        ScriptResult.precision = arguments[0].precision;
}

void Floor(TScriptArguments &arguments)
{
    arguments.Expect(2, "Wrong number of arguments to floor(image,number)");
    // The limit is read before the copy is made. It bounds the values and rounds none: with 2, an
    // element of 1.4 becomes 2 and 3.7 stays.
    const float least = arguments.Number(1);
    ChangeCopy(arguments, "Argument %s to floor is not an image", [=](auto &values) { values.Floor(least); });
}

void Ceiling(TScriptArguments &arguments)
{
    arguments.Expect(2, "Wrong number of arguments to ceiling(image,number)");
    // The counterpart of Floor: with a limit of 2, an element of 3.7 becomes 2 and 1.4 stays.
    const float most = arguments.Number(1);
    ChangeCopy(arguments, "Argument %s to Ceiling is not an image",
               [=](auto &values) { values.Ceiling(most); });
}

void Clip(TScriptArguments &arguments)
{
    arguments.Expect(3, "Wrong number of arguments to clip(number min,number max)");
    // The type of the variable decides here, not the isComplex of the object it refers to.
    const int declared = arguments.InPlace(0).type;
    if (declared == kComplexImageType || declared == kComplexVolumeType)
        throw TScriptException{"Clip does not take a complex image"};
    const float least = arguments.Number(1), most = arguments.Number(2);
    ChangeCopy(arguments, "Argument %s to Clip is not an image", [=](auto &values) {
        // The parameter is declared auto &, so decltype gives a reference type, and the comparison
        // has to be with TImage & to hold. The branch must be constexpr, since each version of the
        // lambda is compiled for one kind of object only.
        if constexpr (std::is_same_v<decltype(values), TImage &>) {
            values.Clip(least, most);
        } else {
            // Voxels are limited in two steps. With the bounds 0 and 10, -4 becomes 0 in the first
            // and 12 becomes 10 in the second. Should the lower bound be above the upper one, the
            // second step decides, and all voxels end at the upper bound.
            values.Floor(least);
            values.Ceiling(most);
        }
    });
}

void Negate(TScriptArguments &arguments)
{
    arguments.Expect(1, "Wrong number of arguments to Negate");
    // An argument that refers to no object gets a message of its own, before ImageOrThrow looks at
    // what kind of object it is.
    if (!arguments[0].referent)
        throw TScriptException{arguments.WithName(0, "%s is not an image")};
    ImageOrThrow(arguments, 0, "Argument %s to Negate is not an image");
    // NegateVariable changes the variable it is given, so the copy is put into ScriptResult first
    // and the argument keeps its sign.
    ScriptResult = arguments.CopyOfImage(0);
    NegateVariable(ScriptResult);
}

void Distance(TScriptArguments &arguments)
{
    arguments.Expect(2, "Wrong number of arguments to:  number distance(number,number)");
    // std::hypot avoids overflow on the way: 3 and 4 give 5, and two numbers of 1e200 give about
    // 1.414e200, although their squares are too large for a double.
    ScriptResult = ValueOf([](double x, double y) { return std::hypot(x, y); }, arguments[0], arguments[1]);
}

void Sgn(TScriptArguments &arguments)
{
    arguments.Expect(1, "Wrong number of arguments to:  number sgn(number)");
    // Zero has no result of its own: 0 and -0.0 give 1. NaN fails the comparison and gives -1.
    ScriptResult = arguments.Number(0) >= 0 ? 1 : -1;
}

// --- parts of complex values

struct TRealPart {
    double operator()(double x) const { return x; }
    // The part is rounded to float, so 0.1 + 2i gives about 0.100000001, while a plain number
    // passes through as double.
    float operator()(TComplex z) const { return float(z.real()); }
};
struct TImaginaryPart {
    // A plain number lies on the real axis, so its imaginary part is 0 and no error is raised.
    double operator()(double) const { return 0; }
    float operator()(TComplex z) const { return float(z.imag()); }
};
struct TModulus {
    auto operator()(auto x) const { return std::abs(x); }
};
struct TPhase {
    // A negative number lies on the negative real axis and has the phase Pi, as std::arg gives for
    // -1 + 0i. Zero, positive numbers and NaN give 0.
    double operator()(double x) const { return x < 0 ? Pi : 0; }
    double operator()(TComplex z) const { return std::arg(z); }
};

// The rule kNeedsComplex concerns images and volumes only. A plain number is answered by the
// double version, so Real of 2.5 gives 2.5.
constexpr TFunction kReal("Real", TRealPart(), [](auto &values) { values.Real(); }, kNeedsComplex);
constexpr TFunction kImaginary("Imaginary", TImaginaryPart(), [](auto &values) { values.Imaginary(); },
                               kNeedsComplex);
constexpr TFunction kModulus("Modulus", TModulus(), [](auto &values) { values.Modulus(); }, kNeedsComplex);
constexpr TFunction kPhase("Phase", TPhase(), [](auto &values) { values.Phase(); }, kNeedsComplex);
// std::norm is the squared modulus, not the modulus: 3 + 4i gives 25 and the number -3 gives 9.
// Real images and volumes are accepted too, as kNeedsComplex is not set.
constexpr TFunction kIntensity("Intensity", [](auto x) { return std::norm(x); },
                               [](auto &values) { values.Intensity(); });
// Does the same as kIntensity for numbers, images and volumes. The two differ for other kinds: a
// string gives an empty image reference here and an error there.
constexpr TFunction kNorm("norm", [](auto x) { return std::norm(x); },
                          [](auto &values) { values.Intensity(); }, kGivesNoImage);

void Conjugate(TScriptArguments &arguments)
{
    arguments.Expect(1, "Wrong number of arguments to ComplexConjugate");
    if (arguments[0].type == kComplexType) {
        ScriptResult = std::conj(arguments[0].number);
        // Set after the assignment, which gives ScriptResult a new value. Conjugation changes a
        // sign only, so the digits of the argument still hold.
        ScriptResult.precision = arguments[0].precision;
        return;
    }
    TRef<TImage> image =
        arguments.CopyOfImage(0, "The argument %s to ComplexConjugate is not an image or a complex number");
    image->Conjugate();
    ScriptResult = std::move(image);
}

/// Complex, unlike the intensity.
void ComplexModulusSq(TScriptArguments &arguments)
{
    arguments.Expect(1, "Wrong number of arguments to ComplexModulusSq");
    if (arguments[0].type == kComplexType) {
        ScriptResult = TComplex(std::norm(arguments[0].number));
        return;
    }
    TRef<TImage> image =
        arguments.CopyOfImage(0, "The argument %s to ComplexModulusSq is not an image or a complex number");
    // Read before Intensity, which may leave real data and so hide what the image was.
    const bool isComplex = image->isComplex;
    image->Intensity();
    // Brings the squared moduli back to a complex image, as the branch for numbers gives 25 + 0i
    // for 3 + 4i. An image that was real stays real.
    if (isComplex)
        image->MakeComplex();
    ScriptResult = std::move(image);
}

// --- two images or two volumes, of which one may be a number for all elements

TRef<TImage> ConstantLike(const TImage &image, float value)
{
    // A whole image filled with one value lets a number take part in the same operation as an
    // image, at the cost of the memory for it. Adopt takes over the new object, so nobody has to
    // delete it.
    auto constant = TRef<TImage>::Adopt(new TImage(image.width, image.height));
    constant->array = value;
    return constant;
}

TRef<TImage3D> ConstantLike(const TImage3D &volume, float value)
{
    // Made as real data whatever the given volume holds, since the value is a single float.
    auto constant = TRef<TImage3D>::Adopt(new TImage3D(volume.nx, volume.ny, volume.nz, TArray::kReal));
    constant->voxels.Fill(value);
    return constant;
}

// CombineTwo picks this or the version for volumes by the type of its objects.
bool HaveSameSize(const TImage &a, const TImage &b)
{
    return a.width == b.width && a.height == b.height;
}

bool HaveSameSize(const TImage3D &a, const TImage3D &b)
{
    return a.nx == b.nx && a.ny == b.ny && a.nz == b.nz;
}

/// Calls combine(first, second). The first object gives a number its size.
template<typename T, typename TGetter, typename TCombine>
void CombineTwo(TScriptArguments &arguments, TGetter get, TCombine combine)
{
    // At least one of the two arguments must not be a number. With two numbers both pointers would
    // stay null, and the second loop would follow a null pointer for the size, so the callers
    // handle that case before they come here.
    const T *objects[2] = {};
    for (int i = 0; i < 2; ++i)
        objects[i] = arguments[i].IsNumber() ? nullptr : &get(i);
    // Owns the object made for a number. It is declared outside the loop because objects holds
    // plain pointers, and the object has to live until combine is done. One is enough, as at most
    // one argument is a number.
    TRef<T> constant;
    for (int i = 0; i < 2; ++i) {
        // For complex(image, 0) the entry with index 1 is null, and it gets a constant image of
        // the size of entry 0.
        if (!objects[i]) {
            constant = ConstantLike(*objects[1 - i], arguments.Number(i));
            objects[i] = constant.Get();
        }
    }
    // Matters for two real objects only, since a constant was made with the size of the other.
    if (!HaveSameSize(*objects[0], *objects[1]))
        throw TScriptException{"Images need to have the same dimensions"};
    ScriptResult = combine(*objects[0], *objects[1]);
}

/// Of a point, of each pixel of two images, or the phase of a complex image.
void Atan2(TScriptArguments &arguments)
{
    constexpr const char *kWrongCount =
        "Wrong number of arguments to atan2(number,number) or atan2(image,image)";
    arguments.Expect(1, 2, kWrongCount);
    // With one argument the phase comes from the two parts of a complex image, so a number or a
    // volume is refused with the same message as a wrong count.
    if (arguments.Count() == 1) {
        if (!arguments[0].IsImage())
            throw TScriptException{kWrongCount};
        TRef<TImage> image = arguments.CopyOfImage(0);
        // Uses the same test as RequireComplex, so an image that returned to real values is
        // accepted here too.
        if (!HasParts(*image))
            throw TScriptException{"Argument to atan2(image) must be a complex image"};
        image->Atan2();
        ScriptResult = std::move(image);
    } else if (!arguments[0].IsImage() && !arguments[1].IsImage()) {
        // The first argument is y, as in std::atan2: 1 and 0 give Pi / 2, and 0 and -1 give Pi.
        ScriptResult = ValueOf([](double y, double x) { return std::atan2(y, x); }, arguments[0], arguments[1]);
    } else {
        // The script gives y first, but ImageAtan2 takes x first, so the lambda swaps them. Either
        // argument may be a number, and the branch above has made sure that one of them is an
        // image.
        CombineTwo<TImage>(
            arguments, [&](int i) -> const TImage & { return arguments.Image(i); },
            [](const TImage &y, const TImage &x) { return ImageAtan2(x, y); });
    }
}

// --- complex values of two parts

const TImage &RealImageOf(TScriptArguments &arguments, int i)
{
    // Both parts of a complex image have to be real themselves, so a complex image is refused even
    // though it exists and has the right kind. Cis needs the same of its phase.
    const TImage &image = arguments.Image(i, TScriptArguments::kNoImage, "Image %s does not exist");
    if (image.isComplex)
        arguments.WrongType(i, "Image %s used as argument to the function Conplex is complex");
    return image;
}

// Does for volumes what RealImageOf does for images, with messages that name a volume.
const TImage3D &RealVolumeOf(TScriptArguments &arguments, int i)
{
    const TImage3D &volume =
        arguments.Volume(i, TScriptArguments::kNoVolume, "Volume Image %s does not exist");
    if (volume.isComplex)
        arguments.WrongType(i, "Volume Image %s used as argument to the function Conplex is complex");
    return volume;
}

/// Modulus 1, and the argument as phase. Other kinds give nothing.
void Cis(TScriptArguments &arguments)
{
    arguments.Expect(1, "Wrong number of arguments to cexp/cis");
    if (arguments[0].IsNumber()) {
        // Gives cos(x) + i sin(x): 0 gives 1, and Pi / 2 gives i up to rounding.
        ScriptResult = std::polar(1.0, VariableToDouble(arguments[0]));
    } else if (arguments[0].IsImage()) {
        // The phase is only read. Its cosine and sine are new images, which become the real and
        // the imaginary part of the result.
        const TImage &phase = RealImageOf(arguments, 0);
        ScriptResult = TRef<TImage>::Adopt(new TImage(Cos(phase), Sin(phase)));
    }
}

void Complex(TScriptArguments &arguments)
{
    arguments.Expect(1, 2, "Wrong number of arguments to complex");
    // One argument is taken as a phase, so complex(x) and cis(x) give the same.
    if (arguments.Count() == 1)
        return Cis(arguments);
    const TScriptVariable &real = arguments[0], &imaginary = arguments[1];
    // Two numbers have to be handled first: they would also satisfy the next condition, and
    // CombineTwo cannot work without an object that gives the size.
    if (real.IsNumber() && imaginary.IsNumber()) {
        ScriptResult = TComplex(VariableToDouble(real), VariableToDouble(imaginary));
    } else if ((real.IsNumber() || real.IsImage()) && (imaginary.IsNumber() || imaginary.IsImage())) {
        CombineTwo<TImage>(
            arguments, [&](int i) -> const TImage & { return RealImageOf(arguments, i); },
            [](const TImage &re, const TImage &im) { return TRef<TImage>::Adopt(new TImage(re, im)); });
    } else if ((real.IsNumber() || real.IsVolume()) && (imaginary.IsNumber() || imaginary.IsVolume())) {
        // A number beside a volume becomes a constant volume, so complex(volume, 0) gives a
        // complex volume whose imaginary part is 0.
        CombineTwo<TImage3D>(
            arguments, [&](int i) -> const TImage3D & { return RealVolumeOf(arguments, i); },
            [](const TImage3D &re, const TImage3D &im) { return TRef<TImage3D>::Adopt(new TImage3D(re, im)); });
    }
}

// Several names share one handler: exp10 and pow10, exp2 and pow2, sq and square, round and near,
// int and trunc, cexp and cis, modulus and amplitude, conjugate and complexconjugate. A change to
// such a handler changes both functions.
const TScriptBuiltin kBuiltins[] = {
    {"abs", 1, Abs, "number Abs(number x), image Abs(image source)\n\tAbsolute value"},
    {"acos", 1, Apply<kAcos>, "number Acos(number x), image Acos(image source)\n\tInverse cosine"},
    {"acosh", 1, Apply<kAcosh>,
     "number Acosh(number x), image Acosh(image source)\n\tInverse hyperbolic cosine"},
    {"asin", 1, Apply<kAsin>, "number Asin(number x), image Asin(image source)\n\tInverse sine"},
    {"asinh", 1, Apply<kAsinh>,
     "number Asinh(number x), image Asinh(image source)\n\tInverse hyperbolic sine"},
    {"atan", 1, Apply<kAtan>, "number Atan(number x), image Atan(image source)\n\tInverse tangent"},
    {"atan2", 2, Atan2, "number Atan2(number y, number x)\n\tAngle of the point (x, y)"},
    {"atanh", 1, Apply<kAtanh>,
     "number Atanh(number x), image Atanh(image source)\n\tInverse hyperbolic tangent"},
    {"cos", 1, Apply<kCos>, "number Cos(number x), image Cos(image source)\n\tCosine"},
    {"cosh", 1, Apply<kCosh>, "number Cosh(number x), image Cosh(image source)\n\tHyperbolic cosine"},
    {"sin", 1, Apply<kSin>, "number Sin(number x), image Sin(image source)\n\tSine"},
    {"sinh", 1, Apply<kSinh>, "number Sinh(number x), image Sinh(image source)\n\tHyperbolic sine"},
    {"tan", 1, Apply<kTan>, "number Tan(number x), image Tan(image source)\n\tTangent"},
    {"tanh", 1, Apply<kTanh>, "number Tanh(number x), image Tanh(image source)\n\tHyperbolic tangent"},
    {"exp", 1, Apply<kExp>, "number Exp(number x), image Exp(image source)\n\tExponential function"},
    {"exp1", 1, Apply<kExp1>,
     "number Exp1(number x), image Exp1(image source)\n\tExponential function minus 1"},
    {"exp10", 1, Apply<kPow10>, "number Exp10(number x), image Exp10(image source)\n\t10 to the power of x"},
    {"pow10", 1, Apply<kPow10>, "number Pow10(number x), image Pow10(image source)\n\t10 to the power of x"},
    {"exp2", 1, Apply<kPow2>, "number Exp2(number x), image Exp2(image source)\n\t2 to the power of x"},
    {"pow2", 1, Apply<kPow2>, "number Pow2(number x), image Pow2(image source)\n\t2 to the power of x"},
    {"pow", 2, Pow, "number Pow(number x, number power)\n\tx to a power"},
    {"log", 1, Apply<kLog>, "number Log(number x), image Log(image source)\n"
     "\tNatural logarithm. The values of a real image are first raised until the lowest is 1, if it is below"},
    {"log1", 1, Apply<kLog1>,
     "number Log1(number x), image Log1(image source)\n\tNatural logarithm of x + 1"},
    {"log10", 1, Apply<kLog10>, "number Log10(number x), image Log10(image source)\n\tLogarithm to base 10"},
    {"log2", 1, Apply<kLog2>, "number Log2(number x), image Log2(image source)\n\tLogarithm to base 2"},
    {"sq", 1, Apply<kSquare>, "number Sq(number x), image Sq(image source)\n\tSquare"},
    {"square", 1, Apply<kSquare>, "number Square(number x), image Square(image source)\n\tSquare"},
    {"sqrt", 1, Apply<kSqrt>, "number Sqrt(number x), image Sqrt(image source)\n\tSquare root"},
    {"sgn", 1, Sgn, "number Sgn(number x)\n\t1 for x from 0 on, else -1"},
    {"distance", 2, Distance, "number Distance(number x, number y)\n\tRoot of x*x + y*y"},
    {"round", 1, MakeWhole<kRound>,
     "number Round(number x), image Round(image source)\n\tNearest whole number"},
    {"near", 1, MakeWhole<kRound>,
     "number Near(number x), image Near(image source)\n\tNearest whole number"},
    {"int", 1, MakeWhole<kTruncate>,
     "number Int(number x), image Int(image source)\n\tWhole part"},
    {"trunc", 1, MakeWhole<kTruncate>,
     "number Trunc(number x), image Trunc(image source)\n\tWhole part"},
    {"floor", 2, Floor, "image Floor(image source, number min)\n\tRaises smaller values to a minimum"},
    {"ceiling", 2, Ceiling, "image Ceiling(image source, number max)\n\tLowers larger values to a maximum"},
    {"clip", 3, Clip, "image Clip(image source, number min, number max)\n\tKeeps values between two bounds"},
    {"negate", 1, Negate, "image Negate(image source)\n\tImage with the opposite sign"},
    {"complex", 2, Complex,
     "complexnumber Complex(number x, number y), complexnumber Complex(number phase)\n"
     "\tComplex number or image of two parts, or of modulus 1 with a phase"},
    {"cexp", 1, Cis, "complexnumber Cexp(number x)\n\tComplex number of modulus 1 with the phase x"},
    {"cis", 1, Cis, "complexnumber Cis(number x)\n\tComplex number of modulus 1 with the phase x"},
    {"complexconjugate", 1, Conjugate,
     "complexnumber ComplexConjugate(complexnumber z)\n\tComplex conjugate"},
    {"conjugate", 1, Conjugate, "complexnumber Conjugate(complexnumber z)\n\tComplex conjugate"},
    {"complexmodulussq", 1, ComplexModulusSq,
     "complexnumber ComplexModulusSq(complexnumber z)\n\tSquared modulus as a complex number"},
    {"real", 1, Apply<kReal>, "number Real(complexnumber z), image Real(image source)\n\tReal part"},
    {"imaginary", 1, Apply<kImaginary>,
     "number Imaginary(complexnumber z), image Imaginary(image source)\n\tImaginary part"},
    {"modulus", 1, Apply<kModulus>,
     "number Modulus(complexnumber z), image Modulus(image source)\n\tModulus"},
    {"amplitude", 1, Apply<kModulus>,
     "number Amplitude(complexnumber z), image Amplitude(image source)\n\tModulus"},
    {"phase", 1, Apply<kPhase>,
     "number Phase(complexnumber z), image Phase(image source)\n\tPhase in radians"},
    {"intensity", 1, Apply<kIntensity>,
     "number Intensity(complexnumber z), image Intensity(image source)\n\tSquared modulus"},
    {"norm", 1, Apply<kNorm>, "number Norm(complexnumber z), image Norm(image source)\n\tSquared modulus"},
};

} // namespace

// The span only points to the table, which has static storage, so it stays valid while the program
// runs.
std::span<const TScriptBuiltin> MathBuiltins()
{
    return kBuiltins;
}
