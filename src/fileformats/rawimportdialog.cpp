/*
 * Lets the user describe a headerless file and keeps the fields consistent with its length. The
 * constructor builds the widgets, fills them from the settings and connects them last. From then
 * on, edits of type, offset, sides or image count lead to EstimateSize or SideTyped, which divide
 * the pixels that the file can hold among width, height and number of images. Pressing OK checks
 * the entries before they are copied to the caller's settings.
 */
#include "fileformats/rawimportdialog.h"

#include "core/host.h"
#include "fileformats/rawimport.h"
#include "frame/controls.h"
#include "frame/recordform.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>

#include <algorithm>
#include <climits>
#include <cmath>
#include <optional>

namespace {

/// In the order of their codes, from 1.
const QStringList kDataTypes = {
    "Integer 1 Byte Signed",    "Integer 1 Byte Unsigned",  "Integer 2 Bytes Signed",
    "Integer 2 Bytes Unsigned", "Integer 4 Bytes Signed",   "Integer 4 Bytes Unsigned",
    "Real 4 Bytes",             "Real 8 Bytes",             "Complex 4 Bytes",
    "Complex 8 Bytes",
};

void ShowNumber(QLineEdit *edit, qint64 value)
{
    edit->setText(QString::number(value));
}

qint64 NumberIn(const QLineEdit *edit)
{
    // The limits lie below 2^53, up to which a double holds whole numbers exactly, and well inside
    // qint64. Fractions are cut off: 12.7 gives 12.
    return qint64(std::clamp(edit->text().toDouble(), -9e15, 9e15)); // 0 for other texts
}

} // namespace

// The settings stay the caller's and have to outlive the dialog, which keeps the bare pointer
// until accept writes through it.
TImportRawImageDialog::TImportRawImageDialog(TRawImportSettings *settings, QWidget *parent)
    : QDialog(parent), mSettings(settings)
{
    setWindowTitle(tr("Import Raw Image"));
    Build();
    Fill();
    Connect();
}

void TImportRawImageDialog::Build()
{
    const auto edit = [](const char *name) { return Named(new QLineEdit, name); };
    const auto check = [](const char *name, const QString &text) { return Named(new QCheckBox(text), name); };

    auto *const file = new QGroupBox(tr("File"));
    auto *const fileRows = new QFormLayout(file);
    fileRows->addRow(tr("File Name:"), Named(new QLabel(mSettings->name), "fileName"));
    fileRows->addRow(tr("Length:"), Named(new QLabel(QString::number(mSettings->fileLength)), "fileLength"));

    auto *const type = new QGroupBox(tr("Data Type"));
    auto *const typeRow = new QVBoxLayout(type);
    mDataType = Named(new QComboBox, "dataType");
    mDataType->addItems(kDataTypes);
    typeRow->addWidget(mDataType);

    auto *const size = new QGroupBox(tr("Size"));
    auto *const sizeRows = new QFormLayout(size);
    sizeRows->addRow(mAdjustSize = check("adjustSize", tr("Automatically Estimate Sizes")));
    sizeRows->addRow(tr("Width:"), mWidth = edit("imageWidth"));
    sizeRows->addRow(tr("Height:"), mHeight = edit("imageHeight"));
    sizeRows->addRow(tr("Angle:"), mAngle = Named(NumberField(), "imageAngle"));

    auto *const data = new QGroupBox(tr("Offset to Image Data"));
    auto *const dataRows = new QFormLayout(data);
    dataRows->addRow(tr("Data Offset In Bytes"), mByteOffset = edit("byteOffset"));
    dataRows->addRow(mSwapBytes = check("swapBytes", tr("Swap Bytes")));

    mMultiImageFile = Named(new QGroupBox(tr("Multi Image File")), "multiImageFile");
    mMultiImageFile->setCheckable(true);
    auto *const multiRows = new QFormLayout(mMultiImageFile);
    multiRows->addRow(tr("Number of  Images:"), mImageDepth = edit("imageDepth"));
    auto *const range = new QHBoxLayout;
    range->addWidget(mReadFrom = edit("readFrom"));
    range->addWidget(new QLabel(tr("to")));
    range->addWidget(mReadTo = edit("readTo"));
    range->addWidget(mReadAll = check("readAll", tr("All")));
    multiRows->addRow(tr("Read Image"), range);

    auto *const buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    // QDialog::accept is virtual, so this runs the override below with its checks.
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);

    auto *const layout = new QGridLayout(this);
    layout->addWidget(file, 0, 0);
    layout->addWidget(type, 0, 1);
    layout->addWidget(size, 1, 0, 2, 1);
    layout->addWidget(data, 1, 1);
    layout->addWidget(mMultiImageFile, 2, 1);
    layout->addWidget(buttons, 3, 0, 1, 2);
    const QWidget *const order[] = {mWidth, mHeight, mAngle, mByteOffset, mSwapBytes, mDataType, buttons};
    for (int i = 1; i < 7; ++i)
        setTabOrder(const_cast<QWidget *>(order[i - 1]), const_cast<QWidget *>(order[i]));
}

