#pragma once

#include <cstdint>

// One program-wide generator, for the interface thread.

double UniformDeviate();             ///< in (0, 1)
double RandomScaled(double factor);  ///< deviate × factor
double GaussianDeviate(double width); ///< its deviation is width / √(ln 2)
void SeedRandom();                   ///< with the time
/// Starts over: equal seeds, from 1 on, give equal deviates.
void SeedRandom(std::int32_t seed);
