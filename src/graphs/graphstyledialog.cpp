/*
 * Builds two editors for the look of plotted curves. The larger one works on a plot: its controls
 * write straight into the axis ranges or the style of the active curve and then call Changed. That
 * runs TPlot::AxesChanged, which comes back to Refresh, so the controls are read from the plot
 * again after an edit. Number fields are registered with mNumbers as pairs of a reading and a
 * writing function. The smaller one, EditGraphStyle, has no such way back: it fills its controls
 * once and writes each choice into a style record and all curves of a pane.
 */
#include "graphs/graphstyledialog.h"

#include "core/numbers.h"
#include "frame/colorbutton.h"
#include "frame/controls.h"
#include "graphs/graphwidget.h"

#include <QAbstractButton>
#include <QCheckBox>
#include <QComboBox>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QRadioButton>
#include <QSlider>

#include <algorithm>
#include <cmath>
#include <functional>

namespace {

// One radio button: the object name under which ShowOption finds it again, its label, and the
// number that goes into the style.
struct TOption {
    const char *name, *text;
    int value;
};
constexpr TOption kDrawStyles[] = {{"drawPoints", "Points", TGraphStyle::kPoints},
                                   {"drawPointsLine", "Points + Line", TGraphStyle::kPointsAndLine},
                                   {"drawLine", "Line", TGraphStyle::kLine},
                                   {"drawFilledLine", "Filled + Line", TGraphStyle::kFilledAndLine},
                                   {"drawFilled", "Filled", TGraphStyle::kFilled}};
constexpr TOption kMarkerKinds[] = {{"drawSquares", "Squares", TGraphStyle::kSquares},
                                    {"drawCrosses", "Crosses", TGraphStyle::kCrosses},
                                    {"drawCircles", "Circles", TGraphStyle::kCircles}};
// The value is the columns flag, stored here as 0 or 1; the bool passed to ShowOption converts the
// same way and so finds its button.
constexpr TOption kFillings[] = {{"solidFill", "Solid Fill", false}, {"barChart", "Columns", true}};

// The layout is always a QGridLayout. Callers depend on that when they cast layout() back to place
// further widgets in cells of their choice. The group gets its parent, and so its owner, when it
// is added to the layout of a dialog.
QGroupBox *NewGroup(const char *name, const QString &title)
{
    QGroupBox *const group = Named(new QGroupBox(title), name);
    auto *const grid = new QGridLayout(group);
    grid->setVerticalSpacing(2);
    return group;
}

/// Buttons below each other, of which one is pressed.
template<size_t kCount>
void AddOptions(QGroupBox *group, const TOption (&options)[kCount], const std::function<void(int)> &choose)
{
    for (const TOption &option : options) {
        // Radio buttons with the same parent exclude each other, so each set of options needs a
        // group box of its own.
        QRadioButton *const button = Named(new QRadioButton(option.text), option.name);
        // The slot keeps copies of choose and the value, because the function passed in may be a
        // temporary that is gone after this call. The signal clicked comes from the user and not
        // from setChecked, so showing a value never writes it back.
        QObject::connect(button, &QRadioButton::clicked, group, [choose, value = option.value] { choose(value); });
        group->layout()->addWidget(button);
    }
}

// Pressing the matching button releases the others. A value that is not in the table changes
// nothing, so the buttons stay as they were. The buttons must have been made by AddOptions below
// this parent beforehand.
template<size_t kCount>
void ShowOption(QWidget *parent, const TOption (&options)[kCount], int value)
{
    for (const TOption &option : options)
        if (option.value == value)
            parent->findChild<QRadioButton *>(option.name)->setChecked(true);
}

} // namespace

