#include "volumes/volumeparts.h"

#include "core/numbers.h"
#include "core/pixelloops.h"
#include "documents/image3d.h"
#include "documents/shownpart.h"

#include <algorithm>

void KeepPart(TImage3D &volume, int part)
{
    switch (part) {
    case kShowModulus: volume.voxels.Modulus(); break;
    case kShowPhase: volume.voxels.Phase(); break;
    case kShowModulusSquared: volume.voxels.Intensity(); break;
    case kShowReal: volume.voxels.Real(); break;
    case kShowImaginary: volume.voxels.Imaginary(); break;
    }
    volume.returnsToReal = true;
    volume.UpdateSectionImage();
}

TRef<TImage3D> PhaseVolume(const TImage3D &volume)
{
    auto phases = TRef<TImage3D>::Adopt(new TImage3D(volume.nx, volume.ny, volume.nz, TArray::kReal));
    if (volume.isComplex) {
        ForEachElement(volume.voxels.count, [from = volume.voxels.Read(), to = phases->voxels.Write()](qint64 i) {
            to[i] = PhaseOf(from[2 * i], from[2 * i + 1]);
        });
    }
    return phases;
}

TRef<TImage3D> ShownPart(TImage3D &volume)
{
    auto part = TRef<TImage3D>::Adopt(new TImage3D(volume));
    if (volume.isComplex)
        KeepPart(*part, volume.SectionImage()->complexDisplayMode);
    if (part->voxels.fourierOrder == 1) {
        const int nx = volume.nx, ny = volume.ny, nz = volume.nz;
        const TArray3D stored = part->voxels;
        TArray3D centred = TArray3D::Unfilled(nx, ny, nz, TArray::kReal);
        float *const target = centred.Write();
        ParallelRanges(qint64(ny) * nz, RowsPerPiece(nx), [&](qint64 begin, qint64 end) {
            for (qint64 row = begin; row < end; ++row) {
                const float *const from = stored.VoxelPtrWrapped(0, int(row % ny) - ny / 2, int(row / ny) - nz / 2);
                std::rotate_copy(from, from + nx - nx / 2, from + nx, target + row * nx);
            }
        });
        part->voxels = std::move(centred);
    }
    part->realSpace = true;
    part->UpdateSectionImage();
    return part;
}
