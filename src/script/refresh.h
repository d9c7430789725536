#pragma once

class TImage;
class TImage3D;
class TWindow;
struct TScriptVariable;

// How windows follow what a script does with their images.

/// After changes of an image or volume: when a window shows it, rebuilds its picture
/// and repaints the window.
void RefreshShown(TImage &image);
void RefreshShown(TImage3D &volume);
void RefreshObject(const TScriptVariable &value); ///< the same for any
/// For small changes, of which a loop makes many: the window follows with the next events, before anybody looks at
/// it. Single pixels and voxels, of which a loop writes millions, only call ValuesChanged, which waits for the end
/// of the run or its next question.
void RefreshSoon(TImage &image);
/// Takes away selection, peaks and all else over a shown picture, whose pixels have got other places.
void DropDrawnObjects(const TImage &image);
/// Frees a window that the script has closed: the events that do it wait for the end of the run.
void FreeClosed(TWindow &window);
