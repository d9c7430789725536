/*
 * Shows how one image is turned into screen colours and lets the user change it. SetImage binds an
 * image and fills the controls from it. Changes by the user go into the image first, then
 * ShowCurve or ShowValues reads the outcome back. mContrast and mBrightness are working copies
 * that reach the image only through ApplyRange. Without a bound image the slots do nothing. The
 * free function and the TWindowHost methods at the end find the window through one pointer.
 */
#include "frame/imagecontrolwindow.h"

#include "core/numbers.h"
#include "documents/image3d.h"
#include "documents/imagestack.h"
#include "frame/colortableframe.h"
#include "frame/controls.h"
#include "frame/look.h"
#include "frame/lutdisplay.h"
#include "frame/numberbox.h"
#include "frame/resources.h"
#include "frame/scrollarea.h"
#include "frame/windowhost.h"

#include <QCheckBox>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QSignalBlocker>
#include <QSlider>
#include <QSpinBox>

#include <cmath>

namespace {

// Set by the constructor and cleared by the destructor. The functions at the end test it, so they
// do nothing before the window exists and after it has gone.
TImageControlWindow *Window = nullptr;

QVector<QRgb> GreyRamp()
{
    QVector<QRgb> colours(256);
    for (int i = 0; i < 256; ++i)
        colours[i] = qRgb(i, i, i);
    return colours;
}

// The hue goes round the full circle: entry 0 is red, entry 85 (a third of the way) is green, and
// entry 255 is red again.
QVector<QRgb> Rainbow()
{
    QVector<QRgb> colours(256);
    for (int i = 0; i < 256; ++i)
        colours[i] = QColor::fromHsvF(i / 255.0, 1, 1).rgb();
    return colours;
}

// Six significant digits: 1234567 appears as 1.23457e+06. Since setBlackWhiteLevels reads the text
// of the fields, applying such a number uses the rounded one.
QString LevelText(float value)
{
    return QString::number(value, 'g', 6);
}

/// What is being typed stays, and a marked number stays marked: what is typed next replaces it.
void ShowLevel(QLineEdit &field, float value)
{
    if (IsBeingTyped(field))
        return;
    // Has to be asked first, because setText drops the selection.
    const bool isMarked = field.hasSelectedText();
    field.setText(LevelText(value));
    if (isMarked)
        field.selectAll();
}

// Makes a control without a parent. The layout that takes it in provides one later, and with it
// the deletion.
template<typename T, typename... TArguments>
T *NewControl(const char *name, TArguments... arguments)
{
    auto *control = new T(arguments...);
    control->setObjectName(name);
    return control;
}

QLabel *Centred(const char *text)
{
    auto *label = new QLabel(text);
    label->setAlignment(Qt::AlignHCenter | Qt::AlignBottom);
    return label;
}

} // namespace

TImageControlWindow::TImageControlWindow(QWidget *parent)
    : TFloatingWindow("Image Control", parent), mControls(new QWidget), mGreys(GreyRamp()), mRainbow(Rainbow()),
      mOutputColours(mGreys)
{
    Window = this;
    setObjectName("TImageControlWindow");

    auto *column = new QVBoxLayout(mControls);
    column->setContentsMargins(6, 6, 6, 6);
    column->setSpacing(5);
    column->addLayout(NewColourRow());
    column->addLayout(NewButtonRow());
    column->addWidget(NewSliceRow());
    column->addLayout(NewSliders());
    column->addWidget(NewSurveyBox());
    column->addLayout(NewLevels());
    UseSmallFont(mControls);

    auto *const area = new TScrollArea(mControls); // for low screens
    area->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    mControls->setMinimumWidth(1); // narrower than they ask for
    auto *const whole = new QVBoxLayout(this);
    whole->setContentsMargins(0, 0, 0, 0);
    whole->addWidget(area);
    // The height is what the area asks for. TFloatingWindow::Place may cut it down to fit the
    // screen, and then the area scrolls.
    setFixedSize(168, area->sizeHint().height());
    // Must follow the making of the rows, since it clears labels and fields that NewLevels
    // creates.
    ShowNothing();
}

TImageControlWindow::~TImageControlWindow()
{
    Window = nullptr;
}

// ---- the controls

