/*
 * Builds the property windows in which a user edits the masks, and opens them. Each panel's
 * constructor ties its controls to one mask: a check box writes its field and calls NotifyChange,
 * while numbers go through mNumbers, whose callback shows the mask's info and then notifies. In
 * the other direction update() refreshes the numbers through their getters. The controls hold
 * references into the mask, so a panel must not outlive it. ShowOptions has the mask make its
 * panel on first use and shows the same one again later.
 */
#include "displayobjects/maskpanels.h"

#include "core/host.h"
#include "displayobjects/frame.h"
#include "displayobjects/mask.h"

#include <QApplication>
#include <QCheckBox>
#include <QFormLayout>
#include <QHBoxLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QScreen>

#include <cmath>
#include <type_traits>

namespace {

constexpr int kTitleWidth = 240; // of the longest
constexpr double kMost = 32767;  // more pixels or periods have no meaning

// NaN fails this comparison and the next one, so neither lets it reach a field.
bool IsAboveZero(double typed)
{
    return typed > 0;
}

bool IsNotNegative(double typed)
{
    return typed >= 0;
}

// The layout makes the row the parent of the widgets. The row itself has no parent until it is
// added to a form.
QWidget *SideBySide(std::initializer_list<QWidget *> widgets)
{
    auto *const row = new QWidget;
    auto *const layout = new QHBoxLayout(row);
    layout->setContentsMargins(0, 0, 0, 0);
    for (QWidget *widget : widgets)
        layout->addWidget(widget);
    layout->addStretch();
    return row;
}

/// For the periods that a vector spans, with the colour of its arrow.
QWidget *VectorLabel(const char *name, const FRGBColor &color)
{
    auto *const swatch = new TFrame;
    swatch->setObjectName(name);
    swatch->setFixedSize(12, 12);
    swatch->fillColor = color;
    return SideBySide({swatch, new QLabel(TMaskPanel::tr("Number of lattice vectors"))});
}

} // namespace

/// As a tool of the view's window it stays above that, whose shortcuts keep working.
TPropertyWindow::TPropertyWindow(QWidget *view) : QWidget(view, Qt::Tool) {}

// QWidget::update() isn't virtual and is hidden here: through a pointer to TPropertyWindow a panel
// refreshes its numbers too, through a QWidget pointer it is just repainted.
void TPropertyWindow::update()
{
    QWidget::update();
}

void TPropertyWindow::PassOn(QKeyEvent *event)
{
    // Qt doesn't hand an ignored key on from a window to its parent, and a tool is a window. So a
    // copy is posted to the view; the event queue owns and deletes it.
    event->ignore();
    // Later, since the key may delete the object and this panel with it.
    if (parentWidget())
        QApplication::postEvent(parentWidget(), new QKeyEvent(*event));
}

// --- rows

TMaskPanel::TMaskPanel(TMask *mask, const QString &title, const char *name)
    : TPropertyWindow(mask->widget ? mask->widget->Widget() : nullptr), mMask(mask), mRows(new QFormLayout(this)),
      mNumbers(this, [mask] {
          ShowInfoOfObject(mask);
          mask->NotifyChange();
      })
{
    setObjectName(name);
    setWindowTitle(title);
    mRows->setSizeConstraint(QLayout::SetFixedSize);
    AddCheck("opaque", tr("Opaque mask"), mask->opaque);
    findChild<QWidget *>("opaque")->setMinimumWidth(kTitleWidth);
}

QCheckBox *TMaskPanel::NewCheck(const char *name, const QString &text, bool &field)
{
    auto *const box = new QCheckBox(text);
    box->setObjectName(name);
    box->setChecked(field);
    // Unlike toggled, clicked isn't emitted by setChecked, so code can set the box without another
    // notification. The field is captured by reference and must belong to the mask.
    connect(box, &QCheckBox::clicked, this, [this, &field](bool checked) {
        field = checked;
        mMask->NotifyChange();
    });
    return box;
}

