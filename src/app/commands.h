#pragma once

#include "core/codes.h"

#include <vector>

/// All codes that TTavroApplication::handleCommand knows, in order; each once. Codes are for
/// callers from outside: the program itself finds its commands by their names.
std::vector<TCode> CommandCodes();
