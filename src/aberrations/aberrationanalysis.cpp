/*
 * Finds lens errors as a phase polynomial over the frequencies of a wave, by comparing a region of
 * it with an ideal model built from its own atom columns. The order of calls is FindDistances,
 * FitShapes, BuildIdealWave, Fit and then ApplyCorrections. Until they are applied, the errors
 * stay apart from the wave: mCurrent holds them, mMove holds the shift fitted with them, and
 * mRegionWave is cut again whenever either changes, so each pass of a fit sees what is left.
 * mMeasured sums up the findings and outlives ApplyCorrections. mSpectrum caches the transform of
 * mWave and has to be emptied whenever mWave is replaced.
 */
#include "aberrations/aberrationanalysis.h"

#include "core/elementwise.h"
#include "core/frequency.h"
#include "core/job.h"
#include "core/leastsquares.h"
#include "core/numbers.h"
#include "core/pixelloops.h"
#include "core/report.h"
#include "documents/image.h"
#include "exitwave/focusscan.h"
#include "exitwave/wave.h"
#include "processing/filters.h"

#include <cmath>

using TPixel = std::complex<float>;

// mMeasured is copied from mCurrent, which works because the class declares mCurrent first. The
// region starts as the whole wave.
TAberrationAnalysis::TAberrationAnalysis(const TImage &wave)
    : mFirstWave(wave.array), mWave(wave.array), mSampling(wave.samplingX, wave.samplingY),
      mCurrent(NewAberrationCells()), mMeasured(mCurrent)
{
    mRegion = {0, 0, mWave.width, mWave.height};
    TakeRegionWave();
}

// A coefficient c of a cell stands for the phase c·(λk)^(2i+j). The phases in the wave stay the
// same while λk changes for each pixel of the transform, so the coefficients have to make up for
// it. Doubling the sampling at the same voltage gives a ratio of 2, and a cell with i = 1, j = 0
// becomes 4 times as large.
void TAberrationAnalysis::SetScale(double sampling, double kV)
{
    // Taken before mSampling and mWavelength are overwritten below.
    const double oldAngle = mWavelength / mSampling.x; // of the same frequency of the picture
    mSampling = {sampling, sampling * mSampling.y / mSampling.x};
    mVoltage = kV;
    mWavelength = ElectronWavelength(kV);
    const double ratio = oldAngle * mSampling.x / mWavelength;
    for (std::vector<AberrationCell> *const cells : {&mCurrent, &mMeasured})
        for (AberrationCell &cell : *cells)
            cell.coefficient *= float(std::pow(ratio, 2 * cell.i + cell.j));
    // The power 2i + j is 1 for this cell, so the ratio enters once.
    mMove.coefficient *= float(ratio);
    TakeRegionWave(); // where it is cut off depends on the sampling
}

void TAberrationAnalysis::SetRegion(const IRect &region)
{
    mRegion = region;
    // Shapes and ideal wave belong to the pixels of the old region, so both go, and FindDistances
    // has to be called again before a fit.
    mShapes.reset();
    mIdealWave = TArray();
    TakeRegionWave();
}

// Looks for exact zeros, which is what the cells are reset to. mMove isn't asked.
bool TAberrationAnalysis::HasErrors() const
{
    return std::any_of(mCurrent.begin(), mCurrent.end(),
                       [](const AberrationCell &cell) { return cell.coefficient != 0.f; });
}

/// What isn't corrected keeps its highest frequencies.
void TAberrationAnalysis::TakeRegionWave()
{
    // The shift is taken out here together with the errors, which keeps the columns where the
    // shapes expect them. It goes into a copy, since CorrectedWave must leave it in.
    std::vector<AberrationCell> cells = mCurrent;
    cells.push_back(mMove);
    // The whole wave is corrected first and cut afterwards, so the borders of the region play no
    // part in the transform.
    mRegionWave = TArray(HasErrors() ? WaveWithout(cells) : mWave, mRegion);
}

TArray TAberrationAnalysis::CorrectedWave()
{
    return WaveWithout(mCurrent);
}

TArray TAberrationAnalysis::WaveWithout(const std::vector<AberrationCell> &cells)
{
    // The transform is made at the first need and kept, since each pass of a fit asks for it again
    // with other cells.
    if (!mSpectrum.count) {
        mSpectrum = mWave;
        mSpectrum.FFT();
    }
    // Works on a copy, as the errors are always removed from the untouched spectrum and never on
    // top of an earlier correction.
    TArray wave = mSpectrum;
    RemoveAberrations(wave, cells, mWavelength, mSampling);
    wave.IFFT(true, true);
    wave.ResetStatistics();
    return wave;
}

