/*
 * Decides which kind of file a path names, and what folder, name and suffix a save dialog starts
 * with and ends in. Lookups go through one constant table, and the first suffix of a row stands
 * for the whole kind. A suffix that the table lacks counts as part of the name, so version numbers
 * and decimals survive. SaveDialogSetup picks a row before the dialog, and FileFor applies its
 * suffix to the path that the user chose.
 */
#include "core/filenames.h"

#include "core/job.h"
#include "core/programstate.h"

#include <QDir>
#include <QFileInfo>
#include <QStringList>

#include <algorithm>

namespace {

struct TFileKind {
    QStringList suffixes; ///< the usual one first
    /// Bare numbers and texts may be called as each other, but not as what programs open as something else.
    bool hasFormat = true;
    TCode fileType = 0; ///< of the dialog that saves files of this name
    // Null keeps a row out of SaveDialogSetup: "dat" and "at" share a type, but only the second
    // can be found there.
    const char *filter = nullptr;
    TSaveDialogSetup::TOthers others = TSaveDialogSetup::kNone;
};

/// All that files are called.
const TFileKind kKinds[] = {
    {{"dat", "data"}, false, Code("STRC")}, // of simulations
    {{"raw"}, false, Code("BIN "), "Image Files (*)", TSaveDialogSetup::kAll},
    {{"wav"}, false},
    {{"bin"}, false},
    {{"tif", "tiff", "gtif", "gtiff"}, true, Code("TIFF"), "Image Files (*.tif)"},
    {{"dm3"}},
    {{"dm4"}},
    {{"ebn"}},
    {{"mrc", "mrcs", "map", "rec", "st"}, true, Code("MRC "), "Image Files (*.mrc)"},
    {{"ser"}},
    {{"emd"}},
    {{"hdf", "hdf5"}},
    {{"h5"}},
    {{"at", "lay", "xyz"}, false, Code("STRC"), "Text Files (*.at *.lay *.xyz)"},
    {{"smp"}, false, Code("SMP "), "Peak Files (*.smp)"},
    {{"txt", "csv", "tsv", "asc"}, false, Code("TEXT"), "Text Files (*.txt)", TSaveDialogSetup::kWithoutFormat},
    {{"mpg", "mpeg"}, true, Code("MPEG"), "Movie Files (*.mpg)"},
    {{"png"}},
    {{"jpg", "jpeg"}},
    {{"gif"}},
    {{"bmp"}},
    {{"pdf"}},
};

/// The first that is true, or none.
template<typename TTest>
const TFileKind *FindKind(TTest test)
{
    // The order of the table decides: the suffix "dat1" contains both "dat" and "at", and the
    // earlier row wins in KindToOpen.
    const auto *const found = std::find_if(std::begin(kKinds), std::end(kKinds), test);
    return found == std::end(kKinds) ? nullptr : found;
}

/// None when the suffix of the path is part of its name.
const TFileKind *KindNamedBy(const QString &path)
{
    const QString suffix = QFileInfo(path).suffix().toLower();
    return FindKind([&suffix](const TFileKind &kind) { return kind.suffixes.contains(suffix); });
}

/// Of a folder that was renamed, or has gone with its disk, the nearest one above. Another with the same
/// names in it would be worse.
QString ExistingPart(const QString &wished)
{
    QString folder = wished;
    // Ends at the root or, for a relative path, at ".", as both are folders.
    while (!QFileInfo(folder).isDir())
        folder = QFileInfo(folder).path();
    // Climbing to the root means that nothing useful was left, so home is better; a root that was
    // wished for stays.
    return folder != wished && QDir(folder).isRoot() ? QDir::homePath() : folder;
}

} // namespace

QString KindOf(const QString &path)
{
    const TFileKind *const kind = KindNamedBy(path);
    return kind ? kind->suffixes[0] : QString();
}

// More lenient than KindOf: without an exact match, a suffix that contains the first one of a row
// will do, so "mrc1" opens as "mrc", while "map1" gives an empty string.
QString KindToOpen(const QString &path)
{
    const QString suffix = QFileInfo(path).suffix().toLower();
    const TFileKind *const named = KindNamedBy(path);
    const TFileKind *const kind =
        named ? named : FindKind([&suffix](const TFileKind &held) { return suffix.contains(held.suffixes[0]); });
    return kind ? kind->suffixes[0] : QString();
}

QStringList OtherNames(const QString &kind)
{
    // The dot makes the bare kind a path with a suffix.
    const TFileKind *const found = KindNamedBy('.' + kind);
    return found ? found->suffixes.mid(1) : QStringList();
}

bool HasChosenSuffix(const QString &path)
{
    const QString suffix = QFileInfo(path).suffix();
    const auto isLetter = [](QChar letter) { return letter.isLetter(); };
    // "scan.log" has a chosen suffix, "scan.5" has none, and "scan.h5" has one because the table
    // knows it.
    return !KindOf(path).isEmpty() || (!suffix.isEmpty() && std::all_of(suffix.begin(), suffix.end(), isLetter));
}

QString WithoutSuffix(const QString &path)
{
    const bool hasSuffix = !KindOf(path).isEmpty() || path.endsWith('.');
    // The 1 is the dot, which also goes when nothing follows it.
    return hasSuffix ? path.chopped(QFileInfo(path).suffix().size() + 1) : path;
}

QString WithSuffix(const QString &path, const QString &suffix, Qt::CaseSensitivity sensitivity)
{
    const QString given = QFileInfo(path).suffix();
    // Aliases count as present: with "mrc", "a.map" stays, "a.png" becomes "a.mrc" and "a.1"
    // becomes "a.1.mrc".
    const bool isThere = given.contains(suffix, sensitivity) || OtherNames(suffix).contains(given.toLower());
    return isThere ? path : WithoutSuffix(path) + '.' + suffix;
}

QString FileNameFor(const QString &title, const QString &suffix)
{
    // The suffix goes first, so a title of just ".tif" ends up empty and becomes "untitled".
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
    const TFileKind *const kind = KindNamedBy(chosen);
    const bool hasFormat = kind && kind->hasFormat;
    // For text, "a.csv" and "a.log" stay as typed, but "a.png" becomes "a.txt".
    const bool isComplete = HasChosenSuffix(chosen) && (others == kAll || (others == kWithoutFormat && !hasFormat));
    return isComplete || suffix.isEmpty() ? chosen : WithSuffix(chosen, suffix);
}

TSaveDialogSetup SaveDialogSetup(const QString &name, TCode fileType)
{
    TSaveDialogSetup setup;
    const TFileKind *const named = KindNamedBy(name);
    // The name overrules the caller's type, except for "raw", which can hold what the caller asked
    // for.
    if (named && named->fileType && named->others != TSaveDialogSetup::kAll)
        fileType = named->fileType;
    const TFileKind *const kind =
        FindKind([fileType](const TFileKind &saved) { return saved.fileType == fileType && saved.filter; });
    if (kind) {
        setup.filter = kind->filter;
        setup.suffix = kind->suffixes[0];
        setup.others = kind->others;
    }
    setup.path = name;
    // A name with a slash is taken as a path and keeps its folder.
    if (!name.contains('/'))
        setup.path = StartFolder() + '/' + (name.isEmpty() ? "untitled" : name);
    return setup;
}
