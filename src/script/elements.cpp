/*
 * Reads and writes single elements and rectangular parts of images, volumes and stacks.
 * ReadIndexes turns the bracketed expressions into whole numbers, and ReadElements and
 * StoreElements then choose by the kind of object and the number of indexes. Parts that are read
 * may stick out over the edges and are clipped, while parts that are written must lie wholly
 * inside. Every store tells the object that its values have changed, and stored parts also ask for
 * a refresh.
 */
#include "script/elements.h"

#include "core/numbers.h"
#include "documents/image.h"
#include "documents/image3d.h"
#include "documents/imagestack.h"
#include "script/arguments.h"
#include "script/evaluator.h"
#include "script/refresh.h"

namespace {

constexpr const char *kOutsideImage = "Outside Image bounds";
constexpr const char *kOutsideVolume = "Outside Volume bounds";

void Require(bool condition, const char *text)
{
    if (!condition)
        throw TScriptException{text};
}

/// The edges as written; an edge that equals its opposite takes one row or column.
IRect RectOf(const TIndexes &indexes)
{
    const auto &at = indexes.at;
    // Ranges are written axis by axis with x first, plain edges as top, left, bottom, right. So
    // [10:20, 30:40] and [30, 10, 40, 20] are the same rectangle.
    IRect rect = indexes.ranges ? IRect(at[0], at[2], at[1], at[3]) : IRect(at[1], at[0], at[3], at[2]);
    if (rect.right == rect.left)
        ++rect.right;
    if (rect.bottom == rect.top)
        ++rect.bottom;
    return rect;
}

VoxelBox CornersOf(const TIndexes &indexes)
{
    const auto &at = indexes.at;
    // Plain corners have y before x, as rectangles do: [1, 2, 3, 4, 5, 6] runs from x 2 to 5, y 1
    // to 4 and z 3 to 6.
    return indexes.ranges ? VoxelBox{at[0], at[2], at[4], at[1], at[3], at[5]}
                          : VoxelBox{at[1], at[0], at[2], at[4], at[3], at[5]};
}

VoxelBox BoxOf(const TIndexes &indexes)
{
    VoxelBox box = CornersOf(indexes);
    // Adds the comparison as 0 or 1, so 5:5 becomes 5:6 and takes one voxel on that axis.
    box.x1 += box.x1 == box.x0;
    box.y1 += box.y1 == box.y0;
    box.z1 += box.z1 == box.z0;
    return box;
}

bool IsInside(int x, int width)
{
    return x >= 0 && x < width;
}

/// The image of a stack that the third index names.
TImage &ImageOf(TImageStack &stack, const TIndexes &indexes)
{
    Require(IsInside(indexes.at[2], stack.Count()), kOutsideVolume);
    TImage *image = nullptr;
    RunOperation([&] { image = stack.GetImage(indexes.at[2]); });
    // A valid index may still bring no image, so the pointer is tested before it's used.
    Require(image, kOutsideVolume);
    return *image;
}

void CheckPixel(const TImage &image, const TIndexes &indexes)
{
    Require(IsInside(indexes.at[0], image.array.width) && IsInside(indexes.at[1], image.array.height),
            kOutsideImage);
}

void CheckVoxel(const TImage3D &volume, const TIndexes &indexes)
{
    Require(IsInside(indexes.at[0], volume.nx) && IsInside(indexes.at[1], volume.ny)
                && IsInside(indexes.at[2], volume.nz),
            kOutsideVolume);
}

TScriptVariable ValueOf(const float *element, bool isComplex)
{
    // Complex data keep the real and the imaginary part in two neighbouring floats.
    if (isComplex)
        return std::complex<float>(element[0], element[1]);
    return *element;
}

/// A number as the element of an array; real data take the real part.
void Put(std::complex<float> number, float *element, bool isComplex)
{
    element[0] = number.real();
    if (isComplex)
        element[1] = number.imag();
}

/// Parts are clipped; something must remain of them on each axis.
bool Overlaps(int begin, int end, int size)
{
    // The end is exclusive. For a size of 10, −3 to 2 leaves 0 to 2, while 10 to 12 leaves
    // nothing; a reversed part such as 5 to 3 fails too.
    return std::max(begin, 0) < std::min(end, size);
}

TScriptVariable ReadPart(const TImage &image, const TIndexes &indexes)
{
    IRect rect = RectOf(indexes);
    // An edge at the last column or row is meant to include it, but not where a script goes
    // through them one by one.
    rect.right += rect.right == image.width - 1 && rect.Width() > 1;
    // In an image of 100 rows 0:99 becomes 0:100 and takes them all. 98:99 is only one row high
    // and stays as it is, so a script stepping through the rows still gets one at a time.
    rect.bottom += rect.bottom == image.height - 1 && rect.Height() > 1;
    Require(Overlaps(rect.left, rect.right, image.width) && Overlaps(rect.top, rect.bottom, image.height),
            kOutsideImage);
    return TRef<TImage>::Adopt(new TImage(image, rect));
}

/// Copies the rows of a part, or fills them, with floats in pairs for complex data.
template<typename TRowOf>
void StoreRows(int rows, qint64 floats, const TScriptVariable &value, const float *source, bool isComplex,
               TRowOf rowOf)
{
    // The value is converted only when there is no source, because a picture isn't a number.
    const std::complex<float> number = source ? 0 : VariableToComplex(value);
    for (int row = 0; row < rows; ++row) {
        // Asked for each row, since the rows of the target needn't follow each other in memory;
        // those of the source do.
        float *const target = rowOf(row);
        if (source) {
            std::copy_n(source + row * floats, floats, target);
            continue;
        }
        // Counts floats, not elements: complex data advance by two, because Put writes both parts.
        for (qint64 i = 0; i < floats; i += isComplex ? 2 : 1)
            Put(number, target + i, isComplex);
    }
}

void StorePart(TImage &image, const IRect &rect, const TScriptVariable &value)
{
    const bool isInside = rect.left >= 0 && rect.top >= 0 && rect.right <= image.width
                          && rect.bottom <= image.height && rect.right > rect.left && rect.bottom > rect.top;
    // Tested before the sizes are compared, so a part outside is reported first even if the source
    // doesn't fit either.
    Require(isInside, value.type == kComplexType ? "Outside picture bounds" : kOutsideImage);
    const TImage *const source = value.Image();
    if (source) {
        Require(rect.Width() == source->width && rect.Height() == source->height,
                "Image sub-expressions are of different sizes");
        Require(image.isComplex == source->isComplex, "Images are of different types");
    }
    // Parts of transforms are read and stored as they are shown.
    const bool isTransform = image.array.fourierOrder;
    // Brings a transform into the order in which it's shown, so that the rectangle means the same
    // pixels as on the screen.
    image.array.UnshiftQuadrants();
    TArray part = source ? source->array : TArray(); // may be the image's own
    // Both sides must have the same order before rows are copied. It's done on part, which also
    // stays at hand while the image is overwritten.
    part.UnshiftQuadrants();
    // Write access is requested after part has been taken and before the row pointers are fetched;
    // keep this order, as both may stem from the same image.
    image.array.Write();
    // Without a source part is an empty array, whose null pointer makes StoreRows fill the rows
    // with the number.
    StoreRows(rect.Height(), qint64(rect.Width()) * (image.isComplex ? 2 : 1), value, part.Read(),
              image.isComplex,
              [&image, &rect](int row) { return image.array.PixelPtr(rect.left, rect.top + row); });
    // Puts the quadrants back, so the image keeps the storage order that it had before.
    if (isTransform)
        image.array.ShiftQuadrants();
    image.ValuesChanged();
    RefreshSoon(image);
}

/// For transforms, whose parts are read and stored as they are shown.
void StoreShownPart(TImage3D &volume, const VoxelBox &box, const TScriptVariable &value)
{
    const TArray3D source = value.Volume() ? value.Volume()->voxels : TArray3D(); // may be the volume's own
    const std::complex<float> number = value.Volume() ? 0 : VariableToComplex(value);
    for (int z = box.z0; z < box.z1; ++z) {
        for (int y = box.y0; y < box.y1; ++y) {
            for (int x = box.x0; x < box.x1; ++x) {
                // A complex number may be read as two floats, real part first, which the language
                // guarantees. For a real volume only the first of them is copied below. StorePart
                // has checked the box, so all positions are valid.
                const float *const from = source.count ? source.ShownPtr(x - box.x0, y - box.y0, z - box.z0)
                                                       : reinterpret_cast<const float *>(&number);
                std::copy_n(from, volume.isComplex ? 2 : 1, volume.voxels.ShownPtr(x, y, z));
            }
        }
    }
}

void StorePart(TImage3D &volume, const VoxelBox &box, const TScriptVariable &value)
{
    const bool isInside = box.x0 >= 0 && box.y0 >= 0 && box.z0 >= 0 && box.x1 <= volume.nx
                          && box.y1 <= volume.ny && box.z1 <= volume.nz && box.x1 > box.x0
                          && box.y1 > box.y0 && box.z1 > box.z0;
    Require(isInside, kOutsideVolume);
    // Positive on each axis, thanks to the test above.
    const int width = box.x1 - box.x0, height = box.y1 - box.y0, depth = box.z1 - box.z0;
    const TImage3D *const source = value.Volume();
    if (source) {
        Require(width == source->nx && height == source->ny && depth == source->nz,
                "Image sub-expressions are of different sizes");
        const auto kind = [](const TImage3D &of) { return of.isComplex ? "Complex" : "Real"; };
        if (volume.isComplex != source->isComplex)
            throw TScriptException{QString("Images are of different types: Left side = %1 ; Right side = %2")
                                       .arg(kind(volume), kind(*source))};
    }
    // If either side is a transform, the storage order differs from the shown one, and the part
    // has to go voxel by voxel. Otherwise whole rows can be copied.
    if (volume.voxels.fourierOrder || (source && source->voxels.fourierOrder)) {
        StoreShownPart(volume, box, value);
    } else {
        // Holds the source's voxels during the copy, as the source may be this very volume.
        const TPixelBlock voxels = source ? source->voxels.data : TPixelBlock();
        StoreRows(height * depth, qint64(width) * (volume.isComplex ? 2 : 1), value, voxels.Read(),
                  volume.isComplex, [&volume, &box, height](int row) {
                      // Rows are numbered through all planes of the box. With a height of 4, row 9
                      // is the row y0 + 1 in the plane z0 + 2.
                      return volume.voxels.GetVoxelPtr(box.x0, box.y0 + row % height, box.z0 + row / height);
                  });
    }
    volume.ValuesChanged();
    // What is refreshed is the section image, and only for a volume that has a widget.
    if (volume.widget)
        RefreshSoon(*volume.SectionImage());
}

[[noreturn]] void FailWithoutElements(const TScriptVariable &variable)
{
    // The callers have already tried to get an object, so a variable of these two kinds that
    // arrives here has none.
    const bool isMissing = variable.IsImage() || variable.IsVolume();
    const bool isOfNumbers = variable.IsMatrix() || variable.IsVector();
    ScriptError(QString(isMissing     ? "The Image %1 does not exist"
                        : isOfNumbers ? "Elements of %1 are read by %1.at() and written by %1.set()"
                                      : "%1 has no elements")
                    .arg(variable.Name()));
}

/// Another number of indexes than its elements have.
[[noreturn]] void FailToIndex(const TScriptVariable &variable)
{
    ScriptError(QString(variable.IsImage()    ? "A pixel of %1 is %1[x, y]"
                        : variable.IsVolume() ? "A voxel of %1 is %1[x, y, z]"
                                              : "The first image of %1 is %1.getimage(0)")
                    .arg(variable.Name()));
}

} // namespace

