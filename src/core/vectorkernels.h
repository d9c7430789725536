/*
 * Declares two families of float kernels. Those that begin with Vec work on gapless blocks and get
 * a count n; those that begin with Vector walk with a step of their own for each block and get a
 * span. The order of arguments differs between them, and as the pointers are of the same type the
 * compiler won't notice blocks that are swapped.
 */
#pragma once

#include <QtGlobal>

#include <complex>

// Functions on blocks of floats that the caller owns; in place is allowed. n
// counts elements, so pairs in complex blocks. Large blocks use all cores.

#define TAVRO_VECTOR_FUNCTIONS(F)                                                              \
    F(VecAcos) F(VecAcosh) F(VecAsin) F(VecAsinh) F(VecAtan) F(VecAtanh) F(VecCos) F(VecCosh)   \
    F(VecExp) F(VecLog) F(VecLog10) F(VecLog2) F(VecSin) F(VecSinh) F(VecSqrt) F(VecSquare)     \
    F(VecTan) F(VecTanh)
// Makes a prototype of each name in the list above. A name added there needs its definition in
// vectorkernels.cpp too, or calls to it won't link.
#define TAVRO_DECLARE(Name) void Name(const float *source, qint64 n, float *destination);
TAVRO_VECTOR_FUNCTIONS(TAVRO_DECLARE)
#undef TAVRO_DECLARE

void VecMultiply(const float *a, const float *b, float *destination, qint64 n);
void VecDivide(const float *a, const float *b, float *destination, qint64 n);
void VecScale(const float *source, float x, float *destination, qint64 n);
float VecSumOfSquares(const float *source, qint64 n); ///< summed in double

// All three blocks hold 2n floats.
void VecComplexMultiply(const float *a, const float *b, float *destination, qint64 n);
// Here `real` holds only n floats, one for each pair.
void VecComplexMultiplyReal(const float *a, const float *real, float *destination, qint64 n);
/// destination × conj(source)
void VecComplexMultiplyConjugate(const float *source, qint64 n, float *destination);
void VecComplexScale(const float *source, std::complex<float> c, float *destination, qint64 n);
void VecComplexAddScalar(const float *source, std::complex<float> c, float *destination, qint64 n);

// Steps and spans count floats.
void VectorClear(float *block, int step, qint64 span);
void VectorFill(float x, float *block, int step, qint64 span);
// The number of values follows from span and stepA.
void VectorAdd(const float *a, int stepA, const float *b, int stepB, float *out, int step, qint64 span);
/// b − a
void VectorSubtract(const float *a, int stepA, const float *b, int stepB, float *out, int step, qint64 span);
void VectorAddScalar(const float *source, int step, float x, float *destination, int stepOut, qint64 span);
void VectorMultiplyScalar(const float *source, int step, float x, float *destination, int stepOut,
                          qint64 span);
void VectorMax(const float *source, int step, float &result, qint64 span);
void VectorMin(const float *source, int step, float &result, qint64 span);
// The result comes back through the reference.
void VectorMean(const float *source, int step, float &result, qint64 span);
