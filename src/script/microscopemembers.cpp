/*
 * Gives scripts access to the parameters of an electron microscope and draws its lens functions.
 * Many handlers come from templates over a field pointer: reading divides by a unit and writing
 * multiplies by it, so scripts see mrad and mm where the fields hold radians and A. The scope also
 * carries a grid of size, sampling and axis angle. Calls for pictures update this grid from their
 * arguments and then draw on it, so it stays in force for later calls, and tilts are converted to
 * pixels with it. Numbers are checked before the field that they go to changes.
 */
#include "core/host.h"
#include "documents/imagefunctions.h"
#include "exitwave/wave.h"
#include "script/members.h"
#include "script/scriptmicroscope.h"

#include <cmath>

namespace {

// --- numbers

/// What a value may be.
enum TRange { kAnyNumber, kNotNegative, kAboveZero };

// Reads argument i, counted from 0, and throws when it does not fit the range; messages count from
// 1, as the writer of a script does. The range applies to the value as the script gives it, before
// a unit is multiplied in.
float Checked(TScriptArguments &arguments, int i, TRange range)
{
    const float value = arguments.Number(i);
    // Must be the first test: NaN compares false with everything, so it would pass both range
    // checks below and end up in the microscope.
    if (!std::isfinite(value))
        throw TScriptException{QString("Argument %1 must be a finite number").arg(i + 1)};
    if (range == kAboveZero && value <= 0)
        throw TScriptException{QString("Argument %1 must be greater than 0").arg(i + 1)};
    if (range == kNotNegative && value < 0)
        throw TScriptException{QString("Argument %1 must not be below 0").arg(i + 1)};
    return value;
}

// Units are handed to the templates by reference, which needs objects with static storage such as
// these; a local constant would not do.
constexpr float kOne = 1, kMilliradian = 0.001f;

// Converts from the stored unit to that of the script: a convergence of 0.0005 rad divided by
// kMilliradian gives 0.5 mrad. Without a unit the division by 1 leaves the value as it is.
template<float TMicroscope::*field, const float &unit = kOne>
void Get(TScriptMicroscope &scope, TScriptArguments &)
{
    ScriptResult = scope.microscope.*field / unit;
}

// The reverse of Get: 0.5 mrad times kMilliradian is stored as 0.0005. The getter and the setter
// of a field need the same unit in the table, or a script would not read back what it has set.
template<float TMicroscope::*field, TRange range = kAnyNumber, const float &unit = kOne>
void Set(TScriptMicroscope &scope, TScriptArguments &arguments)
{
    scope.microscope.*field = Checked(arguments, 0, range) * unit;
}

/// Into variables.
template<float TMicroscope::*first, float TMicroscope::*second>
void GetPair(TScriptMicroscope &scope, TScriptArguments &arguments)
{
    // Writes the stored values without a unit, so this fits fields that scripts see just as they
    // are kept, such as a size in A with an angle in degrees.
    arguments.SetOutput(0, scope.microscope.*first);
    arguments.SetOutput(1, scope.microscope.*second);
}

// One range holds for both values. A size with an angle therefore stays at kAnyNumber, as
// kNotNegative would also refuse an angle of -30 degrees; the two vibrations can use the stricter
// range.
template<float TMicroscope::*first, float TMicroscope::*second, TRange range = kAnyNumber>
void SetPair(TScriptMicroscope &scope, TScriptArguments &arguments)
{
    // Both values are checked before either is stored, so a bad second argument does not leave a
    // new size with the old angle. The braces evaluate from left to right, so the first bad
    // argument is the one reported.
    const float values[] = {Checked(arguments, 0, range), Checked(arguments, 1, range)};
    scope.microscope.*first = values[0];
    scope.microscope.*second = values[1];
}

/// A place in the transform as an angle in mrad with its direction in degrees.
template<float TMicroscope::*h, float TMicroscope::*k>
void GetTilt(TScriptMicroscope &scope, TScriptArguments &arguments)
{
    const TMicroscope &microscope = scope.microscope;
    // The fields hold pixels, which the axes turn into a frequency in 1/A. The result depends on
    // the current grid: after a change of the image size the same h and k stand for another angle.
    const DPoint way = scope.Axes().Frequency({double(microscope.*h), -double(microscope.*k)}); // k counts upwards
    // The sign of y is turned back, to undo the minus given to k above. The frequency is already
    // in 1/A, so both scale factors are 1, and 1000 makes mrad out of radians.
    arguments.SetOutput(0, float(TiltAngle(way.x, -way.y, double(microscope.wavelength), 1, 1) * 1000));
    arguments.SetOutput(1, float(TiltAzimuth(way.x, -way.y, 1, 1)));
}

template<float TMicroscope::*h, float TMicroscope::*k>
void SetTilt(TScriptMicroscope &scope, TScriptArguments &arguments)
{
    // Runs the way of GetTilt backwards: from angle and direction to a frequency in 1/A, then
    // through the axes to pixels, with the sign of y changed before and after so that k counts
    // upwards again.
    double x = 0, y = 0;
    TiltToReciprocal(double(Checked(arguments, 0, kAnyNumber)), double(Checked(arguments, 1, kAnyNumber)),
                     double(scope.microscope.wavelength), 1, 1, x, y);
    // The place is stored in pixels of the grid as it is now. A later change of size or sampling
    // does not move h and k along, so the grid has to be set before the tilt.
    const DPoint place = scope.Axes().Element({x, -y});
    scope.microscope.*h = float(place.x);
    scope.microscope.*k = float(-place.y);
}

/// 0 without a phase plate, which nothing in a script gives to a microscope.
template<float TPhasePlate::*field>
void GetOfPlate(TScriptMicroscope &scope, TScriptArguments &)
{
    ScriptResult = scope.microscope.phasePlate ? (*scope.microscope.phasePlate).*field : 0.f;
}

template<float TPhasePlate::*field>
void SetOfPlate(TScriptMicroscope &scope, TScriptArguments &arguments)
{
    // Checked even without a phase plate, so a script with a bad number gets the same message in
    // both cases.
    const float value = Checked(arguments, 0, kAnyNumber);
    if (scope.microscope.phasePlate)
        (*scope.microscope.phasePlate).*field = value;
}

// --- pictures of its functions

void SetSize(TScriptMicroscope &scope, int width, int height, float axisAngle = 90)
{
    // The check precedes the assignments, so a refused size leaves the old grid whole. Callers
    // that give no axis angle set it back to 90, which also drops the angle taken from an earlier
    // image.
    CheckNewSize(width, height);
    scope.width = width;
    scope.height = height;
    scope.axisAngle = axisAngle;
}

/// Width, sampling, height and sampling; or an image, which has them.
void TakeGrid(TScriptMicroscope &scope, TScriptArguments &arguments)
{
    if (arguments.Count() == 1 && arguments[0].IsImage()) {
        const TImage &image = arguments.Image(0);
        // The scope keeps the angle between the axes in real space. Those of a transform enclose
        // the supplement, so an image in reciprocal space with 60 degrees gives 120 here; Picture
        // makes the same step in the other direction.
        SetSize(scope, image.width, image.height, image.InRealSpace() ? image.axisAngle : 180 - image.axisAngle);
        // An image without a usable sampling changes the size alone, and the sampling set earlier
        // stays in force.
        if (const auto sampling = SamplingInAngstrom(image)) {
            scope.samplingX = float(sampling->x);
            scope.samplingY = float(sampling->y);
        }
        return;
    }
    // A call without arguments draws on the grid left by earlier calls.
    if (arguments.Count() == 0)
        return;
    // The order is width, dx, height, dy, and what is missing follows from what is there: (256,
    // 0.5) gives 256 x 256 pixels at 0.5 A both ways, and (256, 0.5, 128) gives 256 x 128 at the
    // same sampling. With a width alone dx stays, and dy becomes equal to it.
    const int width = arguments.Int(0);
    const float samplingX = arguments.Count() > 1 ? Checked(arguments, 1, kAboveZero) : scope.samplingX;
    const float samplingY = arguments.Count() > 3 ? Checked(arguments, 3, kAboveZero) : samplingX;
    // Both samplings have been checked by now and are stored after the size has passed its own
    // check, so an argument that is refused leaves the whole grid as it was.
    SetSize(scope, width, arguments.Int(2, width));
    scope.samplingX = samplingX;
    scope.samplingY = samplingY;
}

// Turns an array over the frequencies of the grid into an image in reciprocal space. The scope
// must still have the grid that the values were computed for, because angle and calibration are
// taken from it here.
TRef<TImage> Picture(const TScriptMicroscope &scope, TArray values)
{
    // Has to happen before the values are moved into the image, as the array is given up there.
    values.UnshiftQuadrants();
    // The supplement of the angle in real space: 120 degrees there become 60 here. TakeGrid undoes
    // this when a script hands such a picture back as the model for a grid.
    auto image = TRef<TImage>::Adopt(new TImage(std::move(values), 180 - scope.axisAngle));
    const TAxes axes = scope.Axes();
    image->SetCalibration(axes.x, axes.y, kPerAngstrom);
    // The display mode matters for complex values alone, such as those of the lens function; real
    // pictures keep their default.
    if (image->isComplex)
        image->complexDisplayMode = kShowPhase;
    return image;
}

TRef<TImage> LensPicture(const TScriptMicroscope &scope)
{
    return Picture(scope, LensFunction(scope.microscope, scope.width, scope.height, scope.samplingX, scope.samplingY,
                                       scope.axisAngle));
}

TRef<TImage> PhasePicture(const TScriptMicroscope &scope)
{
    return Picture(scope, LensPhase(scope.microscope, scope.width, scope.height, scope.samplingX, scope.samplingY,
                                    scope.axisAngle));
}

/// The contrast of a phase object, sin χ with its envelopes.
TRef<TImage> ContrastPicture(const TScriptMicroscope &scope)
{
    // The lens function carries χ with a negative sign, so its imaginary part is -sin χ times the
    // envelopes. Conjugating first turns the sign: for χ = π/2 and an envelope of 0.8 the value
    // -0.8i becomes 0.8i, and the picture gets 0.8. The order matters, as there is nothing left to
    // conjugate once the imaginary part has been taken.
    const TRef<TImage> image = LensPicture(scope);
    image->Conjugate();
    image->Imaginary();
    return image;
}

TRef<TImage> PlatePicture(const TScriptMicroscope &scope)
{
    // Needed before the plate is dereferenced below. TakeGrid has already run when this throws, so
    // the grid of the failed call stays set.
    if (!scope.microscope.phasePlate)
        throw TScriptException{"The Phase Plate was not created"};
    return Picture(scope, MakeApertureMask(scope.width, scope.height, scope.Axes(), 90, *scope.microscope.phasePlate));
}

// The function that draws is a template argument, which makes each use a plain function for the
// table. After ctf(512, 0.2) a bare ctf() or chi() draws on the same grid, since TakeGrid writes
// to the scope.
template<TRef<TImage> (*picture)(const TScriptMicroscope &scope)>
void GetPicture(TScriptMicroscope &scope, TScriptArguments &arguments)
{
    TakeGrid(scope, arguments);
    ScriptResult = picture(scope);
}

// Unlike GetPicture it gives the script no value: the image gets a name and goes to a window. The
// name is an ordinary argument, so the table calls this from small lambdas.
void ShowPicture(TRef<TImage> (*picture)(const TScriptMicroscope &), TScriptMicroscope &scope,
                 TScriptArguments &arguments, const char *name)
{
    TakeGrid(scope, arguments);
    const TRef<TImage> image = picture(scope);
    image->SetName(name);
    image->Show();
}

void SetImageSize(TScriptMicroscope &scope, TScriptArguments &arguments)
{
    // A missing height follows the width and not the old height: on a grid of 512 x 256,
    // setimagesize(128) gives 128 x 128, and a call without arguments gives 512 x 512. SetSize
    // also puts the axis angle back to 90.
    const int width = arguments.Int(0, scope.width);
    SetSize(scope, width, arguments.Int(1, width));
}

void SetImageSampling(TScriptMicroscope &scope, TScriptArguments &arguments)
{
    // The new x is held back until y has passed its check, so a bad second argument changes
    // neither. A single value counts for both directions: 0.2 sets x and y to 0.2, and without
    // arguments y takes over the present x.
    const float x = arguments.Count() > 0 ? Checked(arguments, 0, kAboveZero) : scope.samplingX;
    scope.samplingY = arguments.Count() > 1 ? Checked(arguments, 1, kAboveZero) : x;
    scope.samplingX = x;
}

/// Wavelength and all that depends on it follow.
void SetVoltage(TScriptMicroscope &scope, TScriptArguments &arguments)
{
    // This is why the voltage does not use Set, which would write the one field and leave the
    // wavelength of the old voltage behind.
    scope.microscope.SetHighVoltage(Checked(arguments, 0, kAboveZero));
}

/// The aperture as an angle, mrad.
void GetApertureAngle(TScriptMicroscope &scope, TScriptArguments &)
{
    const TMicroscope &microscope = scope.microscope;
    // The aperture is a radius in 1/A, so wavelength and radius together give the angle: at 0.0197
    // A a radius of 1 1/A comes to about 19.7 mrad. The scale factors are 1, as in GetTilt, and no
    // grid is needed.
    ScriptResult = TiltAngle(double(microscope.aperture), 0, double(microscope.wavelength), 1, 1) * 1000;
}

void Print(TScriptMicroscope &scope, TScriptArguments &)
{
    const TMicroscope &m = scope.microscope;
    OpenLogWindow();
    // Takes numbers alone, each converted to double for the %f of its format; text has to go to
    // WriteToLog directly. A format needs exactly as many conversions as there are values, as with
    // printf.
    const auto write = [](const char *format, auto... values) {
        WriteToLog(QString::asprintf(format, double(values)...));
    };
    // The direction of an aberration of size 0 has no meaning, so its line is left out then.
    const auto writeWithAngle = [&write](const char *format, float value, const char *ofAngle, float angle) {
        write(format, value);
        if (value != 0)
            write(ofAngle, angle);
    };
    WriteToLog("-------------- Microscope Information --------------\n");
    write("Voltage\t\t\t\t\t%.0f kV  (Wavelength = %f A) \n", m.voltage, m.wavelength);
    write("focus\t\t\t\t\t%.2f A\n", m.startFocus);
    write("Spread of focus\t\t\t%.2f A\n", m.focusSpread);
    // Converted as in the getters, so the log agrees with what a script reads: 0.0005 rad appears
    // as 0.5000 mrad, and Cs is shown in mm though it is stored in A.
    write("Angle of convergence\t\t%.4f mrad\n", m.convergence * 1000);
    write("Spherical Aberration Cs3\t\t%.4f mm\n", m.cs / kAngstromPerMillimetre);
    write("Spherical Aberration Cs5\t\t%.4f mm\n", m.cs5 / kAngstromPerMillimetre);
    writeWithAngle("2-fold Astigmatism\t\t\t%.1f A\n", m.astigmatism2,
                   "Angle(Major axis) of 2-fold Astigmatism\t%.2f Deg.\n", m.astigmatism2Angle);
    writeWithAngle("Coma\t\t\t\t\t%.1f A\n", m.coma, "Angle of Coma\t\t%.2f Deg.\n", m.comaAngle);
    writeWithAngle("3-fold Astigmatism\t\t\t%.1f A\n", m.astigmatism3,
                   "Angle of 3-fold Astigmatism\t%.2f Deg.\n", m.astigmatism3Angle);
    write("Radius of Inner Aperture\t\t%.4f 1/A\n", m.innerAperture);
    write("Radius of Outer Aperture\t\t%.4f 1/A\n", m.aperture);
    write("Center of Aperture [H]\t\t%.2f\n", m.apertureCentreH);
    write("Center of Aperture [K]\t\t%.2f\n", m.apertureCentreK);
    write("Center of Optic Axis [H]\t\t%.2f\n", m.opticAxisH);
    write("Center of Optic Axis [K]\t\t%.2f\n", m.opticAxisK);
    // The lines below dereference the plate, so printing ends here without one.
    if (!m.phasePlate)
        return;
    WriteToLog(QString("Phase Plate Active:\t\t%1\n").arg(m.phasePlate->active ? "YES" : "NO"));
    write("Inner Phase Shift [units of Pi] \t\t%.4f\n", m.phasePlate->phase);
    write("Inner Radius of Phase Plate\t\t%.4f 1/A\n", m.phasePlate->innerRadius);
    write("Outer Radius of Phase Plate\t\t%.4f 1/A\n", m.phasePlate->outerRadius);
}

// Rows without a handler are aliases that reach theirs through an equal code: getdelta,
// focusspread and getfocusspread all end at delta by gDel. Codes are compared exactly, so gApH and
// gApk must be written alike in both rows. The second rows of lensfunction and phaseplate describe
// the call with an image; a call finds the first row, and TakeGrid tells the two forms apart by
// the argument.
const TScriptMember<TScriptMicroscope> kMembers[] = {
    {"chi", Code("gChi"),
     "image chi([number sizex, number dx, number sizey, number dy]) - The phase shift by the lens in rad",
     GetPicture<PhasePicture>},
    {"ctf", Code("gCTF"),
     "image ctf([number sizex, number dx, number sizey, number dy]) - The contrast transfer function",
     GetPicture<ContrastPicture>},
    {"displaychi", Code("dChi"),
     "void displaychi([number sizex, number dx, number sizey, number dy]) - Shows the phase shift by the lens",
     [](TScriptMicroscope &scope, TScriptArguments &arguments) {
         // The lambda fixes picture and window name, which brings ShowPicture down to the two
         // parameters of a handler.
         ShowPicture(PhasePicture, scope, arguments, "Microscope Chi Function");
     }},
    {"displayctf", Code("dCTF"),
     "void displayctf([number sizex, number dx, number sizey, number dy]) - Shows the contrast transfer function",
     [](TScriptMicroscope &scope, TScriptArguments &arguments) {
         ShowPicture(ContrastPicture, scope, arguments, "Microscope CTF Function");
     }},
    {"displaylensfunction", Code("dLFn"),
     "void displaylensfunction([number sizex, number dx, number sizey, number dy]) - Shows the complex lens function",
     [](TScriptMicroscope &scope, TScriptArguments &arguments) {
         ShowPicture(LensPicture, scope, arguments, "Microscope Lens Function");
     }},
    {"edit", Code("Edit"), "void edit() - Does nothing", [](TScriptMicroscope &, TScriptArguments &) {}},
    {"aperture", Code("gApA"), "number aperture() - The outer aperture as an angle in mrad", GetApertureAngle},
    {"apertureh", Code("gApH"), "void apertureh(number h) - Puts the centre of the aperture into h, in pixels",
     [](TScriptMicroscope &scope, TScriptArguments &arguments) {
         // Writes into the variable of the caller, where cs or focus give a value. GetPair does
         // not fit, as it fills two variables.
         arguments.SetOutput(0, scope.microscope.apertureCentreH);
     }},
    {"aperturek", Code("gApk"), "void aperturek(number k) - Puts the centre of the aperture into k, in pixels",
     [](TScriptMicroscope &scope, TScriptArguments &arguments) {
         arguments.SetOutput(0, scope.microscope.apertureCentreK);
     }},
    {"cs", Code("gtCs"), "number cs() - The spherical aberration in mm",
     Get<&TMicroscope::cs, kAngstromPerMillimetre>},
    {"cs5", Code("gCs5"), "number cs5() - The spherical aberration of fifth order in mm",
     Get<&TMicroscope::cs5, kAngstromPerMillimetre>},
    {"delta", Code("gDel"), "number delta() - The spread of focus in A: half its width at half of its height",
     Get<&TMicroscope::focusSpread>},
    {"divergence", Code("gDiv"),
     "number divergence() - The convergence of the beam in mrad: half its width at half of its height",
     Get<&TMicroscope::convergence, kMilliradian>},
    {"focus", Code("gfoc"), "number focus() - The focus in A", Get<&TMicroscope::startFocus>},
    {"focusspread", Code("gDel"), "number focusspread() - As delta"},
    {"inneraperture", Code("gAp2"), "number inneraperture() - The inner radius of the aperture in 1/A",
     Get<&TMicroscope::innerAperture>},
    {"opticaxis", Code("gtOA"),
     "void opticaxis(number tilt, number angle) - Puts the tilt of the beam (mrad) and its direction (degrees) into the variables",
     GetTilt<&TMicroscope::opticAxisH, &TMicroscope::opticAxisK>},
    {"opticaxishk", Code("gOAx"),
     "void opticaxishk(number h, number k) - Puts the centre of the optic axis into the variables, in pixels",
     GetPair<&TMicroscope::opticAxisH, &TMicroscope::opticAxisK>},
    {"outeraperture", Code("gAp1"), "number outeraperture() - The radius of the aperture in 1/A",
     Get<&TMicroscope::aperture>},
    {"phaseshift", Code("gPhs"), "number phaseshift() - Returns 0: there is no phase plate",
     GetOfPlate<&TPhasePlate::phase>},
    {"phaseplaterad1", Code("gPhR"), "number phaseplaterad1() - Returns 0: there is no phase plate",
     GetOfPlate<&TPhasePlate::innerRadius>},
    {"phaseplaterad2", Code("gPR2"), "number phaseplaterad2() - Returns 0: there is no phase plate",
     GetOfPlate<&TPhasePlate::outerRadius>},
    {"wavelength", Code("wavl"), "number wavelength() - The wavelength of the electrons in A",
     Get<&TMicroscope::wavelength>},
    {"voltage", Code("gVol"), "number voltage() - The voltage in kV", Get<&TMicroscope::voltage>},
    {"vibrationx", Code("gVbX"), "number vibrationx() - The vibration along x in A", Get<&TMicroscope::vibrationX>},
    {"vibrationy", Code("gVbY"), "number vibrationy() - The vibration along y in A", Get<&TMicroscope::vibrationY>},
    {"vibration", Code("gVib"), "void vibration(number x, number y) - Puts both vibrations into the variables, in A",
     GetPair<&TMicroscope::vibrationX, &TMicroscope::vibrationY>},
    {"twofoldastigmatism", Code("g2As"),
     "void twofoldastigmatism(number size, number angle) - Puts the astigmatism (A) and its angle (degrees) into the variables",
     GetPair<&TMicroscope::astigmatism2, &TMicroscope::astigmatism2Angle>},
    {"threefoldastigmatism", Code("g3As"),
     "void threefoldastigmatism(number size, number angle) - Puts the astigmatism (A) and its angle (degrees) into the variables",
     GetPair<&TMicroscope::astigmatism3, &TMicroscope::astigmatism3Angle>},
    {"getaperture", Code("gApA"), "number getaperture() - The outer aperture as an angle in mrad"},
    {"getapertureh", Code("gApH"), "void getapertureh(number h) - As apertureh"},
    {"getaperturek", Code("gApk"), "void getaperturek(number k) - As aperturek"},
    {"getaperturecenter", Code("gApC"),
     "void getaperturecenter(number tilt, number angle) - Puts the centre of the aperture into the variables, as an angle (mrad) with its direction (degrees)",
     GetTilt<&TMicroscope::apertureCentreH, &TMicroscope::apertureCentreK>},
    {"getaperturecenterhk", Code("gAhk"),
     "void getaperturecenterhk(number h, number k) - Puts the centre of the aperture into the variables, in pixels",
     GetPair<&TMicroscope::apertureCentreH, &TMicroscope::apertureCentreK>},
    {"getbeamtilt", Code("gtOA"), "void getbeamtilt(number tilt, number angle) - As opticaxis"},
    {"getcoma", Code("gCom"),
     "void getcoma(number size, number angle) - Puts the coma (A) and its angle (degrees) into the variables",
     GetPair<&TMicroscope::coma, &TMicroscope::comaAngle>},
    {"getcs", Code("gtCs"), "number getcs() - As cs"},
    {"getcs5", Code("gCs5"), "number getcs5() - As cs5"},
    {"getdelta", Code("gDel"), "number getdelta() - As delta"},
    {"getdivergence", Code("gDiv"), "number getdivergence() - As divergence"},
    {"getfocus", Code("gfoc"), "number getfocus() - As focus"},
    {"getfocusspread", Code("gDel"), "number getfocusspread() - As focusspread"},
    {"getinneraperture", Code("gAp2"), "number getinneraperture() - As inneraperture"},
    {"getopticaxis", Code("gtOA"), "void getopticaxis(number tilt, number angle) - As opticaxis"},
    {"getopticaxishk", Code("gOAx"), "void getopticaxishk(number h, number k) - As opticaxishk"},
    {"getouteraperture", Code("gAp1"), "number getouteraperture() - As outeraperture"},
    {"getphaseshift", Code("gPhs"), "number getphaseshift() - As phaseshift"},
    {"getphaseplaterad1", Code("gPhR"), "number getphaseplaterad1() - As phaseplaterad1"},
    {"getphaseplaterad2", Code("gPR2"), "number getphaseplaterad2() - As phaseplaterad2"},
    {"getvoltage", Code("gVol"), "number getvoltage() - As voltage"},
    {"getvibrationx", Code("gVbX"), "number getvibrationx() - As vibrationx"},
    {"getvibrationy", Code("gVbY"), "number getvibrationy() - As vibrationy"},
    {"getvibration", Code("gVib"), "void getvibration(number x, number y) - As vibration"},
    {"lensfunction", Code("gLFn"),
     "image lensfunction([number sizex, number dx, number sizey, number dy]) - The complex lens function",
     GetPicture<LensPicture>},
    {"lensfunction", Code("gLFn"),
     "image lensfunction(image wave) - The lens function with the size and sampling of an image"},
    {"phaseplate", Code("phsp"),
     "image phaseplate([number sizex, number dx, number sizey, number dy]) - Fails: there is no phase plate",
     GetPicture<PlatePicture>},
    {"phaseplate", Code("phsp"), "image phaseplate(image wave) - Fails too"},
    {"print", Code("PrnT"), "void print() - Writes all parameters to the log", Print},
    {"set3foldastigmatism", Code("s3As"),
     "void set3foldastigmatism(number size, number angle) - Sets the astigmatism (A) and its angle (degrees)",
     SetPair<&TMicroscope::astigmatism3, &TMicroscope::astigmatism3Angle>},
    {"set2foldastigmatism", Code("s2As"),
     "void set2foldastigmatism(number size, number angle) - Sets the astigmatism (A) and its angle (degrees)",
     SetPair<&TMicroscope::astigmatism2, &TMicroscope::astigmatism2Angle>},
    {"setaperture", Code("sAp1"), "void setaperture(number radius) - Sets the radius of the aperture in 1/A",
     Set<&TMicroscope::aperture, kAboveZero>},
    {"setapertureh", Code("sApH"), "void setapertureh(number h) - Sets the centre of the aperture, in pixels",
     Set<&TMicroscope::apertureCentreH>},
    {"setaperturek", Code("sApk"), "void setaperturek(number k) - Sets the centre of the aperture, in pixels",
     Set<&TMicroscope::apertureCentreK>},
    {"setaperturehk", Code("sAhk"),
     "void setaperturehk(number h, number k) - Sets the centre of the aperture, in pixels",
     SetPair<&TMicroscope::apertureCentreH, &TMicroscope::apertureCentreK>},
    {"setaperturecenter", Code("sApC"),
     "void setaperturecenter(number tilt, number angle) - Sets the centre of the aperture as an angle (mrad) with its direction (degrees). Set the image size first",
     SetTilt<&TMicroscope::apertureCentreH, &TMicroscope::apertureCentreK>},
    {"setbeamtilt", Code("stOA"),
     "void setbeamtilt(number tilt, number angle) - Tilts the beam by an angle (mrad) in a direction (degrees). Set the image size first",
     SetTilt<&TMicroscope::opticAxisH, &TMicroscope::opticAxisK>},
    {"setcoma", Code("sCom"), "void setcoma(number size, number angle) - Sets the coma (A) and its angle (degrees)",
     SetPair<&TMicroscope::coma, &TMicroscope::comaAngle>},
    {"setcs", Code("stCs"), "void setcs(number cs) - Sets the spherical aberration in mm",
     Set<&TMicroscope::cs, kAnyNumber, kAngstromPerMillimetre>},
    {"setcs5", Code("sCs5"), "void setcs5(number cs5) - Sets the spherical aberration of fifth order in mm",
     Set<&TMicroscope::cs5, kAnyNumber, kAngstromPerMillimetre>},
    {"setdelta", Code("sDel"),
     "void setdelta(number spread) - Sets the spread of focus in A: half its width at half of its height",
     Set<&TMicroscope::focusSpread, kNotNegative>},
    {"setdivergence", Code("sDiv"),
     "void setdivergence(number divergence) - Sets the convergence of the beam in mrad: half its width at half of its height",
     Set<&TMicroscope::convergence, kNotNegative, kMilliradian>},
    {"setfocus", Code("sfoc"), "void setfocus(number focus) - Sets the focus in A", Set<&TMicroscope::startFocus>},
    {"setfocusspread", Code("sDel"), "void setfocusspread(number spread) - As setdelta"},
    {"setinneraperture", Code("sAp2"),
     "void setinneraperture(number radius) - Sets the inner radius of the aperture in 1/A",
     Set<&TMicroscope::innerAperture, kNotNegative>},
    {"setimagesampling", Code("Smpl"),
     "void setimagesampling(number dx [, number dy]) - Sets the sampling of images in A per pixel",
     SetImageSampling},
    {"setimagesize", Code("Size"),
     "void setimagesize(number sizex [, number sizey]) - Sets the size of images in pixels",
     SetImageSize},
    {"setopticaxis", Code("stOA"), "void setopticaxis(number tilt, number angle) - As setbeamtilt"},
    {"setopticaxishk", Code("sOAx"),
     "void setopticaxishk(number h, number k) - Sets the centre of the optic axis, in pixels",
     SetPair<&TMicroscope::opticAxisH, &TMicroscope::opticAxisK>},
    {"setouteraperture", Code("sAp1"), "void setouteraperture(number radius) - As setaperture"},
    {"setphaseshift", Code("sPhs"),
     "void setphaseshift(number phase) - Has no effect: there is no phase plate",
     SetOfPlate<&TPhasePlate::phase>},
    {"setphaseplaterad1", Code("sPhR"),
     "void setphaseplaterad1(number radius) - Has no effect: there is no phase plate",
     SetOfPlate<&TPhasePlate::innerRadius>},
    {"setphaseplaterad2", Code("sPR2"),
     "void setphaseplaterad2(number radius) - Has no effect: there is no phase plate",
     SetOfPlate<&TPhasePlate::outerRadius>},
    {"setvibration", Code("sVib"), "void setvibration(number x, number y) - Sets both vibrations in A",
     SetPair<&TMicroscope::vibrationX, &TMicroscope::vibrationY, kNotNegative>},
    {"setvibrationx", Code("sVbX"), "void setvibrationx(number x) - Sets the vibration along x in A",
     Set<&TMicroscope::vibrationX, kNotNegative>},
    {"setvibrationy", Code("sVbY"), "void setvibrationy(number y) - Sets the vibration along y in A",
     Set<&TMicroscope::vibrationY, kNotNegative>},
    {"setvoltage", Code("sVol"), "void setvoltage(number voltage) - Sets the voltage in kV", SetVoltage},
};

} // namespace

const TScriptMembers<TScriptMicroscope> &MicroscopeMembers()
{
    // Made at the first call and kept for the rest of the run, so the reference stays valid. The
    // table has no before or after, so a changed parameter redraws nothing: pictures made earlier
    // keep their values until a script asks for new ones.
    static const TScriptMembers<TScriptMicroscope> members{
        "Microscope", "Available Microscope Member Functions:\n\n", kMembers};
    return members;
}
