/*
 * Samples a wave at its peaks plane by plane through focus, then fits circles to those paths and
 * searches for the point they share. FollowPeaks fills TPeakPaths, and the later steps read and
 * overwrite fields of that one structure, so their order matters. One route fits whole paths,
 * estimates and refines the common point, fits again through it and reads off the focus opposite
 * it. The other finds the longest step of each path first and works on the planes around it. Steps
 * that lack what they need, such as circles or a common point, return early.
 */
#include "propagation/peakpaths.h"

#include "core/array.h"
#include "core/host.h"
#include "core/leastsquares.h"
#include "core/numbers.h"
#include "core/pixelloops.h"
#include "displayobjects/peaklist.h"
#include "documents/image.h"
#include "exitwave/wave.h"
#include "peaks/circlefit.h"

#include <QElapsedTimer>
#include <QThread>

#include <cmath>

namespace {

constexpr int kShownEvery = 50;      ///< ms
constexpr double kLeastReach = 1e-5; ///< of a path; transforms of floats move values by less
// Also the piece size when circles are paired in EstimateFromIntersections.
constexpr int kPathsPerPiece = 64;

// Pieces run in parallel, so work may change its own path and read what all share, but must not
// add or remove peaks.
template<typename TWork>
void ForEachPath(TPeakPaths &paths, const TWork &work)
{
    ParallelRanges(qint64(paths.peaks.size()), kPathsPerPiece, [&](qint64 begin, qint64 end) {
        for (; begin < end; ++begin)
            work(paths.peaks[size_t(begin)]);
    });
}

/// Some circle fits one or two points too, and what rounding makes of a value that stands still.
bool HasCircle(const TPeakPath &path, int begin, int end)
{
    // Distances count from the first plane of the range and not from plane to plane, so that many
    // tiny steps of rounding don't add up to a movement.
    double reach = 0;
    for (int plane = begin + 1; plane < end; ++plane)
        reach = std::max(reach, Length(path.At(plane) - path.At(begin)));
    return end - begin > 2 && reach > kLeastReach;
}

/// Fits the circle of some planes. The result is the sum of squares.
double FitPath(TPeakPath &path, int begin, int end)
{
    // Cleared first, so that a path which fails the test below doesn't keep the circle of an
    // earlier fit.
    path.circle.reset();
    if (!HasCircle(path, begin, end))
        return 0;
    // One column for each plane, with the real parts in row 0 and the imaginary parts in row 1.
    TArray points(end - begin, 2, TArray::kReal);
    std::copy(path.re.begin() + begin, path.re.begin() + end, points.PixelPtr(0, 0));
    std::copy(path.im.begin() + begin, path.im.begin() + end, points.PixelPtr(0, 1));
    TPlaneCircle circle;
    const double sum = FitCircle(points, circle.centre.x, circle.centre.y, circle.radius);
    // Values on a straight line can drive the radius to infinity. Such a path counts as one
    // without a circle, which the other steps skip.
    if (std::isfinite(sum) && std::isfinite(circle.radius))
        path.circle = circle;
    return sum;
}

/// The same for a circle through a point: |q|² = 2 q · c is linear in the centre, both counted
/// from that point.
double FitPathThrough(const DPoint &point, TPeakPath &path, int begin, int end)
{
    // An empty range is a way to clear the circle: the planes that the callers choose may be none.
    path.circle.reset();
    TPlaneProducts products;
    for (int plane = begin; plane < end; ++plane) {
        const DPoint q = path.At(plane) - point;
        // One equation for each plane, with 2q as the factors of the centre and |q|² as the right
        // side. For q = (1, 1) it reads 2x + 2y = 2, which a centre at (1, 0) fulfils.
        products.Add(2 * q, Dot(q, q));
    }
    // When all q point along one line, the centre could move across it without changing the
    // equations.
    if (begin == end || products.IsOpen(1e-12))
        return 0;
    const DPoint centre = products.Solution(0);
    double sum = 0;
    for (int plane = begin; plane < end; ++plane) {
        const DPoint q = path.At(plane) - point;
        // What is left is the power of the value with respect to the circle, a difference of
        // squares and not a distance.
        const double rest = Dot(q, q) - 2 * Dot(q, centre);
        sum += rest * rest;
    }
    // The radius isn't fitted by itself: the circle runs through the point, so it is the distance
    // from there to the centre.
    path.circle = TPlaneCircle{point + centre, Length(centre)};
    return sum;
}

// The opposite point follows from the circle and the common point, so it is stale once either is
// computed anew.
void ForgetOpposites(TPeakPaths &paths)
{
    for (TPeakPath &path : paths.peaks)
        path.opposite.reset();
}

// Paths without a circle are left out, so an index into the result is no index into the peaks.
std::vector<TPlaneCircle> CirclesOf(const TPeakPaths &paths)
{
    std::vector<TPlaneCircle> circles;
    for (const TPeakPath &path : paths.peaks)
        if (path.circle)
            circles.push_back(*path.circle);
    return circles;
}

/// Of a point: 0 on the circle, above 0 outside.
double Power(const TPlaneCircle &circle, const DPoint &point)
{
    const DPoint away = point - circle.centre;
    return Dot(away, away) - circle.radius * circle.radius;
}

// The two medians are taken apart from each other, so the result need not be a value that occurs
// in the wave. Each conversion works on a copy of its own because it changes the array.
DPoint MedianOfParts(const TArray &wave)
{
    TArray real = wave, imaginary = wave;
    real.ToRealPart();
    imaginary.ToImaginary(false);
    return {double(real.Median(false)), double(imaginary.Median(false))};
}

// The list must not be empty, or this divides by zero. FindCommonPoint returns before it gets here
// without circles.
double MeanSquare(const std::vector<TPlaneCircle> &circles, const DPoint &point)
{
    double sum = 0;
    for (const TPlaneCircle &circle : circles)
        sum += Power(circle, point) * Power(circle, point);
    return sum / double(circles.size());
}

} // namespace

