/*
 * Runs the displacement analysis of a view from the dialog to the result. AnalyzeDisplacements
 * matches the view's peaks to its lattice, averages along lattice planes if wanted, and hands the
 * same pairs to a text file, an image with arrows, or both. The settings and the extremes of the
 * last run are static, so all views share them. The matching that counts comes after the dialog,
 * with the lattice and tolerance chosen there; an earlier one only serves to suggest an upper
 * limit.
 */
#include "core/host.h"
#include "core/tabletext.h"
#include "displayobjects/lattice.h"
#include "displayobjects/linearray.h"
#include "displayobjects/peakarray.h"
#include "displayobjects/peaklist.h"
#include "displayobjects/selection.h"
#include "documents/image.h"
#include "frame/recordform.h"
#include "peaks/displacements.h"
#include "peaks/fitresults.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QLabel>
#include <QLineEdit>
#include <QRadioButton>

#include <algorithm>
#include <cmath>

namespace {

/// Of the last analysis, which help to choose the limits for the next one.
struct TExtremes {
    // Before the first analysis the dialog shows these as the values of the last one: 0.0 and
    // 10.0.
    double shortest = 0, longest = 10;
};

TExtremes ExtremesOf(const std::vector<TDisplacement> &pairs)
{
    // The bounds start the wrong way round, so that a first pair of up to 10000 pixels sets both.
    // Without pairs they stay so, and the -1 loses against the preset in AnalyzeDisplacements.
    TExtremes extremes{10000, -1};
    for (const TDisplacement &pair : pairs) {
        extremes.shortest = std::min(extremes.shortest, Length(pair.Off()));
        extremes.longest = std::max(extremes.longest, Length(pair.Off()));
    }
    return extremes;
}

/// Changes the lattice for this analysis only.
bool AskForSettings(TDisplacementSettings &settings, TLattice &lattice, const TExtremes &last, QWidget *parent)
{
    TRecordForm form("TDisplacementAnalysisDialog", "Analyze Displacements", parent);
    form.Point("ux", "uy", "u (dx, dy)", lattice.U);
    form.Point("vx", "vy", "v (dx, dy)", lattice.V);
    form.Point("ox", "oy", "Origin (x, y)", lattice.origin);
    form.Number("maxDeviation",
                "Max. Fraction of Lattice Parameter Deviation from\n"
                "Lattice Point to be Included in the Calculation",
                settings.tolerance, 0);

    auto *const createImage = form.Check("createImage", "Create Image Showing Displacements", settings.createImage);
    auto *const plots = form.Options("Plot",
                                     {{"plotDeviation", "Deviation From Lattice Points", 0},
                                      {"plotAverageDeviation", "Average Deviation From Lattice Planes", 1},
                                      {"plotAverageDerivatives", "Average Derivative Deviation of Planes", 2}},
                                     settings.plotMode, 1);
    auto *const heads = form.Check("drawArrowHeads", "Arrow-Heads", settings.drawArrowHeads);
    auto *const magnification = form.Number("magnification", "Magnification", settings.magnification);
    const QString limit = "%1 (last time %2)";
    // The labels carry the extremes of the last run, as in "Min. (last time 0.0)"; the numbers to
    // edit are the limits themselves.
    auto *const shortest =
        form.Number("minValue", limit.arg("Min.").arg(last.shortest, 0, 'f', 1), settings.shortest, 0);
    auto *const longest = form.Number("maxValue", limit.arg("Max.").arg(last.longest, 0, 'f', 1), settings.longest, 0);
    EnableWith(createImage, {plots->button(0)->parentWidget(), heads, magnification, shortest, longest});

    auto *const save = form.Check("saveDisplacements", "Save Displacements", settings.saveDisplacements);
    EnableWith(save, {form.Check("invertY", "Invert Y-coordinate for export to Spyglass Transform", settings.invertY),
                      form.Check("includeDerivatives", "Include Derivatives of Averaged Displacements",
                                 settings.includeDerivatives)});

    auto *const average = form.Check("averageAlongPlane", "Average Along Planes", settings.averageAlongPlane);
    auto *const horizontal = form.Check("horizontalDisplacement", "Horizontal Displacement", settings.horizontal);
    auto *const vertical = form.Check("verticalDisplacement", "Vertical Displacement", settings.vertical);
    auto *const directions = form.Options({},
                                          {{"averageAlongA", "Along a,n (m=const, \"horizontal\")", 0},
                                           {"averageAlongB", "Along b,m (n=const, \"vertical\")", 1}},
                                          settings.direction, 1);
    // Plot modes 1 and 2 draw averages, so their two buttons depend on this check box too; mode 0
    // works without.
    EnableWith(average, {horizontal, vertical, directions->button(0)->parentWidget(), plots->button(1), plots->button(2)});
    return form.Run();
}

void SaveDisplacements(const TView &view, const QByteArray &text)
{
    QString path;
    if (GetSaveFileName("Save Displacement Lists as:", FileBeside(&view, "displacements.txt"), path, Code("TEXT")))
        WriteTable(path, text);
}

void ShowArrows(const TImage &source, const std::vector<TDisplacement> &pairs,
                const std::vector<TPlaneDisplacement> &planes, const TDisplacementSettings &settings)
{
    const auto image = TRef<TImage>::Adopt(new TImage(source));
    image->SetName("Displacement Vectors for " + source.name);
    image->Show();
    TView *const view = image->widget;
    if (!view)
        return;
    // Plot mode 1 or 2 without averages gives an empty array here, not a null pointer. release()
    // gives up ownership, so the view has to keep the arrows.
    view->AddDisplayObject(DisplacementArrows(pairs, planes, settings, view).release());
    image->SetModified(false); // no file holds arrows
    view->Widget()->update();
}

} // namespace

