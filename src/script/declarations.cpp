/*
 * Carries out the declarations of script variables. EvalDeclaration creates each variable, gives
 * it its type and then chooses by the sign behind the name: an array size, constructor arguments,
 * or a first value. Constructor arguments come one at a time from TConstruction, which has to look
 * at the first one early to learn whether it's a title. First values go through Initialise, which
 * either takes over an object or assigns and restores the declared type.
 */
#include "core/errors.h"
#include "core/fileref.h"
#include "core/matrix.h"
#include "documents/image.h"
#include "documents/image3d.h"
#include "documents/imagestack.h"
#include "script/arguments.h"
#include "script/evaluator.h"
#include "script/expressiontarget.h"
#include "script/scriptarray.h"

namespace {

// Below 2^24, so the float count in MakeArray holds this limit and every whole number under it
// exactly.
constexpr int kMostItems = 10'000'000; ///< of arrays

/// The arguments of "image a("title", 512, 512, 0)", evaluated one by one: the last one is
/// computed for the image that the others have made.
class TConstruction {
public:
    explicit TConstruction(const TExpression &declarator) : mDeclarator(declarator)
    {
        if (!HasNext())
            return;
        // The first argument must be evaluated to see whether it's a text. In ("a", 4, 5) it
        // becomes the title and Next starts with 4; in (4, 5) the 4 is kept and Next returns it
        // without evaluating it again.
        Evaluate();
        if (mValue.type == kStringType)
            title = mValue.Text();
        else
            mIsRead = true;
    }
    bool HasNext() const { return mIsRead || mNext < mDeclarator.parts.size(); }
    /// The next argument; a missing one is the syntax error that the comma is missing.
    const TScriptVariable &Next()
    {
        if (!HasNext())
            SyntaxError(kCommaExpected);
        // Clears the mark while testing it, so the kept value is handed out once. The reference
        // returned is to mValue, which the following call overwrites; callers must take what they
        // need before that.
        if (!std::exchange(mIsRead, false))
            Evaluate();
        return mValue;
    }
    int NextInt() { return TruncatedToInt(SeenNumber(Next())); }
    void End() const
    {
        if (HasNext())
            SyntaxError(kParenthesesExpected);
    }

    QString title;

private:
    void Evaluate()
    {
        // Starts from an empty variable, so that an argument with no expression doesn't pass on
        // the value of the one before.
        mValue = TScriptVariable();
        if (const TExpressionPtr &argument = mDeclarator.parts[mNext++])
            ::Evaluate(*argument, mValue);
        CurrentRun.position = mDeclarator.end;
    }

