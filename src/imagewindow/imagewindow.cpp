/*
 * Ties an image to its window through opening, exchange, activation, drawing and closing. The
 * constructor makes the window the view of its image, and LetGoOfImage undoes this and all other
 * ties once, whether closing or destruction comes first. Which window is in front is kept in
 * globals shared with the program; BecomeFront sets them together and counts activations, so that
 * a successor can be found when the front window goes. The screen and rendered pictures share
 * DrawCanvas.
 */
#include "imagewindow/imagewindow.h"

#include "core/host.h"
#include "core/lists.h"
#include "core/programstate.h"
#include "displayobjects/annotations.h"
#include "displayobjects/linetrace.h"
#include "displayobjects/selection.h"
#include "documents/image3d.h"
#include "documents/imagefunctions.h"
#include "documents/imagestack.h"
#include "fileformats/videorecorder.h"
#include "frame/printing.h"
#include "frame/questions.h"
#include "frame/windowlist.h"
#include "imagewindow/linkedsource.h"

#include <QCloseEvent>
#include <QPainter>
#include <QTimer>

#include <algorithm>
#include <utility>

TView *OpenImageWindow(TImage *image)
{
    return new TImageWindow(image);
}

TImageWindow::TImageWindow(TImage *newImage)
    : image(newImage),
      mTools(*this)
{
    kind = Code("iwnd");
    SetViewOf(*image, this);
    SetupMenuCallBacks();
    OpenAt(FirstSize());

    AssignWindowTag(image->windowTag);
    // Writes the title, so it must run before TakeUntitledNumber, which looks for "untitled" in
    // the title and appends to it. The other way round, the number would be overwritten.
    ImageRenamed();
    TakeUntitledNumber();

    show();
    bringToFront();
    Activate();
}

TImageWindow::~TImageWindow()
{
    LetGoOfImage();
}

/// Ends every tie to the image and to other windows. A closed window is deleted
/// later, perhaps only when a running script has ended; its image must be free by
/// then, and may already have another window.
void TImageWindow::LetGoOfImage()
{
    // Lets the work happen once: after a close, the destructor calls this again and returns here.
    if (std::exchange(mLetGo, true))
        return;
    mRecorder.reset(); // finishes its movie
    EndFollowing();
    // Sent while the window still has its image, which is replaced only at the end.
    Broadcast(Code("clos"), this);
    UnregisterAll();
    mTools.EndLink();

    // Frees the number for another untitled window; a negative one means that none was taken.
    if (untitledNumber >= 0)
        ImageUntitledNumbers.reset(untitledNumber);
    untitledNumber = -1;
    // mLetGo is already set, so LastActive passes over this window. Without another open one the
    // result is null.
    if (FrontImageWindow == this)
        FrontImageWindow = LastActive(); // a script goes on before the screen tells

    // What is drawn over the image refers to it.
    DropObjects();
    // Asked before the control forgets the image, as the answer is needed after that.
    const bool isControlled = ImageControlTellsOfViewOf(*image);
    ForgetImageControlImage(image.Get());
    if (isControlled && FrontImageWindow) // tables and profiles leave it there
        NotifyImageChanged(FrontImageWindow->image.Get(), false);
    // The image may be shown elsewhere by now, and the entry of another window must stay.
    if (image->widget == this)
        SetViewOf(*image, nullptr);
    // An empty image fills the place until the window is deleted, because other methods use the
    // pointer without a test.
    image = TRef<TImage>::Adopt(new TImage);
}

void TImageWindow::closeEvent(QCloseEvent *event)
{
    TWindow::closeEvent(event);
    // A refused close leaves the event unaccepted, and the window must then keep its image.
    if (event->isAccepted())
        LetGoOfImage();
}

