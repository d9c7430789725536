/*
 * Averages an image around the peaks of a view in the way a dialog asks for, and shows the result.
 * The entry function makes its own peak array and lattice before the dialog opens, so the
 * averaging doesn't depend on the view's objects while the form waits. The form starts from an
 * image named like a template and from the lengths of the lattice vectors, and its answers come
 * back in one motif and one source. A complex image is reduced to a real one unless complex data
 * were asked for. An average without a single contributing peak ends in a message that tells the
 * reason.
 */
#include "core/programstate.h"
#include "core/report.h"
#include "displayobjects/lattice.h"
#include "displayobjects/peakarray.h"
#include "displayobjects/peaklist.h"
#include "documents/image.h"
#include "documents/shownpart.h"
#include "frame/imagechoice.h"
#include "frame/recordform.h"
#include "frame/window.h"
#include "peaks/latticesearch.h"
#include "peaks/motifs.h"
#include "processing/motif.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QRadioButton>

#include <algorithm>
#include <set>

namespace {

/// What the dialog asks for besides the motif itself.
struct TMotifSource {
    TRef<TImage> image;
    TRef<TImage> pattern; ///< whose size the boxes have unless it is typed in; 36 x 36 without one
    bool hasOwnSize = false;
};

/// The open image that a list of them shows, or none.
const TImage *Chosen(const QComboBox *list)
{
    // Windows are matched by title, so of two image windows with the same title the first in the
    // window list is taken.
    const auto found = std::find_if(WindowList.begin(), WindowList.end(), [list](const TWindow *window) {
        return window->Kind() == Code("iwnd") && window->windowTitle() == list->currentText();
    });
    return found == WindowList.end() ? nullptr : (*found)->ShownImage();
}

/// The first image that is called a template.
TRef<TImage> FindTemplate()
{
    for (const TWindow *const window : WindowList) {
        TImage *const image = window->Kind() == Code("iwnd") ? window->ShownImage() : nullptr;
        // The word may stand anywhere in the name and in any case: "My Template 2" counts too.
        if (image && image->GetType() == Code("imag") && image->name.contains("template", Qt::CaseInsensitive))
            return TRef<TImage>(image);
    }
    return {};
}

// Returns false when the form isn't accepted. The sizes of the template and the lattice have been
// written to the motif by then, so the caller has to drop it.
bool AskForMotif(TMotif &motif, TMotifSource &source, const TLattice *lattice, QWidget *parent)
{
    // The radio buttons work with numbers, so the flags travel as ints and are put back into the
    // motif after the form has run.
    int usesCells = lattice != nullptr, usesLattice = motif.useLatticePeaks, resamples = motif.resampleMotif;
    source.pattern = FindTemplate();
    if (source.pattern) {
        motif.widthTemplate = source.pattern->width;
        motif.heightTemplate = source.pattern->height;
    }

    TRecordForm form("TExtractMotifDialog", "Average Lattice Motif", parent);
    auto *const images = ImageChoice(form, "motifImage", "Image to use for extracting the motif (Pay Attention):",
                                     source.image, {Code("imag")});
    auto *const complex = form.Check("complex", "Extract Complex Data", motif.complex);
    // The box gets ticked whenever a complex image is chosen, which replaces what the user had set
    // for the previous one. Without a matching window it is cleared and disabled.
    const auto offerComplex = [images, complex] {
        const TImage *const image = Chosen(images);
        complex->setEnabled(image && image->isComplex);
        complex->setChecked(complex->isEnabled());
    };
    QObject::connect(images, QOverload<int>::of(&QComboBox::currentIndexChanged), offerComplex);
    // The signal comes only with a change of the list, so the state for the first image is set by
    // hand.
    offerComplex();
    form.Options("Peaks to use",
                 {{"useAllPeaks", "Use all peaks in the image", 0},
                  {"useLatticePeaks", "Use only peaks at Lattice Points", 1}},
                 usesLattice);
    auto *const modes = form.Options(
        {},
        {{"averageTemplate", "Average Motifs Based On Template Dimensions and Current Peak Positions", 0},
         {"averageUnitCells", "Average unit cells based upon current lattice dimensions and peak positions", 1}},
        usesCells, 1);
    // Unit cells can't be laid out without a lattice; usesCells starts at 0 in that case, so the
    // disabled button isn't the chosen one.
    modes->button(1)->setEnabled(lattice);

    auto *const patterns = ImageChoice(form, "templateImage", "Choose Template:", source.pattern, {Code("imag")});
    auto *const ownSize = form.Check("overrideTemplateDimensions", "Manually over-ride one or both template dimensions",
                                     source.hasOwnSize);
    auto *const width = form.Number("widthTemplate", "Width:", motif.widthTemplate, 1, 32767);
    auto *const height = form.Number("heightTemplate", "Height:", motif.heightTemplate, 1, 32767);
    EnableWith(ownSize, {width, height});
    // Unlike currentIndexChanged, activated is sent only for a choice of the user. Choosing a
    // template overwrites typed sizes as well.
    QObject::connect(patterns, QOverload<int>::of(&QComboBox::activated), [=] {
        if (const TImage *const pattern = Chosen(patterns)) {
            width->setText(QString::number(pattern->width));
            height->setText(QString::number(pattern->height));
        }
    });
    auto *const boxSigma =
        form.Check("calculateSigmaTemplate", "Calculate Standard Deviation of Template", motif.calculateSigmaTemplate);
    EnableWith(modes->button(0), {patterns, ownSize, boxSigma});

    if (lattice) {
        // This has to come before the number fields below, which start with these values. A vector
        // of 14.6 pixels gives 15, one of 0.3 gives 1, the lower limit of the fields.
        motif.widthMotif = std::max(int(std::lround(Length(lattice->U))), 1);
        motif.heightMotif = std::max(int(std::lround(Length(lattice->V))), 1);
        form.Row("Lattice parameters",
                 new QLabel(QString("a: %1   b: %2").arg(Length(lattice->U), 0, 'f', 2).arg(Length(lattice->V), 0, 'f', 2)));
    }
    auto *const cellSigma =
        form.Check("calculateSigmaMotif", "Calculate Standard Deviation of Unit Cell", motif.calculateSigmaMotif);
    auto *const results = form.Options({},
                                       {{"createNewImage", "Create New Image ( Cells to Display )", 0},
                                        {"resampleMotif", "Resample  unit cell...", 1}},
                                       resamples);
    auto *const across = form.Number("widthImage", "NX:", motif.widthImage, 1, 1000);
    auto *const down = form.Number("heightImage", "NY:", motif.heightImage, 1, 1000);
    auto *const cellWidth = form.Number("widthMotif", "Width:", motif.widthMotif, 1, 32767);
    auto *const cellHeight = form.Number("heightMotif", "Height:", motif.heightMotif, 1, 32767);
    EnableWith(results->button(0), {across, down});
    EnableWith(results->button(1), {cellWidth, cellHeight});
    // The parent widget holds both result buttons, so the whole group is switched along with the
    // unit cell mode.
    EnableWith(modes->button(1), {cellSigma, results->button(0)->parentWidget()});
    if (!form.Run())
        return false;

    motif.averageUnitCells = usesCells;
    motif.useLatticePeaks = usesLattice;
    motif.resampleMotif = resamples;
    if (!source.hasOwnSize) { // the disabled fields show that of the template
        motif.widthTemplate = width->text().toInt();
        motif.heightTemplate = height->text().toInt();
    }
    return true;
}

/// Whether most cells with peaks have more than one. Cells around each of them would be laid upon each other.
bool HoldsSeveral(const TLattice &lattice, const TPeakArray &peaks)
{
    // Without cells, or with vectors that don't span a plane, peaks can't be assigned to cells.
    if (lattice.countU < 1 || lattice.countV < 1 || !SpansLattice(lattice.U, lattice.V))
        return false;
    // The set keeps each occupied cell once, however many peaks lie in it.
    std::set<std::pair<double, double>> cells;
    for (int i = 0; i < peaks.count; ++i) {
        const TLatticePlace place = lattice.PlaceOf(peaks.x[i], peaks.y[i]);
        cells.emplace(place.n, place.m);
    }
    // With 20 occupied cells, 31 peaks are enough and 30 are not. Without peaks 0 > 0 is false.
    return peaks.count > 1.5 * double(cells.size());
}

} // namespace

