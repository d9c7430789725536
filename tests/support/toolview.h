#pragma once

#include "core/host.h"
#include "core/numbers.h"
#include "frame/imagewidget.h"

#include <QApplication>
#include <QMouseEvent>

/// The image view of the program at any zoom, with all tools. Places are image pixels;
/// each step of a gesture is an event of its own.
///
///     TToolView view(&image, 4);
///     auto *ruler = view.DrawWith<TRuler>(kRulerTool, {10, 10}, {30, 10});
class TToolView : public TImageWidget {
public:
    explicit TToolView(TImage *shown, double enlarged = 1) : TImageWidget(nullptr)
    {
        maskToolsAllowed = true;
        resize(int(shown->width * enlarged) + 40, int(shown->height * enlarged) + 20);
        SetImage(shown);
        show();
        grab(); // the first painting fits the picture
        SetView(20, 10, float(enlarged));
    }

    void Press(const DPoint &point, Qt::KeyboardModifiers modifiers = {})
    {
        Send(QEvent::MouseButtonPress, point, modifiers);
    }
    void MoveTo(const DPoint &point, Qt::KeyboardModifiers modifiers = {})
    {
        Send(QEvent::MouseMove, point, modifiers);
    }
    void Release(const DPoint &point, Qt::KeyboardModifiers modifiers = {})
    {
        Send(QEvent::MouseButtonRelease, point, modifiers);
    }
    void Click(const DPoint &point, Qt::KeyboardModifiers modifiers = {})
    {
        Press(point, modifiers);
        Release(point, modifiers);
    }
    void Drag(const DPoint &from, const DPoint &to, Qt::KeyboardModifiers modifiers = {})
    {
        Press(from, modifiers);
        MoveTo(0.5 * (from + to), modifiers);
        MoveTo(to, modifiers);
        Release(to, modifiers);
    }
    /// The object that the gesture has made, none when nothing is left of it.
    template<typename T = TObject>
    T *DrawWith(int tool, const DPoint &from, const DPoint &to, Qt::KeyboardModifiers modifiers = {})
    {
        SetCurrentTool(tool);
        const int before = Count();
        Drag(from, to, modifiers);
        SetCurrentTool(kPointerTool);
        return Count() > before ? static_cast<T *>(displayObjects->NewestItem()) : nullptr;
    }
    int Count() const { return displayObjects ? displayObjects->Count() : 0; }
    QPoint OnScreen(DPoint point) const
    {
        ImageToScreen(point);
        return {RoundToInt(point.x), RoundToInt(point.y)};
    }
    QColor ColorAt(const DPoint &point) { return grab().toImage().pixelColor(OnScreen(point)); }

private:
    void Send(QEvent::Type type, const DPoint &point, Qt::KeyboardModifiers modifiers)
    {
        const QPoint place = OnScreen(point);
        const bool moves = type == QEvent::MouseMove, ends = type == QEvent::MouseButtonRelease;
        QMouseEvent event(type, place, mapToGlobal(place), moves ? Qt::NoButton : Qt::LeftButton,
                          ends ? Qt::NoButton : Qt::LeftButton, modifiers);
        QApplication::sendEvent(this, &event);
    }
};
