#include "core/job.h"
#include "core/numbers.h"
#include "core/pixelloops.h"
#include "core/report.h"
#include "displayobjects/linetrace.h"
#include "documents/curvelengths.h"
#include "documents/curves.h"
#include "documents/image.h"
#include "documents/imagefunctions.h"

#include <QWidget>

#include <algorithm>
#include <cmath>
#include <limits>
#include <new>
#include <vector>

// From values to the screen: the shown values (a part or a logarithm of the data,
// or the data themselves), the range of them that is shown, the picture with the
// position of each value in that range, and the colours of the positions.

namespace {

constexpr float kOutside = std::numeric_limits<float>::infinity(); ///< beside a skewed image

/// What decides the display range. Only finite values count.
struct TRangeScan {
    float min = std::numeric_limits<float>::max();
    float max = std::numeric_limits<float>::lowest();
    qint64 count = 0;
    double sum = 0, sumOfSquares = 0;
    qint64 nonZeros = 0; ///< values above 0.01
    double nonZeroSum = 0;

    void Add(float value)
    {
        if (!std::isfinite(value))
            return;
        min = std::min(min, value);
        max = std::max(max, value);
        ++count;
        sum += value;
        sumOfSquares += double(value) * value;
        if (value > 0.01f) {
            ++nonZeros;
            nonZeroSum += value;
        }
    }
    void operator+=(const TRangeScan &other)
    {
        min = std::min(min, other.min);
        max = std::max(max, other.max);
        count += other.count;
        sum += other.sum;
        sumOfSquares += other.sumOfSquares;
        nonZeros += other.nonZeros;
        nonZeroSum += other.nonZeroSum;
    }
    double Mean() const { return count ? sum / count : 0; }
    double Sigma() const
    {
        return count ? std::sqrt(std::max(sumOfSquares / count - Mean() * Mean(), 0.0)) : 0;
    }
    float NonZeroMean() const { return nonZeros ? float(nonZeroSum / nonZeros) : 0; }
};

TRangeScan Scan(const float *values, qint64 count)
{
    return GatherParts<TRangeScan>(count, kElementsPerPiece, [values](qint64 begin, qint64 end) {
        TRangeScan part;
        for (qint64 i = begin; i < end; ++i)
            part.Add(values[i]);
        return part;
    });
}

/// The middle row and the middle column.
TRangeScan ScanCross(const TArray &values)
{
    const float *const data = values.Read();
    const int row = values.height / 2, column = values.width / 2;
    TRangeScan cross;
    for (int x = 0; x < values.width; ++x)
        cross.Add(data[qint64(row) * values.width + x]);
    for (int y = 0; y < values.height; ++y) {
        if (y != row)
            cross.Add(data[qint64(y) * values.width + column]);
    }
    return cross;
}

/// Of a transform, without the zero frequency.
TRangeScan ScanBesideCentre(const TArray &values)
{
    const float *const data = values.Read();
    const qint64 centre = qint64(values.height / 2) * values.width + values.width / 2;
    TRangeScan all = Scan(data, centre);
    all += Scan(data + centre + 1, values.count - centre - 1);
    return all;
}

/// The candidates for the display range, and the extremes.
struct TRanges {
    std::array<float, 2> entireImage{}, crossHair{};
    float min = 0, max = 0;
};

/// Ranges of a transform or a logarithm: its centre outshines everything, and
/// most pixels are near zero.
TRanges SpectrumRanges(const TArray &values)
{
    const float centre = values.ValueAt(values.width / 2, values.height / 2);
    TRangeScan all = ScanBesideCentre(values);
    const float peak = all.count ? all.max : centre;
    all.Add(centre);
    // Of a few sharp points alone, the mean may lie above the peak.
    const auto range = [&](float low) { return std::array{low < peak ? low : all.min, peak}; };
    const float mean = all.NonZeroMean();
    return {range(mean + 0.2f * (peak - mean)), range(ScanCross(values).NonZeroMean()), all.min, peak};
}

/// Ranges of phases or parts of a transform: all values but the zero frequency, which may
/// lie far beyond them.
TRanges PartRanges(const TArray &values)
{
    const TRangeScan all = ScanBesideCentre(values);
    const std::array range{all.min, all.max};
    return {range, range, all.min, all.max};
}

/// Ranges of values of which the extremes are known.
TRanges PlainRanges(const TArray &values, float min, float max)
{
    const TRangeScan cross = ScanCross(values);
    return {{min, max}, {cross.min, cross.max}, min, max};
}

/// Whether a part of complex values differs by no more than rounding makes of equal ones, as
/// the amplitude of a pure phase object does.
bool IsRounding(float range, float modulus, int displayMode)
{
    const float scale = displayMode == kShowPhase ? 1 : displayMode == kShowModulusSquared ? modulus * modulus : modulus;
    return range <= 1e-6f * scale;
}

/// The shown part of a run of complex elements.
void TakePart(const float *source, int count, int displayMode, float *target)
{
    const auto take = [=](auto part) {
        for (int i = 0; i < count; ++i)
            target[i] = part(source[2 * i], source[2 * i + 1]);
    };
    switch (displayMode) {
    case kShowPhase: return take([](float re, float im) { return PhaseOf(re, im); });
    case kShowModulusSquared: return take([](float re, float im) { return re * re + im * im; });
    case kShowReal: return take([](float re, float) { return re; });
    case kShowImaginary: return take([](float, float im) { return im; });
    default: return take([](float re, float im) { return std::sqrt(re * re + im * im); });
    }
}

/// Positions in the display range are counted in steps of which a whole number
/// makes a level of the picture, and another one a bin of the histogram.
constexpr int kStepsPerLevel = 32, kStepsPerBin = 255, kSteps = kStepsPerLevel * kStepsPerBin;

struct THistogram {
    std::array<int, 32> bins{};

