#pragma once

#include "documents/image.h"

class TImageStack;

/// The image is now what the file holds: its path, name, save type and source format, and
/// no change to lose.
void BelongsToFile(TImage &image, const QString &path, int saveType);
void BelongsToFile(TImageStack &stack, const QString &path); ///< an MRC file
