/*
 * Shows one modal window in which a series is looked through: a browser with its controls on the
 * right drives the image view on the left. The work is done on a local copy of the set-up, so
 * names found here don't reach the caller. For a series of single files, TakeNames settles them
 * before the browser is built from that copy.
 */
#include "reconstruction/inspectiondialog.h"

#include "core/host.h"
#include "core/report.h"
#include "documents/imagestack.h"
#include "documents/reconstructionsetup.h"
#include "fileformats/series.h"
#include "frame/imagewidget.h"
#include "reconstruction/seriesbrowser.h"

#include <QDialog>
#include <QFileInfo>
#include <QHBoxLayout>
#include <QPushButton>

namespace {

/// Begins with the file that was chosen, also when the base name that was typed is wrong.
void TakeNames(TReconstructionSetup &series)
{
    // Gathers the messages of both attempts, so that a wrong base name brings up no message here.
    TMessageCollector failures;
    // A typed base name can be accepted and still lead to another file. Hence the name of image 0
    // is compared with the chosen file, and on a mismatch the names are taken anew from the path
    // alone.
    if (!TakeSeriesName(series.seriesPath, series, series.baseName)
        || SeriesImageName(series, 0) != QFileInfo(series.seriesPath).fileName())
        TakeSeriesName(series.seriesPath, series);
    failures.Take(); // the job tells them
}

} // namespace

void InspectImageSeries(const TReconstructionSetup &setup, QWidget *parent)
{
    TReconstructionSetup series(setup);
    series.seriesStack = setup.seriesStack;
    if (!series.multiImage)
        TakeNames(series);
    QDialog dialog(parent);
    dialog.setObjectName("TImageSeriesInspectionDialog");
    dialog.setWindowTitle("Image Series Inspection Window");
    auto *const view = new TImageWidget(&dialog);
    view->zoomEnabled = true;
    view->setMinimumSize(320, 320);
    auto *const dismiss = new QPushButton("Dismiss");
    dismiss->setObjectName("dismiss");
    QObject::connect(dismiss, &QPushButton::clicked, &dialog, &QDialog::accept);

    auto *const controls = new QVBoxLayout;
    controls->addWidget(new TSeriesBrowser(series, *view));
    controls->addStretch();
    controls->addWidget(dismiss, 0, Qt::AlignRight);
    auto *const row = new QHBoxLayout(&dialog);
    row->addWidget(view, 1);
    row->addLayout(controls);
    dialog.resize(900, 664);
    RunDialog(dialog);
}