TGraphStyleDialog::TGraphStyleDialog(TPlot &plot, QWidget *parent)
    : QDialog(parent), mPlot(plot), mNumbers(this, [this] { Changed(); })
{
    setObjectName("TGraphOptionsWindow");
    setWindowTitle("Graph Window Style");
    auto *const grid = new QGridLayout(this);

    mCurve = Named(new QComboBox, "switchGraph");
    grid->addWidget(mCurve, 0, 0, 1, 4);
    // The signal activated reports the user's choice only; setCurrentIndex in Refresh therefore
    // doesn't switch the curve a second time.
    connect(mCurve, QOverload<int>::of(&QComboBox::activated), this, [this](int index) { mPlot.SetActiveCurve(index); });

    static const char *const kLimits[] = {"xMin", "xMax", "yMin", "yMax"};
    grid->addWidget(new QLabel("Min"), 1, 1, Qt::AlignHCenter);
    grid->addWidget(new QLabel("Max"), 1, 2, 1, 2, Qt::AlignHCenter);
    grid->addWidget(new QLabel("X-Axis"), 2, 0);
    grid->addWidget(new QLabel("Y-Axis"), 3, 0);
    // i / 2 picks the axis and its row, i % 2 the lower or upper limit. For yMax, i = 3 gives row
    // 3, column 2 and a width of two columns.
    for (int i = 0; i < 4; ++i) {
        auto *const limit = Named(new QLineEdit, kLimits[i]);
        grid->addWidget(limit, 2 + i / 2, 1 + i % 2, 1, 1 + i % 2);
        // The lambdas capture this reference by reference, which binds them to the axis inside the
        // plot and not to the local name. They stay valid after the loop for as long as the plot
        // lives.
        TAxisRange &axis = i < 2 ? mPlot.xAxis : mPlot.yAxis;
        // Each field passes the present value of the other limit along, so that Take gets the
        // complete pair and its answer goes back to mNumbers.
        if (i % 2 == 0)
            mNumbers.Add(
                limit, [&axis] { return axis.min; }, [&axis](double least) { return axis.Take(least, axis.max); });
        else
            mNumbers.Add(
                limit, [&axis] { return axis.max; }, [&axis](double most) { return axis.Take(axis.min, most); });
    }

    mGrid = Named(new QCheckBox("Draw Grid"), "drawGrid");
    grid->addWidget(mGrid, 4, 0, 1, 2);
    connect(mGrid, &QCheckBox::clicked, this, [this](bool checked) {
        // That of the first curve holds for all.
        for (auto &curve : mPlot.curves)
            curve.style.showGrid = checked;
        Changed();
    });
    grid->addWidget(new QLabel("Fill/Line Color"), 4, 2);
    mColor = Named(new TColorButton, "lineColor");
    grid->addWidget(mColor, 4, 3);
    connect(mColor, &TColorButton::modified, this, [this](const QColor &chosen) {
        // ColorToRGB replaces the whole colour, and Refresh gives the button alpha 1. The opacity
        // is therefore kept aside and put back, or choosing a colour would make the curve opaque.
        const float opacity = Style().color.alpha;
        Style().color = ColorToRGB(chosen);
        Style().color.alpha = opacity;
        Changed();
    });

    grid->addWidget(new QLabel("Opacity %"), 5, 0);
    auto *const opacity = Named(new QLineEdit, "opacityValue");
    mOpacity = Named(new QSlider(Qt::Horizontal), "opacitySlider");
    mOpacity->setRange(0, 100);
    grid->addWidget(opacity, 5, 1);
    grid->addWidget(mOpacity, 5, 2, 1, 2);
    // Unlike clicked, valueChanged also comes when code moves the slider, which is why Refresh has
    // to silence it.
    connect(mOpacity, &QSlider::valueChanged, this, [this](int value) { SetOpacity(float(value) / 100); });
    // The field shows whole percent but takes fractions: 12.6 is stored as 0.126 and reads back as
    // 13. Numbers outside 0 to 100 are refused and leave the style alone.
    mNumbers.Add(
        opacity, [this] { return RoundToInt(100 * Style().color.alpha); },
        [this](double percent) {
            const bool isAllowed = percent >= 0 && percent <= 100;
            if (isAllowed)
                Style().color.alpha = float(percent) / 100;
            return isAllowed;
        });

    QGroupBox *const styles = NewGroup("groupBox", "Graph Style");
    AddOptions(styles, kDrawStyles, [this](int value) {
        Style().drawStyle = value;
        Changed();
    });
    grid->addWidget(styles, 6, 0, 1, 2);

    mMarkers = NewGroup("markerStyle", "Marker Style");
    AddOptions(mMarkers, kMarkerKinds, [this](int value) {
        Style().markerKind = value;
        Changed();
    });
    mFilledMarkers = Named(new QCheckBox("Draw Filled"), "drawFilledMarkers");
    auto *const markerSize = Named(new QLineEdit, "markerSize");
    auto *const markers = static_cast<QGridLayout *>(mMarkers->layout());
    // Without a cell given, the box lands below the three marker buttons, in row 3. Size has row
    // 4; with another marker kind it would have to move down.
    markers->addWidget(mFilledMarkers);
    markers->addWidget(new QLabel("Size"), 4, 0);
    markers->addWidget(markerSize, 4, 1);
    grid->addWidget(mMarkers, 6, 2, 1, 2);
    connect(mFilledMarkers, &QCheckBox::clicked, this, [this](bool checked) {
        Style().markerFilled = checked;
        Changed();
    });
    mNumbers.Add(
        markerSize, [this] { return double(Style().markerSize); },
        [this](double size) {
            // Only whole sizes are taken: 7 passes, while 0, 7.5 and 101 are refused and the old
            // size stays.
            const bool isAllowed = size >= 1 && size <= 100 && size == std::floor(size);
            if (isAllowed)
                Style().markerSize = float(size);
            return isAllowed;
        });

    mBars = NewGroup("fillStyle", "Fill / Bar Style");
    AddOptions(mBars, kFillings, [this](int value) {
        Style().columns = value;
        Changed();
    });
    mCentred = Named(new QCheckBox("Center on data point"), "center");
    mColumnWidth = Named(new QLineEdit, "columnWidth");
    auto *const bars = static_cast<QGridLayout *>(mBars->layout());
    // Stands beside Solid Fill as the width below stands beside Columns. Refresh enables each of
    // them together with the button in its row.
    bars->addWidget(mCentred, 0, 1, 1, 2);
    bars->addWidget(mColumnWidth, 1, 1);
    bars->addWidget(new QLabel("% Width between points"), 1, 2);
    grid->addWidget(mBars, 7, 0, 1, 4);
    connect(mCentred, &QCheckBox::clicked, this, [this](bool checked) {
        Style().columnsCentred = checked;
        Changed();
    });
    mNumbers.Add(
        mColumnWidth, [this] { return 100 * double(Style().columnWidth); },
        [this](double percent) {
            // Here numbers out of range are moved to the nearest limit and never refused: 250
            // becomes 1, while 0.5 or a negative number becomes 0.01.
            Style().columnWidth = percent >= 1 ? std::min(float(percent), 100.0f) / 100 : 0.01f;
            return true;
        });
    // Has to come last, since it uses the member widgets and finds the radio buttons by name.
    Refresh();
}

