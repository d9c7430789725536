#pragma once

#include "core/document.h"
#include "core/messages.h"
#include "documents/image.h"
#include "frame/imagetools.h"
#include "frame/window.h"

#include <QPointer>

class TLinkedSource;
class TVideoRecorder;

/// The document window of one image: a plain image, the section image of a volume
/// or an image of a stack. It holds a reference to what it shows, which for the
/// latter two keeps volume or stack alive; closing the window ends that reference
/// and nothing else.
///
/// Zoom, offsets and imageRect say the same: where the picture lies on the
/// canvas. Whoever changes zoom or offsets calls PlacePicture.
///
/// Two windows can be linked by 'Lfft': the window of a transform listens to its
/// source, which sends the transform of its selected region; or the source
/// listens to the transform, which sends back what its masks let through, and shows
/// that in the place of its own values. Both have one scale, whichever of them gets it.
///
/// Its menus run the rows of frame/commands.h on it.
class TImageWindow : public TWindow {
    Q_OBJECT

public:
    /// Takes a reference of its own, sizes itself to the image and shows itself.
    explicit TImageWindow(TImage *image);
    ~TImageWindow() override;

    // --- the image
    TImage *ShownImage() const override { return image.Get(); }
    /// Shows another image; display objects and selection stay.
    void SetShownImage(TImage *newImage) override;
    void ImageRenamed() override;
    void Redraw() override;
    void CalibrationChanged() override; ///< also the shape of the pixels, and that of a linked image
    bool IsModified() override;
    void SetModified(bool isModified) override;
    bool LosesChanges() override;
    bool MaybeSave() override;
    void Dismiss() override; ///< who else holds the image keeps it
    void Activate() override;

    // --- place and size
    void FitWindowToImage(); ///< within the screen
    void SetWindowRect(const IRect &rect);
    void ResetZoom() override { ShowAtZoom(1); } ///< one screen pixel for one image pixel
    /// With the corner of the picture in that of the window, which takes its size.
    void ShowAtZoom(double newZoom);
    void PlacePicture();       ///< imageRect follows zoom and offsets
    QRect GetViewRect() const override { return imageRect; }
    TMapping Mapping() const override { return image->MappingAt({xOffset, yOffset}, zoom); }

    // --- the image as the canvas shows it, without room beside it and handles, cut to even
    // width and height
    void RenderToImage(QImage &picture);
    QPixmap *RenderToPixmap() override;

    /// Every image of the stack into a movie; false when
    /// that did not begin.
    bool StartVideoRecorder(const QString &path);
    void FinishVideoRecorder(); ///< all images that are left, at once

    // --- tag, selection and annotations
    void AssignWindowTag(int n) override; ///< the image remembers it
    const DRect *GetSelectionRect() const; ///< none without a selection
    TAnnotation *GetAnnotation(int n) const; ///< 1 is the newest
    int CountAnnotations() const;

    // --- messages
    void RespondToMessage(TMessage *message) override;
    bool CanBeLinked() const override; ///< is not linked with a transform or its source
    void NotifySelectionChange(bool linkFollows = true); ///< to listeners and the linked transform
    void NotifySelectionGone(); ///< also ends the link
    void DropSelection() override;
    /// Shows what the masks over its transform let through, as long as both are open.
    void FollowMasksOf(TImageWindow &transform);
    /// From now on the window of a transform follows this one, and both have one scale.
    void SendTransformsTo(TImageWindow &follower);

    TRef<TImage> image; ///< never none; SetShownImage replaces it
    QRect imageRect;    ///< of the whole picture, on the canvas

public slots:
    void bringToFront() override;

    // --- clipboard and files
    void doCommandClear() override;
    void doCommandCut() override;
    void doCommandCopy() override;
    void doCommandPaste() override;
    void doCommandPasteInto() override;
    void doCommandDuplicate() override;
    void doCommandSave() override;
    void doCommandSaveAs() override;

    // --- menus about to show
    void on_actionFileMenuAboutToShow() override;
    void on_actionEditMenuAboutToShow() override;
    void on_actionCommandMenuAboutToShow() override;

protected:
    bool ReadOut(const QPointF &place) const override { return mTools.ReadOut(place, true); }
    void CanvasPaint(QPaintEvent *event) override;
    void DrawCanvas(QPainter *painter) override;
    void CanvasResize(QResizeEvent *event) override;
    void changeEvent(QEvent *event) override;
    void closeEvent(QCloseEvent *event) override;

    // Input
    void mousePressEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;
    void contextMenuEvent(QContextMenuEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void PinchTriggered(QPinchGesture *gesture) override;

    char TagLetter() const override { return 'A'; }
    QString DocumentName() const override;

private:
    QSize FirstSize();          ///< of the canvas; sets the zoom
    void OpenAt(const QSize &canvas);
    void SizeCanvas(const QSize &size);
    void FitPicture(const QSize &canvas);
    void ScreenFilled(); ///< or no longer
    void TakeUntitledNumber();
    void BecomeFront();
    static TImageWindow *LastActive(); ///< of those that are open
    void LetGoOfImage();

    void PickPeak3D(const QPoint &point);
    void Pan(const QPoint &delta);
    void ZoomCentre(double factor);
    void MergeFloatingImage();

    void SendMaskedInverse();
    void TakeTransform(TImage *transform, TObjectView *sender);
    void ShareScaleWith(TImageWindow &linked);
    void EndSharedScale();
    void TakeScaleOf(const TImage &linked);
    void EndFollowing();
    bool EndBrokenLink();
    bool IsFiltered() const; ///< shows what masks let through

    TImageTools mTools;
    QPoint mLastPoint;
    TDragStart mDragStart;
    bool mLeftDown = false, mRightDown = false, mDoubleClicked = false;
    std::unique_ptr<TVideoRecorder> mRecorder; ///< once a movie was recorded
    std::unique_ptr<TLinkedSource> mLinkedSource; ///< while it follows masks
    QPointer<TImageWindow> mLinked; ///< shows the transform of this image, or its source
    bool mTakesScale = false;       ///< of that one, at the moment
    QSize mLastSize; ///< of the canvas, for which the picture is in its place
    quint64 mActivation = 0; ///< counts when windows became the front one
    bool mClosesUnasked = false;
    bool mLetGo = false; ///< of the image, as a closed window has
};

/// Opens the window of an image, for core/openers.h.
TView *OpenImageWindow(TImage *image);
