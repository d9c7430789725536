#pragma once

#include "core/geometry.h"

/// What an angle between the axes other than 90 degrees does to the picture of an image:
/// its rows lie closer together and are shifted against each other. Pixel (x, y) is
/// shown by pixel (x + y · cosine + start.x, y · sine + start.y) of the picture.
struct TSkew {
    TSkew() = default;
    /// Angles that two axes can't have count as 90 degrees. No row begins below 0; those
    /// of a transform lie about its zero frequency, which stays in the middle. Pixels that are
    /// drawn `ratio` times as high as wide need as much more of a shift.
    TSkew(float axisAngle, int height, bool isTransform = false, double ratio = 1);
    bool IsNone() const { return sine == 1; }

    DPoint EdgeStart() const; ///< where the upper left corner of the first pixel lies

    double cosine = 0, sine = 1; ///< of the angle; the cosine times the ratio
    DPoint start;
};

/// Where a picture lies on the screen.
///
/// A position in pixels names the middle of a pixel, as a peak does: (0, 0) lies in the
/// middle of the first one, however large that is drawn. Areas have edges: a rectangle
/// from 0 to 1 holds the whole first pixel. So have the outlines of selections, whose
/// points are edges too.
struct TMapping {
    DPoint offset;       ///< of its upper left corner
    DPoint zoom{1, 1};   ///< screen pixels for one pixel of the image, on each axis
    TSkew skew;
    double middle = 0.5; ///< from the edge of a pixel to what a point names; 0 for edges

    DPoint ToScreen(const DPoint &pixel) const;
    DPoint ToImage(const DPoint &place) const;
    // From the upper left to the lower right corner, over a skewed picture those of a
    // parallelogram.
    DRect ToScreen(const DRect &pixels) const;
    DRect ToImage(const DRect &place) const;
    TMapping OfEdges() const;
};

/// Base of views and of what they show. Each says in one function where the picture
/// lies; all conversions between screen and image follow from that. They are exact:
/// who needs whole pixels rounds the result.
///
/// Screen coordinates count from the upper left corner of the picture area (a document
/// window's canvas lies below its menu bar), image coordinates in pixels of the image.
class TMapped {
public:
    virtual TMapping Mapping() const = 0; ///< at this moment

    // In place.
    void ScreenToImage(DPoint &point) const { point = Mapping().ToImage(point); }
    void ScreenToImage(QPointF &point) const { point = Mapping().ToImage(DPoint(point)).ToPointF(); }
    void ScreenToImage(DRect &rect) const { rect = Mapping().ToImage(rect); }
    void ImageToScreen(DPoint &point) const { point = Mapping().ToScreen(point); }
    void ImageToScreen(QPointF &point) const { point = Mapping().ToScreen(DPoint(point)).ToPointF(); }
    void ImageToScreen(DRect &rect) const { rect = Mapping().ToScreen(rect); }

protected:
    ~TMapped() = default;
};
