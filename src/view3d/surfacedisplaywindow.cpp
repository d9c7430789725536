/*
 * Finds the surface where a volume has a value and shows it, either beside controls or in a plain
 * window. TVolumeValues gives the numbers and their range, SurfaceAt makes triangles of them, and
 * a TSurfaceView takes these over together with a look. In the window with controls, slider, field
 * and chosen part meet in mIsoValue and mPercent; changing them finds no new surface, which waits
 * for generateIsoSurface. The plain window gets a finished surface and keeps neither values nor
 * volume. The functions at the end ask or compute what is needed and open the windows.
 */
#include "view3d/surfacedisplaywindow.h"

#include "core/host.h"
#include "documents/image3d.h"
#include "frame/colorbutton.h"
#include "frame/commands.h"
#include "frame/recordform.h"
#include "frame/screen.h"
#include "view3d/controls.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDockWidget>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QSignalBlocker>
#include <QSlider>

#include <algorithm>
#include <cmath>

namespace {

constexpr int kFirstPercent = 25, kFirstStep = 4;

/// The texts at both ends of a slider.
QWidget *NewEnds(QLabel *first, QLabel *last)
{
    auto *const ends = new QWidget;
    auto *const row = new QHBoxLayout(ends);
    row->setContentsMargins(0, 0, 0, 0);
    row->addWidget(first);
    row->addStretch();
    row->addWidget(last);
    return ends;
}

/// False when the user has cancelled.
bool AskForInteger(const QString &title, const QString &label, int least, int most, int &value)
{
    TRecordForm form("TGetNumberDialog", title);
    form.Number("valueString", label, value, least, most);
    return form.Run();
}

/// None when it can't be shown, which the user is told.
std::optional<std::vector<TSurfacePoint>> SurfaceAt(const TVolumeValues &values, double isoValue, float step)
{
    // A surface without triangles is still a result: it is passed on and nothing is drawn. Only
    // too many points give none.
    auto surface = FindIsoSurface(values.array, float(isoValue), step);
    if (!surface)
        ShowMessage("The surface has too many points to be shown, as in noise: more than 15 million");
    return surface;
}

} // namespace

// --- with controls

TImage3DSurfaceDisplayWindow::TImage3DSurfaceDisplayWindow(const TRef<TImage3D> &volume, bool isStack)
    : mVolume(volume),
      mValues(mVolume->voxels),
      mView(new TSurfaceView(*mVolume))
{
    setObjectName("TImage3DSurfaceDisplayWindow");
    setMinimumHeight(540);
    setCentralWidget(mView);
    auto *const dock = Named(new QDockWidget, "dockWidget");
    dock->setFeatures(QDockWidget::DockWidgetMovable);
    dock->setAllowedAreas(Qt::LeftDockWidgetArea | Qt::RightDockWidgetArea);
    // NewControls makes the labels, fields and sliders that ShowRange, SliderMoved and
    // generateIsoSurface use, so it has to come before them.
    dock->setWidget(NewControls());
    addDockWidget(Qt::RightDockWidgetArea, dock);
    ShowRange();
    // The slider got its place before it was connected, so no signal has set the value yet.
    SliderMoved(kFirstPercent);

    SetTitle(mVolume->title + (isStack ? ": " : "- ") + "3D Surface Thresholding Display");
    SetupMenuCallBacks();
    resize(881, 571);
    // Last, since it reads the fields, the colour and mIsoValue.
    generateIsoSurface();
}