void TImageWindow::SetShownImage(TImage *newImage)
{
    if (!newImage)
        return;
    const QSizeF oldSize = image->PictureSize();
    if (newImage != image.Get()) {
        EndFollowing();
        if (!image->InRealSpace()) // another transform has a scale of its own
            EndSharedScale();
        // The local reference keeps the old image alive until its view is cleared and the line
        // traces have been turned to the new one.
        const TRef<TImage> oldImage = std::exchange(image, TRef<TImage>(newImage));
        if (oldImage->widget == this)
            SetViewOf(*oldImage, nullptr);
        if (displayObjects) {
            // Line traces hold pointers of their own to the image, which would otherwise still
            // lead to the old one.
            for (TObject *object : *displayObjects)
                if (object->GetType() == Code("trac"))
                    object->ownerObject = static_cast<TLineTrace *>(object)->image = newImage;
        }
    }
    SetViewOf(*newImage, this);
    if (image->PictureSize() != oldSize)
        FitWindowToImage();
    else
        PlacePicture();
}

void TImageWindow::Redraw()
{
    if (EndBrokenLink())
        return;
    if (image->frameChanged)
        FitWindowToImage();
    Broadcast(Code("chIM"), image.Get());
    TWindow::Redraw();
    if (image->InRealSpace()) {
        mTools.SendTransform();
        if (mLinked)
            mLinked->TakeScaleOf(*image);
    }
}

bool TImageWindow::IsModified()
{
    return image->IsModified();
}

void TImageWindow::SetModified(bool isModified)
{
    image->SetModified(isModified);
}

/// A transform can be made again.
bool TImageWindow::LosesChanges()
{
    return image->InRealSpace() && (mLinkedSource ? mLinkedSource->LosesChanges() : IsModified());
}

// Tells whether the window may close, going from the reasons that need no question to the question
// itself.
bool TImageWindow::MaybeSave()
{
    if (mClosesUnasked)
        return true;
    // With Alt held nothing is asked, but only the front window may go; the others stay open. A
    // close by the system takes no notice of the key.
    if (!IsClosedBySystem() && (altDown || IsAltKeyDown()))
        return FrontWindow == this;
    if (!LosesChanges())
        return true;
    if (mLinkedSource) {
        // What is offered to be saved are the image's own values.
        mLinkedSource->ShowOwn();
        image->ShowNewValues();
    }

    if (MayLoseImage(*image, this))
        return true;
    // The window stays open, so the masked values that were replaced by the image's own above are
    // requested again.
    if (mLinkedSource && mLinked)
        mLinked->SendMaskedInverse();
    return false;
}

void TImageWindow::Dismiss()
{
    mClosesUnasked = true;
    close();
}

TImageWindow *TImageWindow::LastActive()
{
    TImageWindow *last = nullptr;
    for (TWindow *const listed : WindowList) {
        auto *const window = dynamic_cast<TImageWindow *>(listed);
        // The latest activation wins: of windows with 3, 7 and 5 the second is returned. One that
        // was never in front has 0 and can't pass the strict comparison.
        if (window && !window->mLetGo && window->mActivation > (last ? last->mActivation : 0))
            last = window;
    }
    return last;
}

void TImageWindow::BecomeFront()
{
    static quint64 activations = 0;
    // Raised before it is stored, so the first activation is 1 and 0 stays the mark of a window
    // that never was in front.
    mActivation = ++activations;
    FrontWindow = this;
    FrontImageWindow = this;
    FrontGraphWindow = nullptr;
}

void TImageWindow::bringToFront()
{
    TWindow::bringToFront();
    BecomeFront();
}

void TImageWindow::Activate()
{
    setFocus();
    BecomeFront();
    NotifyImageChanged(image.Get(), false);
    currentObject = displayObjects ? displayObjects->FindSelected() : nullptr;
    DescribeSelected();
}

void TImageWindow::changeEvent(QEvent *event)
{
    if (event->type() == QEvent::ActivationChange && isActiveWindow()) {
        BecomeFront();
        NotifyImageChanged(image.Get(), false);
        DescribeSelected();
    }
    // Copied before the base class handles the event, so that a change made there can be noticed.
    const bool wasMaximized = maximized, wasFullScreen = fullScreen;
    TWindow::changeEvent(event);
    if (wasMaximized != maximized || wasFullScreen != fullScreen)
        ScreenFilled();
}

