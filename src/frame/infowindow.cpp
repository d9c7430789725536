#include "frame/infowindow.h"

#include "frame/look.h"
#include "frame/windowhost.h"

#include <QLabel>
#include <QVBoxLayout>

#include <algorithm>

namespace {

TInfoWindow *Window = nullptr;

/// A text of a few lines that never asks for more room.
QLabel *NewText(const char *name)
{
    auto *label = new QLabel;
    label->setObjectName(name);
    label->setTextFormat(Qt::PlainText);
    label->setAlignment(Qt::AlignLeft | Qt::AlignTop);
    label->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Ignored);
    return label;
}

constexpr double kLargestFont = 8, kSmallestFont = 6;

/// In the largest font up to this size in which every line fits. What is too long for that
/// is a name: it is shortened in the middle, since names often differ only at the end.
void ShowText(QLabel *label, const QString &text, double &size)
{
    const int room = label->contentsRect().width();
    QStringList lines = text.split('\n');
    QFont font = label->font();
    const auto fits = [&](double points) {
        font.setPointSizeF(points);
        const QFontMetrics metrics(font);
        return std::all_of(lines.begin(), lines.end(),
                           [&](const QString &line) { return metrics.horizontalAdvance(line) <= room; });
    };
    double fitting = size;
    while (!fits(fitting) && fitting >= kSmallestFont)
        fitting -= 0.5;
    if (fitting >= kSmallestFont) {
        size = fitting;
    } else {
        fits(size);
        for (QString &line : lines)
            line = QFontMetrics(font).elidedText(line, Qt::ElideMiddle, room);
    }
    label->setFont(font);
    label->setText(lines.join('\n'));
}

} // namespace

TInfoWindow::TInfoWindow(QWidget *parent)
    : TFloatingWindow("Info", parent), mReadout(NewText("readout")), mDescription(NewText("description")),
      mReadoutFont(kLargestFont)
{
    Window = this;
    setObjectName("TInfoWindow");

    auto *line = new QFrame;
    line->setObjectName("line");
    line->setFrameShape(QFrame::HLine);
    line->setFrameShadow(QFrame::Sunken);
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins(6, 4, 6, 4);
    column->setSpacing(2);
    column->addWidget(mReadout, 3);
    column->addWidget(line);
    column->addWidget(mDescription, 5);
    UseSmallFont(this);
    setFixedSize(168, 8 * fontMetrics().lineSpacing() + 20);
    column->activate(); // the texts have their width from now on
}

TInfoWindow::~TInfoWindow()
{
    Window = nullptr;
}

void TInfoWindow::SetReadout(const QString &text)
{
    ShowText(mReadout, text, mReadoutFont);
}

void TInfoWindow::SetDescription(const QString &text)
{
    if (text != mDescribed)
        mReadoutFont = kLargestFont;
    mDescribed = text;
    double size = kLargestFont;
    ShowText(mDescription, text, size);
}

void TWindowHost::ReadOut(const QString &text)
{
    if (Window)
        Window->SetReadout(text);
}

void TWindowHost::Describe(const QString &text)
{
    if (Window)
        Window->SetDescription(text);
}
