#include "fileformats/imagefiles.h"

#include "core/host.h"
#include "documents/image.h"
#include "fileformats/mrc.h"
#include "frame/windowlist.h"

#include <QFileInfo>

namespace {

/// The first word that the suffix contains decides, so that "mrcs" is read as "mrc".
const struct {
    const char *word;
    TImage *(*open)(const QString &path);
} kReaders[] = {
    {"mrc", OpenMRCImage},
};

} // namespace

TImage *OpenImageFile(const QString &path)
{
    const QString suffix = QFileInfo(path).suffix();
    for (const auto &[word, open] : kReaders) {
        if (!suffix.contains(word, Qt::CaseInsensitive))
            continue;
        TImage *const image = open(path);
        if (image) {
            image->modified = false;
            RememberOpenDirectory(path);
        }
        return image;
    }
    ShowMessage("Cannot read the image. Invalid Image file extension");
    return nullptr;
}
