/*
 * Builds a dialog that sets the running version against the latest one and asks whether to update;
 * it only reports the answer, as accepted or rejected, and leaves the download to its caller.
 */
#include "app/updateapplicationdialog.h"

#include "frame/resources.h"

#include <QDialogButtonBox>
#include <QGridLayout>
#include <QLabel>
#include <QPushButton>

TUpdateApplicationDialog::TUpdateApplicationDialog(const QString &running, const QString &latest,
                                                   QWidget *parent)
    : QDialog(parent)
{
    auto *const grid = new QGridLayout(this);
    grid->setHorizontalSpacing(12);
    const auto label = [&](const char *name, const QString &text, int row, int column, int width = 1) {
        // Made without a parent: adding it to the grid hands it to the dialog, which deletes it in
        // the end. Plain text keeps a version string from being read as markup.
        auto *const made = new QLabel(text);
        made->setObjectName(name);
        made->setTextFormat(Qt::PlainText);
        grid->addWidget(made, row, column, 1, width);
        return made;
    };
    auto *const icon = new QLabel;
    icon->setPixmap(ProgramIcon().pixmap(48));
    grid->addWidget(icon, 0, 0, 3, 1, Qt::AlignTop);
    label("label", tr("Your version of Tavro is out of date"), 0, 1, 2);
    label("label_2", tr("You are running version"), 1, 1);
    label("versionNumber", running, 1, 2);
    label("label_3", tr("The current version of Tavro is"), 2, 1);
    label("newVersionNumber", latest, 2, 2);

    auto *const buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    buttons->setObjectName("buttonBox");
    // Only the words change. The buttons keep their roles, on which the signals accepted and
    // rejected depend.
    buttons->button(QDialogButtonBox::Ok)->setText(tr("Update Tavro"));
    buttons->button(QDialogButtonBox::Cancel)->setText(tr("Not Now"));
    grid->addWidget(buttons, 3, 0, 1, 3);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
}