    THistogram() = default;
    explicit THistogram(const std::vector<int> &steps)
    {
        for (int i = 0; i <= kSteps; ++i)
            bins[std::min(i / kStepsPerBin, 31)] += steps[i];
    }
    void operator+=(const THistogram &other)
    {
        std::transform(bins.begin(), bins.end(), other.bins.begin(), bins.begin(), std::plus<>());
    }
};

/// Values that are no numbers lie at the lower end.
void FindSteps(const float *values, int count, float minimum, float range, quint16 *steps)
{
    for (int i = 0; i < count; ++i) {
        const float position = (values[i] - minimum) / range;
        steps[i] = quint16(int(std::min(std::max(0.0f, position), 1.0f) * kSteps));
    }
}

/// A picture of positions. Its memory comes from the allocator of the arrays,
/// because fresh pages would cost more than filling them.
QImage NewPicture(const QSize &size)
{
    const int bytesPerLine = (size.width() + 3) / 4 * 4;
    auto *const block = new TPixelBlock(qint64(bytesPerLine) / 4 * size.height());
    const auto free = [](void *memory) { delete static_cast<TPixelBlock *>(memory); };
    return QImage(reinterpret_cast<uchar *>(block->Write()), size.width(), size.height(), bytesPerLine,
                  QImage::Format_Indexed8, free, block);
}

} // namespace

/// Phase, real or imaginary part, also one that was taken out of its transform.
bool TImage::ShowsPartOfTransform() const
{
    if (InRealSpace())
        return false;
    return isComplex ? complexDisplayMode != kShowModulus && complexDisplayMode != kShowModulusSquared
                     : Span().hasNegative;
}

bool TImage::IsLogarithmic() const
{
    if (ShowsPartOfTransform() || (widget && widget->IsGraph())) // whose axes are linear
        return false;
    if (logScale)
        return *logScale;
    // A range that is kept stays on the scale on which it was found.
    const auto counts = [this](const auto &range) { return range && range->of.part == complexDisplayMode; };
    return counts(kept.levels)       ? kept.levels->of.isLogarithmic
           : counts(kept.limits)     ? kept.limits->of.isLogarithmic
           : counts(kept.beforeTurn) ? kept.beforeTurn->of.isLogarithmic
                                     : Span().isWide;
}

QRect TImage::GetDisplayFrame() const
{
    if (!InRealSpace())
        return {0, 0, width, height};
    const TSkew skew = Skew();
    return {0, 0, RoundToInt(std::abs(skew.cosine) * height + width), RoundToInt(skew.sine * height)};
}

/// Of the finite values; the statistics of the array are those of all.
static TStatistics MeasureFinite(TArray &array)
{
    array.ComputeStatistics();
    if (array.isComplex || std::isfinite(array.mean))
        return {array.mean, array.sigma, 0, array.min, array.max};
    const TRangeScan found = Scan(array.Read(), array.count);
    return {found.Mean(), found.Sigma(), 0, found.min, found.max};
}

