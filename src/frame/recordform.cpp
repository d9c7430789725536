/*
 * Builds forms whose controls are bound to the fields of a caller's record. Each control leaves a
 * pair of functions in mFields: store tests its entry and writes it to the field, show puts the
 * field into the control. OK tests them all before it writes one, so a refused number leaves the
 * record untouched. The functions keep references, so the record must live as long as the form can
 * be stored or refreshed.
 */
#include "frame/recordform.h"

#include "core/geometry.h"
#include "core/host.h"
#include "frame/controls.h"
#include "frame/scrollarea.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QComboBox>
#include <QDialog>
#include <QDialogButtonBox>
#include <QEvent>
#include <QFormLayout>
#include <QGridLayout>
#include <QGroupBox>
#include <QHBoxLayout>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QToolTip>

#include <cmath>

/// Shown of a number that is measured; the others stay unless it is edited.
static constexpr int kDigits = 7;

TRecordForm::TRecordForm(const char *name, const QString &title, QWidget *parent)
    : TRecordForm(new QDialog(parent ? parent->window() : nullptr))
{
    // Set only here, so the destructor deletes a dialog made by this constructor and leaves one
    // that was passed in to its owner.
    mIsOwn = true;
    mDialog->setObjectName(name);
    mDialog->setWindowTitle(title);
}

TRecordForm::~TRecordForm()
{
    if (mIsOwn)
        delete mDialog;
}

bool TRecordForm::Run(const QString &accept)
{
    Buttons(accept);
    // What is typed at once takes the place of the proposal.
    QWidget *first = mDialog->nextInFocusChain();
    // The focus chain is a ring: when no control takes the Tab key the search comes back to the
    // dialog, and the cast below then gives null.
    while (first != mDialog && (!(first->focusPolicy() & Qt::TabFocus) || !first->isEnabled()))
        first = first->nextInFocusChain();
    if (auto *const edit = qobject_cast<QLineEdit *>(first))
        edit->selectAll();
    return RunDialog(*mDialog);
}

TRecordForm::TRecordForm(QDialog *dialog)
    : mDialog(dialog), mWhole(new QFormLayout), mLayout(mWhole), mFields(std::make_shared<std::vector<TField>>())
{
    auto *const rows = new QWidget;
    rows->setLayout(mWhole);
    mWhole->setContentsMargins(0, 0, 0, 0);
    (new QVBoxLayout(dialog))->addWidget(new TScrollArea(rows, TScrollArea::kWhole));
}

void TRecordForm::Row(const QString &label, QWidget *widget)
{
    if (auto *const list = qobject_cast<QComboBox *>(widget))
        KeepFromWheel(*list);
    mLayout->addRow(label, widget);
}

void TRecordForm::Row(QWidget *widget)
{
    if (auto *const list = qobject_cast<QComboBox *>(widget))
        KeepFromWheel(*list);
    mLayout->addRow(widget);
}

QGroupBox *TRecordForm::Group(const char *name, const QString &title, int column)
{
    if (!mColumns) {
        mColumns = new QHBoxLayout;
        mWhole->addRow(mColumns);
    }
    // Fills up to the wanted column: with two present and column 3 asked for, it adds those with
    // index 2 and 3, and 2 stays empty.
    while (mColumns->count() <= column) {
        auto *const groups = new QVBoxLayout;
        groups->setAlignment(Qt::AlignTop);
        mColumns->addLayout(groups);
    }
    auto *const group = new QGroupBox(title);
    group->setObjectName(name);
    mColumns->itemAt(column)->layout()->addWidget(group);
    // Rows added later go into this group, until the next call of Group.
    mLayout = new QFormLayout(group);
    mLayout->setVerticalSpacing(2);
    return group;
}

QGroupBox *TRecordForm::Group(const char *name, const QString &title, bool &field, int column)
{
    QGroupBox *const group = Group(name, title, column);
    // An unchecked box disables the controls in it. Their store functions then pass without
    // writing, so their fields keep their values and a bad number among them doesn't hold up OK.
    group->setCheckable(true);
    const auto show = [=, &field] { group->setChecked(field); };
    show();
    const auto store = [=, &field](bool write) {
        // The box itself stays enabled when it is unchecked, so false is stored as well.
        if (write && group->isEnabled())
            field = group->isChecked();
        return true;
    };
    mFields->push_back({store, show});
    return group;
}

/// Tells beside the control what may stand there.
static void MarkNumber(QLineEdit *edit, bool whole, double least, double most)
{
    QString text = whole ? "Please enter a whole number" : "Please enter a number";
    // Limits as wide as those of an int, or wider, count as none and aren't mentioned. 1 and 20
    // give "Please enter a whole number from 1 up to 20", -1e300 and 1e300 just "Please enter a
    // number".
    if (least == TRecordForm::kAboveZero)
        text += " above 0";
    else if (least > -2147483647)
        text += QString(" from %1").arg(least, 0, 'g', 10);
    if (most < 2147483647)
        text += QString(" up to %1").arg(most, 0, 'g', 10);
    edit->setFocus();
    edit->selectAll();
    // Brings the control into view before the tip is placed, since scrolling changes where it lies
    // on the screen.
    for (QWidget *widget = edit; widget; widget = widget->parentWidget())
        if (auto *const area = qobject_cast<QScrollArea *>(widget))
            area->ensureWidgetVisible(edit);
    QToolTip::showText(edit->mapToGlobal(QPoint(0, edit->height() / 2)), text, edit);
}

