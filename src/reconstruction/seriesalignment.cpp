#include "reconstruction/preparation.h"

#include "core/elementwise.h"
#include "core/frequency.h"
#include "core/kernelmatrix.h"
#include "core/leastsquares.h"
#include "core/numbers.h"
#include "core/report.h"
#include "documents/image.h"
#include "documents/reconstructionsetup.h"
#include "exitwave/wave.h"
#include "reconstruction/alignment.h"
#include "reconstruction/contrast.h"
#include "reconstruction/correlation.h"
#include "reconstruction/passband.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

/// What images that lie upon each other tell of a specimen. At each frequency an image is
/// a · A + b · P: A is the contrast of absorption, P that of phase, and a and b, cosine and sine
/// of the lens at its focus, are how much of them it shows.
class TPlacedImages {
public:
    /// With the variances that the error of an image and the contrast have at each frequency.
    TPlacedImages(const TArray &error, const TArray &contrast)
        : mError(error), mA2(error), mAB(error.width, error.height, TArray::kReal),
          mAI(error.width, error.height, TArray::kComplex), mBI(mAI)
    {
        mA2 /= contrast;
        mB2 = mA2;
    }

    void Put(const TArray &spectrum, const TArray &transfer, float weight)
    {
        ForEachElement(spectrum.count, [=, lens = Elements(transfer), image = Elements(spectrum), a2 = mA2.Write(),
                                        b2 = mB2.Write(), ab = mAB.Write(), ai = Elements(mAI),
                                        bi = Elements(mBI)](qint64 i) {
            const float a = lens[i].real(), b = lens[i].imag();
            a2[i] += weight * a * a;
            b2[i] += weight * b * b;
            ab[i] += weight * a * b;
            ai[i] += weight * a * image[i];
            bi[i] += weight * b * image[i];
        });
    }

    /// What another image should show, and by which variance it may differ from that.
    struct TExpected {
        TArray spectrum, variance;
    };
    TExpected Expected(const TArray &transfer, float weight) const
    {
        TExpected result{TArray::Unfilled(mA2.width, mA2.height, TArray::kComplex), mError};
        ForEachElement(mA2.count, [=, to = Elements(result.spectrum), variance = result.variance.Write(),
                                   lens = Elements(transfer), a2 = mA2.Read(), b2 = mB2.Read(), ab = mAB.Read(),
                                   ai = Elements(mAI), bi = Elements(mBI)](qint64 i) {
            const float a = lens[i].real(), b = lens[i].imag(), determinant = a2[i] * b2[i] - ab[i] * ab[i];
            const float ofA = (a * b2[i] - b * ab[i]) / determinant, ofP = (b * a2[i] - a * ab[i]) / determinant;
            to[i] = ofA * ai[i] + ofP * bi[i];
            variance[i] *= 1 / weight + a * ofA + b * ofP;
        });
        return result;
    }

private:
    TArray mError;
    TArray mA2, mB2, mAB, mAI, mBI; ///< sums of products
};

bool IsStopped()
{
    ProcessEvents();
    return bool(StopFlag);
}

using TShifts = std::vector<DPoint>;

/// Calls visit(x, y) for each way up to the reach.
template<typename TVisit>
void ForWays(int reach, const TVisit &visit)
{
    for (int y = -reach; y <= reach; ++y)
        for (int x = -reach; x <= reach; ++x)
            visit(x, y);
}

constexpr int kBeamReach = 2;
using TBeamWaves = float[2 * kBeamReach + 1]; ///< along one axis, around the zero frequency

