#pragma once

#include "core/array.h"

#include <QByteArray>

#include <complex>

class TImage;
struct TShownMicroscope;

/// What a user takes away from a wave by eye: the lens errors that it still carries, in Å, with
/// angles in degrees, counter-clockwise.
struct TWaveCorrection {
    float focus = 0;
    float twofold = 0, twofoldAngle = 0;
    float threefold = 0, threefoldAngle = 0;
    float coma = 0, comaAngle = 0;

    bool operator==(const TWaveCorrection &) const = default;
};

/// Takes the errors away from the transform of a wave: the reverse of TransferFunction
/// (exitwave/wave.h) for a lens that has nothing else. Samplings are those of the wave, in Å.
void CorrectWaveSpectrum(TArray &spectrum, const TWaveCorrection &correction, float kV, float samplingX,
                         float samplingY, float axisAngle = 90);

/// Gives the microscope that the wave comes from the errors that were found; those found
/// before are no longer part of it. Astigmatism and coma add like vectors.
void ReplaceCorrection(TShownMicroscope &microscope, const TWaveCorrection &before, const TWaveCorrection &now);

/// The focus and the errors that corrections change.
void CopyErrors(const TShownMicroscope &from, TShownMicroscope &to);

/// The phase of a wave as a whole means nothing. With this factor, of modulus 1, its mean is real.
std::complex<float> TurnToReal(const TArray &wave);

/// Gives a wave its sampling along x in Å. The shape of its pixels stays.
void SetWaveSampling(TImage &wave, float sampling);

/// How wide the mean peak of an amplitude is, in pixels: from side to side where its
/// autocorrelation has fallen to 1/e. At most 128.
double AmplitudePeakWidth(TArray amplitude);

/// What the parameter files of the correction window hold.
struct TCorrectionFile {
    float sampling; ///< Å per pixel
    TShownMicroscope &microscope;
    TWaveCorrection &correction;

    QByteArray Text() const;
    /// Takes everything over, or, after a message, nothing.
    bool Read(const QByteArray &text);
};
