#pragma once

#include <QByteArray>
#include <QHash>
#include <QString>

#include <array>

class QAction;
class TWindow;

/// The menu bar that every document window carries, with all its entries. It is
/// built by walking one table, which names the command behind each entry.
class TMenuForm {
public:
    explicit TMenuForm(TWindow *window);

    /// An entry or a submenu by its object name, or none.
    QAction *Action(const QString &name) const { return mEntries.value(name).action; }
    /// An entry without a command stays disabled.
    void Enable(const QString &name, bool enable);
    /// Looks up which commands there are. A kind of window has all of its own only
    /// when its constructors are through.
    void FindCommands();

    int BarHeight(int width) const; ///< of a window as wide as this

private:
    struct TEntry {
        QAction *action = nullptr;
        QByteArray command; ///< none for submenus
        int opens = 0;      ///< display type of the window that it needs
        bool wanted = true;
        bool hasCommand = true;
    };

    void Run(const QByteArray &command);

    TWindow *mWindow;
    QHash<QString, TEntry> mEntries;
    const QMetaObject *mKind = nullptr; ///< for which the commands were looked up
};
