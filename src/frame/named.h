#pragma once

/// Gives a new widget the object name by which tests and other code find it.
template<typename T>
T *Named(T *widget, const char *name)
{
    widget->setObjectName(name);
    return widget;
}
