/*
 * Decides when tool windows show, brings windows back without moving the keyboard, and finds
 * images among the document windows. Two flags are shared here, and a change to either is applied
 * through ShowOrHideToolWindows. The searches walk WindowList from its front, so the first match
 * counts.
 */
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
#include <QWindow>

#include <utility>

namespace {

bool ScreenFilled = false; ///< by a document window
// Kept apart from ScreenFilled, so that returning to the program doesn't put tool windows over a
// filled screen.
bool ProgramInactive = false;

} // namespace

void ShowOrHideToolWindows()
{
    for (TFloatingWindow *window : TFloatingWindow::All())
        window->setVisible(!ScreenFilled && !ProgramInactive && !window->GivesWay());
}

void ListWindowsIn(QMenu &menu, const TWindow &owner)
{
    static const QString kEntry = "window";
    // Entries of the last call are known by their object name; deleting an action also takes it
    // out of the menu, and the fixed entries stay.
    qDeleteAll(menu.findChildren<QAction *>(kEntry, Qt::FindDirectChildrenOnly));
    for (TWindow *const window : WindowList) {
        // "[*]" is Qt's place for the mark of a changed document, and a single ampersand would
        // become a mnemonic: "R&D[*]" turns into "R&&D", which reads R&D.
        const QString title = window->windowTitle().remove("[*]").replace('&', "&&");
        QAction *const entry = menu.addAction(title, window, &TWindow::bringToFront);
        entry->setObjectName(kEntry);
        entry->setCheckable(true);
        entry->setChecked(window == &owner);
    }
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
    // Comes first, since tool windows stay hidden while the program counts as inactive.
    SetProgramInactive(false);
    for (TFloatingWindow *window : TFloatingWindow::All())
        RestoreQuietly(window);
}

/// Some window managers, that of Xfce among them, give the keyboard to a window that raises itself.
void RaiseQuietly(QWidget *window)
{
    QWindow *const handle = window->windowHandle();
    // A window that was never created on screen has no handle, and nothing to raise.
    if (!handle)
        return;
    if (window->isActiveWindow())
        return window->raise();
    // One timer per handle: a second raise after 150 ms restarts it, so the flag goes at 350 ms
    // and not at 200, in the middle of the second raise.
    auto *raised = handle->findChild<QTimer *>(QString(), Qt::FindDirectChildrenOnly);
    if (!raised) {
        raised = new QTimer(handle);
        raised->setSingleShot(true);
        QObject::connect(raised, &QTimer::timeout, handle,
                         [handle] { handle->setFlag(Qt::WindowDoesNotAcceptFocus, false); });
    }
    // Has to be set before the raise, which is what may bring the keyboard.
    handle->setFlag(Qt::WindowDoesNotAcceptFocus);
    window->raise();
    constexpr int kLongest = 200; // ms; then window managers have done it
    raised->start(kLongest);
}

namespace {

/// Window managers give the keyboard to a window that comes back, which the toolkit hears of
/// later: it goes back to the window that had it.
class TKeyboardKeeper : public QObject {
public:
    TKeyboardKeeper(QWidget *returning, QWidget *active) : QObject(returning), mActive(active)
    {
        constexpr int kLongest = 1000; // ms; then it is the user
        // The keeper belongs to the returning window and ends after the first activation or when
        // the time is up.
        returning->installEventFilter(this);
        QTimer::singleShot(kLongest, this, &QObject::deleteLater);
    }
    bool eventFilter(QObject *returning, QEvent *event) override
    {
        if (event->type() == QEvent::WindowActivate && mActive) {
            mActive->activateWindow();
            RaiseQuietly(static_cast<QWidget *>(returning)); // its text is to be read
            deleteLater();
        }
        // The event goes on to the window; this only listens.
        return false;
    }

private:
    // Becomes null if that window is deleted while the keeper waits.
    const QPointer<QWidget> mActive;
};

} // namespace

void RestoreQuietly(QWidget *window)
{
    if (!window->isMinimized())
        return;
    QWidget *const active = QApplication::activeWindow();
    // Installed before the state changes, or the activation that follows could be missed.
    if (active && active != window)
        new TKeyboardKeeper(window, active);
    window->setWindowState(window->windowState() & ~Qt::WindowMinimized);
}

void SetProgramInactive(bool inactive)
{
    if (std::exchange(ProgramInactive, inactive) != inactive)
        ShowOrHideToolWindows();
}

TImage *FindImageByTitle(const QString &name)
{
    const auto whole = [](const QString &title) { return title; };
    const auto toFirstDot = [](const QString &title) { return title.section('.', 0, 0); };
    // The outer loop makes a better kind of match beat an older window: "scan" finds "scan.tif" in
    // the second pass, even if "scan.a.tif" is older and would fit in the third. The plus signs
    // turn the lambdas into plain function pointers, so that the list has one type.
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
