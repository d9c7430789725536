/*
 * Reads the rows of an image as curves of a graph, cuts and joins them, and runs image operations
 * on them. CurveKind decides from pixel type, space and display type how rows are read, so a new
 * array and its display type belong together. Curves without x of their own lie on the even axis
 * of SampleAxis; the others go through TPlaces. RunOnCurves hands plain y values to an operation,
 * then gives the result its x again or repeats the run on even steps. Short curves are filled up
 * to the common width, and CountPoints finds their ends.
 */
#include "documents/curves.h"

#include "core/host.h"
#include "core/numbers.h"
#include "core/pictureorder.h"
#include "core/view.h"
#include "documents/curvelengths.h"
#include "documents/image.h"
#include "documents/imagefunctions.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

namespace {

// Reads two floats, so only complex pixels may come here. A mode without a case of its own counts
// as the modulus.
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
    // CurveKind reads the display type, so array and type change together; otherwise x/y points
    // could be taken for samples.
    image.array = std::move(array);
    image.ContentChanged();
    image.displayType = displayType;
}

/// The x of samples that have their own: between them, and beyond the ends, straight on.
class TPlaces {
public:
    /// Those of a curve. One that is shorter than others stays at its end.
    TPlaces(const TImage &image, int curve) : mCount(image.width), mStride(image.isComplex ? 2 : 1)
    {
        mX = image.array.PixelPtr(0, image.isComplex ? curve : 2 * curve);
        const float *const y = image.isComplex ? mX + 1 : image.array.PixelPtr(0, 2 * curve + 1);
        // Undoes the filling of RowsOf, which repeats the last point: x 1, 2, 3, 3, 3 with y 5, 6,
        // 7, 7, 7 counts 3 points. Both x and y must repeat, so a vertical last step stays. One
        // point remains in any case.
        while (mCount > 1 && At(mCount - 1) == At(mCount - 2) && y[(mCount - 1) * mStride] == y[(mCount - 2) * mStride])
            --mCount;
    }
    explicit TPlaces(const std::vector<float> &x) : mX(x.data()), mCount(int(x.size())), mStride(1) {}

    int Count() const { return mCount; }

    double Of(double sample) const
    {
        // With x 10, 20, 40 sample 1.5 lies at 30. Sample 3 is beyond the end, where the last step
        // of 20 goes on, and lies at 60. The negated test sends NaN this way too, before it could
        // be converted to an integer.
        if (!(sample >= 0 && sample <= mCount - 1)) {
            const TWay way = Beyond(sample < 0);
            return way.x + (sample - way.sample) * way.step;
        }
        const int before = int(sample);
        // A whole sample is read directly, as the last one has no successor to interpolate with.
        return sample == before ? At(before) : At(before) + (sample - before) * (At(before + 1) - At(before));
    }

    /// The sample there.
    double Find(double place) const
    {
        // The first stretch that holds the place wins, so a curve that turns back along x gives
        // its earliest sample. Stretches with equal x are passed over, since they would divide by
        // 0.
        for (int i = 0; i < mCount - 1; ++i) {
            const double from = At(i), to = At(i + 1);
            if (from != to && place >= std::min(from, to) && place <= std::max(from, to))
                return i + (place - from) / (to - from);
        }
        // Outside the curve the end with the nearer x is continued, whichever way x runs. With x
        // 10, 20, 40 the place 60 is nearer to 40 and gives 2 + 20 / 20 = 3, which Of turns back
        // into 60.
        const TWay first = Beyond(true), last = Beyond(false);
        const TWay &way = std::abs(place - first.x) < std::abs(place - last.x) ? first : last;
        return way.sample + (place - way.x) / way.step;
    }

private:
    // A straight line through a sample. The step is never 0, so Find may divide by it.
    struct TWay {
        int sample;
        double x, step;
    };

    double At(int sample) const { return mX[sample * mStride]; }

    /// From an end on, as between it and the nearest sample with another x.
    TWay Beyond(bool isFirst) const
    {
        // Walks inwards from the end. The start moves on until its x is finite, then the first
        // finite x that differs gives the step, spread over the samples between: 10, 10, 13 from
        // the front gives 3 / 2 = 1.5 a sample.
        const int end = isFirst ? 0 : mCount - 1, inwards = isFirst ? 1 : -1;
        int sample = end;
        for (int i = end; i >= 0 && i < mCount; i += inwards) {
            if (!std::isfinite(At(sample)))
                sample = i;
            else if (std::isfinite(At(i)) && At(i) != At(sample))
                return {sample, At(sample), (At(i) - At(sample)) / (i - sample)};
        }
        // No two different finite x were met, so the step is 1, from the x found or, without one,
        // from the sample number.
        return {sample, std::isfinite(At(sample)) ? At(sample) : sample, 1};
    }

