#pragma once

class QWidget;
struct TReconstructionSetup;

/// Lets the user look through the series, give each image its own focus, and draw the areas
/// of the reconstruction, of comparisons and of the vacuum. Only OK changes the set-up. A
/// series whose first image can't be read has no dialog, but a message.
void CustomizeReconstruction(TReconstructionSetup &setup, QWidget *parent);
