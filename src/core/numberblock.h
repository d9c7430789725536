#pragma once

#include "core/errors.h"

#include <complex>
#include <vector>

// What Matrix and Vector do with their numbers, which are doubles or pairs of them.

using TNumber = std::complex<double>;

/// Zeros, or the text as an exception when there is no memory for them.
std::vector<double> NewNumbers(double count, const QString &failure);
void MakePairs(std::vector<double> &numbers, const QString &failure);
double PhaseInDegrees(TNumber number); ///< in single precision
/// For the log. Beside larger ones, what rounding leaves of a zero is one.
QString PrintedNumber(double number, double largest);
double Largest(const std::vector<double> &numbers); ///< by its size

/// Puts change(number) in the place of each pair.
template<typename TChange>
void ChangePairs(std::vector<double> &pairs, TChange change)
{
    for (std::size_t i = 0; i < pairs.size(); i += 2) {
        const TNumber changed = change(TNumber(pairs[i], pairs[i + 1]));
        pairs[i] = changed.real();
        pairs[i + 1] = changed.imag();
    }
}

/// Makes one double of each pair.
template<typename TPart>
void MakeSingle(std::vector<double> &pairs, TPart part)
{
    for (std::size_t i = 0; i < pairs.size() / 2; ++i)
        pairs[i] = part(TNumber(pairs[2 * i], pairs[2 * i + 1]));
    pairs.resize(pairs.size() / 2);
}
