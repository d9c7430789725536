#pragma once

#include "core/array.h"
#include "core/axes.h"

#include <QString>

#include <array>
#include <complex>
#include <optional>
#include <vector>

/// One cell (i, j) of a table of aberrations: its phase grows with the power 2i + j of
/// the frequency and repeats j times around.
struct AberrationCell {
    int i = 0, j = 0;
    std::complex<float> coefficient;
};

/// Phase plate in the back focal plane: a hole that shifts the phase, a ring around it that
/// blocks, and up to four bars that hold the ring. It counts only while active.
struct TPhasePlate {
    /// Reaches from the centre outwards.
    struct TBar {
        float width = 0; ///< 1/Å
        float angle = 0; ///< degrees, counter-clockwise

        bool Covers(double x, double y) const; ///< in reciprocal space, y upwards
    };

    /// The bars are spread evenly around; of two, the second stands at 90 degrees.
    TPhasePlate(float phase, float innerRadius, float outerRadius, int barCount, float barWidth);

    float phase;                    ///< of the hole, in π
    float innerRadius, outerRadius; ///< of the ring, 1/Å
    int barCount;                   ///< the first ones in `bars`
    bool active = true;
    std::array<TBar, 4> bars;
};

/// What the plate lets pass, whether active or not: a complex array with the zero frequency
/// in its middle, and axes in 1/Å. At 90 degrees the plate stands as described; at others it is
/// turned counter-clockwise by the difference.
TArray MakeApertureMask(int width, int height, const TAxes &axes, double angle, const TPhasePlate &plate);

constexpr float kAngstromPerMillimetre = 1e7f;

/// The parameters of a microscope, a value. Units: Å, 1/Å, rad, degrees, kV.
///
/// Directions are those of the picture of a transform: k counts upwards, angles
/// counter-clockwise.
struct TMicroscope {
    TMicroscope() { SetHighVoltage(voltage); }
    /// The one way to change the voltage: wavelength and interaction constant follow.
    void SetHighVoltage(float kV);

    QString name = "CM300";
    float voltage = 300;
    float wavelength = 0;
    float interactionConstant = 0; ///< rad/(V Å)
    float focusSpread = 20;
    float convergence = 0.00015f;
    float cs = 6.0e6f, cs5 = 0;
    float astigmatism2 = 0, astigmatism2Angle = 0;
    float coma = 0, comaAngle = 0;
    float astigmatism3 = 0, astigmatism3Angle = 0;
    float innerAperture = 0, aperture = 1.5f;
    float apertureCentreH = 0, apertureCentreK = 0; ///< pixels of the transform, from its origin
    float opticAxisH = 0, opticAxisK = 0;           ///< the same for the beam tilt
    float vibrationX = 0, vibrationY = 0, vibrationAngle = 0; ///< deviations along both axes of an ellipse
    std::optional<TPhasePlate> phasePlate;
    float startFocus = -600, focusStep = 0;
};

/// A microscope as dialogs and texts show it: cs and cs5 in mm, the convergence in mrad. It is
/// no TMicroscope, so that nobody computes with it by mistake.
struct TShownMicroscope : private TMicroscope {
    TShownMicroscope();
    TMicroscope InAngstrom() const; ///< to compute with, in rad too

    using TMicroscope::SetHighVoltage;
    using TMicroscope::name, TMicroscope::voltage, TMicroscope::wavelength, TMicroscope::interactionConstant;
    using TMicroscope::focusSpread, TMicroscope::convergence, TMicroscope::cs, TMicroscope::cs5;
    using TMicroscope::astigmatism2, TMicroscope::astigmatism2Angle, TMicroscope::coma, TMicroscope::comaAngle;
    using TMicroscope::astigmatism3, TMicroscope::astigmatism3Angle, TMicroscope::aperture;
    using TMicroscope::vibrationX, TMicroscope::vibrationY, TMicroscope::startFocus, TMicroscope::focusStep;
};

double ElectronWavelength(double kV); ///< Å

// A tilt as an angle with a direction, and as a place (h, k) in a transform whose pixels are
// du and dv wide (1/Å).
double TiltAngle(double h, double k, double wavelength, double du, double dv); ///< rad
double TiltAzimuth(double h, double k, double du, double dv);                  ///< degrees, −90 … 270
void TiltToReciprocal(double mrad, double degrees, double wavelength, double du, double dv, double &h,
                      double &k);

/// Row of the stored list: mm and mrad.
struct MicroscopeEntry {
    QString name = "CM300";
    float voltage = 300;
    float cs = 0.6f, cs5 = 0;
    float focusSpread = 20;
    float divergence = 0.15f;
    float aperture = 1.5f;

    bool operator==(const MicroscopeEntry &) const = default;
    /// Voltage and aperture are above 0, and everything is a number.
    bool IsUsable() const;
};

extern TMicroscope DefaultMicroscope;
extern std::vector<MicroscopeEntry> MicroscopeList;

// Stored values are shared with other running programs: whoever changes the list or the
// default microscope does it by these functions, which store them at once. The two setters are
// false, after a message, when that fails; then the values hold until the program ends.

void ReadMicroscopeList(); ///< a built-in list when none is stored
bool SetMicroscopeList(std::vector<MicroscopeEntry> list);
void ReadDefaultMicroscope();
/// The program-wide set-up gets it too.
bool SetDefaultMicroscope(const MicroscopeEntry &entry);
/// That of a job, in Å and rad, which has a set-up of its own. It goes on when the microscope
/// can't be stored.
void KeepDefaultMicroscope(const TMicroscope &microscope);
MicroscopeEntry DefaultMicroscopeEntry();
