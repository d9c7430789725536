#include "documents/image.h"
#include "documents/shownpart.h"

// Each leaves the image as it was when the array, for want of memory, could not
// change its kind.

void TImage::FFT()
{
    const bool isReal = InRealSpace() && !isComplex;
    array.FFT();
    if (!array.isComplex)
        return;
    returnsToReal = isReal;
    ShowAsTransform(*this);
    axisAngle = 180 - axisAngle;
    ContentChanged();
    ToggleReciprocalUnits();
}

void TImage::IFFT(bool keepComplex)
{
    array.IFFT(keepComplex, true);
    if (array.isComplex != keepComplex)
        return;
    logScale.reset();
    complexDisplayMode = kShowModulus;
    axisAngle = 180 - axisAngle;
    ContentChanged();
    ToggleReciprocalUnits();
}

void TImage::MakeComplex()
{
    array.ToComplex();
    ContentChanged();
}

void TImage::Conjugate()
{
    array.Conjugate();
    ValuesChanged();
}

void TImage::KeepPart(void (TArray::*convert)(bool), bool flag)
{
    const bool wasComplex = array.isComplex;
    if (returnsToReal && InRealSpace()) // values that an inverse transform made real have parts as before it
        array.ToComplex();
    (array.*convert)(flag);
    if (array.isComplex)
        return;
    returnsToReal |= wasComplex && InRealSpace(); // parts of a transform return to what it returns to
    complexDisplayMode = kShowModulus;
    ContentChanged();
}

void TImage::Real(bool quadrantsBack)
{
    KeepPart(&TArray::ToRealPartUnshifted, quadrantsBack);
}

void TImage::Imaginary(bool quadrantsBack)
{
    KeepPart(&TArray::ToImaginary, quadrantsBack);
}

void TImage::Modulus()
{
    KeepPart(&TArray::ToModulus, false);
}

void TImage::Intensity()
{
    KeepPart(&TArray::ToIntensity, false);
}

void TImage::Phase(bool fullCircle)
{
    logScale.reset();
    KeepPart(&TArray::ToPhaseAngle, fullCircle);
}
