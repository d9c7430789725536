#pragma once

#include "script/scriptvariable.h"

#include <QSize>

/// What an expression is computed for. Formulas take its size, random() its kind too, from
/// the variables in interpreter.h. Afterwards those of the expression around it count again.
class TExpressionTarget {
public:
    /// The variable that is being assigned to, or a part of another type: a pixel is a number.
    /// Without an object yet, as an image that is being declared, it leaves the size as it is.
    TExpressionTarget(const TScriptVariable &target, int type);
    ~TExpressionTarget();
    TExpressionTarget(const TExpressionTarget &) = delete;
    TExpressionTarget &operator=(const TExpressionTarget &) = delete;

private:
    const int mType;
    const QSize mSize;
    const int mDepth;
    const bool mIsComplex, mHasSize;
    const int mRemembered;
};

/// An image, volume or stack that was declared or assigned: formulas that are computed for
/// nothing with a size take this one. Other values change nothing.
void RememberSize(const TScriptVariable &variable);
/// The same behind a call that has taken the variable: it may have a new object, or the
/// remembered one another size.
void RememberChangedSize(const TScriptVariable &variable, const TScriptVariable &before);
void ForgetSizes();
