#pragma once

struct TReconstructionSetup;

/// Asks for the focal series of a reconstruction by the transport of intensity, and how its
/// images are prepared. False when cancelled; the set-up is then of no use.
bool ChooseTIESeries(TReconstructionSetup &setup);
