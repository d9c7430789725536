/*
 * Offers one command, which opens the analysis window on a complex wave in real space with known
 * sampling. A wave that fails one of these checks gets a message instead. Skewed axes end the
 * command too: it shows an orthogonal copy, on which the user has to start it again.
 */
#include "aberrations/analysiswindow.h"
#include "core/report.h"
#include "displayobjects/peaklist.h"
#include "documents/image.h"
#include "documents/imagefunctions.h"
#include "frame/commandtables.h"
#include "processing/geometry.h"

namespace {

void AnalyzeAberrations(TView &view)
{
    const TImage &wave = *view.ShownImage();
    if (!wave.isComplex)
        return ShowMessage("The Image is not Complex");
    if (!wave.InRealSpace())
        return ShowMessage("A Fourier transform is no wave. Please transform it back first");
    if (!SamplingInAngstrom(wave))
        return ShowMessage("Please Calibrate the Image first");
    if (!AxesOf(wave).AreUpright()) {
        ShowMessage("The axes of the wave are skewed. A copy with orthogonal ones opens, which can be analyzed");
        const auto upright = TRef<TImage>::Adopt(new TImage(wave));
        // A failed conversion ends the command without opening anything.
        if (!MakeOrthogonal(*upright))
            return;
        upright->SetName("Orthogonal " + ShownName(wave));
        return upright->Show();
    }
    auto *const window = new TAnalyzeAberrationWindow(wave, PeaksOf(view), SelectedRect(view));
    window->show();
    window->ZoomToRegion();
}

} // namespace

TCommandTable AberrationCommands()
{
    static const TCommand rows[] = {
        {"doAberrationAnalysis", Code("abER"), kComplex, AnalyzeAberrations},
    };
    return rows;
}