TRef<TImage> TAberrationAnalysis::ImageOf(const TArray &values) const
{
    auto image = TRef<TImage>::Adopt(new TImage(values));
    image->SetCalibration(mSampling.x, mSampling.y, kAngstrom);
    return image;
}

// --- the ideal wave

bool TAberrationAnalysis::FindDistances(const std::vector<TAtomColumn> &columns, int types, int reach)
{
    // Checked before anything is built, so a refusal leaves the earlier shapes in place.
    constexpr qint64 kMostUnknowns = 600;
    if (TShapeFunctions::UnknownCount(types, reach) > kMostUnknowns) {
        ShowMessage("The maximum distance is too large for the number of peak types");
        return false;
    }
    // The reach counts in pixel widths, but rows are pixel heights apart. With pixels twice as
    // high as wide, a reach of 20 covers 10 rows.
    const double pixelHeight = mSampling.y / mSampling.x, reachY = reach / pixelHeight;
    std::vector<TAtomColumn> near;
    // Columns outside the region still count when their shapes reach into it. The limits are
    // strict: one exactly a reach away from the outermost pixel is left out.
    std::copy_if(columns.begin(), columns.end(), std::back_inserter(near), [&](const TAtomColumn &column) {
        return column.x > -reach && column.x < mRegionWave.width - 1 + reach && column.y > -reachY
               && column.y < mRegionWave.height - 1 + reachY;
    });
    if (near.empty()) {
        ShowMessage("There is no peak of any type in the region");
        return false;
    }
    mShapes.emplace(mRegionWave.width, mRegionWave.height, pixelHeight, std::move(near), types, reach);
    return true;
}

bool TAberrationAnalysis::FitShapes()
{
    // The shapes are fitted to the region as corrected so far, so after a fit of the errors this
    // can be repeated for a better ideal wave.
    if (mShapes)
        mShapes->Fit(mRegionWave);
    return mShapes.has_value();
}

void TAberrationAnalysis::BuildIdealWave()
{
    if (mShapes)
        mIdealWave = mShapes->Model();
}

// --- the fit

namespace {

constexpr int kMostPasses = 5;

/// Sums of products for an equation at each frequency, weighted by how strong it is in both
/// waves: where there is only noise, phases say nothing.
struct TPhaseSums {
    std::vector<double> products, right;

    // A fresh sum has no elements. Resizing fills it with zeros, so it can take in its first part
    // like any other.
    void operator+=(const TPhaseSums &other)
    {
        products.resize(other.products.size());
        right.resize(other.right.size());
        std::transform(products.begin(), products.end(), other.products.begin(), products.begin(), std::plus<>());
        std::transform(right.begin(), right.end(), other.right.begin(), right.begin(), std::plus<>());
    }
};

/// The frequencies of a transform in units of the highest one, so that all powers are of one
/// size.
struct TFrequencies {
    TFrequencies(int width, int height, const DPoint &sampling)
        : width(width), height(height), stepX(1 / (width * sampling.x * kHighestFrequency)),
          stepY(1 / (height * sampling.y * kHighestFrequency))
    {
    }
    std::complex<double> At(int x, int y) const
    {
        // The two directions become real and imaginary part, so that powers of k carry the angle
        // as well as the size.
        return {PictureFrequencyAt(x, width) * stepX, PictureFrequencyAt(y, height) * stepY};
    }
    // std::norm is the squared length, so this is the open disc below the highest frequency. The
    // corners of the transform don't count.
    static bool Counts(const std::complex<double> &k) { return std::norm(k) < 1; }

    int width, height;
    double stepX, stepY;
};

} // namespace

bool TAberrationAnalysis::CanFit(const TFitOptions &options) const
{
    constexpr int kLeast = 15;
    // No ideal wave has been built for this region. This case returns without a message of its
    // own.
    if (mIdealWave.count != mRegionWave.count)
        return false;
    const TFrequencies frequencies(mRegion.Width(), mRegion.Height(), mSampling);
    int count = 0;
    // Stops after the first row that brings the count above kLeast, so at least 16 frequencies are
    // needed, and the count isn't the total.
    for (int y = 0; y < frequencies.height && count <= kLeast; ++y)
        for (int x = 0; x < frequencies.width; ++x)
            count += TFrequencies::Counts(frequencies.At(x, y));
    if (count <= kLeast)
        ShowMessage("There are not sufficient data points in the spiral to continue");
    else if (std::count(options.terms.begin(), options.terms.end(), true) == 0)
        ShowMessage("Please select a specific Aberration to test");
    else
        return true;
    return false;
}