std::optional<double> TypedNumber(QLineEdit *edit, bool isWhole, double least, double most)
{
    bool isNumber = false;
    const double value = edit->text().trimmed().replace(QChar(0x2212), '-').toDouble(&isNumber);
    // NaN fails the comparisons with the limits. For a whole number 3.0 passes and 3.5 doesn't.
    if (isNumber && value >= least && value <= most && (!isWhole || value == std::floor(value)))
        return value;
    MarkNumber(edit, isWhole, least, most);
    return {};
}

template<typename T>
QLineEdit *TRecordForm::NumberEdit(const char *name, T &field, double least, double most, int digits)
{
    constexpr bool whole = std::is_integral_v<T>;
    // Between thousands a comma is no point: whole numbers with one are refused.
    QLineEdit *const edit = Named(whole ? new QLineEdit : NumberField(), name);
    struct TShown {
        T value;
        QString text;
    };
    // Shared, because show and store are separate copies in mFields: after a Refresh, store must
    // compare with the text that show has just set.
    const auto shown = std::make_shared<TShown>();
    const auto show = [=, &field] {
        *shown = {field, QString::number(field, 'g', digits)};
        edit->setText(shown->text);
    };
    show();
    const auto store = [=, &field](bool write) {
        // A disabled control passes untested and keeps its field, whatever text it holds.
        if (!edit->isEnabled())
            return true;
        const std::optional<double> value = TypedNumber(edit, whole, least, most);
        // One third in a double is shown as 0.333333333333; if that text is unchanged, the kept
        // value goes back, not the shorter one. For an int field the limits must lie within int,
        // as T(*value) tests nothing more.
        if (value && write) // with the digits that are not shown, when nobody edits them
            field = edit->text() == shown->text ? shown->value : T(*value);
        return value.has_value();
    };
    mFields->push_back({store, show});
    return edit;
}

QLineEdit *TRecordForm::Number(const char *name, const QString &label, int &field, double least, double most)
{
    // The largest int has ten digits, so twelve keep the format from turning to an exponent.
    QLineEdit *const edit = NumberEdit(name, field, least, most, 12);
    Row(label, edit);
    return edit;
}

QLineEdit *TRecordForm::Number(const char *name, const QString &label, float &field, double least, double most)
{
    // A float holds about seven digits: 0.1 shown with twelve would read 0.10000000149.
    QLineEdit *const edit = NumberEdit(name, field, least, most, kDigits);
    Row(label, edit);
    return edit;
}

QLineEdit *TRecordForm::Number(const char *name, const QString &label, double &field, double least, double most)
{
    QLineEdit *const edit = NumberEdit(name, field, least, most, 12);
    Row(label, edit);
    return edit;
}

QWidget *TRecordForm::SideBySide(const QString &label, QWidget *first, QWidget *second)
{
    auto *const row = new QWidget;
    auto *const layout = new QHBoxLayout(row);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(first);
    layout->addWidget(second);
    Row(label, row);
    return row;
}

QWidget *TRecordForm::Point(const char *xName, const char *yName, const QString &label, DPoint &field)
{
    // Made in a statement of its own, because the order in which arguments are evaluated isn't
    // fixed, and StoreAll tests and marks the controls in the order of their making.
    QLineEdit *const x = NumberEdit(xName, field.x, -1e300, 1e300, kDigits);
    return SideBySide(label, x, NumberEdit(yName, field.y, -1e300, 1e300, kDigits));
}

QWidget *TRecordForm::Numbers(const char *firstName, const char *secondName, const QString &label, float &first,
                              float &second)
{
    QLineEdit *const edit = NumberEdit(firstName, first, -1e30, 1e30, kDigits);
    return SideBySide(label, edit, NumberEdit(secondName, second, -1e30, 1e30, kDigits));
}

QLineEdit *TRecordForm::Text(const char *name, const QString &label, QString &field)
{
    auto *edit = new QLineEdit(field);
    edit->setObjectName(name);
    Row(label, edit);
    const auto store = [=, &field](bool write) {
        if (write && edit->isEnabled())
            field = edit->text();
        return true;
    };
    mFields->push_back({store, [=, &field] { edit->setText(field); }});
    return edit;
}

QCheckBox *TRecordForm::Check(const char *name, const QString &label, bool &field)
{
    auto *box = new QCheckBox(label);
    box->setObjectName(name);
    box->setChecked(field);
    Row(box);
    const auto store = [=, &field](bool write) {
        if (write && box->isEnabled())
            field = box->isChecked();
        return true;
    };
    mFields->push_back({store, [=, &field] { box->setChecked(field); }});
    return box;
}

