#pragma once

#include <QDialog>

/// Asks whether a file of several sections opens as a stack or as a volume. The
/// answer is stored when the dialog is accepted.
class TOpenMRCFileDialog : public QDialog {
public:
    explicit TOpenMRCFileDialog(bool *asStack, QWidget *parent = nullptr);
};
