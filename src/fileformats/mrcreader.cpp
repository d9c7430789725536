#include "fileformats/mrc.h"

#include "core/filereader.h"
#include "core/host.h"
#include "core/job.h"
#include "core/pixelreader.h"
#include "core/programstate.h"
#include "documents/image3d.h"
#include "documents/imagestack.h"
#include "fileformats/mrcdialog.h"
#include "fileformats/waitcursor.h"

#include <climits>

namespace {

/// Type of the pixels by data mode.
struct TMode {
    int mode, typeCode;
};
constexpr TMode kModes[] = {
    {0, kInt8}, {1, kInt16}, {2, kFloat32}, {3, kComplexInt16}, {4, kComplex64}, {6, kUInt16},
};

int TypeOfMode(int mode)
{
    for (const TMode &row : kModes) {
        if (row.mode == mode)
            return row.typeCode;
    }
    return 0;
}

/// Length of a pixel along an axis; 0 when the file does not tell.
double Sampling(float cell, int intervals, int pixels)
{
    return cell > 0 ? double(cell) / (intervals > 0 ? intervals : pixels) : 0;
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
    int ArrayKind() const { return IsComplexType(typeCode) ? TArray::kComplex : TArray::kReal; }
    /// Memory for all sections as images; each has a palette and more beside its pixels.
    qint64 BytesAsImages() const { return header.nz * (PixelCount() * 4 * ArrayKind() + 4096); }
    bool Read(int firstSection, int sections, float *target);
    /// None after a message.
    TRef<TImage> ReadImage(int section);
    void Describe(TImage &image) const;

private:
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
    if (typeCode == 0) {
        ShowMessage(QString("The MRC file %1 holds data of mode %2, which can't be read")
                        .arg(path)
                        .arg(header.mode));
        return false;
    }
    return true;
}

bool TMRCFile::CheckSize()
{
    start = kMRCHeaderSize + qint64(header.nsymbt);
    if (header.nx <= 0 || header.ny <= 0 || header.nz <= 0 || header.nsymbt < 0 || PixelCount() > INT_MAX
        || !file->Holds(start, 0))
        return false;
    const qint64 pixelBytes = typeCode == 0 ? 1 : BytesPerPixel(typeCode);
    imageBytes = PixelCount() * pixelBytes;
    const qint64 gap = TolerableGap(header.nx, header.ny) * pixelBytes;
    return header.nz <= (file->Size() - start + gap) / imageBytes;
}

bool TMRCFile::Read(int firstSection, int sections, float *target)
{
    const bool read = ReadPixels(*file, start + firstSection * imageBytes, sections * PixelCount(), typeCode,
                                 header.swap, target, TolerableGap(header.nx, header.ny));
    if (!read)
        ShowMessage(QString("The MRC file %1 could not be read").arg(file->Path()));
    return read;
}

void TMRCFile::Describe(TImage &image) const
{
    image.SetCalibration(Sampling(header.cellX, header.mx, header.nx),
                         Sampling(header.cellY, header.my, header.ny), kAngstrom);
    image.SetFileName(file->Path());
    image.saveType = image.fileType = kSaveMRC;
    image.sourceFormat = kFromMRC;
    image.modified = false;
}

TRef<TImage> TMRCFile::ReadImage(int section)
{
    TArray pixels = TArray::Unfilled(header.nx, header.ny, ArrayKind());
    if (!Read(section, 1, pixels.Write()))
        return {};
    auto image = TRef<TImage>::Adopt(new TImage(std::move(pixels), 90));
    Describe(*image);
    return image;
}

bool ReadImages(TMRCFile &source, TImageStack &stack)
{
    const int count = source.header.nz;
    // Events come through while the progress is shown.
    std::unique_ptr<TJobGuard> job;
    std::unique_ptr<TProgressReporter> progress;
    if (source.file->Size() > 200'000'000) {
        job = std::make_unique<TJobGuard>();
        if (!*job)
            return false;
        progress = NewProgressReporter("Reading MRC file");
    }
    for (int i = 0; i < count; ++i) {
        const TRef<TImage> section = source.ReadImage(i);
        if (!section)
            return false;
        auto *const image = new TStackImage(*section, &stack);
        source.Describe(*image);
        stack.AddImage(image);
        if (progress && progress->Report(float(i + 1) / count))
            return false;
    }
    return true;
}

/// Files above the limit stay on disk, as do those that would fill the memory once
/// they are images of floats.
bool ReadStack(TMRCFile &source, TImageStack &stack, quint64 largestInMemory)
{
    const MRCHeader &header = source.header;
    if (quint64(source.file->Size()) > largestInMemory
        || quint64(source.BytesAsImages()) > PhysicalMemorySize / 2) {
        std::vector<qint64> places(size_t(header.nz));
        for (int i = 0; i < header.nz; ++i)
            places[size_t(i)] = source.start + i * source.imageBytes;
        if (!stack.KeepOnDisk(source.file, std::move(places), header.nx, header.ny, source.typeCode,
                              header.swap))
            return false;
        source.Describe(*stack.currentImage);
        stack.currentImage->fileType = 0; // the file holds more than is in memory
    } else if (!ReadImages(source, stack)) {
        return false;
    }
    stack.SetFileName(source.file->Path());
    return true;
}

} // namespace

