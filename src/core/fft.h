#pragma once

// Fourier transforms for any thread. Large ones use all cores, except on a
// worker thread. The forward sign is −1; nothing is scaled unless a scale is
// given. One column counts as a one-dimensional sequence.

/// Interleaved complex data, in place.
void FFTForwardRaw(float *data, int width, int height);
void FFTInverseRaw(float *data, int width, int height, float scale = 1);
void FFTForward3D(float *data, int nx, int ny, int nz);
void FFTInverse3D(float *data, int nx, int ny, int nz, float scale = 1);

/// The full spectrum of real data; source and spectrum are different blocks.
void FFTRealToSpectrum(const float *source, float *spectrum, int width, int height);
void FFTRealToSpectrum3D(const float *source, float *spectrum, int nx, int ny, int nz);
/// The real part of the inverse of any spectrum, times the scale. The spectrum
/// is used as scratch.
void FFTSpectrumToReal(float *spectrum, float *target, int width, int height, float scale);
void FFTSpectrumToReal3D(float *spectrum, float *target, int nx, int ny, int nz, float scale);
