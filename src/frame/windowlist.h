#pragma once

#include <QFont>
#include <QRect>
#include <QString>

class QWidget;
class TImage;
class TWindow;

// The entries of all document windows in every Windows menu.
void AddWindowToMenus(TWindow *window);
void RemoveWindowFromMenus(TWindow *window);
void CheckWindowInMenus(TWindow *window);
void RenameWindowInMenus(TWindow *window);

// Tool palette, Image Control and Info window. They are shown unless a document
// window fills the screen, a dialog needs their place or the user works in another program.
void ShowOrHideToolWindows();
void HideToolWindows();
void ShowToolWindows();
void RestoreToolWindows(); ///< minimised ones, which nothing else could bring back
/// Shows a minimised window again. The window that the user works in stays active.
void RestoreQuietly(QWidget *window);
void SetProgramInactive(bool inactive);

/// Ignores case; the oldest window counts. When none has the name in full, it may lack its
/// suffix, and then all behind its first dot.
TImage *FindImageByTitle(const QString &name);
TImage *FindImageByTag(const QString &tag);
int WindowObjectCount(const TWindow *window);

void UpdateRecentFileActions(TWindow *window);
void AddRecentFile(const QString &path); ///< newest first, at most 8; in all menus
void LoadOpenDirectory(); ///< folder of file dialogs from the settings, else home
void RememberOpenDirectory(const QString &path); ///< of a file that was chosen

QRect AvailableScreenGeometry();
QSize AvailableScreenSize();
QRect RoomForWindows(); ///< beside the tool windows, which would hide menus
void MoveIntoRoom(QWidget *window); ///< before it is shown; one that is too large shrinks
void SetWindowPosition(QWidget *window, const QPoint &position); ///< of the frame, at once
/// Puts a new window beside its source when the screen has room: both are looked at
/// together. It has no frame yet, which counts from its content.
bool PlaceBeside(QWidget *window, const QWidget &source);
void ResizeWindowKeepingOrigin(QWidget *widget, int width, int height);

QFont SmallFont(); ///< of the tool windows and the controls of analyses
void UseSmallFont(QWidget *content); ///< for all that it holds by now
void ApplyDarkLook();
void ClearDarkLook();
bool DarkThemeSupported();
bool SystemUsesDarkTheme();
void SetDarkThemeForTests(bool dark); ///< what both of them say from now on
