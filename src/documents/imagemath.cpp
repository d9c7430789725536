#include "core/numbers.h"
#include "core/pixelloops.h"
#include "documents/image.h"

#include <algorithm>
#include <cmath>

// The functions of TArray on the pixels of an image, which then shows another
// quantity.

#define TAVRO_IMAGE_FUNCTIONS(F)                                                               \
    F(Abs) F(Exp) F(Log10) F(Log2) F(Pow10) F(Pow2) F(Square) F(Sqrt)                            \
    F(Acos) F(Acosh) F(Asin) F(Asinh) F(Atan) F(Atanh) F(Cos) F(Cosh) F(Sin) F(Sinh) F(Tan) F(Tanh) \
    F(LogPolar) F(LogRect) F(Polar) F(Rect)
#define TAVRO_DEFINE(Name)                                                                     \
    void TImage::Name()                                                                        \
    {                                                                                          \
        array.Name();                                                                          \
        ContentChanged();                                                                      \
    }
TAVRO_IMAGE_FUNCTIONS(TAVRO_DEFINE)
#undef TAVRO_DEFINE
#undef TAVRO_IMAGE_FUNCTIONS

float TImage::Log()
{
    const float raise = array.Log();
    ContentChanged();
    return raise;
}

void TImage::Pow(float exponent)
{
    array.Pow(exponent);
    ContentChanged();
}

void TImage::Ceiling(float max)
{
    array.ClipModulusAbove(max);
    ContentChanged();
}

void TImage::Floor(float min)
{
    array.ClipModulusBelow(min);
    ContentChanged();
}

void TImage::Clip(float min, float max)
{
    array.ClipModulus(min, max);
    ContentChanged();
}

void TImage::Atan2()
{
    returnsToReal |= array.isComplex && InRealSpace();
    array.ToPhase();
    logScale.reset();
    ContentChanged();
}

// The next three act on real data only; the image shows the same quantity as
// before.

/// Every value through a function, as floats: most integers of a float's range
/// fit no int.
template<typename TFunction>
static void ChangeReals(TImage &image, TFunction function, void (TImage::*changed)() = &TImage::ValuesChanged)
{
    if (image.isComplex)
        return;
    float *const values = image.array.Write();
    ForEachElement(image.array.count, [=](qint64 i) { values[i] = function(values[i]); });
    (image.*changed)();
}

void TImage::Round()
{
    ChangeReals(*this, [](float value) { return std::round(value); });
}

void TImage::Truncate()
{
    ChangeReals(*this, [](float value) { return std::trunc(value); });
}

void TImage::Factorial()
{
    ChangeReals(*this, [](float value) { return float(::Factorial(RoundToInt(value))); },
                &TImage::ScaleChanged);
}
