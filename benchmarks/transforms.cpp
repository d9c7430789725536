// Fourier transforms with reused memory, and the same into new images: each as a
// multiple of copying 64 MB on one thread.

#include "timing.h"

#include "core/array.h"
#include "core/fft.h"

#include <QThreadPool>

#include <cstdio>
#include <cstring>

namespace {

// Compares transforms into reused blocks with transforms of copied arrays. The time of copying 64
// MB is the unit: main stores it here before the first Report, which divides by it. The sizes run
// first with the threads that the pool offers and two of them again with one.
double Unit = 0; ///< milliseconds

void Report(const char *name, double most, const std::function<void()> &run)
{
    const double time = Time(run);
    std::printf("  %-22s %7.2f ms  %5.2f copies", name, time, time / Unit);
    // A bound of 0 means that the size is measured without one, and nothing is printed for it.
    if (most > 0)
        std::printf("  (at most %g)", most);
    std::printf("\n");
}

void TimeSize(int nx, int ny, int nz, double mostReal, double mostComplex)
{
    // The first factor is widened so that the whole product is computed in 64 bits.
    const qint64 count = qint64(nx) * ny * nz;
    // The full spectrum holds a real and an imaginary float for each pixel.
    TPixelBlock image(count), spectrum(2 * count);
    for (qint64 i = 0; i < count; ++i)
        image.Write()[i] = float(i % 251);
    std::printf("%d x %d x %d\n", nx, ny, nz);
    Report("real to full spectrum", mostReal,
           [&] { FFTRealToSpectrum3D(image.Read(), spectrum.Write(), nx, ny, nz); });
    // Reads the spectrum that the report above left behind. The factor 1 / count undoes the growth
    // from transforming there and back.
    Report("full spectrum to real", mostReal,
           [&] { FFTSpectrumToReal3D(spectrum.Write(), image.Write(), nx, ny, nz, 1.0f / count); });
    Report("complex", mostComplex, [&] {
        FFTForward3D(spectrum.Write(), nx, ny, nz);
        spectrum.Write()[0] = 1; // values stay within their range
    });
}

void TimeNewImages(int size)
{
    TArray image(size, size, TArray::kReal);
    image = 1.0f;
    TArray spectrum = image;
    spectrum.FFT();
    std::printf("%d x %d into a new image\n", size, size);
    Report("real to full spectrum", 6, [&] {
        // A new array in each run makes its memory part of the time, unlike in TimeSize.
        TArray result = image;
        result.FFT();
    });
    Report("full spectrum to real", 6, [&] {
        TArray result = spectrum;
        result.IFFT(false, true);
    });
    Report("complex", 8, [&] {
        TArray result = spectrum;
        result.FFT();
    });
}

} // namespace

int main()
{
    // 16 << 20 floats of four bytes are 64 MB, as many as an image of 4096 x 4096 has pixels.
    TPixelBlock source(16 << 20), copy(16 << 20);
    source.Clear();
    Unit = Time([&] { std::memcpy(copy.Write(), source.Read(), std::size_t(64) << 20); });
    std::printf("copying 64 MB on one thread: %.2f ms\n\n", Unit);

    TimeSize(4096, 4096, 1, 3, 5);
    TimeNewImages(4096);
    TimeSize(1024, 1024, 1, 0, 0);
    TimeSize(2000, 1500, 1, 0, 0);
    // 2003 and 1511 are primes, whereas 2000 and 1500 split into factors of 2, 3 and 5.
    TimeSize(2003, 1511, 1, 0, 0);
    TimeSize(256, 256, 256, 0, 0);
    TimeSize(512, 512, 1, 0, 0);
    TimeSize(256, 256, 1, 0, 0);

    // The limit holds for the rest of the process, so the runs on one thread come last.
    QThreadPool::globalInstance()->setMaxThreadCount(1);
    std::printf("\none thread\n");
    TimeSize(4096, 4096, 1, 0, 0);
    TimeSize(2003, 1511, 1, 0, 0);
}
