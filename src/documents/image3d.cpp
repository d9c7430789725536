/*
 * Builds volumes from buffers, other volumes and image stacks, combines them voxel by voxel and
 * hands out their sections. New voxel arrays arrive through TakeVoxels, and ContentChanged then
 * copies size and kind into the volume's own fields. The section image is made on first request as
 * a view into the voxel memory at currentSection. An operation may give it an array of its own, so
 * KeepSectionValues writes such values back before the section or the sizes change, and
 * AttachSection then points the view at the current memory. Calibration is stored in the volume
 * and passed on by CalibrateSection.
 */
#include "documents/image3d.h"

#include "core/filenames.h"
#include "core/host.h"
#include "core/pixelloops.h"
#include "core/pixelreader.h"
#include "documents/imagefunctions.h"
#include "documents/imagestack.h"

#include <QFileInfo>

#include <algorithm>
#include <vector>

namespace {

/// Sections that were stored column after column.
void ColumnsToRows(TArray3D &array)
{
    const qint64 perSection = qint64(array.nx) * array.ny * (array.isComplex ? 2 : 1);
    float *const sections = array.Write();
    ParallelItems(array.nz, [&](int z) {
        float *const section = sections + z * perSection;
        // The transposition writes over the section it comes from, so it has to read from a copy.
        // With 3 columns of 2 pixels, the pixel at x = 1, y = 0 moves from place 2 to place 1.
        const std::vector<float> columns(section, section + perSection);
        TransposePixels(columns.data(), section, array.nx, array.ny, array.isComplex);
    });
}

/// An image as a section of voxels in this order. Voxels in that of a transform are transformed
/// along z too. In all others a real transform lies as it is shown, and a complex one begins with
/// its zero frequency, so that it can be transformed back.
TArray SectionOf(TArray image, int order)
{
    // Only a complex image with order 0 is left as it lies. The parameter is a copy, so the
    // caller's image keeps its order.
    if (order || !image.isComplex)
        image.BringIntoOrder(order);
    return image;
}

} // namespace

TImage3D::TImage3D()
{
    typeTag = Code("img3");
    CreateInfo("Image3D");
}

TImage3D::TImage3D(int nx, int ny, int nz, const void *buffer, int typeCode, float axisAngle,
                   bool columnOrder)
    : TImage3D()
{
    this->axisAngle = axisAngle;
    title.clear();
    const int kind = IsComplexType(typeCode) ? TArray::kComplex : TArray::kReal;
    // Without a buffer, or with a type that has no pixel size, the volume still gets its full
    // size, filled with zeros.
    if (!buffer || BytesPerPixel(typeCode) == 0) {
        TakeVoxels(TArray3D(nx, ny, nz, kind));
        return;
    }
    TArray3D array = TArray3D::Unfilled(nx, ny, nz, kind);
    PixelsToFloats(buffer, array.count, typeCode, array.Write());
    // The transposition works on floats, so it follows the conversion from the type of the buffer.
    if (columnOrder)
        ColumnsToRows(array);
    TakeVoxels(std::move(array));
}

TImage3D::TImage3D(int nx, int ny, int nz, int kind, float axisAngle) : TImage3D()
{
    this->axisAngle = axisAngle;
    TakeVoxels(TArray3D(nx, ny, nz, kind));
}

TImage3D::TImage3D(const TImage3D &real, const TImage3D &imaginary) : TImage3D()
{
    TakeCalibration(real);
    // On a mismatch the volume keeps the calibration it has just taken, but has no voxels and a
    // size of 0.
    if (real.nx != imaginary.nx || real.ny != imaginary.ny || real.nz != imaginary.nz) {
        ShowMessage("Images need to have the same dimensions");
        return;
    }
    // The imaginary part is brought into the order of the real one, so that equal positions in
    // both arrays mean the same voxel. This happens in local arrays.
    TArray3D re = real.voxels, im = imaginary.voxels;
    if (re.fourierOrder)
        im.ConvertToReciprocalSpaceStorage();
    else
        im.ConvertToRealSpaceStorage();
    re.Real();
    im.Real();
    TakeVoxels(TArray3D(re, im));
}

