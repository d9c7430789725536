/*
 * Carries out what a script assigns, declares or gets back from calls, by matching the type of a
 * target variable with that of the value. AssignVariable dispatches on the target's type and
 * writes into the object already there where kind and size fit; otherwise Replace puts in a new
 * document and hands on the old one's name and view. StoreResult hands over the value's object
 * through Taken where it can, and leaves the remaining pairs to AssignVariable. BecomeDeclared,
 * TakeOrigin and LetGoOfFile are separate steps that settle the declared type, the name and the
 * file of a variable's document.
 */
#include "core/errors.h"
#include "core/format.h"
#include "core/matrix.h"
#include "core/report.h"
#include "core/view.h"
#include "documents/image.h"
#include "documents/image3d.h"
#include "documents/imagestack.h"
#include "fileformats/mrc.h"
#include "script/evaluator.h"
#include "script/imagevalues.h"
#include "script/interpreter.h"
#include "script/refresh.h"
#include "script/scriptarray.h"

// How values become what their target holds. Pairs without a conversion end the run.

namespace {

// Complex values pass too, so whoever gets true must still ask which of the two it is before
// reading the number.
bool IsScalar(const TScriptVariable &value)
{
    return value.IsNumber() || value.type == kComplexType;
}

// Empty for a value without a document, which Rename ignores; the two can be chained without a
// check between them.
QString NameOf(const TScriptVariable &value)
{
    if (const TImage3D *const volume = value.Volume())
        return volume->title;
    if (const TImageStack *const stack = value.Stack())
        return stack->title;
    return value.Image() ? value.Image()->name : QString();
}

void Rename(const TScriptVariable &value, const QString &name)
{
    // An empty name means that there was none to hand on, so the document keeps the one it has.
    if (name.isEmpty())
        return;
    if (TImage3D *const volume = value.Volume())
        volume->SetTitle(name);
    else if (TImageStack *const stack = value.Stack())
        stack->SetName(name);
    else if (TImage *const image = value.Image())
        image->SetName(name);
}

// Null when there is no document; Replace then leaves out everything that concerns the window.
TView *ViewOf(const TScriptVariable &value)
{
    if (const TImageStack *const stack = value.Stack())
        return stack->window;
    if (const TImage3D *const volume = value.Volume())
        return volume->widget;
    return value.Image() ? value.Image()->widget : nullptr;
}

/// Complex variables hold complex data, whatever they are given.
void KeepComplex(const TScriptVariable &variable, int type)
{
    // Works in one direction: a real type leaves complex data as it is. The type is a parameter
    // because callers also pass one that the variable doesn't have itself, such as the declared
    // one.
    if (type == kComplexImageType && variable.Image() && !variable.Image()->isComplex)
        variable.Image()->MakeComplex();
    if (type == kComplexVolumeType && variable.Volume() && !variable.Volume()->isComplex)
        variable.Volume()->MakeComplex();
}

// Real and complex count as the same kind, an image and a volume do not. This decides whether a
// variable may keep its own type when its object is exchanged.
bool AreOfOneKind(int a, int b)
{
    return (IsImageType(a) && IsImageType(b)) || (IsVolumeType(a) && IsVolumeType(b));
}

/// A new document takes the name of the old one and its place in the window.
void Replace(TScriptVariable &target, TScriptVariable replacement)
{
    // Type, name, naming flag and view must all be read here, since the move below overwrites the
    // target that they come from.
    const int type = target.type;
    const bool hadObject = target.HasObject() && ShownImage(target), wasNamed = target.isNamed;
    const QString name = hadObject ? NameOf(target) : QString();
    TView *const view = ViewOf(target);
    const TScriptVariable::TObjectOfValue before = target.object; // until its window has let go

    target = std::move(replacement);
    // The former type comes second and so wins over the declared one. A variable of
    // kComplexImageType that receives a kImageType value ends as kComplexImageType again, and
    // KeepComplex then converts the data to match. For a value of another kind neither matches,
    // and the type that it brought stays.
    for (const int own : {int(target.declaredType), type}) {
        if (AreOfOneKind(target.type, own))
            target.type = own;
    }
    KeepComplex(target, target.type);
    // Comes after the move, so a name given to the replacement before the call survives only if
    // the target had none.
    Rename(target, name);
    target.isNamed |= wasNamed;
    // Objects drawn on the old image are dropped only when width or height differs. The old image
    // must be read before SetShownImage puts the next one in its place.
    if (TImage *const next = view ? ShownImage(target) : nullptr) {
        const TImage *const shown = view->ShownImage();
        if (shown && (shown->width != next->width || shown->height != next->height))
            DropDrawnObjects(*shown);
        view->SetShownImage(next);
        RefreshObject(target);
    }
}

/// Scripts may go on without it.
[[noreturn]] void ThrowMissing(const char *text, const TScriptVariable &value)
{
    throw TScriptException{MissingText(text, value)};
}

// The counterpart of ThrowMissing that "try" can't catch. Which of the two is used differs by
// target: a missing source image is thrown for an image, vector, matrix or stack, but ends the run
// in AssignToVolume.
[[noreturn]] void FailMissing(const char *text, const TScriptVariable &value)
{
    ScriptError(MissingText(text, value));
}

/// How many images its stack or volume has. A file that holds them all is not that of a copy of one.
int CountWithOthers(const TImage &image)
{
    return MRCContentOf(image).nz;
}

/// The section that the volume shows, with name and calibration.
TRef<TImage> ShownSection(TImage3D &volume)
{
    const TImage *const section = volume.SectionImage();
    // An empty reference when the volume has no section to show; callers have to expect it.
    if (!section)
        return {};
    auto image = TRef<TImage>::Adopt(new TImage(*section));
    image->SetName(section->name);
    image->origin = section->origin;
    // A single section is all that the volume has, so it may keep the origin. One of several is
    // only a part, and saving it as if it were the whole file would lose the others.
    if (volume.nz > 1)
        image->origin.Leave();
    return image;
}

/// Nothing else has it yet, though operators may have changed it.
bool IsOpenedFile(const TScriptVariable &value)
{
    // Values that ReadVariable made have kCopy and fall out here, as does an origin that went
    // through Without, which sets kSource.
    const TImage *const image = value.hold == TScriptVariable::kOwn ? ShownImage(value) : nullptr;
    return image && image->origin.state != TOrigin::kSource;
}

/// An image as the only section of a volume. An MRC file holds both alike.
TRef<TImage3D> MakeVolume(const TScriptVariable &value)
{
    // The value must have an image, since it is dereferenced unchecked; each caller in this file
    // has tested that before.
    const TImage &image = *value.Image();
    const auto volume = TRef<TImage3D>::Adopt(
        new TImage3D(image.width, image.height, 1, TArray::kReal, image.axisAngle));
    *volume = image;
    volume->returnsToReal = image.returnsToReal;
    volume->TakeScale(image, 1);
    volume->SetTitle(image.name);
    volume->ComeFrom(image);
    // The volume keeps the file name only for an opened MRC file with this one image. An image out
    // of a file with 20 has an nz of 20, so its volume gets no file name and can't stand for the
    // whole file.
    const bool isMRCFile = !image.FilePath().isEmpty() && image.origin.saveType == kSaveMRC;
    if (IsOpenedFile(value) && isMRCFile && CountWithOthers(image) == 1)
        volume->SetFileName(image.FilePath());
    return volume;
}

// The stack has to exist first, because its image is given a plain pointer to it.
TRef<TImageStack> MakeStack(const TImage &image)
{
    auto stack = TRef<TImageStack>::Adopt(new TImageStack);
    stack->AppendImage(new TStackImage(image, stack.Get()));
    return stack;
}

/// An image for a variable that holds several: one that was opened takes the place of all, and so
/// does any where an image was declared.
bool ReplacesAll(const TScriptVariable &target, const TScriptVariable &value)
{
    // A variable declared as an image can hold a volume, because AssignToImage puts volumes of
    // several sections in place of its image. The next image then replaces that volume instead of
    // being written into it.
    return value.Image() && (target.Volume() || target.Stack())
           && (IsImageType(target.declaredType) || IsOpenedFile(value));
}

/// An image as what the variable holds, or was declared to.
TScriptVariable AsHeldBy(const TScriptVariable &target, const TScriptVariable &image)
{
    // Called after ReplacesAll, which guarantees both the image and a volume or stack in the
    // target. Unless an image was declared, the image is wrapped as the only section or member of
    // that kind.
    if (!IsImageType(target.declaredType))
        return target.IsVolume() ? TScriptVariable(MakeVolume(image)) : MakeStack(*image.Image());
    return image;
}

// --- by the type of the target

void AssignToString(TScriptVariable &target, const TScriptVariable &value)
{
    // The parts of a complex number are cut to float before they are formatted. StoreResult has
    // its own rules for results and comes here only for what isn't a fraction or complex.
    if (value.IsNumber())
        target = NumberText(value);
    else if (value.type == kComplexType)
        target = FormatComplex(float(value.number.real()), float(value.number.imag()));
    else if (value.type == kStringType)
        target = value;
    else
        RefuseValue(target, value);
}

void Fill(TImage &image, const TScriptVariable &number)
{
    // The image is made complex first, so that it can take both parts of the constant. A plain
    // number goes straight into the array, past the image, which is why ScaleChanged has to
    // follow.
    if (number.type == kComplexType) {
        image.MakeComplex();
        image.AssignComplexConstant(VariableToComplex(number));
    } else {
        image.array = VariableToNumber(number);
        image.ScaleChanged();
    }
}

// Numbers, vectors, matrices, arrays and images of equal size are written into the present image,
// so its window and name stay. Other images, volumes of several sections and stacks go through
// Replace.
void AssignToImage(TScriptVariable &target, const TScriptVariable &value)
{
    TImage *const image = target.Image();
    if (IsScalar(value)) {
        // A number has no size from which an image could be made, so the target must already have
        // one.
        if (!image)
            FailMissing("Invalid assignment. The Image %1 does not exist", target);
        Fill(*image, value);
        RefreshObject(target);
        // Later images assigned to this variable are now made complex too, through KeepComplex.
        if (value.type == kComplexType)
            target.type = kComplexImageType;
    } else if (value.IsImage()) {
        const TImage *const source = value.Image();
        if (!source)
            ThrowMissing("The Image %1 does not exist", value);
        if (source == image)
            return;
        // A source of 512 x 512 for a target of 256 x 256 goes through Replace instead of a copy
        // of pixels. The copy carries the source's name, which lasts only where the target had no
        // name to hand on.
        if (!image || image->width != source->width || image->height != source->height) {
            TScriptVariable copy = value;
            Rename(copy, source->name);
            return Replace(target, std::move(copy));
        }
        *image = *source;
        // A real source must not leave real data in a variable of complex type.
        KeepComplex(target, target.type);
        RefreshObject(target);
    } else if (value.IsVolume()) {
        if (!value.Volume())
            ThrowMissing("The Image %1 does not exist", value);
        // A volume of one section counts as an image. The call repeats itself once with that
        // section, which then takes the branch for images.
        if (value.Volume()->nz == 1)
            return AssignToImage(target, ShownSection(*value.Volume()));
        TScriptVariable copy = value;
        Rename(copy, NameOf(value));
        // Must be noted before Replace, which gives the variable the volume's type: image and
        // volume aren't of one kind, so the complex declaration would be lost. Only a complex
        // variable that was still without an image passes it on to the volume.
        const bool isComplex = target.type == kComplexImageType && !image;
        Replace(target, std::move(copy));
        if (isComplex)
            KeepComplex(target, kComplexVolumeType);
    } else if (value.IsStack()) {
        if (!value.Stack())
            ThrowMissing("The ImageStack %1 does not exist", value);
        TScriptVariable copy = value;
        Rename(copy, NameOf(value));
        Replace(target, std::move(copy));
    } else if (const Vector *const vector = value.GetVector()) {
        // An empty variable gets a new image made from the values; an existing one takes them over
        // itself. Matrices and arrays below follow the same rule.
        if (image)
            image->AssignFromVector(*vector);
        else
            Replace(target, TRef<TImage>::Adopt(new TImage(*vector)));
        RefreshObject(target);
    } else if (const Matrix *const matrix = value.GetMatrix()) {
        if (image)
            image->AssignFromMatrix(*matrix);
        else
            Replace(target, TRef<TImage>::Adopt(new TImage(*matrix)));
        RefreshObject(target);
    } else if (const ScriptArray *const array = value.Array()) {
        if (image)
            image->AssignFromScriptArray(*array);
        else
            Replace(target, TImage::FromScriptArray(*array));
        RefreshObject(target);
    } else {
        RefuseValue(target, value);
    }
}

void FillVolume(const TScriptVariable &target, const TScriptVariable &value)
{
    TImage3D *const volume = target.Volume();
    if (!volume)
        FailMissing("Invalid assignment. The Image %1 does not exist", target);
    // Voxels have to be complex before FillComplex can write both parts.
    if (value.type == kComplexType) {
        volume->MakeComplex();
        volume->voxels.FillComplex(VariableToComplex(value));
    } else {
        volume->voxels.Fill(VariableToNumber(value));
    }
    // The voxels were filled past the volume, so it is told of the change before its window is
    // refreshed.
    volume->ContentChanged();
    RefreshObject(target);
}

// Here an existing volume is strict about images: one of another width or height is an error that
// "try" can catch, not a reason to replace the volume. Volumes of another size and stacks do
// replace it.
void AssignToVolume(TScriptVariable &target, const TScriptVariable &value)
{
    TImage3D *const volume = target.Volume();
    if (IsScalar(value)) {
        FillVolume(target, value);
    } else if (value.IsImage()) {
        const TImage *const image = value.Image();
        if (!image)
            FailMissing("The Image %1 does not exist", value);
        if (!volume)
            return Replace(target, MakeVolume(value));
        // The number of sections isn't compared, so an image of 100 x 100 is accepted by a volume
        // of 100 x 100 x 50.
        if (image->width != volume->nx || image->height != volume->ny)
            throw TScriptException{"Images need to have the same dimensions"};
        *volume = *image;
        RefreshObject(target);
    } else if (value.IsVolume()) {
        const TImage3D *const source = value.Volume();
        if (!source)
            FailMissing("The Image3D %1 does not exist", value);
        if (source == volume)
            return;
        // All three sizes must agree for a copy in place; a different nz alone already leads to
        // Replace.
        if (!volume || volume->nx != source->nx || volume->ny != source->ny || volume->nz != source->nz)
            return Replace(target, value);
        *volume = *source;
        KeepComplex(target, target.type);
        RefreshObject(target);
    } else if (value.IsStack()) {
        if (!value.Stack())
            FailMissing("The ImageStack %1 does not exist", value);
        Replace(target, TRef<TImage3D>::Adopt(new TImage3D(*value.Stack())));
    } else {
        RefuseValue(target, value);
    }
}

void AssignToVector(TScriptVariable &target, const TScriptVariable &value)
{
    // Dereferenced unchecked: a target of vector type must have its vector, even if it is empty.
    Vector &vector = *target.GetVector();
    if (value.IsNumber())
        vector.Fill(VariableToNumber(value));
    else if (value.IsImage() && !value.Image())
        ThrowMissing("The Image %1 does not exist", value);
    else if (value.Image())
        vector = *value.Image();
    else if (value.GetVector())
        vector = *value.GetVector();
    else
        RefuseValue(target, value);
}

void AssignToMatrix(TScriptVariable &target, const TScriptVariable &value)
{
    Matrix &matrix = *target.GetMatrix();
    // A number goes to the diagonal, where a vector takes it in all its elements.
    if (value.IsNumber())
        matrix.SetDiagonal(VariableToNumber(value));
    else if (value.IsImage() && !value.Image())
        ThrowMissing("The Image %1 does not exist", value);
    else if (value.Image())
        matrix = *value.Image();
    else if (value.GetMatrix())
        matrix = *value.GetMatrix();
    else
        RefuseValue(target, value);
}

/// What every image of the stack becomes.
void FillStack(TScriptVariable &target, const TScriptVariable &value)
{
    TImageStack *const stack = target.Stack();
    if (value.IsImage() && !value.Image())
        ThrowMissing("The Image %1 does not exist", value);
    // Without any image to overwrite, the variable gets a new stack with the given image as its
    // only one.
    if (value.IsImage() && (!stack || stack->Count() == 0))
        return Replace(target, MakeStack(*value.Image()));
    // Comes before the loop, so no image has been changed when this is thrown.
    if (stack && stack->fileBacked)
        throw TScriptException{"The images of a stack on disk can only be changed all together"};
    // An image is assigned to each place, a number fills each image that the stack can give. With
    // a number and no stack the loop doesn't run at all.
    for (int i = 0; stack && i < stack->Count(); ++i) {
        if (value.Image()) {
            stack->AssignImageAt(*value.Image(), i);
        } else if (TImage *const image = stack->GetImage(i)) {
            Fill(*image, value);
        }
    }
    RefreshObject(target);
}

void AssignToStack(TScriptVariable &target, const TScriptVariable &value)
{
    if (value.IsVolume()) {
        if (!value.Volume())
            FailMissing("The 3D Image %1 does not exist", value);
        Replace(target, TRef<TImageStack>::Adopt(new TImageStack(*value.Volume())));
    } else if (value.IsStack()) {
        if (!value.Stack())
            FailMissing("The ImageStack %1 does not exist", value);
        // Assigning a stack to itself must not reach Replace, which would exchange the object for
        // no gain.
        if (value.Stack() != target.Stack())
            Replace(target, value);
    } else if (IsScalar(value) || value.IsImage()) {
        FillStack(target, value);
    } else {
        RefuseValue(target, value);
    }
}

/// What no file has named. Results have no name, and the variables of formulas one that says nothing.
bool BringsName(const TScriptVariable &value, const TScriptVariable &target, bool isReturned)
{
    // The hold decides. A copy of a variable's document brings its name only to a target without a
    // window, and not when that variable is called like a formula. A value of its own brings it
    // only as the result of a function, a reference in either case. Once isNamed is set, none
    // does.
    if (target.isNamed)
        return false;
    if (value.hold == TScriptVariable::kCopy)
        return !ViewOf(target) && !(value.name && FormulaOf(value.name->text));
    return isReturned || value.hold == TScriptVariable::kReference;
}

} // namespace

