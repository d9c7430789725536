/*
 * Builds the controls of the correction window and couples them to the correction. Each number box
 * made by AddValue is tied to one field of mCorrection: a change in the box goes into the field
 * and then through Refresh into the panes. ShowCorrection goes the other way, from the fields to
 * the boxes, and takes back what they made of the values. The controls of the image pane leave the
 * correction alone and run ShowImages. The constructor calls BuildControls before it takes a
 * region, so nothing here may draw while building.
 */
#include "exitwave/correctionwindow.h"

#include "frame/commands.h"
#include "frame/controls.h"
#include "frame/imagewidget.h"
#include "frame/look.h"
#include "frame/numberbox.h"
#include "frame/scrollarea.h"

#include <QCheckBox>
#include <QDial>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

#include <cmath>

// The controls of the correction window, and how they are coupled.

void TAberrationCorrectionWindow::BuildControls()
{
    auto *const content = new QWidget;
    auto *const grid = new QGridLayout(content);
    const QString title = mSource->Widget()->window()->windowTitle();
    grid->addWidget(Named(new QLabel(title), "imageName"), 0, 0, 1, 3, Qt::AlignHCenter);
    grid->addLayout(Panes(), 1, 0, 1, 3);
    auto *const left = new QVBoxLayout;
    // The parts come as layouts without a parent. Adding them to the grid gives them, and the
    // widgets in them, to the content.
    left->addLayout(Figures());
    left->addStretch();
    left->addLayout(FocusControls());
    grid->addLayout(left, 2, 0);
    grid->addWidget(LensControls(), 2, 1);
    grid->addLayout(ImageControls(), 2, 2);
    UseSmallFont(content);
    setCentralWidget(new TScrollArea(content));
}

QLayout *TAberrationCorrectionWindow::Panes()
{
    auto *const grid = new QGridLayout;
    const auto add = [&](const char *name, int column) {
        auto *const pane = Named(new TImageWidget(this), name);
        pane->setFixedSize(400, 400);
        pane->zoomEnabled = true;
        grid->addWidget(pane, 1, column, Qt::AlignHCenter);
        grid->setColumnStretch(column, 1);
        return pane;
    };
    mAmplitude = add("amplitude", 0);
    mPhase = add("phase", 1);
    mImage = add("image", 2);
    mEmptyCaption = Named(new QLabel("Corresponding Image(s)"), "correspondingImage");
    mCalculatedCaption = Named(new QLabel("Calculated Image"), "calculatedImage");
    mExperimentalCaption = Named(new QLabel("Experimental Image"), "experimentalImage");
    auto *const captions = new QHBoxLayout;
    // ShowImages hides the captions that don't apply. Hidden ones take no room in the layout, so
    // those left share the width: one stands in the middle, two stand over the halves of the
    // image.
    for (QLabel *const caption : {mEmptyCaption, mCalculatedCaption, mExperimentalCaption})
        captions->addWidget(caption, 1, Qt::AlignHCenter);
    // It shares row 0 with the next two labels: centred over both columns, it stands between
    // theirs.
    grid->addWidget(new QLabel(" - Propagated Complex Wave - "), 0, 0, 1, 2, Qt::AlignHCenter);
    grid->addWidget(new QLabel("Amplitude"), 0, 0, Qt::AlignHCenter);
    grid->addWidget(new QLabel("Phase"), 0, 1, Qt::AlignHCenter);
    grid->addLayout(captions, 0, 2);
    return grid;
}

QLayout *TAberrationCorrectionWindow::Figures()
{
    auto *const grid = new QGridLayout;
    // Each figure takes two columns, text and value, so those of the phase begin at column 2.
    const auto add = [&](const QString &text, const char *name, int row, int column) {
        auto *const value = Named(new QLabel, name);
        grid->addWidget(new QLabel(text), row, column);
        grid->addWidget(value, row, column + 1);
        return value;
    };
    mDeviation = add("Amp. Standard Deviation:", "amplitudeStdv", 0, 0);
    mPeakWidth = add("Amp. Ave. Peak Width", "amplitudeAvePeakWidth", 1, 0);
    mMaximum = add("Amplitude Max:", "amplitudeMax", 2, 0);
    mPhaseMin = add("Phase Min:", "phaseMin", 0, 2);
    mPhaseRange = add("Phase Range:", "phaseRange", 1, 2);
    mPhaseMax = add("Phase Max:", "phaseMax", 2, 2);
    return grid;
}

