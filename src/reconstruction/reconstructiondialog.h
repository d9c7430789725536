#pragma once

struct TReconstructionSetup;

// The two dialogs before a reconstruction: the user chooses a focal series, and everything that
// the job needs to know of it. False when cancelled; the set-up is then of no use. When accepted,
// its microscope becomes the default one.

/// For the exit wave (reconstruction/gerchbergsaxton.h).
bool AskForExitWave(TReconstructionSetup &setup);
/// For the potential (reconstruction/schiske.h), with fewer choices: what it doesn't ask stays
/// as it is in the set-up.
bool AskForPotential(TReconstructionSetup &setup);
