/*
 * Builds the widgets of the analysis window and connects them to its steps. BuildControls stacks
 * two panes in a splitter, with the less used controls in the lower one. Controls are looked up
 * later by their object names, so a name changed here must change wherever Control, Enable or Text
 * uses it. Buttons made by StepButton run their method through RunStep, which admits one step at a
 * time. mPresets keeps texts that the program put into fields, so that IsPreset can tell them from
 * the user's own.
 */
#include "aberrations/analysiswindow.h"
#include "aberrations/peakhistogram.h"
#include "core/job.h"
#include "core/report.h"
#include "frame/commands.h"
#include "frame/controls.h"
#include "frame/imagewidget.h"
#include "frame/look.h"
#include "frame/numberbox.h"
#include "frame/scrollarea.h"

#include <QCheckBox>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>
#include <QRadioButton>
#include <QScopedValueRollback>
#include <QSpinBox>
#include <QSplitter>
#include <QToolButton>

#include <cmath>

// The controls of the analysis window, in the order in which they are used.

namespace {

// The widgets come without a parent and get theirs once the layout is part of one that a widget
// holds.
QVBoxLayout *Column(std::initializer_list<QWidget *> widgets)
{
    auto *const column = new QVBoxLayout;
    column->setSpacing(4);
    for (QWidget *const widget : widgets)
        column->addWidget(widget);
    return column;
}

QListWidget *List(const char *name)
{
    auto *const list = Named(new QListWidget, name);
    list->setMinimumSize(60, 40);
    // With Ignored the height hint of a list doesn't count: it takes what its column leaves over
    // and doesn't make the window taller.
    list->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Ignored);
    return list;
}

QLabel *Caption(const QString &text)
{
    auto *const label = new QLabel(text);
    label->setAlignment(Qt::AlignCenter);
    return label;
}

} // namespace

// The panes have to be built before Enable runs, which finds the controls by name.
void TAnalyzeAberrationWindow::BuildControls()
{
    auto *const splitter = Named(new QSplitter(Qt::Vertical), "splitter");
    splitter->addWidget(UpperPane());
    splitter->addWidget(LowerPane());
    // The lower pane may still be collapsed, the upper one may not. The stretch factors give extra
    // height to the upper one.
    splitter->setCollapsible(0, false);
    splitter->setStretchFactor(0, 1);
    splitter->setStretchFactor(1, 0);
    // A size of 0 hides the lower pane at first, until the user pulls up the handle.
    splitter->setSizes({1, 0});
    splitter->setMinimumHeight(splitter->widget(0)->minimumSizeHint().height()); // also on low screens
    UseSmallFont(splitter);
    setCentralWidget(new TScrollArea(splitter));
    // These have nothing to work on yet. Later code switches them on again: "addPeakGroup" once a
    // range is drawn in the histogram, "apply" once a type is added or moved.
    Enable({"addPeakGroup", "apply", "resetAnalysis", "updatePeaks", "dFocusText", "dFocus", "spinBox",
            "loadAberrations", "saveAberrations", "printAberrations"},
           false);
    ForgetIdealWave();
}

QWidget *TAnalyzeAberrationWindow::UpperPane()
{
    auto *const pane = Named(new QWidget, "splitView1");
    auto *const rows = new QVBoxLayout(pane);
    rows->setContentsMargins(6, 4, 6, 2);
    rows->setSpacing(4);
    // The waves have the stretch and the row of controls has none, so a taller window enlarges the
    // pictures.
    rows->addLayout(Waves(), 1);
    auto *const controls = new QHBoxLayout;
    controls->addLayout(PeakControls());
    controls->addLayout(TypeControls(), 1);
    controls->addLayout(StepControls());
    controls->addWidget(TermControls());
    controls->addLayout(Results(), 2);
    rows->addLayout(controls);
    rows->addWidget(Caption("Pull up from below for more control"));
    return pane;
}

