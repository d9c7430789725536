#include "core/filenames.h"
#include "core/host.h"
#include "documents/imagestack.h"
#include "fileformats/imagefiles.h"
#include "fileformats/imagesave.h"
#include "fileformats/imagewriter.h"
#include "volumes/stackmaps.h"

#include <QFileInfo>

namespace {

/// Into name_001.suffix, and so on. Goes on after a file that can't be written, of which the
/// user hears once; a cancelled question and Stop end the series, whose files so far stay.
template<typename TWrite>
TSaveResult SaveSeries(TImageStack &stack, const QString &path, int type, TExistingFiles existing, TWrite write)
{
    const QString suffix = '.' + QFileInfo(path).suffix();
    QStringList files, reasons;
    for (int i = 0; i < stack.Count(); ++i)
        files << path.chopped(suffix.size()) + QString::asprintf("_%03d", i + 1) + suffix;
    if (existing == TExistingFiles::kAsk && !MayReplaceFiles(files))
        return TSaveResult::kCancelled;
    TSaveResult result = TSaveResult::kWritten;
    const auto save = [&](const TStackImage &image, int i) {
        TMessageCollector messages;
        const TSaveResult written = write(image, files[i]);
        if (written == TSaveResult::kFailed) {
            result = written;
            reasons << messages.Take();
        }
        return written != TSaveResult::kCancelled;
    };
    if (!ForImages(stack, 0, stack.Count(), "Saving Images", save))
        result = TSaveResult::kCancelled;
    if (!reasons.isEmpty())
        ShowMessage(reasons.first());
    if (result == TSaveResult::kWritten && stack.currentImage)
        TellMissingScale(*stack.currentImage, path, type);
    return result;
}

} // namespace

TSaveResult TImageStack::SaveAsRawFiles(const QString &target, TExistingFiles existing)
{
    const QString path = HoldsRawNumbers(target) ? target : WithSuffix(target, "raw");
    return SaveSeries(*this, path, kSaveRawFloat, existing, [](const TImage &image, const QString &file) {
        return image.SaveAsType(file, kFloat32, false, kSaveRawFloat);
    });
}

TSaveResult TImageStack::SaveAsTIFFFiles(const QString &target, TExistingFiles existing)
{
    TWriteOptions options; // who agrees that one image is scaled means all
    const auto write = [&](const TImage &image, const QString &file) {
        TImage alike(image); // each has the contrast of its last showing
        alike.ShowLike(*currentImage);
        return WriteImageFile(alike, file, image.isComplex ? kSaveTIFFFloat : kSaveTIFF16, options);
    };
    return SaveSeries(*this, WithSuffix(target, "tif"), kSaveTIFF16, existing, write);
}

TSaveResult TImageStack::SaveAsFiles(const QString &target, TExistingFiles existing)
{
    const std::optional<int> type = SaveTypeOf(target);
    if (!type)
        return TSaveResult::kFailed;
    if (*type == 0 || HoldsRawNumbers(target))
        return SaveAsRawFiles(target, existing);
    TWriteOptions options{true};
    return SaveSeries(*this, target, *type, existing, [&](const TImage &image, const QString &file) {
        return WriteImageFile(image, file, *type, options);
    });
}
