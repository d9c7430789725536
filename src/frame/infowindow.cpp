#include "frame/infowindow.h"

#include "frame/windowhost.h"

#include <QLabel>
#include <QVBoxLayout>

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
}

TInfoWindow::~TInfoWindow()
{
    Window = nullptr;
}

void TInfoWindow::SetReadout(const QString &text)
{
    mReadout->setText(text);
}

void TInfoWindow::SetDescription(const QString &text)
{
    mDescription->setText(text);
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
