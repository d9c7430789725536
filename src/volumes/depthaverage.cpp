#include "documents/image3d.h"

void TImage3D::DepthAverage()
{
    TArray sum(nx, ny, isComplex ? TArray::kComplex : TArray::kReal);
    float *const target = sum.Write();
    const qint64 count = sum.FloatCount();
    for (int z = 0; z < nz; ++z) {
        const float *const section = std::as_const(voxels).GetVoxelPtr(0, 0, z);
        for (qint64 i = 0; i < count; ++i)
            target[i] += section[i];
    }
    sum /= float(nz);
    const auto average = TRef<TImage>::Adopt(new TImage(std::move(sum), 90));
    average->SetName("Depth Average of " + title);
    average->Show();
}
