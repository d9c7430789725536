#pragma once

#include "reconstruction/shifts.h"

#include <QString>

#include <vector>

// Images laid onto each other.

QString ShiftText(double pixels);                          ///< for the log: three decimals, and no minus before zeros
void LogShift(int method, int image, const DPoint &shift); ///< counted from 0

/// The side of the squares that reconstructions compare: the largest power of two that is
/// clearly smaller than the image.
int AlignmentSide(const TImage &image);

/// Lays images onto the one before as they come, for series that memory needn't hold. One that shows
/// nothing is moved like that one, and the next is compared with that one again.
class TSeriesAligner {
public:
    explicit TSeriesAligner(const TShiftMeasure &how, const IRect *region = nullptr, bool wholePixels = false);
    /// Gives the shift, which the log tells too. The first image stays where it is.
    DPoint Align(TImage &next);

private:
    const TShiftMeasure mHow;
    const IRect *const mRegion;
    const bool mWholePixels;
    TComparedImage mBefore; ///< the last one that found its place
    TComparedImage mLast;   ///< the newest one since then, if any
    int mUnplaced = 0;      ///< how many have come since then
    DPoint mShift;          ///< that all of them have got
    int mCount = 0;
};

/// Lays each image onto the one before, which has been laid onto its own. Gives the shifts,
/// which end at Stop; what becomes of the stop flag is up to the caller. A region follows the specimen.
/// The log tells each shift.
std::vector<DPoint> AlignImageList(const std::vector<TRef<TImage>> &images, const TShiftMeasure &how,
                                   const IRect *region = nullptr, bool wholePixels = false);

/// Lays the second image onto the first, and gives the shift.
DPoint AlignTwoImages(const TImage &first, TImage &second, const TShiftMeasure &how);
