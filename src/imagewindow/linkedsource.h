#pragma once

#include "documents/image.h"
#include "imagewindow/imageproperties.h"

/// The image from which a linked transform was made. While the transform has masks, it
/// shows what they let through in the place of its own values, and counts as modified.
/// At the end of the link it has its own values, their range and its mark back, unless
/// someone else has changed or saved them meanwhile: then it stays as it is. Its calibration
/// is its own all the time.
class TLinkedSource {
public:
    explicit TLinkedSource(TImage *image);
    ~TLinkedSource() { ShowOwn(); }
    TLinkedSource(const TLinkedSource &) = delete;
    TLinkedSource &operator=(const TLinkedSource &) = delete;

    void ShowFiltered(const TArray &values);
    void ShowOwn();
    bool IsUntouched() const;   ///< by others; only then it still belongs to the transform
    bool LosesChanges() const;  ///< without the filter

private:
    void Show(const TArray &values);
    bool OwnMark() const;

    const TRef<TImage> mImage;
    const TArray mOwn; ///< these two share their pixels with the image
    TArray mShown;
    bool mIsFiltered = false;
    bool mWasModified = false; ///< these two: before the filter
    TImageProperties mProperties;
    TKeptRanges mKept;
};
