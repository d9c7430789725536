/*
 * Adds up the steps between neighbouring images into a shift for each, and moves the pixels by it.
 * Align compares a batch in parallel and then places its images strictly in order, since Place
 * carries the sum, the count and the last placed image from one to the next, also across calls.
 * AlignImageList feeds it single images so that the user can stop between them.
 */
#include "reconstruction/alignment.h"

#include "core/numbers.h"
#include "core/parallel.h"
#include "core/report.h"
#include "documents/image.h"
#include "reconstruction/correlation.h"

#include <cmath>

QString ShiftText(double pixels)
{
    // Adding 0.0 turns a negative zero into a plain one: -0.0004 rounds to -0 and would otherwise
    // read "-0.000".
    return QString::number(std::round(1000 * pixels) / 1000 + 0.0, 'f', 3);
}

void LogShift(int method, int image, const DPoint &shift)
{
    const char *const how = image == 0                    ? ""
                            : method == kCrossCorrelation ? "AlignByCrossCorrelation: "
                                                          : "AlignByPhaseCorrelation: ";
    WriteToLog(QString("%1Shift of image # %2 is (%3 , %4) pixels\n")
                   .arg(how, QString::number(image + 1), ShiftText(shift.x), ShiftText(shift.y)));
}

int AlignmentSide(const TImage &image)
{
    // A side less than 0.1 above a power in log2 takes the next lower one: 1024 gives 512, as does
    // 1090 (10.09), but 1100 (10.10) gives 1024.
    const double power = std::log2(std::min(image.width, image.height));
    return 1 << (int(power) - (power - int(power) < 0.1 ? 1 : 0));
}

namespace {

void ShiftBy(TImage &image, const DPoint &shift)
{
    if (shift != DPoint())
        image.Shift(float(shift.x), float(shift.y));
}

} // namespace

TSeriesAligner::TSeriesAligner(const TShiftMeasure &how, bool wholePixels) : mHow(how), mWholePixels(wholePixels) {}

std::vector<DPoint> TSeriesAligner::Align(const std::vector<TRef<TImage>> &next)
{
    const int count = int(next.size());
    std::vector<TComparedImage> images(next.size() + 1);
    images[0] = mLast;
    ParallelItems(count, [&](int i) { images[size_t(i) + 1] = Compared(*next[size_t(i)]); });
    std::vector<std::optional<DPoint>> steps(next.size());
    ParallelItems(count, [&](int i) { steps[size_t(i)] = Step(images[size_t(i)], images[size_t(i) + 1], 1); });
    std::vector<DPoint> shifts(next.size());
    for (size_t i = 0; i < next.size(); ++i)
        shifts[i] = Place(images[i + 1], steps[i]);
    // Pixels move only after all comparisons, so steps are between images as they came and have to
    // be summed: steps of 1 and 2 give shifts of 1 and 3.
    ParallelItems(count, [&](int i) { ShiftBy(*next[size_t(i)], shifts[size_t(i)]); });
    return shifts;
}

/// Between two images of the series, that many apart.
std::optional<DPoint> TSeriesAligner::Step(const TComparedImage &from, const TComparedImage &to, int images) const
{
    if (!from.asItCame)
        return {};
    TShiftMeasure how = mHow;
    // The set-up holds the focus difference of neighbours, which grows with the distance in the
    // series.
    how.focusDifference *= float(images);
    return FindShift(from, to, how);
}

/// Gives the shift of the next image, whose step from the one before is known.
DPoint TSeriesAligner::Place(const TComparedImage &next, std::optional<DPoint> step)
{
    // After image 3 found its place and 4 and 5 didn't, image 6 is compared with 3, three apart.
    // The sum still is that of image 3, so this step fits onto it.
    if (mUnplaced > 0) // it may have been the one before that shows nothing
        if (const std::optional<DPoint> further = Step(mPlaced, next, mUnplaced + 1))
            step = further;
    if (!step && mCount > 0)
        WriteToLog(
            QString("Nothing tells how far image # %1 has moved. It stays with the one before\n").arg(mCount + 1));
    // The first image has no step but counts as placed, or later ones would have nothing to fall
    // back on.
    mUnplaced = step || mCount == 0 ? 0 : mUnplaced + 1;
    mShift = mShift + step.value_or(DPoint());
    // Only the result is rounded, not the sum, so errors don't pile up: three steps of 0.4 give 0,
    // 1 and 1.
    const DPoint shift = mWholePixels ? DPoint(RoundToInt(mShift.x), RoundToInt(mShift.y)) : mShift;
    LogShift(mHow.method, mCount++, shift);
    if (mUnplaced == 0)
        mPlaced = next;
    mLast = next;
    return shift;
}

std::vector<DPoint> AlignImageList(const std::vector<TRef<TImage>> &images, const TShiftMeasure &how)
{
    std::vector<DPoint> shifts(images.size());
    TSeriesAligner aligner(how);
    for (size_t i = 0; i < images.size(); ++i) {
        ProcessEvents();
        // Images not reached stay unmoved, with shifts of zero.
        if (StopFlag)
            break;
        shifts[i] = aligner.Align(*images[i]);
    }
    return shifts;
}

DPoint AlignTwoImages(const TImage &first, TImage &second, const TShiftMeasure &how)
{
    const DPoint shift = MeasureShift(first, second, how);
    ShiftBy(second, shift);
    return shift;
}
