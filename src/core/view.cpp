/*
 * Converts points, rectangles and single coordinates between the screen and the image. Each call
 * builds a TMapping from the current offset and zoom of the view, with one TAxis for each
 * direction of the plane, and the flag toScreen chooses the way. The macros at the end write the
 * same set of TMappedView methods for both ways. What differs between the types is how fractions
 * become whole numbers.
 */
#include "core/view.h"

#include "core/numbers.h"

#include <cmath>

namespace {

/// One axis of a mapping, in one of its two directions.
struct TAxis {
    double offset, zoom;
    bool toScreen;

    // With zoom 2 and offset 10, image position 5 lies at 5 * 2 + 10 = 20 on the screen, and (20 -
    // 10) / 2 leads back to 5. The zoom must not be 0 on the way back.
    double operator()(double value) const
    {
        return toScreen ? value * zoom + offset : (value - offset) / zoom;
    }
};

struct TMapping {
    TAxis x, y;

    TMapping(const DPoint &offset, const DPoint &zoom, bool toScreen)
        : x{offset.x, zoom.x, toScreen}, y{offset.y, zoom.y, toScreen} {}

    template<typename T>
    void Point(T &point) const
    {
        point.x = x(point.x);
        point.y = y(point.y);
    }
    void Convert(DPoint &point) const { Point(point); }
    void Convert(FPoint &point) const { Point(point); }
    void Convert(QPointF &point) const { point = {x(point.x()), y(point.y())}; }
    void Convert(DRect &rect) const
    {
        // The fields stand in the order top, left, bottom, right, so y comes first.
        rect = {y(rect.top), x(rect.left), y(rect.bottom), x(rect.right)};
    }
    void Convert(QRectF &rect) const
    {
        rect.setCoords(x(rect.left()), y(rect.top()), x(rect.right()), y(rect.bottom()));
    }
    void Convert(QRect &rect) const
    {
        // Fractions are cut towards zero here, where IRect is rounded. QRect counts its right and
        // bottom edge as its last pixels, and those are what is converted: columns 3 to 6 at zoom
        // 2 become 6 to 12.
        rect.setCoords(int(x(rect.left())), int(y(rect.top())), int(x(rect.right())),
                       int(y(rect.bottom())));
    }
    void Convert(IRect &rect) const
    {
        rect = {RoundToInt(x(rect.left)), RoundToInt(y(rect.top)), RoundToInt(x(rect.right)),
                RoundToInt(y(rect.bottom))};
    }
    void Convert(QPoint &point, bool cut) const
    {
        // Cutting goes down, also below zero: -0.5 belongs to pixel -1, while int() alone would
        // put it into pixel 0.
        const double column = x(point.x()), row = y(point.y());
        point = cut ? QPoint(int(std::floor(column)), int(std::floor(row)))
                    : QPoint(RoundToInt(column), RoundToInt(row));
    }
};

} // namespace

#define TAVRO_CONVERSIONS(Name, toScreen)                                                      \
    void TMappedView::Name(DRect &rect) const { Mapping(toScreen).Convert(rect); }             \
    void TMappedView::Name(DPoint &point) const { Mapping(toScreen).Convert(point); }          \
    void TMappedView::Name(FPoint &point) const { Mapping(toScreen).Convert(point); }          \
    void TMappedView::Name(QRectF &rect) const { Mapping(toScreen).Convert(rect); }            \
    void TMappedView::Name(QRect &rect) const { Mapping(toScreen).Convert(rect); }             \
    void TMappedView::Name(IRect &rect) const { Mapping(toScreen).Convert(rect); }             \
    void TMappedView::Name(QPointF &point) const { Mapping(toScreen).Convert(point); }         \
    void TMappedView::Name(QPoint &point) const                                                \
    {                                                                                          \
        Mapping(toScreen).Convert(point, CutsPoints());                                        \
    }                                                                                          \
    int TMappedView::Name##X(int x) const { return RoundToInt(Mapping(toScreen).x(x)); }       \
    double TMappedView::Name##X(double x) const { return Mapping(toScreen).x(x); }             \
    int TMappedView::Name##Y(int y) const { return RoundToInt(Mapping(toScreen).y(y)); }       \
    double TMappedView::Name##Y(double y) const { return Mapping(toScreen).y(y); }

// Expanded within the methods, so offset and zoom are asked for at each call and nothing is kept
// that could go stale.
#define Mapping(toScreen) TMapping(MappingOffset(), MappingZoom(), toScreen)
TAVRO_CONVERSIONS(ScreenToImage, false)
TAVRO_CONVERSIONS(ImageToScreen, true)
#undef Mapping
#undef TAVRO_CONVERSIONS