    // Points into the pixels or the vector given, without owning them; they must outlive this
    // object and stay where they are.
    const float *mX;
    int mCount, mStride; ///< the number of floats from one to the next
};

/// Without those that only fill a short curve up.
int CountPoints(const TImage &image, int curve)
{
    return HoldsX(CurveKind(image)) ? TPlaces(image, curve).Count() : CurveLength(image, curve);
}

/// An axis that moves without more samples is another one, as that of a correlation.
bool KeepsAxis(const TImage &values, double origin, int width)
{
    // With a width of 100 an origin that went from 0 to −50 fails, while a part of 60 samples that
    // begins at 20 passes.
    return !values.isComplex && values.InRealSpace() && (values.xOrigin == float(origin) || values.width != width);
}

/// Changes each curve as an image of its own, as long as the curve is, and joins what they become. None when that has
/// another axis, of which all need the same part.
TRef<TImage> JoinedEach(const TImage &image, const std::function<void(TImage &)> &change)
{
    // Owns the images until they are joined; the second list only points to them.
    std::vector<TRef<TImage>> changed;
    std::vector<const TImage *> curves;
    for (int i = 0; i < image.height; ++i) {
        const TRef<TImage> &curve = changed.emplace_back(TRef<TImage>::Adopt(new TImage(image)));
        const int length = CurveLength(image, i);
        // Takes one row without its fillers, so the operation can't mistake them for data. Rows
        // and curves must be the same here, so the image has to hold real samples, as
        // HasShortSamples ensures.
        SetValues(*curve, TArray(image.array, IRect(0, i, length, i + 1)), kLines);
        change(*curve);
        if (!KeepsAxis(*curve, image.xOrigin, length))
            return {};
        curve->displayType = kLines;
        // JoinedCurves refuses the whole set for one empty image, so curves of which nothing is
        // left drop out before.
        if (curve->width > 0)
            curves.push_back(curve.Get());
    }
    return curves.empty() ? TRef<TImage>() : JoinedCurves(curves);
}

/// Each row by itself: the transform of a picture would show the frequencies of all.
void RunOnRows(TImage &image, const std::function<void(TImage &)> &operation)
{
    if (image.height == 1)
        return operation(image);
    const TArray picture = Picture(image.array);
    std::vector<float> values;
    TRef<TImage> row;
    int height = 0;
    for (int y = 0; y < image.height; ++y) {
        row = TRef<TImage>::Adopt(new TImage(image));
        row->array = TArray(picture, IRect(0, y, image.width, y + 1));
        // The rows were cut in picture order; each gets back the order of the whole array before
        // the operation sees it.
        row->array.BringIntoOrder(image.array.fourierOrder);
        row->ValuesChanged();
        operation(*row);
        const TArray result = Picture(row->array);
        values.insert(values.end(), result.Read(), result.Read() + result.FloatCount());
        height += result.height;
    }
    // Width, type and order of the last result are taken for all, as are its calibration and
    // display below. The operation must therefore give each row the same shape, though it may
    // return several rows for one.
    TArray joined(row->width, height, row->isComplex ? TArray::kComplex : TArray::kReal, values.data());
    joined.BringIntoOrder(row->array.fourierOrder);
    SetValues(*row, std::move(joined), row->displayType);
    Become(image, *row);
}

} // namespace

TCurveKind CurveKind(const TImage &image)
{
    // Points are complex numbers with x as the real and y as the imaginary part. The same pixels
    // with another display type are samples or an Argand plot, and a transform never counts as
    // points.
    if (image.isComplex && image.InRealSpace() && image.displayType == kLines)
        return TCurveKind::kPoints;
    if (image.isComplex)
        return image.InRealSpace() && image.displayType == kArgand ? TCurveKind::kArgandPlot
                                                               : TCurveKind::kComplexSamples;
    // Rows in pairs need a second row for y, so a single real row stays samples even when shown as
    // an Argand plot.
    return image.InRealSpace() && image.displayType == kArgand && image.height > 1 ? TCurveKind::kRowPairs
                                                                               : TCurveKind::kSamples;
}

