/*
 * Checks the settings of a new image, allocates it and fills its pixels in one of four ways.
 * FindFault runs first, and the fill functions depend on it: a grid spacing of 0 would keep
 * FillGrid from ever advancing, and a sigma of 0 would make FillGaussian divide by zero. The fill
 * function is then picked from a table by its kind, and its name becomes that of the image.
 */
#include "imagewindow/newimage.h"

#include "core/programstate.h"
#include "core/random.h"
#include "core/report.h"
#include "documents/image.h"

#include <algorithm>
#include <cmath>

namespace {

/// What is wrong with the settings; empty when nothing is.
QString FindFault(const TNewImageSettings &settings)
{
    if (settings.width < 1 || settings.height < 1)
        return "An image has at least one pixel in each direction.";
    // In 64 bits, as int could overflow: 1000 × 1000 complex pixels take 8,000,000 bytes, and the
    // dialog's largest sides, 10^9 each, give 8 · 10^18, which still fits.
    const quint64 bytes = quint64(settings.width) * quint64(settings.height) * (settings.isComplex ? 8 : 4);
    if (bytes > PhysicalMemorySize)
        return "An image of this size does not fit into memory.";
    if (settings.fillKind == kGridFill && (settings.gridSpacingX < 1 || settings.gridSpacingY < 1))
        return "The points of a grid are at least one pixel apart.";
    // Written as a negation, so that NaN is refused too.
    if (settings.fillKind == kGaussianFill && !(settings.gaussianSigma > 0))
        return "The width of a Gaussian is above 0.";
    return {};
}

// Each fills the pixels of an image whose values are 0 so far; a pixel has one float
// or two.

void FillConstant(float *pixels, const TNewImageSettings &settings)
{
    const qint64 count = qint64(settings.width) * settings.height;
    if (!settings.isComplex) {
        std::fill_n(pixels, count, settings.realValue);
        return;
    }
    for (qint64 i = 0; i < count; ++i) {
        pixels[2 * i] = settings.realValue;
        pixels[2 * i + 1] = settings.imaginaryValue;
    }
}

void FillGaussian(float *pixels, const TNewImageSettings &settings)
{
    // For complex pixels this skips the imaginary parts, which stay 0.
    const int step = settings.isComplex ? 2 : 1;
    const float square = settings.gaussianSigma * settings.gaussianSigma;
    for (int row = 0; row < settings.height; ++row) {
        const float y = float(row - settings.height / 2);
        for (int column = 0; column < settings.width; ++column, pixels += step) {
            const float x = float(column - settings.width / 2), distance = x * x + y * y;
            // Reaches 5 sigma from the centre; beyond that the value would be below 1.4e-11 of the
            // height. With sigma 5 the limit is 625, or 25 pixels.
            if (distance <= 25 * square)
                *pixels = settings.gaussianHeight * std::exp(-distance / square);
        }
    }
}

void FillGrid(float *pixels, const TNewImageSettings &settings)
{
    const int step = settings.isComplex ? 2 : 1;
    // The counters have 64 bits, so a large spacing cannot overflow them. With width 512 and
    // spacing 10, columns 0, 10 and so on to 510 are set; row 10, column 20 is pixel 5140.
    for (qint64 row = 0; row < settings.height; row += settings.gridSpacingY)
        for (qint64 column = 0; column < settings.width; column += settings.gridSpacingX)
            pixels[(row * settings.width + column) * step] = 1;
}

void FillRandom(float *pixels, const TNewImageSettings &settings)
{
    SeedRandom();
    // A complex image gets random imaginary parts too.
    const qint64 floats = qint64(settings.width) * settings.height * (settings.isComplex ? 2 : 1);
    std::generate_n(pixels, floats, [] { return float(UniformDeviate()); });
}

// In the order of TFillKind, whose values begin at 1.
const struct {
    const char *name;
    void (*fill)(float *pixels, const TNewImageSettings &settings);
} kFills[] = {
    {"Constant", FillConstant},
    {"Gaussian", FillGaussian},
    {"Grid", FillGrid},
    {"Random", FillRandom},
};

} // namespace

TRef<TImage> MakeNewImage(const TNewImageSettings &settings)
{
    if (const QString fault = FindFault(settings); !fault.isEmpty()) {
        ShowMessage(fault);
        return nullptr;
    }
    const int typeCode = settings.isComplex ? kComplex64 : kFloat32;
    auto image = TRef<TImage>::Adopt(new TImage(settings.width, settings.height, nullptr, 90, typeCode));
    float *const pixels = image->array.Write();
    if (!pixels)
        return nullptr; // the array has said why
    // A kind out of range becomes the nearest one: 0 is filled as a constant, 9 at random.
    const auto &[name, fill] = kFills[std::clamp(settings.fillKind, 1, 4) - 1];
    fill(pixels, settings);
    image->ContentChanged();
    image->SetName(name);
    return image;
}