TImage::TSpan::TSpan(const TStatistics &ofFiniteValues)
    : isKnown(true), isWide(std::isfinite(ofFiniteValues.max) && ofFiniteValues.max - ofFiniteValues.min > 1e6f),
      hasNegative(ofFiniteValues.min < 0)
{
}

TImage::TSpan TImage::Span() const
{
    const TSpan known = mSpan;
    if (known.isKnown)
        return known;
    TArray values = array;
    const TSpan span(MeasureFinite(values));
    if (!array.data.IsView()) // whose volume changes without telling it
        mSpan = span;
    return span;
}

TStatistics TImage::ComputeModulusStatistics()
{
    array.ResetStatistics();
    if (!array.count) {
        mean = sigma = 0;
        return {};
    }
    const TStatistics finite = MeasureFinite(array);
    mean = array.mean;
    sigma = array.sigma;
    mSpan = TSpan(finite);
    return finite;
}

void TImage::RefreshDisplayBuffer()
{
    TStatistics finite = ComputeModulusStatistics();
    displayArray = TArray();
    mSheared = false;
    mPictureCurrent = false;
    mIsMeasured = true;
    if (!array.count)
        return;

    TRanges ranges;
    if (isComplex || !InRealSpace() || IsLogarithmic()) {
        displayArray = ConvertForDisplay();
        if (ShowsPartOfTransform()) {
            ranges = PartRanges(displayArray);
        } else if (!InRealSpace() || IsLogarithmic()) {
            ranges = SpectrumRanges(displayArray);
        } else {
            const TRangeScan part = Scan(displayArray.Read(), displayArray.count);
            ranges = IsRounding(part.max - part.min, finite.max, complexDisplayMode)
                         ? TRanges{{part.max, part.max}, {part.max, part.max}, part.max, part.max}
                         : PlainRanges(displayArray, part.min, part.max);
        }
    } else {
        if (TArray points = HasShortSamples(*this) ? PointsOfCurves(*this) : TArray(); points.count)
            finite = MeasureFinite(points);
        ranges = PlainRanges(array, finite.min, finite.max);
        ranges.entireImage = {std::max(float(finite.mean - 3 * finite.sigma), finite.min),
                              std::min(float(finite.mean + 3 * finite.sigma), finite.max)};
    }
    if (ranges.min > ranges.max) // no finite value at all
        ranges = {};
    dataMin = ranges.min;
    dataMax = ranges.max;
    const bool wasTurned = kept.beforeTurn && kept.beforeTurn->of == ShownQuantity();
    entireImageRange = wasTurned ? kept.beforeTurn->entireImage : ranges.entireImage;
    crossHairRange = wasTurned ? kept.beforeTurn->crossHair : ranges.crossHair;
    ChooseDisplayRange();
    BuildGreyMap();
}

/// The shown values of a transform, of complex data, or on a logarithmic scale.
TArray TImage::ConvertForDisplay() const
{
    // A transform is shown with the zero frequency at the centre.
    const bool centred = array.fourierOrder;
    const int left = centred ? width / 2 : 0, top = centred ? height / 2 : 0;
    TArray values = TArray::Unfilled(width, height, TArray::kReal);
    float *const target = values.Write();
    const TArray turned = isComplex && shownTurn != 1.f ? TArray::Multiply(shownTurn, array) : TArray();
    const float *const source = (turned.count ? turned : array).Read();
    const int floats = isComplex ? 2 : 1;
    const auto copy = [&](const float *from, int count, float *to) {
        if (isComplex)
            TakePart(from, count, complexDisplayMode, to);
        else
            std::copy_n(from, count, to);
    };
    ParallelRanges(height, RowsPerPiece(width), [&](qint64 begin, qint64 end) {
        for (qint64 y = begin; y < end; ++y) {
            const float *const row = source + (y + height - top) % height * width * floats;
            copy(row, width - left, target + y * width + left);
            copy(row + qint64(width - left) * floats, left, target + y * width);
        }
    });
    if (IsLogarithmic())
        TakeLogarithm(values, !InRealSpace());
    return values;
}

