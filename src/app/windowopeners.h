#pragma once

/// Tells images which window shows each display type (core/openers.h).
void FillWindowOpeners();
