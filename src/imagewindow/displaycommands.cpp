#include "imagewindow/imagewindow.h"

#include "core/host.h"
#include "frame/complexparts.h"

void TImageWindow::displayImageModulus()
{
    ShowComplexPart(image.Get(), kShowModulus);
}

void TImageWindow::displayImagePhase()
{
    ShowComplexPart(image.Get(), kShowPhase);
}

void TImageWindow::displayImageModulusSquare()
{
    ShowComplexPart(image.Get(), kShowModulusSquared);
}

void TImageWindow::displayImageRealPart()
{
    ShowComplexPart(image.Get(), kShowReal);
}

void TImageWindow::displayImageImaginaryPart()
{
    ShowComplexPart(image.Get(), kShowImaginary);
}

// The palettes repaint the image themselves; Image Control shows their colours.

void TImageWindow::doSetGrayScalePalette()
{
    image->ResetGrayPalette();
    NotifyImageChanged(image.Get(), true);
}

void TImageWindow::doSetBlackBodyPalette()
{
    image->SetBlackBodyPalette();
    NotifyImageChanged(image.Get(), true);
}

void TImageWindow::doSetRainbowPalette()
{
    image->SetRainbowPalette();
    NotifyImageChanged(image.Get(), true);
}
