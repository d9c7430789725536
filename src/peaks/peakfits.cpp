/*
 * Fits model surfaces to the pixels around given places and returns a table with one row for each
 * accepted fit. A fit takes samples around a pixel, guesses its first parameters from the highest
 * and lowest values, runs FitSurface and is then judged by its shift and chi-square. FitAll does
 * this in batches for lists of places in images; only FitSurface runs on several threads, because
 * the callbacks around it share pixels, orders and counters. FitPeakForAlignment treats a single
 * peak and writes the result into it, and FitProfilePeaks follows a curve. In image fits the first
 * two parameters are the shift from the starting pixel.
 */
#include "peaks/peakfits.h"

#include "core/job.h"
#include "core/neighbours.h"
#include "core/numbers.h"
#include "core/parallel.h"
#include "core/report.h"
#include "displayobjects/peaklist.h"
#include "documents/image.h"
#include "peaks/fitresults.h"
#include "peaks/linesamples.h"
#include "peaks/peakmodels.h"
#include "peaks/peakpixels.h"

#include <algorithm>
#include <array>
#include <climits>
#include <cmath>

namespace {

/// Rows as they are accepted.
class TFitRows {
public:
    // Rows must have equal lengths, since Take finds the number of columns by division: 24 values
    // in 3 rows make 8 columns.
    void Add(int peak, const std::vector<double> &row)
    {
        mFits.peaks.push_back(peak);
        mValues.insert(mValues.end(), row.begin(), row.end());
    }
    int Count() const { return int(mFits.peaks.size()); }

