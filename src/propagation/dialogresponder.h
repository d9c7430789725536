#pragma once

#include <QPointer>
#include <QString>
#include <QWidget>

#include <functional>
#include <map>
#include <span>
#include <vector>

enum class TControlKind { kField, kReadOut, kButton, kCheckBox, kRadioButton, kLabel, kGroup };

/// A control of an analysis window. The object name is that under which others find it.
struct TControl {
    int id;
    const char *name;
    TControlKind kind;
    const char *caption = ""; ///< of fields, read-outs and labels the first text
};

/// The controls of an analysis window by their ids. The window describes them in one table and
/// places them in its layouts, which own them. An id without a control, and a control of
/// another kind than an operation is for, do nothing.
class TDialogResponder {
public:
    /// Makes the controls. A click on a button, check box or radio button calls `clicked` with
    /// its id.
    void CreateControls(std::span<const TControl> controls, const std::function<void(int id)> &clicked);
    QWidget *Control(int id) const; ///< for layouts; none when there is no such control

    void EnableControl(int id) { SetEnabled(id, true); }
    void DisableControl(int id) { SetEnabled(id, false); }
    void SetEnabled(int id, bool enabled);
    bool IsChecked(int id) const;
    void SetChecked(int id, int state); ///< checked by 1 and by nothing else
    bool GetText(int id, QString &text) const; ///< false leaves the text
    void SetText(int id, const QString &text); ///< of fields, read-outs and labels
    bool HasNumber(int id) const;
    double Number(int id) const; ///< 0 for a text that is none
    /// False when a field has no number; the first such one is marked.
    bool HoldNumbers(const std::vector<int> &ids) const;

private:
    std::map<int, QPointer<QWidget>> mControls;
};

/// What voltages, samplings and steps have to be.
bool IsAboveZero(double value);
