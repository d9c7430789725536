/*
 * Saves images, stacks and volumes as MRC files and reads their headers. For a save, SetSize
 * resets the header, FillSpace writes the cell and the labels for what the cell can't hold, and
 * FillKind then pushes those labels back, so it has to come later. WriteMRCHeader and the pixels
 * follow, and after success a stack or volume takes over the file's name and header. Reading first
 * settles the byte order; kind, units and the volume mark are then found by their position among
 * the labels. The default microscope's wavelength is shared: ReadMRCKind sets it and FillKind
 * falls back on it.
 */
#include "fileformats/mrc.h"

#include "core/byteorder.h"
#include "core/filenames.h"
#include "core/filereader.h"
#include "core/host.h"
#include "core/safewriter.h"
#include "documents/image3d.h"
#include "documents/imagefunctions.h"
#include "documents/imagestack.h"
#include "documents/microscope.h"
#include "fileformats/imagefiles.h"
#include "fileformats/imagesave.h"
#include "fileformats/imagewriter.h"
#include "volumes/stackmaps.h"

#include <QFileInfo>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <limits>

namespace {

constexpr char kMaker[] = "Ostrevan LLC";
constexpr char kScatteringSeries[] = "STEM Images as a function of scattering angle";
constexpr char kWavelength[] = "Wavelength: ";
constexpr char kVolume[] = "3D Image Volume"; ///< behind those
constexpr char kUnit[] = "Unit: ", kPixel[] = "Pixel: ", kOfRealValues[] = ", of real values",
               kOfSections[] = ", of sections";
// Indexed by TMRCSpace::TOrder, so both lists have to stay in step.
constexpr const char *kOrders[] = {"", ", zero frequency first", ", zero frequency in the middle",
                                   ", zero frequency first in depth too"};
// Nanometres and their inverse are missing because FillSpace turns them into Å and 1/Å before it
// looks here.
constexpr struct {
    int code;
    const char *name;
} kUnits[] = {
    {kPixels, "pixel"},       {kAngstrom, "A"},      {kPerPixel, "1/pixel"},
    {kPerAngstrom, "1/A"},    {kElectronVolt, "eV"}, {kPerElectronVolt, "1/eV"},
};

/// Whether the axes are 1, 2 and 3 in any order.
bool KnowsAxes(const MRCHeader &header)
{
    // Only 1, 2 and 3 have both the sum 6 and the product 6; 2, 2, 2 has the product 8. As
    // doubles, the huge numbers of a header in the wrong byte order can't overflow.
    const double mapc = header.mapc, mapr = header.mapr, maps = header.maps;
    return mapc + mapr + maps == 6 && mapc * mapr * maps == 6;
}

/// How much speaks for a header in this byte order.
int Plausibility(const MRCHeader &header, qint64 fileSize)
{
    // Up to two pixels per byte of the file are allowed for, as with 4-bit data. In double the
    // product of three large sizes doesn't overflow.
    const bool sizes = header.nx > 0 && header.ny > 0 && header.nz > 0
                       && double(header.nx) * header.ny * header.nz <= 2.0 * double(fileSize);
    const bool mode = header.mode >= 0 && header.mode <= 101;
    return 2 * sizes + mode + KnowsAxes(header);
}

QByteArray LabelText(const MRCHeader &header, int index)
{
    if (index >= header.nlabl)
        return {};
    const char *const label = header.labels[index];
    return QByteArray(label, int(qstrnlen(label, sizeof header.labels[index]))).trimmed(); // some fill them up
}

bool ReadsAsScatteringSeries(const MRCHeader &header)
{
    return LabelText(header, 0) == kMaker && LabelText(header, 1) == kScatteringSeries;
}

/// For a stack or a volume.
template<typename T>
void FillKind(MRCHeader &header, const T &series)
{
    if (series.kind != 8)
        return;
    // What tells of transforms and units comes behind.
    std::memmove(header.labels[3], header.labels[0], 2 * sizeof header.labels[0]);
    // Two labels are moved whether they are in use or not: with a unit and a pixel label the count
    // goes from 2 to 5, with none from 0 to 3. A second call would overwrite them with the two
    // texts below.
    header.nlabl += 3;
    qstrncpy(header.labels[0], kMaker, sizeof header.labels[0]);
    qstrncpy(header.labels[1], kScatteringSeries, sizeof header.labels[1]);
    std::snprintf(header.labels[2], sizeof header.labels[2], "%s%f", kWavelength,
                  series.wavelength > 0 ? series.wavelength : DefaultMicroscope.wavelength);
}

/// What all headers share.
void SetSize(MRCHeader &header, int nx, int ny, int nz, bool isComplex)
{
    // Resets everything, so this comes before whatever else fills the header. The cell is made to
    // span exactly the stored pixels, which makes cellX / mx the pixel size.
    InitMRCHeader(header);
    header.nx = header.mx = nx;
    header.ny = header.my = ny;
    header.nz = header.mz = nz;
    header.mode = isComplex ? 4 : 2;
}

/// In Å, of transforms in 1/Å.
float InFile(double length, int unitCode)
{
    // 1/nm is a tenth of 1/Å, so 5 1/nm is stored as 0.5.
    return float(unitCode == kPerNanometre ? length / 10 : InAngstrom(length, unitCode));
}

/// Lengths, and the frequencies of transforms.
bool FitsCell(int unitCode)
{
    return unitCode != kPixels && unitCode != kElectronVolt && unitCode != kPerElectronVolt;
}

/// A unit that is only a text is none that the header knows.
int CodeOf(int unitCode, const QString &unit)
{
    return IsForeignUnit(unit) ? int(kPixels) : unitCode;
}

/// As much of it as a label has room for; nothing for units that have a code.
QByteArray NameOfForeignUnit(QString unit)
{
    if (!IsForeignUnit(unit))
        return {};
    // The prefix takes 6 bytes, the longest order 35 and the note on real values 16; with 22 for
    // the name that makes 79, and the terminator fills the label.
    constexpr int kMostBytes = 22;
    while (unit.toUtf8().size() > kMostBytes)
        unit.chop(1);
    return unit.toUtf8();
}

void SetLabel(MRCHeader &header, int index, const QByteArray &text)
{
    qstrncpy(header.labels[index], text.constData(), sizeof header.labels[index]);
    header.nlabl = index + 1;
}

/// The cell, and labels for what it doesn't tell. Pixels and energies are no lengths: 0 is what
/// readers take for unknown.
void FillSpace(MRCHeader &header, const TMRCSpace &space)
{
    const bool isLength = FitsCell(space.unitCode);
    header.cellX = isLength ? InFile(space.x * float(header.nx), space.unitCode) : 0;
    header.cellY = isLength ? InFile(space.y * float(header.ny), space.unitCode) : 0;

    const auto number = [](float value, int code) { return QByteArray::number(InFile(value, code), 'g', 9); };
    const QByteArray foreign = NameOfForeignUnit(space.unitName);
    const bool isPlain = space.unitCode == kPixels && foreign.isEmpty() && space.x == 1 && space.y == 1;
    // The second label is for what the cell can't tell: where a curve starts, or the pixel size
    // where the cell stays 0. Pixels of size 1 without a unit name need none.
    const bool hasAxis = space.first != 0 || !(isLength || isPlain);
    // A transform remembers where its curve began.
    const int firstUnit = space.unitCode == kPerNanometre ? kNanometre : space.unitCode;
    // ReadMRCSpace splits this at its spaces and expects six parts, so the spacing is part of the
    // format.
    const QByteArray axis = kPixel + number(space.x, space.unitCode) + " x " + number(space.y, space.unitCode)
                            + " from " + number(space.first, firstUnit);
    const int unit = space.unitCode == kNanometre ? kAngstrom
        : space.unitCode == kPerNanometre         ? kPerAngstrom
                                                  : space.unitCode;
    header.nlabl = 0;
    const bool isPicture = space.order == TMRCSpace::kAsShown && !space.keepsImageUnits;
    if (!hasAxis && isPicture && (unit == kPixels || unit == kAngstrom))
        return;
    for (const auto &[code, name] : kUnits) {
        if (code == unit)
            SetLabel(header, 0, kUnit + (foreign.isEmpty() ? QByteArray(name) : foreign) + kOrders[space.order]
                                    + (space.returnsToReal ? kOfRealValues : "")
                                    + (space.keepsImageUnits ? kOfSections : ""));
    }
    // A pixel label is understood only behind a unit label, so it is left out where the table has
    // no name for the unit.
    if (hasAxis && header.nlabl == 1)
        SetLabel(header, 1, axis);
}

void FillAngle(MRCHeader &header, float axisAngle)
{
    if (axisAngle > 0 && axisAngle < 180)
        header.gamma = axisAngle;
}

/// The cell along the sections. Exactly 1 is what older stacks have, whatever their step is.
void SetDepth(MRCHeader &header, float depth)
{
    header.cellZ = depth == 1 && header.nz > 1 ? std::nextafter(1.0f, 2.0f) : depth;
}

bool WritePixels(TSafeWriter &file, const TArray &array)
{
    return file.Write(array.Read(), array.DataByteCount());
}

/// A script that names a file of another format doesn't mean the MRC file beside it, which may
/// hold its source. Without a suffix it does.
bool MayWrite(const QString &target, const QString &named, TExistingFiles existing, const TMRCContent &content)
{
    // The first question is only for a name that has changed on the way. The second takes the
    // consent to replace for granted, so it has to come after.
    if (existing == TExistingFiles::kAsk)
        return (target == named || MayReplaceFiles({target})) && MayReplaceMRCFile(target, content);
    if (target == named)
        return true;
    if (content.nz == 1 && HoldsSeries(target))
        return MeansSeries(named, target);
    const bool isInTheWay = !KindOf(named).isEmpty() && QFileInfo::exists(target);
    if (isInTheWay)
        ShowMessage(QString("Volumes and stacks become MRC files, but there is a file %1 already. To replace "
                            "it, save under this name").arg(target));
    else if (HasChosenSuffix(named))
        WriteToLog(QString("Volumes and stacks become MRC files: not %1 but %2\n")
                       .arg(QFileInfo(named).fileName(), QFileInfo(target).fileName()));
    return !isInTheWay;
}

} // namespace