// The index needs activeCurve to lie within the curves, which TPlot ensures by clamping it.
// Without curves the writes of the slots end in the static record, so they need no test of their
// own. Don't keep the reference across a change in the number of curves, which can move them.
TGraphStyle &TGraphStyleDialog::Style()
{
    static TGraphStyle none; // of a pane whose curves have gone
    return mPlot.curves.empty() ? none : mPlot.curves[mPlot.activeCurve].style;
}

void TGraphStyleDialog::Changed()
{
    mPlot.AxesChanged();
}

// Takes a fraction: the slider's 40 arrives as 0.4.
void TGraphStyleDialog::SetOpacity(float opacity)
{
    Style().color.alpha = opacity;
    Changed();
}

// Runs inside the slot of the very control that was used, and also when the axes change elsewhere.
// Nothing set here may write to the plot, or each change would start another.
void TGraphStyleDialog::Refresh()
{
    const int count = int(mPlot.curves.size());
    if (count == 0)
        return;
    // The entries are mere numbers, so they still fit while the count of curves is the same.
    if (mCurve->count() != count) {
        mCurve->clear();
        for (int i = 1; i <= count; ++i)
            mCurve->addItem(QString("Graph Number %1").arg(i));
        mCurve->setEnabled(count > 1);
    }
    mCurve->setCurrentIndex(mPlot.activeCurve);
    mNumbers.Refresh();

    const TGraphStyle &style = Style();
    mGrid->setChecked(mPlot.curves[0].style.showGrid);
    mColor->SetColor({style.color.red, style.color.green, style.color.blue, 1});
    const int opacity = RoundToInt(100 * style.color.alpha);
    {
        // After typing 33.4 percent the slider is set to 33. Without the blocker its slot would
        // then write 0.33 over the 0.334 just stored.
        const QSignalBlocker quiet(mOpacity);
        mOpacity->setValue(opacity);
    }
    ShowOption(this, kDrawStyles, style.drawStyle);
    ShowOption(this, kMarkerKinds, style.markerKind);
    ShowOption(this, kFillings, style.columns);
    mFilledMarkers->setChecked(style.markerFilled);
    // Markers belong to the two styles with points and bars to the two filled ones. The plain line
    // has neither, so both groups are disabled then.
    const bool isFilled = style.drawStyle == TGraphStyle::kFilled || style.drawStyle == TGraphStyle::kFilledAndLine;
    mMarkers->setEnabled(style.drawStyle == TGraphStyle::kPoints || style.drawStyle == TGraphStyle::kPointsAndLine);
    mBars->setEnabled(isFilled);
    // Columns show the box as checked and locked, whatever the flag says. The flag itself is kept
    // and shows again with Solid Fill.
    mCentred->setChecked(style.columns || style.columnsCentred);
    mCentred->setEnabled(!style.columns);
    mColumnWidth->setEnabled(style.columns);
}

