/*
 * Shows a series of aligned images one at a time, plays it in a loop, writes it to files and
 * records it as a movie. ShowImage sets the current index for the loop timer and the movie
 * recorder alike, and MovieFrame draws whichever image that index names. Saving and exporting
 * differ in names and number types but share WriteFiles, which pairs images and paths by position.
 * The series must hold at least one image, since the index is clamped to the last one and wrapped
 * by their number.
 */
#include "reconstruction/alignedimageswindow.h"

#include "core/filenames.h"
#include "core/host.h"
#include "core/job.h"
#include "core/waitcursor.h"
#include "fileformats/imagefiles.h"
#include "fileformats/imagewriter.h"
#include "fileformats/series.h"
#include "frame/commands.h"
#include "frame/controls.h"
#include "frame/imagewidget.h"
#include "frame/recordform.h"
#include "frame/screen.h"
#include "frame/scrollarea.h"

#include <QComboBox>
#include <QFileInfo>
#include <QGroupBox>
#include <QHBoxLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPainter>
#include <QPushButton>

#include <algorithm>
#include <cmath>

namespace {

/// Ends at the first file that can't be written, of which the user has heard, and when he stops it.
template<typename TWrite>
void WriteFiles(const std::vector<TRef<TImage>> &images, const QStringList &paths, TWrite write)
{
    // The whole list is checked before the first file is written, so a refusal here leaves nothing
    // half done.
    if (!MayReplaceFiles(paths))
        return;
    // Held until the function returns, because the loop below lets events in while files are being
    // written.
    const TJobGuard job;
    if (!job)
        return;
    const TWaitCursor waiting;
    const auto progress = NewLateProgressReporter("Saving Images");
    for (size_t i = 0; i < images.size(); ++i) {
        ProcessEventsIfDue();
        // The fraction counts finished images: four of them report 0, 0.25, 0.5 and 0.75. Files
        // written before a stop or a failure remain.
        if (progress->Report(float(i) / float(images.size())) || !write(*images[i], paths[int(i)]))
            return;
    }
}

/// Whether numbers of this type are about as good as the values: they have room for them, and
/// no image would be left with a few steps of grey.
bool HoldsImages(int typeCode, const std::vector<TRef<TImage>> &images)
{
    // Relies on the integer codes being consecutive. Any other code gives false, which makes
    // saveImages fall back to floats.
    if (typeCode < kInt8 || typeCode > kUInt32)
        return false;
    const bool isSigned = typeCode == kInt8 || typeCode == kInt16 || typeCode == kInt32;
    // Two signed bytes give 2^15 - 1 = 32767 and -32768, two unsigned bytes 65535 and 0.
    const double most = std::ldexp(1.0, 8 * BytesPerPixel(typeCode) - isSigned) - 1, least = isSigned ? -most - 1 : 0;
    return std::all_of(images.begin(), images.end(), [=](const TRef<TImage> &image) {
        const TValueRange range = FiniteRange(image->array);
        // An image with values from 0 to 1 would fit into 16 bits but fails here, as its maximum
        // is below 255. One such image decides for the whole series, so all files get the same
        // type.
        return !image->isComplex && range.max >= std::min(most, 255.0) && range.min >= least && range.max <= most;
    });
}

} // namespace

// The view exists before the layout takes it, and MakeControls has to run before ShowImage, which
// sets the name label and the Previous and Next buttons.
TAlignedImagesWindow::TAlignedImagesWindow(const TReconstructionSetup &setup, std::vector<TRef<TImage>> images)
    : mSetup(setup), mImages(std::move(images)), mView(Named(new TImageWidget(this), "imageWidget"))
{
    setObjectName("TAlignedImagesWindow");
    mView->setMinimumSize(320, 320);
    mView->zoomEnabled = true;
    auto *const content = new QWidget;
    auto *const row = new QHBoxLayout(content);
    row->addWidget(mView, 1);
    row->addWidget(MakeControls());
    setCentralWidget(new TScrollArea(content));

    connect(&mPlayer, &QTimer::timeout, this, &TAlignedImagesWindow::loopImage);
    // Counterpart of createMovie, which disables these two buttons once a recording has started.
    connect(&mRecorder, &TVideoRecorder::stopped, this, [this] {
        mPlay->setEnabled(true);
        mCreateMovie->setEnabled(true);
    });
    resize(900, 640);
    MoveIntoRoom(this);
    SetTitle("Aligned Images");
    mView->SetImageArray(mImages);
    ShowImage(0);
    UsePane(*mView);
    SetupMenuCallBacks();
    show();
    bringToFront();
}