    // Moves the results out, so it is called once, at the end. Without rows the array is left
    // alone, which also avoids a division by zero.
    TPeakFits Take()
    {
        if (Count() > 0)
            mFits.rows = TArray(int(mValues.size()) / Count(), Count(), TArray::kReal, mValues.data());
        return std::move(mFits);
    }

private:
    TPeakFits mFits;
    std::vector<float> mValues;
};

// Tells the user what is wrong, so callers just return. A window as large as the shorter side of
// the image is still accepted.
bool IsWindowPossible(const TImage &image, int size, int least = 4)
{
    if (size < least)
        ShowMessage("Peak Size is too small");
    else if (size > std::min(image.width, image.height))
        ShowMessage("Peak Size is larger than the image");
    else
        return true;
    return false;
}

bool ArePixelsEnough(int pixels)
{
    if (pixels < 10)
        ShowMessage("Number pf pixels per Peak is too small");
    return pixels >= 10;
}

/// Three quarters of a disc that fills the window.
int MostPixels(int windowSize)
{
    // A window of 10 pixels gives 58.9, so 59.
    return RoundToInt(Pi * 0.75 * windowSize * windowSize * 0.25);
}

// There must be at least one sample, as the result of the search is dereferenced.
double Lowest(const std::vector<TSample> &samples)
{
    const auto isLower = [](const TSample &a, const TSample &b) { return a.value < b.value; };
    return std::min_element(samples.begin(), samples.end(), isLower)->value;
}

/// The width of a Gaussian that has as many pixels above half its height. Few others are so high, also
/// where noise is strong beside a sharp peak.
double EstimateWidth(const std::vector<TSample> &samples, double top, double base)
{
    // A Gaussian exp(−r²/w²) is above half its height where r² < w² ln 2, an area of π w² ln 2,
    // which is solved for w here. With a top of 100 and a base of 20, 20 pixels above 60 give a
    // width of 3.03. The lower limit of 1 matters when no pixel counts, as in a flat window: some
    // first guesses divide by the width.
    const double half = 0.5 * (top + base);
    const auto above =
        std::count_if(samples.begin(), samples.end(), [half](const TSample &sample) { return sample.value > half; });
    return std::max(std::sqrt(double(above) / (Pi * std::log(2))), 1.0);
}

// The number is that of the row the fit would get. If the fit is then turned down, the next one is
// logged under the same number.
void LogFit(const char *what, int accepted, const std::optional<double> &chiSquare)
{
    if (chiSquare)
        PrintToLog(QString::asprintf("Fitted %s #%d (chisq=%.4f)", what, accepted + 1, *chiSquare));
}

/// A peak on its way to a row.
struct TFit {
    QPoint pixel;
    int peak = 0;
    std::vector<TSample> samples = {};
    std::vector<double> a = {}; ///< the first guess, then the fitted parameters
    // The default is larger than any real count. Only pairs set it, to the number of samples
    // around their first peak.
    size_t samplesOfNoise = size_t(-1);
    std::optional<double> chiSquare = {};
};

/// Fits on all cores what lies at pixelOf(i) and begin(fit) finds good, and keeps the rows of rowOf(fit) that
/// aren't empty. All are called in the order of the peaks: valleys count for one only, and the log numbers the
/// accepted ones.
template<typename TPixelOf, typename TBegin, typename TRowOf>
TPeakFits FitAll(const char *what, size_t count, TSurface surface, int maxIterations, const TPixelOf &pixelOf,
                 const TBegin &begin, const TRowOf &rowOf, const QString &border = "half of the pixels across a peak")
{
    // A batch ends at whichever limit comes first. Samples are checked before a peak is added, so
    // the last peak may go beyond the limit.
    constexpr size_t kPeaksAtOnce = 512, kSamplesAtOnce = 4'000'000; // 100 MB
    const TJobGuard job(TJobGuard::kBlocked);
    if (!job)
        return {};
    const auto progress = NewLateProgressReporter("Fitting Peaks");
    TFitRows rows;
    size_t atBorder = 0;
    for (size_t next = 0; next < count;) {
        // Asked before each batch. Cancelling also gives up the rows accepted so far.
        if (progress->Report(float(next) / float(count))) {
            WriteToLog("---- Canceled ----\n");
            return {};
        }
        std::vector<TFit> fits;
        for (size_t samples = 0; next < count && fits.size() < kPeaksAtOnce && samples < kSamplesAtOnce; ++next) {
            // Without a pixel the peak is counted for the message at the end. One that begin turns
            // down isn't, so a caller that wants to report those has to count them itself, as
            // FitPeakShapes does.
            const std::optional<QPoint> pixel = pixelOf(next);
            if (!pixel) {
                ++atBorder;
                continue;
            }
            // Keeps the index in the caller's list, by which a row can be traced back although
            // other peaks drop out.
            TFit fit{*pixel, int(next)};
            if (begin(fit)) {
                samples += fit.samples.size();
                fits.push_back(std::move(fit));
            }
        }
        // Each thread changes only its own fit. The rows wait until the batch is finished, so that
        // they and the log keep the order of the peaks.
        ParallelItems(int(fits.size()), [&](int i) {
            TFit &fit = fits[size_t(i)];
            fit.chiSquare = FitSurface(surface, fit.samples, fit.a, maxIterations, fit.samplesOfNoise);
        });
        for (const TFit &fit : fits) {
            LogFit(what, rows.Count(), fit.chiSquare);
            if (const std::vector<double> row = rowOf(fit); !row.empty())
                rows.Add(fit.peak, row);
        }
    }
    if (atBorder > 0) // whose loss nobody would notice among many
        PrintToLog(QString("%1 of %2 not fitted: the border is nearer than %3").arg(atBorder).arg(count).arg(border));
    return rows.Take();
}

/// Pixel and fitted place, what the shape has, and chi-square.
std::vector<double> RowOf(const TFit &fit, const std::vector<double> &columns)
{
    // Reads chi-square without a check, so IsNear or IsAccepted must have agreed before. Three
    // columns of a shape make a row of 8 values.
    const double x = fit.pixel.x(), y = fit.pixel.y();
    std::vector<double> row{x, y, x + fit.a[0], y + fit.a[1]};
    row.insert(row.end(), columns.begin(), columns.end());
    row.push_back(*fit.chiSquare);
    return row;
}

constexpr double kReach = 4; ///< of a fitted place from its pixel

// A failed fit has no chi-square and is refused. So is one with a NaN, since the comparisons are
// then false.
bool IsNear(const TFit &fit, float maxChiSquare, double reach = kReach)
{
    return fit.chiSquare && std::abs(fit.a[0]) < reach && std::abs(fit.a[1]) < reach && *fit.chiSquare < maxChiSquare;
}

/// The same; else the log says what was wrong, in lines that differ a little between the shapes.
bool IsAccepted(const TFit &fit, double reach, float maxChiSquare, bool isRound)
{
    if (IsNear(fit, maxChiSquare, reach))
        return true;
    // The first reason that applies is logged: failure, then the shift in x, then in y. What
    // remains is put down to chi-square.
    const double dx = std::abs(fit.a[0]), dy = std::abs(fit.a[1]);
    QString reason;
    if (!fit.chiSquare)
        reason = " - NR_ERROR";
    else if (dx >= reach)
        reason = QString::asprintf("- Shift in x-position dx = %.4f greater than allowed", dx)
                 + (isRound ? QString(": %1").arg(reach) : QString());
    else if (dy >= reach)
        reason = QString::asprintf("- Shift in y-position dy = %.4f greater than allowed", dy);
    else
        reason = QString::asprintf("- Chi-square = %.2f too large (%.2f)", *fit.chiSquare, double(maxChiSquare));
    const QString place = QString::asprintf("Peak at (%d,%d) NOT FITTED ", fit.pixel.x(), fit.pixel.y());
    WriteToLog((isRound ? "" : " ") + place + reason + '\n');
    return false;
}

/// Whether most of the peaks are dark.
bool AreDark(const TPeakPixels &pixels, const std::vector<DPoint> &places)
{
    // Places without a pixel don't vote, and a tie counts as bright. Three dark peaks and two
    // bright ones give +1, so dark.
    int balance = 0;
    for (const DPoint &place : places)
        if (const auto pixel = pixels.PixelAt(place))
            balance += pixels.IsDark(*pixel) ? 1 : -1;
    return balance > 0;
}

/// Dark peaks are fitted as bright ones of the negative image.
TPeakPixels Brightened(TArray values, double &sign, TValleys valleys, const std::vector<DPoint> &places, int reach)
{
    // The sign is settled on the unchanged values, before they are negated and moved away. It
    // holds for the whole list, so a few bright peaks among dark ones are turned over too. A dark
    // spot of 20 on a ground of 100 is fitted as −20 on −100, with a height of 80; times the sign,
    // the row gets a height of −80 and a base of 100.
    sign = AreDark(TPeakPixels(values, valleys, reach), places) ? -1 : 1;
    if (sign < 0)
        values *= -1.0f;
    TPeakPixels pixels(std::move(values), valleys, reach);
    pixels.ShareAmong(places);
    return pixels;
}

} // namespace