// --- propagation

std::optional<TPeakPaths> FollowPeaks(const TImage &wave, const TPeakList &peaks, const TFocusPlanes &planes, float kV,
                                      const DPoint &sampling,
                                      const std::function<void(double focus, const TArray &wave)> &reached)
{
    // The initialisers follow the order of the fields in TPeakPaths; the three empty ones are the
    // peaks, the common point and the centre circle.
    TPeakPaths paths{planes, sampling, wave.axisAngle, MedianOfParts(wave.array), {}, {}, {}};
    // Both ends count: 10 steps make 11 planes, from planes.from to ten steps further.
    const int count = planes.steps + 1;
    for (const auto &peak : peaks.Peaks()) {
        TPeakPath path;
        path.id = peak->id;
        path.x = peak->x;
        path.y = peak->y;
        // Sized before the rounds start, so that take can store a value by the index of its plane,
        // whatever order the planes come in.
        path.re.resize(size_t(count));
        path.im.resize(size_t(count));
        paths.peaks.push_back(std::move(path));
    }

    const auto progress = NewLateProgressReporter("Propagating the Wavefunction");
    const auto focusOf = [&](int plane) { return planes.from + plane * planes.Step(); };
    const int perRound = QThread::idealThreadCount();
    QElapsedTimer sinceShown;
    sinceShown.start();
    // A round has as many planes as the machine has threads. With 21 planes and 8 threads the
    // rounds are 0 to 7, 8 to 15 and 16 to 20. Display and progress have their turn between
    // rounds.
    for (int first = 0; first < count; first += perRound) {
        const int last = std::min(first + perRound, count) - 1;
        std::vector<float> changes;
        // Each change counts from the given wave and not from the plane before, so errors don't
        // pile up along the path.
        for (int plane = first; plane <= last; ++plane)
            changes.push_back(float(focusOf(plane)));
        TArray lastWave;
        // The index i counts within the round, so first has to be added to get the plane.
        const auto take = [&](int i, TImage &shifted) {
            const TArray &values = shifted.array;
            const auto plane = size_t(first + i);
            for (TPeakPath &path : paths.peaks) {
                path.re[plane] = values.InterpolateReal(float(path.x), float(path.y));
                path.im[plane] = values.InterpolateImaginary(float(path.x), float(path.y));
            }
            // The last plane of the round is kept for the display, which gets it after the round
            // has ended.
            if (first + i == last)
                lastWave = values;
        };
        if (!PropagateThroughFocus(wave, changes, kV, float(sampling.x), float(sampling.y), take))
            return {};
        // The first round is shown at once. Later ones wait until the interval has passed, so that
        // drawing doesn't slow down a fast propagation.
        if (first == 0 || sinceShown.elapsed() >= kShownEvery) {
            reached(focusOf(last), lastWave);
            sinceShown.restart();
        }
        // Asked once a round, so a stop takes effect when the round is done. The values gathered
        // so far are dropped.
        if (progress->Report(float(last + 1) / float(count)))
            return {};
    }
    return paths;
}

