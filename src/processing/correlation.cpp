/*
 * Convolves, deconvolves, correlates and finds rotations by way of Fourier transforms. Convolve()
 * and Deconvolve() turn the spread function into a spectrum as large as the image, by which
 * Weighted() multiplies the transform of a copy. Cross-correlations run through
 * CorrelateRegions(), which lets a callback combine two transforms and puts the origin in the
 * middle of the result. What returns an image returns an empty reference when a check or transform
 * fails; AutoCorrelate() changes its image in place.
 */
#include "processing/correlation.h"

#include "core/frequency.h"
#include "core/pixelloops.h"
#include "core/report.h"
#include "documents/curves.h"
#include "documents/image.h"
#include "processing/checks.h"

#include <algorithm>
#include <numeric>
#include <vector>

namespace {

/// False, after a message, when there is no memory for it.
bool Transform(TArray &array)
{
    array.FFT();
    return array.isComplex;
}

// --- convolution

/// Where the elements of a spread function go along one side of an image.
std::vector<int> PlacesOfSpread(int size, int imageSize, bool wraps, bool centred)
{
    // The middle of the spread function goes to element 0 or to the middle of the image. Four
    // elements in a side of 16 go to 14, 15, 0 and 1 when centred, otherwise to 6, 7, 8 and 9.
    const int middle = wraps || centred ? 0 : imageSize / 2;
    std::vector<int> places(size);
    for (int i = 0; i < size; ++i) {
        const int fromMiddle = wraps ? FrequencyAt(i, size) : i - size / 2;
        places[i] = WrappedIndex(middle + fromMiddle, imageSize);
    }
    return places;
}

/// The transform of a spread function amid zeros, as large as the image; without elements
/// after a message.
TArray SpectrumOfSpread(const TImage &image, const TImage &spread, bool centred)
{
    if (!AreInRealSpace(image, spread))
        return {};
    // A larger one would wrap around the image and put several elements in one place, where the
    // last would overwrite the others.
    if (spread.width > image.width || spread.height > image.height) {
        ShowMessage("Image 2 (PSF) cannot be greater than image 1");
        return {};
    }
    const TArray &source = spread.array;
    const std::vector<int> columns = PlacesOfSpread(spread.width, image.width, source.fourierOrder, centred);
    const std::vector<int> rows = PlacesOfSpread(spread.height, image.height, source.fourierOrder, centred);
    TArray padded(image.width, image.height, source.isComplex ? TArray::kComplex : TArray::kReal);
    const int floats = source.isComplex ? 2 : 1;
    for (int y = 0; y < spread.height; ++y) {
        const float *const from = source.PixelPtr(0, y);
        float *const to = padded.PixelPtr(0, rows[y]);
        for (int x = 0; x < spread.width; ++x)
            std::copy_n(from + x * floats, floats, to + columns[x] * floats);
    }
    return Transform(padded) ? padded : TArray();
}

/// A copy of the image whose transform is weighted.
TRef<TImage> Weighted(const TImage &image, const TArray &weights, bool keepComplex)
{
    auto result = TRef<TImage>::Adopt(new TImage(image));
    if (!Transform(result->array))
        return {};
    result->array *= weights;
    result->array.IFFT(keepComplex, true);
    result->ContentChanged();
    return result;
}

// --- rotation

constexpr int kAngles = 1024; ///< over half a turn

/// The moduli of a transform on circles around its middle, each less its mean: what all
/// directions have in common would fit at any angle. Row after row, one circle each.
std::vector<float> CirclesOfSpectrum(const TImage &source)
{
    TImage image(source);
    image.Mask(0, 0, 0);
    if (!Transform(image.array))
        return {};
    image.array.ToModulus(true);
    // Radii run from a sixteenth to a quarter of the width: 16 to 63 for a width of 256. As
    // fractions they apply to the height too, so a circle of 32 columns in an image of 512 by 256
    // reaches 16 rows up and down and stays at one frequency.
    const int width = image.width, height = image.height, first = width / 16, end = width / 4;
    std::vector<float> circles(size_t(end - first) * kAngles);
    ParallelItems(end - first, [&](int i) {
        float *const circle = circles.data() + size_t(i) * kAngles;
        const double radius = double(first + i) / width;
        for (int k = 0; k < kAngles; ++k) {
            // Half a turn is enough for a real image, whose transform has equal moduli at opposite
            // points.
            const double angle = k * Pi / kAngles;
            circle[k] = image.array.InterpolateReal(float(width / 2 + radius * width * std::cos(angle)),
                                                    float(height / 2 + radius * height * std::sin(angle)));
        }
        const float mean = std::accumulate(circle, circle + kAngles, 0.0f) / kAngles;
        std::for_each(circle, circle + kAngles, [mean](float &value) { value -= mean; });
    });
    return circles;
}

} // namespace

TRef<TImage> Convolve(const TImage &image, const TImage &spread, bool centred)
{
    const TArray spectrum = SpectrumOfSpread(image, spread, centred);
    return spectrum.count ? Weighted(image, spectrum, image.isComplex || spread.isComplex) : TRef<TImage>();
}