void AnalyzeDisplacements(TView &view)
{
    static TDisplacementSettings settings;
    static TExtremes last;

    const TPeakList *const list = PeaksOf(view);
    const TLattice *const shown = LatticeOf(view);
    if (!list || !shown)
        return;
    const TRef<TImage> image(view.ShownImage());
    const TSelection *const selection = view.CurrentSelection();
    // Read before the dialog and before DropSelection. Without a selection TPeakArray gets a null
    // pointer, not the empty rectangle.
    const IRect rect = selection ? selection->imageRect.ToIRect() : IRect();
    const TPeakArray peaks(*list, selection ? &rect : nullptr);
    TLattice lattice(*shown);
    // Until somebody types a limit, none cuts off what grows in a film.
    const float preset = TDisplacementSettings().longest;
    const bool isPreset = settings.longest == preset;
    // A copy, so that a cancelled dialog leaves the static settings as they were.
    TDisplacementSettings chosen = settings;
    // Suggests a limit that lets the longest displacement through: 13.2 pixels give 14, while 6.5
    // or no pairs leave the preset 10.
    if (isPreset)
        chosen.longest = std::max(
            preset, float(std::ceil(ExtremesOf(MatchPeaksToLattice(peaks, lattice, settings.tolerance)).longest)));
    const float offered = chosen.longest;
    if (!AskForSettings(chosen, lattice, last, view.Widget()))
        return;
    settings = chosen;
    // An offer of 14 left untouched goes back to 10 in the static settings, so isPreset holds
    // again next time; chosen keeps the 14 for the arrows below.
    if (isPreset && chosen.longest == offered)
        settings.longest = preset; // the next film may be thicker

    const std::vector<TDisplacement> pairs = MatchPeaksToLattice(peaks, lattice, settings.tolerance);
    last = ExtremesOf(pairs);
    const std::vector<TPlaneDisplacement> planes = AverageAlongPlanes(pairs, settings);
    view.DropSelection();
    view.Widget()->update();
    // The text gets all pairs: the limits on length only sort out arrows.
    if (settings.saveDisplacements)
        SaveDisplacements(view, DisplacementText(pairs, planes, settings, image->height));
    // Takes chosen, not settings, whose upper limit may have gone back to the preset and would
    // then leave out the longest arrows.
    if (settings.createImage)
        ShowArrows(*image, pairs, planes, chosen);
}