// --- circles

void FitCircles(TPeakPaths &paths, bool logs)
{
    ForgetOpposites(paths);
    // One slot for each path, so that parallel pieces write their sums without a lock.
    std::vector<double> sums(paths.peaks.size());
    ForEachPath(paths, [&](TPeakPath &path) {
        // The address of the path within the vector gives its index, which ForEachPath doesn't
        // pass on.
        sums[size_t(&path - paths.peaks.data())] = FitPath(path, 0, path.Planes());
    });
    if (!logs)
        return;
    QString text = "\n\n*** FitCircles ***\n\n";
    for (size_t i = 0; i < paths.peaks.size(); ++i) {
        // A path without a circle is logged with zeros instead of being left out, so the numbers
        // still match the peaks.
        const TPlaneCircle circle = paths.peaks[i].circle.value_or(TPlaneCircle());
        const int number = int(i) + 1;
        text += QString::asprintf("-- Fitting Cicle # %d\n"
                                  "Fitted Cicle # %d: xo = %f, yo = %f, ro = %f  ; Chi-Square = %f\n",
                                  number, number, circle.centre.x, circle.centre.y, circle.radius, sums[i]);
    }
    WriteToLog(text);
}

void FitCentreCircle(TPeakPaths &paths, bool logs)
{
    // The circles must have been fitted before. If none was found, the centre circle stays as it
    // is.
    const std::vector<TPlaneCircle> circles = CirclesOf(paths);
    if (circles.empty())
        return;
    // Same layout as in FitPath, with a centre in each column.
    TArray points(int(circles.size()), 2, TArray::kReal);
    for (int i = 0; i < points.width; ++i) {
        *points.PixelPtr(i, 0) = float(circles[size_t(i)].centre.x);
        *points.PixelPtr(i, 1) = float(circles[size_t(i)].centre.y);
    }
    TPlaneCircle fitted;
    const double sum = FitCircle(points, fitted.centre.x, fitted.centre.y, fitted.radius);
    paths.centreCircle = fitted;
    if (logs)
        WriteToLog(QString::asprintf("\n ** Fitted Center Cicle : xo = %f, yo = %f, ro = %f  ; Chi-Square = %f **\n",
                                     fitted.centre.x, fitted.centre.y, fitted.radius, sum));
}

// --- the common point

