/*
 * Creates, copies and clears the set-up of a focal series and fills its tables, one entry per
 * image. The focus tables are computed from start focus, focus step and increment, so these have
 * to be set before the tables are allocated.
 */
#include "documents/reconstructionsetup.h"

#include "documents/imagestack.h"

TReconstructionSetup::TReconstructionSetup()
{
    microscope.focusSpread = 30;
    microscope.convergence = 0.2f;
    microscope.startFocus = -2400;
    microscope.focusStep = 20;
}

TReconstructionSetup::TReconstructionSetup(const TReconstructionSetup &source) : TReconstructionValues()
{
    *this = source;
}

TReconstructionSetup &TReconstructionSetup::operator=(const TReconstructionSetup &source)
{
    // Going on would drop the set-up's own start wave, and its stack too if that is saved.
    if (this == &source)
        return *this;
    TReconstructionValues::operator=(source);
    seriesStack = source.stackIsUnsaved ? source.seriesStack : nullptr;
    exitWaveImage = nullptr;
    // Comes after the values, since the nominal focus is computed from those just copied.
    if (foundFocusTable.empty())
        AllocateImageTables(numImages);
    return *this;
}

TReconstructionSetup::~TReconstructionSetup() = default;

// The increment counts too: from -2400 Å in steps of 20 Å, with an increment of 2, image 3 lies at
// -2400 + 6 * 20 = -2280 Å.
float TReconstructionSetup::NominalFocus(int index) const
{
    return microscope.startFocus + float(index * increment) * microscope.focusStep;
}

// Clears first, as the entries are appended. A negative count gives empty tables.
void TReconstructionSetup::AllocateImageTables(int n)
{
    FreeImageTables();
    numImages = std::max(n, 0);
    for (int i = 0; i < numImages; ++i)
        startingFocusTable.push_back(NominalFocus(i));
    foundFocusTable = startingFocusTable;
    focusLockedTable.assign(numImages, false);
}

// Leaves numImages alone, so the count and the tables may differ until the next allocation.
void TReconstructionSetup::FreeImageTables()
{
    startingFocusTable.clear();
    foundFocusTable.clear();
    focusLockedTable.clear();
    imageShiftTable.clear();
    imageContents.clear();
}

void TReconstructionSetup::Reset()
{
    // Supplies the defaults, which are thus written down in one place.
    const TReconstructionSetup fresh;
    seriesPath.clear();
    exitWavePath.clear();
    seriesStack = nullptr;
    exitWaveImage = nullptr;
    useExistingExitWave = exitWaveLoaded = seriesReady = multiImage = stackIsUnsaved = useCustomFocii = false;
    // Texts and lists of series set these, and no control shows them.
    nonLinearImaging = false;
    microscope.vibrationX = microscope.vibrationY = 0;
    baseName = fresh.baseName;
    seriesExtension.clear();
    reconstructionRect = fresh.reconstructionRect;
    alignmentRect = fresh.alignmentRect;
    normalizationRect = fresh.normalizationRect;
    FreeImageTables();
}

TReconstructionSetup &ReconstructionSetup()
{
    static TReconstructionSetup setup;
    return setup;
}
