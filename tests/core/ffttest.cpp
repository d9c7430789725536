/*
 * Compares fast Fourier transforms with slow sums taken straight from the definition, and checks
 * that forward and inverse together return the input. Data are complex pairs in one float vector,
 * with x running fastest, then y, then z. Errors are measured relative to the largest expected
 * value, so one tolerance serves all sizes.
 */
#include "core/fft.h"
#include "core/numbers.h"
#include "support/test.h"

#include <algorithm>
#include <cmath>
#include <complex>
#include <random>
#include <vector>

using TFloats = std::vector<float>;

/// Transforms against the definition.
class TFFTTest : public QObject {
    Q_OBJECT
private slots:
    void againstSums_data();
    void againstSums();
    void unsymmetricSpectrum();
};

namespace {

// The length is the seed, so a failing size fails again with the same numbers.
TFloats RandomFloats(qint64 n)
{
    std::mt19937 generator{unsigned(n)};
    std::uniform_real_distribution<float> distribution(-1, 1);
    TFloats values(n);
    std::generate(values.begin(), values.end(), [&] { return distribution(generator); });
    return values;
}

/// Transform by the definition, one axis after the other, in double precision.
TFloats SlowTransform(const TFloats &data, const int (&size)[3], int sign)
{
    using TComplex = std::complex<double>;
    std::vector<TComplex> from(data.size() / 2), to(from.size());
    for (size_t i = 0; i < from.size(); ++i)
        from[i] = {data[2 * i], data[2 * i + 1]};
    // Neighbours along an axis are stride elements apart: 1, then nx, then nx * ny.
    for (size_t axis = 0, stride = 1; axis < 3; stride *= size[axis++]) {
        const size_t n = size[axis];
        for (size_t i = 0; i < from.size(); ++i) {
            // k is the position along the axis and start the first element of that line. For 2 x 3
            // on the second axis, element 5 has k = 5 / 2 % 3 = 2 and start 1, so the line is 1,
            // 3, 5.
            const size_t k = i / stride % n, start = i - k * stride;
            to[i] = 0;
            // Taking j * k modulo n keeps the angle within one turn, where it loses no digits.
            for (size_t j = 0; j < n; ++j)
                to[i] +=
                    from[start + j * stride] * std::polar(1.0, sign * TwoPi * double(j * k % n) / double(n));
        }
        std::swap(from, to);
    }
    TFloats result;
    for (TComplex z : from) {
        result.push_back(float(z.real()));
        result.push_back(float(z.imag()));
    }
    return result;
}

/// Largest difference, in parts of the largest value.
double Difference(const TFloats &a, const TFloats &b)
{
    double difference = 0, largest = 0;
    for (size_t i = 0; i < a.size(); ++i) {
        difference = std::max(difference, std::fabs(double(a[i]) - b[i]));
        largest = std::max(largest, std::fabs(double(b[i])));
    }
    return a.size() == b.size() ? difference / largest : 1;
}

} // namespace

void TFFTTest::againstSums_data()
{
    QTest::addColumn<int>("nx");
    QTest::addColumn<int>("ny");
    QTest::addColumn<int>("nz");
    // Even, odd and prime lengths, and sides of 1 in each place.
    const int sizes[][3] = {
        {96, 80, 1}, {95, 81, 1}, {257, 70, 1}, {1, 100, 1}, {100, 1, 1}, {1, 1, 1}, {2, 3, 1},
        {131, 79, 1}, {20, 18, 16}, {15, 13, 11}, {9, 5, 2}, {1, 6, 7}, {6, 1, 7}, {1, 1, 9},
    };
    for (const auto &size : sizes)
        QTest::addRow("%d x %d x %d", size[0], size[1], size[2]) << size[0] << size[1] << size[2];
}

void TFFTTest::againstSums()
{
    QFETCH(int, nx);
    QFETCH(int, ny);
    QFETCH(int, nz);
    const int n = nx * ny * nz, size[3] = {nx, ny, nz};

    const TFloats complex = RandomFloats(2 * n);
    TFloats data = complex;
    FFTForward3D(data.data(), nx, ny, nz);
    const TFloats forward = SlowTransform(complex, size, -1);
    QVERIFY(Difference(data, forward) < 1e-6);
    // The forward transform is unscaled, so the inverse needs the factor 1 / n.
    FFTInverse3D(data.data(), nx, ny, nz, 1.0f / n);
    QVERIFY(Difference(data, complex) < 1e-5);

    const TFloats real = RandomFloats(n);
    TFloats asComplex(2 * n), spectrum(2 * n), back(n);
    for (int i = 0; i < n; ++i)
        asComplex[2 * i] = real[i];
    FFTRealToSpectrum3D(real.data(), spectrum.data(), nx, ny, nz);
    // The spectrum of real data has all n complex values, including the half that follows from
    // symmetry.
    QVERIFY(Difference(spectrum, SlowTransform(asComplex, size, -1)) < 1e-6);
    FFTSpectrumToReal3D(spectrum.data(), back.data(), nx, ny, nz, 1.0f / n);
    QVERIFY(Difference(back, real) < 1e-5);
}

void TFFTTest::unsymmetricSpectrum()
{
    // What masks leave of a spectrum still gives the real part of its inverse.
    for (const auto &[width, height] : {std::pair{33, 20}, std::pair{20, 33}}) {
        const int n = width * height;
        // Random values lack the symmetry of a real image's spectrum, so the full inverse has
        // imaginary parts, which are left out of expected.
        TFloats spectrum = RandomFloats(2 * n), complex = spectrum, real(n), expected;
        FFTInverseRaw(complex.data(), width, height);
        for (int i = 0; i < n; ++i)
            expected.push_back(complex[2 * i]);
        FFTSpectrumToReal(spectrum.data(), real.data(), width, height, 1);
        QVERIFY(Difference(real, expected) < 1e-6);
    }
}

TAVRO_TEST(TFFTTest)
#include "ffttest.moc"