std::optional<DPoint> EstimateCommonPoint(const TPeakPaths &paths)
{
    constexpr double kAlike = 1e-4;      // centres so near to each other, in radii
    constexpr double kOnOneLine = 0.2;   // squares across it; two kinds of columns lie there, but for noise
    const std::vector<TPlaneCircle> circles = CirclesOf(paths);
    if (circles.empty())
        return {};
    // Each circle adds its share, so that the sums below are means.
    const double share = 1.0 / double(circles.size());
    DPoint middle;
    double squares = 0;
    for (const TPlaneCircle &circle : circles) {
        middle = middle + share * circle.centre;
        squares += share * circle.radius * circle.radius;
    }
    double meanPower = 0;
    for (const TPlaneCircle &circle : circles)
        meanPower += share * Power(circle, paths.background);
    // A point at d from the background has the same power for all circles when 2 d · (centre −
    // middle) equals the circle's power at the background less the mean power. The square of d is
    // the same in each equation and drops out with the mean, which leaves a linear problem.
    TPlaneProducts products;
    for (const TPlaneCircle &circle : circles)
        products.Add(2 * (circle.centre - middle), Power(circle, paths.background) - meanPower);
    // Compares the mean square distance of the centres from their middle with that of the radii.
    // For radii around 0.5 the centres must spread by more than 0.00005. A single circle has no
    // spread and gives no estimate. The negated form also turns away values that are not numbers.
    if (!(share * (products.xx + products.yy) > 4 * kAlike * kAlike * squares))
        return {};
    // The solution counts from the background, so a direction that the circles leave open adds
    // nothing and the estimate stays near the background there.
    return paths.background + products.Solution(kOnOneLine);
}

std::optional<DPoint> EstimateFromIntersections(const TPeakPaths &paths)
{
    constexpr double kTouches = 1e-4; // of the squared radius, by which circles that touch may miss each other
    // Serves both for adding one meeting point and for joining the parts of several threads.
    struct TPoints {
        DPoint sum;
        qint64 count = 0;
        void operator+=(const TPoints &other)
        {
            sum = sum + other.sum;
            count += other.count;
        }
    };
    std::vector<const TPeakPath *> fitted;
    for (const TPeakPath &path : paths.peaks)
        if (path.circle)
            fitted.push_back(&path);
    const auto addMeeting = [](const TPeakPath &a, const TPeakPath &b, TPoints &points) {
        const DPoint between = b.circle->centre - a.circle->centre;
        const double distance = Dot(between, between), square = a.circle->radius * a.circle->radius;
        // Circles around the same centre have no line between centres to measure along.
        if (!(distance > 0))
            return;
        // From the centre of the first along the line to the other, then to both sides.
        const double along = 0.5 * (1 + (square - b.circle->radius * b.circle->radius) / distance);
        // The squared half length of the chord that the circles share. With radii 3 and 4 and
        // centres 5 apart, along is 0.36, the foot lies 1.8 from the first centre, and height is 9
        // − 3.24 = 5.76, so the points lie 2.4 to either side.
        const double height = square - along * along * distance;
        // A negative height means that the circles lie apart or one inside the other. A slight
        // miss counts as touching, and the maximum below then puts both points on the foot.
        if (height < -kTouches * square)
            return;
        const DPoint foot = a.circle->centre + along * between;
        // The vector across has the length of the distance between the centres, so dividing by the
        // squared distance under the root leaves half the chord.
        const DPoint side = std::sqrt(std::max(height, 0.0) / distance) * DPoint(-between.y, between.x);
        const auto squaredDistance = [](const DPoint &p, const DPoint &q) { return Dot(p - q, p - q); };
        double farthest = 0;
        std::optional<DPoint> best;
        for (const DPoint &point : {foot + side, foot - side}) {
            const double fromA = squaredDistance(point, a.At(0)), fromB = squaredDistance(point, b.At(0));
            // A point must lie farther than a radius from the first value of both paths. For a
            // value on its circle that is more than 60° around it. If both points pass, the one
            // with the larger sum of squared distances wins; if neither does, the pair adds
            // nothing.
            if (fromA <= square || fromB <= b.circle->radius * b.circle->radius || fromA + fromB <= farthest)
                continue;
            farthest = fromA + fromB;
            best = point;
        }
        if (best)
            points += {*best, 1};
    };
    // Each circle is paired with those after it, so no pair counts twice: 4 circles make 6 pairs.
    const auto points = GatherParts<TPoints>(qint64(fitted.size()), kPathsPerPiece, [&](qint64 begin, qint64 end) {
        TPoints part;
        for (; begin < end; ++begin)
            for (size_t other = size_t(begin) + 1; other < fitted.size(); ++other)
                addMeeting(*fitted[size_t(begin)], *fitted[other], part);
        return part;
    });
    if (points.count == 0)
        return {};
    return 1.0 / double(points.count) * points.sum;
}

