/*
 * Makes, copies and cuts images, keeps what is derived from their array in step with it, and reads
 * or sets single values. Constructors start from the empty shell and give it an array, through
 * Adopt or after copying the state of another image; TakeShape then derives size, kind, bounds and
 * memory share. Later changes of the array end in ValuesChanged or one of the wider calls built on
 * it, which run TakeShape again and forget the old statistics. Values are read by shown or by
 * stored position, and the two differ for transforms.
 */
#include "documents/image.h"

#include "core/host.h"
#include "displayobjects/linetrace.h"
#include "documents/curves.h"
#include "documents/imagefunctions.h"

#include <algorithm>
#include <cmath>
#include <numeric>

std::atomic<int> TImage::imageCount = 0;
std::atomic<qint64> TImage::imageMemory = 0;

namespace {

// Right and bottom are clamped from the new left and top, so no size gets negative: in an array
// 100 wide, 120 to 150 becomes the empty 100 to 100.
IRect Clipped(const IRect &rect, const TArray &array)
{
    const int left = std::clamp(rect.left, 0, array.width);
    const int top = std::clamp(rect.top, 0, array.height);
    return {left, top, std::clamp(rect.right, left, array.width), std::clamp(rect.bottom, top, array.height)};
}

/// A part as it is shown, in direct order.
TArray ShownPart(const TArray &source, const IRect &rect)
{
    if (!source.fourierOrder)
        return TArray(source, rect);
    // Neighbours in the shown transform may lie apart in the array, so each element is looked up
    // by itself.
    TArray part(rect.Width(), rect.Height(), source.isComplex ? TArray::kComplex : TArray::kReal);
    const int floats = source.isComplex ? 2 : 1;
    float *target = part.Write();
    for (int y = rect.top; y < rect.bottom; ++y) {
        for (int x = rect.left; x < rect.right; ++x, target += floats)
            std::copy_n(source.ShownPtr(x, y), floats, target);
    }
    return part;
}

/// How such an image is shown at first.
int DisplayTypeFor(int height, bool isComplex)
{
    if (height != 1)
        return kPicture;
    return isComplex ? kComplexLines : kLines;
}

} // namespace

TImage::TImage()
{
    typeTag = Code("imag");
    CreateInfo("Image");
    modified = false;
    std::iota(outputLut.begin(), outputLut.end(), 0);
    // The other constructors here delegate to this one, so an image is counted once, as the
    // destructor expects.
    ++imageCount;
}

TImage::TImage(int newWidth, int newHeight, const void *buffer, float angle, int typeCode) : TImage()
{
    Adopt(TArray::FromBuffer(newWidth, newHeight, buffer, typeCode), angle);
    if (buffer)
        ComputeModulusStatistics();
}

TImage::TImage(const TArray &source, const IRect *rect) : TImage()
{
    Adopt(rect ? TArray(source, Clipped(*rect, source)) : source, 90);
}

TImage::TImage(TArray source, float angle) : TImage()
{
    Adopt(std::move(source), angle);
}

TImage::TImage(const TImage &real, const TImage &imaginary) : TImage()
{
    if (real.width == imaginary.width && real.height == imaginary.height) {
        TArray re = real.array, im = imaginary.array;
        re.ToRealPart();
        im.ToRealPart();
        // Both parts must be in the same order before they are joined, or values of different
        // places would be paired.
        im.BringIntoOrder(re.fourierOrder);
        Adopt(TArray(re, im), real.axisAngle);
    } else {
        ShowMessage("Images need to have the same dimensions");
        // The image then holds the values of the first one alone, and still gets its scale below.
        Adopt(real.array, real.axisAngle);
    }
    ComeFrom(real);
    TakeScale(real);
    xOrigin = real.xOrigin;
}

TImage::TImage(const TImage &source) : TImage()
{
    CopyState(source);
    CopyRanges(source);
    array = source.array;
    TakeShape();
    // Set after TakeShape, which has just put the default frame for the new size here.
    bounds = source.bounds;
    displayType = source.displayType;
    kept = source.kept;
    mean = source.mean;
    sigma = source.sigma;
    mSpan = source.mSpan.load();
}

