#pragma once

#include "aberrations/aberrationterms.h"
#include "aberrations/shapefunctions.h"
#include "core/document.h"

#include <QStringList>

#include <optional>

class TImage;

/// Measures the lens errors that the wave of a crystal still carries, and takes them out. What
/// an ideal lens would show is built from the wave itself: columns of atoms are round, and
/// those of one type are equal.
///
/// A region of the wave is analysed, in the order of the steps below. What can't be done is
/// told to the user, and then changes nothing. Lengths are in Å, voltages in kV.
class TAberrationAnalysis {
public:
    explicit TAberrationAnalysis(const TImage &wave); ///< complex, in Å

    /// The sampling is that along x; the shape of the pixels stays. What was measured stays in
    /// the wave, and its numbers follow.
    void SetScale(double sampling, double kV);
    const DPoint &Sampling() const { return mSampling; }
    double Voltage() const { return mVoltage; }

    const TArray &Wave() const { return mWave; }
    /// The part that is analysed, without the errors that have been measured. Its columns stay
    /// where they were.
    const TArray &RegionWave() const { return mRegionWave; }
    const IRect &Region() const { return mRegion; }
    void SetRegion(const IRect &region); ///< inside the wave; ends what follows from the old one
    TArray CorrectedWave(); ///< all of it, up to the highest frequency
    bool IsWaveCorrected() const { return mIsCorrected; } ///< for good
    bool IsRegionCorrected() const { return mIsCorrected || HasErrors(); }

    // --- the ideal wave
    /// Columns count in pixels of the region, the reach in their widths. False when none of them
    /// reaches into it, or when the reach is too large for the number of types.
    bool FindDistances(const std::vector<TAtomColumn> &columns, int types, int reach);
    bool FitShapes();
    void BuildIdealWave();
    const TShapeFunctions *Shapes() const { return mShapes ? &*mShapes : nullptr; }
    const TArray &IdealWave() const { return mIdealWave; } ///< of the region; empty until it is built

    // --- the errors
    struct TFitOptions {
        std::array<bool, 10> terms{true, true}; ///< as in AberrationTerms
        bool isSmoothed = true; ///< by a Butterworth filter
        enum { kNoMask, kCosineMask, kCircularMask } mask = kCosineMask;
        bool showsPhases = false; ///< in a window, at each pass
    };
    /// Measures and corrects in turn until little changes. False when it has failed or was
    /// stopped; what was found until then counts. It tells the log how it went.
    bool Fit(const TFitOptions &options);
    QStringList Coefficients() const; ///< of the last fit: those not yet applied
    QStringList Sizes() const;        ///< of its terms: all that was ever measured
    QString Report() const;           ///< the same of all terms
    /// Between the wave and the ideal one, from 0 to 1. Where columns weren't at the peaks, it is
    /// low after a fit, and what was found means nothing.
    double Likeness() const;
    /// To the wave, for good. Coma also moves its columns: gives by how many pixels.
    DPoint ApplyCorrections();
    void Reset();            ///< the wave and the errors, not the region

    // --- the focus
    /// The deviation of the modulus at every Å in the middle of the corrected wave.
    std::vector<double> ScanFocus(float from, int count);
    TArray WaveAtFocus(float change);

private:
    TRef<TImage> ImageOf(const TArray &values) const;
    TArray FilteredSpectrum(const TArray &wave, const TFitOptions &options) const;
    bool CanFit(const TFitOptions &options) const;
    void FitOnce(const TArray &idealSpectrum, const TFitOptions &options);
    double AddChange(std::vector<AberrationCell> &before);
    void TakeRegionWave();
    TArray WaveWithout(const std::vector<AberrationCell> &cells);
    bool HasErrors() const; ///< not yet applied
    double Size(double factor, const AberrationCell &cell) const;
    QString Line(const char *name, const char *unit, const char *degrees, double factor, const AberrationCell &cell) const;

    const TArray mFirstWave;
    TArray mWave, mSpectrum; ///< of the whole wave; empty until it is needed
    DPoint mSampling;
    double mVoltage = 300;
    double mWavelength = ElectronWavelength(mVoltage);
    IRect mRegion;
    TArray mRegionWave, mIdealWave;
    std::optional<TShapeFunctions> mShapes;
    std::vector<AberrationCell> mCurrent, mMeasured; ///< not yet applied, and all together
    AberrationCell mMove{0, 1, 0};                   ///< of the columns, by the errors not yet applied
    std::array<bool, 10> mFitted{};
    bool mIsCorrected = false;
};
