#include "imagewindow/imagewindow.h"

#include "core/clipboard.h"
#include "core/host.h"
#include "core/lists.h"
#include "core/numbers.h"
#include "displayobjects/line.h"
#include "displayobjects/selection.h"
#include "documents/image3d.h"
#include "documents/imagestack.h"
#include "frame/commands.h"
#include "frame/copieddocument.h"
#include "frame/questions.h"
#include "imagewindow/linkedsource.h"

#include <algorithm>

namespace {

/// A pasted image that floats over the image of its window. It keeps its place there
/// when the window zooms.
class TFloatingImage : public TImage {
public:
    TFloatingImage(const TImage &source, const DPoint &corner)
        : TImage(source), mPlace(corner.y, corner.x, corner.y + height, corner.x + width)
    {
    }
    TObject *Clone() override
    {
        auto *const copy = new TFloatingImage(*this, DPoint(mPlace.left, mPlace.top));
        copy->mPlace = mPlace;
        copy->name = name;
        return copy;
    }
    void Draw(QPainter *painter) override
    {
        FollowView();
        TImage::Draw(painter);
    }
    void MoveBy(int dx, int dy) override
    {
        FollowView();
        TImage::MoveBy(dx, dy);
        KeepPlace();
    }
    bool MouseMove(QMouseEvent *event, int tool) override
    {
        const bool handled = TImage::MouseMove(event, tool);
        KeepPlace();
        return handled;
    }

private:
    void FollowView()
    {
        if (!widget) // in the clipboard
            return;
        DRect place = mPlace;
        widget->ImageToScreen(place);
        bounds = place.ToRectF().toRect();
    }
    void KeepPlace()
    {
        const QRectF onScreen(bounds);
        mPlace = DRect(onScreen.top(), onScreen.left(), onScreen.bottom(), onScreen.right());
        widget->ScreenToImage(mPlace);
    }

    DRect mPlace; ///< pixels of the image below
};

std::vector<TObject *> SelectedObjects(const TWindow &window)
{
    std::vector<TObject *> selected;
    if (window.displayObjects)
        std::copy_if(window.displayObjects->begin(), window.displayObjects->end(),
                     std::back_inserter(selected), [](TObject *object) { return object->IsSelected(); });
    return selected;
}

/// A copy leaves its original, to the other side where the picture ends, and goes on while
/// it hides another line.
void StepAside(TObject *copy, int distance, const TDisplayObjectList &objects)
{
    auto *const line = dynamic_cast<TLine *>(copy);
    if (!line)
        return copy->MoveBy(distance, distance);
    const auto isHidden = [line](TObject *object) {
        const auto *const other = dynamic_cast<TLine *>(object);
        return other && other != line && other->imageStart == line->imageStart && other->imageEnd == line->imageEnd;
    };
    QPoint ways[] = {{distance, 0}, {0, distance}};
    int left = objects.Count();
    do {
        for (QPoint &way : ways) {
            const DPoint before = line->imageStart;
            line->MoveBy(way.x(), way.y());
            if (line->imageStart == before) {
                way = -way;
                line->MoveBy(way.x(), way.y());
            }
        }
    } while (--left > 0 && std::any_of(objects.begin(), objects.end(), isHidden));
}

/// The stack that the window shows an image of, or none when it is on disk.
TImageStack *StackInMemory(const TImage &image)
{
    TImageStack *const stack = StackOf(image);
    return stack && !stack->fileBacked ? stack : nullptr;
}

/// A new object for the clipboard: what the window shows, cut to the selection. None when
/// nothing of it is selected.
TObject *CopyForClipboard(const TImageWindow &window, bool whole)
{
    if (!whole)
        return CopySelected(window, true).Take();
    const std::optional<IRect> rect = SelectedRect(window);
    if (rect && rect->ToRect().isEmpty())
        return nullptr;
    if (const TImage3D *const volume = VolumeOf(*window.image))
        return rect ? new TImage3D(*volume, *rect) : new TImage3D(*volume);
    TImageStack &stack = *StackInMemory(*window.image);
    return NewCopiedStack(TRef<TImageStack>::Adopt(new TImageStack(stack, rect ? &*rect : nullptr)));
}

/// Puts the selected ones on the clipboard; false when there are none.
bool CopyObjects(TImageWindow &window)
{
    const std::vector<TObject *> objects = SelectedObjects(window);
    if (objects.empty())
        return false;
    ResetClipboard();
    for (TObject *object : objects) {
        TObject *const copy = object->Clone();
        copy->SetSelected(false);
        copy->SetWidget(&window); // for their picture
        InternalClipboard.Append(copy);
    }
    SyncSystemClipboard();
    for (TObject *copy : InternalClipboard)
        copy->SetWidget(nullptr);
    return true;
}

/// Or the selected part of it; false when the user cancels.
bool CopyImage(TImageWindow &window)
{
    bool whole = VolumeOf(*window.image) || StackInMemory(*window.image);
    if (whole) {
        TCopyImageStackOptionDialog dialog(&window);
        if (!RunDialog(dialog))
            return false;
        whole = dialog.CopyWholeStack();
    }
    if (TObject *const copy = CopyForClipboard(window, whole)) {
        SetClipboardObject(copy);
        SyncSystemClipboard(whole ? CopySelected(window, false).Get() : nullptr);
    }
    return true;
}

/// What floats over the image looks like a part of it.
void MentionFloatingImages(const TImageWindow &window, TSaveResult result)
{
    if (result == TSaveResult::kWritten && window.displayObjects && window.displayObjects->ContainsType(Code("imag")))
        ShowNotice("The pasted image floats over this one and is not in the file.\n"
                   "To save it too, choose Merge from its context menu first.");
}

} // namespace

