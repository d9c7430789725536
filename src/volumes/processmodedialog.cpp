/*
 * Asks whether to process the shown image or the whole stack, and hands the answer back through a
 * reference. AskImagestackProcessMode runs the dialog and reads the choice only after it was
 * accepted.
 */
#include "volumes/processmodedialog.h"

#include "core/host.h"

#include <QDialogButtonBox>
#include <QGroupBox>
#include <QLabel>
#include <QRadioButton>
#include <QVBoxLayout>

// The button is created without a parent. The layout of the group adopts it below, so Qt deletes
// it with the dialog.
TImagestackProcessModeDialog::TImagestackProcessModeDialog(QWidget *parent)
    : QDialog(parent), mWholeStack(new QRadioButton(tr("Image Stack (Result will be saved to .mrc file)")))
{
    setWindowTitle(tr("Imagstack Process Mode"));
    auto *const label = new QLabel(tr("Imagestack is too large to keep in memory. Do you want to process "
                                      "just the shown image or the whole stack?"));
    label->setObjectName("label");
    label->setWordWrap(true);

    auto *const image = new QRadioButton(tr("Process only Image  in RAM (Copy and Save Result!)"));
    image->setObjectName("image");
    mWholeStack->setObjectName("imageStack");
    mWholeStack->setChecked(true);
    auto *const group = new QGroupBox(tr("Process ImageStack Mode"));
    auto *const choices = new QVBoxLayout(group);
    // Both buttons get the group as their parent, which makes them exclude each other. Asking
    // mWholeStack alone therefore gives the whole answer.
    choices->addWidget(image);
    choices->addWidget(mWholeStack);

    auto *const buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    buttons->setObjectName("buttonBox");
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);

    auto *const column = new QVBoxLayout(this);
    column->addWidget(label);
    column->addWidget(group);
    column->addWidget(buttons);
}

bool TImagestackProcessModeDialog::IsForWholeStack() const
{
    return mWholeStack->isChecked();
}

bool AskImagestackProcessMode(bool &wholeStack, QWidget *parent)
{
    TImagestackProcessModeDialog dialog(parent);
    if (!RunDialog(dialog))
        return false;
    wholeStack = dialog.IsForWholeStack();
    return true;
}
