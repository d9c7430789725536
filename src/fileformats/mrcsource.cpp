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

/// What the extended header has for each image, by the kind that the header names. Microscopes write tables
/// of fixed length, mostly with room for 1,024 images, whatever their number is.
struct TMRCRecords {
    QByteArray kind;
    int length = 0;        ///< in bytes; 0 where nothing tells it
    int pixel = 0;         ///< where its size stands, in metres; 0 nowhere
    bool isDouble = false; ///< it has two numbers, for columns and rows, and the record begins with its own length

    bool operator==(const TMRCRecords &) const = default;
};

TMRCRecords RecordsOf(const TMRCFileHeader &file)
{
    constexpr int kKind = 104 - 96, kCounts = 128 - 96; // places in the header, of which `extra` begins at 96
    constexpr int kOldTable = 1024 * 128;
    const char *const extra = file.header.extra;
    TMRCRecords records{QByteArray(extra + kKind, 4)};
    std::int16_t counts[2];
    std::memcpy(counts, extra + kCounts, sizeof counts);
    if ((records.kind == "FEI1" || records.kind == "FEI2") && file.extended.size() > 4) {
        std::int32_t length;
        std::memcpy(&length, file.extended.constData(), sizeof length);
        records = {records.kind, length, 156, true};
    } else if (records.kind == "SERI") {
        records.length = counts[0];
    } else if (records.kind == "AGAR" && counts[0] + counts[1] > 0) {
        records.length = 4 * (counts[0] + counts[1]);
    } else if (records.kind.count('\0') + records.kind.count(' ') == 4 && file.extended.size() == kOldTable) {
        records = {records.kind, 128, 44};
    }
    const int end = records.pixel ? records.pixel + (records.isDouble ? 16 : 4) : 1;
    if (records.length < end || qint64(records.length) * file.header.nz > file.extended.size())
        records.length = 0;
    return records;
}

bool IsWhole(const TMRCContent &content)
{
    int place = 0;
    return content.nz == content.origin.header->header.nz
           && std::all_of(content.images.begin(), content.images.end(), [&](const TOrigin &image) {
                  return image.header == content.origin.header && image.image == place++;
              });
}

bool HasExtension(const TOrigin &image)
{
    return image.header && !image.header->extended.isEmpty();
}

struct TKeptExtension {
    QByteArray bytes;
    int missing = 0; ///< how many images have no record there
};

/// The extended header that a new file takes over. In the other byte order nobody could read it.
TKeptExtension KeptExtension(const TMRCContent &content)
{
    const TMRCFileHeader *const former = content.origin.header.get();
    if (!former || former->header.swap)
        return {};
    if (IsWhole(content) && content.nx == former->header.nx && content.ny == former->header.ny)
        return {former->extended};
    const TMRCRecords records = RecordsOf(*former);
    if (records.length == 0)
        return {};
    // An image that was added from elsewhere has an empty one.
    const QByteArray empty = former->extended.left(records.isDouble ? 8 : 0).leftJustified(records.length, '\0');
    TKeptExtension kept;
    for (const TOrigin &image : content.images) {
        const bool isThere = image.header && image.image >= 0 && image.image < image.header->header.nz
                             && !image.header->header.swap && RecordsOf(*image.header) == records;
        kept.bytes += isThere ? image.header->extended.mid(image.image * records.length, records.length) : empty;
        kept.missing += !isThere;
    }
    if (kept.missing == content.nz)
        return {};
    kept.bytes = kept.bytes.leftJustified(former->extended.size(), '\0');
    return kept;
}

bool AreEqual(double length, double other)
{
    constexpr double kRounding = 1e-6;
    return std::abs(length - other) <= kRounding * other;
}

/// Other programs read the size of a pixel there. It stays as it was where the header has no other one.
void TellPixelSize(QByteArray &extended, const MRCHeader &header, const TMRCContent &content)
{
    const MRCHeader &former = content.origin.header->header;
    const TMRCRecords records = RecordsOf(*content.origin.header);
    const TMRCSpace space = ReadMRCSpace(header);
    const double x = MRCSampling(header, TMRCDirection::kColumns), y = MRCSampling(header, TMRCDirection::kRows);
    const bool isNew = !AreEqual(MRCSampling(former, TMRCDirection::kColumns), x)
                       || !AreEqual(MRCSampling(former, TMRCDirection::kRows), y);
    const bool isLength = space.unitCode == kAngstrom && space.order == TMRCSpace::kAsShown && x > 0 && y > 0;
    if (records.length == 0 || records.pixel == 0 || !isNew || !isLength)
        return;
    const double sizes[] = {x * 1e-10, y * 1e-10};
    const float size = float(sizes[0]);
    for (int i = 0; i < content.nz; ++i) {
        char *const place = extended.data() + i * records.length + records.pixel;
        if (records.isDouble)
            std::memcpy(place, sizes, sizeof sizes);
        else
            std::memcpy(place, &size, sizeof size);
    }
}

