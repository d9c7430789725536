#pragma once

#include <QElapsedTimer>
#include <QObject>
#include <QTimer>
#include <QWidget>

class TWindow;

/// Keeps the keyboard where people work, be it in another program. When a window closes, window
/// managers often give it to one of the tool windows, though nobody has clicked there: it goes back
/// to where it was before. The program has one, which watches all events.
class TFocusWatch : public QObject {
public:
    explicit TFocusWatch(QObject *application);
    bool eventFilter(QObject *watched, QEvent *event) override;

    static bool IsElsewhere(); ///< whether people work in another program
    static TWindow *LastDocument(); ///< in which the user has worked, of those on the screen

private:
    void Activated(QWidget &window);

    QTimer mHandOn;
    QElapsedTimer mSinceHandOn;
};