QString MissingText(const char *text, const TScriptVariable &value)
{
    if (value.name)
        return QString(text).arg(value.Name());
    const auto &[position, why] = CurrentRun.noImage;
    // The stored reason counts only if it was recorded at the position where the run stands now;
    // an older one would explain some other expression.
    return position == CurrentRun.position ? why : QStringLiteral("The expression gives no image");
}

TScriptVariable Taken(TScriptVariable &value)
{
    // The name is read before Own, which may exchange the object, and is put back after it. A
    // value that owns its object already needs no renaming. The caller's value is moved from and
    // must not be read again.
    const QString name = value.hold == TScriptVariable::kOwn ? QString() : NameOf(value);
    value.Own();
    Rename(value, name);
    return std::move(value);
}

void BecomeDeclared(TScriptVariable &variable, int type)
{
    variable.declaredType = type;
    // Read before the conversions, each of which builds a new document that may be called
    // something else.
    const QString name = NameOf(variable);
    // Each new object is finished before it is assigned, so the variable can be source and target
    // at once. Pairs not listed here keep their object.
    if (variable.Image() && IsVolumeType(type))
        variable = MakeVolume(variable);
    else if (variable.Stack() && IsVolumeType(type))
        variable = TRef<TImage3D>::Adopt(new TImage3D(*variable.Stack()));
    else if (variable.Image() && type == kStackType)
        variable = MakeStack(*variable.Image());
    else if (variable.Volume() && type == kStackType)
        variable = TRef<TImageStack>::Adopt(new TImageStack(*variable.Volume()));
    if (NameOf(variable) != name)
        Rename(variable, name);
    // If the kind still differs from the declared one, neither this nor KeepComplex changes
    // anything.
    if (AreOfOneKind(variable.type, type))
        variable.type = type;
    KeepComplex(variable, type);
}

