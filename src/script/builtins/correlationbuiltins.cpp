/*
 * Gives scripts the convolution of two images, their correlations and their dot product. A call
 * comes in through the table at the end, whose row leads to a function that checks the count of
 * arguments, fetches the images and lets the processing code compute. Convolution,
 * cross-correlation and autocorrelation hand their image to GiveImage, which puts it into a
 * variable of the script or into the shared ScriptResult. Phase correlation and the dot product
 * take no output variable and set ScriptResult themselves.
 */
#include "documents/microscope.h"
#include "processing/correlation.h"
#include "reconstruction/correlation.h"
#include "script/builtins/builtin.h"

// Images convolved and correlated with each other.

namespace {

/// As the result of the call or, when an argument is there for it, in that variable, whose
/// window follows.
void GiveImage(TScriptArguments &arguments, int output, TRef<TImage> image)
{
    // The index output is where a result variable would stand. CrossCorrelation(a, b) has a count
    // of 2 and output 2, so the image becomes the result; with a third argument the count is 3 and
    // the image goes into that variable, while ScriptResult is not set here. A null image takes
    // the last branch, which leaves the variable without an image and keeps null away from
    // AssignVariable.
    if (output >= arguments.Count())
        ScriptResult = std::move(image);
    else if (image)
        AssignVariable(arguments.Output(output), std::move(image));
    else
        arguments.Output(output) = TRef<TImage>();
}

/// The third argument is the variable for the result or, without a fourth, perhaps the flag.
void Convolute(TScriptArguments &arguments)
{
    arguments.Expect(2, 4,
                     "Wrong number of arguments to Convolute(Image,Image,Image [,number shiftToCenter]) or "
                     "Convolute(Image,Image [,number shiftToCenter])");
    const TImage &image = arguments.Image(0, "First argument to Convolute is not an image");
    const TImage &spread = arguments.Image(1, "Second argument to Convolute is not an image");
    // Three arguments can mean two things: a number in third place is the flag, an image there is
    // the output variable. Anything else ends the call below without a result.
    const bool hasFlagOnly = arguments.Count() == 3 && arguments[2].IsNumber();
    if (arguments.Count() == 3 && !hasFlagOnly && !arguments[2].IsImage())
        return;
    // Centring is on unless a number equal to 0 is found. Without a flag this reads index 3, past
    // the arguments passed, so the default rests on operator[] giving something there that is not
    // a number.
    const TScriptVariable &flag = arguments[hasFlagOnly ? 2 : 3];
    const bool centred = !flag.IsNumber() || VariableToNumber(flag) != 0;
    // With a lone flag the output index is 3, equal to the count, so GiveImage returns the image
    // as the result and does not write over the flag.
    GiveImage(arguments, hasFlagOnly ? 3 : 2, Convolve(image, spread, centred));
}

void CrossCorrelation(TScriptArguments &arguments)
{
    arguments.Expect(2, 3,
                     "Wrong number of arguments to CrossCorrelation(Image,Image,Image) or "
                     "CrossCorrelation(Image,Image) ");
    const TImage &first = arguments.Image(0, "First argument to CrossCorrelation is not an image");
    const TImage &second = arguments.Image(1, "Second argument to CrossCorrelation is not an image");
    // The order of the operands matters: exchanging them would reverse the shift that scripts read
    // from the place of the maximum.
    GiveImage(arguments, 2, CrossCorrelate(first, second));
}

void AutoCorrelation(TScriptArguments &arguments)
{
    arguments.Expect(1, 2,
                     "Wrong number of arguments to AutoCorrelation(Image source,Image result) or "
                     "AutoCorrelation(Image source)");
    // AutoCorrelate works on the image it is given, so it gets a copy and the source of the script
    // keeps its pixels.
    TRef<TImage> image = arguments.CopyOfImage(0, "Argument %s to AutoCorrelation is not an image");
    AutoCorrelate(*image);
    GiveImage(arguments, 1, std::move(image));
}

void CorrelatePhases(TScriptArguments &arguments)
{
    arguments.Expect(
        2, 5, "Wrong number of arguments to PhaseCorrelate(Image,Image,[number],[number],[number]) ");
    const TImage &first = arguments.Image(0, "First argument %s to PhaseCorrelation is not an image");
    const TImage &second = arguments.Image(1, "Second argument %s to PhaseCorrelation is not an image");
    // The optional numbers are told apart by position alone, so a voltage can be passed only
    // together with a cutoff and a focus shift.
    const float cutoff = arguments.Number(2, 0.3f), focus = arguments.Number(3, 0);
    const float voltage = arguments.Number(4, 300);
    // The negated comparison also refuses NaN, for which voltage > 0 is false; a test for voltage
    // <= 0 would let it through to ElectronWavelength.
    if (!(voltage > 0))
        throw TScriptException{"The voltage must be a number above 0"};
    ScriptResult =
        PhaseCorrelation(first, second, cutoff, focus, float(ElectronWavelength(voltage)));
}

void DotProduct(TScriptArguments &arguments)
{
    arguments.Expect(
        2, 3, "Wrong number of arguments to DotProduct(Image,Image [,number normalize = false])");
    const TRef<TImage> first = arguments.CopyOfImage(0, "First argument to DotProduct is not an image");
    const TImage &second = arguments.Image(1, "Second argument to DotProduct is not an image");
    // Products are formed pixel by pixel, so both sides must agree before the call. 512 x 512
    // against 512 x 256 passes this test and fails the next one.
    if (first->width != second.width)
        throw TScriptException{"Images have different width"};
    if (first->height != second.height)
        throw TScriptException{"Images have different height"};
    ScriptResult = first->DotProduct(second, arguments.Flag(2));
}

// Keys are in lower case, and several may share a function: XCF reports its errors under the name
// DotProduct. The number equals the largest count that the function accepts, so both must be
// changed together.
const TScriptBuiltin kBuiltins[] = {
    {"convolute", 4, Convolute,
     "image Convolute(image first, image second [, image result] [, bool centered = 1])\n"
     "\tThe first image blurred by the second; not centered, it moves by half its size"},
    {"convolve", 4, Convolute,
     "image Convolve(image first, image second [, image result] [, bool centered = 1])\n"
     "\tThe first image blurred by the second; not centered, it moves by half its size"},
    {"crosscorrelation", 3, CrossCorrelation,
     "image CrossCorrelation(image first, image second [, image result])\n"
     "\tHow well two images fit at each shift. The maximum lies as far to the right of the middle as the\n"
     "\tsecond image lies to the right of the first, and as far above it as that lies below"},
    {"crosscorrelate", 3, CrossCorrelation,
     "image CrossCorrelate(image first, image second [, image result])\n"
     "\tAs CrossCorrelation"},
    {"correlate", 3, CrossCorrelation,
     "image Correlate(image first, image second [, image result])\n"
     "\tAs CrossCorrelation"},
    {"cc", 3, CrossCorrelation,
     "image CC(image first, image second [, image result])\n"
     "\tAs CrossCorrelation"},
    {"autocorrelation", 2, AutoCorrelation,
     "image AutoCorrelation(image source [, image result])\n\tCorrelation of an image with itself"},
    {"autocorrelate", 2, AutoCorrelation,
     "image AutoCorrelate(image source [, image result])\n\tCorrelation of an image with itself"},
    {"ac", 2, AutoCorrelation,
     "image AC(image source [, image result])\n\tCorrelation of an image with itself"},
    {"phasecorrelation", 5, CorrelatePhases,
     "image PhaseCorrelation(image first, image second [, number cutoff = 0.3 [, number focusShift = 0 [, number "
     "voltage = 300]]])\n"
     "\tCorrelation of the phases of two images up to a frequency: in 1/A, without calibration a part of the\n"
     "\thighest one. The difference in focus is in A, the voltage in kV. The maximum lies as that of\n"
     "\tCrossCorrelation"},
    {"phasecorrelate", 5, CorrelatePhases,
     "image PhaseCorrelate(image first, image second [, number cutoff = 0.3 [, number focusShift = 0 [, number "
     "voltage = 300]]])\n"
     "\tAs PhaseCorrelation"},
    {"dotproduct", 3, DotProduct,
     "number DotProduct(image first, image second [, bool normalize = 0])\n"
     "\tSum of the products of all pixels; normalized, of what lies above and below their means"},
    {"xcf", 3, DotProduct,
     "number XCF(image first, image second [, bool normalize = 0])\n"
     "\tAs DotProduct"},
};

} // namespace

std::span<const TScriptBuiltin> CorrelationBuiltins()
{
    return kBuiltins;
}
