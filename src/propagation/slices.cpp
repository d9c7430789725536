/*
 * Turns sinograms, with one projection in each column, into slices by projecting back, and filters
 * or loads them. The projections come from an image or from a text file with a header of three
 * numbers. TBackProjection cuts the slice into quadrants again and again, giving each a shorter
 * copy of the lines and, below a certain size, half as many angles. Small tiles are then summed
 * pixel by pixel. Projecting back doesn't filter, so a caller who wants filtered projections has
 * to call FilterSinogram before.
 */
#include "propagation/slices.h"

#include "core/fft.h"
#include "core/filereader.h"
#include "core/frequency.h"
#include "core/numbers.h"
#include "core/pictureorder.h"
#include "core/pixelloops.h"
#include "core/report.h"
#include "core/tabletext.h"
#include "core/waitcursor.h"
#include "documents/image.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <iterator>
#include <optional>
#include <utility>
#include <vector>

namespace {

// --- text files

struct TSinogramFile {
    // As wide as the number of projections, as high as the number of samples.
    TArray columns;
    double sampleWidth; ///< in pixels
};

/// The number that the next word begins with, 0 when it is none. False at the end.
bool ReadNumber(const char *&next, const char *end, double &number)
{
    // The cast matters because isspace isn't defined for negative characters.
    const auto isSpace = [](char c) { return std::isspace(uchar(c)) != 0; };
    next = std::find_if_not(next, end, isSpace);
    if (next == end)
        return false;
    const char *const wordEnd = std::find_if(next, end, isSpace);
    number = 0;
    // from_chars doesn't accept a leading plus, so it is skipped. A word that is no number leaves
    // the 0, and what follows a number within its word is ignored: "12abc" gives 12.
    std::from_chars(next + (*next == '+'), wordEnd, number);
    // from_chars also reads words such as "inf" and "nan".
    if (!std::isfinite(number))
        number = 0;
    next = wordEnd;
    return true;
}

std::optional<TSinogramFile> ReadSinogramFile(const QString &path)
{
    TFileReader reader(path);
    if (!reader.IsOpen()) {
        ShowOpenFailure(path, reader.ErrorText());
        return {};
    }
    const QByteArray text = TextOfTable(path, reader.Bytes(reader.Size()));
    const char *next = text.begin(), *const end = text.end();
    double projections = 0, samples = 0, sampleWidth = 0;
    const bool hasHeader = ReadNumber(next, end, projections) && ReadNumber(next, end, samples)
                           && ReadNumber(next, end, sampleWidth);
    // A value takes a digit and a space.
    const double most = (text.size() + 1) / 2;
    // Checked before anything is allocated, so that a header can't ask for more values than the
    // text has room for. A header of 180 and 367 needs 66060 values and thus at least 132119
    // bytes. The product is taken in double, where it can't overflow as an int would.
    if (!hasHeader || !(projections >= 1 && samples >= 1 && sampleWidth > 0)
        || std::floor(projections) * std::floor(samples) > most) {
        ShowOpenFailure(path, "It doesn't hold the projections that it should");
        return {};
    }
    TSinogramFile file{TArray(int(projections), int(samples), TArray::kReal), sampleWidth};
    float *const values = file.columns.Write();
    for (int i = 0; i < file.columns.count; ++i) {
        double value;
        // Too few values are an error, while text after the last one needed is ignored.
        if (!ReadNumber(next, end, value)) {
            ShowOpenFailure(path, "It ends before its last projection");
            return {};
        }
        values[i] = float(value);
    }
    return file;
}

// --- projecting back

/// What the projections hold of a part of the slice: every sample that a pixel of it reaches.
///
/// A point at (x, y) from the middle of the part, in widths of a sample, lies in each line at
/// middle + offset + x·cosine + y·sine. Numbers of samples are all odd or all even, so that the
/// middles of a part and of its quadrants lie whole samples apart.
struct TProjectedPart {
    struct TLine {
        double cosine, sine;
        double offset;
    };
    std::vector<TLine> lines;
    int samples = 0;
    std::vector<float> values; ///< line after line