void InitMRCHeader(MRCHeader &header)
{
    header = MRCHeader();
}

bool ReadMRCHeader(MRCHeader &header, const QString &path)
{
    TFileReader file(path);
    if (!file.IsOpen()) {
        ShowMessage("Unable to open " + path);
        return false;
    }
    return ReadMRCHeader(header, file);
}

int ReadMRCSectionCount(const QString &path)
{
    MRCHeader header;
    return ReadMRCHeader(header, path) ? std::max(header.nz, 0) : 0;
}

void TMRCStatistics::Add(TArray image)
{
    image.ComputeStatistics();
    mMin = std::min(mMin, image.min);
    mMax = std::max(mMax, image.max);
    mSum += image.mean;
    // mean² + sigma² is the mean of the squares, which unlike sigma can be added up over images.
    // Each image weighs the same, which is right only while they have equal sizes.
    mSquares += image.mean * image.mean + image.sigma * image.sigma;
    ++mCount;
}

void TMRCStatistics::Tell(MRCHeader &header) const
{
    // At least one image must have been added, as this divides by their number. Means 1 and 3 with
    // sigma 0 give mean 2 and mean square 5, so rms is the root of 5 - 4, which is 1. A difference
    // that rounding makes negative counts as 0.
    const double mean = mSum / mCount;
    header.dmin = mMin;
    header.dmax = mMax;
    header.dmean = float(mean);
    header.rms = float(std::sqrt(std::max(mSquares / mCount - mean * mean, 0.0)));
}

