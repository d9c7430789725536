#pragma once

#include <QObject>
#include <QPointer>
#include <QTimer>

/// Takes the press that brings a window to the front from its picture: the user meant the
/// window, not what he happened to hit. Buttons and menus get theirs. Window managers give
/// the keyboard first and then pass the press on, as if the window had been active before.
/// The program has one, which watches all events.
class TActivatingPress : public QObject {
public:
    explicit TActivatingPress(QObject *application);
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    QPointer<QWidget> mActivated; ///< just now
    QPointer<QObject> mPressed;   ///< until the release
    bool mIsPalette = false;      ///< that has the keyboard
    QTimer mNow;
};
