#pragma once

class TPeakArray;
class TPeakList;

// What the context menus of peaks fit, on the image under them.

/// To the largest pixel next to each, and on to the vertex of a parabola through it.
void FitParabolas(TPeakList &peaks); ///< those that would move further than a pixel stay
void FitParabolas(TPeakArray &peaks);

enum class TFitTable { kNone, kShown };
void FitToGaussians(TPeakList &peaks, TFitTable table);
void FitToGaussians(TPeakArray &peaks, TFitTable table); ///< not on graphs

enum class TEllipses { kOfShownPart, kOfBothParts };
void FitToEllipticalGaussians(TPeakList &peaks, TEllipses ellipses, TFitTable table);