    // For 5 samples it is 2, on a sample; for 8 it is 3.5, between two. Hence the rule that
    // numbers of samples stay odd or even.
    double Middle() const { return 0.5 * (samples - 1); }
    const float *Values(int line) const { return values.data() + qint64(line) * samples; }
};

/// Adds the samples at first, first + step … to the target, between two samples a share of both.
void AddLine(const float *samples, int count, double first, int step, float weight, float *target, int targetCount)
{
    // Steps are whole, so the shares are the same for the whole line. From 2.25 with weight 1 each
    // target gets 0.75 of the lower sample and 0.25 of the upper one, in either direction. Samples
    // beyond the ends count as 0.
    const double floor = std::floor(first);
    const float right = float(first - floor) * weight, left = weight - right;
    const auto sample = [=](int i) { return i >= 0 && i < count ? samples[i] : 0; };
    for (int k = 0, i = int(floor); k < targetCount; ++k, i += step)
        target[k] += left * sample(i) + right * sample(i + 1);
}

class TBackProjection {
public:
    // Keeps a pointer into the slice, which must be square, outlive this object and start at zero,
    // since rows are added to it.
    TBackProjection(double sampleWidth, const TSliceLimits &limits, TArray &slice)
        : mPerPixel(1 / sampleWidth), mLimits(limits), mPixels(slice.Write()), mWidth(slice.width)
    {
    }

    void Run(const TArray &sinogram)
    {
        TProjectedPart whole;
        whole.samples = sinogram.height;
        whole.values.resize(size_t(sinogram.count));
        // Each projection becomes a line of neighbouring values, which is how the parts are read
        // from here on.
        TransposePixels(sinogram.Read(), whole.values.data(), sinogram.height, sinogram.width, false);
        for (int k = 0; k < sinogram.width; ++k) {
            // The projections share half a turn evenly: 180 of them are one degree apart.
            const double angle = k * Pi / sinogram.width;
            whole.lines.push_back({-std::sin(angle), std::cos(angle), 0}); // rows count downwards
        }
        // The angle between two projections, which makes the sum over the lines an integral. It
        // stays right when angles are halved, because PartOf adds up the lines it merges.
        mWeight = float(Pi / sinogram.width);

        const QRect place(0, 0, mWidth, mWidth);
        std::vector<TTile> large{{PartOf(whole, 0, 0, place.size(), 1), place}}, tiles;
        // Each round moves the small tiles out and splits the others. It ends because a tile of
        // one pixel is small with any limit that BackProject lets through.
        while (!large.empty()) {
            const auto isSmall = [this](const TTile &tile) { return IsSmall(tile); };
            const auto rest = std::stable_partition(large.begin(), large.end(), isSmall);
            std::move(large.begin(), rest, std::back_inserter(tiles));
            large.erase(large.begin(), rest);
            large = Quadrants(large);
        }
        Fill(tiles);
    }

private:
    struct TTile {
        TProjectedPart part;
        QRect place; ///< in the slice
    };

    bool IsSmall(const TTile &tile) const
    {
        // A single line can't be thinned out further, so splitting would gain nothing.
        return std::max(tile.place.width(), tile.place.height()) <= mLimits.direct || tile.part.lines.size() < 2;
    }

    /// The part that lies around another place. A stride of 2 shares out every second line
    /// among its neighbours.
    TProjectedPart PartOf(const TProjectedPart &source, double x, double y, const QSize &pixels, int stride) const
    {
        // Half the diagonal in samples, with 3 more so that FillRow can interpolate without
        // testing the ends. A tile of 64 × 64 pixels at one sample each has a reach of 48.25,
        // which makes 96 or 97 samples.
        const double reach = std::hypot(pixels.width(), pixels.height()) / 2 * mPerPixel + 3;
        // Rounded up, so that 5 lines become 3 with a stride of 2.
        const int count = int(source.lines.size()), newCount = (count + stride - 1) / stride;
        // Stops before the sizes below could grow beyond what an int holds.
        if (reach * newCount > double(1 << 28))
            throw std::bad_alloc();
        TProjectedPart part;
        part.samples = 2 * int(reach) + source.samples % 2;
        part.lines.resize(size_t(newCount));
        part.values.resize(size_t(newCount) * part.samples);
        const auto offsetAt = [&](int line) {
            // Where the new middle falls in the old line, counted from the old middle.
            const TProjectedPart::TLine &old = source.lines[size_t(line)];
            return old.offset + x * old.cosine + y * old.sine;
        };
        ParallelRanges(newCount, RowsPerPiece(part.samples * 16), [&](qint64 begin, qint64 end) {
            for (int j = int(begin); j < end; ++j) {
                const int i = j * stride;
                // The whole samples go into the copying, and the rest, at most half a sample,
                // stays as the new offset. An offset of 12.3 becomes a shift by 12 and a rest of
                // 0.3. The line that is kept is thus copied without interpolation and doesn't blur
                // from level to level.
                const double offset = offsetAt(i), rest = offset - std::rint(offset);
                part.lines[size_t(j)] = {source.lines[size_t(i)].cosine, source.lines[size_t(i)].sine, rest};
                float *const target = part.values.data() + qint64(j) * part.samples;
                // Where the first sample lies from the middle of the part.
                const double first = -part.Middle() - rest;
                const auto add = [&](int line, int direction, float weight) {
                    AddLine(source.Values(line), source.samples,
                            source.Middle() + offsetAt(line) + direction * first, direction, weight, target,
                            part.samples);
                };
                add(i, 1, 1);
                if (stride == 1)
                    continue;
                // Each line that is dropped gives half to either neighbour, so the total weight
                // stays: 8 lines become 4 that count twice.
                if (i + 1 < count)
                    add(i + 1, 1, 0.5f);
                if (i > 0)
                    add(i - 1, 1, 0.5f);
                else if (count % 2 == 0)
                    add(count - 1, -1, 0.5f); // half a turn further it runs the other way
            }
        });
        return part;
    }

