#pragma once

class TImage;

// Values that operations get from dialogs and scripts. Each tells the user of one that it
// has no use for.

bool IsNumber(const char *what, double value); ///< and not infinite
bool IsAboveZero(const char *what, double value);
bool IsNotNegative(const char *what, double value);
bool AreInRealSpace(const TImage &first, const TImage &second);
