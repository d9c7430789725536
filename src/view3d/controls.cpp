#include "view3d/controls.h"

#include <Q3DTheme>
#include <QComboBox>
#include <QSlider>
#include <QValue3DAxis>

using namespace QtDataVisualization;

QSlider *NewPercentSlider(const char *name, int value)
{
    auto *const slider = Named(new QSlider(Qt::Horizontal), name);
    slider->setRange(0, 100);
    slider->setValue(value);
    return slider;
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
