#pragma once

#include "core/mapping.h"

class QPainter;
class TView;

// What lines, masks and annotations draw and test alike. Points are screen pixels.

/// A filled square around the point.
void DrawHandle(QPainter *painter, const DPoint &place, const FRGBColor &color = StandardColors[3],
                int reach = 4);
/// The edges belong to it.
bool IsOnHandle(const QPoint &point, const DPoint &place, int reach = 4);

/// The two strokes at the tip of a line.
void DrawArrowHead(QPainter *painter, const DPoint &from, const DPoint &tip, const FRGBColor &color,
                   float width = 1);

// Limits of drags are edges in the image. Points of the image are told in the sense of
// the mapping: its positions name pixels, or its edges do.

/// The picture of a view. Everywhere without a view.
DRect PictureRect(const TView *view);
bool IsWithin(const DRect &limits, const DPoint &point, const TMapping &mapping);
/// The point, or the nearest one within the limits.
DPoint NearestWithin(const DRect &limits, const DPoint &point, const TMapping &mapping);

// Shapes between two corners, with the pen and the brush of the painter. They are skewed
// like the picture.
void DrawBox(QPainter *painter, const DPoint &first, const DPoint &last, const TMapping &mapping);
void DrawEllipse(QPainter *painter, const DPoint &first, const DPoint &last, const TMapping &mapping);

/// The part of a line through positions that lies over a picture of this size. False when
/// there is none.
bool ClipToPicture(const DPoint &point, const DPoint &direction, double width, double height, DPoint &from,
                   DPoint &to);
