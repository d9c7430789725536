#include "core/lists.h"
#include "displayobjects/lattice.h"
#include "displayobjects/objectmenu.h"
#include "displayobjects/peakarray.h"
#include "displayobjects/peaklist.h"
#include "displayobjects/selection.h"
#include "frame/window.h"

#include <QContextMenuEvent>
#include <QMenu>

/// There is no dialog for lattices yet.
void TLattice::EditWithDialog() {}

bool TLattice::ContextMenu(QContextMenuEvent *event)
{
    TView *const view = View();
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
        if (auto *list = static_cast<TPeakList *>(view->DisplayObjects()->FindOfType(Code("pkLs"), 0)))
            FitToPeaks(*PeaksInSelection(*list, view->CurrentSelection()), 0.1f);
        Update();
    } else if (chosen == copy) {
        if (auto *window = dynamic_cast<TWindow *>(widget))
            window->doCommandCopy();
    }
    return true;
}