bool TMRCStatistics::Mend(TSafeWriter &file) const
{
    MRCHeader header;
    Tell(header);
    // Minimum, maximum and mean lie side by side and go out in one piece, rms further on. The
    // writing position ends up inside the header, so the pixels have to be written before.
    return file.Seek(offsetof(MRCHeader, dmin)) && file.Write(&header.dmin, 3 * sizeof(float))
           && file.Seek(offsetof(MRCHeader, rms)) && file.Write(&header.rms, sizeof(float));
}

/// Programs disagree on what the machine stamp says, so the order is the one in which
/// the numbers make sense. The stamp, taken as the format defines it, only breaks ties.
bool ReadMRCHeader(MRCHeader &header, TFileReader &file)
{
    MRCHeader stored;
    if (!file.ReadAt(0, &stored, kMRCHeaderSize))
        return false;
    MRCHeader swapped = stored;
    // Only the 56 words before the labels, which are text. The four letters of the map field are
    // reversed with them.
    SwapBufferBytes(&swapped, offsetof(MRCHeader, labels) / 4, kInt32);
    swapped.swap = true;

    // A size of 512 read the wrong way round is 131072, and three of those exceed any usual file;
    // mode 2 becomes 33554432.
    const int asStored = Plausibility(stored, file.Size()), asSwapped = Plausibility(swapped, file.Size());
    const bool stampSaysBig = (stored.machineStamp & 0xffff) == 0x1111;
    // A tie keeps the order as stored unless the stamp reads 0x1111. InitMRCHeader presets that
    // same stamp, so it must not outweigh the scores.
    header = asSwapped > asStored || (asSwapped == asStored && stampSaysBig) ? swapped : stored;
    // From here on the axes are 1, 2 and 3 in some order, whatever the file holds. The sizes stay
    // as read, and true means only that the 1024 bytes were there.
    if (!KnowsAxes(header)) {
        header.mapc = 1;
        header.mapr = 2;
        header.maps = 3;
    }
    return true;
}