bool IsShownAsArgandPlot(const TImage &image)
{
    const TCurveKind kind = CurveKind(image);
    return kind == TCurveKind::kArgandPlot || kind == TCurveKind::kRowPairs;
}

bool IsPlotted(const TImage &image)
{
    return image.displayType == kLines || image.displayType == kArgand || image.displayType == kComplexLines;
}

bool HasOrigin(const TImage &image)
{
    return image.height == 1 || IsPlotted(image);
}

void CountFromMiddle(TImage &image)
{
    // The integer division puts 0 on sample width / 2: with 5 samples and a step of 2 the origin
    // is −4, and sample 2 lies at 0. Pictures of several rows stay as they are.
    if (image.height == 1)
        image.xOrigin = -float(image.width / 2) * image.samplingX;
}

int CountCurves(const TImage &image)
{
    // A last row without a partner isn't counted: 5 rows make 2 curves.
    return CurveKind(image) == TCurveKind::kRowPairs ? image.height / 2 : image.height;
}

TCurve CurveOf(const TImage &image, int index)
{
    // The whole width is returned, fillers included; whoever wants the curve alone cuts it with
    // CountPoints or CurveLength.
    const int width = image.width;
    TCurve curve{std::vector<float>(width), std::vector<float>(width)};
    const TCurveKind kind = CurveKind(image);
    if (kind == TCurveKind::kRowPairs) {
        std::copy_n(image.array.PixelPtr(0, 2 * index), width, curve.x.begin());
        std::copy_n(image.array.PixelPtr(0, 2 * index + 1), width, curve.y.begin());
        return curve;
    }
    if (kind == TCurveKind::kPoints || kind == TCurveKind::kArgandPlot) {
        const float *const row = image.array.PixelPtr(0, index);
        for (int i = 0; i < width; ++i) {
            curve.x[i] = row[2 * i];
            curve.y[i] = row[2 * i + 1];
        }
        return curve;
    }
    // These samples have no x in the pixels, so it comes from the axis. The y of complex ones
    // depends on the display mode, so another mode gives another curve from the same pixels.
    const TSampleAxis axis = SampleAxis(image);
    for (int i = 0; i < width; ++i) {
        const float *const element = image.array.ShownPtr(i, index);
        curve.x[i] = float(axis.At(i));
        curve.y[i] = image.isComplex ? PartOf(element, image.complexDisplayMode) : *element;
    }
    return curve;
}

TArray RowsOf(const std::vector<TCurve> &curves, bool inPairs)
{
    size_t width = 0;
    for (const TCurve &curve : curves)
        width = std::max(width, curve.x.size());
    const int count = int(curves.size());
    TArray rows(int(width), inPairs ? 2 * count : count, inPairs ? TArray::kReal : TArray::kComplex);
    // With a width of 3, pairs put x at floats 0 to 2 and y at 3 to 5; complex points put x at 0,
    // 2, 4 and y at 1, 3, 5. Either way a curve takes twice the width.
    const size_t toNext = inPairs ? 1 : 2, toY = inPairs ? width : 1;
    float *target = rows.Write();
    for (const auto &[x, y] : curves) {
        for (size_t i = 0; i < width; ++i) {
            // A shorter curve repeats its last point, which TPlaces recognizes as filling. It must
            // have at least one point to repeat.
            const size_t point = std::min(i, x.size() - 1);
            target[i * toNext] = x[point];
            target[i * toNext + toY] = y[point];
        }
        target += 2 * width;
    }
    return rows;
}

