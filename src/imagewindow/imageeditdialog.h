#pragma once

#include "imagewindow/imageproperties.h"

#include <QDialog>

class QLineEdit;

/// Tells what an image is and edits its properties, which it sets when accepted.
class TImageEditDialog : public QDialog {
    Q_OBJECT

public:
    explicit TImageEditDialog(TImage *image, QWidget *parent = nullptr);
    void accept() override;

private:
    TImage *mImage;
    TImageProperties mProperties;
    bool mSquarePixels;
};
