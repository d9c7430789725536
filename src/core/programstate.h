#pragma once

#include <QList>
#include <QPoint>
#include <QPointer>
#include <QString>

#include <bitset>

class TImageWindow;
class TTable;
class TWindow;

// Program-wide values of the interface thread. Windows that may close are held
// by guarded pointers.

extern QPointer<TWindow> FrontWindow;           ///< target of menus and command codes
extern QPointer<TImageWindow> FrontImageWindow; ///< image window that was active last
extern QPointer<TWindow> FrontGraphWindow;      ///< graph window that was active after it
extern QList<TWindow *> WindowList;             ///< every open document window, oldest first
extern QPointer<TTable> MostRecentTable;

extern std::bitset<100> ImageUntitledNumbers;  ///< numbers of untitled windows in use
extern std::bitset<100> ScriptUntitledNumbers;

extern bool Quitting;           ///< tool windows and the log accept a close
extern bool FileDialogOpenFlag; ///< keeps the tool windows visible
extern bool DarkLook;
extern QPoint CascadePosition; ///< of the next window on the main screen, 160, 140 at first

extern QString DefaultOpenDirectory; ///< of the file opened last; see StartFolder (core/filenames.h)
/// The running script's own, so that it goes on there when the user opens a file elsewhere.
extern QString ScriptDirectory;
constexpr int ProgramByteOrder = 0x4949; ///< little-endian, as "II" in files
extern quint64 PhysicalMemorySize;   ///< bytes; decides which stacks stay on disk
