#pragma once

#include "core/array.h"
#include "core/axes.h"
#include "core/pixelloops.h"
#include "documents/microscope.h"

/// The objective lens at the frequencies of an image. Places (i, j) count in elements of its
/// transform from the zero frequency, j upwards. Focus spread and convergence are those of
/// TransferFunction (exitwave/wave.h).
class TLens {
public:
    TLens(const TMicroscope &microscope, int width, int height, double samplingX, double samplingY,
          float axisAngle = 90);

    DPoint Frequency(int i, int j) const { return At(i - mAxis.x, j - mAxis.y); } ///< 1/Å, from the optic axis
    bool Passes(int i, int j) const; ///< the aperture
    double Phase(const DPoint &k) const; ///< χ, rad
    /// How much of a wave that interferes with the undiffracted one is left after the spread
    /// of focus and of directions.
    double Envelope(const DPoint &k) const;
    double Vibration(int i, int j) const; ///< what it leaves of a frequency of the image

    /// The two phases that such a spread changes by, for a frequency of that length.
    double FocusSpreadPhase(double k) const { return mFocusSpread * k * k; }
    double ConvergencePhase(double k) const { return (mFocusRate + mCsRate * k * k) * k; }

    int width, height;
    TAxes axes; ///< of the transform, in 1/Å

private:
    DPoint At(double i, double j) const
    {
        const DPoint frequency = axes.Frequency({i, -j});
        return {frequency.x, -frequency.y};
    }

    DPoint mAxis, mApertureCentre;
    double mInner, mOuter; ///< squared
    double mDefocus, mSpherical, mSpherical5; ///< phase of k², k⁴ and k⁶
    std::complex<double> mTwofold, mThreefold, mComa;
    double mFocusSpread, mFocusRate, mCsRate;
    std::complex<double> mVibrationAxis;
    DPoint mVibration; ///< squared and times π²
};

/// Multiplies a transform by the phase plate of the microscope, if that is active.
void ApplyPhasePlate(TArray &spectrum, const TMicroscope &microscope, const TLens &lens);
