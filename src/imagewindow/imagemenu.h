#pragma once

class QContextMenuEvent;
class TImage;

/// The menu of an image, at the mouse. In an image window it holds the window's
/// commands, with the parts of complex data in a submenu or, flat, among them.
/// False when no window shows the image.
bool RunImageMenu(TImage *image, QContextMenuEvent *event, bool flat);

/// Whether the copied image is smaller than this one, so that it can be pasted into it.
bool IsPastableInto(const TImage &image);
