#include "documents/imagestack.h"

#include <QDir>
#include <QFileInfo>

namespace {

/// Where image i of a numbered series goes: name_001.suffix, and so on.
QString SeriesPath(const QFileInfo &target, int i)
{
    const QString name = target.completeBaseName() + QString::asprintf("_%03d.", i + 1) + target.suffix();
    return target.absolutePath() + '/' + name;
}

/// Goes on after a file that can't be written; a cancelled question ends the series.
template<typename TWrite>
TSaveResult SaveSeries(TImageStack &stack, const QString &path, TWrite write)
{
    const QFileInfo target(path);
    TSaveResult result = TSaveResult::kWritten;
    for (int i = 0; i < stack.Count(); ++i) {
        const TStackImage *const image = stack.GetImage(i);
        if (!image)
            return TSaveResult::kCancelled;
        TImage copy(*image); // saving names the image after its file
        const TSaveResult written = write(copy, SeriesPath(target, i));
        if (written == TSaveResult::kCancelled)
            return written;
        if (written == TSaveResult::kFailed)
            result = written;
    }
    return result;
}

} // namespace

TSaveResult TImageStack::SaveAsRawFiles(const QString &target)
{
    return SaveSeries(*this, target, [](TImage &image, const QString &file) {
        const bool written = image.SaveAsType(file, image.isComplex ? kComplex64 : kFloat32, false, 2);
        return written ? TSaveResult::kWritten : TSaveResult::kFailed;
    });
}

TSaveResult TImageStack::SaveAsTIFFFiles(const QString &target)
{
    return SaveSeries(*this, target, [](TImage &image, const QString &file) {
        return image.ExportScaled(file, image.isComplex ? kSaveTIFFFloat : kSaveTIFF16);
    });
}
