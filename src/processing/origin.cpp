/*
 * Finds the pixel of a unit cell at which the phases of its Fourier transform fit a plane group
 * best. FindOriginBySymmetry checks the group and the shape of the cell; the constructor of
 * TOriginSearch then transforms the picture and gathers relations between coefficients that the
 * symmetry ties together. Run tries each pixel as origin on several threads: Try adds up the phase
 * errors and gives up once they exceed a limit, which falls as better origins turn up. Those that
 * get through are stored and filtered again at the end against the final limit.
 */
#include "processing/origin.h"

#include "core/job.h"
#include "core/numbers.h"
#include "core/pictureorder.h"
#include "core/pixelloops.h"
#include "core/report.h"
#include "documents/image.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <cstdint>
#include <mutex>
#include <vector>

namespace {

/// Indices into the names of the groups.
enum TPlaneGroup { P1, P2, PM, PG, CM, PMM, PMG, PGG, CMM, P4, P4M, P4G, P3, P3M1, P31M, P6, P6M };

/// A phase, of which a whole turn is 2^64: sums stay within the turn by themselves.
using TTurns = std::uint64_t;
constexpr TTurns kHalfTurn = TTurns(1) << 63;
constexpr double kWholeTurn = 18446744073709551616.0;

// Negative angles wrap into the upper half of the range: −π/2 becomes −2^62, which as an unsigned
// number is 3·2^62, three quarters of a turn.
TTurns ToTurns(double radians)
{
    constexpr double kAlmost = 1 - 1e-15; // half a turn would not fit into the number
    return TTurns(std::int64_t(radians / TwoPi * kWholeTurn * kAlmost));
}
/// −π … π
double ToRadians(TTurns turns)
{
    // Read as a signed number, the difference of two phases is the shorter way round: three
    // quarters of a turn come out as −π/2.
    return double(std::int64_t(turns)) * (TwoPi / kWholeTurn);
}

/// Cosines from a table, straight between its entries: good to 3e-7, and much faster.
class TCosines {
public:
    TCosines()
    {
        for (int i = 0; i <= kEntries; ++i)
            mValues[size_t(i)] = float(std::cos(TwoPi * i / kEntries));
    }
    // The top 12 bits pick the entry, the other 52 say how far the phase lies towards the next
    // one. Half a turn, 2^63, gives entry 2048 and cos π = −1.
    float operator()(TTurns phase) const
    {
        const float *const entry = &mValues[phase >> (64 - kBits)];
        const float beyond = float(std::int64_t(phase << kBits >> 1)) * 0x1p-63f;
        return entry[0] + beyond * (entry[1] - entry[0]);
    }

private:
    static constexpr int kBits = 12, kEntries = 1 << kBits;
    std::array<float, kEntries + 1> mValues;
};

/// A frequency in columns and rows.
struct TIndex {
    int h, k;
};

/// A coefficient of the transform whose phase a group compares with others.
struct TMember {
    TIndex at;
    bool isReversed = false; ///< its phase differs by half a turn
    int weight = 1;
};

/// Coefficients that the symmetry ties to each other.
struct TRelation {
    std::vector<TMember> members;
    std::vector<TIndex> settled; ///< those that need no relation of their own
    bool isCentric;              ///< the phases are 0 or π, else equal to each other
};

bool IsOdd(int number)
{
    return number % 2 != 0;
}

// Coefficients that glides or centring force to zero. What an image has there tells nothing about
// the origin, so they make no relation. In CM, (2, 1) is absent because 2 + 1 is odd.
bool IsAbsent(int group, TIndex at)
{
    switch (group) {
    case CM:
    case CMM:
        return IsOdd(at.h + at.k);
    case PG:
    case PMG:
        return at.h == 0 && IsOdd(at.k);
    case PGG:
        return (at.h == 0 && IsOdd(at.k)) || (at.k == 0 && IsOdd(at.h));
    default:
        return false;
    }
}

/// Groups with right angles, or any.
TRelation RightAngledRelation(int group, TIndex at)
{
    const auto [h, k] = at;
    const TIndex mirrored{-h, k}, turned{-k, h};
    switch (group) {
    case PM:
    case CM:
        // For k = 0 the mirrored coefficient is the conjugate of the first one in a real picture.
        // Opposite phases that have to be equal can only be 0 or π.
        return {{{at}, {mirrored}}, {mirrored}, k == 0};
    case PG:
        return {{{at}, {mirrored, IsOdd(k)}}, {mirrored, {-h, -k}, {h, -k}}, k == 0};
    case PMM:
    case CMM:
        return {{{at}, {mirrored}}, {mirrored}, true};
    case PMG:
        return {{{at}, {mirrored, IsOdd(k)}}, {mirrored}, true};
    case PGG:
        return {{{at}, {mirrored, IsOdd(h + k)}}, {mirrored}, true};
    case P4:
        return {{{at}, {turned}}, {turned, {k, -h}}, true};
    case P4M:
    case P4G:
        return {{{at}, {mirrored, group == P4G && IsOdd(h + k)}, {turned}},
                {mirrored, turned, {-h, -k}, {h, -k}, {k, -h}},
                true};
    default:
        return {{{at}}, {}, true};
    }
}

/// Groups with axes at 120 degrees.
TRelation HexagonalRelation(int group, TIndex at)
{
    const auto [h, k] = at;
    const int m = h + k;
    // The three members are turned by 120 degrees from each other: for (2, 1), m is 3 and they are
    // (2, 1), (1, −3) and (−3, 2). The settled ones include their conjugates.
    TRelation relation{{{at}, {{k, -m}}, {{-m, h}}}, {{k, -m}, {-m, h}, {-h, -k}, {-k, m}, {m, -h}}, group >= P6};
    if (group == P3M1) {
        relation.members.push_back({{-k, -h}});
        // On these lines the mirrored coefficient is the conjugate of one of the first three, so
        // equal phases have to be 0 or π.
        relation.isCentric = h == k || k == -2 * h || h == -2 * k;
    } else if (group == P31M || group == P6M) {
        if (h != k)
            relation.members.push_back({{k, h}});
        relation.isCentric |= h == -k || h == 0 || k == 0;
    }
    if (group == P6M)
        relation.members[0].weight = relation.members[1].weight = 2;
    if (relation.members.size() > 3)
        relation.settled.insert(relation.settled.end(), {{k, h}, {-k, -h}});
    return relation;
}

/// With axes at 60 degrees, −k stands where k stands for 120.
TRelation HexagonalRelationAt60(int group, TIndex at)
{
    // (2, 1) goes in as (2, −1), whose partners (−1, −1) and (−1, 2) come back as (−1, 1) and (−1,
    // −2).
    TRelation relation = HexagonalRelation(group, {at.h, -at.k});
    for (TMember &member : relation.members)
        member.at.k = -member.at.k;
    for (TIndex &index : relation.settled)
        index.k = -index.k;
    return relation;
}

/// What the group demands of a cell, unless this one has it.
QString MissingShape(const TImage &image, int group)
{
    const auto hasAngle = [&](double degrees) { return std::abs(image.axisAngle - degrees) < 1; };
    // In pixels, width / height may be off 1 by less than 0.03: 100 × 102 passes with 0.02, 100 ×
    // 104 fails with 0.038.
    const bool isSquare = std::abs(1.0 / image.width - 1.0 / image.height) < 0.03 / image.width;
    if (group >= P3 && !(isSquare && (hasAngle(60) || hasAngle(120))))
        return "sides of the same length at 60 or 120 degrees";
    if (group >= P4 && group < P3 && !(isSquare && hasAngle(90)))
        return "sides of the same length at a right angle";
    if (group >= PM && group < P4 && !hasAngle(90))
        return "a right angle";
    return {};
}

class TOriginSearch {
public:
    TOriginSearch(const TImage &image, int group) : mWidth(image.width), mHeight(image.height)
    {
        TArray transform = Picture(image.array);
        transform.FFT();
        if (transform.isComplex)
            AddRelations(transform, group, std::abs(image.axisAngle - 60) < 1);
    }

