#include "documents/image3d.h"

#include <algorithm>

void TImage::Paste(const TImage &source, int x, int y)
{
    const int left = std::max(x, 0), top = std::max(y, 0);
    const int right = int(std::min<qint64>(qint64(x) + source.width, width));
    const int bottom = int(std::min<qint64>(qint64(y) + source.height, height));
    if (left >= right || top >= bottom)
        return;

    TArray pasted = source.array;
    pasted.UnshiftQuadrants();
    if (isComplex && !pasted.isComplex) {
        pasted.ToComplex();
    } else if (!isComplex && pasted.isComplex) {
        // A section looks into its volume, which changes as a whole.
        if (auto *const section = dynamic_cast<TSectionImage *>(this); section && section->volume)
            section->volume->MakeComplex();
        else
            MakeComplex();
    }
    const int floats = isComplex ? 2 : 1;
    const float *const from = pasted.Read();
    float *const to = array.Write();
    // The place is meant in the picture, where a transform has its zero frequency in the middle.
    const int shiftX = array.fourierOrder ? width - width / 2 : 0;
    const int shiftY = array.fourierOrder ? height - height / 2 : 0;
    for (int row = top; row < bottom; ++row) {
        const float *pixel = from + (qint64(row - y) * source.width + left - x) * floats;
        float *const line = to + qint64((row + shiftY) % height) * width * floats;
        for (int column = left; column < right; ++column, pixel += floats)
            std::copy_n(pixel, floats, line + qint64((column + shiftX) % width) * floats);
    }
    ValuesChanged();
}
