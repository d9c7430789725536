/*
 * Opens MRC files as a single image, a stack or a volume. Each way in makes a TMRCFile, whose Open
 * has to succeed before its other members are used, since it fills and checks the header, the type
 * of the pixels and the layout of the data. Images and stacks are read through the TImageSeries
 * made from that, with a callback that gives each image its calibration and origin. Volumes read
 * all their voxels in one go and take the same facts from the header themselves.
 */
#include "fileformats/mrc.h"

#include "core/filereader.h"
#include "core/pixelreader.h"
#include "core/programstate.h"
#include "core/report.h"
#include "core/waitcursor.h"
#include "documents/image3d.h"
#include "documents/microscope.h"
#include "documents/shownpart.h"
#include "frame/recordform.h"
#include "volumes/sectiontransforms.h"

#include <algorithm>
#include <climits>
#include <cmath>

namespace {

/// Type of the pixels by data mode.
struct TMode {
    int mode, typeCode;
};
constexpr TMode kModes[] = {
    {0, kInt8}, {1, kInt16}, {2, kFloat32}, {3, kComplexInt16}, {4, kComplex64}, {6, kUInt16},
};

// The 0 for a mode that isn't in the table isn't an error here: Open reports it, after the size
// was checked.
int TypeOfMode(int mode)
{
    for (const TMode &row : kModes) {
        if (row.mode == mode)
            return row.typeCode;
    }
    return 0;
}

/// An MRC file whose data fit its header.
struct TMRCFile {
    std::shared_ptr<TFileReader> file;
    MRCHeader header;
    int typeCode = 0;
    qint64 start = 0;      ///< of the data
    qint64 imageBytes = 0; ///< of one section

    /// False, after a message, for a file that can't be read.
    bool Open(const QString &path);
    qint64 PixelCount() const { return qint64(header.nx) * header.ny; }
    TImageSeries Series() const; ///< only as long as this lives

private:
    // Sets `start` and `imageBytes` as well, and needs `typeCode` for the latter.
    bool CheckSize();
};

bool TMRCFile::Open(const QString &path)
{
    file = std::make_shared<TFileReader>(path);
    if (!file->IsOpen()) {
        ShowMessage("Unable to open " + path);
        return false;
    }
    if (!ReadMRCHeader(header, *file)) {
        ShowMessage(QString("The file %1 is too short for an MRC file").arg(path));
        return false;
    }
    typeCode = TypeOfMode(header.mode);
    if (!CheckSize()) {
        ShowMessage(QString("The MRC file %1 is damaged or incomplete").arg(path));
        return false;
    }
    // Comes after the check of the size, so that a file whose header makes no sense is called
    // damaged, and only a plausible one is said to have an unreadable mode.
    if (typeCode == 0) {
        ShowMessage(QString("The MRC file %1 holds data of mode %2, which can't be read")
                        .arg(path, QString::number(header.mode)));
        return false;
    }
    return true;
}

bool TMRCFile::CheckSize()
{
    start = kMRCHeaderSize + qint64(header.nsymbt);
    // These tests also keep the division at the end from dividing by zero. The product of the
    // sides has 64 bits, so 65,536 × 65,536 is found too large instead of wrapping to 0.
    if (header.nx <= 0 || header.ny <= 0 || header.nz <= 0 || header.nsymbt < 0 || PixelCount() > INT_MAX
        || !file->Holds(start, 0))
        return false;
    // With an unknown mode, one byte per pixel is the least that is asked for, so that Open can
    // still get to its message about the mode.
    const qint64 pixelBytes = typeCode == 0 ? 1 : BytesPerPixel(typeCode);
    imageBytes = PixelCount() * pixelBytes;
    const qint64 gap = TolerableGap(header.nx, header.ny) * pixelBytes;
    // Dividing avoids the product of sections and bytes, which could overflow. Ten sections of 100
    // × 100 pixels in mode 1 need 200,000 bytes; the file passes if it lacks no more than the gap.
    return header.nz <= (file->Size() - start + gap) / imageBytes;
}

TImageSeries TMRCFile::Series() const
{
    TImageSeries series;
    series.file = file;
    // With data from 1,024 on and 20,000 bytes for a section, the places are 1,024, 21,024, 41,024
    // and so on.
    for (int i = 0; i < header.nz; ++i)
        series.places.push_back(start + i * imageBytes);
    series.width = header.nx;
    series.height = header.ny;
    series.typeCode = typeCode;
    series.swap = header.swap;
    series.progressTitle = "Reading MRC file";
    // The header with its extension is read once, here, and shared by all images of the series.
    series.describe = [this, whole = WholeMRCHeader(header, *file)](TImage &image, int index) {
        image.origin.header = whole;
        image.origin.image = index;
        const TMRCSpace space = ReadMRCSpace(header);
        const double x = MRCSampling(header, TMRCDirection::kColumns), y = MRCSampling(header, TMRCDirection::kRows);
        // MRCSampling gives 0 where the cell tells no length, and then each direction falls back
        // on its own to what ReadMRCSpace found.
        image.SetCalibration(x > 0 ? x : space.x, y > 0 ? y : space.y, space.unitCode);
        TakeForeignUnit(image, space.unitName);
        image.xOrigin = space.first;
        image.axisAngle = MRCAngle(header);
        image.bounds = image.GetDisplayFrame();
        image.returnsToReal = space.returnsToReal;
        image.array.fourierOrder = space.BeginsWithZeroFrequency();
        if (space.order == TMRCSpace::kFromMiddle && header.nz == 1)
            image.SetRealSpace(false);
        if (!image.InRealSpace())
            ShowAsTransform(image);
        image.origin.saveType = kSaveMRC;
        image.origin.sourceFormat = kFromMRC;
    };
    return series;
}

/// As a stack or as a volume. False when cancelled.
bool AskHowToOpen(bool &asStack)
{
    // The form works with the number of the option, 0 for a stack and 1 for a volume. `asStack` is
    // written even after a cancel, so callers must look at the result first.
    int volume = !asStack;
    TRecordForm form("TOpenMRCFileDialog", "Open MRC File", QApplication::activeWindow());
    form.Options("Open MRC File as...", {{"imageStack", "Image Stack", 0}, {"image3D", "3D Image Volume", 1}},
                 volume, 1);
    const bool isAccepted = form.Run();
    asStack = !volume;
    return isAccepted;
}

} // namespace