TPeakFits FitGaussianPeaks(const TImage &image, const std::vector<DPoint> &places, const TPeakFitOptions &options)
{
    if (!IsWindowPossible(image, options.windowSize) || !ArePixelsEnough(options.minPixels))
        return {};
    const TPixelCount count{0, options.minPixels, MostPixels(options.windowSize)};
    double sign;
    TPeakPixels pixels = Brightened(image.array, sign, TValleys::kAveraged, places, options.windowSize / 2);
    TOutwardOrder order = TOutwardOrder::OfWindow(options.windowSize);
    const auto pixelOf = [&](size_t i) { return pixels.PixelAt(places[i]); };
    const auto begin = [&](TFit &fit) {
        pixels.Take(fit.pixel, order, count, fit.pixel, fit.samples);
        const double top = pixels.At(fit.pixel), base = Lowest(fit.samples);
        fit.a = {0, 0, EstimateWidth(fit.samples, top, base), base, top - base};
        return true;
    };
    const auto rowOf = [&](const TFit &fit) -> std::vector<double> {
        // Allows a shift of up to 5 pixels, where the other shapes use kReach.
        if (!IsAccepted(fit, 5, options.maxChiSquare, true))
            return {};
        return RowOf(fit, {sign * fit.a[4], std::abs(fit.a[2]), sign * fit.a[3]});
    };
    return FitAll("Peak", places.size(), GaussianPeak, options.maxIterations, pixelOf, begin, rowOf);
}

// --- other shapes

