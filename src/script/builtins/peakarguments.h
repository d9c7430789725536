#pragma once

#include "core/view.h"
#include "script/arguments.h"

// What the functions for peaks and lattices ask of their first argument.

/// An image without a window has neither peaks nor a lattice.
inline void RequireImage(TScriptArguments &arguments, const char *text)
{
    if (!arguments.InPlace(0).IsImage())
        throw TScriptException{text};
}

/// The image or graph window of the first argument, or none.
inline TView *WindowOf(TScriptArguments &arguments)
{
    TView *const view = arguments.View(0);
    return view && (view->Kind() == Code("iwnd") || view->IsGraph()) ? view : nullptr;
}