QLineEdit *TMaskPanel::NewEdit(const char *name, const TTypedNumbers::TGet &get, const TTypedNumbers::TTake &take)
{
    auto *const edit = new QLineEdit;
    edit->setObjectName(name);
    SetDigits(*edit, 8);
    // Written as a negation so that NaN passes on to 'take', which decides: the soft edge reads it
    // as 0, the other rows refuse it. 32767 may pass, 32768 is refused here.
    mNumbers.Add(edit, get, [take](double typed) { return !(typed > kMost) && take(typed); });
    mNumbers.Refresh();
    return edit;
}

void TMaskPanel::AddCheck(const char *name, const QString &text, bool &field)
{
    mRows->addRow(NewCheck(name, text, field));
}

void TMaskPanel::AddSoftEdge()
{
    QCheckBox *const box = NewCheck("useSoftEdge", tr("Use soft edge of width"), mMask->useSoftEdge);
    QLineEdit *const edit = NewEdit(
        "edgeWidth", [this] { return mMask->edgeWidth; },
        [this, box](double width) {
            // NaN differs from its own floor, hence the second test. So 3 is taken, 2.5 refused,
            // and NaN or −2 becomes width 0 without converting NaN to int.
            if (width != std::floor(width) && !std::isnan(width))
                return false;
            mMask->SetSoftEdge(width > 0 ? int(width) : 0);
            // The width can switch the soft edge on or off in the mask, so the box follows it.
            box->setChecked(mMask->useSoftEdge);
            return true;
        });
    mRows->addRow(SideBySide({box, edit, new QLabel(tr("Pixels"))}));
}

void TMaskPanel::AddNumber(const char *name, QWidget *label, const QString &unit, const TTypedNumbers::TGet &get,
                           const TTypedNumbers::TTake &take)
{
    mRows->addRow(label, SideBySide({NewEdit(name, get, take), new QLabel(unit)}));
}

template<typename T>
void TMaskPanel::AddField(const char *name, QWidget *label, const QString &unit, T &field,
                          const std::function<bool(double typed)> &allows)
{
    AddNumber(
        name, label, unit, [&field] { return double(field); },
        [&field, allows](double typed) {
            // Tested before the conversion, so that a fraction isn't silently cut: 2.5 is refused
            // for an integral field but can be stored in a float.
            const bool allowed = allows(typed) && (!std::is_integral_v<T> || typed == std::floor(typed));
            if (allowed)
                field = T(typed);
            return allowed;
        });
}

// Call it after the rows were added, with names they have: findChild sees just the descendants of
// the panel. Names a, b, c link a to b and b to c.
void TMaskPanel::OrderTabs(std::initializer_list<const char *> names)
{
    QWidget *last = nullptr;
    for (const char *name : names) {
        auto *const next = findChild<QWidget *>(name);
        if (last)
            setTabOrder(last, next);
        last = next;
    }
}

void TMaskPanel::update()
{
    mNumbers.Refresh();
    TPropertyWindow::update();
}

// --- the kinds

TEditSpotMaskOptionsWindow::TEditSpotMaskOptionsWindow(TSpotMask *mask)
    : TMaskPanel(mask, tr("Spot Mask Properties"), "TEditSpotMaskOptionsWindow")
{
    AddSoftEdge();
    AddField("spotRadius", new QLabel(tr("Spot Radius")), tr("Pixels"), mask->spotRadius, IsAboveZero);
    AddCheck("oneSided", tr("One Sided Mask"), mask->oneSided);
    OrderTabs({"spotRadius", "edgeWidth", "opaque", "useSoftEdge", "oneSided"});
}

TEditCircleMaskOptionsWindow::TEditCircleMaskOptionsWindow(TCircleMask *mask)
    : TMaskPanel(mask, tr("Annular Mask Properties"), "TEditCircleMaskOptionsWindow")
{
    AddSoftEdge();
    // Both limits are read from the mask at each edit, so typing can't make the radii meet or
    // cross. From 20 and 50, an inner radius of 60 is refused until the outer one has been raised
    // above it.
    AddField("innerRadius", new QLabel(tr("Inner Radius")), tr("Pixels"), mask->innerRadius,
             [mask](double typed) { return typed >= 0 && typed < double(mask->outerRadius); });
    AddField("outerRadius", new QLabel(tr("Outer Radius")), tr("Pixels"), mask->outerRadius,
             [mask](double typed) { return typed > double(mask->innerRadius); });
    OrderTabs({"innerRadius", "outerRadius", "edgeWidth", "opaque", "useSoftEdge"});
}