namespace {

// The three belong together: start fills the parameters in the order that surface expects, and
// columns reads them in that order. The first column must be the height, because
// FitPeakForAlignment takes it from there.
struct TShape {
    TSurface surface;
    std::vector<double> (*start)(double top, double base, double width);
    /// What a row has behind the places.
    std::vector<double> (*columns)(const std::vector<double> &fit);
};

std::vector<double> StartOfBell(double top, double base, double width)
{
    return {0, 0, width, base, top - base};
}

std::vector<double> ColumnsOfBell(const std::vector<double> &a)
{
    // The fit may end with a negative width, hence the absolute value.
    return {a[4], std::abs(a[2]), a[3]};
}

/// By TPeakModel. The tip of a cone has no slope to start from. The width is that of a Gaussian with as much above
/// its half height.
const TShape kShapes[] = {
    {GaussianPeak, StartOfBell, ColumnsOfBell},
    {ExponentialPeak, StartOfBell, ColumnsOfBell},
    {ParabolicPeak,
     [](double top, double base, double width) {
         // Makes the parabola fall by half of top − base where the Gaussian does, at r² = w² ln 2.
         // With a difference of 10 and a width of 2, the factor is 1.80 and r² is 2.77, which
         // gives a fall of 5.
         return std::vector<double>{0, 0, (top - base) / (2 * std::log(2) * width * width), -top, 1, 1};
     },
     [](const std::vector<double> &a) {
         // The top is kept negated in a[3]. The curvatures are split into a common factor and one
         // for each axis, so only their products say something.
         return std::vector<double>{-a[3], a[4] * a[2], a[5] * a[2]};
     }},
    {ConePeak,
     [](double top, double base, double width) {
         // The slope is chosen like the curvature of the parabola: at r = w · sqrt(ln 2) the cone
         // has lost half of top − base.
         return std::vector<double>{0.1, 0.1, 1, 1, (base - top) / (2 * std::sqrt(std::log(2)) * width), top};
     },
     [](const std::vector<double> &a) {
         return std::vector<double>{a[5], a[2], a[3], a[4]};
     }},
    {CosinePeak,
     [](double top, double base, double) { return std::vector<double>{0.1, 0.1, -base, top - base, 0.2, 0.2}; },
     [](const std::vector<double> &a) {
         // The base is kept negated in a[2] and turned back here.
         return std::vector<double>{a[3], a[4], a[5], -a[2]};
     }},
};

void BeginShape(TFit &fit, const TShape &shape, TPeakPixels &pixels, TOutwardOrder &order,
                const TPeakFitOptions &options)
{
    // Takes the value of the pixel itself as the top, so callers sort out dark peaks first.
    const int most = MostPixels(options.windowSize);
    pixels.Take(fit.pixel, order, {options.minPixels, most, most}, fit.pixel, fit.samples);
    const double top = pixels.At(fit.pixel), base = Lowest(fit.samples);
    fit.a = shape.start(top, base, EstimateWidth(fit.samples, top, base));
}

} // namespace

TPeakFits FitPeakShapes(const TImage &image, const std::vector<DPoint> &places, const TPeakFitOptions &options,
                        TPeakModel model)
{
    if (!IsWindowPossible(image, options.windowSize) || !ArePixelsEnough(options.minPixels))
        return {};
    // The table is indexed by the model, so its entries must stand in the order of the enum.
    const TShape &shape = kShapes[model];
    TPeakPixels pixels(image.array, TValleys::kPlain, options.windowSize / 2);
    pixels.ShareAmong(places);
    TOutwardOrder order = TOutwardOrder::OfWindow(options.windowSize);
    int dark = 0;
    const auto pixelOf = [&](size_t i) { return pixels.PixelAt(places[i]); };
    const auto begin = [&](TFit &fit) {
        // Dark peaks aren't turned over here as in FitGaussianPeaks, but left out and counted. The
        // count needs no lock, as begin is called for one peak after another.
        if (pixels.IsDark(fit.pixel)) {
            ++dark;
            return false;
        }
        BeginShape(fit, shape, pixels, order, options);
        return true;
    };
    const auto rowOf = [&](const TFit &fit) {
        return IsNear(fit, options.maxChiSquare) ? RowOf(fit, shape.columns(fit.a)) : std::vector<double>();
    };
    TPeakFits fits = FitAll("Peak", places.size(), shape.surface, options.maxIterations, pixelOf, begin, rowOf);
    if (dark > 0) // the others are fitted all the same
        ShowNotice(QString::asprintf("There were %d badly formed peaks. Were these minima instead of maxima", dark));
    return fits;
}

