#pragma once

#include "frame/controls.h"

class QComboBox;
class QSlider;

// What stands beside the views of volumes alike.

QSlider *NewPercentSlider(const char *name, int value);
QComboBox *NewPartsChoice(bool isComplex); ///< of complex voxels (TVoxelPart); grey for real ones
QString TextOfValue(double value);
