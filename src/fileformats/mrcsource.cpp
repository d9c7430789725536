#include "core/filereader.h"
#include "core/host.h"
#include "core/safewriter.h"
#include "documents/image3d.h"
#include "documents/imagestack.h"
#include "fileformats/imagefiles.h"
#include "fileformats/mrc.h"

#include <QFileInfo>

#include <algorithm>
#include <cmath>
#include <cstring>

// What a new MRC file takes over from the one that its document comes from.

namespace {

constexpr std::int32_t MRCHeader::*kPixels[] = {&MRCHeader::nx, &MRCHeader::ny, &MRCHeader::nz};
constexpr std::int32_t MRCHeader::*kAxes[] = {&MRCHeader::mapc, &MRCHeader::mapr, &MRCHeader::maps};
constexpr std::int32_t MRCHeader::*kIntervals[] = {&MRCHeader::mx, &MRCHeader::my, &MRCHeader::mz};
constexpr float MRCHeader::*kCells[] = {&MRCHeader::cellX, &MRCHeader::cellY, &MRCHeader::cellZ};

/// The place of its cell and intervals.
int AxisOf(const MRCHeader &header, TMRCDirection direction)
{
    return header.*kAxes[int(direction)] - 1;
}

bool RunsAlongAxes(const MRCHeader &header)
{
    return header.mapc == 1 && header.mapr == 2 && header.maps == 3;
}

/// How many pixels the cell spans.
double IntervalsOf(const MRCHeader &header, TMRCDirection direction)
{
    const int intervals = header.*kIntervals[AxisOf(header, direction)];
    return intervals > 0 ? intervals : header.*kPixels[int(direction)];
}

double LengthOf(const MRCHeader &header, TMRCDirection direction)
{
    return direction == TMRCDirection::kSections ? MRCStep(header, 0) : MRCSampling(header, direction);
}

/// The extended header that a new file takes over. In the other byte order nobody could read it.
QByteArray KeptExtension(const TMRCContent &content)
{
    const TMRCFileHeader *const former = content.origin.header.get();
    const bool isKept = former && content.nx == former->header.nx && content.ny == former->header.ny
                        && content.nz == former->header.nz && !former->header.swap;
    return isKept ? former->extended : QByteArray();
}

/// Those of other programs stand behind ours.
void TakeLabels(MRCHeader &header, const MRCHeader &former)
{
    const int count = std::clamp(header.nlabl, 0, 10), formerCount = std::clamp(former.nlabl, 0, 10);
    const bool isVolume = IsSavedMRCVolume(header) && IsSavedMRCVolume(former); // which one label tells
    const int left = std::min(CountOwnMRCLabels(former) + isVolume, formerCount);
    std::memcpy(header.labels[count], former.labels[left], size_t(10 - std::max(count, left)) * sizeof header.labels[0]);
    header.nlabl = std::min(count + formerCount - left, 10);
}

/// To the last digit where it is the same.
void TakeLength(MRCHeader &header, const MRCHeader &wished, TMRCDirection direction)
{
    constexpr double kRounding = 1e-6;
    const double length = LengthOf(wished, direction);
    if (std::abs(LengthOf(header, direction) - length) > kRounding * length)
        SetMRCSampling(header, direction, length);
}

/// The header of a file with images of the same size, but for what the new one tells better.
MRCHeader Joined(const MRCHeader &header, const MRCHeader &former)
{
    MRCHeader joined = former;
    joined.nz = header.nz;
    joined.mode = header.mode;
    joined.dmin = header.dmin;
    joined.dmax = header.dmax;
    joined.dmean = header.dmean;
    joined.rms = header.rms;
    joined.machineStamp = header.machineStamp;
    if (former.swap) { // numbers of two bytes and texts, which came into disorder
        std::memcpy(joined.extra, header.extra, sizeof joined.extra);
        std::memcpy(joined.map, header.map, sizeof joined.map);
        joined.swap = false;
    }

    TakeLength(joined, header, TMRCDirection::kColumns);
    TakeLength(joined, header, TMRCDirection::kRows);
    if (MRCAngle(joined) != MRCAngle(header) && RunsAlongAxes(joined))
        joined.gamma = header.gamma;
    if (header.nz > 1) { // a single image has no depth of its own
        std::int32_t &intervals = joined.*kIntervals[AxisOf(joined, TMRCDirection::kSections)];
        if (intervals == former.nz)
            intervals = joined.nz;
        TakeLength(joined, header, TMRCDirection::kSections);
        if (former.nz == 1) // whose symmetry told nothing of a depth
            joined.ispg = IsSavedMRCVolume(header);
    }
    std::memcpy(joined.labels, header.labels, sizeof joined.labels);
    joined.nlabl = header.nlabl;
    return joined;
}

} // namespace

