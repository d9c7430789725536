#pragma once

#include "core/geometry.h"
#include "core/numbers.h"
#include "core/pixelblock.h"

#include <complex>
#include <initializer_list>

struct KernelMatrix;

/// Two-dimensional array of floats, real or complex: what the whole program
/// computes on. A value; its pixels are shared with its copies until written.
///
/// Element (x, y) is column x of row y. A complex element is a pair (re, im).
/// fourierOrder 1 says that the zero frequency stands at element (0, 0); such
/// arrays are addressed and shown with the origin at the centre.
///
/// The cached statistics are kStatNotComputed until someone asks for them. No
/// operation resets them: whoever changes values calls ResetStatistics.
///
/// Operations with a second array compare the element counts first; unequal
/// ones are told to the user and change nothing. Constructors throw
/// std::bad_alloc when there is no memory; operations in place say so and leave
/// the array as it was.
class TArray {
public:
    static constexpr int kReal = 1;
    static constexpr int kComplex = 2;

    TArray() = default;
    /// Zeros without values.
    TArray(int width, int height, int kind, const float *values = nullptr);
    /// One row.
    TArray(int length, int kind, const float *values = nullptr);
    /// From a typed buffer in row order, zeros without one. Named apart because
    /// its arguments would fit the constructors above.
    static TArray FromBuffer(int width, int height, const void *buffer, int typeCode);
    /// Without values, for those who write every one of them.
    static TArray Unfilled(int width, int height, int kind);
    /// Complex array of two real ones.
    TArray(const TArray &real, const TArray &imaginary);
    /// Part of an array; the rectangle is not clipped.
    TArray(const TArray &source, const IRect &rect);
    TArray(const TArray &) = default;
    TArray(TArray &&) noexcept = default;
    TArray &operator=(TArray &&) noexcept = default;
    /// Takes everything over: size, values, statistics and order.
    TArray &operator=(const TArray &) = default;
    TArray &operator=(std::complex<float> value);
    TArray &operator=(float value); ///< fills; a complex array stays complex
    TArray &operator=(std::initializer_list<float>) = delete; ///< "= {}" would fill with 0; TArray() is empty
    /// Values, statistics and order of an array of equal count; the shape stays.
    /// False, after a message, when the counts differ.
    bool AssignValues(const TArray &source);
    /// Of one shape and order. Whoever looks at pixels that he may write gets his own copy of them: not sharing
    /// alone is no change.
    bool HasValuesOf(const TArray &other) const;

    // --- elements, never checked
    const float *Read() const { return data.Read(); }
    float *Write() { return data.Write(); }
    qint64 FloatCount() const { return qint64(count) * (isComplex ? 2 : 1); }
    qint64 DataByteCount() const { return FloatCount() * qint64(sizeof(float)); }
    const float *PixelPtr(int x, int y) const { return Read() + FloatIndex(x, y); }
    float *PixelPtr(int x, int y) { return Write() + FloatIndex(x, y); }
    /// Positions wrap around, whatever their sign.
    const float *ElementPtrWrapped(int x, int y) const
    {
        return PixelPtr(WrappedIndex(x, width), WrappedIndex(y, height));
    }
    float *ElementPtrWrapped(int x, int y)
    {
        return PixelPtr(WrappedIndex(x, width), WrappedIndex(y, height));
    }
    /// At a place of the picture, in which a transform has its zero frequency in the middle.
    const float *ShownPtr(int x, int y) const
    {
        return fourierOrder ? ElementPtrWrapped(x - width / 2, y - height / 2) : PixelPtr(x, y);
    }
    float *ShownPtr(int x, int y)
    {
        return fourierOrder ? ElementPtrWrapped(x - width / 2, y - height / 2) : PixelPtr(x, y);
    }
    const float *RealPtrWrapped(int x, int y) const { return ElementPtrWrapped(x, y); }
    float *RealPtrWrapped(int x, int y) { return ElementPtrWrapped(x, y); }
    float *ImaginaryPtrWrapped(int x, int y) { return ElementPtrWrapped(x, y) + 1; }
    float ValueAt(int x, int y) const { return *PixelPtr(x, y); } ///< real part
    void ResetStatistics();

    // --- the kind, in place
    void SetFromRaw(const void *buffer, int typeCode, bool columnOrder);
    void FlipRows();
    void ToComplex();
    void ToRealPart();
    void ToPhase();
    void ToRealPartUnshifted(bool unshift); ///< these four: quadrants back when asked
    void ToImaginary(bool unshift);
    void ToModulus(bool unshift);
    void ToIntensity(bool unshift);
    void ToPhaseAngle(bool positive);

