#include "documents/curves.h"

#include "core/numbers.h"
#include "documents/image.h"

#include <algorithm>
#include <cmath>

namespace {

float PartOf(const float *value, int mode)
{
    const float re = value[0], im = value[1];
    switch (mode) {
    case kShowPhase: return std::atan2(im, re);
    case kShowModulusSquared: return re * re + im * im;
    case kShowReal: return re;
    case kShowImaginary: return im;
    default: return std::hypot(re, im);
    }
}

bool HoldsX(TCurveKind kind)
{
    return kind == TCurveKind::kPoints || kind == TCurveKind::kRowPairs;
}

/// Pixels, calibration and display of another image, whatever its size; the name stays.
void Become(TImage &image, const TImage &source)
{
    image.array = TArray();
    image = source;
}

/// Gives an image other curves, which keep its calibration along x.
void SetValues(TImage &image, TArray array, int displayType)
{
    image.array = std::move(array);
    image.ArrayReplaced();
    image.displayType = displayType;
    image.extentX = float(image.width) * image.samplingX;
    image.extentY = float(image.height) * image.samplingY;
    image.ContentChanged();
}

TArray RowOf(const TArray &array, int row)
{
    TArray values(array.width, array.isComplex ? TArray::kComplex : TArray::kReal, array.PixelPtr(0, row));
    values.fourierOrder = array.fourierOrder;
    return values;
}

/// Each row by itself: the transform of a picture would show the frequencies of all.
void RunOnRows(TImage &image, const std::function<void(TImage &)> &operation)
{
    if (image.height == 1)
        return operation(image);
    std::vector<float> values;
    TRef<TImage> row;
    int height = 0;
    for (int y = 0; y < image.height; ++y) {
        row = TRef<TImage>::Adopt(new TImage(image));
        row->array = RowOf(image.array, y);
        row->ArrayReplaced();
        operation(*row);
        const TArray &result = row->array;
        values.insert(values.end(), result.Read(), result.Read() + result.FloatCount());
        height += result.height;
    }
    TArray joined(row->width, height, row->isComplex ? TArray::kComplex : TArray::kReal, values.data());
    joined.fourierOrder = row->array.fourierOrder;
    SetValues(*row, std::move(joined), row->displayType);
    Become(image, *row);
}

} // namespace

TCurveKind CurveKind(const TImage &image)
{
    if (image.isComplex && image.InRealSpace() && image.displayType == kLines)
        return TCurveKind::kPoints;
    if (image.isComplex)
        return image.InRealSpace() && image.displayType == kArgand ? TCurveKind::kArgandPlot
                                                               : TCurveKind::kComplexSamples;
    return image.InRealSpace() && image.displayType == kArgand && image.height > 1 ? TCurveKind::kRowPairs
                                                                               : TCurveKind::kSamples;
}

bool IsPlotted(const TImage &image)
{
    return image.displayType == kLines || image.displayType == kArgand || image.displayType == kComplexLines;
}

int CountCurves(const TImage &image)
{
    return CurveKind(image) == TCurveKind::kRowPairs ? image.height / 2 : image.height;
}

TCurve CurveOf(const TImage &image, int index)
{
    const int width = image.width, half = width / 2;
    TCurve curve{std::vector<float>(width), std::vector<float>(width)};
    const TCurveKind kind = CurveKind(image);
    if (kind == TCurveKind::kRowPairs) {
        std::copy_n(image.array.PixelPtr(0, 2 * index), width, curve.x.begin());
        std::copy_n(image.array.PixelPtr(0, 2 * index + 1), width, curve.y.begin());
        return curve;
    }
    const float *const row = image.array.PixelPtr(0, index);
    if (kind == TCurveKind::kPoints || kind == TCurveKind::kArgandPlot) {
        for (int i = 0; i < width; ++i) {
            curve.x[i] = row[2 * i];
            curve.y[i] = row[2 * i + 1];
        }
        return curve;
    }
    const TSampleAxis axis = SampleAxis(image);
    for (int i = 0; i < width; ++i) {
        // The zero frequency of a transform stands in front.
        const int place = image.InRealSpace() ? i : WrappedIndex(i - half, width);
        curve.x[i] = float(axis.At(i));
        curve.y[i] = image.isComplex ? PartOf(row + 2 * place, image.complexDisplayMode) : row[place];
    }
    return curve;
}

