/*
 * Combines two images float by float, by a choice between each pair of values; both functions
 * share one template, which works on a copy of the first image.
 */
#include "processing/extremes.h"

#include "core/pixelloops.h"
#include "documents/image.h"

#include <algorithm>

namespace {

template<typename TChoose>
TRef<TImage> Combined(const TImage &first, const TImage &second, TChoose choose)
{
    if (first.width != second.width || first.height != second.height || first.isComplex != second.isComplex)
        return {};
    auto result = TRef<TImage>::Adopt(new TImage(first));
    TArray other = second.array;
    // Equal indices have to mean equal pixels, so the copy of the second image follows the order
    // of the first.
    other.BringIntoOrder(first.array.fourierOrder);
    ForEachElement(first.array.FloatCount(), [=, a = result->array.Write(), b = other.Read()](qint64 i) {
        a[i] = choose(a[i], b[i]);
    });
    result->ScaleChanged();
    return result;
}

} // namespace

TRef<TImage> LargerOfBoth(const TImage &first, const TImage &second)
{
    return Combined(first, second, [](float a, float b) { return std::max(a, b); });
}

TRef<TImage> SmallerOfBoth(const TImage &first, const TImage &second)
{
    return Combined(first, second, [](float a, float b) { return std::min(a, b); });
}
