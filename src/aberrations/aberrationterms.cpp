/*
 * Defines the table of lens errors and takes their phases out of a spectrum. RemoveAberrations
 * sums the phases of the cells at each frequency and turns the pixel back by that sum, in place,
 * so a caller who still needs the spectrum passes a copy.
 */
#include "aberrations/aberrationterms.h"

#include "core/elementwise.h"
#include "core/frequency.h"
#include "core/pixelloops.h"

// The position in this table serves as an index: NewAberrationCells follows it, and the form pairs
// entry i with terms[i] of the fit options.
const std::array<TAberrationTerm, 10> AberrationTerms{{
    {0, 2, "C02", "2F Astig", "2-fold Astigmatism", "2-fold Astigmatism", "2-Fold Astigmatism", 2, 2},
    {0, 3, "C03", "3F Astig", "3-fold Astigmatism", "3-fold Astigmatism", "3-Fold Astigmatism", 1.5, 1.5},
    {1, 1, "C11", "Coma", "2nd order Coma", "Second order Coma", "2nd order Coma", 1, 1},
    {0, 4, "C04", "4F Astig", "4-fold Astigmatism", "4-fold Astigmatism", "4-fold Astigmatism", 4, 1},
    {1, 2, "C12", "3-Star", "3rd Star Abb", "3rd Star Abb", "3rd Star Abb", 4, 1},
    {0, 5, "C05", "5F Astig", "5-fold Astigmatism", "5-fold Astigmatism", "5-fold Astigmatism", 5, 1},
    {1, 3, "C13", "3-Lobe", "Three-lobe aberration", "Three-lobe aberration", "Three-lobe aberration", 5, 1},
    {2, 1, "C21", "4-Coma", "4th order Coma", "4th order Coma", "4th order Coma", 5, 1},
    {0, 6, "C06", "6F Astig", "6-fold Astigmatism", "6-fold Astigmatism", "6-fold Astigmatism", 6, 1},
    {2, 2, "C22", "5-Star", "5th-order star Abb", "fifth-order star Abb", "5th-order star Abb", 6, 1},
}};

std::vector<AberrationCell> NewAberrationCells()
{
    std::vector<AberrationCell> cells;
    for (const TAberrationTerm &term : AberrationTerms)
        cells.push_back({term.i, term.j, 0});
    return cells;
}

void RemoveAberrations(TArray &spectrum, const std::vector<AberrationCell> &cells, double wavelength,
                       const DPoint &sampling)
{
    std::vector<AberrationCell> present;
    // Cells of 0 add no phase, so the loop over the pixels is spared them. If none is left, just
    // the cut at the highest frequency remains.
    std::copy_if(cells.begin(), cells.end(), std::back_inserter(present),
                 [](const AberrationCell &cell) { return cell.coefficient != 0.f; });
    const int width = spectrum.width, height = spectrum.height;
    // Width of a pixel of the transform in 1/Å: 512 pixels of 0.1 Å give 1 / 51.2, about 0.0195.
    const double stepX = 1 / (width * sampling.x), stepY = 1 / (height * sampling.y);
    auto *const pixels = Elements(spectrum);
    // Pieces are whole rows and a pixel depends on no other, so the threads don't meet.
    ParallelRanges(height, RowsPerPiece(8LL * width), [&](qint64 begin, qint64 end) {
        for (int y = int(begin); y < int(end); ++y) {
            std::complex<float> *const row = pixels + qint64(y) * width;
            const double ky = PictureFrequencyAt(y, height) * stepY;
            for (int x = 0; x < width; ++x) {
                const std::complex<double> k(PictureFrequencyAt(x, width) * stepX, ky);
                // std::norm is the square of the modulus, hence the squared limit of 2.25.
                if (std::norm(k) >= kHighestFrequency * kHighestFrequency) {
                    row[x] = 0;
                    continue;
                }
                const TFrequencyPowers powers(wavelength * k);
                double phase = 0;
                for (const AberrationCell &cell : present)
                    phase += powers.Phase(cell);
                // Turns the pixel by the negative phase and keeps its modulus: a phase of π/2
                // multiplies by −i.
                row[x] *= std::complex<float>(std::polar(1.0, -phase));
            }
        }
    });
}