TImage3D::TImage3D(const TImage3D &source) : TImage3D()
{
    TakeCalibration(source);
    TakeVoxels(source.voxels);
}

TImage3D::TImage3D(const TImage3D &source, const IRect &rect)
    : TImage3D(source, VoxelBox{rect.left, rect.top, 0, rect.right, rect.bottom, source.nz})
{
}

// The upper bounds of the box are exclusive, and a box that misses the source leaves the volume
// without voxels. For kind 8 the spacing is worked out anew: 4 of 10 sections with a spacing of 1
// get 10 · 3 / 9 / 4 = 0.833, a depth of 3.33 for three of the nine intervals. As nz > 1 is asked
// for, source.nz - 1 can't be 0 there.
TImage3D::TImage3D(const TImage3D &source, const VoxelBox &box) : TImage3D()
{
    TakeCalibration(source);
    const VoxelBox inside = {std::max(box.x0, 0),         std::max(box.y0, 0),
                             std::max(box.z0, 0),         std::min(box.x1, source.nx),
                             std::min(box.y1, source.ny), std::min(box.z1, source.nz)};
    if (inside.x0 < inside.x1 && inside.y0 < inside.y1 && inside.z0 < inside.z1)
        TakeVoxels(TArray3D(source.voxels, inside));
    origin.image = source.origin.Behind(inside.z0).image;
    // The depth of a series over the scattering angle is that between its first and last image.
    if (kind == 8 && nz > 1)
        samplingZ = source.Depth() * float(nz - 1) / float(source.nz - 1) / float(nz);
}

TImage3D::TImage3D(TImageStack &stack) : TImage3D()
{
    // The image shown at the moment decides the size, kind and scale of the whole volume.
    const TStackImage *const shown = stack.GetImage(stack.currentIndex);
    if (!shown)
        return;
    if (!stack.IsUniform()) {
        ShowMessage("Not all Images in The Image Stack have the same dimensions");
        return;
    }
    TArray3D array = TArray3D::Unfilled(shown->array.width, shown->array.height, stack.Count(),
                                        shown->array.isComplex ? TArray::kComplex : TArray::kReal);
    const qint64 perSection = shown->array.FloatCount();
    ComeFrom(stack);
    TakeScale(*shown, stack.zStep);

    float *target = array.Write();
    for (int z = 0; z < array.nz; ++z, target += perSection) {
        const TStackImage *const image = stack.GetImage(z);
        // The voxels are handed over only after the loop, so a missing image leaves the volume
        // empty rather than half filled.
        if (!image)
            return;
        if (z == 0)
            origin.image = image->origin.image;
        // The image number lasts only if each section has the header of the volume's origin and
        // the number that follows from the first one for its z. After one misfit it stays -1,
        // because only z = 0 sets it to anything else.
        if (image->origin.header != origin.header || image->origin.image != origin.Behind(z).image)
            origin.image = -1;
        const TArray section = SectionOf(image->array, 0);
        std::copy_n(section.Read(), perSection, target);
    }
    TakeVoxels(std::move(array));
}

TImage3D::~TImage3D()
{
    if (!mSectionImage)
        return;
    // Others may hold references to the section image and keep it beyond this volume, so its
    // pointer back is cleared before the volume gives up its own reference.
    mSectionImage->volume = nullptr;
    mSectionImage->LeaveHolder();
    mSectionImage->Release();
}

void TImage3D::TakeVoxels(TArray3D newVoxels)
{
    voxels = std::move(newVoxels);
    ContentChanged();
}

void TImage3D::TakeCalibration(const TImage3D &source)
{
    // The base version is named because TakeScale of this class also wants a distance. The section
    // image isn't told here: where there can be one, the callers go on to ContentChanged, which
    // calibrates it.
    TImageScale::TakeScale(source);
    samplingZ = source.samplingZ;
    kind = source.kind;
    wavelength = source.wavelength;
    returnsToReal = source.returnsToReal;
    keepsImageUnits = source.keepsImageUnits;
    ComeFrom(source);
}

