#pragma once

#include "core/document.h"

#include <QStringList>

class TImage;

/// Opens an image file with the reader that its suffix names. The caller shows
/// the image, which may belong to a stack or a volume. None after a message, when the
/// user has cancelled, and for files that open in a window of their own.
TRef<TImage> OpenImageFile(const QString &path);

/// The same for a file that the user chooses.
TRef<TImage> OpenImageFileWithDialog();

/// What a file is named after that is made of an image: some names, such as those of stacks,
/// end in the suffix of their file. Others may have a dot too, as "sample 0.5nm".
QString WithoutImageSuffix(const QString &name);

/// Tells the user when the system refuses to open a file.
bool CanBeRead(const QString &path);

/// Whether files may be written that the user has not chosen himself, such as those of a
/// series: one question when any of them exists, none otherwise.
bool MayReplaceFiles(const QStringList &paths);
