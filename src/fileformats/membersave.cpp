#include "documents/image3d.h"
#include "documents/imagestack.h"

// An MRC file holds a whole series, so a member is saved into one with all the
// others. In every other format it is an image like any other.

TSaveResult TSectionImage::ExportScaled(const QString &target, int type, bool option)
{
    if (type == kSaveMRC && volume)
        return volume->SaveAsMRC(target);
    return TImage::ExportScaled(target, type, option);
}

TSaveResult TStackImage::ExportScaled(const QString &target, int type, bool option)
{
    if (type == kSaveMRC && stack)
        return stack->SaveAsMRC(target);
    return TImage::ExportScaled(target, type, option);
}
