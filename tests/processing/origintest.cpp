/*
 * Checks FindOriginBySymmetry on small made-up cells whose symmetry is known exactly. GroupOf
 * completes a few generators to a whole group, Symmetric spreads values over it, and Asymmetry
 * tells how far a cell is from obeying it. The main tests move a cell away from its origin, ask
 * for the origin and shift by the answer, which has to bring the symmetry back. Others cover the
 * choice among equal origins, cells whose shape doesn't fit the group, and images with nothing to
 * go by.
 */
#include "core/numbers.h"
#include "documents/image.h"
#include "processing/origin.h"
#include "support/recordinghost.h"
#include "support/test.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <random>
#include <vector>

namespace {

// Has to be even, as centring and glides move by half a cell and operations map whole pixels to
// whole pixels.
constexpr int kSize = 24; ///< of the cells

/// A point (x, y) goes to (a·x + b·y + u, c·x + d·y + v).
struct TOperation {
    int a, b, c, d, u = 0, v = 0;
    bool operator==(const TOperation &) const = default;

    QPoint operator()(int x, int y) const
    {
        // Wrapping keeps the result inside the cell, which repeats: kMirror takes (5, 3) to (−5,
        // 3), which is pixel (19, 3).
        return {WrappedIndex(a * x + b * y + u, kSize), WrappedIndex(c * x + d * y + v, kSize)};
    }
    // Gives the operation that does first and then this one. A quarter turn after a quarter turn
    // has a = 0·0 − 1·1 = −1 and d = 1·(−1) + 0·0 = −1, which is kHalfTurn. The translation is
    // wrapped so that equal operations compare equal; without that GroupOf would find new ones
    // forever.
    TOperation After(const TOperation &first) const
    {
        return {a * first.a + b * first.c,
                a * first.b + b * first.d,
                c * first.a + d * first.c,
                c * first.b + d * first.d,
                WrappedIndex(a * first.u + b * first.v + u, kSize),
                WrappedIndex(c * first.u + d * first.v + v, kSize)};
    }
};

constexpr int kHalf = kSize / 2;
constexpr TOperation kHalfTurn{-1, 0, 0, -1}, kMirror{-1, 0, 0, 1}, kCentre{1, 0, 0, 1, kHalf, kHalf};
// The third turns depend on the angle between the axes. At 120 degrees (1, 0) goes to (0, 1), (−1,
// −1) and back; at 60 degrees to (−1, 1), (0, −1) and back.
constexpr TOperation kQuarterTurn{0, -1, 1, 0}, kThirdTurn{0, -1, 1, -1}, kThirdTurnAt60{-1, -1, 1, 0};

/// What follows from some of the operations of a group.
std::vector<TOperation> GroupOf(const std::vector<TOperation> &generators)
{
    std::vector<TOperation> group{{1, 0, 0, 1}};
    // The group grows while it is walked, so this goes by index and reads the size anew: push_back
    // may move the elements. It ends when no generator leads from a member to a new one. Inverses
    // need no care, as in a finite group they are powers of the generators.
    for (size_t i = 0; i < group.size(); ++i) {
        for (const TOperation &generator : generators) {
            const TOperation next = generator.After(group[i]);
            if (std::find(group.begin(), group.end(), next) == group.end())
                group.push_back(next);
        }
    }
    return group;
}

/// Any values, made symmetric.
template<typename TValue>
TImage Symmetric(const std::vector<TOperation> &group, float axisAngle, TValue valueAt)
{
    TImage cell(kSize, kSize, nullptr, axisAngle);
    for (int y = 0; y < kSize; ++y) {
        for (int x = 0; x < kSize; ++x) {
            const float value = float(valueAt(x, y));
            // Each value is added at all places equivalent to (x, y). A point on an axis or mirror
            // gets it several times, which does no harm: an operation only exchanges the terms of
            // these sums, so equivalent pixels end up equal.
            for (const TOperation &operation : group) {
                const QPoint at = operation(x, y);
                cell.SetPixel(at.x(), at.y(), cell.PixelValue(at.x(), at.y()) + value);
            }
        }
    }
    return cell;
}

TImage CellWith(const std::vector<TOperation> &group, float axisAngle, unsigned seed)
{
    // A fixed seed gives the same cell in every run. The values are whole numbers, so their sums
    // are exact in a float.
    std::mt19937 random(seed);
    return Symmetric(group, axisAngle, [&](int, int) { return random() % 1000; });
}

// The largest difference between a pixel and one equivalent to it, 0 for a cell that obeys the
// group about pixel (0, 0). The operations are fixed to that pixel, so a shifted cell shows a
// large value though its pattern is the same.
double Asymmetry(const TImage &cell, const std::vector<TOperation> &group)
{
    double largest = 0;
    for (const TOperation &operation : group) {
        for (int y = 0; y < kSize; ++y) {
            for (int x = 0; x < kSize; ++x) {
                const QPoint at = operation(x, y);
                largest = std::max(largest, std::abs(double(cell.PixelValue(at.x(), at.y())) - cell.PixelValue(x, y)));
            }
        }
    }
    return largest;
}

} // namespace

