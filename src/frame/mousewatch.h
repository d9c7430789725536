#pragma once

#include <QObject>
#include <QPoint>
#include <QPointer>
#include <QTimer>

class QMouseEvent;
class QWheelEvent;

/// Takes from the mouse what its user didn't mean. The program has one, which watches all events.
///
/// - The press that brings a window to the front means the window, and not what it happens to hit in
///   the picture. Buttons and menus get theirs. Window managers give the keyboard first and then pass
///   the press on, as if the window had been active before.
/// - A context menu opens under the mouse, and the toolkit takes the release for a choice as soon as
///   the hand has moved a little. Only who drags to an entry means it.
/// - A wheel that scrolls a window goes on doing so when boxes with numbers or pictures come
///   under the mouse.
class TMouseWatch : public QObject {
public:
    explicit TMouseWatch(QObject *application);
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    void Activated(QWidget &window);
    bool TakesPress(QObject &watched, const QMouseEvent &press);
    bool TakesMove(QObject &watched, const QMouseEvent &move) const;
    bool TakesWheel(QObject &watched, QWheelEvent &wheel);

    QPointer<QWidget> mActivated; ///< just now
    QPointer<QObject> mPressed;   ///< until the release
    bool mIsPalette = false;      ///< that has the keyboard
    QTimer mNow;
    // Places on the screen.
    QPoint mMenuPress; ///< of the right button
    QPoint mScrolled;  ///< where the wheel has scrolled last
};