TImage::TImage(const TImage &source, const IRect &rect) : TImage()
{
    CopyState(source);
    CopyRanges(source);
    const IRect part = Clipped(rect, source.array);
    array = ShownPart(source.array, part);
    // This concerns an explicit wish alone, as an unset logScale doesn't equal true. Where the
    // source couldn't follow the wish, the part decides by its own values.
    if (logScale == true && !source.IsLogarithmic())
        logScale.reset();
    TakeShape();
    // Counted from the clipped left edge: with origin 100 and step 0.5, a cut at sample 20 begins
    // at 110.
    if (HasOrigin(source) || xOrigin != 0) // spectra go on where they were cut
        xOrigin += float(part.left) * samplingX;
    displayType = DisplayTypeFor(array.height, array.isComplex);
    if (paletteKind == kIndexedPalette) // each value has its colour
        kept.limits = source.kept.limits;
}

TImage::~TImage()
{
    ForgetImageControlImage(this);
    // Takes back what TakeShape has last added, even if the array has changed its size since.
    imageMemory -= mAccountedBytes;
    --imageCount;
}

void TImage::Adopt(TArray values, float angle)
{
    array = std::move(values);
    // Must come before TakeShape, whose display frame depends on the angle.
    axisAngle = angle;
    TakeShape();
    displayType = DisplayTypeFor(array.height, array.isComplex);
    palette = std::make_unique<TImagePalette>(BuiltInPalette(kGreyPalette));
    modified = true;
}

/// What assignment and both copies take over alike.
void TImage::CopyState(const TImage &source)
{
    returnsToReal = source.returnsToReal;
    // The base version sets the scale alone; TImage has a TakeScale of its own that also concerns
    // the view.
    TImageScale::TakeScale(source);
    xOrigin = source.xOrigin;
    ComeFrom(source);
    run = source.run;
    curveLengths = source.curveLengths;
    projectedSide = source.projectedSide;

    complexDisplayMode = source.complexDisplayMode;
    logScale = source.logScale;
    dataMin = source.dataMin;
    dataMax = source.dataMax;
    displayMin = source.displayMin;
    displayMax = source.displayMax;
    contrast = source.contrast;
    brightness = source.brightness;
    outputLut = source.outputLut;
    // Whatever its kind, it may have been painted.
    paletteKind = source.paletteKind;
    // Each image owns its palette, so it is copied. An empty shell has none, and then the kind set
    // just before gives a built-in one.
    palette = std::make_unique<TImagePalette>(source.palette ? *source.palette : BuiltInPalette(paletteKind));
    modified = true;
}

// Assignment leaves these out: the image assigned to keeps its own zoom, range mode and survey
// ranges.
void TImage::CopyRanges(const TImage &source)
{
    zoom = source.zoom;
    displayRangeMode = source.displayRangeMode;
    entireImageRange = source.entireImageRange;
    crossHairRange = source.crossHairRange;
    whiteBackground = source.whiteBackground;
}

TImage &TImage::operator=(const TImage &source)
{
    if (this == &source)
        return *this;
    // An empty image takes any array. Otherwise a refused assignment returns before anything else
    // of this image has changed.
    if (!array.count)
        array = source.array;
    else if (!array.AssignValues(source.array))
        return *this;
    // The same number of pixels may have another shape, as 200 × 50 put into 100 × 100. TakeShape
    // below reads the new one from here.
    array.width = source.array.width;
    array.height = source.array.height;

    displayImage = QImage();
    displayArray = TArray();
    lineTrace.reset();
    selected = false;
    CreateInfo("Image");

    CopyState(source);
    origin.header = source.origin.header; // which tells of the values, also where they go into another file
    origin.image = source.origin.image;
    TakeShape();
    bounds = source.bounds;
    // After TakeShape, which may have switched the type because of the new shape.
    displayType = source.displayType;
    kept = source.kept;
    histogram = source.histogram;
    mean = source.mean;
    sigma = source.sigma;
    mSpan = source.mSpan.load();
    UpdateDisplay();
    return *this;
}

TObject *TImage::Clone()
{
    return new TImage(*this);
}

QString TImage::GetInfoText()
{
    return QString("Image: \n%1\nWidth = %2\nHeight = %3")
        .arg(ShownName(*this), QString::number(width), QString::number(height));
}