Q_DECLARE_METATYPE(std::vector<TOperation>)

class TOriginTest : public QObject {
    Q_OBJECT
private slots:
    // Qt calls this after each test function and each row of data, so messages of one don't count
    // in the next.
    void cleanup() { Recorded().Clear(); }

    void findsTheOriginOfEachGroup_data()
    {
        using TOperations = std::vector<TOperation>;
        QTest::addColumn<int>("group");
        QTest::addColumn<TOperations>("generators");
        QTest::addColumn<float>("angle");
        const TOperation glide{-1, 0, 0, 1, 0, kHalf}, diagonalGlide{-1, 0, 0, 1, kHalf, kHalf};
        // The order matters: the position, counted from 1, is the number of the group that is
        // passed to FindOriginBySymmetry and the index of its name. These are 1 to 11, the
        // hexagonal ones below 12 to 16.
        const TOperations rightAngled[] = {{kHalfTurn},
                                           {kMirror},
                                           {glide},
                                           {kMirror, kCentre},
                                           {kMirror, kHalfTurn},
                                           {glide, kHalfTurn},
                                           {diagonalGlide, kHalfTurn},
                                           {kMirror, kHalfTurn, kCentre},
                                           {kQuarterTurn},
                                           {kQuarterTurn, kMirror},
                                           {kQuarterTurn, diagonalGlide}};
        int group = 1;
        for (const TOperations &operations : rightAngled) {
            QTest::newRow(kPlaneGroups[size_t(group)]) << group << operations << 90.0f;
            ++group;
        }
        const TOperation along{0, 1, 1, 0}, across{0, -1, -1, 0}; // mirrors that exchange the axes
        const std::array<TOperations, 5> hexagonal{{{}, {across}, {along}, {kHalfTurn}, {kHalfTurn, along}}};
        for (size_t i = 0; i < hexagonal.size(); ++i) {
            // Both lists start from the same extra generators and get their own third turn. Only
            // the mirrors have to be exchanged for 60 degrees; a half turn is the same in any
            // axes.
            TOperations at120 = hexagonal[i], at60 = hexagonal[i];
            at120.push_back(kThirdTurn);
            at60.push_back(kThirdTurnAt60);
            // The short diagonal of one cell is the long one of the other.
            for (TOperation &operation : at60)
                if (operation == along || operation == across)
                    operation = operation == along ? across : along;
            const char *const name = kPlaneGroups[12 + i];
            QTest::addRow("%s at 120", name) << int(12 + i) << at120 << 120.0f;
            QTest::addRow("%s at 60", name) << int(12 + i) << at60 << 60.0f;
        }
    }
    void findsTheOriginOfEachGroup()
    {
        QFETCH(int, group);
        QFETCH(std::vector<TOperation>, generators);
        QFETCH(float, angle);
        const std::vector<TOperation> operations = GroupOf(generators);
        for (const unsigned seed : {1, 2, 3}) {
            TImage cell = CellWith(operations, angle, seed);
            QVERIFY(Asymmetry(cell, operations) < 0.01);
            cell.Shift(-5, -3);
            // Makes sure that the shift did break the symmetry, or the last check would pass
            // without a right answer.
            QVERIFY(Asymmetry(cell, operations) > 100);
            const auto origin = FindOriginBySymmetry(cell, group);
            QVERIFY(origin);
            // Shift(dx, dy) brings pixel (dx, dy) to (0, 0). The origin isn't compared with (5,
            // 3), because a group may have several that are equally right, and a mirror alone
            // leaves y free.
            cell.Shift(float(origin->x), float(origin->y));
            QVERIFY(Asymmetry(cell, operations) < 0.01);
        }
    }