TSampleAxis SampleAxis(const TImage &image)
{
    const TCurveKind kind = CurveKind(image);
    if (kind == TCurveKind::kSamples || kind == TCurveKind::kComplexSamples) {
        const double step = image.samplingX > 0 && std::isfinite(image.samplingX) ? image.samplingX : 1;
        return {image.InRealSpace() ? image.xOrigin : -(image.width / 2) * step, step};
    }
    double least = HUGE_VAL, greatest = -HUGE_VAL;
    for (const float x : image.width > 0 && image.height > 0 ? CurveOf(image, 0).x : std::vector<float>()) {
        if (std::isfinite(x)) {
            least = std::min<double>(least, x);
            greatest = std::max<double>(greatest, x);
        }
    }
    if (!(greatest > least))
        return {std::isfinite(least) ? least : 0, 1};
    return {least, (greatest - least) / (image.width - 1)};
}

double PlaceOfSample(const TImage &image, double sample)
{
    const TCurveKind kind = CurveKind(image);
    if (!HoldsX(kind) || image.width < 2)
        return SampleAxis(image).At(sample);
    const int step = image.isComplex ? 2 : 1, before = std::clamp(int(sample), 0, image.width - 2);
    const float *const x = image.array.Read() + before * step;
    return x[0] + (sample - before) * (double(x[step]) - x[0]);
}

TRef<TImage> CurveValues(const TImage &image)
{
    const auto values = TRef<TImage>::Adopt(new TImage(image));
    values->name = image.name;
    const TCurveKind kind = CurveKind(image);
    if (!HoldsX(kind))
        return values;
    const int curves = CountCurves(image);
    const TSampleAxis axis = SampleAxis(image);
    TArray rows(image.width, curves, TArray::kReal);
    for (int i = 0; i < curves; ++i) {
        const std::vector<float> y = CurveOf(image, i).y;
        std::copy(y.begin(), y.end(), rows.PixelPtr(0, i));
    }
    values->samplingX = float(axis.step);
    values->xOrigin = float(axis.first);
    SetValues(*values, std::move(rows), kLines);
    return values;
}

void RunOnCurves(TImage &image, const std::function<void(TImage &)> &operation, bool eachAlone)
{
    const TCurveKind kind = CurveKind(image);
    const TRef<TImage> values = CurveValues(image);
    const float origin = values->xOrigin;
    if (eachAlone)
        RunOnRows(*values, operation);
    else
        operation(*values);

    // Of a picture it is the logarithm of the intensity that shows most; a curve is read.
    if (image.InRealSpace() && !values->InRealSpace())
        values->complexDisplayMode = kShowModulus;
    const bool keepsX = HoldsX(kind) && !values->isComplex && values->InRealSpace() && values->unitCode == image.unitCode;
    if (!keepsX) {
        if (values->displayType != kArgand)
            values->displayType = values->isComplex ? kComplexLines : kLines;
        return Become(image, *values);
    }
    const TSampleAxis axis = SampleAxis(*values);
    const int width = values->width, height = values->height;
    const bool isSameX = width == image.width && values->xOrigin == origin;
    TArray points(width, height, TArray::kComplex);
    float *target = points.Write();
    for (int row = 0; row < height; ++row) {
        const std::vector<float> x = CurveOf(image, std::min(row, CountCurves(image) - 1)).x;
        const float *const y = values->array.PixelPtr(0, row);
        for (int i = 0; i < width; ++i) {
            *target++ = isSameX ? x[i] : float(axis.At(i));
            *target++ = y[i];
        }
    }
    SetValues(*values, std::move(points), kLines);
    Become(image, *values);
}

IRect SamplesWithin(const TImage &image, double left, double right)
{
    const int width = image.width;
    int first = std::clamp(RoundToInt(left), 0, width), end = std::clamp(RoundToInt(right), first, width);
    const TCurveKind kind = CurveKind(image);
    if (kind != TCurveKind::kSamples && kind != TCurveKind::kComplexSamples && width > 0 && image.height > 0) {
        const TSampleAxis axis = SampleAxis(image);
        const std::vector<float> x = CurveOf(image, 0).x;
        const auto isWithin = [&](float value) { return value >= axis.At(left - 0.5) && value <= axis.At(right - 0.5); };
        first = int(std::find_if(x.begin(), x.end(), isWithin) - x.begin());
        end = int(std::find_if(x.rbegin(), x.rend(), isWithin).base() - x.begin());
        end = std::max(first, end);
    }
    return {first, 0, end, image.height};
}

TRef<TImage> CutCurves(const TImage &image, const IRect &samples)
{
    auto cut = TRef<TImage>::Adopt(new TImage(image));
    cut->xOrigin = float(SampleAxis(image).At(samples.left));
    SetValues(*cut, TArray(image.array, samples), image.displayType);
    return cut;
}
