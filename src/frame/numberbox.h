#pragma once

#include "core/typednumbers.h"

#include <QDoubleSpinBox>
#include <QLineEdit>
#include <QSpinBox>

#include <optional>

/// A number beyond the limits becomes the nearest one, as one sees. The toolkit leaves out the
/// digit that goes too far, which made 150 of 1500. A field that is left without a number gets back
/// the one that it had before somebody typed, not its first digits, which may have counted meanwhile.
template<typename TBox>
class TLimitedBox : public TBox {
public:
    TLimitedBox()
    {
        this->setCorrectionMode(QAbstractSpinBox::CorrectToNearestValue);
        QObject::connect(this->lineEdit(), &QLineEdit::textEdited, this, [this] {
            if (!mBefore)
                mBefore = this->value();
        });
        QObject::connect(this, &QAbstractSpinBox::editingFinished, this, [this] { mBefore.reset(); });
    }

    void stepBy(int steps) override
    {
        this->interpretText();
        mBefore.reset();
        TBox::stepBy(steps);
    }

protected:
    void fixup(QString &text) const override
    {
        TBox::fixup(text);
        bool isNumber = false;
        text.toDouble(&isNumber);
        if (!isNumber)
            text = this->textFromValue(mBefore.value_or(this->value()));
    }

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

private:
    std::optional<decltype(TBox().value())> mBefore; ///< while somebody types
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
