#pragma once

#include "documents/image.h"

/// The image is now what the file holds: its path, name, save type and source format, and
/// no change to lose.
void BelongsToFile(TImage &image, const QString &path, int saveType);

/// Whether a file may be written whose name is not the one that the user chose: he is asked
/// when there is one already.
bool MayWriteInstead(const QString &chosen, const QString &path);
