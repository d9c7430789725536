/*
 * Loads the program's icon and cursors from images embedded under ":/Images/", which can be found
 * only once InitResources() has registered them.
 */
#include "frame/resources.h"

#include <QBitmap>

void InitResources()
{
    Q_INIT_RESOURCE(tavro);
}

QIcon ProgramIcon()
{
    QIcon icon;
    for (const char *size : {"16", "24", "32", "48", "64", "128", "256"})
        icon.addFile(QString(":/Images/tavro%1.png").arg(size));
    return icon;
}

// With -1 for both coordinates Qt puts the hot spot at the centre of the bitmap.
static QCursor BitmapCursor(const QString &name, const QString &mask, int hotX = -1, int hotY = -1)
{
    return QCursor(QBitmap(":/Images/" + name), QBitmap(":/Images/" + mask), hotX, hotY);
}

QCursor ZoomInCursor()
{
    return BitmapCursor("zoomUpCursor.png", "zoomCursorMask.png");
}

QCursor ZoomOutCursor()
{
    return BitmapCursor("zoomDownCursor.png", "zoomCursorMask.png");
}

QCursor PickerCursor()
{
    return BitmapCursor("pickerCursor.png", "pickerCursorMask.png", 8, 23);
}
