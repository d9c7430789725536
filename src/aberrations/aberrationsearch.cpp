/*
 * Looks for lens coefficients by changing one of them at random, again and again. The constructor
 * transforms the wave once; each step takes the phases of the trial cells out of a copy of that
 * spectrum, transforms it back and measures the spread of the modulus. Run keeps or undoes the
 * step and lowers the temperature. PrintCells then logs the cells accepted last, which need not be
 * the best ones met on the way.
 */
#include "aberrations/aberrationsearch.h"

#include "aberrations/aberrationterms.h"
#include "core/job.h"
#include "core/matrix.h"
#include "core/numbers.h"
#include "core/random.h"
#include "core/report.h"

#include <cmath>

// Simulated annealing: a step that makes the wave less even is taken too, the more rarely the
// worse it is and the lower the temperature has fallen.

namespace {

class TAberrationSearch {
public:
    TAberrationSearch(const TArray &wave, const DPoint &sampling, double kV)
        : mSpectrum(wave), mSampling(sampling), mWavelength(ElectronWavelength(kV))
    {
        mSpectrum.FFT();
    }

    void Run();
    void PrintCells() const;

private:
    /// One of the numbers that are searched, and how far it moves at most.
    struct TValue {
        // Index into mCells, so the two lists must stay in step.
        std::size_t cell;
        bool isImaginary;
        double step; ///< times π/λ
    };
    // A step is the length in the note divided by the factor of the term in AberrationTerms: 10 Å
    // of two-fold astigmatism with a factor of 2 give 5, 200 Å of the three-fold one with 1.5 give
    // 400/3.
    static constexpr TValue kValues[] = {
        {0, false, 20},                      // 20 Å of defocus
        {1, false, 200}, {1, true, 200},     // 200 Å of coma
        {2, false, 5}, {2, true, 5},         // 10 Å of two-fold astigmatism
        {3, false, 400 / 3.}, {3, true, 400 / 3.}, // 200 Å of three-fold astigmatism
    };

    void ChangeOneValue();
    double Deviation() const;
    bool Accepts(double deviation);

    TArray mSpectrum;
    const DPoint mSampling;
    const double mWavelength;
    std::vector<AberrationCell> mCells{{1, 0, 0}, {1, 1, 0}, {0, 2, 0}, {0, 3, 0}};
    // The deviation of 1 is not measured: a first step that ends below it is accepted at once.
    double mDeviation = 1, mTemperature = 0.01;
};

void TAberrationSearch::ChangeOneValue()
{
    // The limit matters if the deviate comes out as 1: 1 · 7 would be index 7, one past the end.
    const std::size_t index = std::min(std::size_t(UniformDeviate() * std::size(kValues)), std::size(kValues) - 1);
    const TValue &value = kValues[index];
    const auto change = float(value.step * Pi / mWavelength * (2 * UniformDeviate() - 1));
    mCells[value.cell].coefficient += value.isImaginary ? std::complex<float>(0, change) : std::complex<float>(change, 0);
}

double TAberrationSearch::Deviation() const
{
    // The cells hold whole coefficients, not increments, so each trial has to start from the
    // untouched spectrum; RemoveAberrations works in place.
    TArray wave = mSpectrum;
    RemoveAberrations(wave, mCells, mWavelength, mSampling);
    wave.IFFT(true, true);
    wave.ToModulus(false);
    wave.ResetStatistics();
    return wave.Sigma();
}

bool TAberrationSearch::Accepts(double deviation)
{
    QString line = QString::asprintf("Current Sigma = %f ; this Sigma = %f", mDeviation, deviation);
    bool isAccepted = deviation < mDeviation;
    if (isAccepted) {
        line += "\t deltaE: NEGATIVE \t ACCEPTED \n";
    } else {
        // Relative, so that the temperature needs no unit: at 0.01 a rise of 1 % passes with a
        // probability of exp(−1), about 37 %, at 0.001 with exp(−10).
        const double rise = (deviation - mDeviation) / mDeviation;
        isAccepted = std::exp(-rise / mTemperature) > UniformDeviate();
        line += QString::asprintf("\t T = %f deltaE = %f: POSITIVE \t %s \n", mTemperature, rise,
                                  isAccepted ? "ACCEPTED" : "REJECTED");
    }
    WriteToLog(line);
    return isAccepted;
}

void TAberrationSearch::Run()
{
    // From 0.01 it takes 44 coolings by 0.9 to get below 1e-4. If every step were rejected, five
    // for each cooling, that would be 220 steps.
    constexpr int kMostSteps = 400, kStepsPerTemperature = 28, kMostRejected = 4, kMostStable = 10;
    constexpr double kCooling = 0.9, kLowest = 1e-4, kStable = 0.001;
    int accepted = 0, rejected = 0, stable = 0;
    for (int step = 1; step <= kMostSteps && mTemperature > kLowest && stable <= kMostStable && !StopFlag; ++step) {
        WriteToLog(QString::asprintf(" Iteration # %d :", step));
        const std::vector<AberrationCell> before = mCells;
        ChangeOneValue();
        const double deviation = Deviation();
        if (Accepts(deviation)) {
            // Compares with the previous deviation, so it must come before the assignment.
            // Rejected steps leave this count as it is.
            stable = std::abs(deviation - mDeviation) < kStable * mDeviation ? stable + 1 : 0;
            mDeviation = deviation;
            WriteToLog(QString::asprintf("Current Temperature = %f ; Current Standard Deviation: %f\n", mTemperature,
                                         mDeviation));
            rejected = 0;
            if (++accepted == kStepsPerTemperature) {
                accepted = 0;
                mTemperature *= kCooling;
            }
        } else {
            mCells = before;
            // The fifth rejection in a row cools, while accepted steps are counted across
            // rejections.
            if (++rejected > kMostRejected) {
                rejected = 0;
                mTemperature *= kCooling;
            }
        }
        ProcessEventsIfDue();
    }
}

void TAberrationSearch::PrintCells() const
{
    Matrix table(7, 7, Matrix::kRowMajor, true);
    for (const AberrationCell &cell : mCells)
        table.SetElementComplex(cell.i, cell.j, std::complex<double>(cell.coefficient));
    table.Print();
}

} // namespace

void SearchAberrations(const TArray &wave, const DPoint &sampling, double kV)
{
    const TJobGuard job;
    if (!job)
        return;
    TAberrationSearch search(wave, sampling, kV);
    search.Run();
    search.PrintCells();
}
