/*
 * Provides a table with one command, which opens a window for following the wave shown in a view
 * at its peaks.
 */
#include "displayobjects/peaklist.h"
#include "frame/commandtables.h"
#include "propagation/pathwindow.h"

namespace {

void AnalyzeAtPeaks(TView &view)
{
    (new TPropagatePeaksWindow(*view.ShownImage(), PeaksOf(view)))->show();
}

} // namespace

TCommandTable PropagationCommands()
{
    static const TCommand rows[] = {
        {"doAnalyzeWavePropagationAtPeaks", Code("ApPk"), kReal | kComplex, AnalyzeAtPeaks},
    };
    return rows;
}
