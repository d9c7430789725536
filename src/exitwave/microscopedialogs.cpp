/*
 * Edits the stored list of microscopes, or the default one alone, in a dialog with a table. Both
 * dialogs fill the table with Put and read it back with Take, which checks each number. OK runs a
 * function that takes the values, stores them if needed and says whether the dialog may close, so
 * a bad value or a failed store keeps it open.
 */
#include "exitwave/microscopedialogs.h"

#include "core/host.h"
#include "documents/microscope.h"

#include <QDialog>
#include <QDialogButtonBox>
#include <QHeaderView>
#include <QPushButton>
#include <QTableWidget>
#include <QToolButton>
#include <QToolTip>
#include <QVBoxLayout>

#include <cmath>

namespace {

// The order here is that of the cells after the name: number i − 1 belongs to cell i. A line added
// here gets its heading, cell and check in both dialogs without further code.
constexpr struct {
    float MicroscopeEntry::*value;
    const char *inList, *alone; ///< headings
    bool isAboveZero;
} kNumbers[] = {
    {&MicroscopeEntry::voltage, "Voltage [kV]", "voltage [kV]", true},
    {&MicroscopeEntry::cs, "Cs [mm]", "Cs [mm]", false},
    {&MicroscopeEntry::cs5, "Cs5 [mm]", "Cs-5 [mm]", false},
    {&MicroscopeEntry::focusSpread, "FocusSpread [A]", "Focus Spread [A]", false},
    {&MicroscopeEntry::divergence, "Div. [mrad]", "Beam Divergence [mrad]", false},
    {&MicroscopeEntry::aperture, "Aperture [1/A]", "Objective lens Aperture [1/A]", true},
};
constexpr int kFields = 1 + int(std::size(kNumbers)); ///< the name comes first

/// Microscopes in the rows of a table, or a single one in its column.
class TMicroscopeTable : public QTableWidget {
public:
    explicit TMicroscopeTable(Qt::Orientation fields) : mFields(fields)
    {
        setObjectName("tableWidget");
        const bool isList = fields == Qt::Horizontal;
        QStringList headings{isList ? "Name" : "Microscope Name"};
        for (const auto &number : kNumbers)
            headings << (isList ? number.inList : number.alone);
        if (isList) {
            setColumnCount(kFields);
            setHorizontalHeaderLabels(headings);
            horizontalHeader()->setSectionResizeMode(QHeaderView::ResizeToContents);
            horizontalHeader()->setSectionResizeMode(0, QHeaderView::Stretch);
        } else {
            setRowCount(kFields);
            setColumnCount(1);
            setVerticalHeaderLabels(headings);
            setHorizontalHeaderLabels({"Settings"});
            horizontalHeader()->setStretchLastSection(true);
            // Room for all values in letters of any size.
            const int frame = 2 * frameWidth(), value = fontMetrics().horizontalAdvance("0.000000000");
            setMinimumSize(verticalHeader()->sizeHint().width() + value + frame,
                           horizontalHeader()->sizeHint().height() + verticalHeader()->length() + frame);
        }
    }

    // The row must exist already, so append in EditMicroscopes adds it first; the vertical table
    // has its one column from the constructor.
    void Put(int index, const MicroscopeEntry &entry)
    {
        PutCell(index, 0, new QTableWidgetItem(entry.name));
        for (int i = 1; i < kFields; ++i) {
            const float value = entry.*kNumbers[i - 1].value;
            auto *const item = new QTableWidgetItem(QString::number(double(value), 'g', 6));
            // The text has six significant digits, so 1234.5678 shows as 1234.57; the whole float
            // stays in the item's user data for Take.
            item->setData(Qt::UserRole, value);
            PutCell(index, i, item);
        }
    }

    /// False, and the cell is marked, when a value can't be used.
    bool Take(int index, MicroscopeEntry &entry)
    {
        // An open cell editor loses the focus by this and writes its text into the item, before
        // the loop reads it.
        setFocus(); // what is being typed counts
        entry.name = Cell(index, 0)->text();
        for (int i = 1; i < kFields; ++i) {
            const auto &[field, inList, alone, isAboveZero] = kNumbers[i - 1];
            QTableWidgetItem *const item = Cell(index, i);
            float value = item->data(Qt::UserRole).toFloat();
            // What nobody has edited keeps the digits that aren't shown.
            bool good = item->text() == QString::number(double(value), 'g', 6);
            // A decimal comma is taken for a point: 1,5 gives 1.5, while 1.234,5 turns into
            // 1.234.5 and is refused.
            if (!good)
                value = item->text().trimmed().replace(',', '.').toFloat(&good);
            // toFloat() also reads inf and nan, hence the test for finite values. It holds for
            // unedited cells too, so a stored voltage of 0 has to be changed before OK works.
            if (!good || !std::isfinite(value) || (isAboveZero && value <= 0)) {
                setCurrentItem(item);
                const QString text = isAboveZero ? "Please enter a number above 0" : "Please enter a number";
                QToolTip::showText(viewport()->mapToGlobal(visualItemRect(item).bottomLeft()), text, this);
                // The fields before this one are filled in already, so callers drop the entry on
                // false.
                return false;
            }
            entry.*field = value;
        }
        return true;
    }

private:
    QTableWidgetItem *Cell(int index, int field) const
    {
        // item() gives null for a cell that was never set; Put fills each field of a row before
        // Take comes to it.
        return mFields == Qt::Horizontal ? item(index, field) : item(field, index);
    }
    void PutCell(int index, int field, QTableWidgetItem *item)
    {
        mFields == Qt::Horizontal ? setItem(index, field, item) : setItem(field, index, item);
    }

