/*
 * Checks the masks laid over images and their transforms: the weights they make, how the mouse and
 * keys change them, their option panels and their texts. A test builds a TTransform, adds masks to
 * its view with their tools, changes fields or sends events, and compares weights, fields or texts
 * with numbers worked out independently. The tests share only what the recording host noted and
 * the application's font; the first is cleared before each test, the second put back by the test
 * that changes it. Weights of a transform have the centre at element (0, 0), so the tests read
 * them with wrapped coordinates.
 */
#include "displayobjects/mask.h"

#include "core/lists.h"
#include "displayobjects/maskpanels.h"
#include "support/recordinghost.h"
#include "support/test.h"
#include "support/toolview.h"

#include <QCheckBox>
#include <QContextMenuEvent>
#include <QLineEdit>

#include <cmath>
#include <numeric>

// Needed before the columns of type DPoint: QTest keeps the values of a row as variants, and
// QFETCH asks for them by type.
Q_DECLARE_METATYPE(DPoint)

namespace {

// Short names for the tables of rows. Many tests call a local pointer ring, spot, lattice, wedge
// or lines, which hides the name here, so they spell out the tool's constant.
constexpr int spot = kSpotMaskTool, lattice = kLatticeMaskTool, ring = kAnnularMaskTool,
              wedge = kWedgeMaskTool, lines = kLineMaskTool;

/// A transform in a view.
struct TTransform {
    explicit TTransform(int width = 256, int height = 256, double zoom = 1)
        : image(width, height), view(&image, zoom)
    {
        // Only marks the image as a transform, without calculating one. The tests of weights need
        // the size and the order of the elements, not the values.
        image.SetRealSpace(false);
    }
    /// Puts a mask over it as its tool does.
    template<typename T>
    T *Add(int tool)
    {
        // Press and release are at the same place, so the mask gets the size and position of a new
        // one, which the tests then count on.
        return view.DrawWith<T>(tool, {1, 1}, {1, 1});
    }
    /// From the centre.
    DPoint At(double x, double y) const { return {image.width / 2 + x, image.height / 2 + y}; }

    // The view holds a pointer to the image, so the image has to stand first: members are made in
    // this order and destroyed in reverse.
    TImage image;
    TToolView view;
};

// Starts from 0.0 and not 0, so the floats are added up as doubles. Hard masks give whole numbers,
// which can be compared exactly.
double Sum(const TArray &array)
{
    return std::accumulate(array.Read(), array.Read() + array.count, 0.0);
}

/// The weight at a place from the centre.
float WeightAt(const TArray &weights, int x, int y)
{
    // Wrapping lets negative places reach the far end: (16, -16) in a transform of 256 pixels is
    // element (16, 240).
    return *weights.ElementPtrWrapped(x, y);
}

QString Text(const DPoint &point)
{
    return QString::asprintf("%.4g,%.4g", point.x, point.y);
}

/// All numbers of two texts.
bool AreClose(QString text, QString expected, double tolerance)
{
    // Both texts come by value, so replacing the commas leaves the caller's alone. "40,20 8"
    // becomes the numbers 40, 20 and 8. With both ends given, std::equal also fails if one text
    // has more numbers than the other.
    const QStringList numbers = text.replace(',', ' ').split(' '), others = expected.replace(',', ' ').split(' ');
    return std::equal(numbers.begin(), numbers.end(), others.begin(), others.end(),
                      [=](const QString &a, const QString &b) {
                          return std::abs(a.toDouble() - b.toDouble()) <= tolerance;
                      });
}

// Counts the "cMsk" messages of one commander, so that a test can tell that a change was announced
// and that it was announced once.
class TEar : public TListener {
public:
    explicit TEar(TCommander *commander) : TListener(commander) { ListenTo(Code("cMsk")); }
    void RespondToMessage(TMessage *) override { ++heard; }
    int heard = 0;
};

} // namespace

// Qt Test runs the private slots one by one; a slot ending in _data supplies the rows for the one
// named before it. Each test makes its own transform, so none depends on another having run.
class TMaskTest : public QObject {
    Q_OBJECT
private slots:
    // Runs before every test and every row, so a description found later stems from that test.
    void init() { Recorded().Clear(); }
    void sizes();
    void spots();
    void softEdges();
    void skewedAxes();
    void wedgesAndLines();
    void latticesWithoutPoints();
    void latticesAreSymmetric();
    void unions();
    void drags_data();
    void drags();
    void stepsOrders();
    void copies();
    void panels();
    void texts_data();
    void texts();
    void textsOfFlatPixels();
    void deletedWhileInUse();
};