/// 8 for a series over the scattering angle, whose labels also tell the wavelength.
int ReadMRCKind(const MRCHeader &header)
{
    if (!ReadsAsScatteringSeries(header))
        return 0;
    const QByteArray label = LabelText(header, 2);
    if (label.startsWith(QByteArray(kWavelength).trimmed())) {
        // LabelText has trimmed the label, so the prefix is compared without its last space and
        // only 11 of its 12 bytes are skipped. Text that is no number gives 0 and leaves the
        // microscope alone.
        const float wavelength = label.mid(int(std::strlen(kWavelength)) - 1).trimmed().toFloat();
        if (std::isfinite(wavelength) && wavelength > 0)
            DefaultMicroscope.wavelength = wavelength;
    }
    return 8;
}

TMRCSpace ReadMRCSpace(const MRCHeader &header)
{
    TMRCSpace space;
    const int place = ReadsAsScatteringSeries(header) ? 3 : 0;
    QByteArray label = LabelText(header, place);
    const auto takeEnd = [&label](const QByteArray &end) {
        const bool isThere = label.endsWith(end);
        label.chop(isThere ? end.size() : 0);
        return isThere;
    };
    // The ends come off in the reverse of the order in which FillSpace appends them; otherwise the
    // one still behind would hide the next.
    space.keepsImageUnits = takeEnd(kOfSections);
    space.returnsToReal = takeEnd(kOfRealValues);
    for (const auto order : {TMRCSpace::kFromCorner, TMRCSpace::kFromMiddle, TMRCSpace::kFromCornerInDepth}) {
        if (takeEnd(kOrders[order]))
            space.order = order;
    }
    const QList<QByteArray> axis = LabelText(header, place + 1).split(' '); // "Pixel: 0.5 x 1 from 100"
    const bool hasAxis = axis.size() == 6 && axis[0] + ' ' == kPixel;
    const auto *const known = std::find_if(std::begin(kUnits), std::end(kUnits),
                                           [&label](const auto &unit) { return label == QByteArray(kUnit) + unit.name; });
    if (known != std::end(kUnits)) {
        space.unitCode = known->code;
    } else if (label.startsWith(kUnit) && hasAxis) {
        // A unit that the table doesn't know counts only with a pixel label behind it, which
        // FillSpace gives every such unit. A leading "1/" marks a frequency: "1/mrad" gets the
        // code of 1/pixel.
        space.unitName = QString::fromUtf8(label.mid(int(std::strlen(kUnit))));
        space.unitCode = space.unitName.startsWith("1/") ? kPerPixel : kPixels;
    } else {
        return {}; // a label of another program
    }
    space.labelCount = hasAxis ? 2 : 1;
    if (hasAxis) {
        const auto number = [&axis](int i) {
            const float value = axis[i].toFloat();
            return std::isfinite(value) ? value : 0;
        };
        // Parts 1, 3 and 5 are the numbers: the example above gives x 0.5, y 1 and first 100.
        // Negative sizes become 0.
        space.x = std::max(number(1), 0.0f);
        space.y = std::max(number(3), 0.0f);
        space.first = number(5);
    }
    return space;
}

int CountOwnMRCLabels(const MRCHeader &header)
{
    // At most five. A series counts three even if its wavelength can't be read, as the labels
    // behind keep their places.
    return (ReadsAsScatteringSeries(header) ? 3 : 0) + ReadMRCSpace(header).labelCount;
}

bool IsSavedMRCVolume(const MRCHeader &header)
{
    return LabelText(header, CountOwnMRCLabels(header)) == kVolume;
}

bool ProposesMRCVolume(const MRCHeader &header)
{
    // Volumes have a space group. Movies of some cameras have one too, but no depth, and stacks of ours, but
    // no "MAP", in either byte order.
    constexpr int kLastSpaceGroup = 230;
    // The second letter is set both in "MAP" and in its reversed form, where the first byte may be
    // 0.
    const bool hasGroup = header.map[1] != 0 && header.ispg >= 1 && header.ispg <= kLastSpaceGroup;
    const bool hasDepth = header.cellZ != 0 || header.cellX == 0;
    return IsSavedMRCVolume(header) || (hasGroup && hasDepth);
}

