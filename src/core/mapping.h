#pragma once

#include "core/geometry.h"

/// What an angle between the axes other than 90 degrees does to the picture of an image:
/// its rows lie closer together and are shifted against each other.
struct TSkew {
    TSkew() = default;
    /// Angles that two axes can't have count as 90 degrees.
    TSkew(float axisAngle, int height);
    bool IsNone() const { return sine == 1; }

    double cosine = 0, sine = 1; ///< of the angle
    double start = 0;            ///< where the first row begins, so that none begins below 0
};

/// Where a picture lies on the screen.
struct TMapping {
    DPoint offset;     ///< of its upper left corner
    DPoint zoom{1, 1}; ///< screen pixels for one pixel of the image, on each axis
    TSkew skew;

    DPoint ToScreen(const DPoint &pixel) const;
    DPoint ToImage(const DPoint &place) const;
    // Rectangles keep to the screen, also over a skewed picture.
    DRect ToScreen(const DRect &pixels) const;
    DRect ToImage(const DRect &place) const;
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
