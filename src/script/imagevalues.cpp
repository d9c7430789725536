/*
 * Applies script operators to images and volumes element by element, makes the images that formula
 * names stand for, and links images with their documents and with script arrays. Selections and
 * masks take one path: TElements brings the operands to a common storage order, sizes are checked,
 * and NewFrom fills a copy of a model object in parallel. Calibration and origin that the model
 * lacks then come from the other operands. FillByFormula reads the program-wide expression size,
 * which has to be set before.
 */
#include "script/imagevalues.h"

#include "core/parallel.h"
#include "core/report.h"
#include "displayobjects/selection.h"
#include "documents/image.h"
#include "documents/image3d.h"
#include "documents/imagefunctions.h"
#include "documents/imagestack.h"
#include "script/arguments.h"
#include "script/evaluator.h"
#include "script/scriptarray.h"
#include "script/tokenizer.h"

#include <QHash>

#include <algorithm>
#include <utility>
#include <vector>

namespace {

constexpr qint64 kLeastElements = 65536; ///< that are worth a thread

/// The elements of an image or volume in storage order, or one number for all.
struct TElements {
    // A read-only view of one operand. A number leaves step at 0, so every index reads the same
    // value and loops need no separate case for it.
    TElements(const TScriptVariable &value, bool centred)
    {
        if (const TImage *const image = value.Image()) {
            TArray array = image->array;
            if (centred)
                array.ShiftQuadrants();
            Take(array);
            size = {array.width, array.height, 1};
        } else if (const TImage3D *const volume = value.Volume()) {
            TArray3D array = volume->voxels;
            if (centred)
                array.ConvertToReciprocalSpaceStorage();
            Take(array);
            size = {array.nx, array.ny, array.nz};
        } else {
            number = VariableToComplex(value);
            isComplex = value.type == kComplexType;
            start = reinterpret_cast<const float *>(&number);
        }
    }
    TElements(const TElements &) = delete; // start may point into the object itself

    template<typename T>
    void Take(const T &array)
    {
        data = array.data;
        // Read is called on the member, not on the parameter, because the caller's array ends with
        // the constructor while start is needed as long as this object lives.
        start = data.Read();
        isComplex = array.isComplex;
        // Indexes count elements, not floats: complex element 3 is at floats 6 and 7, real element
        // 3 at float 3.
        step = isComplex ? 2 : 1;
    }
    float Real(qint64 i) const { return start[i * step]; }
    float Imaginary(qint64 i) const { return isComplex ? start[i * step + 1] : 0; }
    /// What comparisons of complex data look at.
    float Modulus(qint64 i) const { return isComplex ? std::hypot(Real(i), Imaginary(i)) : Real(i); }

