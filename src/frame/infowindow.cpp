#include "frame/infowindow.h"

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

/// In the largest font in which every line fits. What is too long for that is a name: it
/// is shortened in the middle, since names often differ only at the end.
void ShowText(QLabel *label, const QString &text)
{
    constexpr double kLargest = 8, kSmallest = 6;
    const int room = label->contentsRect().width();
    QStringList lines = text.split('\n');
    QFont font = label->font();
    const auto fits = [&](double size) {
        font.setPointSizeF(size);
        const QFontMetrics metrics(font);
        return std::all_of(lines.begin(), lines.end(),
                           [&](const QString &line) { return metrics.horizontalAdvance(line) <= room; });
    };
    double size = kLargest;
    while (!fits(size) && size >= kSmallest)
        size -= 0.5;
    if (size < kSmallest) {
        fits(kLargest);
        for (QString &line : lines)
            line = QFontMetrics(font).elidedText(line, Qt::ElideMiddle, room);
    }
    label->setFont(font);
    label->setText(lines.join('\n'));
}

} // namespace

TInfoWindow::TInfoWindow(QWidget *parent)
    : TFloatingWindow("Info", parent), mReadout(NewText("readout")), mDescription(NewText("description"))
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
    UseSmallFont();
    setFixedSize(168, 8 * fontMetrics().lineSpacing() + 20);
    column->activate(); // the texts have their width from now on
}

TInfoWindow::~TInfoWindow()
{
    Window = nullptr;
}

void TInfoWindow::SetReadout(const QString &text)
{
    ShowText(mReadout, text);
}

void TInfoWindow::SetDescription(const QString &text)
{
    ShowText(mDescription, text);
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