    const Qt::Orientation mFields;
};

/// OK closes the dialog when accept() is true.
QDialogButtonBox *NewButtons(QDialog &dialog, const std::function<bool()> &accept)
{
    auto *const buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    buttons->setObjectName("buttonBox");
    QObject::connect(buttons, &QDialogButtonBox::rejected, &dialog, &QDialog::reject);
    // The connection keeps a copy of accept, so a flag inside it, such as isStored below, lasts
    // from one click on OK to the next.
    QObject::connect(buttons, &QDialogButtonBox::accepted, &dialog, [&dialog, accept] {
        if (accept())
            dialog.accept();
    });
    return buttons;
}

} // namespace

void EditMicroscopes()
{
    ReadMicroscopeList(); // another program may have changed it
    QDialog dialog;
    dialog.setObjectName("TMicroscopeBrowser");
    dialog.setWindowTitle("List of Defined Microscopes");
    auto *const table = new TMicroscopeTable(Qt::Horizontal);
    const auto append = [table](const MicroscopeEntry &entry) {
        table->setRowCount(table->rowCount() + 1);
        table->Put(table->rowCount() - 1, entry);
    };
    for (const MicroscopeEntry &entry : MicroscopeList)
        append(entry);

    auto *const add = new QToolButton, *const remove = new QToolButton;
    add->setObjectName("addRow");
    add->setText("+");
    add->setToolTip("Add a microscope");
    remove->setObjectName("deleteRow");
    remove->setText("-");
    remove->setToolTip("Delete the selected microscope");
    auto *const setAsDefault = new QPushButton("Set as Default");
    setAsDefault->setObjectName("pushButton");
    setAsDefault->setAutoDefault(false);
    // Nothing is current in an empty table, where currentRow() is -1; the disabled buttons keep
    // that value from Take and removeRow.
    const auto enable = [=] {
        remove->setEnabled(table->currentRow() >= 0);
        setAsDefault->setEnabled(table->currentRow() >= 0);
    };
    enable();
    QObject::connect(table, &QTableWidget::itemSelectionChanged, enable);
    QObject::connect(add, &QToolButton::clicked, [=] {
        MicroscopeEntry entry;
        entry.name = "Name";
        append(entry);
        table->setCurrentCell(table->rowCount() - 1, 0);
    });
    QObject::connect(remove, &QToolButton::clicked, [=] {
        table->removeRow(table->currentRow());
        enable();
    });
    QObject::connect(setAsDefault, &QPushButton::clicked, [=] {
        MicroscopeEntry entry;
        // The default is stored at once and apart from the list, and Cancel doesn't take it back.
        if (table->Take(table->currentRow(), entry))
            SetDefaultMicroscope(entry);
    });

    auto *const below = new QHBoxLayout;
    for (QWidget *const button : std::initializer_list<QWidget *>{add, remove, setAsDefault})
        below->addWidget(button);
    below->addStretch();
    below->addWidget(NewButtons(dialog, [table, isStored = true]() mutable {
        // All rows are read before the list is stored, so a bad value in the last one leaves the
        // stored list as it was.
        std::vector<MicroscopeEntry> list(size_t(table->rowCount()));
        for (size_t i = 0; i < list.size(); ++i) {
            if (!table->Take(int(i), list[i]))
                return false;
        }
        // An unchanged list counts as stored without a write. After a failed store isStored is
        // false, and the next OK tries again even if the list now equals MicroscopeList.
        isStored = (isStored && list == MicroscopeList) || SetMicroscopeList(std::move(list));
        return isStored;
    }));
    auto *const layout = new QVBoxLayout(&dialog);
    layout->addWidget(table);
    layout->addLayout(below);
    dialog.resize(760, 320);
    RunDialog(dialog);
}

void EditDefaultMicroscope()
{
    QDialog dialog;
    dialog.setObjectName("TDefaultMicroscopeSettingsDialog");
    dialog.setWindowTitle("Default Reconstruction Settings ");
    auto *const table = new TMicroscopeTable(Qt::Vertical);
    table->Put(0, DefaultMicroscopeEntry());
    auto *const layout = new QVBoxLayout(&dialog);
    layout->addWidget(table);
    layout->addWidget(NewButtons(dialog, [table, isStored = true]() mutable {
        MicroscopeEntry entry;
        if (!table->Take(0, entry))
            return false;
        // As with the list, equal values need no store, but only until one has failed.
        isStored = (isStored && entry == DefaultMicroscopeEntry()) || SetDefaultMicroscope(entry);
        return isStored;
    }));
    dialog.resize(358, 296);
    RunDialog(dialog);
}
