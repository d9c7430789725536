/*
 * Turns the text of line edits into numbers while it is typed. An edit reaches Typed, which offers
 * the number through Take, puts back the earlier one if it is refused, and then tries the waiting
 * fields again. Refresh shows the result before mChanged is called. mTyped and mBefore remember
 * what counted when typing began, and mIsTaking lets Refresh tell a number changed by typing from
 * one changed elsewhere.
 */
#include "core/typednumbers.h"

#include <QApplication>
#include <QLineEdit>
#include <QPalette>
#include <QPointer>
#include <QValidator>

#include <cmath>
#include <limits>
#include <utility>

void UseNumberSigns(QString &text)
{
    text.replace(',', '.').replace(QChar(0x2212), '-');
}

void UseNumberSigns(QLineEdit &field)
{
    class TNumberSigns : public QValidator {
    public:
        using QValidator::QValidator;
        State validate(QString &text, int &) const override
        {
            // Corrects the text in place and refuses nothing. One sign replaces one sign, so the
            // cursor position still fits.
            UseNumberSigns(text);
            return Acceptable;
        }
    };
    field.setValidator(new TNumberSigns(&field));
}

void SetDigits(QLineEdit &field, int count)
{
    const QFontMetrics font = field.fontMetrics();
    const int frame = field.sizeHint().width() - 17 * font.horizontalAdvance('x'); // the toolkit asks for so many
    field.setFixedWidth(frame + count * font.horizontalAdvance('0'));
}

bool IsBeingTyped(const QLineEdit &field)
{
    return field.hasFocus() && field.isModified();
}

TTypedNumbers::TTypedNumbers(QWidget *panel, std::function<void()> changed) : mChanged(std::move(changed))
{
    connect(qApp, &QApplication::focusChanged, this, [this, panel](QWidget *, const QWidget *now) {
        if (!now || !panel->isAncestorOf(now))
            Refresh();
    });
}

void TTypedNumbers::Add(QLineEdit *field, TGet get, TTake take)
{
    UseNumberSigns(*field);
    // An index, as later calls of Add may move the elements of the vector.
    connect(field, &QLineEdit::textEdited, this, [this, index = mNumbers.size()] { Typed(index); });
    connect(field, &QLineEdit::editingFinished, this, [this] { mTyped = -1; });
    mNumbers.push_back({field, std::move(get), std::move(take)});
}

void TTypedNumbers::Typed(size_t index)
{
    TNumber &typed = mNumbers[index];
    if (mTyped != int(index)) {
        mTyped = int(index);
        mBefore = typed.get();
    }
    bool isChanged = Take(typed);
    // With 100 as the limit and 50 before, typing 200 lets 2 and 20 count; at 200 the 50 comes
    // back, not the 20.
    if (!isChanged && typed.get() != mBefore)
        isChanged = typed.take(mBefore);
    for (TNumber &other : mNumbers) {
        // Take stands first, or a change already made would skip it.
        if (&other != &typed && other.waits)
            isChanged = Take(other) || isChanged;
    }
    mIsTaking = true;
    Refresh();
    const QPointer<TTypedNumbers> self(this); // the change may close the panel
    if (isChanged)
        mChanged();
    if (self)
        mIsTaking = false;
}

bool TTypedNumbers::Take(TNumber &number)
{
    bool isNumber = false;
    const double value = number.field->text().trimmed().toDouble(&isNumber);
    number.waits = !number.take(isNumber ? value : std::numeric_limits<double>::quiet_NaN());
    return !number.waits;
}

void TTypedNumbers::Refresh()
{
    for (TNumber &number : mNumbers) {
        const double value = number.get();
        // The new value is stored in any case; the old one only decides whether the field gives up
        // its typed text.
        if (std::exchange(number.known, value) != value && !mIsTaking) { // a slider, say, has moved it since
            number.field->setModified(false);
            mTyped = -1;
        }
        number.waits = number.waits && (mIsTaking || IsBeingTyped(*number.field));
        Show(number);
    }
}

/// Not while it is written or waits, nor when it is the same number, as that of "5." on the way to 5.5.
void TTypedNumbers::Show(TNumber &number)
{
    QPalette palette;
    if (number.waits)
        palette.setColor(QPalette::Text, Qt::red);
    number.field->setPalette(palette);

    // Compared as rounded to six digits, so a third matches a shown 0.333333 and the text stays.
    const QString text = QString::number(number.known, 'g', 6);
    bool isNumber = false;
    const double shown = number.field->text().toDouble(&isNumber);
    if (!number.waits && !IsBeingTyped(*number.field) && !(isNumber && shown == text.toDouble()))
        number.field->setText(text);
}
