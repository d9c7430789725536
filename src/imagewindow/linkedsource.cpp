/*
 * Keeps the own values of an image while filtered ones are shown in its place, and gives them back
 * or saves them. ShowFiltered() records the image's state the first time, ShowOwn() restores it,
 * and Own() builds the unfiltered image in between. Changes by others are noticed by comparing the
 * image's values with those shown last.
 */
#include "imagewindow/linkedsource.h"

#include <QFileInfo>

TLinkedSource::TLinkedSource(TImage *image) : mImage(image), mOwn(image->array), mShown(image->array) {}

void TLinkedSource::Show(const TArray &values)
{
    mShown = values;
    mImage->array = values;
    mImage->ValuesChanged();
}

void TLinkedSource::ShowFiltered(const TArray &values)
{
    // Only the first filtering records the state. A later one would take the filtered image for
    // the own one.
    if (!std::exchange(mIsFiltered, true)) {
        mWasModified = mImage->modified;
        mProperties = PropertiesOf(*mImage);
        mKept = std::exchange(mImage->kept, {});
        mOrigin = mImage->origin;
        mImage->origin.state = TOrigin::kSource;
    }
    Show(values);
}

void TLinkedSource::ShowOwn()
{
    if (!mIsFiltered || !IsUntouched())
        return;
    // Built before the origin is put back, as OwnName() and OwnMark() look at the path that the
    // image has now.
    const TRef<TImage> own = Own();
    Show(mOwn);
    mImage->origin = mOrigin;
    if (mImage->name != own->name)
        mImage->SetName(own->name);
    mImage->modified = own->modified;
    mImage->kept = mKept;
    mIsFiltered = false;
}

bool TLinkedSource::IsUntouched() const
{
    return mImage->array.HasValuesOf(mShown);
}

/// A script may have saved what is shown, which is called after its file then.
QString TLinkedSource::OwnName() const
{
    return mImage->FilePath().isEmpty() ? mImage->name : mProperties.name;
}

bool TLinkedSource::IsOwnFile(const QString &path) const
{
    return !path.isEmpty() && QFileInfo(path) == QFileInfo(mOrigin.FilePath());
}

bool TLinkedSource::OwnMark() const
{
    TImageProperties properties = PropertiesOf(*mImage);
    // A name that came from saving the filtered image is no change to the own one.
    properties.name = OwnName();
    // Filtered values written over the own file leave the own ones unsaved.
    const bool isReplaced = IsOwnFile(mImage->FilePath());
    return mWasModified || properties != mProperties || isReplaced;
}

TRef<TImage> TLinkedSource::Own() const
{
    auto own = TRef<TImage>::Adopt(new TImage(*mImage));
    own->array = mOwn;
    own->ValuesChanged();
    own->kept = mKept;
    own->name = OwnName();
    own->modified = OwnMark();
    own->origin = mOrigin;
    return own;
}

TSaveResult TLinkedSource::Save()
{
    if (mOrigin.FilePath().isEmpty())
        return SaveAs();
    const TRef<TImage> own = Own();
    const TSaveResult result = own->Save();
    if (result == TSaveResult::kWritten) {
        mOrigin = own->origin;
        if (mImage->name != own->name)
            mImage->SetName(own->name);
        mWasModified = false;
        // Taken after the renaming, or the new name would count as a change.
        mProperties = PropertiesOf(*mImage);
    }
    return result;
}

/// Proposed is another name than that of the image.
TSaveResult TLinkedSource::SaveAs()
{
    const auto copy = TRef<TImage>::Adopt(new TImage(*mImage));
    copy->name = (mImage->name.isEmpty() ? QString("untitled") : OwnName()) + "_Filtered";
    const TSaveResult result = copy->SaveAs();
    if (result == TSaveResult::kWritten && IsOwnFile(copy->FilePath()))
        mWasModified = true; // the own values are in no file any more
    return result;
}

bool TLinkedSource::LosesChanges() const
{
    // Once someone else has changed the values, the image's own mark decides.
    return mIsFiltered && IsUntouched() ? OwnMark() : mImage->modified;
}
