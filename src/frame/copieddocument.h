#pragma once

#include "core/document.h"

class TImage3D;
class TImageStack;
class TObject;

// Images, volumes and whole stacks on the clipboard, which every window can paste.

/// A stack for the clipboard. In all else it is its shown image, as others paste it.
TObject *NewCopiedStack(TRef<TImageStack> stack);

// Each opens a copy, without a name, in a window of its own.
void ShowCopy(TImageStack &stack);
void ShowCopy(const TImage3D &volume);
/// The same for what was copied. False when that is no image.
bool ShowCopiedDocument();
