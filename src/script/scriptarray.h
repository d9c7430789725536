#pragma once

#include "script/scriptvariable.h"

#include <deque>

/// The value of a variable declared with a count in brackets.
struct ScriptArray {
    /// Elements as a declaration of that type leaves them.
    ScriptArray(int count, int elementType);

    int Count() const { return int(items.size()); }
    bool IsComplex() const { return elementType == kComplexType; }

    std::deque<TScriptVariable> items; ///< addresses stay valid
    int elementType;
};
