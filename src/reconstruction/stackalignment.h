#pragma once

class TImageStack;

/// Lays each image of a stack onto the one before. A stack in memory changes as a whole or, when the user
/// stops it, not at all; that of one on disk goes into a new file. A focus difference (Å) between the images
/// counts for phase correlation. False after a message, or when stopped.
bool AlignStack(TImageStack &stack, int method, float cutoff, float focusDifference = 0, float kV = 300);
