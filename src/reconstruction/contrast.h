#pragma once

#include "core/array.h"
#include "core/axes.h"
#include "core/elementwise.h"
#include "reconstruction/shifts.h"

#include <optional>

// What of two images is compared, before anybody asks how far one has moved.

/// Puts change(element, column, row) in the place of each element of a transform.
template<typename TChange>
void ChangeSpectrum(TArray &spectrum, const TChange &change)
{
    const int width = spectrum.width;
    TElement *const elements = Elements(spectrum);
    ParallelRanges(spectrum.height, RowsPerPiece(width), [&](qint64 begin, qint64 end) {
        for (qint64 row = begin; row < end; ++row)
            for (int column = 0; column < width; ++column) {
                TElement &element = elements[row * width + column];
                element = change(element, column, int(row));
            }
    });
}

/// The sampling in Å of the first image that is calibrated.
std::optional<DPoint> CommonSampling(const TImage &first, const TImage &second);

/// What phase correlations let through of the frequencies of two images.
class TFrequencyFilter {
public:
    /// For transforms of that size.
    TFrequencyFilter(const TImage &first, const TImage &second, const TShiftMeasure &how, int width, int height);

    /// Another focus turns waves around whose contrast it reverses.
    double Weight(int column, int row) const;
    /// The share of all frequencies.
    double Share() const;

private:
    const int mWidth, mHeight;
    const double mFocusPhase;
    TAxes mAxes;       ///< of the transforms; without lengths where the unit tells none
    double mLimit = 0; ///< squared
};

/// An image ready to be compared. Of damaged pixels, rows that weren't read and the finest detail, which
/// is mostly noise, little is left.
TImage Cleaned(const TImage &image, int smoothings);

/// The contrast of a part of such an image, whose pixels may hold several along each side of it as it
/// came. What is compared begins by the offset further on, less than a pixel. Extremes of the part are
/// cut off at so many deviations.
TArray ContrastOf(const TImage &clean, int pixel, const QRect &shown, const DPoint &offset, TContrast contrast,
                  float mostDeviations, const TFrequencyFilter *filter);

/// What of a part stands still while the specimen moves: the beam, and rows that weren't read.
void SubtractBeam(TArray &part);

bool HasLittleNoise(const TImage &image); ///< beside its contrast