// Both waves have to go through this with the same options, so that filter and mask shape them
// alike and the phases can be compared.
TArray TAberrationAnalysis::FilteredSpectrum(const TArray &wave, const TFitOptions &options) const
{
    constexpr int kOrder = 8, kEdge = 8;
    const TRef<TImage> image = ImageOf(wave);
    if (options.isSmoothed)
        ApplyButterworthFilter(*image, float(kHighestFrequency), kOrder);
    if (options.mask == TFitOptions::kCosineMask)
        image->Mask(0, 0, 0);
    else if (options.mask == TFitOptions::kCircularMask)
        ApplyAnnularMask(*image, 0, float(std::max(std::min(wave.width, wave.height) / 2 - kEdge, 1)), kEdge, false,
                         false);
    TArray spectrum = image->array;
    spectrum.FFT();
    return spectrum;
}

bool TAberrationAnalysis::Fit(const TFitOptions &options)
{
    const TJobGuard job;
    if (!job)
        return false;
    if (!CanFit(options)) {
        WriteToLog("Error occured in the fitting routine\n");
        return false;
    }
    const auto progress = NewLateProgressReporter("Solving for Aberration Coefficients. This might take a while");
    // The ideal wave doesn't change during the passes, so one transform serves them all.
    const TArray idealSpectrum = FilteredSpectrum(mIdealWave, options);
    std::vector<AberrationCell> before = mCurrent;
    // Set only once the fit may start, so a refused one leaves the list of terms for Coefficients
    // and Sizes as it was.
    mFitted = options.terms;
    for (int pass = 0; pass < kMostPasses; ++pass) {
        // Cancelling takes effect between passes. By then AddChange has counted the last one, so
        // mCurrent and mMeasured agree.
        if (progress->Report(float(pass) / kMostPasses, "No Time estimate available. Be patient or Cancel")) {
            WriteToLog("User Terminated the algorithm!\n");
            return false;
        }
        FitOnce(idealSpectrum, options);
        const double change = AddChange(before);
        WriteToLog(QString::asprintf("Relative Change in Aberrations = %.2f Percent\n", change));
        // Reaching kMostPasses without getting below 1 percent is still a success.
        if (change < 1)
            break;
    }
    return true;
}