/// That of the array: width, height, bounds, memory sum.
void TImage::TakeShape()
{
    // Lines that become a picture are shown as one, and the reverse.
    if (width != 0 && displayType == DisplayTypeFor(height, isComplex))
        displayType = DisplayTypeFor(array.height, array.isComplex);
    else if (displayType == kArgand && isComplex && !array.isComplex)
        displayType = kLines;

    // The display type above was judged by the old size and kind, so these may change only from
    // here on. The sum gets just the difference: growing from 4000 to 8000 bytes adds 4000.
    const qint64 bytes = array.DataByteCount();
    imageMemory += bytes - std::exchange(mAccountedBytes, bytes);
    isComplex = array.isComplex;
    if (!isComplex)
        run.reset(); // it is no wave any more
    if (width == array.width && height == array.height)
        return;
    // An image without a size so far gets its first one, which is no change to a window.
    frameChanged = frameChanged || width != 0;
    width = array.width;
    height = array.height;
    bounds = GetDisplayFrame();
}

void TImage::ValuesChanged()
{
    TakeShape();
    array.ResetStatistics();
    mean = sigma = kStatNotComputed;
    // A fresh span is marked as not known, so nothing found on the old values is used.
    mSpan = TSpan();
    modified = true;
    UpdateDisplay();
}

void TImage::ScaleChanged()
{
    ValuesChanged();
    kept = {};
    DropFileColors(*this);
}

void TImage::ContentChanged()
{
    // Includes both narrower calls, so one call is enough after a change.
    ScaleChanged();
    contrast = 1;
    brightness = 0.5f;
}

void TImage::SetRealSpace(bool inRealSpace)
{
    array.BringIntoOrder(!inRealSpace);
    // Values at shown positions stay the same, so statistics are kept.
    mPictureCurrent = false;
}

void TImage::SetDataFromBuffer(const void *buffer, int typeCode, bool columnOrder)
{
    array.SetFromRaw(buffer, typeCode, columnOrder);
    ValuesChanged();
    ComputeModulusStatistics();
}

float TImage::GetModulusAt(int x, int y) const
{
    const float *element = array.ShownPtr(x, y);
    // 3 + 4i gives 5, but a real value keeps its sign: −2 gives −2.
    return isComplex ? std::hypot(element[0], element[1]) : element[0];
}

float TImage::ValueAt(int x, int y) const
{
    return array.ShownPtr(x, y)[0];
}

float TImage::ImagAt(int x, int y) const
{
    return isComplex ? array.ShownPtr(x, y)[1] : 0;
}

float TImage::PhaseAt(int x, int y) const
{
    const float *element = array.ShownPtr(x, y);
    return isComplex ? std::atan2(element[1], element[0]) : 0;
}

float TImage::PixelValue(int x, int y) const
{
    // Position (0, 0) of a transform is its zero frequency here, while ValueAt above finds that in
    // the middle.
    return array.ValueAt(x, y);
}

void TImage::SetPixel(int x, int y, float value)
{
    // An imaginary part stays as it was, and statistics are left to the caller, who ends a series
    // of such writes with ValuesChanged.
    array.PixelPtr(x, y)[0] = value;
}

void TImage::SetPixelValue(int x, int y, std::complex<float> value)
{
    float *const element = array.PixelPtr(x, y);
    element[0] = value.real();
    // A real array has one float per pixel, so a second one would overwrite the neighbour.
    if (isComplex)
        element[1] = value.imag();
}

double TImage::Sum()
{
    mean = array.Mean();
    return mean * width * height;
}

std::complex<double> TImage::ComplexSum() const
{
    // Multiplied as double, since 50000 × 50000 pixels exceed an int.
    return std::complex<double>(array.ComplexMean()) * (double(width) * height);
}

/// The region that a rectangle of pixels is.
static DRect RegionOf(const IRect &rect, const TImage &image)
{
    // Edges become fractions of the image, in the order top, left, bottom, right: columns 50 to
    // 100 of 200 give 0.25 to 0.5. As double they aren't cut to whole numbers.
    const double width = image.width, height = image.height;
    return {rect.top / height, rect.left / width, rect.bottom / height, rect.right / width};
}

double TImage::MaxInRect(const IRect &rect) const
{
    return array.Max(RegionOf(rect, *this));
}

double TImage::MinInRect(const IRect &rect) const
{
    return array.Min(RegionOf(rect, *this));
}

double ImageMeanInRect(const TImage &image, const IRect &rect)
{
    // Unlike Sum, this leaves the stored mean of the image alone.
    return image.array.Mean(RegionOf(rect, image));
}
