/*
 * Builds the small widgets that windows and dialogs share: number fields, rows and buttons. They
 * are made without a parent, so the caller has to put them into a layout or another widget that
 * takes them over.
 */
#include "frame/controls.h"

#include "core/typednumbers.h"
#include "frame/commands.h"
#include "frame/look.h"

#include <QHBoxLayout>
#include <QLineEdit>
#include <QPushButton>

QLineEdit *NumberField(const QString &text)
{
    auto *const field = new QLineEdit(text);
    UseNumberSigns(*field);
    return field;
}

QLineEdit *ShortField(const char *name, const QString &text)
{
    QLineEdit *const field = Named(NumberField(text), name);
    field->setFont(SmallFont());
    SetDigits(*field, 9); // as in -0.0123456, whose sign would be out of sight first
    return field;
}

QWidget *Row(std::initializer_list<QWidget *> widgets, int digits)
{
    constexpr int kLeastWidth = 40;
    auto *const row = new QWidget;
    auto *const layout = new QHBoxLayout(row);
    layout->setContentsMargins(0, 0, 0, 0);
    for (QWidget *const widget : widgets) {
        auto *const field = qobject_cast<QLineEdit *>(widget);
        // With a number of digits every field gets that width, whatever it had before. Without
        // one, a field that already has a least width keeps it.
        if (field && digits > 0)
            SetDigits(*field, digits);
        else if (field && field->minimumWidth() == 0)
            field->setMinimumWidth(kLeastWidth);
        // The row becomes the parent of the widget and deletes it along with itself.
        layout->addWidget(widget);
    }
    if (digits > 0)
        layout->addStretch();
    return row;
}

QPushButton *Button(const QString &text, const char *name, const std::function<void()> &action)
{
    auto *const button = Named(new QPushButton(text), name);
    button->setAutoDefault(false);
    // An empty function isn't connected, since calling it would throw. The click holds a copy of
    // the action, because the caller's object may be gone by then.
    if (action)
        QObject::connect(button, &QPushButton::clicked, button, [action] { RunForUser(action); });
    return button;
}
