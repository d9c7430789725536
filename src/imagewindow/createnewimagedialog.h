#pragma once

#include <QDialog>

struct TNewImageSettings;

/// Edits the settings of a new image. Accepted, it has written them: of the values
/// that belong to a way of filling only those of the chosen one.
class TCreateNewImageDialog : public QDialog {
    Q_OBJECT

public:
    explicit TCreateNewImageDialog(TNewImageSettings *settings, QWidget *parent = nullptr);
};
