/*
 * Counts references to documents, passes them between parts and holders, and keeps track of each
 * document's file.
 */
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
    // A part that reaches 0 is not deleted here, since its holder owns it.
    const int left = --mReferences;
    if (holder)
        holder->Release();
    else if (left == 0)
        delete this;
}

void TDocument::ComeFrom(const TDocument &source)
{
    if (origin.state != TOrigin::kSource)
        return;
    origin.path = source.origin.path;
    origin.header = source.origin.header;
    origin.image = source.origin.image;
}

void TDocument::BelongTo(const QString &path, int saveType)
{
    origin.path = path;
    origin.state = TOrigin::kOwn;
    origin.version = FileVersion(path);
    origin.saveType = saveType;
}

bool TDocument::HasOtherFile() const
{
    // Without an own file the version is 0 and the answer false.
    const int version = origin.state == TOrigin::kOwn ? FileVersion(origin.path) : 0;
    return version > 0 && version != origin.version;
}

void TDocument::JoinHolder(TDocument *holder)
{
    mHolder = holder;
    // The caller's reference is dropped and the rest count for the holder too: a part with 3 keeps
    // 2 and adds 2.
    holder->mReferences += --mReferences;
}

void TDocument::LeaveHolder()
{
    mHolder->mReferences -= mReferences++;
    mHolder = nullptr;
}