/// Adds to the errors what the phases still differ by.
void TAberrationAnalysis::FitOnce(const TArray &idealSpectrum, const TFitOptions &options)
{
    // Coma also moves the columns, and the peaks with them. Without a shift among the terms,
    // that move would pass for less coma, and without taking it out the next fit would find more.
    std::vector<std::pair<int, int>> cells{{mMove.i, mMove.j}};
    for (std::size_t i = 0; i < AberrationTerms.size(); ++i)
        if (options.terms[i])
            cells.emplace_back(AberrationTerms[i].i, AberrationTerms[i].j);
    // Each cell has two unknowns, the real and the imaginary part. Two terms and the shift make 6.
    const std::size_t count = 2 * cells.size();

    const TArray spectrum = FilteredSpectrum(mRegionWave, options);
    const int width = spectrum.width, height = spectrum.height;
    const auto *const wave = Elements(spectrum);
    const auto *const ideal = Elements(idealSpectrum);
    const TFrequencies frequencies(width, height, mSampling);
    TArray phases;
    if (options.showsPhases)
        phases = TArray(width, height, TArray::kReal);
    float *const shown = options.showsPhases ? phases.Write() : nullptr;

    const auto sums = GatherParts<TPhaseSums>(height, RowsPerPiece(width), [&](qint64 begin, qint64 end) {
        TPhaseSums part{std::vector<double>(count * count), std::vector<double>(count)};
        std::vector<double> factors(count);
        for (int y = int(begin); y < int(end); ++y)
            for (int x = 0; x < width; ++x) {
                const std::complex<double> k = frequencies.At(x, y);
                if (!TFrequencies::Counts(k))
                    continue;
                const qint64 i = qint64(y) * width + x;
                // The argument of this product is the phase of the wave less that of the ideal
                // one, and its size is the product of both strengths.
                const TPixel both = wave[i] * std::conj(ideal[i]);
                // std::arg gives values from −π to π, so differences are known only up to whole
                // turns.
                const double phase = std::arg(both), weight = std::abs(both);
                if (shown) {
                    // Puts the frequency zero in the middle: with a width of 8, x = 0 goes to
                    // column 4 and x = 6 to column 2. Each frequency has its own pixel, so the
                    // parts never write to the same one.
                    const int column = WrappedIndex(x + width / 2, width), row = WrappedIndex(y + height / 2, height);
                    shown[qint64(row) * width + column] = float(phase);
                }
                const TFrequencyPowers powers(k);
                for (std::size_t n = 0; n < cells.size(); ++n) {
                    const std::complex<double> power = powers(cells[n].first, cells[n].second);
                    // The model is phase = Σ (Re c · Re p + Im c · Im p), so both parts of a power
                    // p are factors of their own.
                    factors[2 * n] = power.real();
                    factors[2 * n + 1] = power.imag();
                }
                for (std::size_t row = 0; row < count; ++row) {
                    const double weighted = weight * factors[row];
                    part.right[row] += weighted * phase;
                    double *const line = part.products.data() + row * count;
                    const double *const others = factors.data();
                    // The matrix is symmetric, so only the lower half is summed. The upper half is
                    // mirrored from it below.
                    for (std::size_t column = 0; column <= row; ++column)
                        line[column] += weighted * others[column];
                }
            }
        return part;
    });
    const int unknowns = int(count);
    Matrix products(unknowns, unknowns);
    Vector right(unknowns);
    right.data = sums.right;
    for (std::size_t row = 0; row < count; ++row)
        for (std::size_t column = 0; column < count; ++column)
            products.data[row * count + column] = sums.products[std::max(row, column) * count + std::min(row, column)];
    const Vector solution = SolveLeastSquares(products, right);

    std::size_t next = 0;
    // Reads the solution in the order in which the cells were listed: the shift first, then the
    // chosen terms. Both loops over the terms must keep that order.
    const auto add = [&](AberrationCell &cell) {
        // The fit used k in units of the highest frequency, while coefficients belong to λk.
        // Dividing by (λ · highest)^(2i+j) converts between them.
        const double scale = std::pow(mWavelength * kHighestFrequency, 2 * cell.i + cell.j);
        cell.coefficient += TPixel(float(solution.data[next] / scale), float(solution.data[next + 1] / scale));
        next += 2;
    };
    add(mMove);
    QString log;
    for (std::size_t i = 0; i < AberrationTerms.size(); ++i) {
        const TAberrationTerm &term = AberrationTerms[i];
        if (!options.terms[i])
            continue;
        add(mCurrent[i]);
        const bool isAstigmatism = i < 2;
        log += Line(term.passName, isAstigmatism ? "Angstrom" : "A", " degrees\n", term.passFactor, mCurrent[i]);
    }
    WriteToLog(log);
    // The next pass has to see the wave without what was just found. It then measures only the
    // rest, which is why coefficients are added to.
    TakeRegionWave();
    if (options.showsPhases) {
        const auto image = TRef<TImage>::Adopt(new TImage(phases));
        image->SetName("Phase Difference Image");
        image->Show();
    }
}

/// Counts what the last pass has found, and gives its part of the errors in percent.
double TAberrationAnalysis::AddChange(std::vector<AberrationCell> &before)
{
    constexpr float kLeast = 1e-4f;
    double change = 0;
    for (std::size_t i = 0; i < mCurrent.size(); ++i) {
        const TPixel now = mCurrent[i].coefficient, difference = now - before[i].coefficient;
        // Also keeps the division below from meeting a zero.
        if (std::abs(now) <= kLeast)
            continue;
        mMeasured[i].coefficient += difference;
        // The parts are added up, not averaged: a term going from 90 to 100 gives 10 percent, and
        // two such terms give 20. A term that was zero before gives 100, so a pass that finds a
        // new one is never the last by this measure.
        change += double(std::abs(difference)) / double(std::abs(now));
    }
    before = mCurrent;
    return 100 * change;
}

// --- what was found

double TAberrationAnalysis::Size(double factor, const AberrationCell &cell) const
{
    // A focus f gives the phase π·λ·f·k², which equals c·(λk)², so f = c·λ/π. The factor adapts
    // this to the other terms. With λ = 0.02 Å, c = 157 and a factor of 1, the result is 1 Å.
    return factor * mWavelength / Pi * double(std::abs(cell.coefficient));
}