TIndexes ReadIndexes(const TExpression &expression)
{
    TIndexes indexes;
    // The first part is what stands before the brackets, so a[3, 4] has three parts and two
    // indexes.
    indexes.count = int(expression.parts.size()) - 1;
    // Must come before the loop, which writes into an array of fixed size.
    if (indexes.count > int(indexes.at.size()))
        SyntaxError(kParenthesesExpected);
    // No size reaches the limit, and sums with others stay within int.
    constexpr int kFarOutside = 1 << 30;
    for (int i = 0; i < indexes.count; ++i) {
        const int index = RoundToInt(EvaluateNumber(*expression.parts[i + 1]));
        indexes.at[i] = std::clamp(index, -kFarOutside, kFarOutside);
    }
    // The sign before the second index decides for all of them. Testing the count first makes sure
    // that this part exists.
    indexes.ranges = indexes.count > 1 && expression.parts[2]->joiner == ':';
    CurrentRun.position = expression.end;
    return indexes;
}

TScriptVariable ReadElements(const TScriptVariable &variable, const TIndexes &indexes)
{
    // An image variable without an object falls through all three branches to the error at the
    // end.
    if (const TImage *const image = variable.Image()) {
        if (indexes.count == 2) {
            CheckPixel(*image, indexes);
            return ValueOf(image->array.PixelPtr(indexes.at[0], indexes.at[1]), image->isComplex);
        }
        if (indexes.count != 4)
            FailToIndex(variable);
        return ReadPart(*image, indexes);
    }
    if (const TImage3D *const volume = variable.Volume()) {
        if (indexes.count == 3) {
            CheckVoxel(*volume, indexes);
            return ValueOf(volume->voxels.GetVoxelPtr(indexes.at[0], indexes.at[1], indexes.at[2]),
                           volume->isComplex);
        }
        if (indexes.count != 6)
            FailToIndex(variable);
        const VoxelBox box = BoxOf(indexes);
        // The constructor below gets a part of which at least one voxel remains on each axis.
        Require(Overlaps(box.x0, box.x1, volume->nx) && Overlaps(box.y0, box.y1, volume->ny)
                    && Overlaps(box.z0, box.z1, volume->nz),
                kOutsideVolume);
        return TRef<TImage3D>::Adopt(new TImage3D(*volume, box));
    }
    if (TImageStack *const stack = variable.Stack()) {
        if (indexes.count == 3) {
            const TImage &image = ImageOf(*stack, indexes);
            // The third index has been used up to find the image; the first two are now checked
            // against that image itself.
            CheckPixel(image, indexes);
            return ValueOf(image.array.PixelPtr(indexes.at[0], indexes.at[1]), image.isComplex);
        }
        if (indexes.count != 6)
            FailToIndex(variable);
        const VoxelBox box = CornersOf(indexes); // the ends belong to the part
        // The added 1 turns the inclusive ends into the exclusive ones that Overlaps expects, so
        // 0:0 is one image. For the same reason the corners are used without the widening of
        // BoxOf.
        const bool overlaps = Overlaps(box.x0, box.x1 + 1, stack->width)
                              && Overlaps(box.y0, box.y1 + 1, stack->height)
                              && Overlaps(box.z0, box.z1 + 1, stack->Count());
        Require(overlaps, kOutsideVolume);
        const TStackRange range{box.x0, box.y0, box.z0, box.x1, box.y1, box.z1};
        return TRef<TImageStack>::Adopt(new TImageStack(*stack, range));
    }
    FailWithoutElements(variable);
}