/// Values that come from nowhere will be saved beside the former ones.
static TOrigin Without(TOrigin former, const TOrigin &source)
{
    // State, path and header are replaced, the rest of the former origin stays, its saveType
    // included. An empty path in the source leaves the former path in force.
    former.state = TOrigin::kSource;
    former.path = source.path.isEmpty() ? former.path : source.path;
    former.header = source.header;
    return former;
}

void LetGoOfFile(const TScriptVariable &variable, const TScriptVariable &value)
{
    TImage *const image = ShownImage(variable);
    // A file that the script has saved itself stays with its variable, whatever is assigned.
    if (!image || image->FilePath().isEmpty() || CurrentRun.savedFiles.count(image->FilePath()))
        return;
    // A number or other value without an image counts as an empty origin, so the former path is
    // kept.
    SetOrigin(variable, Without(image->origin, ShownImage(value) ? ShownImage(value)->origin : TOrigin()));
}

void TakeOrigin(TScriptVariable &variable, const TScriptVariable &value, bool isReturned)
{
    const TImage *const source = ShownImage(value);
    TImage *const image = ShownImage(variable);
    if (!source || !image || image == source)
        return;
    const QString name = variable.IsImage() ? source->name : NameOf(value);
    const bool isOpened = IsOpenedFile(value);
    // An opened file brings its name even if it is the same as before. Other values need a
    // different one and the consent of BringsName.
    if (name.isEmpty() || (!isOpened && (name == NameOf(variable) || !BringsName(value, variable, isReturned))))
        return;
    // A copy of a variable's document hands on its name but nothing of its file.
    if (value.hold != TScriptVariable::kCopy) {
        const bool isSameKind = variable.IsImage() == value.IsImage() && variable.IsVolume() == value.IsVolume();
        // The variable stands for the opened file only if it holds as many images as the file and
        // is of the same kind, or the file is MRC. A variable with 1 image given one from a file
        // with 20 fails this and goes through Without.
        const bool isSameFile = isOpened && !source->FilePath().isEmpty()
                                && (isSameKind || source->origin.saveType == kSaveMRC)
                                && CountWithOthers(*image) == CountWithOthers(*source);
        TOrigin origin = isSameFile ? source->origin : Without(image->origin, source->origin);
        origin.saveType = source->origin.saveType;
        SetOrigin(variable, origin);
    }
    // Cleared so that the next value can bring its name as well; BringsName refuses while it is
    // set.
    variable.isNamed = false;
    Rename(variable, name);
}

