#include "core/view.h"
#include "documents/image3d.h"
#include "frame/commandtables.h"
#include "propagation/tomographywindow.h"

namespace {

/// On all of a volume, or on the selected part of a wave.
void AnalyzeThroughFocus(TView &view)
{
    if (TImage3D *const volume = VolumeOf(*view.ShownImage()))
        (new TBackPropagateTomographyWindow(*volume))->show();
    else if (const TRef<TImage> wave = CopySelected(view, false))
        (new TBackPropagateTomographyWindow(*wave))->show();
}

} // namespace

TCommandTable TomographyCommands()
{
    static const TCommand rows[] = {
        {"doBackPropagateTomography", Code("BprT"), kReal | kRealUnits | kComplexOrSection, AnalyzeThroughFocus},
    };
    return rows;
}
