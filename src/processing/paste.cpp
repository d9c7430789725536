/*
 * Copies one image into another with its top left corner at (x, y). Only the overlap is copied;
 * without one nothing changes. A complex source makes a real target complex, while a real source
 * is converted in a copy.
 */
#include "core/pictureorder.h"
#include "documents/image3d.h"

#include <algorithm>

void TImage::Paste(const TImage &source, int x, int y)
{
    const int left = std::max(x, 0), top = std::max(y, 0);
    // Added in 64 bits, as x + width may exceed an int.
    const int right = int(std::min<qint64>(qint64(x) + source.width, width));
    const int bottom = int(std::min<qint64>(qint64(y) + source.height, height));
    if (left >= right || top >= bottom)
        return;

    TArray pasted = Picture(source.array);
    if (isComplex && !pasted.isComplex) {
        pasted.ToComplex();
    } else if (!isComplex && pasted.isComplex) {
        // A section looks into its volume, which changes as a whole.
        if (TImage3D *const volume = VolumeOf(*this))
            volume->MakeComplex();
        else
            MakeComplex();
    }
    const TPictureOrder order(array);
    const qint64 floats = qint64(right - left) * (isComplex ? 2 : 1);
    for (int row = top; row < bottom; ++row)
        std::copy_n(std::as_const(pasted).PixelPtr(left - x, row - y), floats, array.PixelPtr(left, row));
    ValuesChanged();
}
