#pragma once

#include "core/geometry.h"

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

/// Where the picture of a view lies, the limits of drags. Everywhere without a view.
DRect PictureRect(const TView *view);
