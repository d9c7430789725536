#pragma once

#include "core/document.h"

#include <QString>

#include <optional>
#include <vector>

class TImage;
class TImageStack;
struct TReconstructionSetup;

// A series of images as a set-up describes it: numbered files, img_0001.tif, img_0004.tif …,
// or one file or stack that holds them all. Whoever reads, names or writes images of a
// series asks here. Image k is the k-th that takes part, from 0.

/// Takes folder, base name, number with its format, and extension from the path of the first
/// file. The number is the last one in the name. Behind a base name that the user has typed
/// it is the first one, so that names are made of exactly what he typed. False, after a
/// message, when there is no number; folder, base name and extension are taken all the same.
bool TakeSeriesName(const QString &path, TReconstructionSetup &setup,
                    const std::optional<QString> &typedBaseName = {});

/// Size and numbers of the images, from the first one that the user has opened.
void TakeSeriesFormat(const TImage &image, TReconstructionSetup &setup);

/// How many images take part. Whether the files are there is not asked.
int CountSeriesImages(const TReconstructionSetup &setup);

/// The name of a file without its folder, or what an image of a stack is called.
QString SeriesImageName(const TReconstructionSetup &setup, int index);

/// The name of a file of results that belongs to the image: with the same number.
QString SeriesFileName(const TReconstructionSetup &setup, const QString &baseName, int index,
                       const QString &extension);

/// The stack that an image belongs to; for a section of a volume one of all its sections. None
/// for a single image.
TRef<TImageStack> StackAround(const TImage &image);

/// A number that tells images from each other.
uint ContentOf(const TImage &image);

/// The stack that a series in one file is. None after a message.
TRef<TImageStack> ReadSeriesStack(const TReconstructionSetup &setup);

/// A copy of the image, named as above. None after a message, also when the file holds another one by now than the one
/// that the set-up tells of.
TRef<TImage> ReadSeriesImage(const TReconstructionSetup &setup, int index);
/// The same for the images of a series whose first one the user has seen: what there is to
/// tell of a file that could be read, as that colours become grey, he has heard of that one.
/// Not for parallel work.
TRef<TImage> ReadNextSeriesImage(const TReconstructionSetup &setup, int index);

/// What a job says while it reads a series.
struct TSeriesTexts {
    const char *step;                                       ///< before each image, with its number for %1
    const char *failure = "Canceled. Could not open file "; ///< before the name of one that can't be read
};
/// All images, of one size and kind, for a job that holds its guard. None, after a message, when one
/// can't be read or doesn't go with the others, and when the user stops it. It isn't begun when the
/// job needs more memory than there is, with so many bytes per pixel.
std::vector<TRef<TImage>> ReadWholeSeries(const TReconstructionSetup &setup, const TSeriesTexts &texts,
                                          int bytesPerPixel = sizeof(float));