/// Least squares with damped steps (Levenberg and Marquardt), none of which raises the sum.
void FindCommonPoint(TPeakPaths &paths, const DPoint &estimate, bool logs)
{
    constexpr int kMostRounds = 1000;
    constexpr double kMostDamping = 1e8, kSettled = 1e-10;
    // Without circles there is nothing to fit, and an earlier common point stays.
    const std::vector<TPlaneCircle> circles = CirclesOf(paths);
    if (circles.empty())
        return;
    ForgetOpposites(paths);
    DPoint point = estimate;
    double sum = MeanSquare(circles, point), damping = 1e-3;
    int round = 0;
    // Rejected steps raise the damping tenfold each. From 0.001, about eleven in a row end the
    // search, which is also how it ends once the sum is 0 and can't fall further.
    for (; round < kMostRounds && damping < kMostDamping; ++round) {
        TPlaneProducts products;
        // The power is what should vanish, and 2 (point − centre) is how it changes with the
        // point.
        for (const TPlaneCircle &circle : circles)
            products.Add(2 * (point - circle.centre), Power(circle, point));
        // Scaled by the size of the products, so that the damping means the same for weak and
        // strong waves.
        const double added = damping * (products.xx + products.yy);
        products.xx += added;
        products.yy += added;
        const DPoint next = point - products.Solution(0);
        const double nextSum = MeanSquare(circles, next);
        // A step that doesn't lower the sum, or gives no number, is dropped. The point stays, and
        // the next round tries a shorter step from there.
        if (!(nextSum < sum)) {
            damping *= 10;
            continue;
        }
        // Has to be decided before sum takes its new value. The limit is relative, a gain of at
        // most 1e-10 of the sum.
        const bool settled = sum - nextSum <= kSettled * sum;
        point = next;
        sum = nextSum;
        damping /= 10;
        if (settled)
            break;
    }
    paths.commonPoint = point;
    if (logs)
        WriteToLog(QString::asprintf("\n\n*** FindCommonPoint ***\n\nInitial Estimate of Common Point : xc = %f , yc = %f \n"
                                     "Common Point : xc = %f , yc = %f  Num Iterattions = %d ;  Chi-Square = %f\n",
                                     estimate.x, estimate.y, point.x, point.y, round, sum));
}

bool IsCommonPointNearBackground(const TPeakPaths &paths)
{
    const std::vector<TPlaneCircle> circles = CirclesOf(paths);
    double radii = 0;
    for (const TPlaneCircle &circle : circles)
        radii += circle.radius;
    // Multiplied out to avoid dividing by the number of circles. Radii of 0.2, 0.4 and 0.6 allow
    // less than 0.1: at 0.09 the test is 0.27 < 0.3. Without circles it is 0 < 0, thus false.
    return paths.commonPoint && Length(*paths.commonPoint - paths.background) * double(circles.size()) < radii / 4;
}