/// A value of the correction, and beside it the step of its arrows.
QDoubleSpinBox *TAberrationCorrectionWindow::AddValue(const char *name, const char *stepName,
                                                      float TWaveCorrection::*value, double most, double step,
                                                      QGridLayout &grid, int row, int column)
{
    auto *const box = Named(new TNumberBox, name);
    // The range goes to both signs and is set before anything is connected, so that building a box
    // doesn't run Refresh.
    box->setRange(-most, most);
    box->setSingleStep(step);
    QLineEdit *const stepEdit = ShortField(stepName, QString::number(step));
    grid.addWidget(box, row, column);
    grid.addWidget(stepEdit, row, column + 1);
    // The list by which ShowCorrection finds the box of each field; a value that isn't in it
    // wouldn't follow loaded parameters.
    mValues.push_back({value, box});
    // Text that is no number yet, such as a lone minus sign, gives the step 0, and the arrows
    // stand still until there is one.
    connect(stepEdit, &QLineEdit::textEdited, box, [box](const QString &text) { box->setSingleStep(text.toDouble()); });
    connect(box, qOverload<double>(&QDoubleSpinBox::valueChanged), this, [this, value](double shown) {
        // The field is set before Refresh, which computes from mCorrection and not from the boxes.
        mCorrection.*value = float(shown);
        RunForUser([this] { Refresh(); });
    });
    return box;
}

QLayout *TAberrationCorrectionWindow::FocusControls()
{
    auto *const group = new QGroupBox("Shift Plane Of Focus");
    auto *const grid = new QGridLayout(group);
    grid->addWidget(new QLabel("Position [Å]"), 0, 1);
    grid->addWidget(new QLabel("Incr [Å]"), 0, 2);
    grid->addWidget(new QLabel("Relative Plane of Focus"), 1, 0);
    // Without decimals the plane of focus moves in whole Å, also when it is loaded: 12.6 becomes
    // 13.
    AddValue("focusShiftMagnitude", "focusShiftIncrement", &TWaveCorrection::focus, 1000, 5, *grid, 1, 1)->setDecimals(0);

    mMinFocus = ShortField("minFocus", "-40");
    mMaxFocus = ShortField("maxFocus", "+40");
    auto *const range = new QHBoxLayout;
    auto *const check = Button("Check Focus variation", "checkFocus", [this] { CheckFocus(); });
    check->setToolTip("The plane of focus is the place of the minimum with the opposite sign");
    range->addWidget(check);
    range->addWidget(new QLabel("min"));
    range->addWidget(mMinFocus);
    range->addWidget(new QLabel("max [Å]"));
    range->addWidget(mMaxFocus);
    auto *const column = new QVBoxLayout;
    column->addLayout(range);
    column->addWidget(group);
    return column;
}

QWidget *TAberrationCorrectionWindow::LensControls()
{
    auto *const group = new QGroupBox("Lens Aberrations");
    auto *const grid = new QGridLayout(group);
    // Column 0 has the names. AddValue fills two columns at a time, so the magnitude and its step
    // are in 1 and 2, the angle and its step in 3 and 4, and the dial is in 5, which has no
    // heading.
    int column = 1;
    for (const char *const heading : {"Aberration Magnitude", "Increment", "Angle [°]", "Incr [°]"})
        grid->addWidget(new QLabel(heading), 0, column++);
    constexpr double kMost = 1e6;
    grid->addWidget(new QLabel("Two Fold  [Å]"), 1, 0);
    grid->addWidget(new QLabel("Three Fold [Å]"), 2, 0);
    grid->addWidget(new QLabel("Coma [Å]"), 3, 0);
    AddValue("twoFoldMagnitude", "twoFoldIncrement", &TWaveCorrection::twofold, kMost, 10, *grid, 1, 1);
    AddValue("threeFoldMagnitude", "threeFoldIncrement", &TWaveCorrection::threefold, kMost, 100, *grid, 2, 1);
    AddValue("comaMagnitude", "comaIncrement", &TWaveCorrection::coma, kMost, 200, *grid, 3, 1);

    const auto addAngle = [&](const char *name, const char *stepName, const char *dialName,
                              float TWaveCorrection::*value, int row) {
        QDoubleSpinBox *const box = AddValue(name, stepName, value, 360, 10, *grid, row, 3);
        auto *const dial = Named(new QDial, dialName);
        dial->setRange(0, 360);
        dial->setWrapping(true);
        dial->setFixedSize(30, 30);
        grid->addWidget(dial, row, 5);
        // Its zero is at the bottom, and it counts clockwise.
        connect(dial, &QDial::valueChanged, box, [box](int turned) { box->setValue(270 - turned); });
        const auto turn = [dial](double angle) {
            // Without this the dial would answer and write its own angle into the box: 300 typed
            // there sets the dial to 330, which would come back as 270 - 330 = -60.
            const QSignalBlocker blocker(dial);
            // 630 is 270 and a full turn, which keeps the remainder from being negative up to the
            // box's limit of 360. An angle of 90 gives 540 and so 180, the top; -90 gives 720 and
            // so 0, the bottom.
            dial->setValue((630 - int(std::lround(angle))) % 360);
        };
        connect(box, qOverload<double>(&QDoubleSpinBox::valueChanged), dial, turn);
        // The box begins at 0 and sends no signal for it, so the dial has to be turned to the
        // right by hand.
        turn(0);
    };
    addAngle("twoFoldAngle", "twoFoldAngleIncrement", "astigmatismDial", &TWaveCorrection::twofoldAngle, 1);
    addAngle("threeFoldAngle", "threeFoldAngleIncrement", "threeFoldAstigmatismDial", &TWaveCorrection::threefoldAngle, 2);
    addAngle("comaAngle", "comaAngleIncrement", "comaDial", &TWaveCorrection::comaAngle, 3);
    return group;
}