void RefuseValue(const TScriptVariable &target, const TScriptVariable &value)
{
    RefusePair(target, "=", value);
    if (!target.name)
        return; // no variable of the script
    // For a text abc the log line ends with : "abc" is a text; other types add no reason.
    const QString reason = value.type == kStringType ? QString(": \"%1\" is a text").arg(value.Text()) : QString();
    LogForLine("There is nothing to assign to " + target.Name(), reason);
}

TScriptVariable &AssignVariable(TScriptVariable &target, const TScriptVariable &value)
{
    // Must come before the switch: the target's type is still that of a volume or stack there, and
    // the image would be written into it instead of taking its place.
    if (ReplacesAll(target, value)) {
        Replace(target, AsHeldBy(target, value));
        return target;
    }
    switch (target.type) {
    case kIntType:
        if (value.IsNumber())
            TakeNumber(target, value);
        else
            RefuseValue(target, value);
        break;
    case kComplexType:
        if (value.IsNumber())
            TakeNumber(target, value);
        else if (value.type == kComplexType)
            target = value;
        else
            RefuseValue(target, value);
        break;
    // An empty or number variable takes on the type of an object or complex value. A kIntType
    // variable, in contrast, accepts numbers only.
    case kEmptyType:
    case kNumberType:
        if (value.IsNumber())
            TakeNumber(target, value);
        else if (value.HasObject() || value.type == kComplexType)
            target = value;
        else
            RefuseValue(target, value);
        break;
    case kStringType: AssignToString(target, value); break;
    case kImageType:
    case kComplexImageType: AssignToImage(target, value); break;
    case kVolumeType:
    case kComplexVolumeType: AssignToVolume(target, value); break;
    case kVectorType:
    case kComplexVectorType: AssignToVector(target, value); break;
    case kMatrixType:
    case kComplexMatrixType: AssignToMatrix(target, value); break;
    case kStackType: AssignToStack(target, value); break;
    case kMicroscopeType:
        if (value.Microscope())
            target = value;
        else
            RefuseValue(target, value);
        break;
    default: RefuseValue(target, value);
    }
    return target;
}

