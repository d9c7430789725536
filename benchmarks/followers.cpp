// What a user waits for who has a profile and the linked transform of an image open.

#include "quiethost.h"
#include "timing.h"

#include "app/application.h"
#include "app/windowopeners.h"
#include "core/programstate.h"
#include "displayobjects/linetrace.h"
#include "displayobjects/mask.h"
#include "documents/imagestack.h"
#include "frame/commands.h"
#include "frame/resources.h"
#include "imagewindow/imagewindow.h"
#include "script/interpreter.h"

#include <QKeyEvent>

#include <cmath>
#include <cstdio>

namespace {

// The sine and sawtooth give values from 900 to 1196, so that the image isn't flat and a profile
// has something to draw.
TRef<TImage> Waves(int size)
{
    auto image = TRef<TImage>::Adopt(new TImage(size, size));
    float *const pixels = image->array.Write();
    for (int i = 0; i < image->array.count; ++i)
        pixels[i] = float(1000 + 100 * std::sin(i * 0.01) + i % 97);
    return image;
}

// Lays a line from (10, 10) to ten pixels before the right edge at a height of 50. The ends are
// set before IsValid is called, whose answer isn't used, and the trace is then deselected as if
// the user had finished drawing it.
void AddProfile(TImageWindow &window)
{
    auto *const trace = new TLineTrace(QPoint(), window.ShownImage());
    window.AddDisplayObject(trace);
    trace->imageStart = {10, 10};
    trace->imageEnd = {double(window.ShownImage()->width - 10), 50};
    trace->IsValid();
    trace->SetSelected(false);
}

void Report(const char *name, const std::function<void()> &run)
{
    std::printf("%-52s %7.1f ms\n", name, Time(run));
    // Output to a pipe or file is buffered, so without this a finished line might not appear until
    // much later, while the long scripts run.
    std::fflush(stdout);
}

} // namespace

int main(int argc, char **argv)
{
    InitResources();
    qputenv("QT_QPA_PLATFORM", "offscreen");
    TTavroApplication application(argc, argv);
    FillWindowOpeners();
    TQuietHost host;
    InstallHost(&host);

    const auto stack = TRef<TImageStack>::Adopt(new TImageStack);
    // One image supplies the whole stack. It takes 64 MiB, so a hundred with pixels of their own
    // would take 6.25 GiB.
    const TRef<TImage> waves = Waves(4096);
    for (int i = 0; i < 100; ++i)
        stack->AddImage(new TStackImage(*waves, stack.Get())); // which share their pixels
    stack->Show();
    TImageWindow *const window = FrontImageWindow;
    // sendEvent handles the key before it returns, so the event may live on the stack. Painting is
    // usually posted for later, and processEvents brings it into the time.
    const auto step = [window] {
        QKeyEvent press(QEvent::KeyPress, Qt::Key_Right, Qt::NoModifier);
        QCoreApplication::sendEvent(window, &press);
        QCoreApplication::processEvents();
    };
    Report("a step through 100 images of 4096 x 4096", step);
    // The followers are added one at a time, so that the difference between two successive lines
    // shows what the new one costs.
    AddProfile(*window);
    Report("  with a profile", step);
    window->RunCommand("doCommandLinked_Fourier_Transform");
    TImageWindow *const transform = FrontImageWindow;
    Report("  with its transform, too", step);
    transform->AddDisplayObject(new TSpotMask(transform));
    // No key is pressed here: the message reports a changed mask to the transform's window, and
    // the events that it leaves behind are handled within the time.
    Report("a mask on that transform", [&] {
        TMessage changed{nullptr, Code("cMsk"), nullptr};
        transform->RespondToMessage(&changed);
        QCoreApplication::processEvents();
    });
    // The large windows go before the small images come, so that their upkeep doesn't enter the
    // times of the scripts.
    window->Dismiss();
    transform->Dismiss();

    // The same three scripts run on a bare image first and then on one with a profile, each time
    // on a new image.
    for (const bool isFollowed : {false, true}) {
        const TRef<TImage> small = Waves(256);
        small->Show();
        if (isFollowed)
            AddProfile(*FrontImageWindow);
        // The scripts take the front image, so the window is raised again in case adding the
        // profile put another one before it.
        FrontImageWindow->bringToFront();
        // The factor is so close to 1 that 3,000 steps multiply the values by about 1.35, which
        // keeps them in an ordinary range.
        Report(isFollowed ? "  with a profile" : "3,000 changes of 256 x 256 by a script",
               [] { RunScript("image a := getfrontimage(); for (int i = 0; i < 3000; i++) { a *= 1.0001 }"); });
        Report("  as a member",
               [] { RunScript("image a := getfrontimage(); for (int i = 0; i < 3000; i++) { a.sin() }"); });
        // The index wraps at the width, so the script writes again and again along row 7, some 390
        // times over.
        Report("  100,000 single pixels",
               [] { RunScript("image a := getfrontimage(); for (int i = 0; i < 100000; i++) { a[i % 256, 7] = i }"); });
        small->InvalidateDisplay();
    }
    Report("100,000 voxels of a shown volume", [] {
        RunScript("image3d v(64, 64, 64); v.show(); for (int i = 0; i < 100000; i++) { v[i % 64, 7, 3] = i }");
    });
    // Columns count from 1 here: i % 100 + 1 runs from 1 to 100, the width of the image that the
    // table is made from.
    Report("10,000 entries of a shown table", [] {
        RunScript("image a(100, 100); createtablefromimage(a); image t := getfronttable(); "
                  "for (int i = 0; i < 10000; i++) { settableentry(t, i % 100 + 1, 7, i) }");
    });
}
