#pragma once

#include <QPoint>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <utility>

/// Tells a drag from a click: hands shake, most of all in a double click. Until the mouse is some
/// pixels away from its press, nothing follows it; then all of its way counts.
class TDragStart {
public:
    void Press(const QPoint &point)
    {
        mPress = point;
        mHasBegun = false;
    }
    bool HasBegun(const QPoint &point)
    {
        constexpr int kReach = 4;
        const QPoint way = point - mPress;
        mHasBegun |= std::max(std::abs(way.x()), std::abs(way.y())) >= kReach;
        return mHasBegun;
    }

private:
    QPoint mPress;
    bool mHasBegun = false;
};

/// Adds up the small steps of a touchpad, of which one alone does nothing.
class TWheelSteps {
public:
    explicit TWheelSteps(int least) : mLeast(least) {}
    /// By how much a further turn enlarges, told in eighths of a degree.
    double Zoom(int turn)
    {
        mTurned += turn;
        return std::abs(mTurned) < mLeast ? 1 : std::pow(1.2, std::exchange(mTurned, 0) / 240.0);
    }

private:
    const int mLeast;
    int mTurned = 0;
};
