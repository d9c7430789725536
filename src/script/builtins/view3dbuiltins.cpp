/*
 * Two script commands open 3D views, one of an image and one of a volume. Each handler checks its
 * arguments and throws on unsuitable ones before it shows anything. The table at the end ties the
 * lower-case command names to the handlers, and View3DBuiltins hands it out.
 */
#include "script/builtins/builtin.h"
#include "view3d/surfacedisplaywindow.h"

// Images and volumes in three dimensions.

namespace {

void Surface(TScriptArguments &arguments)
{
    constexpr const char *kNoImage = "Argument %s to Surface is not a real image";
    arguments.Expect(1, "Wrong number of arguments to Surface(Image)");
    const TImage &image = ImageOrThrow(arguments, 0, kNoImage);
    if (image.isComplex)
        arguments.WrongType(0, kNoImage);
    if (image.height == 1)
        throw TScriptException{"Surface is not implemented on a 1D image"};
    // The surface is shown from a copy, so the script's own image keeps its display type and
    // window.
    const auto copy = TRef<TImage>::Adopt(new TImage(image));
    copy->SetName(image.name);
    copy->SetDisplayType(kSurface);
    copy->Show();
}

void IsoSurface(TScriptArguments &arguments)
{
    arguments.Expect(2, 5, "Wrong number of arguments to IsoSurface(Image3D,number)");
    // A variable of the right type that holds no volume gets its own message here.
    if (arguments[0].IsVolume() && !arguments[0].Volume())
        throw TScriptException{arguments.WithName(0, "The Image3D %s does not exist")};
    const TImage3D &volume = arguments.Volume(0, "Argument %s to IsoSurface is not a real image3D");
    if (volume.nz == 1)
        throw TScriptException{"IsoSurface is not implemented on a 2D image"};
    const float value = arguments.Number(1), opacity = arguments.Number(3, 1);
    const bool isOneColor = arguments.Flag(2);
    // Without OpenGL the command ends silently, but bad arguments have thrown by then.
    if (HasOpenGL(TDrawnBy::kTavro))
        ShowSurfaceAt(volume, value, isOneColor, opacity);
}

const TScriptBuiltin kBuiltins[] = {
    {"surface", 1, Surface, "void Surface(image source)\n\tShows an image as a surface"},
    {"isosurface", 5, IsoSurface,
     "void IsoSurface(image3d source, number value [, bool oneColor = 0 [, number opacity = 1]])\n"
     "\tShows where a volume has a value, in one color or with one for each direction"},
};

} // namespace

std::span<const TScriptBuiltin> View3DBuiltins()
{
    return kBuiltins;
}
