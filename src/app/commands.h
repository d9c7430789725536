#pragma once

#include "core/codes.h"

#include <vector>

/// All codes that TTavroApplication::handleCommand knows.
std::vector<TCode> CommandCodes();
