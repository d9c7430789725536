/*
 * Makes projections, back projections, averages over rings and unwrapped phases available to
 * scripts. The handlers check arguments, fill in defaults and limit sizes, then leave the
 * calculation to the processing functions and put the image they return into ScriptResult. A slice
 * is usually rebuilt by filtering a sinogram with FilterProjections and passing it to BackProject;
 * InverseRadon and BackProject share SideOfSlice for the size. The table near the end connects the
 * handlers to their script names.
 */
#include "core/filenames.h"
#include "core/host.h"
#include "processing/phaseunwrap.h"
#include "processing/projections.h"
#include "processing/radialaverages.h"
#include "propagation/slices.h"
#include "script/builtins/builtin.h"
#include "script/evaluator.h"

#include <algorithm>
#include <cmath>

// Images projected along lines and averaged over rings, and phases without their jumps.

namespace {

/// Declared as an image, not as a complex one, and without complex pixels, as a transform has.
const TImage &RealImage(TScriptArguments &arguments, const char *wrongType)
{
    // The declared type is tested before the image is fetched. The test of the pixels below is
    // still needed, because a variable declared as a plain image can hold complex ones.
    if (arguments[0].type == kComplexImageType)
        arguments.WrongType(0, wrongType);
    const TImage &image = ImageOrThrow(arguments, 0, wrongType);
    if (image.isComplex)
        throw TScriptException{arguments.WithName(0, wrongType)};
    return image;
}

void Radon(TScriptArguments &arguments)
{
    arguments.Expect(
        1, 3, "Wrong number of arguments to Radon(Image img [,number numProjections=180[,bool thetaIsXaxis=true]]");
    const TImage &image = RealImage(arguments, "Argument %s to Radon is not a Real image");
    const int projections = arguments.Int(1, 180);
    // Width plus height is never less than the diagonal, so it bounds the length of a projection
    // in any direction: for 300 by 400 pixels the diagonal is 500 and the check uses 700. The sum
    // is made in 64 bits so that it cannot overflow.
    CheckNewSize(projections, image.width + qint64(image.height));
    ScriptResult = RadonTransform(image, projections, arguments.Flag(2, true));
}

// Gives a single projection. The angle has no default, which is why exactly two arguments are
// required.
void RadonAtAngle(TScriptArguments &arguments)
{
    arguments.Expect(2, "Wrong number of arguments to Radon1(Image img, number angle)");
    const TImage &image = RealImage(arguments, "Argument %s to Radon1 is not a Real image");
    ScriptResult = RadonProjection(image, arguments.Number(1));
}

/// The side of a slice: that of the projected square, where the sinogram still knows it, at most
/// that of the largest one that all projections cross.
int SideOfSlice(TScriptArguments &arguments, const TImage &sinogram, int samples)
{
    // A square whose diagonal is as long as the projection has this side: 512 samples give 362.
    const int most = RoundToInt(samples / std::sqrt(2.0));
    const int projected = sinogram.projectedSide;
    // The remembered side is used only if it still fits the number of samples, with 1 allowed for
    // rounding. If a sinogram of a square of side 362 was cut to 256 samples, the limit is 181,
    // the two differ by far more than 1, and the remembered side is ignored.
    const bool isKnown = projected > 0 && std::abs(projected - most) <= 1; // as long as it was
    // The script's size goes first, then the remembered side, then the limit, and the limit caps
    // them all: with 512 samples a request for 500 gives 362, and so does a remembered 363. There
    // is no lower bound here; the value goes on to CheckNewSize.
    const int side = std::min(arguments.Int(1, isKnown ? projected : most), most);
    CheckNewSize(side, side);
    return side;
}

void InverseRadon(TScriptArguments &arguments)
{
    arguments.Expect(
        1, 3, "Wrong number of arguments to IRadon(Image [,imageSize=imageHeight/sqrt(2)][,thetaIsXaxis=true]))");
    const TImage &sinogram = RealImage(arguments, "Argument %s to IRadon is not a Real image");
    // The third argument is read before the second, because it decides which side of the sinogram
    // counts the samples. With angles along x, an image 180 wide and 512 high has 180 projections
    // of 512 samples, so the height limits the slice.
    const bool anglesAlongX = arguments.Flag(2, true);
    const int size = SideOfSlice(arguments, sinogram, anglesAlongX ? sinogram.height : sinogram.width);
    ScriptResult = InverseRadonTransform(sinogram, size, anglesAlongX);
}

void FilterProjections(TScriptArguments &arguments)
{
    arguments.Expect(1, 2, "Wrong number of arguments to FilterSinogram(Image img [,number fileType=0]))");
    const TImage &sinogram =
        RealImage(arguments, "Argument to FilterSinogram(Image img [,number fileType=0]) is not an image");
    // The number acts as a switch: 0 chooses one filter, and 1, 7 or any other number the second.
    ScriptResult = FilterSinogram(sinogram, arguments.Int(1, 0) != 0);
}

/// Without a name the user chooses the file.
void ReadSinogram(TScriptArguments &arguments)
{
    arguments.Expect(0, 1, "Wrong number of arguments to sinogram(string filename)");
    // Cleared first, so that a script gets an empty image when no file is chosen.
    ScriptResult = TRef<TImage>();
    const QString path =
        arguments.Count() ? ExistingFile(arguments, "Argument to sinogram(string filename) is not a string")
                          : ChooseFile("Open Sinogram Text File", StartFolder(), "Text Files (*txt)");
    if (!path.isEmpty())
        ScriptResult = LoadSinogram(path);
}

// Takes either the name of a sinogram file or a sinogram image as its first argument. One text
// serves for a wrong count, a wrong type and an unusable file name. Other types, including images
// declared complex, are refused with it.
void BackProject(TScriptArguments &arguments)
{
    constexpr const char *kWrongCount =
        "Wrong number of arguments to BackProject(Image [,imageSize=imageHeight/sqrt(2)][,thetaIsXaxis=true]))";
    arguments.Expect(1, 4, kWrongCount);
    // Both branches need these limits, so they are read before the type of the first argument is
    // known. They are the third and fourth arguments in either case.
    const TSliceLimits limits{arguments.Int(2, 128), arguments.Int(3, 256)};
    if (arguments[0].type == kStringType) {
        const QString path = ExistingFile(arguments, kWrongCount);
        // The number of samples in the file is not known at this point, so the default is a fixed
        // 512 and the size is not capped as SideOfSlice does for images.
        const int size = arguments.Int(1, 512);
        CheckNewSize(size, size);
        ScriptResult = BackProjectSinogramFile(path, size, limits);
        return;
    }
    if (arguments[0].type != kImageType)
        throw TScriptException{kWrongCount};
    const TImage &sinogram = RealImage(arguments, kWrongCount);
    // The projections are the columns here, with no flag to turn them, so the height is the number
    // of samples.
    ScriptResult = BackProjectSinogramImage(sinogram, SideOfSlice(arguments, sinogram, sinogram.height), limits);
}

// Hands any notice from RadialAverage to the log, so that its callers need not deal with it. The
// average is returned whether or not there was a notice.
TRef<TImage> LoggedRadialAverage(const TImage &image, TRadialLayout layout, bool extendLast = false)
{
    QString notice;
    TRef<TImage> average = RadialAverage(image, layout, extendLast, &notice);
    if (!notice.isEmpty())
        LogForLine(notice);
    return average;
}

void AverageOverRings(TScriptArguments &arguments)
{
    arguments.Expect(1, 3,
                     "Wrong number of arguments to RadialAverage(Image theImage [,number "
                     "type=0(1D=default),1(2D-Split), 2(2D)] ");
    const TImage &image = arguments.Image(0, "Argument %s to RadilaAverage is not an image");
    RequireRows(image, "RadialAverage");
    // The script's number is cast straight to TRadialLayout, so the values of that enumeration are
    // part of what scripts rely on. Renumbering them would change the meaning of existing scripts.
    ScriptResult = LoggedRadialAverage(image, TRadialLayout(arguments.Int(1, kProfile)), arguments.Flag(2));
}

void GiveNoiseSpectrum(TScriptArguments &arguments)
{
    arguments.Expect(1, 2, "Wrong number of arguments to NoiseSpectrum");
    const TImage &image = arguments.Image(0, "Argument %s to NoiseSpectrum is not an image");
    // Uses the same layout numbers as RadialAverage, with kProfile when none is given.
    ScriptResult = NoiseSpectrum(image, TRadialLayout(arguments.Int(1, kProfile)));
}

// A shorter way to RadialAverage with the layout kProfile and without extending the last ring. It
// goes through the same helper, so notices are logged here too.
void RadialProjection(TScriptArguments &arguments)
{
    arguments.Expect(1, "Wrong number of arguments to RadialProjection(Image theImage)");
    const TImage &image = arguments.Image(0, "Argument %s to RadialProjection is not an image");
    RequireRows(image, "RadialProjection");
    ScriptResult = LoggedRadialAverage(image, kProfile);
}

// Each row is summed along its length into one value: the rows 1 2 and 3 4 give 3 and 7.
// VerticalProjection gives 4 and 6 for the same image.
void HorizontalProjection(TScriptArguments &arguments)
{
    arguments.Expect(1, "Wrong number of arguments to HorizontalProjection");
    ScriptResult = SumsOfRows(RealImage(arguments, "Argument %s to HorizontalProjection is not a Real image"));
}

void VerticalProjection(TScriptArguments &arguments)
{
    arguments.Expect(1, "Wrong number of arguments to VerticalProjection");
    ScriptResult = SumsOfColumns(RealImage(arguments, "Argument %s to VerticalProjection is not a Real image"));
}

void UnwrapLine(TScriptArguments &arguments)
{
    arguments.Expect(1, 4,
                     "Wrong number of arguments to image UnwrapPhase(image, [number startingplace = 0] [, number "
                     "toleranse=0.4])");
    // Stays empty for an argument that is not declared as a plain image, since the next test
    // returns without an error. An image that is not a single line does throw.
    ScriptResult = TRef<TImage>();
    if (arguments[0].type != kImageType)
        return;
    const TImage &image = arguments.Image(0);
    if (image.height != 1)
        throw TScriptException{arguments.WithName(0, "The Image %s does not have a height of 1")};
    // The tolerance is the third argument, as the unused start keeps its place as the second. With
    // the default of 1, neighbors have to differ by more than about 5.28, which is 2 pi less 1, to
    // count as a step.
    ScriptResult = UnwrapPhase(image, arguments.Number(2, 1)); // the start has no effect
}

/// For a start in x and y. Other kinds of arguments have no image.
void Unwrap(TScriptArguments &arguments, const char *wrongCount,
            TRef<TImage> (*unwrap)(const TImage &image, const DPoint &start, float tolerance))
{
    arguments.Expect(1, 4, wrongCount);
    ScriptResult = TRef<TImage>();
    if (arguments[0].type != kImageType)
        return;
    const TImage &image = arguments.Image(0);
    // The defaults need the size, so the image is fetched first. Integer division gives the middle
    // pixel of an odd width, 2 for a width of 5, and the right one of the two middle pixels of an
    // even width, 2 for a width of 4.
    const DPoint start(arguments.Int(1, image.width / 2), arguments.Int(2, image.height / 2));
    ScriptResult = unwrap(image, start, arguments.Number(3, 1));
}

// The table needs handlers that take only the arguments, so this and UnwrapColumnsFirst bind
// Unwrap to their own text and function. The order of rows and columns depends solely on the
// function passed.
void UnwrapRowsFirst(TScriptArguments &arguments)
{
    Unwrap(arguments,
           "Wrong number of arguments to image UnwrapPhaseXY(image[,number x = width/2] [, number y = height/2] [, "
           "number toleranse=0.4])",
           UnwrapPhaseXY);
}

void UnwrapColumnsFirst(TScriptArguments &arguments)
{
    Unwrap(arguments,
           "Wrong number of arguments to image UnwrapPhaseYX(image[,number x = width/2] [, number y = height/2] [, "
           "number toleranse=0.4])",
           UnwrapPhaseYX);
}

// The unnamed namespace keeps this table apart from tables of the same name elsewhere. Defaults
// are repeated in the help texts by hand, so a change in a handler has to be made here as well.
const TScriptBuiltin kBuiltins[] = {
    {"noisespectrum", 2, GiveNoiseSpectrum,
     "image NoiseSpectrum(image source [, number type = 0])\n"
     "\tPower of the noise at each frequency: 0 as a curve, 1 beside the power spectrum, 2 as an image"},
    {"radon", 3, Radon,
     "image Radon(image source [, number projections = 180 [, bool anglesAlongX = 1]])\n"
     "\tProjections of an image over all directions"},
    {"radon1", 2, RadonAtAngle,
     "image Radon1(image source, number angle)\n\tProjection of an image in one direction"},
    {"iradon", 3, InverseRadon,
     "image IRadon(image sinogram [, number size [, bool anglesAlongX = 1]])\n"
     "\tProjects a sinogram back as it is, which blurs the image: BackProject(FilterSinogram(sinogram))\n"
     "\tgives its values. Without a size that of the image whose projections they are, or the largest square\n"
     "\tthat all of them cross"},
    {"filtersinogram", 2, FilterProjections,
     "image FilterSinogram(image sinogram [, number filter = 0])\n"
     "\tFilters projections, one in each column, before they are projected back: the higher a frequency, the\n"
     "\tmore of it stays. The windows, 0 sin(x)/x and 1 a cosine, hardly damp the highest and give nearly\n"
     "\tthe same; against noise, smooth the slice"},
    {"sinogram", 1, ReadSinogram,
     "image Sinogram([string fileName])\n"
     "\tReads projections from a text file: how many there are, how many samples each has, how wide a sample\n"
     "\tis in pixels, then the first sample of all projections, the second, and so on"},
    {"backproject", 4, BackProject,
     "image BackProject(image sinogram [, number size [, number blockSize = 128 [, number splitSize = 256]]])\n"
     "\tThe slice that belongs to a filtered sinogram, or to the text file of one. Its columns are projections\n"
     "\tspread evenly over half a turn: of a tilt series those without an image are 0, and negative angles are\n"
     "\tseen from behind, half a turn further on. Without a size that of the image whose projections they\n"
     "\tare, or the largest square that all of them cross, of a file 512 pixels. Slices above splitSize are\n"
     "\tcomputed in parts down to blockSize, which is faster and less exact"},
    {"radialaverage", 3, AverageOverRings,
     "image RadialAverage(image source [, number type = 0 [, bool fillCorners = 0]])\n"
     "\tAverage over rings around the middle: 0 as a curve, 1 in the right half of the image, 2 as an image.\n"
     "\tPixels that are exactly 0 do not count. Rings are as wide as a pixel, and round in the unit of the image"},
    {"radialprojection", 1, RadialProjection,
     "image RadialProjection(image source)\n\tAverage over rings around the center as a line plot"},
    {"horizontalprojection", 1, HorizontalProjection,
     "image HorizontalProjection(image source)\n\tSums of the rows"},
    {"verticalprojection", 1, VerticalProjection,
     "image VerticalProjection(image source)\n\tSums of the columns"},
    {"unwrapphase", 4, UnwrapLine,
     "image UnwrapPhase(image source [, number start = 0 [, number tolerance = 1]])\n"
     "\tRemoves the phase steps of a line, where neighbors differ by more than 2 pi less the tolerance. The\n"
     "\tstart has no effect"},
    {"unwrapphasexy", 4, UnwrapRowsFirst,
     "image UnwrapPhaseXY(image source [, number x = width/2 [, number y = height/2 [, number tolerance = 1]]])\n"
     "\tRemoves the phase steps of an image from a point on, rows first, where neighbors differ by more\n"
     "\tthan 2 pi less the tolerance"},
    {"unwrapphaseyx", 4, UnwrapColumnsFirst,
     "image UnwrapPhaseYX(image source [, number x = width/2 [, number y = height/2 [, number tolerance = 1]]])\n"
     "\tRemoves the phase steps of an image from a point on, columns first, where neighbors differ by more\n"
     "\tthan 2 pi less the tolerance"},
};

} // namespace

// Gives a view of the static table, not a copy, so callers may keep it.
std::span<const TScriptBuiltin> ProjectionBuiltins()
{
    return kBuiltins;
}