namespace {

/// Over the first curves.
TSampleAxis AxisOver(const TImage &image, int curves)
{
    const TCurveKind kind = CurveKind(image);
    if (kind == TCurveKind::kSamples || kind == TCurveKind::kComplexSamples) {
        // A sampling that is 0, negative, infinite or NaN would make the axis useless for
        // division, so the step becomes 1.
        const double step = image.samplingX > 0 && std::isfinite(image.samplingX) ? image.samplingX : 1;
        // A transform counts from its middle and ignores the stored origin: 8 samples with a step
        // of 0.5 begin at −2.
        return {image.InRealSpace() ? image.xOrigin : -(image.width / 2) * step, step};
    }
    float least = HUGE_VALF, greatest = -HUGE_VALF;
    const int toNext = image.isComplex ? 2 : 1, rowsEach = image.isComplex ? 1 : 2;
    for (int i = 0; i < curves && image.width > 0; ++i) {
        const float *const row = image.array.PixelPtr(0, rowsEach * i);
        for (int j = 0; j < image.width; ++j) {
            const float x = row[j * toNext];
            if (std::isfinite(x)) {
                least = std::min(least, x);
                greatest = std::max(greatest, x);
            }
        }
    }
    // The comparison fails both for one single x and for none that is finite. The axis then starts
    // at that x or at 0, with a step that can be divided by.
    if (!(greatest > least))
        return {std::isfinite(least) ? double(least) : 0, 1};
    // An even axis over the range, whatever the spacing of the points: x 2, 3, 10 give places 2,
    // 6, 10.
    return {least, (double(greatest) - least) / (image.width - 1)};
}

} // namespace

TSampleAxis SampleAxis(const TImage &image)
{
    // The first curve stands for all. Without curves the count is 0, and no row is read.
    return AxisOver(image, std::min(CountCurves(image), 1));
}

TSampleAxis SelectionAxis(const TImage &image)
{
    // A selection lies across the whole graph, so its axis spans the x of all curves, not just the
    // first. SamplesWithin has to use this same axis to translate its edges.
    return AxisOver(image, CountCurves(image));
}

double PlaceOfSample(const TImage &image, int curve, double sample)
{
    return HoldsX(CurveKind(image)) ? TPlaces(image, curve).Of(sample) : SampleAxis(image).At(sample);
}

double SampleAt(const TImage &image, int curve, double x)
{
    if (HoldsX(CurveKind(image)))
        return TPlaces(image, curve).Find(x);
    const TSampleAxis axis = SampleAxis(image);
    // AxisOver gives no step of 0, so the division holds.
    return (x - axis.first) / axis.step;
}

TRef<TImage> CurveValues(const TImage &image)
{
    const auto values = TRef<TImage>::Adopt(new TImage(image));
    values->name = image.name;
    const TCurveKind kind = CurveKind(image);
    // Samples are copied with their fillers, display and calibration unchanged.
    if (!HoldsX(kind))
        return values;
    const int curves = CountCurves(image);
    const TSampleAxis axis = SampleAxis(image);
    TArray rows(image.width, curves, TArray::kReal);
    for (int i = 0; i < curves; ++i) {
        const std::vector<float> y = CurveOf(image, i).y;
        std::copy(y.begin(), y.end(), rows.PixelPtr(0, i));
    }
    // The y values keep their order but not their exact x: points at 2, 3, 10 are now said to lie
    // at 2, 6, 10. Whoever needs true distances along x uses EvenValues.
    values->samplingX = float(axis.step);
    values->xOrigin = float(axis.first);
    SetValues(*values, std::move(rows), kLines);
    return values;
}

TArray PointsOfCurves(const TImage &image)
{
    std::vector<float> points;
    for (int i = 0; i < CountCurves(image); ++i) {
        const std::vector<float> y = CurveOf(image, i).y;
        // Only the points of the curve itself are taken: curves of 5 and 3 points give one row of
        // 8 values.
        points.insert(points.end(), y.begin(), y.begin() + CountPoints(image, i));
    }
    return TArray(int(points.size()), 1, TArray::kReal, points.data());
}

TRef<TImage> ValuesOf(const TView &view)
{
    // A graph gives a new image that can be changed freely; otherwise it is the very image the
    // view shows, and changing that changes the picture.
    return view.IsGraph() ? CurveValues(*view.ShownImage()) : TRef<TImage>(view.ShownImage());
}

TRef<TImage> ValuesWithHeldEnds(const TView &view)
{
    const TRef<TImage> values = ValuesOf(view);
    if (view.IsGraph() && HasShortSamples(*view.ShownImage()))
        for (int i = 0; i < values->height; ++i) {
            const int length = CurveLength(*view.ShownImage(), i);
            float *const row = values->array.PixelPtr(0, i);
            // The fillers take the last value of the curve: 4, 7, 9, 0, 0 with length 3 becomes 4,
            // 7, 9, 9, 9. This writes to the copy made for a graph, not to the shown image.
            std::fill(row + length, row + values->width, row[length - 1]);
        }
    return values;
}

