/*
 * Computes the factor by which a lens changes each frequency of a wave: the damping as its
 * modulus, minus the lens phase as its argument. TLens turns a microscope into coefficients once;
 * its const methods then give aperture, phase, damping and vibration for one frequency, and
 * FillFrequencies has them called for all elements, in pieces of rows. TransferFunction takes
 * spread and convergence as they stand, while LensFunction and CalculateCTF first convert a copy
 * with TakeHalfWidths.
 */
#include "exitwave/lens.h"
#include "exitwave/wave.h"

#include "core/elementwise.h"
#include "core/frequency.h"
#include "documents/image.h"

#include <cmath>

TLens::TLens(const TMicroscope &microscope, int width, int height, double samplingX, double samplingY, float axisAngle)
    : width(width), height(height), axes(TAxes(samplingX, samplingY, axisAngle).OfTransform(width, height)),
      mAxis(microscope.opticAxisH, microscope.opticAxisK),
      mApertureCentre(microscope.apertureCentreH, microscope.apertureCentreK)
{
    const double wavelength = microscope.wavelength, focus = microscope.startFocus, cs = microscope.cs;
    // An n-fold error looks the same after a turn by 360°/n, so its vector points to n times its
    // angle: a twofold one at 10° or 190° points to 20° both times.
    const auto inDirection = [](double size, double degrees, int fold) {
        return size * std::polar(1.0, fold * degrees * Pi / 180);
    };
    // This and the next two are the factors of k², k⁴ and k⁶ in the phase. With a wavelength of
    // 0.025 Å and a focus of 1000 Å the first is 78.5, so a frequency of 0.1 1/Å gets 0.785 rad
    // from it.
    mDefocus = Pi * wavelength * focus;
    mSpherical = Pi / 2 * cs * std::pow(wavelength, 3);
    mSpherical5 = Pi / 3 * microscope.cs5 * std::pow(wavelength, 5);
    mTwofold = inDirection(Pi / 2 * wavelength * microscope.astigmatism2, microscope.astigmatism2Angle, 2);
    mThreefold = inDirection(TwoPi / 3 * wavelength * wavelength * microscope.astigmatism3,
                             microscope.astigmatism3Angle, 3);
    mComa = inDirection(Pi * wavelength * wavelength * microscope.coma, microscope.comaAngle, 1);

    // Envelope squares this, which turns the root of 2 into the ½ in the transform of a normal
    // distribution.
    mFocusSpread = Pi * wavelength * microscope.focusSpread / std::sqrt(2);
    // Convergence damps by the slope of the phase, f·k + Cs·λ²·k³; one k is left out here and
    // comes back in Envelope as the last factor.
    mFocusRate = Pi * microscope.convergence * focus;
    mCsRate = Pi * microscope.convergence * cs * wavelength * wavelength;

    // Floats may put a frequency just beside the edge on which it lies.
    constexpr double kRounding = 1e-6;
    mInner = std::pow(double(microscope.innerAperture), 2) * (1 - kRounding);
    mOuter = std::pow(double(microscope.aperture), 2) * (1 + kRounding);
    mVibrationAxis = std::polar(1.0, microscope.vibrationAngle * Pi / 180);
    mVibration = {std::pow(Pi * microscope.vibrationX, 2), std::pow(Pi * microscope.vibrationY, 2)};
}

bool TLens::Passes(int i, int j) const
{
    const DPoint k = At(i - mApertureCentre.x, j - mApertureCentre.y);
    const double squared = k.x * k.x + k.y * k.y;
    return squared >= mInner && squared <= mOuter;
}

double TLens::Phase(const DPoint &k) const
{
    const double squared = k.x * k.x + k.y * k.y;
    // kⁿ·cos n(φ − t) is the real part of (kx + i·ky)ⁿ·exp(−i·n·t).
    const std::complex<double> z(k.x, k.y), z2 = z * z, z3 = z2 * z;
    // The real part of a·conj(b), that is |a|·|b|·cos of the angle between them, so no frequency
    // needs a sine or cosine.
    const auto along = [](const std::complex<double> &a, const std::complex<double> &b) {
        return a.real() * b.real() + a.imag() * b.imag();
    };
    return squared * (mDefocus + squared * (mSpherical + squared * mSpherical5)) + along(z2, mTwofold)
           + along(z3, mThreefold) + squared * along(z, mComa);
}

double TLens::Envelope(const DPoint &k) const
{
    const double squared = k.x * k.x + k.y * k.y;
    const double ofFocus = mFocusSpread * squared, ofDirection = mFocusRate + mCsRate * squared;
    return std::exp(-ofFocus * ofFocus - ofDirection * ofDirection * squared);
}