    // --- arithmetic
    TArray &operator+=(const TArray &other);
    TArray &operator-=(const TArray &other);
    TArray &operator*=(const TArray &other);
    TArray &operator/=(const TArray &other);
    TArray &operator%=(const TArray &other);
    TArray &operator+=(std::complex<float> value);
    TArray &operator-=(std::complex<float> value);
    TArray &operator*=(std::complex<float> value);
    TArray &operator/=(std::complex<float> value);
    TArray &operator+=(float value);
    TArray &operator-=(float value);
    TArray &operator*=(float value);
    TArray &operator/=(float value);
    TArray &operator%=(float value);
    static TArray Multiply(const TArray &a, const TArray &b);
    static TArray Multiply(float x, const TArray &a);
    static TArray Multiply(std::complex<float> x, const TArray &a);
    void MaxWith(const TArray &other); ///< keeps the larger value of both
    void Convolve(const KernelMatrix &kernel); ///< periodic, not normalised

    // --- element by element
    void Abs();
    void Conjugate();
    void Exp();
    float Log(); ///< first raises all real values until the lowest is 1, by what it gives
    void Log10();
    void Log2();
    void Pow10();
    void Pow2();
    void Pow(float exponent);
    void Square();
    void Sqrt();
    void Acos();
    void Acosh();
    void Asin();
    void Asinh();
    void Atan();
    void Atanh();
    void Cos();
    void Cosh();
    void Sin();
    void Sinh();
    void Tan();
    void Tanh();
    void ClipModulusAbove(float max); ///< the phase is kept
    void ClipModulusBelow(float min);
    void ClipModulus(float min, float max);

    // --- Fourier transforms
    void FFT(); ///< forward, unscaled
    void IFFT(bool keepComplex, bool scale);
    void ShiftQuadrants();   ///< to transform order
    void UnshiftQuadrants(); ///< to centred order
    void BringIntoOrder(int order); ///< one of the two, a fourierOrder
    /// Quadrants and mirrored rows of a real array; the two flags undo each other.
    void ShiftOrigin(int flag);
    void AutoCorrelate(); ///< normalised, real, zero lag at element (0, 0)
    double DotProduct(const TArray &other) const;

    // --- statistics, of moduli when complex. Regions are fractions.
    float Min();
    float Max();
    double Mean();
    double Sigma();
    double RMS() const;
    float Min(const DRect &region) const;
    float Max(const DRect &region) const;
    double Mean(const DRect &region) const;
    double Sigma(const DRect &region) const;
    double RMS(const DRect &region) const;
    /// All four cached values in one pass.
    void ComputeStatistics();
    std::complex<float> ComplexMin(const DRect &region = {}) const; ///< parts apart
    std::complex<float> ComplexMax(const DRect &region = {}) const;
    std::complex<float> ComplexMean(const DRect &region = {}) const;
    std::complex<float> ComplexRMS(const DRect &region = {}) const;
    std::complex<float> ComplexSigma(const DRect &region = {}) const;
    float MaxWithPosition(int &x, int &y); ///< first in row order
    float MinWithPosition(int &x, int &y);
    float Median(bool ignoreZeros) const;
    double Norm() const; ///< root of the sum of squares
    void SortValues();

    // --- sampling between pixels; 0 outside. Modulus and phase of an array in
    // transform order are read with its origin at the centre, all else as stored.
    float InterpolateReal(float x, float y) const;
    float InterpolateImaginary(float x, float y) const;
    float ModulusAt(float x, float y) const;
    float PhaseAt(float x, float y) const;
    float ModulusAtCentred(int x, int y) const;
    float PhaseAtCentred(int x, int y) const;
    bool Resize(int newWidth, int newHeight); ///< over the same area
    /// Pixels that are so many old ones apart.
    bool Resample(int newWidth, int newHeight, double stepX, double stepY);
    void Tile(int nx, int ny);
    void LogPolar();
    void LogRect();
    void Polar();
    void Rect();

    int width = 0, height = 0;
    int count = 0; ///< width × height; a complex pair counts once
    bool isComplex = false;
    int fourierOrder = 0;
    double mean = kStatNotComputed, sigma = kStatNotComputed;
    float min = float(kStatNotComputed), max = float(kStatNotComputed);
    TPixelBlock data;

private:
    void SetShape(int newWidth, int newHeight, bool complex);
    qint64 FloatIndex(int x, int y) const
    {
        return (qint64(y) * width + x) * (isComplex ? 2 : 1);
    }
};

/// "Memory Failure: Failed to allocate %d bytes" unless allocated.
void ReportAllocFailure(bool allocated, double floatCount); ///< which may be too large for an int