void AverageMotifWithDialog(TView &view)
{
    const TPeakList *const list = PeaksOf(view);
    if (!list)
        return;
    const TPeakArray peaks(*list);
    std::unique_ptr<TLattice> lattice;
    if (const TLattice *const shown = LatticeOf(view))
        lattice = std::make_unique<TLattice>(*shown);

    TMotif motif;
    TMotifSource source;
    source.image = TRef<TImage>(view.ShownImage());
    // Only a default for the form. When cells hold several peaks, the choice starts with those at
    // lattice points, which keeps it to one kind of position.
    motif.useLatticePeaks = lattice && HoldsSeveral(*lattice, peaks);
    // The image is checked after the form, since the view may have shown none and the form may
    // have supplied one.
    if (!AskForMotif(motif, source, lattice.get(), view.Widget()) || !source.image)
        return;
    // From here on a complex image means that complex data were asked for.
    if (source.image->isComplex && !motif.complex)
        source.image = ShownPart(*source.image);
    const TMotifAverage result = AverageMotif(*source.image, peaks, lattice.get(), motif);
    // The average exists but no box has contributed to it. The selection at lattice points is
    // repeated on a copy, to tell whether it left no peaks or whether the boxes of those it left
    // didn't fit into the image.
    if (result.average && result.count == 0) {
        TPeakArray atPoints(peaks);
        if (motif.useLatticePeaks && lattice)
            atPoints.KeepAtLattice(*lattice, kAtLatticePoint);
        return ShowMessage(atPoints.count > 0 ? "The image has no peak with all of its surroundings"
                                              : "No peak lies at a lattice point.\nPlease fit the lattice first.");
    }
    // Either of the two may be missing, so each is tested before it is shown.
    for (const TRef<TImage> &image : {result.average, result.deviation})
        if (image)
            image->Show();
}
