/*
 * Keeps the recent files and the directory for opening in QSettings, and shows the files in a menu
 * of each window. Both are stored first and then read back, so the settings remain the one source
 * for UpdateRecentFileActions and LoadOpenDirectory.
 */
#include "frame/windowlist.h"

#include "core/programstate.h"
#include "frame/window.h"

#include <QAction>
#include <QApplication>
#include <QDir>
#include <QFileInfo>
#include <QMenu>
#include <QSettings>

namespace {
constexpr int kMostRecentFiles = 8;
}

void UpdateRecentFileActions(TWindow *window)
{
    const QStringList paths = QSettings().value("recentFileList").toStringList();
    for (int i = 0; i < kMostRecentFiles; ++i) {
        // A reference, so that a new action lands in the window's array and is reused by the next
        // update.
        QAction *&action = window->recentFileActions[i];
        if (!action) {
            action = new QAction(window);
            window->MenuAction("menuOpen_Recent")->menu()->addAction(action);
            QObject::connect(action, &QAction::triggered, window, [action] {
                // Reads the path when it is triggered, since a reused action may have got another
                // one.
                QMetaObject::invokeMethod(qApp, "openRecentFile", Q_ARG(QString, action->data().toString()));
            });
        }
        action->setVisible(i < paths.size());
        if (i >= paths.size())
            continue;
        // A single & would mark a shortcut key. "R&D.tif" in third place becomes "&3 R&&D.tif".
        const QString name = QFileInfo(paths[i]).fileName().replace('&', "&&");
        action->setText('&' + QString::number(i + 1) + ' ' + name);
        action->setData(paths[i]);
    }
}

void AddRecentFile(const QString &path)
{
    QSettings settings;
    QStringList paths = settings.value("recentFileList").toStringList();
    // Moves a known path to the front instead of listing it twice.
    paths.removeAll(path);
    paths.prepend(path);
    settings.setValue("recentFileList", QStringList(paths.mid(0, kMostRecentFiles)));
    for (TWindow *window : WindowList)
        UpdateRecentFileActions(window);
}

void RememberOpenDirectory(const QString &path)
{
    QSettings().setValue("images/opendirectory", QFileInfo(path).absolutePath());
    LoadOpenDirectory();
}

void LoadOpenDirectory()
{
    DefaultOpenDirectory = QSettings().value("images/opendirectory", QDir::homePath()).toString();
}
