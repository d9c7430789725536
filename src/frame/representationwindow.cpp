/*
 * Answers what the program asks of a window (is it changed, may it close, how is it saved and
 * titled) from the image that ShownImage() returns, which may be null. The flag
 * replacesImageWindow picks between two ways: with it, closing may ask and Save goes to the image;
 * without it, Save writes the result. ShowAs() exchanges one window for another on the same image,
 * and carries the tag, the flag and the drawn objects across the closing of the first.
 */
#include "frame/representationwindow.h"

#include "core/host.h"
#include "core/job.h"
#include "documents/curves.h"
#include "documents/image.h"
#include "frame/questions.h"

#include <QCloseEvent>

#include <utility>

bool TRepresentationWindow::IsModified()
{
    return ShownImage() && ShownImage()->IsModified();
}

void TRepresentationWindow::SetModified(bool isModified)
{
    if (ShownImage())
        ShownImage()->SetModified(isModified);
}

/// A transform can be made again, as in an image window.
bool TRepresentationWindow::LosesChanges()
{
    return replacesImageWindow && ShownImage() && ShownImage()->InRealSpace() && IsModified();
}

bool TRepresentationWindow::MaybeSave()
{
    // The image is dereferenced only after LosesChanges() has returned true, which it can't
    // without one.
    return !LosesChanges() || MayLoseImage(*ShownImage(), this);
}

void TRepresentationWindow::Dismiss()
{
    // Without the flag LosesChanges() is false, so MaybeSave() agrees without a question. It must
    // be cleared before close().
    replacesImageWindow = false;
    close();
}

void TRepresentationWindow::AssignWindowTag(int n)
{
    TWindow::AssignWindowTag(n);
    if (ShownImage())
        ShownImage()->windowTag = WindowTag();
}

QString TRepresentationWindow::DocumentName() const
{
    return !ShownImage() || ShownImage()->name.isEmpty() ? "Untitled" : ShownImage()->name;
}

void TRepresentationWindow::ImageRenamed()
{
    SetTitle(tagText + " : " + DocumentName());
}

void TRepresentationWindow::TakePlace(TImage &image)
{
    // An x of -1 leaves the window where it is; y isn't looked at.
    if (image.windowPosition.x() != -1)
        move(image.windowPosition);
    AssignWindowTag(image.windowTag);
    ImageRenamed();
}

void TRepresentationWindow::changeEvent(QEvent *event)
{
    // This event also comes when a window stops being active, hence the second test.
    if (event->type() == QEvent::ActivationChange && isActiveWindow() && ShownImage()) {
        if (kind != Code("iTbl")) // numbers look the same: it stays with the image beside them
            NotifyImageChanged(ShownImage(), false);
        DescribeSelected();
    }
    TWindow::changeEvent(event);
}

void TRepresentationWindow::closeEvent(QCloseEvent *event)
{
    // The base decides first: a close that is refused must leave the window tied to its image.
    TWindow::closeEvent(event);
    if (event->isAccepted())
        LetGo();
}

void TRepresentationWindow::doCommandDuplicate()
{
    if (!ShownImage())
        return;
    const auto copy = TRef<TImage>::Adopt(new TImage(*ShownImage()));
    copy->SetName("untitled");
    copy->Show();
}

void TRepresentationWindow::doCommandSave()
{
    if (replacesImageWindow && ShownImage())
        ShownImage()->Save();
    else
        SaveResult();
}

void TRepresentationWindow::doCommandSaveAs()
{
    if (replacesImageWindow && ShownImage())
        ShownImage()->SaveAs();
    else
        SaveResult();
}

/// What is drawn over line plots has its places along their samples, which an Argand plot in the
/// same kind of window doesn't show.
static TCode HomeOfObjects(const TWindow &window)
{
    // A window of this kind must show an image, as it is dereferenced here.
    const bool isArgandPlot = window.kind == Code("igrf") && IsShownAsArgandPlot(*window.ShownImage());
    return isArgandPlot ? Code("argn") : window.kind;
}

void ShowAs(TWindow &window, int displayType)
{
    const TRef<TImage> image(window.ShownImage());
    if (!image || !TJobGuard::MayStart()) // a job may work on the window, which closes
        return;
    const auto *const before = dynamic_cast<TRepresentationWindow *>(&window);
    // A window of another class counts as an image window. So image window, graph, table keeps the
    // flag true all along, while a graph opened by itself passes on false.
    const bool holdsChanges = !before || before->replacesImageWindow;
    auto drawn = std::move(window.drawnElsewhere);
    // This must come before SetDisplayType(), which could change the answer of HomeOfObjects(),
    // and before the window closes with its objects.
    drawn[HomeOfObjects(window)] = window.TakeOutObjects();
    image->windowTag = window.WindowTag();
    window.Dismiss();
    image->SetDisplayType(displayType);
    if (displayType == kComplexLines)
        image->complexDisplayMode = kShowModulusSquared;
    image->DropPicture();
    image->Show();
    auto *const after = dynamic_cast<TWindow *>(image->widget);
    if (!after)
        return;
    // Objects drawn over line plots lie under "igrf" while an Argand plot is shown, and are found
    // here when the lines return.
    if (const auto own = drawn.find(HomeOfObjects(*after)); own != drawn.end())
        after->TakeOver(*own->second);
    after->drawnElsewhere = std::move(drawn);
    if (auto *const other = dynamic_cast<TRepresentationWindow *>(after))
        other->replacesImageWindow = holdsChanges;
}
