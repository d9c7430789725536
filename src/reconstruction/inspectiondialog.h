#pragma once

class QWidget;
struct TReconstructionSetup;

/// Lets the user look through the images of a series and their transforms.
void InspectImageSeries(const TReconstructionSetup &setup, QWidget *parent);
