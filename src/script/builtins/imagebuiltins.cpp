/*
 * Gives scripts their functions for creating images and volumes, finding the ones in windows, and
 * reading or changing names, sizes, calibration, pixels, display range and storage order. Most
 * functions check the number of arguments, fetch the image from the first one, and leave their
 * answer in the shared ScriptResult or in variables passed by the script. Helpers such as
 * MakeImage, GiveFoundImage, GiveSampling and PixelOf hold what several of them share. ExprSize
 * and ExprSize3 differ: they evaluate their arguments themselves, because the object must exist
 * before the expression that fills it is worked out.
 */
#include "core/programstate.h"
#include "documents/imagefunctions.h"
#include "frame/windowlist.h"
#include "imagewindow/imagewindow.h"
#include "script/builtins/builtin.h"
#include "script/evaluator.h"
#include "script/expressiontarget.h"
#include "script/imageoperations.h"
#include "script/imagevalues.h"
#include "script/refresh.h"

// Making images, finding those on screen, and what can be read and changed of one. The
// functions that change an image do so in place.

namespace {

// --- making

/// "(name, width, height)" or "(width, height)", from an argument on.
void MakeImage(TScriptArguments &arguments, int pixelType)
{
    // Index of the width, counted from the end so that whatever precedes the sizes doesn't matter.
    // For ("a", 64, 32) it is 1, for (64, 32) it is 0, and for the four arguments of RealImage it
    // is 2. Callers must have made sure of at least two arguments, or the index is negative.
    const int size = arguments.Count() - 2;
    if (!arguments[size].IsNumber() || !arguments[size + 1].IsNumber())
        throw TScriptException{"The dimensions must be numbers"};
    const int width = arguments.Int(size), height = arguments.Int(size + 1);
    // Comes before the allocation, so that a refused size never reaches the constructor.
    CheckNewSize(width, height);
    // Anything in front of the sizes means that argument 0 is the name.
    const QString name = size > 0 ? arguments.Text(0) : QString();
    // The result takes over the new object through Adopt; images that already exist are wrapped
    // with the plain TRef constructor instead, as in GiveFoundImage.
    ScriptResult = TRef<TImage>::Adopt(new TImage(width, height, nullptr, 90, pixelType));
    if (!name.isEmpty())
        ScriptResult.Image()->SetName(name);
    // An empty string counts as no name: ("", 64, 32) gives the same unnamed image as (64, 32).
    ScriptResult.isNamed = !name.isEmpty();
}

void CreateImage(TScriptArguments &arguments)
{
    arguments.Expect(2, 3, "Wrong number of arguments to createimage");
    // Shares everything with CreateComplexImage but the pixel type.
    MakeImage(arguments, kFloat32);
}

void CreateComplexImage(TScriptArguments &arguments)
{
    arguments.Expect(2, 3, "Wrong number of arguments to createcompleximage");
    MakeImage(arguments, kComplex64);
}

void RealImage(TScriptArguments &arguments)
{
    arguments.Expect(4, "Wrong number of arguments to RealImage(string,number,number,number)");
    // The size in bytes is only checked and not passed on, since MakeImage reads the width and
    // height from the end and the name from the front.
    if (arguments.Int(1) != 4)
        throw TScriptException{"Brelvin only supports real images of 4 bytes"};
    MakeImage(arguments, kFloat32);
}

/// Evaluates the last argument as if it were assigned to the new object.
void FillByFormula(TScriptArguments &arguments, TScriptVariable object)
{
    // The formula is worked out as complex when the script assigns the outcome to a complex image
    // or volume, even though the object made here has its own type.
    const bool isComplex = AssignmentTarget == kComplexImageType || AssignmentTarget == kComplexVolumeType;
    // Adding the flag relies on each complex type having the number right after its real
    // counterpart. The target has to be set before EvaluateNext, so that names like iradius find
    // an object whose size they can take, and it lasts until this function returns.
    const TExpressionTarget atWork(object, object.type + isComplex);
    // No further argument means that the script left out the formula.
    if (!arguments.EvaluateNext())
        SyntaxError(kCommaExpected);
    AssignVariable(object, TScriptVariable(arguments[arguments.Count() - 1])); // as in a declaration
    ScriptResult = std::move(object);
}

// Works out the leading sizes and stops there. The formula stays unevaluated until its target
// exists, so callers must pass the number of sizes without it.
void EvaluateSizes(TScriptArguments &arguments, int count)
{
    for (int i = 0; i < count; ++i) {
        if (!arguments.EvaluateNext())
            SyntaxError(kCommaExpected);
    }
}

void ExprSize(TScriptArguments &arguments)
{
    // For ExprSize(64, 32, iradius) this evaluates 64 and 32; the image is then made, and only
    // FillByFormula evaluates iradius.
    EvaluateSizes(arguments, 2);
    const int width = arguments.Int(0), height = arguments.Int(1);
    CheckNewSize(width, height);
    FillByFormula(arguments, TRef<TImage>::Adopt(new TImage(width, height)));
}

void ExprSize3(TScriptArguments &arguments)
{
    // Three sizes precede the formula here, which is why the function is registered with four
    // arguments.
    EvaluateSizes(arguments, 3);
    const int nx = arguments.Int(0), ny = arguments.Int(1), nz = arguments.Int(2);
    CheckNewSize(nx, ny, nz);
    FillByFormula(arguments, TRef<TImage3D>::Adopt(new TImage3D(nx, ny, nz, TArray::kReal)));
}

// --- finding

/// A variable gets a copy of what the front window shows, as far as that is of its kind.
void CopyFrontImage(TScriptVariable &variable, const TScriptVariable &front)
{
    if (!variable.IsImage() && !variable.IsVolume() && !variable.IsStack())
        throw TScriptException{"Invalid argument to GetFrontImage(Image or Image3D or ImageStack)"};
    // Taken before the variable is initialised again, and used for the checks as well as for that
    // step.
    const int type = OwnType(variable);
    // Both checks come before InitVariable, so a window of the wrong kind throws while the
    // variable still has its old content. With no front window they are skipped.
    if (front.HasObject() && IsVolumeType(type) && !front.IsVolume())
        throw TScriptException{"Front Image is not a 3D image"};
    if (front.HasObject() && type == kStackType && !front.IsStack())
        throw TScriptException{"Front Image is not an ImageStack"};
    // Done even when nothing is in front, so that the variable doesn't go on holding its earlier
    // content as if it had been found.
    InitVariable(variable, type);
    // An image variable takes the single image that a front volume or stack shows; volume and
    // stack variables take the whole document.
    if (front.HasObject())
        AssignVariable(variable, variable.IsImage() ? TScriptVariable::Reference(ShownImage(front)) : front);
}

void GetFrontImage(TScriptArguments &arguments)
{
    arguments.Expect(0, 1, "Wrong number of arguments to GetFrontImage(Image ) or GetFrontImage()");
    // A closed graph has let go of its image.
    TImage *const curves = FrontGraphWindow ? FrontGraphWindow->ShownImage() : nullptr;
    TScriptVariable front;
    // A graph that still has an image goes before an image window. FrontImageWindow is followed
    // only when there are no curves, and then the condition has already shown that it isn't null.
    if (curves || FrontImageWindow)
        front = DocumentOf(curves ? curves : FrontImageWindow->ShownImage());

    if (arguments.Count() == 1) {
        // The copy needs a variable to go into; an expression has no referent.
        if (!arguments[0].referent)
            throw TScriptException{"Invalid argument to GetFrontImage(Image)"};
        CopyFrontImage(arguments.Output(0), front);
        // With a variable, a missing front window is an answer of 0 and not an error, so a script
        // can test for it. The form without arguments throws instead.
        ScriptResult = front.HasObject();
        return;
    }
    if (!front.HasObject())
        throw TScriptException{"No (or undefined) front image window"};
    ScriptResult = std::move(front);
    // Marks the result as the image itself, which is what := takes over, while = makes a copy.
    ScriptResult.hold = TScriptVariable::kReference;
}

/// The image itself becomes the result or, with a variable in front, that variable's.
void GiveFoundImage(TScriptArguments &arguments, TImage *image)
{
    // Callers have limited the count to one or two and have checked that the image isn't null;
    // neither is tested again here.
    if (arguments.Count() == 1) {
        ScriptResult = TScriptVariable::Reference(image);
        return;
    }
    // The variable comes to hold the found image itself, not a copy, so changes made through it
    // show up in the window's image.
    arguments.Output(0) = TRef<TImage>(image);
    ScriptResult = 1;
}

// Declared as never returning, so the code after a call may rely on the image having been found.
[[noreturn]] void FailUnknownImage(const QString &name)
{
    throw TScriptException{QString("The image '%1' does not exist").arg(name)};
}

void GetNamedImage(TScriptArguments &arguments)
{
    arguments.Expect(1, 2,
                     "Wrong number of arguments to getnamedimage(image,string) or getnamedimage(string)'");
    // The name is the last argument in both forms, whether or not a variable precedes it.
    const QString title = arguments.Text(arguments.Count() - 1);
    if (TImage *const image = FindImageByTitle(title))
        GiveFoundImage(arguments, image);
    else if (arguments.Count() == 2)
        ScriptResult = 0;
    else
        FailUnknownImage(title);
}

void GetNumberedImage(TScriptArguments &arguments)
{
    arguments.Expect(
        1, 2, "Wrong number of arguments to getnumberedimage(image,number) or getnumberedimage(number)'");
    // The number alone is given by the script, and the letter is added here: 3 looks for the tag
    // "A3".
    const QString tag = QString("A%1").arg(arguments.Rounded(arguments.Count() - 1));
    TImage *const image = FindImageByTag(tag);
    // Throws in both forms, so unlike GetNamedImage a script can't test for a missing image by
    // passing a variable.
    if (!image)
        FailUnknownImage(tag);
    GiveFoundImage(arguments, image);
}

void DoesImageExist(TScriptArguments &arguments)
{
    arguments.Expect(1, "Wrong number of arguments to DoesImageExist(String)");
    // The comparison turns the pointer into a yes or no; the image found is not kept.
    ScriptResult = FindImageByTitle(arguments.Text(0)) != nullptr;
}

// --- names and sizes

void GetName(TScriptArguments &arguments)
{
    arguments.Expect(1, "Wrong number of arguments to 'getname(image)'");
    ScriptResult = arguments.Image(0, "Argument %s to GetName is not an image").name;
}

void SetName(TScriptArguments &arguments)
{
    arguments.Expect(2, "Wrong number of arguments to SetName");
    ImageOrThrow(arguments, 0, "Argument %s to SetName is not an image").SetName(arguments.Text(1));
    // The name belongs to the image but this mark to the variable, so both must be set, as
    // MakeImage does for a new image.
    arguments.InPlace(0).isNamed = true;
}

void GetWidth(TScriptArguments &arguments)
{
    arguments.Expect(1, "Wrong number of arguments to 'getwidth(image)'");
    ScriptResult = arguments.Image(0, "Argument %s to GetWidth is not an image").width;
}

void GetHeight(TScriptArguments &arguments)
{
    arguments.Expect(1, "Wrong number of arguments to 'getheight(image)'");
    ScriptResult = arguments.Image(0, "Argument %s to GetHeight is not an image").height;
}

void GiveSize(TScriptArguments &arguments, const char *wrongType)
{
    const TImage &image = arguments.Image(0, wrongType);
    // Both sizes are read before anything is written. In GetSize(a, a, h) the first output
    // replaces the image variable, and the reference to its image might no longer be valid for the
    // height.
    const int width = image.width, height = image.height;
    arguments.Output(1) = width;
    arguments.Output(2) = height;
}

void GetSize(TScriptArguments &arguments)
{
    arguments.Expect(3, "Wrong number of arguments to 'getsize(image,number,number)'");
    GiveSize(arguments, "Argument %s to GetSize is not an image");
}

void Get2DSize(TScriptArguments &arguments)
{
    arguments.Expect(3, "Wrong number of arguments to 'get2size(image,number,number)'");
    GiveSize(arguments, "Argument %s to Get2DSize is not an image");
}

// --- calibration

/// The sampling as the result, or in the variables that follow the image.
void GiveSampling(TScriptArguments &arguments, const char *wrongType)
{
    const TImage &image = arguments.Image(0, wrongType);
    // Copied first for the same reason as in GiveSize: an output may be the variable that holds
    // the image.
    const float x = image.samplingX, y = image.samplingY;
    // With the image alone, only the x sampling is given. A second argument receives x, and y can
    // be had only through a third.
    if (arguments.Count() == 1)
        ScriptResult = x;
    if (arguments.Count() > 1)
        arguments.Output(1) = x;
    if (arguments.Count() > 2)
        arguments.Output(2) = y;
}

void GetCalibration(TScriptArguments &arguments)
{
    arguments.Expect(1, 3, "Wrong number of arguments to 'getcalibration(image)'");
    GiveSampling(arguments, "Argument %s to GetCalibration is not an image");
}

void GetScale(TScriptArguments &arguments)
{
    arguments.Expect(1, 3, "Wrong number of arguments to 'GetScale(image)'");
    GiveSampling(arguments, "Argument %s to GetScale is not an image");
}

void SetCalibration(TScriptArguments &arguments)
{
    arguments.Expect(2, 3,
                     "Wrong number of arguments to 'setcalibration(image,number)' or "
                     "'setcalibration(image,number,string)'");
    TImage &image = arguments.ImageInPlace(0, "Argument %s to SetCalibration is not an image");
    const float sampling = arguments.Number(1);
    // One number serves both axes; SetScale is the way to different ones.
    SetPixelSize(image, sampling, sampling);
    if (arguments.Count() > 2) {
        // Copied after SetPixelSize, so it carries the new sampling. Taken earlier, it would bring
        // the old sampling back when Calibrate applies it.
        TImageScale scale = image;
        scale.unitCode = kPixels; // the old unit doesn't fit the new number
        Calibrate(image, WithUnit(scale, arguments.Text(2)));
    }
}

void SetScale(TScriptArguments &arguments)
{
    arguments.Expect(
        2, 3, "Wrong number of arguments to 'SetScale(image,number)' or 'SetScale(image,number,number)'");
    TImage &image = arguments.ImageInPlace(0, "Argument %s to SetScale is not an image");
    const float x = arguments.Number(1);
    // A missing y takes the value of x: SetScale(a, 0.5) sets 0.5 on both axes, SetScale(a, 0.5,
    // 2) sets 0.5 and 2.
    SetPixelSize(image, x, arguments.Number(2, x));
}

void GetCalibrationUnit(TScriptArguments &arguments)
{
    arguments.Expect(1, "Wrong number of arguments to 'getcalibrationunit(image)'");
    // Gives the code as a number; GetUnitString gives the text.
    ScriptResult = arguments.Image(0, "Argument %s to GetCalibrationUnit is not an image").unitCode;
}

void SetCalibrationUnit(TScriptArguments &arguments)
{
    arguments.Expect(1, 2, "Wrong number of arguments to 'setcalibrationunit(image,number)'");
    TImage &image = arguments.ImageInPlace(0, "Argument %s to SetCalibrationUnit is not an image");
    // Without a second argument the image goes back to pixels.
    SetUnit(image, arguments.Rounded(1, kPixels));
}

void GetUnitString(TScriptArguments &arguments)
{
    arguments.Expect(1, "Wrong number of arguments to 'GetUnitString(image)'");
    // The text is that of the x axis alone.
    ScriptResult = arguments.Image(0, "Argument %s to GetUnitString is not an image").unitX;
}

void SetUnitString(TScriptArguments &arguments)
{
    arguments.Expect(2, "Wrong number of arguments to 'SetUnitString(image,string)'");
    TImage &image = arguments.ImageInPlace(0, "Argument %s to SetUnitString is not an image");
    // Starts from the scale with its present unit, whereas SetCalibration resets the unit to
    // pixels first because it has just set a new number.
    Calibrate(image, WithUnit(image, arguments.Text(1)));
}

// --- pixels

/// The position that follows the image; it lies within it.
QPoint PixelOf(TScriptArguments &arguments, const TImage &image)
{
    // Takes arguments 1 and 2, so it fits only functions whose image comes first and is followed
    // by x and y.
    const QPoint pixel(arguments.Rounded(1), arguments.Rounded(2));
    // Positions run from 0 to one less than the size: in an image 256 wide, x = 255 passes, while
    // 256 and -1 throw. GetPixel depends on this, since it reads through a bare pointer.
    if (!QRect(0, 0, image.width, image.height).contains(pixel))
        throw TScriptException{QString("Pixel [%1,%2] is not within image").arg(pixel.x()).arg(pixel.y())};
    return pixel;
}

void GetPixel(TScriptArguments &arguments)
{
    arguments.Expect(3, "Wrong number of arguments to GetPixel");
    const TImage &image = ImageOrThrow(arguments, 0, "Argument %s to GetPixel is not an image");
    const QPoint pixel = PixelOf(arguments, image);
    const float *const value = image.array.PixelPtr(pixel.x(), pixel.y());
    // The type of the result follows the image. The second float belongs to this pixel only in a
    // complex image, so it must not be read otherwise.
    if (image.isComplex)
        ScriptResult = std::complex<float>(value[0], value[1]);
    else
        ScriptResult = value[0];
}

void GetPixelAmplitude(TScriptArguments &arguments)
{
    arguments.Expect(3, "Wrong number of arguments to GetPixelAmplitude(number,number)");
    const TImage &image = ImageOrThrow(arguments, 0, "Argument %s to GetPixelAmplitude is not an image");
    const QPoint pixel = PixelOf(arguments, image);
    // Works for real and complex images through the same call, with no branch on the type as in
    // GetPixel.
    ScriptResult = image.GetModulusAt(pixel.x(), pixel.y());
}

void GetPixelPhase(TScriptArguments &arguments)
{
    arguments.Expect(3, "Wrong number of arguments to GetPixelPhase(number x, number y)");
    const TImage &image = ImageOrThrow(arguments, 0, "Argument %s to GetPixelPhase is not an image");
    const QPoint pixel = PixelOf(arguments, image);
    // Takes the position already checked by PixelOf, as the other pixel functions do.
    ScriptResult = image.PhaseAt(pixel.x(), pixel.y());
}

void GetPixelReal(TScriptArguments &arguments)
{
    arguments.Expect(
        3, 4, "Wrong number of arguments to GetPixelReal(number x, number y [, number radiusToAverage])");
    const TImage &image = ImageOrThrow(arguments, 0, "Argument %s to GetPixelReal is not an image");
    const QPoint pixel = PixelOf(arguments, image);
    // Without a fourth argument the radius is 0. Only the centre has been checked against the
    // image; a disc near the border may reach beyond it.
    ScriptResult = image.GetPixelReal(pixel.x(), pixel.y(), arguments.Rounded(3, 0));
}

void GetPixelImag(TScriptArguments &arguments)
{
    arguments.Expect(
        3, 4, "Wrong number of arguments to GetPixelImag(number x, number y [, number radiusToAverage])");
    const TImage &image = ImageOrThrow(arguments, 0, "Argument %s to GetPixelImag is not an image");
    const QPoint pixel = PixelOf(arguments, image);
    // Mirrors GetPixelReal, with the same default radius and the same check of the centre alone.
    ScriptResult = image.GetPixelImag(pixel.x(), pixel.y(), arguments.Rounded(3, 0));
}

/// Only for variables: the image of an expression would be lost with the change.
void SetPixel(TScriptArguments &arguments)
{
    arguments.Expect(4, "Wrong number of arguments to SetPixel");
    // Logs and returns, so the script runs on. It comes before the image and the position are
    // looked at, and a wrong position in such a call is therefore not reported.
    if (!arguments[0].referent)
        return LogForLine("Nothing has changed", ": the image is no variable");
    TImage &image = ImageOrThrow(arguments, 0, "Argument %s to SetPixel is not an image");
    const QPoint pixel = PixelOf(arguments, image);
    const TScriptVariable &value = arguments[3];
    // The type of the value decides, not that of the image: a complex number goes to
    // SetPixelValue, anything else is turned into a plain number first.
    if (value.type == kComplexType)
        image.SetPixelValue(pixel.x(), pixel.y(), VariableToComplex(value));
    else
        image.SetPixel(pixel.x(), pixel.y(), VariableToNumber(value));
    // Tells the image about the write but doesn't refresh its window, so a script that sets many
    // pixels has to call UpdateImage to see them.
    image.ValuesChanged();
}

// --- display range and storage

void GetSurveyMode(TScriptArguments &arguments)
{
    arguments.Expect(1,
                     "Wrong number of arguments to GetSurveyMode(SurveyMode kCrossHair=0, kEntireImage = 1 ");
    // Reads the mode that SetSurveyMode chooses, as its bare number.
    ScriptResult =
        ImageOrThrow(arguments, 0, "Argument %s to GetSurveyMode is not an image", "%s is not an image")
            .displayRangeMode;
}

void SetSurveyMode(TScriptArguments &arguments)
{
    arguments.Expect(
        2, "Wrong number of arguments to SetSurveyMode(image. SurveyMode kCrossHair=0, kEntireImage = 1 ");
    TImage &image =
        arguments.ImageInPlace(0, "Argument %s to SetSurveyMode is not an image", "%s is not an image");
    image.ChooseSurvey(arguments.Rounded(1));
    // Comes after the choice, so that the window is drawn with the new range.
    RefreshShown(image);
}

void ConvertToRealSpace(TScriptArguments &arguments)
{
    arguments.Expect(1, "Wrong number of arguments to ConvertToRealSpace(Image)");
    TImage &image = arguments.ImageInPlace(0, "Argument %s to ConvertToRealSpace is not an image");
    // Differs from ConvertToReciprocalSpace in this flag alone. The image is changed in place, so
    // whatever else holds it sees the new order too.
    image.SetRealSpace(true);
    RefreshShown(image);
}

void ConvertToReciprocalSpace(TScriptArguments &arguments)
{
    arguments.Expect(1, "Wrong number of arguments to ConvertToReciprocalSpace(Image)");
    TImage &image = arguments.ImageInPlace(0, "Argument %s to ConvertToReciprocalSpace is not an image");
    // The order of storage changes before the refresh, which then works on the rearranged image.
    image.SetRealSpace(false);
    RefreshShown(image);
}

// Several names may share a function, as the five for a new real image do, so a change to
// CreateImage reaches them all. OneByOne marks functions that call EvaluateNext themselves; a
// function that needs its arguments evaluated beforehand must be entered with a plain number. The
// lower-case name is the key, and the text after the function is the signature and its
// description, split by a line break and a tab.
const TScriptBuiltin kBuiltins[] = {
    {"createimage", 3, CreateImage,
     "image CreateImage([string name,] number width, number height)\n\tNew image of zeros"},
    {"createfloatimage", 3, CreateImage,
     "image CreateFloatImage([string name,] number width, number height)\n\tNew image of zeros"},
    {"createnewimage", 3, CreateImage,
     "image CreateNewImage([string name,] number width, number height)\n\tNew image of zeros"},
    {"createrealimage", 3, CreateImage,
     "image CreateRealImage([string name,] number width, number height)\n\tNew image of zeros"},
    {"newimage", 3, CreateImage,
     "image NewImage([string name,] number width, number height)\n\tNew image of zeros"},
    {"createcompleximage", 3, CreateComplexImage,
     "image CreateComplexImage([string name,] number width, number height)\n\tNew complex image of zeros"},
    {"realimage", 4, RealImage,
     "image RealImage(string name, number bytes, number width, number height)\n"
     "\tNew image of zeros; the bytes of a pixel must be 4"},
    {"createimagefromdisplay", 0, [](TScriptArguments &) { ScriptResult = TRef<TImage>(); },
     "image CreateImageFromDisplay()\n\tAccepted for old scripts; gives no image"},
    {"exprsize", OneByOne(3), ExprSize,
     "image ExprSize(number width, number height, expression)\n"
     "\tImage of a size, filled by an expression such as iradius"},
    {"exprsize3", OneByOne(4), ExprSize3,
     "image3d ExprSize3(number nx, number ny, number nz, expression)\n"
     "\tVolume of a size, filled by an expression such as iradius"},
    {"getfrontimage", 2, GetFrontImage,
     "image GetFrontImage([image result])\n"
     "\tThe image of the front window: behind = a copy without a window, behind := itself"},
    {"getnamedimage", 2, GetNamedImage,
     "image GetNamedImage([image result,] string name)\n"
     "\tThe image of the window with this name: behind = a copy without a window, behind := itself"},
    {"getnumberedimage", 2, GetNumberedImage,
     "image GetNumberedImage([image result,] number tag)\n"
     "\tThe image of the window with the tag A and this number: behind = a copy without a window, behind :=\n"
     "\titself"},
    {"doesimageexist", 1, DoesImageExist,
     "number DoesImageExist(string name)\n\t1 when a window shows an image of this name"},
    {"getname", 1, GetName, "string GetName(image source)\n\tName of an image"},
    {"setname", 2, SetName, "void SetName(image source, string name)\n\tNames an image"},
    {"getwidth", 1, GetWidth, "number GetWidth(image source)\n\tWidth in pixels"},
    {"getheight", 1, GetHeight, "number GetHeight(image source)\n\tHeight in pixels"},
    {"getsize", 3, GetSize,
     "void GetSize(image source, number width, number height)\n"
     "\tGives the size of an image in two variables"},
    {"get2dsize", 3, Get2DSize,
     "void Get2DSize(image source, number width, number height)\n"
     "\tGives the size of an image in two variables"},
    {"getcalibration", 3, GetCalibration,
     "number GetCalibration(image source [, number x [, number y]])\n"
     "\tSize of a pixel, in variables when they are given"},
    {"getscale", 3, GetScale,
     "number GetScale(image source [, number x [, number y]])\n"
     "\tSize of a pixel, in variables when they are given"},
    {"setcalibration", 3, SetCalibration,
     "void SetCalibration(image source, number sampling [, string unit])\n"
     "\tSets the size of a pixel, and its unit, such as \"nm\", \"Angstrom\" or \"1/nm\""},
    {"setscale", 3, SetScale,
     "void SetScale(image source, number x [, number y = x])\n"
     "\tSets the size of a pixel. The member setscale takes a size and the code of a unit"},
    {"getcalibrationunit", 1, GetCalibrationUnit,
     "number GetCalibrationUnit(image source)\n"
     "\tCode of the unit: 0 pixels, 1 Angstrom, 2 nm, 3 to 5 their reciprocals, 6 eV, 7 1/eV"},
    {"setcalibrationunit", 2, SetCalibrationUnit,
     "void SetCalibrationUnit(image source [, number unit = 0])\n"
     "\tSets the unit: 0 pixels, 1 Angstrom, 2 nm, 3 to 5 their reciprocals, 6 eV, 7 1/eV"},
    {"getunitstring", 1, GetUnitString, "string GetUnitString(image source)\n\tUnit of an image"},
    {"getcalibrationunitstring", 1, GetUnitString,
     "string GetCalibrationUnitString(image source)\n\tUnit of an image"},
    {"setunitstring", 2, SetUnitString,
     "void SetUnitString(image source, string unit)\n"
     "\tSets the unit of an image, such as \"nm\", \"Angstrom\" or \"1/nm\""},
    {"getpixel", 3, GetPixel,
     "number GetPixel(image source, number x, number y)\n"
     "\tValue of a pixel, counted from 0"},
    {"getpixelamplitude", 3, GetPixelAmplitude,
     "number GetPixelAmplitude(image source, number x, number y)\n\tModulus of a pixel"},
    {"getpixelphase", 3, GetPixelPhase,
     "number GetPixelPhase(image source, number x, number y)\n\tPhase of a pixel"},
    {"getpixelreal", 4, GetPixelReal,
     "number GetPixelReal(image source, number x, number y [, number radius = 0])\n"
     "\tReal part at a pixel, averaged over a disc"},
    {"getpixelimag", 4, GetPixelImag,
     "number GetPixelImag(image source, number x, number y [, number radius = 0])\n"
     "\tImaginary part at a pixel, averaged over a disc"},
    {"setpixel", 4, SetPixel,
     "void SetPixel(image source, number x, number y, number value)\n"
     "\tChanges a pixel; UpdateImage shows it"},
    {"getsurveymode", 1, GetSurveyMode,
     "number GetSurveyMode(image source)\n"
     "\tPixels that set the display range: 0 cross hair, 1 entire image"},
    {"getsurveytechnique", 1, GetSurveyMode,
     "number GetSurveyTechnique(image source)\n"
     "\tPixels that set the display range: 0 cross hair, 1 entire image"},
    {"setsurveymode", 2, SetSurveyMode,
     "void SetSurveyMode(image source, number mode)\n"
     "\tChooses the pixels that set the display range: 0 cross hair, 1 entire image"},
    {"setsurveytechnique", 2, SetSurveyMode,
     "void SetSurveyTechnique(image source, number mode)\n"
     "\tChooses the pixels that set the display range: 0 cross hair, 1 entire image"},
    {"converttorealspace", 1, ConvertToRealSpace,
     "void ConvertToRealSpace(image source)\n\tStores the pixels as they are shown"},
    {"converttoreciprocalspace", 1, ConvertToReciprocalSpace,
     "void ConvertToReciprocalSpace(image source)\n\tStores the pixels in the order of a Fourier transform"},
};

} // namespace

// Gives a view of the static table without copying it; the table itself can't be reached from
// outside in any other way.
std::span<const TScriptBuiltin> ImageBuiltins()
{
    return kBuiltins;
}