    TPixelBlock data;
    std::complex<float> number = 0;
    const float *start = nullptr;
    int step = 0;
    bool isComplex = false;
    std::array<int, 3> size{}; ///< zeros for a number
};

bool IsCentred(const TScriptVariable &value)
{
    if (const TImage *const image = value.Image())
        return image->array.fourierOrder;
    return value.Volume() && value.Volume()->voxels.fourierOrder;
}

void RequireSameSize(const TElements &a, const TElements &b)
{
    // A number as b fits any a, but a number as a has size zeros and fails against an image. All
    // extents count: 2 x 8 and 8 x 2 differ although both have 16 elements.
    if (b.step && a.size != b.size)
        throw TScriptException{"Image sub-expressions are of different sizes"};
}

bool IsTrueValue(float value)
{
    // Magnitudes below 1 are false: 0.5 and -0.9 are false, 1 and -1 are true. The negated test
    // makes NaN true, since NaN < 1 is false.
    return !(std::abs(value) < 1);
}

/// An image or volume that looks like the source and has other values, which the fill
/// function writes for the range of elements that it is given.
template<typename TFill>
TScriptVariable NewFrom(const TScriptVariable &source, bool isComplex, bool centred, TFill fill)
{
    const int kind = isComplex ? TArray::kComplex : TArray::kReal;
    const auto fillAll = [&fill](auto &array) {
        // Write is called once, before the ranges are shared out, so that all threads use one
        // pointer. The fill function has to write every element of its range and none outside.
        float *const target = array.Write();
        ParallelRanges(array.count, kLeastElements,
                       [target, &fill](qint64 begin, qint64 end) { fill(target, begin, end); });
    };
    if (const TImage *const model = source.Image()) {
        TRef<TImage> image = TRef<TImage>::Adopt(new TImage(*model));
        image->array = TArray::Unfilled(model->width, model->height, kind);
        fillAll(image->array);
        // The operands were read in this order, so the flag has to say the same of the new values
        // before the change is announced.
        image->array.fourierOrder = centred;
        image->ContentChanged();
        return image;
    }
    const TImage3D &model = *source.Volume();
    TRef<TImage3D> volume = TRef<TImage3D>::Adopt(new TImage3D(model));
    volume->voxels = TArray3D::Unfilled(model.nx, model.ny, model.nz, kind);
    fillAll(volume->voxels);
    volume->voxels.fourierOrder = centred;
    volume->ContentChanged();
    return volume;
}

/// Whether the pixels of two make a transform that returns to real values.
TScriptVariable MadeOf(const TScriptVariable &a, const TScriptVariable &b, TScriptVariable result)
{
    if (a.Image() && b.Image())
        result.Image()->returnsToReal = ReturnToReal(*a.Image(), *b.Image());
    return result;
}

/// What formulas, in front of others, lack.
TScriptVariable Calibrated(TScriptVariable result, const TScriptVariable &other)
{
    if (result.Image() && other.Image()) {
        // Only gaps are filled, so in nested calls the inner operand wins over the outer one. In
        // iradius > picture the formula image is the model and can get its calibration from the
        // picture.
        TakeMissingCalibration(*result.Image(), *other.Image());
        TakeMissingOrigin(*result.Image(), *other.Image());
    }
    return result;
}

void RequireObject(const TScriptVariable &value, const char *missing)
{
    // A variable can be of image type and hold no object. The run ends here, before TElements
    // would read such a value as a number.
    if ((value.IsImage() && !value.Image()) || (value.IsVolume() && !value.Volume()))
        ScriptError(missing);
}

} // namespace

TScriptVariable SelectElements(const TScriptVariable &condition, const TScriptVariable &whenTrue,
                               const TScriptVariable &whenFalse)
{
    RequireObject(condition, "Trying to assign a NULL image");
    RequireObject(whenTrue, "Condition TRUE is trying to assign a NULL image");
    RequireObject(whenFalse, "Condition FALSE is trying to assign a NULL image");
    // One operand in reciprocal order is enough to bring all of them to it, since index i has to
    // mean the same place in each.
    const bool centred = IsCentred(condition) || IsCentred(whenTrue) || IsCentred(whenFalse);
    const TElements chosen(condition, centred), a(whenTrue, centred), b(whenFalse, centred);
    RequireSameSize(chosen, a);
    RequireSameSize(chosen, b);

    const bool isComplex = a.isComplex || b.isComplex;
    // The result is of the kind of what it is chosen from.
    const TScriptVariable &model = a.step ? whenTrue : b.step ? whenFalse : condition;
    TScriptVariable result = NewFrom(model, isComplex, centred, [&](float *target, qint64 begin, qint64 end) {
        for (qint64 i = begin; i < end; ++i) {
            const TElements &branch = IsTrueValue(chosen.Real(i)) ? a : b;
            if (isComplex) {
                target[2 * i] = branch.Real(i);
                target[2 * i + 1] = branch.Imaginary(i);
            } else {
                target[i] = branch.Real(i);
            }
        }
    });
    result = MadeOf(whenTrue, whenFalse, std::move(result));
    return Calibrated(Calibrated(std::move(result), whenFalse), condition);
}

