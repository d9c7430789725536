#include "frame/windowlist.h"

#include "core/filenames.h"
#include "core/host.h"
#include "core/lists.h"
#include "core/programstate.h"
#include "documents/image.h"
#include "frame/floatingwindow.h"
#include "frame/window.h"

#include <QAction>
#include <QApplication>
#include <QMenu>
#include <QPointer>
#include <QTimer>

namespace {

QMenu *WindowsMenu(const TWindow *window)
{
    return window->MenuAction("menuWindows")->menu();
}

bool ScreenFilled = false; ///< by a document window
bool ProgramInactive = false;

} // namespace

void ShowOrHideToolWindows()
{
    for (TFloatingWindow *window : TFloatingWindow::All())
        window->setVisible(!ScreenFilled && !ProgramInactive && !window->GivesWay());
}

// One action stands for a window in all Windows menus.

void AddWindowToMenus(TWindow *window)
{
    if (window->windowsMenuAction)
        return;
    auto *const entry = new QAction(window);
    entry->setCheckable(true);
    QObject::connect(entry, &QAction::triggered, window, &TWindow::bringToFront);
    window->windowsMenuAction = entry;
    for (TWindow *other : WindowList) {
        if (other != window)
            WindowsMenu(window)->addAction(other->windowsMenuAction);
        if (other != window)
            WindowsMenu(other)->addAction(entry);
    }
    WindowsMenu(window)->addAction(entry);
    RenameWindowInMenus(window);
    CheckWindowInMenus(window);
}

void RemoveWindowFromMenus(TWindow *window)
{
    delete window->windowsMenuAction;
    window->windowsMenuAction = nullptr;
}

void CheckWindowInMenus(TWindow *window)
{
    if (!window->windowsMenuAction)
        return;
    for (TWindow *listed : WindowList)
        listed->windowsMenuAction->setChecked(listed == window);
}

void RenameWindowInMenus(TWindow *window)
{
    if (window->windowsMenuAction)
        window->windowsMenuAction->setText(window->windowTitle().remove("[*]").replace('&', "&&"));
}

void HideToolWindows()
{
    ScreenFilled = true;
    ShowOrHideToolWindows();
}

void ShowToolWindows()
{
    ScreenFilled = false;
    ShowOrHideToolWindows();
}

void RestoreToolWindows()
{
    for (TFloatingWindow *window : TFloatingWindow::All())
        RestoreQuietly(window);
}

namespace {

/// Window managers give the keyboard to a window that comes back, which the toolkit hears of
/// later: it goes back to the window that had it.
class TKeyboardKeeper : public QObject {
public:
    TKeyboardKeeper(QWidget *returning, QWidget *active) : QObject(returning), mActive(active)
    {
        constexpr int kLongest = 1000; // ms; then it is the user
        returning->installEventFilter(this);
        QTimer::singleShot(kLongest, this, &QObject::deleteLater);
    }
    bool eventFilter(QObject *returning, QEvent *event) override
    {
        if (event->type() == QEvent::WindowActivate && mActive) {
            mActive->activateWindow();
            static_cast<QWidget *>(returning)->raise(); // its text is to be read
            deleteLater();
        }
        return false;
    }

private:
    const QPointer<QWidget> mActive;
};

} // namespace

void RestoreQuietly(QWidget *window)
{
    if (!window->isMinimized())
        return;
    QWidget *const active = QApplication::activeWindow();
    if (active && active != window)
        new TKeyboardKeeper(window, active);
    window->setWindowState(window->windowState() & ~Qt::WindowMinimized);
}

void SetProgramInactive(bool inactive)
{
    ProgramInactive = inactive;
    ShowOrHideToolWindows();
}

TImage *FindImageByTitle(const QString &name)
{
    const auto whole = [](const QString &title) { return title; };
    const auto toFirstDot = [](const QString &title) { return title.section('.', 0, 0); };
    for (QString (*const part)(const QString &) : {+whole, &WithoutSuffix, +toFirstDot})
        for (const TWindow *window : WindowList)
            if (TImage *const image = window->ShownImage())
                if (part(image->name).compare(name, Qt::CaseInsensitive) == 0)
                    return image;
    return nullptr;
}

TImage *FindImageByTag(const QString &tag)
{
    for (const TWindow *window : WindowList)
        if (TImage *const image = window->ShownImage())
            if (window->tagText.compare(tag, Qt::CaseInsensitive) == 0)
                return image;
    return nullptr;
}

int WindowObjectCount(const TWindow *window)
{
    return window->displayObjects ? window->displayObjects->Count() : 0;
}