QLayout *TImageControlWindow::NewColourRow()
{
    mColorScale = NewControl<TColorTableFrame>("ColorScale");
    mColorScale->SetColorTable(&mGreys);
    mPickColors = NewControl<TColorTableFrame>("PickColors");
    mPickColors->SetColorTable(&mRainbow);
    mOutputScale = NewControl<TColorTableDisplayFrame>("OutputScale");
    // The strip works on the member itself: ShowCurve refills the same colours and asks for a
    // redraw, and outputColorTableChanged passes them on to the image.
    mOutputScale->SetColorTable(&mOutputColours);
    mOutputScale->editable = true;
    mOutputScale->setCursor(Qt::SizeVerCursor);
    mOutputScale->setToolTip("Drag to shift the colors.\nDrag with Alt held to paint the picked color.");
    for (TColorTableFrame *picker : {mColorScale, mPickColors}) {
        picker->setCursor(PickerCursor());
        picker->setToolTip("Pick a color");
        connect(picker, &TColorTableFrame::colorPicked, mOutputScale, &TColorTableFrame::setPickerColor);
    }
    // Two kinds of edit arrive separately: this one hands the colours to the image, the next one
    // copies the strip's index map into the image's outputLut.
    connect(mOutputScale, &TColorTableFrame::colorTableChanged, this,
            &TImageControlWindow::outputColorTableChanged);
    connect(mOutputScale, &TColorTableFrame::colorTableEntriesChanged, this,
            &TImageControlWindow::outputColorLUTChanged);

    mDisplayLUT = NewControl<TLUTDisplay>("displayLUT");
    mDisplayLUT->setToolTip("Drag across a part of the range to spread it");
    connect(mDisplayLUT, &TLUTDisplay::rangeSelected, this, &TImageControlWindow::SetLevels);

    auto *row = new QHBoxLayout;
    row->setSpacing(0);
    for (TColorTableFrame *strip : {mColorScale, mPickColors, static_cast<TColorTableFrame *>(mOutputScale)})
        strip->setFixedSize(16, 80);
    mDisplayLUT->setFixedHeight(80);
    row->addWidget(mColorScale);
    row->addWidget(mPickColors);
    row->addSpacing(10);
    row->addWidget(mOutputScale);
    row->addSpacing(4);
    row->addWidget(mDisplayLUT, 1);
    return row;
}

QLayout *TImageControlWindow::NewButtonRow()
{
    auto *invert = NewControl<QPushButton>("invert", "Invert");
    connect(invert, &QPushButton::clicked, this, &TImageControlWindow::invertLUT);
    auto *reset = NewControl<QPushButton>("reset", "Reset");
    connect(reset, &QPushButton::clicked, this, &TImageControlWindow::resetLUT);
    mLogScale = NewControl<QCheckBox>("LogScale", "Log Scale");
    connect(mLogScale, &QCheckBox::toggled, this, &TImageControlWindow::setLogScale);

    auto *grid = new QGridLayout;
    grid->setSpacing(4);
    grid->addWidget(invert, 0, 0);
    grid->addWidget(reset, 0, 1);
    grid->addWidget(mLogScale, 1, 0, 1, 2);
    return grid;
}

QWidget *TImageControlWindow::NewSliceRow()
{
    mSlice = NewControl<TCountBox>("imageIndex");
    mSlice->setRange(1, 1);
    mSlice->setWrapping(true);
    // The slot hears of a number only when typing is finished. Otherwise typing 12 would show
    // slice 1 on the way.
    mSlice->setKeyboardTracking(false);
    connect(mSlice, QOverload<int>::of(&QSpinBox::valueChanged), this, &TImageControlWindow::setImageSlice);
    mSliceCount = NewControl<QLabel>("imageDepth_2", "1");

    mSliceRow = new QWidget;
    mSliceRow->setEnabled(false);
    auto *row = new QHBoxLayout(mSliceRow);
    row->setContentsMargins(0, 0, 0, 0);
    row->addWidget(new QLabel("Slice "));
    row->addWidget(mSlice, 1);
    row->addWidget(new QLabel("of"));
    row->addWidget(mSliceCount);
    return mSliceRow;
}

QLayout *TImageControlWindow::NewSliders()
{
    mBrightnessSlider = NewControl<QSlider>("brightness", Qt::Horizontal);
    mContrastSlider = NewControl<QSlider>("contrast", Qt::Horizontal);
    for (QSlider *slider : {mBrightnessSlider, mContrastSlider}) {
        slider->setRange(0, 100);
        // Set before the connections below, so no slot runs while the window is still being built.
        slider->setValue(50);
    }
    connect(mBrightnessSlider, &QSlider::valueChanged, this, &TImageControlWindow::brightnessChanged);
    connect(mContrastSlider, &QSlider::valueChanged, this, &TImageControlWindow::contrastChanged);

    auto *column = new QVBoxLayout;
    column->setSpacing(0);
    column->addWidget(Centred("Brightness"));
    column->addWidget(mBrightnessSlider);
    column->addWidget(Centred("Contrast"));
    column->addWidget(mContrastSlider);
    return column;
}

