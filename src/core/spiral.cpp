#include "core/spiral.h"

#include "core/array.h"

#include <cmath>

// The angle advances by the arc tangent of 1 / R and the radius by 1 / R² with each
// step, so that the spiral leaves out hardly any pixel on its way.

namespace {

/// Calls visit(j · angle step, radius) for each step.
template<typename TVisit>
void WalkSpiral(int radius, TVisit visit)
{
    const double inverse = 1.0 / radius, angleStep = std::atan(inverse);
    const qint64 steps = qint64(radius) * radius * radius;
    for (qint64 j = 0; j < steps; ++j)
        visit(double(j) * angleStep, double(j) * inverse * inverse);
}

/// Offsets that are taken once.
class TMarks {
public:
    explicit TMarks(int radius) : mSide(2 * radius), mRadius(radius), mTaken(std::size_t(mSide) * mSide) {}
    std::vector<bool>::reference operator()(int dx, int dy)
    {
        return mTaken[std::size_t(dy + mRadius) * mSide + (dx + mRadius)];
    }

private:
    int mSide, mRadius;
    std::vector<bool> mTaken;
};

template<typename TPasses>
void FillSpiral(TSpiral &spiral, TPasses passes)
{
    if (spiral.radius < 1)
        return;
    TMarks taken(spiral.radius);
    WalkSpiral(spiral.radius, [&](double angle, double distance) {
        // Cut toward zero: the axes fill first.
        const int dx = int(std::cos(angle) * distance), dy = int(distance * std::sin(angle));
        if (taken(dx, dy) || !passes(dx, dy))
            return;
        taken(dx, dy) = true;
        spiral.dx.push_back(dx);
        spiral.dy.push_back(dy);
    });
    spiral.count = int(spiral.dx.size());
}

} // namespace

TSpiral::TSpiral() : radius(10)
{
    TMarks taken(radius);
    WalkSpiral(radius, [&](double angle, double distance) {
        // Rounded downward, and turned by a quarter.
        const int x = int(std::sin(angle) * distance + radius) - radius;
        const int y = int(std::cos(angle) * distance + radius) - radius;
        if (x <= -radius || y <= -radius || taken(x, y))
            return;
        taken(x, y) = true;
        dx.push_back(x);
        dy.push_back(y);
    });
    count = int(dx.size());
}

TSpiral::TSpiral(int radius) : radius(radius)
{
    FillSpiral(*this, [](int, int) { return true; });
}

TSpiral::TSpiral(int radius, const TArray &array, float threshold) : radius(radius)
{
    if (array.count > 0)
        FillSpiral(*this, [&](int x, int y) { return *array.RealPtrWrapped(x, y) > threshold; });
}
