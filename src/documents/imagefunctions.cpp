#include "documents/imagefunctions.h"

#include "documents/image3d.h"
#include "documents/imagestack.h"

namespace {

/// A copy for computing with: a grey picture, whatever the source looks like.
TImage Value(const TImage &source)
{
    TImage image(source);
    image.displayType = kPicture;
    image.paletteKind = kGreyPalette;
    image.SetPalette(BuiltInPalette(kGreyPalette));
    return image;
}

} // namespace

TImage operator*(float x, const TImage &image)
{
    TImage result = Value(image);
    result *= x;
    return result;
}

TImage operator*(const TImage &a, const TImage &b)
{
    TImage result = Value(a), other(b);
    result *= other;
    return result;
}

TImage operator+(const TImage &a, const TImage &b)
{
    TImage result = Value(a), other(b);
    result += other;
    return result;
}

TImage operator-(const TImage &image)
{
    return -1.0f * image;
}

TImage MakeComplexImage(const TImage &real, const TImage &imaginary)
{
    return Value(TImage(real, imaginary));
}

TImage Amplitude(const TImage &image)
{
    TImage result = Value(image);
    result.Modulus();
    return result;
}

TImage Phase(const TImage &image)
{
    TImage result = Value(image);
    result.Phase();
    return result;
}

TImage Cos(const TImage &image)
{
    TImage result = Value(image);
    result.Cos();
    return result;
}

TImage Sin(const TImage &image)
{
    TImage result = Value(image);
    result.Sin();
    return result;
}

TRef<TImage> ImagePlusConstant(const TImage &image, std::complex<float> value)
{
    auto result = TRef<TImage>::Adopt(new TImage(image));
    result->displayType = kPicture;
    if (value.imag() == 0)
        result->array += value.real();
    else
        result->array += value;
    result->ArrayReplaced();
    result->ScaleChanged();
    return result;
}

TRef<TImage> ImageAtan2(const TImage &a, const TImage &b)
{
    auto result = TRef<TImage>::Adopt(new TImage(a, b));
    if (result->isComplex)
        result->Phase();
    return result;
}

void TakeMissingCalibration(TImage &image, const TImage &other)
{
    if (image.unitCode != kPixels || image.samplingX != 1 || image.samplingY != 1)
        return;
    image.unitCode = other.unitCode;
    image.unitX = other.unitX;
    image.unitY = other.unitY;
    image.samplingX = other.samplingX;
    image.samplingY = other.samplingY;
    image.xOrigin = other.xOrigin;
    image.extentX = image.width * image.samplingX;
    image.extentY = image.height * image.samplingY;
}

DPoint InUnits(const TImage &image, const DPoint &pixels)
{
    return {pixels.x * image.samplingX, pixels.y * image.samplingY};
}

double InAngstrom(double length, int unitCode)
{
    return unitCode == kNanometre ? 10 * length : length;
}

std::optional<DPoint> SamplingInAngstrom(const TImage &image)
{
    if (image.unitCode != kAngstrom && image.unitCode != kNanometre)
        return {};
    return DPoint(InAngstrom(image.samplingX, image.unitCode), InAngstrom(image.samplingY, image.unitCode));
}

void DropFileColors(TImage &image)
{
    if (image.paletteKind != kIndexedPalette)
        return;
    image.paletteKind = kGreyPalette;
    image.palette = std::make_unique<TImagePalette>(BuiltInPalette(kGreyPalette));
}

void SetViewOf(TImage &image, TView *view)
{
    image.SetWidget(view);
    if (auto *section = dynamic_cast<TSectionImage *>(&image); section && section->volume)
        section->volume->SetWidget(view);
    if (auto *member = dynamic_cast<TStackImage *>(&image); member && member->stack)
        member->stack->window = view;
}
