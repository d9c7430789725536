#pragma once

#include <QString>

#include <functional>
#include <initializer_list>

class QLineEdit;
class QPushButton;
class QWidget;

// Small controls of windows and dialogs.

/// Gives a new widget the object name by which tests and other code find it.
template<typename T>
T *Named(T *widget, const QString &name)
{
    widget->setObjectName(name);
    return widget;
}

/// A field for a number that may have decimals. A typed or pasted comma becomes their point, and the
/// minus sign of a printed text a plain one, as in TNumberBox.
QLineEdit *NumberField(const QString &text = {});
/// The same for a few digits in small print.
QLineEdit *ShortField(const char *name, const QString &text = {});

/// Widgets side by side. Fields have room for so many digits, and what is left stays free; without a
/// number they fill the row.
QWidget *Row(std::initializer_list<QWidget *> widgets, int digits = 0);

/// A click runs the action, if there is one, for the user (frame/commands.h). Return in a dialog is
/// no click.
QPushButton *Button(const QString &text, const char *name, const std::function<void()> &action);
