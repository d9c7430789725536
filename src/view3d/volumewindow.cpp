/*
 * Surrounds the graph of a volume with controls and passes what the user sets on to a
 * TImage3DVolumeDisplay. The window keeps the limits in percent, the contrast, the brightness and
 * the chosen part; most handlers change the display first and then have ShowSlices() renew the
 * small pictures. Limits may come from sliders, typed fields or the curve, and TakeLimits()
 * applies them all. The display has to exist before the controls, which read its sizes and call it
 * while they are being made.
 */
#include "view3d/volumewindow.h"

#include "frame/colortableframe.h"
#include "frame/commands.h"
#include "frame/lutdisplay.h"
#include "frame/screen.h"
#include "frame/scrollarea.h"
#include "view3d/controls.h"

#include <Q3DInputHandler>
#include <Q3DScatter>
#include <QCheckBox>
#include <QComboBox>
#include <QDockWidget>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QMouseEvent>
#include <QPushButton>
#include <QRadioButton>
#include <QScrollBar>
#include <QSignalBlocker>
#include <QSlider>

#include <algorithm>
#include <cmath>

using namespace QtDataVisualization;

namespace {

constexpr int kPictureSize = 160; // of a slice

/// Grey, from black through red and yellow to white, and all hues.
std::array<QVector<QRgb>, 3> ColorTables()
{
    std::array<QVector<QRgb>, 3> tables;
    for (int i = 0; i < 256; ++i) {
        tables[0] << qRgb(i, i, i);
        // Rises from 0 to 255 within 84 steps, one colour after the other: red from 0, green from
        // 85, blue from 170. Entry 127 has full red, green at 255 * 42 / 84 = 127 and no blue.
        const auto ramp = [i](int first) { return std::clamp(255 * (i - first) / 84, 0, 255); };
        tables[1] << qRgb(ramp(0), ramp(85), ramp(170));
        // The remainder sends entry 255 back to hue 0, so the table begins and ends with the same
        // red.
        tables[2] << QColor::fromHsvF(i % 255 / 255.0, 1, 1).rgb();
    }
    return tables;
}

/// The left button turns the volume too, as it turns iso-surfaces: there are no points to select.
class TTurningInput : public Q3DInputHandler {
public:
    void mousePressEvent(QMouseEvent *event, const QPoint &place) override
    {
        // The base class turns the graph with the right button, so a left press is handed on as a
        // right one. The copy is needed only during the call and can live on the stack.
        QMouseEvent right(event->type(), event->localPos(), Qt::RightButton, Qt::RightButton, event->modifiers());
        Q3DInputHandler::mousePressEvent(event->button() == Qt::LeftButton ? &right : event, place);
    }
};

QDockWidget *NewDock(const char *name, const QString &title, QWidget *content)
{
    auto *const dock = Named(new QDockWidget(title), name);
    // Without DockWidgetClosable the user can move the dock but not close it.
    dock->setFeatures(QDockWidget::DockWidgetMovable | QDockWidget::DockWidgetFloatable);
    auto *const area = new TScrollArea(content);
    area->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    // There is no horizontal scroll bar, so the vertical one needs room of its own beside the
    // content, or it would cover part of it.
    area->setMinimumWidth(content->sizeHint().width() + area->verticalScrollBar()->sizeHint().width());
    dock->setWidget(area);
    return dock;
}

QGridLayout *NewGrid(QWidget *parent)
{
    auto *const grid = new QGridLayout(parent);
    grid->setContentsMargins(4, 4, 4, 4);
    grid->setSpacing(4);
    return grid;
}

} // namespace

