/*
 * Tells or asks something in a QMessageBox that RunDialog shows, and turns the button of the save
 * question into a TSaveAnswer.
 */
#include "frame/resources.h"
#include "frame/windowhost.h"

#include <QMessageBox>

void TWindowHost::Message(const QString &text)
{
    QMessageBox box(QMessageBox::NoIcon, {}, text, QMessageBox::Ok);
    // A file name may look like markup.
    box.setTextFormat(Qt::PlainText);
    RunDialog(box);
}

TSaveAnswer TWindowHost::SaveQuestion(const QString &text, QWidget *parent)
{
    QMessageBox box(QMessageBox::NoIcon, "Tavro", text,
                    QMessageBox::Save | QMessageBox::Discard | QMessageBox::Cancel, parent);
    box.setTextFormat(Qt::PlainText);
    box.setIconPixmap(ProgramIcon().pixmap(48));
    box.setDefaultButton(QMessageBox::Save);
    RunDialog(box);
    switch (box.result()) {
    case QMessageBox::Save:
        return TSaveAnswer::kSave;
    case QMessageBox::Discard:
        return TSaveAnswer::kDiscard;
    // Escape and closing the box count as Cancel for QMessageBox, so only the Discard button
    // itself gives kDiscard.
    default:
        return TSaveAnswer::kCancel;
    }
}
