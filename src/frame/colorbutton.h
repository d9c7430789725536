#pragma once

#include <QColor>
#include <QToolButton>

struct FRGBColor;

/// Button that shows a colour and lets the user choose another.
class TColorButton : public QToolButton {
    Q_OBJECT

public:
    explicit TColorButton(QWidget *parent = nullptr);
    void SetColor(const FRGBColor &newColor);

    QColor color = Qt::red;

signals:
    void modified(const QColor &color); ///< the dialog has closed

private slots:
    void doClicked();

protected:
    void paintEvent(QPaintEvent *event) override;
};
