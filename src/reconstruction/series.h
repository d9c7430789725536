#pragma once

#include "core/document.h"
#include "core/geometry.h"

#include <QString>

#include <vector>

class TImage;
struct TReconstructionSetup;

// Texts that describe a series of images. What is read changes a set-up as a whole or, after
// a message, not at all. The series is then named as fileformats/series.h does it.

/// Shows the set-up of a job in a window, from which it can be saved as the input of another
/// one. The title is a file name in the folder of the series.
void ShowReconstructionLog(const QString &title, const TReconstructionSetup &setup,
                           const std::vector<DPoint> &shifts = {});

/// Writes how far each image was moved into a file beside the series.
void SaveShifts(const TReconstructionSetup &setup, const std::vector<DPoint> &shifts);

/// Reads the text of a set-up. It loses its stack: a series that is one must be read again.
bool ReadSetupFile(const QString &path, TReconstructionSetup &setup);

/// Reads a list (.mal) that describes a series of raw files, and gives the first image. The
/// layout of the files also becomes that of the next import.
TRef<TImage> ReadSeriesFileList(const QString &path, TReconstructionSetup &setup);

/// Reads the list that lies beside raw files whose first one has been chosen: how they were
/// taken, and how many there are.
bool ReadCompanionList(const QString &path, TReconstructionSetup &setup);