TRef<TImage> OpenMRCImage(const QString &path)
try {
    TMRCFile source;
    if (!source.Open(path))
        return nullptr;
    if (source.header.nz == 1) {
        const TWaitCursor waiting;
        return source.Series().Read(PhysicalMemorySize);
    }
    // Such files become stacks without a question. Sections of 4,096 × 4,096 pixels in mode 1 have
    // 33,554,432 bytes, so 120 of them reach the limit and 119 don't.
    const bool isTooLarge = source.file->Size() >= 4'000'000'000;
    bool asStack = isTooLarge || !ProposesMRCVolume(source.header);
    if (isTooLarge)
        ShowNotice("The file is over 4GB in size. It will be openened as an ImageStack with limiterd "
                   "functionality");
    else if (!AskHowToOpen(asStack))
        return nullptr;

    // Begins only after the question was answered. The constructors below open the path anew and
    // don't use `source`.
    const TWaitCursor waiting;
    if (asStack) {
        const auto stack = TRef<TImageStack>::Adopt(new TImageStack(path));
        return TRef<TImage>(stack->GetImage(0));
    }
    const auto volume = TRef<TImage3D>::Adopt(new TImage3D(path));
    return TRef<TImage>(volume->SectionImage());
} catch (const std::bad_alloc &) {
    // By now the locals of the function are gone, and with them what was read so far and the wait
    // cursor.
    ShowMessage(QString("There is not enough memory for the file %1").arg(path));
    return nullptr;
}

