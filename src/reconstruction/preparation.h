#pragma once

#include "core/document.h"
#include "core/geometry.h"

#include <vector>

class TArray;
class TImage;
struct TReconstructionSetup;

// What the reconstructions do with a series before they begin. Images are real and of one
// size, calibrated in Å; all areas of the set-up are parts of them.

/// Lets events through. True when the user has stopped the job: the log says so, and the flag
/// is cleared.
bool JobIsCancelled();

/// The images of the series. None at all, after a message, when one can't be read or does not
/// fit the others, or when the job is stopped. It is not begun when it needs more memory than
/// there is, with so many bytes per pixel. Tells what they held, as the set-up of a wave keeps it.
std::vector<TRef<TImage>> ReadSeries(const TReconstructionSetup &setup, int bytesPerPixel,
                                     std::vector<uint> *contents = nullptr);

/// Damaged pixels may hold no numbers. They get the mean of the others.
void ReplaceMissingNumbers(TArray &array);

/// Takes defects, vibrations, background and noise away as the set-up tells, and gives all images
/// the mean 1 in its normalisation area, and values above 0. False when stopped.
bool PrepareSeries(const std::vector<TRef<TImage>> &images, const TReconstructionSetup &setup);

/// The shifts that lay images of known focus (Å) onto the first one, which also become those of
/// the set-up. What this knows already stays, to some pixels, unless the images tell others clearly;
/// the log says so then. Contrast that turns around from one focus to the next doesn't matter, and
/// all foci may be some 100 Å wrong. A region counts with a quarter of its sides around it; without one,
/// all of the images does. Ends at Stop, and then the set-up stays as it is.
std::vector<DPoint> AlignSeries(const std::vector<TRef<TImage>> &images, TReconstructionSetup &setup,
                                const std::vector<float> &foci, int method, const IRect *region = nullptr);

/// Lets a real image fall to its mean in the region: along a border of so many pixels, and in as
/// many more to the inside. Borders that are too wide end in the middle.
void FadeImageToMean(TImage &image, const IRect &region, int width);
/// An area of the set-up in pixels.
IRect PixelsOf(const DRect &area, const TImage &image);
