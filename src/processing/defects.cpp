#include "core/pictureorder.h"
#include "core/report.h"
#include "documents/image.h"
#include "processing/filters.h"

#include <cmath>
#include <vector>

namespace {

/// The pixels of an image and what a good one is. It knows how many each row and column
/// has, so that no search goes on behind the last of them.
class TGoodPixels {
public:
    TGoodPixels(TArray &pixels, float most)
        : mPixels(pixels.Write()), mWidth(pixels.width), mHeight(pixels.height), mMost(most), mInRow(pixels.height),
          mInColumn(pixels.width)
    {
        for (int y = 0; y < mHeight; ++y)
            for (int x = 0; x < mWidth; ++x)
                Count(x, y);
    }

    /// Replaces a defect by the mean of the nearest good pixels to all four sides, at least
    /// two if there are, or by a value if there is none.
    void Repair(int x, int y, float otherwise)
    {
        const int there = mInRow[y] + mInColumn[x];
        double sum = 0;
        int found = 0;
        const auto look = [&](int column, int row) {
            if (column < 0 || row < 0 || column >= mWidth || row >= mHeight || !IsGood(column, row))
                return;
            sum += At(column, row);
            ++found;
        };
        int n = 0;
        while (found < 2 && found < there) {
            ++n;
            look(x - n, y);
            look(x + n, y);
            look(x, y - n);
            look(x, y + n);
        }
        At(x, y) = found > 0 ? float(sum / found) : otherwise;
        Count(x, y);
    }

    bool IsDefect(int x, int y) { return At(x, y) < 0 || At(x, y) > mMost; }

private:
    float &At(int x, int y) { return mPixels[qint64(y) * mWidth + x]; }
    bool IsGood(int x, int y) { return At(x, y) >= 0 && At(x, y) < mMost; }
    void Count(int x, int y)
    {
        mInRow[y] += IsGood(x, y);
        mInColumn[x] += IsGood(x, y);
    }

    float *mPixels;
    int mWidth, mHeight;
    float mMost;
    std::vector<int> mInRow, mInColumn;
};

} // namespace

void RemoveCCDDefects(TImage &image, float sigmas)
{
    if (image.isComplex)
        return ShowMessage("Images need to be real");
    const TPictureOrder order(image.array);
    const float mean = float(image.array.Mean()), most = float(sigmas * image.array.Sigma() + mean);
    if (!std::isfinite(most))
        return ShowMessage("The image holds values that are no numbers");
    TGoodPixels pixels(image.array, most);
    for (int y = 0; y < image.height; ++y)
        for (int x = 0; x < image.width; ++x)
            if (pixels.IsDefect(x, y))
                pixels.Repair(x, y, mean);
    image.ValuesChanged();
}
