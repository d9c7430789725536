/*
 * Lets scripts turn, resize, convert and warp images, and make new ones from formulas. The usual
 * path is to check the count of arguments, then to hand a change to GiveChanged or ChangeInPlace,
 * or to build a new image and put it into ScriptResult. Numbers for such a change are read into
 * the captures of a lambda, so the arguments are done with before the image is touched. The table
 * at the end ties the script names to the functions, some of which have several names.
 */
#include "processing/geometry.h"

#include "core/pictureorder.h"
#include "core/pixelloops.h"
#include "core/spiral.h"
#include "script/builtins/builtin.h"
#include "script/builtins/imagechanges.h"
#include "script/imagevalues.h"
#include "script/refresh.h"
#include "volumes/volumegeometry.h"

#include <algorithm>
#include <cmath>

// Images turned, cut, resampled, and made by formulas.

namespace {

// --- turns

void FlipHorizontalOf(TScriptArguments &arguments)
{
    // The change needs no numbers, so the function FlipHorizontal is passed by name, without a
    // lambda. The next three functions do the same with theirs.
    arguments.Expect(1, "Wrong number of arguments to FlipHorizontal");
    GiveChanged(arguments, "Argument %s to FlipHorizontal is not an image", "FlipHorizontal", FlipHorizontal);
}

void FlipVerticalOf(TScriptArguments &arguments)
{
    arguments.Expect(1, "Wrong number of arguments to FlipVertical");
    GiveChanged(arguments, "Argument %s to FlipVerical is not an image", "FlipVertical", FlipVertical);
}

void RotateLeftOf(TScriptArguments &arguments)
{
    arguments.Expect(1, "Wrong number of arguments to RotateLeft");
    GiveChanged(arguments, "Argument %s to RotateLeft is not an image", "RortateLeft", RotateLeft);
}

void RotateRightOf(TScriptArguments &arguments)
{
    arguments.Expect(1, "Wrong number of arguments to RotateRight");
    GiveChanged(arguments, "Argument %s to RotateRight is not an image", "RorateRight", RotateRight);
}

/// As the result or, when there is a third argument, in that variable, whose window follows.
void RotateBy(TScriptArguments &arguments)
{
    arguments.Expect(2, 3, "Wrong number of arguments to Rotate(Image source, number angle, [image result])");
    const bool hasOutput = arguments.Count() == 3;
    // Tested before the image is turned, so a wrong third argument costs no work and changes
    // nothing.
    if (hasOutput && !arguments[2].IsImage())
        arguments.WrongType(2, "Third argument %s to Rotate is not an image");
    GiveChanged(arguments, "Argument %s to Rotate is not an image", hasOutput ? "Rotate" : nullptr,
                [degrees = arguments.Number(1)](TImage &image) { Rotate(image, degrees); });
    // GiveChanged has left its image in ScriptResult. The exchange takes it out and leaves
    // ScriptResult empty, so a call with an output variable has no value of its own.
    if (hasOutput)
        AssignVariable(arguments.Output(2), std::exchange(ScriptResult, {}));
}

/// Without a distance in place, by half the size.
void ShiftOrigin(TScriptArguments &arguments)
{
    // Takes one argument or three, and the two differ in more than the distance: with one the
    // image itself is changed, with three the shifted image is the result. The names shiftorigin,
    // shift and shiftcenter all lead here and share these texts.
    static const char *const wrongCount = "Wrong number of arguments to ShiftOrigin/ShiftCenter";
    static const char *const wrongType = "Argument %s to ShiftOrigin is not an image";
    arguments.Expect(1, 3, wrongCount);
    // Stands before the second check of the count, so two arguments with a wrong first one give
    // the message about the type.
    ImageOrThrow(arguments, 0, wrongType);
    if (arguments.Count() == 1)
        return ChangeInPlace(arguments, wrongType, "ShiftOrigin", [](TImage &image) {
            // The halves are whole numbers: a width of 256 moves by 128, one of 5 by 2. With an
            // odd size a second call does not bring the image back, as 2 + 2 is 4 and not 5.
            image.Shift(float(image.width / 2), float(image.height / 2));
            DropDrawnObjects(image);
        });
    // The range from 1 to 3 above lets two arguments through; this call turns them down.
    arguments.Expect(3, wrongCount);
    GiveChanged(arguments, wrongType, "ShiftOrigin",
                [x = arguments.Number(1), y = arguments.Number(2)](TImage &image) { image.Shift(x, y); });
}

// --- sizes

void ScaleTo(TScriptArguments &arguments)
{
    arguments.Expect(3, "Wrong number of arguments to Scale");
    // The numbers are percentages for each axis, so 50 and 100 halve the width and keep the
    // height.
    GiveChanged(arguments, "Argument %s to Scale is not an image", "Scale",
                [x = arguments.Number(1), y = arguments.Number(2)](TImage &image) { Scale(image, x, y); });
}

void Resize(TScriptArguments &arguments)
{
    arguments.Expect(3, "Wrong number of arguments to 'resize(image,number,number)'");
    // Rounded to whole pixels and checked before ChangeInPlace runs, so a size that is refused
    // leaves the image as it was.
    const int width = arguments.Rounded(1), height = arguments.Rounded(2);
    CheckNewSize(width, height);
    ChangeInPlace(arguments, "Argument %s to ReSize is not an image", "ReSize",
                  [=](TImage &image) { image.Resize(width, height); });
}

void Bin(TScriptArguments &arguments)
{
    arguments.Expect(2, "Wrong number of arguments to BinImage(int n)");
    GiveChanged(arguments, "Argument %s to BinImage is not an image", "BinImage",
                [n = arguments.Int(1)](TImage &image) { BinImage(image, n); });
}

void OversampleBy(TScriptArguments &arguments)
{
    arguments.Expect(2, "Wrong number of arguments to Oversample(image,number)");
    GiveChanged(arguments, "Argument %s to Oversample is not an image", nullptr,
                [factor = arguments.Int(1)](TImage &image) { Oversample(image, factor); });
}

void Repeat(TScriptArguments &arguments)
{
    arguments.Expect(3, "Wrong number of arguments to Repeat");
    static const char *const wrongType = "Argument %s to Repeat is not an image";
    // Looked up ahead of the change because the size to check depends on that of the source.
    const TImage &source = ImageOrThrow(arguments, 0, wrongType);
    const int nx = arguments.Rounded(1), ny = arguments.Rounded(2);
    // Multiplied in 64 bits: a width of 4096 repeated 1000000 times makes 4096000000, more than
    // the 2147483647 that an int can hold, and an overflowed product could slip through the check.
    CheckNewSize(qint64(source.width) * nx, qint64(source.height) * ny);
    GiveChanged(arguments, wrongType, "Repeat", [=](TImage &image) { image.Repeat(nx, ny); });
}

void ExtractPart(TScriptArguments &arguments)
{
    arguments.Expect(5, "Wrong number of arguments to Extract(image,number,number,number,number)");
    if (arguments[0].type != kImageType)
        throw TScriptException{"Extract: First argument must be a source image"};
    for (int i = 1; i < 5; ++i)
        if (arguments[i].type != kNumberType)
            throw TScriptException{"Extract: Arguments 2-5 must be numbers"};
    // A variable can be of the image type and yet hold no image, so the test of the type is not
    // enough.
    if (!arguments[0].HasObject())
        throw TScriptException{"Extract: source image does not exist"};
    // The middle is read as Number and may lie between pixels; width and height are read as whole
    // numbers.
    TRef<TImage> part =
        Extract(arguments.Image(0), arguments.Number(1), arguments.Number(2), arguments.Int(3), arguments.Int(4));
    // Extract gives an empty reference when the part reaches beyond the source. It is turned into
    // an error here, so that the script never receives it as an image.
    if (!part)
        throw TScriptException{"Extract: Extraction region is not within the bounds of the image"};
    ScriptResult = std::move(part);
}

void SetSampling(TScriptArguments &arguments)
{
    arguments.Expect(2,
                     "Wrong number of arguments to 'AdjustSampling(image,number)' or 'AdjustSampling(image3d,number)'");
    // Volumes take a path of their own: resampled in place, then shown anew by RefreshShown. The
    // return keeps them from the image path below.
    if (arguments[0].IsVolume()) {
        TImage3D &volume = arguments.VolumeInPlace(0, TScriptArguments::kNoVolume, "The Image3D %s does not exist");
        ResampleToSampling(volume, arguments.Number(1));
        return RefreshShown(volume);
    }
    ChangeInPlace(arguments, "Argument %s to AdjustSampling is not of type Image or Image3D", nullptr,
                  [sampling = arguments.Number(1)](TImage &image) { AdjustSampling(image, sampling); });
}

// --- other coordinates

/// Of an image of that type, or of a complex number. Anything else has no image.
void Convert(TScriptArguments &arguments, const char *function, void (TImage::*ofImage)(),
             std::complex<float> (*ofNumber)(std::complex<float>))
{
    // Chooses by the type of the first argument. The member function and ofNumber have to describe
    // the same mapping, or a script function would mean one thing for images and another for
    // numbers. Other types, plain real numbers among them, give an empty image and no error.
    if (arguments[0].type == kComplexType)
        ScriptResult = ofNumber(VariableToComplex(arguments[0]));
    else if (arguments[0].type == kImageType)
        GiveChanged(arguments, TScriptArguments::kNoImage, function, ofImage);
    else
        ScriptResult = TRef<TImage>();
}

void RequireRealPicture(TScriptArguments &arguments, const char *function)
{
    // A null image passes, so complex numbers can go on to Convert. If an image is both one row
    // high and complex, the message names the 1D image.
    const TImage *const image = arguments[0].Image();
    if (image && (image->height == 1 || image->isComplex))
        throw TScriptException{QString(function) + " is not implemented on a "
                               + (image->height == 1 ? "1D Image" : "Complex Image")};
}

void ToPolar(TScriptArguments &arguments)
{
    arguments.Expect(1, "Wrong number of arguments to polar(image)");
    // The result holds the modulus as its real part and the angle in radians, from -pi to pi, as
    // its imaginary part: 3+4i becomes 5 and about 0.927.
    Convert(arguments, "Polar", &TImage::Polar,
            [](std::complex<float> z) { return std::complex<float>(std::abs(z), std::arg(z)); });
}

void ToRect(TScriptArguments &arguments)
{
    arguments.Expect(1, "Wrong number of arguments to rect(image)");
    // Undoes ToPolar, reading the real part as modulus and the imaginary part as angle: 5 and
    // 0.927 give 5 * cos(0.927) = 3 and 5 * sin(0.927) = 4, rounded.
    Convert(arguments, "TRect", &TImage::Rect, [](std::complex<float> z) {
        return std::complex<float>(z.real() * std::cos(z.imag()), z.real() * std::sin(z.imag()));
    });
}

void ToLogPolar(TScriptArguments &arguments)
{
    arguments.Expect(1, "Wrong number of arguments to LogPolar(image)");
    RequireRealPicture(arguments, "LogPolar");
    // As ToPolar, but with the natural logarithm of the modulus: 3+4i becomes about 1.609 and
    // 0.927. Zero gives minus infinity and the angle 0.
    Convert(arguments, "LogPolar", &TImage::LogPolar,
            [](std::complex<float> z) { return std::complex<float>(std::log(std::abs(z)), std::arg(z)); });
}

void ToLogRect(TScriptArguments &arguments)
{
    arguments.Expect(1, "Wrong number of arguments to LogRect(image)");
    RequireRealPicture(arguments, "LogRect");
    Convert(arguments, "LogRect", &TImage::LogRect, [](std::complex<float> z) {
        // Undoes the logarithm: 1.609 becomes 5 again, and minus infinity becomes 0, so zero
        // survives the way there and back.
        const float modulus = std::exp(z.real());
        return std::complex<float>(modulus * std::cos(z.imag()), modulus * std::sin(z.imag()));
    });
}

// --- warping

/// The places along one axis: an image of them, or one number for all pixels.
TArray PlacesIn(TScriptArguments &arguments, int i, const TImage &source)
{
    if (arguments[i].IsImage())
        return arguments.Image(i).array;
    // A number is spread over an array as large as the source, so Warp gets two maps in either
    // case. With 0 for y, for example, every pixel has 0 as its place along y.
    TArray places(source.width, source.height, TArray::kReal);
    places = arguments.Number(i);
    return places;
}

/// The result has the size of the image that it is assigned to.
void WarpBy(TScriptArguments &arguments)
{
    arguments.Expect(3, 4, "Wrong number of arguments to Warp(Image,image,image)");
    // This size is shared state that has to be set before the call. QSize counts as empty when
    // either side is 0 or less, and then there is no size to give the result.
    if (ImageExpressionSize.isEmpty())
        throw TScriptException{"Unknown Image Dimensions"};
    const TImage &source = arguments.Image(0, "First argument %s to Warp is not an image");
    ScriptResult = Warp(source, PlacesIn(arguments, 1, source), PlacesIn(arguments, 2, source),
                        ImageExpressionSize.width(), ImageExpressionSize.height(), arguments.Int(3, 0));
}

// --- images of formulas

/// Fills a new image with function(x, y), counted from its middle.
template<typename TFunction>
void GiveFormula(TScriptArguments &arguments, const TFunction &function)
{
    // Reads the size from arguments 0 and 1, which the functions that use it must therefore keep
    // for width and height.
    const int width = arguments.Int(0), height = arguments.Int(1);
    CheckNewSize(width, height);
    // The pixels have no value yet, so the loop has to write each of them.
    TArray values = TArray::Unfilled(width, height, TArray::kReal);
    // Write is called once, when the lambda is made, and not for each pixel. Each step writes only
    // pixel i.
    ForEachElement(values.count, [=, pixels = values.Write()](qint64 i) {
        // Pixels are counted row by row, so i % width is the column and i / width the row. In 4 by
        // 4 pixels, i = 6 is column 2 of row 1 and gives x = 0, y = -1. The middle is half the
        // size rounded down: x runs from -2 to 1 for a width of 4, and from -2 to 2 for 5.
        pixels[i] = float(function(double(i % width - width / 2), double(i / width - height / 2)));
    });
    ScriptResult = TRef<TImage>::Adopt(new TImage(std::move(values), 90));
}

// Protects the divisions by the squared width in Gaussian and Lorentzian. Written as !(width > 0),
// the test refuses NaN too, which width <= 0 would let through.
float WidthAboveZero(TScriptArguments &arguments, int i)
{
    const float width = arguments.Number(i);
    if (!(width > 0))
        throw TScriptException{"The width must be above 0"};
    return width;
}

void Gaussian(TScriptArguments &arguments)
{
    arguments.Expect(3, "Wrong number of arguments to Gaussian(number width, number height, number sigma");
    // std::pow works in double here, so a tiny width such as 1e-30 gives 1e-60, where a float
    // would fall to 0 and spoil the division.
    const double square = std::pow(WidthAboveZero(arguments, 2), 2);
    GiveFormula(arguments, [square](double x, double y) {
        const double distance = x * x + y * y;
        // Beyond 5 widths, 25 in squares, the value is set to 0 without calling exp; it would be
        // below exp(-25), about 1.4e-11. With a sigma of 10, a pixel 10 away from the middle gets
        // exp(-1), about 0.368, and those further out than 50 get 0.
        return distance > 25 * square ? 0 : std::exp(-distance / square);
    });
}

void Lorentzian(TScriptArguments &arguments)
{
    arguments.Expect(3, "Wrong number of arguments to Lorentzian(number width, number height, number gamma");
    const double square = std::pow(WidthAboveZero(arguments, 2), 2);
    // Has no cut-off, unlike the Gaussian, as it falls off slowly: 1 in the middle and 2 to the
    // power -1.5, about 0.354, at the distance gamma.
    GiveFormula(arguments, [square](double x, double y) { return std::pow((x * x + y * y) / square + 1, -1.5); });
}

void Grid(TScriptArguments &arguments)
{
    arguments.Expect(2, 4,
                     "Wrong number of arguments to Grid(number width,number height, [number spacingX=16 , [number "
                     "spacingY =16]])");
    const int width = arguments.Int(0), height = arguments.Int(1);
    // Kept in 64 bits, as are the loop counters, because adding a step close to the largest int
    // would overflow an int.
    const qint64 stepX = arguments.Int(2, 16), stepY = arguments.Int(3, 16);
    CheckNewSize(width, height);
    // A step of 0 would keep the loops below from ever ending.
    if (stepX < 1 || stepY < 1)
        throw TScriptException{"The points of a grid are at least one pixel apart"};
    const auto grid = TRef<TImage>::Adopt(new TImage(width, height));
    // The first point lies half a step from the edge: with a step of 16 and a width of 64, x is 8,
    // 24, 40 and 56. A step of 1 starts at 0 and sets each pixel. If half a step reaches the width
    // or height, there are no points.
    for (qint64 y = stepY / 2; y < height; y += stepY)
        for (qint64 x = stepX / 2; x < width; x += stepX)
            grid->SetPixel(int(x), int(y), 1);
    ScriptResult = grid;
}

/// The pixels around a point from the inside out, as x and y of each: all, or those where
/// an image exceeds a threshold.
void Spiral(TScriptArguments &arguments)
{
    arguments.Expect(1, 3, "Wrong number of arguments to Spiral(number radius)");
    // The range above lets two arguments through, but an image without a threshold is not
    // accepted, so this call turns them down.
    if (arguments.Count() == 2)
        arguments.Expect(1, "Wrong number of arguments to Spiral(number radius)");
    if (arguments[0].type != kNumberType)
        throw TScriptException{"The radius must be a number"};
    // Three arguments of the wrong types give an empty image and no error, even if the radius is
    // out of range, as that is tested later.
    if (arguments.Count() == 3 && !(arguments[1].type == kImageType && arguments[2].IsNumber())) {
        ScriptResult = TRef<TImage>();
        return;
    }
    constexpr int kLargest = 1000; // the time grows with the third power
    const int radius = arguments.Int(0);
    // Checked before the spiral is made, since the work is done in its constructor.
    if (radius < 1 || radius > kLargest)
        throw TScriptException{QString("The radius of a spiral lies between 1 and %1").arg(kLargest)};
    const TSpiral spiral = arguments.Count() == 1 ? TSpiral(radius)
                                                  : TSpiral(radius, Picture(arguments.Image(1).array), arguments.Number(2));
    CheckNewSize(spiral.count, 2); // nothing may exceed the threshold
    auto table = TRef<TImage>::Adopt(new TImage(spiral.count, 2));
    for (int i = 0; i < spiral.count; ++i) {
        // Each pixel has a column, and the column number is its place in the order. Row 0 holds
        // the offset in x from the centre, row 1 that in y.
        table->SetPixel(i, 0, float(spiral.dx[i]));
        table->SetPixel(i, 1, float(spiral.dy[i]));
    }
    table->SetName("Spiral");
    ScriptResult = std::move(table);
}

// Whatever number an entry has, its function checks the count of arguments itself with Expect.
// Entries that share a function, such as adjustsampling and setsampling, behave alike, messages
// included.
const TScriptBuiltin kBuiltins[] = {
    {"fliphorizontal", 1, FlipHorizontalOf,
     "image FlipHorizontal(image source)\n\tMirrors an image left to right"},
    {"flipvertical", 1, FlipVerticalOf,
     "image FlipVertical(image source)\n\tMirrors an image top to bottom"},
    {"rotateleft", 1, RotateLeftOf,
     "image RotateLeft(image source)\n\tTurns an image by 90 degrees anticlockwise"},
    {"rotateright", 1, RotateRightOf,
     "image RotateRight(image source)\n\tTurns an image by 90 degrees clockwise"},
    {"rotate", 3, RotateBy,
     "image Rotate(image source, number degrees [, image result])\n"
     "\tTurns an image clockwise; half a turn sends column x to width - 1 - x"},
    {"shiftorigin", 3, ShiftOrigin,
     "image ShiftOrigin(image source [, number x, number y])\n"
     "\tAs Shift"},
    {"shift", 3, ShiftOrigin,
     "image Shift(image source [, number x, number y])\n"
     "\tImage shifted to the left by x and upwards by y, around its edges; without a distance the image\n"
     "\titself is shifted by half its size"},
    {"shiftcenter", 3, ShiftOrigin,
     "image ShiftCenter(image source [, number x, number y])\n"
     "\tAs Shift"},
    {"scale", kAnyArguments, ScaleTo,
     "image Scale(image source, number percentX, number percentY)\n"
     "\tImage resampled to another size, 100 being its own"},
    {"resize", kAnyArguments, Resize,
     "void ReSize(image source, number width, number height)\n\tResamples an image in place"},
    {"binimage", kAnyArguments, Bin,
     "image BinImage(image source, number n)\n\tSums blocks of n by n pixels"},
    {"oversample", kAnyArguments, OversampleBy,
     "image OverSample(image source, number factor)\n"
     "\tImage with factor times as many pixels along each side, by its Fourier transform"},
    {"extract", kAnyArguments, ExtractPart,
     "image Extract(image source, number centerX, number centerY, number width, number height)\n"
     "\tPart of an image around a point, without its calibration"},
    {"repeat", kAnyArguments, Repeat,
     "image Repeat(image source, number nX, number nY)\n\tImage repeated side by side"},
    {"adjustsampling", 3, SetSampling,
     "void AdjustSampling(image source, number sampling)\n\tResamples an image or volume to a pixel size"},
    {"setsampling", 3, SetSampling,
     "void SetSampling(image source, number sampling)\n\tResamples an image or volume to a pixel size"},
    {"polar", 1, ToPolar,
     "image Polar(image source)\n\tImage or complex number in polar coordinates"},
    {"rect", 1, ToRect,
     "image Rect(image source)\n\tImage or complex number back from polar coordinates"},
    {"logpolar", 1, ToLogPolar,
     "image LogPolar(image source)\n\tImage or complex number in logarithmic polar coordinates"},
    {"logrect", 1, ToLogRect,
     "image LogRect(image source)\n\tImage or complex number back from logarithmic polar coordinates"},
    {"warp", kAnyArguments, WarpBy,
     "image Warp(image source, image x, image y [, number mode = 0])\n"
     "\tSends each pixel to the place that the maps x and y give; as large as the image that it is assigned\n"
     "\tto. Where several meet, mode 0 keeps the largest value and 1 their mean"},
    {"grid", kAnyArguments, Grid,
     "image Grid(number width, number height [, number spacingX = 16 [, number spacingY = 16]])\n"
     "\tImage of a grid of points"},
    {"gaussian", kAnyArguments, Gaussian,
     "image Gaussian(number width, number height, number sigma)\n\tImage of exp(-r*r/(sigma*sigma))"},
    {"lorentzian", kAnyArguments, Lorentzian,
     "image Lorentzian(number width, number height, number gamma)\n\tImage of 1/(1 + r*r/(gamma*gamma))**1.5"},
    {"spiral", 3, Spiral,
     "image Spiral(number radius [, image source, number threshold])\n"
     "\tPixels in the order of an outward spiral"},
};

} // namespace

// Gives a view of the static table and no copy, so it stays valid for the whole run of the
// program.
std::span<const TScriptBuiltin> GeometryBuiltins()
{
    return kBuiltins;
}