void TakeLogarithm(TArray &values, bool ofTransform, float lowest)
{
    // Beside an offset of 1, reflections of small values would be lost.
    constexpr double kLeastMean = 100;
    const double mean = ofTransform ? ScanBesideCentre(values).Mean() : 0;
    const float scale = mean > 0 && mean < kLeastMean ? float(kLeastMean / mean) : 1;
    const float min = scale * std::min(Scan(values.Read(), values.count).min, lowest);
    float offset = min < 0 ? 1 - min : 1;
    if (!ofTransform && min > 0)
        offset = 0;
    float *const target = values.Write();
    ForEachElement(values.count, [=](qint64 i) { target[i] = std::log(scale * target[i] + offset); });
}

/// The one that counts for what is shown now. Others have ended; equal black and white choose nothing.
const std::optional<TChosenRange> &TImage::ChosenRange()
{
    const TShownQuantity shown = ShownQuantity();
    for (std::optional<TChosenRange> *const chosen : {&kept.levels, &kept.limits}) {
        if (*chosen && (!((*chosen)->of == shown) || (*chosen)->range[0] == (*chosen)->range[1]))
            chosen->reset();
    }
    return kept.levels ? kept.levels : kept.limits;
}

void TImage::ChooseDisplayRange()
{
    const auto extent = [](const std::array<float, 2> &range) { return range[1] - range[0]; };
    const std::optional<TChosenRange> &chosen = ChosenRange();
    std::array<float, 2> range = chosen ? chosen->range : displayRangeMode ? entireImageRange : crossHairRange;
    // A cross may have no contrast. What someone has chosen counts however close it is.
    const float found = extent(range);
    if (!chosen && (found < 1e-5f || (found < 1e-4f && extent(entireImageRange) > 1e-3f))) {
        range = entireImageRange;
        displayRangeMode = 1;
    }
    mPictureCurrent = false;
    displayMin = range[0];
    displayMax = range[1];
}

/// What contrast and brightness make of a position between 0 and top.
double TImage::GreyLevel(double position, double top) const
{
    double level = top;
    if (contrast > 0)
        level = ((contrast + 1.0) * brightness - contrast) * top + position * contrast;
    else if (contrast < 0)
        level = (1.0 - contrast) * brightness * top + position * contrast;
    return std::clamp(level, 0.0, top);
}

void TImage::BuildGreyMap()
{
    for (int i = 0; i < 256; ++i)
        outputLut[i] = RoundToInt(GreyLevel(i, 255));
}

void TImage::MakeDisplayImage(bool refresh)
{
    if (!MakePicture(refresh))
        ShowNotice("Memory Allocation Error");
}

/// False when the memory is missing. Then there is no picture, rather than half of one.
bool TImage::MakePicture(bool refresh)
try {
    if (refresh || !mIsMeasured || (!displayArray.count && (isComplex || !InRealSpace() || IsLogarithmic())))
        RefreshDisplayBuffer();
    if (ShownValues().isComplex || !array.count) {
        displayImage = QImage();
        return true;
    }
    if (!Skew().IsNone() && !mSheared)
        ShearShownValues();
    const QSize size(ShownValues().width, ShownValues().height);
    const bool reusable = displayImage.format() == QImage::Format_Indexed8 && displayImage.size() == size
                          && displayImage.isDetached();
    if (!reusable)
        displayImage = NewPicture(size);
    mInverted = false;
    FillPicture();
    ColourPicture();
    return true;
} catch (const std::bad_alloc &) {
    displayImage = QImage();
    displayArray = TArray();
    mSheared = mIsMeasured = mPictureCurrent = false;
    return false;
}