// When a typed limit is taken, LimitTyped() has already stored it in mLimits; the function given
// to mTypedLimits then applies these to everything else.
TImage3DVolumeDisplayWindow::TImage3DVolumeDisplayWindow(const TRef<TImage3D> &volume)
    : mVolume(volume), mGraph(new Q3DScatter), mTables(ColorTables()),
      mTypedLimits(this, [this] { TakeLimits(mLimits); })
{
    setObjectName("TImage3DVolumeDisplayWindow");
    QWidget *const container = QWidget::createWindowContainer(mGraph);
    container->setFocusPolicy(Qt::ClickFocus);
    setCentralWidget(container);
    // Has to come before the display is made, which changes the zooming of the active handler.
    mGraph->setActiveInputHandler(new TTurningInput);
    mDisplay = std::make_unique<TImage3DVolumeDisplay>(*mGraph, *volume, LargestTexture3D());

    auto *const controls = new QWidget;
    auto *const column = new QVBoxLayout(controls);
    // A braced list is evaluated from left to right, so the controls are made in the order in
    // which they are stacked. NewDetailChoice() already gives the display its first texture.
    for (QWidget *const part : {NewColorControls(), NewLimitControls(), NewDetailChoice(), NewTableChoice()})
        column->addWidget(part);
    auto *const grid = Named(new QCheckBox("Show Grid Axes"), "showGrid");
    // Checked before it is connected, so that this doesn't call ShowGrid().
    grid->setChecked(true);
    connect(grid, &QCheckBox::toggled, this, [this](bool isOn) { mDisplay->ShowGrid(isOn); });
    column->addWidget(grid);
    column->addStretch();
    addDockWidget(Qt::RightDockWidgetArea, NewDock("displayControl", "Display Control", controls));
    addDockWidget(Qt::LeftDockWidgetArea, NewDock("sliceDisplay", "Slice Display", NewSliceControls()));

    // These fill controls made above and so must come after them. UseTable() gives the display its
    // first colours and, as the slice controls exist by now, draws their pictures.
    ShowRange();
    ShowCurve();
    UseTable(0);
    SetTitle((volume->title.isEmpty() ? "untitled" : volume->title) + ": 3D Volume Display");
    SetupMenuCallBacks();
    resize(QSize(1177, 840).expandedTo(sizeHint()));
}

/// The graph goes with the widgets, after what draws in it.
TImage3DVolumeDisplayWindow::~TImage3DVolumeDisplayWindow()
{
    mDisplay.reset();
}

QImage TImage3DVolumeDisplayWindow::Picture()
{
    return mGraph->renderToImage();
}

// --- colours

TColorTableFrame *TImage3DVolumeDisplayWindow::NewStrip(const QByteArray &name, int table, const QSize &size)
{
    auto *const strip = Named(new TColorTableFrame, name);
    strip->setFrameShape(QFrame::StyledPanel);
    strip->setFrameShadow(QFrame::Sunken);
    strip->setFixedSize(size);
    strip->SetColorTable(&mTables[size_t(table)]);
    return strip;
}

QWidget *TImage3DVolumeDisplayWindow::NewColorControls()
{
    auto *const controls = new QWidget;
    QGridLayout *const grid = NewGrid(controls);
    mColors = NewStrip("OutputScale", 0, {20, 128});
    mColors->editable = true;
    connect(mColors, &TColorTableFrame::colorTableEntriesChanged, this, [this] {
        // A colour edited in the strip goes to the display at once.
        mDisplay->SetColors(mColors->displayedColours);
        ShowSlices();
    });
    mCurve = Named(new TLUTDisplay, "displayLUT");
    mCurve->setFixedSize(128, 128);
    connect(mCurve, &TLUTDisplay::rangeSelected, this, [this](float lower, float upper) {
        const TVolumeValues &values = mDisplay->Values();
        // The curve tells values, while limits are percentages. Black is held at 99 at most so
        // that white has room above it. In a range from 0 to 200 a selection from 50 to 51 gives
        // 25 and 25.5, and white is raised to 26.
        const double black = std::min(values.PercentOf(double(lower)), 99.0);
        TakeLimits({black, std::max(values.PercentOf(double(upper)), black + 1)});
        // TakeLimits() moves the sliders but leaves the typed fields as they were; this renews
        // them.
        ShowRange();
    });
    auto *const invert = Named(new QPushButton("Invert"), "invertColorTable");
    auto *const reset = Named(new QPushButton("Reset"), "resetColorTable");
    auto *const logScale = Named(new QCheckBox("Log Scale"), "LogScale");
    logScale->setEnabled(false);
    QSlider *const brightness = NewPercentSlider("brightnessSlider", 50), *const contrast = NewPercentSlider(
                                                                              "contrastSlider", 50);

    // Only the sign changes. The slider stands for the size of the contrast and can stay where it
    // is.
    connect(invert, &QPushButton::clicked, this, [this] { SetContrast(-mContrast, mBrightness); });
    connect(reset, &QPushButton::clicked, this, [=, this] {
        // With their signals on, the sliders would each call SetContrast() first, and the one for
        // contrast would keep the inversion. This way there is one call, which also ends an
        // inversion.
        const QSignalBlocker first(brightness), second(contrast);
        brightness->setValue(50);
        contrast->setValue(50);
        SetContrast(1, 0.5);
    });
    connect(brightness, &QSlider::valueChanged, this,
            [this](int value) { SetContrast(mContrast, value / 100.0); });
    connect(contrast, &QSlider::valueChanged, this, [this](int value) {
        // The middle gives about 1, 75 about 3 and 25 about a third, so equal steps to either side
        // multiply and divide alike. The extra 0.001 avoids a division by 0 at 100, where the
        // contrast becomes 100000. The sign is carried over, so an inverted picture stays
        // inverted.
        SetContrast(std::copysign(value / (100.001 - value), mContrast), mBrightness);
    });

    grid->addWidget(mColors, 0, 0, Qt::AlignRight);
    grid->addWidget(mCurve, 0, 1);
    grid->addWidget(invert, 1, 0);
    grid->addWidget(NewStrip("InputScale", 0, {128, 20}), 1, 1);
    grid->addWidget(reset, 2, 0);
    grid->addWidget(logScale, 2, 1);
    grid->addWidget(new QLabel("Brightness"), 3, 0);
    grid->addWidget(brightness, 3, 1);
    grid->addWidget(new QLabel("Contrast"), 4, 0);
    grid->addWidget(contrast, 4, 1);
    return controls;
}