QWidget *TImageControlWindow::NewSurveyBox()
{
    mEntireImage = NewControl<QRadioButton>("entireImage", "Entire Image");
    // The signal clicked comes from the user only, so ShowValues can check either button without
    // starting ChooseSurvey. The sliders use valueChanged and need their signals blocked there.
    connect(mEntireImage, &QRadioButton::clicked, this, &TImageControlWindow::setSurveyEntireImage);
    mCrossHair = NewControl<QRadioButton>("crossHair", "Cross Hair");
    connect(mCrossHair, &QRadioButton::clicked, this, &TImageControlWindow::setSurveyCrossHair);

    auto *box = new QGroupBox("Image Survey Mode");
    auto *column = new QVBoxLayout(box);
    column->setContentsMargins(6, 4, 6, 4);
    column->setSpacing(2);
    column->addWidget(mEntireImage);
    column->addWidget(mCrossHair);
    return box;
}

QLayout *TImageControlWindow::NewLevels()
{
    mMinimum = NewControl<QLabel>("minValue", "0");
    mMaximum = NewControl<QLabel>("maxValue", "255");
    mBlackEdit = Named(NumberField("0"), "black");
    mWhiteEdit = Named(NumberField("255"), "white");
    auto *apply = NewControl<QPushButton>("apply", "Apply B/W Values");
    connect(apply, &QPushButton::clicked, this, &TImageControlWindow::setBlackWhiteLevels);
    for (QLineEdit *edit : {mBlackEdit, mWhiteEdit})
        connect(edit, &QLineEdit::returnPressed, this, &TImageControlWindow::setBlackWhiteLevels);

    auto *grid = new QGridLayout;
    grid->setSpacing(4);
    grid->setColumnStretch(1, 1);
    int row = 0;
    for (const auto &[text, control] : {std::pair<const char *, QWidget *>{"Min", mMinimum},
                                        {"Max", mMaximum},
                                        {"Black", mBlackEdit},
                                        {"White", mWhiteEdit}}) {
        grid->addWidget(new QLabel(text), row, 0);
        grid->addWidget(control, row++, 1);
    }
    grid->addWidget(apply, row, 0, 1, 2);
    return grid;
}

// ---- binding

void TImageControlWindow::SetImage(TImage *image, bool force)
{
    if (image) { // after none it goes on with what the same view shows next
        // An image without a picture leaves the window bound to what it had.
        if (image->ShownPicture().isNull())
            return;
        // Taken before the test for the same image, so the view is up to date even when nothing is
        // reloaded. It is left alone when the image is null, which lets TellsOfViewOf still
        // recognise that view.
        mView = image->widget ? image->widget->Widget() : nullptr;
        // Callers that changed values of the bound image pass force, or the controls would keep
        // showing the old ones.
        if (image == mImage && !force)
            return;
    }
    mImage = image;
    if (image)
        LoadValues();
    else
        ShowNothing();
}

// True for the bound image and for another one in the same view, also after SetImage(nullptr), as
// mView stays.
bool TImageControlWindow::TellsOfViewOf(const TImage &image) const
{
    return mImage == &image || (image.widget && mView == image.widget->Widget());
}

// Answers whether this was the bound image. ImageGone clears the descriptions only then, so those
// of another image stay.
bool TImageControlWindow::Forget(TImage *image)
{
    if (!image || mImage != image)
        return false;
    SetImage(nullptr, true);
    return true;
}

void TImageControlWindow::ShowNothing()
{
    mMinimum->clear();
    mMaximum->clear();
    mBlackEdit->clear();
    mWhiteEdit->clear();
    mDisplayLUT->histogram = {};
    EnableControls(false);
}

/// The window itself goes on passing keys to the document.
void TImageControlWindow::EnableControls(bool enable)
{
    // Direct children are enough: Qt disables whatever lies inside a disabled widget, such as the
    // slice box in its row.
    for (QWidget *const control : mControls->findChildren<QWidget *>(QString(), Qt::FindDirectChildrenOnly))
        control->setEnabled(enable);
}

