#pragma once

#include "fileformats/imageseries.h"

#include <cstddef>
#include <cstdint>
#include <limits>

class TFileReader;
class TImage;
class TImage3D;
class TImageStack;
class TSafeWriter;

/// The 1024 bytes that an MRC file starts with, in the machine's byte order, and
/// whether the file has the other one. Lengths are in Å.
struct MRCHeader {
    std::int32_t nx = 0, ny = 0, nz = 0;
    std::int32_t mode = 0;
    std::int32_t startX = 0, startY = 0, startZ = 0;
    std::int32_t mx = 0, my = 0, mz = 0; ///< pixels that the cell spans
    float cellX = 0, cellY = 0, cellZ = 0;
    float alpha = 90, beta = 90, gamma = 90;
    std::int32_t mapc = 1, mapr = 2, maps = 3;
    float dmin = 0, dmax = 0, dmean = 0;
    std::int32_t ispg = 1;
    std::int32_t nsymbt = 0; ///< bytes between the header and the data
    char extra[100] = {};
    float originX = 0, originY = 0, originZ = 0;
    char map[4] = {};
    std::uint32_t machineStamp = 0x1111; ///< what older installations take for little-endian
    float rms = 0;
    std::int32_t nlabl = 0;
    char labels[10][80] = {};

    bool swap = false;
};
constexpr int kMRCHeaderSize = 1024;
static_assert(offsetof(MRCHeader, swap) == kMRCHeaderSize);

void InitMRCHeader(MRCHeader &header);
/// False, after a message, when the file can't be opened; false without one when it
/// is too short.
bool ReadMRCHeader(MRCHeader &header, const QString &path);
bool ReadMRCHeader(MRCHeader &header, TFileReader &file);
int ReadMRCSectionCount(const QString &path); ///< 0 on failure

/// What the labels tell: 8 for a series over the scattering angle, whose wavelength then
/// becomes that of the default microscope.
int ReadMRCKind(const MRCHeader &header);

/// What the format has no place for, so that labels of ours tell it: transforms, units that are
/// no lengths, and where a curve begins. Without them, data are images in Å.
struct TMRCSpace {
    /// Where transforms have their zero frequency: those of images, in the corner or in the middle,
    /// and that of a volume, which begins with it along z too.
    enum TOrder { kAsShown, kFromCorner, kFromMiddle, kFromCornerInDepth };

    int unitCode = 1; ///< Å
    QString unitName;      ///< where it is only a text, as "mrad"; the code is that of pixels then
    TOrder order = kAsShown;
    bool BeginsWithZeroFrequency() const { return order == kFromCorner || order == kFromCornerInDepth; }
    bool returnsToReal = false;
    float x = 0, y = 0; ///< of a pixel, where the cell doesn't tell it
    float first = 0;    ///< of a curve
    bool keepsImageUnits = false; ///< of a volume whose sections are transformed one by one
    int labelCount = 0; ///< that tell it
};
TMRCSpace ReadMRCSpace(const MRCHeader &header);
void FillMRCSpace(MRCHeader &header, const TImage &image, TMRCSpace::TOrder order);
/// How many labels at the beginning are ours.
int CountOwnMRCLabels(const MRCHeader &header);
bool IsSavedMRCVolume(const MRCHeader &header); ///< whether it began as a volume of ours
/// Whether a file of several sections is rather a volume than a stack, be it ours or not.
bool ProposesMRCVolume(const MRCHeader &header);

/// These may run along any axis of the cell.
enum class TMRCDirection { kColumns, kRows, kSections };
/// Length of a pixel along one of them; 0 when the file doesn't tell.
double MRCSampling(const MRCHeader &header, TMRCDirection direction);
float MRCStep(const MRCHeader &header, int kind); ///< distance of the sections; 1 when it doesn't tell
float MRCAngle(const MRCHeader &header); ///< between columns and rows, where they run along the first axes
void SetMRCSampling(MRCHeader &header, TMRCDirection direction, double length); ///< the cell follows

// For writing. Statistics that are measured on the way stay in the image.
void MakeMRCHeaderForImage(MRCHeader &header, TImage &image);
void MakeMRCHeaderForStack(MRCHeader &header, TImageStack &stack); ///< unchanged without images
void MakeMRCHeaderForVolume(MRCHeader &header, const TImage3D &volume);
/// Of all images of a file, by which other programs draw surfaces, as at three times the deviation.
class TMRCStatistics {
public:
    void Add(TArray image);
    void Tell(MRCHeader &header) const;
    bool Mend(TSafeWriter &file) const; ///< that has its header already

private:
    float mMin = std::numeric_limits<float>::max(), mMax = std::numeric_limits<float>::lowest();
    double mSum = 0, mSquares = 0;
    int mCount = 0;
};

/// Number, distance and kind of the images, for the header of one of them.
void DescribeMRCSeries(MRCHeader &header, const TImageStack &stack);

/// What a file begins with, which its documents keep (see TOrigin).
struct TMRCFileHeader {
    MRCHeader header;
    QByteArray extended; ///< of cameras angle, dose and time of each image
};
std::shared_ptr<const TMRCFileHeader> WholeMRCHeader(const MRCHeader &header, TFileReader &file);
/// None for a file of another format, or one that can't be read.
std::shared_ptr<const TMRCFileHeader> ReadMRCFileHeader(const QString &path);
void TakeMRCHeader(TOrigin &origin, const QString &path); ///< of a document that the file holds now

/// A document that becomes an MRC file.
struct TMRCContent {
    TOrigin origin;
    int nx = 0, ny = 0, nz = 0;
    std::vector<TOrigin> images; ///< those of the images, which may come from several files
};
TMRCContent MRCContentOf(const TImage &image); ///< with all of its stack or volume
TMRCContent MRCContentOf(const TImage3D &volume);
TMRCContent MRCContentOfOne(const TImage &image);

/// The beginning of a new file. It takes over what only other programs have told of the file that the
/// document comes from, as order of axes, symmetry, origin and labels. Images keep what the extended header
/// tells of each; where its kind is unknown, it comes along only with the same images in the same order.
bool WriteMRCHeader(TSafeWriter &file, const MRCHeader &header, TMRCContent content);

/// Whether the extended header of the file at `target` is lost when this replaces it.
bool LosesExtendedMRCHeader(const QString &target, const TMRCContent &content);
/// Asks the user, who has agreed already that the file is replaced, where that is so.
bool MayReplaceMRCFile(const QString &target, const TMRCContent &content);

/// Opens a file of any number of sections; the user decides whether several become a
/// stack or a volume. None when the user cancels, or after a message.
TRef<TImage> OpenMRCImage(const QString &path);

/// A stack on disk goes on with the images of a file that it was saved in, as it was then. The shown one stays, and
/// so does what has changed since.
void ReadOnFromMRCFile(TImageStack &stack, TImageStack &written, const QString &path);

/// Reads a series for the reconstruction, always as images.
struct TMRCFileLoader : TOpenedSeries {
    explicit TMRCFileLoader(const QString &path);
};
