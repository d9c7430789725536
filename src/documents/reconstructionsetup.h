#pragma once

#include "core/document.h"
#include "core/geometry.h"
#include "documents/image.h"
#include "documents/microscope.h"

#include <QString>

#include <vector>

class TImageStack;

/// More than that are no series.
constexpr int kMostSeriesImages = 32767;

/// Everything that the copies of a set-up have too. Regions are fractions of height and
/// width.
///
/// Image k, in the tables as elsewhere, is the k-th that takes part. How it is called and
/// where it lies is known to fileformats/series.h alone.
struct TReconstructionValues {
    // The series
    bool seriesReady = false;
    QString seriesPath, seriesDirectory;
    QString baseName = " -"; ///< no series
    QString seriesExtension;
    int numberFormat = 0; ///< 0 plain, 1 at least two digits, 2 three, and so on
    int firstNumber = 0, lastNumber = 9, increment = 1; ///< in a stack counted from 0
    int numImages = 10; ///< in all
    int imagesToUse = 10;
    bool multiImage = false; ///< all images come from one file or stack
    bool stackIsUnsaved = false; ///< no file is known to hold it as it is
    int imageWidth = 256, imageHeight = 256;
    int fileFormat = 0; ///< 0 raw, 1 TIFF, 2 DM3, 3 DM4, 4 EBN, 5 MRC, 7 SER
    int dataType = 7;
    qint64 dataOffset = 0;
    bool byteSwap = false;
    float sampling = 0.2f; ///< Å per pixel
    TShownMicroscope microscope;

    // One entry for each image, or none at all
    std::vector<float> startingFocusTable, foundFocusTable; ///< Å
    std::vector<char> focusLockedTable;
    std::vector<DPoint> imageShiftTable; ///< pixels; may be absent
    /// Of the images that a wave was made of (see ContentOf); others are refused then.
    std::vector<uint> imageContents;
    bool useCustomFocii = false;
    bool searchForOptimumFocii = true;
    bool imagesAreSimulated = false;

    // Regions and alignment
    DRect reconstructionRect{0, 0, 1, 1};
    DRect alignmentRect{0.25, 0.25, 0.75, 0.75};
    DRect normalizationRect{0, 0, 1, 1};
    bool alignImages = true;
    int alignmentMethod = 1; ///< 0 cross, 1 phase correlation
    float phaseCorrelationCutoff = 2.f / 3;
    bool useFocusShift = false, integerPixelShifts = false, exportImageShifts = false;
    bool showAlignedImages = false, saveAlignedImages = false;

    // Before the run
    bool normalizeEach = true;
    bool preAlignmentProcessing = false;
    bool subtractBackground = false;
    float backgroundValue = 0;
    bool wienerFilter = false;
    bool lowFrequencyFilter = false;
    float lowFrequencyFilterValue = 0.1f; ///< 1/Å
    bool highFrequencyFilter = false;
    float highFrequencyFilterValue = 1.5f;
    bool fadeToMean = true;
    int fadeWidth = 16;

    // The run
    int iterationsPerCycle = 10, numCycles = 3;
    float changeInFitLimit = 0.001f; ///< percent
    bool nonLinearImaging = false;
    float wienerConstant = 0.01f;
    bool useExistingExitWave = false;
    QString exitWavePath;
    bool exitWaveLoaded = false;

    // After the run
    bool postProcessing = false;
    bool postLowFrequencyFilter = false;
    float postLowFrequencyFilterValue = 0.1f;
    bool applyCTFDamping = false;
    bool showAverageCTF = false, showAverage2DCTF = false;
    bool liveUpdateOfReconstruction = false;
    bool showImagePlaneWaveFunctions = false;
};

/// Everything a focal-series job needs. A copy has always tables, never a start wave, and a stack only
/// when that is unsaved: others are read again from their files.
struct TReconstructionSetup : TReconstructionValues {
    TReconstructionSetup();
    TReconstructionSetup(const TReconstructionSetup &source);
    TReconstructionSetup &operator=(const TReconstructionSetup &source);
    ~TReconstructionSetup();

    void AllocateImageTables(int n); ///< nominal focus, unlocked, no shifts; sets numImages
    void FreeImageTables();
    void Reset(); ///< forgets the series and what only it can tell, keeps the options
    float NominalFocus(int index) const;

    TRef<TImageStack> seriesStack; ///< of a series that is one
    TRef<TImage> exitWaveImage;
};

/// The program-wide set-up that the dialogs edit.
TReconstructionSetup &ReconstructionSetup();
