/*
 * Computes extremes, moments, medians, histograms and a comparison of images, and passes the
 * results to the script through ScriptResult or through output arguments. Functions that accept
 * part of an image first cut it out and then measure the piece as a whole, choosing a real or
 * complex result by the kind of pixels. Largest and smallest values share one implementation,
 * steered by a description of what differs. The numerical work is left to TArray, TImage and the
 * processing functions; the handlers here sort out arguments, messages and kinds of result.
 */
#include "core/sorting.h"
#include "processing/chisquare.h"
#include "processing/extremes.h"
#include "processing/histogram.h"
#include "script/builtins/builtin.h"

#include <algorithm>

// What images, parts of them and lists of numbers measure.

namespace {

/// The pixels inside the rectangle "top, left, bottom, right" behind the image, or all of them.
TArray MeasuredPixels(TScriptArguments &arguments, const TImage &image)
{
    // A part is cut out only if all four edges are there; with fewer arguments the whole image is
    // measured.
    if (arguments.Count() < 5)
        return image.array;
    // Edges beyond the image are moved to its border instead of being refused. For an image 100
    // wide and 80 high, the edges -5, 10, 200, 40 become top 0, left 10, bottom 80, right 40.
    const int top = std::max(arguments.Int(1), 0), left = std::max(arguments.Int(2), 0);
    const int bottom = std::min(arguments.Int(3), image.height), right = std::min(arguments.Int(4), image.width);
    // Tested after the clamping, so a rectangle that lies wholly outside the image ends here too.
    // Equal edges count as empty, which means that bottom and right lie just past the last pixel.
    if (top >= bottom || left >= right)
        throw TScriptException{"There are no pixels in this part of the image"};
    // Mind the order: scripts give top before left, IRect takes left before top.
    return TImage(image, IRect(left, top, right, bottom)).array;
}

/// One number of real images, and one for each part of complex ones.
template<typename TValue>
void GiveMeasure(TScriptArguments &arguments, const char *wrongType, TValue (TArray::*measure)(const DRect &) const,
                 std::complex<float> (TArray::*ofParts)(const DRect &) const)
{
    // The part is already cut out here, which is why both measures below get only a default
    // rectangle. TValue lets measures that return different types of number share this function.
    const TArray pixels = MeasuredPixels(arguments, ImageOrThrow(arguments, 0, wrongType));
    if (pixels.isComplex)
        ScriptResult = (pixels.*ofParts)({});
    else
        ScriptResult = (pixels.*measure)({});
}

// --- extremes

/// What differs between the functions for the largest and the smallest value.
struct TExtreme {
    const char *wrongCount, *wrongType, *wrongCombination;
    // Has to be a strict comparison, so that among equal values the first one stays.
    bool (*isFirst)(double, double);
    float (TArray::*ofArray)(const DRect &) const;
    std::complex<float> (TArray::*ofParts)(const DRect &) const;
    // Not a const member, unlike the measures above, so the caller needs an image it may change.
    float (TArray::*withPosition)(int &, int &);
    TRef<TImage> (*ofImages)(const TImage &, const TImage &);
};

// This object and the next are template arguments of Extreme, so they must keep static storage. A
// new member in TExtreme has to be filled in both, in the same order.
const TExtreme kLargest{"Wrong number of arguments to max",
                        "Argument %s to Max is not an image",
                        "Max takes one image, two images, or numbers. Floor raises the values of an image to a number",
                        [](double a, double b) { return a > b; },
                        &TArray::Max,
                        &TArray::ComplexMax,
                        &TArray::MaxWithPosition,
                        LargerOfBoth};
const TExtreme kSmallest{"Wrong number of arguments to min",
                         "Argument %s to Min is not an image",
                         "Min takes one image, two images, or numbers. Ceiling lowers the values of an image to a number",
                         [](double a, double b) { return a < b; },
                         &TArray::Min,
                         &TArray::ComplexMin,
                         &TArray::MinWithPosition,
                         SmallerOfBoth};

// Needs at least one argument, since the first is the starting value. The callers see to that:
// Extreme refuses an empty call, and Maximum and Minimum ask for two to ten.
void GiveExtremeOfNumbers(TScriptArguments &arguments, const TExtreme &extreme)
{
    int found = 0;
    double value = VariableToDouble(arguments[0]);
    for (int i = 1; i < arguments.Count(); ++i) {
        const double next = VariableToDouble(arguments[i]);
        // For max(3, 7, 7) found becomes 1 and stays there, as 7 is not larger than 7. A NaN loses
        // each comparison, so it is passed over in a later place but remains the result if it
        // comes first.
        if (extreme.isFirst(next, value)) {
            found = i;
            value = next;
        }
    }
    // Hands over the winning argument itself and not its double, which served only for comparing.
    // This is why the index is kept along with the value.
    TakeNumber(ScriptResult, arguments[found]);
}

void GiveExtremeWithPosition(TScriptArguments &arguments, const TExtreme &extreme)
{
    TImage &image = ImageOrThrow(arguments, 0, extreme.wrongType);
    int x = 0, y = 0;
    // Fills x and y by reference, so it has to run before the two outputs are set.
    const float value = (image.array.*extreme.withPosition)(x, y);
    arguments.SetOutput(1, float(x));
    arguments.SetOutput(2, float(y));
    ScriptResult = value;
}

/// Of an image or a part of it, also with the position; of two images, pixel by pixel; of
/// numbers.
template<const TExtreme &extreme>
void Extreme(TScriptArguments &arguments)
{
    // The count is looked at first, then the kinds of the arguments. One argument, or five with
    // the edges of a rectangle, goes the way of the other measures.
    const int count = arguments.Count();
    if (count == 0 || count == 4)
        throw TScriptException{extreme.wrongCount};
    if (count == 1 || count == 5)
        return GiveMeasure(arguments, extreme.wrongType, extreme.ofArray, extreme.ofParts);
    // Tells the remaining calls apart: max(3, 7) has 2 numbers of 2 and gives 7, max(img, x, y)
    // has 2 of 3 and asks for the position, and max(a, b) with two images has none. The variables
    // for the position must therefore already hold numbers.
    int numbers = 0;
    for (int i = 0; i < count; ++i)
        numbers += arguments[i].IsNumber();
    if (numbers == count)
        GiveExtremeOfNumbers(arguments, extreme);
    else if (count == 3 && numbers == 2 && arguments[0].IsImage())
        GiveExtremeWithPosition(arguments, extreme);
    else if (count == 2 && arguments[0].IsImage() && arguments[1].IsImage())
        ScriptResult = extreme.ofImages(ImageOrThrow(arguments, 0, "", "Image %s does not exist"),
                                        ImageOrThrow(arguments, 1, "", "Image %s does not exist"));
    else
        throw TScriptException{extreme.wrongCombination};
}

void Maximum(TScriptArguments &arguments)
{
    // Goes straight to the comparison of numbers, without the forms for images that Extreme
    // offers.
    arguments.Expect(2, 10, "Wrong number of arguments to Maximum");
    GiveExtremeOfNumbers(arguments, kLargest);
}

void Minimum(TScriptArguments &arguments)
{
    arguments.Expect(2, 10, "Wrong number of arguments to Minimum");
    GiveExtremeOfNumbers(arguments, kSmallest);
}

// --- moments

void Mean(TScriptArguments &arguments)
{
    arguments.Expect(1, 5, "Wrong number of arguments to Mean(image)");
    GiveMeasure(arguments, "Argument %s to Mean is not an image", &TArray::Mean, &TArray::ComplexMean);
}

void Sigma(TScriptArguments &arguments)
{
    arguments.Expect(1, 5, "Wrong number of arguments to Sigma");
    GiveMeasure(arguments, "Argument %s to Sigma is not an image", &TArray::Sigma, &TArray::ComplexSigma);
}

void RootMeanSquare(TScriptArguments &arguments)
{
    arguments.Expect(1, "Wrong number of arguments to RMS");
    GiveMeasure(arguments, "Argument %s to RMS is not an image", &TArray::RMS, &TArray::ComplexRMS);
}

void Variance(TScriptArguments &arguments)
{
    arguments.Expect(1, "Wrong number of arguments to Variance");
    // Takes the whole image, without a rectangle. Sigma is rounded to float before it is squared,
    // so a deviation of 3 gives 9 in single precision.
    const auto sigma = float(arguments.Image(0, "Argument %s to Variance is not an image").array.Sigma({}));
    ScriptResult = sigma * sigma;
}

void Sum(TScriptArguments &arguments)
{
    arguments.Expect(1, 5, "Wrong number of arguments to Sum");
    // The sum is the mean times the number of pixels: four pixels with a mean of 2.5 give 10. The
    // count must come from the part that was cut out, not from the image.
    const TArray pixels = MeasuredPixels(arguments, ImageOrThrow(arguments, 0, "Argument %s to Sum is not an image"));
    if (pixels.isComplex)
        ScriptResult = std::complex<float>(std::complex<double>(pixels.ComplexMean()) * double(pixels.count));
    else
        ScriptResult = pixels.Mean({}) * pixels.count;
}

void VectorLength(TScriptArguments &arguments)
{
    arguments.Expect(1, "Wrong number of arguments to VectorLength");
    // Has no form for a part of the image and makes no difference here between real and complex
    // pixels.
    ScriptResult = arguments.Image(0, "Argument %s to VectorLength is not an image").array.Norm();
}

void Median(TScriptArguments &arguments)
{
    arguments.Expect(1, 16, "Wrong number of arguments to Median(image) or Median(number, number ...)");
    // The first argument alone decides: if it is a number, all others are read as numbers too.
    if (!arguments[0].IsNumber()) {
        const TImage &image = arguments.Image(0, "Argument %s to Median is not an image or a number");
        // The flag is read only if there are exactly two arguments; otherwise zeros count like
        // other values.
        ScriptResult = image.array.Median(arguments.Count() == 2 && arguments.Flag(1));
        return;
    }
    // The values are narrowed to float, so numbers that differ only beyond single precision become
    // equal.
    std::vector<float> numbers;
    for (int i = 0; i < arguments.Count(); ++i)
        numbers.push_back(arguments.Number(i));
    ScriptResult = MedianOfFloats(numbers.data(), qint64(numbers.size()), false);
}

void CenterOfMass(TScriptArguments &arguments)
{
    arguments.Expect(3, "Wrong number of arguments to 'CenterOfMass(image,number,number)'");
    float x = 0, y = 0;
    // Works on a copy, so whatever the calculation does to its image, the script's own stays as it
    // was. The results leave through arguments 1 and 2, and ScriptResult is not set.
    arguments.CopyOfImage(0, "Argument %s to CenterOfMass is not an image")->CenterOfMass(x, y);
    arguments.SetOutput(1, x);
    arguments.SetOutput(2, y);
}

// --- histograms

/// None after a message.
TRef<TImage> HistogramOf(TScriptArguments &arguments)
{
    // Shared by the function that shows a histogram and the one that returns its data.
    arguments.Expect(2, 4,
                     "Wrong number of arguments to Histogram(Image img,number numberOfBins [ , number min , "
                     "number max] ) ");
    const TImage &image = arguments.Image(0, "First argument to Histogram is not an image");
    if (!arguments[1].IsNumber())
        arguments.WrongType(1, "Second argument to Histogram is not a number");
    // Comes before the range is determined, because Min and Max below give one real number, which
    // does not describe complex pixels.
    if (image.isComplex)
        arguments.WrongType(0, "The Image %s must be real");
    const int bins = arguments.Int(1);
    // The sum is formed in 64 bits, since 2147483647 bins plus 1 would overflow an int. Raising
    // the count to at least 1 affects only this size check; HistogramData gets the number as the
    // script gave it.
    CheckNewSize(qint64(std::max(bins, 1)) + 1, 1, 4); // a count and two floats each
    // Each limit falls back on the image separately, so a script may give the minimum alone. The
    // image is searched only for a limit that is missing.
    const float minimum = arguments.Count() > 2 ? arguments.Number(2) : image.array.Min({});
    const float maximum = arguments.Count() > 3 ? arguments.Number(3) : image.array.Max({});
    return HistogramData(image, bins, minimum, maximum);
}

void ShowHistogram(TScriptArguments &arguments)
{
    const TRef<TImage> histogram = HistogramOf(arguments);
    // An empty reference means there is nothing to show, and using it below would follow a null
    // pointer.
    if (!histogram)
        return;
    histogram->SetName("Histogram of " + arguments.Name(0));
    histogram->Show();
}

void GiveHistogram(TScriptArguments &arguments)
{
    ScriptResult = HistogramOf(arguments);
}

void CompareImages(TScriptArguments &arguments)
{
    arguments.Expect(2, 3, "Wrong number of arguments to ChiSquare(Image,Image [,Image])");
    const TImage &first = arguments.Image(0, "First argument to ChiSquare is not an image");
    const TImage &second = arguments.Image(1, "Second argument to ChiSquare is not an image");
    // A null pointer stands for "no errors given", which ImageChiSquare has to tell from an image
    // of errors.
    const TImage *const errors = arguments.Count() > 2 ? &arguments.Image(2) : nullptr;
    // If no difference comes back, ScriptResult is left untouched instead of being set to a number
    // that looks like a measurement.
    if (const std::optional<double> difference = ImageChiSquare(first, second, errors))
        ScriptResult = float(*difference);
}

// The names stdv and sigma share one handler, so messages speak of Sigma for both. Where a handler
// checks its own count with Expect, a changed limit has to be changed there and here.
const TScriptBuiltin kBuiltins[] = {
    {"max", 5, Extreme<kLargest>,
     "number Max(image source [, number top, number left, number bottom, number right])\n"
     "\tLargest value of an image or a part of it, of an image with its place in two variables, of up to 5\n"
     "\tnumbers, or of two images pixel by pixel"},
    {"min", 5, Extreme<kSmallest>,
     "number Min(image source [, number top, number left, number bottom, number right])\n"
     "\tSmallest value of an image or a part of it, of an image with its place in two variables, of up to 5\n"
     "\tnumbers, or of two images pixel by pixel"},
    {"maximum", 10, Maximum,
     "number Maximum(number first, number second, ...)\n\tLargest of up to 10 numbers"},
    {"minimum", 10, Minimum,
     "number Minimum(number first, number second, ...)\n\tSmallest of up to 10 numbers"},
    {"mean", 5, Mean,
     "number Mean(image source [, number top, number left, number bottom, number right])\n"
     "\tMean value of an image or of a part of it"},
    {"sigma", 5, Sigma,
     "number Sigma(image source [, number top, number left, number bottom, number right])\n"
     "\tStandard deviation of an image or of a part of it"},
    {"stdv", 5, Sigma,
     "number Stdv(image source [, number top, number left, number bottom, number right])\n"
     "\tStandard deviation of an image or of a part of it"},
    {"variance", 1, Variance,
     "number Variance(image source)\n\tSquare of the standard deviation"},
    {"rms", 1, RootMeanSquare,
     "number RMS(image source)\n\tRoot of the mean square"},
    {"sum", 5, Sum,
     "number Sum(image source [, number top, number left, number bottom, number right])\n"
     "\tSum of all pixels of an image or of a part of it"},
    {"vectorlength", 1, VectorLength,
     "number VectorLength(image source)\n\tRoot of the sum of the squares of all pixels"},
    {"median", 16, Median,
     "number Median(image source [, bool ignoreZeros = 0])\n\tMedian of an image, or of up to 16 numbers"},
    {"centerofmass", 3, CenterOfMass,
     "void CenterOfMass(image source, number x, number y)\n\tGives the center of mass in x and y", kNoArgument},
    {"histogram", 4, ShowHistogram,
     "void Histogram(image source, number bins [, number min [, number max]])\n"
     "\tShows how often each value occurs, over the range of the image unless another one is given",
     kNoArgument},
    {"histogramdata", 4, GiveHistogram,
     "image HistogramData(image source, number bins [, number min [, number max]])\n"
     "\tHow often each value occurs: complex pixels with the left edge of a bin as real and the count as\n"
     "\timaginary part. Without min and max over the range of the image"},
    {"chisquare", 3, CompareImages,
     "number ChiSquare(image first, image second [, image error])\n"
     "\tMean square of the deviation between two images, once the first has got the mean and the standard\n"
     "\tdeviation of the second, so that brightness and contrast do not count. In units of the error of each\n"
     "\tpixel, or of a tenth of the standard deviation"},
};

} // namespace

std::span<const TScriptBuiltin> StatisticsBuiltins()
{
    // A view of the static table, not a copy, and therefore valid for as long as the program runs.
    return kBuiltins;
}