// Creates the displays and keeps them in members, as the other methods reach them by pointer. The
// exit wave fills the left column; the region, the symmetrized wave, the shape functions and the
// histogram share the two columns beside it.
QLayout *TAnalyzeAberrationWindow::Waves()
{
    const auto newPane = [this](const char *name, int side) {
        auto *const pane = Named(new TImageWidget(this), name);
        pane->setMinimumSize(side, side);
        pane->zoomEnabled = true;
        return pane;
    };
    const auto newGraph = [this](const char *name) {
        auto *const graph = Named(new TGraphWidget(this), name);
        graph->setMinimumSize(120, 70);
        graph->frameLeft = 0.05f;
        graph->frameBottom = 0.1f;
        graph->frameWidth = 0.9f;
        graph->frameHeight = 0.8f;
        graph->showsOutline = true;
        graph->plot.showsXNumbers = graph->plot.showsYNumbers = false;
        return graph;
    };
    mWavePane = newPane("exitWave", 300);
    mRegionPane = newPane("WaveFunction", 150);
    mIdealPane = newPane("SymmetrizedWaveFunction", 150);
    mShapePane = newPane("atomicShapeWidget", 70);
    mShapePane->setFixedWidth(86);
    mRealGraph = newGraph("RealPartS");
    mImaginaryGraph = newGraph("ImagPartS");
    mHistogram = Named(new TPeakHistogramDisplay(this), "peakHistogram");
    mHistogram->setMinimumHeight(90);

    auto *const grid = new QGridLayout;
    grid->setSpacing(3);
    grid->addWidget(Caption("Reconstructed Exit wave"), 0, 0);
    // Spans rows 1 to 5 and so stands beside everything from the region down to the histogram in
    // row 4.
    grid->addWidget(mWavePane, 1, 0, 5, 1);
    grid->addWidget(Caption("Complex Wave Function"), 0, 1);
    grid->addWidget(mRegionPane, 1, 1);
    grid->addWidget(Caption("Symmetrized Wave Function"), 0, 2);
    grid->addWidget(mIdealPane, 1, 2);
    auto *const shapes = new QGridLayout;
    shapes->addWidget(Caption("Atomic Shape Function Real Part"), 0, 0);
    shapes->addWidget(mRealGraph, 1, 0);
    shapes->addWidget(Caption("Atomic Shape Function Imaginary Part"), 0, 1);
    shapes->addWidget(mImaginaryGraph, 1, 1);
    shapes->addWidget(mShapePane, 0, 2, 2, 1);
    grid->addLayout(shapes, 2, 1, 1, 2);
    grid->addWidget(Caption("Peak Histogram"), 3, 1, 1, 2);
    grid->addWidget(mHistogram, 4, 1, 1, 2);
    // Spare height goes to rows 1, 2 and 4 as 5 : 2 : 2; the rows of captions get none.
    grid->setRowStretch(1, 5);
    grid->setRowStretch(2, 2);
    grid->setRowStretch(4, 2);
    // Spare width is shared as 7 : 4 : 4, so of 1500 pixels the exit wave would get about 700.
    for (const int column : {0, 1, 2})
        grid->setColumnStretch(column, column == 0 ? 7 : 4);
    return grid;
}

QLayout *TAnalyzeAberrationWindow::PeakControls()
{
    auto *const group = Named(new QGroupBox("Peak Search Criteria"), "groupBox");
    auto *const grid = new QGridLayout(group);
    grid->setSpacing(3);
    grid->addWidget(new QLabel("Min:"), 0, 0);
    grid->addWidget(ShortField("minPeakValue"), 0, 1);
    grid->addWidget(new QLabel("Max:"), 1, 0);
    grid->addWidget(ShortField("maxPeakValue"), 1, 1);
    grid->addWidget(new QLabel("Min Peak Separation"), 2, 0);
    // The text goes into mPresets and into the field at once. While the two agree and the user
    // hasn't typed there, FindPeaks may replace it by the radius that it measures.
    grid->addWidget(ShortField("minPeakDistance", mPresets["minPeakDistance"] = "0"), 2, 1);
    auto *const minima = Named(new QCheckBox("Find Minima"), "findMinima");
    // The old thresholds belong to the other kind of peak, so a click sets new ones.
    connect(minima, &QCheckBox::clicked, this, [this] { RunStep(&TAnalyzeAberrationWindow::ForgetThresholds); });
    grid->addWidget(minima, 3, 0, 1, 2);
    QWidget *const update = StepButton("Update Peaks", "updatePeaks", &TAnalyzeAberrationWindow::PeaksChanged);
    // Hidden, but it has to exist, since BuildControls disables it by name.
    update->hide();
    return Column({group, StepButton("Find Peaks", "findPeaks", &TAnalyzeAberrationWindow::FindPeaks), update});
}