bool FitPeakForAlignment(TPeak &peak, const TImage &image, const TPeakFitOptions &options, TPeakModel model)
{
    // The checks and refusals below return before the peak is touched, so it keeps its old place
    // and height unless the fit is accepted.
    if (!IsWindowPossible(image, options.windowSize))
        return false;
    if (options.minPixels < 10) {
        ShowMessage("Number of pixels per Peak is too small");
        return false;
    }
    TPeakPixels pixels(image.array, TValleys::kPlain, options.windowSize / 2);
    const auto pixel = pixels.PixelAt({peak.x, peak.y});
    if (!pixel)
        return false;
    if (pixels.IsDark(*pixel)) {
        ShowMessage("Badly Formed Peak. Is this a Minima instead of a Maxima?");
        return false;
    }
    TOutwardOrder order = TOutwardOrder::OfWindow(options.windowSize);
    const TShape &shape = kShapes[model];
    TFit fit{*pixel};
    BeginShape(fit, shape, pixels, order, options);
    fit.chiSquare = FitSurface(shape.surface, fit.samples, fit.a, options.maxIterations);
    if (!IsAccepted(fit, kReach, options.maxChiSquare, false))
        return false;
    // The shift counts from the pixel where the fit began, not from the former place of the peak.
    peak.x = pixel->x() + fit.a[0];
    peak.y = pixel->y() + fit.a[1];
    // For the parabola and the cone this is the full value at the top, for the other shapes the
    // height above the base.
    peak.height = float(shape.columns(fit.a).front());
    return true;
}

TPeakFits FitDonuts(const TImage &image, const std::vector<DPoint> &places, const TPeakFitOptions &options)
{
    const int size = options.windowSize, most = MostPixels(size);
    if (!IsWindowPossible(image, size, 10))
        return {};
    TPeakPixels pixels(image.array, TValleys::kPlain, size / 2);
    TOutwardOrder order = TOutwardOrder::OfWindow(size);
    const auto pixelOf = [&](size_t i) { return pixels.PixelAt(places[i]); };
    const auto begin = [&](TFit &fit) {
        pixels.Take(fit.pixel, order, {most, most, most}, fit.pixel, fit.samples);
        // The highest sample is searched for, since the middle of a ring is lower than its rim.
        double top = fit.samples[0].value;
        for (const TSample &sample : fit.samples)
            top = std::max(top, sample.value);
        // With a window of 20 and a top of 100 the curvature is −200 / 400 = −0.5, and the fit
        // starts from 0, 0, −0.5, 200, −0.5, −100, 5.
        const double curvature = -2 * top / size / size;
        fit.a = {0, 0, curvature, 2 * top, curvature, -top, 5};
        return true;
    };
    const auto rowOf = [&](const TFit &fit) -> std::vector<double> {
        if (!IsNear(fit, options.maxChiSquare))
            return {};
        return RowOf(fit, {fit.a[3], fit.a[2], fit.a[4], fit.a[5], fit.a[6]});
    };
    return FitAll("Peak", places.size(), DonutPeak, options.maxIterations, pixelOf, begin, rowOf);
}