    const TExpression &mDeclarator;
    size_t mNext = 0;
    TScriptVariable mValue;
    bool mIsRead = false; ///< the value is still to be used
};

/// The value behind the sizes is computed for the new object.
void FillFromNext(TScriptVariable &variable, TConstruction &arguments)
{
    // Without a further argument the object stays as its constructor made it.
    if (!arguments.HasNext())
        return;
    // Must outlive both the evaluation and the assignment below, as it names the new object as the
    // target of the expression for that time.
    const TExpressionTarget atWork(variable, variable.type);
    const TScriptVariable value = arguments.Next(); // as a copy no opened file, which would replace the object
    RunOperation([&] { AssignVariable(variable, value); });
}

void ConstructImage(TScriptVariable &variable, TConstruction &arguments)
{
    // Declared one after the other, so width is surely evaluated before height; as arguments of a
    // single call their order would be open.
    const int width = arguments.NextInt(), height = arguments.NextInt();
    CheckNewSize(width, height);
    // The declared type is kept because the assignment below replaces the whole variable; it's put
    // back before the pixels are filled.
    const int type = variable.type;
    const int pixels = type == kComplexImageType ? kComplex64 : kFloat32;
    TRef<TImage> image = TRef<TImage>::Adopt(new TImage(width, height, nullptr, 90, pixels));
    if (!arguments.title.isEmpty())
        image->SetName(arguments.title);
    variable = TScriptVariable(std::move(image));
    variable.type = type;
    variable.isNamed = !arguments.title.isEmpty();
    // Has to come last, since the expression may work on the image that the variable holds by now.
    FillFromNext(variable, arguments);
}

void ConstructVolume(TScriptVariable &variable, TConstruction &arguments)
{
    const int nx = arguments.NextInt(), ny = arguments.NextInt(), nz = arguments.NextInt();
    // Checked before anything is allocated for the three sizes.
    CheckNewSize(nx, ny, nz);
    const int type = variable.type;
    const int kind = type == kComplexVolumeType ? TArray::kComplex : TArray::kReal;
    TRef<TImage3D> volume = TRef<TImage3D>::Adopt(new TImage3D(nx, ny, nz, kind));
    if (!arguments.title.isEmpty())
        volume->SetTitle(arguments.title);
    variable = TScriptVariable(std::move(volume));
    // As for images, the declared type is set again after the variable has been replaced.
    variable.type = type;
    variable.isNamed = !arguments.title.isEmpty();
    FillFromNext(variable, arguments);
}

void Construct(TScriptVariable &variable, const TExpression &declarator)
{
    TConstruction arguments(declarator);
    switch (variable.type) {
    case kIntType:
    case kNumberType:
        TakeNumber(variable, arguments.Next());
        break;
    case kComplexType: {
        const TScriptVariable &first = arguments.Next();
        // A complex argument is copied whole, and a second argument after it is then refused by
        // End.
        if (first.type == kComplexType) {
            variable.number = first.ComplexOnPaper();
        } else {
            // Taken before Next is called again, because first refers to the value that the call
            // overwrites. A single argument 3 gives 3 + 0i, and 3, 4 give 3 + 4i.
            const double real = VariableToDouble(first);
            variable.number = {real, arguments.HasNext() ? VariableToDouble(arguments.Next()) : 0};
        }
        break;
    }
    case kImageType:
    case kComplexImageType:
        ConstructImage(variable, arguments);
        break;
    case kVolumeType:
    case kComplexVolumeType:
        ConstructVolume(variable, arguments);
        break;
    case kMatrixType:
    case kComplexMatrixType: {
        const int rows = arguments.NextInt(), columns = arguments.NextInt();
        CheckNewSize(rows, columns);
        const bool isComplex = variable.type == kComplexMatrixType;
        *variable.GetMatrix() = Matrix(rows, columns, Matrix::kRowMajor, isComplex);
        if (arguments.HasNext())
            arguments.Next(); // a value, which matrices don't take
        break;
    }
    case kVectorType:
    case kComplexVectorType: {
        const int size = arguments.NextInt();
        // A vector is checked as a size with one column.
        CheckNewSize(size, 1);
        *variable.GetVector() = Vector(size, variable.type == kComplexVectorType);
        break;
    }
    // The file name has already been read as the title; any other single argument is evaluated and
    // dropped.
    case kFileType:
        if (!arguments.title.isEmpty())
            variable.object = std::make_shared<TFileRef>(arguments.title);
        else if (arguments.HasNext())
            arguments.Next();
        break;
    }
    // Whatever the type hasn't used is a syntax error, such as the 2 in a number declared with (1,
    // 2).
    arguments.End();
}

void MakeArray(TScriptVariable &variable, const TExpression &declarator)
{
    const float count = std::trunc(EvaluateNumber(*declarator.parts[0]));
    CurrentRun.position = declarator.end;
    // The fraction has been cut off, so 3.9 makes three elements and 0.5 is refused as 0. Written
    // as a negation, the test also refuses a count that is NaN.
    if (!(count >= 1 && count <= kMostItems))
        throw TScriptException{QString("An array has between 1 and %1 elements").arg(kMostItems)};
    const auto array = std::make_shared<ScriptArray>(int(count), variable.type);
    for (TScriptVariable &item : array->items)
        item.name = variable.name;
    // Changed only now, since the elements were made with the declared type that stood here.
    variable.type = kArrayType;
    variable.object = array;
}

/// Images, volumes and stacks are only assigned to variables of their kind.
void CheckFamily(const TScriptVariable &variable, const TScriptVariable &value)
{
    static const struct {
        bool (TScriptVariable::*isKind)() const;
        const char *name, *wanted;
    } kFamilies[] = {
        {&TScriptVariable::IsImage, "Image", "image"},
        {&TScriptVariable::IsVolume, "Image3D", "Image3D"},
        {&TScriptVariable::IsStack, "ImageStack", "ImageStack"},
    };
    for (const auto &family : kFamilies) {
        // Values of none of the three kinds pass, and so does a value of the variable's own kind.
        // The first mismatch ends the check with an error.
        if ((value.*family.isKind)() && !(variable.*family.isKind)())
            ScriptError(QString("Cannot assign a variable of type %1 to %2 which is not an %3 variable")
                            .arg(family.name, variable.Name(), family.wanted));
    }
}

void Initialise(TScriptVariable &variable, const TExpression &declarator)
{
    // Remembered for BecomeDeclared, because the evaluation and the assignment work on the
    // variable itself.
    const int type = variable.type;
    TScriptVariable value;
    EvaluateFor(variable, type, *declarator.parts[0], value);
    CurrentRun.position = declarator.end;

    if (declarator.joiner == kMoveTo) {
        if (!value.IsImage() && !value.IsVolume() && !value.IsStack())
            ScriptError(QString("%1 is not an image or stack variable").arg(SourceOf(*declarator.parts[0])));
        // This way leaves before BecomeDeclared, so the declared type isn't applied to the object
        // taken over.
        value.hold = TScriptVariable::kOwn; // the object itself, also of another variable
        variable = std::move(value);
        return;
    }
    RunOperation([&] {
        // Of a volume or stack, an image variable takes the image that is shown.
        const bool takesPart = variable.IsImage() && (value.IsVolume() || value.IsStack());
        // A reference stands for an object that something else holds, so it's checked for its kind
        // and assigned. Other results, and the image taken from a volume or stack, go through
        // StoreResult.
        if (value.hold == TScriptVariable::kReference && !takesPart) {
            CheckFamily(variable, value);
            AssignVariable(variable, value);
        } else {
            StoreResult(variable, value);
        }
        BecomeDeclared(variable, type);
    });
}

} // namespace

/// Declares one variable after the other: local ones while a function runs.
void EvalDeclaration(const TExpression &expression, TScriptVariable &)
{
    for (const TExpressionPtr &declarator : expression.parts) {
        CurrentRun.position = declarator->end;
        // Chosen anew for each declarator, after the value of the one before has been evaluated.
        const auto push = CurrentRun.callDepth > 0 ? PushLocal : PushGlobal;
        TScriptVariable &variable = push(declarator->name, &declarator->text, declarator->end);
        // Sets the type, which the functions below read from the variable, so it has to come
        // first. All declarators of the statement share the symbol.
        InitVariable(variable, expression.symbol);
        // A name with nothing behind it matches no case and stays as InitVariable left it.
        switch (declarator->joiner) {
        case '[': MakeArray(variable, *declarator); break;
        case '(': Construct(variable, *declarator); break;
        case '=':
        case kMoveTo: Initialise(variable, *declarator); break;
        }
        RememberSize(variable);
    }
}