// Sliders, Invert and Reset all end here, which keeps the curve, the volume and the slice pictures
// in agreement.
void TImage3DVolumeDisplayWindow::SetContrast(double contrast, double brightness)
{
    mContrast = contrast;
    mBrightness = brightness;
    mCurve->updateBrightnessAndContrast(float(contrast), float(brightness));
    mDisplay->SetContrast(contrast, brightness);
    ShowSlices();
}

QWidget *TImage3DVolumeDisplayWindow::NewTableChoice()
{
    auto *const group = Named(new QGroupBox("Color Table"), "groupBoxColorTable");
    QGridLayout *const grid = NewGrid(group);
    for (int table = 0; table < 3; ++table) {
        const QByteArray number = QByteArray::number(table + 1);
        auto *const choice = Named(new QRadioButton, "selectColorTable" + number);
        // Not connected yet, so nothing is called; the constructor chooses table 0 itself at its
        // end.
        choice->setChecked(table == 0);
        connect(choice, &QRadioButton::toggled, this, [this, table](bool isOn) {
            // The button that goes off sends the signal too; only the one that goes on may choose.
            if (isOn)
                UseTable(table);
        });
        grid->addWidget(choice, table, 0);
        grid->addWidget(NewStrip("colorTable" + number + "Frame", table, {141, 16}), table, 1);
    }
    return group;
}

void TImage3DVolumeDisplayWindow::UseTable(int table)
{
    mColors->SetColorTable(&mTables[size_t(table)]);
    mColors->update();
    // Taken from the strip, as after an edit, so the display shows what the strip shows.
    mDisplay->SetColors(mColors->displayedColours);
    ShowSlices();
}

// --- limits

TImage3DVolumeDisplayWindow::TLimit
TImage3DVolumeDisplayWindow::NewLimit(const char *extreme, const char *field, const char *slider, int percent)
{
    const TLimit limit{Named(new QLabel, extreme), Named(new QLineEdit, field), NewPercentSlider(slider, percent)};
    // The starting place of the slider also tells which limit this is: 100 is white, anything else
    // black.
    const bool isWhite = percent == 100;
    // The field shows a value of the volume, the slider a percentage. The first function gives the
    // value to show; the second takes a typed one and tells whether it is allowed.
    mTypedLimits.Add(
        limit.field, [=, this] { return mDisplay->Values().AtPercent(isWhite ? mLimits.white : mLimits.black); },
        [=, this](double value) { return LimitTyped(isWhite, value); });
    connect(limit.slider, &QSlider::valueChanged, this, [=, this](int value) { LimitMoved(isWhite, value); });
    return limit;
}

