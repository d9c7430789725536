#pragma once

#include "core/host.h"

#include <QDialog>

class QLabel;
class QLineEdit;
class QRadioButton;

// The questions behind AskOkCancel, AskContinueOrStop, AskTwoButtonQuestion,
// GetNumber … of core/host.h, which everybody calls. Texts are always plain.

/// The text of the menu entry Save, which names what is written.
QString SaveEntryText(const TImage &image);
/// Before the window of a changed image closes: the user may save it first.
bool MayLoseImage(TImage &image, QWidget *window);

/// A text and two buttons; accepted by the first.
class TTwoButtonDialog : public QDialog {
    Q_OBJECT

public:
    TTwoButtonDialog(const QString &text, const QString &accept, const QString &reject, TDefaultButton preset);
};

/// One number as the user typed it; no other text is accepted.
class TGetNumberDialog : public QDialog {
    Q_OBJECT

public:
    TGetNumberDialog(const QString &heading, const QString &prompt, const QString &value, bool isWhole,
                     QWidget *parent = nullptr);
    QString Value() const;

private:
    QLineEdit *mValue;
};

/// Whether a copy takes the whole volume or stack, or only the shown image.
class TCopyImageStackOptionDialog : public QDialog {
    Q_OBJECT

public:
    explicit TCopyImageStackOptionDialog(QWidget *parent = nullptr);
    bool CopyWholeStack() const;

private:
    QRadioButton *mCopyImage;
};