TImage3D &TImage3D::operator=(const TImage3D &source)
{
    if (this == &source)
        return *this;
    // Only the number of voxels is compared. A volume of 2 × 3 × 4 accepts one of 4 × 3 × 2 and
    // then has the shape of the source.
    if (voxels.count != source.voxels.count) {
        ShowMessage("trying to equate two different size 3D Arrays");
        return *this;
    }
    // The axis angle belongs to the target and has to outlast the calibration of the source.
    const float ownAngle = axisAngle;
    TakeCalibration(source);
    axisAngle = ownAngle;
    hitCounts.reset();
    currentSection = 0;
    TakeVoxels(source.voxels);
    return *this;
}

TImage3D &TImage3D::operator=(const TImage &image)
{
    // Compared beforehand, so that a refused image neither marks the volume as modified nor
    // refreshes its section.
    const bool fits = image.array.width == nx && image.array.height == ny;
    voxels = image.array; // refuses another size, and says so
    if (fits)
        ContentChanged();
    return *this;
}

/// One operation with another volume. When one of the two is in reciprocal space,
/// so is the result; the other volume never changes.
void TImage3D::Combine(const TImage3D &other, TArray3D &(TArray3D::*operation)(const TArray3D &))
{
    if (voxels.count != other.voxels.count) {
        (voxels.*operation)(other.voxels); // refuses, and says so
        return;
    }
    // Calibration is judged before any conversion, because InRealSpace looks at the order of the
    // voxels, which may change below.
    const bool isCalibrated = !CountsPixels() || samplingX != 1 || samplingY != 1 || samplingZ != 1;
    const bool isMask = InRealSpace() && !BelongsToTransform(unitCode) && BelongsToTransform(other.unitCode);
    if (!isCalibrated || (isMask && !other.InRealSpace())) // as a formula
        TakeCalibration(other);
    if (!other.InRealSpace())
        voxels.ConvertToReciprocalSpaceStorage();
    if (other.InRealSpace() && !InRealSpace()) {
        // The other volume is const, so a copy of its voxels is converted in its place.
        TArray3D shifted = other.voxels;
        shifted.ConvertToReciprocalSpaceStorage();
        (voxels.*operation)(shifted);
    } else {
        (voxels.*operation)(other.voxels);
    }
    ContentChanged();
}

TImage3D &TImage3D::operator+=(const TImage3D &other)
{
    Combine(other, &TArray3D::operator+=);
    return *this;
}

TImage3D &TImage3D::operator-=(const TImage3D &other)
{
    Combine(other, &TArray3D::operator-=);
    return *this;
}

TImage3D &TImage3D::operator*=(const TImage3D &other)
{
    Combine(other, &TArray3D::operator*=);
    return *this;
}

TImage3D &TImage3D::operator/=(const TImage3D &other)
{
    Combine(other, &TArray3D::operator/=);
    return *this;
}

// --- calibration and names

void TImage3D::SetSampling(float x, float y, float z)
{
    samplingX = x;
    samplingY = y;
    samplingZ = z;
    // The section image has a scale of its own, which would otherwise remain the old one.
    CalibrateSection();
}

void TImage3D::TakeScale(const TImageScale &ofSections, float distance)
{
    TImageScale::TakeScale(ofSections);
    samplingZ = distance;
    CalibrateSection();
}

void TImage3D::SetUnitCode(int code)
{
    unitCode = code;
    UpdateUnitStrings();
}

void TImage3D::UpdateUnitStrings()
{
    TImageScale::UpdateUnitStrings();
    CalibrateSection();
}

void TImage3D::ToggleReciprocalUnits()
{
    ToggleReciprocal(nx, ny);
    // The new spacing along z is the inverse of the depth: 100 sections at 2 give 1 / 200 = 0.005.
    // Toggling again gives 1 / 0.5 = 2.
    SetSampling(samplingX, samplingY, 1 / Depth());
}

