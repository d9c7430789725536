/*
 * Carries out the calls that a script makes on an image. The table kMembers ties names to a code,
 * a help text, a function and flags; the functions read TScriptArguments, and leave values in
 * ScriptResult or in output arguments. ImageMembers hands the table out with Check, which refuses
 * images of one row where the flags say so, and Refresh, which drops drawn objects and redraws. An
 * entry without a function shares the code of one that has a function. Transforms of a shown image
 * go to a new window through RunInWindow, and CurrentRun remembers the image for the way back.
 */
#include "core/lists.h"
#include "core/pictureorder.h"
#include "core/report.h"
#include "displayobjects/lattice.h"
#include "displayobjects/peaklist.h"
#include "displayobjects/selection.h"
#include "documents/imagefunctions.h"
#include "exitwave/wave.h"
#include "frame/representationwindow.h"
#include "imagewindow/imageproperties.h"
#include "processing/correlation.h"
#include "processing/filters.h"
#include "processing/geometry.h"
#include "processing/projections.h"
#include "processing/radialaverages.h"
#include "script/evaluator.h"
#include "script/imageoperations.h"
#include "script/imagevalues.h"
#include "script/members.h"
#include "script/refresh.h"
#include "script/waveoptions.h"
#include "view3d/renderedwindow.h"

namespace {

/// Flags of the members.
enum TRule {
    kRefresh = 1,     ///< a window that shows the image follows
    kNotForLines = 2, ///< an image of one row is refused
    kMoves = 4,       ///< pixels get other places
};

// ---- models of simple members

template<auto operation>
void Do(TImage &image, TScriptArguments &arguments)
{
    // ReadOperation makes something callable out of the script's arguments, which is then called
    // with the image. So free functions and methods of TImage, with or without numbers, fit the
    // same model.
    ReadOperation<operation>(arguments)(image);
}

// Takes any data member that ScriptResult can hold: numbers such as width, the flag isComplex or
// the text of the name.
template<auto field>
void Get(TImage &image, TScriptArguments &)
{
    ScriptResult = image.*field;
}

// Unlike its namesake for volumes it writes no line into the log.
void Nothing(TImage &, TScriptArguments &) {}

/// For calls that change nothing, and that scripts may go on after.
void LogNoChange(const char *text)
{
    LogForLine("Nothing has changed", QString(": ") + text);
}

/// The window is repainted behind the call.
void Update(TImage &image, TScriptArguments &)
{
    // The repainting comes from kRefresh in the table. What is left to do here is to tell the
    // script that without a window the call shows nothing.
    if (!image.widget)
        LogNoChange("the image has no window");
}

/// Complex data as a pair, as far as the image has any.
void GiveComplex(std::complex<float> value)
{
    ScriptResult = value;
}

// ---- storage and complex data

void ToRealSpaceStorage(TImage &image, TScriptArguments &)
{
    // This and the next function are members of their own, and this one also serves the members
    // below whose flag realspace is set.
    image.SetRealSpace(true);
}

void ToReciprocalSpaceStorage(TImage &image, TScriptArguments &)
{
    image.SetRealSpace(false);
}

template<void (TImage::*operation)()>
void Part(TImage &image, TScriptArguments &arguments)
{
    (image.*operation)();
    // The flag is looked at after the operation, so the storage changes on the finished result. It
    // counts when it is the sole argument.
    if (arguments.Count() == 1 && arguments.Flag(0))
        ToRealSpaceStorage(image, arguments);
}

// The same as Part for the methods that take a flag themselves. They get false, and the script's
// own flag decides about the storage alone.
template<void (TImage::*operation)(bool)>
void PartWithFlag(TImage &image, TScriptArguments &arguments)
{
    (image.*operation)(false);
    if (arguments.Count() == 1 && arguments.Flag(0))
        ToRealSpaceStorage(image, arguments);
}

void TakePhase(TImage &image, TScriptArguments &arguments)
{
    // Both flags are read without a look at the count, so Flag has to answer no for an argument
    // that is left out: phase() then takes neither the full circle nor the real space storage.
    image.Phase(arguments.Flag(0));
    if (arguments.Flag(1))
        ToRealSpaceStorage(image, arguments);
}

void ConjugateProduct(TImage &image, TScriptArguments &)
{
    // The conjugate needs a copy, since the image is still the other factor. A pixel of 3+4i times
    // 3-4i gives 25 with an imaginary part of 0.
    TImage conjugate(image);
    conjugate.Conjugate();
    image *= conjugate;
}

// ---- transforms

/// The command of the image's window, which shows the result in a new one; false when
/// no image window shows it.
bool RunInWindow(const TImage &image, const char *command)
{
    // An image without a window gives a null pointer here, and so does a widget that is no
    // TWindow. Both end in false, as does a window of another kind or a command that fails, and
    // the caller then works on the image itself.
    auto *const window = dynamic_cast<TWindow *>(image.widget);
    return window && (window->Kind() == Code("iwnd") || window->IsGraph()) && window->RunCommand(command);
}

void Transform(TImage &image, TScriptArguments &)
{
    // In a window the result opens as a new image, and this one stays as it is. CurrentRun keeps
    // its address, so that BackTransform can recognise a script that goes on as if the image had
    // been transformed.
    if (RunInWindow(image, "doCommandFFT"))
        CurrentRun.transformed = &image;
    else
        image.FFT();
}

void BackTransform(TImage &image, TScriptArguments &)
{
    // Speaks up when fft() of this image went to a new window and the image itself is still in
    // real space. The line is a hint for the script's writer: the back transform takes place all
    // the same.
    if (CurrentRun.transformed == &image && image.InRealSpace())
        LogForLine("The image is no transform",
                   ": fft() of a shown image leaves it as it is, that of a copy doesn't");
    TransformBack(image);
}

void PowerSpectrum(TImage &image, TScriptArguments &)
{
    // Goes the same two ways as Transform, but nothing is remembered, as no later member asks for
    // it.
    if (!RunInWindow(image, "doPowerSpectrum"))
        image.MakePowerSpectrum();
}

void GiveNoiseSpectrum(TImage &image, TScriptArguments &arguments)
{
    // The image stays as it is, and the spectrum is the result. Without an argument it is the
    // curve, which is type 0 for scripts.
    ScriptResult = NoiseSpectrum(image, TRadialLayout(arguments.Count() == 1 ? arguments.Int(0) : kProfile));
}

void FillFromProjection(TImage &image, TScriptArguments &arguments)
{
    // Each call adds to what the image holds, so a loop over the angles builds up the sum. The
    // table asks for no refresh after it; a script that wants to see the result calls update().
    AddProjection(image, arguments.Image(0), arguments.Number(1));
}

// ---- values

void Sort(TImage &image, TScriptArguments &)
{
    // Nothing calls this object: what counts is that it is made before the values are sorted and
    // lives to the end of the function. It needs a name, as a nameless one would be gone before
    // the next line.
    const TPictureOrder order(image.array);
    image.array.SortValues();
    image.ValuesChanged();
}

void CheckPosition(const TImage &image, int x, int y)
{
    // Positions run from 0 to the size minus 1 along each axis. GetPixel and SetPixel both pass
    // rounded numbers, so the message shows the pixel and not the fraction that the script gave.
    if (x < 0 || y < 0 || x >= image.width || y >= image.height)
        throw TScriptException{QString::asprintf("Pixel [%d,%d] is not within image", x, y)};
}

void GetPixel(TImage &image, TScriptArguments &arguments)
{
    arguments.Expect(2, "Wrong number of arguments to 'GetPixel(number x,number y)'");
    // The rounded position is checked, the exact one is read. In a row of 256 pixels 255.4 passes
    // as 255, while 255.6 becomes 256 and is refused; -0.4 passes as 0 and is raised to 0 below.
    CheckPosition(image, arguments.Rounded(0), arguments.Rounded(1));
    // Up to half a pixel in front of the first one is still that pixel.
    const float x = std::max(arguments.Number(0), 0.0f), y = std::max(arguments.Number(1), 0.0f);
    // The real and the imaginary part are interpolated each for itself, at the same place.
    if (image.isComplex)
        GiveComplex({image.array.InterpolateReal(x, y), image.array.InterpolateImaginary(x, y)});
    else
        ScriptResult = image.array.ModulusAt(x, y);
}

void SetPixel(TImage &image, TScriptArguments &arguments)
{
    arguments.Expect(3, "Wrong number of arguments to 'SetPixel(number x,number y,number val)'");
    // Writing has no interpolation: a position of 3.6 sets pixel 4.
    const int x = arguments.Rounded(0), y = arguments.Rounded(1);
    CheckPosition(image, x, y);
    // A complex value is stored as such when the image is complex too. Everything else is read as
    // a number, and so goes through SetPixel.
    if (image.isComplex && arguments[2].type == kComplexType)
        image.SetPixelValue(x, y, VariableToComplex(arguments[2]));
    else
        image.SetPixel(x, y, arguments.Number(2));
    // The image has to know that its values are others now. The table has no kRefresh for this
    // member, so a script that fills an image pixel by pixel does not ask for a redraw at each
    // call.
    image.ValuesChanged();
}

// ---- statistics

/// The pixels that are measured: those selected in the image's window, else all.
struct TMeasured {
    // Works on its own array, so the steps below can reorder and cut the pixels without changing
    // the image.
    explicit TMeasured(const TImage &image) : pixels(image.array)
    {
        // Just an image window is asked for a selection. Without one the region keeps its default,
        // which stands for the whole picture.
        TSelection *const selection =
            image.widget && image.widget->Kind() == Code("iwnd") ? image.widget->CurrentSelection() : nullptr;
        if (!selection)
            return;
        pixels.UnshiftQuadrants(); // the selection lies on the picture
        // A selection of type tsel is described by its rectangle alone. For other shapes the
        // pixels inside are picked out here, and the region stays at its default so that all of
        // them count.
        if (selection->GetType() != Code("tsel")) {
            pixels = PixelsInside(*selection, pixels);
            return;
        }
        const DRect &rect = selection->imageRect;
        // The order is top, left, bottom, right. In an image 256 pixels wide a selection from 64
        // to 192 gives 0.25 and 0.75. The fractions refer to the whole image, so they are divided
        // by its own size.
        region = {rect.top / image.height, rect.left / image.width, rect.bottom / image.height,
                  rect.right / image.width};
    }

