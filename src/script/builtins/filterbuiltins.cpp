/*
 * Offers Fourier transforms, filters of frequencies and pixels, and masks to scripts. The
 * functions here check the arguments, read the numbers and wrap the real work into a callable that
 * takes an image. GiveChanged runs it for builtins that return an image, ChangeInPlace for those
 * that alter the image of the script; the forward transform and the numeric forms of Butterworth
 * set ScriptResult themselves. Cutoffs of the annular and Gaussian filters pass through OfHighest,
 * which needs the image and so is called inside the callable.
 */
#include "documents/imagefunctions.h"
#include "processing/filters.h"
#include "script/builtins/builtin.h"
#include "script/builtins/imagechanges.h"

#include <algorithm>

// Transforms of images, filters and masks.

namespace {

// --- transforms

/// Of the whole image, or of the part "top, left, bottom, right".
void FourierTransform(TScriptArguments &arguments)
{
    static const char *const wrongCount = "Wrong number of arguments to fft";
    // Together the two checks allow one argument or five: the first refuses none and more than
    // five, the second refuses two to four, as a part needs all its sides.
    arguments.Expect(1, 5, wrongCount);
    if (arguments.Count() > 1)
        arguments.Expect(5, wrongCount);
    const TImage &image = ImageOrThrow(arguments, 0, "Argument %s to FFT is not an image");
    const auto copy = [&] {
        if (arguments.Count() == 1)
            return new TImage(image);
        // Scripts give top, left, bottom, right, while the rectangle takes left, top, right,
        // bottom, hence the crossed indices. FFT(a, 0, 128, 256, 512) cuts out IRect(128, 0, 512,
        // 256).
        return new TImage(image, IRect(arguments.Int(2), arguments.Int(1), arguments.Int(4), arguments.Int(3)));
    };
    // FFT works in place, so it runs on this new image and the source stays as it is. Adopt takes
    // over the raw pointer at once, so the image is freed even if the check below throws.
    auto transform = TRef<TImage>::Adopt(copy());
    // A part may contain no pixels at all; this is caught before FFT has to deal with an empty
    // array.
    if (!transform->array.count)
        throw TScriptException{"There are no pixels in this part of the image"};
    transform->FFT();
    ScriptResult = std::move(transform);
}

void InverseTransform(TScriptArguments &arguments)
{
    arguments.Expect(1, "Wrong number of arguments to ifft");
    static const char *const wrongType = "Argument %s to IFFT is not an image";
    // Called for its check alone, its result is dropped: what is not an image has to fail before
    // GiveChanged looks at the argument.
    ImageOrThrow(arguments, 0, wrongType);
    GiveChanged(arguments, wrongType, nullptr, TransformBack);
}

void PowerSpectrum(TScriptArguments &arguments)
{
    arguments.Expect(1, "Wrong number of arguments to PowerSpectrum");
    // Takes no such check beforehand, so which arguments are accepted here is up to GiveChanged.
    GiveChanged(arguments, "Argument %s to PowerSpectrum is not an image", nullptr, &TImage::MakePowerSpectrum);
}

// --- filters of the frequencies

/// The functions take fractions of the highest frequency as long as the image has no
/// calibration, else its reciprocal unit.
float OfHighest(const TImage &image, float value)
{
    // Half the width is the number of steps from the middle of the transform to its edge. For a
    // width of 512 a value of 0.5 is 0.5 * 256 = 128 steps, times the frequency of one step. The
    // height plays no part, also for images that are not square. With a calibration the value
    // passes unchanged.
    return image.CountsPixels() ? value * PixelFrequency(image) * float(image.width) / 2 : value;
}

void HighPass(TScriptArguments &arguments)
{
    arguments.Expect(2, 3,
                     "Wrong number of arguments to AnnularHighPassFilter(image , number cutoff [, number edgewidth])");
    // Read once and captured by value, before an image is touched. The cutoff must wait for the
    // image to be converted, but the edge width is a whole number that needs no conversion.
    const float cutoff = arguments.Number(1), edge = float(arguments.Int(2, 0));
    GiveChanged(arguments, "Argument %s to AnnularHightPassFilter is not an image", "AnnularHighPassFilter",
                [=](TImage &image) { AnnularHighPassFilter(image, OfHighest(image, cutoff), edge, false); });
}

void LowPass(TScriptArguments &arguments)
{
    arguments.Expect(2, 3,
                     "Wrong number of arguments to AnnularLowPassFilter(image , number cutoff [, number edgewidth])");
    // Must treat cutoff and edge as HighPass does, so that the same numbers given to both filters
    // split an image at the same frequency.
    const float cutoff = arguments.Number(1), edge = float(arguments.Int(2, 0));
    GiveChanged(arguments, "Argument %s to AnnularLowPassFilter is not an image", "AnnularLowPassFilter",
                [=](TImage &image) { AnnularLowPassFilter(image, OfHighest(image, cutoff), edge); });
}

void GaussianHighPass(TScriptArguments &arguments)
{
    arguments.Expect(2, "Wrong number of arguments to GaussianHighPassFilter");
    GiveChanged(arguments, "Argument %s to GaussianHighPassFilter is not an image", "GaussianHighPassFilter",
                [width = arguments.Number(1)](TImage &image) {
                    // By the formula in the help text a frequency equal to the width keeps 1 -
                    // exp(-1), about 0.63 of its strength; one at twice the width keeps about
                    // 0.98.
                    GaussianHighPassFilter(image, OfHighest(image, width), false);
                });
}

void GaussianLowPass(TScriptArguments &arguments)
{
    arguments.Expect(2, "Wrong number of arguments to GaussianLowPassFilter");
    GiveChanged(arguments, "Argument %s to GaussianLowPassFilter is not an image", "GaussianLowPassFilter",
                [width = arguments.Number(1)](TImage &image) {
                    // The counterpart of the high pass: at the width about 0.37 is left, at twice
                    // the width about 0.02. The two factors add up to 1 as long as both convert
                    // the width in the same way.
                    GaussianLowPassFilter(image, OfHighest(image, width));
                });
}

/// Of an image the filtered one; of two numbers the weight at a frequency; of other counts
/// of numbers the image of the weights.
void Butterworth(TScriptArguments &arguments)
{
    arguments.Expect(1, 4, "Wrong number of arguments to ButterworthFilter(number freqCutoff, number order=6");
    // The count decides between the two numeric forms, so this test must come first.
    // ButterworthFilter(0.1, 6) is a weight and ButterworthFilter(256) an image of 256 x 256; a
    // size followed by a single number cannot be asked for, as it would be taken for a frequency
    // and an order.
    if (arguments[0].IsNumber() && arguments.Count() == 2) {
        // ButterworthGain returns the reciprocal of the weight, so it is inverted here.
        ScriptResult = float(1 / ButterworthGain(arguments.Number(0), arguments.Int(1)));
        return;
    }
    if (arguments[0].IsNumber()) {
        const int size = arguments.Int(0);
        // Sets the lower limit, 32 itself being allowed; CheckNewSize then judges the size before
        // the image is created.
        if (size < 32)
            throw TScriptException{"The Image requested is too small ( size >= 32 )"};
        CheckNewSize(size, size);
        // The size alone is enough: the other values then are 0.2, 1.5 and an order of 6, the same
        // order that the form for images uses.
        ScriptResult = CreateButterworthFilterImage(size, arguments.Number(1, 0.2f), arguments.Number(2, 1.5f),
                                                    arguments.Int(3, 6));
        return;
    }
    static const char *const wrongType = "Argument %s to ButterworthFilter is not an image";
    ImageOrThrow(arguments, 0, wrongType);
    GiveChanged(arguments, wrongType, nullptr,
                [cutoff = arguments.Number(1, 0), order = arguments.Int(2, 6)](TImage &image) {
                    // The cutoff goes in as it was given and not through OfHighest, so the same
                    // number means something else here than for the annular and Gaussian filters.
                    ApplyButterworthFilter(image, cutoff, order);
                });
}

void Wiener(TScriptArguments &arguments)
{
    arguments.Expect(1, 2, "Wrong number of arguments to WienerFilter");
    static const char *const wrongType = "Argument %s to WienerFilter is not an image";
    ImageOrThrow(arguments, 0, wrongType);
    // The strength is 1 when it is left out. It is captured by value, so the callable does not
    // depend on the arguments any more.
    GiveChanged(arguments, wrongType, "WienerFilter",
                [strength = arguments.Number(1, 1)](TImage &image) { WienerFilter(image, strength); });
}

// --- filters of the pixels

void LaplacianInPlace(TScriptArguments &arguments)
{
    arguments.Expect(1, "Wrong number of arguments to Laplacian");
    // Laplacian here is the function from outside this namespace. If this builtin had the same
    // name, it would hide that function and name itself in the call.
    ChangeInPlace(arguments, "Argument %s to Laplacian is not an image", "Laplacian", Laplacian);
}

void Sobel(TScriptArguments &arguments)
{
    arguments.Expect(1, "Wrong number of arguments to Sobel");
    // The qualified member cannot be mixed up with this function, so both may be called Sobel.
    ChangeInPlace(arguments, "Argument %s to Sobel is not an image", "Sobel", &TImage::Sobel);
}

void Sharpen(TScriptArguments &arguments)
{
    arguments.Expect(1, "Wrong number of arguments to Sharpen");
    ChangeInPlace(arguments, "Argument %s to Sharpen is not an image", "Sharpen", &TImage::Sharpen);
}

void Smooth(TScriptArguments &arguments)
{
    arguments.Expect(1, "Wrong number of arguments to Smooth");
    // Smooth returns its image, whereas Sharpen and Sobel change theirs and return nothing. A
    // script that ignores the result of Smooth has gained nothing.
    GiveChanged(arguments, "Argument %s to Smooth is not an image", "Smooth", &TImage::Smooth);
}

void RemoveDefects(TScriptArguments &arguments)
{
    arguments.Expect(1, "Wrong number of arguments to RemoveCCDDefects");
    GiveChanged(arguments, "Argument %s to RemoveCCDDefects is not an image", "RemoveCCDDefects",
                [](TImage &image) { RemoveCCDDefects(image, 10); });
}

// --- masks

void AnnularMask(TScriptArguments &arguments)
{
    arguments.Expect(3, 5,
                     "Wrong number of arguments to ApplyAnnularMask(Image theImage,inner radius, outer radius "
                     "[, edgewidth = 0] [, opaque = false])");
    // Radii and edge are read as whole numbers and turned into float for the call, so scripts
    // cannot set fractions of a pixel. No order of the two radii is enforced here.
    const int inner = arguments.Int(1), outer = arguments.Int(2), edge = arguments.Int(3, 0);
    ChangeInPlace(arguments, "Argument %s to ApplyAnnularMask is not an image", "ApplyAnnularMask",
                  [=, opaque = arguments.Flag(4)](TImage &image) {
                      ApplyAnnularMask(image, float(inner), float(outer), float(edge), opaque, false);
                  });
}

void CircularMask(TScriptArguments &arguments)
{
    arguments.Expect(1, 3,
                     "Wrong number of arguments to ApplyCircularMask(image theimage [, number radius = "
                     "0.5*min(width,height)] [, number edgewidth=0])");
    ChangeInPlace(arguments, "Argument %s to ApplyCircularMask is not an image", "ApplyCircularMask",
                  [&arguments](TImage &image) {
                      const int radius = arguments.Int(1, std::min(image.width, image.height) / 2);
                      image.Mask(2, float(radius), float(arguments.Int(2, 0)));
                  });
}

void CosineMask(TScriptArguments &arguments)
{
    arguments.Expect(1, "Wrong number of arguments to ApplyCosineMask(image theimage");
    // The first number given to Mask selects the shape: 0 the cosine, 1 the Hanning window, 2 the
    // disc of CircularMask. The first two are passed zeros for radius and edge.
    ChangeInPlace(arguments, "Argument %s to ApplyCosineMask is not an image", "ApplyCosineMask",
                  [](TImage &image) { image.Mask(0, 0, 0); });
}

void HanningMask(TScriptArguments &arguments)
{
    arguments.Expect(1, "Wrong number of arguments to ApplyHanningMask(image theimage)");
    ChangeInPlace(arguments, "Argument %s to HanningMask is not an image", "ApplyHanningMask",
                  [](TImage &image) { image.Mask(1, 0, 0); });
}

void FeatherToMean(TScriptArguments &arguments)
{
    arguments.Expect(2, "Wrong number of arguments to FeatherToMean(image,number)");
    static const char *const wrongType = "Argument %s to FeatherToMean is not an image";
    // Compares the type itself and does not use ImageOrThrow as the transforms do; the check still
    // has to come before GiveChanged.
    if (arguments[0].type != kImageType)
        arguments.WrongType(0, wrongType);
    GiveChanged(arguments, wrongType, nullptr,
                [percent = arguments.Number(1)](TImage &image) { image.FeatherToMean(percent); });
}

// The number in a row does not replace the check in the function: applyhanningmask is entered with
// kAnyArguments, yet HanningMask expects exactly one. The help texts also tell which builtins
// return an image and which work in place, so they must follow a change from ChangeInPlace to
// GiveChanged.
const TScriptBuiltin kBuiltins[] = {
    {"fft", 5, FourierTransform,
     "image FFT(image source [, number top, number left, number bottom, number right])\n"
     "\tFourier transform of an image or of a part of it"},
    {"realfft", 5, FourierTransform,
     "image RealFFT(image source [, number top, number left, number bottom, number right])\n"
     "\tFourier transform of an image or of a part of it"},
    {"ifft", 1, InverseTransform,
     "image IFFT(image source)\n\tInverse Fourier transform"},
    {"powerspectrum", 1, PowerSpectrum,
     "image PowerSpectrum(image source)\n\tSquared modulus of the Fourier transform"},
    {"ps", 1, PowerSpectrum,
     "image PS(image source)\n\tSquared modulus of the Fourier transform"},
    {"annularhighpassfilter", 3, HighPass,
     "image AnnularHighPassFilter(image source, number cutoff [, number edgeWidth = 0])\n"
     "\tRemoves the frequencies below the cutoff: in the reciprocal unit of the image, or without\n"
     "\tcalibration as a part of the highest one. An edge of n softens it over 4*n pixels of the transform"},
    {"highpass", 3, HighPass,
     "image HighPass(image source, number cutoff [, number edgeWidth = 0])\n"
     "\tAs AnnularHighPassFilter"},
    {"highpassfilter", 3, HighPass,
     "image HighPassFilter(image source, number cutoff [, number edgeWidth = 0])\n"
     "\tAs AnnularHighPassFilter"},
    {"annularlowpassfilter", 3, LowPass,
     "image AnnularLowPassFilter(image source, number cutoff [, number edgeWidth = 0])\n"
     "\tRemoves the frequencies above the cutoff: in the reciprocal unit of the image, or without\n"
     "\tcalibration as a part of the highest one. An edge of n softens it over 4*n pixels of the transform"},
    {"lowpass", 3, LowPass,
     "image LowPass(image source, number cutoff [, number edgeWidth = 0])\n"
     "\tAs AnnularLowPassFilter"},
    {"lowpassfilter", 3, LowPass,
     "image LowPassFilter(image source, number cutoff [, number edgeWidth = 0])\n"
     "\tAs AnnularLowPassFilter"},
    {"gaussianhighpassfilter", 3, GaussianHighPass,
     "image GaussianHighPassFilter(image source, number width)\n"
     "\tDamps low frequencies g by 1 - exp(-g*g/(width*width)). The width is a frequency as for\n"
     "\tAnnularHighPassFilter"},
    {"gaussianlowpassfilter", 3, GaussianLowPass,
     "image GaussianLowPassFilter(image source, number width)\n"
     "\tDamps high frequencies g by exp(-g*g/(width*width)). The width is a frequency as for\n"
     "\tAnnularLowPassFilter"},
    {"butterworthfilter", 4, Butterworth,
     "image ButterworthFilter(image source, number cutoff [, number order = 6])\n"
     "\tLow pass filter with a smooth edge, which is steeper for higher orders. The cutoff is in 1/A,\n"
     "\twithout calibration per pixel"},
    {"wienerfilter", 2, Wiener,
     "image WienerFilter(image source [, number strength = 1])\n"
     "\tReduces noise by its average spectrum, the more the greater the strength"},
    {"wf", 2, Wiener,
     "image WF(image source [, number strength = 1])\n"
     "\tAs WienerFilter"},
    {"laplacian", 1, LaplacianInPlace,
     "void Laplacian(image source)\n\tApplies the Laplace operator in place"},
    {"sobel", 1, Sobel,
     "void Sobel(image source)\n\tReplaces an image with the steepness of its edges"},
    {"sharpen", 1, Sharpen,
     "void Sharpen(image source)\n\tSharpens an image in place"},
    {"smooth", 1, Smooth,
     "image Smooth(image source)\n\tSmoothed copy of an image"},
    {"removeccddefects", 1, RemoveDefects,
     "image RemoveCCDDefects(image source)\n"
     "\tReplaces pixels below 0, and those 10 standard deviations above the mean, by the mean of their\n"
     "\tneighbors"},
    {"ccd", 1, RemoveDefects,
     "image CCD(image source)\n"
     "\tAs RemoveCCDDefects"},
    {"applyannularmask", 5, AnnularMask,
     "void ApplyAnnularMask(image source, number inner, number outer [, number edgeWidth = 0 [, bool opaque = 0]])\n"
     "\tKeeps a ring between two radii in pixels, or all but the ring when it is opaque"},
    {"applycircularmask", 3, CircularMask,
     "void ApplyCircularMask(image source [, number radius [, number edgeWidth = 0]])\n"
     "\tKeeps a disc, whose radius is half the shorter side unless it is given"},
    {"applycosinemask", 1, CosineMask,
     "void ApplyCosineMask(image source)\n\tLets an image fade towards its edges by a cosine"},
    {"applyhanningmask", kAnyArguments, HanningMask,
     "void ApplyHanningMask(image source)\n\tLets an image fade towards its edges by a Hanning window"},
    {"feathertomean", 2, FeatherToMean,
     "image FeatherToMean(image source, number borderPercent)\n"
     "\tLets the border of an image fade into its mean"},
};

} // namespace

// The span refers to the static table and copies nothing, so it stays valid as long as the program
// runs. The table itself is hidden in the unnamed namespace, which lets the other groups of
// builtins use the same name for theirs.
std::span<const TScriptBuiltin> FilterBuiltins()
{
    return kBuiltins;
}
