#pragma once

#include "documents/image.h"

/// Ends the run when a save has failed, of which the user has been told.
void CheckSaved(TSaveResult result);
