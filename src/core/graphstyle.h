/*
 * Holds the settings for drawing one curve, as a plain record that can be copied and compared
 * member by member.
 */
#pragma once

#include "core/geometry.h"

/// How one curve is drawn.
struct TGraphStyle {
    enum TDrawStyle { kFilled, kLine, kFilledAndLine, kPoints, kPointsAndLine };
    enum TMarkerKind { kSquares, kCrosses, kCircles };

    bool showGrid = true;
    // A TDrawStyle, kept as an int.
    int drawStyle = kLine;
    FRGBColor color{0, 0, 0.55f, 1};
    int markerKind = kSquares;
    float markerSize = 4;
    bool markerFilled = true;
    int circleWidth = 1;
    bool columns = false;
    bool columnsCentred = false;
    float columnWidth = 0.4f;

    bool operator==(const TGraphStyle &) const = default;
};
