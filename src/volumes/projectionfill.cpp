/*
 * Builds a volume by adding tilted images to it and dividing each voxel by how often it was
 * reached. BeginFill creates the counts, FillFromProjection adds one image per call, and EndFill
 * divides and drops the counts. Orientation turns tilt and axis into a matrix, through which
 * AddPicture or AddTransform takes each pixel; TFilling adds those that land. Pictures go to the
 * nearest voxel, while transforms lose what lies between voxels.
 */
#include "volumes/projectionfill.h"

#include "core/frequency.h"
#include "core/matrix4.h"
#include "core/numbers.h"
#include "core/report.h"
#include "documents/image3d.h"
#include "processing/checks.h"

#include <algorithm>
#include <cmath>

namespace {

/// Where the pixels of the plane go.
Matrix4 Orientation(float tilt, float axis)
{
    // Two opposite turns about z enclose the tilt about x. At tilt 0 they cancel, and a picture
    // lands flat in section nz / 2.
    Matrix4 toX, tilted, back, both, all;
    Matrix4RotationZ(axis, toX);
    Matrix4RotationX(tilt, tilted);
    Matrix4RotationZ(-axis, back);
    Matrix4Multiply(both, back, tilted);
    Matrix4Multiply(all, both, toX);
    return all;
}

/// Adds pixels to the voxels, which are of their kind, and to the counts.
class TFilling {
public:
    // Needs the counts of BeginFill. The pointers are taken once, so neither array may be replaced
    // while the filling is in use.
    TFilling(TImage3D &volume, const TImage &image)
        : mVoxels(volume.voxels.Write()), mCounts(volume.hitCounts->Write()), mPixels(image.array.Read()),
          mFloats(volume.isComplex ? 2 : 1), mNx(volume.nx), mNy(volume.ny)
    {
    }
    void Add(qint64 pixel, int x, int y, int z) const
    {
        // The caller has checked the range. The index is 64 bits wide from the first product, as
        // 2048 voxels along each axis are too many for an int.
        const qint64 voxel = (qint64(z) * mNy + y) * mNx + x;
        for (int part = 0; part < mFloats; ++part)
            mVoxels[voxel * mFloats + part] += mPixels[pixel * mFloats + part];
        ++mCounts[voxel];
    }

private:
    float *mVoxels, *mCounts;
    const float *mPixels;
    int mFloats, mNx, mNy;
};

/// The rows of the image count upwards: in its plane it stands upside down.
void AddPicture(TImage3D &volume, const TImage &image, const Matrix4 &orientation)
{
    const TFilling filling(volume, image);
    qint64 pixel = 0;
    for (int row = 0; row < image.height; ++row) {
        for (int column = 0; column < image.width; ++column, ++pixel) {
            const double x = column - image.width / 2, y = row - image.height / 2;
            const auto along = [&](int axis) { return orientation(axis, 0) * x + orientation(axis, 1) * y; };
            const int toX = RoundToInt(float(along(0) + volume.nx / 2));
            const int toY = RoundToInt(float(volume.ny / 2 - along(1)));
            const int toZ = RoundToInt(float(along(2) + volume.nz / 2));
            if (toX >= 0 && toX < volume.nx && toY >= 0 && toY < volume.ny && toZ >= 0 && toZ < volume.nz)
                filling.Add(pixel, toX, toY, toZ);
        }
    }
}

/// Only coefficients that lie on a voxel count, as those between them can't be told from
/// their neighbours.
void AddTransform(TImage3D &volume, const TImage &image, const Matrix4 &orientation)
{
    const TFilling filling(volume, image);
    const int sizes[3] = {volume.nx, volume.ny, volume.nz};
    qint64 pixel = 0;
    for (int row = 0; row < image.height; ++row) {
        for (int column = 0; column < image.width; ++column, ++pixel) {
            const double x = FrequencyAt(column, image.width), y = FrequencyAt(row, image.height);
            int place[3];
            bool meets = true;
            for (int axis = 0; axis < 3; ++axis) {
                const float at = float(orientation(axis, 0) * x + orientation(axis, 1) * y);
                const int whole = RoundToInt(at), size = sizes[axis];
                // At a tilt of 60 degrees about y, frequency 2 in x moves to 1 in x and 1.73 in z.
                // That is 0.27 from a whole number, so the coefficient is dropped; the 0.01 only
                // absorbs rounding.
                meets = meets && std::abs(at - float(whole)) <= 0.01f && HasFrequency(whole, size);
                place[axis] = WrappedIndex(whole, size);
            }
            if (meets)
                filling.Add(pixel, place[0], place[1], place[2]);
        }
    }
}

} // namespace

void BeginFill(TImage3D &volume)
{
    volume.hitCounts = std::make_unique<TArray3D>(volume.nx, volume.ny, volume.nz, TArray::kReal);
}

void FillFromProjection(TImage3D &volume, const TImage &image, float tilt, float axis)
{
    if (!volume.hitCounts)
        return ShowMessage("The filling of the volume has not begun");
    if (!IsNumber("tilt", tilt) || !IsNumber("axis", axis))
        return;
    if (volume.isComplex && !image.isComplex)
        return WriteToLog("The volume is complex and takes no real projections\n");
    if (image.isComplex)
        volume.voxels.MakeComplex();
    // Stops where MakeComplex has left the voxels real, as the filling needs the same number of
    // floats per element on both sides.
    if (image.isComplex != volume.voxels.isComplex)
        return;
    volume.voxels.fourierOrder = image.array.fourierOrder;
    volume.ContentChanged();
    if (image.InRealSpace())
        AddPicture(volume, image, Orientation(tilt, axis));
    else
        AddTransform(volume, image, Orientation(tilt, axis));
    volume.ContentChanged();
}

void EndFill(TImage3D &volume)
{
    if (!volume.hitCounts)
        return;
    TArray3D &counts = *volume.hitCounts;
    counts.Floor(1); // voxels that nothing has reached keep their value
    // A voxel reached three times with the sum 12 becomes 4.
    volume.voxels /= counts;
    // Without counts a second EndFill divides nothing, and FillFromProjection refuses images until
    // the next BeginFill.
    volume.hitCounts.reset();
    volume.ContentChanged();
}
