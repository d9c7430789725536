/*
 * Builds the palette of mouse tools from one table and keeps its pressed button in step with the
 * current tool. A click passes the tool number to SetCurrentTool; TWindowHost::ChooseTool stores a
 * new tool, presses its button and renews the cursors in all views. The palette registers itself
 * in a file-wide pointer while it exists, and choosing a tool works without it, too.
 */
#include "frame/toolwindow.h"

#include "frame/toolcursor.h"
#include "frame/windowhost.h"

#include <QButtonGroup>
#include <QGridLayout>
#include <QToolButton>

namespace {

// The tool number doubles as the button's id in the group, so it has to be unique in the table.
// The image is the stem of two resource names, one for each state of the button.
struct TToolButton {
    int tool;
    const char *name, *image, *tip;
};

// Row by row; the picture of the pressed button has a "2" behind its name.
constexpr int kColumns = 5;
const TToolButton kTools[] = {
    {kPointerTool, "pointerButton", "pointer", "Select and move objects"},
    {kHandTool, "handToolButton", "HandTool", "Move the view"},
    {kRectangleSelectionTool, "selectionRectButton", "rectselection",
     "Rectangular selection, with Shift a square, as Fourier transforms take them"},
    {kOvalSelectionTool, "selectionOvalButton", "ovalselection", "Oval selection"},
    {kPolygonSelectionTool, "selectionPolygonButton", "polyselection", "Polygon selection"},
    {kZoomTool, "zoomButton", "magnifyingGlass", "Zoom"},
    {kLineTool, "lineToolButton", "LineTool", "Line"},
    {kRulerTool, "rulerButton", "ruler", "Ruler"},
    {kLatticeTool, "latticeToolButton", "LatticeTool", "Lattice"},
    {kLineTraceTool, "lineTraceToolButton", "LineTrace", "Line trace"},
    {kSpotMaskTool, "spotMaskButton", "SpotMaskTool", "Spot mask"},
    {kLatticeMaskTool, "latticeMaskButton", "LatticeMaskTool", "Lattice mask"},
    {kAnnularMaskTool, "annularMaskButton", "CircularMaskTool", "Annular mask"},
    {kWedgeMaskTool, "wedgeMaskButton", "WedgeTool", "Wedge mask"},
    {kLineMaskTool, "lineMaskButton", "WedgeMask", "Line mask"},
};

TToolWindow *Palette = nullptr;

} // namespace

TToolWindow::TToolWindow(QWidget *parent)
    : TFloatingWindow("Tools", parent), mButtons(new QButtonGroup(this))
{
    Palette = this;
    setObjectName("TToolWindow");
    // The image window keeps the keyboard, so that Alt and Shift work at once.
    setWindowFlag(Qt::WindowDoesNotAcceptFocus);

    auto *grid = new QGridLayout(this);
    grid->setContentsMargins(4, 4, 4, 4);
    grid->setSpacing(0);
    // Ties the window to the size its buttons need, so it can't be resized by hand.
    grid->setSizeConstraint(QLayout::SetFixedSize);
    for (const TToolButton &row : kTools) {
        auto *button = new QToolButton;
        button->setObjectName(row.name);
        button->setToolTip(row.tip);
        button->setCheckable(true);
        button->setAutoRaise(true);
        button->setFixedSize(32, 32);
        button->setIconSize({32, 32});
        const QString image = QString(":/Images/") + row.image;
        QIcon icon;
        icon.addFile(image + ".png", {}, QIcon::Normal, QIcon::Off);
        icon.addFile(image + "2.png", {}, QIcon::Normal, QIcon::On);
        button->setIcon(icon);
        // Counted before the button joins the group, so it starts at 0: the seventh button has
        // place 6 and goes to row 1, column 1.
        const int place = mButtons->buttons().size();
        grid->addWidget(button, place / kColumns, place % kColumns);
        mButtons->addButton(button, row.tool);
    }
    // A tool may have been chosen before there was a palette.
    ShowTool(CurrentTool());
    connect(mButtons, &QButtonGroup::idClicked, this, SetCurrentTool);
}

TToolWindow::~TToolWindow()
{
    // Instance() and ChooseTool test this pointer or hand it out, so it must not outlive the
    // window.
    Palette = nullptr;
}

TToolWindow *TToolWindow::Instance()
{
    return Palette;
}

bool TToolWindow::HasTool(int tool)
{
    return std::any_of(std::begin(kTools), std::end(kTools),
                       [tool](const TToolButton &row) { return row.tool == tool; });
}

void TToolWindow::ShowTool(int tool)
{
    // Tools without a button change nothing. Checking one releases the others, as the group is
    // exclusive, and doesn't emit idClicked, so no second choice of the tool follows.
    if (QAbstractButton *const button = mButtons->button(tool))
        button->setChecked(true);
}

void TWindowHost::ChooseTool(int tool)
{
    // Tools that are missing from the table are refused even when no palette is open, since
    // HasTool reads the table and not the buttons.
    if (tool == Tool() || !TToolWindow::HasTool(tool))
        return;
    // Comes first because the cursors are chosen by CurrentTool(), which has to give the new tool
    // by then.
    Host::ChooseTool(tool);
    if (Palette)
        Palette->ShowTool(tool);
    ShowToolCursorInAllViews();
}