QWidget *TImage3DVolumeDisplayWindow::NewLimitControls()
{
    auto *const controls = new QWidget;
    auto *const column = new QVBoxLayout(controls);
    column->setContentsMargins(0, 0, 0, 0);
    auto *const group = Named(new QGroupBox("Display Limits (Black / White)"), "groupBox");
    QGridLayout *const grid = NewGrid(group);
    // Both are needed by ShowRange() and TakeLimits(), which set their labels and sliders without
    // asking whether they exist.
    mBlack = NewLimit("minValueLabel", "MinDisplayIntensityValue", "minIntensitySlider", 0);
    mWhite = NewLimit("maxValueLabel", "MaxDisplayIntensityValue", "maxIntensitySlider", 100);
    int row = 0;
    for (const auto &[caption, limit] : {std::pair("Min:", &mBlack), std::pair("Max:", &mWhite)}) {
        grid->addWidget(new QLabel(caption), row, 0);
        grid->addWidget(limit->extreme, row, 1);
        grid->addWidget(limit->field, row, 2);
        grid->addWidget(limit->slider, row + 1, 0, 1, 3);
        // Each limit takes two rows: its caption, extreme and field, and below them the slider
        // across all three columns.
        row += 2;
    }
    auto *const transparent = Named(new QCheckBox("Transparent Black/White levels"), "rescaleColorTable");
    connect(transparent, &QCheckBox::toggled, this, [this](bool isOn) {
        mDisplay->SetTransparentLimits(isOn);
        ShowSlices();
    });
    grid->addWidget(transparent, row, 0, 1, 3);
    column->addWidget(group);

    QComboBox *const parts = NewPartsChoice(mVolume->isComplex);
    // The index of the entry is used as a TVoxelPart, so the entries must stand in the order of
    // that enum.
    connect(parts, qOverload<int>(&QComboBox::currentIndexChanged), this,
            &TImage3DVolumeDisplayWindow::PartChosen);
    column->addWidget(new QLabel("Complex Data Display Mode"));
    column->addWidget(parts);
    return controls;
}

void TImage3DVolumeDisplayWindow::PartChosen(int part)
{
    RunForUser([this, part] {
        mDisplay->SetPart(part);
        // Set after SetPart() has returned, so an exception while the new values are made leaves
        // the old part for ExtractSlice().
        mPart = part;
        // The limits keep their percentages, but the values they stand for have changed with the
        // range. Extremes, typed fields, histogram and pictures therefore all have to be renewed.
        ShowRange();
        ShowCurve();
        ShowSlices();
    });
}

void TImage3DVolumeDisplayWindow::ShowRange()
{
    const TVolumeValues &values = mDisplay->Values();
    mBlack.extreme->setText(TextOfValue(values.min));
    mWhite.extreme->setText(TextOfValue(values.max));
    mTypedLimits.Refresh();
}

void TImage3DVolumeDisplayWindow::TakeLimits(const TLimits &limits)
{
    // The argument may be mLimits itself, as it is after a typed limit; the assignment then
    // changes nothing.
    mLimits = limits;
    for (const auto &[slider, percent] : {std::pair(mBlack.slider, limits.black), {mWhite.slider, limits.white}}) {
        // A slider only knows whole percent. If its signal came through, LimitMoved() would store
        // the rounded number: a typed limit of 33.4 would turn into 33.
        const QSignalBlocker quiet(slider);
        slider->setValue(int(std::lround(percent)));
    }
    RunForUser([this] { mDisplay->SetLimits(mLimits); });
    ShowCurve();
    // Comes after SetLimits(), since the pictures are rendered from the texture that it rebuilds.
    ShowSlices();
}

void TImage3DVolumeDisplayWindow::ShowCurve()
{
    const TVolumeValues &values = mDisplay->Values();
    const double black = values.AtPercent(mLimits.black), white = values.AtPercent(mLimits.white);
    // The 32 bins cover only what lies between the limits. In a range from 0 to 200 with limits of
    // 25 and 75 percent they run from 50 to 150, each 3.125 wide, and values beyond are counted in
    // the outer two.
    mCurve->histogram = values.Histogram(black, white);
    mCurve->updateDisplayLimits(float(black), float(white));
    mCurve->update();
}

/// Black stays below white.
void TImage3DVolumeDisplayWindow::LimitMoved(bool isWhite, int percent)
{
    // At least 1 percent is kept between the two. If black is dragged to 80 while white is at 60,
    // it becomes 59, and TakeLimits() puts the slider back there.
    if (isWhite)
        TakeLimits({mLimits.black, std::max<double>(percent, mLimits.black + 1)});
    else
        TakeLimits({std::min<double>(percent, mLimits.white - 1), mLimits.white});
    ShowRange();
}

