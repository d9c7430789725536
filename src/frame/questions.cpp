/*
 * Builds the program's small modal questions and turns their answers into values. The TWindowHost
 * functions make a dialog on the stack, run it and read it afterwards; a cancelled one leaves the
 * caller's value as it was. MayLoseImage asks before a changed image is closed, and SavedName
 * finds the name that its question and the menu entry Save show.
 */
#include "frame/questions.h"

#include "core/filenames.h"
#include "documents/imagefunctions.h"
#include "frame/controls.h"
#include "frame/resources.h"
#include "frame/windowhost.h"

#include <QDialogButtonBox>
#include <QFileInfo>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QVBoxLayout>

namespace {

/// The image or, when it has been renamed, the file that its changes go to.
QString SavedName(const TImage &image)
{
    const QString file = QFileInfo(image.FilePath()).fileName();
    // An image named "b" that saves unasked to "a.tif" gives "a.tif", because "a" and "b" differ.
    // While the names agree, or when saving asks first, the shown name serves.
    return image.SavesUnasked() && WithoutSuffix(file) != image.name ? file : ShownName(image);
}

QDialogButtonBox *NewButtons(QDialog *dialog)
{
    // Has no parent yet; the dialog becomes its owner when its layout takes the box.
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    buttons->setObjectName("buttonBox");
    QObject::connect(buttons, &QDialogButtonBox::accepted, dialog, &QDialog::accept);
    QObject::connect(buttons, &QDialogButtonBox::rejected, dialog, &QDialog::reject);
    return buttons;
}

QLabel *NewLabel(const char *name, const QString &text)
{
    auto *label = new QLabel(text);
    label->setObjectName(name);
    // Otherwise a name or message that looks like markup would be rendered instead of shown as it
    // is.
    label->setTextFormat(Qt::PlainText);
    return label;
}

} // namespace

TTwoButtonDialog::TTwoButtonDialog(const QString &text, const QString &accept, const QString &reject,
                                   TDefaultButton preset)
{
    setWindowTitle("Tavro");
    QLabel *const icon = NewLabel("icon", {});
    icon->setPixmap(ProgramIcon().pixmap(32));
    QLabel *const question = NewLabel("text", text);
    question->setWordWrap(true);
    question->setMinimumWidth(300);

    auto *buttons = NewButtons(this);
    // Only the texts change: the standard buttons keep their roles, by which the desktop orders
    // them and the box sends accepted or rejected.
    buttons->button(QDialogButtonBox::Ok)->setText(accept);
    buttons->button(QDialogButtonBox::Cancel)->setText(reject);

    auto *row = new QHBoxLayout;
    row->setSpacing(16);
    row->addWidget(icon, 0, Qt::AlignTop);
    row->addWidget(question, 1, Qt::AlignTop);
    auto *column = new QVBoxLayout(this);
    column->setSpacing(12);
    column->addLayout(row, 1);
    column->addWidget(buttons);
    // Else it is the left one, which differs between desktops.
    QPushButton *const chosen =
        buttons->button(preset == TDefaultButton::kSecond ? QDialogButtonBox::Cancel : QDialogButtonBox::Ok);
    // The default button answers Return and the focused one Space, so both are set to the same
    // button.
    chosen->setDefault(true);
    chosen->setFocus();
}

bool TWindowHost::Question(const QString &text, const QString &accept, const QString &reject,
                           TDefaultButton preset)
{
    TTwoButtonDialog dialog(text, accept, reject, preset);
    return RunDialog(dialog);
}

