#pragma once

#include <functional>

class TImage;
struct TReconstructionSetup;

// The set-up of the run that has found a wave: lens, foci and series. Other runs and the
// corrections of other waves change the program-wide one, but not this. Copies of the wave have
// it too, files don't.

/// That of the wave, or the program-wide one where no run is known.
const TReconstructionSetup &SetupOf(const TImage &wave);

/// From now on the program-wide set-up is that of another run.
void BeginRun();
/// The wave of the last run, which has left this set-up.
void SetRunOf(TImage &wave, const TReconstructionSetup &setup);
/// A wave that no run is known of gets a set-up of its own.
void KeepSetup(TImage &wave, const TReconstructionSetup &setup);

/// Changes the set-up of a wave, and the program-wide one as long as it is the same.
void ChangeSetup(TImage &wave, const std::function<void(TReconstructionSetup &setup)> &change);
