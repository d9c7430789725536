#pragma once

#include "documents/image.h"

#include <optional>

class TImageStack;

/// The save type that the suffix of a name asks for; of the TIFF types it is the one that keeps
/// the values. 0 for a name without a suffix, none, after a message, for one that images can't
/// have.
std::optional<int> SaveTypeOf(const QString &path);

/// Writes into the log that a file of this save type doesn't keep the scale of the image, or the angle of
/// its axes, if it has one. Only of formats that open by themselves: of others the user would miss it before then.
void LogMissingScale(const TImage &image, const QString &path, int type);

/// Where files belong that are made of the image, or of its stack or volume: beside its own file, or
/// that of the image from which it was made.
QString FolderOf(const TImage &image);
/// How a dialog begins that saves it.
QString ProposedFile(const TImage &image, const QString &title, const QString &suffix);

/// Whether a file of this name, or else save type, gets only this image of a stack or volume. Then that
/// keeps its own file.
bool IsCopiedOut(const TImage &image, const QString &path, int type);

/// Asks the user, who has agreed already that the files are replaced, where that loses the settings of a
/// microscope.
bool MayReplaceTiffFiles(const QStringList &files);

/// The image is now what the file holds: its path, name, save type and source format, and
/// no change to lose.
void BelongsToFile(TImage &image, const QString &path, int saveType);
/// The same of an MRC file, which holds the stack as it was when writing began. What differs from that is still to
/// be saved.
void BelongsToFile(TImageStack &stack, TImageStack &written, const QString &path);
