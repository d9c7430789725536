#pragma once

#include "core/document.h"

class TImage;
class TLattice;
class TPeakArray;

/// How far a peak at a lattice point may lie from it, in vectors.
constexpr float kAtLatticePoint = 0.05f;

/// How the motif of a crystal image is averaged. The fields are named after the controls of
/// the dialog that edits them.
struct TMotif {
    bool averageUnitCells = false; ///< else boxes around the peaks
    bool useLatticePeaks = false;  ///< only peaks at lattice points
    bool complex = false; ///< whoever averages a complex image without it takes what is shown of it

    int widthTemplate = 36, heightTemplate = 36; ///< the box
    bool calculateSigmaTemplate = false;

    bool resampleMotif = false;            ///< one cell of that size, else a block of cells
    int widthMotif = 36, heightMotif = 36; ///< pixels
    int widthImage = 1, heightImage = 1;   ///< cells along U and V
    bool calculateSigmaMotif = false;
};

struct TMotifAverage {
    TRef<TImage> average;   ///< none after a message
    TRef<TImage> deviation; ///< only when asked for; 0 for a single box or cell
    int count = 0;          ///< boxes or cells that went in; without any, the images are 0
};

/// The average of an image around peaks. A box has the peak at its element (width/2,
/// height/2), a unit cell of the lattice has it in its middle. What reaches over the border
/// of the image isn't used. Complex images have complex averages.
TMotifAverage AverageMotif(const TImage &image, const TPeakArray &peaks, const TLattice *lattice,
                           const TMotif &motif);
