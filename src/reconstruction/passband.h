#pragma once

#include "core/array.h"

struct TMicroscope;

/// The frequencies around those that pass the aperture. All others of an exit wave are 0, and
/// those of the waves that make its images are of no account: leaving them out saves most of the memory.
class TPassBand {
public:
    TPassBand() = default;
    TPassBand(const TMicroscope &microscope, int width, int height, double sampling);

    double Share() const { return double(mX.Count()) / width * mY.Count() / height; } ///< of all frequencies
    TArray PartOf(const TArray &spectrum) const;
    TArray Whole(const TArray &part) const;

    int width = 0, height = 0; ///< of all

private:
    /// Along one axis, transforms begin with the zero frequency and end with the negative ones.
    struct TEnds {
        TEnds() = default;
        TEnds(double aperture, double centre, int size, double sampling);
        int Count() const { return first + last; }
        int first = 0, last = 0;
    };

    /// Calls copy(place in all, place in the part, count).
    template<typename TCopy>
    void ForRows(const TCopy &copy) const;

    TEnds mX, mY;
};
