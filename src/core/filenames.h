#pragma once

#include "core/codes.h"

#include <QString>
#include <QStringList>

// Names of files. What follows the last dot is a suffix only when it names a kind of file:
// in "focus_0.5nm" it belongs to the name.

/// What a file of this name holds: the usual suffix of its kind, so "tif" for "A.TIFF". Empty when the
/// suffix names none, as in "focus_0.5nm".
QString KindOf(const QString &path);
/// The same for a file to open, of which a part of the suffix tells enough: "mrc" for "a.mrc2".
QString KindToOpen(const QString &path);
/// What files of a kind are called too, as those with "mrc" are "rec".
QStringList OtherNames(const QString &kind);
/// Whether a name that somebody chose for a file of a known kind ends with a suffix, be it one
/// that only other programs know, as "csv": letters alone are no part of a number.
bool HasChosenSuffix(const QString &path);
QString WithoutSuffix(const QString &path);
/// The path with the suffix, which takes the place of another one. It stays as it is when it
/// has one that holds the letters, as "tiff" does those of "tif", or means the same files.
QString WithSuffix(const QString &path, const QString &suffix,
                   Qt::CaseSensitivity sensitivity = Qt::CaseInsensitive);
/// What a file is called that is made of a document with this title.
QString FileNameFor(const QString &title, const QString &suffix);

/// The folder in which names without one lie, and dialogs begin. What a script does lies in
/// that of the script, all else in that of the document's file, if it has one, or of the file
/// that was opened last. Of a folder that has gone, the nearest one above that is there, or home.
QString StartFolder(const QString &documentPath = {});

/// How a dialog for a file to save begins, and what its answer means.
struct TSaveDialogSetup {
    QString path; ///< folder and name
    QString filter, suffix;
    /// Which others the user may choose in its place.
    enum TOthers { kNone, kWithoutFormat, kAll } others = kNone;
    /// Numbered files are made of the name, so that one that has it isn't replaced.
    bool isBaseName = false;

    /// The file that a chosen name means. Dialogs add the suffix only to names without a dot.
    QString FileFor(const QString &chosen) const;
};
/// For a proposed name and a file type (see GetSaveFileName).
TSaveDialogSetup SaveDialogSetup(const QString &name, TCode fileType);
