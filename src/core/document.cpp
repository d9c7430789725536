#include "core/document.h"

#include "core/safewriter.h"

void TDocument::Retain()
{
    ++mReferences;
    if (mHolder)
        mHolder->Retain();
}

void TDocument::Release()
{
    // A part belongs to its holder, which may die with this reference and take
    // the part along.
    TDocument *const holder = mHolder;
    const int left = --mReferences;
    if (holder)
        holder->Release();
    else if (left == 0)
        delete this;
}

void TDocument::ComeFrom(const TDocument &source)
{
    if (!origin.isOwn)
        origin = {.path = source.origin.path, .header = source.origin.header};
}

void TDocument::BelongTo(const QString &path)
{
    origin.path = path;
    origin.isOwn = true;
    origin.time = TimeOfOthers(path);
}

bool TDocument::HasOtherFile() const
{
    const qint64 time = origin.isOwn && origin.time >= 0 ? TimeOfOthers(origin.path) : 0;
    return time > 0 && time != origin.time;
}

void TDocument::JoinHolder(TDocument *holder)
{
    mHolder = holder;
    holder->mReferences += --mReferences;
}

void TDocument::LeaveHolder()
{
    mHolder->mReferences -= mReferences++;
    mHolder = nullptr;
}