/// Of new masks: what passes, and what a stop mask leaves.
void TMaskTest::sizes()
{
    TTransform transform(512, 512);
    auto *ring = transform.Add<TCircleMask>(kAnnularMaskTool);
    // The radii of a new ring grow with the image: 16 and 32 at 256 pixels, 32 and 64 here. The
    // area π(64² − 32²) is about 9651, of which 9648 pixel centres lie inside.
    QCOMPARE(Sum(*ring->MakeWeightArray(transform.image)), 9648.0);
    ring->SetSoftEdge(4);
    // The soft edge lies outside the band and has half its weight 2 pixels out, so the ring counts
    // like a hard one from 30 to 66: π(66² − 30²) ≈ 10857.4.
    QVERIFY(std::abs(Sum(*ring->MakeWeightArray(transform.image)) - 10857.4) < 0.1);
    ring->useSoftEdge = false;
    ring->opaque = true;
    // A stop mask is the exact complement, so both sums together give all pixels of the image.
    QCOMPARE(Sum(*ring->MakeWeightArray(transform.image)), 512 * 512 - 9648.0);
    auto *lattice = transform.Add<TLatticeMask>(kLatticeMaskTool);
    // That is 49 × 81: seven by seven discs, with 81 pixels within 5 of each point.
    QCOMPARE(Sum(*lattice->MakeWeightArray(transform.image)), 3969.0);

    // A hole of less than 3 pixels is none.
    ring->opaque = false;
    ring->innerRadius = 2.5f;
    QCOMPARE(WeightAt(*ring->MakeWeightArray(transform.image), 0, 0), 1.0f);
    // Making the weights also writes the 0 back into the mask, so the field must be read after
    // that call and not before.
    QCOMPARE(ring->innerRadius, 0.0f);
}

void TMaskTest::spots()
{
    TTransform transform;
    TImage &image = transform.image;
    image.returnsToReal = true;
    auto *spot = transform.Add<TSpotMask>(kSpotMaskTool);
    auto weights = spot->MakeWeightArray(image);
    // A disc of radius 8 holds 197 pixels, and the spot comes with its mirror on the other side of
    // the centre.
    QCOMPARE(Sum(*weights), 394.0);
    QCOMPARE(weights->ValueAt(16, 240), 1.0f);
    QCOMPARE(weights->ValueAt(240, 16), 1.0f);
    // This is where the spot would be if the centre were at (128, 128): 128 + 16 and 128 − 16.
    QCOMPARE(weights->ValueAt(144, 112), 0.0f);
    // Two mirrored spots keep the symmetry of the transform of a real image, so the flag stays.
    // With one of them gone the inverse is complex, and making the weights has to clear the flag.
    QVERIFY(image.returnsToReal);

    spot->oneSided = true;
    weights = spot->MakeWeightArray(image);
    QCOMPARE(Sum(*weights), 197.0);
    QCOMPARE(weights->ValueAt(16, 240), 1.0f);
    QVERIFY(!image.returnsToReal);

    // A transform repeats itself, a picture ends at its border.
    spot->spotOffset = {-128, 0};
    QCOMPARE(Sum(*spot->MakeWeightArray(image)), 197.0);
    image.SetRealSpace(true);
    image.returnsToReal = true;
    weights = spot->MakeWeightArray(image);
    // The middle of the disc is on the left border. Its own column has 17 pixels, of the other 180
    // half are inside: 90 + 17 = 107.
    QCOMPARE(Sum(*weights), (197 + 17) / 2.0);
    QCOMPARE(weights->ValueAt(0, 128), 1.0f);
    // The mask is still one-sided here, but in real space symmetry about the centre says nothing
    // about the inverse, so the flag is left alone.
    QVERIFY(image.returnsToReal);
    spot->oneSided = false;
    spot->spotOffset = {40, -30};
    weights = spot->MakeWeightArray(image);
    // The spot is at (128 + 40, 128 − 30), its mirror at (128 − 40, 128 + 30). The sum is 2 only
    // if both weights are 1.
    QCOMPARE(weights->ValueAt(168, 98) + weights->ValueAt(88, 158), 2.0f);
}

void TMaskTest::softEdges()
{
    TTransform transform;
    auto *spot = transform.Add<TSpotMask>(kSpotMaskTool);
    spot->opaque = true;
    spot->SetSoftEdge(3);
    auto weights = spot->MakeWeightArray(transform.image);
    // Walks from the rim of the disc, 8 pixels from its middle, outwards. The stop mask is
    // expected to rise from 0 over 0.134 and 0.5 to 1, where the edge of 3 pixels ends.
    for (int i = 0; i < 4; ++i)
        QVERIFY(std::abs(WeightAt(*weights, 16 + 8 + i, -16) - (1 - std::cos(i * Pi / 6))) < 1e-6);

    // No weight lies outside 0 … 1, whatever the radius.
    spot->opaque = false;
    // The edge of 3 pixels is still on. Steps of 0.1 put the pixels at many different fractions of
    // the edge, not just at whole ones.
    for (float radius = 1; radius < 9; radius += 0.1f) {
        spot->spotRadius = radius;
        weights = spot->MakeWeightArray(transform.image);
        QVERIFY(weights->Min() >= 0 && weights->Max() <= 1);
    }

    // Nor does the edge of one disc take anything from the next.
    auto *lattice = transform.Add<TLatticeMask>(kLatticeMaskTool);
    // With 12 pixels between points and a radius of 8 the discs overlap, and an edge of 9 reaches
    // deep into the neighbour. Places 5 pixels from a middle are inside its disc and must keep the
    // full weight, so overlapping parts may only raise a weight.
    lattice->vectorU = {12, 0};
    lattice->spotRadius = spot->spotRadius = 8;
    spot->spotOffset = {6, -6};
    for (TMask *mask : {static_cast<TMask *>(spot), static_cast<TMask *>(lattice)}) {
        mask->SetSoftEdge(9);
        weights = mask->MakeWeightArray(transform.image);
        const DPoint middle = mask == spot ? spot->spotOffset : DPoint();
        for (const DPoint &side : {DPoint(5, 0), DPoint(-5, 0), DPoint(0, 5), DPoint(0, -5)})
            QCOMPARE(WeightAt(*weights, int(middle.x + side.x), int(middle.y + side.y)), 1.0f);
    }

    auto *ring = transform.Add<TCircleMask>(kAnnularMaskTool);
    ring->SetSoftEdge(4);
    weights = ring->MakeWeightArray(transform.image);
    for (int i = 0; i < 5; ++i) {
        // The ring's edge falls with the square of the cosine: 1, 0.854, 0.5, 0.146, 0 over 4
        // pixels. It does so outwards from radius 32 and inwards from 16.
        const double expected = std::pow(std::cos(i * Pi / 8), 2);
        QVERIFY(std::abs(WeightAt(*weights, 32 + i, 0) - expected) < 1e-6);
        QVERIFY(std::abs(WeightAt(*weights, 0, 16 - i) - expected) < 1e-6);
    }
}

