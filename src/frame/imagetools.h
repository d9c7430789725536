#pragma once

#include "frame/gestures.h"

#include <QPoint>

class QMouseEvent;
class QPointF;
class QRectF;
class TObject;
class TObjectView;

/// What a tool or a key has changed in the view.
enum class TToolChange {
    kNothing,
    kObjects,       ///< display objects
    kSelection,     ///< the selection was made, moved or sized
    kSelectionGone, ///< the selection was deleted
};

/// The tools of the palette over the picture of an image, for the two views that show one:
/// the image window and the embeddable view. Each holds its tools, which work on what the
/// view holds, and calls them from its event handlers; telling others is left to the view.
class TImageTools {
public:
    explicit TImageTools(TObjectView &view) : mView(view) {}

    // --- pointer tool
    /// Selects what lies under the pointer and hands it the press: a display
    /// object, which becomes the hit object, or the selection.
    void PointerPress(QMouseEvent *event);
    /// Moves what the press has found; with Alt, a copy of the object. Nothing
    /// when the press has found nothing: then the view may pan.
    TToolChange PointerDrag(QMouseEvent *event, const QPoint &delta);
    TToolChange PointerRelease(QMouseEvent *event);
    /// A right click: the object under the pointer becomes the current one, which has the
    /// menu. Without one there it stays.
    void PickForMenu(const QPoint &point);

    // --- tools that make an object, which is the hit object until the release
    void Press(QMouseEvent *event, int tool);
    bool Drag(QMouseEvent *event, int tool); ///< true when something follows the mouse
    TToolChange Release(QMouseEvent *event, int tool);
    bool ClosePolygon(); ///< an open one; back to the pointer

    /// Adds a copy of an object, perhaps from another view, and selects it.
    void AddCopy(TObject *copy);

    // --- keys: deleting, and arrows that move what is selected
    TToolChange KeyPress(int key);

    // --- the place of the picture
    /// Enlarges the picture; what lies under the point stays there. The zoom
    /// keeps within limits that leave something to see.
    void ZoomAt(const QPoint &point, double factor);
    /// By how much the wheel enlarges. Less than one percent waits for further steps.
    double WheelFactor(int turn) { return mWheel.Zoom(turn); }
    void ZoomTo(const QRectF &rect); ///< a part of the view, which then fills it
    /// The zoom tool: to the rectangle that was drawn, else a step.
    void ZoomRelease(QMouseEvent *event);

    // --- the linked transform, when somebody listens for it
    void SendTransform() const; ///< of the selected region, or of the whole image
    void EndLink() const;

    /// Of the view; see TObjectView::ShowReadOut.
    void ShowReadOut(const QMouseEvent *event) const;
    /// Tells the Info window the value at a place. Complex values of real space are told
    /// by the part that is shown, or as modulus and phase. False beside the picture.
    bool ReadOut(const QPointF &place, bool shownPart) const;

private:
    void AddCurrent(TObject *object); ///< selected, and the one that a drag goes to
    void BeginSelection(const QPoint &point, int tool);
    void PressPolygon(QMouseEvent *event);
    void BeginLattice(const QPointF &point);
    void BeginMask(int tool);
    void DragCopy(QMouseEvent *event, const QPoint &start);
    /// Under a pixel of the screen, also outside the image.
    QPoint ImagePixel(const QPointF &point) const;
    TToolChange ReleaseLine();
    TToolChange ReleaseTrace();
    TToolChange ReleaseSelection(QMouseEvent *event, int tool);

    TObjectView &mView;
    QPoint mPressPoint;
    TWheelSteps mWheel{14};
    bool mHadSelection = false; ///< before a selection tool drew one
};
