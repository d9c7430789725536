#pragma once

#include <QRect>
#include <QString>

class QWidget;
class TImage;
class TWindow;

// The entries of all document windows in every Windows menu. Nothing without an
// application object.
void AddWindowToMenus(TWindow *window);
void RemoveWindowFromMenus(TWindow *window);
void CheckWindowInMenus(TWindow *window);
void RenameWindowInMenus(TWindow *window);
void ApplyToolCursorToWindows();

void HideToolWindows();
void ShowToolWindows();

TImage *FindImageByTitle(const QString &name); ///< ignores case, oldest window first
TImage *FindImageByTag(const QString &tag);
int WindowObjectCount(const TWindow *window);

void InsertScriptFileActions(TWindow *window); ///< two entries before Print
void UpdateRecentFileActions(TWindow *window);
void AddRecentFile(const QString &path); ///< newest first, at most 8
void LoadOpenDirectory();                ///< default folder from the settings, else home

QRect AvailableScreenGeometry();
QSize AvailableScreenSize();
void ResizeWindowKeepingOrigin(QWidget *widget, int width, int height);

void ApplyDarkLook();
void ClearDarkLook();
bool DarkThemeSupported();
bool SystemUsesDarkTheme(); ///< tests may override it with SetDarkThemeForTests
void SetDarkThemeForTests(bool dark);