double MRCSampling(const MRCHeader &header, TMRCDirection direction)
{
    const float cell = header.*kCells[AxisOf(header, direction)];
    return std::isfinite(cell) && cell > 0 ? cell / IntervalsOf(header, direction) : 0;
}

/// Older stacks have a cell of 1, whatever it was.
float MRCStep(const MRCHeader &header, int kind)
{
    const float cell = header.*kCells[AxisOf(header, TMRCDirection::kSections)];
    if (header.nz > 1 && cell == 1)
        return 1;
    const double step = kind == 8 ? double(cell) / (header.nz - 1) : MRCSampling(header, TMRCDirection::kSections);
    return std::isfinite(step) && step > 0 ? float(step) : 1;
}

/// Others leave 0 there.
float MRCAngle(const MRCHeader &header)
{
    return RunsAlongAxes(header) && header.gamma > 0 && header.gamma < 180 ? header.gamma : 90;
}

void SetMRCSampling(MRCHeader &header, TMRCDirection direction, double length)
{
    float &cell = header.*kCells[AxisOf(header, direction)];
    cell = float(length * IntervalsOf(header, direction));
    if (direction == TMRCDirection::kSections && header.nz > 1 && cell == 1 && length != 1)
        cell = std::nextafter(1.0f, 2.0f);
}

std::shared_ptr<const TMRCFileHeader> WholeMRCHeader(const MRCHeader &header, TFileReader &file)
{
    file.Seek(kMRCHeaderSize);
    return std::make_shared<TMRCFileHeader>(TMRCFileHeader{header, file.Bytes(header.nsymbt)});
}

std::shared_ptr<const TMRCFileHeader> ReadMRCFileHeader(const QString &path)
{
    if (!IsMRCFile(path))
        return {};
    TFileReader file(path);
    MRCHeader header;
    const bool isSound = file.IsOpen() && ReadMRCHeader(header, file) && header.nx > 0 && header.ny > 0 && header.nz > 0
                         && header.nsymbt >= 0 && file.Holds(kMRCHeaderSize, header.nsymbt);
    return isSound ? WholeMRCHeader(header, file) : nullptr;
}

bool WriteMRCHeader(TSafeWriter &file, const MRCHeader &header, const TOrigin &origin)
{
    const TMRCContent content{origin, header.nx, header.ny, header.nz};
    if (LosesExtendedMRCHeader(file.Path(), content)) // scripts aren't asked
        WriteToLog(QFileInfo(file.Path()).fileName() + " is replaced without its extended header\n");
    if (!origin.header)
        return file.Write(&header, kMRCHeaderSize);
    const MRCHeader &former = origin.header->header;
    const bool hasSameSize = header.nx == former.nx && header.ny == former.ny;
    MRCHeader joined = hasSameSize ? Joined(header, former) : header;
    TakeLabels(joined, former);
    const QByteArray extended = KeptExtension(content);
    joined.nsymbt = extended.size();
    return file.Write(&joined, kMRCHeaderSize) && file.Write(extended);
}

TMRCContent MRCContentOf(const TImage &image)
{
    const auto *const section = dynamic_cast<const TSectionImage *>(&image);
    if (const TImage3D *const volume = section ? section->volume : nullptr)
        return {volume->origin, volume->nx, volume->ny, volume->nz};
    const auto *const member = dynamic_cast<const TStackImage *>(&image);
    TImageStack *const stack = member ? member->stack : nullptr;
    return {stack ? stack->origin : image.origin, image.width, image.height, stack ? stack->Count() : 1};
}

bool LosesExtendedMRCHeader(const QString &target, const TMRCContent &content)
{
    if (!KeptExtension(content).isEmpty())
        return false;
    const auto replaced = ReadMRCFileHeader(target);
    return replaced && !replaced->extended.isEmpty();
}

bool MayReplaceMRCFile(const QString &target, const TMRCContent &content)
{
    return !LosesExtendedMRCHeader(target, content)
           || AskTwoButtonQuestion(target
                                       + "\nholds more than can be written for these images, such as the angle, dose "
                                         "and time of each. Do you want to replace it all the same?",
                                   "Replace", "Cancel", TDefaultButton::kSecond);
}
