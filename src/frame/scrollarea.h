#pragma once

#include <QKeyEvent>
#include <QScrollArea>

/// Shows its content whole, and scrolls it where the screen or the user leaves less room.
class TScrollArea : public QScrollArea {
public:
    enum TLeast {
        kSmall, ///< the window around it can be made smaller than the content
        kWhole, ///< only on a screen that hasn't room for all of it
    };
    explicit TScrollArea(QWidget *content, TLeast least = kSmall);

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;

protected:
    void keyPressEvent(QKeyEvent *event) override { event->ignore(); } ///< the window has a use for the arrows

private:
    const TLeast mLeast;
};
