#pragma once

#include <QObject>

#include <functional>
#include <vector>

class QLineEdit;
class QWidget;

/// What people type and paste has a comma for the decimal point, and the minus sign of printed
/// texts. Numbers that programs read have neither.
void UseNumberSigns(QString &text);
/// Does so with all that comes into a field.
void UseNumberSigns(QLineEdit &field);

/// Whether it has the keyboard and was changed there: what comes from elsewhere leaves it alone.
bool IsBeingTyped(const QLineEdit &field);

/// A field as wide as so many digits of its font.
void SetDigits(QLineEdit &field, int count);

/// Fields of a panel whose numbers count while they are typed. One that isn't allowed is red, and
/// what counted before it was typed counts on, not its first digits. As soon as another number
/// allows it, it counts too, so that limits of each other can be typed in any order. When the
/// keyboard leaves the panel, the fields show what counts.
class TTypedNumbers : public QObject {
public:
    using TGet = std::function<double()>;
    /// False, and no change, for what isn't allowed. NaN stands for a text that is no number.
    using TTake = std::function<bool(double typed)>;

    /// `changed` tells of each change.
    TTypedNumbers(QWidget *panel, std::function<void()> changed);
    void Add(QLineEdit *field, TGet get, TTake take); ///< Refresh shows it
    void Refresh(); ///< shows what counts; what is being typed stays until something else changes its number

private:
    struct TNumber {
        QLineEdit *field;
        TGet get;
        TTake take;
        bool waits = false; ///< until it is allowed
        double known = 0;   ///< what counted when it was last shown or typed
    };
    void Typed(size_t index);
    static bool Take(TNumber &number);
    static void Show(TNumber &number);

    const std::function<void()> mChanged;
    std::vector<TNumber> mNumbers;
    int mTyped = -1;    ///< the one that is being typed
    double mBefore = 0; ///< what it was
    bool mIsTaking = false;
};
