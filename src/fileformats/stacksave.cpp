#include "core/report.h"
#include "documents/imagestack.h"
#include "fileformats/imagefiles.h"
#include "fileformats/imagewriter.h"

#include <QDir>
#include <QFileInfo>

namespace {

/// Where image i of a numbered series goes: name_001.suffix, and so on.
QString SeriesPath(const QFileInfo &target, int i)
{
    const QString name = target.completeBaseName() + QString::asprintf("_%03d.", i + 1) + target.suffix();
    return target.absolutePath() + '/' + name;
}

/// Goes on after a file that can't be written, of which the user hears once; a cancelled
/// question ends the series.
template<typename TWrite>
TSaveResult SaveSeries(TImageStack &stack, const QString &path, TExistingFiles existing, TWrite write)
{
    const QFileInfo target(path);
    QStringList files, reasons;
    for (int i = 0; i < stack.Count(); ++i)
        files << SeriesPath(target, i);
    if (existing == TExistingFiles::kAsk && !MayReplaceFiles(files))
        return TSaveResult::kCancelled;
    TSaveResult result = TSaveResult::kWritten;
    for (int i = 0; i < stack.Count(); ++i) {
        TMessageCollector messages;
        const TStackImage *const image = stack.GetImage(i);
        const TSaveResult written = image ? write(*image, files[i]) : TSaveResult::kFailed;
        if (written == TSaveResult::kCancelled)
            return written;
        if (written == TSaveResult::kFailed) {
            result = written;
            reasons << messages.Take();
        }
    }
    if (!reasons.isEmpty())
        ShowMessage(reasons.first());
    return result;
}

} // namespace

TSaveResult TImageStack::SaveAsRawFiles(const QString &target, TExistingFiles existing)
{
    return SaveSeries(*this, target, existing, [](const TImage &image, const QString &file) {
        return image.SaveAsType(file, kFloat32, false, kSaveRawFloat);
    });
}

TSaveResult TImageStack::SaveAsTIFFFiles(const QString &target, TExistingFiles existing)
{
    TWriteOptions options; // who agrees that one image is scaled means all
    return SaveSeries(*this, target, existing, [&options](const TImage &image, const QString &file) {
        return WriteImageFile(image, file, image.isComplex ? kSaveTIFFFloat : kSaveTIFF16, options);
    });
}
