#pragma once

#include "core/messages.h"
#include "core/numbers.h"

#include <QString>

#include <array>
#include <complex>
#include <memory>
#include <vector>

class TArray;

/// One cell of an aberration table.
struct AberrationCell {
    int i = 0, j = 0;
    std::complex<float> coefficient;
};

/// Phase plate in the back focal plane: a ring with up to four bars. It counts
/// only while active.
struct TPhasePlate {
    struct TBar {
        float width = 0; ///< 1/Å
        float angle = 0; ///< degrees
    };

    TPhasePlate() = default;
    TPhasePlate(float phase, float innerRadius, float outerRadius, int barCount, float barWidth);
    bool PointOnBar(float x, float y, int bar) const; ///< in reciprocal space

    float phase = float(Pi);
    float innerRadius = 0, outerRadius = 0; ///< 1/Å
    int barCount = 0;
    bool active = true;
    std::array<TBar, 4> bars;
};
/// Transmission of the plate, a new complex array.
TArray *MakeApertureMask(int width, int height, float du, float dv, float angle, const TPhasePlate &plate);

/// The parameters of a microscope. Units: Å, 1/Å, rad, degrees, kV; the one
/// inside a reconstruction set-up holds cs and cs5 in mm and the convergence in
/// mrad. A copy has a phase plate of its own and no registrations.
class TMicroscope : public TListener {
public:
    TMicroscope();
    TMicroscope(const TMicroscope &source);
    TMicroscope &operator=(const TMicroscope &source);

    virtual void SetHighVoltage(float kV); ///< wavelength and interaction constant follow
    void UpdateWavelength();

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
    // Written by the aberration analysis.
    float c12 = 0, c12Angle = 0, c04 = 0, c04Angle = 0, c21 = 0, c21Angle = 0;
    float c13 = 0, c13Angle = 0, c05 = 0, c05Angle = 0, c22 = 0, c22Angle = 0;
    float c06 = 0, c06Angle = 0;
    std::array<std::array<AberrationCell, 7>, 7> aberrations{}; ///< (i, j): power 2i + j, j-fold
    float innerAperture = 0, aperture = 1.5f;
    float apertureCentreH = 0, apertureCentreK = 0; ///< pixels from the origin
    float opticAxisH = 0, opticAxisK = 0;           ///< beam tilt, pixels
    float vibrationX = 0, vibrationY = 0, vibrationAngle = 0;
    std::unique_ptr<TPhasePlate> phasePlate;
    float beamThreshold = 8; ///< exponent, non-linear images
    float startFocus = -600, endFocus = -600, focusStep = 0;
};

double ElectronWavelength(double kV); ///< Å
double TiltAzimuth(double h, double k, double scale);                   ///< degrees
double TiltAngle(double h, double k, double wavelength, double scale);  ///< rad
void TiltToReciprocal(double mrad, double degrees, double wavelength, double scale, double &h, double &k);

/// Row of the stored list: mm and mrad.
struct MicroscopeEntry {
    QString name = "CM300";
    float voltage = 300;
    float cs = 0.6f, cs5 = 0;
    float focusSpread = 20;
    float divergence = 0.15f;
    float aperture = 1.5f;
};

extern TMicroscope DefaultMicroscope;
extern std::vector<MicroscopeEntry> MicroscopeList;

void ReadMicroscopeList(); ///< built-in entries when none are stored
void WriteMicroscopeList();
void ResetMicroscopeList(); ///< the built-in list, written at once
void ReadDefaultMicroscope();
void WriteDefaultMicroscope();