/// A ring lets the same frequencies through in all directions, a spot is round, and lines are as wide as they say.
void TMaskTest::skewedAxes()
{
    TTransform transform;
    auto *const ring = transform.Add<TCircleMask>(kAnnularMaskTool);
    auto *const spot = transform.Add<TSpotMask>(kSpotMaskTool);
    // Set after the masks were added, so they keep the radii and the offset they got on square
    // axes.
    transform.image.axisAngle = 60;
    const std::unique_ptr<TArray> ofRing = ring->MakeWeightArray(transform.image),
                                  ofSpot = spot->MakeWeightArray(transform.image);
    for (int y = -60; y <= 60; ++y)
        for (int x = -60; x <= 60; ++x) {
            // With axes at 60 degrees one step in y is shown as (1/2, √0.75), which still has the
            // length 1. Lengths have to be measured there, not on the pixel grid.
            const auto distance = [](double x, double y) { return std::hypot(x + y / 2, y * std::sqrt(0.75)); };
            const double away = distance(x, y), fromSpot = std::min(distance(x - 16, y + 16), distance(x + 16, y - 16));
            // Pixels such as (16, 0) lie exactly on a circle, where rounding decides between in
            // and out. They are left out of the comparison.
            if (std::abs(away - 16) > 1e-3 && std::abs(away - 32) > 1e-3)
                QCOMPARE(WeightAt(*ofRing, x, y), away > 16 && away < 32 ? 1.f : 0.f);
            if (std::abs(fromSpot - 8) > 1e-3)
                QCOMPARE(WeightAt(*ofSpot, x, y), fromSpot < 8 ? 1.f : 0.f);
        }
    ring->innerRadius = 20;
    // The place (4, 10) is shown at (9, 8.66), which is 12.49 from the centre. On square axes it
    // would be 10.8, outside the tolerance.
    transform.view.Drag(transform.At(20, 0), transform.At(4, 10));
    QVERIFY2(std::abs(ring->innerRadius - 12.5) < 0.5, qPrintable(QString::number(double(ring->innerRadius))));

    TTransform striped;
    auto *const lines = striped.Add<TLineMask>(kLineMaskTool);
    striped.image.axisAngle = 60;
    lines->MakeWeightArray(striped.image); // tells it the axes
    lines->direction = {20, -7};
    // Comes after the direction, because the spacing vector is worked out here and stored;
    // changing the direction field later would not turn it.
    lines->SetLineDistance(30);
    lines->lineWidth = 5;
    const std::unique_ptr<TArray> ofLines = lines->MakeWeightArray(striped.image);
    const auto shown = [](double x, double y) { return DPoint(x + y / 2, y * std::sqrt(0.75)); };
    for (int y = -60; y <= 60; ++y)
        for (int x = -60; x <= 60; ++x) {
            const double across = Cross(shown(20, -7), shown(x, y)) / Length(shown(20, -7));
            QCOMPARE(WeightAt(*ofLines, x, y), std::abs(std::remainder(across, 30)) < 2.5 ? 1.f : 0.f);
        }
}

