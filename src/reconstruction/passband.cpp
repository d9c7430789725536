/*
 * Packs the frequencies near the aperture into a small array and spreads them out again. TEnds
 * finds how many to keep at both ends of an axis, and ForRows gives PartOf and Whole the same
 * mapping, so one undoes the other within the band.
 */
#include "reconstruction/passband.h"

#include "core/elementwise.h"
#include "documents/microscope.h"

#include <algorithm>
#include <cmath>

TPassBand::TEnds::TEnds(double aperture, double centre, int size, double sampling)
{
    // Limited to the size before the conversion, so a huge aperture can't overflow the int.
    // Aperture 0.5, size 256, sampling 0.2 and centre 0 give 25.6, hence reach 26: 27 places from
    // zero on, and 26 negative ones.
    const int reach = int(std::min(aperture * size * sampling + std::abs(centre), double(size))) + 1;
    first = std::min(reach + 1, size);
    last = std::min(reach, size - first);
}

TPassBand::TPassBand(const TMicroscope &microscope, int width, int height, double sampling)
    : width(width), height(height), mX(microscope.aperture, microscope.apertureCentreH, width, sampling),
      mY(microscope.aperture, microscope.apertureCentreK, height, sampling)
{}

template<typename TCopy>
void TPassBand::ForRows(const TCopy &copy) const
{
    for (int row = 0; row < mY.Count(); ++row) {
        // Rows past the first end jump to the end of the whole: with height 256 and 27 + 26 rows,
        // row 27 comes from row 230, frequency -26.
        const qint64 ofAll = qint64(row < mY.first ? row : height - mY.Count() + row) * width;
        const qint64 ofPart = qint64(row) * mX.Count();
        copy(ofAll, ofPart, mX.first);
        copy(ofAll + width - mX.last, ofPart + mX.first, mX.last);
    }
}

TArray TPassBand::PartOf(const TArray &spectrum) const
{
    TArray part = TArray::Unfilled(mX.Count(), mY.Count(), TArray::kComplex);
    ForRows([to = Elements(part), from = Elements(spectrum)](qint64 ofAll, qint64 ofPart, int count) {
        std::copy_n(from + ofAll, count, to + ofPart);
    });
    return part;
}

TArray TPassBand::Whole(const TArray &part) const
{
    // Not Unfilled as in PartOf: the copy leaves out the places beyond the band, and these have to
    // be 0.
    TArray spectrum(width, height, TArray::kComplex);
    spectrum.fourierOrder = 1;
    ForRows([to = Elements(spectrum), from = Elements(part)](qint64 ofAll, qint64 ofPart, int count) {
        std::copy_n(from + ofPart, count, to + ofAll);
    });
    return spectrum;
}
