#pragma once

#include "script/arguments.h"

#include <functional>

// Functions that run an operation on their first argument. When it refuses they fail.

/// On a copy, which is the result. Functions for pictures give their name, and fail for an image
/// of one row.
void GiveChanged(TScriptArguments &arguments, const char *wrongType, const char *forPictures,
                 const std::function<void(TImage &)> &operation);

/// On the variable's own image, whose window follows.
void ChangeInPlace(TScriptArguments &arguments, const char *wrongType, const char *forPictures,
                   const std::function<void(TImage &)> &operation);