    /// Few reflections leave no other way to tell where the glide lines are.
    void followsGlideLines()
    {
        const auto operations = GroupOf({kQuarterTurn, {-1, 0, 0, 1, kHalf, kHalf}});
        // The glide moves by half a cell along both axes, which adds (h + k)·π to the phase of
        // wave (h, k). So the copies of (1, 2) and (3, 2) change their sign, while those of (1, 3)
        // keep it.
        for (const QPoint index : {QPoint(1, 2), QPoint(3, 2), QPoint(1, 3)}) {
            TImage cell = Symmetric(operations, 90, [&](int x, int y) {
                return std::cos(TwoPi * (index.x() * x + index.y() * y) / kSize);
            });
            cell.Shift(-5, -3);
            const DPoint origin = *FindOriginBySymmetry(cell, 11);
            cell.Shift(float(origin.x), float(origin.y));
            QVERIFY(Asymmetry(cell, operations) < 0.01);
        }
    }

    /// Rounding doesn't choose among equally good ones.
    void takesTheFirstOfEqualOrigins()
    {
        for (const unsigned seed : {1, 2, 3, 4, 5}) {
            TImage cell = CellWith(GroupOf({kHalfTurn}), 90, seed);
            QCOMPARE(*FindOriginBySymmetry(cell, 1), DPoint(0, 0));
            // The twofold axes were at 0 and 12 in x and y. Now they are at 17 and 5 in x, 3 and
            // 15 in y, and (5, 3) comes first.
            cell.Shift(-17, -3); // half a cell behind another twofold axis
            QCOMPARE(*FindOriginBySymmetry(cell, 1), DPoint(5, 3));
        }
    }

    void refusesCellsOfAnotherShape()
    {
        const TImage square = CellWith(GroupOf({kHalfTurn}), 90, 1), skewed = CellWith(GroupOf({kHalfTurn}), 91.5, 1);
        // Mirrors and quarter turns need a right angle, which 91.5 degrees is too far from. The
        // next lines refuse a right angle for a threefold group and sides that differ by 4 % for a
        // fourfold one. Each of the four refusals leaves one message.
        QVERIFY(!FindOriginBySymmetry(skewed, 2) && !FindOriginBySymmetry(skewed, 9));
        QVERIFY(!FindOriginBySymmetry(square, 12));
        QVERIFY(!FindOriginBySymmetry(TImage(24, 25), 9));
        QCOMPARE(Recorded().messages.size(), 4);
        // A half turn fits a cell of any angle, and group 0 asks for no symmetry, so its origin is
        // the default point.
        QVERIFY(FindOriginBySymmetry(skewed, 1));
        QCOMPARE(*FindOriginBySymmetry(skewed, 0), DPoint());
        // Sides that differ by 2 % still pass as equal.
        QVERIFY(FindOriginBySymmetry(TImage(100, 102), 9));
    }

    void leavesImagesWithoutContent()
    {
        // A single NaN spreads to every sum it enters, so no origin could be better than another.
        // The answer is then the default point rather than a refusal.
        TImage broken(8, 8);
        broken.SetPixel(3, 3, NAN);
        for (const TImage &image : {TImage(1, 1), TImage(7, 1), TImage(16, 16), broken})
            QCOMPARE(*FindOriginBySymmetry(image, 1), DPoint());
    }
};

TAVRO_TEST(TOriginTest)
#include "origintest.moc"
