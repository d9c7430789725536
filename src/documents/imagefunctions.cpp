/*
 * Computes new images from existing ones and answers questions about their scale, units and axes.
 * The arithmetic functions work on copies, so the operands keep their values and display settings.
 * ReturnToReal combines the returnsToReal flags of two images, and TransformBack reads such a flag
 * to choose between a real and a complex inverse transform. The functions on lengths build on
 * AxesOf, which gathers sampling and axis angle. The last ones change the image they are given:
 * its calibration, origin, palette or view.
 */
#include "documents/imagefunctions.h"

#include "core/host.h"
#include "core/pixelloops.h"
#include "documents/image3d.h"
#include "documents/imagestack.h"

namespace {

/// A copy for computing with: a grey picture, whatever the source looks like.
TImage Value(const TImage &source)
{
    TImage image(source);
    image.displayType = kPicture;
    // The kind and the colours are separate settings, so both have to change together.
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
    // Only the first operand becomes a grey picture; the second is copied as it is and serves as
    // the right-hand side.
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
    // A value without an imaginary part is added as a plain float, not as a complex number.
    if (value.imag() == 0)
        result->array += value.real();
    else
        result->array += value;
    result->ScaleChanged();
    return result;
}

TRef<TImage> ImageAtan2(const TImage &a, const TImage &b)
{
    // The pixels become a + ib, whose phase is atan2(b, a): a = 0 and b = 1 give a quarter turn.
    // If no complex image came about, it is returned without taking a phase.
    auto result = TRef<TImage>::Adopt(new TImage(a, b));
    if (result->isComplex)
        result->Phase();
    return result;
}

bool ReturnToReal(const TImage &a, const TImage &b)
{
    const auto isMask = [](const TImage &image) { return !image.isComplex && image.InRealSpace(); };
    // Between two masks one flag is enough. Otherwise each image must be a mask or have the flag
    // itself: a flagged transform times an unflagged mask returns to real values, but times an
    // unflagged transform it doesn't.
    if (isMask(a) && isMask(b))
        return a.returnsToReal || b.returnsToReal;
    return (isMask(a) || a.returnsToReal) && (isMask(b) || b.returnsToReal);
}

/// Whether an inverse transform gives imaginary values in the main. Those of opposite frequencies
/// are conjugate where it gives real ones, and minus that where it gives imaginary ones.
static bool ReturnsToImaginary(const TArray &transform)
{
    struct TSums {
        double real = 0, imaginary = 0;
        void operator+=(const TSums &other)
        {
            real += other.real;
            imaginary += other.imaginary;
        }
    };
    const int width = transform.width, height = transform.height;
    // Complex elements lie as pairs of floats, real part first; a real array has one float for
    // each.
    const auto elementAt = [values = transform.Read(), isComplex = transform.isComplex](qint64 i) {
        return isComplex ? std::complex<float>(values[2 * i], values[2 * i + 1]) : values[i];
    };
    // The rows of the upper half meet all others.
    const TSums sums = GatherParts<TSums>(height / 2 + 1, RowsPerPiece(width), [=](qint64 begin, qint64 end) {
        TSums part;
        for (qint64 y = begin; y < end; ++y) {
            // Row 0 is its own opposite, hence the remainder. With height 8, rows 0 to 4 are
            // visited: 1 meets 7, while 0 and 4 meet themselves. Their pairs count twice, but in
            // both sums alike.
            const qint64 row = y * width, oppositeRow = (height - y) % height * width;
            for (int x = 0; x < width; ++x) {
                const std::complex<float> element = elementAt(row + x);
                const std::complex<float> mirrored = std::conj(elementAt(oppositeRow + (x > 0 ? width - x : 0)));
                // For 1 + i opposite -1 + i, the mirrored value is -1 - i: the sum vanishes and
                // the difference has norm 8, which speaks for imaginary values.
                part.real += std::norm(element + mirrored);
                part.imaginary += std::norm(element - mirrored);
            }
        }
        return part;
    });
    // The factor demands that over three quarters of the total be imaginary. A transform of zeros
    // gives 0 > 0, so it counts as real.
    return sums.imaginary > 3 * sums.real; // of a transform with one side only, both are equal
}

void TransformBack(TImage &image)
{
    // True keeps the result complex. The costly sums over the transform are only made for a
    // flagged image outside real space.
    image.IFFT(!image.returnsToReal || (!image.InRealSpace() && ReturnsToImaginary(image.array)));
}

bool IsLength(int unitCode)
{
    return unitCode == kAngstrom || unitCode == kNanometre;
}

bool BelongsToTransform(int unitCode)
{
    return unitCode == kPerPixel || unitCode == kPerAngstrom || unitCode == kPerNanometre;
}

void TakeMissingCalibration(TImage &image, const TImage &other)
{
    // Sampling 1 along both axes is required too, so pixels with another sampling count as a
    // calibration.
    const bool hasNone = image.CountsPixels() && image.samplingX == 1 && image.samplingY == 1;
    const bool hasLengths = !BelongsToTransform(image.unitCode) && BelongsToTransform(other.unitCode);
    if (!hasNone && (image.InRealSpace() || !hasLengths))
        return;
    // Saved first, since taking the scale may replace it. A skewed angle survives; a right angle
    // gives way to that of the other image.
    const float angle = image.axisAngle;
    image.TImageScale::TakeScale(other); // with other values
    if (angle != 90)
        image.axisAngle = angle;
    image.xOrigin = other.xOrigin;
}

void TakeMissingOrigin(TImage &image, const TImage &other)
{
    if (image.origin.path.isEmpty() && !image.origin.header)
        image.ComeFrom(other);
}

TAxes AxesOf(const TImage &image)
{
    // A single row has no second axis to be skewed, so its angle is taken as 90.
    return {image.samplingX, image.samplingY, image.height > 1 ? image.axisAngle : 90};
}

TAxes FrequencyAxes(const TImage &image)
{
    const TAxes axes = AxesOf(image);
    return image.InRealSpace() ? axes.OfTransform(image.width, image.height) : axes;
}

DPoint InUnits(const TImage &image, const DPoint &pixels)
{
    return AxesOf(image).Way(pixels);
}

double LengthInPixels(const TImage &image, const DPoint &pixels)
{
    // Both axes get sampling 1, so only the skew affects the length, not the calibration.
    return Length(TAxes(1, 1, image.axisAngle).Way(pixels));
}

double InAngstrom(double length, int unitCode)
{
    return unitCode == kNanometre ? 10 * length : length;
}

std::optional<DPoint> SamplingInAngstrom(const TImage &image)
{
    if (image.unitCode != kAngstrom && image.unitCode != kNanometre)
        return {};
    // An image with 0.05 nm per pixel gives 0.5 along that axis.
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
    // A volume or stack keeps its own record of the view, which must change along with that of the
    // image.
    if (TImage3D *const volume = VolumeOf(image))
        volume->SetWidget(view);
    if (TImageStack *const stack = StackOf(image))
        stack->window = view;
}

void NotifySliceChanged(TImage &image)
{
    // Without this early return, Info would switch to an image whose view Image Control isn't
    // following.
    if (!ImageControlTellsOfViewOf(image))
        return;
    ShowInfoOfObject(&image);
    NotifyImageChanged(&image, true);
}
