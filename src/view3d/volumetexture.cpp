/*
 * Turns the values of a volume into a texture of bytes at one of three sizes. A texel takes the
 * value of a single voxel, without averaging, and a small table turns its place in the range into
 * a byte. The mappings between texels and voxels belong together: a slice set by voxel has to meet
 * the texel that was filled from there.
 */
#include "view3d/volumetexture.h"

#include "core/parallel.h"

#include <algorithm>
#include <limits>
#include <vector>

std::array<TTextureSize, 3> TextureSizesOf(const TArray3D &voxels, int longestSide)
{
    const auto sized = [&](int part, int least) -> TTextureSize {
        // 100 voxels give 24, 48 and 100 texels, 102 still 100. A side of 10 gives 0 at the
        // coarsest size, which makes that size empty, while 3 voxels are raised to 4 at the
        // finest.
        const auto side = [=](int count) { return std::max(count / part * 4, least); };
        const TTextureSize size{side(voxels.nx), side(voxels.ny), side(voxels.nz)};
        // The count has to fit an int, as it becomes the length of a QVector.
        const bool fits = size.Count() > 0 && size.Count() <= std::numeric_limits<int>::max()
                          && std::max({size.width, size.height, size.depth}) <= longestSide;
        return fits ? size : TTextureSize();
    };
    return {sized(16, 0), sized(8, 0), sized(4, 4)};
}

int VoxelOfTexel(int texel, int texels, int voxels)
{
    return int(qint64(texel) * voxels / texels);
}

int TexelOfVoxel(int voxel, int texels, int voxels)
{
    // With 10 voxels and 8 texels, texels 3 and 4 show voxels 3 and 5. Voxel 4 isn't shown and
    // gives texel 3. The last voxel gives the last texel.
    return int(((qint64(voxel) + 1) * texels - 1) / voxels);
}

QVector<uchar> *NewTexture(const TVolumeValues &values, const TTextureSize &size, const TLimits &limits,
                           bool isStretched)
{
    // A value's place in the range, from 0 to 256, and the byte that stands for it.
    const double first = isStretched ? values.AtPercent(limits.black) : values.min;
    const double last = isStretched ? values.AtPercent(limits.white) : values.max;
    // Where the range is empty, a scale of 0 sends each value to entry 0 instead of dividing by 0.
    const float origin = float(first), scale = last > first ? float(256 / (last - first)) : 0;
    std::array<uchar, 257> bytes;
    // Limits of 25 and 75 percent give 63 and 191 when not stretched: a byte of 100 stays, 62
    // becomes 0 and 192 becomes 255.
    const int black = isStretched ? 0 : int(limits.black * 255 / 100),
              white = isStretched ? 255 : int(limits.white * 255 / 100);
    // Entry 256 is for the very top of the range. As white is at most 255 it becomes 255, where a
    // bare cast would wrap to 0.
    for (int i = 0; i <= 256; ++i)
        bytes[size_t(i)] = i < black ? 0 : uchar(i > white ? 255 : i);

    std::vector<int> columns(size_t(size.width));
    for (int i = 0; i < size.width; ++i)
        columns[size_t(i)] = VoxelOfTexel(i, size.width, values.array.nx);
    auto *const texture = new QVector<uchar>(int(size.Count()));
    uchar *const texels = texture->data();
    // Rows are counted through all layers: with a height of 64, row 130 is row 2 of layer 2.
    ParallelRanges(qint64(size.height) * size.depth, 64, [&](qint64 begin, qint64 end) {
        for (qint64 row = begin; row < end; ++row) {
            const int y = VoxelOfTexel(int(row % size.height), size.height, values.array.ny);
            const int z = VoxelOfTexel(int(row / size.height), size.depth, values.array.nz);
            const float *const voxels = values.array.GetVoxelPtr(0, y, z);
            uchar *const target = texels + row * size.width;
            for (int x = 0; x < size.width; ++x)
                target[x] =
                    bytes[size_t(std::clamp((voxels[columns[size_t(x)]] - origin) * scale, 0.0f, 256.0f))];
        }
    });
    return texture;
}
