#pragma once

#include "core/typednumbers.h"

#include <QDoubleSpinBox>
#include <QSpinBox>

/// A number beyond the limits becomes the nearest one, as one sees. The toolkit leaves out the
/// digit that goes too far, which made 150 of 1500.
template<typename TBox>
class TLimitedBox : public TBox {
public:
    TLimitedBox() { this->setCorrectionMode(QAbstractSpinBox::CorrectToNearestValue); }

protected:
    QValidator::State validate(QString &text, int &position) const override
    {
        bool isNumber = false;
        const double typed = text.toDouble(&isNumber);
        // One below a limit above 0 may still grow.
        if (isNumber && typed > this->maximum() && typed > 0)
            text = this->textFromValue(this->maximum());
        else if (isNumber && typed < this->minimum() && typed < 0)
            text = this->textFromValue(this->minimum());
        return TBox::validate(text, position);
    }
};

/// For whole numbers with arrows.
using TCountBox = TLimitedBox<QSpinBox>;

/// For numbers with arrows. A typed or pasted comma becomes the decimal point: the toolkit takes
/// commas for separators of thousands, which made 125 of 12,5.
class TNumberBox : public TLimitedBox<QDoubleSpinBox> {
protected:
    QValidator::State validate(QString &text, int &position) const override
    {
        UseNumberSigns(text);
        return TLimitedBox::validate(text, position);
    }
};