QComboBox *TRecordForm::Choice(const char *name, const QString &label, const QStringList &texts, int &field)
{
    std::vector<int> codes;
    // Without codes of its own a text stands for its index: choosing the third stores 2.
    for (int i = 0; i < texts.size(); ++i)
        codes.push_back(i);
    return Choice(name, label, texts, codes, field);
}

QComboBox *TRecordForm::Choice(const char *name, const QString &label, const QStringList &texts,
                               const std::vector<int> &codes, int &field)
{
    auto *box = new QComboBox;
    box->setObjectName(name);
    // Needs a code for each text. It travels as the item's data, so the field gets the code and
    // not the position.
    for (int i = 0; i < texts.size(); ++i)
        box->addItem(texts[i], codes[i]);
    // findData gives -1 for a code that isn't offered; the first entry is shown then, and storing
    // writes its code. Options leaves such a field alone.
    const auto show = [=, &field] { box->setCurrentIndex(std::max(box->findData(field), 0)); };
    show();
    Row(label, box);
    const auto store = [=, &field](bool write) {
        if (write && box->isEnabled())
            field = box->currentData().toInt();
        return true;
    };
    mFields->push_back({store, show});
    return box;
}

QButtonGroup *TRecordForm::Options(const QString &label, const std::vector<TOption> &options, int &field,
                                   int columns)
{
    auto *row = new QWidget;
    auto *layout = new QGridLayout(row);
    layout->setContentsMargins(0, 0, 0, 0);
    auto *group = new QButtonGroup(row);
    for (const TOption &option : options) {
        // Counted before the button joins the group, so it starts at 0. With three columns the
        // fifth option has place 4 and goes to row 1, column 1. columns must be at least 1.
        const int place = group->buttons().size();
        auto *button = new QRadioButton(option.text);
        button->setObjectName(option.name);
        button->setChecked(option.code == field);
        layout->addWidget(button, place / columns, place % columns);
        group->addButton(button, option.code);
    }
    // Stretches the empty column after the last one, which keeps the buttons together at the left.
    layout->setColumnStretch(layout->columnCount(), 1);
    Row(label, row);
    const auto store = [=, &field](bool write) {
        // None is pressed while the field has a code that isn't offered.
        if (write && row->isEnabled() && group->checkedButton())
            field = group->checkedId();
        return true;
    };
    const auto show = [=, &field] {
        // For a code without a button the former choice stays pressed.
        if (QAbstractButton *const button = group->button(field))
            button->setChecked(true);
    };
    mFields->push_back({store, show});
    return group;
}

bool TRecordForm::StoreAll(const std::vector<TField> &fields)
{
    // Stops at the first refusal, so a single control gets the focus and the tip.
    for (const TField &field : fields)
        if (!field.store(false))
            return false;
    for (const TField &field : fields)
        field.store(true);
    return true;
}

void TRecordForm::Refresh() const
{
    // Replaces what was typed and not stored; meant for after the record's fields have changed.
    for (const TField &field : *mFields)
        field.show();
}

bool TRecordForm::Store() const
{
    return StoreAll(*mFields);
}

QDialogButtonBox *TRecordForm::Buttons(const QString &accept)
{
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    buttons->setObjectName("buttonBox");
    buttons->button(QDialogButtonBox::Ok)->setText(accept);
    QDialog *const dialog = mDialog;
    dialog->layout()->addWidget(buttons);
    QObject::connect(buttons, &QDialogButtonBox::rejected, dialog, &QDialog::reject);
    // OK isn't tied to accept directly, so a refused entry keeps the dialog open. The closure
    // shares the list of fields: it works after the form object has gone, and includes controls
    // added later.
    QObject::connect(buttons, &QDialogButtonBox::accepted, dialog, [dialog, fields = mFields] {
        if (StoreAll(*fields))
            dialog->accept();
    });
    return buttons;
}

void KeepFromWheel(QComboBox &list)
{
    class TFilter : public QObject {
    public:
        // The list is the filter's parent and deletes it, so nobody has to keep the pointer.
        explicit TFilter(QComboBox &list) : QObject(&list) { list.installEventFilter(this); }
        bool eventFilter(QObject *list, QEvent *event) override
        {
            // Once the user has chosen the list, the wheel changes its entry as usual.
            const bool isIgnored = event->type() == QEvent::Wheel && !static_cast<QWidget *>(list)->hasFocus();
            if (isIgnored)
                event->ignore(); // what lies around the list may scroll
            return isIgnored;
        }
    };
    // Leaves out focus by wheel, which would let a mere turn over the list give it the focus that
    // the filter asks for.
    list.setFocusPolicy(Qt::StrongFocus);
    new TFilter(list);
}

void EnableWith(QAbstractButton *button, const QList<QWidget *> &controls)
{
    const auto enable = [controls](bool on) {
        for (QWidget *const control : controls)
            control->setEnabled(on);
    };
    // The controls are held as bare pointers, so they must exist as long as the button can be
    // toggled.
    QObject::connect(button, &QAbstractButton::toggled, enable);
    // toggled comes only with a change, so the state at the start is applied by hand.
    enable(button->isChecked());
}