TRef<TImage> CountedValuesOf(const TView &view)
{
    const TImage &image = *view.ShownImage();
    // Fillers would count as data in a sum over all pixels, so graphs that can have them are laid
    // out as one row of real points.
    return view.IsGraph() && (HoldsX(CurveKind(image)) || HasShortSamples(image))
               ? TRef<TImage>::Adopt(new TImage(PointsOfCurves(image), 90))
               : ValuesOf(view);
}

TRef<TImage> ValuesOfActiveCurve(const TView &graph)
{
    const TImage &image = *graph.ShownImage();
    const int curve = graph.ActiveCurve();
    const std::vector<float> y = CurveOf(image, curve).y;
    TArray row(CountPoints(image, curve), 1, TArray::kReal, y.data());
    auto values = TRef<TImage>::Adopt(new TImage(std::move(row), 90));
    // The step is that of the first curve, even when another one is active.
    const auto step = float(SampleAxis(image).step);
    values->SetCalibration(step, step, image);
    return values;
}

namespace {

/// Those of x/y data at even steps of x, on straight lines between the points, and 0 where a curve has
/// none. Curves that turn back along x stay as they are.
TRef<TImage> EvenValues(const TImage &image)
{
    const TRef<TImage> values = CurveValues(image);
    const TSampleAxis axis = SampleAxis(image);
    for (int row = 0; row < values->height; ++row) {
        auto [x, y] = CurveOf(image, row);
        // Falling x are turned round, since the search below only moves towards greater x.
        if (x.front() > x.back()) {
            std::reverse(x.begin(), x.end());
            std::reverse(y.begin(), y.end());
        }
        // Such a row keeps the values that CurveValues put there, in the order of its points.
        if (x.size() < 2 || !std::is_sorted(x.begin(), x.end()))
            continue;
        float *const target = values->array.PixelPtr(0, row);
        for (size_t i = 0, before = 0; i < x.size(); ++i) {
            const double place = axis.At(double(i));
            // Places and x both rise, so the search never goes back. It stops at the last but one
            // point, as the next is read too.
            while (before + 2 < x.size() && x[before + 1] < place)
                ++before;
            const double step = double(x[before + 1]) - x[before];
            // For x 0, 1, 4 with y 0, 10, 40 and a step of 2, place 2 lies a third of the way from
            // 1 to 4 and gives 20. Points with equal x give the value of the first.
            const double part = step > 0 ? std::clamp((place - x[before]) / step, 0.0, 1.0) : 0;
            // Half a step of tolerance keeps the end samples when rounding puts them just outside
            // the curve.
            const bool isOnCurve = place > x.front() - axis.step / 2 && place < x.back() + axis.step / 2;
            target[i] = isOnCurve ? float(y[before] + part * (double(y[before + 1]) - y[before])) : 0;
        }
    }
    return values;
}

/// Gives the points of an image other values, whose axis counts its samples from the first.
void PutValues(TImage &image, TImage &values)
{
    // Expresses the new axis in samples of the old one. After halving the number of samples the
    // step is 2, so value 3 takes the x of sample 6; after cutting off 10 samples the first is 10.
    const double first = values.xOrigin / SampleAxis(image).step, step = values.samplingX / SampleAxis(image).step;
    std::vector<TCurve> curves;
    for (int row = 0; row < values.height; ++row) {
        // Rows beyond the number of curves take the x of the last curve.
        const std::vector<float> x = CurveOf(image, std::min(row, CountCurves(image) - 1)).x;
        const TPlaces places(x);
        TCurve &curve = curves.emplace_back(CurveOf(values, row));
        for (int i = 0; i < values.width; ++i)
            curve.x[i] = float(places.Of(first + i * step));
    }
    // Pairs of rows come back as complex points too, which kLines makes CurveKind read as x and y.
    SetValues(values, RowsOf(curves), kLines);
    Become(image, values);
}

} // namespace

