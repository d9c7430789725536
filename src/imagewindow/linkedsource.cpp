#include "imagewindow/linkedsource.h"

#include <cstring>

namespace {

/// Whoever looks at pixels that he may write gets his own copy of them: not sharing alone
/// is no change.
bool AreEqual(const TArray &a, const TArray &b)
{
    return a.width == b.width && a.height == b.height && a.isComplex == b.isComplex
           && a.fourierOrder == b.fourierOrder
           && (a.data.SharesWith(b.data) || !std::memcmp(a.Read(), b.Read(), size_t(a.DataByteCount())));
}

} // namespace

TLinkedSource::TLinkedSource(TImage *image) : mImage(image), mOwn(image->array), mShown(image->array) {}

void TLinkedSource::Show(const TArray &values)
{
    mShown = values;
    mImage->array = values;
    mImage->ArrayReplaced();
    mImage->ValuesChanged();
}

void TLinkedSource::ShowFiltered(const TArray &values)
{
    if (!std::exchange(mIsFiltered, true)) {
        mWasModified = mImage->modified;
        mProperties = PropertiesOf(*mImage);
        mKept = std::exchange(mImage->kept, {});
    }
    Show(values);
}

void TLinkedSource::ShowOwn()
{
    if (!mIsFiltered || !IsUntouched())
        return;
    const bool mark = OwnMark();
    Show(mOwn);
    mImage->modified = mark;
    mImage->kept = mKept;
    mIsFiltered = false;
}

bool TLinkedSource::IsUntouched() const
{
    const bool isSaved = mIsFiltered && !mImage->modified;
    return !isSaved && AreEqual(mImage->array, mShown);
}

bool TLinkedSource::OwnMark() const
{
    return mWasModified || PropertiesOf(*mImage) != mProperties;
}

bool TLinkedSource::LosesChanges() const
{
    return mIsFiltered && IsUntouched() ? OwnMark() : mImage->modified;
}
