#pragma once

#include <QDialog>

class QRadioButton;

/// Asks what a command on an image of a stack on disk is meant for.
class TImagestackProcessModeDialog : public QDialog {
    Q_OBJECT

public:
    explicit TImagestackProcessModeDialog(QWidget *parent = nullptr);
    bool IsForWholeStack() const;

private:
    QRadioButton *mWholeStack;
};

/// The whole stack, which is proposed, or the shown image. False when the user cancels;
/// then the answer stays as it was.
bool AskImagestackProcessMode(bool &wholeStack, QWidget *parent);