void TImportRawImageDialog::Fill()
{
    // Type codes count from 1 and the rows of the box from 0; accept adds the 1 again.
    mDataType->setCurrentIndex(mSettings->dataType - 1);
    mSwapBytes->setChecked(mSettings->swapBytes);
    mAngle->setText(QString::number(double(mSettings->angle), 'g', 6));
    ShowNumber(mByteOffset, mSettings->byteOffset);
    mAdjustSize->setChecked(true);
    mMultiImageFile->setChecked(false);
    mReadAll->setChecked(true);
    ShowNumber(mImageDepth, mSettings->imageCount);
    ShowNumber(mReadFrom, 1);
    ShowNumber(mReadTo, 1);

    const bool known = mSettings->width > 0 && mSettings->height > 0;
    // 1024 stays where no estimate is possible, as for a file without a whole pixel behind the
    // offset.
    ShowNumber(mWidth, known ? mSettings->width : 1024);
    ShowNumber(mHeight, known ? mSettings->height : 1024);
    // The estimate reads type, offset, image count and its check box, so these must be filled in
    // before.
    if (!known)
        EstimateSize();
    mWidth->selectAll();
    mWidth->setFocus();
}

// textEdited and clicked come from the user's actions and not from setText or setChecked, so
// fields that the handlers write don't set off further handlers. currentIndexChanged also comes
// from changes by code, which is why Fill has to run before this.
void TImportRawImageDialog::Connect()
{
    const auto estimate = [this] { EstimateSize(); };
    connect(mDataType, qOverload<int>(&QComboBox::currentIndexChanged), this, estimate);
    connect(mByteOffset, &QLineEdit::textEdited, this, estimate);
    connect(mWidth, &QLineEdit::textEdited, this, [this] { SideTyped(mWidth, mHeight); });
    connect(mHeight, &QLineEdit::textEdited, this, [this] { SideTyped(mHeight, mWidth); });
    connect(mImageDepth, &QLineEdit::textEdited, this, [this] {
        if (mReadAll->isChecked())
            ReadAllImages();
        EstimateSize();
    });
    connect(mMultiImageFile, &QGroupBox::clicked, this, &TImportRawImageDialog::SetMultiImageFile);
    connect(mReadAll, &QCheckBox::clicked, this, [this](bool on) {
        if (on)
            ReadAllImages();
    });
    connect(mReadFrom, &QLineEdit::textEdited, this, &TImportRawImageDialog::RangeTyped);
    connect(mReadTo, &QLineEdit::textEdited, this, &TImportRawImageDialog::RangeTyped);
}

qint64 TImportRawImageDialog::PixelsInFile() const
{
    // An offset below 0 counts as 0, and one past the end leaves 0 pixels. A file of 2097166 bytes
    // with offset 14 and 2 bytes per pixel gives 2097152 / 2 = 1048576.
    const qint64 bytes = mSettings->fileLength - std::max<qint64>(NumberIn(mByteOffset), 0);
    return std::max<qint64>(bytes, 0) / BytesPerPixel(mDataType->currentIndex() + 1);
}

int TImportRawImageDialog::ImageCount() const
{
    // EstimateSize divides by this, so an empty or zero field has to count as 1.
    return int(std::clamp<qint64>(NumberIn(mImageDepth), 1, INT_MAX));
}