/// Those of other programs stand behind ours. That of a volume isn't needed where its symmetry tells it.
void TakeLabels(MRCHeader &header, const MRCHeader &former)
{
    if (IsSavedMRCVolume(header)) {
        --header.nlabl;
        header.nlabl += !ProposesMRCVolume(header);
    }
    const int count = std::clamp(header.nlabl, 0, 10), formerCount = std::clamp(former.nlabl, 0, 10);
    const int left = std::min(CountOwnMRCLabels(former) + IsSavedMRCVolume(former), formerCount);
    std::memcpy(header.labels[count], former.labels[left], size_t(10 - std::max(count, left)) * sizeof header.labels[0]);
    header.nlabl = std::min(count + formerCount - left, 10);
}

/// To the last digit where it is the same.
void TakeLength(MRCHeader &header, const MRCHeader &wished, TMRCDirection direction)
{
    const double length = LengthOf(wished, direction);
    if (!AreEqual(LengthOf(header, direction), length))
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
        if (former.nz == 1) // whose symmetry told nothing of a depth; 0 marks stacks in files that say "MAP"
            joined.ispg = IsSavedMRCVolume(header) || joined.map[0] == 0;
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

void TakeMRCHeader(TOrigin &origin, const QString &path)
{
    origin.header = ReadMRCFileHeader(path);
    origin.image = 0;
}

bool WriteMRCHeader(TSafeWriter &file, const MRCHeader &header, TMRCContent content)
{
    content.nx = header.nx; // an operation may give other sizes
    content.ny = header.ny;
    const TOrigin &origin = content.origin;
    auto [extended, missing] = KeptExtension(content);
    const QString name = QFileInfo(file.Path()).fileName();
    if (LosesExtendedMRCHeader(file.Path(), content)) // scripts aren't asked
        WriteToLog(name + " is replaced without its extended header\n");
    else if (extended.isEmpty() && std::any_of(content.images.begin(), content.images.end(), HasExtension))
        WriteToLog(name + " can't keep the extended header of its source\n");
    else if (missing > 0)
        WriteToLog(name + " has no angle, dose and time for the images that were added\n");
    if (!origin.header)
        return file.Write(&header, kMRCHeaderSize);
    const MRCHeader &former = origin.header->header;
    const bool hasSameSize = header.nx == former.nx && header.ny == former.ny;
    MRCHeader joined = hasSameSize ? Joined(header, former) : header;
    TakeLabels(joined, former);
    if (!extended.isEmpty())
        TellPixelSize(extended, joined, content);
    if (!extended.isEmpty() && !hasSameSize) // which tells its kind
        std::memcpy(joined.extra, former.extra, sizeof joined.extra);
    joined.nsymbt = extended.size();
    return file.Write(&joined, kMRCHeaderSize) && file.Write(extended);
}

/// Of images that lie in their file one after the other.
static std::vector<TOrigin> InOrder(const TOrigin &first, int count)
{
    std::vector<TOrigin> images;
    for (int i = 0; i < count; ++i)
        images.push_back(first.Behind(i));
    return images;
}

TMRCContent MRCContentOfOne(const TImage &image)
{
    return {image.origin, image.width, image.height, 1, {image.origin}};
}

TMRCContent MRCContentOf(const TImage3D &volume)
{
    return {volume.origin, volume.nx, volume.ny, volume.nz, InOrder(volume.origin, volume.nz)};
}

TMRCContent MRCContentOf(const TImage &image)
{
    if (const TImage3D *const volume = VolumeOf(image))
        return MRCContentOf(*volume);
    const TImageStack *const stack = StackOf(image);
    if (!stack)
        return MRCContentOfOne(image);
    TMRCContent content{stack->origin, image.width, image.height, stack->Count(), {}};
    if (stack->fileBacked)
        content.images = InOrder(stack->origin, stack->Count());
    else
        for (const TObject *const each : *stack)
            content.images.push_back(static_cast<const TImage *>(each)->origin);
    const auto known = std::find_if(content.images.begin(), content.images.end(), HasExtension);
    if (!content.origin.header && known != content.images.end())
        content.origin.header = known->header;
    return content;
}

bool LosesExtendedMRCHeader(const QString &target, const TMRCContent &content)
{
    if (!KeptExtension(content).bytes.isEmpty())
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