void TImage3D::SetTitle(const QString &text)
{
    title = text;
    if (mSectionImage)
        mSectionImage->SetName(text);
}

void TImage3D::SetFileName(const QString &path)
{
    BelongTo(path, kSaveMRC);
    origin.sourceFormat = kFromMRC;
    title = WithoutSuffix(QFileInfo(path).fileName());
    modified = false;
    if (mSectionImage)
        NameSection();
}

// --- sections and voxels

TSectionImage *TImage3D::SectionImage()
{
    if (mSectionImage || voxels.count == 0)
        return mSectionImage;
    mSectionImage = new TSectionImage(this, SectionView());
    mSectionImage->JoinHolder(this);
    // Records which voxels the image looks at, which KeepSectionValues needs later. NameSection
    // comes afterwards because AttachSection preserves the modified mark, while NameSection clears
    // it.
    AttachSection();
    NameSection();
    mSectionImage->windowTag = windowTag;
    mSectionImage->SetWidget(widget);
    return mSectionImage;
}

/// Names the section image after the volume, which also knows what was changed so far.
void TImage3D::NameSection()
{
    mSectionImage->modified = false;
    mSectionImage->origin = origin.Behind(currentSection);
    mSectionImage->SetName(title);
}

TArray TImage3D::SectionView()
{
    TArray section;
    section.width = nx;
    section.height = ny;
    section.count = nx * ny;
    section.isComplex = isComplex;
    section.fourierOrder = voxels.fourierOrder;
    // The offset counts floats, not pixels, so size and kind must be set before FloatCount is
    // asked. Section 3 of complex 64 × 64 sections begins at float 3 · 8192 = 24576.
    section.data = voxels.data.View(currentSection * section.FloatCount(), section.FloatCount());
    return section;
}

/// An operation on the section image may have given it another array, whose values
/// belong into the voxels.
void TImage3D::KeepSectionValues()
{
    // Values in shared memory are in the voxels already. If the voxels have moved since the image
    // was attached, they are newer than the section and win over it.
    if (!mSectionImage || mSectionImage->array.data.SharesWith(voxels.data) || voxels.Read() != mSeenVoxels)
        return;
    // Values in another order than that of the voxels are not taken over, and AttachSection
    // replaces them.
    if (mSectionImage->array.fourierOrder == voxels.fourierOrder)
        SetSectionData(*mSectionImage, currentSection);
}

/// Lets the section image look at the current section, which alone is no change to
/// be saved.
void TImage3D::AttachSection()
{
    // The mark is put back below, since merely looking at another section must not ask for saving.
    const bool modified = mSectionImage->modified;
    mSectionImage->array = SectionView();
    mSeenVoxels = voxels.Read();
    mSectionImage->ValuesChanged();
    // This range was found for the section shown before. RefreshDisplayBuffer would prefer it to
    // the ranges of the new one.
    mSectionImage->kept.beforeTurn.reset();
    mSectionImage->modified = modified;
    mSectionImage->CreateInfo(QString::asprintf("Image3D Section %d", currentSection + 1));
    CalibrateSection();
}

void TImage3D::CalibrateSection()
{
    if (!mSectionImage)
        return;
    mSectionImage->origin = origin.Behind(currentSection);
    mSectionImage->TakeScale(*this);
}

void TImage3D::ContentChanged()
{
    // Has to come first, while currentSection still names the section that the image was showing.
    KeepSectionValues();
    if (nz != 0 && nz != voxels.nz) // made of several sections each
        origin.image = -1;
    nx = voxels.nx;
    ny = voxels.ny;
    nz = voxels.nz;
    isComplex = voxels.isComplex;
    SetBounds(0, 0, nx, ny);
    // When 10 sections become 4, section 7 becomes 3. The inner maximum keeps the upper bound at 0
    // for an empty volume, as std::clamp needs bounds in order.
    currentSection = std::clamp(currentSection, 0, std::max(nz - 1, 0));
    modified = true;
    if (!mSectionImage)
        return;
    AttachSection();
    mSectionImage->ContentChanged();
}