    /// None when the user has stopped it.
    std::optional<DPoint> Run()
    {
        if (mRelations.empty())
            return DPoint();
        const TJobGuard job;
        if (!job)
            return {};
        const auto progress = NewLateProgressReporter("Finding the origin");
        constexpr qint64 kStep = 1 << 22; // relations between two looks at the Stop button
        // The more relations, the fewer origins in a piece, so that the button is looked at after
        // about the same work. With 1000 relations a piece has 4195 origins.
        const qint64 count = qint64(mWidth) * mHeight, piece = kStep / qint64(mRelations.size()) + 1;
        for (qint64 begin = 0; begin < count; begin += piece) {
            if (progress->Report(float(begin) / float(count)))
                return {};
            ParallelRanges(std::min(piece, count - begin), piece / 64 + 1, [&](qint64 from, qint64 to) {
                for (qint64 i = begin + from; i < begin + to; ++i)
                    Try(i);
            });
        }
        // Candidates that got in while mLeast was still higher drop out here. Threads store them
        // in no fixed order, so the smallest place has to be searched for.
        const auto isBest = [&](const TCandidate &candidate) { return candidate.residual <= Limit(); };
        qint64 first = count;
        for (const TCandidate &candidate : mCandidates)
            if (isBest(candidate))
                first = std::min(first, candidate.place);
        return first < count ? DPoint(int(first / mHeight), int(first % mHeight)) : DPoint();
    }

private:
    /// A relation that is ready for all origins.
    struct TMeasured {
        struct TPhase {
            TIndex at;
            TTurns phase;
            float amplitude, weight;
        };
        std::array<TPhase, 4> members;
        int count = 0;
        bool isCentric = false;
        float amplitude = 0; ///< of all of them
    };
    struct TCandidate {
        qint64 place; ///< column by column
        double residual;
    };

