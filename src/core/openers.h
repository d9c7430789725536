#pragma once

class TImage;
class TView;

/// Makes the window that shows an image; the window takes a reference. None when
/// it could not be made.
using TWindowOpener = TView *(*)(TImage *image);

/// Which window opens for which display type of an image (1 picture, 3 surface,
/// 4 lines, 5 table, 6 Argand plot, 7 complex lines). The program fills the table at start-up,
/// tests with what they need; without an entry an image has no window of that type.
void SetWindowOpener(int displayType, TWindowOpener opener);
TWindowOpener WindowOpenerFor(int displayType);
