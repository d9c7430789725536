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
#include "fileformats/imagesave.h"
#include "fileformats/imagewriter.h"
#include "volumes/stackmaps.h"

#include <QFileInfo>

#include <cmath>
#include <cstdio>
#include <cstring>

namespace {

constexpr char kMaker[] = "Ostrevan LLC";
constexpr char kScatteringSeries[] = "STEM Images as a function of scattering angle";
constexpr char kWavelength[] = "Wavelength: ";
constexpr char kUnitPerPixel[] = "Unit: 1/pixel", kUnitPerAngstrom[] = "Unit: 1/A";
constexpr char kFromCorner[] = ", zero frequency first";

/// Whether the axes are 1, 2 and 3 in any order.
bool KnowsAxes(const MRCHeader &header)
{
    const double mapc = header.mapc, mapr = header.mapr, maps = header.maps;
    return mapc + mapr + maps == 6 && mapc * mapr * maps == 6;
}

/// How much speaks for a header in this byte order.
int Plausibility(const MRCHeader &header, qint64 fileSize)
{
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
    return QByteArray(label, int(qstrnlen(label, sizeof header.labels[index])));
}

bool ReadsAsScatteringSeries(const MRCHeader &header)
{
    return LabelText(header, 0) == kMaker && LabelText(header, 1) == kScatteringSeries;
}

void WriteKind(MRCHeader &header, int kind)
{
    if (kind != 8)
        return;
    // What tells of transforms comes behind.
    std::memmove(header.labels[3], header.labels[0], sizeof header.labels[0]);
    header.nlabl += 3;
    qstrncpy(header.labels[0], kMaker, sizeof header.labels[0]);
    qstrncpy(header.labels[1], kScatteringSeries, sizeof header.labels[1]);
    std::snprintf(header.labels[2], sizeof header.labels[2], "%s%f", kWavelength,
                  DefaultMicroscope.wavelength);
}

/// What all headers share.
void SetSize(MRCHeader &header, int nx, int ny, int nz, bool isComplex)
{
    InitMRCHeader(header);
    header.nx = header.mx = nx;
    header.ny = header.my = ny;
    header.nz = header.mz = nz;
    header.mode = isComplex ? 4 : 2;
}

/// In Å, of transforms in 1/Å.
float InFile(double length, int unitCode)
{
    return float(unitCode == kPerNanometre ? length / 10 : InAngstrom(length, unitCode));
}

/// Width and height. Pixels and energies are no lengths: 0 is what readers take for unknown.
void SetCell(MRCHeader &header, float width, float height, int unitCode)
{
    const bool isLength = unitCode != kPixels && unitCode != kElectronVolt && unitCode != kPerElectronVolt;
    header.cellX = isLength ? InFile(width, unitCode) : 0;
    header.cellY = isLength ? InFile(height, unitCode) : 0;
}

/// The cell along the sections. Exactly 1 is what older stacks have, whatever their step is.
void SetDepth(MRCHeader &header, float depth)
{
    header.cellZ = depth == 1 && header.nz > 1 ? std::nextafter(1.0f, 2.0f) : depth;
}

bool WriteHeader(TSafeWriter &file, const MRCHeader &header)
{
    return file.Write(&header, kMRCHeaderSize);
}

bool WritePixels(TSafeWriter &file, const TArray &array)
{
    return file.Write(array.Read(), array.DataByteCount());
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

/// Programs disagree on what the machine stamp says, so the order is the one in which
/// the numbers make sense. The stamp, taken as the format defines it, only breaks ties.
bool ReadMRCHeader(MRCHeader &header, TFileReader &file)
{
    MRCHeader stored;
    if (!file.ReadAt(0, &stored, kMRCHeaderSize))
        return false;
    MRCHeader swapped = stored;
    SwapBufferBytes(&swapped, offsetof(MRCHeader, labels) / 4, kInt32);
    swapped.swap = true;

    const int asStored = Plausibility(stored, file.Size()), asSwapped = Plausibility(swapped, file.Size());
    const bool stampSaysBig = (stored.machineStamp & 0xffff) == 0x1111;
    header = asSwapped > asStored || (asSwapped == asStored && stampSaysBig) ? swapped : stored;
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
        const float wavelength = label.mid(int(std::strlen(kWavelength)) - 1).trimmed().toFloat();
        if (std::isfinite(wavelength) && wavelength > 0)
            DefaultMicroscope.wavelength = wavelength;
    }
    return 8;
}

TMRCSpace ReadMRCSpace(const MRCHeader &header)
{
    const QByteArray label = LabelText(header, ReadsAsScatteringSeries(header) ? 3 : 0);
    const int unit = label.startsWith(kUnitPerPixel) ? kPerPixel
        : label.startsWith(kUnitPerAngstrom)         ? kPerAngstrom
                                                     : kAngstrom;
    return {unit, unit != kAngstrom && label.endsWith(kFromCorner)};
}

bool HasMRCSpace(int unitCode)
{
    return unitCode == kPerPixel || unitCode == kPerAngstrom || unitCode == kPerNanometre;
}

void TellMRCSpace(MRCHeader &header, TMRCSpace space)
{
    if (!HasMRCSpace(space.unitCode))
        return;
    header.nlabl = 1;
    const char *const unit = space.unitCode == kPerPixel ? kUnitPerPixel : kUnitPerAngstrom;
    std::snprintf(header.labels[0], sizeof header.labels[0], "%s%s", unit, space.startsAtZero ? kFromCorner : "");
}

void MakeMRCHeaderForImage(MRCHeader &header, TImage &image)
{
    SetSize(header, image.array.width, image.array.height, 1, image.array.isComplex);
    SetCell(header, image.extentX, image.extentY, image.unitCode);
    TellMRCSpace(header, {image.unitCode, !image.InRealSpace()});
    header.cellZ = 1;
    header.dmin = image.array.Min();
    header.dmax = image.array.Max();
    image.mean = image.array.Mean();
    image.sigma = image.array.Sigma();
    header.dmean = float(image.mean);
    header.rms = float(image.sigma);
}

void DescribeMRCSeries(MRCHeader &header, const TImageStack &stack)
{
    const int count = stack.Count(), unit = stack.currentImage->unitCode;
    header.nz = header.mz = count;
    WriteKind(header, stack.kind);
    if (stack.kind == 8)
        return SetDepth(header, stack.zStep * float(count - 1)); // an angle
    // The transforms of images in nm are still as far apart as these were.
    const double depth = double(stack.zStep) * count;
    SetDepth(header, float(InAngstrom(depth, unit == kPerNanometre ? kNanometre : unit)));
}

void MakeMRCHeaderForStack(MRCHeader &header, TImageStack &stack)
{
    TStackImage *const first = stack.GetImage(0);
    if (!first)
        return;
    SetSize(header, first->array.width, first->array.height, stack.Count(), first->array.isComplex);
    SetCell(header, first->extentX, first->extentY, first->unitCode);
    TellMRCSpace(header, {first->unitCode, !first->InRealSpace()});
    first->sigma = first->array.Sigma();
    header.rms = float(first->sigma);
    DescribeMRCSeries(header, stack);
}

void MakeMRCHeaderForVolume(MRCHeader &header, const TImage3D &volume)
{
    SetSize(header, volume.nx, volume.ny, volume.nz, volume.isComplex);
    SetCell(header, volume.sizeX, volume.sizeY, volume.unitCode);
    TellMRCSpace(header, {volume.unitCode, !volume.InRealSpace()});
    // The depth of a series over the scattering angle is no length.
    SetDepth(header, volume.kind == 8 ? volume.sizeZ : InFile(volume.sizeZ, volume.unitCode));
    WriteKind(header, volume.kind);
}

bool TImage::WriteMRCFile(const QString &target)
{
    MRCHeader header;
    MakeMRCHeaderForImage(header, *this);
    const bool named = QFileInfo(target).fileName().contains(".mrc", Qt::CaseInsensitive);
    TSafeWriter file(named ? target : target + ".mrc");
    WriteHeader(file, header);
    WritePixels(file, array);
    return FinishFile(file) == TSaveResult::kWritten;
}

TSaveResult TImage3D::SaveAsMRC(const QString &newPath, TExistingFiles existing)
{
    const QString target = WithSuffix(newPath, "mrc");
    if (existing == TExistingFiles::kAsk && target != newPath && !MayReplaceFiles({target}))
        return TSaveResult::kCancelled;
    MRCHeader header;
    MakeMRCHeaderForVolume(header, *this);
    TSafeWriter file(target);
    WriteHeader(file, header);
    file.Write(voxels.Read(), voxels.FloatCount() * qint64(sizeof(float)));
    const TSaveResult result = FinishFile(file);
    if (result == TSaveResult::kWritten)
        SetFileName(target);
    return result;
}

TSaveResult TImageStack::SaveAsMRC(const QString &newPath, TExistingFiles existing)
{
    if (Count() == 0 || !IsUniform()) {
        ShowMessage(Count() == 0 ? "The Image Stack contains no Images"
                                 : "Not all Images in The Image Stack have the same dimensions");
        return TSaveResult::kFailed;
    }
    const QString target = WithSuffix(newPath, "mrc");
    if (existing == TExistingFiles::kAsk && target != newPath && !MayReplaceFiles({target}))
        return TSaveResult::kCancelled;
    MRCHeader header;
    MakeMRCHeaderForStack(header, *this);
    TSafeWriter file(target);
    WriteHeader(file, header);
    const auto write = [&file](const TStackImage &image, int) { return WritePixels(file, image.array); };
    if (!ForImages(*this, 0, Count(), "Saving " + QFileInfo(target).fileName(), write) && file.ErrorText().isEmpty())
        return TSaveResult::kCancelled;
    const TSaveResult result = FinishFile(file);
    if (result == TSaveResult::kWritten)
        BelongsToFile(*this, target);
    return result;
}
