#pragma once

class QAction;
class QContextMenuEvent;
class QMenu;
class TImage;

/// The menu of an image, at the mouse. In an image window it holds the window's
/// commands, with the parts of complex data in a submenu or, flat, among them.
/// False when no window shows the image.
bool RunImageMenu(TImage *image, QContextMenuEvent *event, bool flat);

/// Adds the parts of complex data that can be shown, the present one checked.
void AddPartsMenu(QMenu *menu, TImage *image);

/// Shows another part of complex data (TComplexDisplayMode) and tells who listens.
void ShowComplexPart(TImage *image, int part);

/// Whether the copied image is smaller than this one, so that it can be pasted into it.
bool IsPastableInto(const TImage &image);
