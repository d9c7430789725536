#pragma once

class QWidget;
struct TReconstructionSetup;

/// Lets the user look through the images of a series and their transforms, also to find out how
/// many there are and what they are called: the file that was chosen comes first.
void InspectImageSeries(const TReconstructionSetup &setup, QWidget *parent);
