#pragma once

#include "core/codes.h"

#include <QString>

// Names of files. What follows the last dot is a suffix only when it names a kind of file:
// in "focus_0.5nm" it belongs to the name.

/// Whether there are files with this suffix. The table of all kinds
/// stands beside the readers of images.
bool IsFileSuffix(const QString &text);
/// Whether such files have a format of their own, as "tif", so that neither bare numbers nor a
/// text may be called so.
bool IsFormatSuffix(const QString &text);
/// Whether files with such a suffix are called so too, as those with "mrc" are "rec".
bool IsOtherNameOf(const QString &suffix, const QString &text);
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