TAlignedImagesWindow::~TAlignedImagesWindow()
{
    // Disconnected before the stop, so that the stopped signal can't reach a window that is being
    // destroyed.
    mRecorder.disconnect(this);
    mRecorder.Stop(); // while there is a view
}

QWidget *TAlignedImagesWindow::MakeControls()
{
    const auto help = [](const QString &text) {
        auto *const label = new QLabel(text);
        label->setWordWrap(true);
        return label;
    };
    mPrevious = Button("Previous", "previousImage", [this] { previousImage(); });
    mNext = Button("Next", "nextImage", [this] { nextImage(); });
    mPlay = Button("Play Loop", "playMovie", [this] { playLoop(); });
    mCreateMovie = Button("Create Movie...", "createMovie", [this] { createMovie(); });
    mName = Named(help({}), "imageName");
    mDelay = Named(new QLineEdit("100"), "delayTime");
    auto *const types = Named(new QComboBox, "dataType");
    types->addItems({"Integer 1 Byte Signed", "Integer 1 Byte Unsigned", "Integer 2 Bytes Signed",
                     "Integer 2 Bytes Unsigned", "Integer 4 Bytes Signed", "Integer 4 Bytes Unsigned",
                     "Real 4 Bytes"});
    // The entries stand in the order of the type codes, which begin at 1, so entry 0 is code 1 and
    // "Real 4 Bytes" is code 7. Inserting or moving an entry would export another type than the
    // one shown. The choice is set before the signal is connected and so doesn't trigger the
    // handler.
    types->setCurrentIndex(mExportType - 1);
    KeepFromWheel(*types);
    connect(types, qOverload<int>(&QComboBox::currentIndexChanged), this, [this](int i) { mExportType = i + 1; });

    auto *const controls = new QWidget;
    auto *const column = new QVBoxLayout(controls);
    auto *const exports = new QGroupBox("Export Images");
    auto *const exportColumn = new QVBoxLayout(exports);
    exportColumn->addWidget(new QLabel("Data Type:"));
    exportColumn->addWidget(types);
    exportColumn->addWidget(Button("Export...", "exportImages", [this] { exportImages(); }));

    column->addWidget(Row({mPrevious, mNext}));
    column->addWidget(mName);
    column->addWidget(mPlay);
    column->addWidget(Row({new QLabel("Time between frames"), mDelay, new QLabel("msec")}));
    column->addWidget(mCreateMovie);
    column->addWidget(help("Double clicking in the image will cause it to open in a separate window"));
    column->addWidget(help("Double clicking ( + Option Key Down) in the image will cause an ImageStack to open in a "
                           "separate window"));
    column->addStretch();
    column->addWidget(Button("Save Aligned Images", "saveImages", [this] { saveImages(); }));
    column->addWidget(exports);
    controls->setFixedWidth(std::max(240, controls->minimumSizeHint().width()));
    return controls;
}

// --- looking through

void TAlignedImagesWindow::ShowImage(int index)
{
    const int last = int(mImages.size()) - 1;
    // Out of range indices end at the nearest image: of five images, -1 shows the first and 7 the
    // last.
    mIndex = std::clamp(index, 0, last);
    mName->setText(SeriesImageName(mSetup, mIndex));
    mPrevious->setEnabled(mIndex > 0);
    mNext->setEnabled(mIndex < last);
    mView->SetImage(mImages[size_t(mIndex)].Get());
}

void TAlignedImagesWindow::loopImage()
{
    // Wraps around: after index 4 of five images comes (4 + 1) % 5 = 0.
    ShowImage((mIndex + 1) % int(mImages.size()));
}

void TAlignedImagesWindow::playLoop()
{
    // The same button starts and stops the loop, so a second press ends here.
    if (mPlayer.isActive())
        return StopPlaying();
    // Text that is no number reads as 0 and negative delays are raised to 0, which makes the timer
    // fire as soon as the event loop is free. The field is read only here, so an edit during play
    // counts from the next start.
    mPlayer.start(std::max(mDelay->text().toInt(), 0));
    mPlay->setText("Stop");
}

void TAlignedImagesWindow::StopPlaying()
{
    mPlayer.stop();
    mPlay->setText("Play Loop");
}