void TImportRawImageDialog::EstimateSize()
{
    const qint64 pixels = PixelsInFile() / ImageCount();
    if (!mAdjustSize->isChecked() || pixels < 1)
        return;
    // A side that was cleared or set to 0 no longer counts as typed.
    const bool isTyped = mTypedSide && NumberIn(mTypedSide) > 0;
    QLineEdit *const side = isTyped ? mTypedSide : mWidth;
    const qint64 length = isTyped ? NumberIn(side) : qint64(std::sqrt(double(pixels)));
    if (length > pixels)
        return;
    if (!isTyped)
        ShowNumber(side, length);
    ShowNumber(side == mWidth ? mHeight : mWidth, pixels / length);
}

// For a single image the other side follows. With several, the other side is kept and their number
// follows: in a file of 1048576 pixels, 256 typed beside 512 gives 1048576 / 256 / 512 = 8.
void TImportRawImageDialog::SideTyped(QLineEdit *typed, const QLineEdit *other)
{
    // Remembered before the checks, because later changes of type, offset or image count start
    // from this side.
    mTypedSide = typed;
    const qint64 length = NumberIn(typed), pixels = PixelsInFile();
    if (!mAdjustSize->isChecked() || length < 1 || length > pixels)
        return;
    if (!mMultiImageFile->isChecked())
        return EstimateSize();
    const qint64 otherLength = NumberIn(other);
    // Without another side, or if not even one image of this size fits, there is no number to
    // show.
    if (otherLength < 1 || otherLength > pixels / length)
        return;
    ShowNumber(mImageDepth, pixels / length / otherLength);
    if (mReadAll->isChecked())
        ReadAllImages();
}

void TImportRawImageDialog::SetMultiImageFile(bool on)
{
    if (!on) {
        // EstimateSize divides by this field even while the group is off, so it has to go back to
        // 1.
        ShowNumber(mImageDepth, 1);
        mReadAll->setChecked(true);
    }
    ReadAllImages();
    EstimateSize();
}

void TImportRawImageDialog::ReadAllImages()
{
    ShowNumber(mReadFrom, 1);
    ShowNumber(mReadTo, ImageCount());
}

void TImportRawImageDialog::RangeTyped()
{
    // With 8 images, 1 to 8 ticks the box and 2 to 8 clears it.
    mReadAll->setChecked(NumberIn(mReadFrom) == 1 && NumberIn(mReadTo) == ImageCount());
}

// The checks come before the first assignment, so a refused entry leaves the settings untouched.
void TImportRawImageDialog::accept()
{
    const bool several = mMultiImageFile->isChecked();
    for (QLineEdit *const edit : {mWidth, mHeight, mImageDepth, mReadFrom, mReadTo}) {
        // While the group is off its fields aren't checked, and 1 is stored in their place.
        const bool counts = several || edit == mWidth || edit == mHeight;
        if (counts && !TypedNumber(edit, true, 1, INT_MAX))
            return;
    }
    const std::optional<double> angle = TypedNumber(mAngle, false, 1, 179);
    if (!angle || !TypedNumber(mByteOffset, true, 0, double(mSettings->fileLength)))
        return;
    mSettings->imageCount = several ? int(NumberIn(mImageDepth)) : 1;
    mSettings->firstImage = several ? int(NumberIn(mReadFrom)) : 1;
    mSettings->lastImage = several ? int(NumberIn(mReadTo)) : 1;
    // The checks above keep the sides within 1 to INT_MAX, so the casts lose nothing.
    mSettings->width = int(NumberIn(mWidth));
    mSettings->height = int(NumberIn(mHeight));
    mSettings->angle = float(*angle);
    mSettings->byteOffset = NumberIn(mByteOffset);
    mSettings->dataType = mDataType->currentIndex() + 1;
    mSettings->swapBytes = mSwapBytes->isChecked();
    QDialog::accept();
}

bool AskForRawLayout(TRawImportSettings &settings)
{
    TImportRawImageDialog dialog(&settings);
    return RunDialog(dialog);
}