/// Puts the shown values where the skewed axes have them.
void TImage::ShearShownValues()
{
    const TArray source = ShownValues();
    const float *const from = source.Read();
    const TSkew skew = Skew();
    const QSize size = GetDisplayFrame().size();
    TArray sheared = TArray::Unfilled(size.width(), size.height(), TArray::kReal);
    float *const to = sheared.Write();
    std::fill_n(to, sheared.count, kOutside);

    if (!InRealSpace()) {
        // Every pixel of a transform is carried to its nearest place. The zero
        // frequency stays at the centre. Where two rows meet, no reflection may vanish.
        for (int i = 0; i < height; ++i) {
            const int row = RoundToInt(i * skew.sine + skew.start.y);
            const qint64 shift = RoundToInt(i * skew.cosine + skew.start.x); // far out where pixels are very high
            const qint64 first = std::max(-shift, qint64(0)), last = std::min(width - shift, qint64(width));
            for (qint64 j = first; j < last; ++j) {
                const float value = from[qint64(i) * width + j];
                float &shown = to[qint64(row) * width + j + shift];
                if (shown == kOutside || std::abs(value) > std::abs(shown))
                    shown = value;
            }
        }
    } else {
        // The border blends with the largest value.
        const auto at = [&](int x, int y) {
            return x < 0 || x >= width || y >= height ? dataMax : from[qint64(y) * width + x];
        };
        ParallelRanges(size.height(), RowsPerPiece(size.width()), [&](qint64 begin, qint64 end) {
            for (qint64 i = begin; i < end; ++i) {
                const double y = i / skew.sine, shift = y * skew.cosine + skew.start.x;
                const int above = int(y);
                const float fy = float(y - above);
                for (int j = 0; above < height && j < size.width(); ++j) {
                    const int left = int(std::floor(j - shift));
                    const float fx = float(j - shift - left);
                    if (left < -1 || left >= width)
                        continue;
                    const float upper = (1 - fx) * at(left, above) + fx * at(left + 1, above);
                    const float lower = (1 - fx) * at(left, above + 1) + fx * at(left + 1, above + 1);
                    to[i * size.width() + j] = (1 - fy) * upper + fy * lower;
                }
            }
        });
    }
    displayArray = std::move(sheared);
    mSheared = true;
    mShear = skew.cosine;
}

/// Writes the positions of the shown values into the picture and counts them in
/// the histogram.
void TImage::FillPicture()
{
    const TArray &values = ShownValues();
    const float *const source = values.Read();
    uchar *const picture = displayImage.bits(); // its own, which may need memory
    if (!picture)
        throw std::bad_alloc();
    const qint64 bytesPerLine = displayImage.bytesPerLine();
    float minimum = displayMin, range = displayMax - displayMin;
    if (range == 0) {
        // Every value lies at the lower end, or at the upper one.
        range = std::numeric_limits<float>::max();
        if (whiteBackground)
            minimum = -range;
    }
    mPictureCurrent = true;
    const int width = values.width;
    const auto fill = [=](qint64 begin, qint64 end) {
        std::vector<quint16> steps(width);
        std::vector<int> counts(kSteps + 1);
        for (qint64 y = begin; y < end; ++y) {
            FindSteps(source + y * width, width, minimum, range, steps.data());
            uchar *const row = picture + y * bytesPerLine;
            for (int x = 0; x < width; ++x)
                row[x] = uchar((steps[x] + kStepsPerLevel / 2) / kStepsPerLevel);
            for (const quint16 step : steps)
                ++counts[step];
        }
        return THistogram(counts);
    };
    histogram = GatherParts<THistogram>(values.height, 4 * RowsPerPiece(width), fill).bins;
}

void TImage::SetDisplayRange(float newContrast, float newBrightness, float minimum, float maximum)
{
    if (displayImage.isNull() || !mIsMeasured)
        MakeDisplayImage(true);
    mPictureCurrent = mPictureCurrent && minimum == displayMin && maximum == displayMax;
    contrast = newContrast;
    brightness = newBrightness;
    displayMin = minimum;
    displayMax = maximum;
    BuildGreyMap();
    if (displayImage.isNull())
        return;
    if (!mPictureCurrent || displayImage.size() != QSize(ShownValues().width, ShownValues().height)) {
        const bool inverted = mInverted;
        MakeDisplayImage(false);
        mInverted = inverted;
    }
    ColourPicture();
    Update();
}

void TImage::SetLimits(float black, float white)
{
    kept.levels.reset();
    // Limits are plain values. They are logarithms only where that scale was wished for, or where a
    // transform is shown on it.
    const bool ofLogarithm = InRealSpace() ? logScale == true : IsLogarithmic();
    kept.limits = {{black, white}, {complexDisplayMode, ofLogarithm, shownTurn}};
    ChooseDisplayRange();
}

void TImage::SetLevels(float black, float white)
{
    kept.levels = {{black, white}, ShownQuantity()};
    ChooseDisplayRange();
}

void TImage::SetDisplayRangeMode(int mode)
{
    displayRangeMode = mode;
}