namespace {

/// The log has a heading for each of the circles, or one for all.
template<typename TPlanesOf>
void FitThroughCommonPoint(TPeakPaths &paths, bool logs, bool eachAlone, const TPlanesOf &planesOf)
{
    if (!paths.commonPoint)
        return;
    ForgetOpposites(paths);
    const DPoint common = *paths.commonPoint;
    // Copied before the fits overwrite the circles, since the log shows both.
    std::vector<TPlaneCircle> before;
    for (const TPeakPath &path : paths.peaks)
        before.push_back(path.circle.value_or(TPlaneCircle()));
    std::vector<double> sums(paths.peaks.size());
    ForEachPath(paths, [&](TPeakPath &path) {
        // The range is empty for a path that shall have no circle.
        const auto [begin, end] = planesOf(path);
        sums[size_t(&path - paths.peaks.data())] = FitPathThrough(common, path, begin, end);
    });
    if (!logs)
        return;
    const QString point = QString::asprintf("Common Point : xc = %f , yc = %f \n", common.x, common.y);
    QString text = eachAlone ? QString() : "\n\n*** FitToCommonPoint ***\n\n" + point + '\n';
    for (size_t i = 0; i < paths.peaks.size(); ++i) {
        const TPlaneCircle circle = paths.peaks[i].circle.value_or(TPlaneCircle());
        if (eachAlone)
            text += "\n\n*** FitToCommonPoint ***\n" + point;
        text += QString::asprintf("Circle # %d Initial origin and radius:  xo = %f , yo = %f  ;  ro = %f", int(i) + 1,
                                  before[i].centre.x, before[i].centre.y, before[i].radius);
        text += eachAlone ? "\n" : " ; ";
        text += QString::asprintf("Final:  xo = %f , yo = %f ,  ro = %f  ; Chi-Square = %f\n", circle.centre.x,
                                  circle.centre.y, circle.radius, sums[i]);
    }
    WriteToLog(text);
}

} // namespace

void FitToCommonPoint(TPeakPaths &paths, bool logs)
{
    // A path that hardly moves gets the range 0 to 0, which clears its circle. The test is needed
    // here because the fit through a point doesn't look at how far the values move.
    FitThroughCommonPoint(paths, logs, false, [](const TPeakPath &path) {
        return std::pair(0, HasCircle(path, 0, path.Planes()) ? path.Planes() : 0);
    });
}

/// Seen from the centre, the angle α from the common point to the value changes so that
/// cot(α/2) is a straight line through focus, which is 0 opposite the common point. Without
/// the division: sin α = (A + B·plane)(1 − cos α).
void FindFocusVariation(TPeakPaths &paths)
{
    if (!paths.commonPoint)
        return;
    const DPoint common = *paths.commonPoint;
    ForEachPath(paths, [&](TPeakPath &path) {
        path.opposite.reset();
        path.focus.reset();
        if (!path.circle)
            return;
        // The start is the direction in which α is 0, and the opposite point lies as far on the
        // other side of the centre.
        const DPoint centre = path.circle->centre, start = common - centre;
        path.opposite = centre - start;
        // Planes are counted from −1 to 1 around the middle, which keeps both unknowns of similar
        // size. Of 11 planes, plane 0 becomes −1, plane 5 becomes 0 and plane 10 becomes 1.
        const double middle = (path.Planes() - 1) / 2.0;
        TPlaneProducts products;
        for (int plane = 0; plane < path.Planes(); ++plane) {
            const DPoint value = path.At(plane) - centre;
            // The angle has a sign, which tells the two sides of the common point apart. The
            // weight is 0 at the common point, where the cotangent has no finite value, and 2
            // opposite it.
            const double angle = std::atan2(Cross(start, value), Dot(start, value)), weight = 1 - std::cos(angle);
            products.Add({weight, weight * (plane - middle) / middle}, std::sin(angle));
        }
        const DPoint line = products.Solution(1e-12);
        // The line A + B·t is 0 at t = −A/B, which is turned back into a plane. With middle 5, A =
        // 0.4 and B = −1, t is 0.4 and the plane is 7. It may lie between planes or beyond the
        // first and last.
        const double plane = middle - middle * line.x / line.y;
        if (std::isfinite(plane))
            path.focus = plane;
    });
    QString text = "\n\n*** FindFocusVariation ***\n\n";
    // For a distance, multiply a shift by the spacing and add the beginning: 2.5 planes of 5 Å
    // from 0 are 12.5 Å.
    text += QString::asprintf("The shifts count planes, which begin at %g Angstrom and are %g Angstrom apart\n",
                              paths.planes.from, paths.planes.Step());
    for (size_t i = 0; i < paths.peaks.size(); ++i) {
        const TPeakPath &path = paths.peaks[i];
        text += QString::asprintf("Focus Shift for Peak # %d at (%d,%d)  :  %.2f  \n", int(i) + 1, RoundToInt(path.x),
                                  RoundToInt(path.y), path.focus.value_or(0));
    }
    WriteToLog(text);
}