    std::vector<TTile> Quadrants(const std::vector<TTile> &tiles) const
    {
        std::vector<TTile> quadrants(4 * tiles.size());
        // The index names the tile by i / 4 and the quadrant by its two lowest bits, the first for
        // right and the second for below.
        ParallelItems(int(quadrants.size()), [&](int i) {
            const auto &[part, place] = tiles[size_t(i / 4)];
            const int width = place.width(), height = place.height(), left = width / 2, top = height / 2;
            const QRect quadrant(i & 1 ? left : 0, i & 2 ? top : 0, i & 1 ? width - left : left,
                                 i & 2 ? height - top : top);
            // A tile one pixel wide or high has empty quadrants. Their slots keep an empty place,
            // count as small and add no rows.
            if (quadrant.isEmpty())
                return;
            // From the middle of the tile to that of the quadrant, in pixels. For a width of 8
            // that is −2 on the left and 2 on the right.
            const double x = quadrant.x() + 0.5 * (quadrant.width() - width);
            const double y = quadrant.y() + 0.5 * (quadrant.height() - height);
            // Large quadrants keep all angles; smaller ones need fewer, since a line turns by less
            // across them.
            const int stride = std::max(width, height) > mLimits.allAngles ? 1 : 2;
            quadrants[size_t(i)] = {PartOf(part, x * mPerPixel, y * mPerPixel, quadrant.size(), stride),
                                    quadrant.translated(place.topLeft())};
        });
        return quadrants;
    }

    void Fill(const std::vector<TTile> &tiles) const
    {
        // Rows of all tiles in one list share the work evenly. Tiles don't overlap, so no two
        // threads write to the same pixel.
        std::vector<std::pair<const TTile *, int>> rows;
        for (const TTile &tile : tiles)
            for (int y = 0; y < tile.place.height(); ++y)
                rows.emplace_back(&tile, y);
        ParallelRanges(qint64(rows.size()), 4, [&](qint64 begin, qint64 end) {
            for (qint64 i = begin; i < end; ++i)
                FillRow(*rows[size_t(i)].first, rows[size_t(i)].second);
        });
    }

    void FillRow(const TTile &tile, int y) const
    {
        const auto &[part, place] = tile;
        const double left = -0.5 * (place.width() - 1), top = -0.5 * (place.height() - 1);
        float *const row = mPixels + qint64(place.y() + y) * mWidth + place.x();
        for (int k = 0; k < int(part.lines.size()); ++k) {
            const auto [cosine, sine, offset] = part.lines[size_t(k)];
            const float *const line = part.Values(k);
            const float step = float(cosine * mPerPixel);
            const float start = float(part.Middle() + offset + (left * cosine + (top + y) * sine) * mPerPixel);
            for (int x = 0; x < place.width(); ++x) {
                const float position = start + float(x) * step;
                // The cast rounds down because positions here aren't negative, and i + 1 stays
                // within the line; both rest on the margin that PartOf adds.
                const int i = int(position);
                row[x] += line[i] + (position - float(i)) * (line[i + 1] - line[i]);
            }
        }
        for (int x = 0; x < place.width(); ++x)
            row[x] *= mWeight;
    }

