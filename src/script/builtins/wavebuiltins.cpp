/*
 * Script commands align images, change the focus of electron waves, compute lens transfer
 * functions and images from waves, and search for aberrations. The handlers take their arguments
 * by position, check them and pass plain values on to the numerical functions. What a command
 * returns goes into the shared ScriptResult, while those that change an image in place call
 * RefreshShown on it afterwards. Small helpers hold the defaults and checks that related commands
 * have in common.
 */
#include "aberrations/aberrationsearch.h"
#include "documents/imagefunctions.h"
#include "exitwave/wave.h"
#include "frame/commands.h"
#include "reconstruction/alignment.h"
#include "script/builtins/builtin.h"
#include "script/refresh.h"
#include "script/scriptmicroscope.h"
#include "script/waveoptions.h"

// Electron waves and microscopes; images laid onto each other.

namespace {

// Gives argument i, or otherwise when the script leaves it out. The default passes the same test
// as a given value, so it must itself be above 0 wherever it can be used.
float AboveZero(TScriptArguments &arguments, int i, float otherwise, const char *what)
{
    const float value = arguments.Number(i, otherwise);
    // Written as a negation so that NaN, for which value > 0 is false, is refused along with 0 and
    // negative numbers.
    if (!(value > 0))
        throw TScriptException{QString("The %1 must be a number above 0").arg(what)};
    return value;
}

// --- two images

TShiftMeasure ShiftMeasure(TScriptArguments &arguments)
{
    // The options follow the two images: method, cutoff, focus shift and voltage. The voltage is
    // turned into a wavelength here. A call with two images alone uses cross-correlation, 0.65, 0
    // and the wavelength at 300. Braces are evaluated from left to right, and before the test
    // below, so a bad voltage is reported ahead of an invalid method.
    const TShiftMeasure how{arguments.Int(2, kCrossCorrelation), arguments.Number(3, 0.65f), arguments.Number(4, 0),
                            float(ElectronWavelength(double(AboveZero(arguments, 5, 300, "voltage"))))};
    if (how.method != kCrossCorrelation && how.method != kPhaseCorrelation)
        ScriptError("Invalid type for method for clculating image shifts. Must be 0 or 1");
    return how;
}

void GiveShift(const DPoint &shift)
{
    // Both parts of the shift travel in one complex number, x as the real part and y as the
    // imaginary part: x = 3 and y = -2 give 3 - 2i.
    ScriptResult = std::complex<float>(float(shift.x), float(shift.y));
}

void AlignImages(TScriptArguments &arguments)
{
    constexpr const char *kNoImage = "Argument %s to AlignTwoImages is not an image";
    arguments.Expect(2, 6,
                     "Wrong number of arguments to AlignTwoImages(Image,Image,[number "
                     "method=0(CrossCorr=default),1(Phase-Corr)],[number],[number],[number]) ");
    const TImage &first = arguments.Image(0, kNoImage);
    TImage &second = arguments.ImageInPlace(1, kNoImage);
    // ShiftMeasure runs before AlignTwoImages, so bad options throw while the second image is
    // still unchanged. Only the second image is written, which is why it alone is fetched in place
    // and repainted.
    GiveShift(AlignTwoImages(first, second, ShiftMeasure(arguments)));
    RefreshShown(second);
}

void MeasureShift(TScriptArguments &arguments)
{
    constexpr const char *kNoImage = "Argument %s to CalculateImageShift is not an image";
    arguments.Expect(2, 6,
                     "Wrong number of arguments to ShiftTwoImages(Image,Image,[number "
                     "method=0(CrossCorr=default),1(Phase-Corr)],[number],[number],[number]) ");
    const TImage &first = arguments.Image(0, kNoImage), &second = arguments.Image(1, kNoImage);
    // The leading :: names the global function that takes two images, not this handler. Both
    // images are only read, so there is nothing to repaint.
    GiveShift(::MeasureShift(first, second, ShiftMeasure(arguments)));
}

// --- another focus

TImage &WaveInPlace(TScriptArguments &arguments, const char *wrongType)
{
    TImage &wave = ImageOrThrow(arguments, 0, wrongType);
    // Callers can rely on complex pixels from here on. The reference leads to the script's own
    // image: ShiftFocus changes it, while GivePlanes only reads it.
    if (!wave.isComplex)
        throw TScriptException{arguments.WithName(0, "The Image %s is not complex")};
    return wave;
}

void ApplyPlate(TScriptArguments &arguments)
{
    arguments.Expect(2, 5, "Wrong number of arguments to ApplyFocusPlate");
    const TImage &wave = ImageOrThrow(arguments, 0, "First Argument %s to ApplyFocusPlate is not an image");
    const TImage &plate = ImageOrThrow(arguments, 1, "Second Argument %s to ApplyFocusPlate is not an image");
    // The options begin at argument 2, behind the wave and the plate. The wave is passed along
    // because its calibration can supply the sampling; 0.2 is for a wave without one.
    const TWaveOptions options(arguments, 2, wave, 0.2f);
    ScriptResult = ApplyFocusPlate(wave, plate, options.voltage, options.samplingX, options.samplingY);
}

// The propagating function is a template argument, so one body serves both commands that give a
// focus series. Such a function must take the wave, the start, end and step of the focus, the
// voltage and the two samplings in this order, and its result must be assignable to ScriptResult.
template<auto propagate>
void GivePlanes(TScriptArguments &arguments, const char *wrongCount, const char *wrongType)
{
    arguments.Expect(2, 7, wrongCount);
    const TImage &wave = WaveInPlace(arguments, wrongType);
    // The options start at 4 because start, end and step occupy arguments 1 to 3. With only a wave
    // and 100, the series runs from 100 to 0 with a step of 1.
    const TWaveOptions options(arguments, 4, wave, 0.2f);
    ScriptResult = propagate(wave, arguments.Number(1), arguments.Number(2, 0), arguments.Number(3, 1),
                             options.voltage, options.samplingX, options.samplingY);
}

void PropagateWave(TScriptArguments &arguments)
{
    GivePlanes<PropagateExitWave>(
        arguments,
        "Wrong number of arguments to Image3D PropagateExitWave(image,startFocus,endFocus,focusStep=1,voltage=300,"
        "samplingx=0.2 (taken from image, if set),samplingy=0.2 (taken from image, if set)",
        "First Argument %s to PropagateExitWave is not  a complex wave");
}

void PropagateScatteredWave(TScriptArguments &arguments)
{
    GivePlanes<PropagateSWaveModulusSquare>(
        arguments,
        "Wrong number of arguments to Image3D PropagateSWaveModulusSquare(image,startFocus,endFocus,focusStep=1,"
        "voltage=300,samplingx=0.2 (taken from image, if set),samplingy=0.2 (taken from image, if set)",
        "First Argument %s to PropagateSWave is not  a complex wave");
}

void ShiftFocus(TScriptArguments &arguments)
{
    arguments.Expect(2, 5, "Wrong number of arguments to ShiftWaveFocus");
    TImage &wave = WaveInPlace(arguments, "First Argument %s to ShiftWaveFocus is not  a complex wave");
    const TWaveOptions options(arguments, 2, wave, 0.2f);
    ShiftWaveFocus(wave, arguments.Number(1), options.voltage, options.samplingX, options.samplingY);
    // The wave was overwritten in place, so a window that shows it has to be repainted. The
    // command sets no ScriptResult.
    RefreshShown(wave);
}

// --- the lens

void FillWithCTF(TScriptArguments &arguments)
{
    arguments.Expect(2, 4, "Wrong number of arguments to CalculateCTF");
    TImage &image = ImageOrThrow(arguments, 0, "First Argument %s to CalculateCTF is not an image");
    TMicroscope microscope;
    microscope.startFocus = arguments.Number(1);
    // The default is the voltage that a new TMicroscope already has, so leaving the argument out
    // keeps that value.
    microscope.SetHighVoltage(AboveZero(arguments, 2, microscope.voltage, "voltage"));
    // One sampling serves both directions. It comes from the script or is 0.2; a calibration of
    // the image is not consulted here.
    const float sampling = AboveZero(arguments, 3, 0.2f, "sampling");
    CalculateCTF(image, microscope, sampling, sampling);
    RefreshShown(image);
}

/// The picture keeps the calibration of the wave.
void GiveImageFromWave(TScriptArguments &arguments, const char *wrongType, bool linear)
{
    const TImage &wave = ImageOrThrow(arguments, 0, wrongType);
    if (!wave.InRealSpace())
        throw TScriptException{"A Fourier transform is no wave. Please transform it back first"};
    const TScriptMicroscope *const scope = arguments[1].Microscope();
    // WrongType must not return, since scope is dereferenced right after this test.
    if (!scope)
        arguments.WrongType(1, "The Microscope Variable  %s does not exist");
    // Three sources can give the sampling, each overriding the one before: the microscope,
    // argument 2, and the calibration of the wave. With 0.1 in the microscope, 0.2 as the argument
    // and a wave calibrated at 0.05, the result is 0.05; without that calibration it is 0.2. A
    // given argument must be above 0 even when the calibration wins.
    DPoint sampling(double(scope->samplingX), double(scope->samplingY));
    // AboveZero would refuse its default of 0, but the count ensures that the argument is there.
    if (arguments.Count() > 2)
        sampling.x = sampling.y = double(AboveZero(arguments, 2, 0, "sampling"));
    sampling = SamplingInAngstrom(wave).value_or(sampling);
    // The copy supplies an image of the right size and calibration. Its pixels are then replaced
    // by the calculation, which reads from the wave itself.
    auto image = TRef<TImage>::Adopt(new TImage(wave));
    CalculateImageFromWave(wave.array, scope->microscope, float(sampling.x), float(sampling.y), image->array, linear,
                           wave.axisAngle);
    // The pixels were written straight into the array, so the image has to be told of the change
    // before the script gets it.
    image->ContentChanged();
    ScriptResult = std::move(image);
}

void ImageFromWave(TScriptArguments &arguments)
{
    arguments.Expect(2, 4, "Wrong number of arguments to CalculateImageFromWave");
    // The script asks for the nonlinear image, the parameter for the linear one, hence the
    // inverted test. Left out, the argument is 1 and linear is false; 0 makes it true, and so does
    // any other number that is not 1.
    GiveImageFromWave(arguments, "First Argument %s to CalculateImageFromWave is not an image",
                      arguments.Number(3, 1) != 1);
}

void LinearImageFromWave(TScriptArguments &arguments)
{
    arguments.Expect(2, 4, "Wrong number of arguments to CalculateLinearImageFromWave");
    GiveImageFromWave(arguments, "First Argument %s to CalculateLinearImageFromWave is not an image", true);
}

void PhasePlate(TScriptArguments &arguments)
{
    // Only width and height are required; each value read after them has a default.
    if (arguments.Count() < 2)
        ScriptError("Insufficient arguments for: Image  PhasePlate(number width, number height, number du=0.125)");
    const int width = arguments.Int(0), height = arguments.Int(1);
    // The size is checked before the mask is made from it.
    CheckNewSize(width, height);
    const double step = double(AboveZero(arguments, 2, 0.01f, "sampling"));
    // Arguments 3 to 6 are the inner radius, the outer radius, the number of bars and their width.
    // The angle, argument 7, is not part of the plate but goes to the mask separately.
    const TPhasePlate plate(0.5f, arguments.Number(3, 0.1f), arguments.Number(4, 0.2f), arguments.Int(5, 3),
                            arguments.Number(6, 0.2f));
    const double angle = double(arguments.Number(7, 90));
    ScriptResult =
        TRef<TImage>::Adopt(new TImage(MakeApertureMask(width, height, TAxes(step, step, 90), angle, plate), 90));
}

/// In the selection, when a window shows the wave and has one.
void FindAberrations(TScriptArguments &arguments)
{
    if (arguments.Count() < 1)
        ScriptError("Wrong Number of arguments to CorrectAberrations(Image img,number sampling = 0.15 A/px,number "
                    "voltage=300 )");
    TImage &wave = arguments.ImageInPlace(0, "Argument 1: %s is not an Image");
    // These three checks come before the calibration is written below, so a refused wave stays as
    // it was.
    if (!wave.isComplex)
        arguments.WrongType(0, "The Image %s is not Complex");
    if (!wave.InRealSpace())
        arguments.WrongType(0, "The Image %s is a Fourier transform");
    if (!AxesOf(wave).AreUpright())
        throw TScriptException{
            arguments.WithName(0, "The axes of the Image %s are skewed. Please call adjustangle first")};
    const float sampling = AboveZero(arguments, 1, 0.15f, "sampling"), voltage = AboveZero(arguments, 2, 300, "voltage");
    // A wave without a calibration in angstrom gets the sampling from the script, or 0.15, and
    // keeps it after the command. The dereference of SamplingInAngstrom at the end relies on this
    // step. A wave that has a calibration does not use the argument, though a value of 0 or less
    // has already thrown.
    if (!SamplingInAngstrom(wave)) {
        wave.SetCalibration(double(sampling), double(sampling), kAngstrom);
        RefreshShown(wave);
    }
    const TView *const view = arguments.View(0);
    // A graph, or a wave without a view, counts as having no selection.
    const std::optional<IRect> selected = view && !view->IsGraph() ? SelectedRect(*view) : std::nullopt;
    // A selection without area, say 0 by 5 pixels, would leave nothing to search, so the whole
    // wave is taken instead.
    const bool hasPart = selected && selected->Width() > 0 && selected->Height() > 0;
    SearchAberrations(hasPart ? TArray(wave.array, *selected) : wave.array, *SamplingInAngstrom(wave), double(voltage));
}

// An entry starts with the command in lower case, its largest number of arguments, the handler and
// the help text. That number has to agree with the upper bound in the handler's Expect, where
// there is one. Aliases share a handler, so a wrong count in align or alignimages is reported
// under the name AlignTwoImages.
const TScriptBuiltin kBuiltins[] = {
    {"aligntwoimages", 6, AlignImages,
     "complexnumber AlignTwoImages(image first, image second [, number method = 0 [, number cutoff = 0.65 [, number "
     "focusShift = 0 [, number voltage = 300]]]])\n"
     "\tShifts the second image so that it lies on the first, and gives what CalculateImageShift gives",
     2},
    {"alignimages", 6, AlignImages,
     "complexnumber AlignImages(image first, image second [, number method = 0 [, number cutoff = 0.65 [, number "
     "focusShift = 0 [, number voltage = 300]]]])\n"
     "\tAs AlignTwoImages",
     2},
    {"align", 6, AlignImages,
     "complexnumber Align(image first, image second [, number method = 0 [, number cutoff = 0.65 [, number "
     "focusShift = 0 [, number voltage = 300]]]])\n"
     "\tAs AlignTwoImages",
     2},
    {"calculateimageshift", 6, MeasureShift,
     "complexnumber CalculateImageShift(image first, image second [, number method = 0 [, number cutoff = 0.65 [, "
     "number focusShift = 0 [, number voltage = 300]]]])\n"
     "\tHow far the second image lies to the right of the first, and below it: what Shift needs to lay it\n"
     "\tthere. Method: 0 cross-correlation, 1 phase correlation, for which the other numbers are those of\n"
     "\tPhaseCorrelation"},
    {"applyfocusplate", 5, ApplyPlate,
     "image ApplyFocusPlate(image wave, image plate [, number voltage = 300 [, number samplingX = 0.2 [, number "
     "samplingY = samplingX]]])\n"
     "\tShifts the focus of each part of a wave by its own distance in A. A calibrated wave knows its\n"
     "\tsampling"},
    {"propagateexitwave", 7, PropagateWave,
     "image3d PropagateExitWave(image wave, number start [, number end = 0 [, number step = 1 [, number voltage = "
     "300 [, number samplingX = 0.2 [, number samplingY = samplingX]]]]])\n"
     "\tThe wave at a series of focus values in A: at 100 it is the wave that ShiftWaveFocus shifts by -100.\n"
     "\tA calibrated wave knows its sampling"},
    {"propagateswavemodulussquare", 7, PropagateScatteredWave,
     "image3d PropagateSWaveModulusSquare(image wave, number start [, number end = 0 [, number step = 1 [, number "
     "voltage = 300 [, number samplingX = 0.2 [, number samplingY = samplingX]]]]])\n"
     "\tThe intensity of the scattered wave at a series of focus values in A"},
    {"shiftwavefocus", 5, ShiftFocus,
     "void ShiftWaveFocus(image wave, number focus [, number voltage = 300 [, number samplingX = 0.2 [, number "
     "samplingY = samplingX]]])\n"
     "\tShifts the focus of a wave in place, by a distance in A. A calibrated wave knows its sampling"},
    {"calculatectf", 4, FillWithCTF,
     "void CalculateCTF(image result, number focus [, number voltage = 300 [, number sampling = 0.2]])\n"
     "\tFills an image with the complex transfer function of a lens, exp(-i*chi) with its damping, for a\n"
     "\tfocus in A. The member ctf of a microscope gives the contrast transfer"},
    {"calculateimagefromwave", 4, ImageFromWave,
     "image CalculateImageFromWave(image wave, microscope scope [, number sampling [, bool nonlinear = 1]])\n"
     "\tThe image that a microscope makes of a wave; the linear one with a 0 at the end"},
    {"calculatenonlinearimage", 4, ImageFromWave,
     "image CalculateNonLinearImage(image wave, microscope scope [, number sampling [, bool nonlinear = 1]])\n"
     "\tThe image that a microscope makes of a wave; the linear one with a 0 at the end"},
    {"calculatelinearimage", 4, LinearImageFromWave,
     "image CalculateLinearImage(image wave, microscope scope [, number sampling])\n"
     "\tThe linear part of the image that a microscope makes of a wave"},
    {"calculatelinearimagefromwave", 4, LinearImageFromWave,
     "image CalculateLinearImageFromWave(image wave, microscope scope [, number sampling])\n"
     "\tThe linear part of the image that a microscope makes of a wave"},
    {"correctaberrations", 3, FindAberrations,
     "void CorrectAberrations(image wave [, number sampling = 0.15 [, number voltage = 300]])\n"
     "\tSearches the aberrations of a wave and writes them to the log; the wave stays as it is"},
    {"phaseplate", 10, PhasePlate,
     "image PhasePlate(number width, number height [, number du = 0.01 [, number innerRadius = 0.1 [, number "
     "outerRadius = 0.2 [, number bars = 3 [, number barWidth = 0.2 [, number angle = 90]]]]]])\n"
     "\tImage of a phase plate with pixels of du; radii in 1/A, the angle in degrees"},
};

} // namespace

std::span<const TScriptBuiltin> WaveBuiltins()
{
    // The span points into a constant table with static storage, so it stays valid while the
    // program runs.
    return kBuiltins;
}
