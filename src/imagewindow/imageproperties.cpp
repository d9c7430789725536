#include "imagewindow/imageproperties.h"

#include "core/host.h"
#include "core/lists.h"
#include "documents/image3d.h"
#include "documents/imagestack.h"

#include <tuple>
#include <vector>

namespace {

TImage3D *VolumeOf(TImage &image)
{
    const auto *const section = dynamic_cast<TSectionImage *>(&image);
    return section ? section->volume : nullptr;
}

TImageStack *StackOf(TImage &image)
{
    const auto *const member = dynamic_cast<TStackImage *>(&image);
    return member ? member->stack : nullptr;
}

/// The image with all others of its stack. On disk there is only the shown one, whose
/// calibration the others get when they are read.
std::vector<TImage *> WithItsStack(TImage &image)
{
    std::vector<TImage *> images;
    if (const TImageStack *const stack = StackOf(image))
        for (TObject *member : *stack)
            images.push_back(static_cast<TImage *>(member));
    else
        images.push_back(&image);
    return images;
}

void Rename(TImage &image, const QString &name)
{
    if (TImage3D *const volume = VolumeOf(image))
        volume->SetTitle(name);
    else if (TImageStack *const stack = StackOf(image))
        stack->SetName(name);
    else
        image.SetName(name);
}

void Calibrate(TImage &image, const TImageProperties &properties)
{
    const float x = properties.samplingX, y = properties.samplingY, z = properties.samplingZ;
    if (!(x > 0 && y > 0))
        return;
    if (TImage3D *const volume = VolumeOf(image)) {
        volume->SetSampling(x, y, z);
        volume->SetUnitCode(properties.unit);
        return;
    }
    for (TImage *each : WithItsStack(image))
        each->SetCalibration(x, y, properties.unit);
    if (TImageStack *const stack = StackOf(image))
        stack->zStep = z;
}

/// What was read as a picture is taken for a transform that is stored in that order, or the
/// other way round.
void ChangeSpace(TImage &image, const TImageProperties &properties)
{
    if (TImage3D *const volume = VolumeOf(image)) {
        volume->voxels.fourierOrder = !properties.realSpace;
        volume->UpdateSectionImage();
        return;
    }
    const TDeclaredSpace space{bool(properties.realSpace), properties.fourierOrder};
    for (TImage *each : WithItsStack(image)) {
        space.ApplyTo(each->array);
        each->ValuesChanged();
    }
    if (TImageStack *const stack = StackOf(image); stack && stack->fileBacked) {
        stack->declared.push_back(space);
        for (auto &[index, pixels] : stack->changed) // since the file was saved
            space.ApplyTo(pixels);
    }
    image.UpdateDisplay(true);
}

} // namespace

TImageProperties PropertiesOf(TImage &image)
{
    TImageProperties properties{.name = image.name,
                                .samplingX = image.samplingX,
                                .samplingY = image.samplingY,
                                .unit = image.unitCode,
                                .adjustSize = image.adjustSize,
                                .realSpace = image.InRealSpace()};
    if (const TImage3D *const volume = VolumeOf(image))
        properties.samplingZ = volume->samplingZ;
    else if (const TImageStack *const stack = StackOf(image))
        properties.samplingZ = stack->zStep;
    return properties;
}

void SetProperties(TImage &image, const TImageProperties &properties)
{
    const TImageProperties old = PropertiesOf(image);
    if (properties == old)
        return;
    const QSizeF size = image.PictureSize();
    if (properties.name != old.name)
        Rename(image, properties.name);
    const auto calibration = [](const TImageProperties &p) {
        return std::tuple(p.samplingX, p.samplingY, p.samplingZ, p.unit);
    };
    const bool isCalibrated = calibration(properties) != calibration(old);
    if (isCalibrated)
        Calibrate(image, properties);
    for (TImage *each : WithItsStack(image))
        each->adjustSize = properties.adjustSize;
    if (properties.realSpace != old.realSpace)
        ChangeSpace(image, properties);

    image.modified = true;
    image.frameChanged = image.frameChanged || image.PictureSize() != size;
    image.UpdateWidget();
    if (isCalibrated && image.widget)
        image.widget->SteppedTo(&image); // whoever measures in it too
    NotifyImageChanged(&image, true);
}
