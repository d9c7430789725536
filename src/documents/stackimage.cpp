/*
 * Lets an image act as a member of a stack: its text, display range and modified state come from
 * the stack while it has one, and from itself otherwise. The constructors and the assignment set
 * the tag and the info anew, so that a copy of a plain image counts as a stack image too.
 */
#include "documents/stackimage.h"

#include "documents/imagefunctions.h"
#include "documents/imagestack.h"

#include <algorithm>

namespace {

QString PositionText(const TImageStack *stack)
{
    return QString::asprintf("ImageStack Position %d", stack ? stack->currentIndex + 1 : 1);
}

} // namespace

TStackImage::TStackImage(const TImage &source, TImageStack *stack) : TImage(source)
{
    typeTag = Code("stkI");
    displayRangeMode = 0;
    // This is the parameter, not the member of the same name, which stays null until the image
    // joins a stack.
    CreateInfo(PositionText(stack));
}

TStackImage::TStackImage(const TImage &source, const IRect &rect) : TImage(source, rect)
{
    // A part of the source's size is all of it, so it stays a transform if that was one.
    if (width == source.width && height == source.height)
        SetRealSpace(source.InRealSpace());
    typeTag = Code("stkI");
    CreateInfo(PositionText(nullptr));
}

TStackImage::TStackImage(TImageStack *stack, int width, int height, const void *buffer, int typeCode)
    : TImage(width, height, buffer, 90, typeCode)
{
    typeTag = Code("stkI");
    displayRangeMode = 0;
    CreateInfo(PositionText(stack));
}

TStackImage &TStackImage::operator=(const TImage &source)
{
    if (this == &source)
        return *this;
    TImage::operator=(source);
    typeTag = Code("stkI");
    CreateInfo(source.info ? source.info->name : QString("Image"));
    return *this;
}

TImageStack *StackOf(const TImage &image)
{
    const auto *const member = dynamic_cast<const TStackImage *>(&image);
    return member ? member->stack : nullptr;
}

QString TStackImage::GetInfoText()
{
    return PositionText(stack)
           + QString("\n%1\nWidth=%2, Height=%3\nDepth=%4")
                 .arg(ShownName(*this), QString::number(width), QString::number(height),
                      QString::number(stack ? stack->Count() : 1));
}

void TStackImage::SetDisplayRangeMode(int mode)
{
    TImage::SetDisplayRangeMode(mode);
    if (stack)
        stack->displayRangeMode = mode;
}

bool TStackImage::IsModified() const
{
    const auto isModified = [](const TObject *item) { return static_cast<const TImage *>(item)->modified; };
    return stack ? stack->losesChanges || std::any_of(stack->begin(), stack->end(), isModified) : modified;
}

void TStackImage::SetModified(bool isModified)
{
    // Clearing goes through the whole stack, or IsModified would still find another image's flag.
    // Setting marks this image alone, which is enough for all.
    if (stack && !isModified) {
        stack->losesChanges = false;
        for (TObject *item : *stack)
            static_cast<TImage *>(item)->modified = false;
    }
    modified = isModified;
}