// --- the longest steps

void FindLongestSteps(TPeakPaths &paths)
{
    ForEachPath(paths, [&](TPeakPath &path) {
        // Both results are cleared first, because a path that stands still finds no step below.
        path.longestStep = -1;
        path.focus.reset();
        double longest = 0;
        for (int plane = 0; plane + 1 < path.Planes(); ++plane) {
            // The first of several equal steps wins, and a step of length 0 doesn't count.
            if (path.StepFrom(plane) > longest) {
                longest = path.StepFrom(plane);
                path.longestStep = plane;
            }
        }
        // The focus at the far end of the step. From −100 Å with planes 10 Å apart, a longest step
        // from plane 4 gives −50 Å.
        if (path.longestStep >= 0)
            path.focus = paths.planes.from + (path.longestStep + 1) * paths.planes.Step();
    });
    QString text;
    for (size_t i = 0; i < paths.peaks.size(); ++i)
        if (const auto &focus = paths.peaks[i].focus)
            text += QString::asprintf("Maximum Separation for peak %d occurs at focus distance %.2f\n", int(i) + 1,
                                      *focus);
    WriteToLog(text);
}

void FitStretches(TPeakPaths &paths)
{
    const auto hasStep = [](const TPeakPath &path) { return path.longestStep >= 0; };
    // Without any step the circles of earlier fits are left alone. FindLongestSteps has to run
    // first.
    if (std::none_of(paths.peaks.begin(), paths.peaks.end(), hasStep))
        return;
    ForgetOpposites(paths);
    ForEachPath(paths, [](TPeakPath &path) {
        if (path.longestStep < 0)
            return;
        int first = path.longestStep, last = path.longestStep;
        // Goes back as long as the steps don't get longer away from the longest one, so a second
        // bulge of the path stays out.
        while (first > 0 && path.StepFrom(first - 1) <= path.StepFrom(first))
            --first;
        // The next step ends two planes after last, hence the limit. For steps of 1, 2, 5, 3 and 4
        // the search starts at step 2 and reaches step 3, but not step 4, which is longer again.
        while (last + 2 < path.Planes() && path.StepFrom(last + 1) <= path.StepFrom(last))
            ++last;
        path.stretchBegin = first;
        path.stretchEnd = last + 1;
        FitPath(path, path.stretchBegin, path.stretchEnd);
    });
}

void FindCommonPointFromSteps(TPeakPaths &paths)
{
    DPoint sum;
    int count = 0;
    for (const TPeakPath &path : paths.peaks) {
        if (!path.circle || path.longestStep < 0)
            continue;
        // Mirrors the value behind the longest step at the centre. With the centre at (0.5, 0) and
        // the value at (0.1, 0.3) that is (0.9, −0.3).
        sum = sum + (2 * path.circle->centre - path.At(path.longestStep + 1));
        ++count;
    }
    // If no path has both a circle and a step, an earlier common point stays.
    if (count > 0)
        paths.commonPoint = 1.0 / count * sum;
}

void FitStretchesToCommonPoint(TPeakPaths &paths, bool logs)
{
    const auto hasStretch = [](const TPeakPath &path) { return path.stretchEnd > 0; };
    // Needs the ranges of FitStretches. A path without one has 0 to 0 and loses its circle, while
    // without any stretch nothing changes at all.
    if (std::any_of(paths.peaks.begin(), paths.peaks.end(), hasStretch))
        FitThroughCommonPoint(paths, logs, true, [](const TPeakPath &path) {
            return std::pair(path.stretchBegin, path.stretchEnd);
        });
}