/// Takes out of a transform what it has in common with that of a beam.
void SubtractWaves(TArray &spectrum, const TBeamWaves &across, const TBeamWaves &down)
{
    const auto beamAt = [&](int x, int y) { return across[x + kBeamReach] * down[y + kBeamReach]; };
    float common[2] = {}, squares = 0;
    ForWays(kBeamReach, [&](int x, int y) {
        const float beam = beamAt(x, y), *const wave = spectrum.ElementPtrWrapped(x, y);
        common[0] += beam * wave[0];
        common[1] += beam * wave[1];
        squares += beam * beam;
    });
    ForWays(kBeamReach, [&](int x, int y) {
        const float share = beamAt(x, y) / squares;
        float *const wave = spectrum.ElementPtrWrapped(x, y);
        wave[0] -= share * common[0];
        wave[1] -= share * common[1];
    });
}

/// The transform of an image that falls to 0 at its edges, by the squares of sines. Else the strong waves of a
/// crystal, cut off there, would spread over all others and stand still. So would a beam, even or brighter at one
/// side, which is taken out.
TArray Faded(TArray spectrum)
{
    KernelMatrix waves(3, 3);
    waves.weights = {1 / 6.f, -1 / 3.f, 1 / 6.f, -1 / 3.f, 2 / 3.f, -1 / 3.f, 1 / 6.f, -1 / 3.f, 1 / 6.f};
    spectrum.Convolve(waves);
    constexpr TBeamWaves kEven = {0, -1, 2, -1, 0}, kSloping = {1, -2, 0, 2, -1};
    SubtractWaves(spectrum, kEven, kEven);
    SubtractWaves(spectrum, kSloping, kEven);
    SubtractWaves(spectrum, kEven, kSloping);
    return spectrum;
}

/// At each frequency the median of all that lie as far from the middle: the strong waves of a crystal are few.
TArray UsualAround(const TArray &values)
{
    constexpr int kRings = 16; // up to the middle of an edge
    const auto ringOf = [width = values.width, height = values.height](int i) {
        const double x = FrequencyAt(i % width, width), y = FrequencyAt(i / width, height);
        return size_t(2 * kRings * std::hypot(x / width, y / height));
    };
    std::vector<float> rings[2 * kRings];
    for (int i = 0; i < values.count; ++i)
        rings[ringOf(i)].push_back(values.Read()[i]);
    for (std::vector<float> &ring : rings)
        std::nth_element(ring.begin(), ring.begin() + qint64(ring.size() / 2), ring.end());
    TArray result = TArray::Unfilled(values.width, values.height, TArray::kReal);
    float *const to = result.Write();
    for (int i = 0; i < values.count; ++i) {
        const std::vector<float> &ring = rings[ringOf(i)];
        to[i] = ring[ring.size() / 2];
    }
    return result;
}

/// Each frequency with its neighbours.
TArray Smoothed(TArray values)
{
    KernelMatrix mean(3, 3);
    std::fill(mean.weights.begin(), mean.weights.end(), 1 / 9.f);
    values.Convolve(mean);
    return values;
}

/// How much waves of these variances add at each frequency by interfering with each other.
TArray Interference(TArray variances)
{
    variances.FFT();
    variances.Square();
    variances.IFFT(false, true);
    variances.Abs();
    return variances;
}

/// The real part of the sum of products with conjugates.
double Product(const TArray &a, const TArray &b)
{
    return GatherParts<double>(a.count, kElementsPerPiece,
                               [x = Elements(a), y = Elements(b)](qint64 begin, qint64 end) {
                                   double sum = 0;
                                   for (qint64 i = begin; i < end; ++i)
                                       sum += double(x[i].real()) * y[i].real() + double(x[i].imag()) * y[i].imag();
                                   return sum;
                               });
}

