#pragma once

struct TExitWave;
struct TReconstructionSetup;

/// Filters and shows an exit wave, with everything that the set-up asks for besides: damping,
/// aligned images, files, comparisons, and what focus and drift were found to be.
void ShowExitWave(TExitWave result, const TReconstructionSetup &setup);