void TImage3D::ValuesChanged()
{
    if (mSectionImage && !mSectionImage->array.data.SharesWith(voxels.data))
        return ContentChanged(); // it doesn't look at the voxels any more
    modified = true;
    if (mSectionImage)
        mSectionImage->ValuesChanged();
}

void TImage3D::SetSection(int z)
{
    if (z < 0 || z >= nz)
        return;
    // Writes to currentSection, so it must run before that moves on, or the values would land in
    // the wrong section.
    KeepSectionValues();
    currentSection = z;
    if (mSectionImage)
        AttachSection();
}

void TImage3D::StepSection(int step)
{
    if (nz <= 0)
        return;
    // The remainder of a negative number is negative in C++, hence the second one. From section 0
    // of 5, a step of -1 gives -1, then 4, then 4.
    SetSection(((currentSection + step) % nz + nz) % nz);
    NotifySliceChanged(*SectionImage());
}

TRef<TImage> TImage3D::GetSection(int z) const
{
    if (z < 0 || z >= nz)
        return nullptr;
    // The values are copied, unlike those of SectionView, so writing to the new image leaves the
    // volume alone.
    TArray section = TArray::Unfilled(nx, ny, isComplex ? TArray::kComplex : TArray::kReal);
    std::copy_n(voxels.GetVoxelPtr(0, 0, z), section.FloatCount(), section.Write());
    section.fourierOrder = voxels.fourierOrder;
    auto image = TRef<TImage>::Adopt(new TImage(std::move(section), axisAngle));
    image->TakeScale(*this);
    image->origin = origin.Behind(z);
    // Set after the origin is assigned, which would overwrite it.
    image->origin.state = TOrigin::kSource;
    return image;
}

bool TImage3D::SetSectionData(const TImage &image, int z)
{
    // The image is brought into the order of the volume in a copy. Nothing is written until all
    // checks have passed, and the caller has to announce the change.
    const TArray source = SectionOf(image.array, voxels.fourierOrder);
    if (z < 0 || z >= nz || source.width != nx || source.height != ny || (source.isComplex && !isComplex))
        return false;
    float *const target = voxels.GetVoxelPtr(0, 0, z);
    if (source.isComplex == isComplex) {
        std::copy_n(source.Read(), source.FloatCount(), target);
    } else {
        const float *const values = source.Read();
        for (qint64 i = 0; i < source.count; ++i) {
            // Real values go into a complex volume with an imaginary part of zero: value 3 fills
            // floats 6 and 7.
            target[2 * i] = values[i];
            target[2 * i + 1] = 0;
        }
    }
    return true;
}

float TImage3D::VoxelValue(int x, int y, int z) const
{
    return *voxels.GetVoxelPtr(x, y, z);
}

void TImage3D::SetVoxel(int x, int y, int z, float value)
{
    *voxels.GetVoxelPtr(x, y, z) = value;
}

void TImage3D::SetVoxelCentred(float x, float y, float z, std::complex<float> value)
{
    const auto fromMiddle = [](float position, int n) {
        // With 64 voxels along an axis, -3 becomes 29, while 3 stays 3. The half is rounded down
        // for odd sizes, so with 5 voxels -1 becomes 1.
        return position < 0 ? position + float(n / 2) : position;
    };
    voxels.SetVoxelComplex(fromMiddle(x, nx), fromMiddle(y, ny), fromMiddle(z, nz), value);
}

void TImage3D::MakeComplex()
{
    voxels.MakeComplex();
    // Each voxel now takes two floats, so isComplex and the view of the section have to be
    // renewed.
    ContentChanged();
}

void TImage3D::Draw(QPainter *painter)
{
    // The first drawing makes the section image. Without voxels there is none, and nothing is
    // drawn.
    if (TSectionImage *const image = SectionImage())
        image->Draw(painter);
}

void TImage3D::SetWidget(TView *window)
{
    TObject::SetWidget(window);
    // An image that is made later gets the widget in SectionImage.
    if (mSectionImage)
        mSectionImage->SetWidget(window);
}
