/*
 * Computes waves at another focus: a wave is transformed, each frequency turned by a phase that
 * grows with focus and k², and the result transformed back. PutShifted does the middle step in
 * each case. PropagateThroughFocus transforms the source once and makes all planes from it,
 * several at a time; PropagatedVolume gives each plane its own section of a volume.
 * ApplyFocusPlate, where each pixel has its own focus, joins a number of shifted waves by
 * interpolation. CanPropagate comes before the transforms, so that refused input changes nothing.
 */
#include "exitwave/wave.h"

#include "core/elementwise.h"
#include "core/frequency.h"
#include "core/job.h"
#include "core/pictureorder.h"
#include "core/pixelloops.h"
#include "core/report.h"
#include "core/waitcursor.h"
#include "documents/image3d.h"
#include "documents/microscope.h"
#include "volumes/stackmaps.h"

#include <cmath>

// Waves at another focus: their transform times exp(−iπλ·focus·k²). As k² is a sum over both
// axes, the factor is a product of one for the column and one for the row.

namespace {

using TPixel = std::complex<float>;

struct TWaveGrid {
    // Declared before axes, whose initialiser reads them: members are set in the order of their
    // declaration.
    int width, height;
    double wavelength;
    TAxes axes; ///< of the transform, in 1/Å

    TWaveGrid(const TImage &wave, float kV, float samplingX, float samplingY)
        : width(wave.width), height(wave.height), wavelength(ElectronWavelength(double(kV))),
          axes(TAxes(double(samplingX), double(samplingY), wave.axisAngle).OfTransform(width, height))
    {
    }

    /// The greatest phase per Å of focus, that of the corner.
    double HighestRate() const
    {
        // Half the size, rounded down, is the greatest index of a frequency: 2 for 4 pixels as for
        // 5. The absolute cosine picks the farther of the two kinds of corner on skewed axes.
        const double x = width / 2 * axes.x, y = height / 2 * axes.y;
        return Pi * wavelength * (x * x + y * y + 2 * x * y * std::abs(axes.cosine));
    }
};

// The factors exp(−i·phasePerSquare·k²) for one axis. For 1024 × 1024 pixels the two lists take
// 2048 of them in place of a million.
std::vector<TPixel> PhaseFactors(int size, double step, double phasePerSquare)
{
    std::vector<TPixel> factors(static_cast<size_t>(size));
    for (int i = 0; i < size; ++i) {
        const double k = FrequencyAt(i, size) * step;
        factors[size_t(i)] = TPixel(std::polar(1.0, -phasePerSquare * k * k));
    }
    return factors;
}

/// The wave of a spectrum after a change of focus. Source and target may be the same block.
void PutShifted(const TWaveGrid &grid, const TPixel *spectrum, double change, TPixel *target)
{
    const double phase = Pi * grid.wavelength * change;
    const std::vector<TPixel> columns = PhaseFactors(grid.width, grid.axes.x, phase);
    const std::vector<TPixel> rows = PhaseFactors(grid.height, grid.axes.y, phase);
    // On skewed axes the square of a frequency has a third part, that of both directions.
    const double common = 2 * phase * grid.axes.x * grid.axes.y * grid.axes.cosine;
    ParallelRanges(grid.height, RowsPerPiece(grid.width), [&](qint64 begin, qint64 end) {
        for (qint64 i = begin * grid.width; begin < end; ++begin) {
            // This is 0 in the row of zero frequency and wherever the cosine is 0, and the third
            // factor is left out there.
            const double perColumn = common * FrequencyAt(int(begin), grid.height);
            for (int x = 0; x < grid.width; ++x, ++i) {
                // Reads an element before writing it and uses no other, which is why source and
                // target may be one block.
                target[i] = spectrum[i] * (columns[size_t(x)] * rows[size_t(begin)]);
                if (perColumn != 0)
                    target[i] *= TPixel(std::polar(1.0, -perColumn * FrequencyAt(x, grid.width)));
            }
        }
    });
}

bool CanPropagate(const TImage &wave, float kV, float samplingX, float samplingY)
{
    const auto isSize = [](float value) { return std::isfinite(value) && value > 0; };
    if (!wave.InRealSpace())
        ShowMessage("A Fourier transform is no wave. Please transform it back first");
    else if (!isSize(kV) || !isSize(samplingX) || !isSize(samplingY))
        ShowMessage("Voltage and sampling must be greater than 0");
    else
        return true;
    return false;
}

} // namespace

