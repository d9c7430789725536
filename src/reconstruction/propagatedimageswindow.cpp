/*
 * Shows, image by image, the amplitude that was measured beside the one that the exit wave gives
 * at a focus, with two figures for their agreement. GoTo is the centre: it sets the controls, has
 * Propagate make the wave if it is missing, hands both images to the views and calls Compare. A
 * new focus empties the entry of the current image and goes through GoTo again. Waves are thus
 * made when they are needed, and PropagateAll fills the gaps before all of them are used. For
 * non-linear runs the given images are shown as they are, and the focus can't be changed.
 */
#include "reconstruction/propagatedimageswindow.h"

#include "core/numbers.h"
#include "documents/imagestack.h"
#include "documents/reconstructionsetup.h"
#include "exitwave/wave.h"
#include "frame/commands.h"
#include "frame/controls.h"
#include "frame/imagewidget.h"
#include "frame/numberbox.h"
#include "frame/screen.h"
#include "frame/scrollarea.h"
#include "processing/chisquare.h"
#include "processing/correlation.h"

#include <QFormLayout>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

namespace {

/// Three quarters of each side, in the middle.
IRect ComparedRegion(const TImage &image)
{
    // Halved first and then laid around the centre, so the region is symmetric: a width of 512
    // gives 192 to each side, from 64 to 448.
    const int halfWidth = RoundToInt(0.75 * image.width) / 2, halfHeight = RoundToInt(0.75 * image.height) / 2;
    return {image.width / 2 - halfWidth, image.height / 2 - halfHeight, image.width / 2 + halfWidth,
            image.height / 2 + halfHeight};
}

QString NameWithFocus(const char *name, float focus)
{
    return QString::asprintf("%s: F = %.1f", name, double(focus));
}

} // namespace

