/*
 * Gives a script the members that it can call on a stack of images, as a table of names, codes,
 * help lines, functions and rules. Most rows wrap an operation on one image in OnAll, which reads
 * the arguments once and has RunOnStack apply the result. Functions for a single image find it
 * with ImageAt and pass CheckInMemory before they change it. Finish takes the rules of a row and
 * brings the window, the drawn objects and the log up to date. Rows without a function carry the
 * code of a row that has one, as cosinemask does that of applycosinemask.
 */
#include "core/host.h"
#include "documents/imagefunctions.h"
#include "fileformats/imagesave.h"
#include "imagewindow/imagewindow.h"
#include "processing/filters.h"
#include "processing/geometry.h"
#include "reconstruction/shifts.h"
#include "reconstruction/stackalignment.h"
#include "script/evaluator.h"
#include "script/imageoperations.h"
#include "script/imagevalues.h"
#include "script/members.h"
#include "script/refresh.h"
#include "volumes/stackmaps.h"

#include <QElapsedTimer>

#include <algorithm>
#include <atomic>

namespace {

/// Flags of the members.
enum TRule {
    // Each rule is a bit of its own, as rows join them with |: kRefresh | kMoves is 5. kMoves has
    // an effect only beside kRefresh, since Finish tests it inside that branch.
    kRefresh = 1,  ///< the window of the stack follows
    kSaysIdle = 2, ///< the log tells the end
    kMoves = 4,    ///< pixels get other places
};

// ---- operations of images

/// The text that names the file of results, as a template argument.
template<size_t size>
struct TLabel {
    // The size comes from the literal, its closing zero included: "sin" gives a text of 4. The
    // characters are copied because a pointer to a literal can't be a template argument, while a
    // type with a public array can.
    constexpr TLabel(const char (&source)[size]) { std::copy_n(source, size, text); }
    char text[size];
};

/// Changes all images in the same way; those of a stack on disk go into a new file.
template<TLabel label, auto operation>
void OnAll(TImageStack &stack, TScriptArguments &arguments)
{
    // ReadOperation runs first and once, so arguments that fail stop the member before an image
    // has changed. The images then share the function that it gives.
    RunOnStack(stack, label.text, ReadOperation<operation>(arguments));
}

// Fits a member that takes a flag, such as TImage::Real, to OnAll, whose operations get nothing
// but the image. The flag is fixed at false.
template<void (TImage::*part)(bool)>
void Part(TImage &image)
{
    (image.*part)(false);
}

// Kinds 0 and 1 serve the cosine and the Hanning rows and get 0 for radius and edge. Kind 2, the
// disc, has its own reader in CircularMask because it needs both numbers.
template<int kind>
void Mask(TImage &image)
{
    image.Mask(kind, 0, 0);
}

/// Each image is raised as far as it needs. Workers can't tell it.
template<TLabel label, int added>
void Logarithm(TImageStack &stack, TScriptArguments &)
{
    // The greatest raise so far, shared by the workers. It starts at 0, which LogRaise passes over
    // in silence. The lambda holds a reference to it, so this relies on RunOnStack coming back
    // only when the last image is done.
    std::atomic<float> most = 0;
    RunOnStack(stack, label.text, [&most](TImage &image) {
        // Added before the logarithm, so that log1 gives ln(v + 1): a pixel of 0 becomes ln 1 = 0
        // if nothing is raised. The raise is measured on the sums.
        image += added;
        const float raise = image.Log();
        // Keeps the maximum without a lock. A failed exchange loads the present value into known,
        // and the test runs again. With most at 0.5, a worker with 2 that is overtaken by one with
        // 3 fails, reads 3 and stops. A spurious failure just makes another round.
        for (float known = most; known < raise && !most.compare_exchange_weak(known, raise);) {
        }
    });
    // One line for the whole stack: raises of 0, 0.5 and 3 are told as "by up to 3".
    LogRaise(most, "by up to");
}

/// Without a difference in focus, what older scripts give besides has no effect.
void Align(TImageStack &stack, TScriptArguments &arguments)
{
    AlignStack(stack, arguments.Int(0, kCrossCorrelation), arguments.Number(1, 0.65f));
}

TImageOperation CircularMask(TScriptArguments &arguments)
{
    arguments.Expect(1, 10,
                     "ImageStack function ApplyCircularMask(number radius ,number edgeWidth=0) must have at least "
                     "one argument");
    return [radius = arguments.Int(0), edge = arguments.Int(1, 0)](TImage &image) { image.Mask(2, radius, edge); };
}

/// Keeps the frequencies between two limits.
TImageOperation BandPass(TScriptArguments &arguments)
{
    arguments.Expect(2, 10,
                     "ImageStack function ApplyAnnularMask(number minFrquencyCutoff ,number maxFrquencyCutoff "
                     "[ ,bool keepMean=1]) must have at least two arguments");
    return [low = arguments.Number(0), high = arguments.Number(1), keepsMean = arguments.Flag(2, true)](TImage &image) {
        AnnularLowHighPassFilter(image, low, high, keepsMean);
    };
}

TImageOperation ScaleBy(TScriptArguments &arguments)
{
    arguments.Expect(1, 2, "Wrong number of arguments to 'Scale(number percX, number percY)'");
    // One number scales both directions alike: scale(50) is scale(50, 50).
    const float x = arguments.Number(0), y = arguments.Number(1, x);
    return [=](TImage &image) { Scale(image, x, y); };
}

void Repeat(TImageStack &stack, TScriptArguments &arguments)
{
    arguments.Expect(2, "Wrong number of arguments to 'Repeat(number x, number y)'");
    const int nx = arguments.Int(0), ny = arguments.Int(1);
    if (stack.Count() == 0)
        return;
    // Checked before any work starts. The products are made in 64 bits, as 50000 pixels times
    // 50000 is 2.5 billion and no longer fits an int. A stack in memory counts with all its
    // images, one on disk as a single image because its results go into a file.
    CheckNewSize(qint64(stack.width) * nx, qint64(stack.height) * ny, stack.fileBacked ? 1 : stack.Count());
    RunOnStack(stack, "Repeat", [=](TImage &image) { image.Repeat(nx, ny); });
}

/// The member of images gives −v.
void Invert(TImageStack &stack, TScriptArguments &)
{
    RunOnStack(stack, "Inverse", [](TImage &image) { Inverse(image); });
    // Told because the same name does something else for an image: 2 becomes 0.5 here and -2
    // there.
    LogForLine("invert has made 1/v of each value v of a stack", ": that of an image makes -v");
}

// Keeps names such as sort callable: a script that uses them gets a line in the log instead of a
// failure. Arguments are ignored.
void Nothing(TImageStack &, TScriptArguments &)
{
    WriteToLog("This function does not change image stacks\n");
}

/// The image at a position that the script gives, or a failure with the text.
TStackImage &ImageAt(TImageStack &stack, TScriptArguments &arguments, int i, const char *text)
{
    // The number is compared before it is turned into an int, so -0.5 can't pass as position 0 and
    // a huge number is never converted. Positions end at Count() - 1: in a stack of 3 images, 2 is
    // accepted and 3 fails.
    const bool exists = arguments[i].IsNumber() && arguments.Number(i) >= 0 && arguments.Number(i) < stack.Count();
    TStackImage *const image = exists ? stack.GetImage(arguments.Int(i)) : nullptr;
    if (!image)
        throw TScriptException{text};
    return *image;
}

/// A stack on disk has no place for single images that change, come or go.
void CheckInMemory(const TImageStack &stack)
{
    // Callers run this before they touch an image or the list, so a refused call leaves the stack
    // as it was.
    if (stack.fileBacked)
        throw TScriptException{"The images of a stack on disk can only be changed all together"};
}

// ---- transforms

void ChangeImage(TImageStack &stack, TStackImage &image, void (*operation)(TImage &))
{
    // Stands before the operation, so a refused image stays unchanged. The operation is a plain
    // function pointer, so of lambdas only those without captures fit.
    CheckInMemory(stack);
    operation(image);
}

// fft hands the stack to RunOnStack, while sfft takes images in memory one after the other. With a
// position, both transform that image alone and log no time.
template<bool concurrent>
void Transform(TImageStack &stack, TScriptArguments &arguments)
{
    static const char *const text = "ImageStack function FFT must be called with a number for an existing image";
    const auto transform = [](TImage &image) { image.FFT(); };
    if (arguments.Count() > 0)
        return ChangeImage(stack, ImageAt(stack, arguments, 0, text), transform);
    QElapsedTimer time;
    time.start();
    // A stack on disk goes this way for sfft as well, since ChangeImage would refuse its images.
    if (concurrent || stack.fileBacked) {
        RunOnStack(stack, "FFT", transform);
    } else {
        ChangeAsAWhole(stack, [&] {
            for (int i = 0; i < stack.Count(); ++i)
                ChangeImage(stack, *stack.GetImage(i), transform);
        });
    }
    WriteToLog(QString("Nano-seconds %1 : %2\n").arg(concurrent ? "Concurrent" : "Non-concurrent").arg(time.nsecsElapsed()));
}

void InverseTransform(TImageStack &stack, TScriptArguments &arguments)
{
    static const char *const text = "ImageStack function IFFT must be called with a number for an existing image";
    // The two ways differ: all images get IFFT(false), a single one goes through TransformBack. A
    // change to one of them doesn't reach the other.
    if (arguments.Count() == 0) {
        RunOnStack(stack, "IFFT", [](TImage &image) { image.IFFT(false); });
        return;
    }
    ChangeImage(stack, ImageAt(stack, arguments, 0, text),
                TransformBack);
}

/// Of all images, or of the one at a position. For those of images the number is a strength.
void FilterNoise(TImageStack &stack, TScriptArguments &arguments)
{
    // The strength is 1 on both ways. The argument picks an image, so wf(3) filters the one at
    // position 3 with strength 1.
    const auto filter = [](TImage &image) { WienerFilter(image, 1); };
    if (arguments.Count() > 0) {
        TStackImage &image = ImageAt(
            stack, arguments, 0, "ImageStack function WF must be called with a number for an existing image");
        ChangeImage(stack, image, filter);
        // The hint repeats the script's own number: after wf(3) it names wienerfilter(3), which
        // reads the 3 as a strength. Returning here leaves out "Idle".
        return LogForLine("wf has filtered a single image",
                          QString(": wienerfilter(%1) filters all").arg(NumberText(arguments[0])));
    }
    RunOnStack(stack, "WienerFilter", filter);
    // Written here, as the row has no kSaysIdle: that rule would also announce the end for a
    // single image.
    PrintToLog("Idle");
}

// ---- images of the stack

void GetImage(TImageStack &stack, TScriptArguments &arguments)
{
    const TImage &image = ImageAt(stack, arguments, 0, "Invalid number for the image to retrieve");
    // A new TImage made from the stack's image, without what TStackImage adds, so the script holds
    // an object that isn't an item of the stack.
    ScriptResult = TRef<TImage>::Adopt(new TImage(image));
}

void AddImage(TImageStack &stack, TScriptArguments &arguments)
{
    static const char *const text = "ImageStack function AddImage must be called with an existing image";
    const TImage &image = arguments.Image(0, text, text);
    CheckInMemory(stack);
    // The stack gets a copy, and the script keeps its own image. No size is compared here;
    // CheckImages refuses a stack of mixed sizes when it is saved as MRC or as a movie.
    stack.AppendImage(new TStackImage(image, &stack));
}

/// By its position, or the image itself, as a script has it from a window.
void DeleteImage(TImageStack &stack, TScriptArguments &arguments)
{
    CheckInMemory(stack);
    // The image itself is needed here, not a copy, because its address is what Remove gets.
    TImage *const image = arguments.InPlace(0).Image();
    // An image of another stack, or of none, isn't removed. It falls through to ImageAt, which
    // accepts only numbers and fails with the text.
    if (image && StackOf(*image) == &stack)
        return stack.Remove(image);
    stack.Remove(&ImageAt(stack, arguments, 0,
                          "ImageStack function DeleteImage must be called with an existing image or a number for an "
                          "existing image"));
}

void SetImage(TImageStack &stack, TScriptArguments &arguments)
{
    // Without an image as the first argument the call ends quietly, before the position is looked
    // at.
    if (!arguments[0].IsImage())
        return;
    // Position, source and kind of stack are checked before the first change, so a call that fails
    // on them leaves the old image whole.
    TStackImage &image = ImageAt(stack, arguments, 1, "Image Position outside the range of images in the stack");
    const TImage &source = arguments.Image(0);
    CheckInMemory(stack);
    image.array = TArray(); // the new one may have another size
    image = source;
    // The size of the stack is that of its oldest item, so it follows when that one is replaced:
    // 256 x 256 in place of 512 x 512 sets width and height to 256. The other images keep their
    // sizes.
    if (&image == stack.OldestItem()) {
        stack.width = image.width;
        stack.height = image.height;
    }
    RefreshShown(image);
}

void SetName(TImageStack &stack, TScriptArguments &arguments)
{
    arguments.Expect(1, "ImageStack function SetName must be called with a name");
    stack.SetName(arguments.Text(0));
    arguments.owner->isNamed = true;
}

void SetSurveyMode(TImageStack &stack, TScriptArguments &arguments)
{
    const int mode = arguments.Int(0);
    stack.displayRangeMode = mode;
    for (TObject *object : stack) {
        // The list is walked as plain TObject pointers. The cast isn't checked and relies on every
        // item being a TStackImage, as those that AddImage appends are.
        auto *const image = static_cast<TStackImage *>(object);
        image->ChooseSurvey(mode);
        // Comes after ChooseSurvey, so that the display is made with the new mode. The row has no
        // kRefresh, so Finish won't call Show for it.
        image->UpdateDisplay();
    }
}

// ---- saving

void CheckImages(const TImageStack &stack, bool ofOneSize)
{
    // Tested first, so that an empty stack is named as such. One size is asked for by Save and
    // SaveMovie, where all images go into one file; a series gives each image its own.
    if (stack.Count() == 0)
        throw TScriptException{"The Image Stack contains no Images"};
    if (ofOneSize && !stack.IsUniform())
        throw TScriptException{"Not all Images in The Image Stack have the same dimensions"};
}

/// From the first argument, or asked for; empty when cancelled.
QString ChoosePath(TScriptArguments &arguments, const char *title, const QString &name, TCode fileType,
                   const char *notText)
{
    QString path;
    // The dialog opens only for a call without arguments, so a script that gives a path runs
    // through without a question. Title, name and type then go unused.
    if (arguments.Count() == 0)
        GetSaveFileName(title, name, path, fileType);
    else if (arguments[0].type != kStringType)
        ScriptError(notText);
    else
        path = ScriptFilePath(arguments.Text(0));
    return path;
}

void Save(TImageStack &stack, TScriptArguments &arguments)
{
    // Comes before the dialog, so nobody is asked for a name when the stack can't be saved.
    CheckImages(stack, true);
    arguments.Expect(0, 1, "Argument to Save is either none or a filename");
    const QString path = ChoosePath(arguments, "Save ImageStack as", arguments.owner->Name() + ".mrc", Code("MRC "),
                                    "Argument to Save must be a string");
    if (!path.isEmpty())
        SaveToMRCFile(stack, path);
}

void SaveSeries(TImageStack &stack, TScriptArguments &arguments)
{
    CheckImages(stack, false);
    arguments.Expect(0, 1, "Argument to Save is either none or a filename");
    const QString path = ChoosePath(arguments, "Save Series Using Base Name", arguments.owner->Name(), Code("BIN "),
                                    "Argument to SaveAsImageSeries must be a string");
    // The order matters: an empty path, from a cancelled dialog, must not reach SaveAsFiles. Files
    // that exist already are replaced. Any result but kWritten ends the member here, so the note
    // below follows only a series that was written.
    if (path.isEmpty() || stack.SaveAsFiles(path, TExistingFiles::kReplace) != TSaveResult::kWritten)
        return;
    if (SaveTypeOf(path) == 0)
        LogBareNumbers(path);
}

void SaveMovie(TImageStack &stack, TScriptArguments &arguments)
{
    CheckImages(stack, true);
    // The number of arguments isn't checked, so a duration may follow the path. It can't be given
    // without a path, as the dialog needs a call without arguments.
    const QString path = ChoosePath(arguments, "Save Series Using Base Name", arguments.owner->Name(), Code("BIN "),
                                    "Argument to SaveAsMovie must be a string");
    if (path.isEmpty())
        return;
    // Gives null both for a stack without a window and for a window of another type. Either way
    // there is no recorder to finish below.
    auto *const window = dynamic_cast<TImageWindow *>(stack.window);
    if (!window)
        ScriptError("A stack must be shown in a window to be saved as a movie");
    if (stack.SaveAsMovie(path, arguments.Number(1, 0.1f)))
        window->FinishVideoRecorder();
}

// ---- the table

const TScriptMember<TImageStack> kMembers[] = {
    {"acos", Code("acos"), "\t\t\tvoid acos() - Arc cosine of every pixel", OnAll<"acos", &TImage::Acos>, kRefresh},
    {"acosh", Code("acsh"), "\t\tvoid acosh() - Inverse hyperbolic cosine of every pixel",
     OnAll<"acosh", &TImage::Acosh>, kRefresh},
    {"addimage", Code("STad"), "\t\tvoid addimage(image source) - Adds a copy of an image to the stack",
     AddImage},
    {"align", Code("alng"), "\t\tvoid align([number method = 0 [, number cutoff = 0.65]]) - "
     "Lays each image onto the one before, by 0 cross-correlation or 1 phase correlation",
     Align, kRefresh},
    {"annularhighpassfilter", Code("hpsf"),
     "\tvoid annularhighpassfilter(number cutoff [, number edgewidth = 0 [, bool keepmean = 1]]) - "
     "Removes low frequencies",
     OnAll<"AnnularHighPassFilter", HighPass>, kRefresh | kSaysIdle},
    {"annularlowpassfilter", Code("lpsf"),
     "\tvoid annularlowpassfilter(number cutoff [, number edgewidth = 0]) - "
     "Removes high frequencies",
     OnAll<"AnnularLowPassFilter", LowPass>, kRefresh | kSaysIdle},
    {"applyannularmask", Code("Amsk"), "\tvoid applyannularmask(number low, number high [, bool keepmean = 1]) - "
     "Keeps the frequencies between two limits",
     OnAll<"AnnularLowHighPassFilter", BandPass>, kRefresh | kSaysIdle},
    {"applycircularmask", Code("Cmsk"), "\tvoid applycircularmask(number radius [, number edgewidth = 0]) - "
     "Keeps a disc of every image",
     OnAll<"Mask", CircularMask>, kRefresh | kSaysIdle},
    {"applycosinemask", Code("Smsk"), "\tvoid applycosinemask() - "
     "Fades the images towards their edges with a cosine",
     OnAll<"Mask", Mask<0>>, kRefresh | kSaysIdle},
    {"applyhanningmask", Code("Hmsk"), "\tvoid applyhanningmask() - "
     "Fades the images towards their edges with a Hanning window",
     OnAll<"Mask", Mask<1>>, kRefresh | kSaysIdle},
    {"asin", Code("asin"), "\t\t\tvoid asin() - Arc sine of every pixel", OnAll<"asin", &TImage::Asin>, kRefresh},
    {"asinh", Code("asnh"), "\t\tvoid asinh() - Inverse hyperbolic sine of every pixel",
     OnAll<"asinh", &TImage::Asinh>, kRefresh},
    {"atan", Code("atan"), "\t\t\tvoid atan() - Arc tangent of every pixel", OnAll<"atan", &TImage::Atan>, kRefresh},
    {"atanh", Code("atnh"), "\t\tvoid atanh() - Inverse hyperbolic tangent of every pixel",
     OnAll<"atanh", &TImage::Atanh>, kRefresh},
    {"atan2", Code("atn2"), "\t\tvoid atan2() - Replaces complex values by their phase",
     OnAll<"atan2", &TImage::Atan2>, kRefresh},
    {"bgs", Code("bgsf"), "\t\t\tvoid bgs([number strength = 1]) - Subtracts the background in Fourier space",
     OnAll<"BackgroundSubtractFilter", BackgroundFilter>, kRefresh},
    {"ccd", Code("rccd"), "\t\t\tvoid ccd([number timessigma = 10]) - "
     "Replaces pixels below 0, and those so many standard deviations above the mean",
     [](TImageStack &stack, TScriptArguments &arguments) { RemoveCCDDefects(stack, arguments.Number(0, 10)); },
     kRefresh | kSaysIdle},
    {"ceiling", Code("ceil"), "\t\tvoid ceiling(number max) - Limits the values from above",
     OnAll<"ceiling", Ceiling>, kRefresh},
    {"circularmask", Code("Cmsk"), "\tvoid circularmask(number radius [, number edgewidth = 0]) - "
     "Keeps a disc of every image"},
    {"clip", Code("clip"), "\t\t\tvoid clip(number min, number max) - Limits the values on both sides",
     OnAll<"clip", Clip>, kRefresh},
    {"complexconjugate", Code("conj"), "\tvoid complexconjugate() - Has no effect", Nothing},
    {"conjugate", Code("conj"), "\t\tvoid conjugate() - Has no effect"},
    {"cos", Code("cos "), "\t\t\tvoid cos() - Cosine of every pixel", OnAll<"cos", &TImage::Cos>, kRefresh},
    {"cosh", Code("cosh"), "\t\t\tvoid cosh() - Hyperbolic cosine of every pixel",
     OnAll<"cosh", &TImage::Cosh>, kRefresh},
    {"cosinemask", Code("Smsk"), "\tvoid cosinemask() - "
     "Fades the images towards their edges with a cosine"},
    {"deleteimage", Code("STdl"), "\tvoid deleteimage(number position) - Removes an image from the stack",
     DeleteImage},
    {"display", Code("STds"), "\t\tvoid display() - Shows the stack in a window",
     [](TImageStack &stack, TScriptArguments &) { stack.Show(); }},
    {"exp", Code("exp "), "\t\t\tvoid exp() - Exponential of every pixel", OnAll<"exp", &TImage::Exp>, kRefresh},
    {"exp1", Code("exp1"), "\t\t\tvoid exp1() - Exponential of every pixel, minus 1", OnAll<"exp1", Exp1>, kRefresh},
    {"factorial", Code("fact"), "\t\tvoid factorial() - Factorial of every pixel, 0 for 0 and below",
     OnAll<"factorial", &TImage::Factorial>, kRefresh},
    {"fft", Code("STfF"), "\t\t\tvoid fft([number position]) - Fourier transform of all images, or of one",
     Transform<true>, kRefresh},
    {"sfft", Code("sTfF"), "\t\t\tvoid sfft([number position]) - Fourier transform of all images, or of one",
     Transform<false>, kRefresh},
    {"fliphorizontal", Code("flph"), "\tvoid fliphorizontal() - Exchanges left and right",
     OnAll<"FlipHorizontal", FlipHorizontal>, kRefresh | kMoves},
    {"flipvertical", Code("flpv"), "\tvoid flipvertical() - Exchanges top and bottom",
     OnAll<"FlipVertical", FlipVertical>, kRefresh | kMoves},
    {"floor", Code("flor"), "\t\tvoid floor(number min) - Limits the values from below",
     OnAll<"floor", Floor>, kRefresh},
    {"gaussianhighpassfilter", Code("hgsf"), "\tvoid gaussianhighpassfilter() - Has no effect", Nothing},
    {"gaussianlowpassfilter", Code("lgsf"), "\tvoid gaussianlowpassfilter() - Has no effect", Nothing},
    {"getimage", Code("STgt"), "\t\timage getimage(number position) - "
     "Returns a copy of an image, counted from 0",
     GetImage},
    {"getnumberofimages", Code("STnI"), "\tnumber getnumberofimages() - Returns the number of images",
     [](TImageStack &stack, TScriptArguments &) { ScriptResult = stack.Count(); }},
    {"hanningmask", Code("Hmsk"), "\tvoid hanningmask() - "
     "Fades the images towards their edges with a Hanning window"},
    {"ifft", Code("STiF"), "\t\t\tvoid ifft([number position]) - "
     "Inverse Fourier transform of all images, or of one",
     InverseTransform, kRefresh},
    {"imaginary", Code("imag"), "\t\tvoid imaginary() - Replaces complex values by their imaginary part",
     OnAll<"Imaginary", Part<&TImage::Imaginary>>, kRefresh},
    {"intensity", Code("int "), "\t\tvoid intensity() - Replaces complex values by their squared modulus",
     OnAll<"Intensity", &TImage::Intensity>, kRefresh},
    {"inverse", Code("nvrs"), "\t\tvoid inverse() - Replaces every value v by 1/v",
     OnAll<"Inverse", Inverse>, kRefresh},
    {"invert", Code("nvrt"), "\t\tvoid invert() - Replaces every value v by 1/v", Invert, kRefresh},
    {"laplacian", Code("lapl"), "\t\tvoid laplacian() - Laplacian filter",
     OnAll<"Laplacian", Laplacian>, kRefresh},
    {"log", Code("log "), "\t\t\tvoid log() - Natural logarithm of every pixel", Logarithm<"log", 0>, kRefresh},
    {"log1", Code("log1"), "\t\t\tvoid log1() - Natural logarithm of every pixel plus 1",
     Logarithm<"log1", 1>, kRefresh},
    {"trunc", Code("trnc"), "\t\tvoid trunc() - Cuts every value to a whole number",
     OnAll<"trunc", &TImage::Truncate>, kRefresh},
    {"log10", Code("lg10"), "\t\tvoid log10() - Logarithm of every pixel to the base 10",
     OnAll<"log10", &TImage::Log10>, kRefresh},
    {"log2", Code("log2"), "\t\t\tvoid log2() - Logarithm of every pixel to the base 2",
     OnAll<"log2", &TImage::Log2>, kRefresh},
    {"modulussq", Code("cmsq"), "\t\tvoid modulussq() - Replaces complex values by their squared modulus",
     OnAll<"Intensity", &TImage::Intensity>, kRefresh},
    {"modulus", Code("modu"), "\t\tvoid modulus() - Replaces complex values by their modulus",
     OnAll<"Modulus", &TImage::Modulus>, kRefresh},
    {"padwithzero", Code("pdw0"), "\tvoid padwithzero() - Has no effect", Nothing},
    {"padwithmean", Code("pdwm"), "\tvoid padwithmean() - Has no effect", Nothing},
    {"phase", Code("phas"), "\t\tvoid phase() - Replaces complex values by their phase",
     OnAll<"Phase", Part<&TImage::Phase>>, kRefresh},
    {"polar", Code("polr"), "\t\tvoid polar() - Resamples the images to polar coordinates",
     OnAll<"polar", &TImage::Polar>, kRefresh | kMoves},
    {"pow", Code("pow "), "\t\t\tvoid pow(number power) - Raises every pixel to a power",
     OnAll<"pow", Power>, kRefresh},
    {"pow2", Code("pow2"), "\t\t\tvoid pow2() - 2 to the power of every pixel", OnAll<"pow2", &TImage::Pow2>, kRefresh},
    {"pow10", Code("pw10"), "\t\tvoid pow10() - 10 to the power of every pixel",
     OnAll<"pow10", &TImage::Pow10>, kRefresh},
    {"ps", Code("pwsp"), "\t\t\tvoid ps() - Power spectrum of every image",
     OnAll<"PowerSpectrum", &TImage::MakePowerSpectrum>, kRefresh},
    {"rccd", Code("rccd"), "\t\t\tvoid rccd([number timessigma = 10]) - Removes defects of the camera"},
    {"real", Code("real"), "\t\t\tvoid real() - Replaces complex values by their real part",
     OnAll<"Real", Part<&TImage::Real>>, kRefresh},
    {"rect", Code("rect"), "\t\t\tvoid rect() - Resamples the images from polar coordinates",
     OnAll<"rect", &TImage::Rect>, kRefresh | kMoves},
    {"removeccddefects", Code("rccd"), "\tvoid removeccddefects([number timessigma = 10]) - "
     "Removes defects of the camera"},
    {"repeat", Code("reap"), "\t\tvoid repeat(number x, number y) - Repeats every image along x and y",
     Repeat, kRefresh},
    {"rotate", Code("Rota"), "\t\tvoid rotate(number degrees) - Rotates the images clockwise",
     OnAll<"RotateClockWise", Turn>, kRefresh | kMoves},
    {"rotateleft", Code("RotL"), "\tvoid rotateleft() - Turns the images to the left",
     OnAll<"RotateLeft", RotateLeft>, kRefresh | kMoves},
    {"rotateright", Code("RotR"), "\tvoid rotateright() - Turns the images to the right",
     OnAll<"RotateRight", RotateRight>, kRefresh | kMoves},
    {"round", Code("rnd "), "\t\tvoid round() - Rounds every value", OnAll<"round", &TImage::Round>, kRefresh},
    {"save", Code("save"), "\t\t\tvoid save([string filename]) - Saves the stack as an MRC file", Save},
    {"saveasimageseries", Code("savI"), "\tvoid saveasimageseries([string basename]) - "
     "Saves every image in a file: name_001.tif and so on for name.tif. The format follows the suffix: raw "
     "without one",
     SaveSeries},
    {"saveasmovie", Code("svMo"), "\tvoid saveasmovie([string basename [, number duration]]) - "
     "Saves a stack that is shown as a movie; the duration has no effect",
     SaveMovie},
    {"scale", Code("scal"), "\t\tvoid scale(number percentx [, number percenty = percentx]) - Resamples the images",
     OnAll<"Scale", ScaleBy>, kRefresh},
    {"sharpen", Code("shrp"), "\t\tvoid sharpen() - Sharpens the images", OnAll<"Sharpen", &TImage::Sharpen>, kRefresh},
    {"updateimage", Code("updt"), "\tvoid updateimage(image source, number position) - "
     "Replaces an image of the stack",
     SetImage},
    {"setimage", Code("updt"), "\t\tvoid setimage(image source, number position) - "
     "Replaces an image of the stack"},
    {"setname", Code("name"), "\t\tvoid setname(string name) - Names the stack", SetName},
    {"setsurveymode", Code("surv"), "\tvoid setsurveymode(number mode) - "
     "Chooses the shown range: 0 from the cross hair, 1 from the whole image",
     SetSurveyMode},
    {"show", Code("STds"), "\t\t\tvoid show() - Shows the stack in a window"},
    {"sin", Code("sin "), "\t\t\tvoid sin() - Sine of every pixel", OnAll<"sin", &TImage::Sin>, kRefresh},
    {"sinh", Code("sinh"), "\t\t\tvoid sinh() - Hyperbolic sine of every pixel",
     OnAll<"sinh", &TImage::Sinh>, kRefresh},
    {"smooth", Code("smth"), "\t\tvoid smooth() - Smooths the images", OnAll<"Smooth", &TImage::Smooth>, kRefresh},
    {"sobel", Code("sobl"), "\t\tvoid sobel() - Sobel filter", OnAll<"Sobel", &TImage::Sobel>, kRefresh},
    {"sort", Code("sort"), "\t\t\tvoid sort() - Has no effect", Nothing},
    {"sq", Code("sqr "), "\t\t\tvoid sq() - Squares every pixel", OnAll<"sq", &TImage::Square>, kRefresh},
    {"sqrt", Code("sqrt"), "\t\t\tvoid sqrt() - Square root of every pixel", OnAll<"sqrt", &TImage::Sqrt>, kRefresh},
    {"square", Code("sqr "), "\t\tvoid square() - Squares every pixel"},
    {"tan", Code("tan "), "\t\t\tvoid tan() - Tangent of every pixel", OnAll<"tan", &TImage::Tan>, kRefresh},
    {"tanh", Code("tanh"), "\t\t\tvoid tanh() - Hyperbolic tangent of every pixel",
     OnAll<"tanh", &TImage::Tanh>, kRefresh},
    {"thf", Code("ThrF"), "\t\t\tvoid thf([number strength = 1]) - Subtracts the background in Fourier space",
     OnAll<"ThresholdFilter", BackgroundFilter>, kRefresh},
    {"ThresholdFilter", Code("ThrF"), "\tvoid ThresholdFilter([number strength = 1]) - "
     "Subtracts the background in Fourier space"},
    {"wf", Code("wnFl"), "\t\t\tvoid wf([number position]) - Wiener filter of all images, or of one",
     FilterNoise, kRefresh},
    {"wienerfilter", Code("wien"), "\tvoid wienerfilter([number strength = 1]) - Wiener filter",
     OnAll<"WienerFilter", NoiseFilter>, kRefresh},
};

// Receives the rules of a row as joined bits. With 5, as for rotate, the window follows and drawn
// objects go; with 1, as for sin, they go only if the frame has changed. The news of the current
// image are shown whatever the rules.
void Finish(TImageStack &stack, int rules)
{
    // A stack that has no window stays unshown: this rule never opens one.
    if ((rules & kRefresh) && stack.window && stack.currentImage) {
        // Drawn objects would mark something else once the pixels below them have moved, as after
        // a rotation. A changed frame counts even without kMoves. They are dropped before Show,
        // and from the current image only.
        if ((rules & kMoves) || stack.currentImage->frameChanged)
            DropDrawnObjects(*stack.currentImage);
        stack.Show();
    }
    if (stack.currentImage)
        stack.currentImage->ShowNews();
    // Comes last, so the log tells the end after the window has followed, and does so for a stack
    // without a window too.
    if (rules & kSaysIdle)
        PrintToLog("Idle");
}

} // namespace

const TScriptMembers<TImageStack> &ImageStackMembers()
{
    // Built at the first call and kept until the program ends, so the reference stays valid. If
    // two threads come first together, one builds it and the other waits.
    static const TScriptMembers<TImageStack> members{"ImageStack", "Available ImageStack Member Functions:\n\n",
                                                     kMembers, nullptr, Finish};
    return members;
}
