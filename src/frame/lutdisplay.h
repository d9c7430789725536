#pragma once

#include <QLineF>
#include <QPoint>
#include <QRect>
#include <QWidget>

#include <array>

/// Where the transfer curve of a contrast and a brightness crosses the unit
/// square, y upwards.
QLineF TransferCurve(float contrast, float brightness);

/// Transfer curve over a ramp from black to white, with a histogram. A drag across it
/// asks the owner for narrower levels.
class TLUTDisplay : public QWidget {
    Q_OBJECT

public:
    explicit TLUTDisplay(QWidget *parent = nullptr);

    std::array<int, 32> histogram; ///< the owner repaints after a change

public slots:
    void setContrastValue(int value); ///< 0 to 100; 50 is contrast 1
    void setBrightnessValue(int value);
    void invertContrast();
    void resetLUT();
    void updateBrightness(float value);
    void updateContrast(float value);
    void updateBrightnessAndContrast(float contrast, float brightness); ///< mind the order
    void updateDisplayLimits(float lower, float upper);

signals:
    void rangeSelected(float lower, float upper);

protected:
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;

private:
    void DrawHistogram(QPainter *painter) const;

    float mContrast = 1, mBrightness = 0.5f;
    float mLower = 0, mUpper = 255;
    int mPressX = 0;
    QRect mBand; ///< being dragged out, or null
};
