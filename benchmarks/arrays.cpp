// Statistics, element-wise work and other samplings of a 4096 x 4096 array: each as a multiple of
// copying it on one thread.

#include "timing.h"

#include "core/array.h"
#include "core/sorting.h"
#include "documents/image.h"
#include "processing/geometry.h"

#include <cstdio>
#include <cstring>
#include <random>
#include <vector>

// Measures array operations against one memcpy of the same pixels, so that the figures depend less
// on the machine. The limits are only printed: nothing compares them with the times, and the
// program ends with success whatever they are. The lambdas capture one array by reference and run
// in the order written, so that later lines work on the values that earlier ones leave, and the
// image is built from the array after the sines. Work that needs fresh input copies it within the
// timed part, and the copy counts.
int main()
{
    constexpr int kSize = 4096;
    TArray array(kSize, kSize, TArray::kReal);
    std::mt19937 generator;
    std::normal_distribution<float> distribution(1000, 50);
    // A default-constructed mt19937 has a fixed seed, so that runs of the program measure the same
    // values.
    std::generate_n(array.Write(), array.count, [&] { return distribution(generator); });
    const TArray other = TArray::Multiply(0.5f, array);

    TPixelBlock copy(array.count);
    const double unit = Time([&] { std::memcpy(copy.Write(), array.Read(), array.DataByteCount()); });
    std::printf("copying %d x %d pixels on one thread: %.2f ms\n", kSize, kSize, unit);
    // The quotient is the figure to compare with the limit: with a unit of 5 ms, a limit of 4
    // stands for 20 ms.
    const auto report = [unit](const char *name, double most, const std::function<void()> &run) {
        const double time = Time(run);
        std::printf("%-28s %7.2f ms  %5.2f copies  (at most %g)\n", name, time, time / unit, most);
    };

    report("mean, deviation, extremes", 4, [&] { array.ComputeStatistics(); });
    report("median", 60, [&] { array.Median(false); });
    std::vector<float> values;
    // Refills the vector before a sort. Without it, a repeated run would sort values that are
    // already in order. The refill counts in both times.
    const auto shuffled = [&] { values.assign(array.Read(), array.Read() + array.count); };
    const double plain = Time([&] {
        shuffled();
        std::sort(values.begin(), values.end());
    });
    const double time = Time([&] {
        shuffled();
        SortFloats(values.data(), array.count);
    });
    std::printf("%-28s %7.2f ms  %5.2f of std::sort  (at most 0.1)\n", "sorted", time, time / plain);
    report("another array added", 2, [&] { array += other; });
    report("square roots", 2, [&] { array.Sqrt(); });
    report("squares of a copy", 3, [&] {
        TArray squares = array;
        squares.Square();
    });
    report("sines", 10, [&] { array.Sin(); });
    report("quadrants moved", 3, [&] {
        array.ShiftQuadrants();
        array.UnshiftQuadrants();
    });
    TImage image(array, 90);
    // Binning works on a copy, so that the lines below still get the full image.
    report("binned by 2", 2, [&] {
        TImage binned(image);
        BinImage(binned, 2);
    });
    report("scaled to half", 2, [&] {
        TImage scaled(image);
        Scale(scaled, 50, 50);
    });
    report("polar picture", 40, [&] { image.ToPolar(360, false); });
    // The limit of 0.1 for 1000 calls leaves a ten-thousandth of a pixel copy for each, which can
    // be met only if passing an array doesn't copy its pixels.
    report("passed by value 1000 times", 0.1, [&] {
        for (int i = 0; i < 1000; ++i)
            [](TArray copied) { return copied.count; }(array);
    });
}