/// The way to the highest value. Longer ones cost more, since specimens drift steadily but for
/// some jumps. Far away, images that fade out also have less in common, which is made up for.
DPoint WayToTop(const TArray &values, int reach)
{
    constexpr double kCost = 20, kUsual = 4; // squared pixels
    constexpr double kOfShared = 0.3; // counts: whole, it would make noise win far away
    const auto shared = [reach](int size) {
        std::vector<double> shares;
        for (int way = 0; way <= reach; ++way)
            shares.push_back(std::pow((2 + std::cos(TwoPi * way / size)) / 3, kOfShared));
        return shares;
    };
    const std::vector<double> across = shared(values.width), down = shared(values.height);
    DPoint top(0, 0);
    double most = double(values.ValueAt(0, 0));
    ForWays(reach, [&](int x, int y) {
        double value =
            double(*values.ElementPtrWrapped(x, y)) / (across[size_t(std::abs(x))] * down[size_t(std::abs(y))]);
        if (value <= most)
            return;
        value -= kCost * std::log1p((x * x + y * y) / kUsual);
        if (value > most) {
            most = value;
            top = DPoint(x, y);
        }
    });
    return top;
}

/// Between its neighbours, or where they lead.
DPoint OnPath(size_t i, const TShifts &shifts)
{
    const size_t last = shifts.size() - 1;
    if (last < 2)
        return shifts[i];
    return i == 0      ? 2 * shifts[1] - shifts[2]
           : i == last ? 2 * shifts[last - 1] - shifts[last - 2]
                       : 0.5 * (shifts[i - 1] + shifts[i + 1]);
}

/// Finds where the images of a series lie, by what the others let expect of each.
class TSeriesPlacer {
public:
    TSeriesPlacer(const std::vector<TRef<TImage>> &images, const TReconstructionSetup &setup,
                  const std::vector<float> &foci, int method, const IRect *region)
        : mMethod(method), mImages(images.size())
    {
        IRect area = region ? Around(*region, *images[0]) : IRect(0, 0, images[0]->width, images[0]->height);
        mWidth = QuickSize(area.Width(), -1);
        mHeight = QuickSize(area.Height(), -1);
        area = {area.left, area.top, area.left + mWidth, area.top + mHeight};
        TMicroscope microscope = setup.microscope.InAngstrom();
        microscope.focusSpread = microscope.convergence = 0; // where little is transferred, little is known
        microscope.aperture = std::min(microscope.aperture, setup.phaseCorrelationCutoff);
        mBand = TPassBand(microscope, mWidth, mHeight, double(setup.sampling));
        ParallelItems(int(images.size()), [&](int i) {
            TArray spectrum(images[size_t(i)]->array, area);
            SubtractBeam(spectrum);
            spectrum *= float(1 / std::sqrt(double(spectrum.count)));
            spectrum.FFT();
            spectrum = mBand.PartOf(spectrum);
            const float usual = Faded(spectrum).Median(false);
            TMicroscope atFocus = microscope;
            atFocus.startFocus = foci[size_t(i)];
            const TArray transfer = TransferFunction(atFocus, mWidth, mHeight, setup.sampling, setup.sampling);
            mImages[size_t(i)] = {spectrum, mBand.PartOf(transfer), 1 / (usual * usual + 1e-12f)};
        });
        for (const TSpectra &image : mImages)
            mWeights += image.weight;
        FindVariances();
    }

    /// One image after the other, and then each between its neighbours.
    TShifts Place() const
    {
        TShifts shifts(1);
        for (size_t i = 1; i < mImages.size() && !IsStopped(); ++i)
            shifts.push_back(Likeliest(i, shifts, i > 1 ? 2 * shifts[i - 1] - shifts[i - 2] : shifts[0]));
        for (size_t i = 0; i < shifts.size() && !IsStopped(); ++i)
            shifts[i] = Likeliest(i, shifts, OnPath(i, shifts));
        shifts.resize(mImages.size()); // also when stopped
        return shifts;
    }

    double Likelihood(const TShifts &shifts) const
    {
        double sum = 0;
        for (size_t i = 0; i < shifts.size() && !IsStopped(); ++i)
            sum += double(LikelihoodAround(shifts[i], i, shifts).at.ValueAt(0, 0));
        return sum;
    }