// --- files

QStringList TAlignedImagesWindow::FileNames(const QString &baseName, const QString &extension) const
{
    // One name per image in the order of the images, as WriteFiles needs it.
    QStringList names;
    for (int i = 0; i < int(mImages.size()); ++i)
        names << SeriesFileName(mSetup, baseName, i, extension);
    return names;
}

void TAlignedImagesWindow::saveImages()
{
    // These defaults describe raw data in the type of the series. The TIFF and MRC branches
    // replace the kind and the extension.
    int kind = kSaveRawFloat, type = mSetup.dataType;
    // Files of a camera can't be written, and raw data under their names not be opened.
    QString extension = mSetup.fileFormat == kFromNowhere && !mSetup.multiImage ? mSetup.seriesExtension : ".raw";
    if (mSetup.fileFormat == kFromTIFF) {
        // The 16 bit form is taken only if every image fits; a single negative value in one of
        // them turns the whole series into float files.
        kind = HoldsImages(kUInt16, mImages) ? kSaveTIFF16 : kSaveTIFFFloat;
        extension = ".tif";
    } else if (mSetup.fileFormat == kFromMRC) {
        kind = kSaveMRC;
        extension = ".mrc";
    } else if (!HoldsImages(type, mImages)) {
        // Reached only for raw files: an unsigned byte series with a value of 300 is written as
        // floats instead.
        type = kFloat32;
    }
    const QString path = mSetup.seriesDirectory + '/' + mSetup.baseName + "aligned_";
    // Any result other than kWritten ends the series at that file.
    WriteFiles(mImages, FileNames(path, extension), [=, this](const TImage &image, const QString &file) {
        return image.SaveAsType(file, type, mSetup.byteSwap, kind) == TSaveResult::kWritten;
    });
}

void TAlignedImagesWindow::exportImages()
{
    // Asked before the dialog, so that nobody picks a name for an export that can't start.
    // WriteFiles still takes its own guard.
    if (!TJobGuard::MayStart())
        return;
    QString path;
    const QString proposed = mSetup.seriesDirectory + '/' + mSetup.baseName + "Series_";
    if (!GetSaveFileName("Image Series Base name", proposed, path, Code("BIN ")))
        return;
    // A suffix typed by the user is dropped before the image names are formed. The chosen type is
    // used as it is, without HoldsImages.
    WriteFiles(mImages, FileNames(WithoutSuffix(path), ".raw"), [this](const TImage &image, const QString &file) {
        return image.ExportRaw(file, mExportType, false);
    });
}

// --- the movie

/// The whole image, as large as it fits into the view.
QImage TAlignedImagesWindow::MovieFrame() const
{
    TImage &image = *mImages[size_t(mIndex)];
    const QSize size = image.PictureSize().scaled(mView->size(), Qt::KeepAspectRatio).toSize();
    // MPEG video commonly halves the colour resolution, which needs even sides. A picture of 1000
    // by 500 in a view of 641 by 480 scales to 641 by 321 and becomes 640 by 320; very thin
    // pictures still get 2 pixels.
    QImage frame(std::max(size.width() & ~1, 2), std::max(size.height() & ~1, 2), QImage::Format_RGB32);
    // A new QImage has undefined content, so it is filled before anything is drawn.
    frame.fill(Qt::black);
    QPainter painter(&frame);
    image.DrawImage(&painter, QRectF(0, 0, image.width, image.height), frame.rect(), true);
    return frame;
}

void TAlignedImagesWindow::createMovie()
{
    const QString name = FileNameFor(QFileInfo(mSetup.seriesPath).fileName(), "mpg");
    QString path;
    if (!GetSaveFileName("Save as a Movie File...", mSetup.seriesDirectory + '/' + name, path, Code("MPEG")))
        return;
    // The loop timer also calls ShowImage and could change the index between showing an image and
    // taking its frame. Stopping comes after the dialog, so cancelling leaves the loop running.
    StopPlaying();
    const auto show = [this](int index) {
        ShowImage(index);
        return true;
    };
    // MovieFrame takes no index and draws the current image, so the recorder has to show an image
    // before it asks for the frame.
    const bool isRecording = mRecorder.Start({int(mImages.size()), show, [this] { return MovieFrame(); }}, path);
    // If the recording doesn't start, both buttons stay usable.
    mPlay->setEnabled(!isRecording);
    mCreateMovie->setEnabled(!isRecording);
}
