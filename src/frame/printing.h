#pragma once

#include <functional>
#include <vector>

class QPrinter;
class QWidget;
class TObject;

/// Lets this paint on the printer, and tells the user when nothing came of it. A file
/// appears whole or not at all.
void PrintForUser(QPrinter &printer, const std::function<void()> &paint);

/// While it lives, what is drawn in the window of a widget has no handles: pictures for others
/// are painted then. Nobody hears of it.
class TWithoutHandles {
public:
    explicit TWithoutHandles(const QWidget *widget);
    ~TWithoutHandles();
    TWithoutHandles(const TWithoutHandles &) = delete;
    TWithoutHandles &operator=(const TWithoutHandles &) = delete;

private:
    void Deselect(TObject *object);

    std::vector<TObject *> mSelected;
};