// Needs a bound image. EnableControls comes first because it enables everything, the slice row and
// the log scale box too; ShowSlices and ShowValues then disable these two again where they don't
// apply.
void TImageControlWindow::LoadValues()
{
    EnableControls(true);
    mContrast = mImage->contrast;
    mBrightness = mImage->brightness;
    mMinimum->setText(LevelText(mImage->dataMin));
    mMaximum->setText(LevelText(mImage->dataMax));
    ShowSlices();
    ShowValues();
}

// Images count their slices from 0, the box from 1: currentSection 4 of a volume with nz 10
// appears as 5 of 10. An image that is neither volume nor stack gets 1 of 1 and a disabled row.
void TImageControlWindow::ShowSlices()
{
    int count = 1, current = 0;
    if (const TImage3D *const volume = VolumeOf(*mImage)) {
        count = volume->nz;
        current = volume->currentSection;
    } else if (const TImageStack *const stack = StackOf(*mImage)) {
        count = stack->Count();
        current = stack->currentIndex;
    }
    mSliceRow->setEnabled(count > 1);
    // A shorter range alone would already choose another slice.
    const QSignalBlocker quiet(mSlice);
    mSlice->setRange(1, count);
    mSlice->setValue(current + 1);
    mSliceCount->setText(QString::number(count));
}

void TImageControlWindow::ShowValues()
{
    // Without these, rounding would change the image just by showing it: contrast 3 puts the
    // slider at 80, and contrastChanged would turn that into 3.08.
    const QSignalBlocker quiet[] = {QSignalBlocker(mBrightnessSlider), QSignalBlocker(mContrastSlider),
                                    QSignalBlocker(mLogScale)};
    mBrightnessSlider->setValue(RoundToInt(100 * mBrightness));
    // The inverse of contrastChanged: contrast 1 has an arctangent of 45 degrees, half of 90, and
    // gives 50. The slider knows no sign; that of an inverted curve stays in mContrast.
    mContrastSlider->setValue(RoundToInt(100 * std::atan(std::abs(mContrast)) / HalfPi));
    mLogScale->setEnabled(!mImage->widget || !mImage->widget->IsGraph());
    mLogScale->setChecked(mImage->IsLogarithmic());
    ShowLevel(*mBlackEdit, mImage->displayMin);
    ShowLevel(*mWhiteEdit, mImage->displayMax);
    (mImage->displayRangeMode == 1 ? mEntireImage : mCrossHair)->setChecked(true);

    ShowCurve();
}

void TImageControlWindow::ShowCurve()
{
    mDisplayLUT->histogram = mImage->histogram;
    mDisplayLUT->updateDisplayLimits(mImage->displayMin, mImage->displayMax);
    mDisplayLUT->updateBrightnessAndContrast(mContrast, mBrightness);
    // Without a palette the strip keeps its former colours. A palette with fewer entries is not
    // read past its end, as value() gives a default there.
    for (int i = 0; mImage->palette && i < mOutputColours.size(); ++i)
        mOutputColours[i] = mImage->palette->colours.value(i);
    // Copied the other way in outputColorLUTChanged, so the two arrays must have the same length.
    std::copy(mImage->outputLut.begin(), mImage->outputLut.end(), mOutputScale->indexMap.begin());
    mOutputScale->UpdateColorTable();
}

// ---- changes by the user

void TImageControlWindow::ApplyRange()
{
    mBlackEdit->setModified(false);
    mWhiteEdit->setModified(false);
    // Passes the window's contrast and brightness with the limits the image already has. Whoever
    // wants other limits must therefore set them in the image before coming here.
    mImage->SetDisplayRange(mContrast, mBrightness, mImage->displayMin, mImage->displayMax);
    ShowCurve();
}

void TImageControlWindow::Apply()
{
    // Colours that the user painted belong to the old range.
    mImage->ReapplyPalette();
    ApplyRange();
}

// Also runs when the user drags across the histogram. The image gets the limits first, since
// ShowRange takes them from there.
void TImageControlWindow::SetLevels(float black, float white)
{
    if (!mImage)
        return;
    mImage->SetLevels(black, white);
    ShowRange();
}

/// After a choice of black and white.
void TImageControlWindow::ShowRange()
{
    Apply();
    ShowValues();
}

// Slider 80 means 72 degrees and a contrast of about 3.08. The sign of the old contrast is kept,
// so an inverted image stays inverted while the slider moves.
void TImageControlWindow::contrastChanged(int position)
{
    // The slider turns the curve: 50 is 45 degrees, contrast 1.
    const auto contrast = std::copysign(float(std::tan(HalfPi * position / 100)), mContrast);
    // The smallest step of the slider, from 0 to 1, changes the contrast by about 0.016, so real
    // moves pass and only values equal but for rounding end here.
    if (!mImage || std::abs(mContrast - contrast) <= 0.001f)
        return;
    mContrast = contrast;
    Apply();
}

