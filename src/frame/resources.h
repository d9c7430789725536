#pragma once

#include <QCursor>
#include <QIcon>

/// Makes the embedded files known: ":/Images/…" and ":/Datafiles/…". The program
/// and the tests call it first; without a call the linker leaves the files out.
void InitResources();

/// The program's icon, in all its sizes.
QIcon ProgramIcon();

// Cursors that the toolkit doesn't have.
QCursor ZoomInCursor();
QCursor ZoomOutCursor();
QCursor PickerCursor();
