/*
 * Loads one data set of a tag file as an image. Open has ReadDMTags list the data sets, lets
 * Choose pick the one of highest worth, has FindImages check its size and note where each image
 * starts, and leaves the reading to TImageSeries. The flag for swapped bytes travels in the
 * series: the tags must set it before FindImages turns it round for colours. Scales are applied
 * through the describe callback, the step between images after reading. A failure found here shows
 * a message and yields null.
 */
#include "fileformats/dm.h"

#include "core/filereader.h"
#include "core/pixeltypes.h"
#include "core/programstate.h"
#include "core/report.h"
#include "documents/imagefunctions.h"
#include "documents/reconstructionsetup.h"
#include "fileformats/dmtags.h"
#include "fileformats/fileaxes.h"

#include <QFileInfo>

#include <algorithm>
#include <climits>
#include <cmath>

namespace {

constexpr struct TDataType {
    int code, typeCode;
} kDataTypes[] = {
    {1, kInt16},   {2, kFloat32}, {3, kComplex64}, {6, kUInt8},       {7, kInt32},   {9, kInt8},
    {10, kUInt16}, {11, kUInt32}, {12, kFloat64},  {13, kComplex128}, {23, kRGBA32},
    {14, kUInt8}, // true or false
};

int TypeOf(const TDMDataSet &set)
{
    for (const TDataType &type : kDataTypes) {
        if (type.code == set.dataType)
            return type.typeCode;
    }
    return 0;
}

/// A picture is worth more than the lines beside it, and values more than colours. The
/// first data set of a file is a coloured thumbnail.
int Worth(const TDMDataSet &set, bool isFirst)
{
    const int type = TypeOf(set);
    const bool isPicture = set.height > 1;
    if (set.bytes == 0 || set.width <= 0 || type == 0 || (type == kRGBA32 && isFirst)
        || (!isPicture && set.depth > 1))
        return 0;
    // Values in a picture give 4, colours in a picture 3, a line of values 2 and a line of colours
    // 1.
    return (isPicture ? 3 : 1) + (type == kRGBA32 ? 0 : 1);
}

bool IsLineOfSpectra(const TDMDataSet &set)
{
    return set.bytes > 0 && set.height <= 1 && set.depth > 1 && TypeOf(set) != 0;
}

const TDMDataSet *Choose(const std::vector<TDMDataSet> &sets)
{
    const TDMDataSet *chosen = nullptr;
    // Starting at 1 keeps out sets of worth 0, so null means that none is usable. A later set wins
    // a tie: worths 0, 4, 2, 4 choose the last.
    int best = 1;
    for (const TDMDataSet &set : sets) {
        const int worth = Worth(set, &set == &sets.front());
        if (worth >= best) {
            best = worth;
            chosen = &set;
        }
    }
    return chosen;
}

/// Whether all images lie in the data set, and then where.
bool FindImages(const TDMDataSet &set, TImageSeries &series)
{
    const qint64 height = std::max<qint64>(set.height, 1), depth = std::max<qint64>(set.depth, 1);
    const qint64 pixelBytes = BytesPerPixel(TypeOf(set));
    // Worth has ruled out a width of 0 and unknown types. Dividing keeps huge sizes from
    // overflowing: 1024 × 1024 pixels of 2 bytes take 2097152 bytes, so 20971520 bytes allow a
    // depth of up to 10.
    if (set.width > INT_MAX / height || depth > set.bytes / (set.width * height * pixelBytes))
        return false;
    series.width = int(set.width);
    series.height = int(height);
    series.typeCode = TypeOf(set);
    if (series.typeCode == kRGBA32)
        series.swap = !series.swap; // blue comes first
    for (qint64 i = 0; i < depth; ++i)
        series.places.push_back(set.offset + i * set.width * height * pixelBytes);
    return true;
}

/// The origin of an axis is a number of pixels.
TFileAxis AxisOf(const TDMDataSet::TAxis &axis)
{
    // The value at pixel 0 is wanted: origin 512 and scale 0.5 give −256.
    return AxisInUnit(0 - axis.origin * axis.scale, axis.scale, axis.unit);
}

void TakeScales(const TDMDataSet &set, TImage &image)
{
    const TFileAxis x = AxisOf(set.x);
    if (!Calibrate(image, x, AxisOf(set.y)))
        Calibrate(image, x, x); // an image has one unit for both axes
}

TRef<TImage> Refuse(const QString &reason)
{
    ShowMessage(reason);
    return nullptr;
}

TRef<TImage> Open(const QString &path, int version)
try {
    TImageSeries series;
    series.file = std::make_shared<TFileReader>(path);
    if (!series.file->IsOpen())
        return Refuse("unable to open the file");
    std::vector<TDMDataSet> sets;
    QString error;
    if (!ReadDMTags(*series.file, version, sets, series.swap, error))
        return Refuse(error);
    // Points into sets, which must not change until the image is complete.
    const TDMDataSet *const set = Choose(sets);
    // Worth gives such sets 0, so this reason is told only when nothing else is usable.
    if (!set && std::any_of(sets.begin(), sets.end(), IsLineOfSpectra))
        return Refuse(QString("The file %1 holds a line scan of spectra, which can not be opened").arg(path));
    if (!set)
        return Refuse("Unknown Image Format");
    if (!FindImages(*set, series))
        return Refuse(QString("The file %1 is damaged or incomplete").arg(path));

    series.progressTitle = QString("Reading Gatan DM%1 file").arg(version);
    // Holds references to local variables, so it must not be called after this function returns.
    series.describe = [&](TImage &image, int) {
        TakeScales(*set, image);
        image.origin.sourceFormat = version == 3 ? kFromDM3 : kFromDM4;
    };
    const TRef<TImage> image = series.Read(PhysicalMemorySize / 2);
    // A nested depth runs through several dimensions, so no single step fits it.
    if (TImageStack *const stack = image ? StackOf(*image) : nullptr)
        stack->zStep = set->isNested ? 1 : StepBetweenImages(*image, AxisOf(set->z));
    // Reconstructions propose the sampling of the last image that told one.
    const auto sampling = image ? SamplingInAngstrom(*image) : std::nullopt;
    if (sampling && sampling->x > 0)
        ReconstructionSetup().sampling = float(sampling->x);
    return image;
} catch (const std::bad_alloc &) {
    return Refuse(QString("There is not enough memory for the file %1").arg(path));
}

} // namespace

TRef<TImage> OpenDM3Image(const QString &path)
{
    return Open(path, 3);
}

TRef<TImage> OpenDM4Image(const QString &path)
{
    return Open(path, 4);
}