TPeakFits FitEllipticalGaussians(const TImage &image, const std::vector<DPoint> &places)
{
    constexpr int kRadius = 20, kLeast = 100, kIterations = 10;
    constexpr float kMaxChiSquare = 10;
    constexpr double kFarthest = 8;

    std::vector<double> signs;
    std::vector<TPeakPixels> parts;
    const auto addPart = [&](const TArray &values) {
        // The sign is written through the reference to the new element, which stays valid because
        // signs doesn't grow again before the call is over. signs and parts thus have matching
        // indices.
        parts.push_back(Brightened(values, signs.emplace_back(), TValleys::kPlain, places, kRadius));
    };
    TArray real = image.array;
    real.ToRealPart();
    addPart(real);
    if (image.isComplex) {
        TArray imaginary = image.array;
        imaginary.ToImaginary(false);
        addPart(imaginary);
    }

    TOutwardOrder order = TOutwardOrder::OfDisc(kRadius);
    // The real part decides where a fit begins, and the imaginary part starts from the same pixel.
    const auto pixelOf = [&](size_t i) { return parts[0].PixelAt(places[i]); };
    const auto begin = [&](TFit &fit) {
        fit.a = {0, 0};
        std::vector<TSample> values;
        int seen = 0;
        for (TPeakPixels &part : parts) {
            values.clear();
            // The second part is given the number of pixels that the first one went through.
            // Sample k must be the same pixel in both, as their values are added up below.
            if (&part == &parts[0]) // whose valleys decide for both
                seen = part.Take(fit.pixel, order, {kLeast, INT_MAX, INT_MAX}, fit.pixel, values);
            else
                part.Take(fit.pixel, order, {INT_MAX, INT_MAX, seen}, fit.pixel, values);
            const double top = part.At(fit.pixel), base = Lowest(values);
            const double width = EstimateWidth(values, top, base), square = 1 / (width * width);
            // Behind the shared shift, each part adds five parameters: height, three coefficients
            // of the ellipse and base. The guess is a round peak without a mixed term; a width of
            // 2 gives coefficients of 0.25, 0 and 0.25.
            fit.a.insert(fit.a.end(), {top - base, square, 0, square, base});
            fit.samples.resize(values.size());
            for (size_t k = 0; k < values.size(); ++k) {
                // For a complex image the fit sees the sum of the squares: 3 and 4 become 25. A
                // part that was negated gives the same sum, so its sign matters only for the rows.
                const double value = values[k].value;
                fit.samples[k] = {values[k].x, values[k].y,
                                  image.isComplex ? fit.samples[k].value + value * value : value};
            }
        }
        return true;
    };
    const auto rowOf = [&](const TFit &fit) -> std::vector<double> {
        // Only fits of real images log why they were turned down.
        const bool isAccepted = image.isComplex ? IsNear(fit, kMaxChiSquare, kFarthest)
                                                : IsAccepted(fit, kFarthest, kMaxChiSquare, false);
        if (!isAccepted || fit.a[2] == 0)
            return {};
        std::vector<double> columns;
        for (size_t part = 0; part < parts.size(); ++part) {
            // The parameters of the real part start at a[2], those of the imaginary part at a[7].
            // Height and base get back the sign that Brightened took from them.
            const double *const a = &fit.a[2 + 5 * part];
            columns.insert(columns.end(),
                           {signs[part] * a[0], std::abs(a[1]), std::abs(a[2]), std::abs(a[3]), signs[part] * a[4]});
        }
        return RowOf(fit, columns);
    };
    return FitAll("Peak", places.size(), image.isComplex ? ComplexEllipticalPeak : EllipticalPeak, kIterations, pixelOf,
                  begin, rowOf, QString("%1 pixels").arg(kRadius + 1));
}

// --- profiles

TPeakFits FitProfilePeaks(const TImage &profile, const std::vector<DPoint> &places, const TPeakFitOptions &options)
{
    const TLineSamples curve(profile, places);
    if (curve.AreLinesTooClose()) {
        ShowMessage("Peak Size is too small");
        return {};
    }
    TFitRows rows;
    for (size_t i = 0; i < places.size(); ++i) {
        WriteToLog(QString::asprintf("\nPeak # %d\n", int(i) + 1));
        const std::vector<TSample> samples = curve.Around(i);
        if (samples.empty()) {
            PrintToLog("Not fitted: an end of the curve is too near");
            continue;
        }
        // The first sample is taken as the top of the peak, and the parameters are shift, width,
        // base and height. The width starts at a quarter of the samples, so 21 of them give 5.25.
        const double top = samples[0].value, base = Lowest(samples), centre = curve.Centre(i);
        std::vector<double> a{0, 0.25 * double(samples.size()), base, top - base};
        const auto chiSquare = FitSurface(GaussianProfile, samples, a, options.maxIterations);
        LogFit("Peak", rows.Count(), chiSquare);
        // The fitted top, base plus height, must lie within half of the measured one: for 100 that
        // is 50 to 150. The negated comparison also refuses a NaN.
        if (!chiSquare || !(std::abs(a[3] + a[2] - top) <= 0.5 * std::abs(top)))
            continue;
        const double farthest = 0.5 * double(samples.size() - 1); // to both sides
        // A wide peak may shift further, by half its width, but not beyond the samples. With 21
        // samples a width of 12 allows 6, a width of 30 is held at 10, and a narrow peak gets
        // kReach.
        const double reach = std::min(std::max(kReach, std::floor(0.5 * std::abs(a[1]))), farthest);
        // The zeros stand for y, so that the rows have the same eight columns as those of
        // FitGaussianPeaks.
        if (std::abs(a[0]) < reach && *chiSquare < options.maxChiSquare)
            rows.Add(int(i), {centre, 0, centre + a[0], 0, a[3], std::abs(a[1]), a[2], *chiSquare});
    }
    return rows.Take();
}

// --- pairs