// --- the short one, for panes whose curves all look the same

void EditGraphStyle(TGraphWidget &pane, TGraphStyle &style)
{
    // Closing such a dialog only hides it, so a second call finds it by this name and brings it
    // back. Its controls then show what they showed before; the style is not read again.
    constexpr const char *kName = "TSimpleGraphOptionsWindow";
    if (auto *const open = pane.findChild<QDialog *>(kName)) {
        open->show();
        return open->raise();
    }
    auto *const dialog = new QDialog(&pane);
    dialog->setObjectName(kName);
    dialog->setWindowTitle("Graph Options");
    auto *const grid = new QGridLayout(dialog);

    // Into the record of the pane and into every curve.
    const auto change = [&pane, &style](const std::function<void(TGraphStyle &)> &write) {
        // Without curves only the record changes.
        write(style);
        for (auto &curve : pane.plot.curves)
            write(curve.style);
        pane.plot.AxesChanged();
    };
    static constexpr TOption kStyles[] = {{"graphStyleLine", "Line", TGraphStyle::kLine},
                                          {"graphStylePoint", "Points", TGraphStyle::kPoints},
                                          {"graphStylePointLine", "Points + Line", TGraphStyle::kPointsAndLine}};
    static constexpr TOption kMarkers[] = {{"graphStyleSquares", "Squares", TGraphStyle::kSquares},
                                           {"graphStyleCrosses", "Crosses", TGraphStyle::kCrosses},
                                           {"graphStyleCircles", "Circles", TGraphStyle::kCircles}};
    QGroupBox *const styles = NewGroup("groupBox_4", "Graph Style"), *const markers = NewGroup("markers", "Points");
    // The slots hold copies of change, which itself refers to the pane and the record and to no
    // local variable, so they work after this function has returned.
    AddOptions(styles, kStyles, [change](int value) { change([value](TGraphStyle &s) { s.drawStyle = value; }); });
    AddOptions(markers, kMarkers, [change](int value) { change([value](TGraphStyle &s) { s.markerKind = value; }); });
    // A record with one of the filled styles matches none of these three, and no button is
    // pressed.
    ShowOption(styles, kStyles, style.drawStyle);
    ShowOption(markers, kMarkers, style.markerKind);
    grid->addWidget(styles, 0, 0, 1, 2);
    grid->addWidget(markers, 0, 2, 1, 2);

    QCheckBox *const filled = Named(new QCheckBox("Draw Filled"), "graphStyleDrawFilled");
    filled->setChecked(style.markerFilled);
    QObject::connect(filled, &QCheckBox::clicked, dialog,
                     [change](bool checked) { change([checked](TGraphStyle &s) { s.markerFilled = checked; }); });
    QLineEdit *const size = Named(new QLineEdit, "graphStylePointSize");
    size->setText(QString::number(int(style.markerSize)));
    // Comes with each keystroke, but not for setText. Text that is no number counts as 0, so an
    // emptied field sets size 0 for the moment, and 250 sets 100.
    QObject::connect(size, &QLineEdit::textEdited, dialog, [change](const QString &text) {
        const int pixels = std::clamp(text.toInt(), 0, 100);
        change([pixels](TGraphStyle &s) { s.markerSize = float(pixels); });
    });
    // The text itself is corrected only once typing has ended, for example 250 to 100; doing so
    // above would change it under the user's hands.
    QObject::connect(size, &QLineEdit::editingFinished, size,
                     [size] { size->setText(QString::number(std::clamp(size->text().toInt(), 0, 100))); });
    grid->addWidget(filled, 1, 0, 1, 2);
    grid->addWidget(new QLabel("Point Size"), 1, 2);
    grid->addWidget(size, 1, 3);
    dialog->move(QCursor::pos());
    dialog->show();
}
