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
/// After changes of voxels, which the volume has to know of also when no window shows it.
void RefreshVoxels(TImage3D &volume);
/// These two are for small changes, of which a loop makes many: the window follows once, before anybody looks
/// at it. That is the user, a member, a function that takes the object itself, or whoever comes after the run.
void RefreshLater(TImage &image);
void RefreshLater(TImage3D &volume); ///< whose voxels have changed
void RefreshWaiting();
/// Single voxels, of which a loop writes millions: the window follows after the run, as it does after changes of
/// pixels that only call ValuesChanged.
void VoxelChanged(TImage3D &volume);
void RefreshAfterRun();
/// Takes away selection, peaks and all else over a shown picture, whose pixels have got other places.
void DropDrawnObjects(const TImage &image);
/// Frees a window that the script has closed: the events that do it wait for the end of the run.
void FreeClosed(TWindow &window);