void StoreElements(TScriptVariable &variable, const TIndexes &indexes, const TScriptVariable &value)
{
    const bool isNumber = value.IsNumber() || value.type == kComplexType;
    const bool isOfKind = (variable.Image() && value.Image()) || (variable.Volume() && value.Volume());
    // A part takes a number or an object of the same kind. Stacks are let through, because their
    // own branch below has a clearer message for parts. For a single element the value is left to
    // VariableToComplex.
    if (!indexes.IsOne() && !isNumber && !isOfKind && !variable.Stack())
        return RefuseValue(variable, value);
    if (TImage *const image = variable.Image()) {
        // The rectangle is used without the widening that ReadPart does at the last column or row:
        // in an image 512 wide 0:511 writes 511 columns.
        if (indexes.count == 4)
            return StorePart(*image, RectOf(indexes), value);
        if (indexes.count != 2)
            FailToIndex(variable);
        CheckPixel(*image, indexes);
        // Any number passes through a complex one, and Put drops the imaginary part where the
        // pixels are real.
        Put(VariableToComplex(value), image->array.PixelPtr(indexes.at[0], indexes.at[1]), image->isComplex);
        image->ValuesChanged();
    } else if (TImage3D *const volume = variable.Volume()) {
        if (indexes.count == 6)
            return StorePart(*volume, BoxOf(indexes), value);
        if (indexes.count != 3)
            FailToIndex(variable);
        CheckVoxel(*volume, indexes);
        Put(VariableToComplex(value), volume->voxels.GetVoxelPtr(indexes.at[0], indexes.at[1], indexes.at[2]),
            volume->isComplex);
        volume->ValuesChanged();
    } else if (TImageStack *const stack = variable.Stack()) {
        // Tested before the other counts, so that a part gets this message and not the general one
        // about indexes.
        if (indexes.count == 6)
            ScriptError("Cannot assign a sub-volume of an imagestack");
        if (indexes.count != 3)
            FailToIndex(variable);
        // Refused before ImageOf is called, so no image is fetched for a store that can't happen.
        if (stack->fileBacked)
            throw TScriptException{"The images of a stack on disk cannot be changed one by one"};
        TImage &image = ImageOf(*stack, indexes);
        CheckPixel(image, indexes);
        Put(VariableToComplex(value), image.array.PixelPtr(indexes.at[0], indexes.at[1]), image.isComplex);
        // The change is reported to the single image, not to the stack.
        image.ValuesChanged();
    } else {
        FailWithoutElements(variable);
    }
}
