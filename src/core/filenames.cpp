#include "core/filenames.h"

#include "core/job.h"
#include "core/programstate.h"

#include <QDir>
#include <QFileInfo>
#include <QStringList>

#include <algorithm>

namespace {

struct TFileType {
    TCode code;
    const char *filter, *suffix;
    QStringList markers; ///< a suffix that contains one of them means this type
    TSaveDialogSetup::TOthers others = TSaveDialogSetup::kNone;
};

// In the order in which a suffix is looked up.
const TFileType kFileTypes[] = {
    {Code("STRC"), "Text Files (*.at *.lay *.xyz)", "at", {"at", "lay", "xyz"}},
    {Code("TIFF"), "Image Files (*.tif)", "tif", {"tif"}},
    {Code("MRC "), "Image Files (*.mrc)", "mrc", {"mrc"}},
    {Code("SMP "), "Peak Files (*.smp)", "smp", {"smp"}},
    {Code("TEXT"), "Text Files (*.txt)", "txt", {"txt"}, TSaveDialogSetup::kWithoutFormat},
    {Code("MPEG"), "Movie Files (*.mpg)", "mpg", {"mpg"}},
    {Code("BIN "), "Image Files (*)", "raw", {}, TSaveDialogSetup::kAll},
};

TCode TypeOfSuffix(const QString &suffix, TCode otherwise)
{
    const bool isKnown = IsFileSuffix(suffix);
    for (const TFileType &type : kFileTypes)
        for (const QString &marker : type.markers)
            if (suffix.compare(marker, Qt::CaseInsensitive) == 0
                || (isKnown && suffix.contains(marker, Qt::CaseInsensitive)))
                return type.code;
    return otherwise;
}

/// Of a folder that was renamed, or has gone with its disk, the nearest one above. Another with the same
/// names in it would be worse.
QString ExistingPart(const QString &wished)
{
    QString folder = wished;
    while (!QFileInfo(folder).isDir())
        folder = QFileInfo(folder).path();
    return folder != wished && QDir(folder).isRoot() ? QDir::homePath() : folder;
}

} // namespace

bool HasChosenSuffix(const QString &path)
{
    const QString suffix = QFileInfo(path).suffix();
    const auto isLetter = [](QChar letter) { return letter.isLetter(); };
    return IsFileSuffix(suffix) || (!suffix.isEmpty() && std::all_of(suffix.begin(), suffix.end(), isLetter));
}

QString WithoutSuffix(const QString &path)
{
    const QString suffix = QFileInfo(path).suffix();
    return IsFileSuffix(suffix) || path.endsWith('.') ? path.chopped(suffix.size() + 1) : path;
}

QString WithSuffix(const QString &path, const QString &suffix, Qt::CaseSensitivity sensitivity)
{
    const QString given = QFileInfo(path).suffix();
    const bool isThere = given.contains(suffix, sensitivity) || IsOtherNameOf(suffix, given);
    return isThere ? path : WithoutSuffix(path) + '.' + suffix;
}

QString FileNameFor(const QString &title, const QString &suffix)
{
    const QString name = WithoutSuffix(title).replace('/', '_');
    return (name.isEmpty() ? "untitled" : name) + '.' + suffix;
}

QString StartFolder(const QString &documentPath)
{
    // The user goes on working elsewhere while a script runs.
    if (!ScriptDirectory.isEmpty() && !TJobGuard::IsInterrupted())
        return ScriptDirectory;
    const QString wished = documentPath.isEmpty() ? DefaultOpenDirectory : QFileInfo(documentPath).absolutePath();
    return wished.isEmpty() ? QDir::homePath() : ExistingPart(wished);
}

QString TSaveDialogSetup::FileFor(const QString &chosen) const
{
    const QString given = QFileInfo(chosen).suffix();
    const bool isComplete = HasChosenSuffix(chosen)
                            && (others == kAll || (others == kWithoutFormat && !IsFormatSuffix(given)));
    return isComplete || suffix.isEmpty() ? chosen : WithSuffix(chosen, suffix);
}

TSaveDialogSetup SaveDialogSetup(const QString &name, TCode fileType)
{
    TSaveDialogSetup setup;
    fileType = TypeOfSuffix(QFileInfo(name).suffix(), fileType);
    for (const TFileType &type : kFileTypes) {
        if (type.code == fileType) {
            setup.filter = type.filter;
            setup.suffix = type.suffix;
            setup.others = type.others;
        }
    }
    setup.path = name;
    if (!name.contains('/'))
        setup.path = StartFolder() + '/' + (name.isEmpty() ? "untitled" : name);
    return setup;
}
