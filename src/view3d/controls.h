#pragma once

#include <QString>

class QComboBox;
class QSlider;

// What stands beside the views of volumes alike.

template<typename TWidget>
TWidget *Named(TWidget *widget, const QString &name)
{
    widget->setObjectName(name);
    return widget;
}

QSlider *NewPercentSlider(const char *name, int value);
QComboBox *NewPartsChoice(bool isComplex); ///< of complex voxels (TVoxelPart); grey for real ones
QString TextOfValue(double value);