/// Against the definitions: the angle to both edges is at most that between them; a
/// pixel lies on one of the lines.
void TMaskTest::wedgesAndLines()
{
    for (const DPoint &edge : {DPoint(20, -3), DPoint(-30, -12), DPoint(-5, 20), DPoint(0, -9)}) {
        // Neither square nor even in both sizes, so mixing up width and height or assuming an even
        // middle would show.
        TTransform transform(61, 48);
        auto *wedge = transform.Add<TWedgeMask>(kWedgeMaskTool);
        wedge->edge1 = edge;
        wedge->edge2 = {10, -10};
        auto *lines = transform.Add<TLineMask>(kLineMaskTool);
        lines->direction = edge;
        lines->SetNumSpacings(2);
        lines->SetLineDistance(7);
        lines->lineWidth = 3;
        // The spacing vector spans all spacings, not one: 2 × 7 = 14. It also stands at a right
        // angle to the lines.
        QVERIFY(std::abs(Length(lines->spacingVector) - 14) < 1e-9);
        QVERIFY(std::abs(Dot(lines->spacingVector, edge)) < 1e-9);

        const auto angle = [](const DPoint &a, const DPoint &b) {
            // Rounding can push the quotient slightly past 1 for parallel vectors, and acos would
            // then give NaN.
            return std::acos(std::clamp(Dot(a, b) / Length(a) / Length(b), -1.0, 1.0));
        };
        const auto sector = wedge->MakeWeightArray(transform.image);
        const auto stripes = lines->MakeWeightArray(transform.image);
        // The small extra lets in pixels that lie exactly on an edge.
        const double opening = angle(edge, wedge->edge2) + 1e-9;
        for (int y = -23; y < 24; ++y) {
            for (int x = -30; x < 30; ++x) {
                const DPoint place(x, y), mirror(-x, -y);
                // The centre has no angle, and testing x and y first keeps it from dividing by a
                // length of 0. It belongs to neither half of the wedge.
                const bool inside = (x || y)
                    && ((angle(place, edge) <= opening && angle(place, wedge->edge2) <= opening)
                        || (angle(mirror, edge) <= opening && angle(mirror, wedge->edge2) <= opening));
                QCOMPARE(WeightAt(*sector, x, y), float(inside));
                bool onLine = false;
                // The vector holds two spacings, so half of it is the step from line to line. Nine
                // steps of 7 reach 63 pixels, beyond the farthest corner at about 38.
                for (int k = -9; k <= 9; ++k)
                    onLine |= LineDistance(place, k / 2.0 * lines->spacingVector, edge) <= 1.5;
                QCOMPARE(WeightAt(*stripes, x, y), float(onLine));
            }
        }
    }

    TTransform transform;
    auto *lines = transform.Add<TLineMask>(kLineMaskTool);
    lines->direction = {0, 5};
    lines->SetLineDistance(0);
    // A distance of 0 must neither divide by zero nor fill the image: what remains is the one line
    // through the centre, a single column of 256 pixels.
    QCOMPARE(Sum(*lines->MakeWeightArray(transform.image)), 256.0);
}

void TMaskTest::latticesWithoutPoints()
{
    TTransform transform;
    auto *lattice = transform.Add<TLatticeMask>(kLatticeMaskTool);
    const auto sum = [&] { return Sum(*lattice->MakeWeightArray(transform.image)); };
    const double full = sum();
    lattice->numLatticeVectorsU = 2;
    // Points come twice as close along U: the seven columns from −96 to 96 become fifteen from
    // −112 to 112, about 2.1 times as many.
    QVERIFY(sum() > 1.9 * full);
    lattice->numLatticeVectorsU = 0;
    QCOMPARE(sum(), 0.0);
    lattice->numLatticeVectorsU = 1;
    // The first vector has no length, the other two are parallel to V. Such vectors span no
    // lattice, so nothing passes.
    for (const DPoint &vector : {DPoint(0, 0), DPoint(0, 12), DPoint(0, -12)}) {
        lattice->vectorU = vector;
        QCOMPARE(sum(), 0.0);
    }
    // As dense as it gets: a point at every pixel, all but the corners.
    lattice->numLatticeVectorsU = lattice->numLatticeVectorsV = 30000;
    lattice->vectorU = {3, 0};
    QVERIFY(sum() > 255 * 255 - 50);
    transform.view.grab();
}

/// Each point has its mirror, also the farthest in the corners and those between two pixels.
void TMaskTest::latticesAreSymmetric()
{
    TTransform transform;
    auto *lattice = transform.Add<TLatticeMask>(kLatticeMaskTool);
    for (int length = 20; length < 60; ++length) {
        lattice->vectorU = DPoint(length, length);
        lattice->vectorV = DPoint(length, -length);
        // Odd lengths get two orders, so half a vector ends between pixels: 21 / 2 = 10.5. There
        // rounding has to go opposite ways for a point and its mirror.
        lattice->numLatticeVectorsU = lattice->numLatticeVectorsV = 1 + length % 2;
        const auto weights = lattice->MakeWeightArray(transform.image);
        for (int i = 0; i * length < 120; ++i)
            QCOMPARE(WeightAt(*weights, i * length, i * length), 1.0f);
        // A plain copy. The mirroring is in reading it at (−x, −y), where 1 wraps to 255 and 0
        // stays 0.
        TArray mirrored = *weights;
        for (int y = 0; y < 256; ++y)
            for (int x = 0; x < 256; ++x)
                QCOMPARE(WeightAt(*weights, x, y), WeightAt(mirrored, -x, -y));
    }
}

