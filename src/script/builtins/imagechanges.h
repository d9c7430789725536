#pragma once

#include "script/arguments.h"

#include <functional>

// Functions that run an operation on their first argument. What it refuses it tells in a
// box, and the run goes on.

/// On a copy, which is the result; a value without an image when it was refused. Functions
/// for pictures give their name, and end the run for an image of one row.
void GiveChanged(TScriptArguments &arguments, const char *wrongType, const char *forPictures,
                 const std::function<void(TImage &)> &operation);

/// On the variable's own image, whose window follows.
void ChangeInPlace(TScriptArguments &arguments, const char *wrongType, const char *forPictures,
                   const std::function<void(TImage &)> &operation);