// --- tag and title

QString TImageWindow::DocumentName() const
{
    return ShownName(*image);
}

void TImageWindow::ImageRenamed()
{
    SetTitle(tagText + " : " + DocumentName());
    if (FrontWindow == this)
        DescribeSelected();
}

void TImageWindow::AssignWindowTag(int n)
{
    TWindow::AssignWindowTag(n);
    image->windowTag = WindowTag();
}

/// Tells untitled windows apart. The first one has the number 0, which isn't shown.
void TImageWindow::TakeUntitledNumber()
{
    if (!windowTitle().contains("untitled", Qt::CaseInsensitive))
        return;
    // The lowest free number is taken, so one given back is used again: with 0 and 2 in use, the
    // window gets 1 and its title ends in " 1". If all are in use, the title stays as it is.
    for (int number = 0; number < int(ImageUntitledNumbers.size()); ++number) {
        if (ImageUntitledNumbers[number])
            continue;
        ImageUntitledNumbers.set(number);
        untitledNumber = number;
        if (number > 0)
            SetTitle(windowTitle() + ' ' + QString::number(number));
        return;
    }
}

// --- drawing

void TImageWindow::CanvasPaint(QPaintEvent *)
{
    QPainter painter(Widget());
    // Drawing goes ahead at the old place. Fitting waits for the event loop, so that the widget
    // isn't resized within its own paint event.
    DrawCanvas(&painter);
    // The image has changed its size without telling the window.
    if (image->frameChanged)
        QTimer::singleShot(0, this, &TImageWindow::FitWindowToImage);
}

void TImageWindow::DrawCanvas(QPainter *painter)
{
    // Drawn from back to front: the image, the display objects, then the selection over both.
    image->DrawImage(painter, image->GetDisplayFrame(), image->PlaceAt({xOffset, yOffset}, zoom), false);
    image->SetBounds(imageRect);
    DrawDisplayObjects(painter);
    if (selection)
        selection->Draw(painter);
}

void TImageWindow::RenderToImage(QImage &picture)
{
    const QRect part = imageRect.intersected({QPoint(0, 0), CanvasSize()});
    // Clearing the lowest bit makes sizes even, 301 becoming 300. The minimum of 2 gives a valid
    // picture even when nothing of the image is on the canvas.
    picture = QImage(std::max(part.width() & ~1, 2), std::max(part.height() & ~1, 2), QImage::Format_RGB32);
    picture.fill(palette().color(QPalette::Window));
    QPainter painter(&picture);
    // Moves the visible part to the corner of the picture: if it starts at (40, 25), everything is
    // drawn 40 pixels further left and 25 higher.
    painter.translate(-part.topLeft());
    // Has to live until DrawCanvas is done, as the handles are left out only during its lifetime.
    const TWithoutHandles objects(this);
    DrawCanvas(&painter);
}

QPixmap *TImageWindow::RenderToPixmap()
{
    QImage picture;
    RenderToImage(picture);
    // The caller owns the new pixmap.
    return new QPixmap(QPixmap::fromImage(picture));
}

// --- display objects

const DRect *TImageWindow::GetSelectionRect() const
{
    // Points into the selection itself, so it is valid no longer than that.
    return selection ? &selection->imageRect : nullptr;
}

TAnnotation *TImageWindow::GetAnnotation(int n) const
{
    if (!displayObjects || n < 1)
        return nullptr;
    // Callers count from 1, the search from 0.
    return static_cast<TAnnotation *>(displayObjects->FindOfType(Code("anot"), n - 1));
}

int TImageWindow::CountAnnotations() const
{
    if (!displayObjects)
        return 0;
    return int(std::count_if(displayObjects->begin(), displayObjects->end(),
                             [](TObject *object) { return object->GetType() == Code("anot"); }));
}
