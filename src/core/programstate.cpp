/*
 * Defines the program-wide values with their state at the start; a QPointer turns null when its
 * object is destroyed, the plain pointers in WindowList don't.
 */
#include "core/programstate.h"

QPointer<TWindow> FrontWindow;
QPointer<TImageWindow> FrontImageWindow;
QPointer<TWindow> FrontGraphWindow;
QList<TWindow *> WindowList;
QPointer<TTable> MostRecentTable;

std::bitset<100> ImageUntitledNumbers;
std::bitset<100> ScriptUntitledNumbers;

bool Quitting = false;
bool FileDialogOpenFlag = false;
bool DarkLook = false;
QPoint CascadePosition(160, 140);

QString DefaultOpenDirectory;
QString ScriptDirectory;
quint64 PhysicalMemorySize = 4'000'000'000;
