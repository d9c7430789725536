#include "documents/curvelengths.h"

#include "documents/curves.h"
#include "documents/image.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <utility>

namespace {

/// Lies with the name that any object may have.
struct TLengthInfo : TObjectInfo {
    int width = 0; ///< of the image that they were told of
    std::vector<int> lengths;
};

const TLengthInfo *LengthsOf(const TImage &image)
{
    return dynamic_cast<const TLengthInfo *>(image.info.get());
}

void SetLengths(TImage &image, int width, std::vector<int> lengths)
{
    auto info = std::make_unique<TLengthInfo>();
    info->name = image.info ? image.info->name : "Image";
    info->width = width;
    info->lengths = std::move(lengths);
    image.SetInfo(info.release());
}

} // namespace

int CurveLength(const TImage &image, int curve)
{
    const TLengthInfo *const known = LengthsOf(image);
    const int width = image.width;
    if (!known || known->width != width || int(known->lengths.size()) != CountCurves(image) || !image.InRealSpace())
        return width;
    const int length = known->lengths[curve];
    if (length >= width)
        return width;
    // Whatever was done to all values, those that fill a curve up are alike. Others have been put there since.
    const int floats = image.isComplex ? 2 : 1, row = CurveKind(image) == TCurveKind::kRowPairs ? 2 * curve : curve;
    const float *const values = image.array.PixelPtr(0, row), *const rest = values + length * floats;
    const auto areAlike = [](float a, float b) { return a == b || (std::isnan(a) && std::isnan(b)); };
    return std::equal(rest + floats, values + width * floats, rest, areAlike) ? length : width;
}

bool HasShortSamples(const TImage &image)
{
    if (!LengthsOf(image) || CurveKind(image) != TCurveKind::kSamples)
        return false;
    int curve = 0;
    while (curve < image.height && CurveLength(image, curve) == image.width)
        ++curve;
    return curve < image.height;
}

void SetCurveLengths(TImage &image, std::vector<int> lengths)
{
    SetLengths(image, image.width, std::move(lengths));
}

void CopyCurveLengths(const TImage &from, TImage &to)
{
    if (const TLengthInfo *const known = LengthsOf(from))
        SetLengths(to, known->width, known->lengths);
    else if (LengthsOf(to))
        to.SetInfo(new TObjectInfo(to.info->name));
}
