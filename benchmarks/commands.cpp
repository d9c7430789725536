// What a user waits for in image windows: from the command to the painted picture.

#include "timing.h"

#include "app/application.h"
#include "app/windowopeners.h"
#include "core/programstate.h"
#include "core/report.h"
#include "displayobjects/mask.h"
#include "displayobjects/selection.h"
#include "frame/resources.h"
#include "imagewindow/imagewindow.h"

#include <cmath>
#include <cstdio>

namespace {

TImageWindow *Open(int size)
{
    const auto image = TRef<TImage>::Adopt(new TImage(size, size));
    float *const pixels = image->array.Write();
    for (int i = 0; i < image->array.count; ++i)
        pixels[i] = float(1000 + 100 * std::sin(i * 0.01) + i % 97);
    image->Show();
    return dynamic_cast<TImageWindow *>(image->widget);
}

void Report(const char *name, double most, const std::function<void()> &run)
{
    std::printf("%-44s %7.1f ms  (at most %g)\n", name, Time(run), most);
}

} // namespace

int main(int argc, char **argv)
{
    InitResources();
    qputenv("QT_QPA_PLATFORM", "offscreen");
    TTavroApplication application(argc, argv);
    FillWindowOpeners();

    TImageWindow *window = Open(4096);
    Report("FFT of 4096 x 4096", 300, [&] {
        window->RunCommand("doCommandFFT");
        FrontImageWindow->Widget()->grab();
        FrontImageWindow->Dismiss();
    });
    window->RunCommand("doCommandLinked_Fourier_Transform");
    TImageWindow *const transform = FrontImageWindow;
    transform->AddDisplayObject(new TSpotMask(transform));
    Report("mask on the transform of 4096 x 4096", 300, [&] {
        TMessage changed{nullptr, Code("cMsk"), nullptr};
        transform->RespondToMessage(&changed);
        window->Widget()->grab();
    });

    window = Open(4096);
    window->SetSelectionRect({100, 100, 356, 356});
    window->RunCommand("doCommandLinked_Fourier_Transform");
    TImageWindow *const linked = FrontImageWindow;
    Report("moving a linked selection of 256 x 256", 50, [&] {
        window->selection->MoveBy(1, 1);
        window->TellSelectionChange();
        window->Widget()->grab();
        linked->Widget()->grab();
    });
}
