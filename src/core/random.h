#pragma once

// One program-wide generator, for the interface thread.

double UniformDeviate();             ///< in (0, 1)
double RandomScaled(double factor);  ///< deviate × factor
double GaussianDeviate(double width);
void SeedRandom();                   ///< with the time
