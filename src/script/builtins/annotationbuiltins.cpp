/*
 * Handlers let scripts put arrows, lines, boxes, ovals and circles over a displayed image, then
 * find, select, move, measure or delete them. The functions that create numbered annotations are
 * instances of one template, Create, driven by a constant TShape that says how the numbers are
 * checked, what is built and how a misfit is reported. Functions that take an annotation's number
 * go through LookFor or, where the log should tell of a miss, through Find. Both check the image
 * first and give null when the image has no window, so their callers test the pointer before using
 * it. The table at the end ties script names to handlers.
 */
#include "core/lists.h"
#include "core/report.h"
#include "displayobjects/annotations.h"
#include "displayobjects/oval.h"
#include "imagewindow/imagewindow.h"
#include "imagewindow/vectormap.h"
#include "script/builtins/builtin.h"
#include "script/evaluator.h"

#include <array>

// What scripts draw over the images of image windows. Over an image that has no
// such window nothing is drawn.

namespace {

// --- new annotations

constexpr FRGBColor kRed{1, 0, 0, 1}, kGreen{0, 1, 0, 1};

/// The numbers behind the image, in the order of the arguments.
using TPlace = std::array<qint64, 4>;

/// How a function makes its annotation.
struct TShape {
    const char *name;
    const char *usage; ///< behind the name, in the message of a wrong count
    // Create reads this many arguments after the image, so colors start at argument 1 + numbers,
    // counted from 0: at 5 for four numbers, at 4 for a circle.
    int numbers;       ///< that give its place
    // If false, Create accepts no color arguments and the color below is used as it is.
    bool takesColor;
    FRGBColor color;
    // Runs on the 64-bit values before make narrows them to int, so it also keeps that conversion
    // in range.
    bool (*fits)(const TPlace &place, int width, int height);
    TAnnotation *(*make)(const TPlace &place, const FRGBColor &color);
    const char *outside; ///< the message of one that doesn't fit; none for silence
    // Chooses between a log line, after which the handler returns normally, and an exception. It
    // matters only where outside has a text.
    bool onlyLogs = false;
    const char *nameInTypeMessage = nullptr; ///< where it is another one
};

constexpr const char *kOutside = "Annotation [%1,%2,%3,%4] is not within the image";
// MoveAnnotation reports with this text too, whatever the kind of the annotation.
constexpr const char *kOvalOutside = "Annotation [%1,%2,%3,%4] is not within image";
constexpr const char *kFourNumbers = "(image,number,number,number,number)";
constexpr const char *kCircleNumbers = "(image,x,y,rad [red,gree,blue])";

bool IsWithin(qint64 value, qint64 first, qint64 end)
{
    // The range is half-open: with first 0 and end 100, the values 0 to 99 pass. If end isn't
    // above first, nothing passes.
    return value >= first && value < end;
}

/// x before y.
bool LineFits(const TPlace &place, int width, int height)
{
    // Testing the two end points is enough, as a straight line between two points of a rectangle
    // stays inside it. Their order is free: the second x may be less than the first.
    return IsWithin(place[0], 0, width) && IsWithin(place[1], 0, height) && IsWithin(place[2], 0, width)
           && IsWithin(place[3], 0, height);
}

/// There must be room for the head.
bool ArrowFits(const TPlace &place, int width, int height)
{
    return IsWithin(place[0], 5, width - 4) && IsWithin(place[1], 5, height - 1)
           && IsWithin(place[2], 5, width - 1) && IsWithin(place[3], 5, height - 4);
}

/// Top, left, bottom, right.
bool RectFits(const TPlace &place, int width, int height)
{
    // Swaps each pair, because LineFits wants x before y: top 10, left 20, bottom 30, right 40
    // becomes 20, 10, 40, 30. Without the swap, rows would be held against the width.
    return LineFits({place[1], place[0], place[3], place[2]}, width, height);
}

/// The edges of the image belong to it.
bool BoxFits(const TPlace &place, int width, int height)
{
    // One more than the size lets the far edge pass: in an image 100 wide, right may be 100 but
    // not 101. RectFits by itself already refuses 100.
    return RectFits(place, width + 1, height + 1);
}

bool CircleFits(const TPlace &place, int width, int height)
{
    // A structured binding must name all four elements. Create leaves the fourth at 0 for circles.
    const auto [x, y, radius, unused] = place;
    // Tests two opposite corners of the square around the circle. In an image 100 wide, x = 95
    // with radius 4 reaches 99 and fits, while radius 5 reaches 100 and doesn't. The sums are made
    // in 64 bits, so large int values don't wrap round before the test.
    return LineFits({x - radius, y - radius, x + radius, y + radius}, width, height);
}

// The numbers are handed on in the order of the script's arguments. A kind built here therefore
// needs a constructor with that same order: x before y for lines, top before left for boxes and
// ovals.
template<typename TAnnotationKind, bool isFilled = false>
TAnnotation *Make(const TPlace &place, const FRGBColor &color)
{
    // The color is a temporary of the calling expression in Create. Its address holds during this
    // call only, so a constructor may read through the pointer but must not keep it.
    auto *const annotation =
        new TAnnotationKind(int(place[0]), int(place[1]), int(place[2]), int(place[3]), &color);
    // As a plain if, this is compiled for every kind, filled or not. A class used with Make must
    // therefore have both members, even where isFilled is false.
    if (isFilled) {
        annotation->filled = true;
        annotation->fillColor = color;
    }
    return annotation;
}

// Stands apart from Make because these constructors take three numbers. Whether the circle is
// filled is decided by the class, not by setting a member afterwards.
template<typename TCircle>
TAnnotation *MakeCircle(const TPlace &place, const FRGBColor &color)
{
    return new TCircle(int(place[0]), int(place[1]), int(place[2]), &color);
}

// Create takes these constants by reference as template arguments, which needs objects with static
// storage. A new shape needs a constant here and a row in kBuiltins whose limit is 1 + numbers,
// plus 3 if it takes a color: 8 for this one.
constexpr TShape kArrow{"CreateArrowAnnotation", kFourNumbers, 4, true, kGreen,
    ArrowFits, Make<TAnnotationArrow>, kOutside};
constexpr TShape kDoubleArrow{"CreateDoubleArrowAnnotation", kFourNumbers, 4, false, kGreen,
    LineFits, Make<TAnnotationDoubleArrow>, kOutside};
constexpr TShape kLine{"CreateLineAnnotation", kFourNumbers, 4, false, kGreen,
    LineFits, Make<TAnnotationLine>, kOutside};
// The closing true makes a misfit a line in the log instead of an exception, so the script goes on
// without a new annotation.
constexpr TShape kBox{"CreateBoxAnnotation", kFourNumbers, 4, true, kGreen,
    BoxFits, Make<TAnnotationRect>, kOutside, true};
constexpr TShape kFilledBox{"CreateFilledBoxAnnotation", kFourNumbers, 4, true, kGreen,
    BoxFits, Make<TAnnotationRect, true>, kOutside, true};
// Builds the same class as kBox, but under RectFits and without onlyLogs: right and bottom must
// stay below width and height, and a misfit throws.
constexpr TShape kText{"CreateTextAnnotation", kFourNumbers, 4, false, kGreen,
    RectFits, Make<TAnnotationRect>, kOutside};
constexpr TShape kOval{"CreateOvalAnnotation", kFourNumbers, 4, true, kGreen,
    RectFits, Make<TAnnotationOval>, kOvalOutside};
constexpr TShape kFilledOval{"CreateFilledOvalAnnotation", kFourNumbers, 4, true, kGreen,
    RectFits, Make<TAnnotationOval, true>, kOvalOutside};
// With no text for a misfit, a circle that crosses the border is dropped silently, and Create
// returns without setting ScriptResult.
constexpr TShape kCircle{"CreateCircleAnnotation", kCircleNumbers, 3, true, kRed,
    CircleFits, MakeCircle<TAnnotationCircle>, nullptr};
constexpr TShape kFilledCircle{"CreateFilledCircleAnnotation", kCircleNumbers, 3, true, kRed,
    CircleFits, MakeCircle<TFilledAnnotationCircle>, nullptr, false, "CreateFilledCircleAnnotationq"};

QString PlaceMessage(const char *text, const TPlace &place)
{
    // Each arg() fills the lowest marker left. Chaining works because the inserted numbers bring
    // no new % markers with them.
    return QString(text).arg(place[0]).arg(place[1]).arg(place[2]).arg(place[3]);
}

/// Each component that is given replaces that of the color.
FRGBColor ColorFrom(TScriptArguments &arguments, int first, const FRGBColor &color)
{
    // The components are independent: if only red = 0.5 is given for a green shape, the result is
    // 0.5, 1, 0. The fourth component is 1 whatever the color passed in holds.
    return {arguments.Number(first, color.red), arguments.Number(first + 1, color.green),
            arguments.Number(first + 2, color.blue), 1};
}

/// The window of the first argument, or none.
TImageWindow *WindowOf(TScriptArguments &arguments)
{
    // The cast gives null both when there is no view and when the view is of another class, so
    // callers need just one test.
    return dynamic_cast<TImageWindow *>(arguments.View(0));
}

/// Gives the number of the annotation: how many objects lie over the image
/// then.
template<const TShape &shape>
void Create(TScriptArguments &arguments)
{
    // The image counts as one argument. Four numbers make 5 the least and, with a color, 8 the
    // most; a circle takes 4 to 7.
    const int least = 1 + shape.numbers;
    arguments.Expect(least, least + (shape.takesColor ? 3 : 0),
                     qPrintable(QString("Wrong number of arguments to %1%2").arg(shape.name, shape.usage)));
    // Only the message about the image uses the other name; the one about the count keeps
    // shape.name.
    const char *const name = shape.nameInTypeMessage ? shape.nameInTypeMessage : shape.name;
    const TImage &image =
        arguments.ImageInPlace(0, qPrintable(QString("First argument to %1 is not an image").arg(name)));
    // Looked up before the numbers are read, so without a window the call ends with a log line and
    // the place is never checked.
    TImageWindow *const window = WindowOf(arguments);
    if (!window)
        return LogNoWindow(arguments);

    // Starts at zero because a circle fills only three of the four. Argument 0 is the image, hence
    // i + 1 below.
    TPlace place{};
    for (int i = 0; i < shape.numbers; ++i)
        place[size_t(i)] = arguments.Rounded(i + 1);
    // Must come before make, which allocates the object: when a misfit returns or throws here,
    // there is nothing to clean up.
    if (!shape.fits(place, image.width, image.height)) {
        if (!shape.outside)
            return;
        const QString message = PlaceMessage(shape.outside, place);
        if (shape.onlyLogs)
            return WriteToLog(message + '\n');
        throw TScriptException{message};
    }

    // For a shape without color arguments, Expect has already limited the count to least, so
    // ColorFrom finds none and returns the default color.
    TAnnotation *const annotation = shape.make(place, ColorFrom(arguments, least, shape.color));
    window->AddDisplayObject(annotation);
    // Counted after the object has been added, so the first one gets 1, not 0. The count covers
    // display objects in general: a circle from FillCircle raises it too, although it gets no
    // number itself.
    annotation->number = window->displayObjects->Count();
    ScriptResult = float(annotation->number);
    annotation->Update(); // the picture below stays
}

// --- what there is

/// Whether "try" catches that the first argument is no image.
enum class TWrongType { kEnds, kCaught };

// With kCaught, a wrong type is thrown here as a TScriptException before ImageInPlace can report
// it. With kEnds, ImageInPlace does the reporting. The text is the same either way, so a handler's
// choice of value changes only whether a script can catch the error.
void RequireImage(TScriptArguments &arguments, const char *function, TWrongType wrongType)
{
    const QString message = QString("First argument to %1 is not an image").arg(function);
    if (wrongType == TWrongType::kCaught && !arguments.InPlace(0).IsImage())
        throw TScriptException{message};
    arguments.ImageInPlace(0, qPrintable(message));
}

/// The annotation that the second argument numbers, or none.
TAnnotation *LookFor(TScriptArguments &arguments, const char *function, TWrongType wrongType)
{
    RequireImage(arguments, function, wrongType);
    // Read only after the image has been accepted, so a wrong first argument is reported ahead of
    // a wrong number.
    const int number = arguments.Int(1);
    const TImageWindow *const window = WindowOf(arguments);
    return window ? window->FindAnnotation(number) : nullptr;
}

/// For calls that do nothing without it: the log tells why.
TAnnotation *Find(TScriptArguments &arguments, const char *function, TWrongType wrongType)
{
    TAnnotation *const annotation = LookFor(arguments, function, wrongType);
    // LookFor gives null for two reasons, a missing window or an unknown number. Asking for the
    // window again tells them apart, so that exactly one of the two messages is logged.
    if (!annotation && !WindowOf(arguments))
        LogNoWindow(arguments);
    else if (!annotation)
        LogForLine(QString("There is no annotation %1").arg(arguments.Int(1)));
    return annotation;
}

void AnnotationType(TScriptArguments &arguments)
{
    arguments.Expect(2, "Wrong number of arguments to AnnotationType(image,number)");
    // LookFor rather than Find: a missing annotation is an ordinary answer here, 0, and leaves no
    // line in the log.
    const TAnnotation *const annotation = LookFor(arguments, "AnnotationType", TWrongType::kEnds);
    ScriptResult = annotation ? annotation->subtype : 0;
}

void CountAnnotations(TScriptArguments &arguments)
{
    arguments.Expect(1, "Wrong number of arguments to CountAnnotations(image)");
    RequireImage(arguments, "CountAnnotations", TWrongType::kEnds);
    const TImageWindow *const window = WindowOf(arguments);
    ScriptResult = window ? float(window->CountAnnotations()) : 0;
}

void ValidAnnotation(TScriptArguments &arguments)
{
    arguments.Expect(2, "Wrong number of arguments to ValidAnnotation(image,number)");
    ScriptResult = LookFor(arguments, "ValidAnnotation", TWrongType::kCaught) ? 1 : 0;
}

void GetNthAnnotationID(TScriptArguments &arguments)
{
    arguments.Expect(2, "Wrong number of arguments to GetNthAnnotationID(image,number)");
    RequireImage(arguments, "GetNthAnnotationID", TWrongType::kCaught);
    // This is a position in the window's list, not an annotation's number, hence GetAnnotation
    // where LookFor uses FindAnnotation. The number found can be passed on to the other functions.
    const int n = arguments.Int(1);
    const TImageWindow *const window = WindowOf(arguments);
    const TAnnotation *const annotation = window ? window->GetAnnotation(n) : nullptr;
    ScriptResult = annotation ? float(annotation->number) : 0;
}

void IsAnnotationSelected(TScriptArguments &arguments)
{
    arguments.Expect(2, "Wrong number of arguments to IsAnnotationSelected(image,number)");
    TAnnotation *const annotation = LookFor(arguments, "IsAnnotationSelected", TWrongType::kCaught);
    // && binds tighter than ?:, so a null pointer gives 0 and IsSelected isn't called on it.
    ScriptResult = annotation && annotation->IsSelected() ? 1 : 0;
}

void Select(TAnnotation *annotation, bool isSelected)
{
    // Null comes from Find, which has already logged the reason.
    if (!annotation)
        return;
    annotation->SetSelected(isSelected);
    annotation->Update();
}

void SelectAnnotation(TScriptArguments &arguments)
{
    arguments.Expect(2, "Wrong number of arguments to SelectAnnotation(image,number)");
    Select(Find(arguments, "SelectAnnotation", TWrongType::kCaught), true);
}

void DeselectAnnotation(TScriptArguments &arguments)
{
    arguments.Expect(2, "Wrong number of arguments to DeselectAnnotation(image,number)");
    Select(Find(arguments, "DeselectAnnotation", TWrongType::kEnds), false);
}

void DeleteAnnotation(TScriptArguments &arguments)
{
    arguments.Expect(2, "Wrong number of arguments to DeleteAnnotation(image,number)");
    if (TAnnotation *const annotation = Find(arguments, "DeleteAnnotation", TWrongType::kEnds))
        WindowOf(arguments)->RemoveDisplayObject(annotation);
}

// --- place

void OffsetAnnotation(TScriptArguments &arguments)
{
    arguments.Expect(4, "Wrong number of arguments to "
                        "OffsetAnnotation(image,number,number,number)");
    TAnnotation *const annotation = Find(arguments, "OffsetAnnotation", TWrongType::kCaught);
    // Read before the test for null, so both distances are evaluated even if there is nothing to
    // move.
    const int dx = arguments.Int(2), dy = arguments.Int(3);
    if (!annotation)
        return;
    annotation->MoveBy(dx, dy);
    annotation->Update();
}

/// Top, left, bottom and right from the third argument on.
TPlace RectFrom(TScriptArguments &arguments)
{
    // Braces evaluate from left to right, so the arguments are read in the order they were
    // written.
    return {arguments.Int(2), arguments.Int(3), arguments.Int(4), arguments.Int(5)};
}

void SetRect(TAnnotation *annotation, const TPlace &place)
{
    if (!annotation)
        return;
    const auto [top, left, bottom, right] = place;
    // SetBounds wants left before top, scripts give top first: 10, 20, 30, 40 arrives as 20, 10,
    // 40, 30.
    annotation->SetBounds(int(left), int(top), int(right), int(bottom));
    annotation->Update();
}

void MoveAnnotation(TScriptArguments &arguments)
{
    arguments.Expect(6, "Wrong number of arguments to "
                        "MoveAnnotation(image,number,number,number,number)");
    TAnnotation *const annotation = Find(arguments, "MoveAnnotation", TWrongType::kEnds);
    const TPlace place = RectFrom(arguments);
    const TImage &image = arguments.ImageInPlace(0);
    // Checked only if the annotation exists; otherwise the log line from Find is the whole answer.
    // The throw comes before SetRect, so a refused rectangle leaves the old bounds. The test is
    // stricter than that for new boxes: in an image 100 wide, right = 100 is refused here.
    if (annotation && !RectFits(place, image.width, image.height))
        throw TScriptException{PlaceMessage(kOvalOutside, place)};
    SetRect(annotation, place);
}

void SetAnnotationRect(TScriptArguments &arguments)
{
    arguments.Expect(6, "Wrong number of arguments to "
                        "SetAnnotationRect(image,number,number,number,number,number)");
    TAnnotation *const annotation = Find(arguments, "SetAnnotationRect", TWrongType::kCaught);
    // A missing window is reported as a wrong argument, on top of the log line from Find. An
    // unknown number in an existing window is only logged, and SetRect then ignores the null.
    if (!WindowOf(arguments))
        arguments.WrongType(0, "SetAnnotation: The Image %s is not displayed");
    // Not held against the size of the image, unlike in MoveAnnotation, so the rectangle may reach
    // beyond it.
    SetRect(annotation, RectFrom(arguments));
}

void GetAnnotationRect(TScriptArguments &arguments)
{
    arguments.Expect(6, "Wrong number of arguments to "
                        "GetAnnotationRect(image,number,number,number,number,number)");
    const TAnnotation *const annotation = Find(arguments, "GetAnnotationRect", TWrongType::kEnds);
    // Returning here leaves the script's four variables as they were.
    if (!annotation)
        return;
    const QRect &rect = annotation->bounds;
    // The same order as in SetAnnotationRect, so that what is read can be passed back unchanged.
    // The offset of 2 below skips the image and the number: top goes to argument 2, right to
    // argument 5.
    const int sides[] = {rect.top(), rect.left(), rect.bottom(), rect.right()};
    for (int i = 0; i < 4; ++i)
        arguments.SetOutput(i + 2, float(sides[i]));
}

// --- circles without a number

void DrawCircle(TScriptArguments &arguments, const char *function, bool isFilled)
{
    arguments.Expect(4, 7,
                     qPrintable(QString("Wrong number of arguments to %1(Image img,number x, "
                                        "number y, number rad, "
                                        "number red=1.0, number green=0, number blue=0)")
                                    .arg(function)));
    arguments.ImageInPlace(0, qPrintable(QString("Argument %s to %1 is not an image").arg(function)));
    // Numbers and color are evaluated before the window is looked for, so they are read even if
    // nothing will be drawn. No test compares them with the size of the image, so the circle may
    // cross its border.
    const int x = arguments.Int(1), y = arguments.Int(2), radius = arguments.Int(3);
    const FRGBColor color = ColorFrom(arguments, 4, kRed);
    TImageWindow *const window = WindowOf(arguments);
    if (!window)
        return LogNoWindow(arguments);
    // Added without setting a number or ScriptResult, so the script gets no handle for a later
    // call.
    auto *const circle = new TOval(x, y, radius, 1, color, window);
    circle->filled = isFilled;
    window->AddDisplayObject(circle);
    circle->Update();
}

void FillCircle(TScriptArguments &arguments)
{
    DrawCircle(arguments, "FillCircle", true);
}

void FrameCircle(TScriptArguments &arguments)
{
    DrawCircle(arguments, "FrameCircle", false);
}

// --- what old scripts call without an effect

constexpr char kFillRect[] = "FillRect", kFrameRect[] = "FrameRect";

// The name is a template argument so that each instance is a plain function the table can point
// to. A string literal can't be such an argument, which is why the names are arrays with static
// storage.
template<const char *function>
void CheckRect(TScriptArguments &arguments)
{
    arguments.Expect(4, 8,
                     qPrintable(QString("Wrong number of arguments to %1(Image img,number top, number left, number "
                                        "bottom,number right, number red=1.0, number green=0, number blue=0)")
                                    .arg(function)));
    arguments.ImageInPlace(0, qPrintable(QString("Argument %s to %1 is not an image").arg(function)));
    // The values are dropped; the calls are there to evaluate each argument after the image as a
    // number.
    for (int i = 1; i < arguments.Count(); ++i)
        arguments.Number(i);
}

void CheckBackground(TScriptArguments &arguments)
{
    arguments.Expect(3, "Wrong number of arguments to SetAnnotationBackground(image,number,number)");
    // The result isn't needed, but the call still checks the image and logs a missing window or
    // annotation.
    Find(arguments, "SetAnnotationBackground", TWrongType::kEnds);
    arguments.Number(2);
}

// --- vectors

void VectorMap(TScriptArguments &arguments)
{
    arguments.Expect(2, 8,
                     "Wrong number of arguments to CreateVectorMap(Image x, "
                     "image y, dx=16, dy=dx, magnification = "
                     "10, red=1,green=0, blue=0");
    // Both types are checked before either image is fetched. If the first argument holds no image
    // data and the second is of another type, the message is about the second.
    for (const auto &[i, wrongType] : {std::pair(0, "First argument to CreateVectorMap is not an image"),
                                       std::pair(1, "Second argument to CreateVectorMap is not an image")}) {
        if (!arguments[i].IsImage())
            throw TScriptException{wrongType};
    }
    for (const auto &[i, missing] :
         {std::pair(0, "First argument must be an image"), std::pair(1, "Second argument must be an image")}) {
        // A value of the right type may still hold no image. This has to be ruled out before the
        // pointers are dereferenced below.
        if (!arguments[i].Image())
            throw TScriptException{missing};
    }
    // Kept in a variable because it is also the default for the other step: with only 8 given,
    // both are 8; with neither given, both are 16.
    const int stepX = arguments.Int(2, 16);
    CreateVectorMap(*arguments[0].Image(), *arguments[1].Image(), stepX, arguments.Int(3, stepX),
                    arguments.Number(4, 10), ColorFrom(arguments, 5, {0, 0, 0, 1}));
}

// The number in a row is only the upper limit; the exact count is checked by Expect in the
// handler. BuiltinTable keeps pointers to these rows, so the array must last as long as the
// program.
const TScriptBuiltin kBuiltins[] = {
    {"createarrowannotation", 8, Create<kArrow>,
     "number CreateArrowAnnotation(image source, number x1, number y1, number x2, number y2 [, number red = 0, "
     "number green = 1, number blue = 0])\n"
     "\tDraws an arrow over an image and gives its number. It fails nearer than 5 pixels to the border"},
    {"createdoublearrowannotation", 5, Create<kDoubleArrow>,
     "number CreateDoubleArrowAnnotation(image source, number x1, number y1, number x2, number y2)\n"
     "\tDraws an arrow with two heads over an image"},
    {"createlineannotation", 5, Create<kLine>,
     "number CreateLineAnnotation(image source, number x1, number y1, number x2, number y2)\n"
     "\tDraws a line over an image"},
    {"createboxannotation", 8, Create<kBox>,
     "number CreateBoxAnnotation(image source, number top, number left, number bottom, number right [, number red = "
     "0, number green = 1, number blue = 0])\n"
     "\tDraws a rectangle over an image and gives its number"},
    {"createfilledboxannotation", 8, Create<kFilledBox>,
     "number CreateFilledBoxAnnotation(image source, number top, number left, number bottom, number right [, number "
     "red = 0, number green = 1, number blue = 0])\n"
     "\tDraws a filled rectangle over an image and gives its number"},
    {"createcircleannotation", 7, Create<kCircle>,
     "number CreateCircleAnnotation(image source, number x, number y, number radius [, number red = 1, number green "
     "= 0, number blue = 0])\n"
     "\tDraws a circle over an image and gives its number"},
    {"createfilledcircleannotation", 7, Create<kFilledCircle>,
     "number CreateFilledCircleAnnotation(image source, number x, number y, number radius [, number red = 1, number "
     "green = 0, number blue = 0])\n"
     "\tDraws a disc over an image and gives its number"},
    {"createovalannotation", 8, Create<kOval>,
     "number CreateOvalAnnotation(image source, number top, number left, number bottom, number right [, number red "
     "= 0, number green = 1, number blue = 0])\n"
     "\tDraws an ellipse over an image and gives its number"},
    {"createfilledovalannotation", 8, Create<kFilledOval>,
     "number CreateFilledOvalAnnotation(image source, number top, number left, number bottom, number right [, "
     "number red = 0, number green = 1, number blue = 0])\n"
     "\tDraws a filled ellipse over an image and gives its number"},
    {"createtextannotation", 5, Create<kText>,
     "number CreateTextAnnotation(image source, number top, number left, number bottom, number right)\n"
     "\tDraws a box over an image. No function writes a text into it"},
    {"annotationtype", 2, AnnotationType,
     "number AnnotationType(image source, number id)\n"
     "\tCode of the kind of an annotation, 0 when there is none"},
    {"countannotations", 1, CountAnnotations,
     "number CountAnnotations(image source)\n\tNumber of annotations over an image"},
    {"validannotation", 6, ValidAnnotation,
     "number ValidAnnotation(image source, number id)\n\t1 when there is an annotation with this number"},
    {"getnthannotationid", 2, GetNthAnnotationID,
     "number GetNthAnnotationID(image source, number n)\n"
     "\tNumber of the nth annotation, counted from 1 for the newest"},
    {"isannotationselected", 2, IsAnnotationSelected,
     "number IsAnnotationSelected(image source, number id)\n\t1 when the annotation is selected"},
    {"selectannotation", 2, SelectAnnotation,
     "void SelectAnnotation(image source, number id)\n\tSelects an annotation"},
    {"deselectannotation", 2, DeselectAnnotation,
     "void DeselectAnnotation(image source, number id)\n\tDeselects an annotation"},
    {"deleteannotation", 2, DeleteAnnotation,
     "void DeleteAnnotation(image source, number id)\n\tRemoves an annotation"},
    {"offsetannotation", 4, OffsetAnnotation,
     "void OffsetAnnotation(image source, number id, number dx, number dy)\n"
     "\tMoves an annotation by a distance"},
    {"moveannotation", 6, MoveAnnotation,
     "void MoveAnnotation(image source, number id, number top, number left, number bottom, number right)\n"
     "\tMoves an annotation to a rectangle within the image"},
    {"setannotationrect", 6, SetAnnotationRect,
     "void SetAnnotationRect(image source, number id, number top, number left, number bottom, number right)\n"
     "\tMoves an annotation to a rectangle"},
    {"getannotationrect", 6, GetAnnotationRect,
     "void GetAnnotationRect(image source, number id, number top, number left, number bottom, number right)\n"
     "\tGives the rectangle of an annotation in four variables"},
    {"fillcircle", 7, FillCircle,
     "void FillCircle(image source, number x, number y, number radius [, number red = 1, number green = 0, number "
     "blue = 0])\n"
     "\tDraws a disc over an image"},
    {"framecircle", 7, FrameCircle,
     "void FrameCircle(image source, number x, number y, number radius [, number red = 1, number green = 0, number "
     "blue = 0])\n"
     "\tDraws a circle over an image"},
    {"fillrect", 8, CheckRect<kFillRect>,
     "void FillRect(image source, number top, number left, number bottom, number right [, number red, "
     "number green, number blue])\n"
     "\tAccepted for old scripts, without an effect"},
    {"framerect", 8, CheckRect<kFrameRect>,
     "void FrameRect(image source, number top, number left, number bottom, number right [, number red, "
     "number green, number blue])\n"
     "\tAccepted for old scripts, without an effect"},
    {"setannotationbackground", 3, CheckBackground,
     "void SetAnnotationBackground(image source, number id, number value)\n"
     "\tAccepted for old scripts, without an effect"},
    {"createvectormap", 8, VectorMap,
     "void CreateVectorMap(image x, image y [, number stepX = 16 [, number stepY = stepX [, number magnification = "
     "10 [, number red = 0, number green = 0, number blue = 0]]]])\n"
     "\tDraws arrows for the vectors of two images"},
    {"vectormap", 8, VectorMap,
     "void VectorMap(image x, image y [, number stepX = 16 [, number stepY = stepX [, number magnification = 10 [, "
     "number red = 0, number green = 0, number blue = 0]]]])\n"
     "\tAs CreateVectorMap"},
};

} // namespace

std::span<const TScriptBuiltin> AnnotationBuiltins()
{
    return kBuiltins;
}
