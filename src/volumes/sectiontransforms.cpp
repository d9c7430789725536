/*
 * Transforms the sections of a volume one by one, forwards and back, with the sections shared out
 * among threads. Both directions build a new array and pass it to TakeSections, which puts it in
 * place of the voxels. The flags returnsToReal and keepsImageUnits are set on the way out and
 * cleared on the way back.
 */
#include "volumes/sectiontransforms.h"

#include "core/fft.h"
#include "core/parallel.h"
#include "documents/image3d.h"
#include "documents/imagefunctions.h"

#include <algorithm>
#include <utility>

namespace {

/// Gives the volume transformed sections.
void TakeSections(TImage3D &volume, TArray3D sections)
{
    volume.voxels = std::move(sections);
    // This undoes itself: 30 becomes 150 going out and 30 again coming back.
    volume.axisAngle = 180 - volume.axisAngle;
    volume.ContentChanged();
}

} // namespace

void TransformSections(TImage3D &volume)
{
    const TArray3D &source = volume.voxels;
    const int nx = source.nx, ny = source.ny;
    TArray3D spectra = TArray3D::Unfilled(nx, ny, source.nz, TArray::kComplex);
    float *const target = spectra.Write();
    const qint64 floats = 2 * qint64(nx) * ny;
    ParallelItems(source.nz, [&](int z) {
        const float *const section = source.GetVoxelPtr(0, 0, z);
        if (source.isComplex) {
            // The raw transform works in place, so the section is copied first and the source
            // stays as it is.
            std::copy_n(section, floats, target + z * floats);
            FFTForwardRaw(target + z * floats, nx, ny);
        } else {
            FFTRealToSpectrum(section, target + z * floats, nx, ny);
        }
    });
    // Has to come before TakeSections, while the volume still describes the untransformed
    // sections.
    volume.returnsToReal = volume.InRealSpace() && !volume.isComplex;
    volume.keepsImageUnits = true;
    TakeSections(volume, std::move(spectra));
}

void CentreSections(TImage3D &volume)
{
    for (int z = 0; z < volume.nz; ++z) {
        const TRef<TImage> section = volume.GetSection(z);
        section->array.fourierOrder = 1;
        section->SetRealSpace(true);
        volume.SetSectionData(*section, z);
    }
    volume.ContentChanged();
}

void TransformSectionsBack(TImage3D &volume, bool keepComplex)
{
    // Works on a copy, so the volume is unchanged if MakeComplex fails.
    TArray3D spectra = volume.voxels;
    spectra.MakeComplex();
    if (!spectra.isComplex)
        return;
    const int nx = spectra.nx, ny = spectra.ny;
    const qint64 elements = qint64(nx) * ny;
    // The forward transforms are given no scale, so the way back divides by the number of pixels,
    // 16 for a section of 4 by 4. The maximum avoids a division by zero for empty sections.
    const float scale = float(1.0 / double(std::max<qint64>(elements, 1)));
    float *const source = spectra.Write();
    TArray3D sections =
        keepComplex ? TArray3D() : TArray3D::Unfilled(nx, ny, spectra.nz, TArray::kReal);
    float *const target = sections.Write();
    ParallelItems(spectra.nz, [=](int z) {
        float *const spectrum = source + 2 * z * elements;
        if (keepComplex)
            FFTInverseRaw(spectrum, nx, ny, scale);
        else
            FFTSpectrumToReal(spectrum, target + z * elements, nx, ny, scale);
    });
    spectra.fourierOrder = 0;
    volume.returnsToReal = false;
    // The flag is cleared in either case. Sections from TransformSections kept their image units
    // and skip this; for others the units are toggled, and the sampling in z, which was never
    // transformed, is put back.
    if (!std::exchange(volume.keepsImageUnits, false) && BelongsToTransform(volume.unitCode)) {
        const float depth = volume.samplingZ;
        volume.ToggleReciprocalUnits();
        volume.SetSampling(volume.samplingX, volume.samplingY, depth);
    }
    TakeSections(volume, std::move(keepComplex ? spectra : sections));
}
