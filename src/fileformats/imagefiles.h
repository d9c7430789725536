#pragma once

#include <QString>

class TImage;

/// Opens an image file with the reader that its suffix names. The caller has the
/// reference and shows the image, which may belong to a stack or a volume. None
/// when nothing could be read.
TImage *OpenImageFile(const QString &path);
