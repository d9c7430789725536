#pragma once

#include "core/codes.h"

#include <vector>

/// All codes that TTavroApplication::handleCommand knows, in order; each once.
std::vector<TCode> CommandCodes();
