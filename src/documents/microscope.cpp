/*
 * Derives what depends on the voltage of a microscope, converts tilts between angles and places in
 * a transform, and draws phase plates as complex masks. Values as dialogs show them are turned
 * into a copy in Å and rad before anything is computed. A mask asks for the frequency of each
 * pixel and tests hole, ring and bars in that order, the first that applies being decisive.
 */
#include "documents/microscope.h"

#include "core/elementwise.h"
#include "core/numbers.h"
#include "core/pixelloops.h"

#include <algorithm>
#include <cmath>

// Both values come from the wavelength in double precision and are rounded at the end. 300 kV
// gives 0.0197 Å and 0.000653 rad/(V Å).
void TMicroscope::SetHighVoltage(float kV)
{
    const double lambda = ElectronWavelength(double(kV));
    voltage = kV;
    wavelength = float(lambda);
    interactionConstant = float(0.0208886 * std::sqrt(lambda * lambda + 0.0005888658));
}

// The defaults of the base in other units: 0.6 mm are 6e6 Å, 0.15 mrad are 0.00015 rad.
TShownMicroscope::TShownMicroscope()
{
    cs = 0.6f;
    convergence = 0.15f;
}

TMicroscope TShownMicroscope::InAngstrom() const
{
    TMicroscope microscope = *this;
    microscope.SetHighVoltage(voltage); // which dialogs may have set directly
    microscope.cs *= kAngstromPerMillimetre;
    microscope.cs5 *= kAngstromPerMillimetre;
    microscope.convergence *= 0.001f;
    return microscope;
}

double ElectronWavelength(double kV)
{
    return 12.263652 / std::sqrt(1000 * (kV + 0.0009785025 * kV * kV));
}

// --- tilts

double TiltAngle(double h, double k, double wavelength, double du, double dv)
{
    // Beyond a sine of 1 there is no angle; the limit gives a right angle there instead of NaN.
    return std::asin(std::min(std::hypot(h * du, k * dv) * wavelength, 1.0));
}

double TiltAzimuth(double h, double k, double du, double dv)
{
    const double degrees = std::atan2(k * dv, h * du) * 180 / Pi;
    // atan2 ends at ±180 degrees: -135 becomes 225, while -90 stays.
    return degrees < -90 ? degrees + 360 : degrees;
}

// The way back from TiltAngle and TiltAzimuth, but the angle is in mrad here and in rad there.
// Wavelength, du and dv must not be 0.
void TiltToReciprocal(double mrad, double degrees, double wavelength, double du, double dv, double &h, double &k)
{
    const double length = std::sin(mrad * 0.001) / wavelength, azimuth = degrees * Pi / 180;
    h = std::cos(azimuth) * length / du;
    k = std::sin(azimuth) * length / dv;
}

// --- phase plates

TPhasePlate::TPhasePlate(float phase, float innerRadius, float outerRadius, int barCount, float barWidth)
    : phase(phase), innerRadius(innerRadius), outerRadius(outerRadius),
      barCount(std::clamp(barCount, 0, int(std::tuple_size_v<decltype(bars)>)))
{
    // Two bars stand at 0 and 90 degrees, three at 0, 120 and 240. The member is used, since the
    // parameter of the same name has not been limited to 0 … 4.
    const float step = this->barCount == 3 ? 120 : 90;
    for (int i = 0; i < int(bars.size()); ++i)
        bars[i] = {barWidth, i < this->barCount ? i * step : 0};
}

// Splits the place into a part along the bar and one across it. At 0 degrees and a width of 0.2,
// (0.5, 0.1) is covered and (-0.5, 0) is not.
bool TPhasePlate::TBar::Covers(double x, double y) const
{
    const double direction = double(angle) * Pi / 180, along = std::cos(direction), across = std::sin(direction);
    // The cosine of 90 degrees isn't quite 0.
    return x * along + y * across > -1e-9 && std::abs(y * along - x * across) <= double(width) / 2 + 1e-9;
}

TArray MakeApertureMask(int width, int height, const TAxes &axes, double angle, const TPhasePlate &plate)
{
    const double turn = (angle - 90) * Pi / 180, cosine = std::cos(turn), sine = std::sin(turn);
    const double inner = double(plate.innerRadius) * plate.innerRadius;
    const double outer = double(plate.outerRadius) * plate.outerRadius;
    const std::complex<float> shifted(std::polar(1.0, Pi * double(plate.phase)));
    const auto transmission = [&](const DPoint &frequency) -> std::complex<float> {
        const double x = frequency.x, y = -frequency.y; // upwards
        const double distance = x * x + y * y;
        if (distance < inner)
            return shifted;
        // Equal radii mean no ring, so that a frequency just on that circle passes.
        if (distance <= outer)
            return inner == outer ? 1 : 0;
        // Turns the frequency back instead of turning the bars forward.
        const double turnedX = x * cosine + y * sine, turnedY = y * cosine - x * sine;
        const auto covers = [&](const TPhasePlate::TBar &bar) { return bar.Covers(turnedX, turnedY); };
        return std::any_of(plate.bars.begin(), plate.bars.begin() + plate.barCount, covers) ? 0 : 1;
    };

    TArray mask = TArray::Unfilled(width, height, TArray::kComplex);
    auto *const pixels = Elements(mask);
    ParallelRanges(height, RowsPerPiece(width), [&](qint64 begin, qint64 end) {
        // The halves are whole numbers: of 256 columns number 128 has frequency 0, of 5 it is
        // number 2. A piece writes its own rows only.
        for (qint64 row = begin; row < end; ++row)
            for (int column = 0; column < width; ++column)
                pixels[row * width + column] =
                    transmission(axes.Frequency(DPoint(column - width / 2, double(row - height / 2))));
    });
    return mask;
}
