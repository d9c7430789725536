#pragma once

class TView;

/// The command for the stack that the view shows an image of: asks for the file, and records
/// the window while it shows one image after the other.
void SaveStackAsMovie(TView &view);
