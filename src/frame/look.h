#pragma once

#include <QFont>

class QWidget;

// How the program's own windows look.

QFont SmallFont(); ///< of the tool windows and the controls of analyses
void UseSmallFont(QWidget *content); ///< for all that it holds by now
void ApplyDarkLook();
void ClearDarkLook();
bool DarkThemeSupported();
bool SystemUsesDarkTheme();