void RunOnCurves(TImage &image, const std::function<void(TImage &)> &operation, bool eachAlone)
{
    const auto run = [&](TImage &values) { eachAlone ? RunOnRows(values, operation) : operation(values); };
    // The attempt works on copies, so when a result has another axis the image is still untouched
    // and all curves run together below. The operation can thus be called again on the same data
    // and must not rely on running once.
    if (const auto joined = eachAlone && HasShortSamples(image) ? JoinedEach(image, operation) : TRef<TImage>())
        return Become(image, *joined);
    TRef<TImage> values = CurveValues(image);
    if (HoldsX(CurveKind(image))) {
        // Counted from 0, the origin afterwards tells at which sample the result begins, as
        // PutValues expects.
        values->xOrigin = 0;
        run(*values);
        // The x can be put back only if the result is still real values along the same axis. A
        // transform isn't, so it is computed again from even steps, as uneven ones would distort
        // it.
        if (values->unitCode == image.unitCode && KeepsAxis(*values, 0, image.width))
            return PutValues(image, *values);
        values = EvenValues(image);
    }
    run(*values);
    // Of a picture it is the logarithm of the intensity that shows most; a curve is read.
    if (image.InRealSpace() && !values->InRealSpace())
        values->complexDisplayMode = kShowModulus;
    // Complex values shown as plain lines would be read as x/y points, hence the display type of
    // their own.
    if (values->displayType != kArgand)
        values->displayType = values->isComplex ? kComplexLines : kLines;
    Become(image, *values);
}

IRect SamplesWithin(const TImage &image, int curve, double left, double right)
{
    const int width = CountPoints(image, curve);
    // Edges are rounded to whole samples and the end never comes before the first, so a reversed
    // range is empty, not negative.
    int first = std::clamp(RoundToInt(left), 0, width), end = std::clamp(RoundToInt(right), first, width);
    const TCurveKind kind = CurveKind(image);
    if (kind != TCurveKind::kSamples && kind != TCurveKind::kComplexSamples && width > 0 && image.height > 0) {
        const TSampleAxis axis = SelectionAxis(image);
        std::vector<float> x = CurveOf(image, curve).x;
        x.resize(size_t(width));
        // Edges lie half a sample before the middles. On an axis from 0 with step 2, edges 1 and 3
        // enclose x from 1 to 5, so of points at 0, 1, 4, 9 the second and third are taken.
        const auto isWithin = [&](float value) { return value >= axis.At(left - 0.5) && value <= axis.At(right - 0.5); };
        first = int(std::find_if(x.begin(), x.end(), isWithin) - x.begin());
        // Searching from both ends keeps what lies between the outermost hits, even where the
        // curve leaves the range for a while. Without a hit the end would be 0, and the next line
        // makes the range empty.
        end = int(std::find_if(x.rbegin(), x.rend(), isWithin).base() - x.begin());
        end = std::max(first, end);
    }
    return {first, 0, end, image.height};
}

TRef<TImage> CutCurves(const TImage &image, const IRect &samples)
{
    auto cut = TRef<TImage>::Adopt(new TImage(image));
    if (CurveKind(image) == TCurveKind::kArgandPlot)
        cut->displayType = kComplexLines; // samples have their places there
    // Must come before the array is replaced, since the axis of a transform or of x/y points
    // depends on the whole of it.
    cut->xOrigin = float(SampleAxis(*cut).At(samples.left));
    SetValues(*cut, TArray(image.array, samples), image.displayType);
    return cut;
}

TRef<TImage> CutCurves(const TImage &image, int curve, double left, double right)
{
    const auto cutSamples = [=](TImage &whole) {
        // Each image passed here holds a single curve, hence index 0.
        Become(whole, *CutCurves(whole, SamplesWithin(whole, 0, left, right)));
    };
    if (HasShortSamples(image))
        return JoinedEach(image, cutSamples);
    // All rows share one axis, so one rectangle cuts them all.
    if (!HoldsX(CurveKind(image)))
        return CutCurves(image, SamplesWithin(image, curve, left, right));
    std::vector<TCurve> parts;
    for (int i = 0; i < CountCurves(image); ++i) {
        const IRect part = SamplesWithin(image, i, left, right);
        const auto [x, y] = CurveOf(image, i);
        // Each curve is cut by its own x, so the parts differ in length. A curve without points in
        // the range is dropped, as RowsOf has nothing to repeat for it.
        if (part.Width() > 0)
            parts.push_back({{x.begin() + part.left, x.begin() + part.right}, {y.begin() + part.left, y.begin() + part.right}});
    }
    auto cut = TRef<TImage>::Adopt(new TImage(image));
    SetValues(*cut, RowsOf(parts, !image.isComplex), image.displayType);
    return cut;
}

