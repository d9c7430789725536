#pragma once

#include "core/document.h"
#include "documents/image.h"
#include "frame/drawingarea.h"
#include "frame/gestures.h"
#include "frame/imagetools.h"

#include <functional>
#include <vector>

class TImage3D;

/// The view of an image that dialogs and analysis windows embed: all tools of the
/// palette, zoom, display objects, a selection. It holds references to what it
/// shows. The window around it switches zoom and mask tools on (see TDrawingArea)
/// and may derive a view of its own, whose handlers replace the ones here.
///
/// An image has one view, so give this one images without a window: a copy of one that
/// has its own. Show and InvalidateDisplay, called on an image that is shown here, would
/// take the window around the pane for that of the image.
///
/// Its listeners hear 'chsl' when the selection has changed, 'Lfft' with the
/// transform of the selected region, 'chIM' when the image is shown with other values,
/// and 'draw' when the picture moves: views that listen to each other's 'draw' move together.
class TImageWidget : public TDrawingArea {
    Q_OBJECT

public:
    explicit TImageWidget(QWidget *parent);
    ~TImageWidget() override;

    /// None empties the view. The picture fits the view, but between images of an
    /// array its place stays.
    void SetImage(TImage *newImage);
    void SetImage3D(TImage3D *volume); ///< its current section; none empties the view
    /// Shows the first one. SetImage changes to another, a double click with Alt
    /// opens them all as a stack.
    void SetImageArray(std::vector<TRef<TImage>> newImages);
    TImage *ShownImage() const override { return image.Get(); }
    void SetShownImage(TImage *newImage) override { SetImage(newImage); }
    void Redraw() override;
    void SetView(float x, float y, float newZoom); ///< offsets and zoom of a linked view
    void ZoomToSelection(); ///< with 100 pixels around it
    void ResetZoom() override; ///< fits the picture
    QRect GetViewRect() const override { return imageRect; }
    TMapping Mapping() const override;

    void DropSelection() override;

    void RespondToMessage(TMessage *message) override;

    TRef<TImage> image; ///< shown; none while the view is empty
    std::vector<TRef<TImage>> images;
    QRect imageRect; ///< of the whole picture, in the widget
    bool panAllowed = true;
    /// Asked before a double click opens the image in a window; true when handled.
    std::function<bool(TImageWidget *view)> doubleClickHook;

protected:
    void paintEvent(QPaintEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;
    void focusInEvent(QFocusEvent *event) override; ///< also from the click that activates the window
    void keyPressEvent(QKeyEvent *event) override;
    void contextMenuEvent(QContextMenuEvent *event) override;
    void PinchTriggered(QPinchGesture *gesture) override;

    bool ReadOut(const QPointF &place) const override;
    void PlacePicture(bool tell = true); ///< imageRect follows zoom and offsets; 'draw'
    void NotifySelectionChange();

    TDragStart mDragStart;

private:
    void Replace(TImage *newImage);
    void Fit();
    void Pan(const QPoint &delta);
    void OpenInWindow(bool all);

    TImageTools mTools;
    /// A press with Alt edits an object when it was a click, and otherwise moves the picture:
    /// which of them, only what follows tells.
    enum class TAltDrag { kNone, kWaits, kPans } mAltDrag = TAltDrag::kNone;
};
