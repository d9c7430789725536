#include "documents/image3d.h"

// Each leaves the volume as it was when the voxels, for want of memory, could not
// change their kind.

void TImage3D::FFT()
{
    voxels.FFT();
    if (!voxels.isComplex)
        return;
    returnsToReal = realSpace && !isComplex;
    realSpace = false;
    axisAngle = 180 - axisAngle;
    ToggleReciprocalUnits();
    UpdateSectionImage();
}

void TImage3D::IFFT(bool keepComplex)
{
    voxels.IFFT(keepComplex, true);
    if (voxels.isComplex != keepComplex)
        return;
    returnsToReal = false;
    realSpace = true;
    axisAngle = 180 - axisAngle;
    ToggleReciprocalUnits();
    UpdateSectionImage();
}