void FillMRCSpace(MRCHeader &header, const TImage &image, TMRCSpace::TOrder order)
{
    FillAngle(header, image.axisAngle);
    // The values go by position, so they have to keep the order of the fields in TMRCSpace.
    FillSpace(header,
              {CodeOf(image.unitCode, image.unitX), image.unitX, order,
               image.returnsToReal && order != TMRCSpace::kAsShown, image.samplingX, image.samplingY, image.xOrigin});
}

void MakeMRCHeaderForImage(MRCHeader &header, TImage &image)
{
    SetSize(header, image.array.width, image.array.height, 1, image.array.isComplex);
    FillMRCSpace(header, image, image.InRealSpace() ? TMRCSpace::kAsShown : TMRCSpace::kFromCorner);
    header.cellZ = 1;
    header.dmin = image.array.Min();
    header.dmax = image.array.Max();
    image.mean = image.array.Mean();
    image.sigma = image.array.Sigma();
    header.dmean = float(image.mean);
    header.rms = float(image.sigma);
}

/// The transforms of images in nm are still as far apart as these were.
static float DepthOfImages(double depth, int unit)
{
    return float(InAngstrom(depth, unit == kPerNanometre ? kNanometre : unit));
}

void DescribeMRCSeries(MRCHeader &header, const TImageStack &stack)
{
    const int count = stack.Count(), unit = CodeOf(stack.currentImage->unitCode, stack.currentImage->unitX);
    header.nz = header.mz = count;
    FillKind(header, stack);
    // It spans from the first image to the last, one step fewer than there are images: 11 images
    // 10 apart give 100, while 11 ordinary sections 10 Å apart give a cell of 110 Å.
    if (stack.kind == 8)
        return SetDepth(header, stack.zStep * float(count - 1)); // an angle
    SetDepth(header, DepthOfImages(double(stack.zStep) * count, unit));
}

void MakeMRCHeaderForStack(MRCHeader &header, TImageStack &stack)
{
    TStackImage *const first = stack.GetImage(0);
    if (!first)
        return;
    SetSize(header, first->array.width, first->array.height, stack.Count(), first->array.isComplex);
    FillMRCSpace(header, *first, first->InRealSpace() ? TMRCSpace::kAsShown : TMRCSpace::kFromCorner);
    // The rms of the first image only; minimum, maximum and mean stay 0 here. SaveAsMRC replaces
    // all four once TMRCStatistics has seen every image.
    first->sigma = first->array.Sigma();
    header.rms = float(first->sigma);
    DescribeMRCSeries(header, stack);
}

void MakeMRCHeaderForVolume(MRCHeader &header, const TImage3D &volume)
{
    SetSize(header, volume.nx, volume.ny, volume.nz, volume.isComplex);
    FillAngle(header, volume.axisAngle);
    const int unit = CodeOf(volume.unitCode, volume.unitX);
    const TMRCSpace::TOrder order = volume.InRealSpace() ? TMRCSpace::kAsShown
        : volume.nz == 1                                 ? TMRCSpace::kFromCorner
                                                         : TMRCSpace::kFromCornerInDepth;
    FillSpace(header, {unit, volume.unitX, order, !volume.InRealSpace() && volume.returnsToReal, volume.samplingX,
                       volume.samplingY, 0, volume.keepsImageUnits});
    // The depth of a series over the scattering angle is no length.
    SetDepth(header, volume.kind == 8       ? volume.Depth()
                     : volume.InRealSpace() ? DepthOfImages(volume.Depth(), unit)
                                            : InFile(volume.Depth(), unit));
    FillKind(header, volume);
    // Scripts open series of images as volumes, too. These stay what their file says.
    const TMRCFileHeader *const opened = volume.FilePath().isEmpty() ? nullptr : volume.origin.header.get();
    // Goes behind the labels set so far, since IsSavedMRCVolume looks for it right after them.
    if (volume.nz > 1 && volume.kind != 8 && (!opened || ProposesMRCVolume(opened->header)))
        SetLabel(header, header.nlabl, kVolume);
}

bool TImage::WriteMRCFile(const QString &target)
{
    MRCHeader header;
    MakeMRCHeaderForImage(header, *this);
    const bool named = QFileInfo(target).fileName().contains(".mrc", Qt::CaseInsensitive) || IsMRCFile(target);
    TSafeWriter file(named ? target : target + ".mrc");
    WriteMRCHeader(file, header, MRCContentOfOne(*this));
    WritePixels(file, array);
    return FinishFile(file) == TSaveResult::kWritten;
}

