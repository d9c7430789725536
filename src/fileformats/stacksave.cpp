#include "core/filenames.h"
#include "core/host.h"
#include "documents/imagestack.h"
#include "fileformats/imagefiles.h"
#include "fileformats/imagesave.h"
#include "fileformats/imagewriter.h"
#include "volumes/stackmaps.h"

#include <QFileInfo>

#include <algorithm>
#include <limits>

namespace {

/// Other images have the contrast and the part of their last showing.
TImage Like(const TImage &shown, const TStackImage &image)
{
    TImage alike(image);
    alike.ShowLike(shown);
    return alike;
}

/// Images of a series are told apart by their values, so that these get one scale. False when the user
/// stops it.
bool FindScale(TImageStack &stack, const TImage &shown, int type, TWriteOptions &options)
{
    TValueRange range{std::numeric_limits<float>::max(), std::numeric_limits<float>::lowest()};
    const auto measure = [&](const TStackImage &image, int) {
        const TValueRange found = FiniteRange(NumbersOf(Like(shown, image), type));
        range = {std::min(range.min, found.min), std::max(range.max, found.max)};
        return true;
    };
    const bool isDone = ForImages(stack, 0, stack.Count(), "Finding the Scale", measure);
    options.ofSeries = range;
    return isDone;
}

/// Into name_001.suffix, and so on; who agrees that one image is scaled means all. Goes on after a file
/// that can't be written, of which the user hears once; a cancelled question and Stop end the series,
/// whose files so far stay.
TSaveResult SaveSeries(TImageStack &source, const QString &path, int type, TExistingFiles existing,
                       TWriteOptions options = {})
{
    const QString suffix = '.' + QFileInfo(path).suffix();
    QStringList files, reasons;
    for (int i = 0; i < source.Count(); ++i)
        files << path.chopped(suffix.size()) + QString::asprintf("_%03d", i + 1) + suffix;
    if (existing == TExistingFiles::kAsk && !(MayReplaceFiles(files) && MayReplaceTiffFiles(files)))
        return TSaveResult::kCancelled;
    if (files.isEmpty())
        return TSaveResult::kWritten;
    TImageStack stack(source); // the user may change it meanwhile
    const TImage shown(*source.currentImage);
    if (HasScaledNumbers(type) && !FindScale(stack, shown, type, options))
        return TSaveResult::kCancelled;
    TSaveResult result = TSaveResult::kWritten;
    const auto save = [&](const TStackImage &image, int i) {
        TMessageCollector messages;
        const bool needsFloats = type == kSaveTIFF16 && image.isComplex;
        const TSaveResult written =
            WriteImageFile(Like(shown, image), files[i], needsFloats ? int(kSaveTIFFFloat) : type, options);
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
    if (result == TSaveResult::kWritten)
        LogMissingScale(shown, path, type);
    return result;
}

} // namespace

TSaveResult TImageStack::SaveAsRawFiles(const QString &target, TExistingFiles existing)
{
    return SaveSeries(*this, HoldsRawNumbers(target) ? target : WithSuffix(target, "raw"), kSaveRawFloat, existing);
}

TSaveResult TImageStack::SaveAsTIFFFiles(const QString &target, TExistingFiles existing)
{
    return SaveSeries(*this, WithSuffix(target, "tif"), kSaveTIFF16, existing);
}

TSaveResult TImageStack::SaveAsFiles(const QString &target, TExistingFiles existing)
{
    const std::optional<int> type = SaveTypeOf(target);
    if (!type)
        return TSaveResult::kFailed;
    if (*type == 0 || HoldsRawNumbers(target))
        return SaveAsRawFiles(target, existing);
    return SaveSeries(*this, target, *type, existing, {true});
}
