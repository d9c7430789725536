#pragma once

class TImage3D;

// Each section of a volume transformed by itself. The units stay, as z remains an axis of
// real space, and the zero frequency stands in the corner.

void TransformSections(TImage3D &volume);
/// Brings such sections into the order of pictures, with the zero frequency in the middle.
void CentreSections(TImage3D &volume);
/// The real part alone, unless told otherwise. Sections that came as transforms, from a
/// stack, are calibrated as images then.
void TransformSectionsBack(TImage3D &volume, bool keepComplex);