TSaveResult TImage3D::SaveAsMRC(const QString &newPath, TExistingFiles existing)
{
    const QString target = WithSuffix(newPath, "mrc");
    const TMRCContent content = MRCContentOf(*this);
    if (!MayWrite(target, newPath, existing, content))
        return TSaveResult::kCancelled;
    // Asked before the file is written, while the target still holds what it replaces.
    const bool replacesSeries = nz == 1 && HoldsSeries(target);
    MRCHeader header;
    MakeMRCHeaderForVolume(header, *this);
    TMRCStatistics statistics;
    for (int z = 0; z < nz; ++z)
        statistics.Add(GetSection(z)->array);
    statistics.Tell(header);
    TSafeWriter file(target);
    WriteMRCHeader(file, header, content);
    file.Write(voxels.Read(), voxels.FloatCount() * qint64(sizeof(float)));
    const TSaveResult result = FinishFile(file);
    if (result == TSaveResult::kWritten) {
        if (replacesSeries)
            LogReplacedSeries(target);
        TakeMRCHeader(origin, target);
        SetFileName(target);
    }
    return result;
}

/// Images that were added may have another one, of which an MRC file has no more than that of the first.
static bool HaveOneScale(const TImageStack &stack)
{
    // Within one part in ten thousand; two zeros are equal, too. Lengths are compared in the units
    // of the file, so scales in nm and in Å can match, and FitsCell keeps a pixel of 1 apart from
    // 1 Å.
    const auto isEqual = [](float a, float b) { return std::abs(a - b) <= 1e-4f * std::abs(b); };
    const TImage &first = *static_cast<const TImage *>(*stack.begin());
    return std::all_of(stack.begin(), stack.end(), [&](const TObject *item) {
        const auto &image = *static_cast<const TImage *>(item);
        return isEqual(InFile(image.samplingX, image.unitCode), InFile(first.samplingX, first.unitCode))
               && isEqual(InFile(image.samplingY, image.unitCode), InFile(first.samplingY, first.unitCode))
               && isEqual(image.axisAngle, first.axisAngle) && FitsCell(image.unitCode) == FitsCell(first.unitCode);
    });
}

TSaveResult TImageStack::SaveAsMRC(const QString &newPath, TExistingFiles existing)
{
    if (Count() == 0 || !IsUniform()) {
        ShowMessage(Count() == 0 ? "The Image Stack contains no Images"
                                 : "Not all Images in The Image Stack have the same dimensions");
        return TSaveResult::kFailed;
    }
    const QString target = WithSuffix(newPath, "mrc");
    const TMRCContent content = MRCContentOf(*currentImage);
    if (!MayWrite(target, newPath, existing, content))
        return TSaveResult::kCancelled;
    const bool replacesSeries = Count() == 1 && HoldsSeries(target);
    MRCHeader header;
    MakeMRCHeaderForStack(header, *this);
    // BelongsToFile compares the stack with this copy later, to tell which images have changed
    // since the saving began.
    TImageStack written(*this); // the user may change it meanwhile
    TSafeWriter file(target);
    WriteMRCHeader(file, header, content);
    TMRCStatistics statistics;
    // The order of the first image is kept between calls, so that image has to come first. One
    // that can't be brought into this order ends the saving.
    const auto write = [&, order = 0](const TStackImage &image, int index) mutable {
        TArray pixels = image.array;
        statistics.Add(pixels);
        if (index == 0)
            order = pixels.fourierOrder; // which the header tells of all
        pixels.BringIntoOrder(order);
        return pixels.fourierOrder == order && WritePixels(file, pixels);
    };
    // Without an error text this counts as cancelled and FinishFile is never reached. After a
    // writing error it goes on, and the result of FinishFile is what the caller gets.
    if (!ForImages(written, 0, Count(), "Saving " + QFileInfo(target).fileName(), write) && file.ErrorText().isEmpty())
        return TSaveResult::kCancelled;
    statistics.Mend(file);
    const TSaveResult result = FinishFile(file);
    if (result == TSaveResult::kWritten) {
        if (replacesSeries)
            LogReplacedSeries(target);
        if (!HaveOneScale(written))
            WriteToLog(QFileInfo(target).fileName() + " has the scale of its first image for all\n");
        BelongsToFile(*this, written, target);
    }
    return result;
}
