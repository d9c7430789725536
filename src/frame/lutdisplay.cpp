/*
 * Draws the line that maps input to output over a black-to-white ramp, with the histogram on top,
 * and lets the mouse mark a range of values. The methods that change contrast or brightness meet
 * in updateBrightnessAndContrast, which stores both and repaints. A drag is kept as mBand in
 * pixels until the release turns it into values between mLower and mUpper and emits rangeSelected.
 */
#include "frame/lutdisplay.h"

#include "core/numbers.h"

#include <QMouseEvent>
#include <QPainter>

#include <cmath>
#include <numeric>

QLineF TransferCurve(float contrast, float brightness)
{
    // Output = contrast · input + offset, cut at the lower and the upper edge.
    const double c = contrast, b = brightness;
    // A flat line, handled apart because atOutput divides by the contrast.
    if (c == 0)
        return {0, b, 1, b};
    // Brightness 0 puts the whole line at or below 0, brightness 1 at or above 1. Contrast 2 and
    // brightness 0.5 give an offset of -0.5, so the line runs from (0.25, 0) to (0.75, 1).
    const double offset = c > 0 ? (c + 1) * b - c : (1 - c) * b;
    const auto atInput = [=](double x) { return QPointF(x, c * x + offset); };
    const auto atOutput = [=](double y) { return QPointF((y - offset) / c, y); };
    const QPointF start = atOutput(c > 0 ? 0 : 1), end = atOutput(c > 0 ? 1 : 0);
    return {start.x() < 0 ? atInput(0) : start, end.x() > 1 ? atInput(1) : end};
}

TLUTDisplay::TLUTDisplay(QWidget *parent) : QWidget(parent)
{
    std::iota(histogram.begin(), histogram.end(), 0);
}

void TLUTDisplay::setContrastValue(int value)
{
    // The value is an angle in percent of a right angle: 50 gives a slope of 1. An inverted curve
    // stays inverted, since the sign comes from the old contrast.
    updateContrast(std::copysign(float(std::tan(HalfPi * value / 100)), mContrast));
}

void TLUTDisplay::setBrightnessValue(int value)
{
    updateBrightness(value / 100.0f);
}

void TLUTDisplay::invertContrast()
{
    updateContrast(-mContrast);
}

void TLUTDisplay::resetLUT()
{
    updateBrightnessAndContrast(1, 0.5f);
}

void TLUTDisplay::updateBrightness(float value)
{
    updateBrightnessAndContrast(mContrast, value);
}

void TLUTDisplay::updateContrast(float value)
{
    updateBrightnessAndContrast(value, mBrightness);
}

void TLUTDisplay::updateBrightnessAndContrast(float contrast, float brightness)
{
    mContrast = contrast;
    mBrightness = brightness;
    update();
}

void TLUTDisplay::updateDisplayLimits(float lower, float upper)
{
    mLower = lower;
    mUpper = upper;
}

void TLUTDisplay::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    QLinearGradient ramp(0, 0, width(), 0);
    ramp.setColorAt(0, Qt::black);
    ramp.setColorAt(1, Qt::white);
    painter.fillRect(rect(), ramp);

    const QLineF curve = TransferCurve(mContrast, mBrightness);
    painter.setPen(QPen(Qt::red, 2));
    painter.drawLine(RoundToInt(width() * curve.x1()), height() - RoundToInt(height() * curve.y1()),
                     RoundToInt(width() * curve.x2()), height() - RoundToInt(height() * curve.y2()));
    DrawHistogram(&painter);
    if (!mBand.isEmpty())
        painter.fillRect(mBand, QColor(255, 147, 0, 158));
}

void TLUTDisplay::DrawHistogram(QPainter *painter) const
{
    const int largest = *std::max_element(histogram.begin(), histogram.end());
    if (largest < 1)
        return;
    painter->setPen(Qt::cyan);
    for (int bin = 0; bin < int(histogram.size()); ++bin) {
        const int x = bin * width() / 34 + 1;
        // The largest bin takes 80 % of the height; one half as large, in a view 100 high, ends at
        // y = 60.
        painter->drawLine(x, height(), x, int(height() - height() * 0.8 * histogram[bin] / largest));
    }
}

void TLUTDisplay::mousePressEvent(QMouseEvent *event)
{
    mPressX = event->x();
    mBand = {};
}

void TLUTDisplay::mouseMoveEvent(QMouseEvent *event)
{
    const int left = std::min(mPressX, event->x()), right = std::max(mPressX, event->x());
    mBand.setRect(left, 0, right - left, height());
    update();
}

void TLUTDisplay::mouseReleaseEvent(QMouseEvent *)
{
    const QRect band = std::exchange(mBand, {});
    update();
    if (band.width() <= 4)
        return;
    const float range = mUpper - mLower;
    // With limits 0 and 1000 and a width of 200, a band from 50 to 150 gives 250 to 750. The
    // limits cut off what a drag beyond the widget would add.
    const float upper = std::min(mUpper, (band.x() + band.width()) * range / width() + mLower);
    const float lower = std::max(mLower, band.x() * range / width() + mLower);
    updateDisplayLimits(lower, upper);
    emit rangeSelected(lower, upper);
}