void ShiftWaveFocus(TImage &wave, float change, float kV, float samplingX, float samplingY)
{
    if (!CanPropagate(wave, kV, samplingX, samplingY))
        return;
    wave.array.FFT();
    if (!wave.array.isComplex)
        return;
    TPixel *const spectrum = Elements(wave.array);
    PutShifted(TWaveGrid(wave, kV, samplingX, samplingY), spectrum, double(change), spectrum);
    wave.array.IFFT(true, true);
    wave.ContentChanged();
}

bool PropagateThroughFocus(const TImage &wave, const std::vector<float> &changes, float kV, float samplingX,
                           float samplingY, const std::function<void(int plane, TImage &wave)> &use)
{
    const TJobGuard job;
    if (!job || !CanPropagate(wave, kV, samplingX, samplingY))
        return false;
    const TWaitCursor waiting;
    TArray spectrum = wave.array;
    spectrum.FFT();
    if (!spectrum.isComplex)
        return false;
    const TWaveGrid grid(wave, kV, samplingX, samplingY);
    const auto propagate = [&](int plane) {
        TImage result(wave);
        result.array = TArray::Unfilled(grid.width, grid.height, TArray::kComplex);
        PutShifted(grid, Elements(std::as_const(spectrum)), double(changes[size_t(plane)]), Elements(result.array));
        result.array.IFFT(true, true);
        result.ContentChanged();
        use(plane, result);
    };
    const auto progress = NewLateProgressReporter("Propagating the wave");
    const int count = int(changes.size()), piece = ImagesAtOnce(wave.array.count);
    // Works in pieces, so ten planes at four a time take three rounds, and the user can stop it
    // only between them. Planes handed over before that are not taken back.
    for (int begin = 0; begin < count; begin += piece) {
        if (progress->Report(float(begin) / float(count)))
            return false;
        ParallelItems(std::min(piece, count - begin), [&](int i) { propagate(begin + i); });
    }
    return true;
}

namespace {

/// Planes from one focus to another; store(plane, pixels, voxels) fills a section.
template<typename TStore>
TRef<TImage3D> PropagatedVolume(const TImage &wave, float from, float to, float step, float kV, float samplingX,
                                float samplingY, int kind, const TStore &store)
{
    // From 0 to 100 in steps of 30 makes 3 steps of 33.3 and so 4 planes. The sign of the step
    // doesn't matter, and a step of 0 gives infinity or NaN, which the test below refuses.
    const double distance = double(to) - from, steps = std::round(std::abs(distance / step));
    if (!std::isfinite(steps)) {
        ShowMessage("The focus step must not be 0");
        return {};
    }
    if (steps >= std::numeric_limits<int>::max())
        throw std::bad_alloc();
    if (!CanPropagate(wave, kV, samplingX, samplingY))
        return {};
    const auto volume =
        TRef<TImage3D>::Adopt(new TImage3D(wave.width, wave.height, int(steps) + 1, kind, wave.axisAngle));
    // Negative when the focus goes down. With a single plane the step that was asked for stays, as
    // there is no distance to divide.
    const double usedStep = steps > 0 ? distance / steps : double(step);
    std::vector<float> changes;
    for (int plane = 0; plane <= int(steps); ++plane)
        changes.push_back(float(-(from + (steps > 0 ? plane * usedStep : 0))));
    // Asked for once, before the planes are made side by side; each of them then writes only to
    // its own section.
    float *const voxels = volume->voxels.Write();
    // Counts floats, not voxels: a complex volume has two for each.
    const qint64 perPlane = volume->voxels.FloatCount() / volume->nz;
    const bool whole = PropagateThroughFocus(wave, changes, kV, samplingX, samplingY, [&](int plane, TImage &shifted) {
        store(Elements(std::as_const(shifted.array)), voxels + plane * perPlane, shifted.array.count);
    });
    if (!whole)
        return {};
    volume->SetSampling(samplingX, samplingY, float(std::abs(usedStep)));
    volume->SetUnitCode(kAngstrom);
    return volume;
}

} // namespace

TRef<TImage3D> PropagateExitWave(const TImage &wave, float from, float to, float step, float kV,
                                 float samplingX, float samplingY)
{
    const auto store = [](const TPixel *pixels, float *voxels, int count) {
        // A std::complex<float> is laid out as two floats, real part first, so the cast is
        // allowed.
        std::copy_n(pixels, count, reinterpret_cast<TPixel *>(voxels));
    };
    return PropagatedVolume(wave, from, to, step, kV, samplingX, samplingY, TArray::kComplex, store);
}

