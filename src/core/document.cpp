#include "core/document.h"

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
        origin = {source.origin.path, false, source.origin.header};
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