    void AddRelations(const TArray &transform, int group, bool isAt60)
    {
        const auto amplitudeAt = [&](TIndex at) {
            const float *const value = transform.ElementPtrWrapped(at.h, at.k);
            return std::hypot(value[0], value[1]);
        };
        TArray others = transform;
        // Zeroes the real part of the zero frequency, the sum of the picture, which would
        // otherwise lift the mean that weak coefficients are measured against.
        others.Write()[0] = 0;
        const double least = others.Mean(DRect());
        std::vector<bool> isSettled(size_t(transform.count));
        const auto settled = [&](TIndex at) {
            return isSettled[size_t(WrappedIndex(at.k, mHeight)) * mWidth + WrappedIndex(at.h, mWidth)];
        };
        for (int h = 1 - mWidth / 2; h < mWidth / 2; ++h) {
            for (int k = 0; k < mHeight / 2; ++k) {
                const TIndex at{h, k};
                // For a real picture the half with k < 0 holds conjugates, and so does k = 0 with
                // h < 0. The negated comparison also drops amplitudes that are NaN.
                if ((k == 0 && h <= 0) || settled(at) || IsAbsent(group, at) || !(amplitudeAt(at) >= least))
                    continue;
                const TRelation relation = group < P3 ? RightAngledRelation(group, at)
                                           : isAt60   ? HexagonalRelationAt60(group, at)
                                                      : HexagonalRelation(group, at);
                for (const TIndex &index : relation.settled)
                    settled(index) = true;
                Add(relation, transform);
            }
        }
        // Bad origins show soon.
        std::stable_sort(mRelations.begin(), mRelations.end(),
                         [](const TMeasured &a, const TMeasured &b) { return a.amplitude > b.amplitude; });
    }

