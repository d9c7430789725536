/*
 * Reduces complex voxels to one real value each, in place or in a new volume that leaves the
 * source as it is, and tells where a section lies in the picture. ShownPart takes the part from
 * the display mode of the section's image and hands it to KeepPart.
 */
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
    volume.ContentChanged();
}

int ShownDepth(const TImage3D &volume)
{
    const int depth = volume.currentSection;
    // In a transform with nz = 8, section 0 lies at (0 + 4) % 8 = 4 and section 5 at 9 % 8 = 1.
    return volume.InRealSpace() ? depth : (depth + volume.nz / 2) % volume.nz;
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
    part->voxels.ConvertToRealSpaceStorage();
    part->ContentChanged();
    return part;
}
