#include "reconstruction/inspectiondialog.h"

#include "core/host.h"
#include "frame/imagewidget.h"
#include "reconstruction/seriesbrowser.h"

#include <QDialog>
#include <QHBoxLayout>
#include <QPushButton>

void InspectImageSeries(const TReconstructionSetup &setup, QWidget *parent)
{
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
    controls->addWidget(new TSeriesBrowser(setup, *view));
    controls->addStretch();
    controls->addWidget(dismiss, 0, Qt::AlignRight);
    auto *const row = new QHBoxLayout(&dialog);
    row->addWidget(view, 1);
    row->addLayout(controls);
    dialog.resize(900, 664);
    RunDialog(dialog);
}