TPropagatedImagesWindow::TPropagatedImagesWindow(const TReconstructionSetup &setup,
                                                 std::vector<TRef<TImage>> propagated,
                                                 std::vector<TRef<TImage>> amplitudes, TRef<TImage> exitWave,
                                                 bool nonLinear)
    : mMicroscope(setup.microscope.InAngstrom()), mSampling(setup.sampling), mExitWave(std::move(exitWave)),
      mNonLinear(nonLinear),
      mWaveView(Named(new TImageWidget(this), "propagatedWave")),
      mImageView(Named(new TImageWidget(this), "imageAmplitude")), mCorrelation(Named(new QLabel, "xcf")),
      mChiSquare(Named(new QLabel, "chiSq")), mFocus(Named(new TNumberBox, "propagatedFocus")),
      mAssignedFocus(Named(new QLineEdit, "assignedFocus")), mPrevious(Named(new QPushButton("Previous"), "previous")),
      mNext(Named(new QPushButton("Next"), "next"))
{
    SetTitle("Comparison of Propagated Waves and Image Amplitudes");
    // The window renames its images and replaces waves, so it works on copies and leaves those of
    // the caller alone. An empty reference stays empty.
    const auto copy = [](const TRef<TImage> &image) {
        return image ? TRef<TImage>::Adopt(new TImage(*image)) : TRef<TImage>();
    };
    // Both lists get one length, so that one index serves for both. Entries added here are empty
    // and are filled by Propagate. The amplitudes, in contrast, must all exist, since they are
    // named without a test.
    propagated.resize(amplitudes.size());
    for (std::size_t i = 0; i < amplitudes.size(); ++i) {
        const std::vector<float> &found = setup.foundFocusTable;
        // The focus that the run found counts; images beyond the end of that table get their
        // nominal one.
        mAssignedFoci.push_back(i < found.size() ? found[i] : setup.NominalFocus(int(i)));
        mAmplitudes.push_back(copy(amplitudes[i]));
        mAmplitudes[i]->SetName(NameWithFocus("Image Amplitude", mAssignedFoci[i]));
        mPropagated.push_back(copy(propagated[i]));
        if (mPropagated[i])
            mPropagated[i]->SetName(NameWithFocus("Propagated Wave", mAssignedFoci[i]));
    }
    // These change with the focus box, while the assigned ones stay as what Reset returns to.
    mFoci = mAssignedFoci;

    auto *const reset = Named(new QPushButton("Reset"), "reset");
    auto *const stackWaves = Named(new QPushButton("Create Image Stack From Propagated Waves"), "createStackFromWaves");
    auto *const stackImages =
        Named(new QPushButton("Create Image Stack From Experimental Image Amplitudes"), "createStackFromImages");
    mFocus->setRange(-10000, 10000);
    // The value is taken when typing ends. Otherwise each digit would start a transform of the
    // whole wave.
    mFocus->setKeyboardTracking(false);
    // Propagate makes nothing for a non-linear run, so a new focus would drop the calculated image
    // with no way to get it back.
    mFocus->setEnabled(!mNonLinear);
    reset->setEnabled(!mNonLinear);
    mAssignedFocus->setEnabled(false);
    for (TImageWidget *const view : {mWaveView, mImageView}) {
        view->setFixedSize(512, 512);
        view->zoomEnabled = true;
    }
    LinkListeners(mWaveView, mImageView, Code("draw"));
    LinkListeners(mImageView, mWaveView, Code("draw"));

    auto *const figures = new QFormLayout;
    figures->addRow("XCC:", mCorrelation);
    figures->addRow("ChiSq:", mChiSquare);
    auto *const foci = new QFormLayout;
    foci->addRow("Propagated Focus [Å]", mFocus);
    foci->addRow("Assigned Focus [Å]", mAssignedFocus);
    auto *const controls = new QGroupBox;
    auto *const row = new QHBoxLayout(controls);
    row->addLayout(figures, 1);
    row->addLayout(foci);
    row->addWidget(reset, 0, Qt::AlignTop);
    row->addStretch(1);
    row->addWidget(mPrevious);
    row->addWidget(mNext);
    auto *const content = new QWidget;
    auto *const grid = new QGridLayout(content);
    grid->addWidget(new QLabel("Propagated Reconstructed Wave (No Post-Processing)"), 0, 0, Qt::AlignHCenter);
    grid->addWidget(new QLabel("Experimental Image Amplitude"), 0, 1, Qt::AlignHCenter);
    grid->addWidget(mWaveView, 1, 0);
    grid->addWidget(mImageView, 1, 1);
    grid->addWidget(new QLabel("Double Click the Image above to Show in a Separate Window"), 2, 0, 1, 2,
                    Qt::AlignHCenter);
    grid->addWidget(stackWaves, 3, 0);
    grid->addWidget(stackImages, 3, 1);
    grid->addWidget(controls, 4, 0, 1, 2);
    setCentralWidget(new TScrollArea(content));
    resize(sizeHint());
    MoveIntoRoom(this);

    connect(mPrevious, &QPushButton::clicked, this, [this] { GoTo(mIndex - 1); });
    connect(mNext, &QPushButton::clicked, this, [this] { GoTo(mIndex + 1); });
    connect(mFocus, qOverload<double>(&QDoubleSpinBox::valueChanged), this, &TPropagatedImagesWindow::SetFocus);
    // Goes through SetFocus, so the wave is made anew from the exit wave, even if the one
    // delivered by the run had been shown at this focus.
    connect(reset, &QPushButton::clicked, this, [this] { SetFocus(double(mAssignedFoci[std::size_t(mIndex)])); });
    connect(stackImages, &QPushButton::clicked, this, [this] { ShowStack("Image Amplitudes", mAmplitudes); });
    connect(stackWaves, &QPushButton::clicked, this, [this] {
        // Images that were not visited yet may have no wave; without this they would be left out
        // of the stack.
        PropagateAll();
        ShowStack("Propagated Waves", mPropagated);
    });
    mWaveView->doubleClickHook = [this](TImageWidget *view) {
        if (view->altDown) // it opens all of them
            PropagateAll();
        return false;
    };
    // Without images GoTo would index empty lists, so it isn't called, and the controls that lead
    // to it are disabled.
    controls->setEnabled(!mAmplitudes.empty());
    if (!mAmplitudes.empty())
        GoTo(0);
    UsePane(*mWaveView);
    SetupMenuCallBacks();
}

