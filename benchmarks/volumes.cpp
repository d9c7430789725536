// Operations on 256 x 256 x 256 voxels, each as a multiple of copying them on one thread.

#include "timing.h"

#include "documents/image3d.h"
#include "volumes/sectiontransforms.h"
#include "volumes/volumefilters.h"
#include "volumes/volumegeometry.h"

#include <cstdio>
#include <cstring>

// Times rotations, a filter and transforms of sections on one volume and prints each as a multiple
// of a memcpy of its voxels. The lambda report gives each run its own copy of the volume, because
// the operations change what they are given; making that copy counts in the figures.
int main()
{
    constexpr int kSize = 256;
    TImage3D volume(kSize, kSize, kSize, TArray::kReal);
    float *const voxels = volume.voxels.Write();
    // The 64-bit index matters: the product reaches about 1.3e11 before the remainder is taken.
    for (qint64 i = 0; i < volume.voxels.count; ++i)
        voxels[i] = float(i * 7919 % 1000);

    TPixelBlock copy(volume.voxels.count);
    // Measured before the lambda below, which captures it and divides by it.
    const double unit =
        Time([&] { std::memcpy(copy.Write(), volume.voxels.Read(), volume.voxels.count * sizeof(float)); });
    std::printf("copying %d x %d x %d voxels on one thread: %.2f ms\n", kSize, kSize, kSize, unit);
    const auto report = [&](const char *name, double most, const std::function<void(TImage3D &)> &run) {
        const double time = Time([&] {
            TImage3D source(volume);
            run(source);
        });
        std::printf("%-28s %7.2f ms  %5.2f copies  (at most %g)\n", name, time, time / unit, most);
    };

    report("turned about x", 20, [](TImage3D &source) { RotateX(source, 30); });
    report("turned about y", 20, [](TImage3D &source) { RotateY(source, 30); });
    report("turned about z", 20, [](TImage3D &source) { RotateZ(source, 30); });
    report("low frequencies alone", 15, [](TImage3D &source) { LowPassFilter(source, 0.1f); });
    report("sections transformed", 8, TransformSections);
}
