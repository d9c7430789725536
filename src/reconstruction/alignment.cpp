#include "reconstruction/alignment.h"

#include "core/numbers.h"
#include "core/report.h"
#include "documents/image.h"
#include "reconstruction/correlation.h"

#include <algorithm>
#include <cmath>

QString ShiftText(double pixels)
{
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
    const double power = std::log2(std::min(image.width, image.height));
    return 1 << (int(power) - (power - int(power) < 0.1 ? 1 : 0));
}

namespace {

/// Follows the specimen, as far as the image reaches.
IRect Followed(const IRect &region, const DPoint &shift, const TImage &image)
{
    const int left = std::clamp(region.left + RoundToInt(shift.x), 0, image.width - region.Width());
    const int top = std::clamp(region.top + RoundToInt(shift.y), 0, image.height - region.Height());
    return {left, top, left + region.Width(), top + region.Height()};
}

void ShiftBy(TImage &image, const DPoint &shift)
{
    if (shift != DPoint())
        image.Shift(float(shift.x), float(shift.y));
}

} // namespace

TSeriesAligner::TSeriesAligner(const TShiftMeasure &how, const IRect *region, bool wholePixels)
    : mHow(how), mRegion(region), mWholePixels(wholePixels)
{}

DPoint TSeriesAligner::Align(TImage &next)
{
    const TComparedImage compared = Compared(next);
    DPoint shift;
    if (mBefore.asItCame) {
        const IRect followed = mRegion ? Followed(*mRegion, mShift, next) : IRect();
        const IRect *const region = mRegion ? &followed : nullptr;
        TShiftMeasure how = mHow;
        how.focusDifference *= float(mUnplaced + 1);
        std::optional<DPoint> step = FindShift(mBefore, compared, how, region);
        if (!step && mLast.asItCame) // it may have been the earlier one that shows nothing
            step = FindShift(mLast, compared, mHow, region);
        if (!step)
            WriteToLog(
                QString("Nothing tells how far image # %1 has moved. It stays with the one before\n").arg(mCount + 1));
        mUnplaced = step ? 0 : mUnplaced + 1;
        mShift = mShift + step.value_or(DPoint());
        shift = mWholePixels ? DPoint(RoundToInt(mShift.x), RoundToInt(mShift.y)) : mShift;
        ShiftBy(next, shift);
    }
    LogShift(mHow.method, mCount++, shift);
    if (mUnplaced == 0)
        mBefore = compared;
    mLast = mUnplaced == 0 ? TComparedImage() : compared;
    return shift;
}

std::vector<DPoint> AlignImageList(const std::vector<TRef<TImage>> &images, const TShiftMeasure &how,
                                   const IRect *region, bool wholePixels)
{
    std::vector<DPoint> shifts(images.size());
    TSeriesAligner aligner(how, region, wholePixels);
    for (size_t i = 0; i < images.size(); ++i) {
        ProcessEvents();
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