void TImage::ChooseSurvey(int mode)
{
    SetDisplayRangeMode(mode);
    kept.levels.reset();
    kept.limits.reset();
}

void TImage::ShowLike(const TImage &other)
{
    complexDisplayMode = other.complexDisplayMode;
    logScale = other.logScale;
    contrast = other.contrast;
    brightness = other.brightness;
    kept.levels = other.kept.levels;
}

void TImage::UpdateDisplay()
{
    mIsMeasured = mPictureCurrent = false;
    TellLater(newValues);
}

/// Of the image that it shows by now.
static void ShowNewsIn(const TView &view)
{
    TImage *const shown = view.ShownImage();
    if (shown && std::max(shown->newValues, shown->newScale) == TNews::kWhenIdle && TJobGuard::IsRunning())
        TJobGuard::WhenIdle(view.Widget(), [&view] { ShowNewsIn(view); });
    else if (shown)
        shown->ShowNews();
}

static void Tell(const TView &view, TNews &news, TNews when)
{
    if (when > std::exchange(news, std::max(news, when)))
        QMetaObject::invokeMethod(
            view.Widget(), [&view] { ShowNewsIn(view); }, Qt::QueuedConnection);
}

/// Of many changes the view shows the last one. Workers may make them, too.
void TImage::TellLater(TNews &news)
{
    if (!widget)
        return;
    if (widget->ShownImage() != this) // but floats over it
        return ShowNewValues();
    // What the running job changes waits for its end, but not what others change meanwhile.
    const bool isOfJob = TJobGuard::IsRunning() && !TJobGuard::IsInterrupted();
    Tell(*widget, news, isOfJob ? TNews::kWhenIdle : TNews::kSoon);
}

void TImage::TakeScale(const TImageScale &source)
{
    const bool isOther = !(source == *static_cast<const TImageScale *>(this));
    TImageScale::TakeScale(source);
    if (!isOther || !widget || widget->ShownImage() != this)
        return;
    SetModified(true);
    TellLater(newScale);
}

void TImage::ShowSoon()
{
    if (widget && widget->ShownImage() == this)
        Tell(*widget, newValues, TNews::kSoon);
}

void TImage::ShowNewValues()
{
    if (!widget)
        return;
    newValues = TNews::kNone; // before others follow, who may change it once more
    if (displayImage.isNull() || !mIsMeasured)
        MakeDisplayImage(true);
    Broadcast(Code("chIM"), this); // to its own line
    if (widget->ShownImage() == this)
        widget->Redraw();
    else
        Update();
}

void TImage::ShowNews()
{
    if (std::exchange(newScale, TNews::kNone) != TNews::kNone)
        widget->CalibrationChanged();
    if (newValues != TNews::kNone)
        ShowNewValues();
}

void TImage::SetWidget(TView *view)
{
    if (view == widget)
        return;
    const bool wasGraph = widget && widget->IsGraph();
    TObject::SetWidget(view);
    newValues = newScale = TNews::kNone;
    if (view && view->IsGraph() != wasGraph) // whose axes are linear
        UpdateDisplay();
    else
        TellLater(newValues);
}

void TImage::DropPicture()
{
    displayImage = QImage();
    displayArray = TArray();
}

void TImage::ApplyColorLUT()
{
    if (displayImage.isNull() || !mIsMeasured) {
        const auto map = outputLut;
        MakeDisplayImage(true);
        outputLut = map;
    }
    ColourPicture();
    Update();
}

void TImage::ScaleToDisplayLevels(int levels)
{
    const TStatistics finite = ComputeModulusStatistics();
    const std::optional<TChosenRange> &chosen = ChosenRange();
    const auto [black, white] =
        chosen ? chosen->range : std::array{logScale == true ? float(finite.mean) : finite.min, finite.max};
    const double minimum = black, range = double(white) - black, top = levels;
    const bool neutral = (chosen && !kept.levels) || (contrast == 1 && brightness == 0.5f);
    const bool constant = range == 0 && neutral && !chosen;
    float *const values = array.Write();
    ForEachElement(array.count, [=, this](qint64 i) {
        double position = constant ? values[i] : range == 0 ? 0 : (values[i] - minimum) / range * top;
        position = position > 0 ? std::min(position, top) : 0;
        values[i] = float(neutral ? position : GreyLevel(position, top));
    });
    array.ResetStatistics();
}
