/*
 * Steps through a series one image at a time and hands each to a view, either as it was read or as
 * its Fourier transform. Both step buttons go through GoTo, which reads and keeps an image and
 * then calls ShowImage; a change of the kind of view calls ShowImage alone, with no new read.
 * Index, name and buttons change only after a successful read, so a failed one leaves them as they
 * were.
 */
#include "reconstruction/seriesbrowser.h"

#include "core/report.h"
#include "documents/reconstructionsetup.h"
#include "fileformats/series.h"
#include "frame/imagewidget.h"

#include <QFileInfo>
#include <QGroupBox>
#include <QHBoxLayout>
#include <QLabel>
#include <QPushButton>
#include <QRadioButton>

TSeriesBrowser::TSeriesBrowser(const TReconstructionSetup &setup, TImageWidget &view)
    : QWidget(view.parentWidget()), mSetup(setup), mView(view), mAsTransform(new QRadioButton("Fourier Transform")), mName(new QLabel),
      mPrevious(new QPushButton("Previous")), mNext(new QPushButton("Next"))
{
    auto *const asImage = new QRadioButton("Image");
    asImage->setObjectName("viewImage");
    asImage->setChecked(true);
    mAsTransform->setObjectName("viewFourierTransform");
    mName->setObjectName("imageName");
    mPrevious->setObjectName("previousImage");
    mNext->setObjectName("nextImage");

    auto *const kinds = new QGroupBox("View");
    auto *const kindColumn = new QVBoxLayout(kinds);
    kindColumn->addWidget(asImage);
    kindColumn->addWidget(mAsTransform);
    auto *const steps = new QHBoxLayout;
    steps->addWidget(mPrevious);
    steps->addWidget(mNext);
    auto *const column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->addWidget(kinds);
    column->addWidget(new QLabel("Displayed Image:"));
    column->addWidget(mName);
    column->addLayout(steps);

    // One connection serves both radio buttons: they exclude each other, and toggled also comes
    // when this one is switched off.
    connect(mAsTransform, &QRadioButton::toggled, this, &TSeriesBrowser::ShowImage);
    connect(mPrevious, &QPushButton::clicked, this, [this] { GoTo(mIndex - 1); });
    connect(mNext, &QPushButton::clicked, this, [this] { GoTo(mIndex + 1); });
    // Set before the first read, since GoTo returns early when that fails. Next then still leads
    // to index 1.
    mPrevious->setEnabled(false);
    mNext->setEnabled(CountSeriesImages(setup) > 1);
    GoTo(0);
}

/// The image before stays when the new one can't be read.
void TSeriesBrowser::GoTo(int index)
{
    const QString name = SeriesImageName(mSetup, index);
    if (!mSetup.multiImage && !QFileInfo::exists(mSetup.seriesDirectory + '/' + name))
        return ShowMessage(QString("The file %1 does not exist!").arg(name));
    TMessageCollector reasons;
    const TRef<TImage> image = ReadNextSeriesImage(mSetup, index);
    if (!image)
        return ShowMessage((QStringList("Failed to load " + name) + reasons.Take()).join('\n'));
    mImage = image;
    mIndex = index;
    mName->setText(name);
    mPrevious->setEnabled(index > 0);
    mNext->setEnabled(index < CountSeriesImages(mSetup) - 1);
    ShowImage();
    // The first call comes from the constructor, before anyone can be connected, so an owner must
    // ask Index() or IsEmpty() for the first image.
    emit imageChanged();
}

void TSeriesBrowser::ShowImage()
{
    if (!mImage)
        return;
    // FFT() works in place, so a copy is transformed and mImage stays ready for switching back.
    const auto shown = TRef<TImage>::Adopt(new TImage(*mImage));
    if (mAsTransform->isChecked())
        shown->FFT();
    mView.SetImage(shown.Get());
}
