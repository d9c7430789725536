/*
 * Asks whether an MRC file is opened as a stack or as a volume, with the stack chosen at first,
 * and hands the answer out through the caller's pointer.
 */
#include "fileformats/mrcdialog.h"

#include <QDialogButtonBox>
#include <QGroupBox>
#include <QRadioButton>
#include <QVBoxLayout>

TOpenMRCFileDialog::TOpenMRCFileDialog(bool *asStack, QWidget *parent) : QDialog(parent)
{
    setWindowTitle("Dialog");

    auto *const choices = new QGroupBox("Open MRC File as...");
    auto *const imageStack = new QRadioButton("Image Stack");
    auto *const image3D = new QRadioButton("3D Image Volume");
    imageStack->setObjectName("imageStack");
    image3D->setObjectName("image3D");
    imageStack->setChecked(true);
    auto *const column = new QVBoxLayout(choices);
    column->addWidget(imageStack);
    column->addWidget(image3D);

    auto *const buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    buttons->setObjectName("buttonBox");
    // Written only on OK: after Cancel the caller's value is unchanged, so the dialog's result has
    // to be checked first. The pointer must stay valid until then.
    connect(buttons, &QDialogButtonBox::accepted, this, [this, asStack, imageStack] {
        *asStack = imageStack->isChecked();
        accept();
    });
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);

    auto *const layout = new QVBoxLayout(this);
    layout->addWidget(choices);
    layout->addWidget(buttons);
}
