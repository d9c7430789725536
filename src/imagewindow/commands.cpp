/*
 * Carries a command by name from an image window to a result. RunCommand looks the name up in the
 * table, and RunImageCommand picks the way by what is shown: a volume, a stack in memory, a stack
 * on disk or one image. Apart from a whole stack on disk, which is handed over itself, each way
 * makes a copy, runs the operation on it, then names and shows it. SelectedRect and CopySelected
 * settle which part is copied.
 */
#include "imagewindow/commands.h"

#include "core/host.h"
#include "displayobjects/selection.h"
#include "documents/image3d.h"
#include "documents/imagestack.h"
#include "imagewindow/imagewindow.h"
#include "volumes/processmodedialog.h"
#include "volumes/stackmaps.h"

#include <algorithm>
#include <new>

namespace {

/// An image that was real before its transform becomes real again. Stacks always do.
void TransformBack(TImage &image)
{
    image.IFFT(image.GetType() != Code("stkI") && !image.returnsToReal);
}

void TransformInCosineWindow(TImage &image)
{
    image.Mask(0, 0, 0);
    image.FFT();
}

void TransformInHanningWindow(TImage &image)
{
    image.Mask(1, 0, 0);
    image.FFT();
}

// A row without an operation for volumes does nothing on a section of one, unless it has
// kSectionAsImage. The power spectrum is such a row.
const TImageCommand kImageCommands[] = {
    {"doCommandFFT", "Fourier Transform of ", "FFT", &TImage::FFT, &TImage3D::FFT, kBlankOutside},
    {"doCommandIFFT", "Inverse Fourier Transform of ", "IFFT", TransformBack,
     [](TImage3D &volume) { volume.IFFT(false); }},
    {"doPowerSpectrum", "Power Spectrum of ", "PowerSpectrum", &TImage::MakePowerSpectrum},
    {"doCircular_Masked_FFT", "Circular Masked FFT of ", "CircularFFT", TransformInCosineWindow, nullptr,
     kShownImageOnDisk},
    {"doHanning_Masked_FFT", "Hanning Masked FFT of ", "HanningFFT", TransformInHanningWindow},
};

// --- the copies that a command works on

/// The part that was cut out of a transform is a picture of it. For an operation it is a
/// transform again, with the zero frequency in its middle.
void TakeAsTransform(TImage &part)
{
    part.array.ShiftQuadrants();
    part.realSpace = false;
}

void RunOnImage(const TImageWindow &window, const TImageCommand &command, const QString &title)
{
    const bool whole = command.options & kWholeImage;
    const TRef<TImage> result = whole ? TRef<TImage>::Adopt(new TImage(*window.image))
                                      : CopySelected(window, command.options & kBlankOutside);
    // CopySelected gives none for a selection that misses the image, and then no window opens.
    if (!result)
        return;
    // True for a part cut from a transform, which comes out real though its source is not. It has
    // to become a transform before the operation sees it.
    if (result->realSpace && !window.image->realSpace)
        TakeAsTransform(*result);
    command.onImage(*result);
    result->SetName(title);
    result->Show();
}

void RunOnStackInMemory(const TImageWindow &window, TImageStack &source, const TImageCommand &command,
                        const QString &title)
{
    const std::optional<IRect> rect = command.options & kWholeImage ? std::nullopt : SelectedRect(window);
    // No rectangle at all means whole images; an empty one means that there is nothing to do.
    if (rect && rect->ToRect().isEmpty())
        return;
    const auto result = TRef<TImageStack>::Adopt(new TImageStack(source, rect ? &*rect : nullptr));
    // Settled before the run, because TakeAsTransform clears realSpace: asked image by image, the
    // answer would change once currentImage had its turn.
    const bool ofTransforms = result->currentImage->realSpace && !window.image->realSpace;
    RunOnStack(*result, command.label, [&](TImage &image) {
        if (ofTransforms)
            TakeAsTransform(image);
        command.onImage(image);
    });
    result->SetName(title);
    result->Show();
}

void RunOnVolume(const TImageWindow &window, const TImage3D &source, const TImageCommand &command,
                 const QString &title)
{
    const std::optional<IRect> rect = command.options & kPartOfVolume ? SelectedRect(window) : std::nullopt;
    const auto result = TRef<TImage3D>::Adopt(rect ? new TImage3D(source, *rect) : new TImage3D(source));
    command.onVolume(*result);
    result->SetTitle(title);
    result->Show();
}

} // namespace

