#pragma once

#include "core/codes.h"
#include "core/host.h"

#include <QString>

/// Stands beside every file dialog while it is open: the tool windows stay
/// visible, though the program may count as inactive.
class TFileDialogScope {
public:
    TFileDialogScope();
    ~TFileDialogScope();
    TFileDialogScope(const TFileDialogScope &) = delete;
    TFileDialogScope &operator=(const TFileDialogScope &) = delete;

private:
    TEventScope mEvents;
    bool mOpenBefore;
};

/// What the save dialog offers for a proposed name and a file type.
struct TSaveDialogSetup {
    QString path; ///< folder and name it starts with
    QString filter, suffix;
};
TSaveDialogSetup SaveDialogSetup(const QString &name, TCode fileType);

/// Asks for a file to write, with the suffix added when the user gives none.
/// False when cancelled; the path stays as it was.
bool ChooseFileToSave(const QString &title, const TSaveDialogSetup &setup, QString &path);