// Builds the column of controls and keeps as members those that are read or changed later. The
// widgets without a member are reached only through their signals and the layout that owns them.
QWidget *TImage3DSurfaceDisplayWindow::NewControls()
{
    auto *const axes = Named(new QCheckBox("Show  Axes"), "showGrid");
    connect(axes, &QCheckBox::toggled, this, [this](bool isOn) {
        mView->showsAxes = isOn;
        mView->update();
    });
    QComboBox *const parts = NewPartsChoice(mVolume->isComplex);
    // The index of the choice is handed on as the part.
    connect(parts, qOverload<int>(&QComboBox::currentIndexChanged), this,
            &TImage3DSurfaceDisplayWindow::setComplexDisplayMode);
    auto *const partsLabel = Named(new QLabel("Complex Data Display Mode"), "complexDisplayModeLabel");
    partsLabel->setEnabled(mVolume->isComplex);

    mIsoSlider = NewPercentSlider("isoSurfaceSlider", kFirstPercent);
    connect(mIsoSlider, &QSlider::valueChanged, this, &TImage3DSurfaceDisplayWindow::SliderMoved);
    mLeast = Named(new QLabel, "minValue");
    mMost = Named(new QLabel, "maxValue");
    mIsoField = Named(NumberField(), "isoSurfaceValue");
    // textEdited comes from typing alone. With textChanged, the text that ShowIsoValue sets would
    // come back through ValueEdited and replace the exact value by the one that was printed.
    connect(mIsoField, &QLineEdit::textEdited, this, &TImage3DSurfaceDisplayWindow::ValueEdited);
    // Not connected to anything: a new opacity counts from the next surface on.
    mOpacitySlider = NewPercentSlider("opacitySlider", 100);
    mStepField = Named(NumberField(QString::number(kFirstStep)), "samplingInterval");
    auto *const generate = Named(new QPushButton("Generate Iso-Surface"), "generateIsoSurface");
    connect(generate, &QPushButton::clicked, this, &TImage3DSurfaceDisplayWindow::generateIsoSurface);

    mColor = Named(new TColorButton, "color");
    mColor->color = Qt::gray;
    // The view stores a colour with each point and drops its own copy of the points once they are
    // sent, so another colour means finding the surface again.
    connect(mColor, &TColorButton::modified, this, &TImage3DSurfaceDisplayWindow::generateIsoSurface);
    auto *const background = Named(new TColorButton, "windowColor");
    background->color = Qt::black;
    connect(background, &TColorButton::modified, mView, &TSurfaceView::SetBackground);
    auto *const logScale = Named(new QCheckBox("log scale"), "logScale");
    logScale->setEnabled(false);

    auto *const group = Named(new QGroupBox("Iso-Surface Parameters"), "groupBox");
    auto *const form = new QFormLayout(group);
    form->addRow(new QLabel("Value of Iso-Surface"));
    form->addRow(mIsoField);
    form->addRow(mIsoSlider);
    form->addRow(NewEnds(mLeast, mMost));
    form->addRow(new QLabel("Opacity"));
    form->addRow(mOpacitySlider);
    form->addRow(NewEnds(new QLabel("0"), new QLabel("100")));
    form->addRow("Volume Sampling Step", mStepField);
    form->addRow("Color", mColor);
    form->addRow(generate);

    auto *const controls = new QWidget;
    auto *const column = new QFormLayout(controls);
    column->addRow(axes);
    column->addRow(partsLabel);
    column->addRow(parts);
    column->addRow(group);
    column->addRow(logScale);
    column->addRow("Window Color", background);
    return controls;
}

// Does nothing unless both fields hold numbers. The value is taken from mIsoValue, which may be
// more exact than its text, but the step is read from its field. When there is no surface to show,
// the view keeps the one it has.
void TImage3DSurfaceDisplayWindow::generateIsoSurface()
{
    if (!TypedNumber(mIsoField) || !TypedNumber(mStepField))
        return;
    RunForUser([this] {
        TSurfaceLook look;
        look.color = mColor->color;
        look.opacity = float(mOpacitySlider->value()) / 100;
        // An opacity of 100 percent needs no sorting and no blending; 99 does.
        look.isBlended = look.opacity < 1;
        if (auto surface = SurfaceAt(mValues, mIsoValue, mStepField->text().toFloat()))
            mView->SetSurface(std::move(*surface), look);
    });
}

/// The value keeps its place in the range, also through a part that has none.
void TImage3DSurfaceDisplayWindow::setComplexDisplayMode(int part)
{
    RunForUser([this, part] {
        // The new part has its own range, so the same percentage gives another value. mPercent is
        // left alone here, which brings the old place back after a part without a range. The
        // surface on the screen is still that of the part before.
        mValues = TVolumeValues(mVolume->voxels, part);
        ShowRange();
        ShowIsoValue(mValues.AtPercent(mPercent));
    });
}

void TImage3DSurfaceDisplayWindow::ShowRange()
{
    mLeast->setText(TextOfValue(mValues.min));
    mMost->setText(TextOfValue(mValues.max));
}

