// What a user waits for in image windows: from the command to the painted picture.

#include "quiethost.h"
#include "timing.h"

#include "app/application.h"
#include "app/windowopeners.h"
#include "core/kernelmatrix.h"
#include "core/programstate.h"
#include "displayobjects/mask.h"
#include "displayobjects/selection.h"
#include "documents/imagestack.h"
#include "frame/commands.h"
#include "frame/resources.h"
#include "imagewindow/imagewindow.h"
#include "processing/filters.h"
#include "processing/geometry.h"

#include <cmath>
#include <cstdio>

namespace {

// Makes a square image, shows it and returns the window that Show leaves in the image's widget.
// The local reference ends on return, so from then on the caller reaches the image through the
// window.
TImageWindow *Open(int size)
{
    const auto image = TRef<TImage>::Adopt(new TImage(size, size));
    // A slow sine plus a sawtooth with a period of 97 pixels: the values lie between 900 and 1196.
    float *const pixels = image->array.Write();
    for (int i = 0; i < image->array.count; ++i)
        pixels[i] = float(1000 + 100 * std::sin(i * 0.01) + i % 97);
    image->Show();
    return dynamic_cast<TImageWindow *>(image->widget);
}

// Hands the time back as well as printing it, since main uses that of the first transform as the
// unit for later commands.
double Report(const char *name, double most, const std::function<void()> &run)
{
    const double time = Time(run);
    std::printf("%-44s %7.1f ms  (at most %g)\n", name, time, most);
    return time;
}

/// Runs a command and paints what it opens.
void RunAndPaint(const std::function<void()> &command)
{
    // The number of windows tells whether the command opened one. If it didn't, the front window
    // is one that was there before, and dismissing it would take away the window under test.
    const int before = WindowList.size();
    command();
    if (WindowList.size() == before)
        return;
    // Grabbing renders the widget at once, so that painting is part of the time. The window is
    // then dismissed, so that results don't pile up from run to run.
    FrontImageWindow->Widget()->grab();
    FrontImageWindow->Dismiss();
}

} // namespace

int main(int argc, char **argv)
{
    InitResources();
    // Has to be set before the application object exists, as Qt reads it during construction.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    TTavroApplication application(argc, argv);
    FillWindowOpeners();
    TQuietHost host;
    InstallHost(&host);

    TImageWindow *window = Open(4096);
    const double transformTime = Report("FFT of 4096 x 4096", 300, [&] {
        RunAndPaint([&] { window->RunCommand("doCommandFFT"); });
    });
    // Divides by the time of the transform command, which includes opening and painting its
    // window, as the compared commands do. If that took 200 ms, a limit of 2 allows 400 ms.
    const auto compare = [&](const char *name, double most, const std::function<void()> &command) {
        const double times = Time([&] { RunAndPaint(command); }) / transformTime;
        std::printf("  %-42s %7.2f times as long  (at most %g)\n", name, times, most);
    };
    KernelMatrix kernel(5, 5);
    // One weight for each of the 5 x 5 elements, all of them 1, so that their sum is 25 rather
    // than 1.
    kernel.weights.assign(25, 1);
    compare("kernel of 5 x 5", 2, [&] {
        TImageCommand{"Convoluted ", "Convolute", [&](TImage &image) { image.ApplyKernel(kernel); }}(*window);
    });
    // Wraps a plain operation on an image into a command, so that it takes the same way as one
    // that a user chooses.
    const auto filter = [](TView &view, const std::function<void(TImage &)> &operation) {
        TImageCommand{"Filtered ", "Filter", operation}(view);
    };
    compare("annular filter with a soft edge", 2, [&] {
        filter(*window, [](TImage &image) { AnnularLowPassFilter(image, 0.125f, 16); });
    });
    // The name is chosen by the width: 0.125 is above 0.1 and gives the plain name, 0.01 the
    // narrow one.
    for (const float width : {0.125f, 0.01f}) {
        compare(width > 0.1f ? "Gaussian filter" : "narrow Gaussian filter", 2, [&] {
            filter(*window, [width](TImage &image) { GaussianHighPassFilter(image, width, false); });
        });
    }
    compare("Wiener filter", 2, [&] { window->RunCommand("doWienerFilterNormal"); });
    compare("rotation by 30 degrees", 2, [&] {
        filter(*window, [](TImage &image) { Rotate(image, 30); });
    });
    {
        // Image i is the part that starts i pixels in from both edges, up to 99 to 1123, well
        // inside 4096. Together they have 104,857,600 pixels, 6.25 times those of the large image,
        // which is about the limit of 6 below.
        const auto stack = TRef<TImageStack>::Adopt(new TImageStack);
        for (int i = 0; i < 100; ++i)
            stack->AddImage(new TStackImage(TImage(*window->image, IRect(i, i, i + 1024, i + 1024)), stack.Get()));
        stack->Show();
        // Kept in a variable, as FrontImageWindow changes when the command opens its result.
        TImageWindow *const ofStack = FrontImageWindow;
        compare("Gaussian filter of 100 x 1024 x 1024", 6, [&] {
            filter(*ofStack, [](TImage &image) { GaussianHighPassFilter(image, 0.125f, false); });
        });
        ofStack->Dismiss();
    }
    // The image is told that its values changed before the command, within the timed part, so that
    // repeated runs begin alike.
    compare("all statistics", 0.5, [&] {
        window->image->ValuesChanged();
        window->RunCommand("doReportAllStatistics");
    });
    window->RunCommand("doCommandLinked_Fourier_Transform");
    TImageWindow *const transform = FrontImageWindow;
    transform->AddDisplayObject(new TSpotMask(transform));
    // Sends the message straight to the transform's window instead of moving the mask with a
    // mouse. Grabbing the window of the source image then includes its repainting in the time.
    Report("mask on the transform of 4096 x 4096", 300, [&] {
        TMessage changed{nullptr, Code("cMsk"), nullptr};
        transform->RespondToMessage(&changed);
        window->Widget()->grab();
    });

    // From here on the variable means a new window, with a selection of 256 x 256 pixels, from 100
    // to 356 both ways.
    window = Open(4096);
    window->SetSelectionRect({100, 100, 356, 356});
    window->RunCommand("doCommandLinked_Fourier_Transform");
    TImageWindow *const linked = FrontImageWindow;
    // The order follows a drag: the selection moves, the others are told, then both windows are
    // painted. Painting before the notification would leave the linked transform's update out of
    // the picture.
    Report("moving a linked selection of 256 x 256", 50, [&] {
        window->selection->MoveBy(1, 1);
        window->NotifySelectionChange();
        window->Widget()->grab();
        linked->Widget()->grab();
    });
}
