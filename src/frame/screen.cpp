#include "frame/windowlist.h"

#include <QGuiApplication>
#include <QScreen>
#include <QWidget>

QRect AvailableScreenGeometry()
{
    return QGuiApplication::primaryScreen()->availableGeometry();
}

QSize AvailableScreenSize()
{
    return AvailableScreenGeometry().size();
}

void ResizeWindowKeepingOrigin(QWidget *widget, int width, int height)
{
    widget->setGeometry({widget->geometry().topLeft(), QSize(width, height)});
}
