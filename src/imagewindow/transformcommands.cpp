/*
 * Commands that open Fourier transforms and power spectra, and the way back. Most rows give
 * TImageCommand a title and the function that changes an image, with another for volumes in some
 * of them. The linked transform has its own function, because it must also join the windows of
 * source and transform once both exist.
 */
#include "documents/image3d.h"
#include "documents/imagefunctions.h"
#include "frame/commandtables.h"
#include "frame/screen.h"
#include "imagewindow/imagewindow.h"

namespace {

/// The images of stacks always become real.
void TransformImageBack(TImage &image)
{
    if (image.GetType() == Code("stkI"))
        image.IFFT(false);
    else
        TransformBack(image);
}

void TransformInCosineWindow(TImage &image)
{
    // The mask goes first, because the transform replaces the pixels it works on. The Hanning
    // variant differs in the first argument alone.
    image.Mask(0, 0, 0);
    image.FFT();
}

void TransformInHanningWindow(TImage &image)
{
    image.Mask(1, 0, 0);
    image.FFT();
}

/// Opens the transform of the selected part, or of an image of a stack, which then
/// follows its source. That of a whole image sends back what its masks let through.
void OpenLinkedTransform(TView &view)
{
    auto *const source = dynamic_cast<TImageWindow *>(&view);
    if (!source)
        return;
    const TRef<TImage> image = source->image;
    const bool isPlain = image->GetType() == Code("imag"), isMember = image->GetType() == Code("stkI");
    // With a selection any type of image will do; without one it must be a plain image or one of a
    // stack.
    if (!source->selection && !isPlain && !isMember)
        return;
    // The transform is computed in this copy, so the source keeps its pixels.
    const TRef<TImage> transform = CopySelected(view, false);
    if (!transform)
        return;
    transform->FFT();
    transform->SetName("Linked Fourier Transform of " + ShownName(*image));
    transform->Show();
    // Asked for after Show, as the link needs the window in which the transform appears.
    auto *const window = dynamic_cast<TImageWindow *>(transform->widget);
    if (!window)
        return;
    if (PlaceBeside(window, *source))
        window->FitWindowToImage(); // which it may be too narrow for
    // The selection decides first: a plain image with a part selected sends its transforms, and
    // the same image without a selection follows the masks.
    if (source->selection || isMember)
        source->SendTransformsTo(*window);
    else
        source->FollowMasksOf(*window);
}

} // namespace

TCommandTable TransformCommands()
{
    // Built at the first call and kept until the program ends.
    static const TCommand rows[] = {
        {"doCommandFFT", Code("fft "), kReal | kSquare,
         TImageCommand{"Fourier Transform of ", "FFT", &TImage::FFT, &TImage3D::FFT, kBlankOutside}, kReal},
        {"doCommandIFFT", Code("ifft"), kComplex | kTransform,
         TImageCommand{"Inverse Fourier Transform of ", "IFFT", TransformImageBack,
                       [](TImage3D &volume) { volume.IFFT(false); }},
         kComplex | kTransform},
        {"doCommandLinked_Fourier_Transform", Code("Lfft"), kReal | kSquare | kUnlinked,
         OpenLinkedTransform},
        {"doPowerSpectrum", Code("pwsp"), kReal | kSquare | kNoSection,
         TImageCommand{"Power Spectrum of ", "PowerSpectrum", &TImage::MakePowerSpectrum}, kReal},
        {"doCircular_Masked_FFT", Code("Cfft"), kReal | kSquare | kNoSection,
         TImageCommand{"Circular Masked FFT of ", "CircularFFT", TransformInCosineWindow, nullptr,
                       kShownImageOnDisk}},
        {"doHanning_Masked_FFT", Code("Hfft"), kReal | kSquare | kNoSection,
         TImageCommand{"Hanning Masked FFT of ", "HanningFFT", TransformInHanningWindow}},
    };
    return rows;
}