QLayout *TAnalyzeAberrationWindow::TypeControls()
{
    auto *const single = Named(new QCheckBox("Single Atom Species"), "useSinglePeakType");
    single->setChecked(true);
    // Listens to clicked, which setChecked doesn't emit. AddPeakType and ClearTypes set this box
    // from code, and that must not run UseSingleType, which would clear the list of types.
    connect(single, &QCheckBox::clicked, this, [this] { RunStep(&TAnalyzeAberrationWindow::UseSingleType); });

    auto *const range = Named(new QToolButton, "selectPeakRange");
    QIcon icon(":/Images/rangeSelect.png");
    // The second picture is shown while the button is down.
    icon.addFile(":/Images/rangeSelect2.png", {}, QIcon::Normal, QIcon::On);
    range->setIcon(icon);
    range->setCheckable(true);
    // The new state of the button is passed on: down takes the ruler tool, up goes back to the
    // pointer.
    connect(range, &QToolButton::clicked, this, &TAnalyzeAberrationWindow::SelectRulerTool);
    auto *const help = Named(new QLabel("When selected, select range of peak values to define atom type"), "label_13");
    help->setWordWrap(true);
    // Adding a type is possible just while a range is there. The range button comes up in both
    // cases; as setChecked emits no clicked, the current tool stays as it is.
    connect(mHistogram, &TPeakHistogramDisplay::peakTypeAdded, this, [this](bool isThere) {
        Enable({"addPeakGroup"}, isThere);
        Control<QToolButton>("selectPeakRange").setChecked(false);
    });
    connect(mHistogram, &TPeakHistogramDisplay::peakTypeModified, this, &TAnalyzeAberrationWindow::PeakTypeMoved);

    auto *const shape = Named(new TCountBox, "spinBox");
    // A single choice to begin with, so the number can't be changed.
    shape->setRange(1, 1);
    connect(shape, qOverload<int>(&QSpinBox::valueChanged), this, [this](int number) {
        // The box counts from 1 and the shapes from 0: number 2 shows shape 1. Without shapes, or
        // with a single type, there is nothing to choose and the change is ignored.
        if (const TShapeFunctions *const shapes = mAnalysis.Shapes(); shapes && shapes->Types() > 1)
            ShowShape(number - 1, false);
    });

    auto *const column = new QVBoxLayout;
    column->setSpacing(3);
    column->addWidget(single);
    column->addWidget(Row({range, help}));
    column->addWidget(List("peakTypes"), 1);
    column->addWidget(Row({StepButton("Add Peak Type", "addPeakGroup", &TAnalyzeAberrationWindow::AddPeakType),
                           StepButton("Clear", "clear", &TAnalyzeAberrationWindow::ClearTypes),
                           StepButton("Finalize", "apply", &TAnalyzeAberrationWindow::FinalizeTypes)}));
    column->addWidget(Row({new QLabel("Atomic Shape #"), shape}));
    return column;
}

QLayout *TAnalyzeAberrationWindow::StepControls()
{
    using TThis = TAnalyzeAberrationWindow;
    // The buttons stand in the order of the work: the symmetrized wave comes before the fit, and
    // the fit before its corrections.
    QVBoxLayout *const column =
        Column({StepButton("Create Symmetrized Wave", "createSymmetrizedWave", &TThis::CreateIdealWave, true),
                StepButton("Fit Aberrations", "fitAberrations", &TThis::FitAberrations, true),
                StepButton("Apply Corrections", "correctAberrations", &TThis::ApplyCorrections),
                StepButton("Check Focus", "checkFocus", &TThis::CheckOrApplyFocus, true)});
    column->addWidget(Row({Named(new QLabel("Focus Change"), "dFocusText"), ShortField("dFocus", "0")}));
    column->addWidget(StepButton("Reset Analysis", "resetAnalysis", &TThis::ResetAnalysis));
    column->addStretch();
    return column;
}

QWidget *TAnalyzeAberrationWindow::TermControls()
{
    auto *const group = Named(new QGroupBox("Aberrations to Check"), "groupBox_2");
    auto *const grid = new QGridLayout(group);
    grid->setSpacing(3);
    // Default options set the boxes, so that the form starts with the terms that the options
    // themselves preset.
    const TAberrationAnalysis::TFitOptions preset;
    // The order on the form, which differs from that of AberrationTerms. A new term has to be
    // entered here as well, or the search below ends at row 5, beneath the others.
    constexpr const char *kColumns[][5] = {{"C02", "C03", "C04", "C05", "C06"}, {"C11", "C12", "C21", "C13", "C22"}};
    for (std::size_t i = 0; i < AberrationTerms.size(); ++i) {
        const TAberrationTerm &term = AberrationTerms[i];
        // The object name is the label in lower case, such as "c21".
        auto *const box = Named(new QCheckBox(QString("%1-%2").arg(term.label, term.caption)),
                                QByteArray(term.label).toLower());
        box->setChecked(preset.terms[i]);
        // Terms with i = 0, the pure astigmatisms, stand on the left, the others on the right. C21
        // has i = 2, so it goes to column 1, and as the third label there to row 2.
        const int column = term.i == 0 ? 0 : 1;
        const auto *const labels = kColumns[column];
        const auto isLabel = [&](const char *label) { return !qstrcmp(label, term.label); };
        grid->addWidget(box, int(std::find_if(labels, labels + 5, isLabel) - labels), column);
    }
    return group;
}