void TImageControlWindow::brightnessChanged(int position)
{
    const float brightness = position / 100.0f;
    if (!mImage || std::abs(mBrightness - brightness) <= 0.01f)
        return;
    mBrightness = brightness;
    Apply();
}

// Only the sign changes, as from 1 to -1, so a second click undoes the first. The slider stays
// where it is, because ShowValues uses the absolute value.
void TImageControlWindow::invertLUT()
{
    if (!mImage)
        return;
    mContrast = -mContrast;
    Apply();
    ShowValues();
}

void TImageControlWindow::resetLUT()
{
    if (!mImage)
        return;
    // The positive sign also undoes an inversion. ShowRange hands both numbers to the image, so
    // they have to be set before it.
    mContrast = 1;
    mBrightness = 0.5f;
    mImage->kept.levels.reset();
    mImage->ChooseDisplayRange();
    ShowRange();
}

void TImageControlWindow::setBlackWhiteLevels()
{
    if (!mImage)
        return;
    // Both fields are read before ShowValues may refill them. Text that is no number, an empty
    // field included, counts as 0.
    mImage->SetLevels(mBlackEdit->text().trimmed().toFloat(), mWhiteEdit->text().trimmed().toFloat());
    ApplyRange();
    ShowValues();
}

void TImageControlWindow::setLogScale(bool on)
{
    if (!mImage)
        return;
    mImage->logScale = on;
    mImage->UpdateDisplay();
    // Forced, because the image is the same and SetImage would otherwise return at once. Limits,
    // contrast and curve are all read anew after the update.
    SetImage(mImage, true);
}

// A click on a radio button leaves it checked, so on is true here and the entire image is switched
// off.
void TImageControlWindow::setSurveyCrossHair(bool on)
{
    ChooseSurvey(!on);
}

void TImageControlWindow::setSurveyEntireImage(bool on)
{
    ChooseSurvey(on);
}

void TImageControlWindow::ChooseSurvey(bool entireImage)
{
    if (!mImage)
        return;
    // The mode is set before a range is chosen, and the range before ShowRange reads it back into
    // the controls.
    mImage->ChooseSurvey(entireImage);
    mImage->ChooseDisplayRange();
    ShowRange();
}

void TImageControlWindow::outputColorTableChanged()
{
    if (mImage)
        mImage->SetColorTable(mOutputColours);
}

void TImageControlWindow::outputColorLUTChanged()
{
    if (!mImage)
        return;
    std::copy(mOutputScale->indexMap.begin(), mOutputScale->indexMap.end(), mImage->outputLut.begin());
    mImage->ApplyColorLUT();
}

// The box counts from 1 and the image from 0, so number 5 selects index 4. SetImage sets the box
// again at the end, but ShowSlices blocks its signals, so this isn't called a second time.
void TImageControlWindow::setImageSlice(int number)
{
    if (number < 1 || number > mSlice->maximum() || !mImage)
        return;
    TImage *shown = mImage;
    if (TImage3D *const volume = VolumeOf(*mImage)) {
        volume->SetSection(number - 1);
    } else if (TImageStack *const stack = StackOf(*mImage)) {
        // Read before the switch, so it is the view in which the old slice was shown, whatever the
        // switch does to that slice's widget.
        TView *const view = mImage->widget;
        stack->SetCurrentImage(number - 1);
        shown = stack->currentImage;
        if (view && view->ShownImage() != shown) // a pane
            view->SetShownImage(shown);
    }
    // Forced, because a volume remains the same object when its section changes. For a stack this
    // binds the image of the new slice.
    SetImage(shown, true);
    ShowInfoOfObject(shown);
}

// ---- what the rest of the program says

void TWindowHost::ImageChanged(TImage *image, bool force)
{
    if (Window)
        Window->SetImage(image, force);
}

// Unlike ImageChanged it never draws the window to another view: an image counts only if it is
// bound or shown in the remembered view. The pointer must not be null, as it is dereferenced.
void RefreshImageControl(TImage *image)
{
    if (Window && Window->TellsOfViewOf(*image))
        Window->SetImage(image, true);
}

bool TWindowHost::TellsOfViewOf(const TImage &image)
{
    return Window && Window->TellsOfViewOf(image);
}

void TWindowHost::ImageGone(TImage *image)
{
    if (!Window || !Window->Forget(image))
        return;
    Describe({});
    ReadOut({});
}
