#pragma once

#include "core/codes.h"

#include <QString>

/// What the save dialog offers for a proposed name and a file type.
struct TSaveDialogSetup {
    QString path; ///< folder and name it starts with
    QString filter, suffix;
};
TSaveDialogSetup SaveDialogSetup(const QString &name, TCode fileType);

/// Asks for a file to write, with the suffix added when the user gives none.
/// False when cancelled; the path stays as it was.
bool ChooseFileToSave(const QString &title, const TSaveDialogSetup &setup, QString &path);
