/*
 * Turns the arguments of a script call into a function that changes one image, and holds a few
 * steps that work on an image directly. Each reader takes its values from the arguments first and
 * hands back a lambda with copies, so the arguments may be gone when the lambda runs. The
 * frequency filters also ask the owner whether it is a stack, since that decides the accepted
 * arguments and the unit of the cut-off. Changes of scale go through Calibrate.
 */
#include "script/imageoperations.h"

#include "processing/filters.h"
#include "processing/geometry.h"
#include "script/evaluator.h"

namespace {

/// The texts of images and of stacks differ.
void ExpectOne(TScriptArguments &arguments, const char *ofImage, const char *ofStack)
{
    arguments.Expect(1, arguments.owner->IsStack() ? ofStack : ofImage);
}

} // namespace

void Exp1(TImage &image)
{
    image.Exp();
    image -= 1;
}

void LogRaise(float raise, const QString &by)
{
    constexpr float kOfRounding = 1e-5f; // the quotient of two images may just miss 1
    // A raise of 0.25 reads "by 0.25" in the log, while 0.000004 lies under the limit and stays
    // silent.
    if (raise > kOfRounding)
        LogForLine("log has first raised all values " + by + ' ' + QString::number(raise, 'g', 3),
                   ": log10 and log2 take them as they are");
}

void TakeLog(TImage &image)
{
    LogRaise(image.Log());
}

void Calibrate(TImage &image, const TImageScale &scale)
{
    image.TakeScale(scale);
    image.ShowNews();
}

void SetPixelSize(TImage &image, float x, float y)
{
    // Written as a negation so that NaN fails too, as it compares false with 0. Infinity is above
    // 0 and needs its own test.
    if (!(x > 0 && y > 0) || std::isinf(x) || std::isinf(y))
        throw TScriptException{"The size of a pixel must be a number above 0"};
    // Starts from the present scale, so the unit and the other fields stay.
    TImageScale scale = image;
    scale.samplingX = x;
    scale.samplingY = y;
    Calibrate(image, scale);
}

void SetUnit(TImage &image, int code)
{
    if (code < kPixels || code > kPerElectronVolt)
        ScriptError("Units are numbers from 0 to 7");
    TImageScale scale = image;
    scale.unitCode = code;
    // The texts follow from unitCode, so they are renewed before the image takes the scale.
    scale.UpdateUnitStrings();
    Calibrate(image, scale);
}

TImageOperation Ceiling(TScriptArguments &arguments)
{
    ExpectOne(arguments, "Wrong number of arguments to 'ceiling(number x'",
              "Wrong number of arguments to 'ceiling(number max)'");
    return [max = arguments.Number(0)](TImage &image) { image.Ceiling(max); };
}

TImageOperation Floor(TScriptArguments &arguments)
{
    ExpectOne(arguments, "Wrong number of arguments to 'floor(number x'",
              "Wrong number of arguments to 'floor(number min)'");
    return [min = arguments.Number(0)](TImage &image) { image.Floor(min); };
}

TImageOperation Clip(TScriptArguments &arguments)
{
    arguments.Expect(2, "Wrong number of arguments to 'clip(number min, number max)'");
    return [min = arguments.Number(0), max = arguments.Number(1)](TImage &image) { image.Clip(min, max); };
}

TImageOperation Power(TScriptArguments &arguments)
{
    arguments.Expect(1, "Wrong number of arguments to 'pow(number power)'");
    return [exponent = arguments.Number(0)](TImage &image) { image.Pow(exponent); };
}

// --- filters

float CutoffInUnits(const TImage &image, float value)
{
    if (!image.CountsPixels())
        return value;
    // Only a hint, since the value is used as given: 0.2 means a fifth of one pixel here, not a
    // fifth of the highest frequency.
    if (value > 0 && value < 1)
        LogForLine("The cut-off lies below one pixel of the transform",
                   ": lowpassfilter(a, 0.2) and its kin take a part of the highest frequency");
    return value * PixelFrequency(image);
}

TImageOperation HighPass(TScriptArguments &arguments)
{
    const bool ofStack = arguments.owner->IsStack();
    if (ofStack)
        arguments.Expect(1, 10,
                         "ImageStack function AnnularHighpassFilter(number frequencyCutoff [,number edgeWidth = 0]"
                         "[ ,bool keepMean=1]) must have at least one argument");
    else
        arguments.Expect(1, 2, "Wrong number of arguments to 'AnnularHighPassFilter(number x,[number y])'");
    // An image takes two arguments at most, so no third is read for it and the flag is false. For
    // a stack a missing third means true.
    const bool keepsMean = ofStack && arguments.Flag(2, true);
    // CutoffInUnits runs within the lambda because the calibration is that of the image at hand.
    // The edge is read as a whole number and passed on without conversion.
    return [=, cutoff = arguments.Number(0), edge = float(arguments.Int(1, 0))](TImage &image) {
        AnnularHighPassFilter(image, ofStack ? cutoff : CutoffInUnits(image, cutoff), edge, keepsMean);
    };
}

TImageOperation LowPass(TScriptArguments &arguments)
{
    const bool ofStack = arguments.owner->IsStack();
    if (ofStack)
        arguments.Expect(1, 10,
                         "ImageStack function AnnularLowpassFilter(number frequencyCutoff [,number edgeWidth = 0]) "
                         "must have at least one argument");
    else
        arguments.Expect(1, 2, "Wrong number of arguments to 'AnnularLowPassFilter(number x., [number y])'");
    return [=, cutoff = arguments.Number(0), edge = float(arguments.Int(1, 0))](TImage &image) {
        AnnularLowPassFilter(image, ofStack ? cutoff : CutoffInUnits(image, cutoff), edge);
    };
}

TImageOperation BackgroundFilter(TScriptArguments &arguments)
{
    // No count is checked here: without an argument the strength is 1.
    return [strength = arguments.Number(0, 1)](TImage &image) { SubtractBackground(image, strength); };
}

TImageOperation NoiseFilter(TScriptArguments &arguments)
{
    return [strength = arguments.Number(0, 1)](TImage &image) { WienerFilter(image, strength); };
}

TImageOperation Turn(TScriptArguments &arguments)
{
    arguments.Expect(1, 10, "Wrong number of arguments to 'Rotate(number degrees [clockwise])'");
    return [degrees = arguments.Number(0)](TImage &image) { Rotate(image, degrees); };
}
