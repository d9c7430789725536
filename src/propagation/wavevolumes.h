#pragma once

#include "core/document.h"

class TImage;
class TImage3D;

// Volumes of the planes that an exit wave goes through, and what is done with their moduli.
// Lengths are in Å.

struct TFocusPlanes {
    double from = 0, to = 20; ///< the last one lies there; negative is towards the image plane
    int steps = 20;           ///< at least 1, one less than there are planes

    double Step() const { return (to - from) / steps; }
};

/// Modulus and phase of the scattered wave Ψ − 1, plane by plane. The phase may be missing.
struct TWaveVolumes {
    TRef<TImage3D> modulus, phase;
};

/// Propagates a wave back into its object. Where asked, pixels whose phase lies between −π and
/// 0 become 0. Without memory for it, after a message, a volume is missing; both are when the
/// user has stopped it.
TWaveVolumes BackPropagateWave(const TImage &wave, const TFocusPlanes &planes, float kV, float samplingX,
                               float samplingY, bool dropsNegativePhase);

void ZeroModulusWherePhaseNegative(TImage3D &modulus, const TImage3D &phase);

/// Weights the frequencies g of each plane with g², and those beyond the highest (1/Å) with 0.
void ApplyWilsonFilter(TImage3D &modulus, double highest, double samplingX, double samplingY);
