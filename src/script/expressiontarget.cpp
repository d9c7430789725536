/*
 * Keeps the size and kind that formulas are computed for, in globals that the evaluation reads. A
 * TExpressionTarget replaces them while its expression is computed and puts them back afterwards,
 * so targets must end in the reverse order of their beginning. Sizes of declared and assigned
 * variables are remembered besides, and step in where a target has no size of its own.
 */
#include "script/expressiontarget.h"

#include "documents/image.h"
#include "documents/image3d.h"
#include "documents/imagestack.h"
#include "script/interpreter.h"

// kEmptyType means that no target is at work.
int AssignmentTarget = kEmptyType;
QSize ImageExpressionSize(0, 0);
int ExpressionDepth = 0;
bool ExpressionIsComplex = false;

namespace {

struct TSize {
    QSize plane{0, 0};
    int depth = 0; ///< of volumes
    bool IsKnown() const { return plane.width() > 0; }
};

/// The sizes that were remembered last.
struct TMemory {
    TSize any, image, volume;
    const TScriptVariable *variable = nullptr; ///< to know it again, never to read it
    // Lets the destructor of a target see whether anything was remembered during its life.
    int count = 0;                             ///< how often a size was remembered
} Memory;

/// The target at work has a size of its own.
bool HasSize = false;

TSize SizeOf(const TScriptVariable &value)
{
    // A stack counts with its current image. Without an object the width is 0, which means
    // unknown.
    if (const TImage3D *const volume = value.Volume())
        return {{volume->nx, volume->ny}, volume->nz};
    const TImage *const image = value.Stack() ? value.Stack()->currentImage : value.Image();
    return image ? TSize{{image->width, image->height}} : TSize();
}

bool HoldsComplex(const TScriptVariable &value, int type)
{
    // Types tell this for numbers, images and volumes; a stack is asked for its current image.
    const TImage *const current = value.Stack() ? value.Stack()->currentImage : nullptr;
    return type == kComplexType || type == kComplexImageType || type == kComplexVolumeType
           || (current && current->isComplex);
}

void Use(const TSize &size)
{
    ImageExpressionSize = size.plane;
    ExpressionDepth = size.depth;
}

/// Images take the size of an image, volumes that of a volume.
void UseRemembered()
{
    // After a volume of 64 x 64 x 32 and no image, an image takes 64 x 64 with depth 0. A volume
    // without a remembered one takes whatever came last.
    if (IsVolumeType(AssignmentTarget) && Memory.volume.IsKnown())
        Use(Memory.volume);
    else if (IsImageType(AssignmentTarget))
        Use(Memory.image.IsKnown() ? Memory.image : TSize{Memory.any.plane});
    else
        Use(Memory.any);
}

} // namespace

TExpressionTarget::TExpressionTarget(const TScriptVariable &target, int type)
    : mType(std::exchange(AssignmentTarget, type)), mSize(ImageExpressionSize), mDepth(ExpressionDepth),
      mIsComplex(std::exchange(ExpressionIsComplex, HoldsComplex(target, type))), mHasSize(HasSize),
      mRemembered(Memory.count)
{
    const TSize size = SizeOf(target);
    HasSize = size.IsKnown();
    // A target without a size keeps the surrounding one, unless its depth doesn't suit: an image
    // inside a volume's expression, or a volume where the depth is 0.
    if (HasSize)
        Use(size);
    else if (ExpressionDepth > 0 ? IsImageType(type) : IsVolumeType(type))
        UseRemembered();
}

TExpressionTarget::~TExpressionTarget()
{
    // Restored first, since the choice below and UseRemembered read it.
    AssignmentTarget = mType;
    ExpressionIsComplex = mIsComplex;
    HasSize = mHasSize;
    // Behind the outermost target a size that was remembered meanwhile is newer than the saved
    // one, and wins.
    if (AssignmentTarget == kEmptyType && Memory.count != mRemembered)
        UseRemembered();
    else
        Use({mSize, mDepth});
}

void RememberSize(const TScriptVariable &variable)
{
    const TSize size = SizeOf(variable);
    if (!size.IsKnown())
        return;
    (variable.IsVolume() ? Memory.volume : Memory.image) = Memory.any = size;
    Memory.variable = &variable;
    ++Memory.count;
    // A target with its own size keeps it to its end; the memory is updated all the same.
    if (!HasSize)
        UseRemembered();
}

void RememberChangedSize(const TScriptVariable &variable, const TScriptVariable &before)
{
    const bool hasSameObject = variable.Image() == before.Image() && variable.Volume() == before.Volume()
                               && variable.Stack() == before.Stack();
    // The variable remembered last is measured again even with the same object, which may have
    // been resized in place.
    if (&variable == Memory.variable || !hasSameObject)
        RememberSize(variable);
}

void ForgetSizes()
{
    // Also drops the address of the variable, which must not be recognised in a later one.
    Memory = {};
    AssignmentTarget = kEmptyType;
    Use({});
    ExpressionIsComplex = HasSize = false;
}
