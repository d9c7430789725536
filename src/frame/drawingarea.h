#pragma once

#include "frame/objectview.h"

#include <QWidget>

class QPinchGesture;

/// Base of the panes that dialogs and analysis windows embed. The window around it switches
/// kinds of input on and off.
class TDrawingArea : public QWidget, public TObjectView {
    Q_OBJECT

public:
    explicit TDrawingArea(QWidget *parent);
    ~TDrawingArea() override;

    TCode Kind() const override { return kind; }
    QWidget *Widget() const override { return const_cast<TDrawingArea *>(this); }
    QRect GetViewRect() const override { return rect(); }
    void GetViewSize(float &width, float &height) const override;

    TCode kind = Code("area");
    bool leftDown = false, doubleClickSeen = false;
    QPoint lastPoint;
    bool maskToolsAllowed = false;
    bool pressEnabled = true, keyEnabled = true, moveEnabled = true, doubleClickEnabled = true;
    bool zoomEnabled = false;

protected:
    bool event(QEvent *event) override; ///< gestures
    bool eventFilter(QObject *watched, QEvent *event) override;
    virtual void PinchTriggered(QPinchGesture *gesture) {}
    void keyReleaseEvent(QKeyEvent *event) override;
};