double TLens::Vibration(int i, int j) const
{
    const DPoint k = At(i, j);
    const double along = k.x * mVibrationAxis.real() + k.y * mVibrationAxis.imag();
    const double across = k.y * mVibrationAxis.real() - k.x * mVibrationAxis.imag();
    const double exponent = mVibration.x * along * along + mVibration.y * across * across;
    // exp(−9) is about 0.00012; what is weaker counts as nothing.
    return exponent < 9 ? std::exp(-exponent) : 0;
}

void ApplyPhasePlate(TArray &spectrum, const TMicroscope &microscope, const TLens &lens)
{
    if (!microscope.phasePlate || !microscope.phasePlate->active)
        return;
    TArray mask = MakeApertureMask(lens.width, lens.height, lens.axes, 90, *microscope.phasePlate);
    // The spectrum is in transform order, zero frequency first, so the mask has to be brought to
    // that order before the product.
    mask.ShiftQuadrants();
    spectrum *= mask;
}

namespace {

/// Puts at(i, j) into each element of an array in transform order.
template<typename T, typename TAt>
void FillFrequencies(TArray &array, const TAt &at)
{
    auto *const elements = Elements<T>(array);
    ParallelRanges(array.height, RowsPerPiece(array.width), [&](qint64 begin, qint64 end) {
        for (qint64 row = begin; row < end; ++row)
            for (int column = 0; column < array.width; ++column)
                elements[row * array.width + column] =
                    at(PictureFrequencyAt(column, array.width), -PictureFrequencyAt(int(row), array.height));
    });
    array.fourierOrder = 1;
}

/// Thousands of turns are too much for floats, but the last one isn't, and sooner done.
std::complex<float> WithPhase(double modulus, double phase)
{
    // 1000 rad are 159 turns and 0.97 rad; only the rest, between −π and π, becomes a float.
    return std::polar(float(modulus), float(phase - TwoPi * std::nearbyint(phase / TwoPi)));
}

TArray Transfer(const TMicroscope &microscope, const TLens &lens, bool withVibration)
{
    TArray transfer = TArray::Unfilled(lens.width, lens.height, TArray::kComplex);
    FillFrequencies<std::complex<float>>(transfer, [&](int i, int j) -> std::complex<float> {
        const DPoint k = lens.Frequency(i, j);
        double modulus = lens.Passes(i, j) ? lens.Envelope(k) : 0;
        if (withVibration)
            modulus *= lens.Vibration(i, j);
        // Blocked or vanished frequencies need no phase. The minus sign makes the phase a delay.
        return modulus < 1e-12 ? 0 : WithPhase(modulus, -lens.Phase(k));
    });
    ApplyPhasePlate(transfer, microscope, lens);
    return transfer;
}

} // namespace

TArray TransferFunction(const TMicroscope &microscope, int width, int height, float samplingX, float samplingY,
                        float axisAngle)
{
    return Transfer(microscope, TLens(microscope, width, height, samplingX, samplingY, axisAngle), false);
}

TArray LensPhase(const TMicroscope &microscope, int width, int height, float samplingX, float samplingY,
                 float axisAngle)
{
    const TLens lens(microscope, width, height, samplingX, samplingY, axisAngle);
    TArray phase = TArray::Unfilled(width, height, TArray::kReal);
    FillFrequencies<float>(phase, [&lens](int i, int j) { return float(lens.Phase(lens.Frequency(i, j))); });
    return phase;
}

TArray LensFunction(const TMicroscope &microscope, int width, int height, float samplingX, float samplingY,
                    float axisAngle)
{
    TMicroscope withDeviations = microscope;
    TakeHalfWidths(withDeviations);
    return Transfer(withDeviations, TLens(withDeviations, width, height, samplingX, samplingY, axisAngle), true);
}

void TakeHalfWidths(TMicroscope &microscope)
{
    // A normal distribution falls to half at 1.177 deviations, so a half width of 50 gives 42.5.
    // Its half width at 1/e is 1.201 times that at half the height. The change is made in place,
    // so a second call would convert twice.
    microscope.focusSpread /= float(std::sqrt(2 * std::log(2)));
    microscope.convergence /= float(std::sqrt(std::log(2)));
}

void CalculateCTF(TImage &image, const TMicroscope &microscope, float samplingX, float samplingY)
{
    TMicroscope withDeviations = microscope;
    TakeHalfWidths(withDeviations);
    // The axes of a transform meet at 180° minus the angle of the wave. An image that is a
    // transform with 80° thus belongs to a wave with 100°, and gets its 80° back below.
    const float ofWave = image.InRealSpace() ? image.axisAngle : 180 - image.axisAngle;
    const TAxes axes = TAxes(samplingX, samplingY, ofWave).OfTransform(image.width, image.height);
    image.array = TransferFunction(withDeviations, image.width, image.height, samplingX, samplingY, ofWave);
    image.array.UnshiftQuadrants();
    image.axisAngle = 180 - ofWave;
    image.ContentChanged();
    image.SetCalibration(axes.x, axes.y, kPerAngstrom);
}
