// Surfaces and textures of volumes. Needs no screen.

#include "timing.h"

#include "view3d/isosurface.h"
#include "view3d/volumetexture.h"

#include <cmath>
#include <cstdio>
#include <cstring>
#include <memory>
#include <vector>

namespace {

// Times the surface, the texture and the preparation of values for a volume whose voxels fall off
// evenly from its middle. The surface is set against a plain copy of the voxels, the other two
// against fixed bounds in milliseconds. The values are prepared once and shared by the first two.
TArray3D Ball(int size)
{
    TArray3D volume(size, size, size, TArray::kReal);
    float *voxel = volume.Write();
    for (int z = 0; z < size; ++z)
        for (int y = 0; y < size; ++y)
            for (int x = 0; x < size; ++x)
                *voxel++ = float(size - std::hypot(x - size / 2.0, y - size / 2.0, z - size / 2.0));
    return volume;
}

} // namespace

int main()
{
    const TArray3D volume = Ball(256);
    const TVolumeValues values(volume);
    std::vector<float> target(size_t(volume.count));
    const double copy = Time([&] { std::memcpy(target.data(), volume.Read(), target.size() * sizeof(float)); });
    // A voxel holds 256 minus its distance from the middle, so the level 156 is a sphere of radius
    // 100, clear of the faces at about 128.
    const double surface = Time([&] { FindIsoSurface(values.array, 156, 1); });
    std::printf("surface of a ball in 256 x 256 x 256: %.1f ms, %.1f copies on one thread (at most 25)\n", surface,
                surface / copy);
    const TTextureSize whole = TextureSizesOf(volume, 2048)[2];
    // The pointer owns the new texture and frees it at the end of each run.
    const double texture = Time([&] { std::unique_ptr<QVector<uchar>>(NewTexture(values, whole, {20, 80}, false)); });
    std::printf("texture of 256 x 256 x 256: %.1f ms (at most 50)\n", texture);

    const TArray3D large = Ball(512);
    // The temporary object is destroyed within the run, so its release is timed too.
    const double measured = Time([&] { TVolumeValues{large}; });
    std::printf("values of 512 x 512 x 512 for a new window: %.1f ms (at most 500, with a copy)\n", measured);
}
