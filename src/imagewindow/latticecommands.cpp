#include "frame/commandtables.h"

// Lattices, and the peaks that belong to them or not.

TCommandTable LatticeCommands()
{
    static const TCommand rows[] = {
        {"doAddLattice", Code("ALtc"), 0, {}, 0},
        {"doEditLattice", Code("ELtc"), kLattice, {}, kLattice},
        {"doFitLattice", Code("FLtc"), kLattice | kPeaks | kPlain, {}, kLattice | kPeaks},
        {"doKeepPeaksAtLattice", Code("RmPL"), kLattice | kPeaks | kPlain, {}, kLattice | kPeaks},
        {"doKeepPeaksNotAtLattice", Code("KPLa"), kLattice | kPeaks | kPlain, {}, kLattice | kPeaks},
        {"doAnalyzePeakDisplacements", Code("adsp"), kLattice | kPeaks},
        {"doKeepPeaksInSelection", Code("RPSe"), kPeaks | kSelection | kPlain},
        {"doKeepPeaksNotInSelection", Code("KPSe"), kPeaks | kSelection | kPlain},
        {"doSavePeaksToTextFile", Code("sPkT"), kPeaks, {}, kPeaks},
        {"doSavePeaksToStructureFile", Code("sPkA"), kPeaks, {}, kPeaks},
        {"doLoadPeaksFromTextFile", Code("LPks"), kPlain},
        {"doExtractMotif", Code("aMtf"), kNoSection | kPeaks | kPlain},
    };
    return rows;
}
