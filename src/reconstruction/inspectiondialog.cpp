#include "reconstruction/inspectiondialog.h"

#include "core/host.h"
#include "documents/image.h"
#include "documents/reconstructionsetup.h"
#include "fileformats/series.h"
#include "frame/imagewidget.h"

#include <QDialog>
#include <QFileInfo>
#include <QGroupBox>
#include <QHBoxLayout>
#include <QLabel>
#include <QPushButton>
#include <QRadioButton>

namespace {

class TImageSeriesInspectionDialog : public QDialog {
public:
    TImageSeriesInspectionDialog(const TReconstructionSetup &setup, QWidget *parent);

private:
    void GoTo(int index);
    void ShowImage();
    void UpdateButtons();

    const TReconstructionSetup &mSetup;
    TRef<TImage> mImage; ///< as it is in the series
    int mIndex = 0;
    TImageWidget *mView = new TImageWidget(this);
    QRadioButton *mAsImage = new QRadioButton("Image"), *mAsTransform = new QRadioButton("Fourier Transform");
    QLabel *mName = new QLabel;
    QPushButton *mPrevious = new QPushButton("Previous"), *mNext = new QPushButton("Next");
};

TImageSeriesInspectionDialog::TImageSeriesInspectionDialog(const TReconstructionSetup &setup, QWidget *parent)
    : QDialog(parent), mSetup(setup)
{
    setWindowTitle("Image Series Inspection Window");
    mView->zoomEnabled = true;
    mView->setMinimumSize(320, 320);
    mAsImage->setObjectName("viewImage");
    mAsTransform->setObjectName("viewFourierTransform");
    mName->setObjectName("imageName");
    mPrevious->setObjectName("previousImage");
    mNext->setObjectName("nextImage");
    auto *const dismiss = new QPushButton("Dismiss");
    dismiss->setObjectName("dismiss");

    auto *const kinds = new QGroupBox("View");
    auto *const kindColumn = new QVBoxLayout(kinds);
    kindColumn->addWidget(mAsImage);
    kindColumn->addWidget(mAsTransform);
    mAsImage->setChecked(true);
    auto *const steps = new QHBoxLayout;
    steps->addWidget(mPrevious);
    steps->addWidget(mNext);
    auto *const controls = new QVBoxLayout;
    controls->addWidget(kinds);
    controls->addWidget(new QLabel("Displayed Image:"));
    controls->addWidget(mName);
    controls->addLayout(steps);
    controls->addStretch();
    controls->addWidget(dismiss, 0, Qt::AlignRight);
    auto *const row = new QHBoxLayout(this);
    row->addWidget(mView, 1);
    row->addLayout(controls);
    resize(900, 664);

    connect(mAsTransform, &QRadioButton::toggled, this, [this] { ShowImage(); });
    connect(mPrevious, &QPushButton::clicked, this, [this] { GoTo(mIndex - 1); });
    connect(mNext, &QPushButton::clicked, this, [this] { GoTo(mIndex + 1); });
    connect(dismiss, &QPushButton::clicked, this, &QDialog::accept);
    UpdateButtons();
    GoTo(0);
}

/// The image before stays when the new one can't be read.
void TImageSeriesInspectionDialog::GoTo(int index)
{
    const QString name = SeriesImageName(mSetup, index);
    if (!mSetup.multiImage && !QFileInfo::exists(mSetup.seriesDirectory + '/' + name))
        return ShowMessage(QString("The file %1 does not exist!").arg(name));
    const TRef<TImage> image = ReadNextSeriesImage(mSetup, index);
    if (!image)
        return;
    mImage = image;
    mIndex = index;
    mName->setText(name);
    UpdateButtons();
    ShowImage();
}

void TImageSeriesInspectionDialog::ShowImage()
{
    if (!mImage)
        return;
    const auto shown = TRef<TImage>::Adopt(new TImage(*mImage));
    if (mAsTransform->isChecked())
        shown->FFT();
    mView->SetImage(shown.Get());
}

void TImageSeriesInspectionDialog::UpdateButtons()
{
    mPrevious->setEnabled(mIndex > 0);
    mNext->setEnabled(mIndex < CountSeriesImages(mSetup) - 1);
}

} // namespace

void InspectImageSeries(const TReconstructionSetup &setup, QWidget *parent)
{
    TImageSeriesInspectionDialog dialog(setup, parent);
    RunDialog(dialog);
}
