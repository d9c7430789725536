#include "frame/windowhost.h"

#include <QApplication>

// The state at the moment of the call: remembered key events go astray when a
// key is released over the window of another program.

void TWindowHost::Sound()
{
    QApplication::beep();
}

bool TWindowHost::AltKeyDown()
{
    return QGuiApplication::queryKeyboardModifiers().testFlag(Qt::AltModifier);
}

bool TWindowHost::ShiftKeyDown()
{
    return QGuiApplication::queryKeyboardModifiers().testFlag(Qt::ShiftModifier);
}

bool TWindowHost::MouseButtonDown()
{
    return QGuiApplication::mouseButtons() != Qt::NoButton;
}
