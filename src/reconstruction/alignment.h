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

/// Lays each image onto the one before, which has been laid onto its own, as they come, for series that memory
/// needn't hold. One that shows nothing is moved like that one, and the next is compared with that one again.
class TSeriesAligner {
public:
    explicit TSeriesAligner(const TShiftMeasure &how, bool wholePixels = false);
    /// Gives the shifts, which the log tells too. The first image of all stays where it is. Those that come together
    /// are compared side by side.
    std::vector<DPoint> Align(const std::vector<TRef<TImage>> &next);
    DPoint Align(TImage &next) { return Align({TRef<TImage>(&next)}).front(); }

private:
    std::optional<DPoint> Step(const TComparedImage &from, const TComparedImage &to, int images) const;
    DPoint Place(const TComparedImage &next, std::optional<DPoint> step);

    const TShiftMeasure mHow;
    const bool mWholePixels;
    TComparedImage mPlaced; ///< the last one that found its place
    TComparedImage mLast;   ///< the newest one
    int mUnplaced = 0;      ///< how many have come since the placed one
    DPoint mShift;          ///< that all of them have got
    int mCount = 0;
};

/// Lays a whole series onto its first image. The shifts end at Stop; what becomes of the stop flag is up to the caller.
std::vector<DPoint> AlignImageList(const std::vector<TRef<TImage>> &images, const TShiftMeasure &how);

/// Lays the second image onto the first, and gives the shift.
DPoint AlignTwoImages(const TImage &first, TImage &second, const TShiftMeasure &how);