QLayout *TAberrationCorrectionWindow::ImageControls()
{
    const std::vector<float> &found = mSetup.foundFocusTable;
    // The step is the difference of two foci, so a single one isn't enough, and the microscope's
    // start and step are taken then. With -200 and -230 found, the control begins at -200 and
    // moves by 30.
    const bool isFound = found.size() > 1, hasSeries = mSetup.seriesReady && mSetup.baseName != " -";
    const double step = std::abs(double(isFound ? found[1] - found[0] : mSetup.microscope.focusStep));

    mImageFocus = Named(new TNumberBox, "imageFocus");
    // The range has to come before the value, since setValue cuts to the range that holds at the
    // time. The same goes for the increment below.
    mImageFocus->setRange(-10000, 10000);
    mImageFocus->setSingleStep(step);
    mImageFocus->setValue(double(isFound ? found[0] : mSetup.microscope.startFocus));
    auto *const increment = Named(new TNumberBox, "imageFocusIncrement");
    increment->setMaximum(2000);
    increment->setValue(step);
    mShowsCalculated = Named(new QCheckBox("Show Linear Image"), "showLinearImage");
    mShowsExperimental = Named(new QCheckBox("Show Experimental Image (if available)"), "showExperimentalImage");
    mShowsExperimental->setEnabled(hasSeries);
    const auto refresh = [this] { RunForUser([this] { ShowImages(); }); };
    // Connected after the first values are set: ShowImages needs the spectrum of a region, which
    // isn't there yet.
    connect(mImageFocus, qOverload<double>(&QDoubleSpinBox::valueChanged), this, refresh);
    connect(increment, qOverload<double>(&QDoubleSpinBox::valueChanged), mImageFocus, &QDoubleSpinBox::setSingleStep);
    connect(mShowsCalculated, &QCheckBox::toggled, this, refresh);
    connect(mShowsExperimental, &QCheckBox::toggled, this, refresh);
    mApply = Button("Apply Aberrations to Exit Wave", "applyPhasePlate", [this] { Apply(); });
    auto *const load = Button("Load/Set Parameters...", "loadParameters", [this] { LoadParameters(); });
    auto *const save = Button("Save Parameters...", "saveParameters", [this] { SaveParameters(); });
    auto *const recreate = Button("Re-Create Focal Series", "recreateFocusSeries", [this] { RecreateSeries(); });
    // The series is computed at the foci that were found, so without them there is nothing to
    // create, even if the series itself is there.
    recreate->setEnabled(hasSeries && !found.empty());

    auto *const column = new QVBoxLayout;
    column->addWidget(Row({new QLabel("Image Focus [Å]"), mImageFocus, new QLabel("Increment [Å]"), increment}));
    column->addWidget(mShowsCalculated);
    column->addWidget(mShowsExperimental);
    column->addWidget(Row({load, save}));
    column->addWidget(recreate, 0, Qt::AlignRight);
    column->addWidget(mApply, 0, Qt::AlignRight);
    return column;
}

/// What counts is what the boxes show: they round and have limits.
void TAberrationCorrectionWindow::ShowCorrection()
{
    const TWaveCorrection correction = mCorrection;
    for (const auto &[value, box] : mValues) {
        // A box that changes sends its signal and runs Refresh at once, with its own field already
        // set.
        box->setValue(double(correction.*value));
        // Needed for a box that doesn't change: if it shows 13 and 12.6 is loaded, it stays at 13
        // without a signal, and the field would keep 12.6.
        mCorrection.*value = float(box->value());
    }
}