void TMaskTest::unions()
{
    TTransform transform;
    // Without masks the result is null, not an array of ones, so a caller has to test it.
    QVERIFY(!UnionOfMaskWeights(transform.view, transform.image));
    transform.Add<TSpotMask>(kSpotMaskTool);
    auto *ring = transform.Add<TCircleMask>(kAnnularMaskTool);
    ring->innerRadius = 20;
    ring->outerRadius = 60;
    const auto weights = UnionOfMaskWeights(transform.view, transform.image);
    // The middle of the spot is 22.6 from the centre and thus also in the ring that starts at 20.
    // Overlapping masks must not add up to 2.
    QCOMPARE(weights->Max(), 1.0f);
    QCOMPARE(WeightAt(*weights, 16, -16) + WeightAt(*weights, 0, 50), 2.0f);

    // Each pixel has the largest weight of all masks, whatever their order.
    for (const int tool : {kLatticeMaskTool, kLineMaskTool, kWedgeMaskTool, kAnnularMaskTool, kSpotMaskTool})
        transform.Add<TMask>(tool)->SetSoftEdge(5);
    // A stop mask joins with its own weights, 1 everywhere outside its discs. It does not cut a
    // hole into what the others let through.
    static_cast<TMask *>(transform.view.NewestOfType(Code("mask")))->opaque = true;
    const auto all = UnionOfMaskWeights(transform.view, transform.image);
    TArray largest(256, 256, TArray::kReal);
    for (TObject *const mask : *transform.view.displayObjects)
        largest.MaxWith(*static_cast<TMask *>(mask)->MakeWeightArray(transform.image));
    // Taking the larger of two floats does no rounding, so the arrays must be equal bit for bit.
    QVERIFY(std::equal(largest.Read(), largest.Read() + largest.count, all->Read()));

    // Multiplies both parts of a transform.
    transform.image.FFT();
    transform.image.array = std::complex<float>(2, 3);
    ring->ApplyToImage(transform.image);
    // An element is two floats, the real and the imaginary part. At 50 the ring has weight 1 and
    // both stay; at 0 its hole wipes them out.
    const float *const element = transform.image.array.PixelPtr(0, 50);
    QCOMPARE(std::complex<float>(element[0], element[1]), std::complex<float>(2, 3));
    QCOMPARE(*transform.image.array.PixelPtr(0, 0), 0.0f);

    // The centre follows the image.
    TImage small(64, 64);
    ring->innerRadius = 0;
    ring->outerRadius = 10;
    // Weights have the order of the data.
    QCOMPARE(WeightAt(*ring->MakeWeightArray(small), 32, 32), 1.0f);
    // The same mask and image, now in the order of a transform: the centre moves from (32, 32) to
    // (0, 0).
    small.SetRealSpace(false);
    QCOMPARE(WeightAt(*ring->MakeWeightArray(small), 0, 0), 1.0f);
}

void TMaskTest::drags_data()
{
    QTest::addColumn<int>("tool");
    QTest::addColumn<DPoint>("from"); // these two: from the centre
    QTest::addColumn<DPoint>("to");
    // The numbers in the order in which drags() writes them: the fields that a drag can change,
    // including those that should stay as they were.
    QTest::addColumn<QString>("expected");

    // The centre is at 128, 128.
    QTest::newRow("ring, inside") << ring << DPoint(16, 0) << DPoint(0, -24) << "24 32";
    QTest::newRow("ring, no hole") << ring << DPoint(-16, 0) << DPoint(0, 0) << "0 32";
    QTest::newRow("ring, outside") << ring << DPoint(0, 32) << DPoint(-30, -40) << "16 50";
    // The place (22, 22) is 31.1 from the centre, 0.9 inside the outer circle. A circle can be
    // taken anywhere, not just where it has handles.
    QTest::newRow("ring, between handles") << ring << DPoint(22, 22) << DPoint(60, 0) << "16 60";
    QTest::newRow("ring, beside") << ring << DPoint(60, 60) << DPoint(0, 0) << "16 32";
    QTest::newRow("spot") << spot << DPoint(16, -16) << DPoint(40, 20) << "40,20 8";
    // The pointer holds the mirror, so the spot itself goes to the opposite place.
    QTest::newRow("spot, mirror") << spot << DPoint(-16, 16) << DPoint(40, 20) << "-40,-20 8";
    QTest::newRow("spot, circle") << spot << DPoint(24, -16) << DPoint(36, -16) << "16,-16 20";
    QTest::newRow("spot, other circle") << spot << DPoint(-16, 24) << DPoint(-16, 36) << "16,-16 20";
    QTest::newRow("lattice, U") << lattice << DPoint(32, 0) << DPoint(40, 8) << "40,8 0,-32 5";
    QTest::newRow("lattice, V") << lattice << DPoint(0, -32) << DPoint(12, -40) << "32,0 12,-40 5";
    QTest::newRow("lattice, circle") << lattice << DPoint(-5, 0) << DPoint(0, 12) << "32,0 0,-32 12";
    // Between its handles a lattice has nothing to move; all numbers stay those of a new one.
    QTest::newRow("lattice, body") << lattice << DPoint(18, 0) << DPoint(0, 60) << "32,0 0,-32 5";
    QTest::newRow("wedge, first") << wedge << DPoint(32, -16) << DPoint(40, 4) << "40,4 16,-32";
    QTest::newRow("wedge, second") << wedge << DPoint(14, -33) << DPoint(-8, -40) << "32,-16 -8,-40";
    // Across lines in the direction (64, −32) lies (−0.447, −0.894), the distance is 25.6.
    QTest::newRow("lines, direction") << lines << DPoint(64, -32) << DPoint(60, 0) << "60,0 0,-25.6 25.6";
    // The vector keeps its right angle to the lines and here takes the y of the pointer: for −40
    // that gives (−20, −40), of length 44.7. It is not the nearest point on the normal, which
    // would give 35.8.
    QTest::newRow("lines, distance") << lines << DPoint(-12, -24) << DPoint(0, -40) << "64,-32 -20,-40 44.7";
    QTest::newRow("lines, mirror") << lines << DPoint(12, 24) << DPoint(0, 20) << "64,-32 -10,-20 22.4";
}