QLayout *TAnalyzeAberrationWindow::Results()
{
    auto *const column = new QVBoxLayout;
    column->setSpacing(3);
    column->addWidget(Caption("Aberration Coefficients"));
    column->addWidget(List("aberrations"), 1);
    column->addWidget(Caption("Accumulated Values used in Morvik "));
    column->addWidget(List("aberrations2"), 1);
    return column;
}

QWidget *TAnalyzeAberrationWindow::LowerPane()
{
    using TThis = TAnalyzeAberrationWindow;
    auto *const pane = Named(new QWidget, "splitView2");
    auto *const columns = new QHBoxLayout(pane);
    columns->setContentsMargins(6, 2, 6, 4);
    columns->addWidget(FilterControls());

    auto *const scale = new QGridLayout;
    scale->setSpacing(3);
    int row = 0;
    // The row number is raised in the last statement, after caption, field and unit have been put
    // on the same line.
    const auto addField = [&](const QString &caption, const char *name, const QString &text, const QString &unit) {
        scale->addWidget(new QLabel(caption), row, 0);
        scale->addWidget(ShortField(name, text), row, 1);
        scale->addWidget(new QLabel(unit), row++, 2);
    };
    // The field shows the sampling along x.
    const double sampling = mAnalysis.Sampling().x;
    addField("Calibration", "calibration", QString::number(sampling, 'g', 6), "A/Px");
    addField("Voltage", "voltage", {}, "kV");
    // 3 Å in pixels: a sampling of 0.1 Å gives 30. The limits also keep the text finite, as a
    // sampling of 0 would make the quotient infinite and the result 1e6.
    mPresets["maxR"] = QString::number(std::clamp(std::round(3 / sampling), 0.0, 1e6), 'f', 0);
    addField("Max  Distance", "maxR", mPresets["maxR"], {});
    columns->addLayout(scale);

    // Each call adds one more column of buttons to the right of the previous ones.
    const auto addButtons = [columns](std::initializer_list<QWidget *> buttons) {
        columns->addLayout(Column(buttons));
    };
    // These run single parts of the analysis, each with a button of its own.
    addButtons({StepButton("Create Distance Matrix", "distanceMatrix", &TThis::CreateDistanceMatrix, true),
                StepButton("Find Atomic Shape Function", "shapeFunction", &TThis::FindShapeFunctions, true),
                StepButton("Create Symmetrized Motif", "symmetrize", &TThis::BuildIdealWave, true)});
    // The fit is the same step as in the upper pane. The name has to differ, because a lookup by
    // name could otherwise find either button.
    addButtons({StepButton("Fit Aberrations", "fitAberrations2", &TThis::FitAberrations, true),
                StepButton("Apply Fitted Aberrations", "applyAberrations", &TThis::ApplyCorrections, true),
                StepButton("Create Aberration Corrected Wave", "createAberratedWave", &TThis::ShowCorrectedWave)});
    addButtons({StepButton("Print Aberrations", "printAberrations", &TThis::PrintAberrations),
                StepButton("Load Ab.", "loadAberrations", nullptr, true),
                StepButton("Save Ab.", "saveAberrations", nullptr, true)});

    auto *const focus = new QGridLayout;
    focus->setSpacing(3);
    focus->addWidget(new QLabel("Focus Range [A]"), 0, 0, 1, 2);
    focus->addWidget(new QLabel("Min:"), 1, 0);
    focus->addWidget(ShortField("minFocus", "-100"), 1, 1);
    focus->addWidget(new QLabel("Max:"), 2, 0);
    focus->addWidget(ShortField("maxFocus", "100"), 2, 1);
    focus->setRowStretch(3, 1);
    columns->addLayout(focus);
    columns->addStretch();
    // The pane isn't in the window yet, so the fields are searched below the pane itself.
    // textEdited comes from typing and not from setText, so filling the fields from code doesn't
    // call SetChecksFocus.
    for (const char *const name : {"minFocus", "maxFocus"})
        connect(pane->findChild<QLineEdit *>(name), &QLineEdit::textEdited, this, [this] { SetChecksFocus(true); });
    return pane;
}