TEditLatticeMaskOptionsWindow::TEditLatticeMaskOptionsWindow(TLatticeMask *mask)
    : TMaskPanel(mask, tr("Lattice Mask Properties"), "TEditLatticeMaskOptionsWindow")
{
    AddSoftEdge();
    AddField("spotRadius", new QLabel(tr("Spot Radius")), tr("Pixels"), mask->spotRadius, IsAboveZero);
    AddField("numLatticeVectorsU", VectorLabel("colorU", StandardColors[2]), {}, mask->numLatticeVectorsU,
             IsNotNegative);
    AddField("numLatticeVectorsV", VectorLabel("colorV", StandardColors[4]), {}, mask->numLatticeVectorsV,
             IsNotNegative);
    OrderTabs({"numLatticeVectorsU", "numLatticeVectorsV", "edgeWidth", "spotRadius", "useSoftEdge",
               "opaque"});
}

// Adds no rows: the box from TMaskPanel is the whole panel.
TEditWedgeMaskOptionsWindow::TEditWedgeMaskOptionsWindow(TWedgeMask *mask)
    : TMaskPanel(mask, tr("Wedge Mask Properties"), "TEditWedgeMaskOptionsWindow")
{
}

TEditLineMaskOptionsWindow::TEditLineMaskOptionsWindow(TLineMask *mask)
    : TMaskPanel(mask, tr("Line Mask Properties"), "TEditLineMaskOptionsWindow")
{
    AddField("lineWidth", new QLabel(tr("Line Width")), tr("Pixels"), mask->lineWidth, IsNotNegative);
    // Both change the vector across the lines as well.
    AddNumber(
        "numLatticeVectorsV", VectorLabel("colorU", StandardColors[2]), {}, [mask] { return mask->numSpacings; },
        [mask](double typed) {
            // A count of 0 is refused here, though the lattice mask takes it. The setter is used
            // because writing numSpacings alone would leave the vector across the lines as it was.
            const bool isCount = typed > 0 && typed == std::floor(typed);
            if (isCount)
                mask->SetNumSpacings(int(typed));
            return isCount;
        });
    AddNumber(
        "lineDistance", new QLabel(tr("Line Distance")), {}, [mask] { return double(mask->lineDistance); },
        [mask](double typed) {
            if (typed >= 0)
                mask->SetLineDistance(float(typed));
            return typed >= 0;
        });
    OrderTabs({"numLatticeVectorsV", "lineDistance", "lineWidth", "opaque"});
}

// --- the masks open them

std::unique_ptr<TPropertyWindow> TSpotMask::MakePanel()
{
    return std::make_unique<TEditSpotMaskOptionsWindow>(this);
}

std::unique_ptr<TPropertyWindow> TCircleMask::MakePanel()
{
    return std::make_unique<TEditCircleMaskOptionsWindow>(this);
}

std::unique_ptr<TPropertyWindow> TLatticeMask::MakePanel()
{
    return std::make_unique<TEditLatticeMaskOptionsWindow>(this);
}

std::unique_ptr<TPropertyWindow> TWedgeMask::MakePanel()
{
    return std::make_unique<TEditWedgeMaskOptionsWindow>(this);
}

std::unique_ptr<TPropertyWindow> TLineMask::MakePanel()
{
    return std::make_unique<TEditLineMaskOptionsWindow>(this);
}

void TMask::ShowOptions(const QPoint *position)
{
    const bool isNew = !panel;
    if (isNew)
        panel = MakePanel();
    // A panel that is opened again without a position stays where the user left it. A new one
    // without a position starts 200 pixels right of and below the primary screen's corner.
    if (isNew || position)
        panel->move(position ? *position : QGuiApplication::primaryScreen()->geometry().topLeft() + QPoint(200, 200));
    panel->show();
}
