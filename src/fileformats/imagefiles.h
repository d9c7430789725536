#pragma once

#include "core/document.h"

#include <QString>

class TImage;

/// Opens an image file with the reader that its suffix names. The caller shows
/// the image, which may belong to a stack or a volume. None after a message, when the
/// user has cancelled, and for files that open in a window of their own.
TRef<TImage> OpenImageFile(const QString &path);

/// The same for a file that the user chooses.
TRef<TImage> OpenImageFileWithDialog();

/// The dialogs that offer image files.
enum TImageDialog : unsigned { kForUser = 1, kForScript = 2, kForSeries = 4, kForNewStack = 8 };
/// The toolkit's filter for one of them, with other patterns behind those of images.
QString ImageFilter(TImageDialog dialog, const QString &others = {});

/// Whether a file of this name is read as numbers without a header.
bool HoldsRawNumbers(const QString &path);

bool IsMRCFile(const QString &path); ///< by its name

/// Tells the user when the system refuses to open a file.
bool CanBeRead(const QString &path);
