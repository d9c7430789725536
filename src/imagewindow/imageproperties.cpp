/*
 * Gathers name, scale, unit and space of an image into one value, and writes a changed value back.
 * Writing compares it with a fresh reading and passes on the groups that differ, in the order
 * name, scale, space. Each change goes to whatever owns the data: the volume, the images of the
 * stack or the single image. SetScale takes this same path, while SetAxisAngle hands the changed
 * scale over directly.
 */
#include "imagewindow/imageproperties.h"

#include "core/lists.h"
#include "documents/image3d.h"
#include "documents/imagestack.h"
#include "frame/imagecontrolwindow.h"
#include "imagewindow/imagewindow.h"

#include <tuple>
#include <vector>

namespace {

/// The image with all others of its stack. On disk there is only the shown one, whose
/// calibration the others get when they are read.
std::vector<TImage *> WithItsStack(TImage &image)
{
    // A plain image gives a list of one, so callers can loop without asking whether there is a
    // stack.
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

void Calibrate(TImage &image, const TImageProperties &properties, bool keepsUnit)
{
    const float x = properties.samplingX, y = properties.samplingY, z = properties.samplingZ;
    // Written as a negated test, so that NaN is refused along with 0 and negative values.
    if (!(x > 0 && y > 0))
        return;
    const QString &foreignUnit = properties.foreignUnit;
    // A foreign unit has no code of its own, so its form decides: "1/mrad" gives kPerPixel, "mrad"
    // gives kPixels. The name itself is taken over in the lambda below.
    const int unit = properties.unit != TImageProperties::kForeignUnit ? properties.unit
                     : foreignUnit.startsWith("1/")                    ? int(kPerPixel)
                                                                       : int(kPixels);
    // Works on a copy of the scale it is given, so each image starts from its own and keeps what
    // isn't set here, such as the axis angle.
    const auto calibrated = [&](TImageScale scale) {
        // Saved before the strings are renewed from the unit code, so that it can be put back when
        // the unit stays.
        const QString unitY = scale.unitY;
        scale.samplingX = x;
        scale.samplingY = y;
        scale.unitCode = unit;
        scale.UpdateUnitStrings();
        if (properties.unit == TImageProperties::kForeignUnit)
            TakeForeignUnit(scale, foreignUnit);
        if (keepsUnit) // that of a curve may be another
            scale.unitY = unitY;
        return scale;
    };
    if (TImage3D *const volume = VolumeOf(image))
        return volume->TakeScale(calibrated(*volume), z);
    for (TImage *each : WithItsStack(image))
        each->TakeScale(calibrated(*each));
    if (TImageStack *const stack = StackOf(image))
        stack->zStep = z;
}

/// What was read as a picture is taken for a transform that is stored in that order, or the
/// other way round.
void ChangeSpace(TImage &image, const TImageProperties &properties)
{
    // For a volume only the order flag of its voxels is set, and the method ends here; images of a
    // stack each have the new space applied to their array.
    if (TImage3D *const volume = VolumeOf(image)) {
        volume->voxels.fourierOrder = !properties.realSpace;
        volume->ContentChanged();
        return;
    }
    const TDeclaredSpace space{bool(properties.realSpace), properties.fourierOrder};
    for (TImage *each : WithItsStack(image)) {
        space.ApplyTo(each->array);
        each->ValuesChanged();
    }
    // Images still on disk can't be converted now. The declaration is appended to those made
    // earlier, and pixels held in memory as changed get it at once.
    if (TImageStack *const stack = StackOf(image); stack && stack->fileBacked) {
        stack->declared.push_back(space);
        for (auto &[index, pixels] : stack->changed) // since the file was saved
            space.ApplyTo(pixels);
    }
}

} // namespace

TImageProperties PropertiesOf(TImage &image)
{
    // unitX alone decides whether the unit is foreign. Then unit is -1 and foreignUnit has the
    // name; otherwise the code is used and the name stays empty.
    const bool isForeign = IsForeignUnit(image.unitX);
    TImageProperties properties{.name = image.name,
                                .samplingX = image.samplingX,
                                .samplingY = image.samplingY,
                                .unit = isForeign ? int(TImageProperties::kForeignUnit) : image.unitCode,
                                .foreignUnit = isForeign ? image.unitX : QString(),
                                .adjustSize = image.adjustSize,
                                .realSpace = image.InRealSpace()};
    // A plain image keeps the default samplingZ of 1.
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
    // Measured before anything changes, for the comparison at the end: a new sampling can alter
    // the shape of the picture.
    const QSizeF size = image.PictureSize();
    if (properties.name != old.name)
        Rename(image, properties.name);
    const bool keepsUnit = properties.unit == old.unit && properties.foreignUnit == old.foreignUnit;
    const auto scale = [](const TImageProperties &p) { return std::tuple(p.samplingX, p.samplingY, p.samplingZ); };
    // A new unit calls for calibration even if the numbers are the same, and new numbers even if
    // the unit is.
    if (!keepsUnit || scale(properties) != scale(old))
        Calibrate(image, properties, keepsUnit);
    for (TImage *each : WithItsStack(image))
        each->adjustSize = properties.adjustSize;
    if (properties.realSpace != old.realSpace)
        ChangeSpace(image, properties);

    image.SetModified(true);
    // The flag is only raised here, so a change of size that the window hasn't handled yet isn't
    // lost.
    image.frameChanged = image.frameChanged || image.PictureSize() != size;
    image.Update();
    RefreshImageControl(&image);
}

void SetScale(TImage &image, double x, double y, const TImageProperties &unit)
{
    TImageProperties properties = PropertiesOf(image);
    const TImage3D *const volume = VolumeOf(image);
    // Must come before samplingX is overwritten, as it needs the old value. If x goes from 0.5 to
    // 1, the factor is 2 and a z step of 2 becomes 4.
    if (volume && volume->kind != 8) // whose images are steps of time, focus or angle apart
        properties.samplingZ *= float(x / double(properties.samplingX));
    properties.samplingX = float(x);
    properties.samplingY = float(y);
    properties.unit = unit.unit;
    properties.foreignUnit = unit.foreignUnit;
    SetProperties(image, properties);
}

void SetAxisAngle(TImage &image, float degrees)
{
    const auto turned = [degrees](TImageScale scale) {
        scale.axisAngle = degrees;
        return scale;
    };
    // TakeScale of a volume sets the z step as well, so the present one is passed along unchanged.
    if (TImage3D *const volume = VolumeOf(image))
        return volume->TakeScale(turned(*volume), volume->samplingZ);
    for (TImage *each : WithItsStack(image))
        each->TakeScale(turned(*each));
}