TScriptVariable MaskOf(const TScriptVariable &left, int operation, const TScriptVariable &right)
{
    // Pixels are equal to a number either way, as in AreInOrder.
    if (right.IsNumber() && operation < kAnd && std::islessgreater(VariableToNumber(right), float(right.inImages))) {
        // Operations that hold between equal values also accept the number's other form, by or;
        // the rest exclude it, by and. Say the number is p and inImages is q, the next float
        // above. A pixel of q fails <= p but equals q, so <= gives 1; it passes > p but fails !=
        // q, so > gives 0.
        const bool withEqual = Holds(0, operation, 0);
        return MaskOf(MaskOf(left, operation, VariableToNumber(right)), withEqual ? kOr : kAnd,
                      MaskOf(left, withEqual ? kEqual : kNotEqual, float(right.inImages)));
    }
    const bool centred = IsCentred(left) || IsCentred(right);
    const TElements a(left, centred), b(right, centred);
    RequireSameSize(a, b);

    const auto mask = [&](auto holds) {
        const auto fill = [&, holds](float *target, qint64 begin, qint64 end) {
            for (qint64 i = begin; i < end; ++i)
                target[i] = holds(i);
        };
        return Calibrated(MadeOf(left, right, NewFrom(left, false, centred, fill)), right);
    };
    // One complex side switches both to Modulus: 3+4i > 4 compares 5 with 4. Real data keep their
    // sign, so -3 is less than 2, and a real operand keeps it even opposite a complex one.
    const auto compare = [&](auto holds) {
        if (!a.isComplex && !b.isComplex)
            return mask([&, holds](qint64 i) { return holds(a.Real(i), b.Real(i)); });
        return mask([&, holds](qint64 i) { return holds(a.Modulus(i), b.Modulus(i)); });
    };
    // Compares both parts instead of the modulus, otherwise 3+4i would equal 5. NaN equals
    // nothing, so kNotEqual gives 1 for it.
    const auto equal = [&](qint64 i) { return a.Real(i) == b.Real(i) && a.Imaginary(i) == b.Imaginary(i); };
    switch (operation) {
    case kLess: return compare(std::less<float>());
    case kLessOrEqual: return compare(std::less_equal<float>());
    case kGreater: return compare(std::greater<float>());
    case kGreaterOrEqual: return compare(std::greater_equal<float>());
    case kEqual: return mask(equal);
    case kNotEqual: return mask([&](qint64 i) { return !equal(i); });
    case kAnd:
        return compare([](float x, float y) { return IsTrueValue(x) && IsTrueValue(y); });
    case kOr:
        return compare([](float x, float y) { return IsTrueValue(x) || IsTrueValue(y); });
    }
    return {};
}

// --- images from formulas

int FormulaOf(const QString &name)
{
    // Keys have to be lower case because the name is lowered before the lookup. An unknown name
    // gives 0, which is kNoFormula.
    static const QHash<QString, int> formulas = {
        {"icol", kColumnFormula},     {"icolumn", kColumnFormula}, {"irow", kRowFormula},
        {"iplane", kPlaneFormula},    {"iradius", kRadiusFormula}, {"itheta", kThetaFormula},
        {"iphi", kPhiFormula},        {"iwidth", kWidthFormula},   {"iheight", kHeightFormula},
        {"idepth", kDepthFormula},    {"ipoints", kPointsFormula},
    };
    return formulas.value(name.toLower());
}

