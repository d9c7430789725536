/*
 * Adds all sections of a volume into the image of the first, divides by their number and shows the
 * result.
 */
#include "core/pixelloops.h"
#include "documents/image3d.h"

void TImage3D::DepthAverage()
{
    const TRef<TImage> average = GetSection(0);
    if (!average)
        return;
    float *const target = average->array.Write();
    const qint64 perSection = average->array.FloatCount();
    // The threads share out the pixels, not the sections, so no two add to the same element.
    ParallelRanges(perSection, kElementsPerPiece, [=, this](qint64 begin, qint64 end) {
        for (int z = 1; z < nz; ++z) {
            const float *const section = voxels.Read() + z * perSection;
            for (qint64 i = begin; i < end; ++i)
                target[i] += section[i];
        }
    });
    average->array /= float(nz);
    average->SetName("Depth Average of " + title);
    average->Show();
}
