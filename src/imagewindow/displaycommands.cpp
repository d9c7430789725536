/*
 * Chooses which part of complex values an image shows and in which palette. Every command has two
 * functions of the view: one makes the choice, the other tells whether it is the current one,
 * which it reads from the image, so nothing has to be remembered here. All of them are templates,
 * so that one body serves every part or palette.
 */
#include "documents/image.h"
#include "frame/commandtables.h"
#include "frame/complexparts.h"
#include "frame/imagecontrolwindow.h"

// How an image is shown. Its values stay.

namespace {

// With the part as a template argument, ShowPart<kShowPhase> is a function of the view alone, as a
// row takes it.
template<int part>
void ShowPart(TView &view)
{
    ShowComplexPart(view.ShownImage(), part);
}

template<int part>
bool ShowsPart(const TView &view)
{
    return view.ShownImage()->complexDisplayMode == part;
}

/// The palettes repaint the image themselves; Image Control shows their colours.
template<void (TImage::*setPalette)()>
void SetPalette(TView &view)
{
    (view.ShownImage()->*setPalette)();
    // Comes last, as the colours to show are those that the call above has just set.
    RefreshImageControl(view.ShownImage());
}

template<int kind>
bool HasPalette(const TView &view)
{
    return view.ShownImage()->paletteKind == kind;
}

} // namespace

TCommandTable DisplayCommands()
{
    // Both functions of a row have to name the same part or palette, or the row would report
    // another choice than the one it makes.
    static const TCommand rows[] = {
        {"displayImageModulus", Code("modu"), kOnePart, ShowPart<kShowModulus>, kOnePart,
         ShowsPart<kShowModulus>},
        {"displayImagePhase", Code("phas"), kOnePart, ShowPart<kShowPhase>, kOnePart, ShowsPart<kShowPhase>},
        {"displayImageModulusSquare", Code("mdsq"), kOnePart, ShowPart<kShowModulusSquared>, kOnePart,
         ShowsPart<kShowModulusSquared>},
        {"displayImageRealPart", Code("real"), kOnePart, ShowPart<kShowReal>, kOnePart, ShowsPart<kShowReal>},
        {"displayImageImaginaryPart", Code("imag"), kOnePart, ShowPart<kShowImaginary>, kOnePart,
         ShowsPart<kShowImaginary>},
        {"doSetGrayScalePalette", Code("gray"), 0, SetPalette<&TImage::ResetGrayPalette>, kNotForCurves,
         HasPalette<kGreyPalette>},
        {"doSetBlackBodyPalette", Code("blbd"), 0, SetPalette<&TImage::SetBlackBodyPalette>, kNotForCurves,
         HasPalette<kBlackBodyPalette>},
        {"doSetRainbowPalette", Code("rnbo"), 0, SetPalette<&TImage::SetRainbowPalette>, kNotForCurves,
         HasPalette<kRainbowPalette>},
    };
    return rows;
}
