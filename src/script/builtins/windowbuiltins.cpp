/*
 * Script commands show images, volumes and stacks, change how they look, and place, resize and
 * close their windows. The handlers reach a window through WindowOf, which goes from the image to
 * its widget and on to the top-level window. Settings such as zoom and display type can be stored
 * in the image, so a script can make them before there is a window. Closing depends on order: the
 * window object is used until FreeClosed gets it, and the image must not be touched once its
 * variable has been emptied.
 */
#include "core/openers.h"
#include "core/report.h"
#include "frame/representationwindow.h"
#include "frame/screen.h"
#include "imagewindow/imagewindow.h"
#include "script/builtins/builtin.h"
#include "script/imagevalues.h"
#include "script/refresh.h"
#include "view3d/renderedwindow.h"

// How images are shown, and the windows that show them.

namespace {

/// The document window that shows the image, or none.
TWindow *WindowOf(const TImage &image)
{
    // The cast also gives null when the top-level window is not a TWindow, so callers must test
    // the result even for an image with a widget. Those that cast further to TImageWindow can skip
    // this test, because qobject_cast passes null through.
    return image.widget ? qobject_cast<TWindow *>(image.widget->Widget()->window()) : nullptr;
}

// --- showing

void ShowImage(TScriptArguments &arguments)
{
    arguments.Expect(1, "Wrong number of arguments to ShowImage(image)");
    const TScriptVariable &value = arguments.InPlace(0);
    // Only a filled stack is shown here. An empty stack variable falls through to the last branch,
    // where ImageInPlace has to deal with it.
    if (value.IsStack() && value.Stack()) {
        value.Stack()->Show();
    } else if (value.IsVolume()) {
        TImage3D &volume = arguments.VolumeInPlace(0);
        volume.Show();
        // The repaint after Show is for a volume whose window was already open, so that it shows
        // the present values.
        RefreshShown(volume);
    } else {
        TImage &image = arguments.ImageInPlace(0, "Argument %s to showimage is not an image");
        image.Show();
        RefreshShown(image);
    }
}

void DisplayAt(TScriptArguments &arguments)
{
    arguments.Expect(3, "Wrong number of arguments to DisplayAt(image,number,number)");
    TImage &image =
        ImageOrThrow(arguments, 0, "Argument %s to DisplayAt is not an image", "%s is not an image");
    // Both coordinates are rounded to whole pixels: 10.6 becomes 11.
    image.ShowAt(arguments.Rounded(1), arguments.Rounded(2));
    RefreshShown(image);
}

void UpdateImage(TScriptArguments &arguments)
{
    arguments.Expect(1, "Wrong number of arguments to UpdateImage(image)");
    TImage &image = ImageOrThrow(arguments, 0, "Argument %s to UpdateImage is not an image");
    // An image that is not shown leaves only a note in the log, and the script goes on.
    if (!image.widget)
        return LogNoWindow(arguments);
    RefreshShown(image);
}

/// A shown image moves into a window of the new kind, with the same tag.
void SetDisplayType(TScriptArguments &arguments)
{
    arguments.Expect(2, "Wrong number of arguments to 'SetDisplayType(image,number)'");
    TImage &image = arguments.ImageInPlace(0, "Argument %s to SetDisplayType is not an image");
    const int wanted = arguments.Int(1);
    // This number gets a note in the log; further down it would be dropped as unknown without a
    // word.
    if (wanted == 2)
        return WriteToLog("The mode RGB is currently unsupported\n");

    static constexpr int kTypes[] = {kPicture, kSurface, kLines, kTable, kArgand, kComplexLines};
    // A line plot of a complex image is a kind of its own, so kLines turns into kComplexLines. The
    // script's number stays in wanted, because the decision below to open a window depends on it.
    const int type = wanted == kLines && image.isComplex ? int(kComplexLines) : wanted;
    const bool isKnown = std::find(std::begin(kTypes), std::end(kTypes), type) != std::end(kTypes);
    const bool needsComplex = type == kArgand || type == kComplexLines;
    // Unknown numbers, and complex plots of an image that is not complex, are ignored without a
    // message.
    if (!isKnown || (needsComplex && !image.isComplex))
        return;

    TWindow *const window = WindowOf(image);
    // A line plot opens a window even for an image that has none. With the other types, an image
    // without a window only has its type stored.
    const bool shows = window || wanted == kLines;
    // Whether the type can be shown matters only if a window is to open now. A missing opener
    // stops the script, while missing OpenGL ends the command quietly; in both cases the image
    // keeps its old type.
    if (shows && !WindowOpenerFor(type))
        ScriptError(QString("The display type %1 is not available in this version").arg(type));
    if (shows && type == kSurface && !HasOpenGL())
        return;
    if (window) {
        // The old window object must outlive ShowAs, because FreeClosed receives it next. This
        // branch returns early, so the direct call of SetDisplayType below is only for images
        // without a document window.
        ShowAs(*window, type);
        return FreeClosed(*window);
    }
    image.SetDisplayType(type);
    if (shows)
        image.Show();
}

void DisplayOnLogScale(TScriptArguments &arguments)
{
    arguments.Expect(2, "Wrong number of arguments to 'displayonlogscale(image,number)'");
    TImage &image = arguments.ImageInPlace(0, "Argument %s to DisplayOnLogScale is not an image");
    // Rounding decides about fractions: 0.4 becomes 0 and turns the log scale off, 0.6 becomes 1
    // and turns it on.
    image.logScale = arguments.Rounded(1) != 0;
    RefreshShown(image);
}

void SetLimits(TScriptArguments &arguments)
{
    arguments.Expect(3, "Wrong number of arguments to 'SetLimits(image,number,number)'");
    TImage &image = arguments.ImageInPlace(0, "Argument %s to SetLimits is not an image");
    image.SetLimits(arguments.Number(1), arguments.Number(2));
    RefreshShown(image);
}

void SetPalette(TScriptArguments &arguments)
{
    arguments.Expect(2, "Wrong number of arguments to 'SetPalette(image,number)'");
    TImage &image = arguments.ImageInPlace(0, "Argument %s to SetPalette is not an image");
    RequireRows(image, "SetPalette");
    // Other numbers match no case, so the palette stays as it is and the image is merely
    // repainted.
    switch (arguments.Int(1)) {
    case 0: image.ResetGrayPalette(); break;
    case 1: image.SetBlackBodyPalette(); break;
    case 2: image.SetRainbowPalette(); break;
    }
    RefreshShown(image);
}

void GetMagnification(TScriptArguments &arguments)
{
    arguments.Expect(1, "Wrong number of arguments to 'getmagnification(image)'");
    TImage &image = arguments.ImageInPlace(0, "Argument %s to GetMagnification is not an image");
    // An image that is not shown answers with the zoom stored for it, if that is above 0: after
    // SetMagnification with 2 it gives 2. Once it has a widget, GetZoom answers, whatever nextZoom
    // holds.
    ScriptResult = image.widget || image.nextZoom <= 0 ? image.GetZoom() : image.nextZoom;
}

void SetMagnification(TScriptArguments &arguments)
{
    arguments.Expect(2, "Wrong number of arguments to 'setmagnification(image,number)'");
    TImage &image = arguments.ImageInPlace(0, "Argument %s to SetMagnification is not an image");
    RequireRows(image, "SetMagnification");
    const float zoom = arguments.Number(1);
    // The negated test refuses NaN as well as 0 and negative numbers, before anything is stored.
    if (!(zoom > 0))
        arguments.WrongType(0, "The magnification of %s must be above 0");
    // The zoom is stored in any case, so that it is there for an image without a window. Only a
    // TImageWindow also changes its zoom at once; in another kind of window the value is just
    // kept.
    image.nextZoom = zoom;
    if (auto *const window = qobject_cast<TImageWindow *>(WindowOf(image)))
        window->ShowAtZoom(zoom);
}

// --- windows; without one there is nothing to do

void GetWindowPosition(TScriptArguments &arguments)
{
    arguments.Expect(3, "Wrong number of arguments to 'getwindowposition(image,number,number)'");
    const TImage &image = arguments.Image(0, "Argument %s to GetWindowPosition is not an image");
    // Without a window both output variables keep the values they had, and nothing is logged.
    if (const TWindow *const window = WindowOf(image)) {
        const QPoint position = window->GetWindowPosition();
        arguments.Output(1) = position.x();
        arguments.Output(2) = position.y();
    }
}

void MoveWindow(TScriptArguments &arguments)
{
    arguments.Expect(3, "Wrong number of arguments to 'setwindowposition(image,number,number)'");
    const TImage &image = arguments.Image(0, "Argument %s to SetWindowPosition is not an image");
    TWindow *const window = WindowOf(image);
    // Unlike the query above, a request to move a window that does not exist is noted in the log.
    if (!window)
        return LogNoWindow(arguments);
    SetWindowPosition(window, {arguments.Rounded(1), arguments.Rounded(2)});
}

void GetWindowSize(TScriptArguments &arguments)
{
    arguments.Expect(3, "Wrong number of arguments to 'getwindowsize(image,number,number)'");
    const TImage &image = arguments.Image(0, "Argument %s to GetWindowSize is not an image");
    if (const TWindow *const window = WindowOf(image)) {
        // In Qt, width() and height() leave out the window frame, whereas the position from
        // GetWindowPosition includes it. Adding the two therefore does not give the outer right or
        // lower edge.
        arguments.Output(1) = window->width();
        arguments.Output(2) = window->height();
    }
}

void SetWindowSize(TScriptArguments &arguments)
{
    arguments.Expect(3, "Wrong number of arguments to 'setwindowsize(image,number,number)'");
    const TImage &image = arguments.Image(0, "Argument %s to SetWindowSize is not an image");
    TWindow *const window = WindowOf(image);
    if (!window)
        return LogNoWindow(arguments);
    // The size is rounded to whole pixels, with the width first, in the same order as
    // GetWindowSize gives it.
    ResizeWindowKeepingOrigin(window, arguments.Rounded(1), arguments.Rounded(2));
}

// --- selections

void GetSelection(TScriptArguments &arguments)
{
    arguments.Expect(5, "Wrong number of arguments to 'getselection(image,number,number,number,number)'");
    const TImage &image = arguments.Image(0, "Argument %s to GetSelection is not an image");
    RequireRows(image, "GetSelection");
    const auto *const window = qobject_cast<TImageWindow *>(WindowOf(image));
    // Null stands for an image without a picture window as well as for a window without a
    // selection. The rectangle is not owned here; its values are copied in the next step.
    const DRect *const selection = window ? window->GetSelectionRect() : nullptr;
    // Without a selection the whole image is given, so a script can use the four numbers without
    // testing the result. For an image 512 wide and 256 high they are 0, 0, 256 and 512, and the
    // result is 0.
    const DRect rect = selection ? *selection : DRect(IRect(0, 0, image.width, image.height));
    // Scripts count top, left, bottom, right, while the rectangle is built as left, top, right,
    // bottom. SetSelection makes the same exchange in the other direction.
    arguments.Output(1) = rect.top;
    arguments.Output(2) = rect.left;
    arguments.Output(3) = rect.bottom;
    arguments.Output(4) = rect.right;
    ScriptResult = selection != nullptr;
}

void SetSelection(TScriptArguments &arguments)
{
    arguments.Expect(5, "Wrong number of arguments to 'setselection(image,number,number,number,number)'");
    const TImage &image = arguments.Image(0, "Argument %s to SetSelection is not an image");
    RequireRows(image, "SetSelection");
    auto *const window = qobject_cast<TImageWindow *>(WindowOf(image));
    // A missing picture window is an error here, whereas ExpandSelection only logs it. WrongType
    // must not return, since the window is used below.
    if (!window)
        arguments.WrongType(0, "SetSelection: The Image %s is not displayed");
    // The rectangle is cut to the image before it is tested. In an image of 100 by 100, top -5,
    // left 10, bottom 200 and right 50 become 0, 10, 100 and 50.
    const int top = std::max(arguments.Rounded(1), 0), left = std::max(arguments.Rounded(2), 0);
    const int bottom = std::min(arguments.Rounded(3), image.height), right = std::min(arguments.Rounded(4), image.width);
    // Bottom and right are exclusive, so equal edges hold no pixel. This also catches a rectangle
    // wholly outside: top 120 in an image 100 high meets a bottom of at most 100.
    if (top >= bottom || left >= right)
        throw TScriptException{"There are no pixels in this part of the image"};
    window->SetSelectionRect({left, top, right, bottom});
}

void ExpandSelection(TScriptArguments &arguments)
{
    arguments.Expect(1, "Wrong number of arguments to 'expandselection(image)'");
    const TImage &image = arguments.Image(0, "Argument %s to ExpandSelection is not an image");
    auto *const window = qobject_cast<TImageWindow *>(WindowOf(image));
    if (!window)
        return LogNoWindow(arguments);
    // The edges are exclusive, so width and height themselves reach the last column and row.
    window->SetSelectionRect({0, 0, image.width, image.height});
}

// --- closing

/// An image, volume or stack.
TScriptVariable &DocumentInPlace(TScriptArguments &arguments, const char *wrongType)
{
    // Only the type is checked, so the variable may still be empty. Callers get the variable
    // rather than the image because they reset it after closing.
    TScriptVariable &variable = arguments.InPlace(0);
    if (!variable.IsImage() && !variable.IsVolume() && !variable.IsStack())
        arguments.WrongType(0, wrongType);
    return variable;
}

/// Unless the user keeps the window open, the variable forgets the image with it.
void CloseImage(TScriptArguments &arguments)
{
    arguments.Expect(1, "Wrong number of arguments to CloseImage(Image)");
    TScriptVariable &variable = DocumentInPlace(arguments, "Argument %s to CloseImage is not an image");
    const TImage *const image = ShownImage(variable);
    TWindow *const window = image ? WindowOf(*image) : nullptr;
    // A document without a window is left alone, and its variable keeps it. DeleteImage, in
    // contrast, empties the variable even then.
    if (!window)
        return;
    window->doCommandClose();
    // The user may have refused to close, and then the image still has its widget and the variable
    // must keep it. The image is looked up again after the command, and the test must come before
    // InitVariable, which empties the variable but leaves it its own type.
    if (!ShownImage(variable)->widget)
        InitVariable(variable, OwnType(variable));
    // This comes last because the window object is needed until here. It is called even when the
    // user kept the window open.
    FreeClosed(*window);
}

void DeleteImage(TScriptArguments &arguments)
{
    arguments.Expect(1, 2, "Wrong number of arguments to DeleteImage(Image [,number askToSave = 0 (false)])");
    TScriptVariable &variable = DocumentInPlace(arguments, "Argument %s to DeleteImage is not an image");
    if (TImage *const image = ShownImage(variable); image && image->widget) {
        // The modified mark is overwritten to steer the question about saving. By default it is
        // cleared, so that closing does not ask; with exactly 1 it is set, even if the image has
        // not changed.
        image->SetModified(arguments.Number(1, 0) == 1);
        if (TWindow *const window = WindowOf(*image)) {
            window->close();
            FreeClosed(*window);
        }
    }
    // The variable is emptied whether or not there was a window, and without checking that it
    // really closed. It has to come after the block above, which still uses the image through the
    // variable.
    InitVariable(variable, OwnType(variable));
}

// Show and Display, GetZoom, SetZoom and Delete are aliases that share a handler with a longer
// name. Since the handler's messages are fixed, a wrong count in setzoom is reported as one in
// setmagnification.
const TScriptBuiltin kBuiltins[] = {
    {"showimage", 1, ShowImage, "void ShowImage(image source)\n\tShows an image, volume or stack"},
    {"show", 1, ShowImage, "void Show(image source)\n\tShows an image or volume"},
    {"display", 1, ShowImage, "void Display(image source)\n\tShows an image or volume"},
    {"displayat", 3, DisplayAt,
     "void DisplayAt(image source, number x, number y)\n"
     "\tShows an image at a place of the screen, in pixels from its left and upper edge"},
    {"updateimage", 1, UpdateImage,
     "void UpdateImage(image source)\n\tRepaints an image after its pixels have changed"},
    {"setdisplaytype", 2, SetDisplayType,
     "void SetDisplayType(image source, number type)\n"
     "\tShows an image as 1 picture, 3 surface, 4 line plot, 5 table, 6 or 7 complex plot"},
    {"displayonlogscale", 2, DisplayOnLogScale,
     "void DisplayOnLogScale(image source, bool logarithmic)\n\tShows the logarithm of an image"},
    {"setlimits", 3, SetLimits,
     "void SetLimits(image source, number black, number white)\n"
     "\tSets the values that are shown black and white"},
    {"setpalette", 2, SetPalette,
     "void SetPalette(image source, number palette)\n"
     "\tShows an image in 0 grey, 1 black body or 2 rainbow colors"},
    {"getmagnification", 1, GetMagnification,
     "number GetMagnification(image source)\n\tMagnification of an image on the screen"},
    {"getzoom", 1, GetMagnification,
     "number GetZoom(image source)\n\tMagnification of an image on the screen"},
    {"setmagnification", 2, SetMagnification,
     "void SetMagnification(image source, number zoom)\n"
     "\tSets how large a pixel of an image is on the screen: 2 doubles it"},
    {"setzoom", 2, SetMagnification,
     "void SetZoom(image source, number zoom)\n"
     "\tAs SetMagnification"},
    {"getwindowposition", 3, GetWindowPosition,
     "void GetWindowPosition(image source, number x, number y)\n"
     "\tGives the left upper corner of a window, with its frame, in two variables"},
    {"setwindowposition", 3, MoveWindow,
     "void SetWindowPosition(image source, number x, number y)\n"
     "\tMoves a window: its left upper corner, with its frame, comes to (x, y)"},
    {"getwindowsize", 3, GetWindowSize,
     "void GetWindowSize(image source, number width, number height)\n"
     "\tGives the size of a window in two variables"},
    {"setwindowsize", 3, SetWindowSize,
     "void SetWindowSize(image source, number width, number height)\n\tSets the size of a window"},
    {"getselection", 5, GetSelection,
     "number GetSelection(image source, number top, number left, number bottom, number right)\n"
     "\tGives the selection in four variables; 0 when there is none"},
    {"setselection", 5, SetSelection,
     "void SetSelection(image source, number top, number left, number bottom, number right)\n"
     "\tSelects a rectangle, which ends before the row bottom and the column right"},
    {"expandselection", 1, ExpandSelection, "void ExpandSelection(image source)\n\tSelects the whole image"},
    {"closeimage", 1, CloseImage,
     "void CloseImage(image source)\n"
     "\tCloses the window of an image, volume or stack and empties the variable. Asks first when\n"
     "\tit has changed; Delete does not"},
    {"deleteimage", 2, DeleteImage,
     "void DeleteImage(image source [, bool askToSave = 0])\n"
     "\tCloses the window of an image, volume or stack and forgets it"},
    {"delete", 2, DeleteImage,
     "void Delete(image source [, bool askToSave = 0])\n"
     "\tCloses the window of an image, volume or stack and forgets it"},
};

} // namespace

std::span<const TScriptBuiltin> WindowBuiltins()
{
    return kBuiltins;
}
