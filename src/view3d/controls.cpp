/*
 * Makes the controls beside the volume views and sets up the labels of their plots. Both slider
 * functions create a TSteadySlider, which holds mouse moves back from QSlider until its TDragStart
 * says that a drag has begun.
 */
#include "view3d/controls.h"

#include "frame/gestures.h"

#include <Q3DTheme>
#include <QComboBox>
#include <QMouseEvent>
#include <QSlider>
#include <QValue3DAxis>

using namespace QtDataVisualization;

namespace {

class TSteadySlider : public QSlider {
public:
    TSteadySlider() : QSlider(Qt::Horizontal) {}

protected:
    void mousePressEvent(QMouseEvent *event) override
    {
        mDragStart.Press(event->pos());
        QSlider::mousePressEvent(event);
    }
    void mouseMoveEvent(QMouseEvent *event) override
    {
        if (mDragStart.HasBegun(event->pos()))
            QSlider::mouseMoveEvent(event);
    }

private:
    TDragStart mDragStart;
};

} // namespace

QSlider *NewSlider(const QString &name, int greatest, int value)
{
    auto *const slider = Named(new TSteadySlider, name);
    // The range comes first, because setValue clamps to it: in the default range up to 99, a value
    // of 100 would become 99.
    slider->setRange(0, greatest);
    slider->setValue(value);
    return slider;
}

QSlider *NewPercentSlider(const char *name, int value)
{
    return NewSlider(name, 100, value);
}

QComboBox *NewPartsChoice(bool isComplex)
{
    auto *const parts = Named(new QComboBox, "complexDisplayMode");
    parts->addItems({"Modulus", "Phase", "Modulus Square", "Real", "Imaginary"});
    parts->setEnabled(isComplex);
    return parts;
}

QString TextOfValue(double value)
{
    // Six significant digits, with an exponent where that is shorter: 1234567 gives "1.23457e+06".
    return QString::number(value, 'g', 6);
}

void SetUpLabels(Q3DTheme &theme, std::initializer_list<QValue3DAxis *> axes)
{
    QFont font = theme.font();
    font.setPointSize(40); // labels are pictures of this size, which are drawn smaller
    theme.setFont(font);
    for (QValue3DAxis *const axis : axes) {
        axis->setLabelFormat("%.4g");
        axis->setLabelAutoRotation(90);
        axis->setTitleFixed(false);
    }
}