bool TImage3DVolumeDisplayWindow::LimitTyped(bool isWhite, double value)
{
    const TVolumeValues &values = mDisplay->Values();
    const double percent = values.PercentOf(value);
    // A typed value is refused rather than moved. With a range from 0 to 200 and black at 25
    // percent, 51 is 25.5 percent and too low for white, but 52 is taken. NaN fails these
    // comparisons and is refused as well.
    const bool isAllowed = value >= values.min && value <= values.max
                           && (isWhite ? percent >= mLimits.black + 1 : percent <= mLimits.white - 1);
    // Only stores the limit; the function that the constructor gave to mTypedLimits has it drawn.
    if (isAllowed)
        (isWhite ? mLimits.white : mLimits.black) = percent;
    return isAllowed;
}

// --- detail

QWidget *TImage3DVolumeDisplayWindow::NewDetailChoice()
{
    auto *const group = Named(new QGroupBox("Texture Detail"), "groupBox_2");
    auto *const column = new QVBoxLayout(group);
    bool isChosen = false;
    for (int level = 0; level < 3; ++level) {
        static constexpr const char *kNames[] = {"Low", "Medium", "High"};
        const TTextureSize &size = mDisplay->Sizes()[size_t(level)];
        auto *const choice = Named(
            new QRadioButton(
                QString("%1 (%2x%3x%4)").arg(kNames[level]).arg(size.width).arg(size.height).arg(size.depth)),
            QByteArray("textureDetail") + kNames[level]);
        // A size that is too large, or for which the volume is too thin, is 0 along all axes and
        // can't be chosen.
        choice->setEnabled(size.Count() > 0);
        // Connected before a button is checked below: that signal is what calls SetDetail() for
        // the first time. Were it checked earlier, there would be no texture until the user chose
        // a size.
        connect(choice, &QRadioButton::toggled, this, [this, level](bool isOn) {
            if (isOn)
                RunForUser([=, this] { mDisplay->SetDetail(level); });
            ShowSlices();
        });
        // The first size that can be had is the coarsest one and so the quickest to make. If there
        // is none, no button is checked and the display stays without a texture.
        if (!isChosen && choice->isEnabled()) {
            isChosen = true;
            choice->setChecked(true);
        }
        column->addWidget(choice);
    }
    return group;
}

// --- slices

QWidget *TImage3DVolumeDisplayWindow::NewSliceControls()
{
    auto *const controls = new QWidget;
    auto *const column = new QVBoxLayout(controls);
    for (const TSlice slice : {TSlice::kAcrossX, TSlice::kAcrossY, TSlice::kAcrossZ})
        column->addWidget(NewSliceGroup(slice));
    auto *const frames = Named(new QCheckBox("Draw Slice Frames"), "drawSliceFramesCheckBox");
    connect(frames, &QCheckBox::toggled, this, [this](bool isOn) { mDisplay->ShowSliceFrames(isOn); });
    column->addWidget(frames);
    column->addStretch();
    return controls;
}

QWidget *TImage3DVolumeDisplayWindow::NewSliceGroup(TSlice slice)
{
    // Counts on kAcrossX being 0 and the others following it: 'X' + 1 is 'Y' and 'X' + 2 is 'Z'.
    const QString axis(QChar('X' + slice));
    auto *const group = new QGroupBox;
    auto *const column = new QVBoxLayout(group);
    column->setContentsMargins(4, 4, 4, 4);
    column->setSpacing(2);
    auto *const show =
        Named(new QCheckBox(QString("Slice Volume on %1 axis").arg(axis)), "slice" + axis + "CheckBox");
    // The small pictures needn't be renewed here, as they don't depend on which slices the graph
    // shows.
    connect(show, &QCheckBox::toggled, this, [=, this](bool isOn) { mDisplay->ShowSlice(slice, isOn); });
    auto *const extract = Named(new QPushButton("Extract Slice"), "extract" + axis + "Slice");
    connect(extract, &QPushButton::clicked, this,
            [=, this] { RunForUser([=, this] { ExtractSlice(slice); }); });

    const int sizes[] = {mVolume->nx, mVolume->ny, mVolume->nz};
    // A reference to the member, so that the assignment below fills mSliceSliders for
    // ExtractSlice().
    QSlider *&slider = mSliceSliders[slice];
    // Voxels count from 0, so the last is the size less 1. The slider starts in the middle, just
    // where the display has its slices, and so needn't tell it.
    slider = NewSlider("slice" + axis + "Slider", sizes[slice] - 1, sizes[slice] / 2);
    connect(slider, &QSlider::valueChanged, this, [=, this](int voxel) {
        mDisplay->MoveSlice(slice, voxel);
        ShowSlices();
    });
    QLabel *&picture = mSlicePictures[slice];
    picture = Named(new QLabel, "slice" + axis + "Label");
    picture->setFixedSize(kPictureSize, kPictureSize);
    picture->setFrameShape(QFrame::Box);
    picture->setAlignment(Qt::AlignCenter);
    for (QWidget *const widget : std::initializer_list<QWidget *>{show, extract, slider, picture})
        column->addWidget(widget);
    return group;
}