    TArray pixels;
    DRect region; ///< as fractions
};

void Mean(TImage &image, TScriptArguments &)
{
    // The complex case returns first, because its result is a pair and has no place in image.mean.
    const TMeasured measured(image);
    if (image.isComplex)
        return GiveComplex(measured.pixels.ComplexMean(measured.region));
    // A real result is kept in the image as well as given to the script. With a selection, it is
    // the mean of that part.
    ScriptResult = image.mean = measured.pixels.Mean(measured.region);
}

void RootMeanSquare(TImage &image, TScriptArguments &)
{
    // Follows the pattern of Mean, but the image keeps nothing of the result.
    const TMeasured measured(image);
    if (image.isComplex)
        return GiveComplex(measured.pixels.ComplexRMS(measured.region));
    ScriptResult = measured.pixels.RMS(measured.region);
}

void Variance(TImage &image, TScriptArguments &)
{
    const TMeasured measured(image);
    // There is no complex branch here: one real deviation is taken for both kinds of image. It is
    // stored before it is squared, so a deviation of 3 stays in the image as 3, and the script
    // gets 9.
    image.sigma = measured.pixels.Sigma(measured.region);
    ScriptResult = image.sigma * image.sigma;
}

void Sigma(TImage &image, TScriptArguments &)
{
    // Takes the same pixels as Variance. For a real image the results fit together: the square of
    // this one is the variance.
    const TMeasured measured(image);
    if (image.isComplex)
        return GiveComplex(measured.pixels.ComplexSigma(measured.region));
    ScriptResult = image.sigma = measured.pixels.Sigma(measured.region);
}

void Sum(TImage &image, TScriptArguments &)
{
    // The sum runs over the whole image, as no TMeasured is made: a selection in the window has no
    // influence.
    if (image.isComplex)
        return GiveComplex(std::complex<float>(image.ComplexSum()));
    // Statistics from before are dropped first, so that the sum is taken from the pixels as they
    // are now.
    image.array.ResetStatistics();
    ScriptResult = image.Sum();
}

// Serves max and min with two searches each: one for real images that also finds the place, and
// one for complex images that takes a region and gives a pair.
template<float (TArray::*find)(int &, int &), std::complex<float> (TArray::*findParts)(const DRect &) const>
void Extreme(TImage &image, TScriptArguments &arguments)
{
    // The two kinds differ in more than the result: complex images are searched within the
    // selection, real ones as a whole.
    if (image.isComplex) {
        // The outputs keep their values in this case, so the script is told instead of being left
        // with old numbers.
        if (arguments.Count() > 0)
            LogForLine("The place is not set", ": the image is complex");
        const TMeasured measured(image);
        return GiveComplex((measured.pixels.*findParts)(measured.region));
    }
    int x = 0, y = 0;
    const float value = (image.array.*find)(x, y);
    // The place is given when there is room for both coordinates. With one argument, or with none,
    // the script gets the value alone.
    if (arguments.Count() == 2) {
        arguments.SetOutput(0, x);
        arguments.SetOutput(1, y);
    }
    ScriptResult = value;
}

void CenterOfMass(TImage &image, TScriptArguments &arguments)
{
    // Both outputs are set without a look at the count, so the call needs two arguments that can
    // take a value.
    float x = 0, y = 0;
    image.CenterOfMass(x, y);
    arguments.SetOutput(0, x);
    arguments.SetOutput(1, y);
}

// ---- size and calibration

void GetSize(TImage &image, TScriptArguments &arguments)
{
    arguments.SetOutput(0, image.width);
    arguments.SetOutput(1, image.height);
}

void GetCalibration(TImage &image, TScriptArguments &arguments)
{
    // The outputs are optional, and the result is the size along x in any case. That is why
    // getcalibrationx can share this function, while the size along y has an entry of its own.
    if (arguments.Count() > 0)
        arguments.SetOutput(0, image.samplingX);
    if (arguments.Count() > 1)
        arguments.SetOutput(1, image.samplingY);
    ScriptResult = image.samplingX;
}

void SetCalibration(TImage &image, TScriptArguments &arguments)
{
    // A wrong count is a line in the log and no exception, so the script goes on with the old
    // calibration.
    if (arguments.Count() < 1 || arguments.Count() > 2)
        return LogNoChange("the member takes one size and a unit");
    // An image of one row is refused here and not through kNotForLines, so that the message can
    // name the call that fits a spectrum.
    if (image.height == 1)
        throw TScriptException{"A spectrum takes setcalibration(s, 10, \"eV\")"};
    // One number serves both axes, so the pixels become square. The unit follows just when a
    // second argument names it; otherwise it stays.
    SetPixelSize(image, arguments.Number(0), arguments.Number(0));
    if (arguments.Count() == 2)
        SetUnit(image, arguments.Rounded(1));
}

void SetCalibrationUnit(TImage &image, TScriptArguments &arguments)
{
    SetUnit(image, arguments.Rounded(0));
}

void SetImageSpace(TImage &image, TScriptArguments &arguments)
{
    // Text and numbers are both taken. As a number, 0 means real and all others reciprocal. A text
    // is searched for the word in any case of letters, and one with neither word leaves the image
    // as it is.
    if (arguments[0].type != kStringType)
        image.SetRealSpace(arguments.Number(0) == 0);
    else if (arguments.Text(0).contains("real", Qt::CaseInsensitive))
        image.SetRealSpace(true);
    else if (arguments.Text(0).contains("reciprocal", Qt::CaseInsensitive))
        image.SetRealSpace(false);
}

/// To two sizes, or to percents of the present one.
void Resize(TImage &image, TScriptArguments &arguments)
{
    // A size that is left out falls back to the present one. With a single argument both values
    // are replaced below, as it then means percents.
    int width = arguments.Rounded(0, image.width), height = arguments.Rounded(1, image.height);
    if (arguments.Count() == 1) {
        // An image of 512 x 256 at 50 percent becomes 256 x 128. Both axes are rounded each for
        // itself, so the proportion can shift a little for odd sizes.
        width = RoundToInt(arguments.Number(0) * image.width / 100);
        height = RoundToInt(arguments.Number(0) * image.height / 100);
    }
    // The count is checked behind the calculation but before the image is touched, so a wrong call
    // costs nothing.
    if (arguments.Count() < 1 || arguments.Count() > 2)
        return LogNoChange("the member takes width and height, or percents");
    CheckNewSize(width, height);
    image.Resize(width, height);
}

void Repeat(TImage &image, TScriptArguments &arguments)
{
    arguments.Expect(2, "Wrong number of arguments to 'Repeat(number x,number y)'");
    const int nx = arguments.Rounded(0), ny = arguments.Rounded(1);
    // The product is formed in 64 bits: 4096 pixels times 1000000 are more than an int holds, and
    // an overflow could pass for a size that is allowed.
    CheckNewSize(qint64(image.width) * nx, qint64(image.height) * ny);
    image.Repeat(nx, ny);
}

void Shift(TImage &image, TScriptArguments &arguments)
{
    // Without numbers the shift is half the size, cut to whole pixels: 127 for 255. As pixels come
    // in again at the other edge, two such shifts bring an image with even sides back to its
    // start.
    if (arguments.Count() == 0)
        return image.Shift(image.width / 2, image.height / 2);
    // With numbers both must be there, as one alone does not tell the axis. They are passed on
    // unrounded.
    arguments.Expect(2, "Wrong number of arguments to 'ShiftOrigin(number x,number y)'");
    image.Shift(arguments.Number(0), arguments.Number(1));
}

/// To one sampling along both axes or, without a number, to the coarser one.
void AdjustPixels(TImage &image, TScriptArguments &arguments)
{
    if (arguments.Count() == 1 && arguments[0].type == kNumberType)
        AdjustSampling(image, arguments.Number(0));
    else
        EqualizeSampling(image);
}

/// A line stays as it is: the finer one opens beside it.
void OversampleBy(TImage &image, TScriptArguments &arguments)
{
    if (arguments.Count() != 1)
        return LogNoChange("the member takes a factor");
    const int factor = arguments.Rounded(0);
    // A picture is replaced in place. An image with a single row or column goes on to the copy
    // below.
    if (image.width > 1 && image.height > 1)
        return Oversample(image, factor);
    // Adopt takes over the one reference that new gives. It ends with this function, so a window
    // that shows the image needs a reference of its own.
    const auto finer = TRef<TImage>::Adopt(new TImage(image));
    Oversample(*finer, factor);
    finer->Show();
}

void Pad(TImage &image, TScriptArguments &arguments, std::complex<float> value)
{
    const int width = arguments.Rounded(0), height = arguments.Rounded(1);
    // The size is checked before the border is made, for both members that pad. They differ in the
    // value alone, which goes around the centred image.
    CheckNewSize(width, height);
    PadWithConstant(image, width, height, kCentred, value);
}

void PadWithZero(TImage &image, TScriptArguments &arguments)
{
    arguments.Expect(2, "PadWithZero must be called with Width and Height as parameters");
    Pad(image, arguments, 0);
}

void PadWithMean(TImage &image, TScriptArguments &arguments)
{
    arguments.Expect(2, "PadWithMean must be called with Width and Height as parameters");
    // The mean is taken before the image grows, so the border has no share in it. The complex mean
    // fits the parameter for real images too.
    Pad(image, arguments, image.array.ComplexMean());
}

// ---- filters

void GaussianHighPass(TImage &image, TScriptArguments &arguments)
{
    arguments.Expect(1, "Wrong number of arguments to 'GaussianHighPassFilter(number x)'");
    // The script's number goes through CutoffInUnits together with the image. The two filters
    // below do the same, so a number means the same for all three.
    GaussianHighPassFilter(image, CutoffInUnits(image, arguments.Number(0)), false);
}

void GaussianLowPass(TImage &image, TScriptArguments &arguments)
{
    arguments.Expect(1, "Wrong number of arguments to 'GaussianLowPassFilter(number x)'");
    GaussianLowPassFilter(image, CutoffInUnits(image, arguments.Number(0)));
}

void Butterworth(TImage &image, TScriptArguments &arguments)
{
    // The order is read when there are exactly two arguments, and is 6 otherwise.
    const int order = arguments.Count() == 2 ? arguments.Int(1) : 6;
    ApplyButterworthFilter(image, CutoffInUnits(image, arguments.Number(0)), order);
}

// ---- masks

enum TMaskKind { kCosineMask, kHanningMask, kCircularMask };

int DefaultRadius(const TImage &image)
{
    // The largest disc that fits around the centre: 150 for an image of 512 x 300.
    return std::min(image.width, image.height) / 2;
}

void ApplyCircularMask(TImage &image, TScriptArguments &arguments)
{
    arguments.Expect(0, 2,
                     "Wrong number of arguments to ApplyCircularMask([, number radius = 0.5*min(width,height)] "
                     "[, number edgewidth=0])");
    // Both values may be left out: the disc then fills the shorter side and has a hard edge.
    image.Mask(kCircularMask, arguments.Int(0, DefaultRadius(image)), arguments.Int(1, 0));
}

void ApplyRing(TImage &image, TScriptArguments &arguments)
{
    arguments.Expect(2, 10, "ApplyAnnularMask must be called with inner and outer radius as parameters");
    // The flag counts with exactly four arguments. Up to 10 pass the check above, and with five or
    // more the ring is kept as if the flag were 0.
    const bool opaque = arguments.Count() == 4 && arguments.Flag(3);
    ApplyAnnularMask(image, float(arguments.Int(0)), float(arguments.Int(1)), float(arguments.Int(2, 0)), opaque, false);
}

void ApplyHanningMask(TImage &image, TScriptArguments &arguments)
{
    arguments.Expect(0, "ApplyHanningMask takes no arguments");
    // This window has no radius, so both numbers are 0.
    image.Mask(kHanningMask, 0, 0);
}

void ApplyMask(TImage &image, TScriptArguments &arguments)
{
    if (arguments.Count() == 0)
        return LogNoChange("the member takes the kind of a mask");
    // The script's numbers are not those of TMaskKind: 0 is the circular mask for scripts, which
    // is 2 in the enumeration, while the cosine is 1 here and 0 there. Other numbers than 0 to 3
    // leave the image as it is.
    switch (arguments.Rounded(0)) {
    case 0:
        // For the disc the second argument is the radius and the third the width of the edge; for
        // the ring below they are the inner and the outer radius.
        return image.Mask(kCircularMask, arguments.Rounded(1, DefaultRadius(image)), arguments.Rounded(2, 0));
    case 1: return image.Mask(kCosineMask, 0, 0);
    case 2: return image.Mask(kHanningMask, 0, 0);
    case 3: {
        // Without radii the ring reaches from half the largest disc to all of it: 75 to 150 for an
        // image of 512 x 300. Its edge is hard, as the call has no argument for the width.
        const int radius = DefaultRadius(image);
        ApplyAnnularMask(image, float(arguments.Rounded(1, radius / 2)), float(arguments.Rounded(2, radius)), 0,
                         arguments.Flag(3), false);
    }
    }
}

void ApplyMasksFromImage(TImage &, TScriptArguments &arguments)
{
    // Checks the count and does nothing else.
    arguments.Expect(1, "Wrong number of arguments to 'ApplyMasksFromImage(image sourceImage)'");
}

// ---- objects of the image's window

TObject *FindObject(const TImage &image, TCode type)
{
    // Gives a null pointer when there is no window, when the window has no list or when the list
    // holds no such object, so callers need one test for all of these.
    const TDisplayObjectList *const objects = image.widget ? image.widget->DisplayObjects() : nullptr;
    return objects ? objects->FindOfType(type, 0) : nullptr;
}

void GetLattice(TImage &image, TScriptArguments &arguments)
{
    // The cast is not checked at run time: it rests on the code, which must belong to this class.
    // GetPeakList below relies on the same rule.
    const auto *const lattice = static_cast<const TLattice *>(FindObject(image, Code("latt")));
    if (!lattice)
        return GiveNoImage(arguments, arguments.kNoLattice);
    // The columns are origin, U and V, the rows are x and y. An origin of (256, 256) with U (10,
    // 0) and V (0, 12) gives the rows 256 10 0 and 256 0 12.
    const DPoint columns[] = {lattice->origin, lattice->U, lattice->V};
    auto result = TRef<TImage>::Adopt(new TImage(3, 2));
    for (int i = 0; i < 3; ++i) {
        result->SetPixel(i, 0, float(columns[i].x));
        result->SetPixel(i, 1, float(columns[i].y));
    }
    result->SetName("Lattice");
    ScriptResult = std::move(result);
}

void GetPeakList(TImage &image, TScriptArguments &arguments)
{
    const auto *const list = static_cast<const TPeakList *>(FindObject(image, Code("pkLs")));
    // An empty list is answered like a missing one, so a script does not get an image without
    // rows.
    if (!list || list->Count() == 0)
        return GiveNoImage(arguments, arguments.kNoPeaks);
    ScriptResult = list->ToImage();
}

// ---- waves

void ApplyPlate(TImage &image, TScriptArguments &arguments)
{
    if (arguments.Count() == 0)
        ScriptError("Wrong number of arguments to 'ApplyfocusPlate(image focusplate [, number voltage] [,number "
                    "sampling])'");
    // Gives a pointer and not a reference, as the argument may be something other than an image;
    // that case is tested together with the two kinds below.
    const TImage *const plate = arguments[0].Image();
    // The plate holds one focus for each pixel and so has to be real, while a wave has a phase to
    // change and so has to be complex.
    if (!plate || plate->isComplex || !image.isComplex)
        return LogNoChange("the member takes a real image, and changes a complex one");
    // The options begin at argument 1, behind the plate. The sampling of the image along x is
    // handed over for a script that gives none.
    const TWaveOptions options(arguments, 1, image, image.samplingX);
    // Without a result the image keeps its wave. Otherwise the new one is copied over it, so the
    // script's variable stays the same object.
    if (const auto wave = ApplyFocusPlate(image, *plate, options.voltage, options.samplingX, options.samplingY))
        image = *wave;
}

void ShiftFocus(TImage &image, TScriptArguments &arguments)
{
    if (arguments.Count() == 0)
        ScriptError("Wrong number of arguments to 'ShiftWaveFocus(number focus [, number voltage][ ,number "
                    "sampling])'");
    // Reads the options like ApplyPlate: argument 0 is the focus, and voltage and sampling may
    // follow it.
    const TWaveOptions options(arguments, 1, image, image.samplingX);
    ShiftWaveFocus(image, arguments.Number(0), options.voltage, options.samplingX, options.samplingY);
}

// ---- showing and saving

void Display(TImage &image, TScriptArguments &)
{
    image.Show();
}

void SetBlackWhite(TImage &image, TScriptArguments &arguments)
{
    arguments.Expect(2, "SetBlackAndWhite must be called with values for black and white");
    image.SetLimits(arguments.Number(0), arguments.Number(1));
}

void DisplayOnLogScale(TImage &image, TScriptArguments &arguments)
{
    arguments.Expect(1, "Wrong number of arguments to 'DisplayLogScale(Boolean(1,0))'");
    // Sets a flag and nothing more; the picture changes through kRefresh, which the table gives
    // this member. The number is rounded first, so 0.4 still means no.
    image.logScale = arguments.Rounded(0) != 0;
}

struct TWord {
    const char *word;
    int code;
};

/// The code of the first word that the text contains, or a number itself.
template<size_t count>
int CodeOf(TScriptArguments &arguments, const TWord (&words)[count], int otherwise)
{
    // A number is given back unchecked, so the caller has to deal with one that stands for
    // nothing.
    if (arguments[0].type != kStringType)
        return arguments.Int(0);
    // The words are tried in the order of the table, and part of the text is enough: "Rainbow
    // colours" finds rainbow and gives 2. If a text holds several words, the first one in the
    // table wins, not the first in the text.
    for (const TWord &word : words)
        if (arguments.Text(0).contains(word.word, Qt::CaseInsensitive))
            return word.code;
    return otherwise;
}

void SetPalette(TImage &image, TScriptArguments &arguments)
{
    // Two words may share a code: lava and blackbody choose the same palette. A text without any
    // of the words gives gray.
    static const TWord words[] = {{"gray", 0}, {"lava", 1}, {"blackbody", 1}, {"rainbow", 2}};
    // A number other than 0, 1 or 2 meets no case, and the palette stays.
    switch (CodeOf(arguments, words, 0)) {
    case 0: return image.ResetGrayPalette();
    case 1: return image.SetBlackBodyPalette();
    case 2: return image.SetRainbowPalette();
    }
}

void SetDisplayType(TImage &image, TScriptArguments &arguments)
{
    static const TWord words[] = {{"Raster", kPicture}, {"Surface", kSurface}, {"RGB", 2},
                                  {"Line", kLines},     {"Table", kTable},     {"Argand", kArgand},
                                  {"Complex", kComplexLines}};
    int type = CodeOf(arguments, words, kPicture);
    // Numbers outside the range become the plain picture. Words cannot get here with such a value,
    // as the table holds codes of the range.
    if (type < kPicture || type > kComplexLines)
        type = kPicture;
    // An image that has the type already is left alone, so its window is not built anew.
    if (type == image.displayType)
        return;
    if (type == 2)
        return WriteToLog("The mode RGB is currently unsupported\n");
    auto *const window = dynamic_cast<TWindow *>(image.widget);
    // A surface in a window needs OpenGL. Without it the image keeps its present type, and the
    // script goes on.
    if (window && type == kSurface && !HasOpenGL())
        return;
    // Without a window there is nothing to rebuild, so the type is just noted in the image.
    if (!window)
        return image.SetDisplayType(type);
    ShowAs(*window, type);
    // This comes last, as windows that were closed on the way are freed here; the pointer is not
    // used after it.
    FreeClosed(*window);
}

void Save(TImage &image, TScriptArguments &arguments)
{
    // The type is tested before anything is opened or written. A number as the first argument
    // would otherwise be taken for a name.
    if (arguments.Count() > 0 && arguments[0].type != kStringType)
        ScriptError("Argument to Save must be a string");
    // Without a name the image asks for one itself. With one, all arguments are passed on from the
    // first, as the type of the file may follow it.
    if (arguments.Count() == 0)
        image.SaveAs();
    else
        SaveToFile(image, arguments, 0);
}

// ---- the table

const TScriptMember<TImage> kMembers[] = {
    {"ac", Code("aucc"), "\t\t\tvoid ac() - Replaces the image by its autocorrelation", Do<AutoCorrelate>, kRefresh},
    {"abs", Code("absv"), "\t\t\tvoid abs() - Absolute value of every pixel", Do<&TImage::Abs>, kRefresh},
    {"acos", Code("acos"), "\t\t\tvoid acos() - Arc cosine of every pixel", Do<&TImage::Acos>, kRefresh},
    {"acosh", Code("acsh"), "\t\tvoid acosh() - Inverse hyperbolic cosine of every pixel", Do<&TImage::Acosh>,
     kRefresh},
    {"amplitude", Code("modu"),
     "\t\tvoid amplitude([bool realspace = 0]) - "
     "Replaces complex values by their modulus",
     Part<&TImage::Modulus>, kRefresh},
    {"annularhighpassfilter", Code("hpsf"),
     "\tvoid annularhighpassfilter(number cutoff [, number edgewidth = 0]) - "
     "Removes low frequencies",
     Do<HighPass>, kRefresh | kNotForLines},
    {"annularlowpassfilter", Code("lpsf"),
     "\tvoid annularlowpassfilter(number cutoff [, number edgewidth = 0]) - "
     "Removes high frequencies",
     Do<LowPass>, kRefresh | kNotForLines},
    {"adjustangle", Code("angl"), "\tvoid adjustangle() - Resamples the image to orthogonal axes", Do<MakeOrthogonal>,
     kRefresh | kNotForLines},
    {"adjustsampling", Code("smpl"),
     "\tvoid adjustsampling([number sampling]) - "
     "Resamples the image to square pixels",
     AdjustPixels, kRefresh | kNotForLines},
    {"applyannularmask", Code("Amsk"),
     "\tvoid applyannularmask(number inner, number outer [, number edgewidth = 0 [, bool opaque = 0]]) - "
     "Keeps a ring between two radii in pixels, or all else when opaque",
     ApplyRing, kRefresh | kNotForLines},
    {"applycircularmask", Code("Cmsk"),
     "\tvoid applycircularmask([number radius [, number edgewidth = 0]]) - "
     "Keeps a disc of so many pixels, or as large as fits",
     ApplyCircularMask, kRefresh | kNotForLines},
    {"applycosinemask", Code("Smsk"),
     "\tvoid applycosinemask() - "
     "Fades the image towards its edges with a cosine",
     [](TImage &image, TScriptArguments &) { image.Mask(0, 0, 0); }, kRefresh | kNotForLines},
    {"applyfocusplate", Code("fcsP"),
     "\tvoid applyfocusplate(image plate [, number voltage = 300 [, number sampling]]) - "
     "Gives every pixel of a wave a focus of its own, in A",
     ApplyPlate, kRefresh | kNotForLines},
    {"applyhanningmask", Code("Hmsk"),
     "\tvoid applyhanningmask() - "
     "Fades the image towards its edges with a Hanning window",
     ApplyHanningMask, kRefresh | kNotForLines},
    {"applymasksfromimage", Code("MaSk"), "\tvoid applymasksfromimage(image source) - Has no effect",
     ApplyMasksFromImage, kRefresh},
    {"asin", Code("asin"), "\t\t\tvoid asin() - Arc sine of every pixel", Do<&TImage::Asin>, kRefresh},
    {"asinh", Code("asnh"), "\t\tvoid asinh() - Inverse hyperbolic sine of every pixel", Do<&TImage::Asinh>, kRefresh},
    {"atan", Code("atan"), "\t\t\tvoid atan() - Arc tangent of every pixel", Do<&TImage::Atan>, kRefresh},
    {"atanh", Code("atnh"), "\t\tvoid atanh() - Inverse hyperbolic tangent of every pixel", Do<&TImage::Atanh>,
     kRefresh},
    {"atan2", Code("atn2"), "\t\tvoid atan2() - Replaces complex values by their phase", Do<&TImage::Atan2>, kRefresh},
    {"autocorrelation", Code("aucc"),
     "\tvoid autocorrelation() - "
     "Replaces the image by its autocorrelation"},
    {"autocorrelate", Code("aucc"),
     "\tvoid autocorrelate() - "
     "Replaces the image by its autocorrelation"},
    {"bgs", Code("bgsf"), "\t\t\tvoid bgs([number strength = 1]) - Subtracts the background in Fourier space",
     Do<BackgroundFilter>, kRefresh | kNotForLines},
    {"butterworth", Code("bWor"),
     "\tvoid butterworth(number cutoff [, number order = 6]) - "
     "Low-pass filter with a smooth edge",
     Butterworth, kRefresh},
    {"ccd", Code("rccd"), "\t\t\tvoid ccd() - Replaces pixels below 0, and those 10 standard deviations above the mean",
     [](TImage &image, TScriptArguments &) { RemoveCCDDefects(image, 10); }, kRefresh | kNotForLines},
    {"ceiling", Code("ceil"), "\t\tvoid ceiling(number max) - Limits the values from above", Do<Ceiling>, kRefresh},
    {"centerofmass", Code("cmas"),
     "\tvoid centerofmass(number x, number y) - "
     "Sets x and y to the centre of mass",
     CenterOfMass},
    {"clip", Code("clip"), "\t\t\tvoid clip(number min, number max) - Limits the values on both sides", Do<Clip>,
     kRefresh},
    {"cmsq", Code("cmsq"), "\t\t\tvoid cmsq() - Multiplies the image by its complex conjugate", ConjugateProduct,
     kRefresh},
    {"complexconjugate", Code("conj"),
     "\tvoid complexconjugate() - "
     "Replaces the image by its complex conjugate",
     Do<&TImage::Conjugate>, kRefresh},
    {"conjugate", Code("conj"),
     "\t\tvoid conjugate() - "
     "Replaces the image by its complex conjugate"},
    {"converttorealspacestorage", Code("cTRl"),
     "\tvoid converttorealspacestorage() - "
     "Moves the origin of the data to the centre",
     ToRealSpaceStorage, kRefresh},
    {"converttoreciprocalspacestorage", Code("cTRc"),
     "\tvoid converttoreciprocalspacestorage() - "
     "Moves the origin of the data to the first pixel",
     ToReciprocalSpaceStorage, kRefresh},
    {"copyobjects", Code("copy"), "\tvoid copyobjects() - Has no effect", Nothing},
    {"cos", Code("cos "), "\t\t\tvoid cos() - Cosine of every pixel", Do<&TImage::Cos>, kRefresh},
    {"cosh", Code("cosh"), "\t\t\tvoid cosh() - Hyperbolic cosine of every pixel", Do<&TImage::Cosh>, kRefresh},
    {"display", Code("dspl"), "\t\tvoid display() - Shows the image in a window", Display, kRefresh},
    {"displayonlogscale", Code("dslg"),
     "\tvoid displayonlogscale(bool log) - "
     "Shows the image as a logarithm, or as it is",
     DisplayOnLogScale, kRefresh | kNotForLines},
    {"exp", Code("exp "), "\t\t\tvoid exp() - Exponential of every pixel", Do<&TImage::Exp>, kRefresh},
    {"exp1", Code("exp1"), "\t\t\tvoid exp1() - Exponential of every pixel, minus 1", Do<Exp1>, kRefresh},
    {"factorial", Code("fact"), "\t\tvoid factorial() - Factorial of every pixel, 0 for 0 and below",
     Do<&TImage::Factorial>, kRefresh},
    {"fft", Code("fft "), "\t\t\tvoid fft() - Fourier transform; of a shown image in a new window", Transform},
    {"fillfromprojection", Code("fill"),
     "\tvoid fillfromprojection(image projection, number angle) - "
     "Adds a projection as a line through the centre",
     FillFromProjection, kNotForLines},
    {"fliphorizontal", Code("flph"), "\tvoid fliphorizontal() - Exchanges left and right", Do<FlipHorizontal>,
     kRefresh | kMoves},
    {"flipvertical", Code("flpv"), "\tvoid flipvertical() - Exchanges top and bottom", Do<FlipVertical>,
     kRefresh | kMoves},
    {"floor", Code("flor"), "\t\tvoid floor(number min) - Limits the values from below", Do<Floor>, kRefresh},
    {"gaussianhighpassfilter", Code("hgsf"),
     "\tvoid gaussianhighpassfilter(number width) - "
     "Removes low frequencies with a Gaussian",
     GaussianHighPass, kRefresh | kNotForLines},
    {"gaussianlowpassfilter", Code("lgsf"),
     "\tvoid gaussianlowpassfilter(number width) - "
     "Removes high frequencies with a Gaussian",
     GaussianLowPass, kRefresh | kNotForLines},
    {"getcalibration", Code("gcal"),
     "\tnumber getcalibration([number x [, number y]]) - "
     "Returns the size of a pixel, sets x and y to it along both axes",
     GetCalibration},
    {"getcalibrationx", Code("gcal"), "\tnumber getcalibrationx() - Returns the size of a pixel along x"},
    {"getcalibrationy", Code("gCLy"), "\tnumber getcalibrationy() - Returns the size of a pixel along y"},
    {"getcalibrationunit", Code("gclu"),
     "\tstring getcalibrationunit() - "
     "Returns the unit of the calibration",
     [](TImage &image, TScriptArguments &) { ScriptResult = image.unitX + " per Pixel"; }},
    {"getgamma", Code("ggam"), "\t\tnumber getgamma() - Returns the angle between the axes in degrees",
     Get<&TImage::axisAngle>},
    {"getheight", Code("hght"), "\t\tnumber getheight() - Returns the height of the image", Get<&TImage::height>},
    {"getlattice", Code("gLat"),
     "\timage getlattice() - "
     "Returns origin, U and V of the lattice in the image's window as columns",
     GetLattice},
    {"getname", Code("gnam"), "\t\tstring getname() - Returns the name of the image", Get<&TImage::name>},
    {"getpeaklist", Code("gPks"),
     "\timage getpeaklist() - "
     "Returns x, y and height of the peaks in the image's window as rows",
     GetPeakList},
    {"getpixel", Code("gpxl"),
     "\t\tnumber getpixel(number x, number y) - "
     "Returns the value at (x,y), between pixels an interpolated one",
     GetPixel},
    {"getscale", Code("gcal"), "\t\tnumber getscale([number x [, number y]]) - Returns the size of a pixel"},
    {"getscalex", Code("gCLx"), "\t\tnumber getscalex() - Returns the size of a pixel along x",
     Get<&TImage::samplingX>},
    {"getscaley", Code("gCLy"), "\t\tnumber getscaley() - Returns the size of a pixel along y",
     Get<&TImage::samplingY>},
    {"getsize", Code("gsiz"),
     "\t\tvoid getsize(number width, number height) - "
     "Sets width and height to the size of the image",
     GetSize},
    {"getwidth", Code("wdth"), "\t\tnumber getwidth() - Returns the width of the image", Get<&TImage::width>},
    {"haspeaklist", Code("hPks"), "\tbool haspeaklist() - Tells whether the image's window holds peaks",
     [](TImage &image, TScriptArguments &) { ScriptResult = FindObject(image, Code("pkLs")) != nullptr; }},
    {"haslattice", Code("hLat"), "\tbool haslattice() - Tells whether the image's window holds a lattice",
     [](TImage &image, TScriptArguments &) { ScriptResult = FindObject(image, Code("latt")) != nullptr; }},
    {"height", Code("hght"), "\t\tnumber height() - Returns the height of the image"},
    {"highpassfilter", Code("hpsf"),
     "\tvoid highpassfilter(number cutoff [, number edgewidth = 0]) - "
     "Removes low frequencies"},
    {"ifft", Code("ifft"), "\t\t\tvoid ifft() - Inverse Fourier transform", BackTransform, kRefresh},
    {"imaginary", Code("imag"),
     "\t\tvoid imaginary([bool realspace = 0]) - "
     "Replaces complex values by their imaginary part",
     PartWithFlag<&TImage::Imaginary>, kRefresh},
    {"intensity", Code("int "),
     "\t\tvoid intensity([bool realspace = 0]) - "
     "Replaces complex values by their squared modulus",
     Part<&TImage::Intensity>, kRefresh},
    {"inverse", Code("nvrs"), "\t\tvoid inverse() - Replaces every value v by 1/v", Do<Inverse>, kRefresh},
    {"invert", Code("nvrt"), "\t\tvoid invert() - Inverts the contrast", Do<Invert>, kRefresh},
    {"invertpalette", Code("iPlt"),
     "\tvoid invertpalette() - "
     "Exchanges the colours of the palette by their complements",
     Do<&TImage::InvertPalette>, kRefresh},
    {"iscomplex", Code("CmpX"), "\t\tbool iscomplex() - Tells whether the image is complex", Get<&TImage::isComplex>},
    {"laplacian", Code("lapl"), "\t\tvoid laplacian() - Laplacian filter", Do<Laplacian>, kRefresh},
    {"length", Code("lnth"), "\t\tnumber length() - Returns the root of the sum of squares",
     [](TImage &image, TScriptArguments &) { ScriptResult = image.array.Norm(); }},
    {"log", Code("log "), "\t\t\tvoid log() - Natural logarithm of every pixel",
     [](TImage &image, TScriptArguments &) { TakeLog(image); }, kRefresh},
    {"log1", Code("log1"), "\t\t\tvoid log1() - Natural logarithm of every pixel plus 1",
     [](TImage &image, TScriptArguments &) {
         // The 1 has to be added before the logarithm: a pixel of 0 then gives 0. It goes through
         // the same TakeLog as the member log.
         image += 1;
         TakeLog(image);
     },
     kRefresh},
    {"trunc", Code("trnc"), "\t\tvoid trunc() - Cuts every value to a whole number", Do<&TImage::Truncate>, kRefresh},
    {"log10", Code("lg10"), "\t\tvoid log10() - Logarithm of every pixel to the base 10", Do<&TImage::Log10>, kRefresh},
    {"log2", Code("log2"), "\t\t\tvoid log2() - Logarithm of every pixel to the base 2", Do<&TImage::Log2>, kRefresh},
    {"lowpassfilter", Code("lpsf"),
     "\tvoid lowpassfilter(number cutoff [, number edgewidth = 0]) - "
     "Removes high frequencies"},
    {"magnify", Code("resz"),
     "\t\tvoid magnify(number percent) or magnify(number width, number height) - "
     "Resamples the image to another size",
     Resize, kRefresh | kNotForLines},
    {"max", Code("max "),
     "\t\t\tnumber max([number x, number y]) - "
     "Returns the largest value, sets x and y to its position",
     Extreme<&TArray::MaxWithPosition, &TArray::ComplexMax>},
    {"mask", Code("mask"),
     "\t\t\tvoid mask(number kind [, number r1 [, number r2 [, bool opaque]]]) - "
     "Mask: 0 circular, 1 cosine, 2 Hanning, 3 annular",
     ApplyMask, kRefresh | kNotForLines},
    {"mean", Code("mean"), "\t\t\tnumber mean() - Returns the mean value, in the selection if there is one", Mean},
    {"median", Code("medn"), "\t\tnumber median([bool ignorezeros = 0]) - Returns the median",
     [](TImage &image, TScriptArguments &arguments) {
         // The flag counts when it is the sole argument. The median is taken from the whole array,
         // whatever is selected in the window.
         ScriptResult = image.array.Median(arguments.Count() == 1 && arguments.Flag(0));
     }},
    {"min", Code("min "),
     "\t\t\tnumber min([number x, number y]) - "
     "Returns the smallest value, sets x and y to its position",
     Extreme<&TArray::MinWithPosition, &TArray::ComplexMin>},
    {"modulussq", Code("cmsq"),
     "\t\tvoid modulussq() - "
     "Multiplies the image by its complex conjugate"},
    {"modulus", Code("modu"),
     "\t\tvoid modulus([bool realspace = 0]) - "
     "Replaces complex values by their modulus"},
    {"noisespectrum", Code("nois"),
     "\timage noisespectrum([number type = 0]) - "
     "Returns the power of the noise: 0 as a curve, 1 beside the power spectrum, 2 as an image",
     GiveNoiseSpectrum, kNotForLines},
    {"oversample", Code("OSmp"), "\tvoid oversample(number factor) - Resamples the image in Fourier space",
     OversampleBy, kRefresh},
    {"padwithzero", Code("pdw0"), "\tvoid padwithzero(number width, number height) - Adds a border of zeros",
     PadWithZero, kRefresh},
    {"padwithmean", Code("pdwm"),
     "\tvoid padwithmean(number width, number height) - "
     "Adds a border of the mean value",
     PadWithMean, kRefresh},
    {"pasteobjects", Code("past"), "\tvoid pasteobjects() - Has no effect", Nothing},
    {"phase", Code("phas"),
     "\t\tvoid phase([bool fullcircle = 0 [, bool realspace = 0]]) - "
     "Replaces complex values by their phase; with fullcircle, 2 pi are added to negative ones, or, when no phase "
     "reaches 3, they become 0",
     TakePhase, kRefresh},
    {"pixel", Code("gpxl"), "\t\tnumber pixel(number x, number y) - Returns the value at (x,y)"},
    {"polar", Code("polr"), "\t\tvoid polar() - Resamples the image to polar coordinates", Do<&TImage::Polar>,
     kRefresh | kMoves | kNotForLines},
    {"pow", Code("pow "), "\t\t\tvoid pow(number power) - Raises every pixel to a power", Do<Power>, kRefresh},
    {"pow2", Code("pow2"), "\t\t\tvoid pow2() - 2 to the power of every pixel", Do<&TImage::Pow2>, kRefresh},
    {"pow10", Code("pw10"), "\t\tvoid pow10() - 10 to the power of every pixel", Do<&TImage::Pow10>, kRefresh},
    {"ps", Code("pwsp"), "\t\t\tvoid ps() - Power spectrum; of a shown image in a new window", PowerSpectrum},
    {"rccd", Code("rccd"), "\t\t\tvoid rccd() - As ccd"},
    {"real", Code("real"), "\t\t\tvoid real([bool realspace = 0]) - Replaces complex values by their real part",
     PartWithFlag<&TImage::Real>, kRefresh},
    {"rect", Code("rect"), "\t\t\tvoid rect() - Resamples the image from polar coordinates", Do<&TImage::Rect>,
     kRefresh | kMoves | kNotForLines},
    {"removeccddefects", Code("rccd"), "\tvoid removeccddefects() - As ccd"},
    {"resize", Code("resz"),
     "\t\tvoid resize(number percent) - "
     "Resamples the image to a part of its size"},
    {"resize", Code("resz"),
     "\t\tvoid resize(number width, number height) - "
     "Resamples the image to another size"},
    {"repeat", Code("rpet"),
     "\t\tvoid repeat(number n, number m) - "
     "Repeats the image n times along x and m times along y",
     Repeat, kRefresh | kNotForLines},
    {"rms", Code("rms "),
     "\t\t\tnumber rms() - "
     "Returns the root of the mean square, in the selection if there is one",
     RootMeanSquare},
    {"rotate", Code("Rota"), "\t\tvoid rotate(number degrees) - Rotates the image clockwise", Do<Turn>,
     kRefresh | kMoves | kNotForLines},
    {"rotateleft", Code("RotL"), "\tvoid rotateleft() - Turns the image to the left", Do<RotateLeft>,
     kRefresh | kMoves},
    {"rotateright", Code("RotR"), "\tvoid rotateright() - Turns the image to the right", Do<RotateRight>,
     kRefresh | kMoves},
    {"round", Code("rnd "), "\t\tvoid round() - Rounds every value", Do<&TImage::Round>, kRefresh},
    {"save", Code("save"),
     "\t\t\tvoid save([string filename [, number type]]) - "
     "Saves the image as one of the types\n"
     "\t\t\t\t1-ascii\n\t\t\t\t2-binary\n\t\t\t\t3-8bit-Tiff\n\t\t\t\t4-16Bit Tiff\n"
     "\t\t\t\t5-Floating TPoint Tiff\n\t\t\t\t6-MAL Input file\n\t\t\t\t7-MRC File\n\t\t\t\t8-EBN File",
     Save},
    {"selectallobjects", Code("selA"), "\tvoid selectallobjects() - Has no effect", Nothing},
    {"setblackwhite", Code("BlWh"),
     "\tvoid setblackwhite(number black, number white) - "
     "Sets the values that are shown black and white",
     SetBlackWhite, kRefresh | kNotForLines},
    {"setcalibration", Code("scal"),
     "\tvoid setcalibration(number sampling [, number unit]) - "
     "Sets the size of a pixel and its unit, a number as for setcalibrationunit",
     SetCalibration},
    {"setcalibrationunit", Code("sclu"),
     "\tvoid setcalibrationunit(number unit) - "
     "Sets the unit: 0 Pixels, 1 A, 2 nm, 3 1/Pixels, 4 1/A, 5 1/nm, 6 eV, 7 1/eV",
     SetCalibrationUnit},
    {"setgamma", Code("sgam"), "\t\tvoid setgamma(number degrees) - Sets the angle between the axes",
     [](TImage &image, TScriptArguments &arguments) {
         const float degrees = arguments.Number(0);
         // NaN and infinite values are stopped here, before SetAxisAngle puts the angle into the
         // image.
         if (!std::isfinite(degrees))
             throw TScriptException{"The angle between the axes must be a number"};
         SetAxisAngle(image, degrees);
         // The table gives this member no flags, so the image has to announce the new angle
         // itself.
         image.ShowNews();
     }},
    {"setimagespace", Code("sspc"),
     "\tvoid setimagespace(number space) - "
     "Takes the picture as real (0, \"real\") or reciprocal (1, \"reciprocal\"), whose "
     "pixels count from the zero frequency",
     SetImageSpace, kRefresh},
    {"setdisplaytype", Code("sDsT"),
     "\tvoid setdisplaytype(number type) - "
     "Shows the image as 1 Raster, 3 Surface, 4 Line, 5 Table, 6 Argand or 7 Complex",
     SetDisplayType},
    {"setname", Code("snam"), "\t\tvoid setname(string name) - Names the image",
     [](TImage &image, TScriptArguments &arguments) {
         image.SetName(arguments.Text(0));
         // The image takes the name, and the variable that the member was called on is marked as
         // named beside it.
         arguments.owner->isNamed = true;
     }},
    {"setpalette", Code("splt"),
     "\tvoid setpalette(number palette) - "
     "Sets the colours: 0 \"gray\", 1 \"lava\", 2 \"rainbow\"",
     SetPalette, kRefresh},
    {"setpixel", Code("spxl"),
     "\t\tvoid setpixel(number x, number y, number value) - "
     "Sets the value at (x,y)",
     SetPixel},
    {"setscale", Code("scal"),
     "\t\tvoid setscale(number sampling [, number unit]) - "
     "Sets the size of a pixel and its unit, a number as for setcalibrationunit"},
    {"setsurveymode", Code("surv"),
     "\tvoid setsurveymode(number mode) - "
     "Chooses the shown range: 0 from the cross hair, 1 from the whole image",
     [](TImage &image, TScriptArguments &arguments) { image.ChooseSurvey(arguments.Int(0)); }, kRefresh},
    {"setlimits", Code("BlWh"),
     "\t\tvoid setlimits(number black, number white) - "
     "Sets the values that are shown black and white"},
    {"sharpen", Code("shrp"), "\t\tvoid sharpen() - Sharpens the image", Do<&TImage::Sharpen>, kRefresh},
    {"shift", Code("shft"),
     "\t\tvoid shift([number x, number y]) - "
     "Shifts the image to the left by x and upwards by y, around its edges; without them by half its size",
     Shift, kRefresh | kMoves},
    {"shiftcenter", Code("shft"),
     "\tvoid shiftcenter([number x, number y]) - "
     "As shift"},
    {"shiftwavefocus", Code("shfF"),
     "\tvoid shiftwavefocus(number focus [, number voltage = 300 [, number sampling]]) - "
     "Shifts the focus of a wave by a distance in A",
     ShiftFocus, kRefresh | kNotForLines},
    {"shiftorigin", Code("shft"),
     "\tvoid shiftorigin([number x, number y]) - "
     "As shift"},
    {"show", Code("dspl"), "\t\t\tvoid show() - Shows the image in a window"},
    {"showimage", Code("dspl"), "\t\tvoid showimage() - Shows the image in a window"},
    {"sigma", Code("sigm"),
     "\t\tnumber sigma() - "
     "Returns the standard deviation, in the selection if there is one",
     Sigma},
    {"sin", Code("sin "), "\t\t\tvoid sin() - Sine of every pixel", Do<&TImage::Sin>, kRefresh},
    {"sinh", Code("sinh"), "\t\t\tvoid sinh() - Hyperbolic sine of every pixel", Do<&TImage::Sinh>, kRefresh},
    {"smooth", Code("smth"), "\t\tvoid smooth() - Smooths the image", Do<&TImage::Smooth>, kRefresh},
    {"sobel", Code("sobl"), "\t\tvoid sobel() - Sobel filter", Do<&TImage::Sobel>, kRefresh | kNotForLines},
    {"sort", Code("sort"), "\t\t\tvoid sort() - Sorts the values", Sort, kRefresh},
    {"sq", Code("sqr "), "\t\t\tvoid sq() - Squares every pixel", Do<&TImage::Square>, kRefresh},
    {"sqrt", Code("sqrt"), "\t\t\tvoid sqrt() - Square root of every pixel", Do<&TImage::Sqrt>, kRefresh},
    {"square", Code("sqr "), "\t\tvoid square() - Squares every pixel"},
    {"stdv", Code("sigm"), "\t\t\tnumber stdv() - Returns the standard deviation"},
    {"sum", Code("sum "), "\t\t\tnumber sum() - Returns the sum of all values", Sum},
    {"tan", Code("tan "), "\t\t\tvoid tan() - Tangent of every pixel", Do<&TImage::Tan>, kRefresh},
    {"tanh", Code("tanh"), "\t\t\tvoid tanh() - Hyperbolic tangent of every pixel", Do<&TImage::Tanh>, kRefresh},
    {"thf", Code("ThrF"), "\t\t\tvoid thf([number strength = 1]) - Subtracts the background in Fourier space",
     Do<BackgroundFilter>, kRefresh | kNotForLines},
    {"ThresholdFilter", Code("ThrF"),
     "\tvoid ThresholdFilter([number strength = 1]) - "
     "Subtracts the background in Fourier space"},
    {"transpose", Code("trns"), "\t\tvoid transpose() - Exchanges rows and columns", Do<&TImage::Transpose>,
     kRefresh | kMoves},
    {"update", Code("updt"), "\t\tvoid update() - Refreshes the window of the image", Update, kRefresh},
    {"variance", Code("vrns"), "\t\tnumber variance() - Returns the square of the standard deviation", Variance},
    {"wf", Code("wien"), "\t\t\tvoid wf([number strength = 1]) - Wiener filter", Do<NoiseFilter>,
     kRefresh | kNotForLines},
    {"width", Code("wdth"), "\t\tnumber width() - Returns the width of the image"},
    {"wienerfilter", Code("wien"), "\tvoid wienerfilter([number strength = 1]) - Wiener filter"},
};

// Tests the rule before a member works on the image, so a refused call leaves the pixels as they
// were. An image of one row counts as a line; a single column does not.
void Check(TImage &image, int rules)
{
    if ((rules & kNotForLines) && image.height == 1)
        throw TScriptException{"Operation not allowed on 1-D Images"};
}

void Refresh(TImage &image, int rules)
{
    // The two flags work independently here, unlike for volumes. Drawn objects go first, as they
    // would mark other pixels after a turn or a shift, and the redraw then shows the window
    // without them.
    if (rules & kMoves)
        DropDrawnObjects(image);
    if (rules & kRefresh)
        RefreshShown(image);
}

} // namespace

const TScriptMembers<TImage> &ImageMembers()
{
    // Built at the first call and kept until the program ends, so the reference stays valid for
    // callers such as the highlighter. Check stands before Refresh in the list, as it does in the
    // course of a call.
    static const TScriptMembers<TImage> members{"Image", "Available Image Member Functions:\n\n", kMembers, Check,
                                                Refresh};
    return members;
}
