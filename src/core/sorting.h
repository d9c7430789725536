#pragma once

#include <QtGlobal>

void SortFloats(float *values, qint64 n); ///< ascending
void ShellSortDouble(double *values, qint64 n, bool ascending);
/// Pairs (re, im), by modulus.
void ShellSortComplexByModulus(double *values, qint64 n, bool ascending);
void SortComplexByModulus(float *values, qint64 n); ///< ascending
/// The values stay in their order.
float MedianOfFloats(const float *values, qint64 n, bool skipZeros);
