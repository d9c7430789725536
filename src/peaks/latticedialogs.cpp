/*
 * Lets the user edit a lattice in a form, give the estimate for a fit, and fit a lattice to peaks
 * from its context menu. The forms bind their fields to a lattice, and only when accepted is it
 * told that its spans or vectors have changed. Editing and the menu wait for the user, so the
 * lattice or the list of peaks is checked or looked up again afterwards.
 */
#include "core/host.h"
#include "core/lists.h"
#include "displayobjects/lattice.h"
#include "displayobjects/objectmenu.h"
#include "displayobjects/peakarray.h"
#include "displayobjects/peaklist.h"
#include "displayobjects/selection.h"
#include "documents/imagefunctions.h"
#include "frame/recordform.h"
#include "frame/window.h"
#include "peaks/latticedialogs.h"

#include <QContextMenuEvent>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>

void TLattice::EditWithDialog()
{
    const TObjectWatch watch(this);
    const bool isOnGraph = IsOnGraph();
    // The fields are bound to a copy, so that cancelling leaves the lattice as it was.
    TLattice edited(*this);
    if (isOnGraph)
        edited.handleOrigin.y = 0; // it has none there
    TRecordForm form("TEditLatticeDialog", "Lattice Parameters", widget ? widget->Widget() : nullptr);
    // The span of a vector without a count is the vector itself.
    form.Point("ux", "uy", "U (dX, dY):", edited.spanU)->setEnabled(countU >= 1);
    form.Point("vx", "vy", "V (dX, dY):", edited.spanV)->setEnabled(countV >= 1 && !isOnGraph);
    form.Point("ox", "oy", "Origin (X, Y):", edited.handleOrigin);
    // In the colours of the arrows.
    const QString count = "<font color=\"%1\">&#9632;</font> Number of lattice vectors";
    form.Number("numLatticeVectorsU", count.arg("red"), edited.countU, 0, 1000);
    form.Number("numLatticeVectorsV", count.arg("blue"), edited.countV, 0, 1000)->setDisabled(isOnGraph);
    form.Dialog()->findChild<QLineEdit *>("oy")->setDisabled(isOnGraph);

    auto *const shape = new QLabel;
    form.Row(shape);
    // Collected after the last field was added, so that each one gets connected below.
    const QList<QLineEdit *> fields = form.Dialog()->findChildren<QLineEdit *>();
    // Reads the texts and not `edited`, to follow what is being typed; text that is no number
    // counts as 0. A span is divided by its count: 5 vectors over (50, 0) give u = (10, 0). A
    // count below 1 gives a zero vector and no angle. Holding `watch` by reference works because
    // the form runs within this method.
    const auto showShape = [this, shape, dialog = form.Dialog(), &watch] {
        if (!watch.IsThere())
            return;
        const auto typed = [dialog](const char *name) { return dialog->findChild<QLineEdit *>(name)->text().toDouble(); };
        const double alongU = typed("numLatticeVectorsU"), alongV = typed("numLatticeVectorsV");
        const DPoint u = alongU >= 1 ? 1 / alongU * DPoint(typed("ux"), typed("uy")) : DPoint();
        const DPoint v = alongV >= 1 ? 1 / alongV * DPoint(typed("vx"), typed("vy")) : DPoint();
        const auto length = [image = Image()](const DPoint &way) {
            return image ? LengthInPixels(*image, way) : Length(way);
        };
        shape->setText(QString("|u| = %1    |v| = %2    theta = %3")
                           .arg(length(u), 0, 'f', 2)
                           .arg(length(v), 0, 'f', 2)
                           .arg(alongU >= 1 && alongV >= 1 ? QString::number(AngleBetween(u, v), 'f', 2) : "N/A"));
    };
    for (const QLineEdit *const field : fields)
        QObject::connect(field, &QLineEdit::textChanged, shape, showShape);
    // No field has changed yet, so the first text has to be asked for.
    showShape();
    if (form.Run() && watch.IsThere()) {
        if (edited.countU < 1 && edited.countV < 1)
            edited.countU = 1; // else there would be no lattice
        // The copy is told of its new spans before it replaces the lattice, which thus takes over
        // a finished state.
        edited.SpansChanged();
        *this = edited;
        Update();
    }
}

// The fields are bound to the caller's own lattice and tolerance. On a graph the origin's y
// becomes 0 even when the user cancels.
bool AskForLattice(TLattice &lattice, float &tolerance, bool isOnGraph, QWidget *parent)
{
    TRecordForm form("TRefineLatticeDialog", "Fit Lattice", parent);
    form.Row(new QLabel("Initial Estimate for Lattice"));
    form.Point("ux", "uy", "U (x, y)", lattice.U);
    form.Point("vx", "vy", "V (x, y)", lattice.V)->setDisabled(isOnGraph);
    if (isOnGraph)
        lattice.origin.y = 0; // it has none there
    form.Point("ox", "oy", "Origin (X, Y)", lattice.origin);
    form.Dialog()->findChild<QLineEdit *>("oy")->setDisabled(isOnGraph);
    form.Number("toleranse",
                "Tolerance in distance away from\nlattice point (fraction of lattice\nconstant) for peak to be used:",
                tolerance, 0, 1);
    if (!form.Run())
        return false;
    lattice.VectorsChanged();
    return true;
}

// The fit is enabled only when the view has a list of peaks, so `view` is not null in that branch.
// The result is true whatever is chosen, also when nothing is.
bool TLattice::ContextMenu(QContextMenuEvent *event)
{
    TView *const view = widget;
    const TDisplayObjectList *objects = view ? view->DisplayObjects() : nullptr;
    const TObject *peaks = objects ? objects->FindOfType(Code("pkLs"), 0) : nullptr;

    QMenu menu;
    QAction *const fit = menu.addAction(QObject::tr("Fit Lattice"));
    fit->setEnabled(peaks);
    menu.addSeparator();
    QAction *const copy = menu.addAction(QObject::tr("Copy"));

    const QAction *chosen = ChooseFromMenu(menu, event->globalPos(), this);
    if (chosen == fit) {
        // The list may be another one by now.
        bool isFitted = true;
        if (auto *list = static_cast<TPeakList *>(view->DisplayObjects()->FindOfType(Code("pkLs"), 0)))
            isFitted = SettleOnPeaks(*PeaksInSelection(*list, view->CurrentSelection()), 0.1f).has_value();
        Update();
        if (!isFitted)
            ShowMessage(kTooFewAtLattice);
    } else if (chosen == copy) {
        // Copying is a command of the window, and a view need not be one.
        if (auto *window = dynamic_cast<TWindow *>(widget))
            window->doCommandCopy();
    }
    return true;
}
