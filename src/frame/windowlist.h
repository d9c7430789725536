#pragma once

#include <QString>

class QMenu;
class QWidget;
class TImage;
class TWindow;

/// All document windows, below the other entries of the menu; that of the owner has a mark.
void ListWindowsIn(QMenu &menu, const TWindow &owner);

// Tool palette, Image Control and Info window. They are shown unless a document
// window fills the screen, a dialog needs their place or the user works in another program.
void ShowOrHideToolWindows();
void HideToolWindows();
void ShowToolWindows();
void RestoreToolWindows(); ///< minimised ones, which nothing else could bring back
/// Shows a minimised window again. The window that the user works in stays active.
void RestoreQuietly(QWidget *window);
void RaiseQuietly(QWidget *window); ///< in the same way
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
