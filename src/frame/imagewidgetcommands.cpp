/*
 * Writes statistics of the shown image to the log and passes palette, property and complex-part
 * commands on to the image. The report methods differ only in the flags they hand to
 * ReportStatistics, which builds the text for all of them. With an empty view each command does
 * nothing.
 */
#include "frame/imagewidget.h"

#include "core/report.h"
#include "documents/image3d.h"
#include "frame/complexparts.h"

// --- statistics, of a section those of its volume

void TImageWidget::ReportStatistics(bool extremes, bool moments, bool sum)
{
    if (!image)
        return;
    QString text;
    double mean = 0, deviation = 0, count = 0;
    // A section stands for its whole volume: the figures cover all voxels, and positions have
    // three coordinates instead of two.
    if (const auto *section = dynamic_cast<TSectionImage *>(image.Get())) {
        const TArray3D &voxels = section->volume->voxels;
        int x, y, z;
        if (extremes) {
            const float minimum = voxels.MinValue(&x, &y, &z);
            text += QString::asprintf("Min = %f at (%d,%d,%d)\n", minimum, x, y, z);
            const float maximum = voxels.MaxValue(&x, &y, &z);
            text += QString::asprintf("Max = %f at (%d,%d,%d)\n", maximum, x, y, z);
        }
        mean = voxels.MeanValue();
        deviation = voxels.StandardDeviation();
        count = double(voxels.count);
    } else {
        // Has to come first, since mean and sigma are read from the image further down.
        image->ComputeModulusStatistics();
        int x, y;
        if (extremes) {
            const float minimum = image->array.MinWithPosition(x, y);
            text += QString::asprintf("Min = %f at (%d,%d)\n", minimum, x, y);
            const float maximum = image->array.MaxWithPosition(x, y);
            text += QString::asprintf("Max = %f at (%d,%d)\n", maximum, x, y);
        }
        mean = image->mean;
        deviation = image->sigma;
        // One factor is made double first, so the product isn't an int: 50000 by 50000 pixels are
        // 2.5 billion, more than a 32-bit int holds.
        count = double(image->width) * image->height;
    }
    if (moments)
        text += QString::asprintf("Mean = %f\nStdv = %.2f\n", mean, deviation);
    // The sum isn't added up but derived from the mean: 100 pixels with a mean of 2.5 give 250.00.
    if (sum)
        text += QString::asprintf("Sum = %.2f\n", count * mean);
    // One call with all the lines keeps the parts of a report together.
    WriteToLog(text);
}

void TImageWidget::doReportMeanStdDeviation()
{
    ReportStatistics(false, true, false);
}

void TImageWidget::doReportMinMax()
{
    ReportStatistics(true, false, false);
}

void TImageWidget::doReportAllStatistics()
{
    ReportStatistics(true, true, true);
}

void TImageWidget::doShowImageInfo()
{
    if (image)
        image->EditProperties();
}

// --- how the image is shown

void TImageWidget::doSetGrayScalePalette()
{
    if (image)
        image->ResetGrayPalette();
}

void TImageWidget::doSetBlackBodyPalette()
{
    if (image)
        image->SetBlackBodyPalette();
}

void TImageWidget::doSetRainbowPalette()
{
    if (image)
        image->SetRainbowPalette();
}

void TImageWidget::displayImageModulus()
{
    if (image)
        ShowComplexPart(image.Get(), kShowModulus);
}

void TImageWidget::displayImagePhase()
{
    if (image)
        ShowComplexPart(image.Get(), kShowPhase);
}

void TImageWidget::displayImageModulusSquare()
{
    if (image)
        ShowComplexPart(image.Get(), kShowModulusSquared);
}

void TImageWidget::displayImageRealPart()
{
    if (image)
        ShowComplexPart(image.Get(), kShowReal);
}

void TImageWidget::displayImageImaginaryPart()
{
    if (image)
        ShowComplexPart(image.Get(), kShowImaginary);
}