// Differs from AssignVariable in that results may be moved out instead of copied: after a branch
// with Taken the value is spent. Cases that break, and types without a case, end in
// AssignVariable.
void StoreResult(TScriptVariable &target, TScriptVariable &value)
{
    switch (target.type) {
    case kEmptyType:
        target = Taken(value);
        return;
    case kNumberType:
        if (value.IsNumber())
            TakeNumber(target, value);
        else
            RefuseValue(target, value);
        return;
    case kComplexType:
        if (IsScalar(value)) {
            // Only number and precision are copied, so the target stays complex even when the
            // result is a plain number.
            target.number = value.number;
            target.precision = value.precision;
        } else if (value.Image()) {
            target = Taken(value);
        } else {
            RefuseValue(target, value);
        }
        return;
    case kStringType:
        // Whole numbers are written as in an assignment, fractions through OnPaper and
        // DecimalText, and complex numbers as two such texts joined by a comma.
        if (value.IsNumber() && value.IsWhole())
            target = NumberText(value);
        else if (value.type == kNumberType)
            target = QString(DecimalText(value.OnPaper()));
        else if (value.type == kComplexType)
            target =
                QString(DecimalText(value.ComplexOnPaper().real()) + ',' + DecimalText(value.ComplexOnPaper().imag()));
        else
            AssignVariable(target, value);
        return;
    case kImageType:
    case kComplexImageType:
        // An image result takes the place of the old image even at equal size, where AssignToImage
        // would copy the pixels.
        if (value.Image())
            return Replace(target, Taken(value));
        if (value.Volume())
            return Replace(target, ShownSection(*value.Volume()));
        // Of a stack only the current image is copied; without one, the assignment below decides.
        if (value.Stack() && value.Stack()->currentImage)
            return Replace(target, TRef<TImage>::Adopt(new TImage(*value.Stack()->currentImage)));
        break;
    case kVolumeType:
    case kComplexVolumeType:
        // Thrown here so that "try" can catch it; AssignToVolume would end the run for the same
        // value.
        if (value.IsImage() && !value.Image())
            ThrowMissing("The Image %1 does not exist", value);
        if (value.Volume())
            return Replace(target, Taken(value));
        break;
    case kVectorType:
    case kComplexVectorType:
        if (value.IsMatrix())
            ScriptError("Cannot assign a Vector from a Matrix");
        break;
    case kStackType:
        // A number or image goes to every image of the stack, while a stack as the result replaces
        // the whole.
        if (IsScalar(value) || value.IsImage())
            return FillStack(target, value);
        if (value.Stack())
            return Replace(target, Taken(value));
        break;
    }
    AssignVariable(target, value);
}
