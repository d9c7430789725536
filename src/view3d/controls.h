#pragma once

#include "frame/controls.h"

class QComboBox;
class QSlider;

namespace QtDataVisualization {
class Q3DTheme;
class QValue3DAxis;
} // namespace QtDataVisualization

// What stands beside the views of volumes alike.

/// From 0 on. A click on its handle, also with a shaking hand, leaves it where it is.
QSlider *NewSlider(const QString &name, int greatest, int value);
QSlider *NewPercentSlider(const char *name, int value);
QComboBox *NewPartsChoice(bool isComplex); ///< of complex voxels (TVoxelPart); grey for real ones
QString TextOfValue(double value);
/// Numbers and titles of a plot in three dimensions: large enough, and turned to who looks.
void SetUpLabels(QtDataVisualization::Q3DTheme &theme, std::initializer_list<QtDataVisualization::QValue3DAxis *> axes);