namespace {

/// Value at a point whose coordinates count from the upper left corner and from the
/// centre.
float FormulaValue(int formula, bool isVolume, const std::array<int, 3> &corner,
                   const std::array<int, 3> &centre)
{
    const auto [x, y, z] = std::array<float, 3>{float(centre[0]), float(centre[1]), float(centre[2])};
    switch (formula) {
    case kColumnFormula: return float(corner[0]);
    case kRowFormula: return float(corner[1]);
    case kPlaneFormula: return float(corner[2]);
    case kRadiusFormula: return std::sqrt(x * x + y * y + z * z);
    case kPhiFormula: return std::atan2(y, x);
    // Theta in a volume is the angle from the z axis, from 0 to pi: x = y = 0 with z = 1 gives 0,
    // and x = 1 with y = z = 0 gives pi / 2. In an image it equals phi, the angle in the plane.
    default: return isVolume ? std::atan2(std::hypot(x, y), z) : std::atan2(y, x);
    }
}

void Fill(float *target, int formula, int width, int height, int depth)
{
    const bool isVolume = depth > 1;
    // The rows of all planes are shared out as one range: with height 3, row 7 is y = 1 in plane z
    // = 2.
    ParallelRanges(qint64(height) * depth, 64, [=](qint64 begin, qint64 end) {
        for (qint64 row = begin; row < end; ++row) {
            const int y = int(row % height), z = int(row / height);
            float *const line = target + row * width;
            // The centre is the element at half the size, rounded down: width 4 gives x from -2 to
            // 1, width 5 from -2 to 2.
            for (int x = 0; x < width; ++x)
                line[x] = FormulaValue(formula, isVolume, {x, y, z},
                                       {x - width / 2, y - height / 2, isVolume ? z - depth / 2 : 0});
        }
    });
}

const char *TitleOf(int formula)
{
    // Indexed by TFormula, so the order has to follow the enum. FillByFormula returns before it
    // could ask for the formulas after kPhiFormula.
    static const char *const kTitles[] = {"", "icol", "irow", "iplane", "iradius", "itheta", "iphi"};
    return kTitles[formula];
}

} // namespace

void FillByFormula(TScriptVariable &variable, int formula)
{
    const int width = ImageExpressionSize.width(), height = ImageExpressionSize.height(),
              depth = ExpressionDepth;
    const bool isKnown = width > 0 && height > 0;
    if (formula >= kWidthFormula) {
        if (isKnown || formula == kDepthFormula) {
            // Follows the order of the enum from kWidthFormula on. The product starts with a
            // float, so it cannot overflow an int, and depth 0 counts as one plane: 4 x 3 gives
            // 12.
            const float values[] = {float(width), float(height), float(depth),
                                    float(width) * height * std::max(depth, 1)};
            TakeNumber(variable, values[formula - kWidthFormula]);
        } else if (!variable.IsNumber()) {
            ScriptError("unknown image dimensions");
        }
        return;
    }

    const bool needsVolume = formula == kPlaneFormula || formula == kPhiFormula;
    if (!isKnown || (needsVolume && depth < 1))
        ScriptError("unknown image dimensions");
    if (depth > 0) {
        // Values depend only on formula and size, so a volume that fits is kept. The variable must
        // therefore not come with the values of another formula, which would stay in it.
        const TImage3D *const before = variable.Volume();
        if (before && before->nx == width && before->ny == height && before->nz == depth)
            return;
        TRef<TImage3D> volume = TRef<TImage3D>::Adopt(new TImage3D(width, height, depth, TArray::kReal));
        Fill(volume->voxels.Write(), formula, width, height, depth);
        volume->ContentChanged();
        volume->SetTitle(TitleOf(formula));
        variable = TScriptVariable(std::move(volume));
        return;
    }
    const TImage *const before = variable.Image();
    if (before && before->width == width && before->height == height)
        return;
    TRef<TImage> image = TRef<TImage>::Adopt(new TImage(width, height));
    Fill(image->array.Write(), formula, width, height, 1);
    image->ValuesChanged();
    image->SetName(formula == kThetaFormula ? "theta" : TitleOf(formula));
    variable = TScriptVariable(std::move(image));
}

// --- images on screen

TImage *ShownImage(const TScriptVariable &value)
{
    if (TImage3D *const volume = value.Volume())
        return volume->SectionImage();
    if (const TImageStack *const stack = value.Stack())
        return stack->currentImage;
    return value.Image();
}