void TImageWindow::doCommandClear()
{
    if (selection)
        DropSelection();
    else
        DeleteSelectedObjects();
    DescribeSelected();
}

/// What goes can be pasted again.
void TImageWindow::doCommandCut()
{
    if (selection && !CopyImage(*this))
        return;
    if (!selection)
        CopyObjects(*this);
    doCommandClear();
}

void TImageWindow::doCommandCopy()
{
    if (!CopyObjects(*this))
        CopyImage(*this);
}

void TImageWindow::doCommandPaste()
{
    if (ShowCopiedDocument())
        return;
    DeselectEverything();
    for (TObject *object : InternalClipboard) {
        TObject *const copy = object->Clone();
        mTools.AddCopy(copy);
        if (copy->GetType() != Code("latt") && copy->GetType() != Code("pkLs"))
            StepAside(copy, 20, *displayObjects);
        currentObject = copy;
    }
    Widget()->update();
}

void TImageWindow::doCommandPasteInto()
{
    auto *const copied = dynamic_cast<TImage *>(InternalClipboard.OldestItem());
    if (!copied || copied->GetType() != Code("imag"))
        return;
    // In the upper left corner of what can be seen of the picture.
    const DPoint seen = Mapping().OfEdges().ToImage(DPoint(0, 0));
    const DPoint corner(RoundToInt(std::max(seen.x, 0.0)), RoundToInt(std::max(seen.y, 0.0)));
    DeselectEverything();
    auto *const floating = new TFloatingImage(*copied, corner);
    floating->name = "untitled";
    floating->SetDisplayRangeMode(0);
    mTools.AddCopy(floating);
    currentObject = floating;
    Widget()->update();
}

void TImageWindow::doCommandDuplicate()
{
    const std::vector<TObject *> objects = SelectedObjects(*this);
    for (TObject *object : objects) {
        TObject *const copy = object->Clone();
        object->SetSelected(false);
        mTools.AddCopy(copy);
        StepAside(copy, 10, *displayObjects);
    }
    if (!objects.empty()) {
        Widget()->update();
        return;
    }
    if (!selection) {
        if (TImageStack *const stack = StackInMemory(*image))
            return ShowCopy(*stack);
        if (const TImage3D *const volume = VolumeOf(*image))
            return ShowCopy(*volume);
    }
    if (const TRef<TImage> copy = CopySelected(*this, true)) {
        if (selection)
            copy->SetName(image->name);
        copy->Show();
    }
}

// The image tells the user when it can't be written, and stays modified then.

void TImageWindow::doCommandSave()
{
    EndBrokenLink();
    MentionFloatingImages(*this, IsFiltered() ? mLinkedSource->Save() : image->Save());
}

void TImageWindow::doCommandSaveAs()
{
    EndBrokenLink();
    MentionFloatingImages(*this, IsFiltered() ? mLinkedSource->SaveAs() : image->SaveAs());
}
