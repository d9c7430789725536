#pragma once

class TImage;
struct TExitWave;
struct TReconstructionSetup;

/// Opens what was made of a series. Dialogs propose to save it beside that.
void ShowResult(TImage &result, const TReconstructionSetup &setup);

/// Filters and shows an exit wave, with everything that the set-up asks for besides: damping,
/// aligned images, files, comparisons, and what focus and drift were found to be.
void ShowExitWave(TExitWave result, const TReconstructionSetup &setup);
