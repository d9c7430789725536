#pragma once

#include "core/array.h"

/// Voxels of a volume, real or complex, x fastest, then y, then z. A value; its
/// voxels are shared with its copies until written, except while a section image
/// looks into them. The rules of TArray hold.
class TArray3D {
public:
    /// Ranges of the four parts of complex data.
    struct ComplexRanges {
        double minModulus = 0, maxModulus = 0, minReal = 0, maxReal = 0;
        double minImaginary = 0, maxImaginary = 0;
        float minPhase = 0, maxPhase = 0;
    };

    TArray3D() = default;
    TArray3D(int nx, int ny, int nz, int kind, const float *values = nullptr);
    /// Without values, for those who write every one of them.
    static TArray3D Unfilled(int nx, int ny, int nz, int kind);
    TArray3D(const TArray3D &real, const TArray3D &imaginary);
    TArray3D(const TArray3D &source, const VoxelBox &box); ///< not clipped
    TArray3D(const TArray3D &) = default;
    TArray3D(TArray3D &&) noexcept = default;
    TArray3D &operator=(const TArray3D &) = default;
    TArray3D &operator=(TArray3D &&) noexcept = default;
    TArray3D &operator=(const TArray &section); ///< fills every section
    /// Values of an array of equal count; false, after a message, otherwise.
    bool AssignValues(const TArray3D &source);
    void Fill(float value);
    void FillComplex(std::complex<float> value);

    const float *Read() const { return data.Read(); }
    float *Write() { return data.Write(); }
    qint64 FloatCount() const { return count * (isComplex ? 2 : 1); }
    const float *GetVoxelPtr(int x, int y, int z) const { return Read() + FloatIndex(x, y, z); }
    float *GetVoxelPtr(int x, int y, int z) { return Write() + FloatIndex(x, y, z); }
    const float *VoxelPtrWrapped(int x, int y, int z) const
    {
        return GetVoxelPtr(WrappedIndex(x, nx), WrappedIndex(y, ny), WrappedIndex(z, nz));
    }
    float *VoxelPtrWrapped(int x, int y, int z)
    {
        return GetVoxelPtr(WrappedIndex(x, nx), WrappedIndex(y, ny), WrappedIndex(z, nz));
    }
    /// At a place of the picture, as in TArray.
    const float *ShownPtr(int x, int y, int z) const
    {
        return fourierOrder ? VoxelPtrWrapped(x - nx / 2, y - ny / 2, z - nz / 2) : GetVoxelPtr(x, y, z);
    }
    float *ShownPtr(int x, int y, int z)
    {
        return fourierOrder ? VoxelPtrWrapped(x - nx / 2, y - ny / 2, z - nz / 2) : GetVoxelPtr(x, y, z);
    }
    double VoxelValue(int x, int y, int z) const; ///< modulus; centred in transform order
    float GetInterpolatedVoxel(float x, float y, float z) const; ///< 0 outside
    /// Spreads the value over the four voxels around (x, y) in the plane of z.
    void SetVoxel(float x, float y, float z, float value);
    void SetVoxelComplex(float x, float y, float z, std::complex<float> value);

    void MakeComplex();
    void Real();
    void Imaginary();
    void Modulus();
    void Phase();
    void Intensity();
    void ConvertToReciprocalSpaceStorage(); ///< to transform order
    void ConvertToRealSpaceStorage();       ///< to centred order
    void FFT();
    void IFFT(bool keepComplex, bool normalise);

    TArray3D &operator+=(const TArray3D &other);
    TArray3D &operator-=(const TArray3D &other);
    TArray3D &operator*=(const TArray3D &other);
    TArray3D &operator/=(const TArray3D &other);
    TArray3D &operator+=(std::complex<float> value);
    TArray3D &operator-=(std::complex<float> value);
    TArray3D &operator*=(std::complex<float> value);
    TArray3D &operator/=(std::complex<float> value);
    TArray3D &operator+=(float value);
    TArray3D &operator-=(float value);
    TArray3D &operator*=(float value);
    TArray3D &operator/=(float value);

    void Abs();
    void Atan2();
    void Exp();
    void Log(); ///< does not shift, unlike TArray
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
    void Ceiling(float max);
    void Floor(float min);
    void Factorial(); ///< these three: real data only
    void Round();
    void Truncate();
    void Repeat(int rx, int ry, int rz);

    void MinMax(double &min, double &max) const; ///< real data
    ComplexRanges ComplexMinMax() const;
    float MaxValue(int *x = nullptr, int *y = nullptr, int *z = nullptr) const;
    float MinValue(int *x = nullptr, int *y = nullptr, int *z = nullptr) const;
    float MeanValue() const;
    double Length() const; ///< root of the sum of squares

    int nx = 0, ny = 0, nz = 0;
    qint64 count = 0;
    bool isComplex = false;
    int fourierOrder = 0;
    TPixelBlock data;

private:
    qint64 FloatIndex(int x, int y, int z) const
    {
        return ((qint64(z) * ny + y) * nx + x) * (isComplex ? 2 : 1);
    }
};