    /// Nothing is known of members with higher frequencies than the transform has.
    void Add(const TRelation &relation, const TArray &transform)
    {
        TMeasured measured;
        measured.isCentric = relation.isCentric;
        for (const TMember &member : relation.members) {
            // Beyond half the size an index would wrap onto an unrelated coefficient, so the whole
            // relation goes. In a P3 cell of 8 × 8 pixels, (3, 3) needs (3, −6), and 12 > 8.
            if (2 * std::abs(member.at.h) > mWidth || 2 * std::abs(member.at.k) > mHeight)
                return;
            const float *const value = transform.ElementPtrWrapped(member.at.h, member.at.k);
            const float amplitude = std::hypot(value[0], value[1]);
            const TTurns phase = ToTurns(std::atan2(double(value[1]), double(value[0])));
            measured.members[measured.count++] = {member.at, member.isReversed ? phase + kHalfTurn : phase, amplitude,
                                                  amplitude * member.weight};
            measured.amplitude += amplitude;
        }
        if (measured.amplitude > 0) {
            mRelations.push_back(measured);
            mAmplitude += measured.amplitude;
        }
    }

    /// Origins up to here count as equally good.
    double Limit() const { return mLeast + 1e-4 * mAmplitude; }

    void Try(qint64 place)
    {
        // One column is a whole turn divided by the width: of 4 columns, column 2 gives 2 · 2^62,
        // half a turn.
        const TTurns x = TTurns(place / mHeight) * TTurns(kWholeTurn / mWidth);
        const TTurns y = TTurns(place % mHeight) * TTurns(kWholeTurn / mHeight);
        double residual = 0;
        for (const TMeasured &relation : mRelations) {
            residual += Residual(relation, x, y);
            // Residuals only grow, so the other relations can't help. Another thread may lower
            // mLeast meanwhile; an outdated limit is higher and just lets more candidates through.
            if (residual > Limit())
                return;
        }
        const std::lock_guard lock(mMutex);
        mCandidates.push_back({place, residual});
        mLeast = std::min(double(mLeast), residual);
    }

    /// How far the phases lie from what they should be, with the origin moved by x and y.
    double Residual(const TMeasured &relation, TTurns x, TTurns y) const
    {
        std::array<TTurns, 4> phases;
        float re = 0, im = 0;
        for (int i = 0; i < relation.count; ++i) {
            const auto &member = relation.members[i];
            // Products and sums wrap at whole turns, for negative h and k too, which is just what
            // phases need.
            phases[i] = member.phase + TTurns(member.at.h) * x + TTurns(member.at.k) * y;
            re += member.amplitude * mCosineOf(phases[i]);
            if (!relation.isCentric)
                im += member.amplitude * mCosineOf(phases[i] - kHalfTurn / 2);
        }
        // The target is 0 or π for centric relations, whichever the members favour by amplitude,
        // else the direction of their sum as vectors. A single centric member of amplitude 10 at
        // 3π/4 has re < 0, so its target is π and it adds 10 · π/4 ≈ 7.85.
        const TTurns target = !relation.isCentric ? ToTurns(std::atan2(im, re)) : re > 0 ? 0 : kHalfTurn;
        double residual = 0;
        for (int i = 0; i < relation.count; ++i)
            residual += relation.members[i].weight * std::abs(ToRadians(phases[i] - target));
        return residual;
    }

    const int mWidth, mHeight;
    const TCosines mCosineOf;
    std::vector<TMeasured> mRelations;
    double mAmplitude = 0; ///< of all relations
    std::atomic<double> mLeast = 1e300;
    std::mutex mMutex;
    std::vector<TCandidate> mCandidates;
};

} // namespace

std::optional<DPoint> FindOriginBySymmetry(const TImage &image, int group)
{
    if (group <= P1 || group > P6M || !image.array.count)
        return DPoint();
    const QString shape = MissingShape(image, group);
    if (!shape.isEmpty()) {
        ShowMessage(QString("A unit cell of the plane group %1 has %2").arg(kPlaneGroups[size_t(group)], shape));
        return {};
    }
    return TOriginSearch(image, group).Run();
}
