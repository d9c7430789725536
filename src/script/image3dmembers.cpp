/*
 * Carries out the calls that a script makes on a volume. The table kMembers joins names with a
 * four-character code, a help text, a function and flags; the functions read their input from
 * TScriptArguments and leave a value in ScriptResult or in output arguments. An entry without a
 * function shares its code with one that has a function, and so is another name for it.
 * Image3DMembers hands out the table together with Refresh, which turns the flags into news for
 * the volume and its window. Members without flags that change something, such as setimage, have
 * to tell the volume themselves.
 */
#include "core/filenames.h"
#include "core/host.h"
#include "displayobjects/peak.h"
#include "documents/imagefunctions.h"
#include "script/evaluator.h"
#include "script/members.h"
#include "script/refresh.h"
#include "volumes/projectionfill.h"
#include "volumes/sectiontransforms.h"
#include "volumes/volumefilters.h"
#include "volumes/volumegeometry.h"
#include "volumes/volumeparts.h"

namespace {

/// Flags of the members.
enum TRule {
    kRefresh = 1, ///< the section image follows the voxels
    kMoves = 2,   ///< voxels get other places
};

// ---- models of simple members

template<void (TArray3D::*operation)()>
void Do(TImage3D &volume, TScriptArguments &)
{
    (volume.voxels.*operation)();
}

// Takes free functions, where Do takes methods of the voxel array. The operation is a template
// argument, so each use gives a plain function that fits into the table.
template<void (*operation)(TImage3D &)>
void Run(TImage3D &volume, TScriptArguments &)
{
    operation(volume);
}

/// The same with a number.
template<void (*operation)(TImage3D &, float)>
void RunWith(TImage3D &volume, TScriptArguments &arguments)
{
    operation(volume, arguments.Number(0));
}

// KeepPart does the work for all entries of this kind; they differ in the template argument alone.
template<TComplexDisplayMode part>
void Part(TImage3D &volume, TScriptArguments &)
{
    KeepPart(volume, part);
}

// Works for any data member that ScriptResult can take, such as nz or isComplex. Its entries carry
// no flags, as nothing changes.
template<auto field>
void Get(TImage3D &volume, TScriptArguments &)
{
    ScriptResult = volume.*field;
}

// Answers with a line in the log and no exception, so the script goes on with the volume as it
// was.
void Nothing(TImage3D &, TScriptArguments &)
{
    WriteToLog("This function does not change volumes\n");
}

// ---- values

void Ceiling(TImage3D &volume, TScriptArguments &arguments)
{
    // The count is checked before a voxel is touched; Floor and Power do the same.
    arguments.Expect(1, "Wrong number of arguments to 'ceiling(number power)'");
    volume.voxels.Ceiling(arguments.Number(0));
}

void Floor(TImage3D &volume, TScriptArguments &arguments)
{
    arguments.Expect(1, "Wrong number of arguments to 'floor(number power)'");
    volume.voxels.Floor(arguments.Number(0));
}

void Power(TImage3D &volume, TScriptArguments &arguments)
{
    arguments.Expect(1, "Wrong number of arguments to 'pow(number power)'");
    volume.voxels.Pow(arguments.Number(0));
}

// Serves both min and max: the search is the template argument, and both searches give the
// position through three pointers.
template<float (TArray3D::*find)(int *, int *, int *) const>
void Extreme(TImage3D &volume, TScriptArguments &arguments)
{
    int position[3] = {};
    const float value = (volume.voxels.*find)(&position[0], &position[1], &position[2]);
    // The outputs are optional. With max(x, y) the first two coordinates are set and z is dropped;
    // arguments behind the third are left alone.
    for (int i = 0; i < std::min(arguments.Count(), 3); ++i)
        arguments.SetOutput(i, position[i]);
    ScriptResult = value;
}

// ---- the volume as a whole

/// The function of that name takes a sampling, as the member of images does.
void Adjust(TImage3D &volume, TScriptArguments &arguments)
{
    // The flag counts when it is the sole argument; with none or several the volume is adjusted
    // without upsampling.
    AdjustSampling(volume, arguments.Count() == 1 && arguments.Flag(0));
    const QString flag = arguments.Count() == 1 ? NumberText(arguments[0]) : "0";
    // A number such as 0.5 looks like a sampling, which the member of images takes. Here it has
    // already been read as a flag, so the log says so and names the function that does take a
    // sampling.
    if (flag != "0" && flag != "1")
        LogForLine("adjustsampling has taken " + flag + " for a yes",
                   QString(": adjustsampling(%1, %2) sets a sampling").arg(arguments.owner->Name(), flag));
}

void RepeatSections(TImage3D &volume, TScriptArguments &arguments)
{
    // The 1 is the count along z: the volume is repeated within its sections, and their number
    // stays.
    Repeat(volume, arguments.Int(0), arguments.Int(1), 1);
}

void Fill(TImage3D &volume, TScriptArguments &arguments)
{
    static const char *const missing = "The image %s does not exist";
    const TImage &image = arguments.Image(0, missing, missing);
    // The third argument is read when there are exactly three; otherwise the axis lies at 90
    // degrees.
    FillFromProjection(volume, image, arguments.Number(1), arguments.Count() == 3 ? arguments.Number(2) : 90);
}

// ---- voxels

/// Positions from 0 up to the last voxel of each axis.
void CheckVoxel(const TImage3D &volume, TScriptArguments &arguments, const char *notNumbers, float least = 0)
{
    // All three types are tested first, because the range check and its message read the arguments
    // as numbers.
    for (int i = 0; i < 3; ++i)
        if (!arguments[i].IsNumber())
            ScriptError(notNumbers);
    const int size[3] = {volume.nx, volume.ny, volume.nz};
    for (int i = 0; i < 3; ++i) {
        // With least at -0.5 and a size of 64, positions from -32 to below 64 pass; with least at
        // 0 they start at 0. The test asks for what is allowed, so a NaN, for which both
        // comparisons are false, is refused too.
        if (arguments.Number(i) >= least * size[i] && arguments.Number(i) < size[i])
            continue;
        throw TScriptException{QString::asprintf("Voxel out of range. [%d, %d, %d] not within [%d, %d, %d]",
                                                 arguments.Rounded(0), arguments.Rounded(1), arguments.Rounded(2),
                                                 volume.nx - 1, volume.ny - 1, volume.nz - 1)};
    }
}

void GetVoxel(TImage3D &volume, TScriptArguments &arguments)
{
    arguments.Expect(3, "Number of arguments to GetVoxel must be 3");
    CheckVoxel(volume, arguments, "First, second and third argument to GetVoxel must be a number");
    // Real volumes are interpolated, so a position of 2.5 lies between the voxels 2 and 3. Complex
    // ones are read below at whole positions, without interpolation.
    if (!volume.voxels.isComplex) {
        ScriptResult = volume.voxels.GetInterpolatedVoxel(arguments.Number(0), arguments.Number(1), arguments.Number(2));
        return;
    }
    const TArray3D &voxels = volume.voxels;
    // A complex voxel is a pair of floats side by side, the real part first.
    const float *const voxel = voxels.GetVoxelPtr(arguments.Int(0), arguments.Int(1), arguments.Int(2));
    ScriptResult = std::complex<float>(voxel[0], voxel[1]);
}

/// Complex voxels in reciprocal space count from the middle; there negative positions
/// down to minus half the size exist too.
void SetVoxel(TImage3D &volume, TScriptArguments &arguments)
{
    arguments.Expect(4, "Number of arguments to SetVoxel must be 4");
    const TScriptVariable &value = arguments[3];
    // All three conditions must hold. A plain number that is set into the same volume counts from
    // the first voxel instead, and negative positions are refused for it.
    const bool isCentred = volume.voxels.isComplex && !volume.InRealSpace() && value.type == kComplexType;
    CheckVoxel(volume, arguments, "First, second and third argument to SetVoxel must be a number",
               isCentred ? -0.5f : 0);
    const float x = arguments.Number(0), y = arguments.Number(1), z = arguments.Number(2);
    // This case must come before the plain complex one, whose condition it meets as well. The
    // casts cut towards zero, so -1.5 goes to -1.
    if (isCentred)
        volume.SetVoxelCentred(int(x), int(y), int(z), VariableToComplex(value));
    else if (volume.voxels.isComplex && value.type == kComplexType)
        volume.voxels.SetVoxelComplex(x, y, z, VariableToComplex(value));
    else if (volume.voxels.isComplex && value.IsNumber())
        volume.voxels.SetVoxelComplex(x, y, z, arguments.Number(3));
    else if (value.IsNumber())
        volume.voxels.SetVoxel(x, y, z, arguments.Number(3));
    // The table gives setvoxel no flags, so Refresh does nothing after it, and the volume has to
    // hear of the new value here.
    volume.ValuesChanged();
}

// ---- sections and peaks

int SectionPosition(const TImage3D &volume, TScriptArguments &arguments, int i, const char *text)
{
    // The type is tested before the value is read. With 40 sections the positions 0 to 39 pass.
    // The text must have two places for whole numbers, which get 0 and the last position.
    const bool exists = arguments[i].IsNumber() && arguments.Number(i) >= 0 && arguments.Number(i) < volume.nz;
    if (!exists)
        throw TScriptException{QString::asprintf(text, 0, volume.nz - 1)};
    return arguments.Int(i);
}

void GetImage(TImage3D &volume, TScriptArguments &arguments)
{
    const int z =
        SectionPosition(volume, arguments, 0, "Position of image to retrieve is out of range [%d - %d]");
    TRef<TImage> section = volume.GetSection(z);
    if (volume.keepsImageUnits) // which the transform of a single image doesn't
        section->ToggleReciprocalUnits();
    // The result takes over the reference, so the image lives on behind this function.
    ScriptResult = std::move(section);
}

/// How far apart sections lie in the scale of an image. An angle stays, and so does what is no length.
float StepIn(const TImage3D &volume, const TImage &image)
{
    // For this kind the step is taken as it stands, before pixels or units are looked at.
    if (volume.kind == 8)
        return volume.samplingZ;
    // The step keeps its proportion to the pixel: 2 at a sampling of 1 becomes 1 when the pixels
    // of the image measure 0.5.
    if (volume.CountsPixels()) // voxels without a scale are cubes, and stay so
        return volume.samplingZ / volume.samplingX * image.samplingX;
    if (!IsLength(volume.unitCode) || !IsLength(image.unitCode))
        return volume.samplingZ;
    // Both scales go through angstrom. A step of 2 nm is 20 A: divided by 1 for an image in A it
    // gives 20, divided by 10 for an image in nm it gives 2 again.
    return float(InAngstrom(volume.samplingZ, volume.unitCode) / InAngstrom(1, image.unitCode));
}

/// An image without a scale, as a formula, leaves the volume its own.
void TakeScaleOf(TImage3D &volume, const TImage &image)
{
    if (image.CountsPixels() && image.samplingX == 1 && image.samplingY == 1)
        return;
    // This has to come before TakeScale, since StepIn reads the sampling and the unit that the
    // volume still has.
    const float step = StepIn(volume, image);
    // The log tells the distance where it was worked out from a mere count of pixels. A volume of
    // one section has no distance to tell.
    if (volume.CountsPixels() && volume.nz > 1)
        LogForLine("The volume takes the scale of its sections",
                   QString(": they lie %1 %2 apart").arg(double(step)).arg(image.unitX));
    // Copies just the scale out of the image, so that the angle can be exchanged without touching
    // the image. The volume keeps its own angle, while size of pixel and unit come from the
    // section.
    TImageScale ofSections = image;
    ofSections.axisAngle = volume.axisAngle;
    volume.TakeScale(ofSections, step);
}

void SetImage(TImage3D &volume, TScriptArguments &arguments)
{
    const TImage &image = arguments.Image(0, "Image does not exist", "Image does not exist");
    const int z = SectionPosition(volume, arguments, 1, "Position of image to set is out of range [%d - %d]");
    // Both refusals write to the log and return before the scale is touched. They raise no
    // exception, so a script that sets many sections goes on with the next one.
    if (image.isComplex && !volume.isComplex)
        return WriteToLog("A complex image does not fit into a real volume, which has not changed\n");
    // SetSectionData has to leave the volume as it was when it gives false, since the log then
    // says that nothing has changed.
    if (!volume.SetSectionData(image, z))
        return WriteToLog("The image does not fit into the volume, which has not changed\n");
    TakeScaleOf(volume, image);
    // News of the content is due when the current section was replaced. A change in another
    // section marks the volume as modified and leaves it at that.
    if (z == volume.currentSection)
        volume.ContentChanged();
    else
        volume.modified = true;
    // The table gives setimage no flags, so the window is told here; a volume without a window
    // needs nothing.
    if (volume.widget)
        volume.SectionImage()->ShowNews();
}

void GetPeakList(TImage3D &volume, TScriptArguments &)
{
    // A list that exists but is empty counts as none here, whereas haspeaklist asks for the
    // existence alone. So a script can get a yes there and still meet this exception.
    if (!volume.peakList || volume.peakList->Count() == 0)
        throw TScriptException{"The Image has no peak list"};
    auto result = TRef<TImage>::Adopt(new TImage(4, volume.peakList->Count()));
    // The values are written one after another, four for each peak, so z of the second peak lands
    // at index 6. The image has exactly 4 x Count() places, and the pointer must move once for
    // each value.
    float *value = result->array.Write();
    for (const auto &peak : volume.peakList->Items())
        for (const double part : {peak->x, peak->y, peak->z, double(peak->value1)})
            *value++ = float(part);
    ScriptResult = std::move(result);
}

void SetPeakList(TImage3D &volume, TScriptArguments &arguments)
{
    static const char *const text = "SetPeakList takes an Image 4 x numpeaks as an argument";
    // Up to 10 arguments pass, but the first one alone is read.
    arguments.Expect(1, 10, text);
    const TImage &peaks = arguments.Image(0, text, text);
    // This is the layout that getpeaklist gives, x, y, z and value in a row, so its result can be
    // set again. Other widths are refused before the present list is touched.
    if (peaks.width != 4)
        throw TScriptException{text};
    volume.SetPeakListFromImage(peaks);
}

// ---- size, calibration, showing, saving

void GetSize(TImage3D &volume, TScriptArguments &arguments)
{
    // All three outputs are set without a look at the count, unlike in GetCalibration, which sets
    // as many as the script has given.
    arguments.SetOutput(0, volume.nx);
    arguments.SetOutput(1, volume.ny);
    arguments.SetOutput(2, volume.nz);
}

void GetCalibration(TImage3D &volume, TScriptArguments &arguments)
{
    const float sampling[3] = {volume.samplingX, volume.samplingY, volume.samplingZ};
    for (int i = 0; i < std::min(arguments.Count(), 3); ++i)
        arguments.SetOutput(i, sampling[i]);
}

void SetImageSpace(TImage3D &volume, TScriptArguments &arguments)
{
    // Zero means real space, and any other number reciprocal space.
    if (arguments.Number(0) == 0)
        volume.voxels.ConvertToRealSpaceStorage();
    else
        volume.voxels.ConvertToReciprocalSpaceStorage();
    volume.ContentChanged();
}

void SetSurveyMode(TImage3D &volume, TScriptArguments &arguments)
{
    // The range is chosen on the image of the section, not on the volume. No flag asks for a
    // refresh in the table, so the display is updated right here.
    volume.SectionImage()->ChooseSurvey(arguments.Int(0));
    volume.SectionImage()->UpdateDisplay();
}

void Display(TImage3D &volume, TScriptArguments &arguments)
{
    // A first argument other than the number 1 shows the volume as it is; after display(0, 1) the
    // second one has no effect either.
    if (arguments.Count() > 0 && arguments[0].IsNumber() && arguments.Number(0) == 1) {
        // The angle comes first, so that the cubic voxels are made from upright axes. Both steps
        // change the volume itself and not a copy for the window.
        AdjustAngle(volume);
        AdjustSampling(volume, arguments.Count() == 2 && arguments.Flag(1));
    }
    volume.Show();
}

void Save(TImage3D &volume, TScriptArguments &arguments)
{
    arguments.Expect(0, 1, "Argument to Save is either none or a filename");
    QString path;
    if (arguments.Count() == 0) {
        // When the dialog gives no name, the call ends without a file and without an error.
        if (!GetSaveFileName("Save Image3D as", FileNameFor(volume.title, "mrc"), path, Code("MRC ")))
            return;
    } else if (arguments[0].type != kStringType) {
        ScriptError("Argument to Save must be a string");
    } else {
        path = ScriptFilePath(arguments.Text(0));
    }
    // Both ways end here: the file is written by the same function, whether the name comes from
    // the dialog or from the script.
    SaveToMRCFile(volume, path);
}

// ---- the table

const TScriptMember<TImage3D> kMembers[] = {
    {"acos", Code("acos"), "\t\t\tvoid acos() - Arc cosine of every voxel", Do<&TArray3D::Acos>, kRefresh},
    {"acosh", Code("acsh"), "\t\tvoid acosh() - Inverse hyperbolic cosine of every voxel",
     Do<&TArray3D::Acosh>, kRefresh},
    {"adjustangle", Code("angl"), "\tvoid adjustangle() - Resamples the volume to orthogonal axes",
     Run<AdjustAngle>, kRefresh},
    {"adjustsampling", Code("smpl"), "\tvoid adjustsampling([bool upsample = 0]) - "
     "Resamples the volume to cubic voxels",
     Adjust, kRefresh},
    {"amplitude", Code("modu"), "\t\tvoid amplitude() - Replaces complex values by their modulus",
     Part<kShowModulus>, kRefresh},
    {"asin", Code("asin"), "\t\t\tvoid asin() - Arc sine of every voxel", Do<&TArray3D::Asin>, kRefresh},
    {"asinh", Code("asnh"), "\t\tvoid asinh() - Inverse hyperbolic sine of every voxel",
     Do<&TArray3D::Asinh>, kRefresh},
    {"atan", Code("atan"), "\t\t\tvoid atan() - Arc tangent of every voxel", Do<&TArray3D::Atan>, kRefresh},
    {"atan2", Code("atn2"), "\t\tvoid atan2() - Replaces complex values by their phase",
     [](TImage3D &volume, TScriptArguments &) { volume.voxels.Atan2(); volume.returnsToReal = true; }, kRefresh},
    {"atanh", Code("atnh"), "\t\tvoid atanh() - Inverse hyperbolic tangent of every voxel",
     Do<&TArray3D::Atanh>, kRefresh},
    {"beginfill", Code("BgFl"), "\t\tvoid beginfill() - Begins to fill the volume from projections",
     Run<BeginFill>, kRefresh},
    {"ceiling", Code("ceil"),
     "\t\tvoid ceiling(number max) - Limits the values from above", Ceiling, kRefresh},
    {"clip", Code("clip"), "\t\t\tvoid clip() - Has no effect", Nothing},
    {"cmsq", Code("cmsq"), "\t\t\tvoid cmsq() - Has no effect", Nothing},
    {"cos", Code("cos "), "\t\t\tvoid cos() - Cosine of every voxel", Do<&TArray3D::Cos>, kRefresh},
    {"cosh", Code("cosh"),
     "\t\t\tvoid cosh() - Hyperbolic cosine of every voxel", Do<&TArray3D::Cosh>, kRefresh},
    {"depth", Code("dpth"), "\t\tnumber depth() - Returns the number of sections", Get<&TImage3D::nz>},
    {"display", Code("dspl"), "\t\tvoid display([number adjust = 0 [, bool upsample = 0]]) - "
     "Shows the volume in a window, with 1 upright and of cubic voxels",
     Display},
    {"endfill", Code("EnFl"), "\t\tvoid endfill() - Ends the filling from projections",
     Run<EndFill>, kRefresh},
    {"exp", Code("exp "), "\t\t\tvoid exp() - Exponential of every voxel", Do<&TArray3D::Exp>, kRefresh},
    {"exp1", Code("exp1"), "\t\t\tvoid exp1() - Exponential of every voxel, minus 1",
     [](TImage3D &volume, TScriptArguments &) { volume.voxels.Exp(); volume.voxels -= 1; }, kRefresh},
    {"factorial", Code("fact"), "\t\tvoid factorial() - Factorial of every voxel, 0 for 0 and below",
     Do<&TArray3D::Factorial>, kRefresh},
    {"fft2", Code("fft "), "\t\t\tvoid fft2() - Fourier transform of every section; the volume keeps its units",
     Run<TransformSections>, kRefresh},
    {"fft", Code("I3fF"), "\t\t\tvoid fft() - Three-dimensional Fourier transform",
     [](TImage3D &volume, TScriptArguments &) { volume.FFT(); }, kRefresh},
    {"fillfromprojection", Code("fill"),
     "\tvoid fillfromprojection(image projection, number tilt [, number axis = 90]) - "
     "Adds a projection to the volume, upside down",
     Fill, kRefresh},
    {"floor", Code("flor"), "\t\tvoid floor(number min) - Limits the values from below", Floor, kRefresh},
    {"getcalibration", Code("gcal"), "\tvoid getcalibration(number x [, number y [, number z]]) - "
     "Sets x, y and z to the size of a voxel",
     GetCalibration},
    {"getdepth", Code("dpth"), "\t\tnumber getdepth() - Returns the number of sections"},
    {"getheight", Code("hght"), "\t\tnumber getheight() - Returns the height of the volume",
     Get<&TImage3D::ny>},
    {"getimage", Code("I3gt"), "\t\timage getimage(number position) - "
     "Returns a copy of a section, counted from 0",
     GetImage},
    {"getname", Code("gNam"), "\t\tvoid getname(string name) - Sets name to the name of the volume",
     [](TImage3D &volume, TScriptArguments &arguments) { arguments.Output(0) = volume.title; }},
    {"getpeaklist", Code("PkLs"), "\timage getpeaklist() - Returns x, y, z and value of the peaks as rows",
     GetPeakList},
    {"getsize", Code("gsiz"), "\t\tvoid getsize(number width, number height, number depth) - "
     "Sets the three to the size of the volume",
     GetSize},
    {"getwidth", Code("wdth"), "\t\tnumber getwidth() - Returns the width of the volume", Get<&TImage3D::nx>},
    {"getvoxel", Code("Gvxl"), "\t\tnumber getvoxel(number x, number y, number z) - "
     "Returns the value at (x,y,z), between voxels an interpolated one; in real volumes of a transform "
     "they count from its middle",
     GetVoxel},
    {"haspeaklist", Code("hPks"), "\tbool haspeaklist() - Tells whether the volume has peaks",
     [](TImage3D &volume, TScriptArguments &) { ScriptResult = volume.peakList != nullptr; }},
    {"height", Code("hght"), "\t\tnumber height() - Returns the height of the volume"},
    {"highpassfilter", Code("hpsf"), "\tvoid highpassfilter(number frequency) - Removes low frequencies",
     RunWith<HighPassFilter>, kRefresh},
    {"ifft2", Code("ifft"),
     "\t\tvoid ifft2([bool keepcomplex = 0]) - Inverse Fourier transform of every section",
     [](TImage3D &volume, TScriptArguments &arguments) {
         // The flag keepcomplex counts when it is the sole argument; without it the call passes
         // false.
         TransformSectionsBack(volume, arguments.Count() == 1 && arguments.Flag(0));
     },
     kRefresh},
    {"ifft", Code("I3iF"),
     "\t\t\tvoid ifft([bool keepcomplex = 0]) - Three-dimensional inverse Fourier transform",
     [](TImage3D &volume, TScriptArguments &arguments) { volume.IFFT(arguments.Count() == 1 && arguments.Flag(0)); }, kRefresh},
    {"imaginary", Code("imag"), "\t\tvoid imaginary() - Replaces complex values by their imaginary part",
     Part<kShowImaginary>, kRefresh},
    {"intensity", Code("int "), "\t\tvoid intensity() - Replaces complex values by their squared modulus",
     Part<kShowModulusSquared>, kRefresh},
    {"inverse", Code("nvrs"), "\t\tvoid inverse() - Has no effect", Nothing},
    {"iscomplex", Code("CmpX"), "\t\tbool iscomplex() - Tells whether the volume is complex",
     Get<&TImage3D::isComplex>},
    {"log", Code("log "),
     "\t\t\tvoid log() - Natural logarithm of every voxel", Do<&TArray3D::Log>, kRefresh},
    {"log1", Code("log1"), "\t\t\tvoid log1() - Natural logarithm of every voxel plus 1",
     [](TImage3D &volume, TScriptArguments &) { volume.voxels += 1; volume.voxels.Log(); }, kRefresh},
    {"log10", Code("lg10"), "\t\tvoid log10() - Logarithm of every voxel to the base 10",
     Do<&TArray3D::Log10>, kRefresh},
    {"log2", Code("log2"), "\t\t\tvoid log2() - Logarithm of every voxel to the base 2",
     Do<&TArray3D::Log2>, kRefresh},
    {"lowpassfilter", Code("lpsf"), "\tvoid lowpassfilter(number frequency) - Removes high frequencies",
     RunWith<LowPassFilter>, kRefresh},
    {"max", Code("max "), "\t\t\tnumber max([number x, number y, number z]) - "
     "Returns the largest value, sets x, y and z to its position",
     Extreme<&TArray3D::MaxValue>},
    {"min", Code("min "), "\t\t\tnumber min([number x, number y, number z]) - "
     "Returns the smallest value, sets x, y and z to its position",
     Extreme<&TArray3D::MinValue>},
    {"modulus", Code("modu"), "\t\tvoid modulus() - "
     "Replaces complex values by their modulus"},
    {"modulussq", Code("cmsq"), "\t\tvoid modulussq() - Has no effect"},
    {"phase", Code("phas"), "\t\tvoid phase() - Replaces complex values by their phase",
     Part<kShowPhase>, kRefresh},
    {"polar", Code("polr"), "\t\tvoid polar() - Has no effect", Nothing},
    {"pow", Code("pow "), "\t\t\tvoid pow(number power) - Raises every voxel to a power", Power, kRefresh},
    {"pow2", Code("pow2"),
     "\t\t\tvoid pow2() - 2 to the power of every voxel", Do<&TArray3D::Pow2>, kRefresh},
    {"pow10", Code("pw10"), "\t\tvoid pow10() - 10 to the power of every voxel",
     Do<&TArray3D::Pow10>, kRefresh},
    {"real", Code("real"), "\t\t\tvoid real() - Replaces complex values by their real part",
     Part<kShowReal>, kRefresh},
    {"repeat", Code("rept"), "\t\tvoid repeat(number x, number y) - Repeats the volume along x and y",
     RepeatSections, kRefresh},
    {"rotatex", Code("I3rX"), "\t\tvoid rotatex(number degrees) - Rotates the volume about the x axis",
     RunWith<RotateX>, kRefresh | kMoves},
    {"rotatey", Code("I3rY"), "\t\tvoid rotatey(number degrees) - Rotates the volume about the y axis",
     RunWith<RotateY>, kRefresh | kMoves},
    {"rotatez", Code("I3rZ"), "\t\tvoid rotatez(number degrees) - Rotates the volume about the z axis",
     RunWith<RotateZ>, kRefresh | kMoves},
    {"round", Code("rnd "), "\t\tvoid round() - Rounds every value", Do<&TArray3D::Round>, kRefresh},
    {"save", Code("save"), "\t\t\tvoid save([string filename]) - Saves the volume as an MRC file", Save},
    {"setimage", Code("I3st"), "\t\tvoid setimage(image source, number position) - "
     "Copies an image into a section",
     SetImage},
    {"setimagespace", Code("sspc"), "\tvoid setimagespace(number space) - "
     "Takes the picture as real (0) or reciprocal (1), whose voxels count from the zero frequency",
     SetImageSpace, kRefresh},
    {"setname", Code("sNam"), "\t\tvoid setname(string name) - Names the volume",
     [](TImage3D &volume, TScriptArguments &arguments) {
         volume.SetTitle(arguments.Text(0));
         // The name goes to the volume as its title, and the variable that the member was called
         // on is marked as named beside it.
         arguments.owner->isNamed = true;
     }},
    {"setpeaklist", Code("sPkL"), "\tvoid setpeaklist(image peaks) - "
     "Takes peaks from an image of 4 columns: x, y, z and value",
     SetPeakList},
    {"setvoxel", Code("Svxl"), "\t\tvoid setvoxel(number x, number y, number z, number value) - "
     "Sets the value at (x,y,z); for complex ones of a transform negative places are raised by half the size",
     SetVoxel},
    {"show", Code("dspl"),
     "\t\t\tvoid show([number adjust = 0 [, bool upsample = 0]]) - Shows the volume in a window"},
    {"sin", Code("sin "), "\t\t\tvoid sin() - Sine of every voxel", Do<&TArray3D::Sin>, kRefresh},
    {"sinh", Code("sinh"),
     "\t\t\tvoid sinh() - Hyperbolic sine of every voxel", Do<&TArray3D::Sinh>, kRefresh},
    {"sq", Code("sqr "), "\t\t\tvoid sq() - Squares every voxel", Do<&TArray3D::Square>, kRefresh},
    {"sqrt", Code("sqrt"), "\t\t\tvoid sqrt() - Square root of every voxel", Do<&TArray3D::Sqrt>, kRefresh},
    {"square", Code("sqr "), "\t\tvoid square() - Squares every voxel"},
    {"setsurveymode", Code("surv"), "\tvoid setsurveymode(number mode) - "
     "Chooses the shown range: 0 from the cross hair, 1 from the whole section",
     SetSurveyMode},
    {"tan", Code("tan "), "\t\t\tvoid tan() - Tangent of every voxel", Do<&TArray3D::Tan>, kRefresh},
    {"tanh", Code("tanh"), "\t\t\tvoid tanh() - Hyperbolic tangent of every voxel",
     Do<&TArray3D::Tanh>, kRefresh},
    {"trunc", Code("trnc"), "\t\tvoid trunc() - Cuts every value to a whole number",
     Do<&TArray3D::Truncate>, kRefresh},
    {"width", Code("wdth"), "\t\tnumber width() - Returns the width of the volume"},
    {"wilsonfilter", Code("wlsf"), "\tvoid wilsonfilter(number frequency) - Wilson filter",
     RunWith<WilsonFilter>, kRefresh},
};

void Refresh(TImage3D &volume, int rules)
{
    // Without kRefresh nothing follows at all, not even for kMoves, so the rotations need both
    // flags in the table.
    if (!(rules & kRefresh))
        return;
    volume.ContentChanged();
    // Objects drawn on the section would mark other voxels after a rotation, so they go before the
    // window is refreshed. Without a window there are none to drop.
    if ((rules & kMoves) && volume.widget)
        DropDrawnObjects(*volume.SectionImage());
    RefreshShown(volume);
}

} // namespace

const TScriptMembers<TImage3D> &Image3DMembers()
{
    // Built at the first call and kept until the program ends, so callers may hold the reference.
    // The nullptr stands where images pass their Check: for volumes no rule is tested before a
    // member runs.
    static const TScriptMembers<TImage3D> members{"Image3D", "Available Image3D Member Functions:\n\n", kMembers,
                                                  nullptr, Refresh};
    return members;
}
