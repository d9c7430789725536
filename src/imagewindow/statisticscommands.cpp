/*
 * Writes measurements of the shown image or its volume to the log, and opens averages around the
 * middle of the selected part. Report and ShowRadialAverage are templates, so one row of the table
 * differs from the next by an argument alone. Report takes the extremes from one image and the
 * mean and deviation from another, with the voxels of a volume going first where there is one.
 */
#include "core/format.h"
#include "core/pictureorder.h"
#include "core/report.h"
#include "core/waitcursor.h"
#include "displayobjects/selection.h"
#include "documents/curves.h"
#include "documents/image3d.h"
#include "documents/imagefunctions.h"
#include "frame/commandtables.h"
#include "processing/radialaverages.h"

// What images measure: texts for the log, and averages around the middle.

namespace {

// Bits, so that one argument can ask for several: all three together are 7.
enum TStatistic : unsigned { kExtremes = 1 << 0, kMoments = 1 << 1, kSum = 1 << 2 };

QString ExtremesOf(const TArray3D &voxels)
{
    int x, y, z;
    const float minimum = voxels.MinValue(&x, &y, &z);
    // The text has to be made before the next search, which writes its own position into the same
    // variables.
    const QString text = "Min = " + DecimalText(minimum) + QString(" at (%1,%2,%3)\n").arg(x).arg(y).arg(z);
    const float maximum = voxels.MaxValue(&x, &y, &z);
    return text + "Max = " + DecimalText(maximum) + QString(" at (%1,%2,%3)\n").arg(x).arg(y).arg(z);
}

QString ExtremesOf(TArray pixels)
{
    int x, y;
    const float minimum = pixels.MinWithPosition(x, y);
    const QString text = "Min = " + DecimalText(minimum) + QString(" at (%1,%2)\n").arg(x).arg(y);
    const float maximum = pixels.MaxWithPosition(x, y);
    return text + "Max = " + DecimalText(maximum) + QString(" at (%1,%2)\n").arg(x).arg(y);
}

/// A wave is measured by its modulus, whichever part the picture shows.
QString MeasuredPart(const TImage &image)
{
    // In the order of the display modes from kShowPhase to kShowImaginary, since the distance from
    // kShowPhase is the index: kShowPhase itself gives entry 0. A new mode between them needs its
    // entry here.
    static const char *const kParts[] = {"phase", "squared modulus", "real part", "imaginary part"};
    const int part = image.complexDisplayMode;
    if (!image.isComplex || part < kShowPhase || part > kShowImaginary)
        return {};
    return QString("Modulus (the %1 is shown):\n").arg(kParts[part - kShowPhase]);
}

/// Of a section those of its volume, but the deviation of the section itself.
template<unsigned statistics>
void Report(TView &view)
{
    const TRef<TImage> shown = ValuesWithHeldEnds(view), counted = CountedValuesOf(view);
    const TImage &image = *shown;
    const TImage3D *const volume = VolumeOf(image);
    const TArray3D *const voxels = volume ? &volume->voxels : nullptr;
    // Has to run before mean and sigma of this image are read below.
    counted->ComputeModulusStatistics();
    const double mean = voxels ? voxels->MeanValue() : counted->mean;
    // Multiplied as double, since 50000 by 50000 pixels are 2,500,000,000, more than a 32-bit int
    // holds.
    const double count = voxels ? double(voxels->count) : double(counted->width) * counted->height;

    QString text;
    if (view.CurrentSelection()) // which other commands work on
        text = QString("Whole %1 %2:\n")
                   .arg(volume ? "volume" : view.IsGraph() ? "graph" : "image", ShownName(*view.ShownImage()));
    text += MeasuredPart(image);
    if (statistics & kExtremes)
        text += voxels ? ExtremesOf(*voxels) : ExtremesOf(Picture(image.array));
    if (statistics & kMoments)
        text += "Mean = " + DecimalText(mean) + "\nStdv = " + DecimalText(counted->sigma, 2) + '\n';
    // The sum follows from the mean instead of a second pass: 12 pixels with a mean of 2.5 give
    // 30.
    if (statistics & kSum)
        text += "Sum = " + DecimalText(count * mean, 2) + '\n';
    // Each part of the text ends with a line break, and the last one is cut off here. A report
    // without any statistic could leave the text empty.
    PrintToLog(text.chopped(1)); // the log may lie behind the image
}

template<TRadialLayout layout>
void ShowRadialAverage(TView &view)
{
    const char *const title = layout == kProfile ? "1D Rotational Average of "
                              : layout == kPlane ? "Rotational Average of "
                                                 : "2D Split Plane Rotational Average of ";
    const TWaitCursor waiting;
    const TRef<TImage> part = CopySelected(view, false);
    // Without a copy of the selected part nothing opens and nothing is logged.
    if (!part)
        return;
    QString notice;
    const TRef<TImage> average = RadialAverage(*part, layout, false, &notice);
    average->SetName(title + ShownName(*view.ShownImage()));
    average->Show();
    // Comes after SetName, so that the line in the log begins with the title of the new window.
    if (!notice.isEmpty())
        PrintToLog(average->name + ": " + notice);
}

} // namespace

TCommandTable StatisticsCommands()
{
    static const TCommand rows[] = {
        {"doReportMinMax", Code("rstb"), kReal, Report<kExtremes>, kReal},
        {"doReportMeanStdDeviation", Code("antb"), kReal, Report<kMoments>, kReal},
        {"doReportAllStatistics", Code("sran"), kReal, Report<kExtremes | kMoments | kSum>, kReal},
        {"doAzimuthalAve1D", Code("az1d"), kSquare | kRealValues | kPlain, ShowRadialAverage<kProfile>},
        {"doAzimuthalAve2DSplitPlane", Code("az2s"), kSquare | kRealValues | kPlain, ShowRadialAverage<kSplitPlane>},
        {"doAzimuthalAve2D", Code("az2d"), kSquare | kRealValues | kPlain, ShowRadialAverage<kPlane>},
    };
    return rows;
}
