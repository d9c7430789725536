// What a user feels in graphs: a long curve repaints, and a wide profile follows its line.

#include "timing.h"

#include "app/windowopeners.h"
#include "core/programstate.h"
#include "displayobjects/linetrace.h"
#include "displayobjects/selection.h"
#include "graphs/graphwindow.h"
#include "imagewindow/imagewindow.h"

#include <QApplication>

#include <cmath>
#include <cstdio>

// Measures repaints of graphs in milliseconds, offscreen, for three kinds of work: a curve of a
// million samples in three styles, two displays of a complex image whose selection moves, and a
// wide line profile whose end moves. Each timed step first changes something small, an axis, a
// selection or an end point, and then grabs the widget, so that the painting has new work to do
// and is finished within the time. The limits are printed, not enforced.
int main(int argc, char **argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
    FillWindowOpeners();
    const auto report = [](const char *name, const std::function<void()> &run, int most = 20) {
        std::printf("%-40s %7.2f ms  (at most %d)\n", name, Time(run), most);
    };

    constexpr int kSamples = 1'000'000;
    TImage line(kSamples, 1);
    float *const values = line.array.Write();
    // The sine makes about 1.6 turns over the whole line, while the sawtooth jumps every 97
    // samples. A column of the screen thus covers many samples with a wide spread.
    for (int i = 0; i < kSamples; ++i)
        values[i] = float(std::sin(i * 1e-5) + 0.1 * (i % 97));
    TGraphWindow graph(&line);
    for (const auto &[name, style] : {std::pair{"a million samples, filled", TGraphStyle::kFilled},
                                      std::pair{"the same as a line", TGraphStyle::kLine},
                                      std::pair{"the same as points", TGraphStyle::kPoints}}) {
        graph.plot.curves[0].style.drawStyle = style;
        // Shortens the axis by one sample per call, so that a picture kept from the last call no
        // longer fits.
        const auto stretch = [&] {
            graph.plot.xAxis.max -= 1;
            graph.Widget()->grab();
        };
        // Points get twice the time of the other two styles.
        report(name, stretch, style == TGraphStyle::kPoints ? 40 : 20);
    }

    TImage wave(2048, 2048, nullptr, 90, kComplex64);
    // A complex pixel consists of two floats, so that the loop runs over 2 x 2048 x 2048 values.
    for (qint64 i = 0; i < wave.array.FloatCount(); ++i)
        wave.array.Write()[i] = float(std::sin(i * 0.7) + std::sin(i * 1e-3));
    for (const int type : {kComplexLines, kArgand}) {
        wave.displayType = type;
        TGraphWindow plots(&wave);
        plots.SetSelection(new TSelection(IRect(500, 0, 900, 2048), &plots));
        int x = 100;
        report(type == kArgand ? "a step of the mouse over an Argand plot" : "the same over line plots", [&] {
            // x becomes 101 first, which is odd and moves the selection by 1; the next call moves
            // it back. It thus swings between two places and can't drift out of the image, however
            // many calls there are.
            plots.selection->MoveBy(++x % 2 ? 1 : -1, 0);
            plots.Widget()->grab();
        });
    }

    const auto image = TRef<TImage>::Adopt(new TImage(4096, 4096));
    image->Show();
    auto *const trace = new TLineTrace(QPoint(), image.Get());
    FrontImageWindow->AddDisplayObject(trace);
    // The line from (10, 10) to (2900, 2900) is about 4087 pixels long, the 4000 of the label.
    trace->penWidth = 20;
    trace->imageStart = {10, 10};
    trace->imageEnd = {2900, 2900};
    trace->IsValid();
    report("a step of a profile of 4000 pixels", [&] {
        // The end runs through ten places: 2900 goes to 2901, and so on to 2909, where 2910 % 10
        // is 0 and leads back to 2900. No two successive calls compute the same profile.
        trace->imageEnd.y = 2900 + int(trace->imageEnd.y + 1) % 10;
        trace->ComputeProfile();
        trace->graphWindow->Widget()->grab();
    });
}
