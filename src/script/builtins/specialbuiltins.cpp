/*
 * Gives scripts Bessel, gamma and error functions, factorials and random numbers, each as a
 * handler that reads TScriptArguments and leaves its answer in ScriptResult. Functions of one
 * number share a single handler that is driven by a small description, and the two spherical
 * Bessel functions share another, which yields a number or an image. Random values depend on more
 * than the arguments: without a size, the evaluator's globals about the running expression decide
 * between number, image and volume. Bad input ends in a TScriptException.
 */
#include "core/numbers.h"
#include "core/random.h"
#include "script/builtins/builtin.h"
#include "script/evaluator.h"

#include <cmath>

// Special functions and random numbers.

namespace {

// --- one number in, one number out

struct TSpecialFunction {
    // Plain pointers rather than QString keep this a literal type, so that the descriptions below
    // can be constexpr.
    const char *name; ///< in messages
    double (*function)(double);
    const char *form = ""; ///< another one that the message tells
};

// Does the work for every function of one number; the template below only binds the description to
// it.
void Apply(const TSpecialFunction &function, TScriptArguments &arguments)
{
    // The count is tested before the type, so a call without arguments gets the message about the
    // number of arguments, including the other form if the description has one.
    if (arguments.Count() == 0)
        throw TScriptException{
            QString("Wrong number of arguments to %1(number)%2").arg(function.name, function.form)};
    if (!arguments[0].IsNumber())
        throw TScriptException{QString("Wrong type of argument to %1(number)").arg(function.name)};
    ScriptResult = function.function(arguments.Number(0));
}

// Makes a separate function for each description, since the table stores plain function pointers
// that cannot carry data. The description is a reference template argument and therefore must be
// an object with static storage, not a temporary.
template<const TSpecialFunction &function>
void Apply(TScriptArguments &arguments)
{
    Apply(function, arguments);
}

constexpr TSpecialFunction kBesselJ0{
    "BesselJ0", ::j0, " or BesselJ0(number sizeOfImage [, number rmin = 0 ] [, number rmax = 10])"};
constexpr TSpecialFunction kBesselJ1{"BesselJ1", ::j1};
// The functions of the second kind have a pole at 0 and no real value below it. The library's
// infinity or NaN goes to the script unchanged, without an exception.
constexpr TSpecialFunction kBesselY0{"BesselY0", ::y0};
constexpr TSpecialFunction kBesselY1{"BesselY1", ::y1};
// The member's type, double (*)(double), picks the right one among the overloads of std::tgamma.
// The result overflows to infinity a little above an argument of 171, where LogGamma still gives a
// finite number.
constexpr TSpecialFunction kGamma{"Gamma", std::tgamma};
// Takes the logarithm of the absolute value, so the sign of the gamma function is lost:
// Gamma(-0.5) is about -3.545, and LogGamma(-0.5) about 1.266.
constexpr TSpecialFunction kLogGamma{"LogGamma", std::lgamma};
constexpr TSpecialFunction kErf{"erf", std::erf};
// More than a shorthand for 1 - erf(x): at x = 10 that difference is 0 in a double, while erfc
// still gives about 2e-45.
constexpr TSpecialFunction kErfc{"erfc", std::erfc};

/// The library counts through all orders up to the argument, which nothing stops.
void CheckOrder(int order, double x)
{
    // Only the smaller of the two sizes matters. Order 2000000 with x = 5 passes, and so does
    // order 5 with x = 2000000, but both at 2000000 throw.
    if (std::min(std::fabs(order), std::fabs(x)) > 1e6)
        throw TScriptException{"The order of the Bessel function is too large"};
}

/// The library counts through all orders, also where a double holds nothing but 0. For
/// 0 ≤ z ≤ 1 and r = √(1 − z²), |J_n(n z)| is at most (z exp(r) / (1 + r))ⁿ.
double BesselJ(int order, double x)
{
    // For order 0 this divides by 0 and z becomes infinite, or NaN if x is 0 too. Neither is below
    // 1, so the shortcut is skipped and the library answers.
    const double n = std::fabs(order), z = std::fabs(x) / n, r = std::sqrt(1 - z * z);
    // The logarithm of the bound above, compared with -750 because exp(-750) is below the smallest
    // positive double. For order 1000 and x = 100, z is 0.1 and r about 0.995, which gives 1000 *
    // (-2.303 + 0.995 - 0.691), about -1998, so the result is 0. With x = 0 the logarithm is minus
    // infinity, which also gives the correct 0 for orders other than 0.
    const bool vanishes = z < 1 && n * (std::log(z) + r - std::log1p(r)) < -750;
    if (vanishes)
        return 0;
    // Has to follow the shortcut. Order 3000000 with x = 1500000 would be refused here, yet its
    // value is known to be 0 without any counting.
    CheckOrder(order, x);
    return ::jn(order, x);
}

void BesselJN(TScriptArguments &arguments)
{
    arguments.Expect(2, "Wrong number of arguments to 'number BesselJN(number n, number argument)' or 'Image "
                        "BesselJN(number n, number sizeOfImage [, number rmin = 0 ] [, number rmax = 10])'");
    // Only the kind of the first argument is tested here; the second is left to Number().
    if (!arguments[0].IsNumber())
        throw TScriptException{"Wrong type of argument to BesselJN(number n, number argument)"};
    ScriptResult = BesselJ(arguments.Int(0), arguments.Number(1));
}

void BesselYN(TScriptArguments &arguments)
{
    arguments.Expect(2, "Wrong number of arguments to 'number BesselYN(number n, number argument)' or 'Image "
                        "BesselYN(number n, number sizeOfImage [, number rmin = 0 ] [, number rmax = 10])'");
    if (!arguments[0].IsNumber())
        throw TScriptException{"Wrong type of argument to BesselYN(number n, number argument)"};
    const int order = arguments.Int(0);
    const double x = arguments.Number(1);
    // There is no shortcut to 0 as in BesselJ, because functions of the second kind grow without
    // bound, instead of vanishing, where the order far exceeds the argument.
    CheckOrder(order, x);
    ScriptResult = ::yn(order, x);
}

// --- spherical Bessel functions: (n, x), or (n, size, rmin [, rmax]) for an image

struct TSphericalFunction {
    const char *name; ///< in messages
    double (*function)(int order, double x);
    // Fills an image that already exists, from the order and the radii rmin and rmax.
    void (TImage::*fill)(int order, float a, float b);
};

// The number of arguments selects the form: two mean a number, three or four an image. An image
// therefore needs rmin, and only rmax may be left out.
void Apply(const TSphericalFunction &function, TScriptArguments &arguments)
{
    const QString name = function.name;
    const bool givesNumber = arguments.Count() == 2;
    // Both tests reject a first argument that is not a number. They are separate so that a call
    // with two arguments is told about the number form and the others about the image form.
    if (!arguments[0].IsNumber() && givesNumber)
        throw TScriptException{"Wrong type of argument to number " + name + "(number n, number argument)"};
    if (!arguments[0].IsNumber() || arguments.Count() < 2)
        throw TScriptException{"Wrong type of argument to " + name
                               + "(number n, number sizeOfImage [, number rmin = 0 ] [, number rmax = 10])"};
    const int order = arguments.Int(0);
    if (givesNumber) {
        ScriptResult = function.function(order, arguments.Number(1));
        return;
    }
    // Applies to images alone. The number form has returned by now, and it accepts higher orders,
    // for which the help text promises 0.
    if (order > 3)
        throw TScriptException{"Only order up to 3 for image " + name
                               + "(number n, number sizeOfImage, number rmin, number rmax)"};
    const int size = arguments.Int(1);
    // The image is square, so one size serves for both sides. The check comes before the
    // allocation that depends on it.
    CheckNewSize(size, size);
    auto image = TRef<TImage>::Adopt(new TImage(size, size));
    (image.Get()->*function.fill)(order, arguments.Number(2), arguments.Number(3, 10));
    ScriptResult = std::move(image);
}

void SphericalBesselJ(TScriptArguments &arguments)
{
    // The :: is needed. Without it the name would mean this handler, which hides the numerical
    // function of the same name.
    Apply({"SphericalBesselJ", ::SphericalBesselJ, &TImage::FillBesselJ}, arguments);
}

void SphericalBesselY(TScriptArguments &arguments)
{
    Apply({"SphericalBesselY", ::SphericalBesselY, &TImage::FillBesselY}, arguments);
}

/// Of the nearest whole number; 0 has the factorial 0.
void GiveFactorial(TScriptArguments &arguments)
{
    arguments.Expect(1, "Wrong number of arguments to factorial");
    if (arguments[0].IsNumber()) {
        // Rounded before the call, so 4.6 counts as 5 and gives 120.
        ScriptResult = Factorial(arguments.Rounded(0));
        return;
    }
    // Works on a copy, since Factorial() changes the image in place and the script's own image
    // must keep its values.
    TRef<TImage> image = arguments.CopyOfImage(0, "The argument %s to factorial is not an image or a number");
    image->Factorial();
    ScriptResult = std::move(image);
}

// --- random numbers

void FillRandomly(float *target, qint64 count, float amplitude)
{
    // The count is in floats, not pixels, so a complex pixel takes two independent values, one for
    // each part.
    for (qint64 i = 0; i < count; ++i)
        target[i] = float(RandomScaled(amplitude));
}

void GiveRandomNumber(float amplitude, bool isComplex)
{
    // Drawn in a statement of its own, which fixes the order: first the real part, then the
    // imaginary one. Two draws inside one constructor call could happen in either order.
    const float first = float(RandomScaled(amplitude));
    if (isComplex)
        ScriptResult = std::complex<float>(first, float(RandomScaled(amplitude)));
    else
        ScriptResult = first;
}

void GiveRandomImage(int width, int height, float amplitude, bool isComplex)
{
    CheckNewSize(width, height);
    auto image =
        TRef<TImage>::Adopt(new TImage(width, height, nullptr, 90, isComplex ? kComplex64 : kFloat32));
    FillRandomly(image->array.Write(), image->array.FloatCount(), amplitude);
    ScriptResult = std::move(image);
}

void GiveRandomVolume(int nx, int ny, int nz, float amplitude, bool isComplex)
{
    CheckNewSize(nx, ny, nz);
    auto volume =
        TRef<TImage3D>::Adopt(new TImage3D(nx, ny, nz, isComplex ? TArray::kComplex : TArray::kReal));
    FillRandomly(volume->voxels.Write(), volume->voxels.FloatCount(), amplitude);
    ScriptResult = std::move(volume);
}

/// Of a given size, else of the kind and size of what is being assigned to.
void GiveRandom(TScriptArguments &arguments, bool isComplex)
{
    // Two or three arguments are always sizes, and the amplitude is then 1. A lone argument is the
    // amplitude, so random(5) asks for a scale of 5, not for a size.
    if (arguments.Count() == 2)
        return GiveRandomImage(arguments.Int(0), arguments.Int(1), 1, isComplex);
    if (arguments.Count() == 3)
        return GiveRandomVolume(arguments.Int(0), arguments.Int(1), arguments.Int(2), 1, isComplex);

    // From here on the target of the assignment chooses the shape, but isComplex alone chooses
    // between real and complex values.
    const float amplitude = arguments.Number(0, 1);
    const bool forImage = AssignmentTarget == kImageType || AssignmentTarget == kComplexImageType;
    const bool forVolume = AssignmentTarget == kVolumeType || AssignmentTarget == kComplexVolumeType;
    const int width = ImageExpressionSize.width(), height = ImageExpressionSize.height();
    // The size is required only if an image or volume is to be made; the depth counts for volumes
    // alone. For a plain number these globals may hold anything.
    if ((forImage || forVolume) && (width < 1 || height < 1 || (forVolume && ExpressionDepth < 1)))
        throw TScriptException{"Unkown Image Dimensions"};
    if (forImage)
        GiveRandomImage(width, height, amplitude, isComplex);
    else if (forVolume)
        GiveRandomVolume(width, height, ExpressionDepth, amplitude, isComplex);
    else
        GiveRandomNumber(amplitude, isComplex);
}

void Random(TScriptArguments &arguments)
{
    // Only a hint in the log: the call goes on and still gives a complex result.
    if (ExpressionIsComplex && CurrentRun.call->isAngle)
        LogForLine("random() is complex", ": for a phase write real(random())");
    GiveRandom(arguments, ExpressionIsComplex);
}

void ComplexRandom(TScriptArguments &arguments)
{
    // Complex whatever the expression is, unlike Random, which follows ExpressionIsComplex.
    GiveRandom(arguments, true);
}

void UniformRandom(TScriptArguments &arguments)
{
    arguments.Expect(0, "Wrong number of arguments to number UniformRandom()");
    ScriptResult = RandomScaled(1);
}

void GaussianRandom(TScriptArguments &arguments)
{
    // Anything but a number in first place counts as left out and gives the width 1, without a
    // message.
    ScriptResult = GaussianDeviate(arguments[0].IsNumber() ? arguments.Number(0) : 1);
}

// The spherical functions are listed twice with the same handler, because their number and image
// forms need separate help texts; the handler itself tells the calls apart. The lambdas capture
// nothing, which lets them convert to the plain function pointers stored here.
const TScriptBuiltin kBuiltins[] = {
    {"besselj0", 1, Apply<kBesselJ0>,
     "number BesselJ0(number x)\n\tBessel function of the first kind of order 0"},
    {"besselj1", 1, Apply<kBesselJ1>,
     "number BesselJ1(number x)\n\tBessel function of the first kind of order 1"},
    {"besselJ", 2, BesselJN, "number BesselJ(number n, number x)\n\tBessel function of the first kind"},
    {"besseljn", 2, BesselJN, "number BesselJN(number n, number x)\n\tBessel function of the first kind"},
    {"bessely0", 1, Apply<kBesselY0>,
     "number BesselY0(number x)\n\tBessel function of the second kind of order 0"},
    {"bessely1", 1, Apply<kBesselY1>,
     "number BesselY1(number x)\n\tBessel function of the second kind of order 1"},
    {"bessely", 2, BesselYN, "number BesselY(number n, number x)\n\tBessel function of the second kind"},
    {"besselyn", 2, BesselYN, "number BesselYN(number n, number x)\n\tBessel function of the second kind"},
    {"sphericalbesselj", 4, SphericalBesselJ,
     "number SphericalBesselJ(number n, number x)\n"
     "\tSpherical Bessel function of the first kind for the orders 0 to 3, 0 for all others"},
    {"sphericalbesselj", 4, SphericalBesselJ,
     "image SphericalBesselJ(number n, number size, number rmin [, number rmax = 10])\n"
     "\tImage of a spherical Bessel function around the center"},
    {"sphericalbessely", 4, SphericalBesselY,
     "number SphericalBesselY(number n, number x)\n"
     "\tSpherical Bessel function of the second kind for the orders 0 to 3, 0 for all others"},
    {"sphericalbessely", 4, SphericalBesselY,
     "image SphericalBesselY(number n, number size, number rmin [, number rmax = 10])\n"
     "\tImage of a spherical Bessel function around the center"},
    {"gamma", 1, Apply<kGamma>, "number Gamma(number x)\n\tGamma function"},
    {"loggamma", 1, Apply<kLogGamma>, "number LogGamma(number x)\n\tLogarithm of the gamma function"},
    {"erf", 1, Apply<kErf>, "number Erf(number x)\n\tError function"},
    {"erfc", 1, Apply<kErfc>, "number Erfc(number x)\n\tComplementary error function"},
    {"factorial", 1, GiveFactorial,
     "number Factorial(number x)\n\tFactorial of the nearest whole number, 0 for 0 and below"},
    {"pi", 0, [](TScriptArguments &) { ScriptResult = Pi; }, "number Pi()\n\t3.14159..."},
    {"ran1", 1, [](TScriptArguments &) { ScriptResult = UniformDeviate(); },
     "number Ran1()\n\tRandom number between 0 and 1"},
    {"uniformrandom", 1, UniformRandom, "number UniformRandom()\n\tRandom number between 0 and 1"},
    {"gaussianrandom", 1, GaussianRandom,
     "number GaussianRandom([number width = 1])\n"
     "\tRandom number of a normal distribution, whose standard deviation is 1.2 times the width"},
    {"random", 3, Random,
     "number Random([number amplitude = 1] or number width, number height [, number depth])\n"
     "\tRandom numbers, for images one in each pixel"},
    {"complexrandom", 3, ComplexRandom,
     "complexnumber ComplexRandom([number amplitude = 1] or number width, number height [, number "
     "depth])\n"
     "\tComplex random numbers, for images one in each pixel"},
};

} // namespace

std::span<const TScriptBuiltin> SpecialBuiltins()
{
    // Points into the static table, so the span stays valid after the return.
    return kBuiltins;
}