void TPropagatedImagesWindow::GoTo(int index)
{
    // The index isn't checked. Enabling the two buttons by position is what keeps their steps
    // within the list.
    mIndex = index;
    mPrevious->setEnabled(index > 0);
    mNext->setEnabled(index < int(mAmplitudes.size()) - 1);
    // Without the blocker, setting the box would call SetFocus, which drops the image and starts
    // GoTo a second time.
    const QSignalBlocker blocker(mFocus);
    mFocus->setValue(double(mFoci[std::size_t(index)]));
    mAssignedFocus->setText(QString::number(double(mAssignedFoci[std::size_t(index)]), 'f', 1));
    // Comes before the lists are handed over, since the view gets a copy of the references and
    // would miss a wave made later.
    Propagate(index);
    // As arrays, so that zoom and place stay from image to image.
    mWaveView->images = mPropagated;
    mImageView->images = mAmplitudes;
    mWaveView->SetImage(mPropagated[std::size_t(index)].Get());
    mImageView->SetImage(mAmplitudes[std::size_t(index)].Get());
    Compare();
}

void TPropagatedImagesWindow::SetFocus(double focus)
{
    mFoci[std::size_t(mIndex)] = float(focus);
    // An empty entry is the sign for Propagate to make the wave at the new focus.
    mPropagated[std::size_t(mIndex)] = {};
    GoTo(mIndex);
}

/// Makes the image unless it is there.
void TPropagatedImagesWindow::Propagate(int index)
{
    // A reference into the list, so the assignment below fills the entry itself and the next visit
    // finds it.
    TRef<TImage> &image = mPropagated[std::size_t(index)];
    if (image || mNonLinear || !mExitWave)
        return;
    const float focus = mFoci[std::size_t(index)];
    // A copy for this focus: neither the half widths nor the start focus may get into the member,
    // which serves the other images too.
    TMicroscope microscope = mMicroscope;
    TakeHalfWidths(microscope); // as in the run
    microscope.startFocus = focus;
    // Starts from the complex exit wave each time, so changes of focus don't add up. The transfer
    // function is applied to the spectrum, and back in real space the phase is dropped, because
    // the measured images hold amplitudes.
    image = TRef<TImage>::Adopt(new TImage(*mExitWave));
    image->array.FFT();
    image->array *= TransferFunction(microscope, image->width, image->height, mSampling, mSampling);
    image->array.IFFT(true, true);
    image->array.ToModulus(false);
    image->ContentChanged();
    image->SetName(NameWithFocus("Propagated Wave", focus));
}

void TPropagatedImagesWindow::PropagateAll()
{
    for (int i = 0; i < int(mPropagated.size()); ++i)
        Propagate(i);
    // The view holds its own list, which lacks the waves that were just made.
    mWaveView->images = mPropagated;
}

void TPropagatedImagesWindow::Compare()
{
    const TRef<TImage> &wave = mPropagated[std::size_t(mIndex)], &image = mAmplitudes[std::size_t(mIndex)];
    // Cleared first, so that no figures of the previous image remain when there is no wave or a
    // comparison gives no result.
    mCorrelation->clear();
    mChiSquare->clear();
    if (!wave)
        return;
    const IRect region = ComparedRegion(*image);
    // The highest value counts wherever it lies, so a shift between the two images doesn't by
    // itself lower the figure as it would a comparison pixel by pixel.
    if (const TRef<TImage> correlation = CrossCorrelateRegion(*wave, *image, &region, &region))
        mCorrelation->setText(QString::number(double(correlation->array.Max()), 'g', 6));
    if (const std::optional<double> chiSquare = ImageChiSquareInRegion(*wave, *image, region))
        mChiSquare->setText(QString::number(*chiSquare, 'g', 6));
}

void TPropagatedImagesWindow::ShowStack(const QString &name, const std::vector<TRef<TImage>> &images)
{
    RunForUser([&] {
        const auto stack = TRef<TImageStack>::Adopt(new TImageStack);
        // Missing waves are skipped, so places in the stack can differ from those in the series;
        // the focus in the name tells which image it is.
        for (const TRef<TImage> &image : images)
            if (image)
                stack->AddImage(new TStackImage(*image, stack.Get()));
        stack->SetName(name);
        stack->Show();
    });
}