namespace {

using TPair = std::array<TPeak, 2>;

/// Each peak with the first later one that is near enough.
std::vector<TPair> PairPeaks(const TPeakList &list, const TPairFitOptions &options)
{
    const auto &peaks = list.Peaks();
    const TNeighbours neighbours(PlacesOf(list));
    std::vector<bool> isPaired(peaks.size());
    std::vector<TPair> pairs;
    for (size_t i = 0; i < peaks.size(); ++i) {
        if (isPaired[i])
            continue;
        const TPeak &peak = *peaks[i];
        size_t partner = peaks.size();
        // The callback returns false to see all neighbours, as they needn't come in the order of
        // the list. The lowest index wins, not the shortest distance: with peak 2 at 5 pixels and
        // peak 3 at 2, both in range, peak 0 goes with peak 2.
        neighbours.AnyNear(i, options.maxSeparation, [&](size_t other, const DPoint &way) {
            if (other > i && other < partner && !isPaired[other] && Length(way) < options.maxSeparation)
                partner = other;
            return false;
        });
        if (partner < peaks.size()) {
            // Only the partner needs the mark, since later peaks never look back at earlier ones.
            isPaired[partner] = true;
            pairs.push_back({peak, *peaks[partner]});
        } else if (options.unresolvedPeaks) {
            // A peak without a partner is taken for two that overlap: the second is assumed at the
            // given offset, with 0.8 of the height.
            pairs.push_back({peak, TPeak(float(peak.x + options.dx), float(peak.y + options.dy), 0.8f * peak.height)});
        }
    }
    return pairs;
}

} // namespace

TPeakFits FitDoublePeaks(const TImage &image, const TPeakList &peaks, const TPairFitOptions &options)
{
    if (!IsWindowPossible(image, options.windowSize))
        return {};
    const std::vector<TPair> pairs = PairPeaks(peaks, options);
    if (pairs.empty()) {
        ShowMessage("No double peaks were found");
        return {};
    }
    const int most = MostPixels(options.windowSize);
    const TPixelCount count{options.minPixels, most, most};
    TPeakPixels pixels(image.array, TValleys::kDeep, options.windowSize / 2);
    TOutwardOrder order = TOutwardOrder::OfWindow(options.windowSize);
    const auto pixelOf = [&](size_t pair, int peak) {
        return pixels.PixelAt({pairs[pair][peak].x, pairs[pair][peak].y});
    };
    // A pair is left out as soon as one of its peaks has no pixel. begin and rowOf rely on this
    // when they dereference the second one.
    const auto firstOf = [&](size_t pair) { return pixelOf(pair, 1) ? pixelOf(pair, 0) : std::nullopt; };
    const auto begin = [&](TFit &fit) {
        // Both sets of samples are measured from the first pixel. With peaks at (50, 60) and (58,
        // 63), the second one starts at (8, 3) in a[5] and a[6]. The two share one width and one
        // base.
        const QPoint first = fit.pixel, second = *pixelOf(size_t(fit.peak), 1), between = second - first;
        pixels.Take(first, order, count, first, fit.samples);
        fit.samplesOfNoise = fit.samples.size();
        pixels.Take(second, order, count, first, fit.samples);
        const double base = Lowest(fit.samples);
        fit.a = {
            0, 0, 5, base, pixels.At(first) - base, double(between.x()), double(between.y()), pixels.At(second) - base};
        return true;
    };
    const auto rowOf = [&](const TFit &fit) -> std::vector<double> {
        const std::vector<double> &a = fit.a;
        const QPoint &first = fit.pixel, between = *pixelOf(size_t(fit.peak), 1) - first;
        // IsNear looks at the first peak only, so the second is held to its own pixel here.
        const bool isSecondNear = std::abs(a[5] - between.x()) < kReach && std::abs(a[6] - between.y()) < kReach;
        if (!isSecondNear || !IsNear(fit, options.maxChiSquare))
            return {};
        // Differs from the other rows: the starting pixels are missing, and place and height of
        // both peaks come before the shared width and base. The index kept with the row is that of
        // the pair, not of a peak in the list.
        return {first.x() + a[0], first.y() + a[1], a[4], first.x() + a[5], first.y() + a[6],
                a[7], std::abs(a[2]), a[3], *fit.chiSquare};
    };
    return FitAll("Pair", pairs.size(), PeakPair, options.maxIterations, firstOf, begin, rowOf);
}