std::optional<IRect> SelectedRect(const TImageWindow &window)
{
    if (!window.selection)
        return {};
    const IRect rect = window.selection->imageRect.ToIRect();
    // Cuts the selection at the edges: in an image 40 wide, one from -10 to 50 becomes 0 to 40.
    // One from 50 to 60 becomes 50 to 40, which counts as empty, so callers test for that before
    // they copy.
    return IRect(std::max(rect.left, 0), std::max(rect.top, 0), std::min(rect.right, window.image->width),
                 std::min(rect.bottom, window.image->height));
}

TRef<TImage> CopySelected(const TImageWindow &window, bool blankOutside)
{
    const std::optional<IRect> rect = SelectedRect(window);
    if (!rect)
        return TRef<TImage>::Adopt(new TImage(*window.image));
    if (rect->ToRect().isEmpty())
        return {};
    const auto part = TRef<TImage>::Adopt(new TImage(*window.image, *rect));
    TSelection *const selection = window.selection.get();
    // The rectangle around an ellipse or polygon also holds pixels outside the shape. Selections
    // of other kinds stay as they were cut.
    if (blankOutside && (selection->GetType() == Code("osel") || selection->GetType() == Code("psel")))
        part->ClearOutsideSelection(selection);
    return part;
}

void RunImageCommand(TImageWindow &window, const TImageCommand &command)
{
    const QString title = command.title + window.image->name;
    if (const auto *section = dynamic_cast<TSectionImage *>(window.image.Get())) {
        // An operation for volumes takes precedence over kSectionAsImage, which lets the section
        // go on to RunOnImage at the end.
        if (command.onVolume)
            return RunOnVolume(window, *section->volume, command, title);
        if (!(command.options & kSectionAsImage))
            return;
    }
    if (const auto *member = dynamic_cast<TStackImage *>(window.image.Get()); member && member->stack) {
        if (!member->stack->fileBacked)
            return RunOnStackInMemory(window, *member->stack, command, title);
        // The user is asked only where the command allows all images, and the dialog puts the
        // answer into wholeStack. Cancelling it ends the command; the shown image alone goes on to
        // RunOnImage.
        bool wholeStack = !(command.options & kShownImageOnDisk);
        if (wholeStack && !AskImagestackProcessMode(wholeStack, &window))
            return;
        if (wholeStack)
            return RunOnStack(*member->stack, command.label, command.onImage);
    }
    RunOnImage(window, command, title);
}

const TImageCommand *FindImageCommand(const QByteArray &name)
{
    const auto *const end = std::end(kImageCommands);
    const auto *const found = std::find_if(
        kImageCommands, end, [&](const TImageCommand &command) { return name == command.name; });
    return found == end ? nullptr : found;
}

bool TImageWindow::HasCommand(const QByteArray &name) const
{
    return FindImageCommand(name) || TWindow::HasCommand(name);
}

bool TImageWindow::RunCommand(const QByteArray &name)
try {
    // The table is asked first, so a name that TWindow knows too runs from here.
    if (const TImageCommand *const command = FindImageCommand(name)) {
        RunImageCommand(*this, *command);
        return true;
    }
    return TWindow::RunCommand(name);
} catch (const std::bad_alloc &) {
    // A copy of a large image may not fit into memory. The command then ends with this message and
    // counts as handled.
    ShowMessage("Out of Memory");
    return true;
}
