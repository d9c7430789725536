#pragma once

#include "core/document.h"
#include "core/pixeltypes.h"

#include <QString>

class TImage;

/// Where the numbers of a headerless file belong. The import dialog edits it.
struct TRawImportSettings {
    QString name;
    qint64 fileLength = 0;
    int width = 1024, height = 1024; ///< 0: the dialog estimates them from the length
    int imageCount = 1;              ///< in the file, one after another
    int firstImage = 1, lastImage = 1; ///< of those to read
    qint64 byteOffset = 0;           ///< before the first image
    float angle = 90;                ///< between the axes
    int dataType = kUInt16;
    bool swapBytes = false;
};

/// Of the last import, for the next one; also set for a numbered series.
extern TRawImportSettings RawImportSettings;

/// Asks how the numbers are to be read. Several images become a stack, whose first
/// one this is. None when cancelled, or after a message.
TRef<TImage> OpenRawImage(const QString &path);
/// The same when the layout is known; asks only about an unlikely byte order when told to.
TRef<TImage> ReadRawImage(const QString &path, const TRawImportSettings &settings, bool asks = false);

/// Size, place of the data and unsigned 16-bit pixels. None after a message.
TRef<TImage> OpenEBNImage(const QString &path);