void TMaskTest::drags()
{
    QFETCH(int, tool);
    QFETCH(DPoint, from);
    QFETCH(DPoint, to);
    QFETCH(QString, expected);
    for (const double zoom : {0.5, 1.0, 3.0}) {
        TTransform transform(256, 256, zoom);
        auto *mask = transform.Add<TMask>(tool);
        QVERIFY(mask->IsSelected());
        TEar ear(mask);
        transform.view.Drag(transform.At(from.x, from.y), transform.At(to.x, to.y));

        QString text;
        if (auto *ring = dynamic_cast<TCircleMask *>(mask))
            text = QString::asprintf("%.3g %.3g", ring->innerRadius, ring->outerRadius);
        else if (auto *spot = dynamic_cast<TSpotMask *>(mask))
            text = Text(spot->spotOffset) + QString::asprintf(" %.3g", spot->spotRadius);
        else if (auto *lattice = dynamic_cast<TLatticeMask *>(mask))
            text = Text(lattice->vectorU) + ' ' + Text(lattice->vectorV)
                   + QString::asprintf(" %.3g", lattice->spotRadius);
        else if (auto *wedge = dynamic_cast<TWedgeMask *>(mask))
            text = Text(wedge->edge1) + ' ' + Text(wedge->edge2);
        else if (auto *lines = dynamic_cast<TLineMask *>(mask))
            text = Text(lines->direction) + ' ' + Text(lines->spacingVector)
                   + QString::asprintf(" %.3g", lines->lineDistance);
        // At half size a pixel of the screen covers two of the image, so not each place can be hit
        // exactly.
        if (zoom >= 1)
            QCOMPARE(text, expected);
        else // half a pixel of the screen beside
            QVERIFY2(AreClose(text, expected, 1), qPrintable(text));
        // The moves in between are not announced. A press that misses leaves the mask unselected
        // and has to stay silent.
        QCOMPARE(ear.heard, mask->IsSelected() ? 1 : 0); // at the end of the drag
    }
}

void TMaskTest::stepsOrders()
{
    const Qt::KeyboardModifiers up = Qt::AltModifier, down = Qt::AltModifier | Qt::ShiftModifier;
    for (const double zoom : {0.5, 1.0, 4.0}) {
        TTransform transform(256, 256, zoom);
        TToolView &view = transform.view;
        auto *lattice = transform.Add<TLatticeMask>(kLatticeMaskTool);
        view.Click(transform.At(32, 0), up);
        view.Click(transform.At(32, 0), up);
        // A click without Alt must not count: only the two before it raise the order from 1 to 3.
        // The next takes V from 1 to 0, which is allowed for a lattice.
        view.Click(transform.At(32, 0));
        view.Click(transform.At(0, -32), down);
        QCOMPARE(lattice->numLatticeVectorsU, 3);
        QCOMPARE(lattice->numLatticeVectorsV, 0);
        // Taken away so that the clicks below can only meet the lines.
        view.RemoveDisplayObject(lattice);

        auto *lines = transform.Add<TLineMask>(kLineMaskTool);
        lines->direction = {64, 0};
        lines->SetLineDistance(30);
        view.Click(transform.At(0, -30), up);
        QCOMPARE(lines->numSpacings, 2);
        // The spacing vector keeps its length of 30 and is divided more finely. Its handles
        // therefore stay where they are, and the mirror at (0, 30) can be clicked next.
        QCOMPARE(lines->lineDistance, 15.0f);
        // One click more than needed would already go below 1: the first brings 2 back to 1, the
        // others must do nothing. The width further down has the same limit.
        for (int i = 0; i < 3; ++i)
            view.Click(transform.At(0, 30), down);
        QCOMPARE(lines->numSpacings, 1);
        view.Click(transform.At(64, 0), up);
        QCOMPARE(lines->lineWidth, 2.0f);
        for (int i = 0; i < 3; ++i)
            view.Click(transform.At(64, 0), down);
        QCOMPARE(lines->lineWidth, 1.0f);
    }
}

/// Dragged with Alt.
void TMaskTest::copies()
{
    TTransform transform;
    auto *spot = transform.Add<TSpotMask>(kSpotMaskTool);
    spot->opaque = spot->oneSided = true;
    spot->SetSoftEdge(2);
    transform.view.panAllowed = false; // where it is, Alt moves the picture
    transform.view.Drag(transform.At(16, -16), transform.At(50, 50), Qt::AltModifier);
    QCOMPARE(transform.view.Count(), 2);
    auto *copy = static_cast<TSpotMask *>(transform.view.displayObjects->NewestItem());
    QCOMPARE(copy->spotOffset, DPoint(50, 50));
    QCOMPARE(spot->spotOffset, DPoint(16, -16));
    QVERIFY(copy->opaque && copy->oneSided && copy->SoftEdge() == 2);
    QVERIFY(copy->IsSelected() && !spot->IsSelected());
    // The text is that of the copy: √(50² + 50²) = 70.71. The original would give 22.63.
    QVERIFY(Recorded().description.startsWith("Spot Mask: \nU = 70.71 Px"));
}