// Sets the value and its text together, but not mPercent, which the callers look after.
void TImage3DSurfaceDisplayWindow::ShowIsoValue(double value)
{
    mIsoValue = value;
    mIsoField->setText(TextOfValue(value));
}

// Reached from the slider and once from the constructor. Whole percents only; finer values come
// from the field.
void TImage3DSurfaceDisplayWindow::SliderMoved(int percent)
{
    mPercent = percent;
    ShowIsoValue(mValues.AtPercent(percent));
}

// The way back from a typed value to its place. Text that isn't a number yet, such as a lone minus
// sign, leaves value and slider as they were.
void TImage3DSurfaceDisplayWindow::ValueEdited(const QString &text)
{
    bool isNumber = false;
    const double value = text.toDouble(&isNumber);
    if (!isNumber)
        return;
    mIsoValue = value;
    mPercent = mValues.PercentOf(value);
    // Without this the slider would call SliderMoved and overwrite what is being typed: a value at
    // 33.4 percent puts the slider at 33, whose own value would then appear in the field. mPercent
    // keeps the 33.4, and may even lie outside 0 to 100, where the slider stops at its end.
    const QSignalBlocker quiet(mIsoSlider);
    mIsoSlider->setValue(int(std::lround(std::clamp(mPercent, 0.0, 100.0))));
}

// --- without

T3DSurfaceWindow::T3DSurfaceWindow(const QString &title, const TImage3D &volume,
                                   std::vector<TSurfacePoint> surface, const TSurfaceLook &look)
    : mView(new TSurfaceView(volume))
{
    kind = Code("srf3");
    setCentralWidget(mView);
    // Has to come before the window is shown, as the view chooses its lights by the look when
    // OpenGL starts.
    mView->SetSurface(std::move(surface), look);
    SetTitle(title);
    SetupMenuCallBacks();
}

// --- what opens them

namespace {

/// Of the windows without controls.
TSurfaceLook PlainLook()
{
    // The colour keeps its default, which doesn't matter while directions are shown. The brightest
    // part matters only once a caller turns them off, as ShowSurfaceAt can.
    TSurfaceLook look;
    look.showsDirections = true;
    look.brightest = 1;
    look.opacity = 0.6f;
    look.isBlended = true;
    look.reach = 1.2f;
    look.pulses = true;
    return look;
}

void Open(TWindow *window)
{
    MoveIntoRoom(window);
    window->show();
    window->bringToFront();
}

} // namespace

void ShowIsoSurface(const TRef<TImage3D> &volume, bool isStack)
{
    Open(new TImage3DSurfaceDisplayWindow(volume, isStack));
}

void ShowThresholdedSurface(const TRef<TImage3D> &volume)
{
    int percent = 50, step = 1;
    // Cancelling the first question skips the second one, and either ends it without a window.
    if (!AskForInteger("Thresholding", "Enter Thresholding Percentage:", 0, 100, percent)
        || !AskForInteger("Sampling", "Enter Sampling Step:", 1, 100, step))
        return;
    // Only needed until the surface is found; the window gets the triangles, and of the volume
    // just its title and proportions.
    const TVolumeValues values(volume->voxels);
    auto surface = SurfaceAt(values, values.AtPercent(percent), float(step));
    if (!surface)
        return;
    auto *const window =
        new T3DSurfaceWindow("3D Surface of " + volume->title, *volume, std::move(*surface), PlainLook());
    window->setGeometry({OnMainScreen(20, 20), QSize(1400, 900)});
    Open(window);
}

void ShowSurfaceAt(const TImage3D &volume, float value, bool isOneColor, float opacity)
{
    TSurfaceLook look = PlainLook();
    // In one colour the look falls back to gray, shaded by the direction of the surface.
    look.showsDirections = !isOneColor;
    look.isBlended = opacity != 1;
    const TVolumeValues values(volume.voxels);
    const QString title =
        "Iso-Surface of " + volume.title + "  - Iso-Surface Value " + TextOfValue(double(value));
    // The value is given in the units of the volume, not in percent, and the sampling is the one
    // the window with controls starts with.
    if (auto surface = SurfaceAt(values, double(value), kFirstStep))
        Open(new T3DSurfaceWindow(title, volume, std::move(*surface), look));
}