namespace {

/// By which the x of one image become those of another. None when their units have nothing in
/// common.
std::optional<double> UnitRatio(const TImage &from, const TImage &to)
{
    if (from.unitX == to.unitX)
        return 1;
    // Nanometres added to a graph in ångström give 10.
    if (IsLength(from.unitCode) && IsLength(to.unitCode))
        return InAngstrom(1, from.unitCode) / InAngstrom(1, to.unitCode);
    return {};
}

/// Whether samples of the second lie where the first has its own.
bool HaveSameAxis(const TImage &first, const TImage &second, double scale)
{
    const TSampleAxis axis = SampleAxis(first), other = SampleAxis(second);
    const auto areNear = [&](int i) { return std::abs(axis.At(i) - scale * other.At(i)) < 0.01 * axis.step; };
    // Both axes are even, so agreement at the two ends of the second covers all its samples. With
    // a step of 2 they may differ by less than 0.02. The lengths needn't match.
    return areNear(0) && areNear(second.width - 1);
}

/// Samples at the same places, without those that short ones don't have.
TArray JoinedSamples(const std::vector<const TImage *> &images, int width, int height)
{
    const TImage &first = *images.front();
    TImage rows(TArray(width, height, first.isComplex ? TArray::kComplex : TArray::kReal), 90);
    int row = 0;
    for (const TImage *const image : images) {
        rows.Paste(*image, 0, row);
        row += image->height;
    }
    rows.array.BringIntoOrder(first.array.fourierOrder);
    return std::move(rows.array);
}

} // namespace

TRef<TImage> JoinedCurves(const std::vector<const TImage *> &images)
{
    const TImage &first = *images.front();
    const TCurveKind kind = CurveKind(first);
    bool sharesAxis = true;
    int width = 0, height = 0;
    std::vector<TCurve> curves;
    std::vector<int> lengths;
    for (const TImage *const image : images) {
        if (image->InRealSpace() != first.InRealSpace() || image->width < 1)
            return nullptr;
        const TCurveKind addedKind = CurveKind(*image);
        const bool isReal = addedKind != TCurveKind::kComplexSamples && addedKind != TCurveKind::kArgandPlot;
        // A graph with x of its own takes real samples and x/y data of either layout; a graph of
        // samples takes only its own kind.
        if (addedKind != kind && !(HoldsX(kind) && isReal)) {
            ShowMessage("Real and complex data cannot be plotted in one graph");
            return nullptr;
        }
        // Without a common unit a curve takes the axis of the graph.
        const std::optional<double> scale = UnitRatio(*image, first);
        sharesAxis = sharesAxis && (!scale || HaveSameAxis(first, *image, *scale));
        // Transforms can't fall back to points with their own x, which exist in real space only,
        // so they must match sample by sample.
        if (!first.InRealSpace() && (image->width != first.width || !sharesAxis)) {
            ShowMessage("Only transforms of the same length and sampling can be plotted in one graph");
            return nullptr;
        }
        width = std::max(width, image->width);
        height += image->height;
        for (int i = 0; i < CountCurves(*image); ++i) {
            TCurve &curve = curves.emplace_back(CurveOf(*image, i));
            lengths.push_back(CurveLength(*image, i));
            // Fillers are cut off here, so that RowsOf repeats the last point and not a 0 from the
            // source.
            curve.x.resize(size_t(lengths.back()));
            curve.y.resize(size_t(lengths.back()));
            for (float &x : curve.x)
                x = float(scale.value_or(1) * x);
        }
    }

    auto joined = TRef<TImage>::Adopt(new TImage(first));
    joined->name = first.name;
    // Rows of samples stay samples while one axis fits all, and complex ones in any case. Real
    // samples on different axes become points with their own x.
    if (!HoldsX(kind) && (kind != TCurveKind::kSamples || sharesAxis)) {
        SetValues(*joined, JoinedSamples(images, width, height), first.displayType);
    } else {
        SetValues(*joined, RowsOf(curves, kind == TCurveKind::kRowPairs),
                  HoldsX(kind) ? first.displayType : int(kLines));
        if (!HoldsX(kind))
            joined->complexDisplayMode = kShowImaginary;
    }
    // Set after the array, as CurveLength accepts lengths only for the width they were stored
    // with. One entry for each curve is needed, also for those that fill the width.
    joined->curveLengths = {joined->width, std::move(lengths)};
    return joined;
}
