/*
 * A widget that paints a fill and a border from its public fields; setting them doesn't repaint it
 * by itself.
 */
#pragma once

#include "core/geometry.h"

#include <QFrame>

/// Colour swatch of the panels and dialogs.
class TFrame : public QFrame {
    Q_OBJECT

public:
    explicit TFrame(QWidget *parent = nullptr) : QFrame(parent) {}

    FRGBColor fillColor{1, 1, 1}, borderColor{0, 0, 0};
    bool hasFill = true, hasBorder = true;
    float borderWidth = 2;

protected:
    void paintEvent(QPaintEvent *event) override;
};