    /// To parts of a pixel, as the method has it. The log tells where the images lie.
    void Refine(TShifts &shifts) const
    {
        int repeated = 0;
        for (size_t i = 0; i < shifts.size() && !IsStopped(); ++i) {
            const TLikelihood likelihood = LikelihoodAround(shifts[i], i, shifts);
            repeated += IsRepeated(likelihood.at);
            if (likelihood.IsTold())
                shifts[i] = Exactly(i, shifts, shifts[i]);
            else
                WriteToLog(QString("Nothing tells where image # %1 lies. Its shift is a guess\n").arg(i + 1));
            LogShift(mMethod, int(i), shifts[i] - shifts[0]);
        }
        if (3 * repeated >= int(shifts.size()))
            WriteToLog("The specimen looks the same elsewhere, as a crystal does some periods further on. The shifts "
                       "may be wrong by whole periods\n");
    }

private:
    enum TFading { kWhole, kFaded };
    static constexpr double kLeastShare = 0.45; ///< of what the others let expect of an image

    struct TSpectra {
        TArray image, transfer; ///< within the pass band
        float weight = 0;       ///< an image that shows far more than others is mostly noise
    };

    struct TLikelihood {
        TArray at;           ///< each way from a place
        double expected = 0; ///< of an image that shows what the others do

        bool IsTold(const DPoint &way = {}) const
        {
            return double(*at.ElementPtrWrapped(RoundToInt(way.x), RoundToInt(way.y))) > kLeastShare * expected;
        }
    };

    /// With a quarter of its sides, since images drift.
    static IRect Around(const IRect &region, const TImage &image)
    {
        const int x = region.Width() / 4, y = region.Height() / 4;
        return {std::max(region.left - x, 0), std::max(region.top - y, 0), std::min(region.right + x, image.width),
                std::min(region.bottom + y, image.height)};
    }

    TArray NewValues() const { return {mImages[0].image.width, mImages[0].image.height, TArray::kReal}; }

    /// The variance of an image at each frequency.
    TArray MeanPower() const
    {
        TArray power = NewValues();
        for (const TSpectra &image : mImages) {
            TArray own = Faded(image.image);
            own.ToIntensity(false);
            own *= image.weight;
            power += own;
        }
        power *= 1 / mWeights;
        return Smoothed(power);
    }

    /// How much each image has in common with the next one, or with that turned upside down: between 0 and 1.
    TArray SharedByNeighbours(bool areTurned) const
    {
        TArray common = NewValues(), all = common, before = Faded(mImages[0].image);
        for (size_t i = 1; i < mImages.size(); ++i) {
            const TArray next = Faded(mImages[i].image);
            TArray products = std::exchange(before, next);
            if (!areTurned)
                products.Conjugate();
            products *= next;
            products *= std::sqrt(mImages[i - 1].weight * mImages[i].weight);
            TArray moduli = products;
            moduli.ToModulus(false);
            all += Smoothed(moduli);
            products = Smoothed(products);
            products.ToModulus(false);
            common += products;
        }
        all += 1e-6f; // where images show nothing
        common /= all;
        return common;
    }

    /// Of contrast, and of what images show beside it: noise, waves that interfere with each other, and a little
    /// that nobody knows. Cameras give each frequency its own noise, which neighbours have in common only by chance:
    /// as much as with each other turned upside down.
    void FindVariances()
    {
        constexpr float kLeast = 0.001f, kUnknown = 0.005f, kInterference = 0.5f;
        constexpr float kAnywhere = 1e-4f; // else images without noise would go by what their edges cut off
        const float clearly = 1 + 3 / std::max(float(mImages.size()) - 1, 1.f);
        const TArray power = MeanPower(), usual = UsualAround(power), shared = UsualAround(SharedByNeighbours(false));
        const float byChance = SharedByNeighbours(true).Median(false);
        mContrast = mError = power;
        ForEachElement(power.count, [=, contrast = mContrast.Write(), error = mError.Write(), all = power.Read(),
                                     usual = usual.Read(), shared = shared.Read()](qint64 i) {
            const float noise = usual[i] * std::clamp((1 - shared[i]) / (1 - byChance), kLeast, 1.f);
            contrast[i] = std::max(all[i] - clearly * usual[i], 0.f) + usual[i] - (1 - kLeast) * noise;
            error[i] = noise + kUnknown * contrast[i];
        });
        mError += kAnywhere * float(mContrast.Mean());
        mError += TArray::Multiply(kInterference / (float(mWidth) * float(mHeight)), Interference(mContrast));
    }