TGetNumberDialog::TGetNumberDialog(const QString &heading, const QString &prompt, const QString &value,
                                   bool isWhole, QWidget *parent)
    : QDialog(parent), mValue(Named(NumberField(value), "valueString"))
{
    mValue->setMaximumWidth(120);
    mValue->selectAll();
    mValue->setFocus();

    auto *column = new QVBoxLayout(this);
    if (!heading.isEmpty())
        column->addWidget(NewLabel("firstString", heading));
    auto *row = new QHBoxLayout;
    row->addWidget(NewLabel("secondString", prompt), 1);
    row->addWidget(mValue);
    column->addLayout(row);
    QDialogButtonBox *const buttons = NewButtons(this);
    column->addWidget(buttons);
    setMinimumWidth(295);

    const auto check = [=, this] {
        bool isNumber = false;
        if (isWhole)
            Value().toInt(&isNumber);
        else
            isNumber = std::isfinite(Value().toDouble(&isNumber)) && isNumber;
        buttons->button(QDialogButtonBox::Ok)->setEnabled(isNumber);
    };
    connect(mValue, &QLineEdit::textChanged, this, check);
    // The proposal was set before the connection, so it has to be tested once by hand.
    check();
}

QString TGetNumberDialog::Value() const
{
    return mValue->text().trimmed();
}

/// Whole numbers are shown with all their digits. One that nobody edits keeps those that aren't.
bool TWindowHost::Number(const QString &heading, const QString &prompt, double &value, QWidget *parent)
{
    // Below 1e15 a whole double converts to qint64 without loss. So 1234567 is shown in full,
    // where six digits would give 1.23457e+06; 0.123456789 isn't whole and appears as 0.123457.
    const bool isWhole = std::fabs(value) < 1e15 && value == std::trunc(value);
    const QString shown = isWhole ? QString::number(qint64(value)) : QString::number(value, 'g', 6);
    TGetNumberDialog dialog(heading, prompt, shown, false, parent);
    if (!RunDialog(dialog))
        return false;
    // Compares texts: if 0.123457 is left alone, value stays 0.123456789 instead of taking the
    // rounded number.
    if (dialog.Value() != shown)
        value = dialog.Value().toDouble();
    return true;
}

bool TWindowHost::Integer(const QString &prompt, int &value, QWidget *parent)
{
    TGetNumberDialog dialog({}, prompt, QString::number(value), true, parent);
    if (!RunDialog(dialog))
        return false;
    // Can't fail, as OK is enabled only while the text converts to an int.
    value = dialog.Value().toInt();
    return true;
}

TCopyImageStackOptionDialog::TCopyImageStackOptionDialog(QWidget *parent)
    : QDialog(parent), mCopyImage(new QRadioButton("Copy DIsplayed Image"))
{
    setWindowTitle("Copy Operation");
    auto *copyStack = new QRadioButton("Copy Image Volume / Stack");
    copyStack->setObjectName("copyImageStack");
    copyStack->setChecked(true);
    mCopyImage->setObjectName("copyImage");

    auto *group = new QGroupBox;
    auto *choices = new QVBoxLayout(group);
    // Radio buttons with the same parent exclude each other, so CopyWholeStack needs to ask only
    // one of them.
    choices->addWidget(copyStack);
    choices->addWidget(mCopyImage);
    auto *column = new QVBoxLayout(this);
    column->addWidget(group);
    column->addWidget(NewButtons(this));
}

bool TCopyImageStackOptionDialog::CopyWholeStack() const
{
    return !mCopyImage->isChecked();
}

QString SaveEntryText(const TImage &image)
{
    // The dots tell that Save will ask something first.
    return "Save \"" + SavedName(image) + (image.SavesUnasked() ? "\"" : "\"...");
}

bool MayLoseImage(TImage &image, QWidget *window)
{
    const QString name = ShownName(image), saved = SavedName(image);
    const QString question = "The Image '" + name + "'\nhas been modified.\nDo you want to save your changes"
                             + (saved == name ? "?" : " in '" + saved + "'?");
    switch (AskToSave(question, window)) {
    case TSaveAnswer::kSave:
        image.Save(); // which tells when it fails
        // Goes by the image's state: while it still counts as modified, its window must not close.
        return !image.IsModified();
    case TSaveAnswer::kDiscard:
        // The image counts as unchanged from here on, though nothing was written.
        image.SetModified(false);
        return true;
    case TSaveAnswer::kCancel:
        break;
    }
    return false;
}
