/*
 * Gives the relativistic electron wavelength in Å, about 0.0251 at 200 kV, and has SetHighVoltage
 * keep voltage, wavelength and interaction constant in step.
 */
#include "documents/microscope.h"

#include <cmath>

TMicroscope DefaultMicroscope;

double ElectronWavelength(double kV)
{
    return 12.263652 / std::sqrt(1000 * (kV + 0.0009785025 * kV * kV));
}

TMicroscope::TMicroscope()
{
    TMicroscope::SetHighVoltage(voltage);
}

void TMicroscope::SetHighVoltage(float kV)
{
    voltage = kV;
    wavelength = 12.263652f / std::sqrt((kV + 0.0009785024f * kV * kV) * 1000);
    interactionConstant = 0.0208886f * wavelength * std::sqrt(1 + 0.0005888658f / (wavelength * wavelength));
}