    float WeightOf(size_t image) const { return float(mImages.size()) * mImages[image].weight / mWeights; }

    /// What those that have been placed let expect of an image at a place. The nearer their focus, the more
    /// they have in common with it.
    TPlacedImages::TExpected Expected(size_t image, const TShifts &shifts, const DPoint &place, TFading fading) const
    {
        constexpr float kNext = 0.85f;
        constexpr int kFar = 16; // beyond that, little is left
        TPlacedImages others(mError, mContrast);
        for (size_t i = 0; i < shifts.size(); ++i) {
            const int steps = std::abs(int(i) - int(image));
            if (steps == 0 || steps > kFar)
                continue;
            TArray spectrum = mImages[i].image;
            const DPoint way = shifts[i] - place;
            MoveSpectrum(spectrum, {way.x * spectrum.width / mWidth, way.y * spectrum.height / mHeight});
            others.Put(fading == kFaded ? Faded(spectrum) : spectrum, mImages[i].transfer,
                       WeightOf(i) * std::pow(kNext, float(steps - 1)));
        }
        return others.Expected(mImages[image].transfer, WeightOf(image));
    }

    /// With an image, for each way that this may lie further on.
    TArray Correlation(TArray expected, const TArray &image) const
    {
        expected.Conjugate();
        expected *= image;
        TArray result = mBand.Whole(expected);
        result.IFFT(false, false);
        return result;
    }

    TLikelihood LikelihoodAround(const DPoint &place, size_t image, const TShifts &shifts) const
    {
        const auto [expected, variance] = Expected(image, shifts, place, kFaded);
        TArray weighted = expected;
        weighted /= variance;
        return {Correlation(weighted, Faded(mImages[image].image)), weighted.DotProduct(expected)};
    }

    /// Where an image near a place lies, to parts of a pixel: by how it differs from what is expected there. Of large
    /// smooth objects, the top of a correlation would tell little.
    DPoint Exactly(size_t image, const TShifts &shifts, const DPoint &place) const
    {
        auto [expected, variance] = Expected(image, shifts, place, kWhole);
        variance.Pow(mMethod == kPhaseCorrelation ? 0.55f : 0.4f); // the strong waves count less
        TArray weighted = expected;
        weighted /= variance;
        const TArray faded = Faded(expected);
        TArray rest = Faded(mImages[image].image);
        const double strength = Product(weighted, rest) / Product(weighted, faded);
        rest *= float(1 / std::max(strength, kLeastShare));
        rest -= faded;
        const TArray byX = ByPixel(weighted, {1, 0}), byY = ByPixel(weighted, {0, 1});
        const TArray fadedByY = Faded(ByPixel(expected, {0, 1}));
        TPlaneProducts products;
        products.xx = Product(byX, Faded(ByPixel(expected, {1, 0})));
        products.xy = Product(byX, fadedByY);
        products.yy = Product(byY, fadedByY);
        products.right = {Product(byX, rest), Product(byY, rest)};
        constexpr double kLeastAcross = 0.01; // a lattice plane tells nothing along itself
        return place + products.Solution(kLeastAcross);
    }