TRef<TImage> Deconvolve(const TImage &image, const TImage &spread, bool centred, float lambda)
{
    TArray spectrum = SpectrumOfSpread(image, spread, centred);
    if (!spectrum.count)
        return {};
    // What lies below is the rounding of other coefficients, and lambda may be 0.
    const double least = 1e-12 * double(spectrum.Max()) * spectrum.Max();
    ForEachElement(spectrum.count, [=, p = spectrum.Write()](qint64 i) {
        const double re = p[2 * i], im = p[2 * i + 1], power = re * re + im * im;
        // The weight makes the conjugate an inverse: 3 + 4i has power 25 and becomes 0.12 - 0.16i
        // with lambda 0, and the product of both is 1. With lambda 25 that product is only 0.5,
        // which damps weak coefficients most. A spectrum of zeros stays 0 instead of dividing by
        // 0.
        const double weight = power > least ? 1 / (power + lambda) : 0;
        p[2 * i] = float(re * weight);
        p[2 * i + 1] = float(-im * weight);
    });
    return Weighted(image, spectrum, image.isComplex || spread.isComplex);
}

TRef<TImage> CrossCorrelate(const TImage &first, const TImage &second)
{
    return CrossCorrelateRegion(first, second, nullptr, nullptr);
}

TRef<TImage> CrossCorrelateRegion(const TImage &first, const TImage &second, const IRect *ofFirst,
                                  const IRect *ofSecond)
{
    return CorrelateRegions(first, second, ofFirst, ofSecond, [](TArray &a, const TArray &b) {
        // Each by its own, as the products of bright images leave the range of floats.
        const double norms[] = {a.Norm(), b.Norm()}, size = std::sqrt(double(a.count));
        // An image of zeros gets scale 0, so the correlation is 0 everywhere rather than not a
        // number.
        const float scaleA = norms[0] > 0 ? float(size / norms[0]) : 0;
        const float scaleB = norms[1] > 0 ? float(size / norms[1]) : 0;
        ForEachElement(a.count, [=, p = a.Write(), q = b.Read()](qint64 i) {
            const float aRe = p[2 * i] * scaleA, aIm = p[2 * i + 1] * scaleA;
            const float bRe = q[2 * i] * scaleB, bIm = q[2 * i + 1] * scaleB;
            // The conjugate of the first times the second: 1 + 2i and 3 + 4i give 11 - 2i before
            // scaling. What lies 3 pixels further right in the second image therefore peaks 3
            // pixels right of the origin; swapping the factors would mirror the result.
            p[2 * i] = aRe * bRe + aIm * bIm;
            p[2 * i + 1] = aRe * bIm - aIm * bRe;
        });
    });
}

// A null region stands for the whole image. The callback gets two transforms of equal size and
// must leave its result in the first, which alone is transformed back.
TRef<TImage> CorrelateRegions(const TImage &first, const TImage &second, const IRect *ofFirst,
                              const IRect *ofSecond,
                              const std::function<void(TArray &first, const TArray &second)> &combine)
{
    const QRect wholes[] = {{0, 0, first.width, first.height}, {0, 0, second.width, second.height}};
    const QRect parts[] = {ofFirst ? ofFirst->ToRect() : wholes[0], ofSecond ? ofSecond->ToRect() : wholes[1]};
    if (parts[0].size() != parts[1].size()) {
        ShowMessage("Images need to have the same dimensions");
        return {};
    }
    if (!AreInRealSpace(first, second))
        return {};
    if (!wholes[0].contains(parts[0]) || !wholes[1].contains(parts[1])) {
        ShowMessage("The regions to correlate must lie inside their images");
        return {};
    }
    TArray a = ofFirst ? TArray(first.array, *ofFirst) : first.array;
    TArray b = ofSecond ? TArray(second.array, *ofSecond) : second.array;
    if (!Transform(a) || !Transform(b))
        return {};
    combine(a, b);
    a.IFFT(false, true);
    a.ShiftOrigin(1);
    a.fourierOrder = 0;
    a.ResetStatistics();
    auto correlation = TRef<TImage>::Adopt(new TImage(std::move(a), first.axisAngle));
    correlation->SetCalibration(first.samplingX, first.samplingY, first);
    CountFromMiddle(*correlation);
    return correlation;
}

void AutoCorrelate(TImage &image)
{
    image.array.AutoCorrelate();
    image.array.ShiftOrigin(1);
    image.array.fourierOrder = 0;
    image.logScale.reset();
    CountFromMiddle(image);
    // Comes last, when elements, origin and scale all fit together.
    image.ContentChanged();
}

double FindRotationBetweenImages(const TImage &first, const TImage &second)
{
    if (first.width != second.width || first.height != second.height) {
        ShowMessage("Images need to have the same dimensions");
        return 0;
    }
    // Either is empty when its transform fails; the loop below then adds nothing and the angle is
    // 0.
    const std::vector<float> a = CirclesOfSpectrum(first), b = CirclesOfSpectrum(second);
    std::vector<double> agreement(kAngles);
    ParallelItems(kAngles, [&](int shift) {
        for (size_t circle = 0; circle < std::min(a.size(), b.size()); circle += kAngles) {
            const auto p = a.begin() + circle, q = b.begin() + circle;
            // Turns the second circle by the shift, in two runs because it wraps. At shift 256,
            // elements 0 to 767 meet 256 to 1023, and 768 to 1023 meet 0 to 255.
            agreement[shift] += std::inner_product(p, p + kAngles - shift, q + shift, 0.0f)
                                + std::inner_product(p + kAngles - shift, p + kAngles, q, 0.0f);
        }
    });
    const auto best = std::max_element(agreement.begin(), agreement.end());
    if (!(*best > 0))
        return 0;
    const double angle = double(best - agreement.begin()) * 180 / kAngles;
    // Shift 256 is 45 degrees and shift 768 is 135, which also returns 45. The result lies between
    // 0 and 90, in steps of about 0.18, and doesn't tell the sense of the rotation.
    return angle > 90 ? 180 - angle : angle;
}
