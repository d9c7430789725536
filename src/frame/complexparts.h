#pragma once

class QMenu;
class TImage;

/// Adds the parts of complex data that can be shown, the present one checked.
void AddPartsMenu(QMenu *menu, TImage *image);

/// Shows another part (TComplexDisplayMode) at once.
void ShowComplexPart(TImage *image, int part);