    /// How an image changes with each pixel that it moves along a way, from the one before to the next.
    TArray ByPixel(TArray image, const DPoint &way) const
    {
        const auto along = [](int count, int size, double way) {
            std::vector<float> changes;
            for (int i = 0; i < count; ++i)
                changes.push_back(float(-std::sin(TwoPi * way * FrequencyAt(i, count) / size)));
            return changes;
        };
        const std::vector<float> columns = along(image.width, mWidth, way.x),
                                 rows = along(image.height, mHeight, way.y);
        ChangeSpectrum(image, [x = columns.data(), y = rows.data()](TElement wave, int column, int row) {
            return TElement(0, x[column] + y[row]) * wave;
        });
        return image;
    }

    int Far() const { return std::min(mWidth, mHeight) / 4; }

    /// An image that tells nothing stays on the path.
    DPoint Likeliest(size_t image, const TShifts &shifts, const DPoint &path) const
    {
        const TLikelihood likelihood = LikelihoodAround(path, image, shifts);
        const DPoint way = WayToTop(likelihood.at, Far());
        return likelihood.IsTold(way) ? Exactly(image, shifts, path + way) : path;
    }

    /// Whether an image may lie elsewhere as well.
    bool IsRepeated(const TArray &likelihood) const
    {
        constexpr float kAsGood = 0.9f;
        constexpr int kPeak = 5; // pixels
        const float least = kAsGood * likelihood.ValueAt(0, 0);
        bool isRepeated = false;
        ForWays(Far(), [&](int x, int y) {
            const float value = *likelihood.ElementPtrWrapped(x, y);
            bool isTop = value > least && std::hypot(x, y) > kPeak;
            for (int i = 0; i < 9 && isTop; ++i)
                isTop = value >= *likelihood.ElementPtrWrapped(x + i % 3 - 1, y + i / 3 - 1);
            isRepeated |= isTop;
        });
        return isRepeated;
    }

    const int mMethod;
    std::vector<TSpectra> mImages;
    int mWidth = 0, mHeight = 0;
    TPassBand mBand;
    TArray mContrast, mError; ///< variances at each frequency
    float mWeights = 0;       ///< of all images
};

/// Known shifts may have been corrected by hand, or come from a run that went wrong. They stay unless
/// new ones explain more, by half of what a single image shows.
TShifts Placed(const TSeriesPlacer &placer, const TShifts &known)
{
    TShifts anew = placer.Place();
    if (known.size() != anew.size())
        return anew;
    if (placer.Likelihood(known) >= (1 - 0.5 / double(known.size())) * placer.Likelihood(anew))
        return known;
    WriteToLog("Previous shifts don't fit the images. New ones are taken\n");
    return anew;
}

} // namespace

std::vector<DPoint> AlignSeries(const std::vector<TRef<TImage>> &images, TReconstructionSetup &setup,
                                const std::vector<float> &foci, int method, const IRect *region)
{
    WriteToLog(setup.imageShiftTable.size() == images.size()
                   ? "\nInitial Alignment of Images (Pass One) Using Previous shifts ...\n"
                   : "\nInitial Alignment of Images (Pass One) ...\n");
    const TSeriesPlacer placer(images, setup, foci, method, region);
    std::vector<DPoint> shifts = Placed(placer, setup.imageShiftTable);
    WriteToLog("\nInitial Alignment of Images (Pass Two) ...\n\n");
    placer.Refine(shifts);
    if (StopFlag)
        return shifts; // which would mislead the next run
    for (size_t i = images.size(); i-- > 0;) {
        shifts[i] = shifts[i] - shifts[0];
        if (setup.integerPixelShifts)
            shifts[i] = DPoint(RoundToInt(shifts[i].x), RoundToInt(shifts[i].y));
    }
    for (size_t i = 0; i < images.size(); ++i)
        WriteToLog(QString("Total Initial Shift of image # %1 is (%2 , %3) pixels\n")
                       .arg(QString::number(i + 1), ShiftText(shifts[i].x), ShiftText(shifts[i].y)));
    setup.imageShiftTable = shifts;
    return shifts;
}