void TMaskTest::panels()
{
    TTransform transform;
    const auto type = [](TMask *mask, const char *name, const QString &text) {
        auto *const edit = mask->panel->findChild<QLineEdit *>(name);
        // With the old text selected the first key replaces it. The keys arrive one by one, so the
        // panel also sees each unfinished number, such as 1 on the way to 12.
        edit->selectAll();
        QTest::keyClicks(edit, text);
        return edit->text();
    };
    const auto click = [](TMask *mask, const char *name) {
        mask->panel->findChild<QCheckBox *>(name)->click();
    };

    auto *spot = transform.Add<TSpotMask>(kSpotMaskTool);
    const QPoint place = transform.view.OnScreen(transform.At(16, -16));
    QContextMenuEvent event(QContextMenuEvent::Mouse, place, {70, 80});
    QApplication::sendEvent(&transform.view, &event);
    QVERIFY(spot->panel->isVisible());
    QCOMPARE(spot->panel->pos(), QPoint(70, 80));
    TPropertyWindow *const panel = spot->panel.get();
    // Closing only hides the window. The mask keeps it and shows the same one again, so the
    // pointer taken above stays valid.
    panel->close();
    spot->ShowOptions();
    QVERIFY(panel == spot->panel.get() && panel->isVisible());

    TEar ear(spot);
    type(spot, "edgeWidth", "7");
    // Typing a width also ticks the box, in a single message. Clearing the box makes the edge 0
    // but keeps the 7 for the next time, while typing 0 leaves it clear.
    QVERIFY(panel->findChild<QCheckBox *>("useSoftEdge")->isChecked());
    QCOMPARE(spot->SoftEdge(), 7);
    click(spot, "useSoftEdge");
    QCOMPARE(spot->SoftEdge(), 0);
    QCOMPARE(spot->edgeWidth, 7);
    type(spot, "edgeWidth", "0");
    QVERIFY(!panel->findChild<QCheckBox *>("useSoftEdge")->isChecked());
    click(spot, "opaque");
    click(spot, "oneSided");
    QVERIFY(spot->opaque && spot->oneSided);
    // One message for each of the two widths and the three clicks. A radius of 0 is refused: no
    // message, and the mask keeps its 8.
    QCOMPARE(ear.heard, 5);
    type(spot, "spotRadius", "0");
    QCOMPARE(ear.heard, 5);
    QCOMPARE(spot->spotRadius, 8.0f);
    type(spot, "spotRadius", "12");
    QCOMPARE(spot->spotRadius, 12.0f);
    // The circle of radius 12 around (16, -16) passes through (28, -16), so this takes the radius
    // to 20. The open panel has to follow.
    transform.view.Drag(transform.At(28, -16), transform.At(36, -16));
    QCOMPARE(panel->findChild<QLineEdit *>("spotRadius")->text(), QString("20"));

    auto *ring = transform.Add<TCircleMask>(kAnnularMaskTool);
    ring->innerRadius = 4;
    ring->outerRadius = 6;
    ring->ShowOptions();
    // What each entry leaves in the mask. An inner radius of 12 doesn't fit the outer 6 and waits
    // until 20.5 is typed; likewise 8.25 waits until the inner one is 4. A comma counts as the
    // decimal point, and "4 px" is no number and changes nothing.
    const std::tuple<const char *, const char *, DPoint> typed[] = {{"innerRadius",
                                                                     "12",
                                                                     {4, 6}}, // waits for the outer one
                                                                    {"outerRadius", "20.5", {12, 20.5}},
                                                                    {"outerRadius", "8,25", {12, 20.5}},
                                                                    {"innerRadius", "4", {4, 8.25}},
                                                                    {"innerRadius", "4 px", {4, 8.25}}};
    for (const auto &[name, text, radii] : typed) {
        type(ring, name, text);
        QCOMPARE(DPoint(double(ring->innerRadius), double(ring->outerRadius)), radii);
    }
    QCOMPARE(Recorded().description, ring->GetInfoText());
    ring->panel->update(); // as a drag does
    QCOMPARE(ring->panel->findChild<QLineEdit *>("innerRadius")->text(), QString("4"));

    const QFont font = QApplication::font();
    // Set before the panel is made, which has to fit its fields to the font in use. It belongs to
    // the whole application, so it is put back below.
    QApplication::setFont({font.family(), 18});
    auto *lines = transform.Add<TLineMask>(kLineMaskTool);
    lines->SetLineDistance(100);
    lines->ShowOptions();
    const auto *const distance = lines->panel->findChild<QLineEdit *>("lineDistance");
    QVERIFY(distance->width() > distance->fontMetrics().horizontalAdvance("28.2843")); // with its first digit
    QApplication::setFont(font);
    type(lines, "numLatticeVectorsV", "4");
    // The vector keeps its 100, now shared by 4 spacings. A new distance works the other way and
    // stretches the vector: 4 × 12.5 = 50.
    QCOMPARE(lines->lineDistance, 25.0f);
    QCOMPARE(lines->panel->findChild<QLineEdit *>("lineDistance")->text(), QString("25"));
    type(lines, "lineDistance", "12.5");
    QVERIFY(std::abs(Length(lines->spacingVector) - 50) < 1e-6);

    auto *lattice = transform.Add<TLatticeMask>(kLatticeMaskTool);
    lattice->ShowOptions();
    type(lattice, "numLatticeVectorsV", "3");
    QCOMPARE(lattice->numLatticeVectorsV, 3);
    auto *wedge = transform.Add<TWedgeMask>(kWedgeMaskTool);
    // Set before the panel opens, so the box has to start ticked; only then does a click clear it.
    wedge->opaque = true;
    wedge->ShowOptions();
    click(wedge, "opaque");
    QVERIFY(!wedge->opaque);
}

