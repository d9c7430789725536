#include "displayobjects/maskpanels.h"

#include "core/numbers.h"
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

#include <algorithm>

namespace {

constexpr int kEditWidth = 60;
constexpr int kTitleWidth = 240; // of the longest
constexpr int kMostTyped = 32767; // more pixels or periods have no meaning

bool IsAboveZero(int typed)
{
    return typed > 0;
}

bool IsNotNegative(int typed)
{
    return typed >= 0;
}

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

void TPropertyWindow::update()
{
    QWidget::update();
}

void TPropertyWindow::PassOn(QKeyEvent *event)
{
    event->ignore();
    // Later, since the key may delete the object and this panel with it.
    if (parentWidget())
        QApplication::postEvent(parentWidget(), new QKeyEvent(*event));
}

// --- rows

TMaskPanel::TMaskPanel(TMask *mask, const QString &title, const char *name)
    : TPropertyWindow(mask->widget ? mask->widget->Widget() : nullptr), mMask(mask), mRows(new QFormLayout(this))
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
    connect(box, &QCheckBox::clicked, this, [this, &field](bool checked) {
        field = checked;
        mMask->NotifyChange();
    });
    return box;
}

QLineEdit *TMaskPanel::NewEdit(const char *name, const TAccept &accept)
{
    auto *const edit = new QLineEdit;
    edit->setObjectName(name);
    edit->setFixedWidth(kEditWidth);
    connect(edit, &QLineEdit::textEdited, this, [this, accept](const QString &text) {
        if (accept(std::min(text.toInt(), kMostTyped)))
            mMask->NotifyChange();
    });
    return edit;
}

void TMaskPanel::AddCheck(const char *name, const QString &text, bool &field)
{
    mRows->addRow(NewCheck(name, text, field));
}

void TMaskPanel::AddSoftEdge()
{
    QCheckBox *const box = NewCheck("useSoftEdge", tr("Use soft edge of width"), mMask->useSoftEdge);
    QLineEdit *const edit = NewEdit("edgeWidth", [this, box](int width) {
        mMask->SetSoftEdge(width);
        box->setChecked(mMask->useSoftEdge);
        return true;
    });
    edit->setText(QString::number(mMask->edgeWidth));
    mRows->addRow(SideBySide({box, edit, new QLabel(tr("Pixels"))}));
}

void TMaskPanel::AddNumber(const char *name, QWidget *label, const QString &unit, const TShow &show,
                           const TAccept &accept)
{
    QLineEdit *const edit = NewEdit(name, accept);
    edit->setText(show());
    mNumbers.push_back({edit, show});
    mRows->addRow(label, SideBySide({edit, new QLabel(unit)}));
}

template<typename T>
void TMaskPanel::AddField(const char *name, QWidget *label, const QString &unit, T &field,
                          const TAccept &allows)
{
    const auto show = [&field] { return QString::number(RoundToInt(double(field))); };
    AddNumber(name, label, unit, show, [&field, allows](int typed) {
        const bool allowed = allows(typed);
        if (allowed)
            field = T(typed);
        return allowed;
    });
}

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
    for (const TNumber &number : mNumbers)
        number.edit->setText(number.show());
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
    AddField("innerRadius", new QLabel(tr("Inner Radius")), tr("Pixels"), mask->innerRadius,
             [mask](int typed) { return typed >= 0 && typed < mask->outerRadius; });
    AddField("outerRadius", new QLabel(tr("Outer Radius")), tr("Pixels"), mask->outerRadius,
             [mask](int typed) { return typed > mask->innerRadius; });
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

TEditWedgeMaskOptionsWindow::TEditWedgeMaskOptionsWindow(TWedgeMask *mask)
    : TMaskPanel(mask, tr("Wedge Mask Properties"), "TEditWedgeMaskOptionsWindow")
{
}

TEditLineMaskOptionsWindow::TEditLineMaskOptionsWindow(TLineMask *mask)
    : TMaskPanel(mask, tr("Line Mask Properties"), "TEditLineMaskOptionsWindow")
{
    AddField("lineWidth", new QLabel(tr("Line Width")), tr("Pixels"), mask->lineWidth, IsNotNegative);
    // Both change the vector across the lines as well.
    AddNumber("numLatticeVectorsV", VectorLabel("colorU", StandardColors[2]), {},
              [mask] { return QString::number(mask->numSpacings); },
              [mask](int typed) {
                  if (typed > 0)
                      mask->SetNumSpacings(typed);
                  return typed > 0;
              });
    AddNumber("lineDistance", new QLabel(tr("Line Distance")), {},
              [mask] { return QString::number(mask->lineDistance); },
              [mask](int typed) {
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
    if (isNew || position)
        panel->move(position ? *position : QGuiApplication::primaryScreen()->geometry().topLeft() + QPoint(200, 200));
    panel->show();
}