// Makes the choices for filtering and masking. They are collected in a plain widget, as LowerPane
// adds them to its row as one column.
QWidget *TAnalyzeAberrationWindow::FilterControls()
{
    auto *const controls = new QWidget;
    auto *const column = new QVBoxLayout(controls);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(3);
    const TAberrationAnalysis::TFitOptions preset;
    auto *const smooth = Named(new QCheckBox("Butterworth"), "butterWorth");
    smooth->setChecked(preset.isSmoothed);
    auto *const mask = Named(new QGroupBox("Mask"), "mask");
    // A checkable group box starts out checked. Unchecking it disables the two kinds inside.
    mask->setCheckable(true);
    auto *const cosine = Named(new QRadioButton("Cosine"), "cosine");
    cosine->setChecked(true);
    // The layout belongs to the mask box, so both radio buttons become its children. With the same
    // parent they exclude each other.
    auto *const kinds = new QHBoxLayout(mask);
    kinds->setContentsMargins(4, 2, 4, 2);
    kinds->addWidget(cosine);
    kinds->addWidget(Named(new QRadioButton("Circular"), "circular"));
    column->addWidget(smooth);
    column->addWidget(Named(new QCheckBox("Show Phase Difference"), "testSpiral"));
    column->addWidget(mask);
    return controls;
}

// --- what they have in common

QWidget *TAnalyzeAberrationWindow::StepButton(const QString &text, const char *name, TAction action, bool isCheckable)
{
    auto *const button = Named(new QPushButton(text), name);
    // A checkable button stays down while its step runs and comes up when the step returns. For
    // the others setChecked does nothing.
    button->setCheckable(isCheckable);
    // With a null action, as for loading and saving, the button is made but no click is connected
    // here.
    if (action)
        connect(button, &QPushButton::clicked, this, [this, action, button] {
            RunStep(action);
            button->setChecked(false);
        });
    return button;
}

/// One at a time: a fit lets events through.
void TAnalyzeAberrationWindow::RunStep(TAction action)
{
    // The guard must live until the step has returned. A click that arrives during a step gets no
    // job and is dropped without a message.
    const TJobGuard job;
    if (!job)
        return;
    // Goes back to its former value on each way out, also when the step throws.
    const QScopedValueRollback<bool> running(mRunsStep, true);
    RunForUser([this, action] { (this->*action)(); });
}

void TAnalyzeAberrationWindow::Enable(std::initializer_list<const char *> names, bool isEnabled)
{
    // Looked up as plain widgets, so that labels, fields and buttons can be mixed in one list.
    for (const char *const name : names)
        Control<QWidget>(name).setEnabled(isEnabled);
}

QString TAnalyzeAberrationWindow::Text(const char *name) const
{
    return Control<QLineEdit>(name).text().trimmed();
}

// Reads a field and tells the user when it doesn't hold a number within the limits, which belong
// to the range themselves. The result is empty then, and the caller has to stop without a message
// of its own.
std::optional<double> TAnalyzeAberrationWindow::Number(const char *name, const QString &caption, double least,
                                                       double most) const
{
    bool isNumber = false;
    const double value = Text(name).toDouble(&isNumber);
    if (isNumber && value >= least && value <= most)
        return value;
    ShowMessage(QString("%1 must be a number from %2 to %3").arg(caption).arg(least).arg(most));
    return {};
}

bool TAnalyzeAberrationWindow::IsPreset(const char *name) const
{
    const auto &field = Control<QLineEdit>(name);
    // Both tests are needed. A text that the user typed counts as the user's even if it equals the
    // preset, and one that code set to something else is not marked as modified but differs.
    return !field.isModified() && field.text() == mPresets.at(name);
}

void TAnalyzeAberrationWindow::SetPreset(const char *name, int value)
{
    mPresets[name] = QString::number(value);
    // setText clears the mark of a modified field, so that IsPreset holds again afterwards.
    Control<QLineEdit>(name).setText(mPresets[name]);
}

void TAnalyzeAberrationWindow::SetList(const char *name, const QStringList &lines)
{
    // Replaces all rows; an empty list of lines just clears it.
    auto &list = Control<QListWidget>(name);
    list.clear();
    list.addItems(lines);
}