TScriptVariable DocumentOf(TImage *image)
{
    if (TImage3D *const volume = image ? VolumeOf(*image) : nullptr)
        return TRef<TImage3D>(volume);
    if (TImageStack *const stack = image ? StackOf(*image) : nullptr)
        return TRef<TImageStack>(stack);
    return TRef<TImage>(image);
}

void SetOrigin(const TScriptVariable &value, const TOrigin &origin)
{
    const auto give = [&origin](TDocument &document) {
        // The whole origin is replaced, then the old image number is put back: a document with
        // image 3 keeps 3 whatever the new origin says.
        const int image = std::exchange(document.origin, origin).image; // which has come with the values
        document.origin.image = image;
    };
    const auto giveToMember = [&give](TDocument &image) { // which may come from another file than the others
        const auto header = image.origin.header;
        give(image);
        image.origin.header = header;
    };
    // There is no return here: for a volume the last branch gives the origin to its section image
    // as well.
    if (TImage3D *const volume = value.Volume())
        give(*volume);
    if (TImageStack *const stack = value.Stack()) {
        give(*stack);
        for (TObject *const image : *stack)
            giveToMember(*static_cast<TImage *>(image));
    } else if (TImage *const image = ShownImage(value)) {
        give(*image);
    }
}

TArray PixelsInside(TSelection &selection, const TArray &picture)
{
    const int floats = picture.isComplex ? 2 : 1;
    const float *const pixels = picture.Read();
    const QRect rect = selection.imageRect.ToIRect().ToRect() & QRect(0, 0, picture.width, picture.height);
    // Each row has its own vector, so threads need no lock, and joining them in order gives the
    // same result however the rows were shared out.
    std::vector<std::vector<float>> rows(rect.height());
    ParallelItems(rect.height(), [&](int row) {
        for (int x = rect.left(), y = rect.top() + row; x <= rect.right(); ++x) {
            const float *const pixel = pixels + (qint64(y) * picture.width + x) * floats;
            if (selection.Contains(QPointF(x, y), false))
                rows[row].insert(rows[row].end(), pixel, pixel + floats);
        }
    });
    std::vector<float> inside;
    for (const std::vector<float> &row : rows)
        inside.insert(inside.end(), row.begin(), row.end());
    // A selection too small to contain a pixel position still gives the pixel under its middle,
    // unless that lies outside the picture; then the row has no elements.
    const QPoint middle = selection.PixelUnderMiddle();
    if (inside.empty() && QRect(0, 0, picture.width, picture.height).contains(middle)) {
        const float *const pixel = pixels + (qint64(middle.y()) * picture.width + middle.x()) * floats;
        inside.assign(pixel, pixel + floats);
    }
    return TArray(int(inside.size()) / floats, picture.isComplex ? TArray::kComplex : TArray::kReal, inside.data());
}

// --- arrays of scripts as images of one row

namespace {

TArray RowOf(const ScriptArray &array)
{
    TArray row(array.Count(), array.IsComplex() ? TArray::kComplex : TArray::kReal);
    float *target = row.Write();
    for (const TScriptVariable &item : array.items) {
        if (row.isComplex) {
            *target++ = float(item.number.real());
            *target++ = float(item.number.imag());
        } else {
            *target++ = VariableToNumber(item);
        }
    }
    return row;
}

} // namespace

TRef<TImage> TImage::FromScriptArray(const ScriptArray &array)
{
    return TRef<TImage>::Adopt(new TImage(RowOf(array), 90));
}

void TImage::AssignFromScriptArray(const ScriptArray &source)
{
    // A mismatch shows a message and leaves the image as it was. Width and height are not updated
    // below, so the new row has to have exactly the size that they state.
    if (height != 1) {
        ShowMessage("The Height of the Image must be 1 for assignment with a ScriptArray");
        return;
    }
    if (width != source.Count()) {
        ShowMessage("Width of Image and Length of 1D Array are not the same");
        return;
    }
    array = RowOf(source);
    ScaleChanged();
}
