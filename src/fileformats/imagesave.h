#pragma once

#include "documents/image.h"

#include <optional>

class TImageStack;

/// The save type that the suffix of a name asks for; of the TIFF types it is the one that keeps
/// the values. 0 for a name without a suffix, none, after a message, for one that images can't
/// have.
std::optional<int> SaveTypeOf(const QString &path);

/// The image is now what the file holds: its path, name, save type and source format, and
/// no change to lose.
void BelongsToFile(TImage &image, const QString &path, int saveType);
void BelongsToFile(TImageStack &stack, const QString &path); ///< an MRC file
