#pragma once

#include <QByteArray>
#include <QHash>
#include <QString>

#include <vector>

class QAction;
class QMenu;
class TView;
class TWindow;
struct TCommand;

/// The menu bar that every document window carries, with all its entries. It is
/// built by walking one table, which names the command behind each entry: a row of the
/// tables of commands (frame/commands.h), or a slot of the window.
class TMenuForm {
public:
    explicit TMenuForm(TWindow *window);

    /// An entry or a submenu by its object name, or none.
    QAction *Action(const QString &name) const { return mEntries.value(name).action; }
    /// Of a slot. Rows are offered as far as the view has what they need.
    void Enable(const QString &name, bool enable);
    /// Enables and checks the rows for a view, or for none. A submenu without a usable
    /// entry is grey itself.
    void ShowCommands(const TView *view);

    static std::vector<QByteArray> Commands(); ///< of all entries

    int BarHeight(int width) const; ///< of a window as wide as this

private:
    struct TEntry {
        QAction *action = nullptr;
        const TCommand *command = nullptr; ///< none for submenus and slots
    };

    void Run(const QByteArray &command);

    TWindow *mWindow;
    QHash<QString, TEntry> mEntries;
    std::vector<QMenu *> mSubmenus; ///< each before those inside it
};
