/*
 * Lists the spatial filters as commands, most of them made by TImageCommand from a function or a
 * method of the image; RemoveDefects differs in that it changes the shown image or its stack in
 * memory, and makes a new image from a stack on disk.
 */
#include "core/host.h"
#include "core/report.h"
#include "documents/imagestack.h"
#include "frame/commandtables.h"
#include "imagewindow/imagewindow.h"
#include "imagewindow/kerneldialog.h"
#include "processing/filters.h"
#include "volumes/stackmaps.h"

// Values that follow from those around them.

namespace {

/// Mends the shown image itself, or its stack. What comes from a stack on disk is new.
void RemoveDefects(TView &view)
{
    float sigmas = 10;
    // The limit of 10 is asked about only while Alt is held; cancelling then ends the command.
    if (IsAltKeyDown()
        && !GetNumberWithTitle("Maximum times standard deviation to allow for a pixel value", {}, sigmas, view.Widget()))
        return;
    const auto operation = [sigmas](TImage &image) { RemoveCCDDefects(image, sigmas); };
    const TRef<TImage> image(view.ShownImage());
    TImageStack *const stack = StackOf(*image);
    // Tested first, so that a stack on disk does not reach the branches that work in place.
    if (stack && stack->fileBacked)
        return TImageCommand{{}, "RemoveCCDDefects", operation, nullptr, kWholeImage}(view);
    if (stack)
        RemoveCCDDefects(*stack, sigmas);
    else
        operation(*image);
}

} // namespace

TCommandTable SpatialCommands()
{
    // Shared by all rows here, so a change affects every command of the table.
    constexpr unsigned kRealImage = kRealValues | kReal | kNoSection;
    static const TCommand rows[] = {
        {"doKernelConvolution", Code("Kern"), kRealImage, AskForKernelConvolution},
        {"doSharpen", Code("shrp"), kRealImage, TImageCommand{"Sharpened ", "Sharpen", &TImage::Sharpen}},
        {"doSmooth", Code("smth"), kRealImage, TImageCommand{"Smoothed ", "Smooth", &TImage::Smooth}, kReal},
        {"doLaplacian", Code("lapl"), kRealImage, TImageCommand{"Laplacian of ", "Laplacian", Laplacian}, kReal},
        {"doSobel", Code("sobl"), kRealImage, TImageCommand{"Sobel of ", "Sobel", &TImage::Sobel}, kReal},
        {"doRemoveCCDDefects", Code("rccd"), kRealImage, RemoveDefects},
        {"doInvert", Code("InVr"), kRealImage, TImageCommand{"Inverse of ", "Invert", Invert}, kReal},
    };
    return rows;
}