void TMaskTest::texts_data()
{
    QTest::addColumn<int>("tool");
    QTest::addColumn<int>("unit");
    QTest::addColumn<QString>("expected");
    QTest::newRow("spot") << spot << 4 << "Spot Mask: \nU = 0.0226 1/A \nGa = 45.00 Deg";
    QTest::newRow("ring") << ring << 2 << "Circular Mask: \nR1 = 0.0160 nm \nR2 = 0.0320 nm";
    QTest::newRow("lattice") << lattice << 5 << "Lattice Mask: \nU=0.0320nm-1 V=0.0320nm-1\nGa=90.00 Deg";
    QTest::newRow("lines") << lines << 3 << "Line Mask: \nSpacing = 0.0256 1/Px \nGa = 26.57 Deg";
    QTest::newRow("wedge") << wedge << 6 << "Wedge Mask: \nGa1 = 26.57 Deg \nGa2 = 63.43 Deg";
    // Lengths in this unit have no text for a spot. The wedge above has the same unit and does get
    // one, as it shows nothing but angles.
    QTest::newRow("other unit") << spot << 6 << "";
}

void TMaskTest::texts()
{
    QFETCH(int, tool);
    QFETCH(int, unit);
    TTransform transform;
    transform.image.unitCode = unit;
    // Pixels times 0.001 give the numbers of the rows: the spot is √(16² + 16²) = 22.6 from the
    // centre, hence 0.0226. Angles count upwards, against y: (64, −32) is at 26.57 degrees.
    transform.image.samplingX = transform.image.samplingY = 0.001f;
    auto *mask = transform.Add<TMask>(tool);
    QTEST(mask->GetInfoText(), "expected");
}

/// As those of the transform of an image that isn't square.
void TMaskTest::textsOfFlatPixels()
{
    TTransform transform;
    transform.image.SetCalibration(0.001, 0.002, kPerAngstrom);
    auto *const mask = transform.Add<TSpotMask>(spot);
    // In units this is 0.02 across and 0.02 up, so 45 degrees and 0.0283. In pixels it would be
    // 26.57 degrees.
    mask->spotOffset = {20, -10};
    QCOMPARE(mask->GetInfoText(), QString("Spot Mask: \nU = 0.0283 1/A \nGa = 45.00 Deg"));
    auto *const bars = transform.Add<TLineMask>(lines);
    bars->direction = {20, -10};
    // At a right angle to the lines in pixels, but not in units. The spacing is therefore the part
    // across the lines, (0.01 + 0.04) / √2 = 0.0354, and not the length of the vector.
    bars->spacingVector = {10, 20};
    bars->numSpacings = 1;
    // Lines at 45 degrees through (0, 0) and (0.01, 0.04).
    QCOMPARE(bars->GetInfoText(), QString("Line Mask: \nSpacing = 0.0354 1/A \nGa = 45.00 Deg"));
    transform.image.unitX = "1/mrad"; // has no code
    QCOMPARE(mask->GetInfoText(), QString("Spot Mask: \nU = 0.0283 1/mrad \nGa = 45.00 Deg"));
}

void TMaskTest::deletedWhileInUse()
{
    // A handle for each kind of mask, such as the rim of the spot at 16 + 8, so that the press
    // really starts a drag.
    const std::pair<int, DPoint> kHandles[] = {
        {spot, {24, -16}}, {lattice, {32, 0}}, {ring, {32, 0}}, {wedge, {32, -16}}, {lines, {64, -32}}};
    for (const auto &[tool, handle] : kHandles) {
        TTransform transform;
        auto *mask = transform.Add<TMask>(tool);
        mask->ShowOptions();
        // Becomes null by itself when the window is destroyed, which shows that the panel goes at
        // once together with its mask.
        const QPointer<QWidget> panel = mask->panel.get();
        TEar ear(mask);
        transform.view.Press(transform.At(handle.x, handle.y));
        transform.view.MoveTo(transform.At(40, 0));
        // The button is still down. The ear outlives the mask it listens to and must have heard of
        // the change just once.
        QTest::keyClick(&transform.view, Qt::Key_Delete);
        QCOMPARE(transform.view.Count(), 0);
        QVERIFY(!panel);
        QCOMPARE(ear.heard, 1);
        // The rest of the drag arrives when its mask no longer exists. The view has to have
        // forgotten the mask by then, also for painting.
        transform.view.MoveTo(transform.At(50, 0));
        transform.view.Release(transform.At(50, 0));
        transform.view.grab();
    }
}

// The class has Q_OBJECT in a .cpp file, so the code that moc makes for it must be included here,
// after the class.
TAVRO_TEST(TMaskTest)
#include "masktest.moc"
