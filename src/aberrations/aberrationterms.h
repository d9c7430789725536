#pragma once

#include "core/array.h"
#include "documents/microscope.h"

#include <array>
#include <vector>

/// One of the errors of a lens that are measured in the wave of a crystal. Its coefficient c
/// changes the phase of the frequency k by (λ|k|)^(2i + j) · (Re c · cos jφ + Im c · sin jφ),
/// where φ counts from the x axis towards the rows below.
struct TAberrationTerm {
    int i, j;
    const char *label;   ///< "C02"
    const char *caption; ///< what follows the label on the form
    // The same error has several names and sizes in the log and in the lists.
    const char *name, *printedName, *passName;
    double factor, passFactor; ///< of its size: factor · λ/π · |c|, Å
};
extern const std::array<TAberrationTerm, 10> AberrationTerms;

/// The cells of all terms, in their order, with coefficients of 0.
std::vector<AberrationCell> NewAberrationCells();

/// The frequencies at which an analysis looks lie below this one, in 1/Å.
inline constexpr double kHighestFrequency = 1.5;

/// What the phases of all cells are made of at one frequency: (λ|k|)^(2i) · (λk)^j, with k as
/// a complex number.
class TFrequencyPowers {
public:
    explicit TFrequencyPowers(std::complex<double> lambdaK)
    {
        mPowers[0] = mRadial[0] = 1;
        for (std::size_t n = 1; n < mPowers.size(); ++n)
            mPowers[n] = Product(mPowers[n - 1], lambdaK);
        for (std::size_t n = 1; n < mRadial.size(); ++n)
            mRadial[n] = mRadial[n - 1] * std::norm(lambdaK);
    }
    std::complex<double> operator()(int i, int j) const { return mRadial[std::size_t(i)] * mPowers[std::size_t(j)]; }
    double Phase(const AberrationCell &cell) const
    {
        const std::complex<double> power = (*this)(cell.i, cell.j);
        return double(cell.coefficient.real()) * power.real() + double(cell.coefficient.imag()) * power.imag();
    }

private:
    /// Without the care for infinite parts, which makes the operator slow.
    static std::complex<double> Product(std::complex<double> a, std::complex<double> b)
    {
        return {a.real() * b.real() - a.imag() * b.imag(), a.real() * b.imag() + a.imag() * b.real()};
    }

    std::array<std::complex<double>, 7> mPowers;
    std::array<double, 4> mRadial;
};

/// Takes the phases of the cells out of the transform of a wave, and all that lies at the
/// highest frequency or above. Lengths are in Å.
void RemoveAberrations(TArray &spectrum, const std::vector<AberrationCell> &cells, double wavelength,
                       const DPoint &sampling);