QString TAberrationAnalysis::Line(const char *name, const char *unit, const char *degrees, double factor,
                                  const AberrationCell &cell) const
{
    return QString::asprintf("%s = %.0f %s at %.1f%s", name, Size(factor, cell), unit,
                             double(std::arg(cell.coefficient)) * DegreesPerRadian, degrees);
}

QStringList TAberrationAnalysis::Coefficients() const
{
    QStringList lines;
    for (std::size_t i = 0; i < AberrationTerms.size(); ++i) {
        if (!mFitted[i])
            continue;
        // These come from mCurrent, so they read zero once the corrections have been applied,
        // while Sizes keeps its values.
        const TPixel value = mCurrent[i].coefficient;
        lines << QString("%1x = %2").arg(AberrationTerms[i].label).arg(double(value.real()), 0, 'g', 6)
              << QString("%1y = %2").arg(AberrationTerms[i].label).arg(double(value.imag()), 0, 'g', 6);
    }
    return lines;
}

QStringList TAberrationAnalysis::Sizes() const
{
    QStringList lines;
    for (std::size_t i = 0; i < AberrationTerms.size(); ++i)
        if (mFitted[i])
            lines << Line(AberrationTerms[i].name, "A", "°", AberrationTerms[i].factor, mMeasured[i]);
    return lines;
}

QString TAberrationAnalysis::Report() const
{
    QString text = "\n\n --------------- Aberration Coefficients ----------------\n";
    for (std::size_t i = 0; i < AberrationTerms.size(); ++i)
        text += Line(AberrationTerms[i].printedName, "A", " Deg.\n", AberrationTerms[i].factor, mMeasured[i]);
    // There angles are counter-clockwise, and errors delay the wave.
    return text + "Aberration Correction takes an n-fold error at (180 - angle) / n degrees, coma at 180 - angle\n";
}

// A normalised product of the two spectra. The first element of each transform is the mean and is
// set to zero. When either wave is constant, nothing remains and the result is 0.
double TAberrationAnalysis::Likeness() const
{
    // Backgrounds are always alike.
    TArray wave = mRegionWave, ideal = mIdealWave;
    for (TArray *const array : {&wave, &ideal}) {
        array->FFT();
        *Elements(*array) = 0;
    }
    const double own = wave.DotProduct(wave) * ideal.DotProduct(ideal);
    return own > 0 ? wave.DotProduct(ideal) / std::sqrt(own) : 0;
}

DPoint TAberrationAnalysis::ApplyCorrections()
{
    // Has to be asked before mCurrent is cleared, or the errors just applied wouldn't count.
    mIsCorrected = IsRegionCorrected();
    // Uses only mCurrent, so the shift that came with the errors stays in the wave, and the caller
    // has to move the columns by the result.
    mWave = CorrectedWave();
    mSpectrum = TArray();
    mCurrent = NewAberrationCells();
    // A shift by r changes the phase of the frequency k by −2πk·r.
    const TPixel move = std::exchange(mMove.coefficient, 0) * float(-mWavelength / TwoPi);
    TakeRegionWave();
    return {double(move.real()) / mSampling.x, double(move.imag()) / mSampling.y};
}

void TAberrationAnalysis::Reset()
{
    mWave = mFirstWave;
    mIsCorrected = false;
    mSpectrum = TArray();
    mCurrent = mMeasured = NewAberrationCells();
    mMove.coefficient = 0;
    mFitted = {};
    // Comes last, because it cuts the region from the wave and the errors set above. It also drops
    // the shapes and the ideal wave. The scale is kept.
    SetRegion(mRegion);
}

// --- the focus

std::vector<double> TAberrationAnalysis::ScanFocus(float from, int count)
{
    constexpr int kMostSide = 256;
    // Half the side is rounded down, so the square is even and fits in: a wave of 101 by 300 gives
    // a half of 50 and a square of 100.
    const int half = std::min({mWave.width, mWave.height, kMostSide}) / 2;
    const int x = mWave.width / 2, y = mWave.height / 2;
    const TRef<TImage> middle = ImageOf(TArray(CorrectedWave(), {x - half, y - half, x + half, y + half}));
    return ::ScanFocus(*middle, from, count, float(mVoltage));
}

// Works on a corrected copy; neither mWave nor the measured errors change.
TArray TAberrationAnalysis::WaveAtFocus(float change)
{
    const TRef<TImage> wave = ImageOf(CorrectedWave());
    ShiftWaveFocus(*wave, change, float(mVoltage), float(mSampling.x), float(mSampling.y));
    return wave->array;
}
