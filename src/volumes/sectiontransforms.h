#pragma once

class TImage3D;

// Each section of a volume transformed by itself. The units stay, as z remains an axis of
// real space, and the zero frequency stands in the corner.

void TransformSections(TImage3D &volume);
/// The real part alone, unless told otherwise.
void TransformSectionsBack(TImage3D &volume, bool keepComplex);
