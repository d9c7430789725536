/*
 * Builds the controls of a window from a table and lets the window read and change them by their
 * ids. CreateControls fills the map; the other methods look an id up in it and cast the widget to
 * the kind they need, so that a wrong id and a wrong kind both end as a null pointer. The map
 * holds QPointers: a widget that Qt has deleted with its parent counts as missing from then on.
 */
#include "propagation/dialogresponder.h"

#include "frame/controls.h"
#include "frame/recordform.h"

#include <QCheckBox>
#include <QGroupBox>
#include <QHBoxLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>

#include <algorithm>
#include <cmath>

namespace {

QWidget *NewControl(const TControl &control)
{
    const QString caption = control.caption;
    switch (control.kind) {
    case TControlKind::kField:
    case TControlKind::kReadOut: {
        const bool isReadOut = control.kind == TControlKind::kReadOut;
        QLineEdit *const field = isReadOut ? new QLineEdit(caption) : NumberField(caption);
        field->setAlignment(Qt::AlignCenter);
        field->setReadOnly(isReadOut);
        return field;
    }
    case TControlKind::kButton: {
        auto *const button = new QPushButton(caption);
        // Otherwise Enter in a field of a dialog could press the button.
        button->setAutoDefault(false);
        return button;
    }
    case TControlKind::kCheckBox:
        return new QCheckBox(caption);
    case TControlKind::kRadioButton:
        return new QRadioButton(caption);
    case TControlKind::kLabel:
        return new QLabel(caption);
    case TControlKind::kGroup:
        return new QGroupBox(caption);
    }
    return nullptr;
}

} // namespace

void TDialogResponder::CreateControls(std::span<const TControl> controls,
                                      const std::function<void(int id)> &clicked)
{
    for (const TControl &control : controls) {
        QWidget *const widget = NewControl(control);
        widget->setObjectName(control.name);
        mControls[control.id] = widget;
        // Push buttons, check boxes and radio buttons share this base; group boxes don't have it
        // and report no clicks. The function is copied into the connection, which ends with the
        // button.
        if (auto *const button = qobject_cast<QAbstractButton *>(widget))
            QObject::connect(button, &QAbstractButton::clicked, button, [clicked, id = control.id] { clicked(id); });
    }
}

QWidget *TDialogResponder::Control(int id) const
{
    const auto found = mControls.find(id);
    return found == mControls.end() ? nullptr : found->second.data();
}

void TDialogResponder::SetEnabled(int id, bool enabled)
{
    if (QWidget *const control = Control(id))
        control->setEnabled(enabled);
}

bool TDialogResponder::IsChecked(int id) const
{
    const auto *const button = qobject_cast<QAbstractButton *>(Control(id));
    return button && button->isChecked();
}

void TDialogResponder::SetChecked(int id, int state)
{
    // Qt emits clicked only for the user's clicks, so setting a state here doesn't call the window
    // back.
    if (auto *const button = qobject_cast<QAbstractButton *>(Control(id)))
        button->setChecked(state == 1);
}

bool TDialogResponder::GetText(int id, QString &text) const
{
    const auto *const field = qobject_cast<QLineEdit *>(Control(id));
    if (field)
        text = field->text();
    return field;
}

void TDialogResponder::SetText(int id, const QString &text)
{
    if (auto *const field = qobject_cast<QLineEdit *>(Control(id)))
        field->setText(text);
    else if (auto *const label = qobject_cast<QLabel *>(Control(id)))
        label->setText(text);
}

bool TDialogResponder::HasNumber(int id) const
{
    QString text;
    bool isNumber = false;
    // QString reads numbers in the C locale whatever the system uses: 1.5 is a number, 1,5 isn't.
    if (GetText(id, text))
        text.trimmed().toDouble(&isNumber);
    return isNumber;
}

double TDialogResponder::Number(int id) const
{
    QString text;
    return GetText(id, text) ? text.trimmed().toDouble() : 0;
}

bool TDialogResponder::HoldNumbers(const std::vector<int> &ids) const
{
    // Stops at the first field that fails, so later ones aren't looked at.
    return std::all_of(ids.begin(), ids.end(),
                       [this](int id) { return TypedNumber(qobject_cast<QLineEdit *>(Control(id))).has_value(); });
}

bool IsAboveZero(double value)
{
    return std::isfinite(value) && value > 0;
}
