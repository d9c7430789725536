#include "documents/image3d.h"

// Each leaves the volume as it was when the voxels, for want of memory, could not
// change their kind.

void TImage3D::FFT()
{
    const bool isReal = InRealSpace() && !isComplex;
    voxels.FFT();
    if (!voxels.isComplex)
        return;
    returnsToReal = isReal;
    axisAngle = 180 - axisAngle;
    ToggleReciprocalUnits();
    ContentChanged();
}

void TImage3D::IFFT(bool keepComplex)
{
    voxels.IFFT(keepComplex, true);
    if (voxels.isComplex != keepComplex)
        return;
    returnsToReal = false;
    axisAngle = 180 - axisAngle;
    ToggleReciprocalUnits();
    ContentChanged();
}