/// Small pictures in the proportions of the volume.
void TImage3DVolumeDisplayWindow::ShowSlices()
{
    const auto [x, y, z] = SidesOf(*mVolume);
    // Width and height of each picture: across X z runs to the right and y down, across Y x and z,
    // across Z x and y.
    const QSizeF shapes[] = {{z, y}, {x, z}, {x, y}};
    for (const TSlice slice : {TSlice::kAcrossX, TSlice::kAcrossY, TSlice::kAcrossZ}) {
        if (!mSlicePictures[slice])
            return; // not all controls are there yet
        // The 2 pixels leave room for the frame. Sides of 200 and 100 become 158 by 79. A very
        // flat slice could round to a height of 0 and is kept at 1.
        const QSize size =
            shapes[slice].scaled(kPictureSize - 2, kPictureSize - 2, Qt::KeepAspectRatio).toSize().expandedTo({1, 1});
        // The picture comes in texels, whose numbers needn't have the proportions of the volume;
        // scaling to the given size without regard to its own shape puts that right.
        mSlicePictures[slice]->setPixmap(QPixmap::fromImage(mDisplay->PictureOfSlice(slice)).scaled(size));
    }
}

/// The voxels as they are, in an image of their own.
void TImage3DVolumeDisplayWindow::ExtractSlice(TSlice slice)
{
    const TImage3D &volume = *mVolume;
    // The slider counts voxels, so the slice is read at full resolution whatever the texture
    // detail is.
    const int place = mSliceSliders[slice]->value(), nx = volume.nx, ny = volume.ny, nz = volume.nz;
    const QSize size = slice == TSlice::kAcrossX   ? QSize(nz, ny)
                       : slice == TSlice::kAcrossY ? QSize(nx, nz)
                                                   : QSize(nx, ny);
    // The reference takes over the new image, which is thus freed if something below throws.
    const auto image = TRef<TImage>::Adopt(new TImage(size.width(), size.height()));
    float *pixel = image->array.Write();
    for (int y = 0; y < size.height(); ++y) {
        for (int x = 0; x < size.width(); ++x) {
            // Pixels are written row by row, which is why y is the outer loop. Across Y the rows
            // run against z: with 50 layers the first row shows layer 49. Complex voxels are pairs
            // of numbers, of which the chosen part is taken.
            const float *const voxel = slice == TSlice::kAcrossX ? volume.voxels.ShownPtr(place, y, x)
                                       : slice == TSlice::kAcrossY
                                           ? volume.voxels.ShownPtr(x, place, nz - 1 - y)
                                           : volume.voxels.ShownPtr(x, y, place);
            *pixel++ = volume.isComplex ? PartOfVoxel(voxel[0], voxel[1], mPart) : *voxel;
        }
    }
    // The samplings follow the axes of the image: across X its width runs along z, across Y its
    // height does.
    image->SetCalibration(slice == TSlice::kAcrossX ? volume.samplingZ : volume.samplingX,
                          slice == TSlice::kAcrossY ? volume.samplingZ : volume.samplingY, volume);
    // Only a slice across Z has both the x and the y axis of the volume in it, so only there does
    // the angle still apply.
    if (slice != TSlice::kAcrossX && slice != TSlice::kAcrossY)
        image->axisAngle = volume.axisAngle;
    // In the order of TVoxelPart, since mPart is the index.
    static constexpr const char *kParts[] = {" Modulus", " Phase", " Modulus Square", " Real", " Imaginary"};
    // The colours of the strip, edits included, but without contrast and brightness, which the
    // display applies on its own.
    image->SetPalette(TImagePalette(mColors->displayedColours));
    image->SetName(QString("Image%1: Slice at %2 = %3")
                       .arg(volume.isComplex ? kParts[mPart] : "", QChar('X' + slice))
                       .arg(place));
    image->Show();
}

void ShowVolume(const TRef<TImage3D> &volume)
{
    // The constructor does all of the setting up, down to the first texture, so the window only
    // has to be placed and shown. It holds its own reference to the volume.
    auto *const window = new TImage3DVolumeDisplayWindow(volume);
    MoveIntoRoom(window);
    window->show();
    window->bringToFront();
}
