#include "volumes/volumeparts.h"

#include "documents/image3d.h"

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
