#pragma once

#include <QDialog>
#include <QPointer>
#include <QStringList>

#include <functional>
#include <limits>
#include <memory>
#include <optional>
#include <vector>

class QAbstractButton;
class QButtonGroup;
class QCheckBox;
class QComboBox;
class QDialogButtonBox;
class QFormLayout;
class QGroupBox;
class QHBoxLayout;
class QLineEdit;
class QWidget;
struct DPoint;

/// The controls of a dialog that edits a record: each row ties a control to a
/// field, so that filling and reading back is written once. Controls have object
/// names, by which tests and other code find them.
///
///     TRecordForm form("TImportDialog", "Import", view.Widget());
///     form.Number("width", "Width:", settings.width, 1, 65536);
///     form.Check("swap", "Swap bytes", settings.swap);
///     if (form.Run())
///         …
///
/// The fields must outlive the dialog. They change when the dialog is accepted:
/// not before, and not at all when a number does not lie in its range, which then
/// is marked and keeps the dialog open. The field of a disabled control stays as it
/// is, and a number that nobody edits keeps all its digits.
class TRecordForm {
public:
    /// The least value of a number that must be above 0.
    static constexpr double kAboveZero = std::numeric_limits<float>::min();

    /// A dialog of its own, with its object name and title, over the window of the
    /// parent.
    TRecordForm(const char *name, const QString &title, QWidget *parent = nullptr);
    explicit TRecordForm(QDialog *dialog); ///< the controls of a dialog that has a class
    ~TRecordForm();

    /// Adds the buttons and runs the dialog. When accepted, the fields are written.
    bool Run(const QString &accept = "OK");
    QDialog *Dialog() const { return mDialog; }

    QLineEdit *Number(const char *name, const QString &label, int &field, double least = -2147483647,
                      double most = 2147483647);
    QLineEdit *Number(const char *name, const QString &label, float &field, double least = -1e30,
                      double most = 1e30);
    QLineEdit *Number(const char *name, const QString &label, double &field, double least = -1e300,
                      double most = 1e300);
    /// Two numbers side by side; disabling the row leaves the field as it is.
    QWidget *Point(const char *xName, const char *yName, const QString &label, DPoint &field);
    QWidget *Numbers(const char *firstName, const char *secondName, const QString &label, float &first,
                     float &second);
    QLineEdit *Text(const char *name, const QString &label, QString &field);
    QCheckBox *Check(const char *name, const QString &label, bool &field);
    /// The field holds the index of the chosen text.
    QComboBox *Choice(const char *name, const QString &label, const QStringList &texts, int &field);
    /// The field holds the code beside the chosen text.
    QComboBox *Choice(const char *name, const QString &label, const QStringList &texts,
                      const std::vector<int> &codes, int &field);
    /// Buttons of which one is pressed; the field holds its code. They stand side by
    /// side, or in so many columns.
    struct TOption {
        const char *name;
        QString text;
        int code;
    };
    QButtonGroup *Options(const QString &label, const std::vector<TOption> &options, int &field,
                          int columns = 100);
    void Row(const QString &label, QWidget *widget); ///< anything else
    void Row(QWidget *widget);                       ///< over the whole width
    /// The rows that follow stand in a group, and groups side by side in columns. The buttons
    /// go below all of them.
    QGroupBox *Group(const char *name, const QString &title, int column);
    /// One that can be ticked: without the tick its controls are grey.
    QGroupBox *Group(const char *name, const QString &title, bool &field, int column);

    /// Writes the fields while the dialog stays open. False, and a number is marked, when one
    /// does not lie in its range.
    bool Store() const;
    /// Shows the fields as they are now, when something else than the dialog has changed them.
    void Refresh() const;
    /// OK and Cancel, at the end.
    QDialogButtonBox *Buttons(const QString &accept = "OK");

private:
    /// Writes one field; false when the control's content does not fit.
    using TStore = std::function<bool(bool write)>;
    struct TField {
        TStore store;
        std::function<void()> show;
    };
    static bool StoreAll(const std::vector<TField> &fields);
    QWidget *SideBySide(const QString &label, QWidget *first, QWidget *second);
    template<typename T>
    QLineEdit *NumberEdit(const char *name, T &field, double least, double most, int digits);

    QPointer<QDialog> mDialog; ///< dies with the window of its parent
    bool mIsOwn = false;
    QFormLayout *mWhole, *mLayout; ///< of the dialog, and where the next row goes
    QHBoxLayout *mColumns = nullptr;
    std::shared_ptr<std::vector<TField>> mFields;
};

/// The number in a field. None when there is none from `least` to `most`: the field is marked then and
/// gets the keyboard, and a text beside it tells what may stand there.
std::optional<double> TypedNumber(QLineEdit *edit, bool isWhole = false, double least = -1e300, double most = 1e300);

/// Lets the wheel change a list only while it has the keyboard: other values may hang on it.
void KeepFromWheel(QComboBox &list);

/// Lets the user reach the controls only while the button is pressed.
void EnableWith(QAbstractButton *button, const QList<QWidget *> &controls);