TImage *OpenMRCImage(const QString &path)
try {
    TMRCFile source;
    if (!source.Open(path))
        return nullptr;
    if (source.header.nz == 1) {
        const TWaitCursor waiting;
        return source.ReadImage(0).Take();
    }
    bool asStack = true;
    if (source.file->Size() >= 4'000'000'000)
        ShowMessage("The file is over 4GB in size. It will be openened as an ImageStack with limiterd "
                    "functionality");
    else if (TOpenMRCFileDialog(&asStack, QApplication::activeWindow()).exec() != QDialog::Accepted)
        return nullptr;

    const TWaitCursor waiting;
    if (asStack) {
        const auto stack = TRef<TImageStack>::Adopt(new TImageStack(path));
        return TRef<TImage>(stack->GetImage(0)).Take();
    }
    const auto volume = TRef<TImage3D>::Adopt(new TImage3D(path));
    return TRef<TImage>(volume->SectionImage()).Take();
} catch (const std::bad_alloc &) {
    ShowMessage(QString("There is not enough memory for the file %1").arg(path));
    return nullptr;
}

TImageStack::TImageStack(const QString &path) : TImageStack()
{
    TMRCFile source;
    if (!source.Open(path) || !ReadStack(source, *this, PhysicalMemorySize / 4)) {
        RemoveImages();
        return;
    }
    kind = ReadMRCKind(source.header);
    if (kind == 8 && source.header.nz > 1)
        zStep = source.header.cellZ / float(source.header.nz - 1);
}

TImage3D::TImage3D(const QString &path) : TImage3D()
{
    TMRCFile source;
    if (!source.Open(path))
        return;
    const MRCHeader &header = source.header;
    TArray3D array = TArray3D::Unfilled(header.nx, header.ny, header.nz, source.ArrayKind());
    if (!source.Read(0, header.nz, array.Write()))
        return;
    TakeVoxels(std::move(array));

    const double x = Sampling(header.cellX, header.mx, nx), y = Sampling(header.cellY, header.my, ny);
    const double z = Sampling(header.cellZ, header.mz, nz);
    if (x > 0 && y > 0) {
        SetSampling(float(x), float(y), z > 0 ? float(z) : 1);
        SetUnitCode(kAngstrom);
    }
    SetFileName(path);
    kind = ReadMRCKind(header);
}

TMRCFileLoader::TMRCFileLoader(const QString &path)
{
    constexpr quint64 kLargestInMemory = 1'000'000'000;
    TMRCFile source;
    if (!source.Open(path))
        return;
    const TWaitCursor waiting;
    if (source.header.nz == 1) {
        image = source.ReadImage(0);
        return;
    }
    const auto series = TRef<TImageStack>::Adopt(new TImageStack);
    if (!ReadStack(source, *series, kLargestInMemory))
        return;
    stack = series;
    image = TRef<TImage>(series->GetImage(0));
}
