#include "documents/image.h"
#include "documents/imagestack.h"

// A new palette reaches the picture through its colours; no pixel changes.

namespace {

/// The image, and with it all others of its stack.
template<typename TAction>
void ForEachOfStack(TImage &image, TAction action)
{
    action(image);
    const TImageStack *const stack = StackOf(image);
    if (!stack)
        return;
    for (TObject *other : *stack) {
        if (other != &image)
            action(static_cast<TImage &>(*other));
    }
}

void ApplyBuiltInPalette(TImage &image, int kind)
{
    ForEachOfStack(image, [kind](TImage &member) {
        member.paletteKind = kind;
        member.SetPalette(BuiltInPalette(kind));
    });
}

} // namespace

void TImage::ResetGrayPalette()
{
    ApplyBuiltInPalette(*this, kGreyPalette);
}

void TImage::SetBlackBodyPalette()
{
    ApplyBuiltInPalette(*this, kBlackBodyPalette);
}

void TImage::SetRainbowPalette()
{
    ApplyBuiltInPalette(*this, kRainbowPalette);
}

void TImage::ReapplyPalette()
{
    if (paletteKind != kIndexedPalette)
        ApplyBuiltInPalette(*this, paletteKind);
}

void TImage::ApplyColorTable(const RGBColor16 *entries, int count)
{
    SetPalette(TImagePalette(entries, count));
}

void TImage::SetColorTable(const QVector<QRgb> &colours)
{
    SetPalette(TImagePalette(colours));
}

void TImage::SetPalette(const TImagePalette &newPalette)
{
    palette = std::make_unique<TImagePalette>(newPalette);
    mInverted = false;
    ColourPicture();
    Update();
}

void TImage::InvertPalette()
{
    ForEachOfStack(*this, [](TImage &member) { member.InvertPictureColors(); });
}

void TImage::InvertPictureColors()
{
    mInverted = !mInverted;
    ColourPicture();
}

/// Contrast, brightness and palette, seen from the positions in the display range
/// that the picture holds.
void TImage::ColourPicture()
{
    // A graph that was copied to the clipboard has a picture in plain colours.
    if (displayImage.format() != QImage::Format_Indexed8)
        return;
    if (!palette)
        palette = std::make_unique<TImagePalette>(BuiltInPalette(kGreyPalette));
    QVector<QRgb> colours(256, qRgb(0, 0, 0));
    for (int i = 0; i < 256; ++i) {
        if (outputLut[i] < palette->count)
            colours[i] = palette->colours[outputLut[i]];
        if (mInverted)
            colours[i] ^= 0x00ffffff;
    }
    displayImage.setColorTable(colours);
}