    // With samples 2 pixels wide it is 0.5.
    const double mPerPixel; ///< samples
    const TSliceLimits mLimits;
    float *const mPixels;
    const int mWidth;
    // Set by Run before the rows are filled.
    float mWeight = 0;
};

TRef<TImage> BackProject(const TArray &sinogram, double sampleWidth, int size, const TSliceLimits &limits)
{
    // Limits below 1 would let the splitting go on forever at tiles of one pixel.
    if (!sinogram.count || size < 1 || limits.direct < 1 || limits.allAngles < 1) {
        ShowMessage("A slice needs projections, and sizes of at least 1");
        return {};
    }
    const TWaitCursor waiting;
    TArray slice(size, size, TArray::kReal);
    TBackProjection(sampleWidth, limits, slice).Run(sinogram);
    return TRef<TImage>::Adopt(new TImage(std::move(slice), 90));
}

} // namespace

TRef<TImage> FilterSinogram(const TImage &sinogram, bool cosineWindow)
{
    const int projections = sinogram.width, samples = sinogram.height;
    int length = 1;
    while (length < samples)
        length *= 2;
    // The samples sit in the middle of a row padded to a power of two: 367 samples in 512 begin at
    // 72.
    const int half = samples / 2, first = (length - samples) / 2;
    std::vector<float> weights(static_cast<size_t>(length));
    for (int i = 0; i < length; ++i) {
        const int frequency = std::abs(FrequencyAt(i, length));
        const double g = double(frequency) / length, x = g * Pi / std::max(half, 1);
        if (frequency > 0 && frequency <= half)
            weights[size_t(i)] = float(g * (cosineWindow ? std::cos(x / 2) : std::sin(x) / x) / length);
    }
    // What a ramp cut off at the length of the row has there: else the slice would be lifted.
    weights[0] = float(2 / (Pi * Pi * length) / length);

    auto result = TRef<TImage>::Adopt(new TImage(sinogram));
    // Comes before the copy, so that source and target have the same order of rows.
    const TPictureOrder order(result->array);
    // A second copy to read from, while the target is overwritten.
    const TArray columns = result->array;
    const float *const source = columns.Read();
    float *const target = result->array.Write();
    ParallelRanges(projections, 4, [&](qint64 begin, qint64 end) {
        std::vector<float> line(static_cast<size_t>(length)), spectrum(2 * static_cast<size_t>(length));
        for (qint64 p = begin; p < end; ++p) {
            // Clears the padding and what the projection before has left in the buffer.
            std::fill(line.begin(), line.end(), 0.f);
            for (int k = 0; k < samples; ++k)
                line[size_t(first + k)] = source[qint64(k) * projections + p];
            FFTRealToSpectrum(line.data(), spectrum.data(), length, 1);
            // The spectrum holds pairs of real and imaginary parts, which share a weight: entries
            // 6 and 7 both take weight 3.
            for (size_t i = 0; i < spectrum.size(); ++i)
                spectrum[i] *= weights[i / 2];
            FFTSpectrumToReal(spectrum.data(), line.data(), length, 1, 1);
            for (int k = 0; k < samples; ++k)
                target[qint64(k) * projections + p] = line[size_t(first + k)];
        }
    });
    result->ContentChanged();
    return result;
}

TRef<TImage> BackProjectSinogramImage(const TImage &sinogram, int size, const TSliceLimits &limits)
{
    // An image doesn't tell the width of its samples, so one sample counts as one pixel.
    return BackProject(Picture(sinogram.array), 1, size, limits);
}

TRef<TImage> BackProjectSinogramFile(const QString &path, int size, const TSliceLimits &limits)
{
    const std::optional<TSinogramFile> file = ReadSinogramFile(path);
    return file ? BackProject(file->columns, file->sampleWidth, size, limits) : TRef<TImage>();
}

TRef<TImage> LoadSinogram(const QString &path)
{
    std::optional<TSinogramFile> file = ReadSinogramFile(path);
    // The width of the samples is not passed on. Use BackProjectSinogramFile where it matters.
    return file ? TRef<TImage>::Adopt(new TImage(std::move(file->columns), 90)) : TRef<TImage>();
}
