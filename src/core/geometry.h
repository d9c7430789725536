#pragma once

#include <QColor>
#include <QMetaType>
#include <QPoint>
#include <QRect>

#include <cmath>
#include <cstdint>

// Plain records of points, rectangles and colours, and small helpers on them.
// Rectangles count their edges as inside; only an IRect that selects pixels
// has an exclusive right and bottom.

struct DPoint {
    double x = 0, y = 0;

    DPoint() = default;
    DPoint(double x, double y) : x(x), y(y) {}
    explicit DPoint(const QPoint &point) : x(point.x()), y(point.y()) {}
    explicit DPoint(const QPointF &point) : x(point.x()), y(point.y()) {}
    QPointF ToPointF() const { return {x, y}; }
    bool operator==(const DPoint &) const = default;
};

// Points as vectors.
inline DPoint operator+(const DPoint &a, const DPoint &b) { return {a.x + b.x, a.y + b.y}; }
inline DPoint operator-(const DPoint &a, const DPoint &b) { return {a.x - b.x, a.y - b.y}; }
inline DPoint operator*(double factor, const DPoint &a) { return {factor * a.x, factor * a.y}; }
inline double Dot(const DPoint &a, const DPoint &b) { return a.x * b.x + a.y * b.y; }
inline double Cross(const DPoint &a, const DPoint &b) { return a.x * b.y - a.y * b.x; }
inline double Length(const DPoint &a) { return std::hypot(a.x, a.y); }

/// From the corner of a pixel, where its edges meet, to its middle, which its position names.
inline const DPoint PixelMiddle(0.5, 0.5);

/// Vertex of a polygon.
struct FPoint {
    double x = 0, y = 0;
};

struct FPoint3D {
    double x = 0, y = 0, z = 0;
};
Q_DECLARE_METATYPE(FPoint3D)

struct IRect {
    int left = 0, top = 0, right = 0, bottom = 0;

    IRect() = default;
    IRect(int left, int top, int right, int bottom)
        : left(left), top(top), right(right), bottom(bottom) {}
    /// The toolkit's own inclusive right and bottom.
    explicit IRect(const QRect &rect)
        : left(rect.left()), top(rect.top()), right(rect.right()), bottom(rect.bottom()) {}
    int Width() const { return right - left; }
    int Height() const { return bottom - top; }
    /// Origin (left, top), size right − left by bottom − top.
    QRect ToRect() const { return {left, top, right - left, bottom - top}; }
    bool operator==(const IRect &) const = default;
};

/// Rectangle of doubles; also a region given as fractions of height and width,
/// for which the default is the whole.
struct DRect {
    double top = 0, left = 0, bottom = 1, right = 1;

    DRect() = default;
    DRect(double top, double left, double bottom, double right)
        : top(top), left(left), bottom(bottom), right(right) {}
    explicit DRect(const QRect &rect)
        : top(rect.top()), left(rect.left()), bottom(rect.bottom()), right(rect.right()) {}
    explicit DRect(const IRect &rect)
        : top(rect.top), left(rect.left), bottom(rect.bottom), right(rect.right) {}
    double Width() const { return right - left; }
    double Height() const { return bottom - top; }
    QRectF ToRectF() const { return {left, top, right - left, bottom - top}; }
    IRect ToIRect() const; ///< each side rounded
    bool operator==(const DRect &) const = default;
};

/// Voxels of a volume; the upper ends are exclusive.
struct VoxelBox {
    int x0 = 0, y0 = 0, z0 = 0, x1 = 0, y1 = 0, z1 = 0;
};
void InitVoxelBox(VoxelBox &box, int x0, int y0, int z0, int x1, int y1, int z1);

/// Fractions from 0 to 1.
struct FRGBColor {
    float red = 0, green = 0, blue = 0, alpha = 1;
    bool operator==(const FRGBColor &) const = default;
};

/// Entry of a palette.
struct RGBColor16 {
    std::uint16_t red = 0, green = 0, blue = 0;
    bool operator==(const RGBColor16 &) const = default;
};

/// White, black, red, green, blue, yellow, magenta, cyan.
extern const FRGBColor StandardColors[8];

void SetDRect(DRect &rect, double left, double top, double right, double bottom);
void SetRectCoords(QRect &rect, int left, int top, int right, int bottom);
void SetRectFCoords(QRectF &rect, double left, double top, double right, double bottom);
void SetRect16(IRect &rect, int left, int top, int right, int bottom);

/// The smallest rectangle around both.
void UnionRect(const QRect &a, const QRect &b, QRect &out);

void OffsetRect(QRect &rect, int dx, int dy);
void OffsetRectF(QRectF &rect, double dx, double dy);
void OffsetRect16(IRect &rect, int dx, int dy);
void OffsetDRect(DRect &rect, double dx, double dy);

void InsetRect(QRect &rect, int dx, int dy);
void InsetRectF(QRectF &rect, double dx, double dy);
void InsetRect16(IRect &rect, int dx, int dy);
void InsetDRect(DRect &rect, double dx, double dy);

bool RectContainsDPoint(const DPoint &point, const IRect &rect);
bool RectContainsPoint(const QPoint &point, const IRect &rect);
bool QRectContainsPoint(const QPoint &point, const QRect &rect);
bool RectFContainsPoint(const QPoint &point, const QRectF &rect);
bool DRectContainsDPoint(const DPoint &point, const DRect &rect);

/// Distance from the line through a point; from the point when there is no direction.
double LineDistance(const DPoint &point, const DPoint &start, const DPoint &direction);
/// The part of the line through a point that lies between (0, 0) and the lower right
/// corner. False when there is none.
bool ClipLine(const DPoint &point, const DPoint &direction, double right, double bottom, DPoint &a,
              DPoint &b);
/// Less than 4 units from the line through a and b, and at most 4 beyond either end.
bool IsPointNearSegment(const DPoint &point, const DPoint &a, const DPoint &b);
/// Distance of a point from the segment from a to b, three coordinates each.
double PointToSegmentDistance3D(const double point[3], const double a[3], const double b[3]);

QColor RGB16ToColor(const RGBColor16 &color);
QColor RGBToColor(const FRGBColor &color); ///< each part limited to 0 … 1
FRGBColor ColorToRGB(const QColor &color);
void GetColorRgb(const QColor &color, float &red, float &green, float &blue);
void GetColorHsv(const QColor &color, float &value, float &hue, float &saturation);
