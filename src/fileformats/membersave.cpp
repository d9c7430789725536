#include "core/filenames.h"
#include "documents/image3d.h"
#include "documents/imagestack.h"
#include "fileformats/imagesave.h"
#include "fileformats/mrc.h"

// An MRC file holds a whole series, so a member is saved into one with all the others. In
// every other format it is copied out: the changes of the series are still to be saved.

namespace {

bool MeansAll(const QString &path, int type)
{
    return type == kSaveMRC || (type == 0 && WithSuffix(path, "mrc") == path);
}

bool IsPart(const TImage &image)
{
    return VolumeOf(image) || StackOf(image);
}

/// Whether a file that holds the one holds the other, too.
bool IsWritten(const TImage &image, const TImage *written)
{
    return written && image.array.HasValuesOf(written->array) && static_cast<const TImageScale &>(image) == *written;
}

TSaveResult CopyOut(const TImage &member, const QString &path, int type, bool mayScale)
{
    return TImage(member).ExportScaled(path, type, mayScale);
}

} // namespace

bool IsCopiedOut(const TImage &image, const QString &path, int type)
{
    return IsPart(image) && !MeansAll(path, type);
}

void BelongsToFile(TImageStack &stack, TImageStack &written, const QString &path)
{
    stack.SetFileName(path, kSaveMRC);
    stack.origin.sourceFormat = kFromMRC;
    TakeMRCHeader(stack.origin, path);
    const bool isAll = stack.Count() == written.Count() && stack.zStep == written.zStep;
    int index = stack.fileBacked ? stack.currentIndex : 0;
    for (TObject *const item : stack) {
        auto &image = static_cast<TImage &>(*item);
        image.modified = !isAll || !IsWritten(image, written.GetImage(index));
        image.origin = stack.origin;
        image.origin.image = index++;
        image.SetName(WithoutSuffix(stack.title));
    }
    stack.SetName(stack.title);
    if (stack.fileBacked)
        ReadOnFromMRCFile(stack, written, path);
}

TSaveResult TSectionImage::ExportScaled(const QString &target, int type, bool mayScale)
{
    if (!volume || IsCopiedOut(*this, target, type))
        return CopyOut(*this, target, type, mayScale);
    return volume->SaveAsMRC(target, TExistingFiles::kReplace);
}

TSaveResult TStackImage::ExportScaled(const QString &target, int type, bool mayScale)
{
    if (!stack)
        return TImage::ExportScaled(target, type, mayScale);
    if (IsCopiedOut(*this, target, type))
        return CopyOut(*this, target, type, mayScale);
    return stack->SaveAsMRC(target, TExistingFiles::kReplace);
}
