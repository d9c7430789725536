#include "core/pixelloops.h"
#include "documents/image3d.h"

void TImage3D::DepthAverage()
{
    TArray sum(nx, ny, isComplex ? TArray::kComplex : TArray::kReal);
    float *const target = sum.Write();
    const qint64 perSection = sum.FloatCount();
    ParallelRanges(perSection, kElementsPerPiece, [=, this](qint64 begin, qint64 end) {
        for (int z = 0; z < nz; ++z) {
            const float *const section = voxels.Read() + z * perSection;
            for (qint64 i = begin; i < end; ++i)
                target[i] += section[i];
        }
    });
    sum /= float(nz);
    const auto average = TRef<TImage>::Adopt(new TImage(std::move(sum), 90));
    average->SetName("Depth Average of " + title);
    average->Show();
}
