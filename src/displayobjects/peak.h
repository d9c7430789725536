#pragma once

#include "core/geometry.h"
#include "core/listarray.h"

class TImage3D;
class TSelection;
class TView;

/// Colour of a new peak.
extern FRGBColor DefaultPeakColor;

/// Tells a peak from all others, also after its list has changed.
qint64 NewPeakId();

/// One peak of an image or graph. A copy is not selected.
struct TPeak {
    TPeak(float x, float y, float height) : x(x), y(y), height(height) {}
    TPeak(const TPeak &source) { *this = source; }
    TPeak &operator=(const TPeak &source);

    double x = 0, y = 0;
    float height = 0;
    int word1 = 0, word2 = 0, word3 = 0;
    float width = 0; ///< σ of the line that was fitted to it along a curve, in samples
    float scale = 1;
    bool selected = false;
    int state = 0; ///< 2: left out
    FRGBColor color = DefaultPeakColor;
    qint64 id = NewPeakId(); ///< of this record; a copy has its own
};

/// One peak of a volume. A copy is not selected.
struct TPeak3D {
    TPeak3D() = default;
    TPeak3D(float x, float y, float z) : x(x), y(y), z(z) {}
    TPeak3D(const TPeak3D &source) { *this = source; }
    TPeak3D &operator=(const TPeak3D &source);

    double x = 0, y = 0, z = 0;
    float value1 = 0, value2 = 0; ///< modulus, phase
    bool selected = false;
    qint64 id = NewPeakId(); ///< of this record; a copy has its own
};

/// Data units for each unit of a peak's x: the mean step of a curve, else 1.
double PeakSampling(const TView *view);
/// Where a peak lies along x: on a graph at the x of its sample, else at its own.
double PeakPlace(const TView *view, double x);

void KeepInSelection(TListArray<TPeak3D> &peaks, TSelection &selection); ///< of whatever shape
void SortByValue(TListArray<TPeak3D> &peaks); ///< largest first
void SaveAsStructureFile(const TListArray<TPeak3D> &peaks, const TImage3D &volume); ///< asks for a name
