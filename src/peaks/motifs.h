#pragma once

#include "core/document.h"

class TImage;
class TLattice;
class TPeakArray;
class TView;

// The average of an image around its peaks. Cells that reach over its border don't count.
// With a lattice their size follows from its shorter vector. Complex images are turned into
// real ones before.

/// Around fitted peaks: the rows of the fits hold x in column 2, y in column 3 and chi-square
/// in column 7, of which those below 2 are used. Without any, the user is told and there is none.
TRef<TImage> FindAveragePeakMotif(const TImage &image, const TImage &fits, const TLattice *lattice);

/// Around the brightest four fifths of the peaks, which are sorted by value, without the
/// background: of mean 0 and norm 1. A size other than 0 gives cells of 4 × as many pixels.
TRef<TImage> FindAveragePeakMotifAlongLattice(const TImage &image, const TLattice *lattice, const TPeakArray &peaks,
                                              int size);

/// Asks how the motif of an image shall be averaged around the peaks of a view, and shows it.
void AverageMotifWithDialog(TView &view);
