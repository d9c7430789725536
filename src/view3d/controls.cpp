#include "view3d/controls.h"

#include <QComboBox>
#include <QSlider>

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