// Lets a stack read on from the file to which `written` was saved. Changes whose values equal
// those written are dropped, later ones stay. The declared entries of `written` must be the first
// ones of the stack, as that many are removed from its front. If the file can't be opened, the
// stack stays as it was.
void ReadOnFromMRCFile(TImageStack &stack, TImageStack &written, const QString &path)
{
    TMRCFile source;
    if (!source.Open(path))
        return;
    const TImageSeries images = source.Series();
    std::erase_if(stack.changed, [&written](const auto &image) {
        const TImage *const before = written.GetImage(image.first);
        return before && image.second.HasValuesOf(before->array);
    });
    stack.losesChanges = !stack.changed.empty();
    // What was declared is in the file now, too.
    stack.declared.erase(stack.declared.begin(), stack.declared.begin() + qint64(written.declared.size()));
    // File, places, type and byte order belong together: places in the new file mean nothing with
    // the old type or file.
    stack.file = images.file;
    stack.offsets = images.places;
    stack.elementType = images.typeCode;
    stack.swap = images.swap;
    stack.transformOrder.reset();
    if (ReadMRCSpace(source.header).BeginsWithZeroFrequency())
        stack.transformOrder = 1;
}

TImageStack::TImageStack(const QString &path) : TImageStack()
{
    TMRCFile source;
    // A failure part of the way leaves an empty stack, not one with some of its images.
    if (!source.Open(path) || !source.Series().ReadInto(*this, PhysicalMemorySize / 4)) {
        RemoveImages();
        return;
    }
    kind = ReadMRCKind(source.header);
    wavelength = DefaultMicroscope.wavelength;
    // Needs the kind first: for kind 8, a depth of 100 over 11 sections gives steps of 100 / 10 =
    // 10, otherwise the intervals of the header count.
    zStep = MRCStep(source.header, kind);
}

TImage3D::TImage3D(const QString &path) : TImage3D()
{
    TMRCFile source;
    if (!source.Open(path))
        return;
    const MRCHeader &header = source.header;
    // Has no values until ReadPixels succeeds, so a failure must return before the array is taken
    // over. The gap is the one that CheckSize allows.
    TArray3D array = TArray3D::Unfilled(header.nx, header.ny, header.nz,
                                        IsComplexType(source.typeCode) ? TArray::kComplex : TArray::kReal);
    if (!ReadPixels(*source.file, source.start, array.count, source.typeCode, header.swap, array.Write(),
                    TolerableGap(header.nx, header.ny))) {
        ShowMessage(QString("The file %1 could not be read").arg(path));
        return;
    }
    const TMRCSpace space = ReadMRCSpace(header);
    // Several sections in this order are transforms of their own, so the array as a whole isn't
    // marked as one.
    const bool isStack = space.order == TMRCSpace::kFromCorner && header.nz > 1;
    array.fourierOrder = space.BeginsWithZeroFrequency() && !isStack;
    if (space.order == TMRCSpace::kFromMiddle && header.nz == 1)
        array.ConvertToReciprocalSpaceStorage();
    axisAngle = MRCAngle(header);
    // The array is given away here; whatever changes its order has to come before.
    TakeVoxels(std::move(array));
    if (isStack && !isComplex)
        CentreSections(*this); // as volumes of such stacks are

    // Also a series over the scattering angle has its whole depth here.
    float x = float(MRCSampling(header, TMRCDirection::kColumns)), y = float(MRCSampling(header, TMRCDirection::kRows));
    // Falls back only if both lengths are missing. With 2.5 and 0, the volume counts in pixels
    // with a sampling of 1 in both directions, but keeps its step in depth.
    if (x == 0 && y == 0) {
        x = space.x;
        y = space.y;
    }
    const float z = MRCStep(header, 0);
    const bool isCalibrated = x > 0 && y > 0;
    SetUnitCode(isCalibrated ? space.unitCode : kPixels);
    TakeForeignUnit(*this, space.unitName);
    SetSampling(isCalibrated ? x : 1, isCalibrated ? y : 1, z);
    origin.header = WholeMRCHeader(header, *source.file);
    SetFileName(path);
    kind = ReadMRCKind(header);
    wavelength = DefaultMicroscope.wavelength;
    returnsToReal = space.returnsToReal;
    keepsImageUnits = space.keepsImageUnits;
}

// Asks nothing and makes no volume, however many sections there are. Null if the file can't be
// opened.
static TRef<TImage> OpenSeries(const QString &path)
{
    constexpr quint64 kLargestInMemory = 1'000'000'000;
    const TWaitCursor waiting;
    TMRCFile source;
    return source.Open(path) ? source.Series().Read(kLargestInMemory) : nullptr;
}

TMRCFileLoader::TMRCFileLoader(const QString &path) : TOpenedSeries(OpenSeries(path)) {}
