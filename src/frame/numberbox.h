#pragma once

#include <QDoubleSpinBox>

/// For numbers with arrows. A typed or pasted comma becomes the decimal point: the toolkit takes
/// commas for separators of thousands, which made 125 of 12,5.
class TNumberBox : public QDoubleSpinBox {
public:
    using QDoubleSpinBox::QDoubleSpinBox;

protected:
    QValidator::State validate(QString &text, int &position) const override
    {
        return QDoubleSpinBox::validate(text.replace(',', '.'), position);
    }
};