TRef<TImage3D> PropagateSWaveModulusSquare(const TImage &wave, float from, float to, float step, float kV,
                                           float samplingX, float samplingY)
{
    const auto store = [](const TPixel *pixels, float *voxels, int count) {
        std::transform(pixels, pixels + count, voxels, [](TPixel pixel) { return std::norm(pixel - 1.f); });
    };
    return PropagatedVolume(wave, from, to, step, kV, samplingX, samplingY, TArray::kReal, store);
}

TRef<TImage> ApplyFocusPlate(const TImage &wave, const TImage &plate, float kV, float samplingX, float samplingY)
{
    if (plate.isComplex || plate.width != wave.width || plate.height != wave.height) {
        ShowMessage("The focus plate must be a real image of the same size as the wave");
        return {};
    }
    const TJobGuard job;
    if (!job || !CanPropagate(wave, kV, samplingX, samplingY))
        return {};
    TArray foci = Picture(plate.array);
    const double least = double(foci.Min()), most = double(foci.Max());
    const double middle = (least + most) / 2, reach = (most - least) / 2;
    // Each pixel of the wave is a function of focus whose frequencies are known: from 0 to the
    // highest rate of phase. A polynomial through its values at Chebyshev's nodes gives it
    // everywhere, once there are a few more of them than radians to either side of the middle.
    const TWaveGrid grid(wave, kV, samplingX, samplingY);
    // Half the highest rate, because the frequencies are later centred: they then run from −rate
    // to rate instead of from 0 to twice that.
    const double rate = grid.HighestRate() / 2, radians = rate * reach;
    // 27 radians need 27 + 15 + 3 = 45 nodes.
    const double needed = std::ceil(radians + 5 * std::cbrt(radians) + 3);
    // Written as a negation so that NaN is refused as well.
    if (!(needed < 1e6)) {
        ShowMessage("The focus plate holds no numbers, or far too large ones");
        return {};
    }
    const TWaitCursor waiting;
    TArray spectrum = wave.array;
    spectrum.FFT();
    if (!spectrum.isComplex)
        return {};

    auto result = TRef<TImage>::Adopt(new TImage(wave));
    result->array = TArray(grid.width, grid.height, TArray::kComplex);
    TPixel *const sums = Elements(result->array);
    TArray shares(grid.width, grid.height, TArray::kReal);
    float *const weights = shares.Write();
    // Brings a focus to the range from −1 to 1, in which the nodes lie. On a plate of one focus
    // the reach is 0, and the division is left out.
    const auto place = [=, focus = foci.Read()](qint64 i) { return reach > 0 ? (focus[i] - middle) / reach : 0; };
    const auto progress = NewLateProgressReporter("Propagating the wave");
    const int count = reach > 0 ? int(needed) : 1;
    for (int node = 0; node < count; ++node) {
        if (progress->Report(float(node) / float(count)))
            return {};
        // Chebyshev's nodes, with weights that alternate in sign; a factor common to all weights
        // would cancel out in the division at the end.
        const double angle = Pi * (node + 0.5) / count, x = std::cos(angle);
        const double weight = node % 2 ? -std::sin(angle) : std::sin(angle);
        TArray plane = TArray::Unfilled(grid.width, grid.height, TArray::kComplex);
        PutShifted(grid, Elements(std::as_const(spectrum)), middle + reach * x, Elements(plane));
        plane.IFFT(true, true);
        // The middle of the frequencies is taken out while the values are joined.
        const TPixel centred(std::polar(1.0, radians * x));
        // Shifted by the part x of the reach, the frequencies have phases from 0 to −2·radians·x;
        // the factor moves them to ±radians·x, which fewer nodes can follow.
        ForEachElement(plane.count, [=, wave = Elements(std::as_const(plane))](qint64 i) {
            const double away = place(i) - x;
            // A pixel whose focus lies on a node would divide by 0. With 1e-9 that node's share
            // outweighs the others and the pixel takes its value.
            const float share = float(weight / (std::abs(away) < 1e-9 ? 1e-9 : away));
            sums[i] += share * (centred * wave[i]);
            weights[i] += share;
        });
    }
    // Dividing by the sum of shares turns the total into a weighted mean, and the phase taken out
    // at each node goes back in for the pixel's own focus.
    ForEachElement(shares.count, [=](qint64 i) {
        sums[i] *= TPixel(std::polar(1.0, -radians * place(i))) / weights[i];
    });
    result->ContentChanged();
    return result;
}
